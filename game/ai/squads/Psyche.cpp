#include "game/ai/squads/Psyche.h"

#include "engine/app/BaseApp.h"
#include "engine/foundation/KRMath.h"

PsycheModelTrait::PsycheModelTrait() : m_fRecoveryRate(gBaseApp->GetConstantFloat("psyche_recovery_rate"))
{
	Update(0);
}

void PsycheModelTrait::Add(float &modifier, float amount)
{
	modifier += amount * (2 - 2 * m_fStrength);
	Update(0);
}

void PsycheModelTrait::CarryOver(float value)
{
	m_fTemporaryModifier = value - m_fPermanentModifier - m_fMissionModifier;
	Update(0);
}

// What would carry him beyond 0 or 1 is dropped, so that he recovers as soon as the pressure ends.
float PsycheModelTrait::Update(float seconds)
{
	m_fTemporaryModifier = Approach(m_fTemporaryModifier, 0, seconds * m_fRecoveryRate);
	const float base = m_fPermanentModifier + m_fMissionModifier;
	m_fValue = base + m_fTemporaryModifier;
	if (m_fValue < m_fMinimum)
	{
		if (m_fValue < 0)
			m_fTemporaryModifier = -base;
		m_fValue = m_fMinimum;
	}
	if (m_fValue > m_fMaximum)
	{
		if (m_fValue > 1)
			m_fTemporaryModifier = 1 - base;
		m_fValue = m_fMaximum;
	}
	return m_fValue;
}
