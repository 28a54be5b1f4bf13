/*
 * Moves witnesses in and out of a trigger's volume and compares the words it sends with what is
 * expected. Its whole command lines go to the log witness, whose Take hands over the words
 * gathered since the last call, as in "in;out;". Visit joins the steps: place the node, run the
 * scene, take the log. The proximity manager and gSnapshot are global, so the fixture switches the
 * first on and clears the second.
 */
#include "engine/scene/nodes/TriggerNode.h"

#include "engine/files/SnapshotStream.h"
#include "engine/physics/ProximityManager.h"
#include "engine/scene/tests/Witness.h"
#include "tests/EditorScene.h"

#include <functional>

namespace
{
constexpr KRVECTOR3 OUTSIDE = {500, 0, 0}, INSIDE = {30, 0, 10};
constexpr char CYLINDER[] = "shape=0 radius=50 top=80", BOX[] = "shape=1 halfx=50 halfy=20 halfz=80";

// Saves at every word, as a trigger's own command may do.
class Saver : public BoneNode
{
public:
	// Any word at all ends up here, so m_Save must be set before the first one arrives: calling an
	// empty std::function throws.
	int32_t HandleCommand(const char *, Variable **, int32_t, Variable *) override
	{
		m_Save();
		return HANDLED;
	}

	std::function<void()> m_Save;
};

struct TriggerTest : testing::Test
{
	TriggerTest() { gProximityManager->SetActive(true); }
	// The checkpoint number and the file pointers would otherwise carry over into the next test.
	~TriggerTest() override { gSnapshot = {}; }

	Witness &AddMover(const char *name, uint32_t kind = TRIGGER_BY_PLAYER)
	{
		Witness &mover = scene.Add<Witness>(name, OUTSIDE);
		mover.m_dwKind = kind;
		gProximityManager->RegisterMover(&mover);
		return mover;
	}

	TriggerNode &AddGate(const std::string &settings)
	{
		TriggerNode &gate = scene.Add<TriggerNode>("gate");
		// The caller's settings come last, after the three commands that every gate here starts
		// with.
		Describe(gate, "enter=log.in() remain=log.still() exit=log.out() " + settings);
		// The gate arms itself at its first refresh, so it needs a step before anybody visits it.
		scene.Step();
		return gate;
	}

	// What the trigger says when the mover goes there and stays for a moment.
	std::string Visit(Node &mover, KRVECTOR3 place, float seconds = 0.1f)
	{
		mover.SetPos(place);
		scene.Run(seconds);
		return log.Take();
	}

	// Must stay ahead of log and player, which are created in it while the members are initialised
	// in order.
	TestScene scene;
	Witness &log = scene.Add<Witness>("log");
	Witness &player = AddMover("player");
};
} // namespace

TEST_F(TriggerTest, FiresOnEnteringStayingAndEveryWayOfLeaving)
{
	// Each place is just beyond one limit. At (40, 40) both coordinates are below the radius of
	// 50, but the distance is about 56.6, so a cylinder that was tested as a box would fail. The
	// others miss by one unit: 81 over a top of 80, -1 under a bottom of 0, and 51, -21 and -81
	// against half sizes of 50, 20 and 80.
	const std::pair<const char *, KRVECTOR3> exits[] = {{CYLINDER, {40, 40, 10}}, {CYLINDER, {0, 0, 81}},
	                                                    {CYLINDER, {0, 0, -1}},   {BOX, {51, 0, 0}},
	                                                    {BOX, {0, -21, 0}},       {BOX, {0, 0, -81}}};
	for (const auto &[shape, exit] : exits)
	{
		// Owned here, so each gate is gone before the next one starts writing to the same log.
		const std::unique_ptr<TriggerNode> gate(&AddGate(shape));
		// With the default interval of 1 second, 3.5 seconds hold the entry and three tests for
		// staying.
		EXPECT_EQ(Visit(player, INSIDE, 3.5f), "in;still;still;still;") << shape;
		EXPECT_EQ(Visit(player, exit, 2), "out;") << shape;
		EXPECT_EQ(Visit(player, INSIDE), "in;") << shape;
		EXPECT_EQ(Visit(*gate, OUTSIDE), "out;") << "the trigger itself moves away";
	}

	player.SetPos(OUTSIDE);
	TriggerNode &gate = AddGate(BOX);
	Witness &runner = AddMover("runner");
	// The result is dropped on purpose: after one frame nothing has been reported yet, and both
	// words come during the next visit, when the runner is already on the other side.
	Visit(runner, INSIDE, 1.0f / 60);
	EXPECT_EQ(Visit(runner, -OUTSIDE), "in;out;") << "in it for one frame";
	EXPECT_EQ(Visit(runner, INSIDE), "in;");
	runner.MarkForDeletion();
	// The player was outside all along; this is the exit of the deleted runner, which a whole
	// command line still reports.
	EXPECT_EQ(Visit(player, OUTSIDE), "out;");
	EXPECT_EQ(Visit(player, INSIDE), "in;");
	gate.Disable();
	EXPECT_EQ(Visit(player, OUTSIDE), "");
}

