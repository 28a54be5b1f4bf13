#pragma once

#include "engine/scene/Node.h"

class CharacterBody;

// An upright line that characters climb ("ladder"), facing along its second row. It has no mesh of its own. They get on
// and off at its two end points, between which it puts a link into the navigation graph.
class LadderNode : public Node
{
public:
	static constexpr size_t MAX_CLIMBERS = 8;

	LadderNode();

	float GetHeight() const { return m_fHeight; } // of the climb, above its position
	KRVECTOR3 GetBottomPoint() const { return m_vBottom; }
	KRVECTOR3 GetTopPoint() const { return m_vTop; }
	void SetHeight(float height); // and with it the top point's
	void SetEndPoints(KRVECTOR3 bottom, KRVECTOR3 top);
	bool AddToNavigation(); // once, in the editor; false while an end has no walkable ground

	// Climbers
	// False for one who is on it already, and when it is full: then he forgets that he was about to get on.
	bool CharacterGetsOn(CharacterBody *character);
	void CharacterGetsOff(CharacterBody *character);
	bool IsClimbedBy(const CharacterBody &character) const;
	bool TopIsReady() const { return CountClimbers() == 0; }
	bool BottomIsReady() const { return CountClimbers() == 0; }

	bool InRadius(KRVECTOR3 point, float) const override;                                     // within its own reach
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override; // as a ray
	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override; // the end points move along
	int32_t Refresh(KRAbsoluteTime now) override;

	// The editor: an end point is picked, then dragged over its floor
	void Stretch(KRVECTOR3 change) override; // reach and height
	bool ClickedOnSubItem(KRVECTOR3 rayStart, KRVECTOR3 rayDirection) override;
	void SubItemDrag(KRVECTOR3 rayStart, KRVECTOR3 rayDirection) override;

	uint32_t SaveScenario(KRFile *file, const char *className = nullptr) override;
	void ListChunks(Chunks &chunks) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Ladd"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	size_t CountClimbers() const;

	std::vector<Handle<CharacterBody>> m_aClimbers;
	KRVECTOR3 m_vBottom, m_vTop; // in the world
	float m_fHeight = 10;
	float m_fReach = 40; // seen from above
	bool m_bTopSelected = false;
	bool m_bInGraph = false;
};
