/*
 * Deletes the object with its last reference, so the count is copied beforehand.
 */
#include "engine/foundation/KRUnknown.h"

int32_t KRUnknown::Release()
{
	const int32_t left = --m_nReferences;
	if (left == 0)
		delete this;
	return left;
}
