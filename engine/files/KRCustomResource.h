#pragma once

#include <vector>

#include "engine/files/KRResource.h"

// The raw bytes of one file, with a zero byte after them so that texts can be read as they are. It is named after the
// file: "data/txt/start.txt" becomes "start", of the extension "txt". This is what a loaded asset is.
class KRCustomResource : public KRResource
{
public:
	explicit KRCustomResource(KRResourceFile *file); // reads itself; without data when that fails
	~KRCustomResource() override;

	bool Read(KRResourceFile *file) override;
	bool Write(KRResourceFile *file) override;

	const void *GetData() const { return m_Data.empty() ? nullptr : m_Data.data(); }
	uint32_t GetSize() const { return m_Data.empty() ? 0 : static_cast<uint32_t>(m_Data.size() - 1); }
	const std::string &GetExtension() const { return m_sExtension; }

	// Null when there is none. Neither takes a reference.
	static KRCustomResource *Find(const void *data);
	static KRCustomResource *Find(const char *extension, const char *name, bool ignoreCase);

private:
	void Forget();

	std::string m_sExtension;
	std::vector<char> m_Data; // the zero byte included
};
