#pragma once

#include <cstdint>
#include <string>

// Each soldier of the platoon has a photo of each sort, named by these beginnings and his own name.
constexpr const char *PHOTO_SMALL = "photo_blues_sm_";
constexpr const char *PHOTO_LARGE = "photo_blues_noframe_";
constexpr const char *PHOTO_THUMBNAIL = "photo_thumb_";
constexpr const char *PHOTO_IN_THE_FIELD = "photo_combat_lg_";
constexpr const char *PHOTO_WITH_NAME = "photo_combat_lgname_";

// Both are empty for nobody.
std::string GetPhoto(const char *sort, uint32_t rosterIndex);
std::string GetSquadPhoto(const char *sort, int32_t player); // the human player has the face of his profile

const char *GetRankBadge(uint32_t rank); // a private's for a rank that is none
