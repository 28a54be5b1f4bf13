#include "game/screens/BaseField.h"

#include "engine/app/BaseApp.h"
#include "engine/render/fonts/XFont.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/CrawlerField.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/MovieField.h"
#include "engine/ui/TextField.h"
#include "game/flow/HalvecsApp.h"
#include "game/flow/campaign/Dossier.h"
#include "game/screens/Photos.h"
#include "game/screens/Widgets.h"

#include <cstring>

namespace
{
constexpr uint32_t WHITE = 0xFFFFFFFF, BLACK = 0x000000FF;

template <class Child>
void Delete(Child *&field)
{
	delete field;
	field = nullptr;
}
} // namespace

BaseField::BaseField(Field *parent, const char *name) : ImageField(parent, name) {}

BaseField::~BaseField()
{
	UnLoadMenuContent();
}

int32_t BaseField::Init()
{
	gCommander->RunRSRCFile("txt", "basefield");
	LoadMenuContent();
	ShowCrawler2();
	return 1;
}

void BaseField::LoadMenuContent()
{
	if (m_pNameText)
		return;
	LoadImage(GetBackdropPicture());

	m_pMovie = new MovieField;
	m_pMovie->SetFieldParent(this);
	m_pMovie->SetFieldVisible(false);

	XFont *font = gXFontManager->GetXFont("orbitbold", 18);
	m_pCrawler = new CrawlerField("", font, WHITE, TEXT_LEFT);
	m_pCrawler->SetFieldParent(this);
	m_pCrawler->ResizeField(ScaledPixelsToFieldWidth(125), ScaledPixelsToFieldHeight(42), ScaledPixelsToFieldWidth(494),
	                        ScaledPixelsToFieldHeight(36));
	m_pCrawler->SetFieldDepth(TEXT_DEPTH);
	TuneIn();
	m_pCrawler->StartCrawl();

	m_pRankBadge = new ImageField(this, "rank");
	MoveTo(*m_pRankBadge, Place{58, 119, 28, 28}.KeepShape());
	m_pRankBadge->SetFieldDepth(TEXT_DEPTH);

	m_pNameText = new TextField("", font, WHITE, TEXT_LEFT);
	m_pNameText->SetFieldParent(this);
	m_pNameText->ResizeField(ScaledPixelsToFieldWidth1024x768(97.2f), ScaledPixelsToFieldHeight1024x768(118),
	                         ScaledPixelsToFieldWidth(360), ScaledPixelsToFieldHeight(20));
	m_pNameText->SetFieldDepth(TEXT_DEPTH);
	gXFontManager->ReleaseXFont(font);

	UpdateDossierName();
}

// To what the radio says when no screen has news of its own
void BaseField::TuneIn()
{
	m_nCrawlerLanguage = GetCurrentLanguage();
	m_pCrawler->BuildCrawler(nullptr);
}

void BaseField::UnLoadMenuContent()
{
	if (!m_pNameText)
		return;
	StopMovie();
	FreeMemory();
	Delete(m_pMovie);
	Delete(m_pCrawler);
	Delete(m_pNameText);
	Delete(m_pRankBadge);
	Delete(m_pCrawlerBanner);
	Delete(m_pNewsBanner);
}

void BaseField::SetFieldVisible(bool visible)
{
	if (visible)
		LoadMenuContent();
	else
		UnLoadMenuContent();
	ImageField::SetFieldVisible(visible);
}

void BaseField::SetScreenName(const char *name, bool isKey)
{
	m_sScreenName = name;
	m_bScreenNameIsKey = isKey;
	UpdateNameBar();
}

void BaseField::UpdateDossierName()
{
	m_sProfileName = gDossier && gDossier->IsLoaded() ? gDossier->GetProfileName() : "";
	UpdateNameBar();
}

void BaseField::UpdateNameBar()
{
	if (!m_pNameText)
		return;
	m_pNameText->SetFieldVisible(true);
	m_pRankBadge->SetFieldVisible(m_sScreenName.empty() && !m_sProfileName.empty());
	if (!m_sScreenName.empty())
	{
		m_pNameText->SetText(m_sScreenName.c_str(), m_bScreenNameIsKey);
		return;
	}

	m_pRankBadge->LoadImage(GetRankBadge(gDossier ? gDossier->GetRank() : 0));
	if (m_sProfileName.empty())
		m_pNameText->SetText("mm_mainmenu", true);
	else
		m_pNameText->SetText(TranslateWith("profile_is_loaded", m_sProfileName).c_str(), false);
}

ImageField *BaseField::MakeBanner(const char *name, const char *image, float height)
{
	auto *banner = new ImageField(this, name);
	banner->ResizeField(0, ScaledPixelsToFieldHeight1024x768(56), 1, ScaledPixelsToFieldHeight1024x768(height));
	banner->LoadImage(image);
	banner->SetFieldDepth(BANNER_DEPTH);
	banner->SetAlpha(192);
	return banner;
}

