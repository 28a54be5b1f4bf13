/*
 * Reads an effect script into records and starts its emitters. ParseScript knows the section
 * headings; for each it has ReadRecord look up the lines that follow in a table of keys, whose
 * functions take their values from the text. An emitter section writes straight into the node that
 * its EmitterInfo owns, while the other sections fill plain records. They all share one
 * TextReader, so values must be taken in the order in which the script has them.
 */
#include "engine/effects/EffectScript.h"

#include "engine/audio/SoundInfo.h"
#include "engine/effects/EmitterNode.h"
#include "engine/files/FileKeys.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/TimeManager.h"

namespace
{
constexpr float ALWAYS = 100; // the chance of a sound group that names none

// What stands further in is no key.
bool IsIndented(const TextReader &text)
{
	return text.GetLine().starts_with(' ') || text.GetLine().starts_with('\t');
}

// Keys that a section leaves out keep the value that `record` came with: a sound group without a
// probability has a chance of 100. An indented line is complained about and skipped, and reading
// goes on.
template <class Record>
Record ReadRecord(TextReader &text, std::span<const FileKey<Record>> keys, Record record = {},
                  std::string_view ends = "[")
{
	while (text.NextInSection(ends))
		if (IsIndented(text))
			text.Complain("a key begins in the first column");
		else
			ReadKey(keys, record, text);
	return record;
}

int32_t FindInteger(TextReader &text)
{
	return ToSInt32(text.FindNumber());
}

// ---- [emitter]

struct EmitterSection
{
	EmitterNode &node;
	int32_t quantity = 0;
};

// With the field as a template argument, each key gets a function of its own without code of its
// own.
template <KRVECTOR3 EmitterNode::Emission::*FIELD>
void ReadVector(EmitterSection &section, TextReader &text)
{
	section.node.m_Emission.*FIELD = FindVector(text);
}

template <void (EmitterNode::*SET)(int32_t, float)>
void ReadOfInterval(EmitterSection &section, TextReader &text)
{
	// Read ahead of the call, since the order in which a call's arguments are evaluated is not
	// fixed.
	const int32_t interval = FindInteger(text);
	(section.node.*SET)(interval, text.FindNumber());
}

void ReadParticleColor(EmitterSection &section, TextReader &text)
{
	// An array, because braces are evaluated from left to right and the arguments of a call need
	// not be.
	const int32_t read[] = {FindInteger(text), FindInteger(text), FindInteger(text), FindInteger(text),
	                        FindInteger(text)};
	section.node.SetIntervalColor(read[0], read[1], read[2], read[3], read[4]);
}

void ReadPhysics(EmitterSection &section, TextReader &text)
{
	// The script has mode, mass, radius and then the vector, while SetPhysics takes the radius
	// last. So the first three are read beforehand, and only the vector within the call.
	const auto mode = static_cast<uint32_t>(FindInteger(text));
	const float mass = text.FindNumber(), radius = text.FindNumber();
	section.node.SetPhysics(mode, mass, FindVector(text), radius);
}

void ReadFlipBook(EmitterSection &section, TextReader &text)
{
	const int32_t rows = FindInteger(text), columns = FindInteger(text);
	section.node.SetUVAnimation(rows, columns, text.FindNumber());
}

void ReadCollisionEffect(EmitterSection &section, TextReader &text)
{
	// Comes before the count in the script, and the variable keeps the characters alive during the
	// call.
	const std::string name = text.FindName();
	section.node.SetCollisionSFX(name.c_str(), FindCount(text));
}

using Emission = EmitterNode::Emission;
// `pos` and `startpos` fill the same field, so the later line of a section wins. `stopatmax` takes
// no value: to name it is to set it.
constexpr FileKey<EmitterSection> EMITTER_KEYS[] = {
    {"emitquantity", [](auto &section, auto &text) { section.quantity = FindInteger(text); }},
    {"numparticles", [](auto &section, auto &text) { section.node.m_Emission.nMaximum = ToUInt32(text.FindNumber()); }},
    {"rate", [](auto &section, auto &text) { section.node.m_Emission.fRate = text.FindNumber(); }},
    {"stopatmax", [](auto &section, auto &) { section.node.m_Emission.bStopAtMax = true; }},
    {"opaqueradius", [](auto &section, auto &text) { section.node.SetOpaqueRadius(text.FindNumber()); }},
    {"pos", ReadVector<&Emission::vStartPosition>},
    {"startposvariance", ReadVector<&Emission::vPositionVariance>},
    {"startpos", ReadVector<&Emission::vStartPosition>},
    {"startvariance", ReadVector<&Emission::vVelocityVariance>},
    {"startvelocity", ReadVector<&Emission::vStartVelocity>},
    {"totalforce", ReadVector<&Emission::vTotalForce>},
    {"setphysics", ReadPhysics},
    {"setcollisionsfx", ReadCollisionEffect},
    {"fadewithin", [](auto &section, auto &text) { section.node.FadeWithin(text.FindNumber()); }},
    {"layer", [](auto &section, auto &text) { section.node.SetLayer(FindInteger(text)); }},
    {"loadmesh", [](auto &section, auto &text) { section.node.LoadMesh(text.FindName().c_str()); }},
    {"loadmtl", [](auto &section, auto &text) { section.node.LoadMaterial(text.FindName().c_str()); }},
    {"setcolor", ReadParticleColor},
    {"setrotation", ReadOfInterval<&EmitterNode::SetIntervalRotation>},
    {"setscale", ReadOfInterval<&EmitterNode::SetIntervalScale>},
    {"settime", ReadOfInterval<&EmitterNode::SetIntervalTime>},
    {"setuvanimation", ReadFlipBook},
};

// ---- The other sections

template <float LightIntervalInfo::*FIELD>
void ReadOfLightKey(LightInfo &light, TextReader &text)
{
	// The index comes first. One beyond the light's intervals changes nothing, and its value stays
	// unread.
	if (const uint32_t index = FindCount(text); index < light.aIntervals.size())
		light.aIntervals[index].*FIELD = text.FindNumber();
}

void ReadLightColor(LightInfo &light, TextReader &text)
{
	// The script counts from 0 to 255 and the light from 0 to 1, so 51 becomes 0.2. The braces
	// below call this once for each channel, in order.
	const auto channel = [&] { return text.FindNumber() / 255; };
	if (const uint32_t index = FindCount(text); index < light.aIntervals.size())
		light.aIntervals[index].color = {channel(), channel(), channel(), channel()};
}

// Numbers in a row, each into its field.
template <auto... FIELDS>
constexpr auto READ_NUMBERS = [](auto &record, TextReader &text) { ((record.*FIELDS = text.FindNumber()), ...); };

// Here `start` sets the loop count.
constexpr FileKey<LightInfo> LIGHT_KEYS[] = {
    {"setcolor", ReadLightColor},
    {"setrange", ReadOfLightKey<&LightIntervalInfo::fRange>},
    {"settime", ReadOfLightKey<&LightIntervalInfo::fTime>},
    {"start", [](auto &light, auto &text) { light.nLoopCount = FindInteger(text); }},
};

// READ_NUMBERS fills its fields from left to right, so a range of 5 and 40 sets fRangeMin to 5 and
// fRangeMax to 40. The order in the table is the order in the script.
constexpr FileKey<SFXSoundInfo> SOUND_KEYS[] = {
    {"load", [](auto &sound, auto &text) { sound.sName = SoundInfo::ReadName(text); }},
    {"range", READ_NUMBERS<&SFXSoundInfo::fRangeMin, &SFXSoundInfo::fRangeMax>},
    {"looping", [](auto &sound, auto &) { sound.bLooping = true; }},
    {"volume", READ_NUMBERS<&SFXSoundInfo::fVolume>},
};

// The record is the bare chance, with no struct around it.
constexpr FileKey<float> SOUND_GROUP_KEYS[] = {
    {"probability", [](auto &chance, auto &text) { chance = text.FindNumber(); }}};

// An envelope is written as attack, intensity, decay, with the intensity between the two times.
constexpr FileKey<VibrationInfo> VIBRATION_KEYS[] = {
    {"range", READ_NUMBERS<&VibrationInfo::fMinRange, &VibrationInfo::fMaxRange>},
    {"motor", [](auto &vibration, auto &text) { vibration.nMotor = FindCount(text); }},
    {"envelope", READ_NUMBERS<&VibrationInfo::fAttackTime, &VibrationInfo::fIntensity, &VibrationInfo::fDecayTime>},
};

constexpr FileKey<DecalInfo> DECAL_KEYS[] = {
    {"material", [](auto &decal, auto &text) { decal.material = MaterialRef(text.FindName().c_str()); }},
    {"mesh", [](auto &decal, auto &text) { decal.pMesh = MeshRef(text.FindName().c_str()); }},
    {"mode", [](auto &decal, auto &text) { decal.nMode = FindCount(text); }},
    {"list", [](auto &decal, auto &text) { decal.nList = FindCount(text); }},
};

constexpr FileKey<ShockWaveInfo> SHOCK_WAVE_KEYS[] = {
    {"force", READ_NUMBERS<&ShockWaveInfo::fForce>},
    {"range", READ_NUMBERS<&ShockWaveInfo::fRange>},
    {"panic", READ_NUMBERS<&ShockWaveInfo::fPanic>},
};
} // namespace

