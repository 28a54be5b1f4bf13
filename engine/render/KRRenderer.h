#pragma once

#include "engine/files/KRStoredEnums.h"
#include "engine/foundation/KRTypes.h"
#include "engine/render/RenderState.h"
#include "platform/console/gx.h"

#include <array>
#include <memory>
#include <vector>

class KRIndexBuffer;
class KRLightEnv;
struct KRDisplayList;
enum class KRTevSetup : uint32_t; // the materials' colour-combiner programs; 0 is "not known"

// First argument of the transform operations. Texture coordinate n is KRTRANSFORM_TEXTURE0 + n, for n = 0..3.
enum KRTRANSFORM : uint32_t
{
	KRTRANSFORM_WORLD = 1,
	KRTRANSFORM_VIEW = 2,
	KRTRANSFORM_PROJECTION = 3,
	KRTRANSFORM_TEXTURE0 = 4
};

struct KRFOG
{
	uint32_t color = 0x64646E00; // 0xRRGGBBAA
	float start = 100, end = 1200;
};

// The one way from the engine to the graphics layer. It remembers what it sent and sends only what differs, so
// materials set up every pass in full. Whoever calls the graphics layer directly calls ResetTevState and
// SetAllCurrentStates afterwards. It also carries what one view's drawing code tells the next: colours, level of
// detail, masks. The video device owns the one object.
class KRRenderer
{
public:
	KRRenderer();
	~KRRenderer();
	KRRenderer(const KRRenderer &) = delete;
	KRRenderer &operator=(const KRRenderer &) = delete;

	// The frame
	// Clears the viewport by drawing over it. World, view and texture transforms are the caller's to set again.
	void Clear(bool color, bool depth);
	void SetClearColor(uint8_t alpha, uint8_t red, uint8_t green, uint8_t blue); // mind the order
	void SetColorUpdate(bool color);
	void SetViewport(const KRVIEWPORT &viewport);
	void SetScissor(const KRVIEWPORT &area); // draws only there, until the next SetViewport
	const KRVIEWPORT &GetViewport() const { return m_Viewport; }

	// Transforms. The flag means for world and view: positions only, normals stay as they are; for a texture
	// coordinate: keep the matrix that was loaded with this flag before.
	void SetTransform(uint32_t slot, const KRMATRIX &matrix, bool flag = false);
	void SetTransformIdentity(uint32_t slot);
	void ClearProjectionViewMatrix(); // only the stored ones
	const KRMATRIX &GetWorld() const { return m_World; }
	const KRMATRIX &GetView() const { return m_View; }
	const KRMATRIX &GetProjection() const { return m_Projection; }
	const KRMATRIX &GetViewProjection() const { return m_ViewProjection; }

	// Lights 0 to 7; others are ignored. Positions and directions are in the world.
	void SetLightColor(uint32_t light, const KRCOLORVALUE &color, bool attenuate);
	void SetLightPosition(uint32_t light, KRVECTOR3 position);
	void SetLightDirection(uint32_t light, KRVECTOR3 direction);
	void SetLightRange(uint32_t light, float range);
	void SetLightCutoff(uint32_t light, float degrees, bool spot);
	void LightEnable(uint32_t light, bool on); // with none on, everything is drawn as fully lit
	void SetVertexColors(bool on);             // what is lit is white, or has the colours of its vertices
	void SetActiveLightEnv(KRLightEnv *environment) { m_pLightEnv = environment; }
	KRLightEnv *GetActiveLightEnv() const { return m_pLightEnv; }
	// Lights the active environment's sets. True when any light is on, and also when no environment is active.
	bool PushActiveLightEnv(bool staticLights, bool effectLights, uint32_t flags);

	// The colour combiner
	void SetNumTevStages(uint8_t count, bool force = false);
	void SetGXKonstantColor(uint32_t konstant, GXColor color);
	void SetGXKonstantAlpha(uint32_t konstant, uint8_t alpha);
	void SetTevColorOpStandard(uint32_t stage); // add, clamp, result to the previous-stage register
	void SetTevAlphaOpStandard(uint32_t stage);
	void SetTevColorOpUnique(uint32_t stage, GXTevOp operation, GXTevScale scale, bool clamp, GXTevRegID result);
	void SetTevAlphaOpUnique(uint32_t stage, GXTevOp operation, GXTevScale scale, bool clamp, GXTevRegID result);
	bool SetTevState(KRTevSetup setup); // true when it is another than the last one: then the stages must be sent
	void ResetTevState();

	// Render states, see RenderState.h. Between BeginStateBlock and EndStateBlock they are recorded and not drawn with.
	void SetRenderState(uint32_t state, uint32_t value);
	void SetRenderStateFloat(uint32_t state, float value);
	uint32_t GetRenderState(uint32_t state) const { return m_StateBlocks[0]->GetRenderState(state); }
	void SendRenderStates();
	void SetAllCurrentStates(int32_t block);
	void BeginStateBlock();
	void EndStateBlock(uint32_t *block);
	void ApplyStateBlock(uint32_t block);

