/*
 * Makes the models that the mesh tests load, as files in memory: a puppet with skeleton, bone list
 * and slot list, a plate of two halves, and a sleeve that is skinned to the puppet. The clips are
 * sampled from GetMovement, so a test can work out any pose from the same formula and compare.
 * PutModels only stores the files; the caller starts the managers that read them.
 */
#include "engine/mesh/tests/Puppet.h"

#include "engine/foundation/KRMath.h"

namespace Puppet
{

// The numbers must follow the enum Bone. The joint "twist" is left out here, and "float" has no
// joint of its own. The two bends, 0.4 and 0.6, add up to 1, so that the chest gets the whole turn
// of the aim.
const char *const COB = R"(# a puppet
bone 0 bip01_pelvis legs 5 5 5 0 0 0
bone 1 thigh legs
bone 2 spine torso bend 0.4
bone 3 chest torso 6 4 8 0 0 2 bend 0.6
bone 4 arm torso
bone 5 forearm torso
bone 6 hand torso
bone 7 head torso 4 4 4 0 0 3 head 1
bone 8 float ground
bone 9 jaw face
)";

// Times of events are in seconds, and speeds in units a second. Slot 49 names a clip that
// MakeSkeleton doesn't make and lists its events out of order; slots 33 and 208 share one clip.
const char *const SEQ = R"(0 idle loop
33 walk loop move 0 -60 0 0.25 foot(1) 0.75 foot(2)
37 run loop move 0 -150 0
49 lost once 0.9 late 0.35 equi
50 kick once
52 reload once 0 begin 0.5 half(2,rifle) 1.5 relo
208 walk loop move 0 0 40 0 rung
face 5 idle
idle 1 base kick transition run
idle 2 base kick
)";

// The letters of the names shift the phase, so that clips and joints differ; neither name may be
// empty. A cycle takes 1 s and turns by at most 0.3 radians. Only a joint without a parent also
// changes its position.
KRMATRIX GetMovement(const std::string &clip, const GltfJoint &joint, float seconds)
{
	const float phase = float(clip[0] + clip[1] * 3 + joint.name.back()) + 2 * PI * seconds;
	const KRVECTOR3 axis = Normalized({1, float(joint.name.size() % 3), float(clip.size() % 2)});
	KRMATRIX matrix;
	MatRotationAxis(&matrix, axis, 0.3f * std::sin(phase));
	matrix.SetPos(joint.position + (joint.parent < 0 ? KRVECTOR3{1, 0, 2} * std::cos(phase) : KRVECTOR3{}));
	return matrix;
}

static GltfClip MakeClip(const std::vector<GltfJoint> &joints, const char *name, int intervals)
{
	GltfClip clip{name, {}};
	for (const GltfJoint &joint : joints)
	{
		GltfTrack track{int32_t(clip.tracks.size()), {}, {}};
		// Both ends get a key: 30 intervals make 31 keys and 1 s, 6 make 7 keys and 0.2 s.
		for (int key = 0; key <= intervals; ++key)
		{
			const KRMATRIX matrix = GetMovement(name, joint, float(key) / 30);
			track.positions.times.push_back(float(key) / 30);
			track.positions.values.push_back(matrix.GetPos());
			QuatRotationMatrix(&track.rotations.values.emplace_back(), &matrix);
		}
		track.rotations.times = track.positions.times;
		clip.tracks.push_back(track);
	}
	return clip;
}

GltfFile MakeSkeleton()
{
	GltfFile file;
	// The second value is the index of the parent, which stands earlier in the list. Because of
	// "twist", joint numbers from the chest on are not bone numbers.
	file.joints = {{"Rig.Bip01_Pelvis", -1, {0, 0, 35}, {}},
	               {"thigh", 0, {4, 0, -2}, {}},
	               {"spine", 0, {0, 0, 5}, {}},
	               {"twist", 2, {0, 0, 3}, {}},
	               {"chest", 3, {0, 0, 5}, {}},
	               {"arm", 4, {-8, 0, 5}, {}},
	               {"forearm", 5, {0, 2, -10}, {}},
	               {"hand", 6, {0, -2, -10}, {}},
	               {"head", 4, {0, 0, 12}, {}},
	               {"jaw", 8, {0, -2, 0}, {}}};
	for (const auto &[name, intervals] :
	     {std::pair{"idle", 30}, {"walk", 30}, {"run", 15}, {"kick", 6}, {"reload", 30}})
		file.clips.push_back(MakeClip(file.joints, name, intervals));
	return file;
}

} // namespace Puppet

GltfFile MakePlate(const char *leftMaterial, const char *rightMaterial)
{
	GltfFile file;
	for (float x : {-1.0f, 0.0f})
	{
		GltfPrimitive &half = file.primitives.emplace_back();
		half.material = x < 0 ? leftMaterial : rightMaterial;
		half.positions = {{x, -1, 0}, {x + 1, -1, 0}, {x + 1, 1, 0}, {x, 1, 0}};
		half.indices = {0, 1, 2, 0, 2, 3};
	}
	return file;
}

void PutModels(RenderAssets &assets)
{
	assets.Put("wtx", "red", MakePlainTexture({200, 0, 0, 255}));
	assets.Put("wtx", "green", MakePlainTexture({0, 200, 0, 255}));
	for (const std::string name : {"red", "green"})
		assets.Put("mtl", name, "Material 1\r\nOneTex\r\nselfillum 1\r\ndiffusemap 0 " + name + "\r\n");
	assets.Put("msb", "plate", MakePlate("red", "green").Write());

	assets.Put("skm", "puppet", Puppet::MakeSkeleton().Write());
	assets.Put("cob", "puppet", Puppet::COB);
	assets.Put("seq", "puppet", Puppet::SEQ);

	// Its joints are its own, in another order: a ring around the hand, and one that is half the head's.
	GltfFile sleeve = MakePlate("red", "green");
	// The places are those of the puppet at rest: the hand's -8, 0, 33 is the sum of the offsets
	// from the pelvis down to it.
	sleeve.joints = {{"head", -1, {0, 0, 60}, {}}, {"hand", -1, {-8, 0, 33}, {}}, {"ring", 1, {1, 1, 1}, {}}};
	for (GltfPrimitive &half : sleeve.primitives)
	{
		for (KRVECTOR3 &position : half.positions)
			position += {-8, 0, 33};
		half.influences.assign(4, {{2}, {1}});
	}
	// Half of this corner's weight is on the hand, joint 1 of the sleeve, and half on the head,
	// joint 0. The other corners hang on the ring, which the puppet lacks and which must follow
	// its parent, the hand.
	sleeve.primitives[1].influences[2] = {{1, 0}, {0.5f, 0.5f}};
	assets.Put("msb", "sleeve", sleeve.Write());
}
