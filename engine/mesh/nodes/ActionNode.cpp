/*
 * Swaps a node from one mesh instance to another when it is first used, and queues a script event
 * for that use. One flag, m_bUsed, governs both: it stops a second use, and ShowState derives the
 * look from it after a use, a copy or a snapshot.
 */
#include "engine/mesh/nodes/ActionNode.h"

#include "engine/files/Record.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"

namespace
{
constexpr int32_t UNUSED_LOOK = 0, USED_LOOK = 1;
} // namespace

ActionNode::ActionNode()
{
	m_nClassMask |= NODECLASS_ACTION;
	SetFlag(NODE_VISIBLE, false);
}

void ActionNode::HandleAction(const char *user)
{
	if (m_bUsed)
		return;
	m_bUsed = true;
	ShowState();
	// User "hero" and text "open" queue "hero.open"; without a text only the look changes.
	if (!m_sAction.empty())
		gCommander->AddEvent((user + ("." + m_sAction)).c_str());
}

void ActionNode::ShowState()
{
	if (MultiMesh *mesh = GetMultiMesh())
	{
		mesh->SetMeshinstanceVisible(UNUSED_LOOK, !m_bUsed);
		mesh->SetMeshinstanceVisible(USED_LOOK, m_bUsed);
	}
}

bool ActionNode::LoadMesh(const char *name, int32_t instance)
{
	if (!MeshNode::LoadMesh(name, instance))
		return false;
	GetMultiMesh()->SetMeshinstanceVisible(instance, instance == UNUSED_LOOK);
	// Ends the hiding that the constructor began; loading instance 1 alone does not.
	if (instance == UNUSED_LOOK)
		SetVisible(true, false);
	return true;
}

Node *ActionNode::Duplicate(const char *name, const KRVECTOR3 *offset, Node *target)
{
	ActionNode *copy = MakeCopy<ActionNode>("action", name, target);
	if (!copy)
		return nullptr;
	MeshNode::Duplicate(name, offset, copy);
	// The used flag is not copied here, so the look has to be set again from the copy's own flag.
	copy->ShowState();
	return copy;
}

void ActionNode::ListSnapshot(Record &record)
{
	record(m_bUsed, Padding(3));
	ShowState();
	ListHitPoints(record); // as always, so that older saves can be read
}

int32_t ActionNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<ActionNode> WORDS[] = {
	    {"action", AtLeast(1), [](auto &node, Arguments in) { node.HandleAction(in.Text(0).c_str()); }},
	    {"setevent", AtLeast(1), [](auto &node, Arguments in) { node.SetActionText(in.Text(0)); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return MeshNode::HandleCommand(word, arguments, count, result);
}
