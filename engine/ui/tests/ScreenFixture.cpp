#include "engine/ui/tests/ScreenFixture.h"

#include "engine/files/KRURLIndex.h"
#include "engine/script/Variable.h"
#include "platform/console/console.h"

#include <utility>

std::string Listener::Take()
{
	return std::exchange(m_sHeard, {});
}

int32_t Listener::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *)
{
	m_sHeard += word;
	for (int32_t i = 0; i < count; ++i)
		m_sHeard += " " + arguments[i]->ConvertToText();
	m_sHeard += ";";
	return 0;
}

ScreenTest::ScreenTest() : screen(*new Listener)
{
	engine.InitializeRenderer();
	engine.SetCursorVisible(true);
	fields.InitFields({0, 0, 1, 1}, "test", 0);
	screen.SetFieldParent(fields.GetRootField());
	screen.SetFieldName("screen");
}

std::string ScreenTest::Frame()
{
	ConsoleClock::Advance(20);
	fields.ProcessFieldIdle();
	commander.Refresh(KRAbsoluteTime());
	return screen.Take();
}

std::string ScreenTest::Press(uint32_t button)
{
	fields.ProcessFieldMouse(button, 1u << button, 0, pointerX, pointerY, 0);
	fields.ProcessFieldMouse(button, 0, 0, pointerX, pointerY, 0);
	return Frame();
}

std::string ScreenTest::PressAt(float x, float y)
{
	Point(x, y);
	return Press(BUTTON_A);
}

std::string ScreenTest::Type(const char *text)
{
	for (; *text; ++text)
	{
		fields.ProcessFieldKey(1, static_cast<unsigned char>(*text));
		fields.ProcessFieldKey(0, static_cast<unsigned char>(*text));
	}
	return Frame();
}

void ScreenTest::Point(float x, float y)
{
	fields.RestPointer(false);
	fields.ProcessFieldMotion(pointerX = x, pointerY = y, 0);
}

void ScreenTest::PutAsset(const char *kind, const char *name, const std::string &text)
{
	texts.push_back(text);
	const KRURL locator(name, texts.back().c_str(), static_cast<uint32_t>(text.size()), nullptr);
	KRURLIndex *library = new KRURLIndex("test");
	library->ProvideVolume(kind, "")->AddURL(&locator);
	assets.AddInputLibrary(library, -static_cast<int32_t>(texts.size())); // before the earlier ones
	library->Release();
}

std::string ScreenTest::RunLayout(const std::string &text)
{
	const std::string name = "layout" + std::to_string(texts.size()); // each place is reported once only
	PutAsset("txt", name.c_str(), text);
	testing::internal::CaptureStderr();
	EXPECT_EQ(commander.RunRSRCFile("txt", name.c_str()), 1);
	return testing::internal::GetCapturedStderr();
}
