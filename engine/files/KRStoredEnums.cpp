/*
 * Translates arrays of enumeration values between the numbering in files and the renderer's. Each
 * table is indexed by the stored value and holds the renderer's, so FromStored is a lookup, while
 * ToStored searches the same table backwards from result to index. Both go through ConvertAll,
 * which ends the run at the first value that the table does not know. The macro at the end makes
 * both overloads for each of the five enumerations.
 */
#include "engine/files/KRStoredEnums.h"

#include <array>
#include <cstring>
#include <span>

namespace
{
// The renderer's value for each stored one, in the order of the stored ones.
constexpr std::array<uint32_t, 42> FORMATS = []
{
	std::array<uint32_t, 42> table = {}; // pictures: the renderer has formats of its own
	// The 40 entries before this one stay 0, which is KRFORMAT_NONE, and still count as known: a
	// stored 7 converts to 0 and succeeds, and converting that back gives a stored 0.
	table[40] = KRFORMAT_INDEX16;
	table[41] = KRFORMAT_INDEX32;
	return table;
}();
constexpr uint32_t POOLS[] = {0, 1, 2, 3};
constexpr uint32_t PRIMITIVETYPES[] = {1, 2, 3, 4, 5, 6};
// Stored 2 shares the renderer's 0 with stored 0, so a round trip turns 2 into 0.
constexpr uint32_t TEXTUREADDRESSES[] = {0, 1, 0, 3, 4};
constexpr uint32_t TEXTUREFILTERTYPES[] = {0, 0, 0, 3, 4, 5};

using Table = std::span<const uint32_t>;

// Values are moved as bytes, since source and destination may be one array under two types.
template <class Convert>
bool ConvertAll(const void *source, void *destination, uint32_t count, Convert convert)
{
	for (uint32_t i = 0; i < count; ++i)
	{
		uint32_t value;
		std::memcpy(&value, static_cast<const char *>(source) + sizeof(value) * i, sizeof(value));
		if (!convert(value))
			return false;
		std::memcpy(static_cast<char *>(destination) + sizeof(value) * i, &value, sizeof(value));
	}
	return true;
}

bool FromStored(const void *source, void *destination, uint32_t count, Table table)
{
	return ConvertAll(source, destination, count,
	                  [table](uint32_t &value)
	                  {
		                  // The index is checked before the lookup: a pool of 3 is found, a pool
		                  // of 4 is refused and keeps its value.
		                  const bool known = value < table.size();
		                  value = known ? table[value] : value;
		                  return known;
	                  });
}

bool ToStored(const void *source, void *destination, uint32_t count, Table table)
{
	return ConvertAll(source, destination, count,
	                  [table](uint32_t &value)
	                  {
		                  // The lowest index wins where entries repeat: filter type 0 stands at 0,
		                  // 1 and 2 and is stored as 0. Primitive type 4 stands at index 3 and is
		                  // stored as 3.
		                  for (uint32_t stored = 0; stored < table.size(); ++stored)
		                  {
			                  if (table[stored] == value)
			                  {
				                  value = stored;
				                  return true;
			                  }
		                  }
		                  return false;
	                  });
}
} // namespace

#define CONVERT_BOTH_WAYS(Type, TABLE)                                                                                 \
	bool KRXPConvertType(const KRXP##Type *source, KR##Type *destination, uint32_t count)                              \
	{                                                                                                                  \
		return FromStored(source, destination, count, TABLE);                                                          \
	}                                                                                                                  \
	bool KRXPConvertType(const KR##Type *source, KRXP##Type *destination, uint32_t count)                              \
	{                                                                                                                  \
		return ToStored(source, destination, count, TABLE);                                                            \
	}

CONVERT_BOTH_WAYS(FORMAT, FORMATS)
CONVERT_BOTH_WAYS(POOL, POOLS)
CONVERT_BOTH_WAYS(PRIMITIVETYPE, PRIMITIVETYPES)
CONVERT_BOTH_WAYS(TEXTUREADDRESS, TEXTUREADDRESSES)
CONVERT_BOTH_WAYS(TEXTUREFILTERTYPE, TEXTUREFILTERTYPES)
