// How long a frame takes that looks like the game's, drawn by the engine's own classes: light-mapped ground under four
// lights and fog, 30,000 triangles in 300 draws. The same frames are then drawn with OpenGL's calls made empty, which
// leaves our own share, and the blocks of memory that a frame asks for are counted.
//
//     SDL_VIDEODRIVER=offscreen HALVECS_SHOT=2:ground.png bench_Frame

#include "bench/EmptyOpenGL.h"
#include "engine/files/KRAssetManager.h"
#include "engine/foundation/KRMath.h"
#include "engine/render/KRRenderer.h"
#include "engine/render/LightEnvironment.h"
#include "engine/render/geometry/IndexBuffer.h"
#include "engine/render/geometry/Renderable.h"
#include "engine/render/geometry/VertexBuffer.h"
#include "engine/render/materials/BaseMaterial.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "platform/console/console.h"
#include "platform/console/gx.h"
#include "platform/console/vi.h"
#include "platform/wii/ErrorScreens.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <vector>

namespace
{

// 20 × 15 patches make the 300 draws. Each has 10 × 5 squares of two triangles, which makes 30,000
// triangles in all.
constexpr int ACROSS = 20, DEEP = 15; // patches of ground
constexpr int COLUMNS = 10, ROWS = 5; // squares of a patch
constexpr float SIZE = 120;           // of a patch
constexpr KRVertexBufferStreamType LIGHT_MAP = KRVertexBufferStreamType(KRSTREAM_TEXCOORD0 + 1);

// Counted in operator new below, so blocks taken directly with malloc are not included.
size_t gBlocks = 0; // of memory, asked for since the start

// Depends only on the place in the world, so neighbouring patches get the same heights along their
// common edge and leave no gap.
float Height(float x, float y)
{
	return 25 * std::sin(x / 90) * std::cos(y / 110);
}

// The caller must Release the patch, as ~Scene does. A patch has 11 × 6 = 66 corners, numbered row
// by row from the near left one.
KRRenderable *MakePatch(float left, float near, const char *material)
{
	constexpr int CORNERS = COLUMNS + 1;
	KRVertexBuffer *vertices = new KRVertexBuffer({{KRSTREAM_POSITION, sizeof(KRVECTOR3)},
	                                               {KRSTREAM_NORMAL, sizeof(KRVECTOR3)},
	                                               {KRSTREAM_TEXCOORD0, sizeof(KRVECTOR2)},
	                                               {LIGHT_MAP, sizeof(KRVECTOR2)}},
	                                              CORNERS * (ROWS + 1));
	auto *positions = static_cast<KRVECTOR3 *>(vertices->Lock(KRSTREAM_POSITION));
	auto *normals = static_cast<KRVECTOR3 *>(vertices->Lock(KRSTREAM_NORMAL));
	auto *texture = static_cast<KRVECTOR2 *>(vertices->Lock(KRSTREAM_TEXCOORD0));
	auto *lightMap = static_cast<KRVECTOR2 *>(vertices->Lock(LIGHT_MAP));
	std::vector<uint16_t> indices;
	for (uint16_t i = 0; i < vertices->GetNumElements(); ++i)
	{
		const int column = i % CORNERS, row = i / CORNERS;
		const float u = float(column) / COLUMNS, v = float(row) / ROWS;
		const float x = left + u * SIZE, y = near + v * SIZE;
		positions[i] = {x, y, Height(x, y)};
		// The normal of a height field is (-slope in x, -slope in y, 1), with each slope taken
		// over one unit. The 1 keeps its length above zero for Vec3Normalize.
		normals[i] = {Height(x, y) - Height(x + 1, y), Height(x, y) - Height(x, y + 1), 1};
		Vec3Normalize(&normals[i]);
		texture[i] = {u * 2, v * 2};
		lightMap[i] = {u, v};
		const uint16_t next = i + 1, above = i + CORNERS, aboveNext = above + 1;
		// The last corner of a row and the whole last row begin no square. Corner 0 gives the
		// triangles 0, 1, 11 and 11, 1, 12.
		if (column < COLUMNS && row < ROWS)
			indices.insert(indices.end(), {i, next, above, above, next, aboveNext});
	}

	const uint32_t count = uint32_t(indices.size());
	KRRenderable *patch = new KRRenderable(vertices, new KRIndexBuffer(indices));
	patch->AddMaterial({material, KRPRIMITIVETYPE_TRIANGLELIST, 0, count, 0, vertices->GetNumElements()});
	return patch;
}

class Scene
{
public:
	Scene()
	{
		const char *materials[] = {"sand", "concrete", "wood"};
		// The material changes after every seventh patch, 42 times in a frame. The columns are
		// centred on x = 0 and the rows run away from y = 0.
		for (int i = 0; i < ACROSS * DEEP; ++i)
			m_Ground.push_back(MakePatch((float(i % ACROSS) - float(ACROSS) / 2) * SIZE, float(i / ACROSS) * SIZE,
			                             materials[i / 7 % 3]));
		KRLIGHT light;
		light.range = 400;
		m_Lights.GetStaticLights().Add(light, {});
		// The same light is changed and added again, so the range of 400 set above holds for these
		// four as well.
		for (int i = 0; i < 4; ++i)
		{
			light.diffuse = {float(i % 2), float(i / 2) * 0.8f, 0.5f, 1};
			light.position = {float(i) * 220 - 300, 350, 100};
			m_Lights.GetEffectLights().Add(light, {});
		}
	}
	~Scene()
	{
		for (KRRenderable *patch : m_Ground)
			patch->Release();
		// Takes the light map out of use before its texture is released. The managers still exist
		// here, since members are destroyed only after this body.
		m_Materials.SetLightmap(-1);
		m_Textures.ReleaseTexture(m_nLightMap);
	}

