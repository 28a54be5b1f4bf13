#pragma once

#include "engine/render/LightEnvironment.h"
#include "engine/scene/BoneNode.h"
#include "engine/scene/lights/LightInterval.h"

// A lamp in a scene ("point", "spot", "directional"), with an animation of up to six keys. The light manager makes
// them and lists them; their scenes own them.
class LightNode : public BoneNode
{
public:
	static constexpr int32_t FOR_EVER = -1;

	LightNode();
	~LightNode() override; // leaves the manager's list

	static const char *GetTypeName(KRLIGHTTYPE type); // its class in scenarios
	void SetType(KRLIGHTTYPE type);                   // and that type's colour, range and cone
	const KRLIGHT &GetLight() const { return m_Light; }
	void SetDiffuse(const KRCOLORVALUE &color) { m_Light.diffuse = color; }
	void SetRange(float range);
	void SetAttenuation(KRVECTOR3 factors); // constant, linear, quadratic
	void SetActive(bool active);            // a running animation stops and goes on with it
	bool IsActive() const { return m_bActive; }
	bool IsAmbientLight() const; // the environment's

	void SetIntervals(const LightIntervals &intervals) { m_aIntervals = intervals; }
	void StartAnimation(int32_t loops); // its clock starts at the next refresh
	bool IsAnimating() const { return m_bAnimating; }

	int32_t EnableProjection(const char *texture); // 0, or 1 for a missing texture and for all but spot lights
	void ToggleShadowCaster() { m_Shadows.dwCasterBits ^= 1; }
	void Dump(const char *name) const; // writes "name.txt", a script that makes this light again

	void SetTransform(const KRMATRIX &world, bool movePhysics = true) override;
	bool NeedRefresh() const override { return m_bAnimating || BoneNode::NeedRefresh(); }
	int32_t Refresh(KRAbsoluteTime now) override;
	void RenderGeometry(BaseCameraNode *, uint32_t, KRAbsoluteTime) override {}
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;

	// Records and scripts (LightNodeScript.cpp)
	void ListChunks(Chunks &chunks) override;
	void FinishLoading() override;
	void ListSnapshot(Record &record) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Ligh"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

private:
	static constexpr float FIRST_THETA = 0.3926991f, FIRST_PHI = 0.7853981f; // a spot light's cone, in radians

	// Shadows and projection: scripts set these and levels store some, but this machine draws nothing with them.
	struct Shadows
	{
		uint32_t dwCasterBits = 0x10, dwGelBits = 0;
		KRCOLORVALUE color{0.5f, 0.5f, 0.5f, 1};
		float fExtend = 1000, fSkinBias = -2000, fDepthOffset = 0, fDepthStart = 10;
		int32_t nDepthUpdate = 2;
		float fDot1 = 0, fDot2 = 0;
		bool bShadowMap = false, bProjects = false;
		int32_t nProjectedTexture = -1; // one use
		std::string sProjectedTexture;
	};
	// How the light fades towards its edges; as unused as the shadows.
	struct Fading
	{
		KRVECTOR3 vAttenuationRates{0.05f, 0.001f, 0.00001f}; // the steps of "increaseattenuation"
		float fAttenuationStart = 0, fAttenuationTolerance = 0, fConeTolerance = 0;
		bool bAdditive = true, bConeFalloff = false;
	};

	bool IsSpot() const { return m_Light.type == KRLIGHTTYPE_SPOT; }
	void FollowPlacement();
	void Animate(float seconds);
	void ShineAs(const LightIntervalInfo &key);
	void EndRun();
	void ReleaseProjectedTexture();
	void ListIntervals(Chunks &chunks);

	// The longer script words
	void AttenuateToRange(Arguments in);
	void StepAttenuation(KRVECTOR3 choice, bool up);
	void SetAttenuationRates(Arguments in);
	void BecomeAmbientLight(Arguments in);
	void SetCone(float theta, float phi);
	void Project(Arguments in);
	void SetShadowCaster(Arguments in);
	void SetShadowGel(Arguments in);

	KRLIGHT m_Light;
	LightIntervals m_aIntervals;
	KRAbsoluteTime m_tAnimationStart; // 0 until the clock has started
	int32_t m_nLoopsLeft = 1;
	bool m_bActive = true;
	bool m_bAnimating = false;
	bool m_bStoredFlag = false; // levels hold it; it means nothing here
	Shadows m_Shadows;
	Fading m_Fading;
};
