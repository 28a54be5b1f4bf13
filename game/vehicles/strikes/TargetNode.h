#pragma once

#include "engine/scene/BoneNode.h"

#include <memory>
#include <string>

class StrikeInfo;

// What strikes a target. They are bits, but the radial menu knows only targets with one.
enum StrikeMeans : int32_t
{
	STRIKE_BY_HELICOPTER = 1,
	STRIKE_BY_AIRCRAFT = 2,
	STRIKE_BY_MORTAR = 4
};

// An unseen mark on which a strike can be called ("target"). It reads its script, and steps the strike from the request
// to its end. A level places it, or a vehicle makes one that rides on it and is its originating node.
class TargetNode : public BoneNode
{
public:
	TargetNode();
	~TargetNode() override; // ends its strike; what is in the air flies on

	// What it offers. The script is read at the next refresh.
	void SetStrike(int32_t kinds, std::string script);
	int32_t GetStrikeKinds() const { return m_nKinds; } // StrikeMeans
	bool IsAvailable() const { return m_bAvailable; }   // to the radial menu
	void SetAvailable(bool available) { m_bAvailable = available; }
	bool IsOfferedTo(KRVECTOR3 caller) const; // available, and not too close to him

	// A strike. One that is not offered is ignored.
	void RequestAirstrike();
	void RequestMortarstrike();
	bool IsStrikePending() const { return m_Air.bPending || m_Mortar.bPending; } // asked for, and not over
	bool CallerDied(); // true when that calls it off: the game has its strike back
	void AirAssetFiredOrdinance();

	int32_t Refresh(KRAbsoluteTime now) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	void Stretch(KRVECTOR3 drag) override;

	void ListChunks(Chunks &chunks) override;
	void SnapshotSave(bool withHeader) override; // not of a vehicle's
	void ListSnapshot(Record &record) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Call
	{
		std::unique_ptr<StrikeInfo> pStrike; // null until the script is read
		bool bPending = false;
		bool bBegun = false;
	};
	struct Extent
	{
		float fValue, fMost, fLeast;
	};

	bool ReadScript(); // false while it has to wait
	void Request(Call &call, int32_t kinds);
	static void RefreshCall(Call &call, KRAbsoluteTime now);
	bool CallOff(Call &call);

	std::string m_sScript;
	int32_t m_nKinds = 0;
	bool m_bAvailable = true;
	Call m_Air, m_Mortar;

	Extent m_PickRadius{20, 300, 5};
	Extent m_Length{60, 2000, 8}; // levels hold these two; nothing comes of them
	int32_t m_nPathPoint = -1;
};
