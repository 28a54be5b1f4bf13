#pragma once

#include "game/screens/ListScreen.h"

// The menu of a paused game, or the one over a report. Most buttons speak to the application; the menu itself shows
// the level's objectives and the lists for loading and saving.
class PauseMenuField : public ListScreen
{
public:
	PauseMenuField(Field *parent, const char *name);
	~PauseMenuField() override;

	using Field::Init;
	void Init(bool afterAction);
	void EnableButtons(bool enable) override;
	void LoadBriefingData(const std::string &level); // shows its objectives

	int32_t FieldKey(int32_t, int32_t) override { return 1; }
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

private:
	void PrepareRestartButton();
	void HideObjectives();
	void AskToLoad();
	void Load();
	void AskToSave();
	void Save();

	Handle<Field> m_pObjectives; // a child, while they show
	bool m_bAfterAction = false;
};
