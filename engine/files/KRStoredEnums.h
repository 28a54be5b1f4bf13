#pragma once

#include "engine/files/Record.h"

#include <cstdint>

// Rendering words that files store in a numbering of their own (the KRXP types). The renderer has no counterpart for
// some stored values; several then become one.

enum KRFORMAT : uint32_t
{
	KRFORMAT_NONE = 0,
	KRFORMAT_INDEX16 = 16,
	KRFORMAT_INDEX32 = 32
};

enum KRPRIMITIVETYPE : uint32_t
{
	KRPRIMITIVETYPE_POINTLIST = 1,
	KRPRIMITIVETYPE_LINELIST,
	KRPRIMITIVETYPE_LINESTRIP,
	KRPRIMITIVETYPE_TRIANGLELIST,
	KRPRIMITIVETYPE_TRIANGLESTRIP,
	KRPRIMITIVETYPE_TRIANGLEFAN
};

enum KRPOOL : uint32_t
{
};
enum KRTEXTUREADDRESS : uint32_t
{
};
enum KRTEXTUREFILTERTYPE : uint32_t
{
};

enum KRXPFORMAT : uint32_t
{
};
enum KRXPPRIMITIVETYPE : uint32_t
{
};
enum KRXPPOOL : uint32_t
{
};
enum KRXPTEXTUREADDRESS : uint32_t
{
};
enum KRXPTEXTUREFILTERTYPE : uint32_t
{
};

// From the stored numbering to the renderer's, and back. They stop with false at the first value that has no
// counterpart and leave it and all after it unwritten. Both pointers may name the same array.
bool KRXPConvertType(const KRXPFORMAT *source, KRFORMAT *destination, uint32_t count);
bool KRXPConvertType(const KRXPPOOL *source, KRPOOL *destination, uint32_t count);
bool KRXPConvertType(const KRXPPRIMITIVETYPE *source, KRPRIMITIVETYPE *destination, uint32_t count);
bool KRXPConvertType(const KRXPTEXTUREADDRESS *source, KRTEXTUREADDRESS *destination, uint32_t count);
bool KRXPConvertType(const KRXPTEXTUREFILTERTYPE *source, KRTEXTUREFILTERTYPE *destination, uint32_t count);
bool KRXPConvertType(const KRFORMAT *source, KRXPFORMAT *destination, uint32_t count);
bool KRXPConvertType(const KRPOOL *source, KRXPPOOL *destination, uint32_t count);
bool KRXPConvertType(const KRPRIMITIVETYPE *source, KRXPPRIMITIVETYPE *destination, uint32_t count);
bool KRXPConvertType(const KRTEXTUREADDRESS *source, KRXPTEXTUREADDRESS *destination, uint32_t count);
bool KRXPConvertType(const KRTEXTUREFILTERTYPE *source, KRXPTEXTUREFILTERTYPE *destination, uint32_t count);

// A field of a record in its stored numbering: Renumbered<KRXPPOOL>(m_Pool). A value without a counterpart stays.
template <class Stored, class Value>
struct RenumberedField
{
	void ListFields(Record &record)
	{
		auto stored = static_cast<Stored>(value);
		KRXPConvertType(&value, &stored, 1);
		record(stored);
		if (!record.IsLoading() || record.HasFailed())
			return;
		value = static_cast<Value>(stored);
		KRXPConvertType(&stored, &value, 1);
	}

	Value &value;
};

template <class Stored, class Value>
RenumberedField<Stored, Value> Renumbered(Value &value)
{
	return {value};
}
