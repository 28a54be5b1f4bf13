#include "disc/maker/sounds/Sounds.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/sounds/Cues.h"
#include "disc/maker/sounds/SoundBank.h"
#include "disc/maker/sounds/Speech.h"

#include <cmath>
#include <string>

namespace
{
// Menus

Wave MenuMove()
{
	Wave click = Ping(1250, 0.06f);
	Add(click, Ping(2500, 0.03f), 0, 0.3f);
	Add(click, Puff(0.015f, 2000, 6000), 0, 0.25f);
	return click;
}

// Two notes: up for yes, down for back.
Wave MenuAnswer(float first, float second)
{
	Wave click = MenuMove();
	Add(click, Ping(first, 0.18f), 0.01f, 0.7f);
	Add(click, Ping(second, 0.22f), 0.07f, 0.8f);
	return click;
}

// Steps

Wave Thud(float pitch)
{
	Wave thud;
	Add(thud, Ping(pitch, 0.07f), 0, 0.35f);
	Add(thud, Puff(0.06f, 80, 500), 0, 0.7f);
	return thud;
}

Wave HalfStepOnSoil()
{
	Wave soil = Thud(95);
	Add(soil, Fade(Puff(0.12f, 350, 1600), 0.006f, 0), 0, 1.6f);
	Add(soil, Fade(Puff(0.09f, 1500, 4000), 0.01f, 0), 0, 0.5f);
	return soil;
}

Wave HalfStepOnGravel()
{
	Wave gravel = Thud(95);
	const Wave chance = Noise(0.01f);
	for (size_t i = 0; i < 26; ++i) // each stone for itself
		Add(gravel, BandPass(Puff(0.012f, 600, 8000), 2600 + 1500 * chance[3 * i], 3),
		    0.1f * std::fabs(chance[3 * i + 1]), 2 * std::fabs(chance[3 * i + 2]));
	return gravel;
}

Wave HalfStepOnWood()
{
	const float board = 1 + 0.08f * Noise(0.001f)[0]; // none rings like the next
	Wave wood = Thud(110 * board);
	Add(wood, Ping(205 * board, 0.14f), 0, 0.6f);
	Add(wood, Ping(437 * board, 0.08f), 0, 0.5f);
	Add(wood, Ping(910 * board, 0.04f), 0, 0.35f);
	Add(wood, Puff(0.025f, 700, 3500), 0, 1.2f);
	return wood;
}

Wave HalfStepOnStone()
{
	Wave stone = Thud(120);
	Add(stone, Puff(0.03f, 700, 3500), 0, 1.8f);
	Add(stone, Fade(Puff(0.09f, 1500, 5000), 0.01f, 0), 0.01f, 0.7f); // a little grit
	return stone;
}

// The heel, and a moment later and softer the ball of the foot.
Wave Step(Wave (*half)())
{
	Wave step = half();
	Add(step, half(), 0.085f, 0.55f);
	return step;
}

// Sounds that go on

// A diesel at idle: six cylinders, none quite like the next, in a whole number of rounds.
Wave Truck()
{
	constexpr int CYLINDERS = 6, ROUNDS = 16;
	constexpr float BEAT = 1 / 42.0f;
	Wave engine(Samples(BEAT * CYLINDERS * ROUNDS));
	const Wave chance = Noise(0.01f);
	for (int i = 0; i < CYLINDERS * ROUNDS; ++i)
	{
		const float own = chance[static_cast<size_t>(i % CYLINDERS)];
		const float each = chance[static_cast<size_t>(20 + i)];
		Wave stroke = WithLoudness(Tone(0.09f, Steady(62 + 5 * own)), Falling(0.08f));
		Add(stroke, Ping(127 + 9 * own, 0.06f), 0, 0.8f);
		Add(stroke, Ping(254 + 20 * own, 0.04f), 0, 0.4f);
		Add(stroke, Puff(0.05f, 200, 1300), 0, 2 + 0.5f * each);
		Add(stroke, Puff(0.012f, 1500, 4500), 0.006f, 0.8f + 0.3f * own); // the valves
		AddAround(engine, Fade(HighPass(stroke, 35), 0, 0.01f), BEAT * static_cast<float>(i) + 0.0008f * (1 + each),
		          1 + 0.2f * own);
	}
	return engine;
}

// Radio

Wave RadioStatic()
{
	Wave hiss = LowPass(HighPass(Noise(4.5f), 500), 2800);
	const Wave chance = Noise(0.01f);
	for (size_t i = 0; i < 40; ++i)
		Add(hiss, Puff(0.006f, 700, 3000), 4.4f * std::fabs(chance[2 * i]), 2 * chance[2 * i + 1]);
	return Loop(hiss, 0.5f);
}

Wave Squelch()
{
	Wave burst = Fade(LowPass(HighPass(Noise(0.16f), 600), 3000), 0.002f, 0.03f);
	Add(burst, Ping(1500, 0.02f), 0, 0.8f);
	Add(burst, Ping(900, 0.03f), 0.15f, 0.8f);
	return burst;
}

void AddSteps(SoundBank &bank, const std::string &ground, Wave (*half)())
{
	bank.AddTakes(
	    {.name = ground, .nearRange = 3, .farRange = 40}, 4, [=] { return Step(half); }, 0.25f);
}

} // namespace

Wave Wind()
{
	constexpr float LENGTH = 12, OVERLAP = 2;
	const auto gust = [](float pitch, float rate, float start)
	{
		return WithLoudness(BandPass(BandPass(Noise(LENGTH), pitch, 2), pitch, 2),
		                    [=](float t) { return 0.55f + 0.45f * std::sin(rate * t + start); });
	};
	Wave wind = gust(190, 0.9f, 0);
	Add(wind, gust(330, 1.3f, 2), 0, 0.9f);
	Add(wind, gust(560, 1.9f, 4), 0, 0.6f);
	Add(wind, gust(950, 2.3f, 5), 0, 0.25f);
	return Loop(wind, OVERLAP);
}

Wave StepOnSoil()
{
	return Step(HalfStepOnSoil);
}

void MakeSounds(DiscWriter &disc)
{
	RestartNoise();
	SoundBank bank;
	bank.Add({.name = "mn_fx_4click"}, MenuMove(), 0.8f);
	bank.Add({.name = "mn_fx_1click"}, MenuAnswer(660, 990), 0.8f);
	bank.Add({.name = "mn_fx_1backupclick"}, MenuAnswer(880, 587), 0.8f);

	AddSteps(bank, "step_soil", HalfStepOnSoil);
	AddSteps(bank, "step_gravel", HalfStepOnGravel);
	AddSteps(bank, "step_wood", HalfStepOnWood);
	AddSteps(bank, "step_stone", HalfStepOnStone);

	bank.Add({.name = "am_wind", .nearRange = 20, .farRange = 200, .loops = true}, Wind(), 0.09f);
	bank.Add({.name = "v_truck_idle", .nearRange = 6, .farRange = 200, .loops = true}, Truck(), 0.6f);

	bank.Add({.name = "fx_RadioSquelch1"}, Squelch(), 0.22f);
	bank.Add({.name = "am_radio_static", .loops = true}, RadioStatic(), 0.08f);
	AddSpeech(bank, disc);
	AddPeople(bank);
	AddWeapons(bank);
	AddSurroundings(bank);
	AddEffectSounds(bank);
	AddVehicles(bank);

	bank.AddMusic("mus_menu_trailer");
	for (const char *cue : ListCues())
		bank.AddMusic(cue);
	bank.Write(disc);
}
