#pragma once

#include "engine/foundation/Handle.h"
#include "engine/foundation/KRTime.h"

#include <cstdint>

class GroundVehicleNode;
class Node;
class SkinnedCharacterNode;
class Team;

// What a man says and asks for because there are hands at his keys: whom of his squad he means and what they shall do,
// strikes and help, the menus for all that, and the action key. The first such command gives it to him, so that whoever
// is driven by a brain has none.
class PlayerOrders
{
public:
	explicit PlayerOrders(SkinnedCharacterNode &man) : m_Man(man) {}
	PlayerOrders(const PlayerOrders &) = delete;

	static constexpr float REACH = 100, REACH_TO_RESTRAIN = 80, LADDER_REACH = 45; // of the action key

	// ---- Choosing mates, menus and help (PlayerOrders.cpp)
	void InputSelectTeammate(float pressed, int32_t slot);
	void InputSelectTeam(float pressed);
	void SetToggleSelection(bool on) { m_bToggleSelection = on; } // choosing a mate again lets him off

	// A press opens a menu, a release closes it with its choice.
	void InputMenuButton(float pressed); // of the menu that InputToggleTeamRadialMenu has chosen
	void InputContextMenu(float pressed);
	void InputAcceptContextMenu(float pressed);
	void InputTeamRadialMenu(float pressed);
	void InputToggleTeamRadialMenu(float pressed);
	void InputWeaponRadialMenu(float pressed);

	SkinnedCharacterNode *GetReticleCharacter() const { return m_pReticleCharacter.Get(); }
	void InputReticleOverCharacter(const char *name); // from the view; null for nobody
	void RemarkOnAim(KRAbsoluteTime now);             // once a frame

	void InputOrderCorpsman();
	void InputOrderHalvecSniper();
	void CallStrike(Node *on, bool byMortar); // a target, or a vehicle, which knows by itself what strikes it
	void CancelStrike();                      // he has died, perhaps before he had finished asking

	// ---- To the selected mates (PlayerOrdersToSquad.cpp). A place is what he looks at, a door or an enemy what is
	// under the reticle.
	void GiveOrderGoTo();
	void InputOrderGoTo() { GiveOrderGoTo(); }
	void GiveOrderUseItem(Node *item); // a vehicle's gun
	void InputOrderFlank();
	void InputOrderFrag();
	void InputOrderSmoke();
	void InputOrderCoverFire();
	void InputOrderSuppressFire();
	void InputOrderDoubleColumn();
	void InputOrderSingleColumn();
	void InputOrderHoldFire();
	void InputOrderOpenFire();
	void InputOrderHoldPosition();
	void InputOrderToggleFiring();
	void InputOrderToggleFollowing();
	void InputOrderTakeDown();
	void InputOrderTakeDownFrag();
	void InputOrderTargetEnemy();
	void OrderRestrain(SkinnedCharacterNode &prisoner);
	void Motivate(SkinnedCharacterNode &mate);
	void InputComply(); // to enemies and bystanders

	// ---- Using what is under the reticle (PlayerActionKey.cpp)
	void ActionKey();
	bool IsTakeDownWaitingForHim() const; // the key then gives the word

private:
	Team *GetSquadToOrder() const; // null for a dead man
	Node *GetReticleObject() const;
	void CallOutOrder(const char *line, void (Team::*order)());
	void OrderTakeDown(bool withGrenade, const char *line);
	void OrderMateToGun(GroundVehicleNode &vehicle, bool nearest); // or else the first who is selected

	bool IsAtLockedDoor() const;
	bool IsBesideLadder() const;
	void StartTakeDown();
	bool UseNode(Node &node, float distance); // false when that is not for his hands, or out of their reach
	bool UseCharacter(const SkinnedCharacterNode &other, float distance);

	SkinnedCharacterNode &m_Man;
	Handle<SkinnedCharacterNode> m_pReticleCharacter;
	KRAbsoluteTime m_tReticleOver;
	KRAbsoluteTime m_tTeammateSelect; // when the next remark on choosing a mate may start
	Handle<Node> m_pStrikeTarget;
	bool m_bToggleSelection = false;
	bool m_bTeamRadialMenuOpen = false;
};
