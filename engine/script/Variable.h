#pragma once

#include "engine/foundation/KRTypes.h"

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
		Text = 0x10000,    // data is a std::string
		Vector = 0x20000,  // data is a KRVECTOR3
		Colour = 0x40000,  // four bytes: alpha, red, green, blue
		Object = 0x100000, // data is the object itself; nothing converts it
		RawData = 0x200000
	};

	Variable() = default;
	Variable(const Variable &) = delete;
	Variable &operator=(const Variable &) = delete;
	virtual ~Variable() = default;

	virtual int32_t Evaluate() { return 0; } // calls and expressions compute themselves here

	Kind GetKind() const { return m_Kind; }
	const std::string &GetName() const { return m_sName; }
	void SetName(const char *name); // cut at 63 characters

	// A text counts as the code of its first character: "5" is 53, and every text but the empty one is true.
	float GetNumber() const;
	int32_t GetSInt32() const;  // cut toward zero, saturated
	uint32_t GetUInt32() const; // the same; negative is 0
	bool GetBoolean() const { return GetNumber() != 0; }
	const char *GetText() const;       // null for every other kind
	std::string ConvertToText() const; // any kind but raw data and objects, which give the name
	std::string Output() const;        // "name: value", empty for a kind without a format

	// A value without a numeric kind becomes an integer: 0.5 is stored as 0.
	void SetNumber(float number);
	// Takes kind and value from the text: a number, a handler's live value ("time.ticks"), else a text. A leading
	// quote makes it a text whatever follows.
	int32_t CreateFromText(const char *text);
	// Keeps the kind where there is one, and a text's length at most.
	int32_t SetFromText(const char *text);
	// For GetConsoleVariable: the value is the handler's own field, read and written in place by the statement that
	// asked. The field must outlive that statement; null is allowed.
	void PointAt(const char *name, Kind kind, void *field);

	// Below 0 for less, 0 for equal, above 0 for greater; -2 when the two cannot be compared.
	int32_t CompareTo(const Variable &other) const;
	// 0, or -2 with nothing changed when a kind cannot take part. This value may be one of the operands.
	int32_t SetToSum(const Variable &a, const Variable &b);
	int32_t SetToDifference(const Variable &a, const Variable &b);
	int32_t SetToProduct(const Variable &a, const Variable &b);
	int32_t SetToQuotient(const Variable &a, const Variable &b);

private:
	Kind m_Kind = None;
	void *m_pData = nullptr; // one of the two below, a handler's field or a script variable's value; null without data
	KRVECTOR3 m_Own;         // room for every kind but text
	std::string m_sText;
	std::string m_sName;
};
