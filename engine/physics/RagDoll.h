#pragma once

#include "engine/collision/RigidBodyState.h"
#include "engine/physics/Dynamics.h"

#include <array>
#include <optional>
#include <span>

class CharacterOBB;
struct SimpleBone;

// A figure that has gone limp: eleven bodies, shaped by its hit boxes and jointed as a man is. Each leads one bone of
// the soldier's skeleton; the bones that hang on that one stay as they were when he fell.
class RagDoll
{
public:
	static constexpr int32_t PARTS = 11;

	static bool Suits(std::span<const SimpleBone> bones, const CharacterOBB &boxes); // whether it is such a figure
	// In the pose that the node has now.
	RagDoll(DynamicsWorld &world, BoneNode &node, std::span<const SimpleBone> bones, const CharacterOBB &boxes,
	        KRVECTOR3 velocity);

	void SetActive(bool active); // while it is not, it stays as it is and touches nothing
	bool IsActive() const { return m_aBodies[0]->IsEnabled(); }
	[[nodiscard]] bool Refresh(float seconds); // true when it has come to rest

	KRVECTOR3 GetRootPos() const;
	void Pose(std::span<SimpleBone> bones, const KRMATRIX &world) const;

	Body &GetBody(int32_t part) const { return *m_aBodies[part]; }
	RigidBodyState &GetState(int32_t part) { return m_aStates[part]; }

	// At a bone, or with -1 at the trunk; without a point, at its middle.
	void Push(int32_t bone, KRVECTOR3 impulse, std::optional<KRVECTOR3> point = {});
	void Throw(KRVECTOR3 gain); // adds about this velocity to all of him

private:
	static constexpr int32_t NO_PART = -1;

	struct Follower
	{
		int32_t part = NO_PART; // none for the bone on the ground
		KRMATRIX offset;        // from the bone that the part leads
	};

	BodyShape ShapeOf(int32_t part, const CharacterOBB &boxes) const;
	void Join(int32_t part, std::span<const SimpleBone> bones, const KRMATRIX &world);
	void UpdateBody(int32_t part);

	std::vector<Follower> m_aFollowers; // one for each bone
	std::array<std::unique_ptr<Body>, PARTS> m_aBodies;
	std::vector<std::unique_ptr<Joint>> m_aJoints; // after the bodies, to go before them
	std::array<RigidBodyState, PARTS> m_aStates;
	float m_fSeconds = 0;                       // since the last push
	float m_fLastLook = 0;                      // on that clock
	std::array<KRVECTOR3, PARTS> m_aLastPoints; // where the parts were then
};
