#pragma once

#include "engine/foundation/KRTypes.h"
#include "engine/script/CommandHandler.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// A handler's script words are a table, with a row for each:
//
//     static constexpr Word<DoorNode> WORDS[] = {
//         {"swing", Exactly(1, REFUSE), [](auto &door, Arguments in) { door.SwingTo(in.Number(0)); }},
//         {Whole("locked"), ANY, [](auto &door, Arguments in) { in.Answer(door.IsLocked()); }},
//         {"help", ANY, NO_EFFECT},
//     };
//     if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
//         return *answer;
//     return MeshNode::HandleCommand(word, arguments, count, result);

// The results of HandleCommand
constexpr int32_t HANDLED = 0;
constexpr int32_t NOT_HANDLED = 1;

// What a script gave to a word. An argument that is missing reads as the default.
class Arguments
{
public:
	Arguments(Variable **arguments, int32_t count, Variable *result)
	    : m_pArguments(arguments), m_nCount(arguments ? count : 0), m_pResult(result)
	{
	}

	int32_t Count() const { return m_nCount; }
	bool Has(int32_t index) const { return Get(index) != nullptr; }
	bool IsText(int32_t index) const;
	Variable *Get(int32_t index) const { return index >= 0 && index < m_nCount ? m_pArguments[index] : nullptr; }

	float Number(int32_t index, float missing = 0) const;
	int32_t Integer(int32_t index, int32_t missing = 0) const;
	uint32_t Unsigned(int32_t index, uint32_t missing = 0) const;
	bool Boolean(int32_t index, bool missing = false) const;              // to toggle without one: Boolean(0, !m_bOn)
	std::string Text(int32_t index, std::string_view missing = "") const; // any kind of value as a text
	KRVECTOR3 Vector(int32_t first) const { return {Number(first), Number(first + 1), Number(first + 2)}; }

	// The call's value in its expression, where anybody asks
	void Answer(float number) const; // cut to a whole number
	void AnswerFraction(float number) const;

	Variable **GetAll() const { return m_pArguments; }
	Arguments From(int32_t first) const; // without those before it
	int32_t PassTo(CommandHandler &handler, const char *word) const;

private:
	Variable **m_pArguments;
	int32_t m_nCount;
	Variable *m_pResult;
};

// The first four letters decide, so that scripts may abbreviate, unless Whole is said.
struct Spelling
{
	constexpr Spelling(const char *spelt, bool isWhole = false) : text(spelt), code(FourCC(spelt)), whole(isWhole) {}

	const char *text;
	uint32_t code;
	bool whole;
};

constexpr Spelling Whole(const char *text)
{
	return {text, true};
}

// What a word with the wrong number of arguments means
enum WrongCount : uint8_t
{
	IGNORE,  // nothing happens, and it counts as handled
	REFUSE,  // not handled
	PASS_ON, // it is for a later row, or for the base class
};

struct ArgumentCount
{
	int32_t least, most;
	WrongCount otherwise;
};

constexpr ArgumentCount ANY = {0, INT32_MAX, IGNORE};

constexpr ArgumentCount Exactly(int32_t count, WrongCount otherwise = IGNORE)
{
	return {count, count, otherwise};
}

constexpr ArgumentCount AtLeast(int32_t count, WrongCount otherwise = IGNORE)
{
	return {count, INT32_MAX, otherwise};
}

constexpr ArgumentCount AtMost(int32_t count, WrongCount otherwise = IGNORE)
{
	return {0, count, otherwise};
}

constexpr auto NO_EFFECT = [](auto &, Arguments) {};

// A row's call that is a function or a member with a name: {"goto", AtLeast(1), CALL<GoTo>}
template <auto FUNCTION>
constexpr auto CALL = [](auto &handler, Arguments in)
{
	if constexpr (std::is_member_function_pointer_v<decltype(FUNCTION)>)
		return (handler.*FUNCTION)(in);
	else
		return FUNCTION(handler, in);
};

// One row. Its call captures nothing, and returns nothing (handled), HANDLED or NOT_HANDLED.
template <class Handler>
struct Word
{
	template <class Call>
	constexpr Word(Spelling spelt, ArgumentCount wanted, Call) : spelling(spelt), count(wanted), run(Run<Call>)
	{
	}

	Spelling spelling;
	ArgumentCount count;
	int32_t (*run)(Handler &handler, Arguments in);

private:
	template <class Call>
	static int32_t Run(Handler &handler, Arguments in)
	{
		using Result = std::invoke_result_t<Call, Handler &, Arguments>;
		static_assert(std::is_void_v<Result> || std::is_same_v<Result, int32_t>, "true would mean NOT_HANDLED");
		if constexpr (std::is_void_v<Result>)
		{
			Call()(handler, in);
			return HANDLED;
		}
		else
			return Call()(handler, in);
	}
};

// Runs the first row that fits. Nothing when none does: then the word is the base class's.
template <class Handler>
std::optional<int32_t> RunWord(std::span<const Word<std::type_identity_t<Handler>>> words, Handler &handler,
                               const char *word, Arguments in)
{
	const uint32_t code = FourCC(word);
	for (const Word<Handler> &row : words)
	{
		if (row.spelling.code != code || (row.spelling.whole && std::string_view(word) != row.spelling.text))
			continue;
		if (in.Count() >= row.count.least && in.Count() <= row.count.most)
			return row.run(handler, in);
		if (row.count.otherwise != PASS_ON)
			return row.count.otherwise == REFUSE ? NOT_HANDLED : HANDLED;
	}
	return std::nullopt;
}
