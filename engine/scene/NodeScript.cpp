/*
 * Answers script commands and variable lookups for a node. HandleCommand wraps the raw arguments,
 * deals with two words itself and leaves the others to the WORDS table, whose entries pair a word
 * and a rule for the number of arguments with a function. The functions above the table turn
 * arguments into calls on the node, and those that need another node look it up through FindNode.
 * GetConsoleVariable hands out the addresses of a few of the node's fields.
 */
#include "engine/scene/Node.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"
#include "engine/script/Commander.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr float HIGHEST_ABOVE_GROUND = 100; // for "inworld"
constexpr KRVECTOR3 REPLICA_OFFSET = {50, 50, 0};
constexpr int32_t MOST_REPLICAS = 1000; // a slip of the finger must not hang the game

// Reports an unknown name itself, so that callers need only skip their work on null.
Node *FindNode(Arguments in)
{
	Node *node = gEnvironment->GetLevel().GetNode(in.Text(0).c_str());
	if (!node)
		gCommander->ReportNobody(in.Text(0));
	return node;
}

// How a node sits on its carrier: x, y, z, then whether it turns with it, then three angles, as far as they are given.
struct Seat
{
	Seat(Arguments in, int32_t first)
	{
		const int32_t given = in.Count() - first;
		// Other counts leave the defaults standing as a whole. "attach" with a name and x, y, z
		// has four arguments, of which three remain after the first; with five remaining, none of
		// them would be used.
		if (given != 3 && given != 4 && given != 7)
			return;
		offset = in.Vector(first);
		orient = in.Boolean(first + 3, true);
		angles = in.Vector(first + 4);
	}

	KRVECTOR3 offset, angles;
	bool orient = true;
};

void Attach(Node &node, Arguments in)
{
	// Harmless without arguments: 0 - 1 gives -1, which is none of the accepted counts, so nothing
	// is read.
	const Seat seat(in, 1);
	if (in.Count() == 0)
		node.Attach(nullptr);
	else if (Node *carrier = FindNode(in))
		node.Attach(carrier, seat.offset, seat.orient, seat.angles);
}

void AttachToBone(Node &node, Arguments in)
{
	// No arguments means letting go, as with "attach".
	if (in.Count() == 0)
		return node.AttachToBone(nullptr, Attachment::NO_BONE);
	Node *carrier = FindNode(in);
	// An unknown carrier and an unknown bone both end as NO_BONE, and the node then keeps the
	// attachment it has.
	const int32_t bone = carrier ? carrier->FindBoneIDByName(in.Text(1).c_str()) : Attachment::NO_BONE;
	// The seat starts at argument 2, behind the names of the carrier and the bone.
	if (const Seat seat(in, 2); bone != Attachment::NO_BONE)
		node.AttachToBone(carrier, bone, seat.offset, seat.orient, seat.angles);
}

void Duplicate(Node &node, Arguments in)
{
	// The name takes argument 0, so a full offset needs four arguments; with fewer, Duplicate gets
	// a null offset.
	const KRVECTOR3 offset = in.Vector(1);
	node.Duplicate(in.Text(0).c_str(), in.Count() >= 4 ? &offset : nullptr, nullptr);
}

void Replicate(Node &node, Arguments in)
{
	const KRVECTOR3 offset = in.Count() >= 4 ? in.Vector(1) : REPLICA_OFFSET;
	Node *latest = &node;
	// Each copy is made from the one before, not from the first node, so the offset is applied
	// anew at every step. A count of 5000 is cut to 1000, zero or less makes no copy, and a null
	// from Duplicate ends the chain.
	for (int32_t left = std::min(in.Integer(0), MOST_REPLICAS); left > 0 && latest; --left)
		latest = latest->Duplicate(nullptr, &offset, nullptr);
}

void GoTo(Node &node, Arguments in)
{
	if (const Node *goal = FindNode(in))
	{
		// The node takes over the goal's whole matrix, its turn included, and then its scene, so
		// that place and scene agree.
		node.Place(goal->GetTransform());
		node.SetScene(goal->GetScene());
	}
}

int32_t TellIfOutsideWorld(Node &node, Arguments)
{
	if (!node.IsInsideWorld(HIGHEST_ABOVE_GROUND))
		Commander::StaticPostNewDebugLine((std::string(node.GetName()) + " is not in the world.\n").c_str());
	// The answer is the same inside and outside the world; only the printed line tells them apart.
	return gCommander->RefuseQuietly();
}

void SetColor(Node &node, Arguments in)
{
	// A missing fourth number counts as an alpha of 1.
	node.SetMaterialColor({in.Number(0), in.Number(1), in.Number(2), in.Number(3, 1)});
}

void SetMatrix(Node &node, Arguments in)
{
	// Twelve numbers make four rows of three: arguments 0 to 8 are the three axes, 9 to 11 the
	// position.
	node.SetTransform(MatrixFromRows(in.Vector(0), in.Vector(3), in.Vector(6), in.Vector(9)));
}

// The field is a template argument, so one function serves both ambient words. The colour belongs
// to the scene and so changes for every node in it; a node without a scene changes nothing.
template <KRVECTOR4 SceneLook::*AMBIENT>
void SetSceneAmbient(Node &node, Arguments in)
{
	if (KRSceneContainer *scene = node.GetScene())
		scene->m_Look.*AMBIENT = {in.Number(0), in.Number(1), in.Number(2), 0};
}

template <uint32_t SWEEP>
void StopAnswering(Node &node, Arguments)
{
	// Clears the bits of SWEEP and keeps the others: flags of 0x7 without 0x2 become 0x5.
	node.SetSphereIntersectFlags(node.GetSphereIntersectFlags() & ~SWEEP);
}

