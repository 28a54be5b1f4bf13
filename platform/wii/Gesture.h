#pragma once

#include <cstdint>
#include <string>

struct KPADStatus;

// What of a sample a threshold looks at
enum GT_TYPE : uint32_t
{
	GT_NONE = 0,
	GT_VERTICAL = 1,           // y of the remote's vertical direction
	GT_ACCELERATION_SPEED = 2, // shaking
	GT_ACCELERATION = 3,       // each axis against its own value, 0 for any
	GT_POINTER_SPEED = 4,
	GT_NUNCHUK_SPEED = 5, // shaking the nunchuk; so is the next
	GT_NUNCHUK_SPEED_TOO = 6
};

enum GT_EVAL_FUNC : uint32_t
{
	GT_BELOW = 0,
	GT_ABOVE = 1
};

// Knows one motion of the remote or its nunchuk, by one or two thresholds that samples pass one after the other, and
// queues a command when it was made. Then it rests for a second.
class Gesture
{
public:
	void AddThreshold(GT_TYPE type, bool wait, GT_EVAL_FUNC function, float a, float b, float c); // two at most
	// Once made, the gesture waits for this one before it can be made again.
	void SetResetThreshold(GT_TYPE type, GT_EVAL_FUNC function, float a, float b, float c);
	void SetCommand(const char *line) { m_sCommand = line; }
	void Enable(bool enable) { m_bEnabled = enable; } // off at first

	void ProcessStatus(const KPADStatus *samples, uint32_t count); // those of this frame

private:
	struct Threshold
	{
		float a = 0, b = 0, c = 0;
		GT_TYPE type = GT_NONE;
		GT_EVAL_FUNC function = GT_BELOW;
		bool wait = false; // for the next frame's samples

		bool Passes(const KPADStatus &sample) const;
	};

	static bool EvaluateThreshold(const Threshold &threshold, const KPADStatus *samples, uint32_t count);

	Threshold m_Reset;
	Threshold m_Thresholds[2];
	uint32_t m_nCurrent = 0;
	int64_t m_tNotBefore = 0; // system time
	std::string m_sCommand;
	bool m_bEnabled = false;
	bool m_bArmed = true;
};
