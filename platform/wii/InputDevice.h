#pragma once

#include <cstdint>
#include <string>
#include <vector>

class Variable;
struct Binding;

// A device with numbered inputs. Each input has a chain of the input manager's bindings: the newest one fires, and
// shadows the others until it is taken away.
class InputDevice
{
public:
	InputDevice(const char *name, uint32_t inputs);
	InputDevice(const InputDevice &) = delete;
	InputDevice &operator=(const InputDevice &) = delete;
	virtual ~InputDevice() = default;

	const std::string &GetName() const { return m_sName; }
	bool HasInput(int32_t input) const { return input >= 0 && static_cast<size_t>(input) < m_Inputs.size(); }

	// A binding for an input that the device does not have is given back to the manager.
	void BindInput(int32_t input, int32_t binding);
	void UnbindInput(int32_t input, const char *object); // the newest one to that object

	virtual void ProcessInput() {} // once a frame
	// Unlike a script's handler: non-zero when the word was handled.
	virtual int32_t HandleCommand(const char *, Variable **, int32_t) { return 0; }

protected:
	const Binding *GetBinding(int32_t input) const; // the newest, or null

private:
	std::string m_sName;
	std::vector<int32_t> m_Inputs; // the newest binding of each, or -1
};
