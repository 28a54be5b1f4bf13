#include "engine/script/Commander.h"

#include "engine/files/Asset.h"
#include "engine/files/KRStdio.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRScan.h"
#include "engine/script/Expression.h"
#include "engine/script/FormerHandlers.h"
#include "engine/script/Scope.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

Commander *gCommander = nullptr;

namespace
{
constexpr size_t MAX_STATEMENT = 511;
constexpr size_t MAX_EVENTS = 400;
constexpr int MAX_LINES_PER_REFRESH = 4000;
constexpr int LINES_AFTER_ENDLESS_ONE = 1000;

KRAbsoluteTime Now()
{
	return gTimeManager ? gTimeManager->GetGameTime() : KRAbsoluteTime();
}

void Trace(const char *when, const char *text)
{
	std::fprintf(stderr, "[%lld] %s: %s\n", static_cast<long long>(Now().GetValue()), when, text);
}
} // namespace

Commander::Commander() : m_pRoot(std::make_unique<Scope>("commander")), m_bTrace(std::getenv("HALVECS_TRACE"))
{
	gCommander = this;
	FormerHandlers::Forget();
	RegisterAs("com");
}

Commander::~Commander()
{
	for (const auto &[name, handler] : m_Handlers)
		handler->m_bRegistered = false;
	gCommander = nullptr;
}

int32_t Commander::RegisterCommandHandler(CommandHandler *handler)
{
	if (!handler || handler->m_bRegistered)
		return 0;
	const std::string name = handler->m_sName;
	if (name.empty() || name[0] < 'a' || name[0] > 'z' || name == "focus")
	{
		StaticPostNewDebugLine(StrFormat("%s is no name for a handler", name.c_str()));
		return -1;
	}
	if (!IsNameFree(name)) // a second unit2 becomes the first free one of unit, unit2, unit3 ...
		handler->m_sName = GetNextName(StrAlphaOnly(name.c_str()));
	m_Handlers[handler->m_sName] = handler;
	m_Order[handler->m_sName] = handler;
	handler->m_bRegistered = true;
	return 0;
}

void Commander::UnregisterCommandHandler(CommandHandler *handler)
{
	if (!handler->m_bRegistered)
		return;
	m_Handlers.erase(handler->m_sName);
	m_Order.erase(handler->m_sName);
	FormerHandlers::Add(handler->m_sName);
	handler->m_bRegistered = false;
}

CommandHandler *Commander::FindCommandHandler(const char *text, bool fallback)
{
	CommandHandler *const none = fallback ? this : nullptr;
	if (!text || *text < 'a' || *text > 'z')
		return none;
	const std::string_view name(text, strnlen(text, MAX_NAME + 1));
	if (name.starts_with("this"))
		return this;
	if (m_pWorld && name.starts_with("focus"))
		if (CommandHandler *focus = m_pWorld->GetFocusHandler())
			return focus;
	if (m_pWorld && name.starts_with("gcamera"))
		if (CommandHandler *camera = m_pWorld->GetCameraHandler())
			return camera;
	// A name may itself hold dots or blanks.
	for (size_t end = 1; end <= name.size() && end <= MAX_NAME; ++end)
		if (end == name.size() || name[end] == '.' || name[end] == ' ')
			if (const auto found = m_Handlers.find(name.substr(0, end)); found != m_Handlers.end())
				return found->second;
	return none;
}

CommandHandler *Commander::FindPartialCommandHandler(const char *text)
{
	if (!text || *text == '\0')
		return nullptr;
	const auto found = m_Order.lower_bound(text);
	return found != m_Order.end() && found->first.starts_with(text) ? found->second : nullptr;
}

bool Commander::IsNameFree(const std::string &name) const
{
	return name != "focus" && !m_Handlers.contains(name);
}

