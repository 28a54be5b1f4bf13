#pragma once

#include "engine/files/GltfFile.h"

#include "disc/maker/shapes/Description.h"

#include <optional>

constexpr float UNITS_PER_CM = 0.4f;

// From the centimetres of a description, which faces +y, into game units. People face -Y there. What is held or shot
// ("axes=weapon") points along +X and is described around the palm, but hangs on the wrist. What drives or flies
// ("axes=vehicle") points along +X too.
KRMATRIX GetGameAxes(const Clause &heading);
constexpr float WRIST_TO_PALM_CM = 6;

// For each bone of a rig, what carries its flesh from where it was described to where it is now.
using Moves = std::vector<KRMATRIX>;

// A skeleton as it is described: where its joints lie at rest, and what the game must be told about them.
class Rig
{
public:
	struct Bone
	{
		std::string name; // without the rig's prefix; "r_" and "l_" begin those that come in pairs
		std::string half; // "legs", "torso", "face" or "ground"
		int32_t parent = -1;
		KRMATRIX rest;                    // its axes and its joint
		bool hasOwnAxes = false;          // else the model's, also on the left: both wheels of an axle roll one way
		std::optional<KRVECTOR3> towards; // its X always points there; measured from the first bone
		std::vector<float> box;           // from and to along X, depth, width, and how far its middle lies along Y
		float bend = 0, head = 0;
	};

	explicit Rig(const Clause &heading);
	void AddBone(const Clause &bone);
	void AddLeftBones(const Clause &names); // mirrors the right ones

	const Clause &GetHeading() const { return *m_pHeading; }
	const std::string &GetName() const { return m_pHeading->names[0]; }
	bool IsFigure() const { return m_pHeading->Has("figure"); }
	std::string AddPrefix(std::string_view name) const;

	const std::vector<Bone> &GetBones() const { return m_Bones; }
	int32_t Find(std::string_view name) const;            // -1 for none
	int32_t Find(std::string_view name, bool left) const; // one of a pair, or else a single one

	// For the game. The ground bone is a joint only in a mesh, and must be the last so that the others keep their
	// places.
	std::vector<GltfJoint> GetJoints(const Moves &moves, bool withGround = false) const;
	std::string WriteBoneList() const;

private:
	void CheckRoomFor(const std::string &bone, const Clause &clause) const;

	const Clause *m_pHeading;
	KRMATRIX m_GameAxes;
	std::vector<Bone> m_Bones;
};

std::string Decimal(float value); // as short as it can be, to a thousandth
