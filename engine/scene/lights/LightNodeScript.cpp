/*
 * Connects a light to level records, snapshots and the script language. ListChunks serves both
 * saving and loading with one list, and passes loaded values through setters where other state
 * depends on them; FinishLoading then settles the cone. HandleCommand looks a word up in three
 * tables, whose entries change the light directly or call the longer methods in between, and
 * leaves unknown words to BoneNode. Dump goes the other way and writes the light's present state
 * as such words.
 */
#include "engine/scene/lights/LightNode.h"

#include "engine/files/Chunks.h"
#include "engine/files/KRStdio.h"
#include "engine/foundation/KRScan.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
	// Levels store these numbers. The enumerators count on from the first, so inserting one would
	// shift those after it: the attenuation tolerance is 0x4000C only because eleven stand before
	// it.
	CHUNK_TYPE = 0x40001,
	CHUNK_ORDINARY, // 0 for the environment's ambient light
	CHUNK_ACTIVE,
	CHUNK_DIFFUSE,
	CHUNK_RANGE,
	CHUNK_FALLOFF,
	CHUNK_ATTENUATION,
	CHUNK_THETA,
	CHUNK_PHI,
	CHUNK_CASTER_BITS,
	CHUNK_STORED_FLAG,
	CHUNK_ATTENUATION_TOLERANCE,
	// Set explicitly because 0x4000D is left out.
	CHUNK_INTERVAL = 0x4000E,
	CHUNK_SHADOW_COLOR
};

enum : uint32_t
{
	// The first three belong to m_Shadows.dwCasterBits and the GEL ones to m_Shadows.dwGelBits.
	// Their values overlap, so they must not be mixed in one word.
	CASTS_SHADOWS = 0x1,
	CASTER_SECOND_OPTION = 0x10,
	CASTER_THIRD_OPTION = 0x20,

	GEL_HAS_TEXTURE = 0x1,
	GEL_LIGHT = 0x10,
	GEL_MASK = 0x20
};

constexpr float SCRIPT_STEP = 100; // of the words that increase and decrease a length
constexpr KRVECTOR3 LEAST_FACTORS = {1e-7f, 1e-8f, 1e-9f};
constexpr float ATTENUATION_AT_RANGE = 4, TOLERANCE_AT_RANGE = 0.2f; // of "attenuatetorange"

void SetBit(uint32_t &bits, uint32_t bit, bool on)
{
	bits = on ? bits | bit : bits & ~bit;
}

void SetRGB(KRCOLORVALUE &color, Arguments in)
{
	// Scripts give three channels; alpha keeps its old value.
	color = {in.Number(0), in.Number(1), in.Number(2), color.a};
}

KRCOLORVALUE ReadBytes(Arguments in, int32_t first)
{
	// Scripts give key colours as 0 to 255, so 255 becomes 1 and 51 becomes 0.2.
	const auto channel = [&](int32_t i) { return static_cast<float>(in.Integer(first + i)) / 255; };
	return {channel(0), channel(1), channel(2), channel(3)};
}

// Sets a field of the key that the first argument names, if there is such a key.
template <class Field>
void SetKey(LightIntervals &keys, Arguments in, Field LightIntervalInfo::*field, Field value)
{
	// With six keys, indices 0 to 5 are accepted; any other leaves the animation unchanged without
	// an error.
	if (const int32_t index = in.Integer(0); index >= 0 && index < std::ssize(keys))
		keys[index].*field = value;
}
} // namespace

// ---- Records

