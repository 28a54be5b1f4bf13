#pragma once

#include "engine/script/Manager.h"
#include "game/ai/places/PointTable.h"

#include <optional>
#include <set>
#include <span>
#include <vector>

class CoverNode;
class SkinnedCharacterNode;

enum CoverFlag : uint32_t
{
	COVER_CROUCH = 0x1, // on arriving
	COVER_LEAN_LEFT = 0x2,
	COVER_LEAN_RIGHT = 0x4,
	COVER_POP_UP = 0x8,
	// The threats that it protects against, by their height
	COVER_FROM_ABOVE = 0x20,
	COVER_FROM_BELOW = 0x40,
	COVER_FROM_LEVEL = 0x80,
	COVER_FROM_ANY_HEIGHT = COVER_FROM_ABOVE | COVER_FROM_BELOW | COVER_FROM_LEVEL,
	COVER_SNIPER = 0x100, // found only by those who ask for such a point
};

// A place where a soldier can shelter. It protects within a cone that opens along its direction.
struct CoverPoint : PlacedPoint
{
	static constexpr float CONE_HALF_ANGLE = 0.349f; // radians
	static constexpr float EYE_HEIGHT = 50;          // of one who looks out

	KRVECTOR3 GetConeApex() const; // behind the point, so that the cone is as wide as a man there
	bool IsOnSideOf(KRVECTOR3 soldier, KRVECTOR3 threat) const; // he need not pass the threat to get here
	void ListFields(Record &record);

	KRVECTOR3 direction; // towards the threats that are expected
	uint32_t flags = 0;
	int32_t space = -1;
	Handle<SkinnedCharacterNode> occupant; // who has claimed it
};

// What the two flag-driven searches demand. The reference is a threat's position for the second.
enum CoverSearchFlag : uint32_t
{
	COVER_SEARCH_CLOSER = 0x1,      // to the reference: preferred by the first search, demanded by the second
	COVER_SEARCH_NEAR_CENTRE = 0x2, // the second only: within the radius of the centre
	COVER_SEARCH_KEEP_AWAY = 0x4,   // the radius from the reference, on this side of it; or from every threat
	COVER_SEARCH_WITHIN = 0x8,      // the first only: within the radius of the reference, best facing as asked
	COVER_SEARCH_HUG = 0x10,        // with that: near the reference rather than far from it
	COVER_SEARCH_SNIPER = 0x20,     // only snipers' points, which no other search finds
	COVER_SEARCH_PROTECTS = 0x40,   // the first only: from the reference
	COVER_SEARCH_NOT_CLOSER = 0x80, // the second only
	COVER_SEARCH_BEHIND = 0x100,    // the second only: beyond the position, as seen from the threat
	COVER_SEARCH_KEEP_EXCLUDED = 0x200,
	COVER_SEARCH_LADDERS = 0x400 // also on floors that only a ladder leads to
};

// The level's cover points ("cvr").
class CoverPointManager : public Manager
{
public:
	static constexpr uint32_t CHUNK_COVER_POINTS = 0x10006;

	CoverPointManager();
	~CoverPointManager() override;
	void Cleanup() override;

	CoverPoint *GetCoverPoint(int32_t index) { return m_Points.Find(index); } // null when there is none
	int32_t GetCapacity() const { return m_Points.GetCapacity(); }
	// The nearest that is no sniper's and lies in the position's space or in one next to it, or NO_POINT.
	int32_t GetNearestCoverPointIndex(KRVECTOR3 position, const KRSceneContainer &scene, float maxDistance) const;

	// Searches (CoverPointSearch.cpp), among those in the position's space and next to it. Null when there is none.
	CoverPoint *GetNearestCoverPoint(KRVECTOR3 position, const KRSceneContainer *scene); // none if that one is taken
	CoverPoint *GetNearestCoverPointInCone(KRVECTOR3 position, const KRSceneContainer *scene, KRVECTOR3 threat,
	                                       KRVECTOR3 coneDirection, float maxDegrees, float maxDistance);
	// These two take the point from one who is farther from it, and pass over the excluded one. The first chooses by
	// chance among the ten nearest, the second by distance and by the threats that a point covers.
	CoverPoint *GetNearbyCoverPoint(KRVECTOR3 position, const KRSceneContainer *scene, KRVECTOR3 reference,
	                                float radius, KRVECTOR3 facing, uint32_t flags);
	CoverPoint *GetNearestCoverPointFromPosition(KRVECTOR3 position, const KRSceneContainer *scene, KRVECTOR3 threat,
	                                             uint32_t flags, std::span<const KRVECTOR3> threats, KRVECTOR3 centre,
	                                             float radius);
	void SetExcludedCoverPoint(const CoverPoint *point) { m_pExcluded = point; } // until one of the two has run
	// None of the searches finds these. Each brain sets its own before it thinks.
	void SetShunnedCoverPoints(const std::set<const CoverPoint *> &points) { m_Shunned = points; }

