#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstddef>
#include <cstdint>
#include <string>

// A value of the script language: every argument, result and script variable is one. Handlers read their arguments
// with the getters, which convert any kind of number, and answer through SetNumber on the result.
class Variable
{
public:
	enum Kind : uint32_t
	{
		None = 0, // converts to its name
		UInt8 = 0x100,
		SInt8 = 0x200,
		UInt16 = 0x400,
		SInt16 = 0x800,
		UInt32 = 0x1000,
		SInt32 = 0x2000,
		Float = 0x4000,
		Hex = 0x8000,      // 32 bits, written in hexadecimal
		Text = 0x10000,    // a std::string
		Vector = 0x20000,  // a KRVECTOR3
		Colour = 0x40000,  // four bytes: alpha, red, green, blue
		Object = 0x100000, // an object of the engine, which nothing converts
		RawData = 0x200000
	};

	Variable() = default;
	Variable(const Variable &) = delete;
	Variable &operator=(const Variable &) = delete;

	Kind GetKind() const { return m_Kind; }
	const std::string &GetName() const { return m_sName; }

	// A text counts as the code of its first character: "5" is 53, and every text but the empty one is true.
	float GetNumber() const;
	int32_t GetSInt32() const;  // cut toward zero, saturated
	uint32_t GetUInt32() const; // the same; negative is 0
	bool GetBoolean() const { return GetNumber() != 0; }
	const char *GetText() const; // null for every other kind
	std::string ConvertToText() const;
	std::string Output() const; // "name: value", empty for a kind without a text

	// Keeps a numeric kind. Any other value but a text becomes a whole number: 0.5 is stored as 0.
	void SetNumber(float number);
	// Takes kind and value from the text: a number, the value of a handler's variable ("time.ticks"), else a text.
	// A quote in front makes it a text whatever follows.
	void CreateFromText(const char *text);
	// Keeps the kind where there is one. A text never gets longer by it.
	void SetFromText(const char *text);
	// A number starts with 0. With any other kind it is none until the first value brings one.
	void Declare(const std::string &name, Kind kind);

	// For GetConsoleVariable: stands for the handler's own field, which a script may read and assign to. Null gives a
	// value without a kind.
	void PointAt(const std::string &name, Kind kind, void *field);
	void PointAt(const Variable &other) { PointAt(other.m_sName, other.m_Kind, other.m_pData); }
	// Asks the handler that the text names: "time.ticks" stands for the clock's own count. False when nobody knows it.
	bool PointAtConsoleVariable(const char *text);

	// Below 0 for less, 0 for equal, above 0 for greater; -2 when the two cannot be compared.
	int32_t CompareTo(const Variable &other) const;
	// 0, or -2 with nothing changed when a kind cannot take part. This value may be one of the two.
	int32_t SetToSum(const Variable &a, const Variable &b);
	int32_t SetToDifference(const Variable &a, const Variable &b);
	int32_t SetToProduct(const Variable &a, const Variable &b);
	int32_t SetToQuotient(const Variable &a, const Variable &b);

private:
	template <class Operation>
	int32_t SetToResult(const Variable &a, const Variable &b, Operation operation);
	int32_t SetToConcatenation(const Variable &a, const Variable &b);

	int64_t GetInteger() const; // exact; for the integer kinds
	void StoreInteger(int64_t value);
	template <class Value>
	void Become(Kind kind, Value value);
	void BecomeText(const char *text);

	Kind m_Kind = None;
	void *m_pData = nullptr;                       // one of the next two, or somebody else's value; null without a kind
	alignas(4) std::byte m_Own[sizeof(KRVECTOR3)]; // room for every kind but text
	std::string m_sText;
	std::string m_sName;
};
