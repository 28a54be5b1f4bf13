#pragma once

#include "engine/script/CommandHandler.h"
#include "engine/ui/Field.h"

#include <map>
#include <string>
#include <vector>

// Shows one page after the other as a state file says ("uimngr"): "uimngr.signal(event)" leaves a page for the next.
class UIStateManager : public CommandHandler
{
public:
	using CreateFunction = Field *(*)();

	// A page that a state file describes, with its field while it shows.
	struct State
	{
		std::string name; // also its field's
		std::string className;
		std::string layout;
		Field *field = nullptr;
	};

	UIStateManager();
	~UIStateManager() override;

	// Classes that state files and layouts may name
	void RegisterCreatableField(CreateFunction create, const char *className);
	Field *CreateField(const char *className) const; // null for an unknown class

	// Opens a state file at its start page. Leaving that page backwards requests the application mode.
	// False, with the file's line in the log, when the file is broken: nothing is open then.
	bool RunUIState(const char *file, int32_t returnMode);
	void CloseUIState();
	void CleanUp(); // for the end of the program
	bool IsUIStateOpen() const { return m_pCurrent; }
	void Signal(const char *event);
	const State *GetCurrentState() const { return m_pCurrent; } // null when nothing is open

	uint32_t GetCommandHandlerType() const override { return FourCC("uist"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Transition
	{
		std::string from; // empty for every page
		std::string event;
		std::string to;
	};

	std::map<std::string, CreateFunction> m_Classes;
	std::vector<State> m_States;
	std::vector<Transition> m_Transitions;
	State *m_pCurrent = nullptr;
	std::string m_sStart;
	std::string m_sParent; // the name of the field that the pages are put on
	int32_t m_nReturnMode = 0;
};

// The one instance, there before main.
UIStateManager *GetUIStateManager();

// The game's screens that state files may name, registered by the game while the program starts.
template <class FieldClass>
struct UIFieldRegister
{
	static Field *Create() { return new FieldClass; }
};
