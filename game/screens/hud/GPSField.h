#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"
#include "engine/ui/ImageArray.h"
#include "game/screens/hud/HudField.h"

#include <array>
#include <optional>

class Node;

enum TrackableKind : int32_t
{
	TRACK_SQUAD = 0,
	TRACK_NEUTRAL = 1,
	TRACK_FRIEND = 2,
	TRACK_HOSTILE = 3,
	TRACK_CHECKPOINT = 4,
	TRACK_LEVEL_CHECKPOINT = 6 // one that is reached anywhere
};

enum FlashMode : int32_t
{
	FLASH_HIDDEN = -1,
	FLASH_STEADY,
	FLASH_ONCE, // and is hidden then
	FLASH_REPEATEDLY
};

// The radar ("gps"): blips around the camera, whose heading points up. Those who are shown enter themselves; a node
// that dies leaves by itself.
class GPSField : public HudField
{
public:
	struct Blip
	{
		KRVECTOR2 vPlace; // -1..1 from the middle, y up
		int32_t nCell;
		uint32_t nAlpha;
	};

	explicit GPSField(HalvecsViewPort &view);
	~GPSField() override;

	int32_t AddTrackable(Node &node,
	                     TrackableKind kind); // its slot, which it may have had before; -1 when all are taken
	void RemoveTrackable(const Node &node);
	void SetFlashTrackableMode(const Node &node, FlashMode mode);
	void Restart();                                       // removes all
	std::optional<Blip> FindBlip(const Node &node) const; // as it shows now

	int32_t FieldRedraw() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Trackable
	{
		Handle<Node> pNode;
		TrackableKind nKind = TRACK_SQUAD;
		FlashMode nFlash = FLASH_STEADY;
		KRAbsoluteTime tFlashStart;
	};

	int32_t FindSlot(const Node *node) const; // -1 for none; null finds a free one
	std::optional<Blip> GetBlip(const Trackable &trackable) const;
	KRMATRIX GetHeading() const; // turns the world's directions into the radar's

	ImageArray m_Sheet{"radar"};
	std::array<Trackable, 40> m_aTrackables;
	float m_fScale = 1024; // world units from the middle to the edge
};

extern std::array<GPSField *, 4> gGPSField; // one for each view; null where there is none

// The same on every radar
void AddToRadars(Node &node, TrackableKind kind);
void RemoveFromRadars(const Node &node);
void FlashOnRadars(const Node &node, FlashMode mode);
