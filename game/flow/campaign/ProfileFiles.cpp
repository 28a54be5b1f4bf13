#include "game/flow/campaign/ProfileFiles.h"

#include "engine/files/KRFile.h"
#include "platform/wii/SaveLoadSystem.h"

namespace
{
bool InProfileFolder(int32_t profileSlot, bool write, const std::function<bool()> &work)
{
	if (profileSlot < 0 || !gSaveLoadSystem->OpenSaveFolder(GetProfileFolder(profileSlot).c_str(), write))
		return false;
	const bool done = work();
	gSaveLoadSystem->CloseSaveFolder();
	return done;
}

// Of the folder that is open
bool UseFile(const std::string &name, const std::function<void(KRFile &)> &use)
{
	SaveFileHandle file;
	if (!gSaveLoadSystem->OpenSaveFile(name.c_str(), &file))
		return false;
	use(*file);
	return gSaveLoadSystem->CloseSaveFile(file);
}
} // namespace

std::string GetProfileFolder(int32_t profileSlot)
{
	return "Halvec" + std::to_string(profileSlot);
}

std::string ReadRestOfFile(KRFile &file)
{
	std::string bytes(file.RemainingSize(), 0);
	bytes.resize(file.Read(bytes.data(), 1, static_cast<uint32_t>(bytes.size())));
	return bytes;
}

std::optional<std::string> ReadProfileFile(int32_t profileSlot, const std::string &name)
{
	std::string bytes;
	const auto read = [&]
	{
		return !gSaveLoadSystem->SaveFileExists(name.c_str()) ||
		       UseFile(name, [&](KRFile &file) { bytes = ReadRestOfFile(file); });
	};
	if (profileSlot >= 0 && !InProfileFolder(profileSlot, false, read))
		return std::nullopt;
	return bytes;
}

bool WriteProfileFile(int32_t profileSlot, const std::string &name, const std::function<void(KRFile &)> &write)
{
	return InProfileFolder(profileSlot, true, [&] { return UseFile(name, write); });
}

bool DeleteProfileFile(int32_t profileSlot, const std::string &name)
{
	return InProfileFolder(profileSlot, true, [&] { return gSaveLoadSystem->DeleteSaveFile(name.c_str()); });
}