const char *Commander::GetNextName(const char *name)
{
	const std::string wanted(name, strnlen(name, MAX_NAME));
	m_sNextName = wanted;
	for (int n = 2; !IsNameFree(m_sNextName); ++n)
	{
		const std::string number = std::to_string(n);
		m_sNextName = wanted.substr(0, MAX_NAME - number.size()) + number;
	}
	return m_sNextName.c_str();
}

int32_t Commander::BroadcastCommand(uint32_t type, const char *word, Variable **arguments, int32_t count)
{
	// The command may end any handler, or bring new ones.
	for (auto next = m_Order.begin(); next != m_Order.end();)
	{
		const std::string name(next->first);
		CommandHandler &handler = *next->second;
		if (type == 0 || handler.GetCommandHandlerType() == type)
			handler.HandleCommand(word, arguments, count, nullptr);
		next = m_Order.upper_bound(name);
	}
	return 0;
}

void Commander::ParseCommandLine(const char *text)
{
	if (!text)
		return;
	const ScriptRun run;
	if (const int tooMany = run.CountLine(); tooMany > 0)
	{
		if (tooMany == 1)
			Report(text, "comes after a million lines that one command set off, which ends here");
		return;
	}
	std::string line = text; // a copy: the first command may end whoever owns the text
	for (char *statement = line.data();; ++statement)
	{
		statement += std::strspn(statement, " \t");
		if (std::strchr("#{}", *statement)) // a comment, a block's brace, or the end
			return;
		const size_t length = std::strcspn(statement, ";");
		const bool more = statement[length] == ';' && length <= MAX_STATEMENT;
		if (length > MAX_STATEMENT)
			Report(statement, "is longer than 511 characters and was cut");
		char *const end = statement + std::min(length, MAX_STATEMENT);
		*end = '\0';
		if (std::count(statement, end, '"') % 2)
			Report(statement, "has a quote without an end");
		if (m_bTrace)
			Trace("run", statement);
		Expression(statement).Evaluate();
		if (!more)
			return;
		statement = end;
	}
}

void Commander::ParseLineOf(const std::string &place, const std::string &text)
{
	const std::string outer = std::exchange(m_sPlace, place);
	ParseCommandLine(text.c_str());
	m_sPlace = outer;
}

int32_t Commander::RunRSRCFile(const char *kind, const char *name, const char *argument1, const char *argument2,
                               const char *argument3, const char *argument4)
{
	if (m_pBeforeScript)
		m_pBeforeScript();
	Asset script(kind,
	             std::string(name) + "_ff"); // the variant for machines with fixed drawing functions, as this is one
	if (!script)
		script = Asset(kind, name);
	if (!script)
	{
		Report(std::string(name) + "." + kind, "is no script");
		return 0;
	}

	Scope scope(name);
	size_t index = 0;
	for (const char *argument : {argument1, argument2, argument3, argument4})
	{
		if (!argument || !*argument)
			break;
		scope.SetArgument(index++, argument);
	}
	scope.RunScript(name, script.GetData());
	return 1;
}

void Commander::RunFile(const char *path, bool newScope)
{
	KRFile *file = KRfopen(path, "rb");
	if (!file)
		return;
	std::string text(KRFileSize(file), '\0');
	text.resize(KRfread(text.data(), 1, static_cast<uint32_t>(text.size()), file));
	(void)KRfclose(file);

	const std::string_view whole = path;
	const size_t separator = whole.find_last_of("\\:");
	const std::string name(separator == 0 || separator == whole.npos ? whole : whole.substr(separator + 1));
	if (newScope)
		Scope(name).RunScript(name, text.c_str());
	else
		Scope::GetCurrent().RunScript(name, text.c_str());
}

Node *Commander::LoadNode(const char *script, const char *name)
{
	if (!m_pWorld)
		return nullptr;
	m_pWorld->BeginNode(name);
	return RunRSRCFile("nod", script) == 1 ? m_pWorld->FinishNode(script) : nullptr;
}

