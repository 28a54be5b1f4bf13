#include "engine/script/Expression.h"

#include "engine/foundation/KRScan.h"
#include "engine/script/Commander.h"
#include "engine/script/Scope.h"

#include <algorithm>
#include <cstring>

namespace
{
// An "=" adds to what stands before it, so that "<" and "=" make "<=".
enum Operator : uint32_t
{
	ASSIGN = 1,
	SUM = 2,
	SUM_ASSIGN = 3,
	DIFFERENCE = 4,
	DIFFERENCE_ASSIGN = 5,
	PRODUCT = 8,
	PRODUCT_ASSIGN = 9,
	QUOTIENT = 16,
	QUOTIENT_ASSIGN = 17,
	EQUAL = 32,
	LESS = 64,
	LESS_EQUAL = 96,
	GREATER = 128,
	GREATER_EQUAL = 160,
	NOT = 256,
	NOT_EQUAL = 288
};

constexpr struct
{
	const char *word;
	Variable::Kind kind;
} DECLARATIONS[] = {{"string", Variable::Text}, {"uint32", Variable::UInt32}, {"uint16", Variable::UInt16},
                    {"uint8", Variable::UInt8}, {"sint32", Variable::SInt32}, {"sint16", Variable::SInt16},
                    {"sint8", Variable::SInt8}, {"float", Variable::Float},   {"rawdata", Variable::RawData}};

// Only the keyword's own length counts: a variable called "floaty" cannot stand first.
bool BeginsWith(const char *text, const char *keyword)
{
	return strncmp(text, keyword, strlen(keyword)) == 0;
}

bool EndsStatement(char character)
{
	return character == '\0' || character == ',' || character == '\r' || character == '\n';
}
} // namespace

Expression::Expression(char *text)
{
	bool once = false;
	Kind declared = None;
	char *word = text;
	for (char *c = text;; ++c)
	{
		if (EndsStatement(*c))
		{
			*c = '\0';
			TakeWord(word, declared, once);
			return;
		}
		if (*c == '(')
		{
			*c = '\0';
			m_pWord = word;
			m_pCall = std::make_unique<Function>(word, c + 1);
			return; // what follows the call has no meaning
		}
		if (char *closing = *c == '"' ? strchr(c + 1, '"') : nullptr)
		{
			*closing = '\0';
			m_pWord = c;
			ParseRightSide(closing + 1);
			return;
		}
		if (*c != ' ')
		{
			AddToOperator(*c);
			continue;
		}

		const auto *declaration = std::find_if(std::begin(DECLARATIONS), std::end(DECLARATIONS),
		                                       [word](const auto &known) { return BeginsWith(word, known.word); });
		if (BeginsWith(word, "static"))
			once = true;
		else if (declaration != std::end(DECLARATIONS))
			declared = declaration->kind;
		else if (c != word)
		{
			*c = '\0';
			if (TakeWord(word, declared, once))
				ParseRightSide(c + 1);
			return;
		}
		word = c + 1;
	}
}

Expression::~Expression() = default;

// False when the statement has nothing to do: it declares a static variable that is there already.
bool Expression::TakeWord(const char *word, Kind declared, bool once)
{
	Scope &scope = Scope::GetCurrent();
	m_pVariable = scope.FindVariable(word);
	if (m_pVariable && once)
	{
		m_pVariable = nullptr;
		return false;
	}
	if (!m_pVariable && *word && (once || declared))
		m_pVariable = scope.CreateVariable(word, declared);
	if (!m_pVariable)
		m_pWord = word;
	return true;
}

void Expression::ParseRightSide(char *text)
{
	const uint32_t inWord = m_nOperator; // a word may hold such characters: "wtx/rock"
	bool due = false;                    // after the operator and a blank
	for (char *c = text; !EndsStatement(*c); ++c)
	{
		if (*c == ' ')
			due = m_nOperator != 0;
		else if (*c == '-' && !m_nOperator)
			m_nOperator = DIFFERENCE;
		else if (*c != '(' && !AddToOperator(*c) && (due || (*c == '"' && strchr(c + 1, '"'))))
		{
			m_pRight = std::make_unique<Expression>(c);
			return;
		}
	}
	if (m_nOperator != inWord)
		gCommander->Report(text, "is an operator without a right side");
	else if (*text == '(')
		gCommander->Report(text, "stands apart from its command, which does nothing without it");
}

bool Expression::AddToOperator(char character)
{
	switch (character)
	{
	case '+':
		m_nOperator = SUM;
		return true;
	case '*':
		m_nOperator = PRODUCT;
		return true;
	case '/':
		m_nOperator = QUOTIENT;
		return true;
	case '=':
		m_nOperator += m_nOperator == ASSIGN ? EQUAL - ASSIGN : m_nOperator > EQUAL ? EQUAL : ASSIGN;
		return true;
	case '<':
	case '>':
	case '!':
		if (!m_nOperator)
			m_nOperator = character == '<' ? LESS : character == '>' ? GREATER : NOT;
		return true;
	default:
		return false;
	}
}

