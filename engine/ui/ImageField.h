#pragma once

#include "engine/ui/Field.h"

#include <cstdint>
#include <memory>

class ImageArray;

// Shows one picture over its whole rectangle.
class ImageField : public Field
{
public:
	ImageField();
	ImageField(Field *parent, const char *name);
	~ImageField() override;

	// A texture; a name with an extension says the asset's kind itself. False when there is no such picture.
	bool LoadImage(const char *name);
	void FreeMemory();
	void SetAlpha(int32_t alpha);                          // 0..255
	void SetColor(uint32_t colour) { m_nColour = colour; } // 0xRRGGBBAA, multiplied with the picture
	// A click on a hot picture queues "parent.hotclick(name)".
	void SetHotImage(bool hot) { m_bHot = hot; }

	int32_t FieldRedraw() override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	std::unique_ptr<ImageArray> m_pFrame; // behind the picture: a layout's panel
	int32_t m_nTexture = -1;              // one counted use
	uint32_t m_nColour = 0xFFFFFFFF;
	bool m_bHot = false;
	bool m_bKeepsShape = false; // narrower on a wide screen, which stretches the others
};

// The base of the game's menu screens: accepting queues "app.advance()", going back "app.back()".
class GameMenuField : public ImageField
{
public:
	using ImageField::ImageField;

	int32_t FieldMenu(int32_t action, int32_t value) override;
};
