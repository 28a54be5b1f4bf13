#include "game/flow/campaign/LevelStats.h"

#include <algorithm>
#include <limits>
#include <numeric>

uint32_t CountRounds(const RoundBuckets &buckets)
{
	return std::accumulate(buckets.begin(), buckets.end(), 0u);
}

void HalveBuckets(RoundBuckets &buckets)
{
	RoundBuckets halved = {};
	for (size_t i = 0; i < buckets.size(); ++i)
		halved[i / 2] += buckets[i];
	buckets = halved;
}

void AddTarget(HvtSet &targets, int32_t hvt)
{
	if (hvt >= 0 && hvt < std::numeric_limits<HvtSet>::digits) // a damaged save may say anything
		targets |= static_cast<HvtSet>(1u << hvt);
}

int32_t AddPoints(int32_t score, int32_t points)
{
	return static_cast<int32_t>(std::clamp<int64_t>(int64_t(score) + points, INT32_MIN, INT32_MAX));
}

void PlayerStats::AddScore(int32_t points)
{
	score = AddPoints(score, points);
}
