#pragma once

#include "engine/app/BaseApp.h"
#include "engine/audio/KRAudioManager.h"
#include "engine/files/KRAssetManager.h"
#include "engine/render/fonts/XFont.h"
#include "engine/render/materials/MaterialManager.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/ui/FieldManager.h"
#include "platform/wii/VeltraneEngine.h"

#include <gtest/gtest.h>

#include <deque>
#include <string>

// A page that writes down what it is told: "screen.scroll(bar)" becomes "scroll bar;".
class Listener : public Field
{
public:
	std::string Take();
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	std::string m_sHeard;
};

// Takes the application's place: it is in the mode that the test says, and notes which one is asked for.
struct TestApplication : BaseApp
{
	int32_t GetMode() const override { return mode; }
	void RequestMode(int32_t next) override { requested = next; }
	int32_t mode = 0;
	int32_t requested = -1;
};

// The remote's buttons
enum : uint32_t
{
	BUTTON_A = 0,
	BUTTON_B = 1,
	BUTTON_UP = 3,
	BUTTON_DOWN = 4,
	BUTTON_LEFT = 5,
	BUTTON_RIGHT = 6
};

// A screen with one page over all of it named "screen".
struct ScreenTest : testing::Test
{
	ScreenTest();

	template <class Widget, class... Arguments>
	Widget &Add(const char *name, const KRFLOATRECT &place, Arguments... arguments)
	{
		auto *widget = new Widget(arguments...);
		widget->SetFieldParent(&screen);
		widget->SetFieldName(name);
		widget->ResizeField(place.left, place.top, place.right - place.left, place.bottom - place.top);
		widget->Init();
		return *widget;
	}

	// What the page heard, after the idle calls and the queued lines of a frame
	std::string Frame();
	std::string Press(uint32_t button); // and release, where the pointer is
	std::string PressAt(float x, float y);
	std::string Type(const char *text);
	void Point(float x, float y);

	void PutAsset(const char *kind, const char *name, const std::string &text);
	std::string RunLayout(const std::string &text); // what went to the log

	std::deque<std::string> texts; // of the assets
	Commander commander;
	TestApplication application;
	TimeManager clock;
	KRAssetManager assets{"AssetManager", "libs.txt"};
	VeltraneEngine engine;
	TextureManager textures{400, 30};
	MaterialManager materials{400};
	XFontManager fonts;
	KRAudioManager audio;
	FieldManager fields;
	Listener &screen;
	float pointerX = 0, pointerY = 0;
};
