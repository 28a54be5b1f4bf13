#include "engine/script/TimeManager.h"

#include "engine/script/Variable.h"
#include "platform/console/console.h"

#include <gtest/gtest.h>

namespace
{
class TimeManagerTest : public testing::Test
{
protected:
	// The game time after a frame that took so long.
	int64_t Frame(int64_t milliseconds)
	{
		ConsoleClock::Advance(milliseconds);
		clock.UpdateTime();
		return clock.GetGameTime().GetValue();
	}

	int32_t Command(const char *word, const char *argument = nullptr)
	{
		Variable value;
		Variable *arguments[] = {&value};
		if (argument)
			value.CreateFromText(argument);
		return clock.HandleCommand(word, arguments, argument ? 1 : 0, nullptr);
	}

	TimeManager clock;
};
} // namespace

TEST_F(TimeManagerTest, StandsStillWhileStopped)
{
	EXPECT_EQ(Frame(70), 0);
	clock.Start();
	clock.SetMapTime(KRMilliTime(0));
	EXPECT_EQ(Frame(100), 100);
	clock.Stop();
	Frame(3000);
	clock.PauseMapTime(true); // a second pause changes nothing
	EXPECT_EQ(Frame(2000), 100);
	clock.Start();
	EXPECT_EQ(Frame(50), 150);
	EXPECT_EQ(clock.GetMapTime(), KRMilliTime(150));
}

TEST_F(TimeManagerTest, CinematicFramesTakeTheSameTimeHoweverSlow)
{
	clock.Start();
	Command("cinematic");
	for (int i = 0; i < 30; ++i)
		Frame(i * 10);
	EXPECT_EQ(Frame(0), 31 * 33);
	Command("cfps", "0"); // no such rate
	Command("cfps", "60");
	EXPECT_EQ(Frame(500), 31 * 33 + 16);
	Command("cinematic", "0");
	EXPECT_EQ(Frame(5), 31 * 33 + 16 + 5);
}

TEST_F(TimeManagerTest, FixedStepsWaitForRealTimeButNeverCatchUp)
{
	clock.Start();
	clock.SetFixedStep(33);
	Command("benchmark", "0");
	const int64_t start = clock.GetSystemTime().GetValue();
	EXPECT_EQ(Frame(0), 33);
	EXPECT_EQ(Frame(10), 66);
	EXPECT_EQ(clock.GetSystemTime().GetValue(), start + 66);
	EXPECT_EQ(Frame(3000), 99); // a level was loaded
	EXPECT_EQ(Frame(0), 132);
	EXPECT_EQ(clock.GetSystemTime().GetValue(), start + 66 + 3000 + 33);
	clock.SetFixedStep(100000000);
	EXPECT_EQ(Frame(0), 1132) << "no frame waits for a day";
}

TEST_F(TimeManagerTest, ScriptsSetAndReadTheClock)
{
	EXPECT_EQ(Command("secs", "12.5"), 0);
	EXPECT_EQ(Command("step", "-500"), 0);
	EXPECT_EQ(Command("start"), 0);
	EXPECT_EQ(Frame(1), 12001);
	Variable seconds;
	EXPECT_EQ(clock.GetConsoleVariable("secs", &seconds), 0);
	EXPECT_FLOAT_EQ(seconds.GetNumber(), 12.001f);
	Command("secs", "99999999999999999999"); // as far as the clock goes, and on
	Frame(5);
	EXPECT_EQ(Command("ticks", "70"), 0);
	EXPECT_EQ(Frame(0), 70);
	EXPECT_EQ(Command("tick", "9"), 1);
	EXPECT_EQ(Command("open"), 1);
}
