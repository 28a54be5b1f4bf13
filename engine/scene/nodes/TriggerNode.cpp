/*
 * Runs script commands when a node enters, stays in or leaves a volume. Enable registers a box or
 * cylinder with the proximity manager, the script word proximity leads to EnterEvent, and Refresh
 * goes through those inside, calling InEvent or LeaveEvent. m_nSlot holds the registration or a
 * mark for none or switched off; m_Settings.nCount limits the entries, and below 0 it never runs
 * out. A command may disarm, recount or delete the trigger, which governs the order of steps
 * around it.
 */
#include "engine/scene/nodes/TriggerNode.h"

#include "engine/app/BaseApp.h"
#include "engine/collision/Collision.h"
#include "engine/files/Chunks.h"
#include "engine/files/SnapshotStream.h"
#include "engine/physics/ProximityManager.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
	CHUNK_FILTER = 0x70001,
	CHUNK_ENTER, // each of the three texts is followed by its mark of a whole line
	CHUNK_EXIT = 0x70004,
	CHUNK_REMAIN = 0x70006,
	CHUNK_RADIUS = 0x70008,
	CHUNK_BOTTOM,
	CHUNK_TOP,
	CHUNK_CHANCE,
	CHUNK_COUNT,
	CHUNK_TRIGGER_DELAY,
	CHUNK_INTERVAL,
	CHUNK_HALF_X,
	CHUNK_HALF_Y,
	CHUNK_HALF_Z,
	CHUNK_SHAPE,
	CHUNK_CHECKPOINT,
	CHUNK_TAG
};

constexpr float PICKING_RADIUS = 10;

void Run(const std::string &place, const TriggerNode::Command &command, const Node *mover)
{
	// A text that is not a whole line is addressed to the mover: for a mover named hero, stop()
	// becomes hero.stop(). Without a mover such a text is dropped.
	if (!command.sText.empty() && (command.bWholeLine || mover))
		gCommander->ParseLineOf(place, (command.bWholeLine ? "" : std::string(mover->GetName()) + ".") + command.sText);
}

void ListCommand(Chunks &chunks, uint32_t number, const char *key, const char *lineKey, TriggerNode::Command &command)
{
	// The mark goes under the number after the text's: enter is 0x70002, its mark 0x70003. Both
	// are left out of a saved file when the text is empty.
	chunks.SavedIf(!command.sText.empty(), {number, key}, FixedText(command.sText, STORED_NAME_SIZE));
	chunks.SavedIf(!command.sText.empty(), {number + 1, lineKey}, command.bWholeLine);
}

void SetCommand(TriggerNode &trigger, Arguments in)
{
	// Two arguments mean a whole line; with three, the third decides.
	const TriggerNode::Command command = {in.Text(1), in.Count() != 3 || in.Boolean(2)};
	const std::string event = in.Text(0);
	if (event == "enter")
		trigger.m_Enter = command;
	else if (event == "remain")
		trigger.m_Remain = command;
	else if (event == "exit")
		trigger.m_Exit = command;
}

void BeginCheckpoint(TriggerNode &trigger, Arguments)
{
	if (trigger.IsCheckpointCurrent())
		trigger.Enable();
	else
		trigger.Disable();
}
} // namespace

TriggerNode::TriggerNode()
{
	m_nClassMask |= NODECLASS_TRIGGER;
	SetClassName("trigger");
	SetFloating(true);
	SetBSRadius(PICKING_RADIUS);
	SetSphereIntersectFlags(SWEEP_COLLIDEABLE | SWEEP_PICKABLE);
	SetFlag(NODE_ANSWERS_SWEEPS, false);
}

TriggerNode::~TriggerNode()
{
	// Takes the volume out of the manager, which would otherwise keep a slot for a node that is
	// gone.
	TriggerNode::Disable();
}

