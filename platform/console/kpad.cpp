#include "platform/console/kpad.h"
#include "platform/console/console.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <deque>
#include <functional>
#include <iterator>
#include <numeric>
#include <utility>

namespace
{

// Everything that the player can press, in one row: keys by scancode, then the buttons of mouse and gamepad.
constexpr size_t MOUSE = SDL_NUM_SCANCODES, PAD = MOUSE + 8, LEFT_TRIGGER = PAD + 32, RIGHT_TRIGGER = LEFT_TRIGGER + 1,
                 SOURCES = RIGHT_TRIGGER + 1;
constexpr size_t MOUSE_LEFT = MOUSE, MOUSE_RIGHT = MOUSE + 2;

// No button of the remote: a movement of the nunchuk
constexpr uint32_t SHAKE = 0x80000000;

struct Control
{
	size_t source;
	uint32_t pointing, aiming; // in menus and in play
};

constexpr Control CONTROLS[] = {
    {MOUSE_LEFT, KPADA, KPADB},
    {MOUSE_RIGHT, KPADB, KPADDown},
    {SDL_SCANCODE_RETURN, KPADA, KPADA},
    {SDL_SCANCODE_KP_ENTER, KPADA, KPADA},
    {SDL_SCANCODE_SPACE, KPADA, KPADA},
    {SDL_SCANCODE_E, KPADA, KPADA},
    {SDL_SCANCODE_BACKSPACE, KPADB, 0},
    {SDL_SCANCODE_ESCAPE, KPADB, KPADTwo},
    {SDL_SCANCODE_P, KPADTwo, KPADTwo},
    {SDL_SCANCODE_UP, KPADUp, KPADUp},
    {SDL_SCANCODE_DOWN, KPADDown, KPADDown},
    {SDL_SCANCODE_LEFT, KPADLeft, KPADLeft},
    {SDL_SCANCODE_RIGHT, KPADRight, KPADRight},
    {SDL_SCANCODE_LSHIFT, KPADC, KPADC},
    {SDL_SCANCODE_LCTRL, KPADZ, KPADZ},
    {SDL_SCANCODE_C, KPADZ, KPADZ},
    {SDL_SCANCODE_R, SHAKE, SHAKE},
    {SDL_SCANCODE_Q, KPADMinus, KPADMinus},
    {SDL_SCANCODE_TAB, KPADDown, KPADPlus},
    {SDL_SCANCODE_N, KPADOne, KPADOne},
    {SDL_SCANCODE_HOME, KPADHome, KPADHome},
    {SDL_SCANCODE_F10, KPADHome, KPADHome},

    {PAD + SDL_CONTROLLER_BUTTON_A, KPADA, KPADA},
    {PAD + SDL_CONTROLLER_BUTTON_B, KPADB, KPADZ},
    {PAD + SDL_CONTROLLER_BUTTON_X, SHAKE, SHAKE},
    {PAD + SDL_CONTROLLER_BUTTON_Y, KPADOne, KPADOne},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_UP, KPADUp, KPADUp},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_DOWN, KPADDown, KPADDown},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_LEFT, KPADLeft, KPADLeft},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_RIGHT, KPADRight, KPADRight},
    {PAD + SDL_CONTROLLER_BUTTON_LEFTSTICK, KPADC, KPADC},
    {PAD + SDL_CONTROLLER_BUTTON_LEFTSHOULDER, KPADMinus, KPADMinus},
    {PAD + SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, KPADPlus, KPADPlus},
    {LEFT_TRIGGER, 0, KPADDown},
    {RIGHT_TRIGGER, 0, KPADB},
    {PAD + SDL_CONTROLLER_BUTTON_START, KPADTwo, KPADTwo},
    {PAD + SDL_CONTROLLER_BUTTON_BACK, KPADHome, KPADHome},
    {PAD + SDL_CONTROLLER_BUTTON_GUIDE, KPADHome, KPADHome},
};

struct Change
{
	uint32_t button;
	bool fromKeys;
};

// The player's hands on mouse, keys and gamepad
struct Player
{
	bool aiming = false;
	std::bitset<SOURCES> down;
	std::array<uint32_t, std::size(CONTROLS)> meanings{}; // of what is down, since it was pressed
	std::deque<Change> changes;                           // that were not told yet
	uint32_t held = 0;                                    // as it was told
} player;

struct FedRead
{
	std::vector<KPADStatus> samples;
	int32_t status;
};
std::deque<FedRead> fed[2];

