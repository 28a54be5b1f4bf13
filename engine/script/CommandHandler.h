#pragma once

#include "engine/foundation/Handle.h"

#include <cstdint>
#include <string>

class KRTime;
class Variable;

// Four characters as one word, the first in the most significant byte; shorter texts are padded with zero bytes.
// Every HandleCommand compares the first four characters of its command word this way, so scripts may abbreviate.
constexpr uint32_t FourCC(const char *text)
{
	uint32_t code = 0;
	for (int i = 0; i < 4; ++i)
		code = code << 8 | (*text ? static_cast<unsigned char>(*text++) : 0);
	return code;
}

// Whatever scripts can address: "name.word(arguments)" reaches the HandleCommand of the handler with that name.
// Names are addresses: a lower-case first letter, no dots, brackets or blanks.
class CommandHandler : public Mortal
{
public:
	static constexpr size_t MAX_NAME = 63; // longer names are cut

	CommandHandler() = default;
	CommandHandler(const CommandHandler &) = delete;
	CommandHandler &operator=(const CommandHandler &) = delete;
	virtual ~CommandHandler(); // leaves the registry

	virtual void AdjustTime(KRTime &) {}
	// 0 when the variable was filled, 1 when there is none of that name.
	virtual int32_t GetConsoleVariable(const char *name, Variable *variable);
	virtual uint32_t GetCommandHandlerType() const = 0; // a four-character code, the same for a whole class
	// 0 when the command was handled, 1 when the word is unknown here. The result may be null.
	virtual int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result);
	virtual int32_t HandleConsoleVariable(const char *name);
	virtual void SnapshotRestart() {}
	virtual void SnapshotSave(bool) {}

	const char *GetName() const { return m_sName.c_str(); }
	// A registered handler moves to its new name, and gets another one when that name is taken: read it back.
	void SetName(const char *name);
	bool IsRegistered() const { return m_bRegistered; }

protected:
	void RegisterAs(const char *name); // for constructors: takes the name and enters the registry, where there is one

private:
	friend class Commander;

	std::string m_sName = "unknown";
	bool m_bRegistered = false;
};

CommandHandler *FindAnyHandler(const std::string &name); // by its whole name, "focus" or "gcamera"; null when unknown

// What a script calls by that name; null for an unknown name or another class.
template <class Handler>
Handler *FindHandler(const std::string &name)
{
	return dynamic_cast<Handler *>(FindAnyHandler(name));
}
