#include "engine/script/Variable.h"

#include "engine/foundation/KRScan.h"
#include "engine/foundation/Numbers.h"
#include "engine/script/CommandHandler.h"
#include "engine/script/Commander.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <functional>

namespace
{
constexpr size_t MAX_CONCATENATION = 1023; // a script in a loop could grow a text without end

constexpr uint32_t UNSIGNED_KINDS = Variable::UInt8 | Variable::UInt16 | Variable::UInt32 | Variable::Hex;
constexpr uint32_t SIGNED_KINDS = Variable::SInt8 | Variable::SInt16 | Variable::SInt32;
constexpr uint32_t NUMERIC_KINDS = UNSIGNED_KINDS | SIGNED_KINDS | Variable::Float;

size_t SizeOf(Variable::Kind kind)
{
	switch (kind)
	{
	case Variable::UInt8:
	case Variable::SInt8:
		return 1;
	case Variable::UInt16:
	case Variable::SInt16:
		return 2;
	case Variable::Vector:
		return sizeof(KRVECTOR3);
	default:
		return 4;
	}
}

// The signed kind of the same width.
Variable::Kind SignedKind(Variable::Kind kind)
{
	switch (kind)
	{
	case Variable::UInt8:
		return Variable::SInt8;
	case Variable::UInt16:
		return Variable::SInt16;
	case Variable::UInt32:
	case Variable::Hex:
		return Variable::SInt32;
	default:
		return kind;
	}
}

template <class Value>
Value Read(const void *data)
{
	Value value;
	std::memcpy(&value, data, sizeof(value));
	return value;
}

int64_t ReadInteger(const char *text)
{
	return std::clamp<int64_t>(std::strtoll(text, nullptr, 10), INT32_MIN, UINT32_MAX);
}
} // namespace

float Variable::GetNumber() const
{
	if (m_Kind == Float)
		return Read<float>(m_pData);
	if (m_Kind & NUMERIC_KINDS)
		return static_cast<float>(GetInteger());
	return m_Kind == Text ? static_cast<unsigned char>(*GetText()) : 0;
}

int64_t Variable::GetInteger() const
{
	switch (m_Kind)
	{
	case UInt8:
		return Read<uint8_t>(m_pData);
	case SInt8:
		return Read<int8_t>(m_pData);
	case UInt16:
		return Read<uint16_t>(m_pData);
	case SInt16:
		return Read<int16_t>(m_pData);
	case SInt32:
		return Read<int32_t>(m_pData);
	default:
		return Read<uint32_t>(m_pData);
	}
}

int32_t Variable::GetSInt32() const
{
	const float number = GetNumber();
	return std::isnan(number) ? INT32_MIN : ToSInt32(number);
}

uint32_t Variable::GetUInt32() const
{
	return ToUInt32(GetNumber());
}

const char *Variable::GetText() const
{
	return m_Kind == Text ? static_cast<const std::string *>(m_pData)->c_str() : nullptr;
}

std::string Variable::ConvertToText() const
{
	switch (m_Kind)
	{
	case Float:
		return StrFormat("%f", GetNumber());
	case Hex:
		return StrFormat("%x", Read<uint32_t>(m_pData));
	case Text:
		return *static_cast<const std::string *>(m_pData);
	case Vector:
	{
		const auto vector = Read<KRVECTOR3>(m_pData);
		return StrFormat("%f, %f, %f", vector.x, vector.y, vector.z);
	}
	case Colour:
	{
		const auto *channels = static_cast<const uint8_t *>(m_pData);
		return StrFormat("%u, %u, %u, %u", channels[0], channels[1], channels[2], channels[3]);
	}
	case None:
	case Object:
	case RawData:
		return m_sName;
	default:
		return std::to_string(GetInteger());
	}
}

std::string Variable::Output() const
{
	switch (m_Kind)
	{
	case None:
	case Object:
	case RawData:
		return {};
	case Vector:
	{
		const auto vector = Read<KRVECTOR3>(m_pData);
		return m_sName + StrFormat(": x: %f, y: %f, z: %f", vector.x, vector.y, vector.z);
	}
	case Colour:
	{
		const auto *channels = static_cast<const uint8_t *>(m_pData);
		return m_sName +
		       StrFormat(": alpha %u, red %u, green %u, blue %u", channels[0], channels[1], channels[2], channels[3]);
	}
	default:
		return m_sName + ": " + ConvertToText();
	}
}

void Variable::SetNumber(float number)
{
	if (m_Kind == Float)
		std::memcpy(m_pData, &number, sizeof(number));
	else if (m_Kind == Text)
		*static_cast<std::string *>(m_pData) = StrFormat("%f", number);
	else if (!(m_Kind & NUMERIC_KINDS))
		number < 0 ? Become(SInt32, ToSInt32(number)) : Become(UInt32, ToUInt32(number));
	else
	{
		if (number < 0)
			m_Kind = SignedKind(m_Kind);
		StoreInteger(m_Kind & (UInt32 | Hex) ? int64_t{ToUInt32(number)} : int64_t{ToSInt32(number)});
	}
}

void Variable::CreateFromText(const char *text)
{
	if (*text == '"' || *text == '\'')
		return BecomeText(text + 1);
	if ((*text >= 'a' && *text <= 'z') || (*text >= 'A' && *text <= 'Z'))
	{
		// A value of its own: the handler may be gone before the script is done with it.
		if (!PointAtConsoleVariable(text))
			BecomeText(text);
		else if (m_Kind == Text)
			BecomeText(GetText());
		else if (m_Kind & ~(Object | RawData))
			m_pData = std::memcpy(m_Own, m_pData, SizeOf(m_Kind));
		return;
	}
	char *end;
	const float number = std::strtof(text, &end);
	if (end == text)
		PointAt(m_sName, None, nullptr);
	else if (*text == '-' && number == static_cast<float>(ToSInt32(number)))
		Become(SInt32, ToSInt32(number));
	else if (*text != '-' && number == static_cast<float>(ToUInt32(number)))
		Become(UInt32, ToUInt32(number));
	else
		Become(Float, number);
}

