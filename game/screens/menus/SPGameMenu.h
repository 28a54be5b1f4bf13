#pragma once

#include "game/screens/ListScreen.h"

// Where the profile's campaign is begun, resumed or deleted.
class SPGameMenu : public ListScreen
{
public:
	SPGameMenu(Field *parent, const char *name, bool fromProfiles);

	int32_t Init() override;
	void EnableButtons(bool enable) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	static void Resume();
	void AskToDelete();
	void Delete();

	const bool m_bFromProfiles;
};
