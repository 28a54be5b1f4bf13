#pragma once

#include <filesystem>
#include <string>
#include <vector>

// While it lives, script lines are traced, and all of standard error goes to a file named after the test, in the build
// folder's "playthrough". The file stays when the test fails. Make it before the game.
class Logbook
{
public:
	Logbook();
	~Logbook();
	Logbook(const Logbook &) = delete;

	static std::filesystem::path GetFile(const char *extension); // of the running test
	static void Note(const std::string &words);                  // the player's own line in the trace
	static std::vector<std::string> ReadComplaints();            // the lines that are not the trace's

private:
	int m_nStandardError;
};
