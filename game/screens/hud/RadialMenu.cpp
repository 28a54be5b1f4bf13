#include "game/screens/hud/RadialMenu.h"

#include "engine/render/fonts/XFont.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/settings/KRLanguageStrings.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/HalvecsViewPort.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

namespace
{
constexpr KRAbsoluteTime CHECK_PERIOD{500};
constexpr float DEAD_ZONE = 0.02f;

struct ArmLayout
{
	bool vertical;
	int32_t cell;
	KRFLOATRECT picture, label;
};
constexpr ArmLayout ARMS[] = {
    {true, 0, {0, 0.2f, 0.4f, 0.8f}, {0.15f, 0.2f, 0.25f, 0.8f}},
    {false, 1, {0.275f, 0.6f, 0.725f, 1}, {0.45f, 0.6f, 0.55f, 1}},
    {true, 1, {0.6f, 0.2f, 1, 0.8f}, {0.75f, 0.2f, 0.85f, 0.8f}},
    {false, 0, {0.275f, 0, 0.725f, 0.4f}, {0.45f, 0, 0.55f, 0.4f}},
};

RadialMenu::Arm GetArmTowards(WiimoteDevice::Point pointer)
{
	if (std::abs(pointer.x) >= std::abs(pointer.y) && std::abs(pointer.x) > DEAD_ZONE)
		return pointer.x > 0 ? RadialMenu::RIGHT : RadialMenu::LEFT;
	return pointer.y > DEAD_ZONE ? RadialMenu::DOWN : RadialMenu::UP;
}

bool PointsAtAnArm(WiimoteDevice::Point pointer)
{
	return std::max(std::abs(pointer.x), std::abs(pointer.y)) > DEAD_ZONE;
}
} // namespace

RadialMenu::RadialMenu(HalvecsViewPort &view, const char *prefix)
    : HudField(view, (prefix + std::to_string(view.GetIndex())).c_str()), m_pTarget(view.GetCursorOverNode())
{
	SetFieldDepth(DEPTH + 1);
	SetFont("orbitbold", 14);
	ResizeField(0.25f, 0.3f, 0.5f, 0.4f);
}

int32_t RadialMenu::Init()
{
	FillEntries();
	VerifyActiveFlags();
	return 1;
}

const char *RadialMenu::GetViewPortName() const
{
	return m_View.GetName();
}

void RadialMenu::SetEntry(Arm arm, std::string label, std::string line)
{
	m_aEntries[arm] = {std::move(label), std::move(line)};
}

void RadialMenu::SetOrder(Arm arm, const char *key, const std::string &call)
{
	assert(FindLanguageString(key)); // its text
	SetEntry(arm, Translate(key), GetViewPortName() + ("." + call));
}

void RadialMenu::SetActive(Arm arm, bool active, const char *refusal)
{
	m_aEntries[arm].bActive = active;
	m_aEntries[arm].pRefusal = refusal;
}

// Whoever has only given an order by a key meanwhile points nowhere, and is refused nothing.
void RadialMenu::SendBranchMessage()
{
	if (m_nSelected == NO_ARM)
		return;
	VerifyActiveFlags();
	const Entry &entry = m_aEntries[m_nSelected];
	if (entry.bActive && !entry.sLabel.empty())
		gCommander->AddEvent(entry.sLine.c_str(), 1, 0);
	else if (const SkinnedCharacterNode *player = m_View.GetFocusCharacter();
	         player && PointsAtAnArm(gWiimoteDevice->GetReticlePos(false)))
		player->ShowGameMessage(entry.pRefusal);
}

int32_t RadialMenu::FieldRedraw()
{
	m_nSelected = GetArmTowards(gWiimoteDevice->GetReticlePos(false));
	if (const KRAbsoluteTime now = gTimeManager->GetGameTime(); now >= m_tNextCheck)
	{
		m_tNextCheck = now + CHECK_PERIOD;
		VerifyActiveFlags();
	}
	UseViewport();
	for (Arm arm : {UP, RIGHT, DOWN, LEFT})
		DrawArm(arm);
	return Field::FieldRedraw();
}

void RadialMenu::DrawArm(Arm arm) const
{
	constexpr uint32_t OFFERED = 0xFFFFFFC8, IDLE_ARM = 0x33333380, IDLE_LABEL = 0x80808080;
	const Entry &entry = m_aEntries[arm];
	if (entry.sLabel.empty())
		return;
	const ArmLayout &layout = ARMS[arm];
	const bool selected = arm == m_nSelected;
	(layout.vertical ? m_Vertical : m_Horizontal)
	    .DrawImage(layout.cell, layout.picture,
	               !entry.bActive ? IDLE_ARM
	               : selected     ? WHITE
	                              : OFFERED);
	DrawLabel(entry.sLabel, layout.label, XFONT_CENTER, !entry.bActive ? IDLE_LABEL : selected ? HIGHLIGHT : OFFERED);
}
