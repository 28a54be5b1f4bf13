#pragma once

#include <cstdint>
#include <vector>

// The remotes as the game reads them. The first is the player's mouse, keys and gamepad in one; the README says which
// is which. The second is a second gamepad. Tests may feed samples for both.

enum KPADButton : uint32_t
{
	KPADLeft = 0x0001,
	KPADRight = 0x0002,
	KPADDown = 0x0004,
	KPADUp = 0x0008,
	KPADPlus = 0x0010,
	KPADTwo = 0x0100,
	KPADOne = 0x0200,
	KPADB = 0x0400,
	KPADA = 0x0800,
	KPADMinus = 0x1000,
	KPADZ = 0x2000, // this and the next are the nunchuk's
	KPADC = 0x4000,
	KPADHome = 0x8000,

	// What a PC has beyond the remote, only while the player aims
	KPADLeanLeft = 1 << 16,
	KPADLeanRight = 1 << 17,
	KPADLieDown = 1 << 18,
	KPADSneak = 1 << 19,
	KPADMelee = 1 << 20,
	KPADGoThere = 1 << 21,
	KPADRifle = 1 << 22,
	KPADOtherRifle = 1 << 23,
	KPADLauncher = 1 << 24,
	KPADFrag = 1 << 25,
	KPADSmoke = 1 << 26,
	KPADMate1 = 1 << 27,
	KPADMate2 = 1 << 28,
	KPADMate3 = 1 << 29,
	KPADAllMates = 1 << 30,
};

struct KPADStatus
{
	uint32_t held = 0;                  // KPADButton bits
	uint32_t pressed = 0, released = 0; // since the last sample
	bool fromKeys = false;              // by a key or a gamepad, which mean no place on the screen

	float x = 0, y = 0; // where it points: -1..1 over the picture, y down
	float pointerSpeed = 0;
	float acceleration[3] = {};
	float accelerationSpeed = 0; // how fast the acceleration changes: shaking
	float verticalY = 0;         // 0 while it is held level, below that pointing at the floor

	bool hasNunchuk = true;       // else the rest of the nunchuk means nothing
	float stickX = 0, stickY = 0; // -1..1, y up
	float stickAccelerationSpeed = 0;

	float mouseX = 0,
	      mouseY = 0; // while it aims: the way of mouse and right stick since the last sample, in counts, y down
	float wheel = 0;  // notches since the last sample
};

void KPADReset(); // nothing is held, and nothing that was fed is left

// While the player aims, the pointer rests in the middle and a mouse tells its way instead, which no window's edge
// stops. Keys and buttons then mean what they do in play, those that are down already excepted. At other times the
// stick rests, and what would walk is the directional pad.
void KPADSetAiming(bool aiming);

void KPADSetSecondAiming(bool aiming); // only then do the second player's sticks move his pointer

// Whether the player has moved the pointer from one place to the other. A hand that only clicks is not quite still.
bool KPADHasMoved(float fromX, float fromY, float x, float y);

char KPADGetKeyLabel(char key); // what the player's keyboard has where an American one has this capital letter
bool KPADUsesGamepad();         // the first player has pressed something there last, and not on keys or mouse

// Returns the number of new samples, the newest first. The status is 0, -1 when there is nothing new, or -2 without
// such a remote. Each read tells one button's change at most, so that none hides another; the next has to wait.
uint32_t KPADReadEx(uint32_t channel, KPADStatus *samples, uint32_t most, int32_t *status);

// For tests: what one of the next reads answers, in the order of feeding.
void KPADFeed(uint32_t channel, std::vector<KPADStatus> samples, int32_t status = 0);
