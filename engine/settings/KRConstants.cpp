#include "engine/settings/KRConstants.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/Numbers.h"

#include <cstdlib>

uint32_t KRConstants::LoadRSRCFile(const char *name, const char *kind)
{
	const auto check = [](TextReader &line, const std::string &, const std::string &value)
	{
		if (!ParseNumber(value))
			line.Complain('"' + value + "\" is not a number");
	};
	return Take(LoadKeyedText(name, kind, check));
}

uint32_t KRConstants::LoadBuffer(const char *text)
{
	return Take(ReadKeyedText(text));
}

uint32_t KRConstants::Take(const KeyedTable<std::string> &texts)
{
	m_Values.clear();
	for (const auto &[name, value] : texts)
		m_Values.emplace(name, std::strtof(value.c_str(), nullptr));
	return static_cast<uint32_t>(m_Values.size());
}

float KRConstants::GetFloat(const char *name) const
{
	const float *value = FindKey(m_Values, name);
	return value ? *value : 0;
}

int32_t KRConstants::GetSInt32(const char *name) const
{
	return ToSInt32(GetFloat(name));
}