void Variable::SetFromText(const char *text)
{
	if (m_Kind == Text)
	{
		auto &stored = *static_cast<std::string *>(m_pData);
		stored = std::string(text, strnlen(text, stored.size()));
	}
	else if (m_Kind == Float)
		SetNumber(std::strtof(text, nullptr));
	else if (m_Kind == Hex || !(m_Kind & NUMERIC_KINDS))
	{
		const std::string name = m_sName; // a handler's variable would bring its own
		CreateFromText(text);
		m_sName = name;
	}
	else
	{
		if (std::strtof(text, nullptr) < 0)
			m_Kind = SignedKind(m_Kind);
		StoreInteger(ReadInteger(text));
	}
}

void Variable::Declare(const std::string &name, Kind kind)
{
	m_sName = name;
	if (kind & NUMERIC_KINDS)
		Become(kind, uint32_t{0});
}

void Variable::PointAt(const std::string &name, Kind kind, void *field)
{
	m_sName = name;
	m_Kind = field ? kind : None;
	m_pData = field;
}

bool Variable::PointAtConsoleVariable(const char *text)
{
	CommandHandler *handler = gCommander ? gCommander->FindCommandHandler(text) : nullptr;
	if (!handler)
		return false;
	m_Kind = None; // some handlers know every name and have no value for it
	m_pData = nullptr;
	const char *dot = std::strchr(text, '.');
	return handler->GetConsoleVariable(dot ? dot + 1 : text, this) == 0;
}

// The low bits, as many as the kind has.
void Variable::StoreInteger(int64_t value)
{
	std::memcpy(m_pData, &value, SizeOf(m_Kind));
}

template <class Value>
void Variable::Become(Kind kind, Value value)
{
	static_assert(sizeof(value) <= sizeof(m_Own));
	m_Kind = kind;
	m_pData = std::memcpy(m_Own, &value, sizeof(value));
}

void Variable::BecomeText(const char *text)
{
	m_sText = text;
	m_Kind = Text;
	m_pData = &m_sText;
}

int32_t Variable::CompareTo(const Variable &other) const
{
	const auto compare = [](auto a, auto b) { return (a > b) - (a < b); };
	if (m_Kind == Text && other.m_Kind == Text)
		return std::strcmp(GetText(), other.GetText());
	if (!(m_Kind & NUMERIC_KINDS) || !(other.m_Kind & NUMERIC_KINDS))
		return -2;
	if (m_Kind == Float || other.m_Kind == Float)
		return compare(GetNumber(), other.GetNumber());
	// Between integers the left one decides: -1 on the right of an unsigned number is the greatest there is.
	if (m_Kind & SIGNED_KINDS)
		return compare(static_cast<int32_t>(GetInteger()), static_cast<int32_t>(other.GetInteger()));
	return compare(static_cast<uint32_t>(GetInteger()), static_cast<uint32_t>(other.GetInteger()));
}

int32_t Variable::SetToSum(const Variable &a, const Variable &b)
{
	if (a.m_Kind == Text || b.m_Kind == Text)
		return SetToConcatenation(a, b);
	return SetToResult(a, b, std::plus<float>());
}

int32_t Variable::SetToDifference(const Variable &a, const Variable &b)
{
	return SetToResult(a, b, std::minus<float>());
}

int32_t Variable::SetToProduct(const Variable &a, const Variable &b)
{
	return SetToResult(a, b, std::multiplies<float>());
}

int32_t Variable::SetToQuotient(const Variable &a, const Variable &b)
{
	return SetToResult(a, b, [](float x, float y) { return x / y; });
}

// A number and a vector meet component by component.
template <class Operation>
int32_t Variable::SetToResult(const Variable &a, const Variable &b, Operation operation)
{
	constexpr uint32_t OPERANDS = NUMERIC_KINDS | Vector;
	if (!(a.m_Kind & OPERANDS) || !(b.m_Kind & OPERANDS))
		return -2;
	if (a.m_Kind != Vector && b.m_Kind != Vector)
	{
		const float number = operation(a.GetNumber(), b.GetNumber());
		if (m_Kind == None)
			CreateFromText(StrFormat("%f", number));
		else
			SetNumber(number);
		return 0;
	}
	if (m_Kind != Vector)
		return -2; // nowhere to put three numbers
	const auto components = [](const Variable &value)
	{
		const float number = value.GetNumber();
		return value.m_Kind == Vector ? Read<KRVECTOR3>(value.m_pData) : KRVECTOR3{number, number, number};
	};
	const KRVECTOR3 x = components(a), y = components(b);
	const KRVECTOR3 vector{operation(x.x, y.x), operation(x.y, y.y), operation(x.z, y.z)};
	std::memcpy(m_pData, &vector, sizeof(vector));
	return 0;
}

int32_t Variable::SetToConcatenation(const Variable &a, const Variable &b)
{
	std::string text;
	for (const Variable *part : {&a, &b})
	{
		if (part->m_Kind == Text)
			text += part->GetText();
		else if (part->m_Kind & NUMERIC_KINDS)
			text += StrFormat(part->m_Kind == Float ? "%f" : "%1.0f", part->GetNumber());
		else
			return -2;
	}
	text.resize(std::min(text.size(), MAX_CONCATENATION));
	if (m_Kind == Text)
		*static_cast<std::string *>(m_pData) = text;
	else
		SetFromText(text.c_str()); // which makes a new value of a fresh one
	return 0;
}