Node *TriggerNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	TriggerNode *copy = MakeCopy<TriggerNode>("trigger", name, target);
	if (!copy)
		return nullptr;
	BoneNode::Duplicate(name, offset, copy);
	copy->m_Settings = m_Settings;
	copy->m_Enter = m_Enter;
	copy->m_Remain = m_Remain;
	copy->m_Exit = m_Exit;
	copy->m_dwDisplayColor = m_dwDisplayColor;
	copy->m_fReleaseTime = m_fReleaseTime;
	copy->m_tLastEvent = m_tLastEvent;
	copy->m_bEnablePending = m_bEnablePending;
	// A slot belongs to one node, so the copy does not take over its number and registers a volume
	// of its own when enabled. Only being switched off carries over.
	copy->m_nSlot = IsSwitchedOff() ? SLOT_SWITCHED_OFF : SLOT_NONE;
	return copy;
}

// ---- Arming

void TriggerNode::Enable()
{
	// A slot in use means that it is armed already. The switched-off mark stops it here too, so a
	// new count cannot wake what setactive(0) has put to sleep.
	if (m_Settings.nCount == 0 || m_nSlot != SLOT_NONE)
		return;
	m_bEnabled = true;
	m_bEnablePending = false;
	if (m_Settings.dwFilter == TRIGGER_BY_NOTHING)
		return;
	// Other shapes have no volume to enter; the trigger sends itself a proximity event through the
	// commander instead.
	if (m_Settings.nShape == SHAPE_CYLINDER || m_Settings.nShape == SHAPE_BOX)
		RegisterVolume();
	else
		gCommander->AddEvent((std::string(GetName()) + ".proximity(NULL)").c_str(), 1);
}

void TriggerNode::RegisterVolume()
{
	const Settings &volume = m_Settings;
	ProximityManager &manager = *gProximityManager;
	m_nSlot = volume.nShape == SHAPE_BOX ? manager.RegisterProximityBox(this, volume.vHalfSize, volume.dwFilter)
	                                     : manager.RegisterProximityCylinder(this, volume.fRadius, volume.fBottom,
	                                                                         volume.fTop, volume.dwFilter);
	manager.SetProximityChance(m_nSlot, volume.fChance);
	manager.SetProximityDelay(m_nSlot, volume.fDelay);
	manager.SetProximityInterval(m_nSlot, volume.fInterval);
}

void TriggerNode::Disable()
{
	if (HasVolume())
	{
		gProximityManager->UnregisterProximityIndex(m_nSlot);
		m_nSlot = SLOT_NONE;
	}
	// Those inside are forgotten without an exit command.
	m_Inside.clear();
	m_bEnabled = false;
}

void TriggerNode::SetTriggerCount(int32_t count)
{
	m_Settings.nCount = count;
	// Lets EnterEvent see that its own command has set the count.
	m_bNewCount = true;
	if (count != 0)
		Enable();
	else
		Disable();
}

void TriggerNode::SetActive(bool active)
{
	if (!active)
	{
		// Disable needs the slot's number to unregister the volume, so the mark is written only
		// after it.
		Disable();
		m_nSlot = SLOT_SWITCHED_OFF;
		return;
	}
	if (IsSwitchedOff())
		m_nSlot = SLOT_NONE;
	Enable();
}

bool TriggerNode::IsCheckpointCurrent() const
{
	return m_Settings.dwCheckpoint == 0 || m_Settings.dwCheckpoint == gSnapshot.nCheckpoint;
}

// ---- Entering, staying and leaving. A command may do anything to the trigger, so each is the last thing done.

bool TriggerNode::Admit(Node *mover)
{
	if (m_Settings.nCount == 0) // two may have been reported in the frame of its last entry
		return false;
	if (mover && std::ranges::count(m_Inside, mover->GetName()))
		return false;
	// Kept by name: of a node that is deleted meanwhile, WatchThoseInside finds nothing and treats
	// it as having left.
	if (mover)
		m_Inside.emplace_back(mover->GetName());
	m_tLastEvent = gTimeManager->GetGameTime();
	return true;
}

