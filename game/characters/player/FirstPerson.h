#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <memory>
#include <optional>

class BaseCameraNode;
class SkinnedCharacterNode;
class SkinnedMultiMesh;
struct LookedAt;

// The view's tilt after a blow in melee
struct DamageTilt
{
	void Refresh(float seconds);

	KRVECTOR3 m_vDamageTiltAxis = {0, 0, 1};
	float m_fDamageTiltAngle = 0;  // radians
	float m_fDamageTiltTarget = 0; // radians; a new tilt starts only while it is 0
};

// How the view moves with his steps. Scripts tune it.
struct ViewSway
{
	float m_fCameraBoneFollow = 0.5f; // the share of his hip's drift that moves the eye
	float m_fFirstPersonBob = 0.05f;  // and the arms
	float m_fCameraZOffset = 26;      // of the arms' origin below the eye
};

// A man's eye, which everybody has, and the arms before it, which only a player's man has. The eye moves with his
// posture; where it looks is where he shoots.
class FirstPerson
{
public:
	explicit FirstPerson(SkinnedCharacterNode &man);
	~FirstPerson();

	// ---- The eye
	void Refresh(); // once a frame, when he has moved
	const KRMATRIX &CalculateFirstPersonMatrix();
	const KRMATRIX &GetFirstPersonMatrix() const { return m_matFirstPerson; } // rows right, look and up
	KRVECTOR3 GetLookDirection() const { return m_matFirstPerson.GetRow(1); }
	KRVECTOR3 GetFirstPersonCameraPos() const { return m_vFirstPersonCameraPos; }
	KRVECTOR3 GetShootingPos() const;               // the eye's, although he may have moved since
	std::optional<LookedAt> GetLookAtPoint() const; // nothing in the third person
	void Tilt(KRVECTOR3 towardsSource);             // of a blow
	ViewSway &GetSway() { return m_Sway; }

	// ---- The arms, which play what his torso plays
	bool LoadFirstPersonSKM(const char *sleeves);  // a failure leaves him his old arms
	bool LoadFirstPersonSKMFile(const char *file); // only a skeleton; a failure leaves him none
	void SetFirstPersonMesh(std::unique_ptr<SkinnedMultiMesh> arms);
	void SetFirstPersonAttachBone(const char *partOfName);                            // for the weapon
	SkinnedMultiMesh *GetFirstPersonMesh() const { return m_pFirstPersonMesh.get(); } // null for all but players
	KRMATRIX GetBoneWorldMat(int32_t bone) const;                                     // with arms only
	const KRMATRIX &GetAttachMatrix() const { return m_matFirstPersonAttach; }        // of the weapon, as last drawn
	void PlaySlot(int32_t slot, float blend, float start);
	void RestartSlot(int32_t slot, KRScaledTime time, float start);
	bool Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time); // false when there is nothing to draw

private:
	void CalculateFirstPersonPosition();
	void KeepEyeOutOfWalls(KRVECTOR3 feet);
	KRVECTOR3 GetEyeOffset() const;
	KRMATRIX GetArmsRoot() const;
	KRMATRIX GetDrawnArmsRoot(const KRMATRIX &eye) const;

	SkinnedCharacterNode &m_Man;
	ViewSway m_Sway;
	DamageTilt m_Tilt;
	KRMATRIX m_matFirstPerson;
	KRVECTOR3 m_vFirstPersonCameraPos;    // in the world
	KRVECTOR3 m_vFirstPersonCameraOffset; // from his position
	KRVECTOR3 m_vFloatBoneDrift;          // of his hip, from where it rests

	std::unique_ptr<SkinnedMultiMesh> m_pFirstPersonMesh;
	KRMATRIX m_matFirstPersonAttach;
	int32_t m_nFirstPersonAttachBone = -1;
};
