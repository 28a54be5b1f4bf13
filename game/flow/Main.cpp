#include "game/flow/HalvecsApp.h"
#include "platform/console/console.h"
#include "platform/wii/ErrorScreens.h"

#include <cstdio>
#include <cstring>
#include <memory>
#include <string>

namespace
{
// The arguments as one text, as far as they fit; a shorter one behind a long one is still taken.
std::string JoinArguments(int count, char **arguments)
{
	static constexpr size_t MOST = 1022;
	std::string text;
	for (int i = 1; i < count; ++i)
	{
		const size_t blank = text.empty() ? 0 : 1;
		if (text.size() + blank + std::strlen(arguments[i]) > MOST)
			continue;
		text.append(blank, ' ').append(arguments[i]);
	}
	return text;
}
} // namespace

int main(int count, char **arguments)
{
	ConsoleTuneMemory();
	if (const std::string problem = WiiInit(); !problem.empty())
	{
		std::fprintf(stderr, "%s\n", problem.c_str());
		return 1;
	}

	auto application = std::make_unique<HalvecsApp>();
	if (!application->InitApp(JoinArguments(count, arguments).c_str()))
	{
		application->SetClearColor(0, 0, 0, 0);
		application->Run();
	}
	application.reset();
	if (bResetSystem)
		ConsoleStartAgain(arguments);
	return 0;
}