void TriggerNode::CountEntry()
{
	if (m_Settings.nCount > 0 && --m_Settings.nCount == 0)
		Disable();
}

// Counted before its command, which may save the game. Where that sets a new count, this entry is the first of it.
void TriggerNode::EnterEvent(Node *mover)
{
	if (!Admit(mover))
		return;
	// The command may delete the trigger; the handle is then empty and no member may be touched
	// any more.
	const Handle<TriggerNode> self = this;
	// From a count of 3, a game saved by the command holds 2. If the command sets 5, CountEntry
	// takes this entry off and leaves 4. A last entry brings the count to 0, so Admit refuses
	// others while the command runs, and Disable follows it.
	if (m_Settings.nCount > 0)
		--m_Settings.nCount;
	m_bNewCount = false;
	Run(m_sTag, m_Enter, mover);
	if (!self)
		return;
	if (m_bNewCount)
		CountEntry();
	else if (m_Settings.nCount == 0)
		Disable();
}

void TriggerNode::InEvent(Node &mover)
{
	const KRAbsoluteTime now = gTimeManager->GetGameTime();
	// The time of the last event is shared by those inside: the first one's command holds back the
	// second's at the same game time, even with an interval of 0.
	if (now - m_tLastEvent <= KRAbsoluteTime::FromSeconds(m_Settings.fInterval))
		return;
	m_tLastEvent = now;
	Run(m_sTag, m_Remain, &mover);
}

void TriggerNode::LeaveEvent(Node *mover)
{
	m_tLastEvent = gTimeManager->GetGameTime();
	// The mover is null when its node no longer exists; then only a whole line is run.
	Run(m_sTag, m_Exit, mover);
}

void TriggerNode::WatchThoseInside()
{
	// Commands may disarm the trigger and empty the list, so both are asked again each round. The
	// index moves on, or the name is erased, before the command runs; after an erasure the same
	// index stands for the next name.
	for (size_t i = 0; HasVolume() && i < m_Inside.size();)
	{
		Node *mover = FindHandler<Node>(m_Inside[i].c_str());
		if (mover && gProximityManager->CheckProximity(m_nSlot, *mover))
		{
			++i;
			InEvent(*mover);
			continue;
		}
		m_Inside.erase(m_Inside.begin() + static_cast<ptrdiff_t>(i));
		LeaveEvent(mover);
	}
}

bool TriggerNode::IsHeld() const
{
	return gBaseApp->IsWorldHeld();
}

int32_t TriggerNode::Refresh(KRAbsoluteTime now)
{
	if (IsHeld())
		return REFRESH_DONE;
	if (m_bEnablePending && IsCheckpointCurrent())
	{
		Enable();
		// Cleared even when Enable turned back, as at a count of 0, so arming is tried once.
		m_bEnablePending = false;
	}
	WatchThoseInside();
	return BoneNode::Refresh(now);
}

// ---- The editor

std::optional<TRIANGLE_COLLISION_DATA> TriggerNode::SphereIntersectsNode(const Sweep &sweep)
{
	if (!(sweep.mask & GetSphereIntersectFlags()))
		return {};
	return SweepOwnSphere(sweep, GetBSRadius());
}

void TriggerNode::Stretch(KRVECTOR3 change)
{
	if (m_dwDisplayColor != PLAIN_COLOR)
		return;
	if (m_Settings.nShape == SHAPE_CYLINDER)
	{
		m_Settings.fRadius += change.x;
		m_Settings.fTop += change.y;
	}
	else if (m_Settings.nShape == SHAPE_BOX)
		m_Settings.vHalfSize += change;
}

// ---- Records and scripts

uint32_t TriggerNode::SaveScenario(KRFile *file, const char *className)
{
	// Looked for anywhere in the enter text, not in the other two. The interval stays 0 in the
	// node after saving.
	for (const char *urgent : {"visd", "pkill", "invalid"}) // these must not come a second late
		if (m_Enter.sText.find(urgent) != std::string::npos)
			m_Settings.fInterval = 0;
	return BoneNode::SaveScenario(file, className);
}

