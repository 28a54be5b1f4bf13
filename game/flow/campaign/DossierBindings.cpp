#include "game/flow/campaign/Dossier.h"

#include "engine/foundation/KRScan.h"
#include "platform/wii/WiimoteDevice.h"

#include <utility>

namespace
{
constexpr uint32_t PRESS = BINDING_PRESS, HOLD = BINDING_PRESS | BINDING_RELEASE;

struct KeyCommand
{
	const char *word;
	uint32_t mask;
	int32_t usualInput = KeyConfig::NONE; // of the remote
	const char *object = "focus";
};

// In the order of a KeyConfig
constexpr KeyCommand KEY_COMMANDS[KeyConfig::SLOTS] = {
    {"sptg", HOLD, WIIMOTE_C},            // sprint
    {"snea", HOLD},                       // sneak
    {"crtg", HOLD, WIIMOTE_Z},            // crouch
    {"prtg", PRESS},                      // lie down
    {"imll", HOLD},                       // lean left
    {"imlr", HOLD},                       // lean right
    {"imml", HOLD, WIIMOTE_STICK_LEFT},   // walk left
    {"immr", HOLD, WIIMOTE_STICK_RIGHT},  // walk right
    {"immf", HOLD, WIIMOTE_STICK_UP},     // walk forward
    {"immb", PRESS, WIIMOTE_STICK_DOWN},  // walk back; a stick tells of its release whatever the mask
    {"imtn", PRESS, WIIMOTE_1},           // night vision
    {"imac", PRESS, WIIMOTE_A},           // use
    {"ims1", PRESS},                      // choose mate 1
    {"ims2", PRESS},                      // choose mate 2
    {"ims3", PRESS},                      // choose mate 3
    {"imss", PRESS},                      // choose them all
    {"imtf", PRESS, WIIMOTE_LEFT},        // the team follows
    {"imfi", PRESS, WIIMOTE_RIGHT},       // the team fires
    {"imgt", PRESS},                      // go there
    {"imer", PRESS},                      // take the rifle
    {"imel", PRESS},                      // take the launcher
    {"imeg", PRESS},                      // take a grenade
    {"imes", PRESS},                      // take smoke
    {"iear", HOLD},                       // take the other rifle
    {"imap", HOLD, WIIMOTE_B},            // fire; letting go ends a burst and throws a grenade
    {"matt", PRESS},                      // melee
    {"imrl", PRESS},                      // reload
    {"zmcy", PRESS, WIIMOTE_DOWN},        // the next zoom
    {"zmin", HOLD},                       // zoom in
    {"zmot", HOLD},                       // zoom out
    {"ctxt", HOLD, WIIMOTE_MINUS},        // orders
    {"paus", PRESS, WIIMOTE_2, "app"},    // pause
    {"imcr", PRESS, WIIMOTE_UP},          // rate of fire
    {"imco", PRESS},                      // call the corpsman
    {"chal", PRESS},                      // chat with all
    {"chtm", PRESS},                      // chat with the team
    {"stat", PRESS},                      // statistics
    {"wrme", HOLD, WIIMOTE_PLUS},         // weapons
    {"home", HOLD, WIIMOTE_HOME, "app"}}; // the HOME menu

// Null for a key that is not in use, or whose device is not there.
InputDevice *FindDevice(const KeyConfig::Key &key)
{
	const char *name = key.device == KeyConfig::KEYBOARD ? "keyboard" : "mouse";
	InputDevice *device = gInputManager->GetDevice(gInputManager->GetDeviceIndex(name));
	return device && device->HasInput(key.input) ? device : nullptr;
}

std::unique_ptr<Gesture> MakeReloadGesture(uint32_t remote)
{
	auto gesture = std::make_unique<Gesture>();
	gesture->SetCommand(StrFormat("focus.imrl(1.00000, %u)", remote));
	gesture->SetResetThreshold(GT_NONE, GT_ABOVE, 0, 0, 0);
	gesture->Enable(true);
	return gesture;
}

// The player reloads by flicking the remote, or by shaking the nunchuk.
void AddReloadGestures(uint32_t remote)
{
	std::unique_ptr<Gesture> flick = MakeReloadGesture(remote), shake = MakeReloadGesture(remote);
	flick->AddThreshold(GT_ACCELERATION_SPEED, false, GT_ABOVE, 0.2f, 0, 0);
	flick->AddThreshold(GT_VERTICAL, true, GT_BELOW, -0.1f, 0, 0);
	shake->AddThreshold(GT_NUNCHUK_SPEED, false, GT_ABOVE, 0.7f, 0, 0);
	gWiimoteDevice->AddGesture(std::move(flick), remote);
	gWiimoteDevice->AddGesture(std::move(shake), remote);
}
} // namespace

KeyConfig::KeyConfig()
{
	for (size_t slot = 0; slot < SLOTS; ++slot)
		if (KEY_COMMANDS[slot].usualInput != NONE)
			keys[slot] = {REMOTE, KEY_COMMANDS[slot].usualInput};
}

void Dossier::SetDossierBindings()
{
	if (m_pBoundKeys)
		return;
	m_pBoundKeys = std::make_unique<KeyConfig>(m_Data.keyConfig);
	for (size_t slot = 0; slot < KeyConfig::SLOTS; ++slot)
	{
		const KeyCommand &command = KEY_COMMANDS[slot];
		const KeyConfig::Key &key = m_pBoundKeys->keys[slot];
		if (InputDevice *device = FindDevice(key))
			device->BindInput(key.input, gInputManager->CreateBinding(command.object, command.word, command.mask));
	}
	AddReloadGestures(0);
	AddReloadGestures(1);
	gWiimoteDevice->SetInvert(m_Data.invertLook);
}

void Dossier::ReleaseDossierBindings()
{
	if (!m_pBoundKeys)
		return;
	for (size_t slot = 0; slot < KeyConfig::SLOTS; ++slot)
		if (InputDevice *device = FindDevice(m_pBoundKeys->keys[slot]))
			device->UnbindInput(m_pBoundKeys->keys[slot].input, KEY_COMMANDS[slot].object);
	m_pBoundKeys.reset();
	gWiimoteDevice->ReleaseGestures();
	gWiimoteDevice->SetInvert(false);
}
