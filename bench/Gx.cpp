// How long a frame takes that looks like the game's: light-mapped ground under four lights and fog, 30,000 triangles in
// 300 draws. The same frames are then drawn with OpenGL's calls made empty, which leaves our own share.
//
//     SDL_VIDEODRIVER=offscreen HALVECS_SHOT=2:ground.png bench_Gx

#include "platform/console/gx.h"
#include "bench/EmptyOpenGL.h"
#include "platform/console/console.h"
#include "platform/console/vi.h"

#include <cmath>
#include <cstdio>
#include <vector>

namespace
{

using enum GXTevInput;

// Only half as many squares lie in depth, so a patch has 10 × 5 squares or 100 triangles, and the
// 300 patches have 30,000.
constexpr int kAcross = 20, kDeep = 15, kSteps = 10; // patches, and squares across each
constexpr float kSize = 120;                         // of a patch

float Height(float x, float y)
{
	return 25 * std::sin(x / 90) * std::cos(y / 110);
}

// One piece of ground, as the game's geometry is kept: its own arrays and one list of draws
struct Patch
{
	Patch(int column, int row)
	{
		const float left = (float(column) - float(kAcross) / 2) * kSize, near = float(row) * kSize;
		for (int y = 0; y <= kSteps / 2; y++)
		{
			// y counts to 5 and is doubled, so both fractions run from 0 to 1 and the patch is as
			// deep as it is wide.
			for (int x = 0; x <= kSteps; x++)
				AddCorner(left, near, float(x) / kSteps, float(y) * 2 / kSteps);
		}
		std::vector<uint16_t> indices;
		for (int y = 0; y < kSteps / 2; y++)
		{
			for (int x = 0; x < kSteps; x++)
			{
				// Corners are numbered row by row, 11 to a row. The first square gives the
				// triangles 0, 1, 11 and 11, 1, 12.
				const int corner = y * (kSteps + 1) + x, above = corner + kSteps + 1;
				for (const int index : {corner, corner + 1, above, above, corner + 1, above + 1})
					indices.push_back(uint16_t(index));
			}
		}
		// Three floats make a place, so this is the number of corners, 66. The arrays are
		// described only now, when the vectors have stopped growing and their data no longer
		// moves. The strides are 12 bytes for three floats and 8 for two.
		const uint32_t count = uint32_t(places.size() / 3);
		GXInitArray(placeArray, places.data(), count, 12);
		GXInitArray(normalArray, normals.data(), count, 12);
		GXInitArray(textureArray, textures.data(), count, 8);
		GXInitArray(lightMapArray, lightMaps.data(), count, 8);
		// The list records the draw with its indices but without arrays, so Draw has to set these
		// before it calls the list.
		GXBeginDisplayList();
		GXDrawIndexed(GXTriangles, indices.data(), uint32_t(indices.size()));
		GXEndDisplayList(list);
	}

	// x and y are fractions of the patch. The heights come from the place in the world, so the
	// edges of neighbours meet. The texture repeats four times across a patch, while the light map
	// covers it once.
	void AddCorner(float left, float near, float x, float y)
	{
		const float placeX = left + x * kSize, placeY = near + y * kSize;
		const float slopeX = Height(placeX + 1, placeY) - Height(placeX, placeY);
		const float slopeY = Height(placeX, placeY + 1) - Height(placeX, placeY);
		const float length = std::sqrt(slopeX * slopeX + slopeY * slopeY + 1);
		places.insert(places.end(), {placeX, placeY, Height(placeX, placeY)});
		normals.insert(normals.end(), {-slopeX / length, -slopeY / length, 1 / length});
		textures.insert(textures.end(), {x * 4, y * 4});
		lightMaps.insert(lightMaps.end(), {x, y});
	}

	void Draw()
	{
		GXClearVtxDesc();
		GXSetArray(GXPosition, placeArray);
		GXSetArray(GXNormal, normalArray);
		GXSetArray(GXTexCoord0, textureArray);
		GXSetArray(GXTexCoord0 + 1, lightMapArray);
		GXCallDisplayList(list);
	}