	static bool CanSelectCover(const CoverPoint &point, KRVECTOR3 requester, KRVECTOR3 threat);
	static bool ThreatInCoverCone(const CoverPoint &point, KRVECTOR3 threat);
	static float WeightByThreatsCovered(float score, const CoverPoint &point, std::span<const KRVECTOR3> threats);
	// Where he stands, and where his head is, when he comes out. Nothing for a point that offers no way out.
	static std::optional<KRVECTOR3> GetOverwatchPosition(const CoverPoint &point, bool preferRight);
	static std::optional<KRVECTOR3> GetPoppedHeadPosition(const CoverPoint &point);

	// A list of candidates, scored by distance, that filters narrow (CoverPointList.cpp). Each answers the best that
	// has passed it, or null. The score of one that fails is multiplied by the factor: 0 takes it off the list.
	CoverPoint *BuildNearestCoverList(KRVECTOR3 position, const KRSceneContainer *scene, float radius,
	                                  bool allowLadder);
	CoverPoint *RestrictListInRadius(KRVECTOR3 centre, float radius, float factor = 0);
	CoverPoint *RestrictListNotInRadius(KRVECTOR3 centre, float radius, float factor = 0);
	CoverPoint *RestrictListSimilarHeight(KRVECTOR3 reference, float maxDifference, float factor = 0);
	CoverPoint *RestrictListCloserToThreat(KRVECTOR3 position, KRVECTOR3 threat, float factor = 0);
	CoverPoint *RestrictListFaceAwayFromPosition(KRVECTOR3 position, float factor = 0);
	CoverPoint *RestrictListInFrontOfThreats(KRVECTOR3 position, std::span<const KRVECTOR3> threats, float factor = 0);
	CoverPoint *RestrictListThreatInCone(KRVECTOR3 threat, float factor = 0);
	CoverPoint *RestrictListCanSeePosition(KRVECTOR3 target, bool useOverwatch, float factor = 0);
	CoverPoint *RestrictListCanSelect(const SkinnedCharacterNode &character, bool allowTakeOver, float factor = 0);
	CoverPoint *RestrictListNoTeammateInRadius(const SkinnedCharacterNode &character, float radius);
	CoverPoint *RestrictListStraightPath(KRVECTOR3 start, const KRSceneContainer *scene, float factor = 0);
	// Not through his field of fire, for one who comes from the position. Here those that failed can still win.
	CoverPoint *RestrictListNotCrossView(KRVECTOR3 position, const SkinnedCharacterNode *character, float factor = 0);
	CoverPoint *GetNextBestCoverPoint(bool removeBest); // the second best

	// Editing; an index that names no point is ignored. The new point's marker is null outside the editor.
	CoverNode *AddCoverPoint(const CoverPoint &point);
	CoverNode *DuplicateCoverPoint(int32_t index);
	void RemoveCoverPoint(int32_t index) { SetCoverPointScene(index, nullptr); }
	void MoveCoverPointTo(int32_t index, KRVECTOR3 position);
	void SetCoverPointDirection(int32_t index, KRVECTOR3 direction);
	void SetCoverPointScene(int32_t index, KRSceneContainer *scene);

	// Scenarios
	void LoadScenario(KRFile &section);
	void SaveScenario(KRFile &file, const KRStringList *scenes); // the whole section, unless it would be empty
	void SetupSpaceIDs();                                        // once the scenes have their obstacle spaces

	uint32_t GetCommandHandlerType() const override { return FourCC("cove"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Candidate
	{
		CoverPoint *point;
		float score; // lower is better
	};

	CoverNode *CreateMarker(int32_t index);
	std::vector<CoverPoint *> GetReachable(KRVECTOR3 position, const KRSceneContainer *scene, bool allowLadder);
	std::vector<CoverPoint *> GetSelectable(KRVECTOR3 position, const KRSceneContainer *scene, KRVECTOR3 threat,
	                                        uint32_t flags);
	CoverPoint *Award(CoverPoint *point, uint32_t flags);
	template <class Test>
	CoverPoint *Restrict(float factor, Test passes);
	CoverPoint *GetBestCandidate() const;

	PointTable<CoverPoint> m_Points;
	const CoverPoint *m_pExcluded = nullptr;
	std::set<const CoverPoint *> m_Shunned;
	std::vector<Candidate> m_aCandidates;
};

extern CoverPointManager *gCoverPointManager;
