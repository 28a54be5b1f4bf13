#pragma once

#include "engine/script/CommandHandler.h"
#include "engine/ui/Field.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class TiXmlElement;

// Shows one page after the other, as a state file of kind "xml" says ("uimngr"): "uimngr.signal(event)" leaves a page
// for the next.
class UIStateManager : public CommandHandler
{
public:
	using CreateFunction = Field *(*)();

	struct State
	{
		std::string name; // the page's and its field's
		std::string className;
		std::string layout;  // a script of kind "txt"
		int row = 0;         // of the file
		std::string widget;  // selected when the player left, and again when he comes back
		Handle<Field> field; // while the page shows
	};

	UIStateManager();

	// Classes that state files and layouts may name
	void RegisterCreatableField(CreateFunction create, const char *className) { m_Classes[className] = create; }
	Field *CreateField(const char *className) const; // null for an unknown class

	// Opens a state file at its start page; going back from there requests the application mode. False, with the
	// file's line in the log, when the file is broken: nothing is open then.
	bool RunUIState(const char *file, int32_t returnMode);
	void CloseUIState();
	void CleanUp() { CloseUIState(); }
	void Signal(const char *event);
	bool IsUIStateOpen() const { return m_pCurrent; }
	const State *GetCurrentState() const { return m_pCurrent; } // null when nothing is open

	uint32_t GetCommandHandlerType() const override { return FourCC("uist"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Transition
	{
		std::string page; // empty for all that have no other for the event
		std::string event;
		std::string target;
		int row;
	};

	// All of these are false after a line in the log.
	bool Read(const char *text);
	bool ReadState(const TiXmlElement &element);
	bool ReadTransition(const TiXmlElement &element, const std::string &page);
	bool ReadAttributes(const TiXmlElement &element, const std::map<std::string, std::string *> &attributes) const;
	bool CheckTargets();
	bool Refuse(int row, const std::string &fault) const;
	bool EnterState(State &state);

	State *FindState(const std::string &name);
	const Transition *FindTransition(const std::string &page, const char *event) const;
	void ReturnToApplication();

	std::map<std::string, CreateFunction> m_Classes;
	std::string m_sFile;
	std::string m_sStart;
	std::string m_sParent; // the name of the field that the pages are put on
	std::vector<State> m_States;
	std::vector<Transition> m_Transitions;
	State *m_pCurrent = nullptr;
	int32_t m_nReturnMode = 0;
	bool m_bEntering = false; // while a page's layout runs
};

// The one instance, there before main.
UIStateManager *GetUIStateManager();

template <class FieldClass>
struct UIFieldRegister
{
	static Field *Create() { return new FieldClass; }
};
