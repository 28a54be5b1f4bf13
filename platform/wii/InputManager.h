#pragma once

#include "engine/script/Manager.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class InputDevice;

// When a binding fires
constexpr uint32_t BINDING_PRESS = 1;
constexpr uint32_t BINDING_RELEASE = 2;

// Ties one input of a device to a script's handler.
struct Binding
{
	int32_t next = -1; // the older one of the same input, or -1
	uint32_t mask = BINDING_PRESS;
	std::string object;   // the handler's name; empty for a binding that does nothing
	std::string argument; // a command word, or a whole command with its brackets
	bool used = false;

	bool IsWholeCommand() const { return argument.find(')') != std::string::npos; }
	bool Fires(float value) const { return mask & (value != 0 ? BINDING_PRESS : BINDING_RELEASE); } // 0 is a release
};

// Owns the devices and the bindings of their inputs ("input"). Bindings come in sets, the assets of kind "bnd". A set
// that is loaded over another shadows it for the inputs that both name.
class InputManager : public Manager
{
public:
	InputManager(); // makes the remote
	~InputManager() override;

	void ProcessInput(); // once a frame: whatever the player does becomes a queued command or a field's event

	uint32_t LoadBindings(const char *set); // 0 when there is no such set
	void UnloadBindings(const char *set);

	int32_t GetDeviceIndex(const char *name) const; // -1 for none
	InputDevice *GetDevice(int32_t index) const;    // null for none

	// The lowest free place in the table, or -1 when it is full. The binding does nothing until a device takes it. A
	// mask of 0 stands for a press.
	int32_t CreateBinding(const char *object, const char *argument, uint32_t mask);
	void ReleaseBinding(int32_t binding);
	Binding *GetBinding(int32_t binding); // null for -1

	uint32_t GetCommandHandlerType() const override { return FourCC("Inpu"); }
	void Cleanup() override {}
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	struct Line;

	bool ReadSet(const char *set, std::vector<Line> &lines);
	void Bind(InputDevice &device, int32_t input, const char *object, const char *argument, int32_t mask);
	InputDevice *FindDevice(const char *name) const { return GetDevice(GetDeviceIndex(name)); }

	std::array<Binding, 256> m_Bindings;
	std::vector<std::unique_ptr<InputDevice>> m_Devices;
};

extern InputManager *gInputManager; // null before the application has started
