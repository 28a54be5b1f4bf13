#pragma once

#include "engine/foundation/KRTypes.h"
#include "engine/script/CommandHandler.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// What FieldMenu is told: by gamepad and keys, and by pointer buttons that no field wanted.
enum MenuAction : int32_t
{
	MENU_SELECTION_LOST = 0,
	MENU_SELECTION_GAINED = 1,
	MENU_ACCEPT = 2,
	MENU_BACK = 3,
	MENU_UP = 4,
	MENU_DOWN = 5,
	MENU_LEFT = 6,
	MENU_RIGHT = 7,
	MENU_ACCEPT_TOO = 8,
	MENU_ACTIONS = 13
};

// The held bits of pointer events: bit n while remote button n is down, bit 0 being the select button.
constexpr uint32_t SELECT_HELD = 1;
constexpr uint32_t POINTER_INSIDE = 0x80000000; // the pointer is over the field that is asked

constexpr bool IsClick(uint32_t code, uint32_t held)
{
	return code == 0 && held & SELECT_HELD;
}

constexpr bool IsAccept(int32_t action)
{
	return action == MENU_ACCEPT || action == MENU_ACCEPT_TOO;
}

constexpr int32_t KEY_ESCAPE = 27;

class Arguments;
class XFont;

// Everything on the screen is a field in one tree: it has its place in its parent and draws its children over itself.
// A parent owns its children. Positions are fractions of the parent, events carry fractions of the whole screen, both
// from the top left corner.
class Field : public CommandHandler
{
public:
	Field();
	~Field() override; // deletes the children
	// For a field that ends itself: it leaves the tree, the captures and the script's names at once, and dies before
	// the next idle calls.
	void DeleteLater();
	virtual int32_t Init() { return 1; } // 0 = failed, the maker deletes it

	// The tree. A child keeps the name it was given even where the Commander had to register it under another.
	void SetFieldName(const char *name); // registers it; null or empty for none
	const char *GetFieldName() const { return m_sFieldName.c_str(); }
	void SetFieldParent(Field *parent);
	void SetFieldDepth(int32_t depth); // children draw in ascending depth
	Field *GetFieldParent() const { return m_pParent; }
	Field *GetFieldFirstChild() const { return m_Children.empty() ? nullptr : m_Children.front(); }
	const std::vector<Field *> &GetFieldChildren() const { return m_Children; }
	Field *GetChildByName(const char *name) const; // a direct child, or null

	// Its place: fractions of the parent, each held in 0..1
	virtual void ResizeField(float left, float top, float width, float height);
	virtual void UpdateViewport(); // the pixel rectangle from the parent's, then the children's
	const KRFLOATRECT &GetFieldBounds() const { return m_Bounds; }
	const KRVIEWPORT &GetViewport() const { return m_Viewport; }
	bool IsInside(float x, float y) const;   // of the screen
	float GlobalToLocalWidth(float x) const; // from fractions of the screen to fractions of this field
	float GlobalToLocalHeight(float y) const;

	// Pixels as fractions of this field: real ones, of a 640 x 480 and of a 1024 x 768 picture of the whole screen
	float PixelsToFieldWidth(float pixels) const;
	float PixelsToFieldHeight(float pixels) const;
	float ScaledPixelsToFieldWidth(float pixels) const;
	float ScaledPixelsToFieldHeight(float pixels) const;
	float ScaledPixelsToFieldWidth1024x768(float pixels) const;
	float ScaledPixelsToFieldHeight1024x768(float pixels) const;

	virtual void SetFieldVisible(bool visible); // moves the selection off a hidden field
	bool IsFieldVisible() const { return m_nState & STATE_VISIBLE; }
	bool IsShown() const;          // visible with all its parents
	virtual int32_t FieldRedraw(); // own picture, then the visible children; 1

