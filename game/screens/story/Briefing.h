#pragma once

#include <string>
#include <vector>

class Field;
struct Place;

// A level's orders, as its briefing and the pause menu show them. An asset of kind "brf" counts the paragraphs and
// names the pictures; the words are the language's.
struct Briefing
{
	Briefing(const std::string &level, bool debrief);

	// One below the other, from the top of that place
	void AddBullets(Field &parent, Place place) const;

	std::string title;
	std::vector<std::string> bullets;  // six at most
	std::vector<std::string> graphics; // two at most
};
