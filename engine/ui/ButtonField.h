#pragma once

#include "engine/ui/Field.h"

#include <cstdint>
#include <memory>
#include <string>

class ImageArray;
class TextField;

// A labelled button that queues its command line when it is pressed. Its sheet has cells for: at rest, selected,
// pressed, disabled. A sheet of one cell is tinted instead.
class ButtonField : public Field
{
public:
	explicit ButtonField(const char *name = nullptr);
	~ButtonField() override;

	int32_t Init() override; // for layouts: the usual look, and a place in the page's menu ring
	int32_t Init(const char *sheet, const char *font, int32_t size);
	void SetText(const char *label, bool isKey);
	void SetMessage(const char *event, const char *line); // the event is "button"
	void EnableButton(bool enabled) { SetFieldEnabled(enabled); }
	// Whether Field::FieldMotion is told positions from the button's own corner; on at first.
	void SetRelativeMotion(bool on) { m_bRelativeMotion = on; }
	virtual void Press();

	int32_t FieldRedraw() override;
	int32_t FieldMenu(int32_t action, int32_t value) override;
	int32_t FieldMotion(uint32_t held, float x, float y, float wheel) override;
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

protected:
	TextField &GetLabel() { return *m_pLabel; }
	void LoadSheet(const char *sheet);

private:
	std::unique_ptr<ImageArray> m_pSheet;
	TextField *m_pLabel; // a child
	std::string m_sLine;
	int64_t m_tPressed = -1000; // system time
	bool m_bRelativeMotion = true;
};
