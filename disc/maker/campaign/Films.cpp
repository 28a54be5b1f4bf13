#include "disc/maker/DiscMaker.h"
#include "disc/maker/campaign/Campaign.h"
#include "disc/maker/campaign/FilmMusic.h"
#include "disc/maker/campaign/Studio.h"
#include "disc/maker/menus/TrainingGround.h"
#include "disc/maker/pictures/Patterns.h"

// The campaign's short films are stills that dissolve into each other. They have no words, so every language can show
// them.

namespace
{
constexpr int FILM_WIDTH = 768, FILM_HEIGHT = 432, FRAME_RATE = 15, DISSOLVE_FRAMES = 6;
constexpr Studio::Framing WHOLE_FIGURE = {-4, 186}, FROM_BEHIND = {-4, 186, 198};

const Chords RESOLVED = {{50, 57, 62}, {46, 53, 62}, {48, 55, 64}, {50, 57, 66}};
const Chords UNEASY = {{38, 53, 57}, {39, 55, 58}, {38, 53, 57}, {45, 52, 61}};

class Film
{
public:
	void Show(const Canvas &still, float seconds)
	{
		const size_t first = m_Movie.pictures.size();
		m_Movie.pictures.resize(first + DISSOLVE_FRAMES);
		ForEach(DISSOLVE_FRAMES, [&](size_t frame)
		        { m_Movie.pictures[first + frame] = Develop(still, static_cast<float>(frame + 1) / DISSOLVE_FRAMES); });
		const std::vector<uint8_t> held = m_Movie.pictures.back();
		m_Movie.pictures.resize(first + static_cast<size_t>(seconds * FRAME_RATE), held);
		m_Last = still.GetPicture();
	}

	void Write(DiscWriter &disc, const std::string &name, const Chords &music)
	{
		Show(Canvas(FILM_WIDTH, FILM_HEIGHT, 1, Rgb(0)), 0.5f);
		m_Movie.width = FILM_WIDTH;
		m_Movie.height = FILM_HEIGHT;
		m_Movie.frameRate = FRAME_RATE;
		AddMusic(m_Movie, music);
		disc.WriteFile(name + ".thp", THPWrite(m_Movie));
	}

private:
	std::vector<uint8_t> Develop(const Canvas &still, float share) const
	{
		constexpr int QUALITY = 85;
		std::vector<uint8_t> pixels;
		for (auto last = m_Last.begin(); const Colour &next : still.GetPicture())
		{
			const Colour texel = Mix(*last++, next, share);
			for (const float channel : {texel.r, texel.g, texel.b})
				pixels.push_back(static_cast<uint8_t>(std::clamp(channel, 0.0f, 1.0f) * 255 + 0.5f));
		}
		return THPVideoEncode(pixels, FILM_WIDTH, FILM_HEIGHT, QUALITY);
	}

