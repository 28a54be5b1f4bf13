#pragma once

#include "engine/foundation/KRTypes.h"

#include <cstdint>

class SkinnedCharacterNode;
struct RigidBodyState;
struct ShockWaveInfo;

// A man's body when it no longer obeys him: a rag doll in the physics, which he follows until it lies still.
class LimpBody
{
public:
	explicit LimpBody(SkinnedCharacterNode &man) : m_Man(man) {}

	bool RagDoll(bool active); // whether the physics has him now
	bool HasRagDoll() const { return m_nRagDoll != -1; }
	bool HasFallen() const { return m_bRagDollActive; } // as one, so that no animation poses him any more
	bool IsMoving() const;
	void Follow(); // once a frame
	void Push(KRVECTOR3 force, int32_t bone);
	RigidBodyState *GetRigidBody(int32_t part) const; // null for none
	// What a blast does to one. It throws upwards, whatever its direction.
	static KRVECTOR3 CalcRagdollForce(const ShockWaveInfo &blast, float distance);

	void DoneDying();     // he leaves the physics, with or without one
	void ForgetRagDoll(); // it has left the physics with him, and its number will be another's
	void GetUp();

private:
	SkinnedCharacterNode &m_Man;
	int32_t m_nRagDoll = -1; // slot in the physics
	bool m_bRagDollActive = false;
};
