#include "engine/script/Variable.h"

#include <gtest/gtest.h>

TEST(Variable, TakesItsKindFromTheText)
{
	struct
	{
		const char *text;
		Variable::Kind kind;
		const char *value;
	} const cases[] = {{"12", Variable::UInt32, "12"},      {"-3", Variable::SInt32, "-3"},
	                   {"3.0", Variable::UInt32, "3"},      {"2.5", Variable::Float, "2.500000"},
	                   {".5", Variable::Float, "0.500000"}, {"-0.5", Variable::Float, "-0.500000"},
	                   {"5abc", Variable::UInt32, "5"},     {"\"5", Variable::Text, "5"},
	                   {"'5", Variable::Text, "5"},         {"word", Variable::Text, "word"},
	                   {"", Variable::None, "name"},        {"-", Variable::None, "name"}};
	for (const auto &expected : cases)
	{
		Variable variable;
		variable.Declare("name", Variable::None);
		variable.CreateFromText(expected.text);
		EXPECT_EQ(variable.GetKind(), expected.kind) << expected.text;
		EXPECT_EQ(variable.ConvertToText(), expected.value) << expected.text;
	}
}

TEST(Variable, KeepsItsKindWhenItIsSet)
{
	struct
	{
		Variable::Kind kind;
		const char *start; // for a value without a declared kind
		float number;
		const char *text; // null where the number is set
		Variable::Kind newKind;
		const char *value;
	} const cases[] = {
	    {Variable::UInt16, nullptr, 70000, nullptr, Variable::UInt16, "4464"},
	    {Variable::UInt16, nullptr, -1, nullptr, Variable::SInt16, "-1"},
	    {Variable::UInt32, nullptr, 5e9f, nullptr, Variable::UInt32, "4294967295"},
	    {Variable::SInt8, nullptr, -2.9f, nullptr, Variable::SInt8, "-2"},
	    {Variable::Hex, nullptr, 255, nullptr, Variable::Hex, "ff"},
	    {Variable::None, nullptr, 0.5f, nullptr, Variable::UInt32, "0"},
	    {Variable::None, nullptr, -2.5f, nullptr, Variable::SInt32, "-2"},
	    {Variable::None, nullptr, 3e9f, nullptr, Variable::UInt32, "3000000000"},
	    {Variable::None, "\"a", 1.5f, nullptr, Variable::Text, "1.500000"},
	    {Variable::UInt32, nullptr, 0, "-7", Variable::SInt32, "-7"},
	    {Variable::UInt32, nullptr, 0, "2.7", Variable::UInt32, "2"},
	    {Variable::UInt32, nullptr, 0, "99999999999999999999", Variable::UInt32, "4294967295"},
	    {Variable::SInt8, nullptr, 0, "-7", Variable::SInt8, "-7"}, // in its one byte
	    {Variable::Float, nullptr, 0, "2.5", Variable::Float, "2.500000"},
	    {Variable::None, "\"house", 0, "treetops", Variable::Text, "treet"},
	    {Variable::None, "\"house", 0, "oak", Variable::Text, "oak"},
	    {Variable::None, nullptr, 0, "2.5", Variable::Float, "2.500000"},
	};
	for (const auto &expected : cases)
	{
		Variable variable;
		variable.Declare("name", expected.kind);
		if (expected.start)
			variable.CreateFromText(expected.start);
		if (expected.text)
			variable.SetFromText(expected.text);
		else
			variable.SetNumber(expected.number);
		EXPECT_EQ(variable.GetKind(), expected.newKind) << expected.value;
		EXPECT_EQ(variable.ConvertToText(), expected.value);
	}
}

TEST(Variable, ReadsAsAnyKindOfNumber)
{
	struct
	{
		const char *text;
		int32_t integer;
		uint32_t natural;
		bool truth;
	} const cases[] = {
	    {"2.9", 2, 2, true},
	    {"-2.9", -2, 0, true},
	    {"0.2", 0, 0, true},
	    {"5000000000", INT32_MAX, UINT32_MAX, true},
	    {"16777217", 16777216, 16777216, true}, // numbers pass through a float
	    {"-nan", INT32_MIN, 0, true},
	    {"\"A", 65, 65, true}, // a text counts as its first character
	    {"\"0", 48, 48, true},
	    {"\"", 0, 0, false},
	};
	for (const auto &expected : cases)
	{
		Variable variable;
		variable.CreateFromText(expected.text);
		EXPECT_EQ(variable.GetSInt32(), expected.integer) << expected.text;
		EXPECT_EQ(variable.GetUInt32(), expected.natural) << expected.text;
		EXPECT_EQ(variable.GetBoolean(), expected.truth) << expected.text;
	}
}

TEST(Variable, WritesTheFieldItStandsFor)
{
	int16_t steps = -3;
	uint32_t address = 0xAB12;
	float height = 0.5f;
	std::string word = "oak";
	KRVECTOR3 place{1, -2, 0.25f};
	uint8_t colour[] = {255, 1, 2, 3};
	struct
	{
		Variable::Kind kind;
		void *field;
		const char *text, *output;
	} const cases[] = {
	    {Variable::SInt16, &steps, "-3", "it: -3"},
	    {Variable::Hex, &address, "ab12", "it: ab12"},
	    {Variable::Float, &height, "0.500000", "it: 0.500000"},
	    {Variable::Text, &word, "oak", "it: oak"},
	    {Variable::Vector, &place, "1.000000, -2.000000, 0.250000", "it: x: 1.000000, y: -2.000000, z: 0.250000"},
	    {Variable::Colour, colour, "255, 1, 2, 3", "it: alpha 255, red 1, green 2, blue 3"},
	    {Variable::RawData, colour, "it", ""},
	};
	for (const auto &expected : cases)
	{
		Variable variable;
		variable.PointAt("it", expected.kind, expected.field);
		EXPECT_EQ(variable.ConvertToText(), expected.text);
		EXPECT_EQ(variable.Output(), expected.output);
	}
}