	std::vector<float> places, normals, textures, lightMaps;
	GXArray placeArray, normalArray, textureArray, lightMapArray;
	GXDisplayList list;
};

// texels must live as long as the texture, which refers to its data, so the scene keeps both.
GXTexObj MakeTexture(std::vector<uint8_t> &texels, uint32_t size, uint32_t mips)
{
	texels.resize(GXGetTexBufferSize(size, size, GXI8, mips));
	for (size_t i = 0; i < texels.size(); i++)
		texels[i] = uint8_t(150 + (i * i / 7 + i / 32 * 13) % 100);
	GXTexObj texture;
	GXInitTexObj(texture, texels.data(), size, size, GXI8, mips, true);
	return texture;
}

// (K0 × light map + lights) × texture × K2, as the game's walls and floors are drawn
void SetMaterial()
{
	GXSetNumTevStages(3);
	// A stage computes d + (1 - c) × a + c × b from its four inputs. This one reads texture 1, the
	// light map, with coordinates 1: a is zero, so K0 × light map + lights remains.
	GXSetTevOrder(0, 1, 1, 0);
	GXSetTevColorIn(0, ZERO, KONST, TEXC, RASC);
	GXSetTevAlphaIn(0, ZERO, KONST, TEXA, ZERO);
	GXSetTevKColorSel(0, 0);
	GXSetTevKAlphaSel(0, 0);
	// Multiplies the result so far by texture 0. The stage needs no lights, as they were added
	// before.
	GXSetTevOrder(1, 0, 0, kNone);
	GXSetTevColorIn(1, ZERO, TEXC, CPREV, ZERO);
	GXSetTevAlphaIn(1, ZERO, TEXA, APREV, ZERO);
	GXSetTevOrder(2, kNone, kNone, kNone);
	GXSetTevColorIn(2, ZERO, CPREV, KONST, ZERO);
	GXSetTevAlphaIn(2, ZERO, ZERO, ZERO, APREV);
	GXSetTevKColorSel(2, 2);
	// White multiplies by one and leaves the colour as it is, but the third stage still has to be
	// worked out. K0 is set for each patch in DrawFrame.
	GXSetTevKColor(2, {255, 255, 255, 255});
}

void SetView(float turn)
{
	constexpr float kNear = 1, kFar = 10000;
	MTX44 projection{{{1.4f, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 0, -2 * kNear * kFar / (kFar - kNear)}, {0, 0, -1, 0}}};
	GXSetProjection(projection, GXPerspective);
	const MTXVec eye{0, -250, 420}, target{60 * std::sin(turn), 450, 0};
	const MTX34 view = C_MTXLookAt(eye, {0, 0, 1}, target);
	GXLoadPosMtxImm(view);
	// Normals need the inverse transposed. For a view that only turns and moves, this equals its
	// rotation.
	GXLoadNrmMtxImm(PSMTXTranspose(PSMTXInverse(view)));
}

// Every object has lights of its own.
void SetLights(int object)
{
	for (uint32_t slot = 0; slot < 4; slot++)
	{
		GXLightObj light;
		GXInitLightColor(light, {uint8_t(slot % 2 * 250), uint8_t(slot / 2 * 200), 120, 255});
		// GX takes lights in view space, so they stay in front of the camera as it turns. The
		// shift by 0, 1 or 2 makes them differ from one patch to the next, so they can't be kept
		// from the last draw.
		GXInitLightPos(light, float(slot) * 220 - 300 + float(object % 3), 100, -450);
		GXInitLightDistAttn(light, 400, 0.2f, GXDistanceSteep);
		GXLoadLightObjImm(light, slot);
	}
	// One bit for each of the four slots loaded above.
	GXSetChanCtrl(true, false, 0xF);
}

struct Scene
{
	Scene()
	{
		for (int row = 0; row < kDeep; row++)
		{
			for (int column = 0; column < kAcross; column++)
				patches.emplace_back(column, row);
		}
	}

	void DrawFrame(int number)
	{
		SetView(float(number) * 0.02f);
		SetMaterial();
		GXSetCullMode(GXCullClockwise);
		GXSetFog(GXFogLinear, 200, 1200, 1, 50000, {140, 150, 170, 255});
		// The slots must match SetMaterial, which reads the rock from texture 0 and the light map
		// from texture 1.
		GXLoadTexObj(rock, 0);
		GXLoadTexObj(lightMap, 1);
		for (size_t i = 0; i < patches.size(); i++)
		{
			SetLights(int(i));
			// Must come after SetMaterial, whose first stage uses K0. The red part runs from 128
			// to 227 and so fits its byte.
			GXSetTevKColor(0, {uint8_t(128 + i % 100), 140, 150, 255});
			patches[i].Draw();
		}
		GXCopyDisp();
		VIFlush();
	}

	std::vector<Patch> patches;
	// Declared before the textures, because MakeTexture fills these vectors while the members
	// below are initialized.
	std::vector<uint8_t> rockTexels, lightMapTexels;
	// Nine levels take 256 texels down to 1; the light map has a single level.
	GXTexObj rock = MakeTexture(rockTexels, 256, 9), lightMap = MakeTexture(lightMapTexels, 64, 1);
};

} // namespace

int main()
{
	ConsoleTuneMemory();
	ConsoleClock::SetFixed(true); // else the frames wait for 60 Hz
	VIInit();
	VISetBlack(false);
	GXInit();

	// Building the scene already records display lists and sets up textures, so it comes after
	// GXInit.
	Scene scene;
	// An untimed frame first, to keep work that is done only once out of the figures.
	scene.DrawFrame(0);
	const auto drawFrame = [&scene](int number) { scene.DrawFrame(number); };
	const double whole = MeasureFrame(drawFrame);
	// The calls stay empty from here on, so the measurement with OpenGL has to come before.
	EmptyOpenGL();
	const double ours = MeasureFrame(drawFrame);
	std::printf("%.1f frames a second: %.2f ms, of which %.2f ms are ours\n", 1000 / whole, whole, ours);
}