	// Drawing, from the vertex buffer and the index buffer that were pushed last. Counts are primitives, and 65,535
	// indices are the most that one draw takes.
	void SetIndices(const KRIndexBuffer *indices) { m_pIndices = indices; }
	static uint32_t PrimitivesFromIndexCount(KRPRIMITIVETYPE type, uint32_t indexCount);
	void DrawPrimitive(KRPRIMITIVETYPE type, uint32_t startVertex, uint32_t count);
	void DrawIndexedPrimitive(KRPRIMITIVETYPE type, uint32_t startIndex, uint32_t count);
	void IndexedPrimitiveToDisplayList(KRDisplayList *list, KRPRIMITIVETYPE type, uint32_t startIndex, uint32_t count);
	void CallDisplayList(KRDisplayList *list);
	void ReleaseDisplayList(KRDisplayList *list);
	// For the console's variables
	const uint32_t *GetDisplayListBytes() const { return &m_dwDisplayListBytes; }
	const uint32_t *GetDisplayListPeak() const { return &m_dwDisplayListPeak; }

	// Colours of what is drawn next
	void SetCurrentAmbient(float red, float green, float blue);
	void SetCurrentAmbient(KRVECTOR4 color);
	KRVECTOR4 GetCurrentAmbient() const { return m_vAmbient; }
	void SetAmbientScale(float scale) { m_fAmbientScale = scale; }
	void SetCurrentMaterialColor(KRVECTOR4 color) { m_vMaterialColor = color; }
	KRVECTOR4 GetCurrentMaterialColor() const { return m_vMaterialColor; }
	void SetCurrentAttenuationColor(KRVECTOR4 color) { m_vAttenuationColor = color; }
	KRVECTOR4 GetCurrentAttenuationColor() const { return m_vAttenuationColor; }
	void SetCurrentLightMapAttenuation(KRVECTOR4 attenuation) { m_vLightMapAttenuation = attenuation; }
	KRVECTOR4 GetCurrentLightMapAttenuation() const { return m_vLightMapAttenuation; }

	// The view being drawn
	void SetFogActive(bool on) { m_bFogActive = on; }
	bool GetFogActive() const { return m_bFogActive; }
	void SetFog(const KRFOG &fog) { m_Fog = fog; } // the world's; materials draw with it while fog is active
	const KRFOG &GetFog() const { return m_Fog; }
	void LoadCurrentMaterialMask(const uint32_t *masks); // 14 words, one for each material type; null allows all
	uint32_t GetMaterialMask(uint32_t materialType) const;
	void SetLOD(float detail) { m_fLOD = detail; }
	float GetLOD() const { return m_fLOD; }
	void SetLODShadowNumRendered(uint32_t count) { m_dwShadowsDrawn = count; }
	uint32_t GetLODShadowNumRendered() const { return m_dwShadowsDrawn; }
	uint32_t GetLODShadowMaxRender() const { return 0; } // characters cast no shadow volumes on this machine
	uint32_t GetSceneDecalLimit() const { return 32; }

	// Switches of the console
	void SetDisplayLists(bool on) { m_bDisplayLists = on; } // renderables and meshes draw only while this is on
	bool GetDisplayLists() const;                           // false, too, in a frame whose drawing is dropped
	static constexpr uint32_t SHOW_BOUNDS = 1;              // a widget flag: those of renderables and zones
	void SetWidgetFlags(uint32_t flags) { m_dwWidgetFlags = flags; }
	uint32_t GetWidgetFlags() const { return m_dwWidgetFlags; }

private:
	void SendColorChannel();

	struct Light
	{
		GXLightObj object;
		KRVECTOR3 position, direction; // seen from the camera, as they were last sent
		float cutoff = 0, range = 0;
		GXColor color;
		bool spot = false;
		bool needsLoad = true;
	};
	enum class TextureTransform : uint8_t
	{
		Loaded,
		Kept, // loaded with the flag
		Identity
	};

	void LoadModelView(bool positionsOnly);

	KRMATRIX m_Projection, m_View, m_World, m_ViewProjection;
	KRVIEWPORT m_Viewport{0, 0, DISPLAY_WIDTH, DISPLAY_HEIGHT, 0, 1};
	KRVIEWPORT m_Scissor = m_Viewport;
	GXColor m_ClearColor;

	std::array<Light, 8> m_Lights;
	uint32_t m_dwLightMask = 0;
	bool m_bVertexColors = false;
	bool m_bLit = false;               // by a light environment: without a lamp in it, only the ambient light is left
	KRLightEnv *m_pLightEnv = nullptr; // the scene's, which takes it back when it has drawn

	std::vector<std::unique_ptr<KRRenderStateBlock>> m_StateBlocks; // the first is the one in force
	uint32_t m_dwRecordingBlock = 0;                                // 0 while nothing is recorded

	// What was sent last
	int32_t m_nTevStages = -1; // -1 for "not known"
	KRTevSetup m_nTevSetup{};
	std::array<GXColor, 4> m_Konstants;
	std::array<bool, 8> m_ColorOpStandard{}, m_AlphaOpStandard{};
	std::array<TextureTransform, 4> m_TextureTransforms{};

	const KRIndexBuffer *m_pIndices = nullptr; // used only right after it was pushed
	uint32_t m_dwDisplayListBytes = 0, m_dwDisplayListPeak = 0;

	KRVECTOR4 m_vAmbient, m_vMaterialColor{1, 1, 1, 1}, m_vAttenuationColor{1, 1, 1, 1};
	KRVECTOR4 m_vLightMapAttenuation{0, 1, 0, 0};
	float m_fAmbientScale = 1;
	std::array<uint32_t, 14> m_MaterialMasks;
	float m_fLOD = 1;
	uint32_t m_dwShadowsDrawn = 0, m_dwWidgetFlags = 0;
	KRFOG m_Fog;
	bool m_bFogActive = false, m_bDisplayLists = true;
};

extern KRRenderer *gKRRenderer; // null while there is no picture
