#include "engine/script/Words.h"

#include "engine/script/Variable.h"

float Arguments::Number(int32_t index, float missing) const
{
	return Has(index) ? Get(index)->GetNumber() : missing;
}

int32_t Arguments::Integer(int32_t index, int32_t missing) const
{
	return Has(index) ? Get(index)->GetSInt32() : missing;
}

uint32_t Arguments::Unsigned(int32_t index, uint32_t missing) const
{
	return Has(index) ? Get(index)->GetUInt32() : missing;
}

bool Arguments::Boolean(int32_t index, bool missing) const
{
	return Has(index) ? Get(index)->GetBoolean() : missing;
}

std::string Arguments::Text(int32_t index, std::string_view missing) const
{
	return Has(index) ? Get(index)->ConvertToText() : std::string(missing);
}

void Arguments::Answer(float number) const
{
	if (m_pResult)
		m_pResult->SetNumber(number);
}

int32_t Arguments::PassTo(CommandHandler &handler, const char *word) const
{
	return handler.HandleCommand(word, m_pArguments, m_nCount, m_pResult);
}
