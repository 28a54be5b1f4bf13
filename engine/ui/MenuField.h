#pragma once

#include "engine/ui/Field.h"

// The base of the options pages: accepting queues "app.advance()", going back "app.back()".
class MenuField : public Field
{
public:
	int32_t FieldMenu(int32_t action, int32_t value) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Menu"); }
};