void BaseField::ShowCrawler2()
{
	if (!m_pNameText)
		return;
	if (m_nCrawlerLanguage != GetCurrentLanguage())
		TuneIn();
	if (m_sScreenName.empty())
		m_pRankBadge->SetFieldVisible(true);
	m_pNameText->SetFieldVisible(true);
	Delete(m_pNewsBanner);
	if (!m_pCrawlerBanner)
		m_pCrawlerBanner = MakeBanner("crawlerbar2", "inn_banner2", 100);
	m_pCrawler->SetFieldVisible(true);
}

void BaseField::ShowNews()
{
	if (!m_pNameText)
		return;
	m_pRankBadge->SetFieldVisible(false);
	m_pNameText->SetFieldVisible(false);
	Delete(m_pCrawlerBanner);
	if (!m_pNewsBanner)
		m_pNewsBanner = MakeBanner("newsbar", "news_bar", 159);
	m_pCrawler->SetFieldVisible(true);
}

void BaseField::ShowBackgroundOnly()
{
	if (!m_pNameText)
		return;
	m_pRankBadge->SetFieldVisible(false);
	m_pNameText->SetFieldVisible(false);
	m_pCrawler->SetFieldVisible(false);
	Delete(m_pCrawlerBanner);
	Delete(m_pNewsBanner);
}

void BaseField::PlayGuiMovie(const char *name)
{
	if (!m_pMovie)
		return;
	StopMovie();
	if (!m_pMovie->Init(name, true))
		return;
	SetColor(BLACK); // where the film leaves bars
	PlaceFilm(*m_pMovie);
	m_pMovie->Play();
	m_pMovie->SetFieldVisible(true);
	m_pMovie->SetLooping(false);
}

void BaseField::StopMovie()
{
	if (!m_pMovie)
		return;
	SetColor(WHITE);
	m_pMovie->ReleaseMovie();
	m_pMovie->SetFieldVisible(false);
}

// A screen that plays a movie hides itself; any key brings it back.
void BaseField::ShowScreenAgain()
{
	gHalvecsApp->ShowGuiScreen(true);
	gFieldManager->ReleaseKeyCapture(this);
}

int32_t BaseField::FieldKey(int32_t pressed, int32_t)
{
	if (pressed)
		ShowScreenAgain();
	return pressed != 0;
}

int32_t BaseField::FieldMenu(int32_t action, int32_t)
{
	if (!IsAccept(action))
		return 0;
	ShowScreenAgain();
	return 1;
}

int32_t BaseField::GetConsoleVariable(const char *name, Variable *variable)
{
	if (strcmp(name, "title"))
		return ImageField::GetConsoleVariable(name, variable);
	variable->PointAt(name, Variable::Text, &m_sScreenName);
	return 0;
}

int32_t BaseField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<BaseField> WORDS[] = {
	    {"pause", Exactly(1),
	     [](auto &backdrop, Arguments in)
	     {
		     if (backdrop.m_pMovie)
			     backdrop.m_pMovie->Pause(in.Boolean(0));
	     }},
	    {"setcrawler", AtLeast(1),
	     [](auto &backdrop, Arguments in)
	     {
		     if (backdrop.m_pCrawler)
			     backdrop.m_pCrawler->BuildCrawler(in.Text(0).c_str());
	     }},
	    {"setmovie", AtLeast(1), [](auto &backdrop, Arguments in) { backdrop.PlayGuiMovie(in.Text(0).c_str()); }},
	    {"setscreen", Exactly(1, PASS_ON),
	     [](auto &backdrop, Arguments in) { backdrop.SetScreenName(in.Text(0).c_str(), true); }},
	    {"setscreen", AtLeast(2),
	     [](auto &backdrop, Arguments in)
	     {
		     const char *second = FindLanguageString(in.Text(1).c_str());
		     backdrop.SetScreenName((in.Text(0) + " " + (second ? second : "")).c_str(), false);
	     }},
	    {"stop", ANY, [](auto &backdrop, Arguments) { backdrop.StopMovie(); }},
	    {Whole("shownews"), ANY, [](auto &backdrop, Arguments) { backdrop.ShowNews(); }},
	    {Whole("showname"), AtLeast(1, PASS_ON),
	     [](auto &backdrop, Arguments in)
	     {
		     if (!backdrop.m_pNameText)
			     return NOT_HANDLED;
		     backdrop.m_pNameText->SetFieldVisible(in.Boolean(0));
		     backdrop.m_pRankBadge->SetFieldVisible(in.Boolean(0));
		     return HANDLED;
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return ImageField::HandleCommand(word, arguments, count, result);
}
