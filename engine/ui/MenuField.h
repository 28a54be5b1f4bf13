#pragma once

#include "engine/ui/Field.h"

// The base of the options pages. Accepting queues "app.advance()"; going back is a signal to the state machine while
// it shows the page, else "app.back()".
class MenuField : public Field
{
public:
	int32_t FieldMenu(int32_t action, int32_t value) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Menu"); }
};
