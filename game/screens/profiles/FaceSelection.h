#pragma once

#include "engine/foundation/Handle.h"
#include "game/screens/Widgets.h"

#include <array>
#include <string>

class EditTextField;

// A photo in the grid of faces. Accepting it is the screen's business.
class FaceField : public ChoicePicture
{
public:
	using ChoicePicture::ChoicePicture;

	int32_t FieldMenu(int32_t action, int32_t value) override;
};

// Makes a profile: the player picks a face of the platoon and writes his name. What he types is the name, whatever is
// selected, and arrows or the gamepad choose.
class FaceSelection : public GameMenuField
{
public:
	using GameMenuField::GameMenuField;

	int32_t Init() override;
	void BuildPage();
	const char *GetSelectedBioName() const; // the name of the chosen photo's field

	int32_t FieldIdle() override;
	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; }
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override; // "page", "biography", "typed"

private:
	static constexpr int32_t ROWS = 2, COLUMNS = 5, CELLS = ROWS * COLUMNS;

	void AddGrid();
	void PrepareNameBox();
	static int32_t CountPages();
	void TurnTo(int32_t page); // nothing for one that is not there
	void Select(int32_t cell); // nothing for one without a face
	void SelectByName(const std::string &name);
	EditTextField *GetNameBox() const; // null in a layout without one
	std::string GetTypedName() const;
	void Create(bool overwrite);

	// Children
	std::array<FaceField *, CELLS> m_Faces = {};
	std::array<ImageField *, CELLS> m_Highlights = {};
	ImageField *m_pPhoto = nullptr;
	Handle<Field> m_pKeyboard;

	int32_t m_nPage = 0;
	int32_t m_nCell = 0;
};
