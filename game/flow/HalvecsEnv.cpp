#include "game/flow/HalvecsEnv.h"

#include "engine/app/TimeManager.h"
#include "engine/render/MaterialManager.h"

void HalvecsEnv::Refresh(const KRAbsoluteTime &now)
{
	gMaterialManager->Refresh(now);
	if (gTimeManager->GetGameTime() == KRAbsoluteTime())
		gTimeManager->Start(); // the first frame in which the world moves
}
