#pragma once

#include "disc/maker/campaign/Canvas.h"
#include "disc/maker/shapes/ShapeLibrary.h"

#include <array>

// Photographs the game's own figures, so that a face in a menu is the one met in the field.
class Studio
{
public:
	struct Framing // centimetres of a standing figure
	{
		float bottom, top;
		float yaw = 18; // degrees that he turns aside
	};
	struct Soldier
	{
		std::string name, shownName;
		std::vector<std::string> models;
	};
	struct Target
	{
		const char *name, *suit, *sign;
	};
	static constexpr std::array<Target, 5> TARGETS = {{{"Tarvo", "spade", "♠"},
	                                                   {"Orlis", "club", "♣"},
	                                                   {"Besk", "diamond", "♦"},
	                                                   {"Drenn", "heart", "♥"},
	                                                   {"Yurko", "joker", "★"}}};
	enum class Fate
	{
		AtLarge,
		Captured,
		Killed
	};

	explicit Studio(const DiscWriter &disc);

	const std::vector<Soldier> &GetPlatoon() const { return m_Platoon; }
	// On clear ground, and square
	Picture Photograph(const std::vector<std::string> &models, Framing framing, int texels) const;
	Picture PaintCard(const Target &target, Fate fate = Fate::AtLarge) const;
	static Picture PaintCardBack();

private:
	ShapeLibrary m_Shapes;
	std::vector<Soldier> m_Platoon;
};
