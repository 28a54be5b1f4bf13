#pragma once

#include "engine/ui/MenuField.h"
#include "game/screens/hud/HudItem.h"

#include <cstddef>
#include <cstdint>

class CycleField;
class SoundPlayer;
struct HudSwitch;

// The pages of the options, each built by its own layout script. Their widgets send them commands; a widget that the
// layout leaves out is not missed, but for a switch of the HUD. What a page changes acts at once, but only "appl"
// stores it.

class OptionsMain : public MenuField
{
public:
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
};

// Nothing on this page can be changed.
class OptionsController : public MenuField
{
public:
	int32_t HandleCommand(const char *, Variable **, int32_t, Variable *) override { return 0; }
};

// Which items of the in-game display are shown.
class OptionsHud : public MenuField
{
public:
	int32_t Init() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "items"

	uint32_t GetItems() const { return m_nItems; }

private:
	void ShowItems();
	void ChooseItem(const HudSwitch &item, const std::string &choice);
	void ShowPreview(const HudSwitch &item);

	uint32_t m_nItems = HUD_EVERYTHING;
};

// Volumes, and the remote's speaker. Leaving without "appl" brings the stored ones back.
class OptionsSound : public MenuField
{
public:
	~OptionsSound() override;
	int32_t Init() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "music" and the other settings

private:
	void BarMoved(const char *name);
	void Preview(const char *sound);
	void EndPreview();
	void Apply();
	void Restore();

	int32_t m_nStoredSpeaker = 1;      // the preference changes with every choice
	SoundPlayer *m_pPreview = nullptr; // borrowed from the audio manager
	int32_t m_nPreviewSound = -1;
};
