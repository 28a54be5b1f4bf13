/*
 * Brings up the application with its managers, builds a level from boxes, and drives it frame by
 * frame on a clock that Step winds. AddScene, AddWall and AddDoorway break boxes down into sides
 * with GetSide. AddSurface turns sides into triangles that are both drawn and collided with,
 * whereas the sides of a doorway become portals. Run repeats Step, and Draw renders the current
 * state without moving the clock.
 */
#include "tests/TestScene.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/collision/OBBTree.h"
#include "engine/physics/ProximityManager.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/scene/cameras/BaseCameraNode.h"
#include "engine/scene/level/KRZone.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/script/TimeManager.h"
#include "engine/ui/FieldManager.h"
#include "game/flow/HalvecsEnv.h"
#include "platform/console/console.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

namespace
{
using Quad = std::array<KRVECTOR3, 4>;

// The side of a box that faces along an axis or against it, counter-clockwise as seen from outside
Quad GetSide(KRVECTOR3 lowest, KRVECTOR3 highest, int axis, bool along)
{
	// edge(n) is the extent of the box along axis n, as a vector, with n taken modulo 3.
	const auto edge = [size = highest - lowest](int n)
	{ return KRMATRIX().GetRow(n % 3) * Dot(size, KRMATRIX().GetRow(n % 3)); };
	const KRVECTOR3 corner = along ? lowest + edge(axis) : lowest;
	// The order of u and v decides which way the side faces. Along axis 2, u runs in x and v in y,
	// so their cross product points to +z; against the axis they swap, and it points to -z.
	const KRVECTOR3 u = edge(axis + (along ? 1 : 2)), v = edge(axis + (along ? 2 : 1));
	return {corner, corner + u, corner + u + v, corner + v};
}

// To be seen and to be hit
void AddSurface(KRSceneContainer &scene, const std::vector<Quad> &quads, const KRBoundingBox &bounds,
                const char *material)
{
	std::vector<KRVECTOR3> corners;
	for (const Quad &quad : quads)
		corners.insert(corners.end(), {quad[0], quad[1], quad[2], quad[0], quad[2], quad[3]});
	const auto count = static_cast<uint32_t>(corners.size());
	std::vector<uint16_t> indices(count);
	// Triangles share no corners, so the indices simply count up: the 6 sides of a wall give 36.
	// They have 16 bits, which limits one surface to 65536 corners.
	std::iota(indices.begin(), indices.end(), 0);

	auto *vertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)}}, count);
	std::ranges::copy(corners, static_cast<KRVECTOR3 *>(vertices->Lock(KRSTREAM_POSITION)));
	vertices->Unlock(KRSTREAM_POSITION);
	auto renderable = std::make_unique<KRRenderable>(vertices, new KRIndexBuffer(indices));
	renderable->AddMaterial({material, KRPRIMITIVETYPE_TRIANGLELIST, 0, count, 0, count});
	renderable->m_Bounds = bounds;
	auto zone = std::make_unique<KRZone>();
	zone->AddRenderable(std::move(renderable));
	zone->SetLightMapTexture("whitelightmap");
	scene.AddZone(std::move(zone));

	std::vector<CollisionTriangle> triangles;
	for (uint32_t i = 0; i < count; i += 3)
		triangles.push_back(
		    {corners[i], corners[i + 1], corners[i + 2], gMaterialManager->GetMaterialIndexByName(material)});
	scene.AddTerrain(std::make_unique<OBBTree>(triangles));
}
} // namespace

TestScene::TestScene(Start start) : FreshStart(HalvecsStartScreen::DONE)
{
	EXPECT_EQ(app.InitApp(""), 0);
	app.RequestMode(eHALVECS_STARTING_UP); // which has no screen
	gAudioManager->MainStartup();
	app.InitGameManagers();
	app.SetNumViewPorts(1);
	app.ShowViewPorts(true);
	gProximityManager->SetActive(true);

	// With EMPTY the level has no scene yet, so GetScene and the default scene arguments need an
	// AddScene first.
	if (start == WITH_FIELD)
		AddScene("field", {-HALF_WIDTH, -HALF_WIDTH, 0}, {HALF_WIDTH, HALF_WIDTH, HEIGHT});
	static_cast<HalvecsEnv *>(gEnvironment)->StartLevel();
	Step(); // away from time 0, which stands for loading
}

