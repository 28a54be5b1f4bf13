#include "engine/foundation/Random.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/scene/nodes/LadderNode.h"
#include "engine/script/Words.h"
#include "game/weapons/AmmoManager.h"
#include "game/weapons/WeaponManager.h"
#include "game/weapons/WeaponNode.h"
#include "tests/EditorScene.h"
#include "tests/SoldierScene.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <iterator>
#include <sstream>

namespace
{

std::vector<std::string> Split(const std::string &text)
{
	std::istringstream words(text);
	return {std::istream_iterator<std::string>(words), {}};
}

class BodyCommands : public testing::Test
{
protected:
	// A new player, with his weapon in his hands
	void Start(const char *primary = "rifle_m203", const char *secondary = "pistol_m1911")
	{
		delete man;
		man = &scene.AddPlayer({}, -90); // which is a yaw of 0
		man->GetArms().SetPrimaryWeapon(gWeaponManager->AcquireWeapon(primary, "primary", true));
		man->GetArms().SetSecondaryWeapon(gWeaponManager->AcquireWeapon(secondary, "secondary", true));
		man->GetArms().SetFragGrenade(gWeaponManager->AcquireWeapon("grenade_m67", "frag", true));
		man->GetArms().SetSmokeGrenade(gWeaponManager->AcquireWeapon("grenade_m8hc", "smoke", true));
		man->GetArms().LoadStartingAmmoClips(9, 9, 9, 9, 9, false);
		man->GetWounds().BeAGod(true);
		scene.Run(1);
	}

	// Script words, with this much time after each
	void Do(const std::string &words, float seconds = 0)
	{
		for (const std::string &word : Split(words))
		{
			scene.Command(man->GetName() + ("." + word) + (word.ends_with(')') ? "" : "()"));
			scene.Run(seconds);
		}
	}

	testing::AssertionResult RunsAndFires()
	{
		const KRVECTOR3 start = man->GetPos();
		Do("immf(1) immf(0)", 0.4f);
		if (const float way = Distance(start, man->GetPos()); way < 40)
			return testing::AssertionFailure() << "he ran " << way << " in state " << GetState().GetState();
		const KRAbsoluteTime shot = man->GetLastShotTime();
		Do("imap(1) imap(0)", 0.1f);
		if (man->GetLastShotTime() == shot)
			return testing::AssertionFailure() << "no shot in state " << GetState().GetState() << " with slot "
			                                   << man->GetArms().GetEquippedWeaponType();
		return testing::AssertionSuccess();
	}

	const AnimStateCharacter &GetState() const { return man->GetAnimState(); }

