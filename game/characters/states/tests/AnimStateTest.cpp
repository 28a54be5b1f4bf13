#include "engine/foundation/Random.h"
#include "engine/mesh/SkinnedMeshNode.h"
#include "engine/mesh/SkinnedMultiMesh.h"
#include "engine/script/Words.h"
#include "game/characters/states/AnimStateTable.h"
#include "game/weapons/WeaponFamily.h"
#include "tests/TestScene.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

namespace
{

// As all weapons are held, a new one too
const std::vector<ANIMATION_STATE> WEAPONS = []
{
	std::set<ANIMATION_STATE> states = {STATE_M203_IDLE};
	for (const WeaponFamily &family : GetWeaponFamilies())
		if (family.posture != STATE_NONE)
			states.insert(family.posture);
	return std::vector(states.begin(), states.end());
}();

// The soldier's skeleton with a posture and nothing else. It notes what its animations tell it, but for the steps.
class Figure : public SkinnedMeshNode
{
public:
	Figure() { LoadSkinnedMesh("soldier"); }

	int32_t HandleCommand(const char *word, Variable **, int32_t, Variable *) override
	{
		if (FourCC(word) != FourCC("foot"))
			events += std::string(word, 4) + " ";
		return HANDLED;
	}

	void Run(float seconds, int32_t frameMilliseconds = 17)
	{
		for (int32_t passed = 0; passed < ToSInt32(seconds * 1000); passed += frameMilliseconds)
		{
			m_tNow = m_tNow + KRAbsoluteTime(frameMilliseconds);
			UpdateNodeTime(m_tNow);
			state.RefreshState(GetNodeTime());
			Refresh(m_tNow);
		}
	}

	void Ask(std::initializer_list<ANIMATION_STATE> requests, float seconds = 0)
	{
		for (ANIMATION_STATE request : requests)
			state.InputStateDesired(request);
		Run(seconds);
	}

	void Hold(ANIMATION_STATE weapon)
	{
		state.SetState(weapon);
		Run(0.2f);
		events.clear();
	}

	std::pair<int32_t, int32_t> GetSlots() const
	{
		return {m_pMesh->GetLowerBodyCurrentAnimSlot(), m_pMesh->GetUpperBodyCurrentAnimSlot()};
	}

	AnimStateCharacter state{*this};
	std::string events;

private:
	void TryToMove() override { m_vMove = {}; }

