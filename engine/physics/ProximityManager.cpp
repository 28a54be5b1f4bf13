/*
 * Tracks which registered movers are inside which volumes and queues a script event for those
 * visits. Refresh hands the volumes in use to Watch, which ends stale visits, opens new ones and
 * passes those that are due to Report. Movers and volumes both sit in numbered places that are
 * emptied and reused but not shifted, so an index holds while others come and go.
 */
#include "engine/physics/ProximityManager.h"

#include "engine/foundation/KRMath.h"
#include "engine/foundation/Random.h"
#include "engine/scene/BoneNode.h"
#include "engine/script/Commander.h"

#include <algorithm>

ProximityManager *gProximityManager = nullptr;

namespace
{
constexpr float CERTAIN = 100; // percent
} // namespace

ProximityManager::ProximityManager()
{
	RegisterAs("prox");
	gProximityManager = this;
}

ProximityManager::~ProximityManager()
{
	gProximityManager = nullptr;
}

void ProximityManager::Cleanup()
{
	m_Movers.clear();
	m_aVolumes.fill({});
	m_bActive = false;
}

// ---- Movers

int32_t ProximityManager::RegisterMover(BoneNode *mover)
{
	// His own place comes first, then an empty one, then a new one at the end. If the second of
	// three movers has died, a newcomer gets index 1.
	auto place = std::ranges::find(m_Movers, mover, &Handle<BoneNode>::Get);
	if (place == m_Movers.end())
		place = std::ranges::find(m_Movers, nullptr, &Handle<BoneNode>::Get);
	if (place == m_Movers.end())
		place = m_Movers.emplace(place);
	*place = mover;
	return static_cast<int32_t>(place - m_Movers.begin());
}

void ProximityManager::UnregisterMoverIndex(int32_t index)
{
	if (index >= 0 && index < std::ssize(m_Movers))
		UnregisterMoverNode(m_Movers[index].Get());
}

void ProximityManager::UnregisterMoverNode(const BoneNode *mover)
{
	// The place is emptied, not erased, or the indices behind it would shift.
	std::ranges::replace(m_Movers, mover, Handle<BoneNode>(), &Handle<BoneNode>::Get);
	for (Volume &volume : m_aVolumes)
		std::erase_if(volume.visits, [&](const Visit &visit) { return visit.pMover.Get() == mover; });
}

// ---- Volumes

int32_t ProximityManager::RegisterProximityCylinder(Node *owner, float radius, float bottom, float top, uint32_t filter)
{
	// Kept as the box around the cylinder; Contains reads the radius back from vHigh.x.
	return Register(owner, true, {-radius, -radius, bottom}, {radius, radius, top}, filter);
}

int32_t ProximityManager::RegisterProximityBox(Node *owner, KRVECTOR3 halfSize, uint32_t filter)
{
	return Register(owner, false, -halfSize, halfSize, filter);
}

int32_t ProximityManager::Register(Node *owner, bool round, KRVECTOR3 low, KRVECTOR3 high, uint32_t filter)
{
	// A place is also free once its owner has died. It is reset before use, so that no visits or
	// settings of the former volume carry over.
	const auto place = std::ranges::find_if(m_aVolumes, [](const Volume &volume) { return !volume.pOwner; });
	if (place == m_aVolumes.end())
		return NO_INDEX;
	*place = {};
	place->pOwner = owner;
	place->bRound = round;
	place->vLow = low;
	place->vHigh = high;
	place->dwFilter = filter;
	return static_cast<int32_t>(place - m_aVolumes.begin());
}

bool ProximityManager::IsTaken(int32_t index) const
{
	return index >= 0 && index < std::ssize(m_aVolumes) && m_aVolumes[index].pOwner;
}

void ProximityManager::UnregisterProximityIndex(int32_t index)
{
	if (IsTaken(index))
		m_aVolumes[index] = {};
}

void ProximityManager::SetProximityChance(int32_t index, float percent)
{
	if (IsTaken(index))
		m_aVolumes[index].fChance = percent;
}

