#include "game/screens/menus/SPGameStartup.h"

#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "engine/ui/CycleField.h"
#include "game/flow/campaign/Dossier.h"
#include "game/flow/campaign/GameData.h"
#include "game/screens/Widgets.h"

int32_t SPGameStartup::Init()
{
	AddPicture(*this, "backdrop", "SPStartBackdrop", {48, 232, 640, 192});
	gCommander->RunRSRCFile("txt", "SPGameStartup-wii");
	if (auto *name = FindWidget<TextField>(*this, "bionameedit"))
		name->SetText(gDossier->GetProfileName(), false);
	SelectWidget(*this, "start");
	return 1;
}

int32_t SPGameStartup::GetDifficulty() const
{
	const auto *choice = FindWidget<CycleField>(*this, "difficulty");
	return choice ? choice->GetSelected() : DIFFICULTY_HALVEC;
}

int32_t SPGameStartup::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<SPGameStartup> WORDS[] = {
	    {"start", Exactly(0),
	     [](auto &screen, Arguments)
	     {
		     gGameData->SetDifficulty(screen.GetDifficulty());
		     gCommander->AddEvent("app.advance()", 1);
	     }},
	    {Whole("setdifficulty"), Exactly(1, REFUSE),
	     [](auto &screen, Arguments in)
	     {
		     if (auto *choice = FindWidget<CycleField>(screen, "difficulty"))
			     choice->Select(in.Integer(0), false);
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return GameMenuField::HandleCommand(word, arguments, count, result);
}

int32_t SPGameStartup::GetConsoleVariable(const char *name, Variable *variable)
{
	return AnswerNumbers(name, *variable, {{"difficulty", GetDifficulty()}});
}
