#pragma once

#include "engine/scene/cameras/ViewPortField.h"

#include <array>
#include <memory>
#include <optional>

class ImageArray;
class TextField;

// What the player may switch off in the HUD.
enum HudItem : uint32_t
{
	HUD_WEAPON = 0x1,
	HUD_SQUAD_PANELS = 0x2,
	HUD_PLAYER_PANEL = 0x4,
	HUD_RADAR = 0x8,
	HUD_RIFLEMAN_PANEL = 0x10,
	HUD_NAMES = 0x20,
	HUD_HINTS = 0x40,
	HUD_EVERYTHING = 0x7F
};

// The player's view of the game ("mainview"), with the HUD over it.
class HalvecsViewPort : public ViewPortField
{
public:
	HalvecsViewPort(Field *parent, const KRFLOATRECT &bounds, Environment &environment, uint32_t index, bool build);
	~HalvecsViewPort() override;

	int32_t Init() override; // builds the HUD; 1
	void Restart();          // at a checkpoint, or at the start of the map
	uint32_t GetIndex() const { return m_nIndex; }

	// Which items are shown
	void AdjustHUDVisibleItems(); // from the player's profile
	void ShowHUD(bool show);      // without it, only the weapon is left
	bool IsHUDShown() const { return m_bHUDShown; }
	bool ShowsItem(HudItem item) const { return m_dwHUDItems & item; }

	// Texts. Of two messages, the one with the smaller priority number stays.
	void SetGameHintText(const char *text, float seconds); // null or empty hides it
	void SetGameMessageText(const char *text, float seconds, uint32_t priority);
	void ClearGameMessageText();

	// Overlays
	void NotifyHit(uint32_t direction);                        // 0 from the front, and on clockwise to 7
	void SetActionIcon(int32_t icon) { m_nActionIcon = icon; } // -1 for none

	// The reticle
	KRVECTOR2 GetReticlePos(bool second = false) const; // fractions of this field; the second is the second remote's
	Node *GetCursorOverNode() const { return m_pCursorOver.Get(); } // or null
	float GetCursorOverDistance() const { return m_fCursorOverDistance; }
	void SetCursorOverNode(Node *node, float distance);
	void ClearCursorOverNode() { m_pCursorOver = nullptr; }

	// The lens
	void SetDefaultFOV(float degrees) { m_fDefaultFOV = degrees; } // vertical
	void ZoomUpdate();
	void ToggleNightvision(bool on) { m_bNightVision = on; }
	bool HasNightVision() const { return m_bNightVision; }
	void PushLensEffects(KRLightEnv &lights) override;
	void RenderFirstPersonGeometry(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time) override;

	int32_t FieldRedraw() override;
	int32_t FieldKey(int32_t, int32_t) override { return 1; }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	static constexpr uint32_t NO_MESSAGE = 100; // the priority while none is shown
	static constexpr uint32_t HIT_DIRECTIONS = 8;

	TextField *AddText(int32_t size, uint32_t colour, uint32_t format, float left, float top, float width,
	                   float height);
	void UpdateTexts();
	void DrawOverlays() const;
	void DrawHitDirections() const;

	const uint32_t m_nIndex;
	uint32_t m_dwHUDItems = HUD_EVERYTHING;
	bool m_bHUDShown = true;
	bool m_bNightVision = false;
	float m_fDefaultFOV = 50;
	Handle<Node> m_pCursorOver;
	float m_fCursorOverDistance = 0;

	// Children, null until Init
	TextField *m_pHint = nullptr;
	TextField *m_pMessage = nullptr;
	TextField *m_pTimer = nullptr;
	std::optional<KRAbsoluteTime> m_tHideHint, m_tHideMessage; // while they are shown
	uint32_t m_nMessagePriority = NO_MESSAGE;

	std::unique_ptr<ImageArray> m_pActionIcons, m_pHitDirections;
	int32_t m_nActionIcon = -1;
	std::array<KRAbsoluteTime, HIT_DIRECTIONS> m_HitTimes; // until when each arrow shows
};
