#include "game/screens/options/OptionsVideo.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Words.h"
#include "engine/settings/KRPreferences.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/Widgets.h"
#include "platform/wii/VeltraneEngine.h"

#include <algorithm>
#include <span>
#include <utility>

VideoQuality gVideoQuality;

namespace
{
constexpr int32_t USUAL_VALUE = 10, GREATEST_VALUE = 20;

constexpr struct
{
	const char *bar;
	uint32_t preference;
} BARS[] = {
    {"gamma", PREF_VIDEO_BRIGHTNESS}, {"wiimotebar", PREF_VIDEO_SENSITIVITY}, {"wiimoteaimbar", PREF_VIDEO_DEAD_ZONE}};

// The entries of the cycle fields, by the level that each stands for
using Keys = std::span<const char *const>;
constexpr const char *SWITCH[] = {"cyof", "cyon"};
constexpr const char *DETAIL[] = {"cylo", "cyme", "cyhi"};
constexpr const char *AMOUNT[] = {"cyof", "cylo", "cyhi"};
constexpr const char *QUALITY[] = {"cyof", "cylo", "cyme", "cyhi"};
constexpr const char *SAMPLES[] = {"cyof", "cy1a", "cy2a", "cy3a", "cy4a"};
constexpr const char *FILTERS[] = {"cybi", "cytr", "cya1", "cya2", "cya3", "cya4", "cya5"};
constexpr const char *PRESENTATIONS[] = {"cyf1", "cyw1", "cyf3", "cyw3"}; // bit 0 windowed, bit 1 deep colours

constexpr struct
{
	const char *cycle;
	Keys keys;
} DEPENDENT_OPTIONS[OPTIONS_THAT_CAN_BE_DISABLED] = {
    {"decals", AMOUNT}, {"ragdoll_quality", QUALITY}, {"reflections", SWITCH}, {"shadows", SWITCH}};

int32_t GetLevel(Keys keys, const std::string &choice, int32_t otherwise = 0)
{
	const auto found = std::ranges::find(keys, choice);
	return found == keys.end() ? otherwise : static_cast<int32_t>(found - keys.begin());
}

void WarnOfHighSetting(const char *revertLine)
{
	gHalvecsApp->Ask("warn_highsetting", "optionsvideo.cntd()", "btn_a_confirm", "btn_b_revert", revertLine);
}

void SetAntialiasing(const Field &page, int32_t level)
{
	gVideoQuality.antialiasing = level ? 1 << level : 0;
	ShowEntry(page, "antialaising", SAMPLES[level]);
}

void ChooseAntialiasing(OptionsVideo &page, Arguments in)
{
	const int32_t level = GetLevel(SAMPLES, in.Text(0), -1);
	if (level > 0 && gVideoQuality.antialiasing == 0)
		WarnOfHighSetting("optionsvideo.rvta()");
	if (level >= 0)
		SetAntialiasing(page, level);
}

void SetPresentation(const Field &page, const VideoQuality::Display &display)
{
	SelectEntry(page, "presentation", PRESENTATIONS[2 * (display.colourDepth == 32) + display.windowed]);
}

void ChoosePresentation(OptionsVideo &, Arguments in)
{
	const int32_t bits = GetLevel(PRESENTATIONS, in.Text(0), -1);
	if (bits < 0)
		return;
	gVideoQuality.display.windowed = bits & 1;
	gVideoQuality.display.colourDepth = bits & 2 ? 32 : 16;
}

// "rs07" is the eighth.
void ChooseResolution(OptionsVideo &, Arguments in)
{
	if (const std::string choice = in.Text(0); choice.size() > 2)
		gVideoQuality.display.resolution = static_cast<int32_t>(ParseInteger(choice.substr(2)).value_or(0));
}

template <auto MEMBER, const auto &KEYS>
constexpr auto CHOOSE = [](auto &, Arguments in) { gVideoQuality.*MEMBER = GetLevel(KEYS, in.Text(0)); };

template <OptionsThatCanBeDisabled OPTION>
constexpr auto CHOOSE_DEPENDENT = [](auto &, Arguments in)
{
	int32_t &level = gVideoQuality.levels[OPTION];
	level = GetLevel(DEPENDENT_OPTIONS[OPTION].keys, in.Text(0), OPTION == OPTION_RAGDOLL_QUALITY ? level : 0);
};
} // namespace

