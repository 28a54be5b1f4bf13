/*
 * Freezes the game behind a menu and undoes that on closing. Open turns the state of the open
 * screens into script lines, keeps a picture of the fields, silences sound and motors and requests
 * MODE_HOME_MENU. Update draws the menu and reads its buttons; Close puts back brightness, music,
 * base field and mode. The lines are queued by RestoreScreen, a separate call for when the mode
 * has returned. What Open changes and Close undoes has to stay paired, with the earlier state held
 * in the members.
 */
#include "platform/wii/HomeMenuManager.h"

#include "engine/app/BaseApp.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundSystem.h"
#include "engine/foundation/KRScan.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/fonts/XFont.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"
#include "engine/ui/Look.h"
#include "platform/console/hbm.h"
#include "platform/console/os.h"
#include "platform/wii/PlatformModes.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/WiimoteDevice.h"

#include <cassert>
#include <utility>

HomeMenuManager *gHomeMenuManager = nullptr;

namespace
{
// What brings an open screen back to where it was, in order. A screen that answers the variable has its value put into
// the line; without a variable the line stands for itself.
constexpr struct
{
	const char *screen;
	const char *variable;
	// Row order matters: a screen's uimngr.signal line comes before the lines that set its values,
	// and they are queued in that order.
	const char *line;
	const char *whenEmpty = "";
} SCREEN_STATES[] = {
    {"optionssound", nullptr, "uimngr.signal(select_sound)"},
    {"optionssound", "music", "optionssound.setmusic(%s)"},
    {"optionssound", "effects", "optionssound.setfx(%s)"},
    {"optionssound", "voices", "optionssound.setvoice(%s)"},
    {"optionssound", "speaker", "optionssound.rspk(%s)"},
    {"optionsvideo", nullptr, "uimngr.signal(select_video)"},
    {"optionsvideo", "gamma", "optionsvideo.setgamma(%s)"},
    {"optionsvideo", "sensitivity", "optionsvideo.setsensitivity(%s)"},
    {"optionsvideo", "aimrectscale", "optionsvideo.setaimrectscale(%s)"},
    {"optionshud", nullptr, "uimngr.signal(select_hud)"},
    {"optionshud", "items", "optionshud.setall(%s)"},
    {"spsettings", "page", "spsettings.%s()"},
    {"spcontroloptionsfield", nullptr, "uimngr.signal(select_controls)"},
    {"spcontroloptionsfield", "screen", "spcontroloptionsfield.setscreen(%s)"},
    {"tutorialmain", "tutorial", "tutorialmain.settutorial(%s)"},
    {"spgamestartup", "difficulty", "spgamestartup.setdifficulty(%s)"},
    {"spmissionloadmenu", "mission", "spmissionloadmenu.selectmission(%s)"},
    {"facesel", "page", "facesel.page(%s)"},
    {"facesel", "biography", "facesel.select(%s)", "facesel_0_0"},
    {"facesel", "typed", "facesel.typed(\"%s\")"},
    {"mainmenu", "list", "mainmenu.%s()"},
    {"spgamemenu", "list", "spgamemenu.%s()"},
    {"pausemenu", "list", "pausemenu.%s()"},
    {"aareport", "member", "aareport.hotclick(teamphoto_%s)"},
    {"aareport", "page", "aareport.page(%s)"},
    {"timetag", "window", "timetag.window(%s)"},
    {"timetag", "event", "timetag.hotclick(\"ttspot_%s\")"},
    {"portfoliohvt", "card", "portfoliohvt.hotclick(\"hvtface_%s\")"},
    {"portfoliorewards", "page", "portfoliorewards.page(%s)"},
    {"portfoliorewards", "slot", "portfoliorewards.hotclick(facesel_%s)"},
};

// Empty also when there is no such screen or variable
std::string GetScreenVariable(const char *screen, const char *name)
{
	// GetConsoleVariable returns 0 on success, hence the negation.
	CommandHandler *handler = gCommander->FindCommandHandler(screen);
	Variable variable;
	return handler && !handler->GetConsoleVariable(name, &variable) ? variable.ConvertToText() : "";
}

std::vector<std::string> SaveScreenState()
{
	std::vector<std::string> lines;
	for (const auto &state : SCREEN_STATES)
	{
		if (!gCommander->FindCommandHandler(state.screen))
			continue;
		std::string value = state.variable ? GetScreenVariable(state.screen, state.variable) : "";
		if (value.empty())
			value = state.whenEmpty;
		// A value of 70 for music becomes optionssound.setmusic(70). Rows without a variable have
		// no %s and ignore the argument.
		if (!state.variable || !value.empty())
			lines.push_back(StrFormat(state.line, value.c_str()));
	}
	return lines;
}

// The lists on the profiles' page show in the backdrop's title.
std::vector<std::string> SaveProfileList()
{
	const std::string title = GetScreenVariable("basefield", "title");
	if (!gCommander->FindCommandHandler("dossiermanage"))
		return {};
	if (title.find("mm_delete_profile") != std::string::npos)
	{
		if (!gWiimoteDevice->IsLost())
			gBaseApp->SetPopupMessage(nullptr); // the question that goes with it
		return {"dossiermanage.dossdelete()"};
	}
	if (title.find("mm_load_profile") != std::string::npos)
		return {"dossiermanage.dossload()"};
	return {};
}

void ShowBaseField(bool show)
{
	if (auto *field = FindHandler<Field>("basefield"))
		field->SetFieldVisible(show);
}
} // namespace

