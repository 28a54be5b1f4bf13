#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// The menu behind the HOME button: it silences and hides the game, and puts it back as it was, the open screen's state
// included.
class HomeMenuManager
{
public:
	HomeMenuManager();
	~HomeMenuManager();
	HomeMenuManager(const HomeMenuManager &) = delete;
	HomeMenuManager &operator=(const HomeMenuManager &) = delete;

	void ReInit(int32_t mode); // opens it over the application's mode, or closes it
	bool IsLoaded() const { return m_bLoaded; }
	void Update();        // one frame of the open menu, in place of the fields
	void RestoreScreen(); // when the application is back in its mode

private:
	struct Picture;

	void Open(int32_t mode);
	void Close();

	bool m_bLoaded = false;
	std::unique_ptr<Picture> m_pPicture;     // still drawn in the frame that closes the menu
	int32_t m_nMode = 0;                     // to return to
	bool m_bMenuMusic = false;               // played before
	bool m_bMusicAside = false;              // other music did
	std::vector<std::string> m_RestoreLines; // commands
};

extern HomeMenuManager *gHomeMenuManager; // null while there is none
