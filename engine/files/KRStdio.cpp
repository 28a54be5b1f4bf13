/*
 * Wraps KRFile in functions shaped like those of C's stdio and adds helpers that load, write, find
 * and list files. KRfopen makes a handle on the heap, which KRfclose closes and deletes. The calls
 * that seek, flush or ask for the end return the handle's error instead of a result of their own,
 * 0 while all is well.
 */
#include "engine/files/KRStdio.h"

#include "engine/files/KRFile.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRMemory.h"
#include "engine/foundation/KRString.h"
#include "platform/console/dvd.h"
#include "platform/console/nand.h"
#include "platform/wii/ErrorScreens.h"

KRFile *KRfopen(const char *path, const char *mode)
{
	auto file = std::make_unique<KRFile>(path, mode);
	return file->IsValid() ? file.release() : nullptr;
}

int32_t KRfclose(KRFile *file)
{
	file->Close();
	// Read after Close(), which can still fail, and before the handle is gone.
	const int32_t error = file->Error();
	delete file;
	return error;
}

uint32_t KRfread(void *buffer, uint32_t itemSize, uint32_t count, KRFile *file)
{
	return file->Read(buffer, itemSize, count);
}

uint32_t KRfwrite(const void *buffer, uint32_t itemSize, uint32_t count, KRFile *file)
{
	return file->Write(buffer, itemSize, count);
}

int32_t KRfseek(KRFile *file, int32_t offset, int32_t origin)
{
	file->Seek(offset, origin);
	return file->Error();
}

int32_t KRfsetpos(KRFile *file, const uint32_t *position)
{
	file->SetPosition(*position);
	return file->Error();
}

int32_t KRfflush(KRFile *file)
{
	file->Flush();
	return file->Error();
}

int32_t KRfeof(KRFile *file)
{
	// The end sets error 1, but an earlier failure gives a value other than 0 too, so a loop that
	// runs until the end also stops then.
	file->EndOfFile();
	return file->Error();
}

uint32_t KRftell(KRFile *file)
{
	return file->Tell();
}

uint32_t KRfprintf(KRFile *file, const char *format, ...)
{
	va_list arguments;
	va_start(arguments, format);
	const uint32_t written = file->FormatVA(arguments, format);
	va_end(arguments);
	return written;
}

bool WriteTextFile(const std::string &path, const std::string &text)
{
	KRFile *file = KRfopen(path.c_str(), "w");
	if (file)
		KRfwrite(text.data(), 1, static_cast<uint32_t>(text.size()), file);
	return (file && KRfclose(file) == 0) || Complain(path, "could not be written");
}

uint32_t KRFileSize(KRFile *file)
{
	return file ? file->Size() : 0;
}

uint32_t KRFileSize(const char *path)
{
	return KRFile(path, "rb").Size();
}

void *KRFileLoad(const char *path, const char *mode, uint32_t *size, uint32_t before, uint32_t after)
{
	KRFile file(path, mode);
	*size = file.Size();
	// With 100 bytes, 32 before and 1 after, 133 are taken and the file lies from 32 to 131. The
	// result points to the block, not to the file in it, and the room around the file is not
	// filled here. The size is set even when null is returned.
	const uint64_t room = uint64_t(before) + *size + after;
	if (*size == 0 || room > UINT32_MAX)
		return nullptr;
	char *block = static_cast<char *>(KRmallocWiiDVD(static_cast<uint32_t>(room), 1, 0));
	if (block && file.Read(block + before, 1, *size) == *size)
		return block;
	KRfreeWii(block);
	return nullptr;
}

bool KRFileExists(const char *path)
{
	uint8_t type = 0;
	return DVDConvertPathToEntrynum(path) >= 0 || (NANDCheckResult(NANDGetType(path, &type)) == 0 && type == 1);
}

bool KRFileObtainMachinePath(const char *path, std::string *output)
{
	if (!path || !output)
		return false;
	*output = path;
	return true;
}

uint32_t ResolveFileSystemElements(const char *folder, KRStringList *names, bool files, bool folders)
{
	const std::string prefix = *folder ? folder : "./";
	for (const bool wantsFiles : {false, true})
	{
		if (!(wantsFiles ? files : folders))
			continue;
		// Folders come first, then files. The names are joined without a slash, so folder must end
		// in one: "data/" and "a.txt" give "data/a.txt".
		for (const std::string &name : DVDListFolder(folder, wantsFiles))
			names->Append((prefix + name).c_str());
	}
	return names->GetNumItems();
}
