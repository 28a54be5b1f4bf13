#pragma once

#include "engine/ui/MenuField.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>

class Arguments;

enum OptionsThatCanBeDisabled : int32_t
{
	OPTION_DECALS,
	OPTION_RAGDOLL_QUALITY,
	OPTION_REFLECTIONS,
	OPTION_SHADOWS,
	OPTIONS_THAT_CAN_BE_DISABLED
};

// How well the game shall be drawn. The video page keeps these choices for the run; the renderer has one quality only,
// so the disc's layout offers none of them.
struct VideoQuality
{
	struct Display
	{
		int32_t resolution = 0; // an index
		int32_t colourDepth = 32;
		bool windowed = false;
	};

	Display display;
	int32_t renderDetail = 0; // 0 to 2, like the next three
	int32_t textureDetail = 2;
	int32_t particleDetail = 2;
	int32_t characterDetail = 0;
	int32_t antialiasing = 0; // samples
	int32_t textureFilter = 1;
	std::array<int32_t, OPTIONS_THAT_CAN_BE_DISABLED> levels = {1, 1, 0, 0}; // 0 is off
	bool mipmaps = true;
	bool effects = true;
	bool verticalSync = false;
};
extern VideoQuality gVideoQuality;

// Brightness, and how the pointer aims. Brightness shows at once; leaving without "appl" brings the stored one back.
class OptionsVideo : public MenuField
{
public:
	~OptionsVideo() override;

	int32_t Init() override;
	// Each from 0 to 20
	int32_t GetGamma() const { return m_Values[GAMMA]; }
	int32_t GetWiimoteSensitivity() const { return m_Values[SENSITIVITY]; }
	int32_t GetWiimoteAimRectScale() const { return m_Values[AIM_SCALE]; }
	void ChangeEnableState(OptionsThatCanBeDisabled option, bool enable);

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "gamma" and the other two

private:
	enum Setting
	{
		GAMMA,
		SENSITIVITY,
		AIM_SCALE,
		SETTINGS
	};

	void Set(int32_t setting, int32_t value); // and its bar
	void ReadBars();
	void Apply() const;

	std::optional<int32_t> RunQualityWord(const char *word, Arguments given);
	void ChooseRenderDetail(const std::string &choice);
	void ChooseTextureDetail(const std::string &choice);
	void RevertDisplay();

	std::array<int32_t, SETTINGS> m_Values = {};
	std::array<int32_t, OPTIONS_THAT_CAN_BE_DISABLED> m_LevelsBefore = {}; // of what the page has disabled, else 0
	VideoQuality::Display m_Confirmed;
	int32_t m_nTextureDetailBefore = gVideoQuality.textureDetail;
};