void LightNode::ListChunks(Chunks &chunks)
{
	BoneNode::ListChunks(chunks);
	// The type is listed ahead of the values because SetType overwrites colour, range and
	// attenuation, and because the cone below is taken only by a light already known to be a spot.
	if (KRLIGHTTYPE type = m_Light.type; chunks(CHUNK_TYPE, type))
		SetType(type);
	chunks({CHUNK_DIFFUSE, "diffuse"}, m_Light.diffuse);
	// The value is already in place; SetRange is called for the shadow extent and the bounding
	// sphere that depend on it.
	if (chunks({CHUNK_RANGE, "range"}, m_Light.range))
		SetRange(m_Light.range);
	chunks({CHUNK_FALLOFF, "falloff"}, m_Light.falloff);
	chunks({CHUNK_ATTENUATION, "attenuation"}, m_Light.attenuation0, m_Light.attenuation1, m_Light.attenuation2);
	// Read into a copy, so that a negative angle, or a light that is not a spot, leaves the field
	// as it was.
	if (float theta = m_Light.theta; chunks({CHUNK_THETA, "theta"}, theta) && IsSpot() && theta >= 0)
		m_Light.theta = theta;
	if (float phi = m_Light.phi; chunks({CHUNK_PHI, "phi"}, phi) && IsSpot() && phi >= 0)
		m_Light.phi = phi;
	// The record holds the opposite of what is asked: false makes this the ambient light. True
	// takes nothing back from a light that already is.
	if (bool ordinary = !IsAmbientLight(); chunks({CHUNK_ORDINARY, "ordinary"}, ordinary) && !ordinary)
		gEnvironment->SetAmbientLight(this);
	// SetActive brings m_bAnimating into line with the flag just read.
	if (chunks({CHUNK_ACTIVE, "active"}, m_bActive))
		SetActive(m_bActive);
	chunks(CHUNK_CASTER_BITS, m_Shadows.dwCasterBits);
	chunks(CHUNK_STORED_FLAG, m_bStoredFlag);
	chunks(CHUNK_ATTENUATION_TOLERANCE, m_Fading.fAttenuationTolerance);
	chunks(CHUNK_SHADOW_COLOR, m_Shadows.color);
	ListIntervals(chunks);
}

// A chunk for each key, which begins with the key's number. A light that has any runs through them for ever.
void LightNode::ListIntervals(Chunks &chunks)
{
	const auto list = [&chunks](uint32_t &index, LightIntervalInfo &key) {
		return chunks({CHUNK_INTERVAL, "key"}, index, key.fTime, key.color, key.fRange, key.vAttenuation);
	};
	uint32_t index = 0;
	if (chunks.IsSaving())
	{
		// A light that is not animating writes no keys. One that is writes all six, with the
		// unused ones and their negative times, so each key returns to its own place.
		for (; m_bAnimating && index < m_aIntervals.size(); ++index)
			list(index, m_aIntervals[index]);
		return;
	}
	// Loading takes one key per call. The index comes from the record, so it is checked before it
	// is used. The key is read whole into a local and replaces the old one only then.
	if (LightIntervalInfo key; list(index, key) && index < m_aIntervals.size())
	{
		m_aIntervals[index] = key;
		m_nLoopsLeft = FOR_EVER;
		m_bAnimating = true;
	}
}

void LightNode::FinishLoading()
{
	// The inner angle must not exceed the outer one. Theta 0.9 with phi 0.7 falls back to
	// 0.3926991, while theta 0.9 with phi 0.3 becomes 0.3.
	if (m_Light.theta > m_Light.phi) // known only when both have come
		m_Light.theta = std::min(FIRST_THETA, m_Light.phi);
}

void LightNode::ListSnapshot(Record &record)
{
	// The field is handed over directly, so SetActive does not run and m_bAnimating is not
	// touched.
	record(m_bActive);
}

void LightNode::Dump(const char *name) const
{
	const KRLIGHT &light = m_Light;
	const auto three = [](float a, float b, float c) { return std::string(StrFormat("%f, %f, %f", a, b, c)); };
	const auto color = [&](const KRCOLORVALUE &c) { return three(c.r, c.g, c.b); };
	const auto bit = [&](uint32_t mask) { return (m_Shadows.dwCasterBits & mask) != 0; };
	const KRVECTOR3 place = GetPos(), rates = m_Fading.vAttenuationRates;

	// Each line has the form name.word(values), with words that HandleCommand takes. "pos" is in
	// none of its tables and goes on to BoneNode. Alpha and the animation keys are not written.
	std::string text = StrFormat("\t\t%s_light %s {\n", GetTypeName(light.type), GetName());
	const auto line = [&](const char *word, const std::string &values)
	{ text += StrFormat("\t\t\t%s.%s(%s)\n", GetName(), word, values.c_str()); };
	line("pos", three(place.x, place.y, place.z));
	line("ambient", color(light.ambient));
	line("active", m_bActive ? "1" : "0");
	line("attenuation", three(light.attenuation0, light.attenuation1, light.attenuation2));
	line("attstart", std::to_string(m_Fading.fAttenuationStart));
	line("atttolerance", std::to_string(m_Fading.fAttenuationTolerance));
	line("conetolerance", std::to_string(m_Fading.fConeTolerance));
	line("diffuse", color(light.diffuse));
	line("falloff", std::to_string(light.falloff));
	line("range", std::to_string(light.range));
	// The word flips the flag, which is off in a new light, so it is written only when the flag is
	// on.
	if (m_Fading.bConeFalloff)
		line("oglconefalloff", "");
	line("setattenuationrate", three(rates.x, rates.y, rates.z));
	line("setphi", std::to_string(light.phi));
	line("settheta", std::to_string(light.theta));
	// All three options are written as 0 or 1, because the word without its first argument would
	// flip that option instead of setting it.
	line("shadowcaster",
	     StrFormat("%d, %d, %d", bit(CASTS_SHADOWS), bit(CASTER_SECOND_OPTION), bit(CASTER_THIRD_OPTION)));
	line("specular", color(light.specular));
	WriteTextFile(std::string(name) + ".txt", text + "\t\t}\n");
}

