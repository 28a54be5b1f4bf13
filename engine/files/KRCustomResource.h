#pragma once

#include "engine/files/KRResource.h"

#include <memory>

// The raw bytes of one file, with a zero byte after them so that texts can be read as they are. It is named after the
// file: "data/txt/start.txt" becomes "start", of the extension "txt". This is what a loaded asset is.
class KRCustomResource : public KRResource
{
public:
	explicit KRCustomResource(KRResourceFile *file); // reads itself; without data when that fails
	~KRCustomResource() override;

	bool Read(KRResourceFile *file) override; // false, and no data, for an empty or a cut file
	bool Write(KRResourceFile *file) override;

	const void *GetData() const { return m_pData.get(); }
	uint32_t GetSize() const { return m_nSize; }

	// Null when there is none. Neither takes a reference.
	static KRCustomResource *Find(const void *data);
	static KRCustomResource *Find(const char *extension, const char *name, bool ignoreCase);

private:
	void Forget();

	std::string m_sExtension;
	std::unique_ptr<char[]> m_pData; // the zero byte included
	uint32_t m_nSize = 0;            // without it
};