TEST_F(TriggerTest, AWordGoesToWhoeverCameAndOnlyHisKindFiresIt)
{
	Witness &mate = AddMover("mate", TRIGGER_BY_ALLY);
	AddGate(std::string(CYLINDER) + " by=4");
	// The 0 makes the text a word for the mover himself instead of a whole command line, so the
	// answers are found in mate and not in log.
	scene.Command("gate.setcommand(enter, \"hello()\", 0); gate.setcommand(exit, \"bye()\", 0)");
	Visit(player, INSIDE);
	Visit(mate, INSIDE);
	Visit(mate, OUTSIDE);
	EXPECT_EQ(player.Take(), "");
	EXPECT_EQ(mate.Take(), "hello;bye;");

	Visit(mate, INSIDE);
	mate.MarkForDeletion();
	EXPECT_EQ(Visit(player, OUTSIDE), "") << "nobody is left to tell";
}

TEST_F(TriggerTest, ItsCountHoldsEvenForThoseWhoComeTogether)
{
	AddGate(std::string(CYLINDER) + " count=2");
	AddMover("second").SetPos(INSIDE);
	AddMover("third").SetPos(INSIDE);
	EXPECT_EQ(Visit(player, INSIDE, 2), "in;in;");
	EXPECT_EQ(Visit(player, OUTSIDE), "");
	// The player is outside by now. The one new entry comes from the other two, who never left and
	// count as entering once the gate is armed again.
	scene.Command("gate.settriggercount(1)");
	EXPECT_EQ(Visit(player, OUTSIDE), "in;");
}

TEST_F(TriggerTest, ItsOwnCommandMaySetItsCount)
{
	TriggerNode &gate = AddGate(std::string(CYLINDER) + " count=1");
	// The command runs in the middle of the entry that uses up the count of 1. The entry is then
	// charged to the new count, 3 - 1 = 2; charging the old one would leave 3 here, or overwrite
	// the command's number.
	gate.m_Enter.sText = "log.in(); gate.settriggercount(3)";
	EXPECT_EQ(Visit(player, INSIDE, 1), "in;");
	EXPECT_EQ(gate.m_Settings.nCount, 2) << "this entry was the first of the three";
}

TEST_F(TriggerTest, WhoeverWroteItsCommandIsToldWhatIsWrongThere)
{
	// The script hands its parameter to goto, so a misspelt node name can be noticed although it
	// stands in the caller's line.
	scene.PutAsset("spt", "show", "player.goto(@1)\n");
	const std::pair<const char *, const char *> cases[] = {
	    {"runs(show, gaet)", "\"gaet\" is no node of this map"},
	    {"runs(show, gate)", ""},
	    {"audio.sound(fx_bel)", "\"fx_bel\" is no sound"},
	    {"audio.music(mus_under_fier)", "\"mus_under_fier\" is no sound"},
	    {"audio.coradio(co, mill_crwe)", "\"mill_crwe\" is no spoken line of this voice"},
	    {"audio.script(pass_opnening)", "\"pass_opnening\" is no audio script"},
	    {"audio.foo(1)", "\"audio.foo\" is no command"},
	    {"audio.sound(fx_radiosquelch1); audio.help(); brod(MNGR, foo)", ""},
	    {"app.postmessage(mill_swicth)", "\"mill_swicth\" is no text"},
	    {"app.postmessage(mill_switch); app.postmessage(\"Well done!\")", ""},
	    {"crate.setradus(1)", "\"crate.setradus\" is no command, or takes other arguments"},
	    {"crate.settimescale(1, 2)", "\"crate.settimescale\" is no command, or takes other arguments"},
	    {"crate.settimescale(1); crate.inworld(); crate.unregisterphysics()", ""}, // they answer as if unknown
	    {"brod(Bone, settimescale, 1); crate.setradus(1)",
	     "\"crate.setradus\" is no command, or takes other arguments"},
	    {"loadnode(tere, oak)", "\"tere.nod\" is no script"},
	};
	scene.Add<BoneNode>("crate");
	// Without a limit on its count it can fire for every case, and a null mover is never inside
	// already, so each call runs the command.
	TriggerNode &gate = AddGate("");
	int line = 0;
	for (const auto &[command, complaint] : cases)
	{
		// The tag must lead the message: the first case expects farm.txt:1 and then the complaint.
		// Cases with an empty complaint must print nothing, not even the tag.
		gate.m_sTag = "farm.txt:" + std::to_string(++line);
		gate.m_Enter.sText = command;
		const std::string told = CatchComplaints([&] { gate.EnterEvent(nullptr); });
		EXPECT_EQ(told, *complaint ? gate.m_sTag + ": " + complaint + '\n' : "") << command;
	}
}

