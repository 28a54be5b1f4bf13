/*
 * Holds a light's state as a KRLIGHT and keeps it in step with the node's placement and with its
 * key animation. Refresh drives this: it starts the clock if need be, lets Animate pick or blend
 * keys into m_Light, then derives position, direction and bounding sphere from the result.
 * StartAnimation only arms a run, whose zero start time means that the clock has yet to start.
 * Setting the type overwrites colour, range and linear attenuation, so it has to come before the
 * values of a particular light.
 */
#include "engine/scene/lights/LightNode.h"

#include "engine/foundation/KRMath.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/lights/LightManager.h"

#include <algorithm>

namespace
{
constexpr KRVECTOR3 OWN_DIRECTION = {0, 0, -1};
constexpr float FIRST_RANGE = 5000;
constexpr float DIRECTIONAL_RADIUS = 50000;
constexpr float POINT_ATTENUATION = 0.0015f, SPOT_ATTENUATION = 0.0008f; // for each unit of distance
constexpr float PICKING_RADIUS = 20;
constexpr float DARK = 0.00001f; // an animated light switches itself off below this colour or that range
constexpr float SHORTEST_RANGE = 0.5f;
constexpr LightIntervalInfo UNUSED_KEY = {-1, {}, -1, {-1, -1, -1}};

LightIntervalInfo Mix(const LightIntervalInfo &from, const LightIntervalInfo &to, float seconds)
{
	// Animate passes neighbouring keys with from.fTime < seconds <= to.fTime, so the divisor is
	// above zero. Keys at 0 and 2 give a share of 0.25 at 0.5 seconds.
	const float share = (seconds - from.fTime) / (to.fTime - from.fTime);
	LightIntervalInfo key = UNUSED_KEY;
	key.color = LerpColor(from.color, to.color, share);
	// If either key lacks a range, the mix keeps -1 and ShineAs leaves the light's range alone.
	// Attenuation works the same way.
	if (from.fRange >= 0 && to.fRange >= 0)
		key.fRange = Lerp(from.fRange, to.fRange, share);
	if (from.vAttenuation.x >= 0 && to.vAttenuation.x >= 0)
		key.vAttenuation = Lerp(from.vAttenuation, to.vAttenuation, share);
	return key;
}
} // namespace

LightNode::LightNode()
{
	m_nClassMask |= NODECLASS_LIGHT;
	m_aIntervals.fill(UNUSED_KEY);
	SetFlag(NODE_ANSWERS_SWEEPS, false);
	SetFlag(NODE_VISIBLE, true);
}

LightNode::~LightNode()
{
	ReleaseProjectedTexture();
	gLightManager->ReleaseLight(this);
}

const char *LightNode::GetTypeName(KRLIGHTTYPE type)
{
	return type == KRLIGHTTYPE_DIRECTIONAL ? "directional" : type == KRLIGHTTYPE_POINT ? "point" : "spot";
}

void LightNode::SetType(KRLIGHTTYPE type)
{
	m_Light.type = type == KRLIGHTTYPE_DIRECTIONAL || type == KRLIGHTTYPE_POINT ? type : KRLIGHTTYPE_SPOT;
	m_Light.diffuse = {0.5f, 0.5f, 0.5f, 0.5f};
	m_Light.range = FIRST_RANGE;
	SetClassName(GetTypeName(m_Light.type));
	FollowPlacement();
	if (type == KRLIGHTTYPE_DIRECTIONAL)
		return SetBSRadius(DIRECTIONAL_RADIUS);

	SetBSRadius(m_Light.range);
	// The quadratic factor is carried over, while the constant one becomes 0.
	SetAttenuation({0, IsSpot() ? SPOT_ATTENUATION : POINT_ATTENUATION, m_Light.attenuation2});
	if (!IsSpot())
		return;
	m_Light.theta = FIRST_THETA;
	m_Light.phi = FIRST_PHI;
	m_Light.falloff = 1;
}

void LightNode::SetRange(float range)
{
	m_Light.range = m_Shadows.fExtend = range;
	if (m_Light.type != KRLIGHTTYPE_DIRECTIONAL)
		SetBSRadius(range);
}

void LightNode::SetAttenuation(KRVECTOR3 factors)
{
	m_Light.attenuation0 = factors.x;
	m_Light.attenuation1 = factors.y;
	m_Light.attenuation2 = factors.z;
}

void LightNode::SetActive(bool active)
{
	m_bActive = active;
	// A start time above zero marks a run that was broken off, and switching on resumes it. The
	// start is kept meanwhile, so the run goes on where the clock now stands, not where it
	// stopped. EndRun zeroes the start, so a finished run is not revived.
	m_bAnimating = active && (m_bAnimating || m_tAnimationStart.GetValue() > 0);
}