// Emitters, lights, sounds and vibrations pile up, one for each section. Of decal, shock wave and
// sound group chance there is one, so a later section replaces an earlier one. High priority, once
// set, is not cleared by a later 0. An unknown word is rejected and the loop goes on to the next
// line.
void EffectScript::ParseScript(TextReader &text)
{
	while (text.NextLine())
		if (IsIndented(text))
			text.Complain("a section begins in the first column");
		else if (text.Take("[emitter]"))
			emitters.emplace_back(text);
		else if (text.Take("[light]"))
			lights.push_back(ReadRecord<LightInfo>(text, LIGHT_KEYS));
		else if (text.Take("[sound]"))
			sounds.push_back(ReadRecord<SFXSoundInfo>(text, SOUND_KEYS));
		else if (text.Take("[sndrndgroup]"))
			soundGroupChance = ReadRecord<float>(text, SOUND_GROUP_KEYS, ALWAYS);
		else if (text.Take("[vibration]"))
			vibrations.push_back(ReadRecord<VibrationInfo>(text, VIBRATION_KEYS));
		else if (text.Take("[decal]"))
			decal = ReadRecord<DecalInfo>(text, DECAL_KEYS);
		else if (text.Take("[shockwave]"))
			shockWave = ReadRecord<ShockWaveInfo>(text, SHOCK_WAVE_KEYS);
		else if (text.Take("sethighpriority"))
			bHighPriority |= FindInteger(text) != 0;
		else
			text.Reject(text.PeekWord());
}