	KRAbsoluteTime m_tNow;
};

class AnimState : public testing::Test
{
protected:
	TestScene scene;
	Figure man;
	AnimStateCharacter &state = man.state;
};

TEST_F(AnimState, EveryWeaponIsReachedFromEveryOtherStandingAndLying)
{
	for (bool lying : {false, true})
		for (ANIMATION_STATE from : WEAPONS)
			for (ANIMATION_STATE to : WEAPONS)
			{
				const ANIMATION_STATE start = lying ? GetAnimStateRow(from).nOtherStance : from;
				if (from == to || start == STATE_NONE)
					continue;
				SCOPED_TRACE(testing::Message() << start << " to " << to);
				man.Hold(start);
				man.Ask({to});
				EXPECT_FALSE(state.CanFire());
				man.Run(2.5f, 90); // slow frames lose no event

				const ANIMATION_STATE prone = GetAnimStateRow(to).nOtherStance;
				EXPECT_EQ(state.GetState(), lying && prone != STATE_NONE ? prone : to);
				EXPECT_EQ(man.events, FindGripChange(start, to) ? "swit " : "uneq equi ");
				EXPECT_EQ(man.GetSlots().second, GetAnimStateRow(state.GetState()).nIdle);
				EXPECT_TRUE(state.CanFire());
			}
}

TEST_F(AnimState, EveryWeaponHasTheClipsOfItsRows)
{
	SkinnedMultiMesh arms, weapon; // as their owner sees them
	ASSERT_TRUE(arms.LoadSkinnedMesh("character_fp") && weapon.LoadSkinnedMesh("weapon_fp"));
	const auto hasClip = [&](CHAR_ANIM_ID slot, bool inFirstPerson)
	{
		return slot == ANIM_NONE ||
		       (man.GetAnimationLength(slot) > 0 &&
		        (!inFirstPerson || (arms.GetAnimationLength(slot) > 0 && weapon.GetAnimationLength(slot) > 0)));
	};
	for (ANIMATION_STATE standing : WEAPONS)
		for (ANIMATION_STATE held : {standing, GetAnimStateRow(standing).nOtherStance})
		{
			if (held == STATE_NONE)
				continue;
			const AnimStateRow &row = GetAnimStateRow(held);
			for (CHAR_ANIM_ID slot :
			     {row.nIdle, row.nFire, row.nEquip, row.nUnequip, row.nReload, row.nMelee, row.nTaunt})
				EXPECT_TRUE(hasClip(slot, true)) << held << " has no clip " << slot;
			for (CHAR_ANIM_ID slot : {row.nFireUp, row.nFireDown})
				EXPECT_TRUE(hasClip(slot, false)) << held << " has no clip " << slot;
		}
}

TEST_F(AnimState, ThePostureChoosesTheSlots)
{
	const struct
	{
		ANIMATION_STATE state;
		std::initializer_list<ANIMATION_STATE> requests;
		int32_t lower, upper;
		float rotation = 0;
	} cases[] = {
	    {STATE_AK74_IDLE, {}, 47, 236},
	    {STATE_AK74_IDLE, {REQUEST_LEFT, REQUEST_FORWARD}, 37, 236, 45},
	    {STATE_AK74_IDLE, {REQUEST_WALK, REQUEST_BACKWARD, REQUEST_LEFT}, 34, 236, -45},
	    {STATE_AK74_IDLE, {REQUEST_CROUCH, REQUEST_WALK, REQUEST_RIGHT}, 46, 236},
	    {STATE_AK74_IDLE, {REQUEST_CROUCH, REQUEST_SPRINT}, 10, 236},
	    {STATE_AK74_IDLE, {REQUEST_CROUCH, REQUEST_SPRINT, REQUEST_FORWARD}, 41, 41},
	    {STATE_AK74_IDLE, {REQUEST_SPRINT, REQUEST_LIMP, REQUEST_FORWARD}, 307, 307},
	    {STATE_AK74_IDLE, {REQUEST_SPRINT, REQUEST_FORWARD, REQUEST_GO_PRONE, STATE_PISTOL_IDLE}, 41, 41},
	    {STATE_AK74_IDLE, {REQUEST_GUN_DOWN, REQUEST_FORWARD}, 37, 110},
	    {STATE_AK74_IDLE, {REQUEST_CROUCH, REQUEST_LEAN_RIGHT, STATE_PISTOL_IDLE}, 215, 77},
	    {STATE_AK74_IDLE, {REQUEST_FORWARD, REQUEST_LEAN_LEFT}, 37, 236},
	    {STATE_AK74_IDLE, {REQUEST_FORWARD, REQUEST_LEFT, REQUEST_GO_PRONE}, 26, 26},
	    {STATE_AK74_IDLE, {REQUEST_FORWARD, REQUEST_GO_PRONE, REQUEST_STOP_FORWARD}, 243, 243},
	    {STATE_AK74_IDLE, {REQUEST_FORWARD, REQUEST_PUT_AWAY}, 1, 1},
	    {STATE_AK74_IDLE, {REQUEST_COWER, REQUEST_FORWARD}, 218, 218},
	    {STATE_AK74_IDLE, {REQUEST_CROUCH, REQUEST_KNEEL}, 334, 334},
	    {STATE_AK74_IDLE, {REQUEST_KNEEL, REQUEST_FORWARD}, 37, 236},
	    {STATE_AK74_PRONE, {REQUEST_LEAN_LEFT}, 243, 243},
	    {STATE_AK74_PRONE, {REQUEST_CROUCH, REQUEST_STAND}, 10, 236},
	    {STATE_AK74_PRONE, {REQUEST_FORWARD, REQUEST_GET_UP}, 37, 236},
	    {STATE_PISTOL_IDLE, {REQUEST_SPRINT, REQUEST_FORWARD}, 9, 9},
	    {STATE_PISTOL_IDLE, {REQUEST_LIMP, REQUEST_FORWARD}, 335, 335},
	    {STATE_PISTOL_IDLE, {REQUEST_GUN_DOWN}, 47, 77},
	    {STATE_RPG_IDLE, {REQUEST_GO_PRONE}, 47, 91},
	    {STATE_GRENADE_IDLE, {REQUEST_PULL_PIN, REQUEST_SPRINT, REQUEST_FORWARD}, 37, 234},
	    {STATE_IDLE, {REQUEST_CROUCH}, 10, 0},
	    {STATE_IDLE, {REQUEST_SURRENDER, REQUEST_LEAN_LEFT}, 219, 219},
	    {STATE_IDLE, {REQUEST_BE_SECURED, REQUEST_FORWARD, REQUEST_STOP_FORWARD, STATE_AK74_IDLE}, 222, 222},
	    {STATE_FIXED_GUNNER, {REQUEST_FORWARD, REQUEST_CROUCH, STATE_AK74_IDLE}, 230, 230},
	    {ANIMATION_STATE{999}, {}, 0, 0},
	};
	for (const auto &row : cases)
	{
		SCOPED_TRACE(&row - cases);
		man.Hold(row.state);
		man.Ask(row.requests, 3);
		EXPECT_EQ(man.GetSlots(), std::pair(row.lower, row.upper));
		EXPECT_EQ(state.GetLowerBodyRotation(), row.rotation);
		EXPECT_FALSE(state.IsTransitioning());
	}
}

TEST_F(AnimState, AReloadOutlastsAHitAndAChangeOfStep)
{
	man.Hold(STATE_M16_IDLE);
	man.Ask({REQUEST_RELOAD}, 1);
	man.Ask({REQUEST_FORWARD, REQUEST_SPRINT}, 0.1f);
	EXPECT_FALSE(state.CanFire());
	man.Ask({REQUEST_HIT}, man.GetAnimationLength(ANIM_HIT) - 0.05f);
	EXPECT_EQ(man.GetSlots(), std::pair(+ANIM_RUN_FORWARD, +ANIM_HIT));

	man.Run(0.85f);
	EXPECT_TRUE(state.IsReloading());
	EXPECT_EQ(man.events, "");
	man.Run(0.5f);
	EXPECT_EQ(man.events, "relo ");
	EXPECT_TRUE(state.IsSprinting());
}

TEST_F(AnimState, NothingMakesHimForgetTheWeaponThatHeIsChangingTo)
{
	for (ANIMATION_STATE request : {REQUEST_HIT, REQUEST_RELOAD, REQUEST_TAUNT, REQUEST_GUN_DOWN, REQUEST_COWER})
	{
		man.Hold(STATE_AK74_IDLE);
		man.Ask({STATE_PISTOL_IDLE}, 0.1f);
		man.Ask({request}, 2);
		EXPECT_EQ(state.GetState(), STATE_PISTOL_IDLE) << request;
	}

	man.Hold(STATE_PISTOL_PRONE);
	man.Ask({STATE_PISTOL_IDLE}, 1);
	EXPECT_EQ(man.events, "");
	man.Ask({STATE_AK74_IDLE, STATE_PISTOL_IDLE}, 2);
	EXPECT_EQ(man.events, "uneq equi ");
	EXPECT_EQ(state.GetState(), STATE_PISTOL_PRONE);
}

TEST_F(AnimState, OnlyTheShotgunFiresOutOfAReload)
{
	for (ANIMATION_STATE weapon : {STATE_SHOTGUN_IDLE, STATE_SHOTGUN_PRONE, STATE_RPK_IDLE, STATE_RPK_PRONE})
	{
		const bool shotgun = GetAnimStateRow(weapon).bLoadsSingly;
		man.Hold(weapon);
		man.Ask({REQUEST_RELOAD}, 0.7f);
		EXPECT_EQ(state.CanFire(), shotgun);
		man.Ask({REQUEST_FIRE}, 0.02f);
		EXPECT_EQ(state.IsAttacking(), shotgun);
		man.Run(4);
		EXPECT_EQ(man.events, shotgun ? "part " : "relo ");
	}
}

TEST_F(AnimState, OnePressThrowsOneGrenadeAndOneDeathIsOneFall)
{
	man.Hold(STATE_GRENADE_ALT_IDLE);
	man.Ask({REQUEST_PULL_PIN}, 0.1f);
	EXPECT_TRUE(state.IsReadying());
	man.Run(1);
	EXPECT_FALSE(state.CanEquip());
	man.Ask({REQUEST_FIRE}, 4);
	EXPECT_EQ(state.GetState(), STATE_GRENADE_IDLE);

	man.Ask({REQUEST_DIE, REQUEST_FORWARD, REQUEST_DIE}, 6);
	EXPECT_EQ(man.events, "read atta dead ");
	const auto fall = man.GetSlots();
	man.Hold(STATE_IDLE);
	man.Ask({REQUEST_DIE}, 1);
	EXPECT_EQ(man.GetSlots(), fall);
}

TEST_F(AnimState, ALeanTurnsRoundWhereItIs)
{
	man.Hold(STATE_M16_IDLE);
	man.Ask({REQUEST_LEAN_LEFT}, 0.1f);
	const float lean = state.GetLean();
	ASSERT_TRUE(state.IsLeaningLeft() && lean < -0.1f && lean > -0.9f);
	man.Ask({REQUEST_STOP_LEAN_RIGHT, REQUEST_STOP_LEAN_LEFT, REQUEST_FORWARD}, 0.01f);
	EXPECT_NEAR(state.GetLean(), lean, 0.02f);
	EXPECT_FALSE(state.IsMoving());
	man.Run(0.15f);
	EXPECT_EQ(state.GetLean(), 0);
	EXPECT_TRUE(state.IsMoving());
}

TEST_F(AnimState, OnALadderHisClockRunsTheWayHeClimbs)
{
	man.Hold(STATE_PISTOL_IDLE);
	man.Ask({REQUEST_FORWARD, REQUEST_CLIMB}, 0.2f);
	EXPECT_FALSE(state.CanMove());
	man.Run(1);
	ASSERT_TRUE(state.IsClimbing());
	for (const auto &[request, scale] : {std::pair{REQUEST_LEFT, 0.0f},
	                                     {REQUEST_BACKWARD, -1},
	                                     {REQUEST_FORWARD, 1},
	                                     {REQUEST_STOP_FORWARD, -1},
	                                     {REQUEST_PUT_AWAY, 1}})
	{
		man.Ask({request}, 1);
		EXPECT_EQ(man.GetTimeScale(), scale) << request;
	}
	EXPECT_TRUE(state.IsStanding());
}

TEST_F(AnimState, AfterAnyStormOfRequestsHeCanRunAndFireAgain)
{
	KRSeedRand(15);
	for (int storm = 0; storm < 300; ++storm)
	{
		man.Hold(WEAPONS[storm % std::size(WEAPONS)]);
		for (int count = 0; count < 40; ++count)
			if (const ANIMATION_STATE request{KRRand() % 84}; request != REQUEST_DIE && request != REQUEST_BE_SECURED)
				man.Ask({request}, KRRand() % 2 ? 0 : RandomBetween(0, 0.3f));

		for (ANIMATION_STATE request :
		     {REQUEST_STOP_COWERING, REQUEST_STOP_LEAN_LEFT, REQUEST_STOP_LEAN_RIGHT, REQUEST_STOP_SPRINT,
		      REQUEST_STOP_LIMP, REQUEST_STOP_WALK, REQUEST_FIRE, REQUEST_GET_UP, REQUEST_STAND, REQUEST_PUT_AWAY,
		      STATE_M16_IDLE, REQUEST_FORWARD})
		{
			man.Run(5, 100);
			man.Ask({request});
		}
		man.Run(0.1f);
		ASSERT_EQ(man.GetSlots(), std::pair(+ANIM_RUN_FORWARD, 271)) << storm;
		ASSERT_TRUE(state.CanFire()) << storm;
	}
}

} // namespace
