#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

class KRFile;

// Each profile has a folder in the save folder, named by its slot in the list of profiles.

std::string GetProfileFolder(int32_t profileSlot);
std::string ReadRestOfFile(KRFile &file); // empty when it cannot be read
// Nothing when the disk fails. What must not be taken for a file that is not there, which is empty, as all are of slot
// -1.
std::optional<std::string> ReadProfileFile(int32_t profileSlot, const std::string &name);
// False, and the old file is still there, when not all has arrived.
[[nodiscard]] bool WriteProfileFile(int32_t profileSlot, const std::string &name,
                                    const std::function<void(KRFile &)> &write);
[[nodiscard]] bool DeleteProfileFile(int32_t profileSlot, const std::string &name);