void TriggerNode::ListChunks(Chunks &chunks)
{
	BoneNode::ListChunks(chunks);
	chunks({CHUNK_FILTER, "by"}, m_Settings.dwFilter);
	ListCommand(chunks, CHUNK_ENTER, "enter", "enterline", m_Enter);
	ListCommand(chunks, CHUNK_EXIT, "exit", "exitline", m_Exit);
	ListCommand(chunks, CHUNK_REMAIN, "remain", "remainline", m_Remain);
	chunks({CHUNK_RADIUS, "radius"}, m_Settings.fRadius);
	chunks({CHUNK_BOTTOM, "bottom"}, m_Settings.fBottom);
	chunks({CHUNK_TOP, "top"}, m_Settings.fTop);
	chunks({CHUNK_CHANCE, "chance"}, m_Settings.fChance);
	chunks({CHUNK_COUNT, "count"}, m_Settings.nCount);
	chunks({CHUNK_TRIGGER_DELAY, "delay"}, m_Settings.fDelay);
	chunks({CHUNK_INTERVAL, "interval"}, m_Settings.fInterval);
	chunks({CHUNK_HALF_X, "halfx"}, m_Settings.vHalfSize.x);
	chunks({CHUNK_HALF_Y, "halfy"}, m_Settings.vHalfSize.y);
	chunks({CHUNK_HALF_Z, "halfz"}, m_Settings.vHalfSize.z);
	chunks({CHUNK_SHAPE, "shape"}, m_Settings.nShape);
	chunks.SavedIf(!m_sTag.empty(), {CHUNK_TAG, "tag"}, FixedText(m_sTag, STORED_NAME_SIZE));
	chunks({CHUNK_CHECKPOINT, "checkpoint"}, m_Settings.dwCheckpoint);
}

// A restored trigger arms itself anew at its next refresh, unless a script had switched it off.
void TriggerNode::ListSnapshot(Record &record)
{
	// Read into a local, since loading straight into m_nSlot would lose the number of the volume
	// registered now, which Disable needs.
	int32_t slot = m_nSlot;
	record(m_Settings.nCount, slot);
	if (!record.IsLoading())
		return;
	// A checkpoint that begins anew finds its triggers untouched. One that was saved by its own last entry is spent.
	if (slot < 0 || m_Settings.dwCheckpoint != 0 || m_Settings.nCount == 0)
		Disable();
	// A trigger saved with slot 7 but without a volume now gets SLOT_NONE, and Enable fetches a
	// new number; the old one is not used again.
	if (!HasVolume())
		m_nSlot = slot == SLOT_SWITCHED_OFF ? SLOT_SWITCHED_OFF : SLOT_NONE;
	m_bEnablePending = !IsSwitchedOff();
	RequestRefresh();
}

int32_t TriggerNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// setactive arms on exactly 1 and switches off on any other number. When proximity names a
	// node that is not found, EnterEvent gets no mover, and a whole-line command still runs.
	static constexpr Word<TriggerNode> WORDS[] = {
	    {Whole("proximity"), AtMost(1),
	     [](auto &trigger, Arguments in) { trigger.EnterEvent(FindHandler<Node>(in.Text(0))); }},
	    {Whole("checkpoint"), ANY, CALL<BeginCheckpoint>},
	    {Whole("setcommand"), AtLeast(2), CALL<SetCommand>},
	    {Whole("setactive"), Exactly(1), [](auto &trigger, Arguments in) { trigger.SetActive(in.Number(0) == 1); }},
	    {Whole("settriggercount"), Exactly(1),
	     [](auto &trigger, Arguments in) { trigger.SetTriggerCount(in.Integer(0)); }},
	    {Whole("setreleasetime"), Exactly(1),
	     [](auto &trigger, Arguments in) { trigger.m_fReleaseTime = in.Number(0); }},
	    {Whole("setvalidnode"), ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}
