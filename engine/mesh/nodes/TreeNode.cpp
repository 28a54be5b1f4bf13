/*
 * Joins a trunk mesh, which alone gives the tree its box and its collisions, with a crown that is
 * only drawn. Script words load both and set the leaf values; FinishLoading then registers the
 * trunk with the physics. At each drawing of the crown, the leaf values and the present wave
 * angles go into vertex shader registers, and the crown reads them back from there to place its
 * leaves.
 */
#include "engine/mesh/nodes/TreeNode.h"

#include "engine/collision/OBBTree.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/nodes/TreeTopMesh.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/VertexShaderManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
constexpr float WAVE_PERIOD = 600;          // seconds; a float stays exact that long
constexpr float WAVE_RADIANS = 3.14f / 180; // of a degree
} // namespace

// With these defaults the leaves keep their modelled size, and their sway has no practical limit.
TreeNode::TreeNode() : m_fLeafScale(TreeTopMesh::MODELLED_SCALE), m_fSwayMax(FLT_MAX)
{
	m_nClassMask |= NODECLASS_TREE;
	SetFlag(NODE_VISIBLE, true);
	SetSphereIntersectFlags(SWEEP_COLLIDEABLE | SWEEP_PICKABLE);
}

TreeNode::~TreeNode()
{
	BoneNode::UnregisterPhysics();
}

void TreeNode::LoadTrunk(const char *mesh)
{
	// The old trunk must still be there while the physics lets go of it; FinishLoading registers
	// the new one.
	UnregisterPhysics();
	m_pTrunk = MeshRef(mesh);
	// The radius only grows here and in LoadTop, so trunk and crown can be loaded in either order.
	if (m_pTrunk)
		SetBSRadius(std::max(GetBSRadius(), m_pTrunk->GetBoundingRadius()));
}

void TreeNode::LoadTop(const char *mesh)
{
	const MeshRef crown(mesh);
	m_pTop = crown ? std::make_unique<TreeTopMesh>(crown) : nullptr;
	if (crown)
		SetBSRadius(std::max(GetBSRadius(), crown->GetBoundingRadius()));
}

void TreeNode::FinishLoading()
{
	if (m_pTrunk && gPhysicsManager) // the tools that build levels have none
		RegisterPhysics(OBJECT_STATIC);
}

// ---- Drawing

void TreeNode::SetLeafVSConstants(const BaseCameraNode &camera) const
{
	const float time = static_cast<float>(gTimeManager->GetGameTime().Mod(WAVE_PERIOD).GetValue()) / 1000;
	// Wave 0 has base -90 and maximum 45 by default, so it swings between -135 and -45 degrees;
	// the result is in radians.
	const auto angle = [&](size_t i)
	{ return WAVE_RADIANS * (m_aWaves[i].fBaseAngle + m_aWaves[i].fMaxAngle * std::sin(time * m_aWaves[i].fSpeed)); };
	const float gust = time + GetPos().x; // so that no two trees lean alike

	VertexShaderManager &registers = *gVertexShaderManager;
	registers.SetVertexShaderSinCosConstants(LEAF_REGISTER_SERIES);
	// TreeTopMesh::PlaceLeaves reads the angle of wave i from the fourth number of register
	// LEAF_REGISTER_FIRST_WAVE - i, so the angles must stay in these places; that of wave 3
	// travels with the wind. The wind is a sine and cosine pair, so it keeps length 1 and turns
	// round as time passes.
	registers.SetVertexShaderConstant4Floats(LEAF_REGISTER_WIND, std::sin(gust), std::cos(gust), 0, angle(3));
	registers.SetVertexShaderConstant4Floats(LEAF_REGISTER_FIRST_WAVE - 2, time, 0, 0, angle(2));
	registers.SetVertexShaderConstant4Floats(LEAF_REGISTER_FIRST_WAVE - 1, 0, 1, 2, angle(1));
	registers.SetVertexShaderConstant4Floats(LEAF_REGISTER_FIRST_WAVE, 1, 0, 0, angle(0));
	// The start is negated so that the crown can simply add it to a leaf's height.
	registers.SetVertexShaderConstant4Floats(LEAF_REGISTER_SWAY, m_fLeafScale, m_fSwayFalloff, -m_fSwayStart,
	                                         m_fSwayMax);
	uint32_t next = LEAF_REGISTER_CORNERS;
	for (const KRVECTOR2 corner : {KRVECTOR2{-1, 1}, {1, 1}, {1, -1}, {-1, -1}})
		registers.SetVertexShaderConstant4Floats(next++, corner.x, corner.y, 0, 1);
	// Taken at the origin, since only its rotation matters: PlaceLeaves sets the position of each
	// leaf itself.
	registers.SetVertexShaderConstantMatrixTranspose(LEAF_REGISTER_BILLBOARD, camera.GetBillboard({}));
}

