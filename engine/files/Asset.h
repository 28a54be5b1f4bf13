#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// An asset's bytes, held until the holder ends. A zero byte follows them, so a text may be read as a C string.
class Asset
{
public:
	Asset() = default;
	Asset(const char *kind, const std::string &name); // empty when there is none
	Asset(Asset &&other) noexcept { Swap(other); }
	Asset &operator=(Asset &&other) noexcept;
	~Asset();

	explicit operator bool() const { return m_pData != nullptr; }
	const char *GetData() const { return m_pData; }
	uint32_t GetSize() const { return m_nSize; }
	std::string_view GetBytes() const { return {m_pData, m_nSize}; }
	const std::string &GetFileName() const { return m_sFileName; } // "rock.wtx", for complaints

private:
	void Swap(Asset &other);

	const char *m_pData = nullptr;
	uint32_t m_nSize = 0;
	std::string m_sFileName;
};
