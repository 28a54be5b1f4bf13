#include "game/vehicles/strikes/AirstrikeInfo.h"

#include "engine/audio/SoundInfo.h"
#include "engine/files/Asset.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/script/Commander.h"
#include "game/vehicles/strikes/AircraftNode.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr size_t MOST_ASSETS = 8;
constexpr CHARACTER_VOICE_ID AIR_CONTROLLER_VOICE = 46, PILOT_VOICE = 51;

void Launch(const StrikeAsset &asset, size_t index, Node &target)
{
	const std::string name = asset.sType + "_" + std::to_string(index);
	Node *node = gCommander->LoadNode(asset.sType.c_str(), name.c_str());
	auto *aircraft = dynamic_cast<AircraftNode *>(node);
	if (!aircraft)
	{
		Complain(asset.sType + ".nod", "makes no aircraft");
		delete node;
		return;
	}
	aircraft->SetAttackRuns(asset.runs);
	aircraft->StrikeInit(asset, target, index == 0);
	aircraft->SetFlightSound(asset.sFlybySound.c_str(), asset.bFlybyPositional);
}
} // namespace

AirstrikeInfo::AirstrikeInfo(Node *target)
    : StrikeInfo(target, {gPlayerVoiceID, AIR_CONTROLLER_VOICE, PILOT_VOICE}, "mus_cobra_attack")
{
}

void AirstrikeInfo::LoadScript(const char *name)
{
	if (!ScriptExists(name))
		return;
	for (TextReader text(Asset("txt", name)); text.NextLine();)
		if (text.Take("{asset}"))
			ReadAsset(text);
		else if (text.Take("sndmusic"))
			m_nCallMusic = gAudioManager->GetSoundID(SoundInfo::ReadName(text).c_str());
		else if (text.Take("newvfac"))
			ReadVoice(text, m_Voices.nObserver);
		else if (text.Take("newvpilot"))
			ReadVoice(text, m_Voices.nStriker);
		else if (!ReadLine(text) && !text.Take("voicefac") && !text.Take("voicepilot")) // both were numbers once
			text.Reject(text.PeekWord());
}

void AirstrikeInfo::ReadAsset(TextReader &text)
{
	StrikeAsset asset;
	asset.Read(text, m_Voices.nObserver);
	if (!gAssetManager->AssetExists("nod", asset.sType.c_str()))
		text.Complain("there is no aircraft \"" + asset.sType + "\"");
	else if (asset.runs.empty())
		text.Complain("the aircraft has no run to fly");
	else if (m_Assets.size() == MOST_ASSETS)
		text.Complain("a strike has eight aircraft at most");
	else
		m_Assets.push_back(std::move(asset));
}

void AirstrikeInfo::Request(KRAbsoluteTime now)
{
	m_bHasFired = false;
	StartMusic(m_nCallMusic);
	StrikeInfo::Request(now);
}

bool AirstrikeInfo::RefreshAttack()
{
	if (Node *target = m_pTarget.Get())
		InitiateStrike(*target);
	if (std::ranges::none_of(m_Assets, &StrikeAsset::IsArmed)) // then no shot will end the music
		FadeMusic();
	return true;
}

void AirstrikeInfo::InitiateStrike(Node &at) const
{
	for (size_t index = 0; index < m_Assets.size(); ++index)
		Launch(m_Assets[index], index, at);
}

void AirstrikeInfo::AssetFiredOrdinance()
{
	if (std::exchange(m_bHasFired, true))
		return;
	FadeMusic();
	AlarmTheAI(true, true);
}
