#include "engine/script/Commander.h"

#include "engine/app/PlatformApp.h"
#include "engine/files/KRStdio.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/Random.h"
#include "engine/script/Scope.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"

#include <set>

namespace
{
// Red, green and blue from three arguments, the low 8 bits of each.
uint32_t PackColor(Arguments channels, uint32_t alpha)
{
	uint32_t color = 0;
	for (int32_t i = 0; i < 3; ++i)
		color = color << 8 | (channels.Integer(i) & 0xFF);
	return color << 8 | (alpha & 0xFF);
}

// Logs stay empty, so one that is there needs no replacing; and a file that is there may be somebody's saved game.
void CreateLogFile(const std::string &name)
{
	if (KRFileExists(name.c_str()))
		return;
	if (KRFile *file = KRfopen(name.c_str(), "wb"); file && KRfclose(file) != 0)
		Complain(name, "the log file could not be written");
}

bool AnswerCondition(Arguments in) // as a whole number: 0.5 is false
{
	in.Answer(in.Number(0));
	return in.Integer(0) != 0;
}

void RunScript(Commander &commander, const char *kind, Arguments in)
{
	commander.RunRSRCFile(kind, in.Text(0).c_str(), in.Text(1).c_str(), in.Text(2).c_str(), in.Text(3).c_str(),
	                      in.Text(4).c_str());
}

constexpr Word<Commander> LANGUAGE_WORDS[] = {
    {"if", ANY, [](auto &, Arguments in) { Scope::GetCurrent().RunIf(AnswerCondition(in)); }},
    {"while", ANY, [](auto &, Arguments in) { Scope::GetCurrent().RunWhile(AnswerCondition(in)); }},
    {"event", AtLeast(2),
     [](auto &commander, Arguments in) // delay, line, repeats
     {
	     if (in.IsText(1))
		     commander.AddEvent(in.Text(1).c_str(), in.Unsigned(0), static_cast<int16_t>(in.Integer(2)));
     }},
    {"runscript", AtLeast(1, REFUSE), [](auto &commander, Arguments in) { RunScript(commander, "spt", in); }},
    {"runtext", AtLeast(1, REFUSE), [](auto &commander, Arguments in) { RunScript(commander, "txt", in); }},
    {Whole("flush"), AtMost(1, REFUSE), [](auto &, Arguments in) { Scope::GetCurrent().Flush(in.Text(0)); }},
    {Whole("scopes"), ANY,
     [](auto &, Arguments) { Commander::StaticPostNewDebugLine(Scope::GetCurrent().Output().c_str()); }},
    {"dist", Exactly(6, REFUSE), [](auto &, Arguments in) { in.Answer(Distance(in.Vector(0), in.Vector(3))); }},
    {"sqrt", Exactly(1, REFUSE), [](auto &, Arguments in) { in.Answer(std::sqrt(in.Number(0))); }},
    {"rand", ANY, [](auto &, Arguments in) { in.AnswerFraction(static_cast<float>(KRRand()) / 32767.0f); }},
    {"srand", Exactly(1, PASS_ON), [](auto &, Arguments in) { KRSeedRand(in.Unsigned(0)); }},
    {"srand", Exactly(0),
     [](auto &, Arguments) { KRSeedRand(static_cast<uint32_t>(gTimeManager->GetGameTime().GetValue())); }},
};

// Without a screen they are answered all the same.
constexpr Word<ConsoleScreen *> SCREEN_WORDS[] = {
    {Whole("textcolor"), AtLeast(3, REFUSE),
     [](auto *screen, Arguments in)
     {
	     if (screen)
		     screen->SetTextColor(in.Count() == 3 ? PackColor(in, 0xFF) : PackColor(in.From(1), in.Integer(0)));
     }},
    {Whole("backgroundcolor"), ANY,
     [](auto *screen, Arguments in)
     {
	     if (screen)
		     screen->SetBackgroundColor(in.Count() < 4 ? 0 : PackColor(in.From(1), in.Integer(0)));
     }},
    {Whole("backgroundtexture"), ANY,
     [](auto *screen, Arguments in)
     {
	     if (screen)
		     screen->SetBackgroundTexture(in.Text(0).c_str());
     }},
    {Whole("clear"), ANY,
     [](auto *screen, Arguments)
     {
	     if (screen)
		     screen->ClearLines();
     }},
};
} // namespace

int32_t Commander::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<Commander> WORDS[] = {
	    {"brod", AtLeast(2),
	     [](auto &commander, Arguments in) // type, word, its arguments
	     {
		     commander.BroadcastCommand(FourCC(in.Text(0).c_str()), in.Text(1).c_str(), in.From(2).GetAll(),
		                                in.Count() - 2);
	     }},
	    {Whole("loadnode"),
	     {2, 3, REFUSE},
	     [](auto &commander, Arguments in) // script, name, scene
	     {
		     Node *node = commander.LoadNode(in.Text(0).c_str(), in.Text(1).c_str());
		     if (node && in.Has(2))
			     commander.m_pWorld->MoveToScene(*node, in.Text(2).c_str());
		     return node ? HANDLED : commander.RefuseQuietly();
	     }},
	    {"quit", ANY, [](auto &, Arguments) { gPlatformApp->Quit(); }},
	    {"enter", ANY, [](auto &commander, Arguments) { commander.RunEntry(); }},
	    {"tabkey", ANY, [](auto &commander, Arguments) { commander.CompleteEntry(); }},
	    {"document", ANY, [](auto &commander, Arguments in) { commander.WriteHelp(in.Text(0)); }},
	    {Whole("logfile"), AtLeast(1, REFUSE), [](auto &, Arguments in) { CreateLogFile(in.Text(0)); }},
	    {Whole("logend"), ANY, NO_EFFECT},
	    {"dnarrow", ANY, NO_EFFECT},
	    {"uparrow", ANY, NO_EFFECT},
	    {"help", ANY, NO_EFFECT},
	    {"post", ANY, NO_EFFECT},
	    {"show", ANY, NO_EFFECT},
	};
	const Arguments in(arguments, count, result);
	if (const auto answer = RunWord(LANGUAGE_WORDS, *this, word, in))
		return *answer;
	if (const auto answer = RunWord(SCREEN_WORDS, m_pScreen, word, in))
		return *answer;
	return RunWord(WORDS, *this, word, in).value_or(NOT_HANDLED);
}

void Commander::RunEntry()
{
	if (!m_pScreen)
		return;
	const std::string entry = m_pScreen->GetEntry();
	m_pScreen->SetEntry("");
	ParseCommandLine(entry.c_str());
}

void Commander::CompleteEntry()
{
	const std::string entry = m_pScreen ? m_pScreen->GetEntry() : "";
	if (entry.empty() || entry.find('.') != std::string::npos)
		return;
	const CommandHandler *handler = FindPartialCommandHandler(entry.c_str());
	m_pScreen->SetEntry(handler ? StrFormat("%s.", handler->GetName()) : "");
}

// Asks one handler for its help, or the first of each type.
void Commander::WriteHelp(const std::string &name)
{
	std::string file, commands;
	if (name.empty())
	{
		file = "BaseApp";
		std::set<uint32_t> types;
		for (const auto &[known, handler] : m_Order)
			if (types.insert(handler->GetCommandHandlerType()).second)
				commands += std::string(known) + ".help();";
	}
	else if (const CommandHandler *handler = FindCommandHandler(name.c_str()))
	{
		file = handler->GetName();
		commands = file + ".help(0)";
	}
	else
		return;
	CreateLogFile(file + ".txt");
	ParseCommandLine(commands.c_str());
}
