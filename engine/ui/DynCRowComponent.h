#pragma once

#include "engine/ui/TextField.h"

// Cells of a row in a list with columns: a text, and a field that holds others.
class DynCRowComponentText : public TextField
{
};

class DynCRowComponentBrowser : public Field
{
};
