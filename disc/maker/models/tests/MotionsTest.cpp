/*
 * Feeds short descriptions to Motions as text and checks the slot list and sampled tracks that
 * come out, or the one mistake that is reported. The tests share a small crane, to which each adds
 * its own clauses.
 */
#include "disc/maker/models/Motions.h"

#include "engine/foundation/KRMath.h"

#include <gtest/gtest.h>

namespace
{
// Fills three lines, so whatever a test adds starts on the fourth. The jib hangs on the base,
// being described right after it.
const std::string CRANE = "skeleton crane\nbone base 0 0 0\nbone jib 0 0 100\n";
}

TEST(Motions, KeysAreEasedWithoutSwingingOutAndVariantsKeepTheirEvents)
{
	const Motions motions("moves.txt", CRANE + "pose high jib=0,0,50\n"
	                                           "clip lift 7 | 0 | 0.2 high !top | 0.8 | 1 jib+=0,0,50\n"
	                                           "again drop 3 4 of=lift backwards");
	ASSERT_EQ(motions.GetMistake(), "");
	const Rig &crane = motions.GetRigs().at(0);
	// Played backwards, the event at 0.2 of a clip of one second comes at 1 - 0.2 = 0.8.
	EXPECT_TRUE(
	    motions.WriteSlotList(crane).ends_with("\n3 drop once 0.8 top\n4 drop once 0.8 top\n7 lift once 0.2 top\n"));

	// Track 1 is the jib's. One second gives 31 places, so frame 15 is at 0.5 s, where the pose
	// "high" is held: 1 m of rest and 0.5 m of pose. The last key's "+=" adds another 0.5 m and
	// makes it 2.
	const auto [times, places] = motions.MakeSkeleton(crane).clips.at(0).tracks.at(1).positions;
	ASSERT_EQ(times.size(), 31u);
	for (size_t frame = 1; frame < places.size(); ++frame)
		EXPECT_GE(places[frame].z, places[frame - 1].z - 0.001f) << frame;
	EXPECT_NEAR(places[15].z, 1.5f * UNITS_PER_METRE, 0.001f);
	EXPECT_NEAR(places[30].z, 2 * UNITS_PER_METRE, 0.001f);
}

TEST(Motions, AMistakeIsNamedWithFileAndLine)
{
	const std::pair<const char *, const char *> MISTAKES[] = {
	    {"bone hook in=rope 0 0 0", "moves.txt:4: there is no bone \"rope\" above"},
	    {"bone jib 0 0 0", "moves.txt:4: there is a bone \"jib\" already"},
	    {"left jib", "moves.txt:4: there is no bone \"r_jib\" to mirror"},
	    {"bone r_leg 9 0 0\nbone r_foot 9 0 -9\nleft foot",
	     "moves.txt:6: the parent of \"foot\" must be mirrored before it"},
	    {"clip lift 338 loop=1", "moves.txt:4: there is no slot 338"},
	    {"clip lift 1 | 0\n| 1 hook=0,0,1", "moves.txt:5: \"hook\" cannot be posed"},
	    {"clip lift 1 | 0 high | 1", "moves.txt:4: there is no pose \"high\""},
	    {"clip lift 1 | 0 R=lever | 1", "moves.txt:4: there is no point \"lever\""},
	    {"clip lift 1 | 0 | 1 | 0.5", "moves.txt:4: keys begin at 0 and follow each other"},
	    {"clip lift 1", "moves.txt:4: a clip lasts more than 0 seconds and at most 60"},
	    {"clip lift 1 loop=1 | 0 | 1", "moves.txt:4: a loop ends after its last key"},
	    {"clip lift 1 loop=1\nclip drop 2 1 loop=1", "moves.txt:5: slot 1 plays \"lift\" already"},
	    {"again drop 2 of=lift", "moves.txt:4: there is no clip \"lift\" above"},
	    {"skeleton man figure\nbone pelvis 0 0 88", "moves.txt:4: a figure needs a bone \"spine\""},
	};
	for (const auto &[text, mistake] : MISTAKES)
		EXPECT_EQ(Motions("moves.txt", CRANE + text).GetMistake(), mistake);
}
