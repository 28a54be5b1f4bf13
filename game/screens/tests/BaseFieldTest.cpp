#include "game/screens/BaseField.h"

#include "engine/ui/CrawlerField.h"
#include "tests/GameFixture.h"

TEST_F(GameTest, TheBackdropHasOneTitleAndOneBanner)
{
	Game game;
	BaseField *backdrop = game.app.GetBaseField();
	const auto getTitle = [&]() -> std::string
	{
		for (const Field *child : backdrop->GetFieldChildren())
			if (const auto *text = dynamic_cast<const TextField *>(child);
			    text && !dynamic_cast<const CrawlerField *>(text))
				return text->IsFieldVisible() ? text->GetText() : "";
		return "none";
	};
	const auto getBanners = [&]
	{
		std::string banners;
		for (const char *name : {"crawlerbar2", "newsbar"})
			banners += backdrop->GetChildByName(name) ? name : "";
		return banners;
	};

	const struct
	{
		const char *line, *title, *banners;
	} steps[] = {
	    {"basefield.setscreen()", "Main menu", "crawlerbar2"},
	    {"basefield.setscreen(mm_options)", "Options", "crawlerbar2"},
	    {"basefield.setscreen()", "Options", "crawlerbar2"},
	    {"basefield.sets(Anna, mm_options)", "Anna Options", "crawlerbar2"},
	    {"basefield.randommovie(1)", "Anna Options", "crawlerbar2"},
	    {"basefield.shownews()", "", "newsbar"},
	    {"basefield.showname(1)", "Anna Options", "newsbar"},
	    {"basefield.visible(0)", "none", ""},
	    {"basefield.visible(1)", "Anna Options", ""},
	};
	for (const auto &step : steps)
	{
		SCOPED_TRACE(step.line);
		game.Run(step.line);
		EXPECT_EQ(getTitle(), step.title);
		EXPECT_EQ(getBanners(), step.banners);
	}
	backdrop->ShowNews();
	backdrop->ShowCrawler2();
	EXPECT_EQ(getBanners(), "crawlerbar2");
}
