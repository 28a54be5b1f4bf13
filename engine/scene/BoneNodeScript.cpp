#include "engine/scene/BoneNode.h"

#include "engine/collision/BoundingVolumes.h"
#include "engine/foundation/KRMath.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"

namespace
{
void AddBoundingVolume(BoneNode &node, Arguments in)
{
	if (in.Text(0) != "create")
		return;
	const std::string shape = in.Text(1);
	if (shape == "box" && (in.Count() == 5 || in.Count() == 11))
	{
		KRMATRIX placement = Node::RotationFromDegrees(in.Vector(8));
		placement.SetPos(in.Vector(5));
		node.EnsureBoundingVolumes().AddToTail(BoxBVol{placement, in.Vector(2)});
	}
	else if (shape == "sphere" && in.Count() == 6)
		node.EnsureBoundingVolumes().AddToTail(SphereBVol{in.Vector(2), in.Number(5)});
	else if (shape == "sphere" && in.Count() == 3)
		node.EnsureBoundingVolumes().AddToTail(SphereBVol{{}, in.Number(2)});
}

void Damage(BoneNode &node, Arguments in)
{
	node.TakeDamage(in.Number(0), in.Unsigned(1), node.GetPos(), nullptr, -1, false);
}

void ToggleFloating(BoneNode &node, Arguments)
{
	node.SetFloating(!node.IsFloating());
	if (node.IsFloating())
		node.SetVelocity({});
}

void Focus(BoneNode &node, Arguments in)
{
	node.SetFocusHandler(in.Count() == 1 ? FindAnyHandler(in.Text(0)) : nullptr);
}

int32_t RegisterPhysics(BoneNode &node, Arguments in)
{
	if (in.Text(0) != "rigidbody")
		return NOT_HANDLED;
	node.RegisterPhysics(OBJECT_RIGID_BODY);
	return HANDLED;
}

void TurnTo(BoneNode &node, KRMATRIX rotation)
{
	rotation.SetPos(node.GetPos());
	node.SetTransform(rotation);
}

void Rotate(BoneNode &node, Arguments in)
{
	KRMATRIX turn;
	MatRotationYawPitchRollRH(&turn, Radians(in.Number(0)), Radians(in.Number(1)), Radians(in.Number(2)));
	TurnTo(node, node.GetTransform() * turn);
	node.RequestRefresh();
}

void SetPhysicsState(BoneNode &node, Arguments in)
{
	if (!node.HasPhysics())
		return;
	node.SetPos(in.Vector(0));
	node.SetLinearVelocity(in.Vector(3));
	node.SetAngularVelocity(in.Vector(6));
}

void SetVelocity(BoneNode &node, Arguments in)
{
	if (in.Count() != 3 && in.Count() != 6)
		return;
	node.SetLinearVelocity(in.Vector(0));
	node.SetVelocity(in.Vector(0));
	if (in.Count() == 6)
		node.SetAngularVelocity(in.Vector(3));
}

// These two act, and still answer as if the word were unknown.
int32_t SetTimeScale(BoneNode &node, Arguments in)
{
	node.SetTimeScale(in.Number(0));
	return gCommander->RefuseQuietly();
}

int32_t UnregisterPhysics(BoneNode &node, Arguments)
{
	node.UnregisterPhysics();
	return gCommander->RefuseQuietly();
}

constexpr Word<BoneNode> BONE_WORDS[] = {
    {"rot", Exactly(3), CALL<Rotate>},
    {Whole("setrot"), Exactly(3),
     [](auto &node, Arguments in) { TurnTo(node, Node::RotationFromDegrees(in.Vector(0))); }},
    {Whole("setradius"), Exactly(1), [](auto &node, Arguments in) { node.SetBSRadius(in.Number(0)); }},
    {Whole("settimescale"), Exactly(1, REFUSE), CALL<SetTimeScale>},
    {Whole("damage"), {1, 2, IGNORE}, CALL<Damage>},
    {"focus", ANY, CALL<Focus>},
    {"bvol", ANY, CALL<AddBoundingVolume>},

    {"float", Exactly(1, PASS_ON), [](auto &node, Arguments in) { node.SetFloating(in.Boolean(0)); }},
    {"float", ANY, CALL<ToggleFloating>},
    {"gravity", Exactly(3), [](auto &node, Arguments in) { node.SetAcceleration(in.Vector(0)); }},
    {"velocity", Exactly(3), [](auto &node, Arguments in) { node.AddVelocity(in.Vector(0)); }},
    {Whole("setvelocity"), ANY, CALL<SetVelocity>},
    {Whole("setlinearvelocity"), Exactly(3), [](auto &node, Arguments in) { node.SetLinearVelocity(in.Vector(0)); }},
    {Whole("setangularvelocity"), Exactly(3), [](auto &node, Arguments in) { node.SetAngularVelocity(in.Vector(0)); }},

    {Whole("initphysics"), Exactly(0), [](auto &node, Arguments) { node.InitializePhysicsProperties(); }},
    {Whole("addphysbvol"), Exactly(4),
     [](auto &node, Arguments in) { node.AddPhysicsSphere(in.Vector(0), in.Number(3)); }},
    {Whole("setphysicsdamping"), Exactly(1), [](auto &node, Arguments in) { node.SetPhysicsDamping(in.Number(0)); }},
    {Whole("setphysicsdeletetime"), Exactly(1),
     [](auto &node, Arguments in) { node.SetPhysicsDeleteTime(in.Number(0)); }},
    {Whole("setphysicsmass"), Exactly(1), [](auto &node, Arguments in) { node.SetPhysicsMass(in.Number(0)); }},
    {Whole("setphysicsradius"), Exactly(1), [](auto &node, Arguments in) { node.SetPhysicsRadius(in.Number(0)); }},
    {Whole("setphysicsraycaster"), Exactly(1),
     [](auto &node, Arguments in) { node.SetPhysicsRayCaster(in.Number(0) == 1); }},
    {Whole("setphysicsstate"), Exactly(9), CALL<SetPhysicsState>},
    {Whole("registerphysics"), Exactly(1), CALL<RegisterPhysics>},
    {"unregisterphysics", ANY, CALL<UnregisterPhysics>},
    {"start", Exactly(0, REFUSE), [](auto &node, Arguments) { node.StartPhysicsSimulation(); }},
    {"ragdoll", ANY, [](auto &node, Arguments) { gPhysicsManager->RegisterRagDollHardCode(node); }},

    {"getposition", ANY, NO_EFFECT},
    {"sequence", ANY, NO_EFFECT},
};
} // namespace

int32_t BoneNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	if (const auto answer = RunWord(BONE_WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Node::HandleCommand(word, arguments, count, result);
}
