#pragma once

#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/ImageField.h"

#include <string>

class CrawlerField;
class MovieField;
class TextField;

// The backdrop behind every menu: a picture, the screen's title or the player's name, and one of two banners. The
// menus' screens are its children. While it is hidden it holds no pictures.
class BaseField : public ImageField
{
public:
	static constexpr int32_t BANNER_DEPTH = 4, TEXT_DEPTH = 5; // over the screens

	BaseField(Field *parent, const char *name);
	~BaseField() override;

	int32_t Init() override;
	void SetFieldVisible(bool visible) override;

	// The title; an empty one gives the place back to the player's name.
	void SetScreenName(const char *name, bool isKey);
	const std::string &GetScreenName() const { return m_sScreenName; }
	void UpdateDossierName(); // after another profile was loaded

	// The banner: a running line of news, a plain strip, or none
	void ShowCrawler2();
	void ShowNews();
	void ShowBackgroundOnly();

	void PlayGuiMovie(const char *name); // once, in place of the backdrop's picture
	void StopMovie();
	MovieField *GetMovie() const { return m_pMovie; } // null while the backdrop is hidden

	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; } // any key will do
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "title"

private:
	void LoadMenuContent();
	void UnLoadMenuContent();
	void TuneIn();
	void UpdateNameBar();
	ImageField *MakeBanner(const char *name, const char *image, float height);
	void ShowScreenAgain();

	// Children, all there or all null, except for the two banners, of which one at most is there
	CrawlerField *m_pCrawler = nullptr;
	ImageField *m_pRankBadge = nullptr;
	MovieField *m_pMovie = nullptr;
	TextField *m_pNameText = nullptr;
	ImageField *m_pCrawlerBanner = nullptr;
	ImageField *m_pNewsBanner = nullptr;

	KRLanguageStrings::Language m_nCrawlerLanguage = KRLanguageStrings::ENGLISH;
	std::string m_sProfileName;
	std::string m_sScreenName;
	bool m_bScreenNameIsKey = true;
};
