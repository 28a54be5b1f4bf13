#include "platform/wii/tests/RemoteFixture.h"

#include "engine/script/Variable.h"

#include <utility>

TEST_F(RemoteTest, ASetShadowsTheOneBelowAndUncoversIt)
{
	PutAsset("bnd", "soldier", "# the soldier's\r\nmouse, 0, gun, fire, 1\r\n\r\nmouse, 1, gun, aim, 1");
	PutAsset("bnd", "menu", "mouse 0 menu choose 1\n# only A\n");
	const auto press = [&](uint32_t button) { return Read(Press(button)); };
	EXPECT_EQ(input.LoadBindings("soldier"), 1u);
	EXPECT_EQ(input.LoadBindings("menu"), 1u);
	EXPECT_EQ(input.LoadBindings("nothing"), 0u);
	EXPECT_EQ(press(KPADA), "menu.choo(1.000000, 0);");
	EXPECT_EQ(press(KPADB), "gun.aim(1.000000, 0);");

	input.UnloadBindings("menu");
	EXPECT_EQ(press(KPADA), "gun.fire(1.000000, 0);");
	input.LoadBindings("soldier"); // twice now
	input.UnloadBindings("soldier");
	EXPECT_EQ(press(KPADA), "gun.fire(1.000000, 0);");
	input.UnloadBindings("soldier");
	EXPECT_EQ(press(KPADA), "");
}

TEST_F(RemoteTest, LinesThatCannotBeUsedAreToldAndLeftOut)
{
	testing::internal::CaptureStderr();
	Bind("keyboard, A, gun, jump, 1\n"
	     "mouse, 0x0B, gun, eleven, 1\n"
	     "mouse, 34, gun, none, 1\n"
	     "mouse, A, gun, letter, 1\n"
	     "mouse, 0, gun\n"
	     "mouse, 1, gun, last, 1\n");
	input.UnloadBindings("set0");
	input.LoadBindings("set0"); // tells nothing new
	EXPECT_EQ(testing::internal::GetCapturedStderr(), "set0.bnd: line 3: names no input of the device\n");
	EXPECT_EQ(Read(Press(KPADTwo)), "gun.elev(1.000000, 0);");
	EXPECT_EQ(Read(Press(KPADA)), "");
	EXPECT_EQ(Read(Press(KPADB)), "gun.last(1.000000, 0);");
}

TEST_F(RemoteTest, AFullTableRefusesAndAFreedPlaceIsTheNext)
{
	for (int32_t i = 0; i < 256; ++i)
		ASSERT_EQ(input.CreateBinding("gun", "fire", 1), i);
	EXPECT_EQ(input.CreateBinding("gun", "fire", 1), -1);
	gWiimoteDevice->BindInput(0, 3);
	gWiimoteDevice->BindInput(0, -1);
	EXPECT_EQ(Read(Press(KPADA)), "gun.fire(1.000000, 0);") << "a refused binding leaves the others";
	gWiimoteDevice->BindInput(99, 5); // gives its place back
	EXPECT_EQ(input.CreateBinding("gun", "fire", 1), 5);
}

TEST_F(RemoteTest, ScriptsBindInputs)
{
	commander.ParseCommandLine("input.bind(\"mouse\", 0, \"gun\", \"fire\", 2)");
	EXPECT_EQ(Read(Press(KPADA)), "");
	EXPECT_EQ(Read(Release(KPADA)), "gun.fire(0.000000, 0);");
	EXPECT_EQ(input.HandleCommand("mouse.verb", nullptr, 0, nullptr), 1) << "the remote has no words";
	EXPECT_EQ(input.HandleCommand("keyboard.verb", nullptr, 0, nullptr), 1);
	EXPECT_EQ(input.HandleCommand("list", nullptr, 0, nullptr), 0);
}

TEST_F(RemoteTest, AMouseOfItsOwnKnowsItsWords)
{
	struct Mouse : MouseDevice
	{
		using MouseDevice::MouseDevice;
		bool ShowCursor(bool show) override { return std::exchange(m_bCursorShown, show); }
		bool IsShown() const { return m_bCursorShown; }
	} mouse(3);
	EXPECT_EQ(mouse.HandleCommand("invert", nullptr, 0), 1);
	EXPECT_TRUE(mouse.IsInverted());
	EXPECT_EQ(mouse.HandleCommand("show", nullptr, 0), 1);
	EXPECT_TRUE(mouse.IsShown());
	Variable off;
	off.CreateFromText("0");
	Variable *arguments[] = {&off};
	EXPECT_EQ(mouse.HandleCommand("show", arguments, 1), 1);
	EXPECT_FALSE(mouse.IsShown());
	EXPECT_EQ(mouse.HandleCommand("jump", nullptr, 0), 0);
}
