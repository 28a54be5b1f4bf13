#pragma once

#include "engine/script/CommandHandler.h"

#include "engine/foundation/KRTime.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

class Node;
class Scope;

// The console's picture, for the words that touch it. Scripts run the same without one.
class ConsoleScreen
{
public:
	virtual ~ConsoleScreen() = default;
	virtual std::string GetEntry() const = 0;
	virtual void SetEntry(const char *text) = 0; // and gives the entry the keys again
	// Colours are red, green, blue, alpha from the most significant byte down.
	virtual void SetTextColor(uint32_t color) = 0;
	virtual void SetBackgroundColor(uint32_t color) = 0;
	virtual void SetBackgroundTexture(const char *name) = 0; // an empty name takes it away
	virtual void ClearLines() = 0;                           // above the entry
};

// What scripts ask of the world; the environment is one. Without a world, node scripts make no nodes.
class ScriptWorld
{
public:
	virtual ~ScriptWorld() = default;
	virtual CommandHandler *GetFocusHandler() = 0;  // answers to "focus"; may be null
	virtual CommandHandler *GetCameraHandler() = 0; // answers to "gcamera"; may be null

	// A node script creates its node with commands to the world object, between these two calls.
	virtual void BeginNode(const char *name) = 0;     // the name for a node to which the script gives none
	virtual Node *FinishNode(const char *script) = 0; // the node made since, with its file set; null when there is none
	virtual void MoveToScene(Node &node, const char *scene) = 0; // nothing when there is no such scene
};

// The one script processor ("com"): it knows every handler by its name, runs command lines and scripts, and keeps the
// lines that are to run later. The console field shows it on the screen.
class Commander : public CommandHandler
{
public:
	Commander();
	~Commander() override;

	// Who is called by which name
	// 0, also for null and for a handler that stands here already; -1 for a name that scripts cannot address. A taken
	// name gets 2, 3, ... appended: read it back.
	int32_t RegisterCommandHandler(CommandHandler *handler);
	void UnregisterCommandHandler(CommandHandler *handler);
	// The handler whose whole name begins the text, before a blank, a dot or the end: "door.raise" finds "door". Else
	// the Commander itself with the fallback, null without.
	CommandHandler *FindCommandHandler(const char *text, bool fallback = false);
	// The first handler in the order of names whose name begins with the text, or null.
	CommandHandler *FindPartialCommandHandler(const char *text);
	// The name itself when it is free, else with 2, 3, ... appended. Valid until the next call.
	const char *GetNextName(const char *name);
	// To every handler of a type, or to all for type 0, in the order of names.
	int32_t BroadcastCommand(uint32_t type, const char *word, Variable **arguments, int32_t count);

	// Running text now
	// Statements split at ';'. Each becomes an Expression, whose calls reach the HandleCommand of their handlers.
	void ParseCommandLine(const char *text);
	// The same for a line of a level's description, whose place messages then name.
	void ParseLineOf(const std::string &place, const std::string &text);
	// Runs a script asset in a scope of its own: 1, or 0 when there is no such asset. Arguments end at the first that
	// is null or empty.
	int32_t RunRSRCFile(const char *kind, const char *name, const char *argument1 = nullptr,
	                    const char *argument2 = nullptr, const char *argument3 = nullptr,
	                    const char *argument4 = nullptr);
	void RunFile(const char *path, bool newScope);        // without a new scope its variables stay
	Node *LoadNode(const char *script, const char *name); // null when the script is missing or makes no node

	// Running text later, on the game's clock: lines wait while it stands still
	// Repeat 0 runs the line once, n another n times, -1 for ever. The number of lines that waited already, or -1 when
	// the queue is full and the line is lost.
	int32_t AddEvent(const char *text, KRMilliTime delay, int16_t repeat);
	int32_t AddEvent(const char *text, KRAbsoluteTime delay, int16_t repeat);
	int32_t AddEvent(const char *text, uint32_t delay = 0, int16_t repeat = 0); // milliseconds
	void ClearEventQueue();
	void Refresh(KRAbsoluteTime now);                            // runs what is due, at time 0 everything
	int32_t GetNextEvent(KRAbsoluteTime now, std::string &text); // 1 when it took one from the queue

	void SetScreen(ConsoleScreen *screen) { m_pScreen = screen; }    // the screen takes itself back when it ends
	void SetWorld(ScriptWorld *world) { m_pWorld = world; }          // so does the world
	void SetBeforeScript(void (*call)()) { m_pBeforeScript = call; } // for every script asset that is run

	uint32_t GetCommandHandlerType() const override { return FourCC("Fiel"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// One line on standard error for each place that is wrong: where, the text, and what is the matter with it.
	void Report(const std::string &text, const char *complaint);
	// Of a command's argument that nobody is called by. Whoever has gone may still be spoken of.
	void ReportNobody(const std::string &name);
	// NOT_HANDLED, from a word that has acted all the same, or has told its reason: nothing more is said of its call.
	int32_t RefuseQuietly();
	bool TakeQuietRefusal() { return std::exchange(m_bRefusedQuietly, false); } // whether there was one since the last
	// Shown only while commands are traced, which HALVECS_TRACE in the environment switches on.
	static void StaticPostNewDebugLine(const char *text);

private:
	struct Event
	{
		std::string text;
		uint32_t period; // milliseconds
		int16_t repeat;
		uint64_t queued;  // at this step
		uint64_t ran = 0; // at this step the last time; 0 for not yet
	};

	static constexpr uint64_t NOT_REFRESHING = UINT64_MAX; // every line is older

	bool IsNameFree(const std::string &name) const;
	bool IsDue(KRAbsoluteTime due, const Event &event, bool everything) const;
	void RunEntry();
	void WriteHelp(const std::string &name);
	void CompleteEntry();

	// By hash for the commands, in order for whoever goes through them all. The keys are the handlers' own names.
	std::unordered_map<std::string_view, CommandHandler *> m_Handlers;
	std::map<std::string_view, CommandHandler *> m_Order;
	std::string m_sNextName;

	std::unique_ptr<Scope> m_pRoot; // its variables are seen by every script

	std::multimap<KRAbsoluteTime, Event> m_Events; // by due time, equal ones as they came
	uint64_t m_nSteps = 0;                         // counts what happens here, which tells old lines from new ones
	uint64_t m_nRefreshBegan = NOT_REFRESHING;     // at this step
	int m_nLinesLeft = 0;                          // that this refresh may run

	ConsoleScreen *m_pScreen = nullptr;
	ScriptWorld *m_pWorld = nullptr;
	void (*m_pBeforeScript)() = nullptr;
	std::string m_sPlace; // of the line that runs; empty for none
	bool m_bRefusedQuietly = false;
	const bool m_bTrace;
};

extern Commander *gCommander; // null before the application starts and after it ends
