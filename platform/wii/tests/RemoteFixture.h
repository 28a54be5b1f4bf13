#pragma once

#include "engine/ui/tests/ScreenFixture.h"
#include "platform/console/kpad.h"
#include "platform/wii/InputManager.h"
#include "platform/wii/WiimoteDevice.h"

// The remote in somebody's hand. The start screen is over.
struct RemoteTest : ScreenTest
{
	RemoteTest()
	{
		gWiimoteDevice->m_bPastStartScreen = true;
		engine.SetCursorVisible(false);
	}

	void Bind(const char *set) // one binding a line, as in an asset
	{
		const std::string name = "set" + std::to_string(texts.size());
		PutAsset("bnd", name.c_str(), set);
		input.LoadBindings(name.c_str());
	}

	// The lines that a frame queues, each with a ";" behind it
	std::string Read(const KPADStatus &sample, uint32_t channel = 0) { return ReadAll({sample}, channel); }
	std::string ReadAll(std::vector<KPADStatus> samples, uint32_t channel = 0, int32_t status = 0)
	{
		if (channel == 1)
			KPADFeed(0, {}, -1);
		KPADFeed(channel, std::move(samples), status);
		input.ProcessInput();
		std::string lines, line;
		while (commander.GetNextEvent(KRAbsoluteTime(1), line))
			lines += line + ";";
		return lines;
	}
	std::string Lose(uint32_t channel) { return ReadAll({}, channel, -2); }

	static KPADStatus Press(uint32_t button) { return {.held = button, .pressed = button}; }
	static KPADStatus Release(uint32_t button) { return {.released = button}; }
	static KPADStatus Stick(float x, float y) { return {.stickX = x, .stickY = y}; }
	static KPADStatus PointAt(float x, float y) { return {.x = x, .y = y}; }

	InputManager input;
};
