/*
 * Starts the console's services and turns later failures of disc and save folder into screens of
 * text. A disc fault is shown for a moment and the read is tried again, while a save-folder result
 * passes through NANDCheckResult, which either holds the game on a text or just returns. The
 * waiting loops also end once OSIsEnding is true. WiiInit has to come first, as it sets
 * gSaveLoadSystem; the engine, the audio manager and the remote may still be null and are tested
 * before use.
 */
#include "platform/wii/ErrorScreens.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "platform/console/console.h"
#include "platform/console/dvd.h"
#include "platform/console/kpad.h"
#include "platform/console/nand.h"
#include "platform/console/os.h"
#include "platform/console/sc.h"
#include "platform/wii/SaveLoadSystem.h"
#include "platform/wii/VeltraneEngine.h"
#include "platform/wii/WiimoteDevice.h"

#include <cstdio>
#include <utility>

namespace
{
// Later successes leave it set; only NANDTakeFailure clears it.
bool s_bFailed = false;

struct DiscTexts
{
	const char *noDisc;
	const char *cannotRead;
};

DiscTexts GetDiscTexts()
{
	switch (SCGetLanguage())
	{
	case 2:
		return {
		    "Bitte schiebe die Halvecs: Strandex-Disc ein.",
		    "Diese Disc kann nicht gelesen werden. Bitte lies die Wii-Bedienungsanleitung, um weitere Informationen "
		    "zu erhalten."};
	case 3:
		return {"Veuillez insérer le disque Halvecs: Strandex.",
		        "Impossible de lire le disque.\nVeuillez vous référer au mode d'emploi Wii pour plus de détails."};
	case 4:
		return {"Inserta el disco de Halvecs: Strandex.",
		        "No se puede leer el disco. Consulta el manual de instrucciones de la consola Wii para obtener más "
		        "información."};
	case 5:
		return {"Inserisci il disco di Halvecs: Strandex.",
		        "Impossibile leggere il disco. Per maggiori informazioni, consulta il manuale di istruzioni della "
		        "console Wii."};
	case 6:
		return {"Voer de disk van Halvecs: Strandex in.",
		        "De disk kan niet worden gelezen. Lees de Wii-handleiding voor meer informatie."};
	default:
		return {"Please insert the Halvecs: Strandex disc.",
		        "The disc could not be read. Refer to the Wii Operations Manual for details."};
	}
}

void ShowForAMoment(const char *text)
{
	if (gVeltraneEngine)
		gVeltraneEngine->LowLevelError(text);
	ConsoleWait();
}

uint32_t ReadPressedButton()
{
	// The sample starts uninitialised, so it is looked at only when KPADReadEx reports one.
	KPADStatus sample;
	int32_t status;
	return KPADReadEx(0, &sample, 1, &status) ? sample.pressed : 0;
}

void RemoveCorruptFile(const char *fileName)
{
	// Deletion comes before the test for a record, so a second corrupt file is removed too, though
	// not noted.
	NANDDelete(fileName);
	const std::string record = NANDGetHomeDir() + "/Corrupt.txt";
	uint8_t type;
	NANDFileInfo file;
	if (NANDGetType(record.c_str(), &type) == 0 || NANDOpenForReplacement(record.c_str(), &file, false) != 0)
		return; // the first one is the one that counts
	// The record has a fixed 32 bytes: a name of 5 letters is followed by 27 zeros, and one longer
	// than 31 is cut.
	char name[32] = {};
	std::snprintf(name, sizeof(name), "%s", fileName);
	NANDWrite(&file, name, sizeof(name));
	NANDClose(&file);
}
} // namespace

std::string WiiInit()
{
	// Each step runs only if those before it left the problem empty, so the first failure is the
	// one reported.
	std::string problem = ConsoleCheckSettings();
	if (problem.empty())
		problem = DVDInit();
	if (problem.empty())
		problem = NANDInit();
	if (!problem.empty())
		return problem;
	static std::unique_ptr<SaveLoadSystem> saves;
	saves = std::make_unique<SaveLoadSystem>();
	gSaveLoadSystem = saves.get();
	return "";
}

int32_t DVDReadAsyncCheckForError()
{
	const int32_t status = DVDGetDriveStatus();
	if (status == 0)
		return 0;
	DiskErrorDisableSound(true);
	const DiscTexts texts = GetDiscTexts();
	ShowForAMoment(status == 11 ? texts.cannotRead : texts.noDisc);
	// Once the system is ending, 0 stops a caller's loop even though the disc is still not ready.
	return OSIsEnding() ? 0 : status;
}

int32_t DVDReadOrWait(DVDFileInfo *file, void *destination, uint32_t size, uint32_t offset)
{
	int32_t got;
	// Each retry reads the whole range again from the same offset.
	while ((got = DVDRead(file, destination, size, offset)) < 0 && !OSIsEnding())
		DVDReadAsyncCheckForError();
	return got;
}

void DiskErrorDisableSound(bool disable)
{
	if (!disable || !gAudioManager)
		return;
	gAudioManager->StopAllSoundsSoon();
	if (gWiimoteDevice)
		gWiimoteDevice->ControlMotors(false);
}

int32_t NANDDisplayError(const char *text, bool waitForButton)
{
	if (!gVeltraneEngine) // nobody could see it or press a button
	{
		std::fprintf(stderr, "%s\n", text);
		return -1;
	}
	while (!OSIsEnding())
	{
		const uint32_t pressed = ReadPressedButton();
		// Compared for equality, so A pressed in the same sample as another button does not count.
		if (waitForButton && (pressed == KPADA || pressed == KPADB))
			return pressed == KPADA;
		ShowForAMoment(text);
	}
	return -1;
}

bool NANDTakeFailure()
{
	return std::exchange(s_bFailed, false);
}

int32_t NANDCheckResult(int32_t result, const char *fileName)
{
	const char *key;
	bool isCorruptFile = false;
	switch (result)
	{
	case -64: // the medium is broken
		key = "wii_nand_12";
		break;
	case -3: // the medium does not answer
	case -2:
		key = "wii_nand_11";
		break;
	case -4: // the medium is corrupt
		key = "wii_nand_08";
		break;
	case -5:
	case -15:
		key = "wii_nand_07_1";
		isCorruptFile = true;
		break;
	default:
		// These two show no screen and are kept for NANDTakeFailure; |= preserves an earlier
		// failure when this result is fine.
		s_bFailed |= result == NAND_RESULT_ACCESS || result == NAND_RESULT_MAXBLOCKS;
		return result;
	}

	DiskErrorDisableSound(true);
	if (isCorruptFile && fileName)
		RemoveCorruptFile(fileName);
	const std::string text = Translate(key);
	// With a corrupt file A or B ends the text, and both lead to the shutdown below; the other
	// faults stay until the system is ending.
	NANDDisplayError(text.c_str(), isCorruptFile);
	if (isCorruptFile)
		OSShutdownSystem();
	return result;
}