void ProximityManager::SetProximityDelay(int32_t index, float seconds)
{
	if (IsTaken(index))
		m_aVolumes[index].fDelay = std::max(seconds, 0.0f);
}

void ProximityManager::SetProximityInterval(int32_t index, float seconds)
{
	// With 0, a mover inside is reported in every frame.
	if (IsTaken(index))
		m_aVolumes[index].fInterval = seconds;
}

bool ProximityManager::CheckProximity(int32_t index, const Node &node, float margin) const
{
	// Neither the volume's filter nor whether the manager is active matters here.
	return IsTaken(index) && m_aVolumes[index].Contains(node.GetPos(), margin);
}

bool ProximityManager::Volume::Contains(KRVECTOR3 point, float margin) const
{
	// The owner must be alive; IsTaken or Refresh has checked that before.
	const KRVECTOR3 way = point - pOwner.Get()->GetPos();
	if (bRound && Length(Flat(way)) >= vHigh.x + margin)
		return false;
	// How far the point lies past the nearer face on each axis, negative when inside. With a half
	// size of 10 and a point at 12, this is 2: outside with no margin, inside with a margin of 2.
	// For a cylinder it settles the height.
	const KRVECTOR3 beyond = Max(vLow - way, way - vHigh);
	return std::max({beyond.x, beyond.y, beyond.z}) <= margin;
}

bool ProximityManager::Volume::Admits(const BoneNode &mover) const
{
	return dwFilter & (TRIGGER_BY_ANY_MOVER | mover.GetTriggerKind()) && Contains(mover.GetPos(), 0);
}

// ---- The frame

void ProximityManager::Refresh(KRAbsoluteTime now)
{
	if (!m_bActive)
		return;
	for (Volume &volume : m_aVolumes)
		if (volume.pOwner)
			Watch(volume, now);
}

// Looks every frame, whatever the interval: a runner would cross a narrow volume between two looks.
void ProximityManager::Watch(Volume &volume, KRAbsoluteTime now)
{
	// A visit ends when the mover dies, leaves or no longer passes the filter. Coming back starts
	// a new one, with the delay of a first report again.
	std::erase_if(volume.visits,
	              [&](const Visit &visit) { return !visit.pMover || !volume.Admits(*visit.pMover.Get()); });
	for (const Handle<BoneNode> &mover : m_Movers)
	{
		if (!mover || !volume.Admits(*mover.Get()))
			continue;
		auto visit = std::ranges::find(volume.visits, mover.Get(), [](const Visit &v) { return v.pMover.Get(); });
		// Due at once, so he is reported in the frame in which he enters.
		if (visit == volume.visits.end())
			visit = volume.visits.insert(visit, {mover, now});
		if (now >= visit->tNextReport)
			Report(volume, *visit, now);
	}
}

// Only the first report waits: a later one that was still on its way when the mover left would let him enter again.
void ProximityManager::Report(const Volume &volume, Visit &visit, KRAbsoluteTime now)
{
	// Set before the chance is tried, so a failed try costs a whole interval instead of being
	// repeated in the next frame.
	visit.tNextReport = now + KRAbsoluteTime::FromSeconds(volume.fInterval);
	if (volume.fChance < CERTAIN && RandomShare() * CERTAIN >= volume.fChance)
		return;

	// A failed try leaves bReported false, so the delay still applies to the first report that
	// succeeds. With a delay of 2 and an interval of 1, a mover who enters at 10 has his event
	// queued for 12, and the next report is due at 13.
	const auto delay = KRAbsoluteTime::FromSeconds(visit.bReported ? 0 : volume.fDelay);
	const std::string owner = volume.pOwner.Get()->GetName();
	gCommander->AddEvent((owner + ".proximity(" + visit.pMover.Get()->GetName() + ")").c_str(), delay, 0);
	visit.tNextReport = visit.tNextReport + delay;
	visit.bReported = true;
}
