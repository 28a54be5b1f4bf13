#pragma once

#include "engine/mesh/MeshNode.h"
#include "game/weapons/AmmoManager.h"

#include <optional>

class SkinnedCharacterNode;

// A projectile ("ammunition"), as it stands a bullet. Whoever launches one takes it from the AmmoManager, gives it its
// thrower, its firing node (the originating node), its lifetime, place and scene, and calls Startup. When it is spent
// it goes back and flies again under another name, so nobody keeps one.
class AmmunitionNode : public MeshNode
{
public:
	AmmunitionNode();
	static AmmunitionNode *From(Node *node); // null for any other node, and for none
	void Init(const char *name, bool registerName) override;
	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;

	// What it is
	void LoadAmmoData(int32_t typeIndex);
	int32_t GetAmmoType() const { return m_nType; }
	const AmmoTypeData &GetTypeData() const { return gAmmoManager->GetAmmoTypeData(m_nType); }
	SkinnedCharacterNode *GetThrower() const; // who fired it; null for nobody, and once he is gone
	void SetThrower(SkinnedCharacterNode *thrower);
	void SetLifetime(float seconds) { m_fLifetime = seconds; } // for its next launch
	bool MadeTheKill() const { return m_bMadeTheKill; }
	void SetMadeTheKill(bool made) { m_bMadeTheKill = made; }

	// Its flight. The slot is that of a character whom it passes through, -1 for none.
	void PlaceForLaunch(KRVECTOR3 position, KRVECTOR3 direction, KRSceneContainer *scene);
	virtual void Startup(KRVECTOR3 velocity, KRVECTOR3 spin, int32_t ignoreSlot, KRAbsoluteTime now);
	virtual void Detonate(KRVECTOR3, KRVECTOR3) {} // there, on a surface with this normal
	virtual void ShutDown();                       // its next refresh retires it
	CollisionResponse HandleCollision(Node *other, const TRIANGLE_COLLISION_DATA &contact, float *impulse) override;
	void SetPos(KRVECTOR3 position, bool movePhysics = true) override;

	// The frame
	bool NeedRefresh() const override { return m_tExpires || MeshNode::NeedRefresh(); }
	int32_t Refresh(KRAbsoluteTime now) override;
	void Render(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	void BeginFlight(KRVECTOR3 velocity, KRAbsoluteTime now);
	void EnterPhysics(int32_t ignoreSlot); // once it has a slot
	virtual void Expire() { Retire(); }    // its lifetime is over
	void StartEffect(const EffectRef &effect, const KRMATRIX &place, Node *carrier = nullptr);
	void StartEffect(const EffectRef &effect, const TRIANGLE_COLLISION_DATA &contact); // on what it has hit
	void StartSurfaceEffect(const TRIANGLE_COLLISION_DATA &contact); // nothing where no material was hit
	void EndTrail();
	static KRMATRIX OnSurface(KRVECTOR3 point, KRVECTOR3 normal);

	KRVECTOR3 m_vLaunchVelocity;

private:
	bool IsStreak() const;
	void Retire();
	void HitNode(Node &other, const TRIANGLE_COLLISION_DATA &contact);
	void StartMaterialEffects(const Node *other, const TRIANGLE_COLLISION_DATA &contact);

	int32_t m_nType = AMMO_NONE;
	Handle<Node> m_pThrower;
	float m_fLifetime = 0;
	std::optional<KRAbsoluteTime> m_tExpires; // while it flies
	uint32_t m_nRenders = 0;                  // since the launch
	bool m_bFlightEffectPending = false;
	bool m_bMadeTheKill = false;
	bool m_bShutdownPending = false;
};
