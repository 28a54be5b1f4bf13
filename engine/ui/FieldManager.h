#pragma once

#include "engine/script/CommandHandler.h"
#include "engine/ui/Field.h"

#include <functional>
#include <string>
#include <vector>

class TextField;

// The field manager ("fm"): it owns the field tree, brings pointer, keys and menu actions to the right field, and
// knows the words that layout scripts are written in.
class FieldManager : public CommandHandler
{
public:
	FieldManager();
	~FieldManager() override;

	// Makes "rootfield" over the given part of the screen, and "messagefield" for help texts under it.
	void InitFields(const KRFLOATRECT &bounds, const char *name, int32_t);
	void ShutDownFields(); // deletes the tree
	Field *GetRootField() const { return m_pRoot; }

	// The frame
	void ProcessFieldIdle();
	void ProcessFieldMessages() {}
	void ProcessFieldRedraw(Field *field);

	// Input: non-zero when somebody took it. Positions are fractions of the screen, codes are remote buttons.
	int32_t ProcessFieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel);
	int32_t ProcessFieldMotion(float x, float y, float wheel);
	int32_t ProcessFieldKey(int32_t pressed, int32_t code);
	int32_t ProcessFieldMenu(int32_t action, int32_t value); // to the modal field, else the selected one, then up

	// Captures. Giving one back returns it to whoever held it before.
	void SetKeyCapture(Field *field); // null for nobody; a hidden field cannot take the keys
	void ReleaseKeyCapture(Field *field);
	void SetMouseCapture(Field *field);
	void ReleaseMouseCapture(Field *field);
	Field *GetKeyCapture() const;
	Field *GetMouseCapture() const;
	Field *GetModalCapture() const; // the head of the message boxes
	bool IsPointerCaptured() const { return GetModalCapture() || GetMouseCapture(); }

	// The one selected field, whichever device selected it; and the one last selected among a parent's children
	Field *GetSelectedField() const { return m_pSelected; }
	Field *GetSelectedField(const Field *parent) const;
	void SelectField(Field *field); // null for none

	// The display's size over 640 x 480, and the factor that widens fonts only
	float GetHorizontalScale() const;
	float GetVerticalScale() const;
	float GetWidthFactor() const { return 1.25f; }
	void UpdateAllFieldViewports();

	// Every script run starts with it: menu actions that a page's script set vanish when another script runs.
	void ResetMenuCommands();

	// Layout scripts: "page" names the field that "new" puts widgets on; words unknown here go to the last widget.
	uint32_t GetCommandHandlerType() const override { return FourCC("Fiel"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	friend class Field;

	struct Idle
	{
		Field *field; // null when it left during the idle calls
		uint32_t period;
		int64_t due;
	};

	void Forget(Field *field); // with all its children: captures, selection, idle calls, layout

	std::string m_sName;
	Field *m_pRoot = nullptr;        // ours
	TextField *m_pMessage = nullptr; // the root's
	std::vector<Field *> m_Doomed;   // ours until the next idle calls
	std::vector<Idle> m_Idles;
	std::vector<Field *> m_KeyCaptures; // the last one counts, like the next two
	std::vector<Field *> m_MouseCaptures;
	std::vector<Field *> m_ModalFields;
	Field *m_pSelected = nullptr;
	Field *m_pPage = nullptr;     // of the layout that runs
	Field *m_pWidget = nullptr;   // made last
	bool m_bPointerRests = false; // since keys or gamepad moved the selection
	float m_fPointerX = 0, m_fPointerY = 0;
};

extern FieldManager *gFieldManager;