	// Events. The three switches return their old setting, the others 1 for an event that nobody else shall get.
	bool SetFieldIdle(uint32_t period, bool on);             // milliseconds of system time, 0 for every frame
	bool SetFieldKey(bool on);                               // keys that nobody has captured
	bool SetFieldMotion(bool on);                            // pointer motion, which also shows the help text
	virtual int32_t FieldIdle() { return 0; }                // 0 = go on, else no more idle calls
	virtual int32_t FieldKey(int32_t, int32_t) { return 0; } // pressed, code
	virtual void ChangedKeyCapture(bool) {}
	// While this field has captured the keys they only write, and are no buttons.
	virtual bool TakesTyping() const { return false; }
	virtual int32_t FieldMotion(uint32_t held, float x, float y, float wheel);
	// code, held, modifiers, x, y, wheel
	virtual int32_t FieldMouse(uint32_t, uint32_t, uint32_t, float, float, float) { return 0; }
	virtual int32_t FieldMessage(uint32_t, int32_t, int32_t) { return 0; }
	// Queues the line that is set for the action; without one the directions move the selection to a neighbour.
	virtual int32_t FieldMenu(int32_t action, int32_t value);

	// The menu ring of the parent, which keys and gamepad walk: neighbours are found by position.
	void AddToMenu() { m_bInMenu = true; }
	void SetMenuAction(int32_t action, const char *line); // null or empty for none
	void ClearMenuActions();
	Field *GetMenuNeighbour(int32_t direction) const; // null when there is none
	bool IsSelectable() const;                        // in a ring, shown and enabled
	bool IsSelected() const;                          // by pointer, keys or gamepad alike
	void SetFieldEnabled(bool enabled);               // a disabled field passes the selection on
	bool IsFieldEnabled() const { return m_bEnabled; }

	// The head of the modal chain gets all input first.
	void AddMessageBoxCapture();
	void RemoveMessageBoxCapture();

	void SetHelpText(const char *text, bool isKey);

	uint32_t GetCommandHandlerType() const override { return FourCC("Fiel"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	void SnapshotSave(bool header) override;
	void SnapshotRestart() override;

protected:
	// A text over a button must not keep clicks from it.
	virtual bool LetsPointerThrough() const { return false; }
	void UseViewport() const;                   // draws from now on go to this field's rectangle
	static void Queue(const std::string &line); // runs after the events of this frame
	void TellParent(const char *word) const;    // queues "parent.word(name)"
	static void PlayMenuSound(const char *name);
	// What pages do on accepting and on going back; false for other actions.
	static bool LeavePage(int32_t action, const char *backLine);
	// Script words: four numbers 0..255 for red, green, blue, alpha; 1 for another count, and the colour stays
	static uint32_t ReadColour(const Arguments &in);
	static void ReportFault(const std::string &text, const char *complaint); // with the script's line

private:
	friend class FieldManager;

	static constexpr uint32_t STATE_VISIBLE = 2;

	void InsertChild(Field *child);
	void LeaveParent();
	void Retire();                           // neither scripts nor handles find it or its children any more
	Field *GetFirstInMenu() const;           // the child to select when a ring is entered, or null
	bool IsWithin(const Field *field) const; // or that field itself

	std::string m_sFieldName;
	Field *m_pParent = nullptr;
	std::vector<Field *> m_Children;  // ours, in drawing order
	Field *m_pLastSelected = nullptr; // of the children in the menu ring
	int32_t m_nDepth = 0;
	KRFLOATRECT m_Bounds = {0, 0, 1, 1}; // in the parent
	KRFLOATRECT m_Screen = {0, 0, 1, 1}; // on the screen, unrounded
	KRVIEWPORT m_Viewport;
	uint32_t m_nState = STATE_VISIBLE; // goes into snapshots
	bool m_bEnabled = true;
	bool m_bInMenu = false;
	bool m_bIdle = false;
	bool m_bKey = false;
	bool m_bMotion = false;
	std::array<std::string, MENU_ACTIONS> m_MenuActions; // command lines
	std::string m_sHelp;
};