// ---- Scripts

// The first of the three numbers that is not 0 says which factor is meant.
void LightNode::StepAttenuation(KRVECTOR3 choice, bool up)
{
	// Going down, a factor smaller than the rate drops to the least value instead of below zero.
	// With a rate of 0.001, a linear factor of 0.0015 goes to 0.0005 and then to 1e-8.
	const auto step = [up](float &factor, float rate, float least) {
		factor = up ? factor + rate : rate > factor ? least : factor - rate;
	};
	const KRVECTOR3 rates = m_Fading.vAttenuationRates;
	if (choice.x != 0)
		step(m_Light.attenuation0, rates.x, LEAST_FACTORS.x);
	else if (choice.y != 0)
		step(m_Light.attenuation1, rates.y, LEAST_FACTORS.y);
	else if (choice.z != 0)
		step(m_Light.attenuation2, rates.z, LEAST_FACTORS.z);
}

void LightNode::SetAttenuationRates(Arguments in)
{
	// A 0 keeps the old rate, so (0, 0.002, 0) changes only the linear one, and no rate can be set
	// to 0 this way.
	const auto given = [&](int32_t i, float old) { return in.Number(i) != 0 ? in.Number(i) : old; };
	KRVECTOR3 &rates = m_Fading.vAttenuationRates;
	rates = {given(0, rates.x), given(1, rates.y), given(2, rates.z)};
}

void LightNode::AttenuateToRange(Arguments)
{
	// Makes the attenuation exactly 4 at the edge of the range, which leaves a quarter of the
	// colour there. A range of 5000 gives the linear factor 4 / 5000 = 0.0008. A range of 0 or
	// less gives 0 instead of a division by zero.
	SetAttenuation({0, m_Light.range > 0 ? ATTENUATION_AT_RANGE / m_Light.range : 0, 0});
	m_Fading.fAttenuationTolerance = TOLERANCE_AT_RANGE;
}

void LightNode::BecomeAmbientLight(Arguments in)
{
	// Without an argument the answer counts as yes. A no does nothing: it does not take the role
	// away from this light.
	if (!IsSpot() && in.Boolean(0, true))
		gEnvironment->SetAmbientLight(this);
}

// Stores the angles as they come. The words "setphi" and "settheta" order them beforehand, so
// another caller has to ensure theta <= phi itself.
void LightNode::SetCone(float theta, float phi)
{
	if (!IsSpot())
		return;
	m_Light.theta = theta;
	m_Light.phi = phi;
}

void LightNode::Project(Arguments in)
{
	// "off" only clears the flag. The texture stays acquired, so naming it again turns projection
	// on without another acquisition.
	if (in.Text(0) == "off")
		m_Shadows.bProjects = false;
	else
		EnableProjection(in.Text(0).c_str());
}

void LightNode::SetShadowCaster(Arguments in)
{
	uint32_t &bits = m_Shadows.dwCasterBits;
	// Without an argument this flips the option. The other two change only when their argument is
	// given, and a number above 0 turns them on.
	SetBit(bits, CASTS_SHADOWS, in.Boolean(0, !(bits & CASTS_SHADOWS)));
	if (in.Has(1))
		SetBit(bits, CASTER_SECOND_OPTION, in.Number(1) > 0);
	if (in.Has(2))
		SetBit(bits, CASTER_THIRD_OPTION, in.Number(2) > 0);
}

