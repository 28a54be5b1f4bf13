#include "disc/maker/sounds/SoundBank.h"
#include "disc/maker/sounds/Sounds.h"

#include <algorithm>
#include <cmath>
#include <utility>

// A gun plays its report when the trigger is pulled, and what the surroundings answer when the last shot has left. So
// the two are sounds of their own, and one answer serves a single shot, a burst and automatic fire alike.

namespace
{
// The air itself: a jump in pressure, and the pull that follows.
Wave Blast(float seconds)
{
	const Wave jump(Samples(10 * seconds), 1);
	return WithLoudness(jump, [=](float t) { return (1 - t / seconds) * std::exp(-t / seconds); });
}

Wave Explosion()
{
	Wave blast = Drive(Puff(0.35f, 100, 4000), 3);
	Add(blast, Blast(0.004f), 0, 1);
	Add(blast, Drive(Puff(2.4f, 30, 380), 7), 0, 0.8f);
	Add(blast, WithLoudness(Tone(1.2f, [](float t) { return 34 + 60 * Fall(t, 0.5f); }), Falling(1.2f)), 0, 0.7f);
	Add(blast, LowPass(Echo(blast, 2.4f, 2.5f), 1000), 0, 0.2f);
	const Wave chance = Noise(0.01f);
	for (size_t i = 0; i < 90; ++i) // what was thrown up comes down
	{
		const float when = 0.3f + 1.7f * std::fabs(chance[2 * i]);
		Add(blast, Puff(0.04f, 900, 4000), when, 0.25f * std::fabs(chance[2 * i + 1]) * Fall(when, 4));
	}
	return Fade(Drive(blast, 0.8f), 0, 0.6f);
}

// Deeper and longer, and the hills throw it back.
Wave HeavyExplosion()
{
	Wave blast = Explosion();
	Add(blast, Drive(Puff(4, 24, 200), 6), 0.03f, 0.6f);
	Add(blast, WithLoudness(Tone(2, [](float t) { return 28 + 44 * Fall(t, 0.9f); }), Falling(2)), 0, 0.6f);
	const Wave answer = LowPass(blast, 500);
	Add(blast, answer, 0.55f, 0.25f);
	Add(blast, answer, 1.3f, 0.12f);
	return Fade(Drive(blast, 0.8f), 0, 1.2f);
}

// ---- Shots

// A piece of metal that strikes another, so many seconds into a sound.
struct Click
{
	float at, pitch, loudness = 1;
};

void AddClicks(Wave &wave, const std::vector<Click> &clicks, float gain = 1)
{
	for (const auto [at, pitch, loudness] : clicks)
	{
		Add(wave, Ping(pitch, 0.05f), at, 0.3f * loudness * gain);
		Add(wave, Ping(pitch * 1.63f, 0.03f), at, 0.2f * loudness * gain);
		Add(wave, Puff(0.03f, pitch / 3, pitch * 3), at, loudness * gain);
	}
}

struct Gun
{
	const char *name;
	float size;     // 1 for a rifle; a larger one is deeper and longer
	float crack;    // of the bullet, against the boom of the powder
	float interval; // seconds in automatic fire, as in its "wpn" file; 0 when it has none
	bool bursts;
	std::vector<Click> action; // what its mechanism does afterwards
	float hiss = 0;            // of a motor
};

Wave Report(const Gun &gun)
{
	const float size = gun.size * (1 + 0.04f * Noise(0.001f)[0]); // no two are alike
	const auto thump = [=](float t) { return (75 + 130 * Fall(t, 0.07f * size)) / std::sqrt(size); };
	Wave shot = Blast(0.0006f * size);
	Add(shot, Blast(0.0009f * size), 0.004f, 0.6f); // back from the ground
	Add(shot, Puff(0.07f, 1000, 9000), 0, gun.crack);
	Add(shot, Puff(0.2f * size, 200 / size, 1500 / size), 0, 2.2f * std::sqrt(size));
	Add(shot, WithLoudness(Tone(0.16f * size, thump), Falling(0.16f * size)), 0, 0.45f);
	Add(shot, Fade(Puff(0.9f, 500, 5000), 0.03f, 0), 0, gun.hiss);
	shot = Drive(shot, 3);
	AddClicks(shot, gun.action, 0.25f);
	return shot;
}

Wave Answer(const Wave &report, float seconds, float clarity)
{
	return Fade(LowPass(Echo(HighPass(report, 120), seconds, 1.8f), clarity), 0, seconds / 4);
}

void AddGun(SoundBank &bank, const Gun &gun)
{
	constexpr int BURST = 3, SHOTS_IN_LOOP = 8, TAKES = 3;
	// A single shot may crack, but fire that goes on must leave room for voices.
	const float peak = std::min(0.4f + 0.07f * gun.size, 0.8f), sustained = 0.6f * peak;
	const auto row = [&](const char *sound, bool loops = false)
	{
		const std::string name = std::string("w_") + gun.name + "_" + sound;
		return SoundBank::Row{.name = name, .nearRange = 8, .farRange = 600, .loops = loops};
	};

	bank.AddTakes(
	    row("firesingle"), TAKES, [&] { return Report(gun); }, peak);
	bank.Add(row("end"), Answer(Report(gun), 0.6f + 0.5f * gun.size, 2600), 0.3f * peak);
	if (gun.bursts)
	{
		Wave burst;
		for (int i = 0; i < BURST; ++i)
			Add(burst, Report(gun), gun.interval * static_cast<float>(i));
		bank.Add(row("burst"), burst, sustained);
	}
	if (gun.interval > 0)
	{
		Wave loop(Samples(gun.interval * SHOTS_IN_LOOP));
		for (int i = 0; i < SHOTS_IN_LOOP; ++i)
			AddAround(loop, Report(gun), gun.interval * static_cast<float>(i));
		AddAround(loop, Answer(loop, 0.8f, 2000), 0, 0.1f);
		bank.Add(row("auto", true), loop, sustained);
	}
}

void AddGuns(SoundBank &bank)
{
	const Gun guns[] = {
	    {"m16", 0.9f, 1.3f, 0.08f, true, {{0.04f, 2300}, {0.066f, 3100}}},
	    {"ak74", 1.25f, 0.8f, 0.1f, true, {{0.05f, 1250, 1.6f}, {0.085f, 1700, 1.6f}}},
	    {"m249", 1.05f, 1.1f, 0.07f, false, {{0.03f, 3900, 1.4f}, {0.055f, 1900}}},
	    {"rpk", 1.5f, 0.7f, 0.095f, false, {{0.05f, 1050, 1.5f}, {0.08f, 1500}}},
	    {"m40", 1.7f, 1.9f, 0, false, {{0.42f, 1900}, {0.55f, 1300}, {0.74f, 1500}, {0.86f, 2300}}},
	    {"svd", 1.45f, 1.7f, 0, false, {{0.06f, 1400}, {0.11f, 2050, 1.5f}}},
	    {"m590", 2.1f, 0.6f, 0, false, {{0.36f, 800, 2}, {0.52f, 1150, 2}}},
	    {"m1911", 0.65f, 0.6f, 0, false, {{0.025f, 2700, 1.5f}, {0.06f, 3500}}},
	    {"m203", 1.3f, 0.03f, 0, false, {{0.002f, 420, 4}}},
	    {"rpg", 2.8f, 0.4f, 0, false, {}, 0.5f},
	    {"m2", 2.2f, 1.1f, 0.11f, false, {{0.06f, 900, 2}, {0.09f, 2900}}},
	    {"minigun", 0.7f, 1, 0.02f, false, {}},
	    {"cannon", 3.4f, 1.2f, 0.3f, false, {{0.16f, 560, 2}}},
	    {"tank", 7, 1.4f, 0, false, {{0.9f, 380, 2}, {1.5f, 520, 2}}},
	};
	for (const Gun &gun : guns)
		AddGun(bank, gun);
}

// ---- Handling. The times of a reload are those of its animation.

// Clicks, after the rustle of the sleeve that reaches for them.
Wave Handling(const std::vector<Click> &clicks)
{
	Wave handling = Fade(Puff(0.4f, 700, 4000), 0.06f, 0);
	AddClicks(handling, clicks, 3);
	return handling;
}

void AddHandling(SoundBank &bank)
{
	const std::pair<const char *, std::vector<Click>> sounds[] = {
	    {"w_reload_rifle",
	     {{0.27f, 2400, 0.5f},
	      {0.36f, 1100, 0.5f},
	      {0.85f, 600, 0.2f},
	      {1.32f, 1300, 0.4f},
	      {1.4f, 800},
	      {1.68f, 1900, 0.6f},
	      {1.78f, 1400}}},
	    {"w_reload_belt",
	     {{0.45f, 1700, 0.7f},
	      {1.1f, 700, 0.6f},
	      {2.1f, 560},
	      {2.42f, 3600, 0.3f},
	      {2.5f, 4100, 0.3f},
	      {2.57f, 3300, 0.3f},
	      {3, 950},
	      {3.2f, 1500, 0.8f}}},
	    {"w_reload_pistol",
	     {{0.22f, 3000, 0.5f}, {0.3f, 1500, 0.3f}, {1.03f, 1200}, {1.25f, 2400, 0.6f}, {1.33f, 1900}}},
	    {"w_reload_launcher", {{0.35f, 1700, 0.5f}, {0.5f, 700, 0.7f}, {1.45f, 430, 0.7f}, {1.8f, 1000}}},
	    {"w_reload_rocket",
	     {{0.5f, 500, 0.4f}, {1.1f, 750, 0.3f}, {1.75f, 620, 0.6f}, {2.1f, 380}, {2.45f, 2000, 0.6f}}},
	    {"w_reload_shells", {{0.52f, 1900, 0.4f}, {0.6f, 900}}}, // it may end after the first
	    {"w_rifle_equip", {{0.2f, 900, 0.5f}, {0.36f, 1700, 0.7f}}},
	    {"w_pistol_equip", {{0.24f, 2600, 0.4f}}},
	    {"w_grenade_pin", {{0.17f, 3200, 0.5f}, {0.28f, 4700, 0.7f}}},
	    {"w_ar15_1equip", {{0.05f, 1100}, {0.17f, 1500, 0.6f}}}, // picking up: rounds for either weapon,
	    {"w_ar15_2equip", {{0.05f, 1700}, {0.15f, 2300, 0.6f}}},
	    {"w_ar15_3equip", {{0.08f, 2900, 0.6f}}},                              // a grenade,
	    {"w_ar15_4equip", {{0.06f, 700}, {0.24f, 1800, 0.6f}, {0.33f, 1300}}}, // and a gun
	};
	for (const auto &[name, clicks] : sounds)
		bank.Add({.name = name, .nearRange = 3, .farRange = 30}, Handling(clicks), 0.3f);
}

Wave Knock(const std::vector<Click> &clicks, float thud)
{
	Wave knock;
	Add(knock, Puff(0.14f, 60, 500), 0, thud);
	AddClicks(knock, clicks);
	return knock;
}

// ---- In the air

Wave Motor()
{
	Wave roar = LowPass(Noise(2), 700);
	Add(roar, BandPass(Noise(2), 2400, 2), 0, 0.5f);
	return Loop(roar, 0.5f);
}

Wave IncomingShell()
{
	constexpr float LENGTH = 2.5f; // of its fall
	Wave whistle = Tone(LENGTH, [](float t) { return 1900 - 180 * t * t; });
	Add(whistle, BandPass(Noise(LENGTH), 1200, 2), 0, 1.5f);
	return Fade(whistle, 1.2f, 0.05f);
}

// A gun's report without its crack
Wave CannonHit()
{
	constexpr float SIZE = 1.6f;
	return LowPass(Drive(LowPass(Report({"", SIZE, 1, 0, false, {}}), 900), 2), 1300 / std::sqrt(SIZE));
}

Wave Hissing(float seconds)
{
	return LowPass(HighPass(Noise(seconds), 1200), 5500);
}
} // namespace

