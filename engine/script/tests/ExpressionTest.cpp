#include "engine/script/tests/ScriptFixture.h"

// Each script ends in what it shows to the door.
TEST_F(ScriptTest, ExpressionsComputeAsTheyAreWritten)
{
	struct
	{
		const char *script, *log;
	} const cases[] = {
	    // Numbers
	    {"static x = 7 + 2; door.say(x)", "say 9;"},
	    {"static x = 7 - 9; door.say(x)", "say -2;"},
	    {"static x = 7 / 2; door.say(x)", "say 3.500000;"},
	    {"static x = 6 / 2; door.say(x)", "say 3;"},
	    {"static a = 9; static b = 4; static c = 3; static x = a - b - c; door.say(x)", "say 8;"}, // a - (b - c)
	    {"door.say(10 - 2 * 3 + 1, 3 - -5, 3 -5)", "say 2 8 3;"},                                  // 10 - (2 * (3 + 1))
	    {"static n = 5; n += 0.5; door.say(n); n = 2.7; door.say(n)", "say 5;say 2;"}, // a whole number stays one
	    {"static f = 2.5; f = 3; door.say(f)", "say 3.000000;"},
	    {"static n = -1; n = 4000000000; door.say(n)", "say -294967296;"},
	    {"static n = 5; n -= 7; door.say(n); n *= 3; door.say(n); n /= 2; door.say(n)", "say -2;say -6;say -3;"},
	    {"static n = 1; n = n + 1; door.say(n)", "say 2;"},
	    // Comparisons
	    {"static x = 3 < 5; door.say(x)", "say 1;"},
	    {"static x = 3 >= 5; door.say(x)", "say 0;"},
	    {"static x = 9; door.say(x =< 5); door.say(x)", "say ;say 5;"}, // an assignment
	    {"static x = 5 == 5.0; door.say(x)", "say 1;"},
	    {"door.say(5 === door.open())", "say ;"}, // no operator, and nothing opens
	    {"static x = 5 != 5; door.say(x)", "say 0;"},
	    {"static x = 5 > -1; door.say(x)", "say 0;"}, // beside an unsigned number -1 is the greatest
	    {"static x = -1 < 5; door.say(x)", "say 1;"},
	    {"static x = \"b\" > \"a\"; door.say(x)", "say 1;"},
	    {"static x = \"5\" < 5; door.say(x)", "say 1;"}, // what cannot be compared is less
	    {"static x = \"5\" == 5; door.say(x)", "say 0;"},
	    // Texts
	    {"door.say(\"ab\" + 5)", "say ab5;"},
	    {"door.say(5 + \"ab\")", "say 5;"}, // the result is read again
	    {"door.say(\"ab\" + 1.5)", "say ab1.500000;"},
	    {"static s = ab; s += 5; door.say(s)", "say ab5;"},
	    {"door.say(\"ab\" - 5)", "say ;"},
	    {"static s = house; s = treetops; door.say(s); s = oak; s = house; door.say(s)", "say treet;say hou;"},
	    {"static s = Hello, world; door.say(s, Hello world)", "say Hello, world Hello;"},
	    {"static s = \"12 men\"; door.say(s)", "say 12;"}, // is read again as well
	    // Declarations
	    {"uint32 x = 5; uint32 x = 7; door.say(x)", "say 7;"},
	    {"static y = 1; static y = 2; door.say(y)", "say 1;"},
	    {"uint8  x = 300; float y = bob; string z = 5; z += 1; door.say(x, y, z)", "say 300 bob 6;"}, // any kind
	    {"uint32 n; n += 1; door.say(n, float away)", "say n away;"},                                 // no value yet
	    // Words
	    {"door.say(wtx/rock, a=b, -5)", "say wtx/rock a=b -5;"},
	    {"x=5; door.say(x)", "say x;"},
	    {"door.say(n<3)", "say ;"}, // no comparison, and not true either
	    {"static x = 1; x = ; door.say(x)", "say 1;"},
	    // Calls
	    {"door.say(1, \"a, (b\", c)", "say 1 a, (b c;"},
	    {"door.say(door.knock(1), 2) and the rest", "say 0 2;"},
	    {"door.say(door.knock(1, 2))", "say 0 2;"},             // each comma parts the outer arguments
	    {"door.say(\"a; door.say(2)\")", "say;say 2;"},         // each semicolon ends a statement
	    {"door.say(nobody.sqrt(9), nobody.open())", "say 3 ;"}, // what nobody answers is the Commander's
	    {"door.say(,2)", "say  2;"},
	    {"door.say(1 ,2 )", "say 1 2;"},
	    {"door.say(1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18)", "say 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17;"},
	    // Handlers' variables
	    {"door.say(door.bolts, door.height, door.place)", "say 4 1.500000 1.000000, 2.000000, 3.000000;"},
	    {"door.bolts = 7; door.bolts += 1; door.say(door.bolts)", "say 8;"},
	    {"door.place += 1; door.place *= 2; door.say(door.place)", "say 4.000000, 6.000000, 8.000000;"},
	};
	for (const auto &expected : cases)
	{
		EXPECT_EQ(Run(expected.script), expected.log) << expected.script;
		Run("flush()");
		door.m_nBolts = 4;
	}
}

// A value that a script keeps is its own: the handler may be gone long before.
TEST_F(ScriptTest, VariablesOutliveTheHandlerTheyCameFrom)
{
	auto guest = std::make_unique<Recorder>("guest");
	Run("static x = \"guest.height\"");
	guest.reset();
	EXPECT_EQ(Run("door.say(x)"), "say 1.500000;");
	EXPECT_EQ(Run("x = x + com.flush(\"x\"); door.say(x)"), "say x;");
}
