#include "game/flow/HalvecsEnv.h"

#include "engine/render/materials/MaterialManager.h"
#include "engine/script/TimeManager.h"

void HalvecsEnv::Refresh(const KRAbsoluteTime &now)
{
	gMaterialManager->Refresh(now);
	if (gTimeManager->GetGameTime() == KRAbsoluteTime())
		gTimeManager->Start(); // the first frame in which the world moves
}
