#include "tests/Damage.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <gtest/gtest.h>
#include <unistd.h>

#ifdef SANITIZED_BUILD
#include <sanitizer/common_interface_defs.h>

// The compiler brings these functions without a header.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*onMalloc)(const volatile void *, size_t),
                                                         void (*onFree)(const volatile void *));
extern "C" size_t __sanitizer_get_allocated_size(const volatile void *block);
#endif

namespace
{
constexpr size_t MOST_PLACES = 1500;
constexpr unsigned SECONDS_TO_HANG = 20;

char s_sDamage[100];  // what was done to the file that is being loaded; empty between two loads
size_t s_nMemory = 0; // that the load holds
size_t s_nMostMemory = 0;
thread_local size_t s_nAllocations = 0;

// The first thing to know about a crash, too. Standard error is caught during a load.
void PrintDamage()
{
	dup2(STDOUT_FILENO, STDERR_FILENO);
	std::fputs(s_sDamage, stderr);
}

// There is no way back out of a loader that went wrong: the whole test program ends here, and shows where it was.
[[noreturn]] void EndTests(const char *reason)
{
	PrintDamage();
	std::fprintf(stderr, "%s.\n", reason);
#ifdef SANITIZED_BUILD
	__sanitizer_print_stack_trace();
#endif
	_exit(1);
}

void OnAlarm(int)
{
	EndTests("The loader hangs");
}

#ifdef SANITIZED_BUILD
void OnMalloc(const volatile void *, size_t size)
{
	++s_nAllocations;
	s_nMemory += size;
	if (s_sDamage[0] && s_nMemory > s_nMostMemory)
		EndTests("The loader takes too much memory");
}

void OnFree(const volatile void *block)
{
	const size_t size = block ? __sanitizer_get_allocated_size(block) : 0;
	s_nMemory -= std::min(size, s_nMemory); // a load may free what was there before it
}

void WatchMemory()
{
	static const int installed = __sanitizer_install_malloc_and_free_hooks(OnMalloc, OnFree);
	ASSERT_NE(installed, 0);
	__sanitizer_set_death_callback(PrintDamage);
}
#else
void WatchMemory() {} // only the sanitizers count it
#endif
} // namespace

void ExpectSurvivesDamage(const std::string &goodFile, const std::function<void(const std::string &bytes)> &load,
                          size_t mostMemory)
{
	ASSERT_FALSE(goodFile.empty());
	WatchMemory();
	s_nMostMemory = mostMemory;
	const auto previous = std::signal(SIGALRM, OnAlarm);
	const auto tryLoad = [&](const std::string &bytes, const char *damage, size_t place)
	{
		s_nMemory = 0;
		std::snprintf(s_sDamage, sizeof(s_sDamage), "The file of %zu bytes was %s byte %zu.\n", goodFile.size(), damage,
		              place);
		alarm(SECONDS_TO_HANG);
		load(bytes);
		alarm(0);
		s_sDamage[0] = 0;
	};

	testing::internal::CaptureStderr(); // thousands of complaints would bury whatever else a run has to say
	const size_t step = 1 + goodFile.size() / MOST_PLACES;
	for (size_t length = 0; length < goodFile.size(); length += step)
		tryLoad(goodFile.substr(0, length), "cut at", length);

	// All bits, the sign, the lowest bit; and four bytes of ones, the count that nobody expects.
	std::string bytes = goodFile;
	for (size_t place = 0; place < goodFile.size(); place += step)
	{
		for (const char flip : {'\xFF', '\x80', '\x01'})
		{
			bytes[place] = static_cast<char>(goodFile[place] ^ flip);
			tryLoad(bytes, "changed at", place);
		}
		const size_t ones = std::min<size_t>(4, goodFile.size() - place);
		bytes.replace(place, ones, ones, '\xFF');
		tryLoad(bytes, "filled with ones at", place);
		bytes.replace(place, ones, goodFile, place, ones);
	}
	testing::internal::GetCapturedStderr();
	std::signal(SIGALRM, previous);
}

size_t CountAllocations(const std::function<void()> &work)
{
	WatchMemory();
	const size_t before = s_nAllocations;
	work();
	return s_nAllocations - before;
}
