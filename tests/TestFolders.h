#pragma once

#include <filesystem>
#include <string>

// An empty disc and an empty save folder for one test. Without it a test finds the sample disc, and a save folder that
// it shares with the others.
class TestFolders
{
public:
	TestFolders();
	~TestFolders(); // the earlier ones are back

	void PutOnDisc(const std::string &path, const std::string &bytes);
	std::string ReadSaved(const std::string &path) const; // "data/Options.txt"; empty when there is none

	const std::filesystem::path m_Root; // holds the folders "disc" and "save"

private:
	std::string m_sEarlierDisc, m_sEarlierSave;
};

// Puts in a disc and opens a save folder, as the program's start does.
void UseFolders(const std::string &disc, const std::string &save);
std::filesystem::path GetBuildFolder(); // holds the programs, and the sample disc in "disc"
std::filesystem::path MakeTemporaryFolder();
std::string ReadWholeFile(const std::filesystem::path &path); // of the PC; empty when there is none

// While it lives, no file grows beyond so many bytes.
class FullDisk
{
public:
	explicit FullDisk(size_t room);
	~FullDisk();

private:
	size_t m_nEarlierRoom;
};
