/*
 * Renders the game's meshes in software and lays the results out as playing cards. The constructor
 * reads the shapes and the roster, and Photograph then turns a list of mesh names into a picture:
 * it turns the faces towards a fixed camera, lights their corners, and lets a Plate settle by
 * depth which surface shows. PaintCard builds on Photograph, while PaintCardBack needs no figures
 * and is static.
 */
#include "disc/maker/campaign/Studio.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRMath.h"
#include "engine/foundation/KRText.h"

#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Patterns.h"

namespace
{
constexpr float CARD_WIDTH = 202, CARD_HEIGHT = 281;

// A picture with a depth for each texel. Places are texels across, towards the camera, and texels down.
class Plate
{
public:
	struct Corner
	{
		KRVECTOR3 place, colour;
	};

	// Every depth starts infinitely far away, so the first surface on a texel always wins.
	explicit Plate(int size) : m_Picture(size, size), m_Depths(static_cast<size_t>(size) * size, -INFINITY) {}

	// Weighs the three corners by the areas that a texel's middle cuts off, and blends depth and
	// colour with these weights. Either winding works, since the sign of the area cancels out. For
	// corners (0, 0), (4, 0) and (0, 4) the area is 16, and the middle (0.5, 0.5) gets weights of
	// 0.75, 0.125 and 0.125.
	void DrawTriangle(const Corner &a, const Corner &b, const Corner &c)
	{
		const auto side = [](KRVECTOR3 from, KRVECTOR3 to, float x, float z)
		{ return (to.x - from.x) * (z - from.z) - (to.z - from.z) * (x - from.x); };
		const float area = side(a.place, b.place, c.place.x, c.place.z);
		// Seen edge on, it covers nothing, and the weights would divide by zero.
		if (area == 0)
			return;
		const int size = m_Picture.GetWidth();
		// Keeps the loops on the plate. A triangle wholly beside it still visits border texels,
		// but their weights reject them.
		const auto inside = [&](float place) { return std::clamp(static_cast<int>(place), 0, size - 1); };
		const KRVECTOR3 low = Min(Min(a.place, b.place), c.place), high = Max(Max(a.place, b.place), c.place);
		for (int row = inside(low.z); row <= inside(high.z); ++row)
			for (int column = inside(low.x); column <= inside(high.x); ++column)
			{
				const float x = static_cast<float>(column) + 0.5f, z = static_cast<float>(row) + 0.5f;
				const float ofA = side(b.place, c.place, x, z) / area, ofB = side(c.place, a.place, x, z) / area;
				const float ofC = 1 - ofA - ofB, depth = ofA * a.place.y + ofB * b.place.y + ofC * c.place.y;
				// The small tolerance keeps rounding from opening gaps along shared edges. Where
				// two triangles then claim a texel at equal depth, the first one stays.
				if (std::min({ofA, ofB, ofC}) < -1e-5f || depth <= m_Depths[row * size + column])
					continue;
				const KRVECTOR3 colour = a.colour * ofA + b.colour * ofB + c.colour * ofC;
				m_Depths[row * size + column] = depth;
				// Texels that are drawn become opaque; the others stay clear, which cuts the
				// figure out.
				m_Picture.At(column, row) = {colour.x, colour.y, colour.z, 1};
			}
	}

	const Picture &GetPicture() const { return m_Picture; }

private:
	Picture m_Picture;
	std::vector<float> m_Depths;
};

// A warm lamp from the front left, in blue shade
KRVECTOR3 Light(const Colour &colour, KRVECTOR3 normal)
{
	static const KRVECTOR3 TO_LAMP = Normalized(KRVECTOR3{0.55f, 0.75f, 0.42f});
	// A face turned from the lamp gets the full shade colour and no less, because the dot product
	// stops at 0.
	const KRVECTOR3 light = Lerp({0.42f, 0.45f, 0.56f}, {1.12f, 1.06f, 0.96f}, std::max(Dot(normal, TO_LAMP), 0.0f));
	// The lamp exceeds 1, so bright colours need the limit: 0.95 of red times 1.12 would be 1.064.
	return Min({colour.r * light.x, colour.g * light.y, colour.b * light.z}, {1, 1, 1});
}

// The meshes that the game dresses him in
std::vector<std::string> ReadModels(const DiscWriter &disc, const std::string &profile)
{
	const std::string file = "disc/assets/prf/profile_" + profile + ".prf";
	// The legs are the same for all; the profile adds the torso and the head.
	std::vector<std::string> models = {"halvec_legs"};
	for (TextReader text(file, ReadBytes(disc.GetSource(file))); text.NextLine();)
		if (text.TakeWord("torso") || text.TakeWord("head"))
			models.emplace_back(text.Word());
	return models;
}

Canvas PaintBlankCard()
{
	// The ground is clear but has the paper's colour, so smoothing at the rounded corners has no
	// foreign colour to mix in.
	Canvas card(CARD_WIDTH, CARD_HEIGHT, 1.5f, {PAPER.r, PAPER.g, PAPER.b, 0});
	card.Box(PAPER, card.GetArea(), 12);
	card.Outline(Rgb(0xB8AE94), card.GetArea(), 12, 1.5f);
	return card;
}

void DrawHandcuffs(Canvas &card)
{
	// The dark pass is finished before the steel one, which is 6 narrower and so leaves an edge of
	// 3 on both sides. The chain and the rings lie symmetrically about x = 101, the card's middle.
	for (const auto &[colour, width] : {std::pair{INK, 13.0f}, std::pair{Rgb(0xD4DADC), 7.0f}})
	{
		card.Stroke(colour, {{88, 204}, {114, 204}}, width - 2);
		for (const float x : {62.0f, 140.0f})
			card.Ring(colour, {x, 204}, 24 + width / 2, width);
	}
}
} // namespace

