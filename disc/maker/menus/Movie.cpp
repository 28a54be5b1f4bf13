/*
 * Renders an opening film of 450 frames and its stereo sound, and writes both to the disc as one
 * THP file. The still scenery of a shot is painted once as a plate. For a frame, DrawFrame picks
 * the shot by time, and DrawShot cuts the camera's part out of the plate, darkens it and adds
 * lamps and moving things; Develop then turns the result into an encoded picture. Plates and title
 * are finished before the first frame and are just read afterwards, so a frame depends on nothing
 * but its time. The music is made meanwhile in a task of its own.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/menus/TrainingGround.h"
#include "disc/maker/pictures/Lettering.h"
#include "disc/maker/pictures/Patterns.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/sounds/Instruments.h"
#include "disc/maker/sounds/Sounds.h"
#include "platform/console/thp.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <iterator>
#include <utility>
#include <vector>

// The opening: fifteen seconds in which day comes to the training ground. Times are seconds from its beginning.

namespace
{
constexpr int MOVIE_WIDTH = 768, MOVIE_HEIGHT = 432, FRAME_RATE = 30;
// TITLE also times the last chord, the first horn and the drum in PlayMusic, so picture and sound
// move together when it changes.
constexpr float LENGTH = 15, DISSOLVE = 0.8f, TITLE = 11;

// What the camera sees, and what happens there
struct Shot
{
	float begin;
	float x, y, size;            // see View
	float toRight;               // how far the camera turns meanwhile
	float firstLight, lastLight; // from 0, late in the night, to 1 for the day
	// Null where nothing moves. The seconds count from the shot's own beginning, not the film's.
	void (*move)(Picture &picture, const View &view, float seconds, float light);
};

// Sorted by begin. A shot lasts until DISSOLVE after the next one begins, so the first runs from 0
// to 3.9 + 0.8 = 4.7. DrawFrame mixes two shots at the most, so beginnings must lie at least
// DISSOLVE apart.
constexpr Shot SHOTS[] = {{0, -0.32f, 0.47f, 0.45f, 0.12f, 0, 0.45f, nullptr},
                          {3.9f, 0.28f, 0.36f, 0.45f, 0, 0.35f, 0.65f, DrawFlag},
                          {6.8f, 0.15f, 0.58f, 0.36f, 0, 0.55f, 0.85f, DrawSquad},
                          {10, 0, 0.5f, 1, 0, 0.7f, 1, DrawFlag}};
constexpr size_t SHOT_COUNT = std::size(SHOTS);

// Everything that a shot will show, but what moves
struct Plate
{
	View view;
	Picture picture;
};

Plate PaintPlate(const Shot &shot)
{
	int width = MOVIE_WIDTH;
	// A turning camera needs a wider plate. For the first shot 0.12 / 0.45 * 432 gives 115 texels,
	// and with the 4 spare ones the plate is 887 wide.
	if (shot.toRight != 0)
		width += static_cast<int>(shot.toRight / shot.size * MOVIE_HEIGHT) + 4; // and neighbours for the edges, see Cut
	// The plate is centred on the middle of the turn, here -0.32 + 0.06 = -0.26, so both ends have
	// the same margin.
	const View view = {width,  MOVIE_HEIGHT, static_cast<float>(width) / MOVIE_HEIGHT, shot.x + shot.toRight / 2,
	                   shot.y, shot.size};
	return {view, PaintTrainingGround(view)};
}

// What the camera sees of a plate. On its way it stands between two columns: four neighbours make one texel then, so
// that the picture is always equally sharp.
void Cut(Picture &picture, const Plate &plate, const View &view)
{
	// A plate of the film's own width belongs to a camera at rest. Its view equals the shot's, so
	// no resampling is needed.
	if (plate.view.width == MOVIE_WIDTH)
	{
		picture = plate.picture;
		return;
	}
	// The whole part of left picks the neighbours and t, from 0 to 1, weighs them. The camera
	// moves sideways alone, so one t and one set of weights serve the whole frame.
	const float left = plate.view.GetColumn(view.GetX(0)) - 0.5f, t = left - std::floor(left);
	// The weights of neighbours less than one and less than two texels away
	const auto near = [](float d) { return (7 * d * d * d - 12 * d * d + 16.0f / 3) / 6; };
	// With near, this is the Mitchell-Netravali cubic for B = C = 1/3. The four weights add up to
	// 1: at t = 0 they are 1/18, 16/18, 1/18 and 0, at t = 0.5 about -0.035, 0.535, 0.535 and
	// -0.035.
	const auto far = [](float d) { return (-7 * d * d * d + 36 * d * d - 60 * d + 32) / 18; };
	const float weights[] = {far(1 + t), near(t), near(1 - t), far(2 - t)};
	for (int row = 0; row < MOVIE_HEIGHT; ++row)
	{
		// Points at the leftmost of the four neighbours and moves on with the column. It reads one
		// texel before and two after the place itself, which is what the plate's spare columns are
		// for. The cast equals floor because left is not negative there.
		const KRCOLORVALUE *from = &plate.picture.Get(static_cast<int>(left) - 1, row);
		for (int column = 0; column < MOVIE_WIDTH; ++column, ++from)
		{
			KRCOLORVALUE sum;
			for (int i = 0; i < 4; ++i)
			{
				sum.r += weights[i] * from[i].r;
				sum.g += weights[i] * from[i].g;
				sum.b += weights[i] * from[i].b;
			}
			picture.At(column, row) = sum;
		}
	}
}

// Little light takes the warmth out of all colours.
void Darken(Picture &picture, float light)
{
	constexpr KRCOLORVALUE NIGHT{0.20f, 0.27f, 0.42f, 1};
	// In full light own is 1 and grey is 0, which leaves the colours as they are. At light 0 a
	// quarter of the night's tint stays with the own colour and three quarters go to the
	// brightness: a grey of value b gets red 0.05 b + 0.15 b = 0.20 b.
	const auto own = [=](float night) { return light + (1 - light) * night * 0.25f; };
	const auto grey = [=](float night) { return (1 - light) * night * 0.75f; };
	const KRCOLORVALUE keep{own(NIGHT.r), own(NIGHT.g), own(NIGHT.b), 1},
	    add{grey(NIGHT.r), grey(NIGHT.g), grey(NIGHT.b), 1};
	for (KRCOLORVALUE &texel : picture)
	{
		const KRCOLORVALUE day = texel;
		const float brightness = 0.35f * day.r + 0.45f * day.g + 0.2f * day.b;
		texel = {keep.r * day.r + add.r * brightness, keep.g * day.g + add.g * brightness,
		         keep.b * day.b + add.b * brightness, 1};
	}
}

void DrawShot(Picture &picture, size_t number, const Plate &plate, float time)
{
	const Shot &shot = SHOTS[number];
	// The end includes the dissolve, so the camera and the light keep moving while the next shot
	// fades in.
	const float end = number + 1 < SHOT_COUNT ? SHOTS[number + 1].begin + DISSOLVE : LENGTH;
	const float progress = (time - shot.begin) / (end - shot.begin);
	const float light = std::lerp(shot.firstLight, shot.lastLight, progress);
	const View view = {MOVIE_WIDTH, MOVIE_HEIGHT, 16.0f / 9, shot.x + progress * shot.toRight, shot.y, shot.size};

	Cut(picture, plate, view);
	// Darken comes before the lamps, or it would dim them too. Lamps fade as the day grows.
	Darken(picture, light);
	DrawLamps(picture, view, 1 - light);
	// Moving things are drawn after Darken and must be given their light. It starts at 0.27
	// instead of 0 so that they stay visible in the dark.
	if (shot.move)
		shot.move(picture, view, time - shot.begin, std::lerp(0.27f, 1.0f, light));
}

void DrawFrame(Picture &picture, const std::vector<Plate> &plates, const Picture &title, float time)
{
	size_t shot = 0;
	// The older shot stays the base until its dissolve is over: at 4.2 this is still shot 0 with
	// shot 1 mixed in, from 4.7 on it is shot 1 alone.
	while (shot + 1 < SHOT_COUNT && time >= SHOTS[shot + 1].begin + DISSOLVE)
		++shot;
	DrawShot(picture, shot, plates[shot], time);
	const auto blend = [&](const Picture &other, const auto &mix)
	{ std::transform(picture.begin(), picture.end(), other.begin(), picture.begin(), mix); };
	if (shot + 1 < SHOT_COUNT && time > SHOTS[shot + 1].begin)
	{
		const float share = Step(0, DISSOLVE, time - SHOTS[shot + 1].begin);
		Picture next(MOVIE_WIDTH, MOVIE_HEIGHT);
		DrawShot(next, shot + 1, plates[shot + 1], time);
		blend(next, [=](const KRCOLORVALUE &a, const KRCOLORVALUE &b) { return Mix(a, b, share); });
	}
	if (time > TITLE)
		blend(title,
		      [=](const KRCOLORVALUE &below, KRCOLORVALUE letter)
		      {
			      if (letter.a == 0)
				      return below;
			      // Works on a copy of the letter, since all frames share the title.
			      letter.a *= Step(TITLE, TITLE + 1.2f, time);
			      return Over(below, letter);
		      });
}

std::vector<uint8_t> Develop(const Picture &picture, float brightness)
{
	std::vector<uint8_t> pixels(MOVIE_WIDTH * MOVIE_HEIGHT * 3);
	uint8_t *pixel = pixels.data();
	// Three bytes a texel, in the order red, green, blue. Clamping comes before the cast because
	// sunlit texels can exceed 1; adding 0.5 rounds, so 0.5 becomes 128.
	for (const KRCOLORVALUE &texel : picture)
		for (const float channel : {texel.r, texel.g, texel.b})
			*pixel++ = static_cast<uint8_t>(std::clamp(channel * brightness, 0.0f, 1.0f) * 255 + 0.5f);
	return THPVideoEncode(pixels, MOVIE_WIDTH, MOVIE_HEIGHT, 90);
}

// Wind, steps in the sand, and at last the first notes of the menus' theme
std::vector<int16_t> PlayMusic()
{
	Stage stage(20);
	const Wave wind = Wind();
	for (const float at : {0.0f, 10.0f})
		stage.Play(wind, at, 1, 0, 0);

	// Each swells as the one before dies away, for every shot another one.
	constexpr struct
	{
		// By these numbers a chord overlaps the next a little: 0.8 + 3.2 = 4.0 against 3.7. The
		// last one waits for the title, 0.2 after the fourth has ended.
		float at, length, rise;
		int keys[4];
	} CHORDS[] = {{0.8f, 3.2f, 2.4f, {38, 50, 57, 62}},
	              {3.7f, 3.0f, 1.2f, {46, 53, 58, 62}},
	              {6.5f, 2.3f, 1.0f, {43, 55, 58, 62}},
	              {8.7f, 2.1f, 1.0f, {45, 52, 57, 61}},
	              {TITLE, 2.7f, 0.3f, {38, 57, 62, 65}}};
	for (const auto &chord : CHORDS)
		for (int i = 0; i < 4; ++i)
			stage.Play(Fade(Strings(chord.keys[i], chord.length), chord.rise, 0), chord.at, i == 0 ? 0.08f : 0.12f,
			           0.4f * static_cast<float>(i) - 0.6f, 0.6f);

	constexpr std::pair<float, int> HARP[] = {{5.2f, 74},  {5.8f, 77},  {8, 74},    {9.9f, 73},
	                                          {10.4f, 76}, {12.5f, 74}, {13.1f, 81}};
	for (const auto &[at, key] : HARP)
		stage.Play(Harp(key), at, 0.15f, -0.45f, 0.7f);
	stage.Play(Horn(62, 0.6f), TITLE, 0.24f, 0.1f, 0.7f);
	stage.Play(Horn(69, 2.2f), TITLE + 0.625f, 0.24f, 0.1f, 0.7f);
	stage.Play(Drum(), TITLE, 0.4f, 0, 0.4f);

	// The steps go with DrawSquad's men: 0.525 is half of the 1.05 seconds that PoseSoldier takes
	// for two steps. Three series, 0.19 apart, stand for the squad and fade out as its shot
	// dissolves.
	for (int man = 0; man < 3; ++man)
		for (float at = 7 + 0.19f * static_cast<float>(man); at < 10.6f; at += 0.525f)
			stage.Play(StepOnSoil(), at, 0.2f * Step(10.8f, 9.8f, at),
			           0.2f * (at - 9) - 0.25f * static_cast<float>(man - 1), 0.1f);
	stage.Finish();

	const auto master = [&](Wave &side)
	{
		// Cut to length first, so that the fade ends on the film's last sample.
		side.resize(Samples(LENGTH));
		side = Fade(side, 1.5f, 1.5f);
	};
	master(stage.m_Left);
	master(stage.m_Right);
	// One gain for both sides, taken from the louder, keeps the balance between them.
	const float gain = 0.42f / std::max(GetPeak(stage.m_Left), GetPeak(stage.m_Right));
	const std::vector<int16_t> left = Master(stage.m_Left, gain), right = Master(stage.m_Right, gain);
	std::vector<int16_t> pairs;
	for (size_t i = 0; i < left.size(); ++i)
		pairs.insert(pairs.end(), {left[i], right[i]});
	return pairs;
}
} // namespace

void MakeMovie(DiscWriter &disc)
{
	RestartNoise();
	// Runs beside the painting and drawing; the get() below waits for it and passes on an
	// exception.
	std::future<std::vector<int16_t>> music = std::async(std::launch::async, PlayMusic);
	std::vector<Plate> plates;
	for (const Shot &shot : SHOTS)
		plates.push_back(PaintPlate(shot));
	Picture title(MOVIE_WIDTH, MOVIE_HEIGHT);
	WriteGameName(title, 72, 152, 74, 9);

	THPMovie movie;
	movie.width = MOVIE_WIDTH;
	movie.height = MOVIE_HEIGHT;
	movie.frameRate = FRAME_RATE;
	// Sized beforehand, so that a frame writes to its own slot and the order of drawing does not
	// matter.
	movie.pictures.resize(static_cast<size_t>(LENGTH * FRAME_RATE));
	ForEach(movie.pictures.size(),
	        [&](size_t frame)
	        {
		        // Still holds an earlier frame, which is harmless because Cut overwrites all
		        // texels before anything is blended in.
		        static thread_local Picture picture(MOVIE_WIDTH,
		                                            MOVIE_HEIGHT); // fresh memory would take longer than the drawing
		        const float time = static_cast<float>(frame) / FRAME_RATE;
		        DrawFrame(picture, plates, title, time);
		        // The product fades in from black over 1.5 seconds and back to black over the last
		        // second.
		        movie.pictures[frame] = Develop(picture, Step(0, 1.5f, time) * Step(LENGTH, LENGTH - 1, time));
	        });
	movie.soundRate = SYNTH_RATE;
	movie.tracks = {music.get()};
	disc.WriteFile("OpeningMovie.thp", THPWrite(movie));
}
