/*
 * Composes the menu photographs and the wanted cards as flat pictures, and writes them to the disc
 * by name. WritePhotos builds one Studio, which reads the figures and the roster once, and hands
 * it to the painters by reference. They ask it for square cut-out figures and paste these on
 * painted grounds. Soldiers come first, then the cards in their states, then the tables on which
 * cards lie fanned out.
 */
#include "disc/maker/campaign/Campaign.h"
#include "disc/maker/campaign/Studio.h"
#include "disc/maker/pictures/Patterns.h"

namespace
{
constexpr Studio::Framing HEAD = {139, 175}, BUST = {124, 179}, HALF_LENGTH = {74, 184, 24};

// As a photographer has it
Canvas PaintPortrait(const Picture &soldier, float width, float height, float texelsPerUnit = 1.5f)
{
	Canvas photo(width, height, texelsPerUnit);
	photo.Gradient(Rgb(0x7C9CB0), Rgb(0x34485C));
	photo.Paste(soldier, photo.GetArea().GetMiddle(), height);
	photo.Outline(RIM, photo.GetArea(), 0, 1.2f);
	return photo;
}

// At dawn, with a strip for his name
Canvas PaintInTheField(const Picture &soldier)
{
	Canvas photo(197, 334, 1.5f);
	photo.Gradient(Rgb(0x3C5878), Rgb(0xFFC888));
	photo.Polygon(Rgb(0x80706C), {{0, 212}, {52, 186}, {118, 214}, {197, 178}, {197, 334}, {0, 334}});
	photo.Polygon(Rgb(0x484834), {{0, 252}, {197, 240}, {197, 334}, {0, 334}});
	photo.Paste(soldier, photo.GetArea().GetMiddle(), photo.GetHeight());
	// Drawn after the soldier, so that it covers him: 288 + 46 reaches the bottom at 334.
	photo.Box(Rgb(0x161C1F, 0.85f), {0, 288, 197, 46});
	photo.Outline(RIM, photo.GetArea(), 0, 1.2f);
	return photo;
}

void WriteSoldier(DiscWriter &disc, const Studio &studio, const Studio::Soldier &soldier)
{
	// One rendering serves both sizes. Its 360 texels match the larger print, 240 units at 1.5
	// texels each.
	const Picture bust = studio.Photograph(soldier.models, BUST, 360);
	PaintPortrait(bust, 96, 138).Write(disc, "photo_blues_sm_" + soldier.name);
	PaintPortrait(bust, 171, 240).Write(disc, "photo_blues_noframe_" + soldier.name);
	PaintPortrait(studio.Photograph(soldier.models, HEAD, 114), 96, 76).Write(disc, "photo_thumb_" + soldier.name);

	Canvas inTheField = PaintInTheField(studio.Photograph(soldier.models, HALF_LENGTH, 500));
	inTheField.Write(disc, "photo_combat_lg_" + soldier.name);
	// The nameless picture must be written before this, because the name goes on to the same
	// canvas.
	inTheField.Text(Rgb(0xDCDCDC), soldier.shownName, {11, 304}, 18, Align::Left, false);
	inTheField.Write(disc, "photo_combat_lgname_" + soldier.name);
}

Canvas PaintWholeTeam(const Studio &studio)
{
	Canvas photo = PaintPortrait(Picture(1, 1), 96, 76);
	// Later figures cover earlier ones, so soldier 0 is pasted last and stands in front. The
	// numbers are places in the roster, which needs at least four soldiers: at() throws if there
	// are fewer.
	for (const auto &[soldier, x] : {std::pair{1, 17.0f}, {2, 79.0f}, {3, 37.0f}, {0, 59.0f}})
		photo.Paste(studio.Photograph(studio.GetPlatoon().at(soldier).models, {104, 180}, 114), {x, 38}, 76);
	return photo;
}

// The cards of those who are wanted in a level, fanned out
void WriteWanted(DiscWriter &disc, const Studio &studio, const char *level, const std::vector<size_t> &targets)
{
	Canvas table = PaintCardTable(374, 286, 1.5f);
	// Places are spread evenly around 0. Two cards get -0.5 and 0.5, thus x of 111 and 263 and
	// angles of -9 and 5; a single card lies at 187 with -2.
	for (float place = 0.5f - static_cast<float>(targets.size()) / 2; const size_t target : targets)
	{
		table.Paste(studio.PaintCard(Studio::TARGETS[target]), {187 + 152 * place, 143}, 220, 14 * place - 2);
		place += 1;
	}
	table.Outline(RIM, table.GetArea(), 0, 1.5f);
	table.Write(disc, std::string("brf_") + level);
}
} // namespace

Canvas PaintCardTable(float width, float height, float texelsPerUnit)
{
	Canvas table(width, height, texelsPerUnit);
	// Measured in shares of the width and height, so the light patch is an oval on an oblong
	// table. A corner is 0.71 from the middle, short of the dark end at 0.8.
	const auto baize = [](float u, float v)
	{ return Mix(Rgb(0x38684C), Rgb(0x14281E), Step(0.1f, 0.8f, std::hypot(u - 0.5f, v - 0.5f))); };
	const Picture &blank = table.GetPicture();
	table.Paste(Picture::Paint(blank.GetWidth(), blank.GetHeight(), baize), table.GetArea().GetMiddle(), height);
	return table;
}

void WritePhotos(DiscWriter &disc)
{
	const Studio studio(disc);
	for (const Studio::Soldier &soldier : studio.GetPlatoon())
		WriteSoldier(disc, studio, soldier);
	PaintPortrait(Picture(1, 1), 96, 138, 1).Write(disc, "Empty_photo_blues_sm");
	PaintWholeTeam(studio).Write(disc, "charlie_team");

	for (const Studio::Target &target : Studio::TARGETS)
	{
		const std::string card = std::string("HVTCard_") + target.suit, name = target.name;
		const Picture face = studio.PaintCard(target);
		Canvas(face).Write(disc, card + "_lg");
		Canvas(face.GetHalfSize()).Write(disc, card + "_sm");
		Canvas(studio.PaintCard(target, Studio::Fate::Captured)).Write(disc, "HVTCuffs_" + name);
		Canvas(studio.PaintCard(target, Studio::Fate::Killed)).Write(disc, "HVTxbones_" + name);
	}
	Canvas(Studio::PaintCardBack()).Write(disc, "HVTCard_back");
	// The numbers index Studio::TARGETS, so reordering that table changes who is wanted where.
	WriteWanted(disc, studio, "camp", {4});
	WriteWanted(disc, studio, "valley", {0, 1});
	WriteWanted(disc, studio, "summit", {2, 3});
}
