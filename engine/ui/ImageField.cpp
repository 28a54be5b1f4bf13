/*
 * Draws a texture, a frame or both over the field's rectangle, tinted by one shared colour. A
 * picture comes in through LoadImage or the word "load" and is held as one counted texture until
 * the next load, FreeMemory or the destructor gives it back. The frame comes from the word "look"
 * and is drawn first, so that the picture lies over it.
 */
#include "engine/ui/ImageField.h"

#include "engine/foundation/KRText.h"
#include "engine/render/RenderUtility.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/script/Words.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageArray.h"

#include <algorithm>

ImageField::ImageField() = default;

ImageField::ImageField(Field *parent, const char *name)
{
	SetFieldParent(parent);
	SetFieldName(name);
}

ImageField::~ImageField()
{
	FreeMemory();
}

bool ImageField::LoadImage(const char *name)
{
	// The old texture goes first, so a failed load leaves the field without a picture rather than
	// with the previous one.
	FreeMemory();
	const std::string kind = ExtractFileExtension(name);
	if (name && *name)
		m_nTexture =
		    gTextureManager->AcquireTexture(RemoveFileExtension(name).c_str(), kind.empty() ? "wtx" : kind.c_str());
	return m_nTexture >= 0;
}

void ImageField::FreeMemory()
{
	if (m_nTexture >= 0)
		gTextureManager->ReleaseTexture(m_nTexture);
	m_nTexture = -1;
}

void ImageField::SetAlpha(int32_t alpha)
{
	// The alpha is the lowest byte of the colour: 0xFFFFFFFF with 128 becomes 0xFFFFFF80, and 300
	// counts as 255.
	m_nColour = (m_nColour & 0xFFFFFF00) | static_cast<uint32_t>(std::clamp(alpha, 0, 255));
}

int32_t ImageField::FieldRedraw()
{
	if (m_pFrame)
	{
		UseViewport();
		m_pFrame->DrawFrame(0, {0, 0, 1, 1}, GetViewport(), m_nColour);
	}
	if (m_nTexture >= 0)
	{
		// The picture is narrowed about its middle: a factor of 0.75 gives left 0.125 and right
		// 0.875 at full height.
		const float width = m_bKeepsShape ? FieldManager::GetWideScreenFactor() : 1;
		const KRFLOATRECT place = {0, (1 - width) / 2, 1, (1 + width) / 2};
		UseViewport();
		gRenderUtility->DrawScreenSpacePolygon(m_nTexture, nullptr, &place, m_nColour);
	}
	return Field::FieldRedraw();
}

int32_t ImageField::FieldMouse(uint32_t code, uint32_t held, uint32_t, float, float, float)
{
	if (!m_bHot || !IsClick(code, held))
		return 0;
	TellParent("hotclick");
	return 1;
}

int32_t ImageField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<ImageField> WORDS[] = {
	    {"load", Exactly(1, REFUSE),
	     [](auto &image, Arguments in)
	     {
		     if (!image.LoadImage(in.Text(0).c_str()))
			     ReportFault(in.Text(0), "is no picture");
	     }},
	    {"look", Exactly(1, REFUSE),
	     [](auto &image, Arguments in) { image.m_pFrame = std::make_unique<ImageArray>(in.Text(0).c_str()); }},
	    {"keepshape", ANY, [](auto &image, Arguments) { image.m_bKeepsShape = true; }},
	    {"setimagecolor", Exactly(4, REFUSE), [](auto &image, Arguments in) { image.m_nColour = ReadColour(in); }},
	    {"colour", Exactly(4, REFUSE), [](auto &image, Arguments in) { image.m_nColour = ReadColour(in); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}

int32_t GameMenuField::FieldMenu(int32_t action, int32_t value)
{
	// The base sees an action only when LeavePage has not taken it.
	return LeavePage(action, "app.back()") || ImageField::FieldMenu(action, value);
}
