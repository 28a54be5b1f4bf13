#pragma once

#include "disc/maker/shapes/Description.h"
#include "disc/maker/shapes/Shape.h"

#include <map>

struct PaletteColour
{
	std::string name;
	KRCOLORVALUE value;
};

// Colours and models from text, in the language that docs/models.md describes. A mistake does not stop it: what is
// wrong is left out, and whoever reads or builds asks GetMistake afterwards.
class ShapeLibrary
{
public:
	void Read(const std::string &file, const std::string &text); // a model may use one that is read later

	// Each of the colours replaces one that the model names: {"teal", "rust"}. An unknown model has no faces.
	Shape Build(std::string_view model, const std::vector<Setting> &colours = {}) const;
	bool HasModel(std::string_view name) const { return m_Models.contains(name); }

	const std::vector<PaletteColour> &GetPalette() const { return m_Palette; }
	const std::vector<const Clause *> &GetMeshes() const { return m_Meshes; } // headings of the models for the disc
	const std::string &GetMistake() const { return m_Description.GetMistake(); }

private:
	class Builder;

	void AddColours(const Clause &colours);

	Description m_Description;
	std::vector<PaletteColour> m_Palette;
	std::map<std::string, std::vector<const Statement *>, std::less<>> m_Models;
	std::vector<const Clause *> m_Meshes;
};
