#pragma once

#include "engine/collision/Collision.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "engine/scene/EffectingLight.h"

#include <optional>

class CharacterOBB;
class LadderNode;

// The bones of the skeleton that all people share, which have a hit box of the same number.
enum BodyBone : int32_t
{
	BONE_PELVIS,
	BONE_SPINE,
	BONE_R_THIGH,
	BONE_R_CALF,
	BONE_R_FOOT,
	BONE_R_TOE,
	BONE_L_THIGH,
	BONE_L_CALF,
	BONE_L_FOOT,
	BONE_L_TOE,
	BONE_TWIST, // of the trunk
	BONE_CHEST,
	BONE_SHOULDERS,
	BONE_R_CLAVICLE,
	BONE_R_ARM,
	BONE_R_FOREARM,
	BONE_R_HAND,
	BONE_L_CLAVICLE,
	BONE_L_ARM,
	BONE_L_FOREARM,
	BONE_L_HAND,
	BONE_NECK,
	BONE_HEAD,
	BONE_PACK
};

// What the physics tells a character about his last move and about what has run into him. He reads and clears it.
struct CharacterContacts
{
	bool m_bMoveBlocked = false;
	bool m_bPushPending = false;
	KRVECTOR3 m_vPushNorm, m_vPushVec;
};

class CharacterBody;

// What a character has noticed of another.
struct Perception
{
	CharacterBody *pTarget = nullptr;
	KRVECTOR3 vPosition;     // where it came from
	float fAmount = 0;       // 1 in full sight
	bool bSeen = false;      // not merely heard
	bool bKnownOnly = false; // good only for a target that he knows already

	// Of a line of sight
	SightPoint nPart = SIGHT_HEAD;
	std::optional<float> fSightLength = {}; // to the first thing in it
};

// A soldier, as far as the engine knows one: all that scenes, cameras, the physics and the senses ask of him.
class CharacterBody : public SkinnedMeshNode
{
public:
	static constexpr float SPHERE_HEIGHT = 27;     // of the collision sphere's centre above the feet
	static constexpr float SIGHT_IS_CLEAR = 99999; // the length of a line of sight that nothing blocks

	CharacterBody();
	static CharacterBody *From(Node *node);   // null for any other node, and for none
	static CharacterBody *FindIn(Node *node); // itself, or the first who rides on it; null when there is none

	// His body
	virtual bool IsConscious() const = 0;
	bool RidesOn(const Node &node) const;   // directly or not
	KRVECTOR3 GetFloatBoneWorldPos() const; // on the ground below his hip; the world's origin without that bone
	KRVECTOR3 GetWorldBSpherePos() const { return GetFloatBoneWorldPos() + KRVECTOR3{0, 0, SPHERE_HEIGHT}; }
	virtual float GetBSphereRadius() const = 0;
	const CharacterOBB *GetCharacterOBB() const; // null without hit boxes

	// The scene
	void RefreshEffectingLight(); // before the next is asked for
	const std::optional<EffectingLight> &GetEffectingLight() const { return m_EffectingLight; }
	KRVECTOR3 GetRenderOffset() const { return m_vProneRenderOffset; } // he is drawn this far from where he is
	void SetRenderOffset(KRVECTOR3 offset) { m_vProneRenderOffset = offset; }
	void SetVisibleDistance(float distance) { m_fVisibleDistance = distance; }

	// Cameras
	virtual KRMATRIX CalculateFirstPersonMatrix() = 0;        // rows right, look and up, without a position
	virtual const KRMATRIX &GetFirstPersonMatrix() const = 0; // as last calculated
	virtual KRVECTOR3 GetFirstPersonCameraPos() const = 0;
	virtual KRVECTOR3 GetMouseLookCameraPos() const = 0;
	virtual KRVECTOR3 GetMouseLookViewVector() const = 0;
	virtual bool IsInVehicle() const = 0;
	// His arms and weapon, after the scene. False when there is nothing to draw.
	virtual bool RenderFirstPersonGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) = 0;

	// The physics
	void SetMoveBlocked() { m_Contacts.m_bMoveBlocked = true; }
	void Push(KRVECTOR3 normal, KRVECTOR3 push) { m_Contacts = {m_Contacts.m_bMoveBlocked, true, normal, push}; }
	virtual std::optional<KRVECTOR3> GetDestination() const = 0; // while a brain walks him somewhere
	virtual void AdjustDestination(KRVECTOR3 point) = 0;         // tells his brain, if he has one
	virtual void AddShotStress(float stress) = 0;
	virtual void TestForBulletWhiz(KRVECTOR3 from, KRVECTOR3 to, float radius) = 0;
	virtual void WarnOfGrenade(KRVECTOR3 position) = 0;
	virtual void DoneDying() = 0; // his rag doll lies still

	// Ladders, which clear these two when he is off or refused
	Handle<LadderNode> m_pLadder, m_pLadderPending; // that he is on, and that he is about to get on
	virtual void NotifyGotOffLadder() {}            // tells his brain, if he has one

	// His senses. Without a brain he notices nothing.
	virtual void GetAISightData(KRVECTOR3 &eye, KRVECTOR3 &direction) const = 0;
	virtual bool IsHostileTo(const CharacterBody &other) const = 0;
	virtual bool WatchesFor(const CharacterBody &other) const { return IsHostileTo(other); }
	virtual bool HasNightVision() const = 0;
	virtual void Perceive(const Perception &perception) = 0;
	void SetSightClearance(float distance) { m_fSightClearance = distance; } // to the first thing in his line of sight

	// Being seen
	virtual KRAbsoluteTime GetLastShotTime() const = 0;
	bool IsInvisible() const { return m_bInvisible; }       // to brains
	virtual float GetVisibleDistance(bool force) const = 0; // 0 for any
	virtual KRVECTOR3 GetSightPoint(SightPoint point) const = 0;

protected:
	int32_t m_nFloatBone = -1;
	KRVECTOR3 m_vProneRenderOffset;
	float m_fVisibleDistance = 0;
	float m_fSightClearance = SIGHT_IS_CLEAR;
	bool m_bInvisible = false;
	CharacterContacts m_Contacts;

private:
	std::optional<EffectingLight> m_EffectingLight;
};