Studio::Studio(const DiscWriter &disc)
{
	for (const char *file : {"disc/models/palette.txt", "disc/models/figures.txt"})
		m_Shapes.Read(file, ReadBytes(disc.GetSource(file)));
	const char *roster = "disc/assets/prf/platoon.prf";
	for (TextReader text(roster, ReadBytes(disc.GetSource(roster))); text.NextLine();)
	{
		// Reading a word moves the reader on, so the name has to be taken before the shown name.
		// The order of the lines becomes the order of the platoon.
		const std::string name(text.Word());
		m_Platoon.push_back({name, std::string(text.Word()), ReadModels(disc, name + "_0")});
	}
}

Picture Studio::Photograph(const std::vector<std::string> &models, Framing framing, int texels) const
{
	static constexpr float CAMERA_PITCH = -4; // from a little below, under the helmet's brim
	// Rendered at twice the size and halved at the end, which smooths the edges.
	const int size = 2 * texels;
	// Texels for a centimetre: a framing from 124 to 179 at 360 texels gives 720 / 55, about 13.1.
	const float scale = static_cast<float>(size) / (framing.top - framing.bottom);
	const KRVECTOR3 middle = {0, 0, (framing.bottom + framing.top) / 2};
	const KRMATRIX turn = Turn({framing.yaw, 0, 0}) * Turn({0, CAMERA_PITCH, 0});
	Plate plate(size);
	for (const std::string &model : models)
		for (const ShapeFace &face : m_Shapes.Build(model).faces)
		{
			// There is no perspective, so the direction of the normal alone tells whether a face
			// looks at the camera, which lies towards +y.
			if (face.material != 0 || TransformDirection(face.GetNormal(), turn).y <= 0)
				continue;
			const auto project = [&](const ShapeCorner &corner)
			{
				const KRVECTOR3 seen = TransformDirection(corner.position - middle, turn) * scale;
				// Both axes are flipped about the plate's middle, as columns and rows run against
				// the turned x and z. The depth keeps its sign: greater is nearer.
				return Plate::Corner{
				    {static_cast<float>(texels) - seen.x, seen.y, static_cast<float>(texels) - seen.z},
				    Light(m_Shapes.GetPalette()[face.colour].value, TransformDirection(corner.normal, turn))};
			};
			// A fan from the first corner, right for convex faces: five corners make three
			// triangles.
			for (size_t i = 2; i < face.corners.size(); ++i)
				plate.DrawTriangle(project(face.corners[0]), project(face.corners[i - 1]), project(face.corners[i]));
		}
	StopAtMistake(m_Shapes.GetMistake());
	return plate.GetPicture().GetHalfSize();
}

Picture Studio::PaintCard(const Target &target, Fate fate) const
{
	// Made a string so that == compares the letters and not two addresses.
	const std::string suit = target.suit;
	const Colour ink = suit == "heart" || suit == "diamond" ? THEIRS : INK;
	Canvas photo(150, 190, 1.5f);
	photo.Gradient(Rgb(0xE6C890), Rgb(0xB08860));
	// The head's mesh is found by the target's name in lower case, so the figures must contain one
	// for each target.
	photo.Paste(Photograph({"officer_torso", LowerCase(target.name) + "_head"}, {119, 179, -16}, 285), {75, 95}, 190);
	photo.Outline(ink, photo.GetArea(), 0, 2);

	Canvas card = PaintBlankCard();
	card.Paste(photo.GetPicture(), {CARD_WIDTH / 2, 139}, 190);
	card.Text(ink, target.sign, {24, 23}, 34);
	card.Text(ink, target.sign, {CARD_WIDTH - 24, CARD_HEIGHT - 24}, 34);
	card.Text(INK, UpperCase(target.name), {CARD_WIDTH / 2, 257}, 22);
	if (fate == Fate::Captured)
		DrawHandcuffs(card);
	if (fate == Fate::Killed)
		for (const float x : {36.0f, CARD_WIDTH - 36})
			card.Stroke(Rgb(0xB02820, 0.85f), {{x, 56}, {CARD_WIDTH - x, 222}}, 13);
	return card.GetPicture();
}

Picture Studio::PaintCardBack()
{
	constexpr Colour WINE = Rgb(0x8C2C24), LATTICE = Rgb(0xB85840);
	Canvas card = PaintBlankCard();
	card.Box(WINE, {11, 11, CARD_WIDTH - 22, CARD_HEIGHT - 22}, 6);
	// Eight rows from 32 to 249 and six columns from 31 to 171, which leaves equal margins at
	// opposite sides. A new spacing needs new starting points.
	for (float y = 32; y < CARD_HEIGHT - 20; y += 31)
		for (float x = 31; x < CARD_WIDTH - 20; x += 28)
			card.Star(LATTICE, {x, y}, 4, 12, 5);
	// Covers the stars in the middle, so it has to follow them.
	card.Disc(WINE, card.GetArea().GetMiddle(), 44);
	card.Ring(SAND, card.GetArea().GetMiddle(), 44, 3);
	card.Text(SAND, "?", card.GetArea().GetMiddle(), 58);
	return card.GetPicture();
}
