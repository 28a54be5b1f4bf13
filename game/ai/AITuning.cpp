#include "game/ai/AITuning.h"

#include "engine/app/BaseApp.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Random.h"

namespace
{
constexpr size_t MOST_AFFECTERS = 128;

float Constant(const std::string &name)
{
	return gBaseApp->GetConstantFloat(name.c_str());
}

AITuning::Duration LoadDuration(const std::string &name)
{
	return {Constant(name + "Base"), Constant(name + "Variance")};
}

AITuning::ChanceByRange LoadChances(const std::string &name)
{
	return {Constant(name + "ShortRange"), Constant(name + "OptimumRange"), Constant(name + "LongRange")};
}

AITuning::Temper LoadFace(const std::string &name)
{
	return {Constant(name + "DisciplineCheck"), Constant(name + "MoraleCheck")};
}
} // namespace

float AITuning::Duration::Draw() const
{
	return fBase + RandomShare() * fVariance;
}

void AITuning::LoadConstants()
{
	m_fSurityDecayRate = Constant("AISurityDecayRate");
	m_fSightDistance = Constant("AISightDistance");
	m_fSightFOV = Constant("AISightFOV");
	m_fSightInterval = Constant("AISightInterval");
	m_fHearWeaponFireDistance = Constant("HearWeaponFireDistance");
	m_fDeafHearWeaponFireDistance = Constant("DeafHearWeaponFireDistance");

	m_fChooseROFDelay = Constant("AIChooseROFDelay");
	m_fROFSniperDelay = Constant("ROFSniperDelay");
	m_SingleLongDelay = LoadDuration("ROFSingleLongDelay");
	m_SingleShortDelay = LoadDuration("ROFSingleShortDelay");
	m_AutomaticBurstDelay = LoadDuration("ROFAutomaticBurstDelay");
	m_AKBurstLength = LoadDuration("ROFAKBurstLength");
	m_249ShortBurstLength = LoadDuration("ROF249ShortBurstLength");
	m_249LongBurstLength = LoadDuration("ROF249LongBurstLength");
	m_50CalShortBurstLength = LoadDuration("ROF50CalShortBurstLength");
	m_50CalLongBurstLength = LoadDuration("ROF50CalLongBurstLength");
	m_afAK74SingleChance = LoadChances("AK74SingleChance");
	m_afAK74BurstChance = LoadChances("AK74BurstChance");
	m_afM16BurstChance = LoadChances("M16BurstChance");
	m_fAK74IntermittentChance = Constant("AK74IntermittentChance");
	m_fM16IntermittentChance = Constant("M16IntermittentChance");

	m_fMaxShotStressRange = Constant("MaxShotStressRange");
	m_fReticleOverShotStress = Constant("ReticleOverShotStress");
	m_fMotivateLength = Constant("AIMotivateLength");
	m_fComplyLength = Constant("AIComplyLength");
	m_fMinPinnedInterval = Constant("MinPinnedInterval");
	m_fTakingFireDelay = Constant("TakingFireDelay");

	m_FaceAggression = LoadFace("FaceAggression");
	m_FaceSnarl = LoadFace("FaceSnarl");
	m_FaceFear = LoadFace("FaceFear");
	m_fFaceGrimaceHitTime = Constant("FaceGrimaceHitTime");
	m_AfraidBreathing = {Constant("DisciplineToAfraidBreathe"), Constant("MoraleToAfraidBreathe")};
	m_dwHealthToCough = gBaseApp->GetConstantSInt32("HealthToCough");
	m_dwHealthToHack = gBaseApp->GetConstantSInt32("HealthToHack");
}

void AITuning::LoadAffecters()
{
	m_aAffecters.clear();
	for (TextReader text(Asset("txt", "affecters")); text.NextLine();)
	{
		const Affecter affecter = {{text.FindNumber(), text.FindNumber()},
		                           {text.FindNumber(), text.FindNumber()},
		                           FourCC(text.FindName().c_str())};
		if (affecter.dwCode == 0)
			text.Complain("an affecter is four numbers and a name");
		else if (m_aAffecters.size() == MOST_AFFECTERS)
			text.Complain("too many affecters");
		else
			m_aAffecters.push_back(affecter);
	}
}
