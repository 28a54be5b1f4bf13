#include "game/screens/options/OptionsPages.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Numbers.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/CycleField.h"
#include "engine/ui/ScrollBar.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/screens/Widgets.h"

#include <cassert>
#include <cstring>
#include <string>

struct HudSwitch
{
	HudItem item;
	uint32_t word;
	const char *cycle;
	const char *preview;
};

namespace
{
constexpr const char *ON = "cyon";
constexpr const char *OFF = "cyof";

constexpr HudSwitch HUD_SWITCHES[] = {
    {HUD_WEAPON, FourCC("opwp"), "weapon", "op_gun"},
    {HUD_SQUAD_PANELS, FourCC("optm"), "team", "op_team"},
    {HUD_PLAYER_PANEL, FourCC("oppl"), "playerswitch", "op_player"},
    {HUD_RADAR, FourCC("oprd"), "radar", "op_radar"},
    {HUD_RIFLEMAN_PANEL, FourCC("oprf"), "rifleman", "op_rifleman"},
    {HUD_NAMES, FourCC("opna"), "mpnames", "op_names"},
    {HUD_HINTS, FourCC("ophi"), "hints", "op_hints"},
};
static_assert(1u << std::size(HUD_SWITCHES) == HUD_EVERYTHING + 1, "an item of the HUD has no switch");

bool IsOn(const std::string &choice)
{
	return FourCC(choice.c_str()) == FourCC(ON);
}

void ShowOnOff(const Field &page, const char *cycle, bool on)
{
	ShowEntry(page, cycle, on ? ON : OFF);
}

void SetBar(const Field &page, const char *name, float part)
{
	if (auto *bar = dynamic_cast<ScrollBar *>(page.GetChildByName(name)))
		bar->SetScrollValue(ToSInt32(static_cast<float>(bar->GetScrollMax()) * part + 0.5f));
}

// By the bar's name; the bar shows it where the page has one.
void SetVolume(const Field &page, const char *bar, float volume)
{
	switch (FourCC(bar))
	{
	case FourCC("musi"):
		gAudioManager->SetGlobalMusicVolume(volume);
		break;
	case FourCC("voic"):
		gAudioManager->SetGlobalVoiceVolume(volume);
		break;
	case FourCC("effe"):
		gAudioManager->SetGlobalSoundVolume(volume);
		break;
	}
	SetBar(page, bar, volume);
}

bool IsRemoteSpeakerOn()
{
	return gPreferences.GetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER) != 0;
}

void SetRemoteSpeaker(const Field &page, bool on)
{
	gPreferences.SetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER, on);
	ShowOnOff(page, "rspeakertoggle", on);
}

int32_t ToPercent(float volume)
{
	return ToSInt32(100 * volume + 0.5f);
}
} // namespace

int32_t OptionsMain::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<OptionsMain> WORDS[] = {
	    {"apply", ANY, NO_EFFECT},
	    {"vibration", ANY, NO_EFFECT}, // the choice is shown by its widget, and nobody asks for it
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return MenuField::HandleCommand(word, arguments, count, result);
}

int32_t OptionsHud::Init()
{
	m_nItems = gDossier ? gDossier->GetHUDItems() : HUD_EVERYTHING;
	ShowItems();
	return 1;
}

void OptionsHud::ShowItems()
{
	for (const HudSwitch &item : HUD_SWITCHES)
	{
		assert(FindWidget<CycleField>(*this, item.cycle)); // in optionshud-wii.txt
		ShowOnOff(*this, item.cycle, m_nItems & item.item);
		ShowPreview(item);
	}
}

void OptionsHud::ShowPreview(const HudSwitch &item)
{
	if (Field *preview = GetChildByName(item.preview))
		preview->SetFieldVisible(m_nItems & item.item);
}

void OptionsHud::ChooseItem(const HudSwitch &item, const std::string &choice)
{
	if (IsOn(choice))
		m_nItems |= item.item;
	else if (FourCC(choice.c_str()) == FourCC(OFF))
		m_nItems &= ~item.item;
	ShowPreview(item);
}

int32_t OptionsHud::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	for (const HudSwitch &item : HUD_SWITCHES)
	{
		if (FourCC(word) != item.word)
			continue;
		if (const Arguments in(arguments, count, result); in.Has(0))
			ChooseItem(item, in.Text(0));
		return HANDLED;
	}

	static constexpr Word<OptionsHud> WORDS[] = {
	    {"defaults", ANY,
	     [](auto &page, Arguments)
	     {
		     page.m_nItems = HUD_EVERYTHING;
		     page.ShowItems();
	     }},
	    {"setall", ANY,
	     [](auto &page, Arguments in)
	     {
		     page.m_nItems = in.Unsigned(0, page.m_nItems);
		     page.ShowItems();
	     }},
	    {"apply", ANY,
	     [](auto &page, Arguments)
	     {
		     if (!gDossier)
			     return;
		     gDossier->SetHUDItems(page.m_nItems);
		     if (gDossier->IsLoaded())
			     gDossier->SaveDossier();
		     gHalvecsApp->UpdateHUD();
	     }},
	    {"opas", ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return MenuField::HandleCommand(word, arguments, count, result);
}

int32_t OptionsHud::GetConsoleVariable(const char *name, Variable *variable)
{
	if (strcmp(name, "items"))
		return MenuField::GetConsoleVariable(name, variable);
	variable->PointAt(name, Variable::UInt32, &m_nItems);
	return 0;
}

OptionsSound::~OptionsSound()
{
	Restore();
}

int32_t OptionsSound::Init()
{
	m_nStoredSpeaker = gPreferences.GetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER);
	SetBar(*this, "musicbar", gAudioManager->GetMusicVolume());
	SetBar(*this, "voicebar", gAudioManager->GetVoiceVolume());
	SetBar(*this, "effectsbar", gAudioManager->GetSoundVolume());
	ShowOnOff(*this, "rspeakertoggle", IsRemoteSpeakerOn());
	return 1;
}

