#pragma once

#include "engine/ui/ImageArray.h"
#include "engine/ui/TextField.h"

// A hint or a message, on a dark plate that is as large as its words: it often stands before the sky or pale ground.
class HintField : public TextField
{
public:
	using TextField::TextField;

	void SetText(const char *text, bool isKey) override;
	int32_t FieldRedraw() override;

private:
	ImageArray m_Buttons{"hudbuttons"};
	int32_t m_nLines = 0;
};
