#include "game/screens/OptionsPages.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/foundation/Numbers.h"
#include "engine/script/Variable.h"
#include "engine/settings/KRPreferences.h"
#include "engine/ui/CycleField.h"
#include "engine/ui/ScrollBar.h"
#include "game/flow/Dossier.h"

#include <cstdio>
#include <cstring>
#include <string>

namespace
{
constexpr const char *ON = "cyon";
constexpr const char *OFF = "cyof";
constexpr uint32_t ALL_ITEMS = 127;

struct HudItem
{
	uint32_t word;
	const char *cycle;
	const char *preview;
};
constexpr HudItem HUD_ITEMS[] = {
    {FourCC("opwp"), "weapon", "op_gun"},          {FourCC("optm"), "team", "op_team"},
    {FourCC("oppl"), "playerswitch", "op_player"}, {FourCC("oprd"), "radar", "op_radar"},
    {FourCC("oprf"), "rifleman", "op_rifleman"},   {FourCC("opna"), "mpnames", "op_names"},
    {FourCC("ophi"), "hints", "op_hints"},
};

bool IsOn(const std::string &choice)
{
	return FourCC(choice.c_str()) == FourCC(ON);
}

// Among the page's own widgets: in a level, a soldier may be called "team".
void SelectOnOff(const Field &page, const char *cycle, bool on)
{
	if (auto *field = dynamic_cast<CycleField *>(page.GetChildByName(cycle)))
		field->SelectByKey(on ? ON : OFF);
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

int32_t ToPercent(float volume)
{
	return ToSInt32(100 * volume + 0.5f);
}
} // namespace

int32_t OptionsMain::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	switch (FourCC(word))
	{
	case FourCC("appl"):
	case FourCC("vibr"): // the choice is shown by its widget, and nobody asks for it
		return 0;
	}
	return MenuField::HandleCommand(word, arguments, count, result);
}

int32_t OptionsHud::Init()
{
	m_nItems = gDossier ? gDossier->GetHUDItems() : ALL_ITEMS;
	ShowItems();
	return 1;
}

void OptionsHud::ShowItems()
{
	for (size_t i = 0; i < std::size(HUD_ITEMS); ++i)
	{
		SelectOnOff(*this, HUD_ITEMS[i].cycle, m_nItems >> i & 1);
		ShowPreview(i);
	}
}

void OptionsHud::ShowPreview(size_t item)
{
	if (Field *preview = GetChildByName(HUD_ITEMS[item].preview))
		preview->SetFieldVisible(m_nItems >> item & 1);
}

int32_t OptionsHud::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	for (size_t i = 0; i < std::size(HUD_ITEMS); ++i)
	{
		if (FourCC(word) != HUD_ITEMS[i].word)
			continue;
		if (!count)
			return 0;
		const std::string choice = arguments[0]->ConvertToText();
		if (IsOn(choice))
			m_nItems |= 1u << i;
		else if (FourCC(choice.c_str()) == FourCC(OFF))
			m_nItems &= ~(1u << i);
		ShowPreview(i);
		return 0;
	}

	switch (FourCC(word))
	{
	case FourCC("defa"):
		m_nItems = ALL_ITEMS;
		ShowItems();
		return 0;
	case FourCC("seta"):
		if (count)
			m_nItems = arguments[0]->GetUInt32();
		ShowItems();
		return 0;
	case FourCC("appl"):
		if (gDossier)
			gDossier->SetHUDItems(m_nItems);
		return 0;
	case FourCC("opas"):
		return 0;
	}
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
	SelectOnOff(*this, "rspeakertoggle", IsRemoteSpeakerOn());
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
		fprintf(stderr, "The options could not be saved\n");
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
	switch (FourCC(word))
	{
	case FourCC("setm"):
		if (count)
			SetVolume(*this, "musicbar", arguments[0]->GetNumber());
		return 0;
	case FourCC("setv"):
		if (count)
			SetVolume(*this, "voicebar", arguments[0]->GetNumber());
		return 0;
	case FourCC("setf"):
		if (count)
			SetVolume(*this, "effectsbar", arguments[0]->GetNumber());
		return 0;
	case FourCC("scro"):
		if (count)
			BarMoved(arguments[0]->ConvertToText().c_str());
		return 0;
	case FourCC("rspk"):
		if (count)
		{
			const bool on = IsOn(arguments[0]->ConvertToText());
			gPreferences.SetPref(PREF_SOUND, PREF_SOUND_REMOTE_SPEAKER, on);
			SelectOnOff(*this, "rspeakertoggle", on);
		}
		return 0;
	case FourCC("appl"):
		Apply();
		return 0;
	case FourCC("defa"):
		SetVolume(*this, "musicbar", 0.9f);
		SetVolume(*this, "effectsbar", 1);
		SetVolume(*this, "voicebar", 1);
		SelectOnOff(*this, "rspeakertoggle", true);
		return 0;
	case FourCC("exit"):
		Restore();
		return 0;
	}
	return MenuField::HandleCommand(word, arguments, count, result);
}
