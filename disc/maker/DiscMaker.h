#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

class Fingerprint;

// One line on standard error, and the end: the earlier disc stays.
[[noreturn]] void GiveUp(const std::string &file, const char *reason);
void StopAtMistake(const std::string &mistake); // a description's, as "file:line: reason"; nothing for an empty one

// The disc being made. Paths are built from kind and name: the texture "rock" is "wtx/rock.wtx".
class DiscWriter
{
public:
	DiscWriter(std::filesystem::path sources, std::filesystem::path folder, std::filesystem::path cache);

	// One asset. The bytes are any array of plain values: a string, a vector, a std::array.
	template <class Bytes>
	void Write(const char *kind, const std::string &name, const Bytes &bytes)
	{
		WriteFile(GetPath(kind, name), bytes);
	}

	// A file that the game opens by its path, as music and movies.
	template <class Bytes>
	void WriteFile(const std::string &path, const Bytes &bytes)
	{
		WriteBytes(path, bytes.data(), bytes.size() * sizeof(*bytes.data()));
	}

	// For the engine's own readers and writers: under this path a KRFile finds or makes the asset on the disc being
	// made.
	std::string GetPath(const char *kind, const std::string &name);

	const std::filesystem::path &GetFolder() const { return m_Folder; }
	std::filesystem::path GetSource(const std::string &path) const { return m_Sources / path; } // in the project

	// The bytes that the work gave the last time that it had this fingerprint; else it is done now.
	std::string Cached(const std::string &name, const Fingerprint &inputs, const std::function<std::string()> &work);
	// The same for work that puts files on the disc.
	void CachedFiles(const std::string &name, const Fingerprint &inputs, const std::function<void()> &work);

private:
	void WriteBytes(const std::string &path, const void *data, size_t size);

	std::filesystem::path m_Sources;
	std::filesystem::path m_Folder;
	std::filesystem::path m_Cache;
};

// All files in and under a folder, by their paths from there, in the same order on every machine.
std::vector<std::filesystem::path> ListFiles(const std::filesystem::path &folder);
std::vector<std::filesystem::path> ListTexts(const std::filesystem::path &folder); // its ".txt", and no editor's copies
std::string ReadBytes(const std::filesystem::path &file);                          // gives up when there is none

// Does the work for each number below the count, shared out among the processors.
void ForEach(size_t count, const std::function<void(size_t)> &work);

// The recipes. Each builds assets of one sort; Main.cpp calls them in order. They must be quick and always give the
// same bytes, and there is no screen: no OpenGL.
void MakeTextures(DiscWriter &disc);
void MakeInterface(DiscWriter &disc);
void MakeFonts(DiscWriter &disc);
void MakeModels(DiscWriter &disc);
void MakeEffects(DiscWriter &disc); // the pictures and meshes of particles and marks
void MakeSounds(DiscWriter &disc);
void MakeMusic(DiscWriter &disc);
void MakeStartPages(DiscWriter &disc);
void MakeBackdrop(DiscWriter &disc);
void MakeBanners(DiscWriter &disc);
void MakeHud(DiscWriter &disc); // and the scopes
void MakeHudPreviews(DiscWriter &disc);
void MakeLoadingPictures(DiscWriter &disc); // and the dialog of a lost map
void MakeMovie(DiscWriter &disc);
void MakeCampaignPictures(DiscWriter &disc); // of its screens
void MakeFilms(DiscWriter &disc);
void MakeSurfaces(DiscWriter &disc); // what levels are built of
void MakeLevels(DiscWriter &disc);   // their nodes may use all that is there by then
void MakeLibrary(DiscWriter &disc);  // where each asset lies