KRSceneContainer &TestScene::AddScene(const char *name, KRVECTOR3 lowest, KRVECTOR3 highest, const char *material)
{
	KRSceneContainer &scene = GetLevel().AddScene(std::make_unique<KRSceneContainer>(name));
	// The box is squeezed to no height, and its upper side is the floor at lowest.z. The bounds
	// still cover the full height.
	AddSurface(scene, {GetSide(lowest, {highest.x, highest.y, lowest.z}, 2, true)}, {lowest, highest}, material);
	if (!gCamera->GetScene())
		gCamera->SetScene(&scene);
	return scene;
}

void TestScene::AddWall(KRVECTOR3 lowest, KRVECTOR3 highest, KRSceneContainer *scene, const char *material)
{
	std::vector<Quad> sides;
	// The sides come in pairs, against and along x, y and z: side 3 gives axis 1, along.
	for (int side = 0; side < 6; ++side)
		sides.push_back(GetSide(lowest, highest, side / 2, side % 2));
	AddSurface(scene ? *scene : GetScene(), sides, {lowest, highest}, material);
}

void TestScene::AddDoorway(KRSceneContainer &lower, KRSceneContainer &higher, KRVECTOR3 lowest, KRVECTOR3 highest)
{
	// The axis is the one without thickness. A box from (100, -50, 0) to (100, 50, 200) gives axis
	// 0, a half of (0, 50, 100) and a middle of (100, 0, 100), around which the corners of both
	// portals are laid.
	const int axis = lowest.x == highest.x ? 0 : lowest.y == highest.y ? 1 : 2;
	const KRVECTOR3 half = (highest - lowest) / 2;
	const auto add = [&](KRSceneContainer &from, const KRSceneContainer &to, bool along)
	{
		const std::string name = from.GetResourceName() + "_" + to.GetResourceName();
		from.AddPortal(gCommander->GetNextName(name.c_str()), GetSide(-half, half, axis, along),
		               Translation(lowest + half));
	};
	add(lower, higher, true);
	add(higher, lower, false);
	GetLevel().FixPortals();
}

void TestScene::Place(Node &node, const char *name, KRVECTOR3 position, KRSceneContainer *scene)
{
	node.Init(name, true);
	node.SetScene(scene ? scene : &GetScene());
	node.Place(Translation(position));
}

Node &TestScene::AddFromScript(const char *script, const char *name, KRVECTOR3 position)
{
	Node *node = gCommander->LoadNode(script, name);
	if (!node)
		throw std::runtime_error(std::string(script) + ".nod makes no node"); // which fails the test
	node->SetScene(&GetScene());
	node->Place(Translation(position));
	return *node;
}

void TestScene::PutAsset(const char *kind, const char *name, std::string bytes)
{
	// A list never moves its strings, so bytes handed over earlier stay where they are when more
	// assets follow.
	Game::PutAsset(kind, name, m_Assets.emplace_back(std::move(bytes)));
}

void TestScene::Step()
{
	++m_nFrames;
	// Taking the difference of two rounded-down times keeps whole milliseconds from drifting: the
	// first frames last 16, 17 and 17, and 60 frames make exactly 1000.
	ConsoleClock::Advance(m_nFrames * 1000 / 60 - (m_nFrames - 1) * 1000 / 60);
	gTimeManager->UpdateTime();
	gAudioManager->Update();
	gFieldManager->ProcessFieldIdle();
	app.Refresh(gTimeManager->GetGameTime());
}

void TestScene::Run(float seconds)
{
	for (long frames = std::lround(seconds * 60); frames > 0; --frames)
		Step();
}

HalvecsViewPort &TestScene::GetView() const
{
	return *app.GetViewPort();
}

void TestScene::Look(KRVECTOR3 from, KRVECTOR3 at, KRSceneContainer *scene)
{
	// The two points must differ, or there is no direction to normalize.
	KRMATRIX placement = BaseCameraNode::SetMatFromViewVec(Normalized(at - from));
	placement.SetPos(from);
	GetView().GetCamera()->JumpTo(placement, scene ? scene : &GetScene());
}

void TestScene::Draw()
{
	ConsoleDropDrawing(false);
	gKRRenderer->SetViewport(GetView().GetViewport());
	gKRRenderer->Clear(true, true);
	GetView().FieldRedraw();
}
