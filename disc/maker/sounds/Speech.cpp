#include "disc/maker/sounds/Speech.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/Fingerprint.h"
#include "disc/maker/sounds/SoundBank.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <map>

namespace
{
constexpr const char *LINES_FILE = "disc/sounds/lines.txt";
constexpr int TYPE_VOICE = 1, TYPE_OFFICER = 4;
constexpr float SLOWEST = 0.5f, FASTEST = 2;
constexpr size_t SPEAKER_STEP = 2; // flite speaks at half the studio's rate, and that is all that needs storing

struct Voice
{
	std::string group, prefix, speaker;
	float speed = 1;
	std::string heard; // "near", "radio" or "officer"
};

struct Line
{
	std::vector<std::string> groups;
	std::string name;
	std::vector<std::string> takes;
};

struct Script
{
	std::vector<Voice> voices;
	std::vector<Line> lines;
};

using Utterance = std::pair<std::string, std::string>; // speaker and words

// Speaker and words go through a shell, between double quotes.
bool IsSpeakable(std::string_view words)
{
	const auto isPlain = [](unsigned char c) { return std::isalnum(c) || std::strchr(" .,!?'-@", c); };
	return !words.empty() && std::all_of(words.begin(), words.end(), isPlain);
}

std::vector<std::string> ReadWords(TextReader &text)
{
	std::vector<std::string> words;
	while (!text.AtEnd())
		words.emplace_back(text.Word());
	return words;
}

std::string WithName(std::string text, const std::string &name)
{
	if (const size_t place = text.find('@'); place != text.npos)
		text.replace(place, 1, name);
	return text;
}

void AddLine(Script &script, const Line &line, const std::vector<std::string> &names)
{
	if (line.name.find('@') == line.name.npos)
		return script.lines.push_back(line);
	for (const std::string &name : names)
	{
		Line &named = script.lines.emplace_back(line);
		named.name = WithName(line.name, name);
		for (std::string &take : named.takes)
			take = WithName(take, name);
	}
}

Script ReadScript(const std::string &source)
{
	Script script;
	std::vector<std::string> groups, names;
	TextReader text(LINES_FILE, source);
	while (text.NextLine())
	{
		std::vector<std::string> spoken;
		if (text.TakeWord("voice"))
		{
			const auto word = [&] { return std::string(text.Word()); };
			script.voices.push_back({word(), word(), word(), text.Number(), word()});
			const Voice &voice = script.voices.back();
			if (voice.speed < SLOWEST || voice.speed > FASTEST ||
			    (voice.heard != "near" && voice.heard != "radio" && voice.heard != "officer"))
				text.Complain("a voice has a speed from 0.5 to 2, and is heard near, by radio or as an officer");
			spoken = {voice.speaker};
		}
		else if (text.TakeWord("each"))
			spoken = names = ReadWords(text);
		else if (text.Take("["))
		{
			const std::string_view rest = text.Rest();
			TextReader inside("", std::string(rest.substr(0, rest.find(']'))));
			groups = inside.NextLine() ? ReadWords(inside) : std::vector<std::string>();
		}
		else
		{
			const Line line = {groups, std::string(text.Word()), spoken = ReadWords(text)};
			if (line.takes.empty())
				text.Complain("the line has no words");
			AddLine(script, line, names);
		}
		if (!std::all_of(spoken.begin(), spoken.end(), IsSpeakable))
			text.Complain("only letters, digits and plain marks can be spoken");
	}
	if (text.HasComplained())
		GiveUp(LINES_FILE, "has a mistake");
	return script;
}

bool Says(const Voice &voice, const Line &line)
{
	return std::ranges::count(line.groups, voice.group) != 0;
}

// The 16-bit samples as flite gives them.
std::string RunFlite(const Utterance &utterance)
{
	constexpr size_t FILE_HEADER = 44;
	const std::string command = "flite --setf duration_stretch=0.88 -voice \"" + utterance.first + "\" -t \"" +
	                            utterance.second + "\" -o /dev/stdout 2>/dev/null";
	std::string bytes;
	if (FILE *speaker = popen(command.c_str(), "r"))
	{
		char piece[4096];
		while (const size_t count = std::fread(piece, 1, sizeof(piece), speaker))
			bytes.append(piece, count);
		pclose(speaker);
	}
	return bytes.substr(std::min(FILE_HEADER, bytes.size()));
}

// Without the silence that the speaker leaves in front: an answer must come at once.
Wave ToWave(const std::string &bytes)
{
	constexpr float FIRST_SOUND = 0.02f, LEAD_IN = 0.02f;
	std::vector<int16_t> samples(bytes.size() / 2);
	std::copy_n(bytes.data(), samples.size() * 2, reinterpret_cast<char *>(samples.data()));
	Wave wave;
	for (const int16_t sample : samples)
		wave.insert(wave.end(), SPEAKER_STEP, static_cast<float>(sample) / 32768);
	const auto first = std::ranges::find_if(wave, [](float sample) { return std::fabs(sample) > FIRST_SOUND; });
	wave.erase(wave.begin(), first - std::min<ptrdiff_t>(first - wave.begin(), Samples(LEAD_IN)));
	return wave;
}

// Speaking takes most of the time that the disc's sounds need, so it is done side by side, and once for the same words.
std::map<Utterance, Wave> Record(const Script &script, DiscWriter &disc)
{
	std::map<Utterance, Wave> takes;
	for (const Voice &voice : script.voices)
	{
		for (const Line &line : script.lines)
		{
			for (size_t i = 0; i < line.takes.size() && Says(voice, line); ++i)
				takes[{voice.speaker, line.takes[i]}];
		}
	}
	std::vector<std::pair<const Utterance, Wave> *> jobs;
	for (auto &take : takes)
		jobs.push_back(&take);
	ForEach(jobs.size(),
	        [&](size_t i)
	        {
		        const Utterance &utterance = jobs[i]->first;
		        const Fingerprint words = Fingerprint().Add(utterance.first).Add(utterance.second);
		        const auto speak = [&] { return RunFlite(utterance); };
		        jobs[i]->second = ToWave(disc.Cached("speech/" + words.GetText(), words, speak));
	        });
	return takes;
}

// How loud its loud moments are. By its peak alone, a line would be as much softer as its hardest consonant is harder.
float GetLoudness(const Wave &voice)
{
	constexpr float LOUD_SHARE = 0.02f;
	const float silence = GetPeak(voice) / 100;
	Wave heard;
	for (const float sample : voice)
		if (std::fabs(sample) > silence)
			heard.push_back(std::fabs(sample));
	const auto loud = heard.begin() + ptrdiff_t(LOUD_SHARE * float(heard.size()));
	std::ranges::nth_element(heard, loud, std::greater());
	return heard.empty() ? 1 : *loud;
}

// A raised voice is denser and brighter than a reading one, and carries through gunfire.
Wave Shouted(const Wave &voice)
{
	Wave bright = HighPass(voice, 130);
	Add(bright, HighPass(voice, 1800), 0, 1.2f);
	return Drive(bright, 1.1f / GetLoudness(bright));
}

// What the loudspeaker of a small radio leaves of a voice. The game plays the radio 10 dB down, so it is pressed as
// dense as it will go, twice: the filters give back some of the peaks that the first pressing took.
Wave ThroughRadio(const Wave &voice)
{
	const Wave thin = HighPass(HighPass(voice, 400), 400);
	const Wave narrow = LowPass(LowPass(Drive(thin, 4 / GetPeak(thin)), 3200), 3200);
	return Drive(narrow, 1.8f / GetPeak(narrow));
}

// All reach the ear about equally loud, though the game plays each kind at a volume of its own.
float ChoosePeak(const Voice &voice)
{
	if (voice.heard == "officer")
		return 0.55f;
	return voice.group == "player" ? 0.6f : 0.95f; // his own voice has no place, and comes in full from both sides
}

void AddTake(SoundBank &bank, const SoundBank::Row &row, const Voice &voice, const Wave &take)
{
	const Wave heard = LowPass(voice.heard == "near" ? Shouted(take) : ThroughRadio(take), 7000);
	Wave stored;
	for (size_t i = 0; i < heard.size(); i += SPEAKER_STEP)
		stored.push_back(heard[i]);
	bank.Add(row, Fade(Trim(stored), 0.002f, 0.005f), ChoosePeak(voice), voice.speed / SPEAKER_STEP);
}
} // namespace

