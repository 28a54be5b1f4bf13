#include "engine/script/Words.h"

#include "engine/script/tests/ScriptFixture.h"

#include <memory>

namespace
{
struct LampHandler : CommandHandler
{
	LampHandler() { RegisterAs("lamp"); }
	uint32_t GetCommandHandlerType() const override { return FourCC("Lamp"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override
	{
		static constexpr Word<LampHandler> WORDS[] = {
		    {"sweep", Exactly(1, REFUSE), [](auto &lamp, Arguments in) { lamp.done = "sweep " + in.Text(0); }},
		    {"tilt", AtLeast(1), [](auto &lamp, Arguments in) { lamp.done = "tilt " + in.Text(1, "slowly"); }},
		    {Whole("switchon"), Exactly(0, PASS_ON), [](auto &lamp, Arguments) { lamp.done = "on"; }},
		    {"switch", ANY, [](auto &lamp, Arguments) { lamp.done = "other"; }},
		};
		answer = RunWord(WORDS, *this, word, {arguments, count, result}).value_or(-1);
		return answer;
	}

	std::string done;
	int32_t answer = 0; // -1 for a word of the base class
};
} // namespace

TEST_F(ScriptTest, ARowIsChosenBySpellingAndCount)
{
	const struct
	{
		const char *line, *done;
		int32_t answer;
	} cases[] = {
	    {"lamp.swee(4)", "sweep 4", HANDLED},
	    {"lamp.sweep()", "", NOT_HANDLED},
	    {"lamp.swe(4)", "", -1},
	    {"lamp.tilt(1)", "tilt slowly", HANDLED},
	    {"lamp.tilt()", "", HANDLED},
	    {"lamp.switchon()", "on", HANDLED},
	    {"lamp.switchon(1)", "other", HANDLED},
	    {"lamp.switchoff()", "other", HANDLED},
	};
	for (const auto &test : cases)
	{
		LampHandler lamp;
		Run(test.line);
		EXPECT_EQ(lamp.done, test.done) << test.line;
		EXPECT_EQ(lamp.answer, test.answer) << test.line;
	}
}

TEST_F(ScriptTest, AHandlerIsFoundByNameAndClassAndItsHandleNoticesTheEnd)
{
	auto lamp = std::make_unique<LampHandler>();
	const Handle<LampHandler> handle = FindHandler<LampHandler>("lamp");
	EXPECT_EQ(handle.Get(), lamp.get());
	EXPECT_EQ(FindHandler<LampHandler>("door"), nullptr);
	EXPECT_EQ(FindHandler<LampHandler>("nobody"), nullptr);
	lamp = nullptr;
	lamp = std::make_unique<LampHandler>(); // perhaps in the same place
	EXPECT_FALSE(handle);
}
