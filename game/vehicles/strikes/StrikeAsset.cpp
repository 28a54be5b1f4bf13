#include "game/vehicles/strikes/StrikeAsset.h"

#include "engine/files/FileKeys.h"
#include "engine/files/KRAssetManager.h"

#include <utility>

namespace
{
constexpr size_t MOST_RUNS = 3;

constexpr std::string_view STAGE_NAMES[STAGES] = {"inbound",    "patrol",    "attack", "fire",
                                                  "comearound", "vectorout", "exit"};

constexpr std::pair<std::string_view, StageInstruction::Type> INSTRUCTIONS[] = {
    {"velocity", StageInstruction::VELOCITY},
    {"waitdistance", StageInstruction::WAIT_DISTANCE},
    {"deltavector", StageInstruction::DELTA_VECTOR},
    {"deltavelocity", StageInstruction::DELTA_VELOCITY},
    {"desiredvelocity", StageInstruction::DESIRED_VELOCITY},
    {"fire", StageInstruction::FIRE},
    {"sndexit", StageInstruction::SOUND_EXIT},
    {"vectortotarget", StageInstruction::VECTOR_TO_TARGET},
    {"waitorientation", StageInstruction::WAIT_ORIENTATION},
    {"waittime", StageInstruction::WAIT_TIME},
    {"waitspeed", StageInstruction::WAIT_SPEED},
    {"leveloff", StageInstruction::LEVEL_OFF},
};

constexpr StageInstruction::Type WITHOUT_VALUE[] = {StageInstruction::FIRE, StageInstruction::WAIT_ORIENTATION,
                                                    StageInstruction::WAIT_SPEED, StageInstruction::LEVEL_OFF};

// A line that is no instruction leaves the slot as it was.
void ReadInstruction(TextReader &text, CHARACTER_VOICE_ID voice, StageInstruction &slot)
{
	const auto *known = std::ranges::find_if(INSTRUCTIONS, [&](const auto &row) { return text.Take(row.first); });
	if (known == std::end(INSTRUCTIONS))
		return (void)text.Complain("this is no instruction for an aircraft");

	slot = {};
	slot.nType = known->second;
	if (slot.nType == StageInstruction::DELTA_VECTOR)
		slot.vAngles = FindVector(text);
	else if (slot.nType == StageInstruction::SOUND_EXIT)
		slot.nLine = gAudioManager->GetVoiceID(text.FindName().c_str(), voice);
	else if (!std::ranges::count(WITHOUT_VALUE, slot.nType))
		slot.fValue = text.FindNumber();

	if (slot.nType == StageInstruction::WAIT_DISTANCE)
		slot.bFlag = text.FindName() == "GT";
	else if (slot.nType == StageInstruction::VECTOR_TO_TARGET)
		slot.bFlag = slot.fValue >= 1;
}

void ReadStage(TextReader &text, CHARACTER_VOICE_ID voice, AttackRun &run)
{
	const Stage named = FindStageByName(text.FindName());
	if (named == STAGES)
		text.Complain("there is no such stage, so this one is \"inbound\"");
	AttackStage &stage = run.aStages[named == STAGES ? STAGE_INBOUND : named];
	stage.nCount = 0;
	while (text.NextLine())
	{
		if (text.Take("endstage"))
			return;
		if (stage.nCount < stage.aInstructions.size())
			ReadInstruction(text, voice, stage.aInstructions[stage.nCount++]);
		else
			text.Complain("the stage is full");
	}
	text.Complain("the last stage has no end");
}

void ReadAttackType(AttackRun &run, TextReader &text)
{
	const std::string type = text.FindName();
	run.nAttackType = type == "forwardstrafe" ? AttackRun::FORWARD_STRAFE
	                  : type == "barrage"     ? AttackRun::BARRAGE
	                                          : AttackRun::FIRE_AND_FORGET;
}

void ReadDuration(AttackRun &run, TextReader &text)
{
	if (text.FindName() != "time") // no aircraft goes by that
		run.nRoundsPerPull = FindCount(text);
}

void ReadOrdnance(AttackRun &run, TextReader &text)
{
	run.sName = text.FindName();
	run.nOrdnance = std::min(FindCount(text), AttackRun::MOST_ORDNANCE);
	const bool exists = gAssetManager->AssetExists("amm", run.sName.c_str()) || text.Complain("no such ammunition");
	run.nArmament = exists ? AttackRun::ORDNANCE : AttackRun::UNARMED;
}

void ReadWeapon(AttackRun &run, TextReader &text)
{
	run.sName = text.FindName();
	const auto has = [&](const char *kind) { return gAssetManager->AssetExists(kind, run.sName.c_str()); };
	const bool exists = (has("nod") && has("wpn")) || text.Complain("no such weapon");
	run.nArmament = exists ? AttackRun::WEAPON : AttackRun::UNARMED;
}

constexpr FileKey<AttackRun> RUN_KEYS[] = {
    {"attacktype", ReadAttackType},
    {"attackduration", ReadDuration},
    {"ordinance", ReadOrdnance},
    {"weapon", ReadWeapon},
};

AttackRun ReadRun(TextReader &text, CHARACTER_VOICE_ID voice)
{
	AttackRun run;
	while (text.NextInSection("{["))
		if (text.Take("stage"))
			ReadStage(text, voice, run);
		else
			ReadKey(RUN_KEYS, run, text);
	return run;
}

void ReadAbsoluteRotation(StrikeAsset &asset, TextReader &text)
{
	asset.fStartRotation = text.FindNumber();
	asset.bAbsoluteRotation = true;
}

void ReadFlybySound(StrikeAsset &asset, TextReader &text)
{
	asset.sFlybySound = text.FindName();
	asset.bFlybyPositional = text.FindNumber() != 0;
}

constexpr FileKey<StrikeAsset> ASSET_KEYS[] = {
    {"absoluterot", ReadAbsoluteRotation},
    {"assettype", [](auto &asset, auto &text) { asset.sType = text.FindName(); }},
    {"startdist", [](auto &asset, auto &text) { asset.fStartDistance = text.FindNumber(); }},
    {"startrot", [](auto &asset, auto &text) { asset.fStartRotation = text.FindNumber(); }},
    {"altitude", [](auto &asset, auto &text) { asset.fAltitude = text.FindNumber(); }},
    {"sndflyby", ReadFlybySound},
    {"[patrol]", UNUSED_KEY},
};
} // namespace

Stage FindStageByName(std::string_view name)
{
	return static_cast<Stage>(std::ranges::find(STAGE_NAMES, name) - STAGE_NAMES);
}

void StrikeAsset::Read(TextReader &text, CHARACTER_VOICE_ID voice)
{
	while (text.NextInSection("{"))
		if (!text.Take("[attackrun]"))
			ReadKey(ASSET_KEYS, *this, text);
		else if (AttackRun run = ReadRun(text, voice); runs.size() < MOST_RUNS)
			runs.push_back(std::move(run));
		else
			text.Complain("an aircraft flies three runs at most");
}

bool StrikeAsset::IsArmed() const
{
	return std::ranges::any_of(runs, [](const AttackRun &run) { return run.nArmament != AttackRun::UNARMED; });
}
