#pragma once

#include "engine/foundation/KRTime.h"

#include <cstdint>
#include <memory>

class BaseCameraNode;
class HalvecsViewPort;
class Node;
class SkinnedCharacterNode;

// What a man looks through: his weapon's sights or scope, and night-vision goggles. Only he whom a view follows can
// zoom; a player's mates switch their goggles with him.
class Optics
{
public:
	explicit Optics(SkinnedCharacterNode &man);
	~Optics();

	// ---- Zoom. The inputs are refused while he sprints.
	bool IsZoomed() const { return m_bZoomed; }
	void Zoom(bool on);
	void ChangeZoomLevel(int32_t delta); // in by so many levels, or out by one
	void InputZoom(bool on);
	void InputZoomToggle() { InputZoom(!IsZoomed()); }
	void InputZoomIn();
	void InputZoomCancel();
	void InputZoomCycle();
	float GetLookScale() const; // in a narrower view he turns more slowly

	// He leaves it to sprint, to reload or to change weapons, and takes it up again after the latter two.
	void SuspendZoom();
	void ResumeZoom();
	void ForgetSuspendedZoom() { m_bRezoomPending = false; }
	void RefreshRezoom(); // once a frame

	// ---- Night vision
	void SetNightVision(bool available);
	void InputToggleNightVision();
	bool IsNightVisionOn() const { return m_bNightVisionOn; }
	bool CarriesNightVision() const { return m_bHasNightVision; }
	void RenderGoggles(BaseCameraNode *camera, uint32_t pass, KRAbsoluteTime time); // on his head

private:
	void TurnToReticle(const HalvecsViewPort &view);

	SkinnedCharacterNode &m_Man;
	bool m_bZoomed = false;
	bool m_bRezoomPending = false; // he zooms in again after the reload or change of weapon
	bool m_bRezoomDue = false;     // as soon as its animation has ended

	bool m_bHasNightVision = false;
	bool m_bNightVisionOn = false;
	int32_t m_nNightVisionZoom = -1; // its zoom type
	std::unique_ptr<Node> m_pNightVisionGoggles;
};
