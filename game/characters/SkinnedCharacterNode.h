#pragma once

#include "engine/mesh/CharacterBody.h"
#include "game/characters/BodyCommand.h"
#include "game/characters/SkinnedCharacterState.h"
#include "game/characters/states/AnimState.h"

class CharacterVoice;
class HalvecsAI;
class Spawner;
class Team;

// Every soldier, enemy and civilian ("character"). The player's hands and a brain drive him through the same body
// commands; his posture is a state machine of its own (AnimState), and he walks by his animations' root motion.
class SkinnedCharacterNode : public CharacterBody
{
public:
	// ---- Making, copying, ending (SkinnedCharacterNode.cpp)
	SkinnedCharacterNode();
	~SkinnedCharacterNode() override;
	static SkinnedCharacterNode *From(Node *node); // null for any other node, and for none

	// ---- Who he is (SkinnedCharacterNode.cpp)
	bool IsPlayer() const;
	bool IsHumanPlayer() const { return IsPlayer(); }
	bool IsNotPlayer() const { return !IsPlayer(); }
	const CharacterIdentity &GetIdentity() const { return m_Identity; }
	void SetTeam(int32_t team, int32_t index); // -1 only leaves the old one
	Team *GetTeam() const { return m_pTeam.Get(); }
	int32_t GetTeamMember() const { return m_Identity.m_nTeamMember; }
	HalvecsAI *GetAI() const { return m_pAI.Get(); } // null for a player
	Spawner *GetSpawner() const { return m_pSpawner.Get(); }

	// ---- The frame (SkinnedCharacterNodeFrame.cpp)

	// ---- Movement (SkinnedCharacterNodeMovement.cpp)

	// ---- The view through his eyes, drawing, being seen (SkinnedCharacterNodeView.cpp)

	// ---- Zoom and night vision (SkinnedCharacterNodeOptics.cpp)
	bool IsZoomed() const { return m_Optics.m_bZoomed; }

	// ---- Ladders, vehicles, cover and roads (SkinnedCharacterNodeMounting.cpp)

	// ---- Posture, facing and idling (SkinnedCharacterNodePosture.cpp)
	const AnimStateCharacter &GetAnimState() const { return m_AnimState; }
	AnimStateCharacter &GetAnimState() { return m_AnimState; }
	void DoInputAnimStateDesired(ANIMATION_STATE request);
	// At once and standing still: for a seat and after it, for a rag doll, and without a fade for a new life.
	void SetNewAnimState(ANIMATION_STATE state, float blend = AnimStateCharacter::BLEND_SECONDS);
	void RefreshAnimState(); // once a frame, before the mesh; also sets the lean and the turn of the legs
	void DoProne();
	void DoStand();

	float GetYaw() const { return m_Facing.m_fYaw; }
	float GetPitch() const { return m_Facing.m_fPitch; }
	const Facing &GetFacing() const { return m_Facing; }
	void Pitch(float degrees); // downwards
	void SetOrientationFromMatWorld();
	void SetLowerBodyRotation(float degrees);

	void PlayWaitIdle();
	void StopPlayingWaitIdle();
	bool IsPlayingWaitIdle() const { return m_Idle.m_nWaitIdlePlaying != -1; }
	void AnimHasEnded() override;

	// His first-person arms and his weapon follow his torso.
	int32_t SetAnimations(int32_t slot, KRScaledTime time, float blend, bool upper, bool halfOnly,
	                      float start) override;
	int32_t SetFFAnimations(int32_t slot, KRScaledTime time, float blend, float start, bool upper,
	                        bool halfOnly) override;
	int32_t RestartCurrentAnimationSlot(int32_t slot, bool upper, KRScaledTime time, float start) override;

