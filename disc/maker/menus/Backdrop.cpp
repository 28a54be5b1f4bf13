/*
 * Paints the training ground with its flag for 4:3 and for 16:9 screens; both pictures have 1024 x
 * 768 texels, and only the view's aspect differs.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/menus/TrainingGround.h"
#include "disc/maker/pictures/TextureFile.h"

#include <utility>

void MakeBackdrop(DiscWriter &disc)
{
	for (const auto &[name, aspect] :
	     {std::pair{"default_briefing", 4.0f / 3}, std::pair{"default_briefing_wide", 16.0f / 9}})
	{
		const View view = {1024, 768, aspect};
		Picture picture = PaintTrainingGround(view);
		DrawFlag(picture, view, 0, 1);
		WriteTexture(disc, name, picture, TexelFormat::RGBA8, MipLevels::One);
	}
}
