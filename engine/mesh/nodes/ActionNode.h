#pragma once

#include "engine/mesh/MeshNode.h"

// Something that a character can use once ("action"), such as a switch. Mesh instance 0 is its look before, instance 1
// afterwards. It is hidden until a mesh or a script shows it.
class ActionNode : public MeshNode
{
public:
	ActionNode();

	void HandleAction(const char *user); // queues "user.text"
	bool IsUsed() const { return m_bUsed; }
	const std::string &GetActionText() const { return m_sAction; }
	void SetActionText(std::string text) { m_sAction = std::move(text); }

	bool LoadMesh(const char *name, int32_t instance = 0) override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override; // unused, and without the text
	void ListSnapshot(Record &record) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void ShowState();

	std::string m_sAction;
	bool m_bUsed = false;
};
