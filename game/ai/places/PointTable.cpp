/*
 * Tells whether and where a placed point stands, and stores its scene by name; a point without a
 * scene counts as unused.
 */
#include "game/ai/places/PointTable.h"

#include "engine/foundation/KRString.h"
#include "engine/scene/Node.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"

bool PlacedPoint::IsListed(const KRStringList *scenes) const
{
	return IsUsed() && (!scenes || scenes->Exists(GetScene()->GetResourceName().c_str(), true));
}

int32_t PlacedPoint::FindSpace() const
{
	return IsUsed() ? GetScene()->GetObstacleSpaceID(position) : -1;
}

void SceneOf::ListFields(Record &record)
{
	std::string name = point.IsListed(scenes) ? point.GetScene()->GetResourceName() : "";
	record(FixedText(name, STORED_NAME_SIZE));
	// A record that has failed leaves the point's scene as it was, so a damaged name is not looked
	// up.
	if (record.IsLoading() && !record.HasFailed())
		point.scene = name.empty() ? nullptr : gEnvironment->GetLevel().GetScene(name.c_str());
}
