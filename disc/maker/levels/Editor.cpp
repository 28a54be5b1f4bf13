/*
 * Runs the managers of the engine and the game around a disc that is still being written, so that
 * nodes can live in a world without a running game. The constructor raises the global flags,
 * registers the node classes, builds the managers and starts the sound names, in that order; the
 * destructor takes this back from the end. As it also lowers the flags, the lives of two editors
 * must not overlap.
 */
#include "disc/maker/levels/Editor.h"

#include "disc/maker/Library.h"
#include "engine/app/NodeClasses.h"
#include "engine/audio/SoundInfo.h"
#include "engine/effects/ParticleManager.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"
#include "engine/mesh/MeshManager.h"
#include "engine/mesh/animation/AnimationManager.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/ProximityManager.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/scene/lights/LightManager.h"
#include "engine/script/ScriptManager.h"
#include "engine/script/TimeManager.h"
#include "game/ai/navigation/ObstacleManager.h"
#include "game/ai/places/CoverPointManager.h"
#include "game/ai/places/InfoPointManager.h"
#include "game/ai/places/PathManager.h"
#include "game/flow/GameNodeClasses.h"
#include "game/flow/HalvecsEnv.h"
#include "game/vehicles/roads/RoadManager.h"

namespace levels
{
namespace
{
struct DiscSoFar : KRAssetManager
{
	explicit DiscSoFar(const DiscWriter &disc) : KRAssetManager("AssetManager", "")
	{
		auto *library = new KRURLIndex("disc");
		ListDisc(disc, *library);
		AddInputLibrary(library, 0);
		library->Release();
	}
};

} // namespace

// Members are built from the top down and destroyed from the bottom up. So the assets are there
// before the other managers, and the world goes first, while all of those still stand.
struct Editor::Managers
{
	explicit Managers(const DiscWriter &disc) : assets(disc) {}

	DiscSoFar assets;
	Commander commander;
	TimeManager time;
	ScriptManager scripts;
	TextureManager textures{400, 30};
	MaterialManager materials{400};
	MeshManager meshes{500};
	AnimationManager animations;
	LightManager lights{100};
	ParticleManager particles;
	PhysicsManager physics;
	ProximityManager proximity;
	ObstacleManager obstacles;
	CoverPointManager coverPoints;
	InfoPointManager infoPoints;
	PathManager paths;
	RoadManager roads;
	HalvecsEnv world;
};

Editor::Editor(const DiscWriter &disc)
{
	gEditor = gNoGui = true;
	RegisterEngineNodeClasses();
	RegisterGameNodeClasses();
	m_pManagers = std::make_unique<Managers>(disc);
	SoundInfo::Init("sounddata"); // for the names
}

Editor::~Editor()
{
	// The sound names came last and go first; the flags stay up until the managers are gone.
	SoundInfo::Shutdown();
	m_pManagers.reset();
	gEditor = gNoGui = false;
}

HalvecsEnv &Editor::GetWorld() const
{
	return m_pManagers->world;
}

} // namespace levels
