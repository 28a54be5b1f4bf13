/*
 * Builds ambient and impact sounds by arithmetic alone: recipes layer tones, struck pings and
 * filtered noise into a Wave, and the two functions at the end hand them to a SoundBank with a
 * name, ranges and a loudness. Small recipes feed larger ones, as HitStone does Ricochet and Latch
 * the doors. Variation comes from Between, which draws on the one noise generator of the synth, so
 * adding, dropping or reordering a draw changes what is made after it until the noise is
 * restarted. Sounds marked as loops either wrap their parts round with AddAround or pass through
 * Loop at the end.
 */
#include "disc/maker/sounds/Sounds.h"

#include "disc/maker/sounds/SoundBank.h"
#include "engine/foundation/KRMath.h"

#include <utility>

namespace
{
// Takes the first of 32 fresh noise samples without its sign, a number from 0 to 1, so each draw
// moves the shared generator on by 32 steps.
float Between(float low, float high)
{
	return Lerp(low, high, std::fabs(Noise(0.001f)[0]));
}

// A whistle that glides from one pitch to another and swells in the middle.
Wave Whistle(float seconds, float from, float to, float warble = 0)
{
	const auto pitch = [=](float t) { return Lerp(from, to, t / seconds) + warble * std::sin(2 * PI * 48 * t); };
	Wave note = Tone(seconds, pitch);
	// A faint octave above keeps it from being a bare sine.
	Add(note, Tone(seconds, [=](float t) { return 2 * pitch(t); }), 0, 0.08f);
	// The squared half sine is 0 at both ends, so whistles can be set side by side without a
	// click.
	return WithLoudness(note, [=](float t) { return Square(std::sin(PI * t / seconds)); });
}

// A few calls, a trill, and a flourish at the end; no two birds sing alike.
Wave Bird()
{
	const float voice = Between(2300, 3600);
	Wave song;
	float at = 0;
	// The cast cuts off the fraction, so 2 to 4.9 gives two, three or four calls in nearly equal
	// shares.
	for (int calls = static_cast<int>(Between(2, 4.9f)); calls > 0; --calls)
	{
		Add(song, Whistle(0.13f, voice * Between(0.85f, 1), voice * Between(1.1f, 1.35f)), at, Between(0.6f, 1));
		at += Between(0.17f, 0.24f);
	}
	// The trill counts its notes down, and its pitch sinks with them: of nine, the first starts at
	// 1.48 times the voice and the last at 1.32. Each fills 0.8 of a beat, which leaves a gap
	// before the next.
	const float beat = Between(0.055f, 0.09f);
	for (int notes = static_cast<int>(Between(4, 10)); notes > 0; --notes, at += beat)
		Add(song, Whistle(0.8f * beat, voice * (1.3f + 0.02f * static_cast<float>(notes)), voice * 0.9f), at, 0.7f);
	Add(song, Whistle(0.24f, voice * 1.25f, voice * Between(0.7f, 1.5f), 160), at + 0.06f, 0.8f);
	// Echo returns a wave of its own, so the song is read in full before the answer is laid over
	// it and makes it 0.7 seconds longer.
	Add(song, Echo(song, 0.7f, 1.6f), 0, 0.08f);
	return song;
}

// Four notes down the scale, the last with a wobble, from somebody who has never held one.
Wave Trombone()
{
	constexpr float BEAT = 0.5f, NOTES[] = {233.1f, 220, 207.7f, 196};
	Wave tune;
	for (size_t i = 0; i < std::size(NOTES); ++i)
	{
		const bool last = i + 1 == std::size(NOTES);
		// Each note starts 7% flat and slides up to its pitch: the first goes from about 217 Hz to
		// 233.
		const auto slide = [=](float t)
		{ return NOTES[i] * (1 - 0.07f * Fall(t, 0.4f) + (last ? 0.018f * std::sin(2 * PI * 5.5f * t) : 0)); };
		const Wave lips = Saw(last ? 3 * BEAT : 0.9f * BEAT, slide);
		Wave note = LowPass(lips, 420);
		// The brighter layer starts silent and opens up as the note is held, reaching about 0.92
		// after 0.45 seconds.
		Add(note, WithLoudness(LowPass(lips, 1300, 2), [](float t) { return 1 - Fall(t, 1.2f); }));
		Add(tune, Fade(note, 0.04f, last ? BEAT : 0.1f), BEAT * static_cast<float>(i));
	}
	Add(tune, Echo(tune, 0.6f, 1), 0, 0.1f);
	return tune;
}

// A church bell has a hum an octave below its note and a minor third above it. Each partial is two, which beat.
Wave Bell()
{
	constexpr float NOTE = 392;
	constexpr struct
	{
		float ratio, loudness, seconds;
	} PARTIALS[] = {{0.5f, 0.5f, 7}, {1, 0.7f, 5},        {1.19f, 0.8f, 4},    {1.5f, 0.25f, 3},
	                {2, 1, 3.2f},    {2.52f, 0.3f, 1.6f}, {3.01f, 0.4f, 1.2f}, {4.17f, 0.25f, 0.7f}};
	Wave stroke = Puff(0.03f, 1200, 5000);
	for (const auto &[ratio, loudness, seconds] : PARTIALS)
	{
		Add(stroke, Ping(NOTE * ratio, seconds), 0, loudness);
		// The twin is 1.3 Hz higher, so each pair swells 1.3 times a second. At 0.4 of the
		// loudness it can't cancel its partner completely.
		Add(stroke, Ping(NOTE * ratio + 1.3f, seconds), 0, 0.4f * loudness);
	}
	Wave peal;
	// The hum rings for 7 seconds and the strokes come every 1.9, so they overlap and the peal
	// lasts 10.8 seconds.
	for (const float at : {0.0f, 1.9f, 3.8f})
		Add(peal, stroke, at);
	return Fade(peal, 0, 2);
}

// Each cricket has its own pitch and pace, and a whole number of chirps in the loop.
Wave Crickets()
{
	constexpr float LENGTH = 6, PULSE = 0.032f;
	constexpr struct
	{
		float pitch, loudness;
		int chirps;
	} CRICKETS[] = {{4300, 1, 11}, {4650, 0.6f, 14}, {3950, 0.4f, 9}, {5000, 0.25f, 17}};
	// The loop has its full length before anything goes in, because AddAround wraps at the size it
	// finds and never makes room.
	Wave night(Samples(LENGTH));
	for (const auto &[pitch, loudness, chirps] : CRICKETS)
	{
		Wave chirp;
		for (const float pulse : {0.0f, 1.0f, 2.0f, 3.0f})
			Add(chirp, Whistle(0.7f * PULSE, pitch + 60, pitch - 60), pulse * PULSE);
		// Eleven chirps in 6 seconds are about 0.545 apart. The random start lies within one such
		// pause, and chirps that pass the end go on at the beginning, so the rhythm holds across
		// the seam.
		const float pause = LENGTH / static_cast<float>(chirps), first = Between(0, pause);
		for (int i = 0; i < chirps; ++i)
			AddAround(night, chirp, first + pause * static_cast<float>(i) + Between(0, 0.03f),
			          loudness * Between(0.7f, 1));
	}
	return night;
}

// One cylinder, and the hum of what it drives.
Wave Generator()
{
	constexpr int STROKES = 50;
	constexpr float LENGTH = 2;
	Wave engine(Samples(LENGTH));
	// Fifty strokes in 2 seconds are 0.04 apart, while each lasts 0.07, so every stroke still
	// sounds when the next begins and the last one runs over into the start.
	for (int i = 0; i < STROKES; ++i)
	{
		Wave stroke = Ping(88, 0.07f);
		Add(stroke, Puff(0.06f, 150, 1100), 0, Between(2, 2.8f));
		Add(stroke, Ping(1730, 0.02f), 0.018f, Between(0.05f, 0.2f));
		AddAround(engine, stroke, LENGTH * static_cast<float>(i) / STROKES);
	}
	// 100 and 300 Hz make 200 and 600 whole waves in 2 seconds, so the hum meets itself at the
	// seam. Another pitch needs a whole number of waves too.
	Add(engine, Tone(LENGTH, Steady(100)), 0, 0.16f);
	Add(engine, Tone(LENGTH, Steady(300)), 0, 0.05f);
	return engine;
}

// Short bursts at random times and of random loudness, most of them faint.
void AddCrackles(Wave &to, int count, float seconds, float low, float high)
{
	// Cubing the draw makes most crackles faint: a middling 0.5 becomes 0.125. The wave grows if a
	// crackle runs past its end.
	for (int i = 0; i < count; ++i)
		Add(to, Puff(Between(0.004f, 0.02f), low, high), Between(0, seconds), std::pow(Between(0, 1), 3.0f));
}

Wave Fire()
{
	Wave fire = WithLoudness(LowPass(HighPass(Noise(5), 60), 420),
	                         [](float t) { return 0.5f + 0.12f * std::sin(7 * t) * std::sin(2.3f * t); });
	// The last crackle is over by 4.92 seconds, within the 5 of the noise. Loop then folds the
	// final half second over the start and leaves 4.5.
	AddCrackles(fire, 130, 4.9f, 900, 6000);
	return Loop(fire, 0.5f);
}

// ---- Effects

Wave HitSoil()
{
	Wave hit = Puff(0.1f, 120, Between(700, 1100));
	Add(hit, Ping(Between(90, 130), 0.07f), 0, 0.2f);
	Add(hit, Fade(Puff(0.35f, 1800, 5000), 0.05f, 0), 0.04f, 0.1f); // what falls back
	return hit;
}

Wave HitStone()
{
	Wave hit = Drive(Puff(0.05f, Between(900, 1500), 8000), 3);
	Add(hit, Puff(0.08f, 200, 900), 0, 1.2f);
	// The grit is gathered in its own wave so that it can be delayed and turned down as a whole.
	Wave grit;
	AddCrackles(grit, 14, 0.35f, 2000, 7000);
	Add(hit, grit, 0.06f, 0.3f);
	return hit;
}

Wave HitWood()
{
	// One draw scales all three pings, which keeps their proportions and so the character of the
	// board: at 1.2 they are 288, 684 and 1416 Hz.
	const float board = Between(0.85f, 1.2f);
	Wave hit = Puff(0.035f, 800, 5000);
	Add(hit, Ping(240 * board, 0.12f), 0, 0.5f);
	Add(hit, Ping(570 * board, 0.08f), 0, 0.45f);
	Add(hit, Ping(1180 * board, 0.04f), 0, 0.3f);
	return hit;
}

Wave HitMetal()
{
	const float plate = Between(0.8f, 1.25f);
	Wave hit = Drive(Puff(0.025f, 1500, 9000), 3);
	// The pitches move together with the plate, but each gets its own length and loudness, so
	// takes differ in colour as well as in pitch.
	for (const float pitch : {620.0f, 1370.0f, 2210.0f, 3480.0f, 4790.0f})
		Add(hit, Ping(pitch * plate, Between(0.15f, 0.45f)), 0, Between(0.12f, 0.3f));
	return hit;
}

Wave Ricochet()
{
	const float pitch = Between(2600, 3800);
	// From 3000 Hz it drops to about 1420 by the end of its half second. The wobble counts in
	// radians, so 420 is about 67 swings a second.
	const auto falling = [=](float t) { return pitch * (0.45f + 0.55f * Fall(t, 1.1f)) + 70 * std::sin(420 * t); };
	Wave hit = HitStone();
	Add(hit, Fade(WithLoudness(Tone(0.5f, falling), Falling(0.9f)), 0.02f, 0.2f), 0.01f, 0.3f);
	return hit;
}

Wave HitBody()
{
	Wave hit = Puff(0.08f, 100, Between(500, 700));
	Add(hit, Ping(Between(75, 100), 0.1f), 0, 0.3f);
	Add(hit, Puff(0.02f, 1000, 3000), 0, 0.2f);
	return hit;
}

Wave SmokeHiss()
{
	// With 0.25 seconds in and 4 out of 5, it is at full strength only from 0.25 to 1 second and
	// then thins out slowly.
	Wave hiss = Fade(LowPass(HighPass(Noise(5), 1200), 5500), 0.25f, 4);
	Add(hiss, Puff(0.12f, 150, 1500), 0, 6);
	return hiss;
}

Wave Sparks()
{
	Wave arc = Fade(WithLoudness(HighPass(Saw(0.22f, Steady(100)), 900), Falling(0.5f)), 0.002f, 0.03f);
	// Crackles may start as late as 0.4 seconds, after the buzz of 0.22 has ended, and so trail
	// behind it.
	AddCrackles(arc, 30, 0.4f, 2500, 9000);
	return arc;
}

// Deeper and longer than a grenade, and iron comes down afterwards.
Wave Wrecking()
{
	Wave blast = Drive(Puff(0.5f, 80, 3000), 4);
	// A gain of 10 flattens the low noise against the limit, which turns it into a dense, even
	// rumble.
	Add(blast, Drive(Puff(3.4f, 25, 260), 10));
	Add(blast, WithLoudness(Tone(1.8f, [](float t) { return 28 + 50 * Fall(t, 0.8f); }), Falling(1.8f)), 0, 0.8f);
	// HitMetal is called anew for each piece, so no two need sound the same.
	for (int i = 0; i < 9; ++i)
		Add(blast, LowPass(HitMetal(), 2500), Between(0.7f, 2.2f), Between(0.04f, 0.16f));
	// The layers add up to more than 1, and this last Drive rounds the sum off below it.
	return Fade(Drive(blast, 0.8f), 0, 0.8f);
}

Wave Splintering()
{
	Wave crash = Puff(0.25f, 300, 3500);
	for (int i = 0; i < 9; ++i)
		Add(crash, HitWood(), 0.5f * Square(Between(0, 1)), Between(0.2f, 0.7f));
	return crash;
}

Wave Latch()
{
	Wave click = Puff(0.015f, 1800, 7000);
	Add(click, Ping(Between(1900, 2300), 0.05f), 0, 0.3f);
	return click;
}

// A dry hinge sticks and slips, and each slip makes the leaf ring.
Wave Creak(float seconds, float from, float to)
{
	// A saw jumps once in each wave, and each jump strikes the two narrow filters below, which
	// ring at their own pitches whatever the rate of the slips.
	const Wave slips = Saw(seconds, [=](float t) { return Lerp(from, to, t / seconds); });
	Wave creak = BandPass(slips, 780, 9);
	Add(creak, BandPass(slips, 1650, 12), 0, 0.7f);
	return Fade(creak, 0.04f, seconds / 2);
}

// What is left to hear in a room where nobody speaks
Wave RoomAir()
{
	Wave air = LowPass(Noise(9), 140);
	Add(air, BandPass(Noise(9), 260, 2), 0, 0.12f);
	return Loop(air, 1);
}

Wave Timber()
{
	// Start and end are drawn separately, so the creak may rise or fall.
	Wave beam = Creak(Between(0.25f, 0.7f), Between(25, 60), Between(20, 80));
	Add(beam, LowPass(HitWood(), 700), Between(0, 0.3f), 0.2f);
	return beam;
}

Wave Drip()
{
	const float pitch = Between(800, 1300);
	Wave drop = WithLoudness(Tone(0.08f, [=](float t) { return pitch * (1 + 7 * t); }), Falling(0.07f));
	Add(drop, Echo(drop, 1, 1.8f), 0, 0.25f);
	return drop;
}

// Its two strokes are never quite alike.
Wave Clock()
{
	Wave works(Samples(1.6f));
	// The ticks are 0.82 seconds apart within the loop and 0.78 across its seam, which gives the
	// uneven gait.
	for (const auto &[at, pitch] : {std::pair(0.05f, 2400.0f), {0.87f, 1900.0f}})
	{
		Wave stroke = Puff(0.006f, 1500, 6000);
		Add(stroke, Ping(pitch, 0.03f), 0, 0.5f);
		Add(stroke, Ping(310, 0.05f), 0, 0.5f); // the case
		AddAround(works, stroke, at);
	}
	return works;
}

Wave DoorOpening()
{
	Wave door = Latch();
	Add(door, Latch(), 0.05f, 0.6f);
	Add(door, Creak(0.4f, 70, 160), 0.06f, 0.6f);
	return door;
}

// It is played when the leaf begins to move.
Wave DoorClosing()
{
	// The creak fills the swing, and the thud and the latch are timed from its end, so this one
	// number moves them together.
	constexpr float SWING = 0.25f;
	Wave door;
	Add(door, Creak(SWING, 150, 90), 0, 0.3f);
	Add(door, LowPass(HitWood(), 1500), SWING);
	Add(door, Ping(85, 0.25f), SWING, 0.8f);
	Add(door, Latch(), SWING + 0.03f, 0.5f);
	return door;
}
} // namespace

