#pragma once

#include "engine/foundation/KRTypes.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

// Writes down what scripts ask of it: "door.raise(0.5, 2)" becomes "raise 0.5 2;". Its fields are console variables.
class Recorder : public CommandHandler
{
public:
	explicit Recorder(const char *name) { RegisterAs(name); }

	std::string Take() { return std::exchange(m_sLog, {}); }

	uint32_t GetCommandHandlerType() const override { return FourCC("Reco"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;
	int32_t GetConsoleVariable(const char *name, Variable *variable) override;

	uint8_t m_nBolts = 4;
	float m_fHeight = 1.5f;
	KRVECTOR3 m_vPlace{1, 2, 3};

	std::string m_sScript; // runs in a scope of its own at "run"
	int m_nRuns = 1000000; // how often it still does
	int m_nKnocks = 0;     // how often "knock" still gives 1

private:
	std::string m_sLog;
};

// Scripts without a screen, on a clock that stands still until a test winds it.
struct ScriptTest : testing::Test
{
	std::string Run(const std::string &script); // what the door was asked
	std::string Refresh(int64_t milliseconds);  // the same, for the lines that are due at that time

	Commander commander;
	TimeManager clock;
	Recorder door{"door"};
};
