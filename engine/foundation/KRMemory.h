#pragma once

#include <cstdint>

// Large or aligned blocks. The console had two heaps (0 and 1) with a low and a high end, and callers still say which
// they mean; here there is one. All of these return null when there is no memory.

void *KRmallocWii(uint32_t size, int32_t heap, int32_t alignment);  // a negative alignment meant the heap's high end
void *KRmallocWiiDVD(uint32_t size, int32_t heap, int32_t fromEnd); // zero-filled, with room to spare for disc reads
void *KRreallocWii(void *block, uint32_t size, int32_t heap, int32_t alignment); // the old block stays when null
void KRfreeWii(void *block);
