#pragma once

#include "disc/maker/campaign/Canvas.h"

#include <string_view>

// The pictures of the campaign's screens, by sort. MakeCampaignPictures calls them all.

void WritePhotos(DiscWriter &disc);      // the platoon's faces, and the cards of the five targets
void WriteDecorations(DiscWriter &disc); // medals and rank patches
void WriteTimeLine(DiscWriter &disc);
void WriteLessons(DiscWriter &disc); // the tutorial's pictures, and the pages of the controls

// What the films show too
void DrawKeys(Canvas &canvas, std::string_view keys, Point middle); // as caps in a row; the names are parted by blanks
Canvas PaintCardTable(float width, float height, float texelsPerUnit);
