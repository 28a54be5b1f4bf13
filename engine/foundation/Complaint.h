#pragma once

#include <string_view>

// Tells of bad data or a failure: one line "subject: reason" on standard error, once for each subject, so that an asset
// which is asked for every frame does not fill the log. The subject is usually a file's name. Returns false, for a
// loader to hand on.
bool Complain(std::string_view subject, std::string_view reason);

void ForgetComplaints(); // every subject may be told of once more
