/*
 * Checks meshes, their sharing and their instances: lifetime in the manager, neighbours of
 * triangles, materials of each copy, sweeps and decals. The model is a plate with a red and a
 * green half, so two pixels are enough to tell which part was drawn with what. ModelAssets brings
 * the files and managers and must exist before a mesh is asked for; tests that draw make a
 * TestPicture before it.
 */
#include "engine/mesh/Mesh.h"

#include "engine/collision/Collision.h"
#include "engine/foundation/KRMath.h"
#include "engine/mesh/GeometryDecal.h"
#include "engine/mesh/MultiMesh.h"
#include "engine/mesh/tests/Puppet.h"
#include "engine/render/materials/BaseMaterial.h"

#include <gtest/gtest.h>

namespace
{

// A plate at this matrix fills the screen.
const KRMATRIX BEFORE_THE_EYE = Translation({0, 0, -0.5f});

// The points lie in the middle of the left and of the right half of the picture. The textures have
// 200 in their one bright channel, so 100 parts them from black.
std::string GetLeftAndRight()
{
	const auto name = [](GXColor color) { return color.r > 100 ? "red" : color.g > 100 ? "green" : "none"; };
	return std::string(name(GXPeekPixel(160, 228))) + " " + name(GXPeekPixel(480, 228));
}

void ClearPicture()
{
	// With both transforms identity, model units are screen units and a plate from -1 to 1 covers
	// all. Without the clearing, a half that is no longer drawn would still show its old colour.
	gKRRenderer->Clear(true, true);
	gKRRenderer->SetTransformIdentity(KRTRANSFORM_PROJECTION);
	gKRRenderer->SetTransformIdentity(KRTRANSFORM_VIEW);
}

std::string Draw(MultiMesh &model)
{
	ClearPicture();
	model.Render(BEFORE_THE_EYE, KRRENDER_MAIN, {});
	return GetLeftAndRight();
}

TEST(MeshManager, SharesAMeshUntilItsLastUseEnds)
{
	ModelAssets assets;
	Mesh *plate = gMeshManager->GetNamedMesh("plate");
	{
		const MeshRef second("plate"), third = second;
		EXPECT_EQ(third.Get(), plate);
		// This ends the use that GetNamedMesh began. The two references still hold the mesh, so
		// the count stays 1 until the block closes, and then the plate's materials go with it.
		gMeshManager->ReleaseMesh(plate);
		EXPECT_EQ(gMeshManager->CountMeshes(), 1u);
	}
	EXPECT_EQ(gMeshManager->CountMeshes(), 0u);
	EXPECT_EQ(gMaterialManager->GetMaterialIndexByName("red"), -1);

	EXPECT_TRUE(MeshRef(Mesh::QUAD));
	testing::internal::CaptureStderr();
	EXPECT_FALSE(MeshRef("missing"));
	EXPECT_FALSE(MeshRef("missing"));
	// The second failure must be silent, so the capture has to begin before the first.
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "missing.msb: there is no such file\n");
}

TEST(Mesh, FindsNeighboursAcrossItsPrimitives)
{
	ModelAssets assets;
	const MeshSurface surface = MeshRef("plate")->BuildSurface();
	// The halves have 4 corners each, and the 2 on the line x = 0 are merged. An entry names the
	// triangle across the edge from that corner to the next: triangle 0 has the border below, 3
	// across the middle and 1 across the diagonal.
	EXPECT_EQ(surface.positions.size(), 6u);
	constexpr int32_t EDGE = MeshSurface::BOUNDARY;
	EXPECT_EQ(surface.neighbours,
	          (std::vector<std::array<int32_t, 3>>{{EDGE, 3, 1}, {0, EDGE, EDGE}, {EDGE, EDGE, 3}, {2, EDGE, 0}}));
}

TEST(MultiMesh, DrawsEachCopyWithItsOwnMaterialsAndSwitches)
{
	TestPicture picture;
	ModelAssets assets;
	MultiMesh model;
	ASSERT_TRUE(model.LoadMesh("plate", 1));
	EXPECT_TRUE(model.LoadMaterial(0, "plate", 1)); // the disc has none of that name
	EXPECT_EQ(Draw(model), "red green");

	MultiMesh copy = model;
	// Material 1 is the right half, and there is no material 2. With material 0 hidden the copy
	// shows "none red", while the model it was made from keeps "red green".
	EXPECT_TRUE(copy.LoadMaterial(1, "red", 1));
	EXPECT_FALSE(copy.LoadMaterial(2, "red", 1));
	copy.GetMeshInstance(1)->SetMaterialVisible(0, false);
	EXPECT_EQ(Draw(copy), "none red");
	EXPECT_EQ(Draw(model), "red green");

	model.SetMeshinstanceVisible(1, false);
	EXPECT_EQ(Draw(model), "none none");
}

TEST(MultiMesh, AnswersASweepInTheWorldWithItsOwnMaterial)
{
	ModelAssets assets;
	MultiMesh model;
	ASSERT_TRUE(model.LoadMesh("plate"));
	model.LoadMaterial(0, "green");
	const KRMATRIX wall = RotationY(Radians(90)) * Translation({100, 0, 0}); // it faces +X, with its left half up

	// The wall spans y from -1 to 1, so y = 2 passes beside it. At z = 0.5 the ray meets the left
	// half, whose red was replaced in this model alone.
	EXPECT_FALSE(model.SphereIntersects({{110, 2, 0.5f}, {-20, 0, 0}, 0, SWEEP_SHOT}, wall));
	const auto hit = model.SphereIntersects({{110, 0.2f, 0.5f}, {-20, 0, 0}, 0, SWEEP_SHOT}, wall);
	ASSERT_TRUE(hit);
	EXPECT_LT(Distance(hit->point, {100, 0.2f, 0.5f}), 1e-3f);
	EXPECT_LT(Distance(hit->normal, {1, 0, 0}), 1e-3f);
	EXPECT_EQ(hit->GetHitMaterial()->GetName(), "green");
}

TEST(NodeDecals, LieAboveTheSurfaceAndMoveWithTheirNode)
{
	TestPicture picture;
	ModelAssets assets;
	const GeometryDecal onWall(nullptr, -1, {}, RotationY(Radians(90)));
	EXPECT_LT(Distance(onWall.GetWorldMatrix().GetPos(), {0.2f, 0, 0}), 1e-5f);

	NodeDecals decals;
	const KRMATRIX whenHit = RotationZ(1) * Translation({50, 60, 70});
	// One decal more than MOST is added, so the first and only red one must give way. The places
	// are handed over in the world along with the node's matrix of that moment, and drawn with
	// another one.
	for (size_t i = 0; i <= NodeDecals::MOST; ++i) // the first alone is on the right
		decals.Add(MeshRef(Mesh::QUAD).Get(), MaterialRef(i ? "green" : "red").Get(), {},
		           Translation({i ? -0.5f : 0.5f, 0, 0}) * whenHit, whenHit);

	ClearPicture();
	decals.Render(KRRENDER_MAIN, {}, BEFORE_THE_EYE);
	EXPECT_EQ(GetLeftAndRight(), "green none");
}

} // namespace
