#pragma once

// Before each test, so that none inherits what an earlier one has complained of, that it did not draw, its luck, its
// time (from which a game seeds its own luck), or what the program keeps of a game outside its managers.
void StartAfresh();
