#include "game/weapons/WeaponFile.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/audio/SoundInfo.h"
#include "engine/effects/EffectScript.h"
#include "engine/files/FileKeys.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/ZoomManager.h"

namespace
{
constexpr uint32_t MOST_BULLETS_PER_SHOT = 64;

// ---- [mode]

struct ModeSection
{
	WeaponFile &weapon;
	FireModeData &mode;
	std::string zoomName = {};
	std::vector<float> zoomLevels = {};
};

template <auto... FIELDS>
void ReadNumbers(ModeSection &section, TextReader &text)
{
	((section.mode.*FIELDS = text.FindNumber()), ...);
}

template <KRVECTOR3 FireModeData::*FIELD>
void ReadVector(ModeSection &section, TextReader &text)
{
	section.mode.*FIELD = FindVector(text);
}

template <EffectRef FireModeData::*FIELD>
void ReadEffect(ModeSection &section, TextReader &text)
{
	section.mode.*FIELD = EffectRef(FindPlainName(text).c_str());
}

template <WeaponSound SOUND>
void ReadSound(ModeSection &section, TextReader &text)
{
	section.mode.aSounds[SOUND] = {gAudioManager->GetSoundID(SoundInfo::ReadName(text).c_str())};
}

Rumble FindRumble(TextReader &text)
{
	return {true, text.FindNumber(), text.FindNumber()};
}

template <RumbleKind KIND>
void ReadRumbleOfOneMotor(ModeSection &section, TextReader &text)
{
	const bool second = FindCount(text) != 0;
	section.mode.aRumbles[KIND] = {};
	section.mode.aRumbles[KIND][second] = FindRumble(text);
}

void ReadRumbleOfEachShot(ModeSection &section, TextReader &text)
{
	for (Rumble &motor : section.mode.aRumbles[RUMBLE_EACH_SHOT])
	{
		motor = FindRumble(text);
		motor.bOn = motor.fIntensity > 0;
	}
}

void ReadAmmoType(ModeSection &section, TextReader &text)
{
	section.mode.nAmmoType = gAmmoManager->RegisterAmmo(text.FindName().c_str());
	section.mode.nRounds = gAmmoManager->GetAmmoTypeData(section.mode.nAmmoType).nClipSize;
}

void ReadBulletsPerShot(ModeSection &section, TextReader &text)
{
	section.mode.nBulletsPerShot = std::min<uint32_t>(FindCount(text), MOST_BULLETS_PER_SHOT);
}

void ReadBurst(ModeSection &section, TextReader &text)
{
	section.mode.dwAllowedRates |= ROF_BURST;
	section.mode.nBurstLength = FindCount(text);
}

void ReadTracer(ModeSection &section, TextReader &text)
{
	section.mode.nTracerInterval = FindCount(text);
	text.FindName(); // the second name decides
	section.mode.bFriendlyTracer = text.FindName() == "tracer_m16";
}

void ReadEmitter(ModeSection &section, TextReader &text)
{
	auto emitter = std::make_shared<const EmitterInfo>(text);
	if (section.mode.emitters.size() < FireModeData::MOST_EMITTERS)
		section.mode.emitters.push_back(std::move(emitter));
	else
		text.Complain("a mode has six emitters at most");
}

void ReadZoomType(ModeSection &section, TextReader &text)
{
	section.zoomName = FindPlainName(text);
	section.zoomLevels.clear();
}

void ReadZoomLevels(ModeSection &section, TextReader &text)
{
	section.zoomLevels.resize(std::min<size_t>(FindCount(text), ZoomManager::MOST_LEVELS));
	for (float &level : section.zoomLevels)
		level = text.FindNumber();
}

constexpr FileKey<ModeSection> MODE_KEYS[] = {
    {"ammotype", ReadAmmoType},
    {"ammotimer", UNUSED_KEY},
    {"bulletspershot", ReadBulletsPerShot},
    {"launchpoint", ReadVector<&FireModeData::vLaunchPoint>},
    {"velocityvectorvariance", UNUSED_KEY}, // or it would pass for the next
    {"velocityvector", ReadVector<&FireModeData::vVelocity>},
    {"shotspread", [](auto &section, auto &text) { section.mode.nShotSpread = FindCount(text); }},
    {"tracer", ReadTracer},

    {"rateoffire", ReadNumbers<&FireModeData::fSecondsPerShot>},
    {"rofnosingle", [](auto &section, auto &) { section.mode.dwAllowedRates &= ~ROF_SINGLE; }},
    {"rofburst", ReadBurst},
    {"rofauto", [](auto &section, auto &) { section.mode.dwAllowedRates |= ROF_AUTOMATIC; }},
    {"fixed", UNUSED_KEY},
    {"needready", [](auto &section, auto &) { section.weapon.bNeedsReadying = true; }},

    {"playermaxaccuracy", ReadNumbers<&FireModeData::fPlayerMaxAccuracy>},
    {"playerminaccuracy", ReadNumbers<&FireModeData::fPlayerMinAccuracy>},
    {"recoil", ReadNumbers<&FireModeData::fRecoilKick, &FireModeData::fRecoilLift>},
    {"reloadat", [](auto &section, auto &text) { section.mode.nReloadAt = ToSInt32(text.FindNumber()); }},
    {"waitidlepitchoffset", [](auto &section, auto &text) { section.weapon.fWaitIdlePitchOffset = text.FindNumber(); }},
    {"zoomtype", ReadZoomType},
    {"zoomlevels", ReadZoomLevels},

    {"{emitter}", ReadEmitter},
    {"emptyeffect", ReadEffect<&FireModeData::pEmptyEffect>},
    {"launcheffect", ReadEffect<&FireModeData::pLaunchEffect>},
    {"sndsinglefire", ReadSound<WEAPONSOUND_SINGLE_FIRE>},
    {"sndburst", ReadSound<WEAPONSOUND_BURST>},
    {"sndautofire", ReadSound<WEAPONSOUND_AUTOMATIC_FIRE>},
    {"sndendfire", ReadSound<WEAPONSOUND_END_OF_FIRE>},
    {"sndreload", ReadSound<WEAPONSOUND_RELOAD>},
    {"sndfireempty", ReadSound<WEAPONSOUND_FIRE_EMPTY>},
    {"sndequip", ReadSound<WEAPONSOUND_EQUIP>},
    {"sndready", ReadSound<WEAPONSOUND_READY>},
    {"vibsinglefire", ReadRumbleOfOneMotor<RUMBLE_SINGLE_FIRE>},
    {"vibautofire", ReadRumbleOfOneMotor<RUMBLE_AUTOMATIC_FIRE>},
    {"vibration", ReadRumbleOfEachShot},
};

void ReadMode(WeaponFile &weapon, TextReader &text)
{
	if (weapon.nModes == WeaponFile::MOST_MODES)
	{
		text.Complain("a weapon has two modes at most");
		return;
	}
	FireModeData &mode = weapon.aModes[weapon.nModes++];
	ModeSection section{weapon, mode};
	ReadSection(MODE_KEYS, section, text);

	if (!section.zoomName.empty())
		mode.nZoomType = gZoomManager->RegisterZoomType(section.zoomName.c_str(), section.zoomLevels);
	mode.dwAllowedRates |= ROF_SPECIAL;
	mode.dwRate = mode.GetDefaultRate();
}

// ---- The other sections

constexpr FileKey<SightInfo> SIGHT_KEYS[] = {
    {"fprotation", [](auto &sights, auto &text) { sights.hip.vRotation = FindVector(text); }},
    {"fpoffset", [](auto &sights, auto &text) { sights.hip.vOffset = FindVector(text); }},
    {"fovx", [](auto &sights, auto &text) { sights.hip.fFOV = text.FindNumber(); }},
    {"sightedfprotation", [](auto &sights, auto &text) { sights.sighted.vRotation = FindVector(text); }},
    {"sightedfpoffset",
     [](auto &sights, auto &text)
     {
	     sights.sighted.vOffset = FindVector(text);
	     sights.bHasSights = true;
     }},
    {"sightedfovx",
     [](auto &sights, auto &text)
     {
	     sights.sighted.fFOV = text.FindNumber();
	     sights.bHasSights = true;
     }},
};
} // namespace

void WeaponFile::Read(TextReader &text)
{
	nModes = 0;
	while (text.NextLine())
		if (text.Take("[mode]"))
			ReadMode(*this, text);
		else if (text.Take("[damagerate]"))
			fDamageRate = text.NextInSection() ? text.FindNumber(fDamageRate) : fDamageRate;
		else if (text.Take("[sightinfo]"))
			ReadSection(SIGHT_KEYS, sights, text);
		else
			text.Reject(text.PeekWord());
}