	// ---- Body commands (SkinnedCharacterNodeCommands.cpp). The codes are those of BodyCommand.h. True when he has
	// taken the command, even if nothing comes of it: a dead man takes all.
	bool ExecuteCommand(uint32_t code, float value = PRESSED);
	bool ExecuteCommand(uint32_t code, const char *text); // may be null
	bool HandleExternalCommand(uint32_t code, float value) { return ExecuteCommand(code, value); }
	bool HandleExternalCommand(uint32_t code, const char *text) { return ExecuteCommand(code, text); }
	bool HandleExternalCommand(uint32_t code, float value, float); // only yaw and pitch

	// ---- Inputs (SkinnedCharacterNodeInputs.cpp). Those that only body commands reach are private.
	void InputSetSprint(float pressed);
	void InputSetLimp(float pressed);
	void ReleaseMoveInputs(); // all four directions
	void InputOpenDoor(const char *name);
	void InputGetOffLadder(bool atTop);
	void InputDetachFrom() { DetachFrom(); }
	void InputTakeControlOfGroundVehicle(const char *name, int32_t seat);

	// ---- Orders and menus (SkinnedCharacterNodeOrders.cpp)

	// ---- Scripts (SkinnedCharacterNodeScript.cpp)
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	// ---- Weapon slots (SkinnedCharacterNodeWeapons.cpp)
	WeaponNode *GetEquippedWeapon() const { return m_Weapons.m_pEquippedWeapon.Get(); }

	// ---- Firing and accuracy (SkinnedCharacterNodeFiring.cpp)

	// ---- Reloading and ammunition (SkinnedCharacterNodeReloading.cpp)

	// ---- Being hit, damage and death (SkinnedCharacterNodeHits.cpp, SkinnedCharacterNodeDamage.cpp)
	int32_t GetHealth() const { return m_Health.m_nHealth; }
	bool IsDead() const { return GetHealth() <= DEAD_HEALTH; }

	// ---- Speech (SkinnedCharacterNodeSpeech.cpp)

private:
	// SkinnedCharacterNode.cpp

	// SkinnedCharacterNodeFrame.cpp

	// SkinnedCharacterNodeMovement.cpp

	// SkinnedCharacterNodeView.cpp

	// SkinnedCharacterNodeMounting.cpp

	// SkinnedCharacterNodePosture.cpp
	void CalculateOrientation();   // once a frame: applies the yaw input and the turn of the legs
	void UpdateTwistAndPitchMod(); // once a frame: m_Twist.m_vTwistMod
	void UpdateAimParallaxTwistAndPitch();

	// SkinnedCharacterNodeCommands.cpp

	// SkinnedCharacterNodeInputs.cpp

	// SkinnedCharacterNodeScript.cpp

	// SkinnedCharacterNodeWeapons.cpp

	// SkinnedCharacterNodeFiring.cpp

	// SkinnedCharacterNodeDamage.cpp

	// Others
	Handle<Team> m_pTeam;
	Handle<HalvecsAI> m_pAI;
	Handle<Spawner> m_pSpawner;

	CharacterIdentity m_Identity;
	Visibility m_Visibility;

	// His body
	AnimStateCharacter m_AnimState{*this};
	Facing m_Facing;
	TurnRates m_TurnRates;
	TwistModifiers m_Twist;
	IdleSettings m_IdleSettings;
	WaitIdle m_Idle;
	SentryScan m_Scan;
	TimedAction m_Action;

	CollisionSpheres m_Spheres;
	Footing m_Footing;
	Gait m_Gait;
	Mounting m_Mounting;

	// His weapons
	WeaponSlots m_Weapons;
	SpareAmmunition m_Ammunition;
	AttackState m_Attack;
	ShootingAccuracy m_Accuracy;
	MagneticAim m_MagneticAim;

	// His wounds
	CharacterHealth m_Health;
	CharacterDeath m_Death;
	HitFlinch m_Flinch;
	DamageTilt m_Tilt;
	KillStreak m_Streak;

	// The player's hands and eyes
	PendingInputs m_Inputs;
	OrderInputs m_Orders;
	FirstPersonView m_View;
	Optics m_Optics;

	// His voice
	std::unique_ptr<CharacterVoice> m_pVoice;
	SpeechSettings m_Speech;
};
