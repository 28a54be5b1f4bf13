#include "engine/render/textures/TextureMap.h"

#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/KRScan.h"
#include "engine/render/textures/TextureManager.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstring>
#include <string>

namespace
{

constexpr uint32_t NAME_SIZE = 1024;  // room for a stored name
constexpr uint32_t MOST_FRAMES = 400; // of one flip-book; no more textures can be loaded at a time
constexpr size_t LONGEST_BASE_NAME = 64;

int32_t Acquire(const std::string &name)
{
	return gTextureManager ? gTextureManager->AcquireTexture(name.c_str()) : -1;
}

void Release(int32_t texture)
{
	if (gTextureManager)
		gTextureManager->ReleaseTexture(texture);
}

void WriteName(KRFile *file, int32_t texture)
{
	const char *name = gTextureManager ? gTextureManager->GetTextureName(texture) : nullptr;
	const std::string text = name ? name : "MissingTexture";
	WriteCharString(file, &text, NAME_SIZE);
}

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

uint32_t FrameTextureMapAnimator::Read(KRFile *file)
{
	uint32_t count;
	if (!file || !ReadCount(file, &count, sizeof(uint32_t)))
		return 0;
	Clear();
	for (uint32_t i = 0; i < count && !file->WasCut(); ++i)
	{
		std::string name;
		ReadCharString(file, &name, NAME_SIZE);
		m_aFrames.push_back(Acquire(name));
	}
	float reserved;
	ReadSInt32(file, &m_nFinishMode);
	ReadFloat(file, &reserved);
	ReadFloat(file, &m_fFrameTime);
	m_tStart = KRAbsoluteTime(0);
	return !file->WasCut();
}

uint32_t FrameTextureMapAnimator::Write(KRFile *file) const
{
	if (!file)
		return 0;
	const uint32_t count = uint32_t(m_aFrames.size());
	const float reserved = 0;
	WriteUInt32(file, &count);
	for (int32_t frame : m_aFrames)
		WriteName(file, frame);
	WriteSInt32(file, &m_nFinishMode);
	WriteFloat(file, &reserved);
	WriteFloat(file, &m_fFrameTime);
	return file->Success();
}

void FrameTextureMapAnimator::LoadTextures(uint32_t count, const char *baseName)
{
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

	const int64_t period = std::max<int64_t>(1, ToSInt64(1000 * m_fFrameTime));
	const int64_t turned = std::max<int64_t>(0, (now - m_tStart).GetValue()) / period;
	const int32_t frame = m_aFrames[turned % m_aFrames.size()];
	if (gTextureManager)
		gTextureManager->AddRefTexture(frame);
	map.SetTexture(frame);
}

uint32_t TextureMap::Read(KRFile *file)
{
	bool animated = false, cubeMap = false;
	ReadBoolean(file, &animated);
	SetTexture(-1);
	m_pAnimator.reset();
	if (animated)
	{
		m_pAnimator = std::make_unique<FrameTextureMapAnimator>();
		if (!m_pAnimator->Read(file))
			return 0;
	}
	else
	{
		std::string name;
		ReadCharString(file, &name, NAME_SIZE);
		ReadBoolean(file, &cubeMap);
		if (file->WasCut())
			return 0;
		if (!cubeMap)
			SetTexture(Acquire(name));
	}
	float reserved;
	ReadUInt32(file, &m_dwStage);
	ReadKRTEXTUREADDRESS(file, m_aAddressModes, 3);
	ReadKRTEXTUREFILTERTYPE(file, m_aFilterTypes, 3);
	ReadFloat(file, &m_fMipBias);
	ReadFloat(file, &reserved);
	ReadKRVECTOR3(file, &m_vScroll);
	ReadKRMATRIX(file, &m_Transform);
	ReadBoolean(file, &m_bUVAnimated);
	m_tScrolled = KRAbsoluteTime(0);
	m_bDefaultTransform = m_vScroll == KRVECTOR3{} && IsDefault(m_Transform);
	return !file->WasCut();
}

uint32_t TextureMap::Write(KRFile *file) const
{
	const bool animated = m_pAnimator != nullptr;
	WriteBoolean(file, &animated);
	if (animated)
	{
		m_pAnimator->Write(file);
	}
	else
	{
		// A cube map is read back as no texture at all, which is what a map without one needs.
		const bool cubeMap = m_nTexture < 0;
		WriteName(file, m_nTexture);
		WriteBoolean(file, &cubeMap);
	}
	const float reserved = 0;
	WriteUInt32(file, &m_dwStage);
	WriteKRTEXTUREADDRESS(file, m_aAddressModes, 3);
	WriteKRTEXTUREFILTERTYPE(file, m_aFilterTypes, 3);
	WriteFloat(file, &m_fMipBias);
	WriteFloat(file, &reserved);
	WriteKRVECTOR3(file, &m_vScroll);
	WriteKRMATRIX(file, &m_Transform);
	WriteBoolean(file, &m_bUVAnimated);
	return file->Success();
}

void TextureMap::Hold(int32_t texture, bool ours)
{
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
	for (int i = 0; i < 3; ++i)
		if (rates[i] != 0)
			m_Transform.m[3][i] = float(std::fmod(m_Transform.m[3][i] + rates[i] * seconds, 1.0));
	m_tScrolled = now;
}