	THPMovie m_Movie;
	Picture m_Last{FILM_WIDTH, FILM_HEIGHT, Rgb(0)};
};

// ---- What they show

Canvas PaintCamp()
{
	const View view = {FILM_WIDTH, FILM_HEIGHT, 16.0f / 9};
	Picture picture = PaintTrainingGround(view);
	DrawFlag(picture, view, 0, 1);
	return Canvas(picture);
}

// The first so many stand; the others are missed.
Canvas PaintTents(Canvas scene, int standing, bool withTrombone)
{
	constexpr int TENTS = 11, IN_THE_BACK = 6;
	scene.Box(Rgb(0x101418, 0.45f), scene.GetArea());
	for (int tent = 0; tent < TENTS; ++tent)
	{
		const bool back = tent < IN_THE_BACK;
		const float x = 174 + 84 * (back ? static_cast<float>(tent) : static_cast<float>(tent - IN_THE_BACK) + 0.5f);
		const float foot = back ? 232 : 304;
		const std::vector<Point> outline = {{x - 38, foot}, {x, foot - 52}, {x + 38, foot}};
		if (tent >= standing)
		{
			for (size_t i = 0; i < outline.size(); ++i)
				scene.Dashes(LIGHT, outline[i], outline[(i + 1) % outline.size()], 2);
			continue;
		}
		scene.Polygon(Rgb(0xC8B884), outline);
		scene.Polygon(Rgb(0xA09064), {{x, foot}, {x, foot - 52}, {x + 38, foot}});
		scene.Polygon(INK, {{x - 11, foot}, {x, foot - 30}, {x + 11, foot}});
	}
	const Colour brass = withTrombone ? Rgb(0xF0C458) : Rgb(0xEDF0E6, 0.3f);
	scene.Stroke(brass,
	             {{400, 346}, {284, 346}, {274, 356}, {284, 366}, {492, 366}, {500, 375}, {492, 384}, {330, 384}}, 5);
	scene.Polygon(brass, {{390, 343}, {426, 338}, {444, 324}, {444, 362}, {426, 354}, {390, 349}});
	return scene;
}

// One after the other shows its face: dealt onto the table, or turned over where it lies.
void ShowCards(Film &film, const Studio &studio, bool lieThere, float secondsEach)
{
	const int cards = Studio::TARGETS.size();
	for (int shown = lieThere ? 0 : 1; shown <= cards; ++shown)
	{
		Canvas table = PaintCardTable(FILM_WIDTH, FILM_HEIGHT, 1);
		for (int card = 0; card < (lieThere ? cards : shown); ++card)
		{
			const float place = static_cast<float>(card) - 2;
			table.Paste(card < shown ? studio.PaintCard(Studio::TARGETS[card]) : Studio::PaintCardBack(),
			            {FILM_WIDTH / 2 + 104 * place, 256 + 5 * place * place}, 176, 6 * place);
		}
		film.Show(table, shown == cards ? 2 * secondsEach : secondsEach);
	}
}

// The squad falls in, and then the hands that lead it. Who is in it differs from game to game, so no face is shown.
void FilmIntroduction(DiscWriter &disc, const Studio &studio, Canvas scene)
{
	Film film;
	film.Show(scene, 1.2f);
	for (size_t man = 0; man < 4; ++man)
	{
		const Picture soldier = studio.Photograph(studio.GetPlatoon().at(man).models, FROM_BEHIND, 290);
		scene.Paste(soldier, {204 + 120 * static_cast<float>(man), 272}, 290);
		film.Show(scene, 0.8f);
	}
	scene.Panel({190, 34, 388, 84}, 0.8f);
	DrawKeys(scene, "W A S D + ~", {FILM_WIDTH / 2, 76});
	film.Show(scene, 2.6f);
	film.Write(disc, "Intro_Tutorial", RESOLVED);
}

void FilmRobbery(DiscWriter &disc, const Studio &studio, const Canvas &camp)
{
	Film film;
	ShowCards(film, studio, false, 1.3f);
	film.Show(PaintTents(camp, 11, true), 3.5f);
	film.Show(PaintTents(camp, 0, false), 5);
	film.Write(disc, "camp", UNEASY);
}

// Guards whom nobody sees, until the goggles are on
void FilmNightVision(DiscWriter &disc, const Studio &studio, Canvas yard)
{
	for (const auto &[x, height] : {std::pair{250.0f, 170.0f}, {500.0f, 230.0f}})
		yard.Paste(studio.Photograph({"opfor_legs", "opfor_torso", "opfor_head2"}, WHOLE_FIGURE, 230), {x, 290},
		           height);
	const auto see = [&](bool goggles)
	{
		const auto paint = [&](float u, float v)
		{
			const Colour day =
			    yard.GetPicture().Get(static_cast<int>(u * FILM_WIDTH), static_cast<int>(v * FILM_HEIGHT));
			const float brightness = (day.r + day.g + day.b) / 3;
			const float inLens =
			    Step(0.43f, 0.39f, std::hypot((std::abs(u - 0.5f) - 0.12f) * FILM_WIDTH / FILM_HEIGHT, v - 0.52f));
			return goggles ? Shade(Rgb(0x60FF70), std::sqrt(brightness) * inLens) : Shade(Rgb(0x203050), brightness);
		};
		return Canvas(Picture::Paint(FILM_WIDTH, FILM_HEIGHT, paint));
	};
	Film film;
	Canvas dark = see(false);
	film.Show(dark, 1.5f);
	DrawKeys(dark, "N", {FILM_WIDTH / 2 - 36, 216});
	dark.Ring(OURS, {FILM_WIDTH / 2 + 36, 216}, 23, 2.5f);
	dark.Text(LIGHT, "▼", {FILM_WIDTH / 2 + 36, 217}, 21);
	film.Show(dark, 2);
	film.Show(see(true), 3);
	film.Write(disc, "valley1_tutorial", UNEASY);
}

void FilmHomecoming(DiscWriter &disc, const Studio &studio, const Canvas &camp)
{
	Film film;
	ShowCards(film, studio, true, 0.6f); // they are out of the game
	for (const int tents : {0, 3, 6, 10})
		film.Show(PaintTents(camp, tents, false), 0.8f);
	Canvas count = PaintTents(camp, 10, true);
	count.Text(SAND, "10 / 11", {FILM_WIDTH / 2, 96}, 54);
	film.Show(count, 4);
	film.Write(disc, "EndGameNews", RESOLVED);
}

void FilmCredits(DiscWriter &disc, const Studio &studio, const Canvas &camp)
{
	constexpr size_t IN_A_ROW = 5;
	Canvas dusk = camp;
	dusk.Box(Rgb(0x101418, 0.6f), dusk.GetArea());
	Film film;
	Canvas row = dusk;
	for (size_t man = 0; const Studio::Soldier &soldier : studio.GetPlatoon())
	{
		if (man % IN_A_ROW == 0)
			row = dusk;
		const float x = 168 + 108 * static_cast<float>(man++ % IN_A_ROW);
		row.Paste(studio.Photograph(soldier.models, WHOLE_FIGURE, 260), {x, 200}, 260);
		row.Text(LIGHT, soldier.shownName, {x, 352}, 19);
		film.Show(row, man % IN_A_ROW ? 0.7f : 2.2f);
	}
	Picture title = camp.GetPicture();
	WriteGameName(title, 150, 152, 74, 9);
	film.Show(Canvas(title), 3.5f);
	film.Write(disc, "ClosingCredits_eu", RESOLVED);
}
} // namespace

void MakeFilms(DiscWriter &disc)
{
	const Studio studio(disc);
	const Canvas camp = PaintCamp();
	FilmIntroduction(disc, studio, camp);
	FilmRobbery(disc, studio, camp);
	FilmNightVision(disc, studio, camp);
	FilmHomecoming(disc, studio, camp);
	FilmCredits(disc, studio, camp);
}