// The menu over the darkened game
struct HomeMenuManager::Picture
{
	Picture() : font(gXFontManager->GetXFont(Look::FONT, Look::TEXT_SIZE))
	{
		// Without the pointer, which would stand still in it
		gKRRenderer->SetViewport(gPlatformApp->GetViewport());
		// The fields are drawn once, here. Draw then shows the kept copy, so later changes to the
		// fields do not appear behind the menu.
		gKRRenderer->Clear(true, true);
		gFieldManager->ProcessFieldRedraw(gFieldManager->GetRootField());
		gVeltraneEngine->KeepPicture();
	}
	~Picture() { gXFontManager->ReleaseXFont(font); }

	void Draw() const;
	void DrawLine(const char *key, float middle, uint32_t colour) const;

	ImageArray panel{"panel"};
	ImageArray button{"menubutton"};
	XFont *font; // one counted use, or null
};

void HomeMenuManager::Picture::Draw() const
{
	// Indexed by button number, so it needs one key for each of the HBMButtons, in their order.
	static constexpr const char *LABELS[] = {"home_close", "home_leave", "home_reset"};
	const KRVIEWPORT &screen = gPlatformApp->GetViewport();
	// Painted back to front: the picture, the darkening, the panel, then title and buttons.
	gVeltraneEngine->DrawKeptPicture();
	gRenderUtility->DrawScreenSpaceDarkeningPolygon(0.3f, 0.3f, 0.3f, 1);

	// The panel is measured from the first and last button: with first.top at 0.40 it starts at
	// 0.26, and the title's middle lies at 0.33, halfway between the two.
	const HBMPlace first = HBMGetPlace(0), last = HBMGetPlace(HBMButtons - 1);
	panel.DrawFrame(0, {first.top - 0.14f, first.left - 0.05f, last.bottom + 0.06f, last.right + 0.05f}, screen);
	DrawLine("home_title", first.top - 0.07f, Look::TEXT);
	for (int32_t i = 0; i < HBMButtons; ++i)
	{
		const HBMPlace place = HBMGetPlace(i);
		const bool selected = i == HBMGetSelectBtnNum();
		button.DrawFrame(selected, {place.top, place.left, place.bottom, place.right}, screen);
		DrawLine(LABELS[i], (place.top + place.bottom) / 2, selected ? Look::TEXT : Look::QUIET_TEXT);
	}
}

void HomeMenuManager::Picture::DrawLine(const char *key, float middle, uint32_t colour) const
{
	if (!font)
		return;
	const std::string text = Translate(key);
	// The height as a fraction of the display: 24 of 480 is 0.05, so a middle of 0.5 puts the top
	// at 0.475. The rectangle spans the full width for XFONT_CENTER to work in.
	const float height = static_cast<float>(font->GetScaledFontHeight()) / FieldManager::GetDisplayHeight();
	font->DrawText(text.c_str(), static_cast<int32_t>(text.size()), {middle - height / 2, 0, 1, 1},
	               XFONT_CENTER | XFONT_SINGLE_LINE, colour);
}

