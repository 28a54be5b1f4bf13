/*
 * Turns the text that describes a vehicle into a VehicleFile. Read takes the lines one by one, and
 * a section's header hands the reader to a table that pairs keys with small functions, which take
 * the words they need and write straight into the struct. Most of these functions come from
 * templates over member pointers or setters, so a plain field needs only a line in its table. The
 * defaults stand in the structs, and a later line with the same key overrides an earlier one.
 * Words for wheels and mount types are looked up in fixed lists.
 */
#include "game/vehicles/VehicleFile.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundInfo.h"
#include "engine/files/FileKeys.h"

namespace
{
constexpr float MILE_AN_HOUR = 17.886f; // units a second

// The place of the word in the list is cast to the result, so a list has to keep the order of its
// enum. An unknown word is reported by Reject and gives the caller's own value for none.
template <class Number, size_t COUNT>
Number FindAmong(const std::string_view (&names)[COUNT], TextReader &text, Number none)
{
	const std::string name = text.FindName();
	const auto found = std::ranges::find(names, name);
	if (found != std::end(names))
		return Number(found - names);
	text.Reject(name);
	return none;
}

WheelType FindWheel(TextReader &text)
{
	// In the order of WheelType: "right_rear" is the fourth name and gives WheelType(3).
	constexpr std::string_view NAMES[] = {"left_front",     "right_front",     "left_rear",     "right_rear",
	                                      "left_mid_front", "right_mid_front", "left_mid_rear", "right_mid_rear"};
	return FindAmong(NAMES, text, WHEEL_NONE);
}

// A line that has lost its number leaves the default.
void ReadNumber(float &value, TextReader &text)
{
	value = text.FindNumber(value);
}

// The default passes through float, which holds whole numbers exactly up to 16777216.
void ReadNumber(int32_t &value, TextReader &text)
{
	value = ToSInt32(text.FindNumber(static_cast<float>(value)));
}

// The field is fixed at compile time, so the lambda captures nothing and can stand in a constexpr
// table. Its type, float or int32_t, picks the ReadNumber that is called.
template <auto FIELD>
constexpr auto NUMBER = [](auto &target, TextReader &text) { ReadNumber(target.*FIELD, text); };

// The old name isn't handed over as a default: whatever FindName gives replaces it.
template <auto FIELD>
constexpr auto NAME = [](auto &target, TextReader &text) { target.*FIELD = text.FindName(); };

// ---- [specs]

template <auto FIELD>
constexpr auto OF_CHASSIS = [](VehicleFile &file, TextReader &text)
{ ReadNumber(file.dynamics.m_Chassis.*FIELD, text); };

// Reads a wheel and then its number. NAN as the default tells a missing number from a real one
// such as 0, and then the setter isn't called.
template <auto SETTER>
constexpr auto OF_WHEEL = [](VehicleFile &file, TextReader &text)
{
	const WheelType wheel = FindWheel(text);
	if (wheel == WHEEL_NONE)
		return;
	if (const float value = text.FindNumber(NAN); !std::isnan(value))
		(file.dynamics.*SETTER)(wheel, value);
};

template <auto SETTER>
constexpr auto LINK = [](VehicleFile &file, TextReader &text)
{
	// Declarators are evaluated from left to right, so the first word is the wheel that gets the
	// link and the second the one it leads to. Both are read before either is checked, so two
	// wrong names are both reported.
	const WheelType wheel = FindWheel(text), other = FindWheel(text);
	if (wheel != WHEEL_NONE && other != WHEEL_NONE)
		(file.dynamics.*SETTER)(wheel, other);
};

using Chassis = VehicleDynamics::Chassis;

constexpr FileKey<VehicleFile> SPECS[] = {
    {"health", NUMBER<&VehicleFile::nHealth>},
    {"armor", NUMBER<&VehicleFile::nArmour>},
    {"points",
     [](VehicleFile &file, TextReader &text)
     {
	     // "points 100 50" gives 100 for the appearance and 50 for the destruction; the two calls
	     // must keep this order.
	     ReadNumber(file.nAppearancePoints, text);
	     ReadNumber(file.nDestructionPoints, text);
     }},
    {"deadmesh", [](VehicleFile &file, TextReader &text) { file.deadMesh.LoadMesh(text.FindName().c_str()); }},
    {"deadmtl",
     [](VehicleFile &file, TextReader &text)
     {
	     // Read in a statement of its own, because the arguments of one call may be evaluated in
	     // any order and the number stands before the name.
	     const int32_t slot = FindCount(text);
	     file.deadMesh.LoadMaterial(slot, text.FindName().c_str());
     }},
    {"deadprop", UNUSED_KEY},
    {"shadowmesh",
     [](VehicleFile &file, TextReader &text)
     {
	     // One name serves for the mesh and its material, and the material is loaded only once the
	     // mesh has been.
	     if (const std::string name = text.FindName(); file.shadowMesh.LoadMesh(name.c_str()))
		     file.shadowMesh.LoadMaterial(0, name.c_str());
     }},
    {"turretminpitch",
     [](VehicleFile &file, TextReader &text)
     {
	     // One number for each 360 / 18 = 20 degrees of the circle. Sectors for which the line has
	     // no number keep what they had.
	     for (float &pitch : file.afMinTurretPitch)
		     ReadNumber(pitch, text);
     }},

    {"maxspeed",
     [](VehicleFile &file, TextReader &text)
     {
	     // The default is offered in the file's unit. A line without a number then multiplies it
	     // back and leaves the speed as it was, but for rounding.
	     float speed = file.dynamics.m_Chassis.fMaxSpeed / MILE_AN_HOUR;
	     ReadNumber(speed, text);
	     file.dynamics.m_Chassis.fMaxSpeed = speed * MILE_AN_HOUR;
     }},
    {"mass",
     [](VehicleFile &file, TextReader &text)
     {
	     float mass = file.dynamics.GetMass();
	     ReadNumber(mass, text);
	     file.dynamics.SetMass(mass);
     }},
    {"arrivaldist", NUMBER<&VehicleFile::fArrivalDistance>},
    {"turndelta", NUMBER<&VehicleFile::fTurnRate>},
    {"accelrate", OF_CHASSIS<&Chassis::fAccelerationRate>},
    {"brakerate", OF_CHASSIS<&Chassis::fBrakeRate>},
    {"rollstoprate", OF_CHASSIS<&Chassis::fRollStopRate>},
    {"wheelbase", OF_CHASSIS<&Chassis::fWheelBase>},
    {"wheeltrack", OF_CHASSIS<&Chassis::fWheelTrack>},
    {"cgheight", OF_CHASSIS<&Chassis::fCGHeight>},
    {"cgxoffset", OF_CHASSIS<&Chassis::fCGXOffset>},
    {"renderzoffset", OF_CHASSIS<&Chassis::fRenderZOffset>},
    {"tracked", [](VehicleFile &file, TextReader &) { file.dynamics.m_Chassis.bTracked = true; }},

    {"radius", OF_WHEEL<&VehicleDynamics::SetWheelRadius>},
    {"springconst", OF_WHEEL<&VehicleDynamics::SetWheelSpringConstant>},
    {"dampingconst", OF_WHEEL<&VehicleDynamics::SetWheelDampingConstant>},
    {"restsuspensionoffset", OF_WHEEL<&VehicleDynamics::SetWheelRestingSuspensionOffset>},
    {"maxsuspensionoffset", OF_WHEEL<&VehicleDynamics::SetWheelMaxSuspensionOffset>},
    {"frontlink", LINK<&VehicleDynamics::SetWheelFrontWheelLinkID>},
    {"rearlink", LINK<&VehicleDynamics::SetWheelRearWheelLinkID>},
    {"wheelname",
     [](VehicleFile &file, TextReader &text)
     {
	     // WHEEL_NONE must not become an index into the bones.
	     if (const WheelType wheel = FindWheel(text); wheel != WHEEL_NONE)
		     file.asWheelBones[wheel] = text.FindName();
     }},
};

// ---- [mount]

template <auto FIELD>
constexpr auto BONE = [](VehicleMount &mount, TextReader &text)
{
	(mount.*FIELD).bOnGunMount = FindCount(text) != 0;
	(mount.*FIELD).sName = text.FindName();
};

// The true puts the bone on the gun mount, a choice that BONE reads from the file instead. The
// rest of the MountBone takes its defaults, so nBone is -1 and IsFound says no.
template <GunnerLimb LIMB>
constexpr auto LIMB_BONE = [](VehicleMount &mount, TextReader &text) {
	mount.aLimbBones[LIMB] = {text.FindName(), true};
};

// In the order of MountType: "tank" stands at 3, which is MOUNT_TANK. The first entry holds the
// place of MOUNT_NONE.
constexpr std::string_view MOUNT_TYPES[] = {"", "generic", "mgnest", "tank", "technical", "turret"};

constexpr FileKey<VehicleMount> MOUNT[] = {
    {"gunmounttype",
     [](VehicleMount &mount, TextReader &text) { mount.nType = FindAmong(MOUNT_TYPES, text, MOUNT_NONE); }},
    {"weaponnode", NAME<&VehicleMount::sWeaponScript>},
    {"gunmountnode", NAME<&VehicleMount::sGunMountScript>},
    {"mountbone", [](VehicleMount &mount, TextReader &text) { mount.mountBone.sName = text.FindName(); }},
    {"charbone", BONE<&VehicleMount::seatBone>},
    {"gunattachbone", BONE<&VehicleMount::gunAttachBone>},
    {"gunpitchbone", BONE<&VehicleMount::gunPitchBone>},
    {"gunyawbone", BONE<&VehicleMount::gunYawBone>},
    {"lhandattachbone", LIMB_BONE<LIMB_LEFT_HAND>},
    {"lfootattachbone", LIMB_BONE<LIMB_LEFT_FOOT>},
    {"rhandattachbone", LIMB_BONE<LIMB_RIGHT_HAND>},
    {"rfootattachbone", LIMB_BONE<LIMB_RIGHT_FOOT>},
    {"maxyaw", [](VehicleMount &mount, TextReader &text) { ReadNumber(mount.yaw.fLimit, text); }},
    {"maxpitch", [](VehicleMount &mount, TextReader &text) { ReadNumber(mount.pitch.fLimit, text); }},
    {"yawrate", [](VehicleMount &mount, TextReader &text) { ReadNumber(mount.yaw.fRate, text); }},
    {"pitchrate", [](VehicleMount &mount, TextReader &text) { ReadNumber(mount.pitch.fRate, text); }},
    {"turrettogunoffset", NUMBER<&VehicleMount::fTurretToGunOffset>},
    {"camattachoffset", [](VehicleMount &mount, TextReader &text) { mount.vCameraOffset = FindVector(text); }},
};

// Sections append, so the mounts keep the order of the file. The turret's bone belongs to the
// vehicle and is taken here, before the table, whose functions see only the mount.
void ReadMount(VehicleFile &file, TextReader &text)
{
	if (file.aMounts.size() == VehicleFile::MOST_MOUNTS)
	{
		text.Complain("a vehicle has room for three mounts");
		return;
	}
	// The reference holds for the whole loop, because nothing is added to aMounts until the
	// section has been read.
	VehicleMount &mount = file.aMounts.emplace_back();
	while (text.NextInSection())
		if (text.Take("turretbone"))
			file.sTurretBone = text.FindName();
		else
			ReadKey(MOUNT, mount, text);
}

// ---- [sound]

using Sounds = EngineSound::Sounds;

// Without an audio manager the sound is NONE, and the name isn't read at all.
template <auto FIELD>
constexpr auto SOUND = [](Sounds &sounds, TextReader &text)
{ sounds.*FIELD = gAudioManager ? gAudioManager->GetSoundID(SoundInfo::ReadName(text).c_str()) : EngineSound::NONE; };

constexpr FileKey<Sounds> SOUNDS[] = {
    {"idlesound", SOUND<&Sounds::nIdle>},
    {"drivesound", SOUND<&Sounds::nDrive>},
    {"revsound", SOUND<&Sounds::nRev>},
};
} // namespace

// Sections may come in any order and be repeated: a second [specs] changes the same fields, while
// a second [mount] adds a seat.
void VehicleFile::Read(TextReader &text)
{
	while (text.NextLine())
		if (text.Take("[specs]"))
			ReadSection(SPECS, *this, text);
		else if (text.Take("[mount]"))
			ReadMount(*this, text);
		else if (text.Take("[sound]"))
			ReadSection(SOUNDS, sounds, text);
		else
			text.Reject(text.PeekWord());
}