int32_t Commander::AddEvent(const char *text, KRAbsoluteTime delay, int16_t repeat)
{
	if (!text || !*text)
		return -1;
	if (m_bTrace)
		Trace(StrFormat("in %lld ms", static_cast<long long>(delay.GetValue())), text);
	const size_t waiting = m_Events.size();
	if (waiting == MAX_EVENTS)
	{
		Report(text, "is lost: 400 lines wait already");
		return -1;
	}
	m_Events.emplace(Now() + delay, Event{text, static_cast<uint32_t>(delay.GetValue()), repeat, ++m_nSteps});
	return static_cast<int32_t>(waiting);
}

int32_t Commander::AddEvent(const char *text, KRMilliTime delay, int16_t repeat)
{
	return AddEvent(text, KRAbsoluteTime(delay.GetValue()), repeat);
}

int32_t Commander::AddEvent(const char *text, uint32_t delay, int16_t repeat)
{
	return AddEvent(text, KRAbsoluteTime(delay), repeat);
}

void Commander::ClearEventQueue()
{
	m_Events.clear();
}

void Commander::Refresh(KRAbsoluteTime now)
{
	// A level that a line loads refreshes once more before it starts.
	const uint64_t outer = std::exchange(m_nRefreshBegan, ++m_nSteps);
	if (outer == NOT_REFRESHING)
		m_nLinesLeft = MAX_LINES_PER_REFRESH;
	std::string text;
	int budget = ScriptRun::MAX_LINES;
	while (m_nLinesLeft > 0 && GetNextEvent(now, text) == 1)
	{
		if (--m_nLinesLeft == 0)
			Report(text, "was the 4000th line in one frame: lines keep queuing themselves, and the rest has to wait");
		const ScriptRun run(budget);
		ParseCommandLine(text.c_str());
		// The lines behind an endless one still run, the player's input among them. But they may be endless, too.
		if (ScriptRun::IsUsedUp())
			budget = LINES_AFTER_ENDLESS_ONE;
	}
	m_nRefreshBegan = outer;
}

int32_t Commander::GetNextEvent(KRAbsoluteTime now, std::string &text)
{
	const bool everything = now == KRAbsoluteTime();
	const auto next = std::find_if(m_Events.begin(), m_Events.end(),
	                               [this, everything](const auto &waiting)
	                               { return IsDue(waiting.first, waiting.second, everything); });
	if (next == m_Events.end())
		return 0;

	auto taken = m_Events.extract(next);
	Event &event = taken.mapped();
	text = event.text;
	if (event.repeat != 0)
	{
		event.repeat -= event.repeat > 0;
		event.ran = ++m_nSteps;
		taken.key() = taken.key() + KRAbsoluteTime(event.period);
		m_Events.insert(std::move(taken));
	}
	return 1;
}

bool Commander::IsDue(KRAbsoluteTime due, const Event &event, bool everything) const
{
	// What repeats for ever without a pause runs once a frame.
	const bool once = everything || (event.repeat < 0 && event.period == 0);
	if (once && event.ran > m_nRefreshBegan)
		return false;
	return due <= Now() || (everything && event.queued < m_nRefreshBegan);
}

void Commander::Report(const std::string &text, const char *complaint)
{
	constexpr size_t MAX_SHOWN = 60;
	const std::string quoted = '"' + text.substr(0, MAX_SHOWN) + '"';
	std::string place = Scope::GetCurrent().GetPlace(text);
	if (place.empty())
		place = m_sPlace;
	if (place.empty())
		Complain("command line " + quoted, complaint);
	else
		Complain(place, quoted + " " + complaint);
}

void Commander::ReportNobody(const std::string &name)
{
	if (!name.empty() && !FormerHandlers::Have(name))
		Report(name, "is no node of this map");
}

int32_t Commander::RefuseQuietly()
{
	m_bRefusedQuietly = true;
	return NOT_HANDLED;
}

void Commander::StaticPostNewDebugLine(const char *text)
{
	if (gCommander && gCommander->m_bTrace)
		Trace("note", text);
}
