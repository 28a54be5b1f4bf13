#include "disc/maker/sounds/SoundBank.h"
#include "disc/maker/sounds/Sounds.h"

#include <cmath>

// What people do without words, and what happens close around them.

namespace
{
// Air or a voice's buzz through an open mouth: three resonances make the "ah".
Wave ThroughMouth(const Wave &source, float size = 1)
{
	Wave mouth = BandPass(source, 750 / size, 5);
	Add(mouth, BandPass(source, 1200 / size, 6), 0, 0.7f);
	Add(mouth, BandPass(source, 2700 / size, 7), 0, 0.3f);
	return mouth;
}

Wave Breath(float seconds, float size)
{
	return Fade(ThroughMouth(Noise(seconds), size), seconds * 0.35f, seconds * 0.55f);
}

// In and out, so many times. A rasp is the voice that comes with the air.
Wave Panting(int times, float period, float rasp)
{
	Wave panting;
	for (int i = 0; i < times; ++i)
	{
		const float start = period * static_cast<float>(i), out = period * 0.45f;
		Add(panting, Breath(period * 0.35f, 0.75f), start, 0.5f);
		Add(panting, Breath(out, 1.05f), start + period * 0.42f);
		Add(panting, Fade(ThroughMouth(Saw(out, Steady(88))), out * 0.2f, out * 0.7f), start + period * 0.42f, rasp);
	}
	return panting;
}

Wave Coughing(int times)
{
	Wave coughing;
	for (int i = 0; i < times; ++i)
	{
		Wave burst = Noise(0.3f);
		Add(burst, Saw(0.3f, [](float t) { return 170 - 200 * t; }), 0, 0.6f);
		const float number = static_cast<float>(i);
		Add(coughing, Fade(WithLoudness(ThroughMouth(burst, 1.3f), Falling(0.3f)), 0.008f, 0), 0.27f * number,
		    1 - 0.2f * number);
	}
	return coughing;
}

// The air that a blow drives out of him who strikes it
Wave Grunt()
{
	constexpr float LENGTH = 0.22f;
	Wave voice = Saw(LENGTH, [](float t) { return 135 - 190 * t; });
	Add(voice, Noise(LENGTH), 0, 0.4f);
	return Fade(ThroughMouth(voice, 1.25f), 0.02f, 0.12f);
}

Wave Sniff()
{
	Wave sniff = Fade(BandPass(Noise(0.12f), 3400, 3), 0.08f, 0.02f);
	Add(sniff, Fade(BandPass(Noise(0.2f), 3900, 3), 0.14f, 0.03f), 0.17f);
	return sniff;
}

Wave Scream()
{
	constexpr float LENGTH = 0.9f;
	const float own = 520 + 120 * Noise(0.001f)[0];
	Wave voice =
	    Saw(LENGTH, [=](float t) { return own * (1 + 0.35f * std::sin(3.6f * t) + 0.02f * std::sin(45 * t)); });
	Add(voice, Noise(LENGTH), 0, 0.35f);
	return Fade(ThroughMouth(voice, 0.8f), 0.05f, 0.35f);
}

Wave Whistle()
{
	const auto rising = [](float t) { return 1900 + 900 * (1 - Fall(t, 0.5f)); };
	Wave whistle = Fade(Tone(0.16f, rising), 0.02f, 0.03f);
	Add(whistle, Fade(Tone(0.3f, rising), 0.02f, 0.1f), 0.22f);
	return whistle;
}

// A pouch is opened, and its contents are stowed.
Wave Rummaging()
{
	Wave gear = Fade(Puff(0.35f, 900, 5000), 0.04f, 0);
	for (const float at : {0.16f, 0.3f, 0.37f})
	{
		Add(gear, Ping(2100 - 2000 * at, 0.05f), at, 0.3f);
		Add(gear, Puff(0.05f, 200, 1800), at, 1.2f);
	}
	return gear;
}

// The crack of its wave, then the falling whirr of the bullet itself.
Wave PassingBullet()
{
	const float own = 2600 + 700 * Noise(0.001f)[0];
	Wave bullet = Puff(0.02f, 1500, 9000);
	Add(bullet, Fade(WithLoudness(BandPass(Noise(0.25f), own, 4), Falling(0.3f)), 0.015f, 0), 0, 1.6f);
	Add(bullet,
	    Fade(WithLoudness(Tone(0.25f, [=](float t) { return own * (0.3f + 0.7f * Fall(t, 0.5f)); }), Falling(0.3f)),
	         0.02f, 0),
	    0, 0.12f);
	return bullet;
}
} // namespace

void AddPeople(SoundBank &bank)
{
	const auto near = [](const char *name) { return SoundBank::Row{.name = name, .nearRange = 3, .farRange = 25}; };
	bank.Add(near("ch_fx_breathingafraid"), Panting(4, 0.5f, 0), 0.25f);
	bank.Add(near("ch_fx_3breathinwinded"), Panting(3, 0.85f, 0.05f), 0.3f);
	bank.Add(near("ch_fx_badhealth"), Panting(2, 1.3f, 0.3f), 0.35f);
	bank.Add(near("Male_Effort_Grunt"), Grunt(), 0.4f);
	bank.Add(near("fa_sniff"), Sniff(), 0.2f);
	bank.Add(near("fa_cough"), Coughing(2), 0.45f);
	bank.Add(near("fa_hack"), Coughing(4), 0.5f);
	bank.Add(near("ch_ac_2health"), Rummaging(), 0.5f);
	bank.AddTakes({.name = "fa_scream", .nearRange = 8, .farRange = 80}, 3, Scream, 0.5f);
	bank.AddTakes({.name = "fx_ev_bulletby_random", .nearRange = 3, .farRange = 30}, 4, PassingBullet, 0.4f);
	for (const char *enemy : {"og", "ov1", "ov2", "ov3", "tv1"})
		bank.Add({.name = std::string(enemy) + "_signal_whistle", .nearRange = 10, .farRange = 90}, Whistle(), 0.3f);
}
