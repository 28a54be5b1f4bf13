#include "platform/wii/VibrationSystem.h"

#include "engine/app/BaseApp.h"
#include "engine/scene/Node.h"

static VibrationSystem gVibration;
VibrationSystem *gpVibration = &gVibration;

bool VibrationSystem::Start(uint32_t controller, uint32_t motor, float attack, float intensity, float decay)
{
	int32_t slot;
	return decay > 0 && StartSustained(controller, motor, &slot, attack, intensity, decay);
}

bool VibrationSystem::StartSustained(uint32_t controller, uint32_t motor, int32_t *slot, float attack, float intensity,
                                     float)
{
	if (m_bPaused || controller != 0 || motor > 1)
		return false;
	*slot = -1;
	for (size_t i = 0; i < m_Taken.size(); ++i)
		if (!m_Taken[i])
		{
			m_Taken[i] = attack != 0 || intensity != 0;
			*slot = static_cast<int32_t>(i);
			return true;
		}
	return false;
}

int32_t VibrationSystem::FindControllerSlot(const Node *node)
{
	return node && gBaseApp && gBaseApp->GetInputFocus() == node ? 0 : -1;
}