void AddWeapons(SoundBank &bank)
{
	AddGuns(bank);
	AddHandling(bank);

	const auto near = [](const char *name) { return SoundBank::Row{.name = name, .nearRange = 4, .farRange = 40}; };
	bank.Add(near("w_empty"), Knock({{0, 2100}, {0.05f, 3000, 0.3f}}, 0), 0.4f);
	bank.Add(near("w_rifle_1drop"), Knock({{0, 650}, {0.07f, 1300, 0.5f}, {0.16f, 900, 0.3f}}, 3), 0.55f);
	bank.Add(near("w_rifle_2drop"), Knock({{0, 1500}, {0.08f, 2200, 0.4f}}, 1.5f), 0.45f);
	bank.Add(near("w_grenade_drop"), Knock({{0, 1100}}, 2), 0.5f);
	bank.Add(near("w_ar15_riflebutt"), Knock({{0, 330, 0.7f}}, 7), 0.8f);
	bank.Add(near("w_grenade_throw"), Knock({{0, 3800, 0.5f}}, 0.5f), 0.3f);
	bank.Add(near("w_smoke_loopend"), Fade(Hissing(1.5f), 0, 1.5f), 0.15f);
	bank.Add({.name = "w_smoke_loop1", .nearRange = 4, .farRange = 40, .loops = true}, Loop(Hissing(2), 0.5f), 0.15f);
	bank.Add({.name = "rocketfly", .nearRange = 8, .farRange = 120, .loops = true}, Motor(), 0.35f);
	bank.Add({.name = "w_mortar_incoming", .nearRange = 40, .farRange = 300}, IncomingShell(), 0.13f);
	bank.Add({.name = "w_cannon_hit", .nearRange = 8, .farRange = 300}, CannonHit(), 0.4f);
	bank.Add({.name = "w_frag_explode", .nearRange = 15, .farRange = 1000}, Explosion(), 0.7f);
	bank.Add({.name = "w_strike_explode", .nearRange = 35, .farRange = 1000}, HeavyExplosion(), 0.55f);
}
