#pragma once

#include <cstdarg>
#include <cstdint>
#include <memory>
#include <string>

class KRBaseFile;
class KRURL;
enum KRFileType : uint32_t;

// Everything that is read or written passes through one of these: a file of the disc or of the save folder, a block of
// memory, or a window of another file. An empty handle answers every question with 0 and reads nothing.
//
// Positions and sizes count bytes. Reading and writing count whole items: less than asked for means the end of the
// file, or a failure. Error() is 0 while all is well.
class KRFile
{
public:
	KRFile();
	KRFile(const char *path, const char *mode);
	KRFile(const KRURL *locator, const char *mode);
	KRFile(const KRFile &) = delete;
	KRFile &operator=(const KRFile &) = delete;
	virtual ~KRFile(); // closes, so what was written is kept

	// Each replaces what the handle held before, and leaves it empty on failure.
	// Reading looks on the disc first, then in the save folder. "w" and "a" write to the save folder, where the old
	// file stays untouched until Close() has put the whole new one in its place.
	bool Open(const char *path, const char *mode);
	bool Open(const void *data, uint32_t size, const char *mode, const char *name); // borrowed, for reading only
	bool Open(std::string &bytes, const char *name);                                // borrowed, for writing only
	// The parent stays its owner's and must stay open; any number of windows may share it.
	bool Open(KRFile *parent, uint32_t offset, uint32_t size, const char *mode, const char *name);
	bool Open(const KRURL *locator, const char *mode);

	// False when anything that was written did not arrive; the old file is then still there.
	virtual bool Close();

	uint32_t Read(void *destination, uint32_t itemSize, uint32_t count);
	uint32_t Write(const void *source, uint32_t itemSize, uint32_t count); // 0 where nothing can be written
	uint32_t WriteString(const char *text);
	[[gnu::format(printf, 2, 3)]] uint32_t Format(const char *format, ...);
	uint32_t FormatVA(va_list arguments, const char *format);
	bool Flush();
	int32_t GetChar(); // -1 at the end
	// What is left of a line with its line feed, up to a zero byte; null at the end. Needs room for maximum + 1.
	char *GetString(char *buffer, uint32_t maximum);

	// True when some read since the opening got less than it asked for. A loader may read all its fields and ask once.
	bool WasCut() const { return m_bCut; }

	bool Seek(int32_t offset, int32_t origin); // origin 0 the start, 1 the position, 2 the end
	bool SetPosition(uint32_t position);
	uint32_t Tell() const; // all bits set when there is none, as at the end of a memory file
	uint32_t GetPos() const { return Tell(); }
	uint32_t Size();
	uint32_t RemainingSize();
	bool EndOfFile(); // the end then shows in Error(), too

	int32_t Error() const;
	bool Success() const { return m_pFile && Error() == 0; }
	bool IsValid() const;
	KRFileType GetType() const; // KRFILE_ANY for an empty handle
	const char *GetFileName() const;
	void SetFileName(const char *name);

private:
	bool Take(std::unique_ptr<KRBaseFile> file);

	std::unique_ptr<KRBaseFile> m_pFile;
	bool m_bCut = false;
};
