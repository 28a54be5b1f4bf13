#pragma once

#include "engine/ui/ImageField.h"

#include <cstdint>

// Says why the map is lost, and what the player can do now. It takes all keys while it is there.
class FailDialogField : public ImageField
{
public:
	enum Offer // beside quitting
	{
		RESTART_CHECKPOINT,
		RESTART_MAP,
		ONLY_QUIT
	};

	FailDialogField(Field *parent, int32_t reason, Offer offer); // a FailReason; any other leaves the text empty

	int32_t FieldKey(int32_t, int32_t) override { return 1; }

private:
	void AddReason(int32_t reason);
	void AddButton(const char *name, float top, const char *label, const char *line);
};