void LightNode::SetShadowGel(Arguments in)
{
	const std::string name = in.Text(0);
	// Alone, "light" and "mask" are options to flip, not textures. With a second argument the same
	// words are passed on as texture names.
	if (in.Count() == 1 && (name == "light" || name == "mask"))
	{
		m_Shadows.dwGelBits ^= name == "light" ? GEL_LIGHT : GEL_MASK;
		return;
	}
	Project(in);
	// The bits change only if projection is now on, so "off" or a missing texture leaves them. One
	// argument adds 0x1, two add 0x11; neither clears a bit that was set before.
	if (m_Shadows.bProjects)
		m_Shadows.dwGelBits |= in.Count() == 1 ? GEL_HAS_TEXTURE : GEL_HAS_TEXTURE | GEL_LIGHT;
}

// A word found in one of the light's tables never reaches BoneNode, so a new entry here hides a
// word of the same name there.
int32_t LightNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	using Key = LightIntervalInfo;
	// "range" goes through SetRange, but the words that increase and decrease it change
	// m_Light.range alone, so the shadow extent stays and the sphere waits for Refresh. "setphi"
	// and "settheta" drag the other angle along to keep theta <= phi: from 0.39 and 0.79, a theta
	// of 1 makes both 1, and a phi of 0.2 makes both 0.2.
	static constexpr Word<LightNode> SHINE[] = {
	    {Whole("active"), ANY, [](auto &lamp, Arguments in) { lamp.SetActive(in.Boolean(0, !lamp.m_bActive)); }},
	    {Whole("ambientlight"), ANY, CALL<&LightNode::BecomeAmbientLight>},
	    {Whole("ambient"), AtLeast(3), [](auto &lamp, Arguments in) { SetRGB(lamp.m_Light.ambient, in); }},
	    {Whole("diffuse"), AtLeast(3), [](auto &lamp, Arguments in) { SetRGB(lamp.m_Light.diffuse, in); }},
	    {Whole("specular"), AtLeast(3), [](auto &lamp, Arguments in) { SetRGB(lamp.m_Light.specular, in); }},
	    {Whole("range"), AtLeast(1), [](auto &lamp, Arguments in) { lamp.SetRange(in.Number(0)); }},
	    {Whole("increaserange"), ANY, [](auto &lamp, Arguments) { lamp.m_Light.range += SCRIPT_STEP; }},
	    {Whole("decreaserange"), ANY, [](auto &lamp, Arguments) { lamp.m_Light.range -= SCRIPT_STEP; }},
	    {Whole("attenuation"), AtLeast(3), [](auto &lamp, Arguments in) { lamp.SetAttenuation(in.Vector(0)); }},
	    {Whole("attenuatetorange"), ANY, CALL<&LightNode::AttenuateToRange>},
	    {Whole("increaseattenuation"), Exactly(3),
	     [](auto &lamp, Arguments in) { lamp.StepAttenuation(in.Vector(0), true); }},
	    {Whole("decreaseattenuation"), Exactly(3),
	     [](auto &lamp, Arguments in) { lamp.StepAttenuation(in.Vector(0), false); }},
	    {Whole("setattenuationrate"), Exactly(3), CALL<&LightNode::SetAttenuationRates>},
	    {Whole("falloff"), AtLeast(1),
	     [](auto &lamp, Arguments in) { lamp.m_Light.falloff = lamp.IsSpot() ? in.Number(0) : lamp.m_Light.falloff; }},
	    {Whole("setphi"), AtLeast(1),
	     [](auto &lamp, Arguments in) { lamp.SetCone(std::min(lamp.m_Light.theta, in.Number(0)), in.Number(0)); }},
	    {Whole("settheta"), AtLeast(1),
	     [](auto &lamp, Arguments in) { lamp.SetCone(in.Number(0), std::max(lamp.m_Light.phi, in.Number(0))); }},
	    {"dump", ANY, [](auto &lamp, Arguments in) { lamp.Dump(in.Text(0, lamp.GetName()).c_str()); }},
	};
	// The words that set a key take its index first and the values after it. "start" plays once
	// unless it has exactly one argument. "stop" leaves the start time alone, so a later "active"
	// that switches the light on resumes the run.
	static constexpr Word<LightNode> ANIMATION[] = {
	    {Whole("settime"), Exactly(2),
	     [](auto &lamp, Arguments in) { SetKey(lamp.m_aIntervals, in, &Key::fTime, in.Number(1)); }},
	    {"setcolor", Exactly(5),
	     [](auto &lamp, Arguments in) { SetKey(lamp.m_aIntervals, in, &Key::color, ReadBytes(in, 1)); }},
	    {"setrange", Exactly(2),
	     [](auto &lamp, Arguments in) { SetKey(lamp.m_aIntervals, in, &Key::fRange, in.Number(1)); }},
	    {Whole("setatten"), Exactly(4),
	     [](auto &lamp, Arguments in) { SetKey(lamp.m_aIntervals, in, &Key::vAttenuation, in.Vector(1)); }},
	    {"start", ANY, [](auto &lamp, Arguments in) { lamp.StartAnimation(in.Count() == 1 ? in.Integer(0) : 1); }},
	    {"stop", ANY, [](auto &lamp, Arguments) { lamp.m_bAnimating = false; }},
	};
	// The words that take no value flip their flag. "shadowmap" does so only for lights other than
	// point lights, since for those it combines the flag with false, which changes nothing.
	static constexpr Word<LightNode> ONLY_KEPT[] = {
	    {Whole("additive"), ANY, [](auto &lamp, Arguments) { lamp.m_Fading.bAdditive ^= true; }},
	    {"oglconefalloff", ANY, [](auto &lamp, Arguments) { lamp.m_Fading.bConeFalloff ^= true; }},
	    {"attstart", Exactly(1), [](auto &lamp, Arguments in) { lamp.m_Fading.fAttenuationStart = in.Number(0); }},
	    {"atttolerance", Exactly(1),
	     [](auto &lamp, Arguments in) { lamp.m_Fading.fAttenuationTolerance = in.Number(0); }},
	    {"conetolerance", Exactly(1), [](auto &lamp, Arguments in) { lamp.m_Fading.fConeTolerance = in.Number(0); }},
	    {Whole("depthoffset"), AtLeast(1),
	     [](auto &lamp, Arguments in) { lamp.m_Shadows.fDepthOffset = in.Number(0); }},
	    {Whole("depthstart"), AtLeast(1), [](auto &lamp, Arguments in) { lamp.m_Shadows.fDepthStart = in.Number(0); }},
	    {Whole("increasedepthstart"), ANY, [](auto &lamp, Arguments) { lamp.m_Shadows.fDepthStart += SCRIPT_STEP; }},
	    {Whole("decreasedepthstart"), ANY, [](auto &lamp, Arguments) { lamp.m_Shadows.fDepthStart -= SCRIPT_STEP; }},
	    {Whole("depthupdate"), AtLeast(1),
	     [](auto &lamp, Arguments in) { lamp.m_Shadows.nDepthUpdate = in.Integer(0); }},
	    {Whole("project"), AtLeast(1), CALL<&LightNode::Project>},
	    {Whole("shadowcaster"), ANY, CALL<&LightNode::SetShadowCaster>},
	    {Whole("shadowgel"), {1, 2, IGNORE}, CALL<&LightNode::SetShadowGel>},
	    {Whole("shadowcolor"), AtLeast(4),
	     [](auto &lamp, Arguments in) {
		     lamp.m_Shadows.color = {in.Number(0), in.Number(1), in.Number(2), in.Number(3)};
	     }},
	    {Whole("shadowextend"), AtLeast(1), [](auto &lamp, Arguments in) { lamp.m_Shadows.fExtend = in.Number(0); }},
	    {Whole("shadowmap"), ANY,
	     [](auto &lamp, Arguments) { lamp.m_Shadows.bShadowMap ^= lamp.m_Light.type != KRLIGHTTYPE_POINT; }},
	    {Whole("skinbias"), Exactly(1), [](auto &lamp, Arguments in) { lamp.m_Shadows.fSkinBias = in.Number(0); }},
	};
	// Spans let tables of different lengths share one loop. The first table that answers ends the
	// search.
	for (const auto words : std::initializer_list<std::span<const Word<LightNode>>>{SHINE, ANIMATION, ONLY_KEPT})
		if (const auto answer = RunWord(words, *this, word, {arguments, count, result}))
			return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}

// Gives the variable the address of a field in this light, so it must not be used after the light
// is gone. FollowPlacement computes the direction anew at every refresh, so a value written to it
// would not last.
int32_t LightNode::GetConsoleVariable(const char *name, Variable *variable)
{
	const std::string_view wanted = name;
	if (wanted == "shadowdot1")
		variable->PointAt("ShadowVector1DotEyeVector", Variable::Float, &m_Shadows.fDot1);
	else if (wanted == "shadowdot2")
		variable->PointAt("ShadowVector2DotEyeVector", Variable::Float, &m_Shadows.fDot2);
	else if (wanted == "direction")
		variable->PointAt("direction", Variable::Vector, &m_Light.direction);
	else
		return NOT_HANDLED;
	return HANDLED;
}
