/*
 * Builds the dialog in its constructor: a reason text above, then one or two buttons that carry
 * script lines. It captures the keys, and FieldKey() answers 1 to all of them, so they go no
 * further.
 */
#include "game/screens/FailDialogField.h"

#include "engine/ui/ButtonField.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/TextField.h"

#include <iterator>

FailDialogField::FailDialogField(Field *parent, int32_t reason, Offer offer) : ImageField(parent, "faildialog")
{
	static constexpr float FIRST_ROW = 0.45f, SECOND_ROW = 0.56f;
	ResizeField(0.1f, 0.15f, 0.8f, 0.7f);
	LoadImage("DialogWithButtons");
	gFieldManager->SetKeyCapture(this);

	AddReason(reason);
	// ONLY_QUIT leaves the first row empty; the quit button keeps its place in the second.
	if (offer == RESTART_CHECKPOINT)
		AddButton("failrestart", FIRST_ROW, "pm_restart_ckpt", "app.failrestckptask()");
	else if (offer == RESTART_MAP)
		AddButton("failrestart", FIRST_ROW, "pm_restart_scene", "app.failrestartask()");
	AddButton("failquit", SECOND_ROW, "failmap_quit", "app.failquitask()");
}

void FailDialogField::AddReason(int32_t reason)
{
	// In the order of FailReason
	static constexpr const char *KEYS[] = {
	    "failmap_player_dead", "failmap_killed_halvec", "inv_missionover",
	    "failmap_civ_deaths",  "failmap_team_dead",     "failmap_friendly_vehicle",
	    "failmap_press",       "failmap_dead_imam",     "failmap_killed_surrendered"};
	auto *text = new TextField;
	text->SetFieldParent(this);
	text->ResizeField(0.1f, 0.2f, 0.8f, 0.25f);
	text->SetFont(Look::FONT, 18);
	text->SetTextColor(0xFAFADCFF);
	text->SetFormat(TEXT_LINES | TEXT_CENTER | TEXT_KEEP_ALIGN);
	text->SetSpaceLines(true);
	// Nine keys allow reasons 0 to 8: reason 2 shows "inv_missionover", while -1 or 9 sets no
	// text. A new reason needs its key at the same index.
	if (reason >= 0 && reason < std::ssize(KEYS))
		text->SetText(KEYS[reason], true);
}

void FailDialogField::AddButton(const char *name, float top, const char *label, const char *line)
{
	auto *button = new ButtonField(name);
	button->SetFieldParent(this);
	button->ResizeField(0.25f, top, 0.5f, 0.1f);
	button->Init("menubuttondark", Look::FONT, 17);
	button->SetText(label, true);
	button->SetMessage("button", line);
	button->AddToMenu();
}
