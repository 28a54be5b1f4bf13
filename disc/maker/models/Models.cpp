/*
 * Reads the texts of shapes and of motions, then writes textures, skeletons with their bone and
 * slot lists, and meshes with their palette materials. MakeModels drives this and reads to the end
 * before it writes, since the palette takes its colours from the shape library and a mesh may hang
 * on a skeleton from any of the motion texts. Mistakes are kept by the readers, and MakeModels and
 * WriteMesh check for them before they write what depends on them.
 */
#include "engine/foundation/KRMath.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/models/Meshes.h"
#include "disc/maker/models/Motions.h"
#include "disc/maker/pictures/TextureFile.h"
#include "disc/maker/shapes/ShapeLibrary.h"

#include <algorithm>
#include <deque>

// Everything in disc/models: shapes in its own files, skeletons and clips in those of its folder "moves".

namespace
{
const std::string FOLDER = "disc/models/";
constexpr KRVECTOR3 DEEPEST_SHADE = {0.36f, 0.38f, 0.48f}; // blue, as all shade is

Picture PaintPalette(const std::vector<PaletteColour> &colours)
{
	if (colours.size() > PALETTE_COLUMNS)
		GiveUp(FOLDER + "palette.txt", "there are too many colours");
	Picture palette(PALETTE_COLUMNS, PALETTE_ROWS, {0, 0, 0, 1});
	for (int column = 0; const PaletteColour &colour : colours)
	{
		for (int row = 0; row < PALETTE_ROWS; ++row)
		{
			// Row 0 keeps the colour as it is, and row 31, at 31 / 31, has it multiplied by the
			// whole of DEEPEST_SHADE. Columns after the last colour stay black.
			const KRVECTOR3 light = Lerp({1, 1, 1}, DEEPEST_SHADE, static_cast<float>(row) / (PALETTE_ROWS - 1));
			palette.At(column, row) = {colour.value.r * light.x, colour.value.g * light.y, colour.value.b * light.z, 1};
		}
		++column;
	}
	return palette;
}

// The soft shadow that ties a figure to the ground
KRCOLORVALUE Blot(float u, float v)
{
	// The max must come before the power: in a corner 1 - 4 * 0.5 is -1, and a negative base with
	// the exponent 1.5 gives NaN.
	return {0.06f, 0.07f, 0.13f, 0.55f * std::pow(std::max(1 - 4 * (Square(u - 0.5f) + Square(v - 0.5f)), 0.0f), 1.5f)};
}

// The same under a vehicle: darker, and square with round corners
KRCOLORVALUE HullShadow(float u, float v)
{
	// At the middle of an edge out is 1 and the shadow ends. It has its full 0.62 up to an out of
	// about 0.47, where 1.9 * (1 - out) passes 1.
	const float out = std::hypot(Square(2 * u - 1), Square(2 * v - 1));
	return {0.06f, 0.07f, 0.13f, 0.62f * std::clamp(1.9f * (1 - out), 0.0f, 1.0f)};
}

// The blur of a rotor, with the ring that its painted tips draw
KRCOLORVALUE RotorDisc(float u, float v)
{
	const float out = 2 * std::hypot(u - 0.5f, v - 0.5f);
	// The tips' colour comes in between 0.88 and 0.93 of the radius, and the disc fades out
	// between 0.95 and 1.
	const float tips = std::clamp((out - 0.88f) / 0.05f, 0.0f, 1.0f), rim = std::clamp((1 - out) / 0.05f, 0.0f, 1.0f);
	const KRVECTOR3 colour = Lerp({0.16f, 0.18f, 0.2f}, {0.9f, 0.76f, 0.42f}, tips);
	return {colour.x, colour.y, colour.z, rim * (0.14f + 0.08f * std::sin(4 * std::atan2(v - 0.5f, u - 0.5f)))};
}

// Of a sight that is looked through: tinted towards its rim, with a dot to aim by
KRCOLORVALUE Lens(float u, float v)
{
	const float out = 2 * std::hypot(u - 0.5f, v - 0.5f);
	if (out < 0.06f)
		return {1, 0.35f, 0.2f, 1};
	return {0.3f, 0.7f, 0.78f, out < 1 ? 0.14f + 0.5f * Square(Square(out)) : 0};
}

// For what is drawn by adding: white where it is hottest, and nothing where the heat is 0.
KRCOLORVALUE Glow(float heat, KRVECTOR3 tint)
{
	// With the tint {1, 0.55, 0.12} a heat of 0.5 gives about {0.88, 0.54, 0.22}, while a heat of
	// 1 passes 1 in each channel and is cut to white. Negative heat counts as 0.
	const KRVECTOR3 colour = Min((tint * 1.5f + KRVECTOR3{1, 1, 1} * Square(heat)) * std::max(heat, 0.0f), {1, 1, 1});
	return {colour.x, colour.y, colour.z, 1};
}

KRCOLORVALUE MuzzleFlash(float u, float v)
{
	const float angle = std::atan2(v - 0.5f, u - 0.5f);
	// Five uneven tongues. The reach stays between 0.22 and 0.48, so the flash ends before the
	// picture's edge at 0.5.
	const float reach = 0.22f + 0.26f * std::pow(0.5f + 0.5f * std::cos(5 * angle + 0.5f * std::sin(3 * angle)), 2.0f);
	return Glow(1.3f * (1 - std::hypot(u - 0.5f, v - 0.5f) / reach), {1, 0.55f, 0.12f});
}

Picture PaintTracer(KRVECTOR3 tint)
{
	// Hottest at u = 1 in the middle row, and black at u = 0. At v = 0 the heat is at most 0, as
	// 1.15 - 1.3 is negative.
	return Picture::Paint(32, 8, [&](float u, float v) { return Glow(u * (1.15f - 2.6f * std::abs(v - 0.5f)), tint); });
}

void WriteTextures(DiscWriter &disc, const ShapeLibrary &shapes)
{
	// One level, because smaller ones would mix neighbouring columns, which are unrelated colours.
	WriteTexture(disc, "palette", PaintPalette(shapes.GetPalette()), TexelFormat::RGBA8, MipLevels::One);
	WriteTexture(disc, "blot", Picture::Paint(32, 32, Blot));
	WriteTexture(disc, "hull_shadow", Picture::Paint(64, 64, HullShadow));
	WriteTexture(disc, "rotor_disc", Picture::Paint(128, 128, RotorDisc));
	WriteTexture(disc, "lens", Picture::Paint(64, 64, Lens));
	WriteTexture(disc, "muzzleflash", Picture::Paint(64, 64, MuzzleFlash));
	WriteTexture(disc, "tracer_m16", PaintTracer({1, 0.6f, 0.15f}));
	WriteTexture(disc, "tracer_ak", PaintTracer({1, 0.2f, 0.12f}));
}

void WriteSkeletons(DiscWriter &disc, const Motions &motions)
{
	for (const Rig &rig : motions.GetRigs())
	{
		disc.Write("skm", rig.GetName(), motions.MakeSkeleton(rig).Write());
		disc.Write("cob", rig.GetName(), "begin\n" + rig.WriteBoneList() + "end\n");
		disc.Write("seq", rig.GetName(), "begin\n" + motions.WriteSlotList(rig) + "end\n");
	}
}

// Nothing comes back for a mesh without a skeleton. The Rigging refers to a rig inside moves,
// which must therefore outlive it.
std::optional<Rigging> FindRigging(const Clause &mesh, const std::deque<Motions> &moves)
{
	const std::string *name = mesh.Find("skeleton");
	if (!name)
		return std::nullopt;
	for (const Motions &motions : moves)
		for (const Rig &rig : motions.GetRigs())
			if (rig.GetName() == *name)
				return Rigging{rig, motions.Strike(rig, "spread")};
	mesh.Refuse("there is no skeleton " + Quoted(*name));
	return std::nullopt;
}

void WriteMesh(DiscWriter &disc, const ShapeLibrary &shapes, const Clause &heading,
               const std::optional<Rigging> &rigging)
{
	heading.ExpectSettings({"skeleton", "axes", "shade", "collisiontype"});
	const Shape shape = shapes.Build(heading.names[0]);
	if (shape.faces.empty())
		heading.Refuse("the mesh has no faces");
	const GltfFile mesh = MakeMesh(heading, shape, rigging ? &*rigging : nullptr);
	// Refuse returns to its caller, so the building above goes on after a refusal. This check has
	// to stand before the first write.
	StopAtMistake(shapes.GetMistake());
	disc.Write("msb", heading.names[0], mesh.Write());
	// Primitive i belongs to material i of the shape. Materials other than the palette's are not
	// written here, nor are those of empty primitives.
	for (size_t i = 0; i < shape.materials.size(); ++i)
		if (shape.materials[i] == PALETTE_MATERIAL && !mesh.primitives[i].indices.empty())
			WriteMaterial(disc, mesh.primitives[i].material, "palette",
			              "collisiontype " + Decimal(heading.GetNumber("collisiontype", 1)) + "\n");
}
} // namespace

void MakeModels(DiscWriter &disc)
{
	ShapeLibrary shapes;
	// A deque leaves its elements in place as it grows, so the clause pointers that a Motions
	// keeps need not survive a move.
	std::deque<Motions> moves;
	for (const std::filesystem::path &file : ListTexts(disc.GetSource(FOLDER)))
	{
		const std::string path = FOLDER + file.string(), text = ReadBytes(disc.GetSource(path));
		if (file.parent_path() == "moves")
			StopAtMistake(moves.emplace_back(path, text).GetMistake());
		else
			shapes.Read(path, text);
	}
	StopAtMistake(shapes.GetMistake());

	WriteTextures(disc, shapes);
	for (const Motions &motions : moves)
		WriteSkeletons(disc, motions);
	for (const Clause *mesh : shapes.GetMeshes())
		WriteMesh(disc, shapes, *mesh, FindRigging(*mesh, moves));
}
