/*
 * Holds a fixed table of 256 bindings and the devices whose inputs point into it by index.
 * LoadBindings reads a set into lines and binds each; UnloadBindings reads the set again and
 * removes bindings by input and object. In HandleCommand plain words act on the manager and dotted
 * ones on a device. Indices stay valid because the table does not move, but a released place is
 * used again by a later CreateBinding.
 */
#include "platform/wii/InputManager.h"

#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/KRScan.h"
#include "engine/foundation/KRText.h"
#include "engine/script/Words.h"
#include "platform/wii/WiimoteDevice.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <cstring>

InputManager *gInputManager = nullptr;

// One line of a set: mouse, 0, focus, fire, 3
struct InputManager::Line
{
	InputDevice *device = nullptr;
	int32_t input = 0;
	std::string object;
	std::string argument;
	// 3 is press and release together; 0 becomes a press in CreateBinding.
	int32_t mask = 0;
};

namespace
{
// A letter stands for its own code, as keys have it.
int32_t ReadInputCode(const std::string &token)
{
	// A leading digit makes it a number, not a code: a gives 97, 3 gives 3 and 0x1F gives 31.
	// Bytes above 127 turn negative, and HasInput refuses them.
	if (token[0] < '0' || token[0] > '9')
		return static_cast<signed char>(token[0]);
	const int base = token.starts_with("0x") ? 16 : 10;
	// Too large a number is held at 0x7FFFFFFF before the cast, so it cannot wrap round to an
	// input that exists.
	return static_cast<int32_t>(std::clamp(strtol(token.c_str(), nullptr, base), -1L, 0x7FFFFFFFL));
}
} // namespace

InputManager::InputManager()
{
	assert(!gInputManager);
	// Set before the remote is made, so that its constructor can already reach the manager.
	gInputManager = this;
	RegisterAs("input");
	m_Devices.push_back(std::make_unique<WiimoteDevice>());
}

InputManager::~InputManager()
{
	// The devices go while gInputManager still points here.
	m_Devices.clear();
	gInputManager = nullptr;
}

void InputManager::ProcessInput()
{
	for (const auto &device : m_Devices)
		device->ProcessInput();
}

int32_t InputManager::GetDeviceIndex(const char *name) const
{
	for (size_t i = 0; i < m_Devices.size(); ++i)
		if (m_Devices[i]->GetName() == name)
			return static_cast<int32_t>(i);
	return -1;
}

InputDevice *InputManager::GetDevice(int32_t index) const
{
	return index >= 0 && static_cast<size_t>(index) < m_Devices.size() ? m_Devices[index].get() : nullptr;
}

Binding *InputManager::GetBinding(int32_t binding)
{
	return binding >= 0 && static_cast<size_t>(binding) < m_Bindings.size() ? &m_Bindings[binding] : nullptr;
}

int32_t InputManager::CreateBinding(const char *object, const char *argument, uint32_t mask)
{
	const auto free = std::find_if(m_Bindings.begin(), m_Bindings.end(), [](const Binding &b) { return !b.used; });
	if (free == m_Bindings.end())
		return -1;
	*free = {-1, mask ? mask : BINDING_PRESS, object, argument, true};
	return static_cast<int32_t>(free - m_Bindings.begin());
}

void InputManager::ReleaseBinding(int32_t binding)
{
	if (Binding *released = GetBinding(binding))
		*released = {};
}

void InputManager::Bind(InputDevice &device, int32_t input, const char *object, const char *argument, int32_t mask)
{
	// A full table gives -1, which BindInput ignores.
	device.BindInput(input, CreateBinding(object, argument, static_cast<uint32_t>(mask)));
}

// False when there is no such set. A line that cannot be used is left out, and told of the first time.
bool InputManager::ReadSet(const char *set, std::vector<Line> &lines)
{
	const Asset asset("bnd", set);
	for (TextReader reader(asset); reader.NextLine();)
	{
		const std::string text(reader.GetLine());
		Line line;
		std::string device, input;
		// Fields are taken from left to right, so a missing one shifts the rest: mouse, 0, focus,
		// fire leaves no digit for the mask and gets the first complaint below.
		const char *rest = ScanName(ScanName(ScanName(text.c_str(), device), input), line.object);
		rest = ScanArgument(rest, line.argument);
		ScanSInt32(rest, &line.mask);
		line.device = FindDevice(device.c_str());
		if (!line.device)
			continue; // for a device that other machines have
		line.input = ReadInputCode(input);
		if (!strpbrk(rest, "0123456789"))
			reader.Complain("lacks one of device, input, object, word and mask");
		else if (!line.device->HasInput(line.input))
			reader.Complain("names no input of the device");
		else
			lines.push_back(std::move(line));
	}
	return static_cast<bool>(asset);
}

uint32_t InputManager::LoadBindings(const char *set)
{
	std::vector<Line> lines;
	const bool found = ReadSet(set, lines);
	// Of two lines for the same input, the later one shadows the earlier.
	for (const Line &line : lines)
		Bind(*line.device, line.input, line.object.c_str(), line.argument.c_str(), line.mask);
	return found;
}

void InputManager::UnloadBindings(const char *set)
{
	std::vector<Line> lines;
	ReadSet(set, lines);
	// Takes the newest binding to that object, whatever its argument. If two loaded sets bind an
	// input to the same object, the one loaded later goes first.
	for (const Line &line : lines)
		line.device->UnbindInput(line.input, line.object.c_str());
}

int32_t InputManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// For mouse.word the device mouse is handed word, and its non-zero answer is turned into
	// HANDLED.
	if (const char *dot = strchr(word, '.'))
	{
		InputDevice *device = FindDevice(std::string(word, dot).c_str());
		return device && device->HandleCommand(dot + 1, arguments, count) ? HANDLED : NOT_HANDLED;
	}

	static constexpr Word<InputManager> WORDS[] = {
	    {"bind", AtLeast(4),
	     [](auto &input, Arguments in) // device, input, object, word, mask
	     {
		     if (InputDevice *device = input.FindDevice(in.Text(0).c_str()))
			     input.Bind(*device, in.Integer(1), in.Text(2).c_str(), in.Text(3).c_str(), in.Integer(4));
	     }},
	    {"load", Exactly(1), [](auto &input, Arguments in) { input.LoadBindings(in.Text(0).c_str()); }},
	    {"check", ANY, NO_EFFECT},
	    {"create", ANY, NO_EFFECT},
	    {"help", ANY, NO_EFFECT},
	    {"list", ANY, NO_EFFECT},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