	SoldierScene scene;
	SkinnedCharacterNode *man = nullptr;
};

TEST_F(BodyCommands, EveryPostureIsReachedFromEveryOtherAndLeftAgain)
{
	using State = const AnimStateCharacter &;
	const struct
	{
		const char *enter, *leave;
		bool (*isIn)(State);
	} postures[] = {
	    {"crch", "imst", [](State state) { return state.IsCrouched(); }},
	    {"prtg", "prtg", [](State state) { return state.IsProne(); }},
	    {"imll(1)", "imll(0)", [](State state) { return state.IsLeanedLeft(); }},
	    {"crch imlr(1)", "imul imst", [](State state) { return state.IsLeanedRight() && state.IsCrouched(); }},
	    {"sprt(1) immf(1)", "immf(0) sprt(0)", [](State state) { return state.IsSprinting(); }},
	    {"limp(1) immf(1)", "immf(0) limp(0)", [](State state) { return state.IsLimping(); }},
	    {"snea(1)", "imsn(0)", [](State state) { return (state.GetPosture() & POSTURE_WALK) != 0; }},
	    {"imcw(1)", "imcw(0)", [](State state) { return state.IsCowering(); }},
	    {"igdn", "igup", [](State state) { return state.IsGunDown(); }},
	    {"surr", "imst", [](State state) { return state.IsSurrendering(); }},
	};
	Start();
	for (const auto &from : postures)
		for (const auto &to : postures)
		{
			SCOPED_TRACE(std::string(from.enter) + " to " + to.enter);
			man->SetPos({0, 0, man->GetPos().z});
			for (const auto *posture : {&from, &to})
			{
				Do(posture->enter);
				ASSERT_TRUE(
				    scene.RunUntil([&] { return posture->isIn(GetState()) && !GetState().IsTransitioning(); }, 2));
				Do(posture->leave);
				ASSERT_TRUE(scene.RunUntil(
				    [&] { return GetState().IsStanding() && GetState().CanSprint() && GetState().HoldsWeapon(); }, 2));
				ASSERT_FALSE(posture->isIn(GetState()));
			}
		}
	EXPECT_TRUE(RunsAndFires());
}

TEST_F(BodyCommands, FromEveryWeaponHeReachesEveryOther)
{
	const std::pair<const char *, const char *> choices[] = {
	    {"imr2", "primary"}, {"imel", "primary"}, {"ima2", "secondary"}, {"imeg", "frag"}, {"imes", "smoke"}};
	Start();
	for (const auto &from : choices)
		for (const auto &to : choices)
			for (float patience : {0.05f, 0.4f, 1.0f}) // he changes his mind on the way down, on the way up, or not
			{
				if (&from == &to)
					continue;
				SCOPED_TRACE(std::string(from.first) + " " + to.first + " " + std::to_string(patience));
				Do(from.first, patience);
				Do(to.first, 1.5f);
				ASSERT_TRUE(man->GetArms().GetWeaponInHand());
				EXPECT_STREQ(man->GetArms().GetWeaponInHand()->GetName(), to.second);
				EXPECT_EQ(GetState().GetState() == STATE_M203_IDLE, &to == &choices[1]);
				EXPECT_TRUE(man->GetArms().IsWeaponReady() && GetState().CanFire());
			}

	Start("rifle_m40", "rifle_svd"); // which are held alike
	Do("ima2", 1.5f);
	EXPECT_EQ(man->GetArms().GetWeaponInHand(), man->GetArms().GetSecondaryWeapon());
	EXPECT_TRUE(RunsAndFires());
}

TEST_F(BodyCommands, ATapCrouchesAndAHeldButtonLiesDown)
{
	Start();
	Do("crtg(1) crtg(0)", 0.3f);
	EXPECT_EQ(man->GetStance(), STANCE_CROUCHED);
	Do("crtg(0)", 1.5f); // of a press that went to a menu
	EXPECT_EQ(man->GetStance(), STANCE_CROUCHED);
	Do("crtg(1) crtg(0)", 0.3f);
	EXPECT_EQ(man->GetStance(), STANCE_STANDING);

	Do("crtg(1)", 0.9f);
	EXPECT_EQ(man->GetStance(), STANCE_STANDING);
	scene.Run(0.2f);
	EXPECT_TRUE(man->IsGoingProne());
	scene.Run(2);
	Do("crtg(0)", 2);
	EXPECT_TRUE(GetState().IsProne());

	Do("imst imeg prne", 2);
	EXPECT_EQ(man->GetStance(), STANCE_STANDING); // not with a grenade
}

TEST_F(BodyCommands, OnADiagonalHisLegsTurnAndHisViewDoesNot)
{
	Start();
	Do("imya(10) imya(-30)", 0.1f);
	EXPECT_FLOAT_EQ(man->GetYaw(), 20);
	const KRVECTOR3 look = man->GetLookDirection();

	Do("immf(1) imml(1)");
	for (int frame = 0; frame < 30; ++frame)
	{
		scene.Step();
		ASSERT_LT(Distance(man->GetLookDirection(), look), 0.001f) << frame;
	}
	EXPECT_NEAR(man->GetYaw(), 65, 0.01f);
	Do("prne", 2);
	EXPECT_NEAR(man->GetYaw(), 20, 0.01f);
	EXPECT_LT(Distance(man->GetLookDirection(), look), 0.001f);
}

TEST_F(BodyCommands, AnIdleManFidgetsUntilSomethingHappens)
{
	SkinnedCharacterNode &farmer = scene.AddCharacter("farmer", "farmer", NO_TEAM);
	man = &farmer;
	const SkinnedMultiMesh &mesh = *farmer.GetSkinnedMesh();
	Do("crch maxidle(1) waitidlemaxaddtime(0)");
	for (const char *interruption : {"imya(1)", "impi(1)", "hit", "stopidle"})
	{
		ASSERT_TRUE(scene.RunUntil([&] { return farmer.GetWaitIdle().IsPlayingWaitIdle(); }, 12)) << interruption;
		const int32_t first = mesh.GetLowerBodyCurrentAnim();
		EXPECT_TRUE(scene.RunUntil([&] { return mesh.GetLowerBodyCurrentAnim() != first; }, 12));
		EXPECT_LT(farmer.GetHeadPos().z, 55); // he stays crouched

		Do(interruption, 0.8f);
		EXPECT_FALSE(farmer.GetWaitIdle().IsPlayingWaitIdle());
		EXPECT_EQ(mesh.GetLowerBodyCurrentAnimSlot(), ANIM_CROUCH_IDLE);
	}

	Do("setoa(bip01_surrender_idle)", 3);
	EXPECT_EQ(mesh.GetUpperBodyCurrentAnimSlot(), ANIM_SURRENDER_IDLE);
	Do("setoa(none)", 0.1f);
	EXPECT_EQ(mesh.GetUpperBodyCurrentAnimSlot(), ANIM_STANDING_IDLE);
}

TEST_F(BodyCommands, TheAnswerSaysWhetherHeHasTakenTheCommand)
{
	Start();
	scene.Add<LadderNode>("ladder", {900, 0, 0});
	SkinnedCharacterNode &other = scene.AddEnemy("other", {200, 0, 0});
	EXPECT_FALSE(man->ExecuteCommand(FourCC("what")));
	EXPECT_FALSE(man->ExecuteCommand(COMMAND_RELOAD, RELEASED));
	EXPECT_FALSE(man->ExecuteCommand(COMMAND_SNEAK, RELEASED));
	EXPECT_FALSE(man->ExecuteCommand(COMMAND_MOTIVATE, "nobody"));
	EXPECT_TRUE(man->ExecuteCommand(COMMAND_ORDER_RESTRAIN, "ladder"));
	EXPECT_FALSE(man->ExecuteCommand(COMMAND_RESTRAIN, "ladder"));
	EXPECT_TRUE(man->ExecuteCommand(COMMAND_OPEN_DOOR, "ladder"));
	EXPECT_TRUE(man->ExecuteCommand(COMMAND_SPEAK, nullptr));

	const AmmoTypeData &rounds = gAmmoManager->GetAmmoTypeData(AMMO_M1911);
	for (int32_t had : {0, rounds.nClipSize * rounds.nInitialClips - 1})
	{
		man->GetArms().GetAmmunition().Set(AMMO_M1911, had);
		other.GetArms().GetAmmunition().Set(AMMO_M1911, 3);
		EXPECT_TRUE(man->ExecuteCommand(COMMAND_PILLAGE, "other"));
		EXPECT_EQ(man->GetArms().GetAmmunition().Get(AMMO_M1911), had ? had + 1 : 2 * rounds.nClipSize);
		EXPECT_FALSE(other.GetArms().HasAmmo());
	}

	scene.Command("other.die()");
	ASSERT_TRUE(other.GetWounds().IsDead());
	EXPECT_TRUE(other.ExecuteCommand(FourCC("what")));
	EXPECT_TRUE(other.ExecuteCommand(COMMAND_RESTRAIN, "player"));
	EXPECT_FALSE(GetState().IsRestrained());

	const Handle<Node> gone(&other);
	EXPECT_EQ(CatchComplaints([&] { scene.Command("other.delete()"), scene.Run(3); }), "");
	EXPECT_FALSE(gone);
}

// All that a script can say to him, but for what ends him or the level
const std::vector<std::string> BODY_WORDS = Split("cctx crch crtg ctxt deta iear igdn igup ima2 imac imap imco imcr "
                                                  "imcw imdc imdk imeg imel imer imes imfg imfi imfl "
                                                  "imft imgt imhf imhp imll imlr immb immf imml immr imms imof impi "
                                                  "imqw imr2 imrf imrl ims1 ims5 imsc imsf imsm imsn "
                                                  "imsp imss imst imta imtd imte imtf imtn imul imya imzm istp limp "
                                                  "matt prne prtg rofa rofb rofs snea spid sprt sptg "
                                                  "surr taun trme ttrm ubro wrme zmca zmcy zmin zmot zmtg hit");
const std::vector<std::string> OTHER_WORDS = Split(
    "imdw imma impw rest gola imas immo imre imui medk opdr pill plas radi rstn spea tcgv actx aggr none airs attack "
    "bodypart bonepos bonequat bonepercent camb camz camm firstpersonrot firs thir mous over cans crpi stpi sethealth "
    "echo filt equi swit read relo partialreload mele uneq foot fillammo refa floa forc fpat fpbo imtr imua togg "
    "headrollleft hint invalid invisible lbro loadfirstpersonmesh loadfirstpersonmtl loadfirstpersonskin "
    "loadfirstpersonskm loadfirstpersonskmfile loadfp magneticaimdamping maxi maxs phys playsound playvoice unpa setn "
    "ds01 pronebspherepos standingbspherepos ray setfirstpersonanimation setoa setweaponnode stopidle stopmoving vibr "
    "visd waitidlemaxaddtime warpteam");

TEST_F(BodyCommands, AMissingArgumentOrAnUnknownNameCostsOneLineAtMost)
{
	Start();
	for (const std::string &word : OTHER_WORDS)
		for (const char *arguments : {"()", "(nothing)", "(99999,nothing)", "(-7,1,1,1,1)"})
		{
			const std::string said = CatchComplaints([&] { Do(word + arguments); });
			EXPECT_LE(std::ranges::count(said, '\n'), 1) << word << arguments << "\n" << said;
		}
	EXPECT_EQ(man->HandleCommand("crpi", nullptr, 0, nullptr), NOT_HANDLED);
	EXPECT_EQ(man->HandleCommand("printstate", nullptr, 0, nullptr), HANDLED);
	EXPECT_EQ(man->HandleCommand("imcy", nullptr, 0, nullptr), NOT_HANDLED);
}

TEST_F(BodyCommands, AfterAStormOfWordsHeStillRunsAndFiresSlow)
{
	const char *guns[] = {"rifle_m203", "rifle_m590", "rifle_ak74", "rifle_m249",
	                      "rifle_svd",  "rifle_rpk",  "rifle_rpg7"};
	const char *arguments[] = {"(1)", "(0)", "(1)", "(0)", "()", "(3)", "(ladder)", "(other)", "(nothing,2)"};
	scene.Add<LadderNode>("ladder", {0, 60, 0}).SetHeight(100);
	for (uint32_t seed = 0; seed < 45; ++seed)
	{
		KRSeedRand(seed);
		Start(guns[seed % std::size(guns)], seed % 2 ? "pistol_m1911" : "rifle_m16");
		const Handle<Node> other(&scene.AddEnemy("other", {300, 300, 0}));
		std::string said;
		const auto storm = [&]
		{
			for (int count = 0; count < 150; ++count)
			{
				const auto &words = seed % 3 == 0 && KRRand() % 2 ? OTHER_WORDS : BODY_WORDS;
				const std::string word = words[KRRand() % words.size()] + arguments[KRRand() % std::size(arguments)];
				said += word + " ";
				Do(word, KRRand() % 2 ? 0 : RandomBetween(0, 0.2f));
			}
		};
		CatchComplaints(storm);
		delete other.Get();
		if (!man->GetArms().GetPrimaryWeapon())
			man->GetArms().SetPrimaryWeapon(gWeaponManager->AcquireWeapon("rifle_m16", "spare", true));

		Do("immf(0) imml(0) immr(0) sprt(0) limp(0) crtg(0) imap(0) imcw(0) imul setoa(none) refa");
		scene.Run(1);
		Do("immb(1)", 4); // down from a ladder
		Do("immb(0) imst imst imsn(0) imr2", 1.5f);
		Do("imrl(1)", 5);
		man->SetPos({0, -500, man->GetPos().z});
		ASSERT_TRUE(RunsAndFires()) << seed << ": " << said;
	}
}

} // namespace

TEST_F(BodyCommands, ThroughAScopeHeTurnsMoreSlowlyAndOneButtonGoesThroughItsLevels)
{
	Start("rifle_m40");
	Do("zmcy imya(-10)", 0.1f);
	ASSERT_TRUE(man->GetOptics().IsZoomed());
	EXPECT_GT(man->GetYaw(), 0);
	EXPECT_LT(man->GetYaw(), 5);

	for (int press = 0; press < 8 && man->GetOptics().IsZoomed(); ++press)
		Do("zmcy");
	EXPECT_FALSE(man->GetOptics().IsZoomed());
	Do("imzm(1) imzm(0.5)");
	EXPECT_FALSE(man->GetOptics().IsZoomed());
	Do("zmtg immf(1) sprt(1) zmtg", 0.1f);
	EXPECT_FALSE(man->GetOptics().IsZoomed());
}