	void DrawFrame(int number)
	{
		KRMATRIX projection, view;
		MatPerspectiveFOV(&projection, 0.93f, 640 / 456.0f, 1, 50000);
		// The view swings by up to 60 units to either side. It depends on number alone, so both
		// measurements draw the same 200 pictures.
		MatLookAt(&view, {0, -250, 420}, {60 * std::sin(float(number) * 0.02f), 450, 0}, {0, 0, 1});
		m_Renderer.SetViewport({0, 0, 640, 456, 0, 1});
		m_Renderer.SetTransform(KRTRANSFORM_PROJECTION, projection);
		m_Renderer.SetTransform(KRTRANSFORM_VIEW, view);
		m_Renderer.SetFog({0x8C96AAFF, 100, 600});
		m_Renderer.SetFogActive(true);
		m_Renderer.SetActiveLightEnv(&m_Lights);
		m_Materials.SetLightmap(m_nLightMap);
		for (size_t i = 0; i < m_Ground.size(); ++i)
		{
			// The shade goes through 0.7, 0.8, 0.9 and 1, so no two draws in a row have the same
			// colour.
			const float shade = 0.7f + 0.1f * float(i % 4);
			m_Renderer.SetCurrentMaterialColor({shade, shade, shade, 1});
			m_Ground[i]->Render(KRRENDER_MAIN | KRRENDER_LIGHTMAP, {}, {});
		}
		// The lights are destroyed before the renderer, which therefore isn't left pointing to
		// them between frames.
		m_Renderer.SetActiveLightEnv(nullptr);
		GXCopyDisp();
		VIFlush();
	}

private:
	KRRenderer m_Renderer;
	TextureManager m_Textures{400, 30};
	MaterialManager m_Materials{400};
	// Must stay below m_Textures, as members are initialized in the order of their declaration.
	int32_t m_nLightMap = m_Textures.AcquireTexture("speclight");
	KRLightEnv m_Lights;
	std::vector<KRRenderable *> m_Ground;
};

// Milliseconds of a frame, the middle one of many.
double MeasureFrame(Scene &scene)
{
	std::vector<double> times;
	for (int i = 0; i < 200; ++i)
	{
		const auto start = std::chrono::steady_clock::now();
		scene.DrawFrame(i);
		times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
	}
	// Only the element at 100 needs to be in its sorted place. Unlike the mean, it is hardly moved
	// by a few frames that something else held up.
	std::nth_element(times.begin(), times.begin() + 100, times.end());
	return times[100];
}

} // namespace

// Not inlined, lest the compiler take the pairs for mismatched ones.
[[gnu::noinline]] void *operator new(size_t size)
{
	// The standard new[] calls this operator too, so arrays are counted as well.
	++gBlocks;
	if (void *block = std::malloc(size))
		return block;
	throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete(void *block) noexcept
{
	std::free(block);
}

[[gnu::noinline]] void operator delete(void *block, size_t) noexcept
{
	std::free(block);
}

int main()
{
	ConsoleTuneMemory();
	setenv("HALVECS_FIXED_STEP", "1", 1); // else the frames wait for 60 Hz
	// An empty text means success; otherwise it says what failed.
	if (const std::string failure = WiiInit(); !failure.empty())
	{
		std::fprintf(stderr, "%s\n", failure.c_str());
		return 1;
	}
	VIInit();
	VISetBlack(false);
	GXInit();
	KRAssetManager *assets = new KRAssetManager("assets", "libs.txt");
	{
		// The inner block destroys the scene, with its textures and materials, before the asset
		// manager is released.
		Scene scene;
		// The first frame is drawn untimed, so that work done only once doesn't count.
		scene.DrawFrame(0);
		const double whole = MeasureFrame(scene);
		// There is no way back from this, so the whole frame had to be measured first.
		EmptyOpenGL();
		const double ours = MeasureFrame(scene);
		// Counted over one more frame after hundreds of others, so that what the first frames set
		// up is left out.
		const size_t before = gBlocks;
		scene.DrawFrame(0);
		std::printf("%.1f frames a second: %.2f ms of ours and %.2f ms of OpenGL's; %zu blocks of memory\n",
		            1000 / whole, ours, whole - ours, gBlocks - before);
	}
	assets->Release();
}
