#pragma once

#include "engine/ui/Field.h"

#include <string>

class HalvecsViewPort;

// What the parts of the HUD share: the view that they lie on, and a font. They keep nothing of the game's: each frame
// they draw what they find.
class HudField : public Field
{
public:
	static constexpr int32_t DEPTH = 5; // over the scope, under a radial menu
	static constexpr uint32_t WHITE = 0xFFFFFFFF, YELLOW = 0xFFFF00FF, RED = 0xFF0000FF, GREEN = 0x00FF00FF,
	                          BLUE = 0x0000FFFF, HIGHLIGHT = 0xFFFF10FF;

	HudField(HalvecsViewPort &view, const char *name); // its child; the name may be null
	~HudField() override;

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	void SetFont(const char *name, int32_t size);
	// One line, in the middle of the box's height. What is too long starts at the left, and is cut.
	void DrawLabel(std::string text, const KRFLOATRECT &box, uint32_t align, uint32_t colour = WHITE) const;
	KRFLOATRECT Box(float left, float top, float width, float height) const; // from pixels of a 640 x 480 screen
	static KRFLOATRECT KeepShape(KRFLOATRECT box);                           // narrower on a wide screen

	HalvecsViewPort &m_View;

private:
	XFont *m_pFont = nullptr; // one counted use
};

// The sheet "hudbuttons"
enum HudButton : int32_t
{
	HUD_PLATE = 0,
	HUD_HEALTH_BAR = 2,
	HUD_WOUNDED_BAR,
	HUD_EMPTY_BAR,
	HUD_GOD_BAR,
	HUD_HOLDS_FIRE,
	HUD_FIRST_BADGE // the player's; those of his mates follow
};
