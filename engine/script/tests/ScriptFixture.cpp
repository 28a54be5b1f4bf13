#include "engine/script/tests/ScriptFixture.h"

#include "engine/script/Scope.h"

int32_t Recorder::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	const std::string command = word;
	if (command == "run")
	{
		if (m_nRuns-- <= 0)
			return 0;
		Scope scope("inner");
		for (int32_t i = 0; i < count && i < 4; ++i)
			scope.SetArgument(i, arguments[i]->ConvertToText().c_str());
		scope.RunScript("inner", m_sScript.c_str());
	}
	else if (command == "refresh")
		gCommander->Refresh(KRAbsoluteTime());
	else if (command == "knock")
		result->SetNumber(m_nKnocks-- > 0);
	else
	{
		m_sLog += command;
		for (int32_t i = 0; i < count; ++i)
			m_sLog += " " + arguments[i]->ConvertToText();
		m_sLog += ";";
	}
	return 0;
}

int32_t Recorder::GetConsoleVariable(const char *name, Variable *variable)
{
	const std::string field = name;
	if (field == "bolts")
		variable->PointAt(field, Variable::UInt8, &m_nBolts);
	else if (field == "height")
		variable->PointAt(field, Variable::Float, &m_fHeight);
	else if (field == "place")
		variable->PointAt(field, Variable::Vector, &m_vPlace);
	else
		return 1;
	return 0;
}

std::string ScriptTest::Run(const std::string &script)
{
	Scope::GetCurrent().RunScript("test", script.c_str());
	return door.Take();
}

std::string ScriptTest::Refresh(int64_t milliseconds)
{
	clock.SetTime(KRAbsoluteTime(milliseconds));
	commander.Refresh(KRAbsoluteTime(milliseconds));
	return door.Take();
}
