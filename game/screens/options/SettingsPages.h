#pragma once

#include "engine/ui/ImageField.h"
#include "engine/ui/TextField.h"

#include <array>
#include <cstdint>

// A page that the settings open over themselves. It has all input until they accept or cancel it.
class SettingsPage : public ImageField
{
public:
	virtual void UpdateSettings() {} // it is accepted

	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	SettingsPage() = default;
	SettingsPage(Field *parent, const char *name);

	static const char *GetBackLine();
};

// The three volumes, for this run only
class SPSoundOptionsField : public SettingsPage
{
public:
	explicit SPSoundOptionsField(Field *parent);

	int32_t Init() override;
	void UpdateSettings() override;
};

// The display. The game has one, which fills its screen and waits for the retrace: a wish for another stays pending.
class SPVideoOptionsField : public SettingsPage
{
public:
	explicit SPVideoOptionsField(Field *parent);

	int32_t Init() override;
	void UpdateSettings() override;
	void ApplyChanges();
	void UpdateNeedDeviceChange(); // offers a button for applying while the check boxes differ from the display

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	Handle<Field> m_pApplyButton; // a child, while changes are pending
};

// The key of one command, which lights up while a new one is asked for.
class AssignKeyField : public TextField
{
public:
	AssignKeyField(uint32_t colour, uint32_t selectedColour);

	void Select(bool selected);
	bool IsBeingAssigned() const { return m_bSelected; }

private:
	const uint32_t m_nNormalColour, m_nSelectedColour;
	bool m_bSelected = false;
};

// Three pictures that show the controls. The options have this page too.
class SPControlOptionsField : public SettingsPage
{
public:
	SPControlOptionsField() = default; // for a state file, which names it and runs its layout
	explicit SPControlOptionsField(Field *parent);

	int32_t Init() override;
	int32_t FieldMessage(uint32_t message, int32_t first, int32_t second) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "screen": the page

private:
	void ShowPage(uint32_t page);

	uint32_t m_nPage = 0;
};
