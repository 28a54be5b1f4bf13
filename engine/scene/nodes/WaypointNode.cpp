/*
 * Enters itself in the class mask as a waypoint and adds one script word, radius, which sets that
 * value; a word that RunWord leaves unanswered goes on to BoneNode.
 */
#include "engine/scene/nodes/WaypointNode.h"

#include "engine/script/Words.h"

WaypointNode::WaypointNode()
{
	m_nClassMask |= NODECLASS_WAYPOINT;
	SetFloating(true);
}

int32_t WaypointNode::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<WaypointNode> WORDS[] = {
	    {Whole("radius"), Exactly(1), [](auto &point, Arguments in) { point.m_fRadius = in.Number(0); }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return BoneNode::HandleCommand(word, arguments, count, result);
}
