/*
 * Answers each query afresh from the environment, or from the display for the aspect ratio;
 * nothing is kept here.
 */
#include "platform/console/sc.h"
#include "platform/console/display.h"

#include <cstdlib>
#include <cstring>
#include <iterator>

uint8_t SCGetAspectRatio()
{
	return DisplayIsWide();
}

uint8_t SCGetLanguage()
{
	constexpr const char *LANGUAGES[] = {"en", "de", "fr", "es", "it", "nl"};
	const char *wanted = std::getenv("HALVECS_LANGUAGE");
	// "fr" at index 2 gives 3; an unset or unknown name ends at 1.
	for (uint8_t i = 0; wanted && i < std::size(LANGUAGES); i++)
	{
		if (std::strcmp(wanted, LANGUAGES[i]) == 0)
			return uint8_t(i + 1);
	}
	return 1;
}

uint8_t SCGetSoundMode()
{
	const char *wanted = std::getenv("HALVECS_SOUND");
	return !(wanted && std::strcmp(wanted, "mono") == 0);
}
