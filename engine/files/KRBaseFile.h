#pragma once

#include "engine/files/KRURL.h"

#include <cstdint>
#include <string>

// What a KRFile holds: one way to get at the bytes. What it answers to the questions of KRFile is described there.
class KRBaseFile
{
public:
	explicit KRBaseFile(const char *name) : m_sName(name ? name : "") {}
	virtual ~KRBaseFile() = default;

	virtual bool Close() = 0;
	virtual bool IsValid() const = 0;
	virtual KRFileType GetType() const = 0;
	virtual uint32_t Tell() = 0;
	virtual uint32_t Size() = 0;
	virtual bool Seek(int32_t offset, int32_t origin) = 0;
	virtual uint32_t Read(void *destination, uint32_t size) = 0; // the bytes that arrived
	virtual uint32_t Write(const void *, uint32_t) { return Fail(); }
	virtual bool Flush() { return Fail(); }

	std::string m_sName;
	int32_t m_nError = 0; // -1 a failure, 1 a use at or behind the end

protected:
	bool Fail(int32_t error = -1)
	{
		m_nError = error;
		return false;
	}
};