void OptionsSound::BarMoved(const char *name)
{
	const auto *bar = dynamic_cast<ScrollBar *>(GetChildByName(name));
	if (!bar || !bar->GetScrollMax())
		return;
	SetVolume(*this, name, static_cast<float>(bar->GetScrollValue()) / static_cast<float>(bar->GetScrollMax()));
	if (FourCC(name) == FourCC("voic"))
		Preview("random_voice_sample");
	else if (FourCC(name) == FourCC("effe"))
		Preview("w_m16_firesingle");
}

void OptionsSound::Preview(const char *sound)
{
	const int32_t id = gAudioManager->GetSoundID(sound);
	if (id < 0)
		return;
	if (!m_pPreview || id != m_nPreviewSound || !m_pPreview->IsPlaying())
	{
		EndPreview();
		m_pPreview = gAudioManager->GetSoundPlayer(id, false, false, SOUND_REMOTE_NONE);
		m_nPreviewSound = id;
		if (m_pPreview)
			m_pPreview->Play(false);
	}
	if (m_pPreview)
		m_pPreview->SetVolumeFloat(1);
}

void OptionsSound::EndPreview()
{
	if (m_pPreview)
		gAudioManager->ReleaseSoundPlayer(m_pPreview);
	m_pPreview = nullptr;
}

void OptionsSound::Restore()
{
	EndPreview();
	gPreferences.SetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER, m_nStoredSpeaker);
	gPreferences.ApplySoundPrefs();
}

void OptionsSound::Apply()
{
	m_nStoredSpeaker = gPreferences.GetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER);
	gPreferences.SetPref(PREF_SOUND, PREF_SOUND_MUSIC, ToPercent(gAudioManager->GetMusicVolume()));
	gPreferences.SetPref(PREF_SOUND, PREF_SOUND_EFFECTS, ToPercent(gAudioManager->GetSoundVolume()));
	gPreferences.SetPref(PREF_SOUND, PREF_SOUND_VOICES, ToPercent(gAudioManager->GetVoiceVolume()));
	if (!gPreferences.WritePrefs())
		gHalvecsApp->PostNotice("err_save_failed");
}

int32_t OptionsSound::GetConsoleVariable(const char *name, Variable *variable)
{
	const struct
	{
		const char *name;
		float value;
	} volumes[] = {{"music", gAudioManager->GetMusicVolume()},
	               {"effects", gAudioManager->GetSoundVolume()},
	               {"voices", gAudioManager->GetVoiceVolume()}};
	for (const auto &volume : volumes)
		if (!strcmp(name, volume.name))
		{
			variable->Declare(name, Variable::Float);
			variable->SetNumber(volume.value);
			return 0;
		}
	if (strcmp(name, "speaker"))
		return MenuField::GetConsoleVariable(name, variable);
	variable->CreateFromText(IsRemoteSpeakerOn() ? "'cyon" : "'cyof");
	return 0;
}

int32_t OptionsSound::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<OptionsSound> WORDS[] = {
	    {"setmusic", AtLeast(1), [](auto &page, Arguments in) { SetVolume(page, "musicbar", in.Number(0)); }},
	    {"setvoice", AtLeast(1), [](auto &page, Arguments in) { SetVolume(page, "voicebar", in.Number(0)); }},
	    {"setfx", AtLeast(1), [](auto &page, Arguments in) { SetVolume(page, "effectsbar", in.Number(0)); }},
	    {"scroll", AtLeast(1), [](auto &page, Arguments in) { page.BarMoved(in.Text(0).c_str()); }},
	    {"rspk", AtLeast(1), [](auto &page, Arguments in) { SetRemoteSpeaker(page, IsOn(in.Text(0))); }},
	    {"apply", ANY, [](auto &page, Arguments) { page.Apply(); }},
	    {"defaults", ANY,
	     [](auto &page, Arguments)
	     {
		     SetVolume(page, "musicbar", 0.9f);
		     SetVolume(page, "effectsbar", 1);
		     SetVolume(page, "voicebar", 1);
		     SetRemoteSpeaker(page, true);
	     }},
	    {"exit", ANY, [](auto &page, Arguments) { page.Restore(); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return MenuField::HandleCommand(word, arguments, count, result);
}