bool LightNode::IsAmbientLight() const
{
	return gEnvironment->GetAmbientLight() == this;
}

int32_t LightNode::EnableProjection(const char *texture)
{
	if (IsSpot() && m_Shadows.sProjectedTexture != texture)
	{
		// The old texture's one use is given back before the new one is taken. Asking for the same
		// name again skips both steps.
		ReleaseProjectedTexture();
		m_Shadows.nProjectedTexture = gTextureManager->AcquireTexture(texture);
		m_Shadows.sProjectedTexture = m_Shadows.nProjectedTexture >= 0 ? texture : "";
	}
	m_Shadows.bProjects = IsSpot() && m_Shadows.nProjectedTexture >= 0;
	return !m_Shadows.bProjects;
}

void LightNode::ReleaseProjectedTexture()
{
	if (m_Shadows.nProjectedTexture >= 0 && gTextureManager)
		gTextureManager->ReleaseTexture(m_Shadows.nProjectedTexture);
}

void LightNode::SetTransform(const KRMATRIX &world, bool movePhysics)
{
	BoneNode::SetTransform(world, movePhysics);
	FollowPlacement();
}

void LightNode::FollowPlacement()
{
	const float weight = m_World.m[3][3];
	// The position is divided by the matrix's homogeneous weight, unless that is zero.
	m_Light.position = weight != 0 ? GetPos() / weight : GetPos();
	m_Light.direction = Normalized(TransformDirection(OWN_DIRECTION, m_World));
}

int32_t LightNode::Refresh(KRAbsoluteTime now)
{
	const int32_t result = BoneNode::Refresh(now);
	if (m_bAnimating)
	{
		if (m_tAnimationStart.GetValue() == 0)
			m_tAnimationStart = now;
		// Milliseconds become seconds only after the subtraction, so a large clock value costs no
		// precision.
		Animate(static_cast<float>((now - m_tAnimationStart).GetValue()) / 1000);
	}
	FollowPlacement();
	// An animation or a script may have changed the range without touching the sphere.
	if (m_Light.type != KRLIGHTTYPE_DIRECTIONAL)
		SetBSRadius(m_Light.range);
	return result;
}

std::optional<TRIANGLE_COLLISION_DATA> LightNode::SphereIntersectsNode(const Sweep &sweep)
{
	if (!(sweep.mask & GetSphereIntersectFlags()))
		return {};
	// A sweep meets a small sphere around the lamp, not the whole reach of its light.
	return SweepOwnSphere(sweep, PICKING_RADIUS);
}

// ---- The animation

void LightNode::StartAnimation(int32_t loops)
{
	// Any negative count means for ever. A count of 0 still plays one run, since EndRun looks at
	// it only afterwards.
	m_nLoopsLeft = std::max(loops, FOR_EVER);
	m_bAnimating = true;
	m_tAnimationStart = {};
}

void LightNode::Animate(float seconds)
{
	const auto first = m_aIntervals.begin();
	// The first key may stand at 0, but a later one at or below 0 ends the list. Times have to
	// rise from key to key for the search below to find the right pair.
	const auto end = std::find_if(first + 1, m_aIntervals.end(), [](const auto &key) { return key.fTime <= 0; });
	const auto next = std::find_if(first, end, [&](const auto &key) { return key.fTime >= seconds; });
	if (next == first || first->fTime < 0)
		ShineAs(*first);
	else if (next != end)
		ShineAs(Mix(next[-1], *next, seconds));
	else
	{
		// A lone key was already shown at second 0, so it is not applied again here.
		if (end - 1 != first)
			ShineAs(end[-1]);
		EndRun();
	}

	// This changes m_bActive without SetActive, so a light that goes dark between two keys keeps
	// animating and can come back.
	const auto [red, green, blue, alpha] = m_Light.diffuse;
	m_bActive = std::max({red, green, blue, alpha}) >= DARK && m_Light.range >= SHORTEST_RANGE;
}

void LightNode::ShineAs(const LightIntervalInfo &key)
{
	m_Light.diffuse = key.color;
	if (key.fRange >= 0)
		m_Light.range = key.fRange;
	if (key.vAttenuation.x >= 0)
		SetAttenuation(key.vAttenuation);
}

void LightNode::EndRun()
{
	// Subtracts 1 from a positive count and 0 otherwise, so -1 stays and runs for ever. The zeroed
	// clock makes the next refresh begin the next run at second 0.
	m_nLoopsLeft -= m_nLoopsLeft > 0;
	m_bAnimating = m_nLoopsLeft != 0;
	m_tAnimationStart = {};
}