void AddSpeech(SoundBank &bank, DiscWriter &disc)
{
	constexpr int SAMPLE_LINES = 12;        // that the sound options choose from
	constexpr float FULL_VOICE_METRES = 15; // a mate who is further off uses the radio
	if (RunFlite({"kal16", "Hello"}).empty())
	{
		Complain("flite", "cannot be run: this disc has no spoken lines");
		return;
	}
	const Script script = ReadScript(ReadBytes(disc.GetSource(LINES_FILE)));
	const std::map<Utterance, Wave> takes = Record(script, disc);
	int added = 0;
	for (const Voice &voice : script.voices)
	{
		for (const Line &line : script.lines)
		{
			if (!Says(voice, line))
				continue;
			const int type = voice.heard == "officer" ? TYPE_OFFICER : TYPE_VOICE;
			const std::string name = voice.prefix == "-" ? line.name : voice.prefix + "_" + line.name;
			const SoundBank::Row row = {name, FULL_VOICE_METRES, 90, type};
			const auto count = static_cast<int>(line.takes.size());
			for (int i = 0; i < count; ++i)
			{
				SoundBank::Row numbered = row;
				numbered.name += count > 1 ? "_" + std::to_string(i + 1) : "";
				AddTake(bank, numbered, voice, takes.at({voice.speaker, line.takes[i]}));
			}
			if (count > 1)
				bank.AddChoice(row, count);
			if (++added == SAMPLE_LINES)
				bank.AddChoice({.name = "random_voice_sample", .type = TYPE_VOICE}, SAMPLE_LINES);
		}
	}
}