// It falls with the square of the distance.
float VibrationInfo::GetStrength(float distance) const
{
	// Past this line fMaxRange is greater than fMinRange, so with ranges that are not negative the
	// divisor below is not 0.
	if (distance <= fMinRange || distance >= fMaxRange)
		return distance <= fMinRange ? 1 : 0;
	// What the square law would still leave at fMaxRange. Taking it off and stretching the rest
	// makes the strength end at 0 without a jump. From 10 to 20 it is 0.25, so a distance of 12.5
	// gives (0.64 - 0.25) / 0.75 = 0.52.
	const float atEdge = Square(fMinRange / fMaxRange);
	return (Square(fMinRange / distance) - atEdge) / (1 - atEdge);
}

EmitterInfo::EmitterInfo() : m_pEmitter(std::make_unique<EmitterNode>())
{
	// Runs on over all emitters, copies included, so that each node has a name of its own:
	// sfxemitter_0, sfxemitter_1.
	static uint32_t made = 0;
	m_pEmitter->Init(("sfxemitter_" + std::to_string(made++)).c_str(), true);
	// The unique_ptr deletes the node, so nobody else may.
	m_pEmitter->SetFlag(NODE_OWNED_BY_OTHER, true);
}

// The other constructor runs first, so the node exists before the keys write into it.
EmitterInfo::EmitterInfo(TextReader &text) : EmitterInfo()
{
	m_nQuantity = ReadRecord<EmitterSection>(text, EMITTER_KEYS, {*m_pEmitter}, "[{").quantity;
}

// Makes a node of its own and takes over the settings, so that two emitters never share one.
EmitterInfo::EmitterInfo(const EmitterInfo &other) : EmitterInfo()
{
	m_pEmitter->SetEmitterInfo(other);
	m_nQuantity = other.m_nQuantity;
}

// Stands here because the unique_ptr needs the whole EmitterNode type to delete it.
EmitterInfo::~EmitterInfo() = default;

// May be called again: the node is first taken from wherever an earlier start left it. The const
// covers only the pointer, for the node itself changes. There is one node, so a new start moves it
// and does not add a second.
void EmitterInfo::Start(const KRMATRIX &world, KRSceneContainer *scene) const
{
	m_pEmitter->DetachFrom();
	m_pEmitter->SetScene(scene);
	m_pEmitter->Place(world);
	m_pEmitter->SetCreationTime(gTimeManager->GetGameTime());
	m_pEmitter->SetNumParticlestoEmit(m_nQuantity);
}
