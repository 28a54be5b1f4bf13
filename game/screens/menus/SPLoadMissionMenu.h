#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/ui/ImageField.h"

// Steps through the campaign's levels, here called areas, and starts one that the profile has reached.
class SPLoadMissionMenu : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
	static const char *AreaToImage(uint32_t area);
	void HandleNext() { Step(1); }
	void HandlePrevious() { Step(-1); }

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "mission": the area

private:
	void Step(int32_t step);
	void ShowArea(uint32_t area);
	void LoadArea() const;

	uint32_t m_nArea = 0;
	KRAbsoluteTime m_tNextStep; // steps before it are ignored
};
