/*
 * Turns a text of statements into named models, and a model into a list of coloured faces. Read
 * only sorts pointers to the statements by model; their numbers are read when a model is built.
 * The build walks them, makes solids or builds the models they use, and gathers all pieces in one
 * shape. Colour names are replaced from the innermost use outwards, then by the caller, and looked
 * up in the palette last.
 */
#include "disc/maker/shapes/ShapeLibrary.h"

#include "engine/files/TextReader.h"
#include "engine/foundation/KRMath.h"

#include "disc/maker/shapes/Solids.h"

#include <algorithm>

namespace
{
constexpr int MOST_NESTING = 16;
constexpr float LONGEST_ROW = 256;

using SolidMaker = std::vector<ShapeFace> (*)(const Statement &, Chance &);

// Null for an unknown word. Read refuses such statements, which is why MakeSolid can call the
// result unchecked.
SolidMaker FindSolidMaker(std::string_view word)
{
	static constexpr std::pair<std::string_view, SolidMaker> SOLIDS[] = {
	    {"loft", MakeLoft}, {"box", MakeBox}, {"slab", MakeSlab}, {"card", MakeCard}};
	for (const auto &[name, maker] : SOLIDS)
		if (name == word)
			return maker;
	return nullptr;
}

void Mirror(ShapeFace &face)
{
	Place(face, MatrixFromRows({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}));
	// A mirror image winds the other way round, which would turn the face inside out, so the order
	// is reversed. The first corner stays first.
	std::reverse(face.corners.begin() + 1, face.corners.end());
	for (ShapeCorner &corner : face.corners)
		corner.left = !corner.left;
}
} // namespace

// One building of one model, with its own run of chance, so that a model looks the same whatever was built before it.
class ShapeLibrary::Builder
{
public:
	explicit Builder(const ShapeLibrary &library) : m_Library(library) {}

	Shape Build(std::string_view model)
	{
		Shape shape;
		if (!m_Library.HasModel(model))
			return shape;
		for (const Statement *statement : m_Library.m_Models.find(model)->second)
		{
			if (statement->word != "material")
				AddRow(shape, *statement);
			else if (statement->head.ExpectNames(1, 1))
				shape.materials.push_back(statement->head.names[0]);
		}
		return shape;
	}

	void Recolour(Shape &shape, const std::vector<Setting> &colours, const Clause *source)
	{
		// Each face is replaced once at most, so teal=rust rust=teal swaps the two colours.
		for (ShapeFace &face : shape.faces)
			if (const auto found = std::ranges::find(colours, face.colourName, &Setting::key); found != colours.end())
			{
				face.colourName = Pick(found->value);
				face.source = source ? source : face.source;
			}
	}

private:
	std::string_view Pick(std::string_view colours)
	{
		const std::vector<std::string_view> choices = SplitList(colours, '/');
		// A single colour draws no number, so it does not shift later choices. For red/green a
		// draw of 35 gives 35 / 16 = 2, and 2 % 2 = 0 picks red.
		return choices.size() == 1 ? colours : choices[m_Chance() / 16 % choices.size()];
	}

	void AddRow(Shape &shape, const Statement &statement)
	{
		const std::vector<float> row = statement.head.GetNumbers("row", {1, 0, 0, 0});
		if (row[0] < 1 || row[0] > LONGEST_ROW)
			statement.head.Refuse("a row has 1 to 256 pieces");
		// A mistake ends the row. A model that uses itself with both and row=9 would otherwise
		// branch 18 ways at every level of nesting.
		for (float place = 0; place < row[0] && m_Library.GetMistake().empty(); ++place)
			for (int side = 0; side < (statement.head.Has("both") ? 2 : 1); ++side)
			{
				Shape piece = statement.word == "use" ? Use(statement.head) : MakeSolid(statement);
				for (ShapeFace &face : piece.faces)
				{
					// Moved before it is mirrored: a box at x = 5 with a step of 3 comes to 8, and
					// its mirror image to -8.
					Place(face, Translation(KRVECTOR3{row[1], row[2], row[3]} * place));
					if (side == 1)
						Mirror(face);
					// Index 0 in the piece becomes the last material listed here so far. With two
					// entries here, the piece's 1 becomes 2, which is where the insertion below
					// puts it. This needs a Shape to start out with one material.
					face.material += shape.materials.size() - 1;
					shape.faces.push_back(std::move(face));
				}
				shape.materials.insert(shape.materials.end(), piece.materials.begin() + 1, piece.materials.end());
			}
	}