void TreeNode::RenderGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time)
{
	if (m_pTop && IsVisible())
	{
		const KRVECTOR4 ambient = gKRRenderer->GetCurrentAmbient();
		const KRVECTOR3 glow = m_vSelfIllumination;
		// Has to precede the crown's Render, which reads these registers.
		SetLeafVSConstants(*camera);
		gKRRenderer->SetCurrentAmbient({ambient.x + glow.x, ambient.y + glow.y, ambient.z + glow.z, ambient.w});
		m_pTop->Render(m_World, m_TopMaterial.Get(), pass, time);
		// Put back so that the crown's glow does not reach the trunk or what is drawn later.
		gKRRenderer->SetCurrentAmbient(ambient);
	}
	if (m_pTrunk)
		m_pTrunk->Render(m_TrunkMaterial.Get(), pass, time);
	BoneNode::RenderGeometry(camera, pass, time);
}

// ---- Its shape

KRVECTOR3 TreeNode::GetAABBCenter() const
{
	return m_pTrunk ? m_pTrunk->GetAABBCenter() : KRVECTOR3{};
}

float TreeNode::GetAABBRadius() const
{
	return m_pTrunk ? m_pTrunk->GetAABBRadius() : 0;
}

OBBTree *TreeNode::GetOBBTree()
{
	return m_pTrunk ? m_pTrunk->GetOBBTree() : nullptr;
}

std::optional<TRIANGLE_COLLISION_DATA> TreeNode::SphereIntersectsNode(const Sweep &sweep)
{
	// The cheap tests come first: only a sweep that meets the bounding sphere goes on to the
	// trunk's OBB tree. The trunk is tested before GetOBBTree is used, because that gives null
	// without one.
	if (!(sweep.mask & GetSphereIntersectFlags()) || !m_pTrunk ||
	    !CapsuleIntersectsSphere(sweep, GetPos(), GetBSRadius()))
		return {};
	return AsHit(GetOBBTree()->SphereIntersectsOBBTree(sweep, m_World));
}

CollisionResponse TreeNode::HandleCollision(Node *, const TRIANGLE_COLLISION_DATA &, float *)
{
	return IsRigidBody() ? RESPONSE_BOUNCE : RESPONSE_NOTHING_MORE;
}

// ---- Scripts

void TreeNode::SetWave(int32_t index, float Wave::*field, float value)
{
	// The index comes from scripts; only waves 0 to 3 exist, and any other index is ignored.
	if (index >= 0 && index < std::ssize(m_aWaves))
		m_aWaves[index].*field = value;
}

int32_t TreeNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// The three shimmy words share SetWave and differ only in the field they pass:
	// "setshimmymaxangle" with 2 and 30 lets wave 2 swing 30 degrees to either side of its base.
	static constexpr Word<TreeNode> WORDS[] = {
	    {Whole("loadtrunkmesh"), Exactly(1, PASS_ON),
	     [](auto &tree, Arguments in) { tree.LoadTrunk(in.Text(0).c_str()); }},
	    {Whole("loadtopmesh"), Exactly(2, PASS_ON), [](auto &tree, Arguments in) { tree.LoadTop(in.Text(0).c_str()); }},
	    {Whole("loadtrunkmaterial"), Exactly(1, PASS_ON),
	     [](auto &tree, Arguments in) { tree.m_TrunkMaterial = MaterialRef(in.Text(0).c_str()); }},
	    {Whole("loadtopmaterial"), Exactly(1, PASS_ON),
	     [](auto &tree, Arguments in) { tree.m_TopMaterial = MaterialRef(in.Text(0).c_str()); }},
	    {Whole("selfillum"), Exactly(3), [](auto &tree, Arguments in) { tree.m_vSelfIllumination = in.Vector(0); }},
	    {Whole("setleafscale"), Exactly(1), [](auto &tree, Arguments in) { tree.m_fLeafScale = in.Number(0); }},
	    {Whole("setswaystart"), Exactly(1), [](auto &tree, Arguments in) { tree.m_fSwayStart = in.Number(0); }},
	    {Whole("setswayfalloff"), Exactly(1), [](auto &tree, Arguments in) { tree.m_fSwayFalloff = in.Number(0); }},
	    {Whole("setswaymax"), Exactly(1), [](auto &tree, Arguments in) { tree.m_fSwayMax = in.Number(0); }},
	    {Whole("setshimmymaxangle"), Exactly(2),
	     [](auto &tree, Arguments in) { tree.SetWave(in.Integer(0), &Wave::fMaxAngle, in.Number(1)); }},
	    {Whole("setshimmybaseangle"), Exactly(2),
	     [](auto &tree, Arguments in) { tree.SetWave(in.Integer(0), &Wave::fBaseAngle, in.Number(1)); }},
	    {Whole("setshimmyspeed"), Exactly(2),
	     [](auto &tree, Arguments in) { tree.SetWave(in.Integer(0), &Wave::fSpeed, in.Number(1)); }},
	    // The leaves are part of the crown's mesh.
	    {Whole("loadleafmesh"), Exactly(1, PASS_ON), NO_EFFECT},
	    {Whole("loadleafmaterial"), Exactly(1, PASS_ON), NO_EFFECT},
	    {Whole("setleafdimensions"), ANY, NO_EFFECT},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}
