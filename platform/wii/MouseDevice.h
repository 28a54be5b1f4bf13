#pragma once

#include "platform/wii/InputDevice.h"

// A device that points.
class MouseDevice : public InputDevice
{
public:
	explicit MouseDevice(uint32_t inputs);
	~MouseDevice() override;

	virtual bool ShowCursor(bool) { return m_bCursorShown; } // whether it showed before
	virtual void GetCursorPos(float *, float *) const {}     // fractions of the screen
	void SetInvert(bool invert) { m_bInvert = invert; }      // the player looks up by pointing down
	bool IsInverted() const { return m_bInvert; }

	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count) override;

protected:
	// Queues the command of an input's binding for its new value. Analog inputs fire whatever the value is.
	void SendInputMouse(int32_t input, float value, bool analog);

	bool m_bCursorShown = false;

private:
	bool m_bInvert = false;
};

extern MouseDevice *gMouseDevice; // null without an input manager