std::bitset<SOURCES> ReadSources(const ConsoleInput &input)
{
	std::bitset<SOURCES> down;
	for (size_t i = 0; i < SDL_NUM_SCANCODES; i++)
		down[i] = input.keys[i];
	down |= std::bitset<SOURCES>(input.mouseButtons) << MOUSE;
	down |= std::bitset<SOURCES>(input.gamepadButtons) << PAD;
	down[LEFT_TRIGGER] = input.gamepadAxes[SDL_CONTROLLER_AXIS_TRIGGERLEFT] > 0.3f;
	down[RIGHT_TRIGGER] = input.gamepadAxes[SDL_CONTROLLER_AXIS_TRIGGERRIGHT] > 0.3f;
	return down;
}

uint32_t GetButtons()
{
	return std::accumulate(player.meanings.begin(), player.meanings.end(), 0u, std::bit_or());
}

// What is down keeps its meaning until it is let go: the click that leaves a menu is no shot.
void NoteChanges(const std::bitset<SOURCES> &down)
{
	for (size_t i = 0; i < std::size(CONTROLS); i++)
	{
		const Control &control = CONTROLS[i];
		if (down[control.source] == player.down[control.source])
			continue;
		const uint32_t before = GetButtons();
		player.meanings[i] = !down[control.source] ? 0 : player.aiming ? control.aiming : control.pointing;
		const bool fromKeys = control.source != MOUSE_LEFT && control.source != MOUSE_RIGHT;
		if (const uint32_t changed = (before ^ GetButtons()) & ~SHAKE)
			player.changes.push_back({changed, fromKeys});
	}
	player.down = down;
}

void TellNextChange(KPADStatus &sample)
{
	if (!player.changes.empty())
	{
		const Change change = player.changes.front();
		player.changes.pop_front();
		(player.held & change.button ? sample.released : sample.pressed) = change.button;
		player.held ^= change.button;
		sample.fromKeys = change.fromKeys;
	}
	sample.held = player.held;
}

// Sticks never rest quite in the middle.
float ReadStick(float axis)
{
	return std::abs(axis) < 0.2f ? 0 : axis;
}

float ReadDirection(const ConsoleInput &input, SDL_Scancode less, SDL_Scancode more, float stick)
{
	const float keys = float(input.keys[more]) - float(input.keys[less]);
	return std::clamp(keys + ReadStick(stick), -1.0f, 1.0f);
}

KPADStatus ReadPlayer()
{
	const ConsoleInput input = ConsoleReadInput();
	const float *axes = input.gamepadAxes;
	KPADStatus sample;
	NoteChanges(ReadSources(input));
	TellNextChange(sample);
	sample.stickAccelerationSpeed = GetButtons() & SHAKE ? 1 : 0;
	sample.stickX = ReadDirection(input, SDL_SCANCODE_A, SDL_SCANCODE_D, axes[SDL_CONTROLLER_AXIS_LEFTX]);
	sample.stickY = ReadDirection(input, SDL_SCANCODE_S, SDL_SCANCODE_W, -axes[SDL_CONTROLLER_AXIS_LEFTY]);
	sample.wheel = input.wheel;
	sample.x = player.aiming ? ReadStick(axes[SDL_CONTROLLER_AXIS_RIGHTX]) : input.mouseX;
	sample.y = player.aiming ? ReadStick(axes[SDL_CONTROLLER_AXIS_RIGHTY]) : input.mouseY;
	sample.mouseX = player.aiming ? input.mouseMovedX : 0;
	sample.mouseY = player.aiming ? input.mouseMovedY : 0;
	return sample;
}

} // namespace

void KPADReset()
{
	KPADSetAiming(false);
	player = {};
	for (auto &reads : fed)
		reads.clear();
}

void KPADSetAiming(bool aiming)
{
	if (std::exchange(player.aiming, aiming) != aiming)
		ConsoleHoldMouse(aiming);
}

uint32_t KPADReadEx(uint32_t channel, KPADStatus *samples, uint32_t most, int32_t *status)
{
	if (!fed[channel].empty())
	{
		const FedRead read = std::move(fed[channel].front());
		fed[channel].pop_front();
		*status = read.status;
		const size_t count = std::min<size_t>(read.samples.size(), most);
		std::copy_n(read.samples.begin(), count, samples);
		return uint32_t(count);
	}
	*status = channel == 0 ? 0 : -2;
	if (channel != 0)
		return 0;
	samples[0] = ReadPlayer();
	return 1;
}

void KPADFeed(uint32_t channel, std::vector<KPADStatus> samples, int32_t status)
{
	fed[channel].push_back({std::move(samples), status});
}
