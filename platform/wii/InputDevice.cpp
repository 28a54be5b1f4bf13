/*
 * Keeps each input's bindings as a chain of indices into gInputManager's table, newest first.
 * BindInput puts one in front; UnbindInput takes one out and gives it back.
 */
#include "platform/wii/InputDevice.h"

#include "platform/wii/InputManager.h"

#include <cassert>

InputDevice::InputDevice(const char *name, uint32_t inputs) : m_sName(name), m_Inputs(inputs, -1) {}

const Binding *InputDevice::GetBinding(int32_t input) const
{
	assert(HasInput(input));
	return gInputManager->GetBinding(m_Inputs[input]);
}

void InputDevice::BindInput(int32_t input, int32_t binding)
{
	if (!gInputManager->GetBinding(binding))
		return; // the table was full
	if (!HasInput(input))
		return gInputManager->ReleaseBinding(binding);
	gInputManager->GetBinding(binding)->next = m_Inputs[input];
	m_Inputs[input] = binding;
}

void InputDevice::UnbindInput(int32_t input, const char *object)
{
	if (!HasInput(input))
		return;
	// Points at the index to rewrite, in m_Inputs or in a binding: removing 3 from the chain 5, 3,
	// -1 sets the next of 5 to -1.
	int32_t *link = &m_Inputs[input];
	while (Binding *binding = gInputManager->GetBinding(*link))
	{
		if (binding->object == object)
		{
			// Unlinked before the release, which resets next.
			const int32_t unlinked = *link;
			*link = binding->next;
			return gInputManager->ReleaseBinding(unlinked);
		}
		link = &binding->next;
	}
}
