#pragma once

#include "engine/foundation/KRMath.h"
#include "game/ai/squads/Team.h"
#include "game/characters/SkinnedCharacterNode.h"
#include "game/flow/campaign/Campaign.h"
#include "game/screens/hud/RadialMenu.h"
#include "tests/GameFixture.h"
#include "tests/playthrough/Hands.h"

#include <bitset>
#include <functional>

// A player who may read the whole world, and acts only by his hands. Places are in metres, as the maps give them.
// What answers false has run out of time, or has lost the map.
class ScriptedPlayer : public Game
{
public:
	using Condition = std::function<bool()>;

	explicit ScriptedPlayer(Hands::Kind hands = Hands::KEYS_AND_MOUSE,
	                        uint32_t startPage = HalvecsStartScreen::SERVICES);
	~ScriptedPlayer();

	// Straight into a map, under a profile, so that checkpoints are saved
	[[nodiscard]] bool Enter(const std::string &map, uint32_t seed = 1, int32_t difficulty = DIFFICULTY_RECRUIT);
	void Photograph(const std::string &file); // takes a frame

	// What he knows
	static bool IsPlaying(); // in a map that is not lost
	static SkinnedCharacterNode &Self() { return *gSides->GetLocalPlayer(); }
	static SkinnedCharacterNode *Find(const char *name) { return FindHandler<SkinnedCharacterNode>(name); }
	static KRVECTOR3 Feet(const SkinnedCharacterNode &of = Self());
	static KRVECTOR3 Middle(const Node &of) { return of.GetPos() / UNITS_PER_METRE; }
	static float GetDistanceTo(KRVECTOR3 place) { return Length(Flat(place - Feet())); }
	static std::vector<Node *> GetNodes();                           // of all scenes
	static std::vector<SkinnedCharacterNode *> GetPeople(Side side); // who are conscious
	static bool AreAllBeaten();                                      // but for the wanted

	// Time
	void Step(); // one frame
	bool Until(const Condition &condition, float seconds);
	void Pause(float seconds);
	std::vector<std::function<void()>> m_AfterFrame; // for whoever watches him

	// His hands
	void Hold(Control control, bool down);
	void Tap(Control control, float thenSeconds = 0.1f);
	void HoldFor(Control control, float seconds);
	bool HoldUntil(Control control, const Condition &until, float seconds);
	void LetGo(); // of everything

	// In menus (ScriptedPlayerMenus.cpp)
	bool ClickOn(const char *field);        // with the mouse, as soon as it shows
	bool Restart();                         // a lost map, at its checkpoint
	bool ReadOnTo(HALVECS_APP_MODE mode);   // through films, briefings and reports
	bool MakeProfile(const char *name);     // at the first start
	bool BeginCampaign(int32_t difficulty); // from the main menu into the map, as the next
	bool ResumeCampaign();

	// Getting about
	bool LookAt(KRVECTOR3 place);
	bool PointAt(KRVECTOR3 place); // until the view has seen what is there, which chooses the menu
	bool Use(KRVECTOR3 place);
	bool WalkTo(float x, float y); // in a straight line
	bool Open(const char *doorway, KRVECTOR3 middle);
	bool Climb(KRVECTOR3 rung, Control way); // Forward is up
	bool Take(WeaponSlot slot);

	// Orders, about what he looks at
	void Order(RadialMenu::Arm arm);
	void Order(Control withOrdersHeld);
	void Motivate(const SkinnedCharacterNode &mate);
	void Gather();                                    // all of them behind him again
	bool SendSquadIn(KRVECTOR3 from, KRVECTOR3 door); // to take the room, once they have lined up

	// In a fight (ScriptedPlayerFighting.cpp)
	struct Manner
	{
		bool ducks = true;           // when he is badly hurt
		float secondsPerShot = 0.5f; // no faster than a person takes aim again
	} m_Manner;
	// By the soldiers' ways, until he is there or the condition holds. He stops for every enemy whom he sees, and
	// spares prisoners and the wanted.
	bool Advance(KRVECTOR3 goal, const Condition &orUntil = {});
	bool HoldOut(const Condition &until, float seconds);
	bool Comb(std::initializer_list<KRVECTOR3> places, const Condition &until); // round and round them
	bool Rest();                                                                // until he has his breath back
	bool MakeGiveUp(const char *enemy);                                         // by shouting at him
	bool Secure(const char *prisoner);                                          // with his own hands
	bool PointOutEnemy(float seconds);                                          // the first who shows, to the squad
	bool CallCorpsmanForCasualty(); // and waits for him; true also when nobody is down

	// Mounted guns, by their vehicle's name. Behind one he fights as ever, at what it can reach.
	bool TakeGun(const char *vehicle);
	bool Wreck(const char *vehicle, float seconds); // with the gun that he sits behind
	bool LeaveGun();                                // true also when he is at none
	bool SendMateToGun(const char *vehicle);        // true once one sits there

private:
	bool TurnTowards(KRVECTOR3 place, float tolerance = 0.3f); // by a part of the error; true when none is left
	void Choose(Control menu, RadialMenu::Arm arm);
	bool Fight(); // one step of it; false when there is nobody to shoot at
	void KeepWeaponLoaded(bool enemyInSight);
	bool UseScope(bool wanted); // true while he looks through one
	void StepTowards(KRVECTOR3 goal);
	void GetFreeIfStuck();

	std::unique_ptr<Hands> m_pHands;
	std::bitset<size_t(Control::COUNT)> m_Held;
	bool m_bDucked = false;         // for his wounds
	KRVECTOR3 m_vPushingSince = {}; // where he was
	int m_nFramesPushing = 0, m_nSidesteps = 0;
};
