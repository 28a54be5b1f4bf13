#include "engine/script/Words.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Variable.h"

bool Arguments::IsText(int32_t index) const
{
	return Has(index) && Get(index)->GetText();
}

Arguments Arguments::From(int32_t first) const
{
	return first < m_nCount ? Arguments(m_pArguments + first, m_nCount - first, m_pResult)
	                        : Arguments(nullptr, 0, m_pResult);
}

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

void Arguments::AnswerFraction(float number) const
{
	if (m_pResult)
		m_pResult->CreateFromText(StrFormat("%f", number));
}

int32_t Arguments::PassTo(CommandHandler &handler, const char *word) const
{
	return handler.HandleCommand(word, m_pArguments, m_nCount, m_pResult);
}
