#include "disc/maker/DiscMaker.h"
#include "disc/maker/campaign/Campaign.h"
#include "disc/maker/menus/TrainingGround.h"
#include "disc/maker/pictures/Patterns.h"

#include <utility>

// What the campaign's screens are built on: panels, bars and arrows, and the pictures behind the quotes.

namespace
{
constexpr float SEE_THROUGH = 0.86f;

struct Frame
{
	const char *name;
	float width, height;
	std::vector<Area> panels;
	float alpha = SEE_THROUGH;
};

void WriteFrames(DiscWriter &disc)
{
	const Frame frames[] = {{"loadlist-wii", 700, 352, {{48, 0, 624, 352}}, 1},
	                        {"keyboard_frame", 646, 422, {{0, 0, 646, 422}}, 1},
	                        {"makespawner", 1024, 768, {{72, 180, 880, 400}}, 1}, // the settings' sound page
	                        {"grass", 1024, 768, {{72, 180, 880, 400}}, 1},       // their video page
	                        {"profile_faceframe", 670, 422, {{24, 8, 640, 414}}},
	                        {"SPStartBackdrop", 640, 192, {{0, 0, 640, 192}}},
	                        {"Text_darkback", 635, 538, {{0, 0, 635, 538}}},
	                        {"FaceBackdrop", 670, 276, {{20, 30, 646, 216}}},
	                        {"MedalBackdrop", 670, 404, {{28, 20, 638, 246}, {28, 272, 638, 122}}},
	                        {"popup-nobuttons-small", 652, 220, {{0, 0, 652, 220}}},
	                        {"aar_data_frame", 1024, 549, {{48, 8, 468, 80}, {48, 96, 468, 448}, {536, 8, 312, 536}}},
	                        {"ti_introbar2", 416, 53, {{-10, 0, 426, 53}}},
	                        {"ti_posbar", 197, 26, {{0, 0, 197, 26}}}};
	for (const Frame &frame : frames)
	{
		Canvas canvas(frame.width, frame.height, 1);
		for (const Area &panel : frame.panels)
			canvas.Panel(panel, frame.alpha);
		canvas.Write(disc, frame.name);
	}
}

void WriteArrows(DiscWriter &disc)
{
	for (const auto &[side, way] : {std::pair{"left", -1.0f}, std::pair{"right", 1.0f}})
	{
		// The button's cells: at rest, selected, pressed
		Canvas sheet(3 * 51, 44);
		std::string cells;
		for (int cell = 0; cell < 3; ++cell)
		{
			const float x = 51 * static_cast<float>(cell) + 25.5f;
			sheet.Box(SLATE, {x - 24.5f, 1, 49, 42}, 5);
			sheet.Outline(cell ? SAND : RIM, {x - 24.5f, 1, 49, 42}, 5, cell ? 2 : 1);
			sheet.Stroke(cell == 2 ? SAND : LIGHT, {{x - 4 * way, 13}, {x + 5 * way, 22}, {x - 4 * way, 31}}, 3);
			cells += std::to_string(51 * cell) + " 0 51 44\n";
		}
		const std::string name = std::string("medals_arrow_") + side;
		sheet.Write(disc, name);
		disc.Write("ima", name, name + " 153 44\n" + cells);

		Canvas end(28, 28);
		end.Stroke(LIGHT, {{14 - 3 * way, 8}, {14 + 3 * way, 14}, {14 - 3 * way, 20}}, 2.5f);
		end.Write(disc, std::string("tt_scroll_") + side);
	}
}

// For the places of the level selection that the campaign does not fill
void WriteSealedOrders(DiscWriter &disc)
{
	Canvas letter = PaintCardTable(320, 240, 1);
	letter.Box(Rgb(0xDCC8A0), {50, 50, 220, 140}, 4);
	letter.Stroke(Rgb(0x98805C), {{52, 52}, {160, 130}, {268, 52}}, 2);
	letter.Star(Rgb(0xA03428), {160, 130}, 14, 24, 21);
	letter.Text(Rgb(0x68201C), "H", {160, 130}, 26);
	for (const char *area : {"LSA", "LSB", "LSC", "LSD", "AUA", "AUB", "AUC", "CTA", "CTB", "CTC", "CTD", "BZA", "BZB",
	                         "BZC", "BZD", "GSA"})
		letter.Write(disc, std::string("Preview") + area);
}

// Views of the training ground, which fade to black where the words stand
void WriteQuotes(DiscWriter &disc)
{
	constexpr int QUOTES = 14, WIDTH = 640, HEIGHT = 400;
	std::vector<Picture> pictures(QUOTES);
	ForEach(QUOTES,
	        [&](size_t quote)
	        {
		        const int number = static_cast<int>(quote);
		        const View view = {WIDTH, HEIGHT,
		                           1.55f, 0.4f * Chance(number, 0, 3) - 0.05f,
		                           0.56f, 0.5f + 0.25f * Chance(number, 1, 3)};
		        Picture scene = PaintTrainingGround(view);
		        DrawFlag(scene, view, static_cast<float>(number), 1);
		        const auto vignette = [&](float u, float v)
		        {
			        const float light =
			            Step(0.72f, 0.5f, v) * Step(0, 0.25f, v) * Step(0.52f, 0.25f, std::abs(u - 0.5f));
			        return Shade(scene.Get(static_cast<int>(u * WIDTH), static_cast<int>(v * HEIGHT)), light);
		        };
		        pictures[quote] = Picture::Paint(WIDTH, HEIGHT, vignette);
	        });
	for (int quote = 0; quote < QUOTES; ++quote)
		Canvas(pictures[quote]).Write(disc, std::to_string(quote) + "_qte");
}

Canvas PaintGreySteps()
{
	constexpr float STEPS = 12, STEP = 64;
	Canvas greys(STEPS * STEP, 8, 1);
	for (float step = 0; step < STEPS; ++step)
		greys.Box(Shade({1, 1, 1, 1}, std::pow(step / (STEPS - 1), 1.3f)), {step * STEP - 1, -1, STEP + 2, 10});
	return greys;
}
} // namespace

void MakeCampaignPictures(DiscWriter &disc)
{
	WriteFrames(disc);
	WriteArrows(disc);
	WriteSealedOrders(disc);
	WriteQuotes(disc);
	PaintGreySteps().Write(disc, "grey_steps");
	for (const auto &[name, colour] : {std::pair{"black", Rgb(0)}, {"guired", THEIRS}, {"PhotoSelectHilite", SAND}})
		Canvas(8, 8, 1, colour).Write(disc, name);

	WritePhotos(disc);
	WriteDecorations(disc);
	WriteTimeLine(disc);
	WriteLessons(disc);
}
