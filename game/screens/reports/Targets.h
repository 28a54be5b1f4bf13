#pragma once

#include <array>

// The five high-value targets, by their number. Each is a playing card.
struct Target
{
	const char *suit;      // in the keys "hvt_<suit>" and "hvt_<suit>_lname", and in the pictures "HVTCard_<suit>_"
	const char *name;      // in the pictures of his fate
	const char *narration; // a spoken line
};

constexpr std::array<Target, 5> TARGETS = {{{"spade", "Tarvo", "spades"},
                                            {"club", "Orlis", "clubs"},
                                            {"diamond", "Besk", "diamonds"},
                                            {"heart", "Drenn", "hearts"},
                                            {"joker", "Yurko", "joker"}}};
