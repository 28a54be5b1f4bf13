#pragma once

#include "engine/scene/cameras/BaseCameraNode.h"

class CharacterBody;

// A camera that the player's held directions may move.
class SteeredCameraNode : public BaseCameraNode
{
public:
	using BaseCameraNode::BaseCameraNode;

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	enum Direction : uint32_t
	{
		FORWARD = 1,
		BACK = 2,
		LEFT = 4,
		RIGHT = 8,
		UP = 16,
		DOWN = 32,
		EVERY_DIRECTION = 63
	};

	virtual uint32_t GetSteerableDirections() const { return EVERY_DIRECTION; } // the words of others are not known
	bool IsHeld(Direction direction) const { return m_dwHeld & direction; }
	float GetStep() const { return GetSpeed() * GetFrameSeconds(); }
	KRVECTOR3 GetMovement() const; // in this frame

private:
	uint32_t m_dwHeld = 0;
};

// Flies where the player steers it, through walls too.
class FreeCameraNode : public SteeredCameraNode
{
public:
	FreeCameraNode() : SteeredCameraNode(CAMERA_FREE_ALTERNATE) {}

	// Radians. Longitude 0 looks along +Y and grows towards +X; a positive latitude looks down.
	void Turn(float longitude, float latitude);

	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	void SetPos(KRVECTOR3 position, bool movePhysics = true) override;
	int32_t Refresh(KRAbsoluteTime now) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	uint32_t GetSteerableDirections() const override { return m_bMoves ? uint32_t(EVERY_DIRECTION) : 0; }

	float m_fLongitude = 0.1f, m_fLatitude = 0.1f;
	bool m_bMoves = true;
};

// A camera that a character carries about.
class FollowingCameraNode : public SteeredCameraNode
{
public:
	using SteeredCameraNode::SteeredCameraNode;

	void Follow(BoneNode *node) override; // a character, else nobody
	CharacterBody *GetCharacter() const { return m_pCharacter.Get(); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	Handle<CharacterBody> m_pCharacter;
};

// Sees with a character's eyes.
class FirstPersonCameraNode : public FollowingCameraNode
{
public:
	FirstPersonCameraNode() : FollowingCameraNode(CAMERA_FIRST_PERSON) {}

	int32_t Refresh(KRAbsoluteTime now) override;
};

// Looks where a character looks, or along the gun of his vehicle.
class MouseLookCameraNode : public FollowingCameraNode
{
public:
	MouseLookCameraNode() : FollowingCameraNode(CAMERA_MOUSE_LOOK) {}

	void SetPos(KRVECTOR3, bool) override {}
	int32_t Refresh(KRAbsoluteTime now) override;
};

// Is towed behind a character, between two distances and two heights, and slides along walls.
class ThirdPersonCameraNode : public FollowingCameraNode
{
public:
	ThirdPersonCameraNode() : FollowingCameraNode(CAMERA_THIRD_PERSON) {}

	void SetInitialView() override;
	void SetPos(KRVECTOR3, bool) override {}
	int32_t Refresh(KRAbsoluteTime now) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	const char *GetBindingSet() const override { return "thirdpersoncamera"; }
	KRVECTOR3 FindWantedOffset(KRVECTOR3 offset) const;
	std::optional<TRIANGLE_COLLISION_DATA> FindObstacle(KRVECTOR3 from, KRVECTOR3 move) const;
	KRVECTOR3 Slide(KRVECTOR3 from, KRVECTOR3 move) const;

	float m_fMinDistance = 150, m_fMaxDistance = 300;
};

// Looks straight down on a node, its focus handler.
class OverheadCameraNode : public SteeredCameraNode
{
public:
	OverheadCameraNode() : SteeredCameraNode(CAMERA_OVERHEAD) {}

	void SetInitialView() override;
	void SetPos(KRVECTOR3, bool) override {}
	int32_t Refresh(KRAbsoluteTime now) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	const char *GetBindingSet() const override { return "overheadcamera"; }
	uint32_t GetSteerableDirections() const override { return FORWARD | BACK | LEFT | RIGHT; }

	float m_fHeight = 0;
	float m_fMinHeight = 150, m_fMaxHeight = 1000;
};