OptionsVideo::~OptionsVideo()
{
	const int32_t stored = gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_BRIGHTNESS);
	if (stored != GetGamma() && gHalvecsApp->GetAppMode() != eHALVECS_HOME_MENU)
		gVeltraneEngine->SetBrightnessFromPref(stored);
}

int32_t OptionsVideo::Init()
{
	for (int32_t setting = 0; setting < SETTINGS; ++setting)
		Set(setting, gPreferences.GetPref(PREF_VIDEO, BARS[setting].preference));
	return 1;
}

// ---- What is stored

void OptionsVideo::Set(int32_t setting, int32_t value)
{
	m_Values[setting] = std::clamp(value, 0, GREATEST_VALUE);
	SetBarValue(*this, BARS[setting].bar, m_Values[setting]);
	if (setting == GAMMA)
		gVeltraneEngine->SetBrightnessFromPref(GetGamma());
}

void OptionsVideo::ReadBars()
{
	for (int32_t setting = 0; setting < SETTINGS; ++setting)
		Set(setting, GetBarValue(*this, BARS[setting].bar, m_Values[setting]));
}

void OptionsVideo::Apply() const
{
	for (int32_t setting = 0; setting < SETTINGS; ++setting)
		gPreferences.SetPref(PREF_VIDEO, BARS[setting].preference, m_Values[setting]);
	gPreferences.ApplyVideoPrefs();
	if (!gPreferences.WritePrefs())
		gHalvecsApp->PostNotice("err_save_failed");
}

int32_t OptionsVideo::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<OptionsVideo> WORDS[] = {
	    {"scroll", ANY, [](auto &page, Arguments) { page.ReadBars(); }},
	    {"setgamma", AtLeast(1), [](auto &page, Arguments in) { page.Set(GAMMA, in.Integer(0)); }},
	    {"setsensitivity", AtLeast(1), [](auto &page, Arguments in) { page.Set(SENSITIVITY, in.Integer(0)); }},
	    {"setaimrectscale", AtLeast(1), [](auto &page, Arguments in) { page.Set(AIM_SCALE, in.Integer(0)); }},
	    {"defaults", ANY,
	     [](auto &page, Arguments)
	     {
		     for (int32_t setting = 0; setting < SETTINGS; ++setting)
			     page.Set(setting, USUAL_VALUE);
	     }},
	    {"reinit", ANY,
	     [](auto &page, Arguments)
	     {
		     for (int32_t setting = 0; setting < SETTINGS; ++setting)
			     page.Set(setting, page.m_Values[setting]);
	     }},
	    {"apply", ANY, [](auto &page, Arguments) { page.Apply(); }},
	};
	const Arguments in(arguments, count, result);
	if (const auto answer = RunWord(WORDS, *this, word, in))
		return *answer;
	if (const auto answer = RunQualityWord(word, in))
		return *answer;
	return MenuField::HandleCommand(word, arguments, count, result);
}

int32_t OptionsVideo::GetConsoleVariable(const char *name, Variable *variable)
{
	return AnswerNumbers(
	    name, *variable,
	    {{"gamma", GetGamma()}, {"sensitivity", GetWiimoteSensitivity()}, {"aimrectscale", GetWiimoteAimRectScale()}});
}

// ---- Quality

// A disabled option shows "off", and remembers what it was.
void OptionsVideo::ChangeEnableState(OptionsThatCanBeDisabled option, bool enable)
{
	if (option == OPTION_SHADOWS && (gVideoQuality.renderDetail == 0 || gVideoQuality.display.colourDepth != 32))
		enable = false;
	const auto &[cycle, keys] = DEPENDENT_OPTIONS[option];
	int32_t &before = m_LevelsBefore[option];
	if (enable && before)
		SelectEntry(*this, cycle, keys[std::exchange(before, 0)]);
	else if (!enable && !before)
	{
		before = gVideoQuality.levels[option];
		SelectEntry(*this, cycle, keys[0]);
	}
	EnableWidgets(*this, {cycle}, enable);
}

