#pragma once

#include "engine/ui/CycleField.h"

// A choice from a few labelled entries.
class PopUpField : public CycleField
{
public:
	void SetSelected(int32_t index) { Select(index, false); }
};
