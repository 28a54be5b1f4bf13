#pragma once

#include "engine/foundation/Handle.h"
#include "engine/ui/ImageArray.h"
#include "game/screens/hud/HudField.h"

class SkinnedCharacterNode;
class WeaponNode;

// A bar for one character's health. While he is down it blinks, and shows what is left of his life.
class HealthField : public Field
{
public:
	explicit HealthField(Field *parent) { SetFieldParent(parent); }

	int32_t FieldRedraw() override;

	Handle<SkinnedCharacterNode> m_pCharacter; // its panel says whose

private:
	ImageArray m_Buttons{"hudbuttons"};
};

// One of the player's mates: his number, name and health, what he is doing, and whether he holds his fire.
class TeamMemberHUD : public HudField
{
public:
	TeamMemberHUD(HalvecsViewPort &view, const char *name, int32_t slot); // in the squad, 1 to 3

	void Restart() { m_pMember = nullptr; }
	void RemoveDeadGuyFromHUD(const SkinnedCharacterNode *character);

	void UpdateViewport() override;
	int32_t FieldRedraw() override; // hides itself when nobody has its slot
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	void SnapshotRestart() override;

private:
	const int32_t m_nSlot;
	ImageArray m_Buttons{"hudbuttons"};
	Handle<SkinnedCharacterNode> m_pMember;
	HealthField *m_pHealth = nullptr; // our child
};

// What the two players' panels share: a line with a title and the rounds, and beside it the rate of fire.
class WeaponPanel : public HudField
{
public:
	static constexpr int32_t FONT_SIZE = 15;
	static constexpr float TITLE_WIDTH = 110; // pixels of a 640 x 480 screen; a longer title is cut

protected:
	WeaponPanel(HalvecsViewPort &view, const char *name);

	// From so many pixels on. Without a weapon there is only the title.
	void DrawWeaponLine(float left, const std::string &title, const SkinnedCharacterNode &holder) const;

	ImageArray m_Buttons{"hudbuttons"}, m_Pictures{"playerhud"};
};

// The character whom the view follows: his stance, health and weapon.
class PlayerHUD : public WeaponPanel
{
public:
	PlayerHUD(HalvecsViewPort &view, const char *name);

	void UpdateViewport() override;
	int32_t FieldRedraw() override; // 0 without a character
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	HealthField *m_pHealth = nullptr; // our child
};

// The weapon of the mate whom the second remote steers.
class RiflemanHUD : public WeaponPanel
{
public:
	RiflemanHUD(HalvecsViewPort &view, const char *name) : WeaponPanel(view, name) {}

	int32_t FieldRedraw() override; // 0 without such a mate
};
