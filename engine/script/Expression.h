#pragma once

#include "engine/script/Variable.h"

#include <cstdint>
#include <memory>

class Function;

// One statement: a left operand, an operator and a right side that is a whole expression again, so that everything
// groups to the right: a - b - c is a - (b - c). Blanks stand around operators; "x=5" is one word.
// Once evaluated, the expression is its own result.
class Expression : public Variable
{
public:
	explicit Expression(char *text); // is cut into pieces and used until the end
	~Expression();

	void Evaluate();

private:
	char *SkipWord(char *text);
	void ParseRightSide(char *text);
	bool AddToOperator(char character); // false when it is no part of one
	void Compute();

	// The left operand is one of these.
	std::unique_ptr<Function> m_pCall;
	std::shared_ptr<Variable> m_pVariable;
	const char *m_pWord = ""; // a number, a text, or a handler's variable

	uint32_t m_nOperator = 0;
	std::unique_ptr<Expression> m_pRight;
};
