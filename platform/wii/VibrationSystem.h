#pragma once

#include <bitset>
#include <cstdint>

class Node;

// Vibrations that effects and weapons ask for, in a table of 50. It only keeps account: what the player feels are the
// remote's own pulses.
class VibrationSystem
{
public:
	// Refused while paused, for a controller but 0, for a motor but 0 and 1, and when the table is full.
	bool Start(uint32_t controller, uint32_t motor, float attack, float intensity, float decay); // ends by itself
	bool StartSustained(uint32_t controller, uint32_t motor, int32_t *slot, float attack, float intensity, float decay);
	void Release(int32_t) {} // its place stays taken until StopAll
	void Pause(bool pause) { m_bPaused = pause; }
	void StopAll() { m_Taken.reset(); }

	static int32_t FindControllerSlot(const Node *node); // 0 for the player's soldier, else -1

private:
	std::bitset<50> m_Taken;
	bool m_bPaused = false;
};

extern VibrationSystem *gpVibration;
