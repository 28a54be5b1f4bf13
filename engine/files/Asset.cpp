/*
 * Holds an asset's data for as long as the object lives: acquired on construction, released on
 * destruction if there was any.
 */
#include "engine/files/Asset.h"

#include "engine/files/KRAssetManager.h"

#include <utility>

Asset::Asset(const char *kind, const std::string &name) : m_sFileName(name + "." + kind)
{
	m_pData = static_cast<const char *>(gAssetManager->AcquireAsset(kind, name.c_str(), &m_nSize));
	if (!m_pData)
		m_nSize = 0;
}

Asset &Asset::operator=(Asset &&other) noexcept
{
	Asset taken(std::move(other));
	// The former data passes to the temporary, which releases it on return.
	Swap(taken);
	return *this;
}

Asset::~Asset()
{
	if (m_pData)
		gAssetManager->ReleaseAsset(m_pData);
}

void Asset::Swap(Asset &other)
{
	std::swap(m_pData, other.m_pData);
	std::swap(m_nSize, other.m_nSize);
	std::swap(m_sFileName, other.m_sFileName);
}
