/*
 * Blocks come from posix_memalign by way of KRmallocWii, so free can release them and
 * malloc_usable_size can measure them.
 */
#include "engine/foundation/KRMemory.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <malloc.h>

void *KRmallocWii(uint32_t size, int32_t, int32_t alignment)
{
	// posix_memalign refuses alignments smaller than a pointer, so this floor takes over for 0 or
	// -4, while -32 gives 32.
	const size_t smallest = alignof(max_align_t);
	void *block = nullptr;
	const int error = posix_memalign(&block, std::max<size_t>(std::abs(alignment), smallest), size);
	return error ? nullptr : block;
}

void *KRmallocWiiDVD(uint32_t size, int32_t heap, int32_t)
{
	// Discs are read in pieces of 32 bytes. Three more are always there.
	const uint64_t rounded = (uint64_t{size} + 3 + 31) / 32 * 32;
	// Without this check a size near 4 GiB would wrap in the cast. Size 29 rounds to 32, and 30 to
	// 64.
	if (rounded > UINT32_MAX)
		return nullptr;
	void *block = KRmallocWii(static_cast<uint32_t>(rounded), heap, 32);
	if (block)
		std::memset(block, 0, rounded);
	return block;
}

void *KRreallocWii(void *block, uint32_t size, int32_t heap, int32_t alignment)
{
	void *moved = KRmallocWii(size, heap, alignment);
	if (moved && block)
	{
		// The old size is not passed in, so the allocator's own figure bounds the copy.
		std::memcpy(moved, block, std::min<size_t>(size, malloc_usable_size(block)));
		std::free(block);
	}
	return moved;
}

void KRfreeWii(void *block)
{
	std::free(block);
}
