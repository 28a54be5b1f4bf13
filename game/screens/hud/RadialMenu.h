#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/ui/ImageArray.h"
#include "game/screens/hud/HudField.h"

#include <array>

class Node;

// Four arms around the reticle, open while the player holds a button. The pointer leans towards one, and letting go
// queues its script line. What the arms offer is the business of the variants (RadialMenus.h).
class RadialMenu : public HudField
{
public:
	enum Arm : int32_t
	{
		NO_ARM = -1,
		UP,
		RIGHT,
		DOWN,
		LEFT
	};

	RadialMenu(HalvecsViewPort &view, const char *prefix); // its name is that and the view's index

	int32_t Init() override;  // 1
	void SendBranchMessage(); // of the selected arm, if that is active
	const char *GetViewPortName() const;

	int32_t FieldRedraw() override;

protected:
	virtual void FillEntries() = 0;
	virtual void VerifyActiveFlags() {} // twice a second, and before a line is sent. Arms begin active.

	void SetEntry(Arm arm, std::string label, std::string line);
	void SetOrder(Arm arm, const char *key, const std::string &call); // one of the view's words, as "cover()"
	void SetActive(Arm arm, bool active, const char *refusal = "you_cant_do_that"); // read by whoever chooses it

	Handle<Node> m_pTarget; // what was under the reticle

private:
	struct Entry
	{
		std::string sLabel; // without one the arm is not there
		std::string sLine;
		bool bActive = true;
		const char *pRefusal = "you_cant_do_that"; // a text's key, while it is not active
	};

	void DrawArm(Arm arm) const;

	ImageArray m_Horizontal{"radialhorizontal"}, m_Vertical{"radialvertical"};
	std::array<Entry, 4> m_aEntries;
	Arm m_nSelected = NO_ARM; // until it is first drawn
	KRAbsoluteTime m_tNextCheck;
};