	Shape MakeSolid(const Statement &statement)
	{
		Shape shape = {FindSolidMaker(statement.word)(statement, m_Chance)};
		for (ShapeFace &face : shape.faces)
			face.colourName = Pick(face.colourName);
		return shape;
	}

	Shape Use(const Clause &use)
	{
		if (!use.ExpectNames(1, 3) || !use.ExpectNumbers(0, 0))
			return {};
		if (!m_Library.HasModel(use.names[0]))
			use.Refuse("there is no model " + Quoted(use.names[0]));
		if (m_nNesting == MOST_NESTING)
			use.Refuse(Quoted(use.names[0]) + " is made of itself");
		// Refuse only records the mistake, so this is what ends the recursion.
		if (!m_Library.GetMistake().empty())
			return {};

		++m_nNesting;
		Shape shape = Build(use.names[0]);
		--m_nNesting;
		Recolour(shape, use.settings, &use);
		const float size = use.GetNumber("s", 1);
		// Size first, then turn, then move, so that the position is neither scaled nor turned.
		const KRMATRIX placement = MatrixFromRows({size, 0, 0}, {0, size, 0}, {0, 0, size}) * Turn(use.GetVector("r")) *
		                           Translation(use.GetVector("at"));
		for (ShapeFace &face : shape.faces)
		{
			Place(face, placement);
			// Bones named further inside win; only corners without any take those of this use.
			for (ShapeCorner &corner : face.corners)
				if (corner.bones.empty())
					corner.bones = FindBones(use);
		}
		return shape;
	}

	const ShapeLibrary &m_Library;
	Chance m_Chance;
	int m_nNesting = 0;
};

void ShapeLibrary::Read(const std::string &file, const std::string &text)
{
	// Starts empty for each text, so a statement before the first heading is refused and not added
	// to the last model of an earlier text. Map entries stay where they are, so the pointer
	// survives later insertions.
	std::vector<const Statement *> *model = nullptr;
	for (const Statement *statement : m_Description.Read(file, text))
	{
		const auto &[word, head, clauses] = *statement;
		if (word == "colour")
			AddColours(head);
		else if (word == "model" || word == "mesh")
		{
			if (!head.ExpectNames(1, 1))
				return;
			if (HasModel(head.names[0]))
				head.Refuse("there is a model " + Quoted(head.names[0]) + " already");
			model = &m_Models[head.names[0]];
			if (word == "mesh")
				m_Meshes.push_back(&head);
		}
		else if (word != "use" && word != "material" && !FindSolidMaker(word))
			head.Refuse(Quoted(word) + " is no statement");
		else if (!model)
			head.Refuse(Quoted(word) + " belongs to no model");
		else
			model->push_back(statement);
	}
}

void ShapeLibrary::AddColours(const Clause &colours)
{
	for (const auto &[name, digits] : colours.settings)
	{
		const std::optional<int64_t> rgb = ParseInteger("0x" + digits);
		if (!rgb || digits.size() != 6)
			colours.Refuse(Quoted(digits) + " is not a colour of six hexadecimal digits");
		if (std::ranges::find(m_Palette, name, &PaletteColour::name) != m_Palette.end())
			colours.Refuse("there is a colour " + Quoted(name) + " already");
		// ff8000 gives 1, 128 / 255 and 0. Refusing does not leave the loop, hence the 0 for
		// digits that cannot be read.
		const auto channel = [&](int shift) { return static_cast<float>(rgb.value_or(0) >> shift & 0xFF) / 255; };
		m_Palette.push_back({name, {channel(16), channel(8), channel(0), 1}});
	}
}

Shape ShapeLibrary::Build(std::string_view model, const std::vector<Setting> &colours) const
{
	Builder builder(*this);
	Shape shape = builder.Build(model);
	builder.Recolour(shape, colours, nullptr);
	for (ShapeFace &face : shape.faces)
	{
		if (shape.materials[face.material] != PALETTE_MATERIAL)
			continue;
		const auto colour = std::ranges::find(m_Palette, face.colourName, &PaletteColour::name);
		if (colour == m_Palette.end())
		{
			face.source->Refuse("there is no colour " + Quoted(face.colourName));
			return {};
		}
		face.colour = static_cast<size_t>(colour - m_Palette.begin());
		face.colourName = colour->name;
	}
	return shape;
}
