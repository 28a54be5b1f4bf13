#pragma once

#include "engine/scene/BoneNode.h"

#include <cstdint>

// A place that the player must reach, named "checkpoint" and its number. Only the current one is enabled; while he is
// inside it asks the campaign again and again whether he may go on.
class CheckpointNode : public BoneNode
{
public:
	enum Condition : int32_t
	{
		SATISFIED,
		ENEMIES_LEFT,
		VARIABLE_UNMET,
		NEEDS_CORPSMAN // nobody is left lying at the end of a map
	};

	CheckpointNode();
	~CheckpointNode() override;

	// The campaign
	void Enable();
	void Disable();
	bool IsEnabled() const { return m_bEnabled; }
	bool IsFinal() const { return m_bFinal; } // of its map
	Condition CheckConditions();

	// The level editor
	bool IsAtHeight(float aboveNode) const; // whether its volume holds somebody so high above it
	uint32_t GetAwaitedGroup() const { return m_bWaitsForEnemies ? m_nEnemyGroup : 0; } // 0 for none
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	void Stretch(KRVECTOR3 amount) override;

	void ListChunks(Chunks &chunks) override;
	void FinishLoading() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	enum Shape : int32_t
	{
		CYLINDER,
		BOX,
		WHOLE_LEVEL
	};

	struct Volume
	{
		int32_t nShape = CYLINDER;
		float fRadius = 40, fBottom = 0, fTop = 40;
		KRVECTOR3 vHalfSize; // of a box
	};

	// Of a game variable
	struct Test
	{
		bool Passes() const;

		int32_t nVariable = 0;   // 0 for no test
		int32_t nComparison = 0; // 0 above, 1 at least, 2 equal, 3 at most, 4 below
		int32_t nValue = 0;
	};

	int32_t RegisterVolume();

	Volume m_Volume;
	Test m_Test;
	bool m_bWaitsForEnemies = false;
	int32_t m_nEnemyGroup = 1; // the checkpoint number of their spawners
	bool m_bFinal = false;

	bool m_bEnabled = false;
	int32_t m_nProximity = -1; // its place in the proximity manager, -1 for none
	int32_t m_nChecks = 0;     // since it was enabled
};
