/*
 * Times asset lookup through gAssetManager against a filled std::unordered_map, after checking
 * that both agree. FillLibraries has to run first, since it creates the manager, fills its
 * libraries and records each asset in s_Questions and s_Answers, which the benchmarks and main
 * share. main then asks every question once and returns 1 at the first name that differs, so no
 * times are printed for wrong answers.
 */
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"
#include "engine/foundation/KRText.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <unordered_map>

// Finding an asset among 5,000 in 20 volumes, with a third of the names in more than one of them, beside a hash table
// that somebody has filled with the answers. Both get kind and name in any letter case and give a locator.

namespace
{
struct Question
{
	std::string kind, name;
};

std::vector<Question> s_Questions;
std::unordered_map<std::string, KRURL> s_Answers;

std::string MakeKey(const std::string &kind, const std::string &name)
{
	return LowerCase(kind + "." + name);
}

void FillLibraries()
{
	const char *const kinds[] = {"wtx", "msb", "mtb", "txt", "spt", "nod", "sfx", "wpn", "anm", "obb"};
	std::mt19937 random(1);
	new KRAssetManager("AssetManager", "libs.txt");
	KRURLIndex *library = nullptr;
	for (int volume = 0; volume < 20; ++volume)
	{
		// Volumes 0 to 4 share the first library, 5 to 9 the second, and so on. The two volumes of
		// a kind are ten apart and so lie in different libraries.
		if (volume % 5 == 0)
			library = new KRURLIndex("library");
		const std::string kind = kinds[volume % 10];
		const std::string path = "data/" + std::to_string(volume) + "/";
		KRURLVolume *elements = new KRURLVolume(kind.c_str(), path.c_str());
		for (int i = 0; i < 250; ++i)
		{
			const std::string name = "Soldier_arm_" + std::to_string(random() % 1000);
			elements->m_Elements.Append(KRURL(name.c_str()));
			s_Questions.push_back({kind, name});
			// emplace keeps the first answer for a key. Where volumes 3 and 13, both of kind txt,
			// share a name, the manager must prefer the earlier one too, or the check in main
			// fails.
			s_Answers.emplace(MakeKey(kind, name), KRURL((path + name + "." + kind).c_str()));
		}
		library->AddVolume(elements);
		if (volume % 5 == 4)
			gAssetManager->AddInputLibrary(library, 0);
	}
	std::shuffle(s_Questions.begin(), s_Questions.end(), random);
}

void AssetManager(benchmark::State &state)
{
	size_t i = 0;
	for (auto _ : state)
	{
		const Question &question = s_Questions[i++ % s_Questions.size()];
		KRURL locator;
		benchmark::DoNotOptimize(gAssetManager->ResolveAsset(question.kind.c_str(), question.name.c_str(), &locator));
	}
}
BENCHMARK(AssetManager);

void PlainHashTable(benchmark::State &state)
{
	size_t i = 0;
	for (auto _ : state)
	{
		const Question &question = s_Questions[i++ % s_Questions.size()];
		// FillLibraries stored a key for each question, so find never gives end() here. Making the
		// key counts as part of the lookup.
		KRURL locator = s_Answers.find(MakeKey(question.kind, question.name))->second;
		benchmark::DoNotOptimize(locator);
	}
}
BENCHMARK(PlainHashTable);
} // namespace

int main(int count, char **arguments)
{
	FillLibraries();
	for (const Question &question : s_Questions)
	{
		KRURL locator;
		gAssetManager->ResolveAsset(question.kind.c_str(), question.name.c_str(), &locator);
		if (locator.name != s_Answers[MakeKey(question.kind, question.name)].name)
		{
			std::fprintf(stderr, "%s is found in the wrong place\n", question.name.c_str());
			return 1;
		}
	}
	benchmark::Initialize(&count, arguments);
	benchmark::RunSpecifiedBenchmarks();
}