void Expression::Evaluate()
{
	const ScriptRun run;
	if (run.IsTooDeep())
		gCommander->Report(m_pWord ? m_pWord : "", "is refused: scripts run each other without an end");
	else if (m_pCall)
		m_pCall->Evaluate(*this);
	else if (m_pRight && m_nOperator)
		Compute();
	else if (m_nOperator >= EQUAL) // false: as a text it would be true, and a loop on it would never end
		gCommander->Report(m_pWord ? m_pWord : "", "needs blanks around its operator");
	else if (m_pVariable)
		PointAt(*m_pVariable); // what a handler does to its argument, it does to the script's variable
	else if (m_pWord)
		CreateFromText(m_pWord);
}

void Expression::Compute()
{
	// The right side comes first: its calls may change the left operand, or end the handler that it belongs to.
	m_pRight->Evaluate();
	const Variable &right = *m_pRight;
	Variable word;
	Variable &left = m_pVariable ? *m_pVariable : word;
	const bool assigns = m_nOperator < EQUAL && m_nOperator % 2 == 1;
	if (!m_pVariable && assigns && !word.PointAtConsoleVariable(m_pWord))
		return gCommander->Report(m_pWord, "is no variable that could be assigned to");
	if (!m_pVariable && !assigns)
		word.CreateFromText(m_pWord);

	switch (m_nOperator)
	{
	case ASSIGN:
		left.SetFromText(right.ConvertToText().c_str());
		break;
	case SUM:
		SetToSum(left, right);
		break;
	case SUM_ASSIGN:
		left.SetToSum(left, right);
		break;
	case DIFFERENCE:
		SetToDifference(left, right);
		break;
	case DIFFERENCE_ASSIGN:
		left.SetToDifference(left, right);
		break;
	case PRODUCT:
		SetToProduct(left, right);
		break;
	case PRODUCT_ASSIGN:
		left.SetToProduct(left, right);
		break;
	case QUOTIENT:
		SetToQuotient(left, right);
		break;
	case QUOTIENT_ASSIGN:
		left.SetToQuotient(left, right);
		break;
	case EQUAL:
		return SetToTruth(left.CompareTo(right) == 0);
	case LESS:
		return SetToTruth(left.CompareTo(right) < 0);
	case LESS_EQUAL:
		return SetToTruth(left.CompareTo(right) <= 0);
	case GREATER:
		return SetToTruth(left.CompareTo(right) > 0);
	case GREATER_EQUAL:
		return SetToTruth(left.CompareTo(right) >= 0);
	case NOT_EQUAL:
		return SetToTruth(left.CompareTo(right) != 0);
	}
}

void Expression::SetToTruth(bool holds)
{
	Declare("", UInt8);
	SetNumber(holds);
}

Function::Function(const char *call, char *arguments) : m_pCall(call)
{
	int depth = 1;
	char *argument = arguments;
	for (char *c = arguments; *c; ++c)
	{
		if (char *closing = *c == '"' ? strchr(c + 1, '"') : nullptr)
			c = closing;
		else if (*c == '(')
			++depth;
		else if (*c == ' ' && c == argument)
			++argument;
		else if (*c == ')' && --depth == 0)
		{
			*c = '\0';
			if (*argument)
				AddArgument(argument);
			return;
		}
		else if (*c == ',') // at any depth: a call inside an argument takes one argument itself
		{
			*c = '\0';
			AddArgument(argument);
			argument = c + 1;
		}
	}
	gCommander->Report(m_pCall, "lacks its closing bracket");
}

void Function::AddArgument(char *text)
{
	if (m_nCount < MAX_ARGUMENTS)
		m_Arguments[m_nCount++] = std::make_unique<Expression>(text);
	else
		gCommander->Report(m_pCall, "has more than 17 arguments");
}

void Function::Evaluate(Variable &result)
{
	Variable *arguments[MAX_ARGUMENTS];
	for (int32_t i = 0; i < m_nCount; ++i)
	{
		m_Arguments[i]->Evaluate();
		arguments[i] = m_Arguments[i].get();
	}
	// Found only now, for an argument's call may end a handler.
	CommandHandler *handler = gCommander->FindCommandHandler(m_pCall, true);
	const char *dot = strchr(m_pCall, '.');
	if (handler->HandleCommand(dot ? dot + 1 : m_pCall, arguments, m_nCount, &result) != 0)
		Commander::StaticPostNewDebugLine(StrFormat("%s was not handled", m_pCall));
}
