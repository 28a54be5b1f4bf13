#pragma once

#include "engine/ui/Field.h"

// Shows one picture over its whole rectangle.
class ImageField : public Field
{
public:
	ImageField() = default;
	ImageField(Field *parent, const char *name);
	~ImageField() override;

	bool LoadImage(const char *name); // false when there is no such picture; none is shown then
	void FreeMemory();
	void SetAlpha(int32_t alpha);   // 0..255
	void SetColor(uint32_t colour); // 0xRRGGBBAA, multiplied with the picture
	// A click on a hot picture queues "parent.hotclick(name)".
	void SetHotImage(bool hot) { m_bHot = hot; }

	int32_t FieldRedraw() override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	int32_t m_nTexture = -1; // one counted use
	uint32_t m_nColour = 0xFFFFFFFF;
	bool m_bHot = false;
};

// The base of the game's menu screens: accepting queues "app.advance()", going back "app.back()".
class GameMenuField : public ImageField
{
public:
	GameMenuField(Field *parent, const char *name) : ImageField(parent, name) {}

	int32_t FieldMenu(int32_t action, int32_t value) override;
};