TEST_F(TriggerTest, ChanceDelayAndTheShapelessKinds)
{
	const struct
	{
		std::string settings;
		// What the log holds after 0.4 seconds and after 0.4 more. A delay of 0.5 falls into the
		// second part. The shapeless trigger has already fired during AddGate, and the first visit
		// merely collects its word.
		const char *atOnce, *later;
	} cases[] = {{std::string(BOX) + " chance=0", "", ""},
	             {std::string(BOX) + " delay=0.5", "", "in;"},
	             {std::string(BOX) + " by=512", "", ""},
	             {"shape=2", "in;", ""}};
	for (const auto &[settings, atOnce, later] : cases)
	{
		const std::unique_ptr<TriggerNode> gate(&AddGate(settings));
		EXPECT_EQ(Visit(player, INSIDE, 0.4f), atOnce) << settings;
		EXPECT_EQ(Visit(player, INSIDE, 0.4f), later) << settings;
		player.SetPos(OUTSIDE);
	}
}

TEST_F(TriggerTest, WaitsForItsCheckpointAndStaysOffWhenSwitchedOff)
{
	// Set before the gate is made, for it compares the number with its own 3 when it first tries
	// to arm.
	gSnapshot.nCheckpoint = 2;
	AddGate(std::string(BOX) + " checkpoint=3");
	EXPECT_EQ(Visit(player, INSIDE), "");
	gSnapshot.nCheckpoint = 3;
	scene.Command("gate.checkpoint()");
	// The player has stood there since before the gate was armed, and still counts as entering.
	EXPECT_EQ(Visit(player, INSIDE), "in;");
	scene.Command("gate.setactive(1)"); // which must not give it a second volume
	EXPECT_EQ(Visit(player, OUTSIDE), "out;");

	// The checkpoint is still the right one, so only the switch keeps the gate from arming.
	scene.Command("gate.setactive(0); gate.checkpoint()");
	EXPECT_EQ(Visit(player, INSIDE), "");
	scene.Command("gate.setactive(1)");
	EXPECT_EQ(Visit(player, INSIDE), "in;");
}

TEST_F(TriggerTest, ARestartBringsBackItsCountAndItsSwitch)
{
	TriggerNode &gate = AddGate(std::string(BOX) + " count=1");
	const auto take = [&](const char *name)
	{
		KRFile file(name, "wb");
		gSnapshot.pWriting = &file;
		gate.SnapshotSave(false);
		// The file is local to this lambda, so the pointer must not outlive the call.
		gSnapshot.pWriting = nullptr;
	};
	const auto restore = [&](const char *name)
	{
		KRFile file(name, "rb");
		gSnapshot.pReading = &file;
		gate.SnapshotRestart();
		gSnapshot.pReading = nullptr;
		return Visit(player, INSIDE);
	};
	take("armed");
	// Saves from inside the gate's own enter command, each time it fires. The entry must be
	// counted in that snapshot already, or restoring "spent" would let it fire a second time.
	scene.Add<Saver>("saver").m_Save = [&] { take("spent"); };
	gate.m_Enter.sText = "log.in(); saver.save()";
	gate.SetActive(false);
	take("off");
	EXPECT_EQ(restore("armed"), "in;");
	// The first restore used up the count and the player has not moved; the second must bring back
	// the 1 and forget that he is inside.
	EXPECT_EQ(restore("armed"), "in;");
	EXPECT_EQ(restore("spent"), "");
	EXPECT_EQ(restore("off"), "");
	EXPECT_TRUE(gate.IsSwitchedOff());
}

TEST_F(TriggerTest, OneTooManyIsSilentUntilThereIsRoom)
{
	std::vector<int32_t> taken;
	// Takes slots until the manager answers with a negative index. The gate is made afterwards, so
	// it finds none left.
	for (int32_t index; (index = gProximityManager->RegisterProximityBox(&log, {}, 0)) >= 0;)
		taken.push_back(index);
	EXPECT_EQ(taken.size(), 128u);
	TriggerNode &gate = AddGate(BOX);
	EXPECT_EQ(Visit(player, INSIDE), "");
	gProximityManager->UnregisterProximityIndex(taken[5]);
	// The gate did not get a volume at its first refresh, so it is enabled by hand once a slot is
	// free.
	gate.Enable();
	EXPECT_EQ(Visit(player, INSIDE), "in;");
}