void OptionsVideo::ChooseRenderDetail(const std::string &choice)
{
	const int32_t level = gVideoQuality.renderDetail = GetLevel(DETAIL, choice);
	ChangeEnableState(OPTION_SHADOWS, level > 0);
	ChangeEnableState(OPTION_REFLECTIONS, level > 1);
	ChangeEnableState(OPTION_RAGDOLL_QUALITY, level > 0);
}

// The video memory holds the textures of medium detail, but not those of the highest.
void OptionsVideo::ChooseTextureDetail(const std::string &choice)
{
	static constexpr int32_t HIGHEST = 2;
	m_nTextureDetailBefore = std::exchange(gVideoQuality.textureDetail, GetLevel(DETAIL, choice));
	if (gVideoQuality.textureDetail == HIGHEST)
		WarnOfHighSetting("optionsvideo.rvtd()");
}

void OptionsVideo::RevertDisplay()
{
	gVideoQuality.display = m_Confirmed;
	SelectEntry(*this, "resolution", StrFormat("rs%02d", m_Confirmed.resolution));
	SetPresentation(*this, m_Confirmed);
	Apply();
}

std::optional<int32_t> OptionsVideo::RunQualityWord(const char *word, Arguments given)
{
	static constexpr ArgumentCount CHOICE = Exactly(1);
	static constexpr Word<OptionsVideo> WORDS[] = {
	    {"resolution", CHOICE, CALL<ChooseResolution>},
	    {"presentation", CHOICE, CALL<ChoosePresentation>},
	    {"cnfm", ANY, [](auto &page, Arguments) { page.m_Confirmed = gVideoQuality.display; }},
	    {"rvrt", ANY, [](auto &page, Arguments) { page.RevertDisplay(); }},

	    {"alai", CHOICE, CALL<ChooseAntialiasing>},
	    {"rvta", ANY, [](auto &page, Arguments) { SetAntialiasing(page, 0); }},
	    {"txdt", CHOICE, [](auto &page, Arguments in) { page.ChooseTextureDetail(in.Text(0)); }},
	    {"rvtd", ANY,
	     [](auto &page, Arguments)
	     {
		     gVideoQuality.textureDetail = page.m_nTextureDetailBefore;
		     SelectEntry(page, "texture_detial", DETAIL[gVideoQuality.textureDetail]);
	     }},
	    {"cntd", ANY, NO_EFFECT}, // the player has read the warning

	    {"rndt", CHOICE, [](auto &page, Arguments in) { page.ChooseRenderDetail(in.Text(0)); }},
	    {"decals", CHOICE, CHOOSE_DEPENDENT<OPTION_DECALS>},
	    {"rgdl", CHOICE, CHOOSE_DEPENDENT<OPTION_RAGDOLL_QUALITY>},
	    {"reflections", CHOICE, CHOOSE_DEPENDENT<OPTION_REFLECTIONS>},
	    {"shadows", CHOICE, CHOOSE_DEPENDENT<OPTION_SHADOWS>},

	    {"chdt", CHOICE, CHOOSE<&VideoQuality::characterDetail, DETAIL>},
	    {"ptdt", CHOICE, CHOOSE<&VideoQuality::particleDetail, AMOUNT>},
	    {"mipmaps", CHOICE, CHOOSE<&VideoQuality::mipmaps, SWITCH>},
	    {"enef", CHOICE, CHOOSE<&VideoQuality::effects, SWITCH>},
	    {"vsync", CHOICE, CHOOSE<&VideoQuality::verticalSync, SWITCH>},
	    {"txfl", CHOICE,
	     [](auto &, Arguments in)
	     { gVideoQuality.textureFilter = GetLevel(FILTERS, in.Text(0), gVideoQuality.textureFilter); }},
	};
	return RunWord(WORDS, *this, word, given);
}