HomeMenuManager::HomeMenuManager()
{
	assert(!gHomeMenuManager);
	gHomeMenuManager = this;
}

HomeMenuManager::~HomeMenuManager()
{
	gHomeMenuManager = nullptr;
}

void HomeMenuManager::ReInit(int32_t mode)
{
	// The mode matters only on opening; Close returns to the one stored then.
	if (IsLoaded())
		Close();
	else
		Open(mode);
}

void HomeMenuManager::Open(int32_t mode)
{
	m_bLoaded = true;
	m_nMode = mode;
	m_RestoreLines = SaveScreenState();
	for (const std::string &line : SaveProfileList())
		m_RestoreLines.push_back(line);

	// Made before ShowBaseField(false), or the backdrop would be missing from the kept picture. A
	// new picture takes its font before the old one releases its own, so the shared font stays in
	// use throughout.
	m_pPicture = std::make_unique<Picture>();
	HBMCreate(gWiimoteDevice->GetKPADStatus(0));
	gVeltraneEngine->SetBrightness(1);
	gWiimoteDevice->ControlMotors(false);
	// Has to be read before MenuEnableMusic(false) below, or Close would not bring the menu music
	// back.
	m_bMenuMusic = gAudioManager->IsMenuMusicEnabled();
	// An ID of -1 is no music. Other music that is playing gets paused and Close resumes it; menu
	// music is stopped, and Close enables it again.
	m_bMusicAside = !m_bMenuMusic && gSoundSystem->GetCurrentMusicID() != -1;
	if (m_bMusicAside)
		gSoundSystem->PauseMusic(true); // nobody would start a level's music again
	else
		gSoundSystem->StopMusic(0);
	gAudioManager->MenuEnableMusic(false);
	gAudioManager->StopAllSounds(false);
	ShowBaseField(false);
	gWiimoteDevice->ShowCursor(true);
	// Only a request: Update ignores the buttons until the mode has changed.
	gBaseApp->RequestMode(MODE_HOME_MENU);
}

void HomeMenuManager::Close()
{
	m_bLoaded = false;
	gVeltraneEngine->SetBrightnessFromPref(gPreferences.GetPref(PREF_VIDEO, PREF_VIDEO_BRIGHTNESS));
	gAudioManager->MenuEnableMusic(m_bMenuMusic);
	if (m_bMusicAside)
		gSoundSystem->PauseMusic(false);
	ShowBaseField(true);
	gFieldManager->LeavePointer(); // it lies where this menu's button was
	gBaseApp->RequestMode(m_nMode);
}

void HomeMenuManager::RestoreScreen()
{
	// The list is emptied before the lines are queued, so a second call does nothing until the
	// menu has been opened again.
	for (const std::string &line : std::exchange(m_RestoreLines, {}))
		gCommander->AddEvent(line.c_str());
}

void HomeMenuManager::Update()
{
	// Drawn before the mode is tested, so frames between a request and the change of mode show the
	// menu too.
	if (m_pPicture)
		m_pPicture->Draw();
	if (!m_bLoaded || gBaseApp->GetMode() != MODE_HOME_MENU)
		return; // the application opens or leaves it with the next frame
	// HBMCalc may move the selection, so the old one is kept to click once per change.
	const int32_t before = HBMGetSelectBtnNum();
	int32_t choice = HBMCalc(gWiimoteDevice->GetKPADStatus(0));
	if (gWiimoteDevice->GetKPADStatus(1).pressed == KPADHome)
		choice = HBMClose; // the second player, who may have opened it
	if (choice < 0)
	{
		if (HBMGetSelectBtnNum() != before)
			gAudioManager->PlaySound("mn_fx_4click");
		return;
	}
	gAudioManager->PlaySound("mn_fx_1click");
	// Leaving and resetting keep m_bLoaded set; only Close goes back to the game.
	if (choice == HBMLeave)
		OSShutdownSystem();
	else if (choice == HBMReset)
		OSRestart();
	else
		Close();
}