void MoveToScene(Node &node, Arguments in)
{
	// An unknown scene name leaves the node where it is, without a report from here.
	if (KRSceneContainer *scene = gEnvironment->GetLevel().GetScene(in.Text(0).c_str()))
		node.SetScene(scene);
}

void SetOriginator(Node &node, Arguments in)
{
	if (Node *originator = FindNode(in))
		node.SetOriginatingNode(originator);
}

void Toggle(Node &node, NodeFlag flag)
{
	node.SetFlag(flag, !node.HasFlag(flag));
}

// Where a word stands twice, the entry with the stricter count must come first and pass on what
// does not fit. "visible" alone toggles, while "visible" with an argument falls through to the
// second entry and sets the flag. With "pause" it is the other way round: one argument sets, and
// only 1 pauses; any other count toggles.
constexpr Word<Node> WORDS[] = {
    {Whole("attach"), ANY, CALL<Attach>},
    {Whole("attachtobone"), ANY, CALL<AttachToBone>},
    {"detach", ANY, [](Node &node, Arguments) { node.Attach(nullptr); }},
    {"delete", ANY, [](Node &node, Arguments) { node.MarkForDeletion(); }},
    {"duplicate", ANY, CALL<Duplicate>},
    {"replicate", AtLeast(1), CALL<Replicate>},

    {"goto", AtLeast(1), CALL<GoTo>},
    {"move", AtLeast(3), [](Node &node, Arguments in) { node.Move(in.Vector(0)); }},
    {"offset", AtLeast(3), [](Node &node, Arguments in) { node.Move(in.Vector(0)); }},
    {"pos", AtLeast(3), [](Node &node, Arguments in) { node.SetPos(in.Vector(0)); }},
    {"setmatrix", AtLeast(12), CALL<SetMatrix>},
    {Whole("setocttree"), AtLeast(1), CALL<MoveToScene>},
    {"inworld", Exactly(0, REFUSE), CALL<TellIfOutsideWorld>},
    {Whole("stayincamerascene"), Exactly(0, PASS_ON),
     [](Node &node, Arguments) { Toggle(node, NODE_STAYS_IN_CAMERA_SCENE); }},
    {Whole("stayincamerascene"), ANY,
     [](Node &node, Arguments in) { node.SetFlag(NODE_STAYS_IN_CAMERA_SCENE, in.Boolean(0)); }},

    {"pause", Exactly(1, PASS_ON), [](Node &node, Arguments in) { node.PauseNode(in.Number(0) == 1); }},
    {"pause", ANY, [](Node &node, Arguments) { node.PauseNode(!node.HasFlag(NODE_PAUSED)); }},
    {"visible", Exactly(0, PASS_ON), [](Node &node, Arguments) { Toggle(node, NODE_VISIBLE); }},
    {"visible", ANY, [](Node &node, Arguments in) { node.SetVisible(in.Boolean(0)); }},
    {"shadow", Exactly(1, PASS_ON), [](Node &node, Arguments in) { node.SetCastShadow(in.Boolean(0)); }},
    {"shadow", ANY, [](Node &node, Arguments) { node.SetCastShadow(!node.HasFlag(NODE_CASTS_SHADOW)); }},
    {"matcolor", {3, 4, IGNORE}, CALL<SetColor>},
    {Whole("setnodeambient"), Exactly(3, REFUSE), CALL<SetSceneAmbient<&SceneLook::vNodeAmbient>>},
    {Whole("setzoneambient"), Exactly(3, REFUSE), CALL<SetSceneAmbient<&SceneLook::vZoneAmbient>>},

    {Whole("setnonshootable"), ANY, CALL<StopAnswering<SWEEP_SHOOTABLE>>},
    {Whole("setnoncollideable"), ANY, CALL<StopAnswering<SWEEP_COLLIDEABLE>>},
    {Whole("setsphereintersectflags"), Exactly(1, REFUSE),
     [](Node &node, Arguments in) { node.SetSphereIntersectFlags(in.Unsigned(0)); }},

    {"ssave", ANY, [](Node &node, Arguments) { node.SnapshotSave(true); }},
    {"help", ANY, NO_EFFECT},
    {"list", ANY, NO_EFFECT},
    {"octa", ANY, NO_EFFECT},
    {"size", ANY, NO_EFFECT},
};
} // namespace

int32_t Node::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	const Arguments in(arguments, count, result);
	// Goes to the commander before the table is asked, with the same arguments.
	if (FourCC(word) == FourCC("runt"))
		return in.PassTo(*gCommander, word);
	// The first test is a cheap one on four characters; strstr then accepts longer words that
	// contain "setorig".
	if (FourCC(word) == FourCC("seto") && std::strstr(word, "setorig"))
	{
		SetOriginator(*this, in);
		return HANDLED;
	}
	// An empty result means that no entry has answered, which the caller learns as NOT_HANDLED.
	return RunWord(WORDS, *this, word, in).value_or(NOT_HANDLED);
}

int32_t Node::GetConsoleVariable(const char *name, Variable *variable)
{
	// The position is the fourth row of the world matrix. The addresses are this node's own, so
	// the list is built anew for each call.
	const std::pair<std::string_view, float *> fields[] = {
	    {"x", &m_World.m[3][0]}, {"y", &m_World.m[3][1]}, {"z", &m_World.m[3][2]}, {"radius", &m_fBSRadius}};
	for (const auto &[known, field] : fields)
		if (known == name)
		{
			variable->PointAt(std::string(GetName()) + " " + name, Variable::Float, field);
			return HANDLED;
		}
	return NOT_HANDLED;
}
