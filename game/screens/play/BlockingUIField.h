#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/ui/Field.h"

#include <optional>
#include <string>

class TextField;

// A message without buttons, which swallows all input while the game goes on behind it. After its time, or when the
// player dismisses it, it asks the application to take it away.
class BlockingUIField : public Field
{
public:
	struct Message
	{
		bool withPanel = false;
		std::string text; // a key of the language, or words as they stand
		float exitSeconds = 0;
		std::string exitLine;    // queued when it closes
		float enableSeconds = 0; // until it can be dismissed; never with 0 or less
	};

	BlockingUIField(const char *name, Field &parent, const Message &message);

	void SetPulsing(bool on) { m_bPulsing = on; }

	int32_t FieldIdle() override;
	int32_t FieldKey(int32_t pressed, int32_t code) override;
	bool TakesTyping() const override { return true; } // or the keys would walk the soldier
	int32_t FieldMouse(uint32_t code, uint32_t held, uint32_t modifiers, float x, float y, float wheel) override;
	int32_t FieldMenu(int32_t, int32_t) override { return 1; }
	int32_t FieldMessage(uint32_t, int32_t, int32_t) override { return 1; }
	int32_t FieldMotion(uint32_t, float, float, float) override { return 1; }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	void TellSelf(const char *word) const;
	void Pulse();

	// Its own lines carry this number, so that a later box of the same name does not take them for its own.
	const int32_t m_nInstance;
	const std::string m_sExitLine;
	TextField *m_pText; // a child
	KRAbsoluteTime m_tExit;
	std::optional<KRAbsoluteTime> m_tEnable;
	bool m_bDismissable = false;
	bool m_bPulsing = true;
	float m_fPulse = 0; // radians
};
