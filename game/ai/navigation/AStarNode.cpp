#include "game/ai/navigation/AStarNode.h"

#include "engine/foundation/KRMath.h"
#include "game/ai/places/DoorwayNode.h"

DoorwayNode *AStarNode::GetDoorway() const
{
	if (!IsPortal() || !(kind & ASTAR_DOOR))
		return nullptr;
	return dynamic_cast<DoorwayNode *>(static_cast<const PortalAStarNode *>(this)->owner.Get());
}

bool AStarNode::IsInDoorway() const
{
	if (!IsPortal() || neighbours.size() != 1)
		return false;
	const AStarNode &other = *neighbours[0];
	return other.IsPortal() && ((kind | other.kind) & ASTAR_DOOR) && other.neighbours.size() == 1 &&
	       Distance(position, other.position) < SAME_NODE_PLACE;
}

void PortalAStarNode::SetPartner(PortalAStarNode *other)
{
	if (partner)
		partner->partner = nullptr;
	partner = nullptr;
	if (!other)
		return;
	other->SetPartner(nullptr);
	other->partner = this;
	partner = other;
}

void AStarNodePriorityQueue::Add(AStarNode &node)
{
	node.search.open = true;
	node.search.closed = false;
	m_aHeap.push_back(&node);
	SiftUp(node, m_aHeap.size() - 1);
}

AStarNode *AStarNodePriorityQueue::Remove()
{
	if (IsEmpty())
		return nullptr;
	AStarNode *best = m_aHeap.front();
	AStarNode *last = m_aHeap.back();
	m_aHeap.pop_back();
	if (!IsEmpty())
		SiftDown(*last, 0);
	best->search.open = false;
	best->search.closed = true;
	return best;
}

void AStarNodePriorityQueue::UpdateNode(AStarNode &node)
{
	if (!node.search.open)
		return Add(node);
	SiftUp(node, node.search.entry);
	SiftDown(node, node.search.entry);
}

void AStarNodePriorityQueue::Clear()
{
	for (AStarNode *node : m_aHeap)
	{
		node->search.open = false;
		node->search.closed = true;
	}
	m_aHeap.clear();
}

void AStarNodePriorityQueue::Place(AStarNode &node, uint32_t entry)
{
	m_aHeap[entry] = &node;
	node.search.entry = entry;
}

void AStarNodePriorityQueue::SiftUp(AStarNode &node, uint32_t entry)
{
	for (; entry > 0 && node.search.estimate < m_aHeap[(entry - 1) / 2]->search.estimate; entry = (entry - 1) / 2)
		Place(*m_aHeap[(entry - 1) / 2], entry);
	Place(node, entry);
}

void AStarNodePriorityQueue::SiftDown(AStarNode &node, uint32_t entry)
{
	for (uint32_t child; (child = 2 * entry + 1) < m_aHeap.size(); entry = child)
	{
		if (child + 1 < m_aHeap.size() && m_aHeap[child + 1]->search.estimate < m_aHeap[child]->search.estimate)
			++child;
		if (!(m_aHeap[child]->search.estimate < node.search.estimate))
			break;
		Place(*m_aHeap[child], entry);
	}
	Place(node, entry);
}