void AddSurroundings(SoundBank &bank)
{
	// AddTakes gets the recipe itself, where Add gets a finished wave.
	bank.AddTakes({.name = "am_bird", .nearRange = 12, .farRange = 120}, 6, Bird, 0.12f);
	bank.Add({.name = "am_bell", .nearRange = 40, .farRange = 600}, Bell(), 0.28f);
	bank.Add({.name = "am_crickets", .nearRange = 20, .farRange = 200, .loops = true}, Crickets(), 0.06f);
	bank.Add({.name = "am_generator", .nearRange = 3, .farRange = 50, .loops = true}, Generator(), 0.35f);
	bank.Add({.name = "am_fire", .nearRange = 2, .farRange = 25, .loops = true}, Fire(), 0.3f);
	bank.Add({.name = "am_room", .nearRange = 20, .farRange = 200, .loops = true}, RoomAir(), 0.07f);
	bank.Add({.name = "am_clock", .nearRange = 2, .farRange = 20, .loops = true}, Clock(), 0.1f);
	bank.AddTakes({.name = "am_creak", .nearRange = 3, .farRange = 30}, 4, Timber, 0.14f);
	bank.AddTakes({.name = "am_drip", .nearRange = 3, .farRange = 30}, 3, Drip, 0.12f);
	bank.Add({.name = "am_trombone"}, Trombone(), 0.6f);
}

