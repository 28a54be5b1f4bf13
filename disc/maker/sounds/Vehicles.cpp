#include "disc/maker/sounds/SoundBank.h"
#include "disc/maker/sounds/Sounds.h"

#include <cmath>
#include <numeric>

// Engines, tracks, rotors and jets. Every loop is two seconds long and its beats and pitches are whole numbers, so that
// it ends as it began.

namespace
{
constexpr float LOOP_SECONDS = 2;

Wave Rush(float low, float high)
{
	constexpr float OVERLAP = 0.5f;
	return Loop(LowPass(HighPass(Noise(LOOP_SECONDS + OVERLAP), low), high), OVERLAP);
}

void AddWhine(Wave &loop, float pitch, float gain)
{
	Add(loop, Tone(LOOP_SECONDS, Steady(pitch)), 0, gain);
	Add(loop, Tone(LOOP_SECONDS, Steady(pitch + 7)), 0, gain / 2); // which makes it shimmer
}

void AddBeats(Wave &loop, int perSecond, float gain, const std::function<Wave(int)> &beat)
{
	for (int i = 0; i < perSecond * static_cast<int>(LOOP_SECONDS); ++i)
		AddAround(loop, beat(i), static_cast<float>(i) / static_cast<float>(perSecond), gain);
}

// Low pings all begin upwards, and so push the loudspeaker out of its middle.
Wave Centred(Wave loop)
{
	const float mean = std::accumulate(loop.begin(), loop.end(), 0.0f) / static_cast<float>(loop.size());
	for (float &sample : loop)
		sample -= mean;
	return loop;
}

// ---- On the ground

struct Engine
{
	const char *name;
	float pipe;        // the pitch at which its exhaust rings
	int idle, driving; // strokes a second
	int links = 0;     // of its track, that strike the ground in a second
};

// No two of its four cylinders fire alike, which is what makes it throb.
Wave Stroke(const Engine &engine, int number, float effort)
{
	constexpr float CYLINDERS[] = {1, 0.72f, 0.9f, 0.62f};
	const float strength = CYLINDERS[number % 4] * (1 + 0.1f * Noise(0.001f)[0]);
	Wave stroke;
	Add(stroke, Ping(engine.pipe, 0.09f), 0, strength);
	Add(stroke, Ping(engine.pipe * 2.1f, 0.06f), 0, 0.8f * strength);
	Add(stroke, Ping(engine.pipe * 4.3f, 0.04f), 0, (0.3f + 0.4f * effort) * strength);
	Add(stroke, Puff(0.05f, 180, 1100 + 900 * effort), 0, 2.2f * strength);
	Add(stroke, Puff(0.012f, 1500, 4500), 0.006f, 0.6f); // the valves
	return stroke;
}

Wave Link(int number)
{
	const float pitch = 620 + 170 * static_cast<float>(number % 3) + 60 * Noise(0.001f)[0];
	Wave link = Puff(0.05f, 400, 3500);
	Add(link, Ping(pitch, 0.09f), 0, 0.4f);
	Add(link, Ping(pitch * 2.7f, 0.12f), 0, 0.2f);
	return link;
}

Wave Running(const Engine &engine, int strokes, float effort)
{
	Wave loop(Samples(LOOP_SECONDS));
	AddBeats(loop, strokes, 1, [&](int number) { return Stroke(engine, number, effort); });
	return Centred(loop);
}

Wave Driving(const Engine &engine)
{
	Wave loop = Running(engine, engine.driving, 1);
	Add(loop, Rush(90, 900), 0, 1.1f);                              // the road
	AddWhine(loop, static_cast<float>(engine.driving) * 9, 0.035f); // the gears
	AddBeats(loop, engine.links, 1.5f, Link);
	return Drive(loop, 0.6f);
}

// It races, and falls back as the clutch bites.
Wave Revving(const Engine &engine)
{
	constexpr float SECONDS = 1.5f, FASTEST_AT = 0.6f;
	Wave rev;
	float time = 0;
	for (int number = 0; time < SECONDS; ++number)
	{
		const float effort = time / FASTEST_AT * std::exp(1 - time / FASTEST_AT);
		Add(rev, Stroke(engine, number, effort), time, 0.4f + effort);
		time += 1 / (static_cast<float>(engine.idle) + effort * static_cast<float>(engine.driving - engine.idle / 2));
	}
	return Fade(Drive(HighPass(rev, 30), 0.6f), 0.08f, 0.7f);
}

// ---- In the air

Wave Rotor(int blades, float thump)
{
	Wave loop = Rush(60, 1400);
	AddBeats(loop, blades, 1,
	         [&](int number)
	         {
		         Wave slap = Ping(thump, 0.14f);
		         Add(slap, Puff(0.09f, 120, number % 2 ? 900 : 1300), 0, 4);
		         Add(slap, Fade(Puff(0.16f, 500, 2600), 0.03f, 0), 0, 1.6f);
		         return slap;
	         });
	AddWhine(loop, 118, 0.05f);   // the gearbox
	AddWhine(loop, 2900, 0.014f); // the turbine
	return Drive(Centred(loop), 1.2f);
}

Wave Jet(float fan, float roar)
{
	Wave loop = Rush(250, 3800);
	Add(loop, Rush(40, 320), 0, 4 * roar);
	AddWhine(loop, fan, 0.09f / roar);
	AddWhine(loop, 2 * fan + 40, 0.04f / roar);
	return Drive(loop, 1.5f);
}
} // namespace

void AddVehicles(SoundBank &bank)
{
	for (const Engine &engine : {Engine{"car", 84, 30, 66}, {"diesel", 62, 24, 52}, {"tracks", 50, 20, 44, 13}})
	{
		const auto row = [&](const char *sound, bool loops)
		{
			const std::string name = std::string("v_") + engine.name + "_" + sound;
			return SoundBank::Row{.name = name, .nearRange = 12, .farRange = 140, .loops = loops};
		};
		bank.Add(row("idle", true), Drive(Running(engine, engine.idle, 0), 1), 0.22f);
		bank.Add(row("drive", true), Driving(engine), 0.35f);
		bank.Add(row("rev", false), Revving(engine), 0.35f);
	}

	const auto flyby = [](const char *name)
	{ return SoundBank::Row{.name = name, .nearRange = 40, .farRange = 400, .loops = true}; };
	bank.Add(flyby("cobra_flyby"), Rotor(11, 74), 0.32f);
	bank.Add(flyby("ch_46_flyby"), Rotor(15, 56), 0.3f);
	bank.Add(flyby("a10_flyby"), Jet(1650, 0.7f), 0.26f);
	bank.Add(flyby("harrier_flyby"), Jet(2400, 1.5f), 0.25f);
}
