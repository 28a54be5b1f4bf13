#pragma once

#include "engine/files/KRStoredEnums.h"
#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"

#include <memory>
#include <vector>

class KRFile;
class TextureMap;

// A flip-book: shows the textures of a numbered series one after the other, for ever.
class FrameTextureMapAnimator
{
public:
	FrameTextureMapAnimator() = default;
	~FrameTextureMapAnimator();
	FrameTextureMapAnimator(const FrameTextureMapAnimator &) = delete;
	FrameTextureMapAnimator &operator=(const FrameTextureMapAnimator &) = delete;

	void ListFields(Record &record);

	// Loads "water0000", "water0001" ... when the base name is "water_01" or "water".
	void LoadTextures(uint32_t count, const char *baseName);
	void SetFrameTime(float seconds) { m_fFrameTime = seconds; }
	void SetFinishMode(int32_t mode) { m_nFinishMode = mode; }

	void UpdateTextureMap(TextureMap &map, KRAbsoluteTime now);

private:
	void Clear();

	std::vector<int32_t> m_aFrames; // texture ids, one use each
	float m_fFrameTime = 1;         // seconds
	int32_t m_nFinishMode = 0;      // stored only
	KRAbsoluteTime m_tStart{-1000}; // -1000 until the first frame is shown
};

// A material's texture with all that moves it: a transform, scroll rates and perhaps a flip-book.
class TextureMap
{
public:
	TextureMap() = default;
	~TextureMap() { SetTexture(-1); }
	TextureMap(const TextureMap &) = delete;
	TextureMap &operator=(const TextureMap &) = delete;

	void ListFields(Record &record);

	int32_t GetTexture() const { return m_nTexture; }
	void SetTexture(int32_t texture) { Hold(texture, true); }     // takes over the caller's use
	void BorrowTexture(int32_t texture) { Hold(texture, false); } // for one draw; the use stays the caller's

	// Turns the flip-book and scrolls on to this time.
	void Update(KRAbsoluteTime now);

	KRMATRIX m_Transform;                                 // of texture coordinates
	KRVECTOR3 m_vScroll;                                  // by so much of the picture in a second
	std::unique_ptr<FrameTextureMapAnimator> m_pAnimator; // null for a still picture
	// As most files have it: still, and one picture further down, which changes nothing. It need not be sent again.
	bool m_bDefaultTransform = false;

	bool m_bRepeats = true; // or its edges go on beyond them; whoever draws with the map decides, files do not

	// Stored, and without an effect here: each texture decides how it is filtered.
	uint32_t m_dwStage = 0;
	float m_fMipBias = -1;
	KRTEXTUREADDRESS m_aAddressModes[3] = {};
	KRTEXTUREFILTERTYPE m_aFilterTypes[3] = {};
	bool m_bUVAnimated = false;

private:
	void ListPicture(Record &record);
	void Hold(int32_t texture, bool ours);

	int32_t m_nTexture = -1;
	bool m_bTextureOurs = true;
	KRAbsoluteTime m_tScrolled{-1000}; // -1000 until it is drawn
};