void AddEffectSounds(SoundBank &bank)
{
	// Recipes listed here must take no arguments and return a Wave; these six share one range,
	// number of takes and loudness.
	constexpr std::pair<const char *, Wave (*)()> HITS[] = {{"fx_hit_soil", HitSoil},  {"fx_hit_stone", HitStone},
	                                                        {"fx_hit_wood", HitWood},  {"fx_hit_metal", HitMetal},
	                                                        {"fx_ricochet", Ricochet}, {"fx_hit_body", HitBody}};
	for (const auto &[name, take] : HITS)
		bank.AddTakes({.name = name, .nearRange = 5, .farRange = 70}, 3, take, 0.35f);
	bank.AddTakes({.name = "fx_sparks", .nearRange = 3, .farRange = 40}, 3, Sparks, 0.4f);
	bank.Add({.name = "fx_splinter", .nearRange = 8, .farRange = 100}, Splintering(), 0.5f);
	bank.Add({.name = "w_smoke_explode", .nearRange = 8, .farRange = 100}, SmokeHiss(), 0.35f);
	bank.Add({.name = "fx_ac_2explodebuilding", .nearRange = 25, .farRange = 1000}, Wrecking(), 0.7f);
	bank.Add({.name = "fx_ac_3dooropen", .nearRange = 3, .farRange = 30}, DoorOpening(), 0.45f);
	bank.Add({.name = "fx_ac_4doorclose", .nearRange = 3, .farRange = 40}, DoorClosing(), 0.6f);
}
