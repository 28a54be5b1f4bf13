/*
 * Reads, writes and moves the texture of a material, which is either one picture or a flip-book of
 * several. The same field lists serve loading and saving, and pictures are stored by name because
 * ids hold only while the program runs. Update lets the flip-book choose its frame, then scrolls
 * the transform by the time since the last update. Uses of textures are counted: the flip-book
 * keeps one for each frame, and the map takes another for the frame it shows.
 */
#include "engine/render/textures/TextureMap.h"

#include "engine/foundation/KRScan.h"
#include "engine/render/textures/TextureManager.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstring>
#include <string>

namespace
{

constexpr uint32_t MOST_FRAMES = 400; // of one flip-book; no more textures can be loaded at a time
constexpr size_t LONGEST_BASE_NAME = 64;

int32_t Acquire(const std::string &name)
{
	return gTextureManager->AcquireTexture(name.c_str());
}

void Release(int32_t texture)
{
	if (gTextureManager)
		gTextureManager->ReleaseTexture(texture);
}

std::string GetStoredName(int32_t texture)
{
	const char *name = gTextureManager->GetTextureName(texture);
	// Names are compared without case, so this finds "missingtexture" when read back.
	return name ? name : "MissingTexture";
}

// A flip-book's texture, by its name
struct StoredFrame
{
	void ListFields(Record &record) { record(CharString(name)); }

	std::string name;
};

bool IsDefault(const KRMATRIX &transform)
{
	constexpr float expected[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 1}};
	return std::equal(&expected[0][0], &expected[0][0] + 16, &transform.m[0][0]);
}

} // namespace

FrameTextureMapAnimator::~FrameTextureMapAnimator()
{
	Clear();
}

void FrameTextureMapAnimator::Clear()
{
	for (int32_t frame : m_aFrames)
		Release(frame);
	m_aFrames.clear();
}

void FrameTextureMapAnimator::ListFields(Record &record)
{
	std::vector<StoredFrame> frames;
	for (const int32_t frame : m_aFrames)
		frames.push_back({GetStoredName(frame)});
	record(Counted(frames, sizeof(uint32_t)), m_nFinishMode, Padding(4), m_fFrameTime);
	if (!record.IsLoading() || record.HasFailed())
		return;
	// The old frames go only after the record was read without failure.
	Clear();
	for (const StoredFrame &frame : frames)
		m_aFrames.push_back(Acquire(frame.name));
	// Zero and not -1000: a loaded flip-book counts from the start of the clock, not from when it
	// is first shown.
	m_tStart = KRAbsoluteTime(0);
}

void FrameTextureMapAnimator::LoadTextures(uint32_t count, const char *baseName)
{
	// Reads at most 64 characters, then cuts back to the last letter: "water_01" becomes "water",
	// and its first frame "water0000". A name without letters leaves the flip-book empty.
	std::string stem(baseName, strnlen(baseName, LONGEST_BASE_NAME));
	while (!stem.empty() && !std::isalpha(static_cast<unsigned char>(stem.back())))
		stem.pop_back();

	Clear();
	if (stem.empty())
		return;
	for (uint32_t i = 0; i < std::min(count, MOST_FRAMES); ++i)
		m_aFrames.push_back(Acquire(StrFormat("%s%04u", stem.c_str(), i)));
}

void FrameTextureMapAnimator::UpdateTextureMap(TextureMap &map, KRAbsoluteTime now)
{
	if (m_tStart.GetValue() < 0)
		m_tStart = now;
	if (m_aFrames.empty())
		return;

	// At least 1 ms, as it is divided by. With 0.25 seconds and 3 frames, 1100 ms give 1100 / 250
	// = 4 turns and so frame 4 % 3 = 1.
	const int64_t period = std::max<int64_t>(1, ToSInt64(1000 * m_fFrameTime));
	const int64_t turned = std::max<int64_t>(0, (now - m_tStart).GetValue()) / period;
	const int32_t frame = m_aFrames[turned % m_aFrames.size()];
	// The map takes over a use and gives it back at the next change; without this one it would
	// give back the flip-book's own.
	if (gTextureManager)
		gTextureManager->AddRefTexture(frame);
	map.SetTexture(frame);
}

void TextureMap::ListFields(Record &record)
{
	ListPicture(record);
	record(m_dwStage);
	for (KRTEXTUREADDRESS &mode : m_aAddressModes)
		record(Renumbered<KRXPTEXTUREADDRESS>(mode));
	for (KRTEXTUREFILTERTYPE &filter : m_aFilterTypes)
		record(Renumbered<KRXPTEXTUREFILTERTYPE>(filter));
	record(m_fMipBias, Padding(4), m_vScroll, m_Transform, m_bUVAnimated);
	if (!record.IsLoading())
		return;
	m_tScrolled = KRAbsoluteTime(0);
	m_bDefaultTransform = m_vScroll == KRVECTOR3{} && IsDefault(m_Transform);
}

// A flip-book, or one texture by its name.
void TextureMap::ListPicture(Record &record)
{
	bool animated = m_pAnimator != nullptr;
	record(animated);
	if (record.IsLoading())
	{
		// Gives back the present picture before another is read, so a failed read leaves the map
		// with none.
		SetTexture(-1);
		m_pAnimator = animated ? std::make_unique<FrameTextureMapAnimator>() : nullptr;
	}
	if (animated)
		return record(*m_pAnimator);

	std::string name = GetStoredName(m_nTexture);
	bool cubeMap = m_nTexture < 0; // it is read back as no texture at all, which is what a map without one needs
	record(CharString(name), cubeMap);
	if (record.IsLoading() && !record.HasFailed() && !cubeMap)
		SetTexture(Acquire(name));
}

void TextureMap::Hold(int32_t texture, bool ours)
{
	// A borrowed texture is not released here, since its use is still the caller's.
	if (m_bTextureOurs)
		Release(m_nTexture);
	m_nTexture = texture;
	m_bTextureOurs = ours;
}

void TextureMap::Update(KRAbsoluteTime now)
{
	if (m_pAnimator)
		m_pAnimator->UpdateTextureMap(*this, now);
	if (m_tScrolled.GetValue() < 0)
		m_tScrolled = now;

	const double seconds = double((now - m_tScrolled).GetValue()) / 1000;
	const float rates[3] = {m_vScroll.x, m_vScroll.y, m_vScroll.z};
	// Whole pictures are dropped, as 0.9 + 0.2 becomes 0.1, which keeps the offset small and
	// exact. An axis without a rate is skipped: the stored offset of 1 would otherwise turn into
	// 0.
	for (int i = 0; i < 3; ++i)
		if (rates[i] != 0)
			m_Transform.m[3][i] = float(std::fmod(m_Transform.m[3][i] + rates[i] * seconds, 1.0));
	m_tScrolled = now;
}
