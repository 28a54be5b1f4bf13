#include "platform/console/kpad.h"
#include "platform/console/console.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <deque>
#include <functional>
#include <numeric>
#include <span>
#include <utility>

namespace
{

// Everything that a player can press, in one row: keys by scancode, then the buttons of mouse and gamepad.
enum Source : size_t
{
	MOUSE_LEFT = SDL_NUM_SCANCODES,
	MOUSE_MIDDLE,
	MOUSE_RIGHT,
	FIRST_OF_PAD = MOUSE_LEFT + 8,
	LEFT_TRIGGER = FIRST_OF_PAD + 32,
	RIGHT_TRIGGER,
	STICK_UP,
	STICK_DOWN,
	STICK_LEFT,
	STICK_RIGHT,
	SOURCES
};
constexpr size_t PAD = FIRST_OF_PAD;
constexpr size_t SHIFT = PAD + SDL_CONTROLLER_BUTTON_Y;

// No button of the remote: a movement of it
constexpr uint32_t SHAKE = 0x80000000;

constexpr float TRIGGER_PULLED = 0.3f;
constexpr float SHAKING = 0.01f;        // half pictures that a click may move the pointer
constexpr float MENU_STEP = 0.5f;       // of the left stick's way
constexpr float WALK_DEAD_ZONE = 0.25f; // sticks never rest quite in the middle
constexpr float WALK_SECTOR = 0.38f;    // the sine of 22.5 degrees: eight equal sectors
constexpr float AIM_DEAD_ZONE = 0.15f;
constexpr float AIM_COUNTS_PER_SECOND = 3000; // as a mouse's: 180 degrees under the usual options
constexpr float SECOND_POINTER_SPEED = 2;     // half pictures a second
constexpr int64_t LONGEST_READ = 50;          // milliseconds: a stalled frame is no wild turn

struct Control
{
	size_t source;
	uint32_t pointing, aiming; // in menus and in play
	uint32_t shifted = aiming; // in play, while the gamepad's Y is held
};

// In menus KPADOne does nothing, but some wait for any button.
constexpr Control CONTROLS[] = {
    {MOUSE_LEFT, KPADA, KPADB},
    {MOUSE_RIGHT, KPADB, KPADDown},
    {MOUSE_MIDDLE, 0, KPADGoThere},

    {SDL_SCANCODE_RETURN, KPADA, KPADA},
    {SDL_SCANCODE_KP_ENTER, KPADA, KPADA},
    {SDL_SCANCODE_F, 0, KPADA},
    {SDL_SCANCODE_SPACE, KPADA, KPADMinus},
    {SDL_SCANCODE_TAB, KPADDown, KPADPlus},
    {SDL_SCANCODE_BACKSPACE, KPADB, 0},
    {SDL_SCANCODE_ESCAPE, KPADB, KPADTwo},
    {SDL_SCANCODE_P, KPADTwo, KPADTwo},
    {SDL_SCANCODE_HOME, KPADHome, KPADHome},
    {SDL_SCANCODE_F10, KPADHome, KPADHome},
    {SDL_SCANCODE_W, KPADUp, 0},
    {SDL_SCANCODE_S, KPADDown, 0},
    {SDL_SCANCODE_A, KPADLeft, 0},
    {SDL_SCANCODE_D, KPADRight, 0},
    {SDL_SCANCODE_UP, KPADUp, KPADUp},
    {SDL_SCANCODE_DOWN, KPADDown, KPADDown},
    {SDL_SCANCODE_LEFT, KPADLeft, KPADLeft},
    {SDL_SCANCODE_RIGHT, KPADRight, KPADRight},
    {SDL_SCANCODE_LSHIFT, 0, KPADC},
    {SDL_SCANCODE_LCTRL, 0, KPADZ},
    {SDL_SCANCODE_C, 0, KPADZ},
    {SDL_SCANCODE_R, 0, SHAKE},
    {SDL_SCANCODE_B, 0, KPADUp},
    {SDL_SCANCODE_T, 0, KPADLeft},
    {SDL_SCANCODE_H, 0, KPADRight},
    {SDL_SCANCODE_N, 0, KPADOne},
    {SDL_SCANCODE_Q, 0, KPADLeanLeft},
    {SDL_SCANCODE_E, 0, KPADLeanRight},
    {SDL_SCANCODE_Z, 0, KPADLieDown},
    {SDL_SCANCODE_X, 0, KPADSneak},
    {SDL_SCANCODE_V, 0, KPADMelee},
    {SDL_SCANCODE_G, 0, KPADGoThere},
    {SDL_SCANCODE_1, 0, KPADRifle},
    {SDL_SCANCODE_2, 0, KPADOtherRifle},
    {SDL_SCANCODE_3, 0, KPADLauncher},
    {SDL_SCANCODE_4, 0, KPADFrag},
    {SDL_SCANCODE_5, 0, KPADSmoke},
    {SDL_SCANCODE_F2, 0, KPADMate1},
    {SDL_SCANCODE_F3, 0, KPADMate2},
    {SDL_SCANCODE_F4, 0, KPADMate3},
    {SDL_SCANCODE_F5, 0, KPADAllMates},

    {PAD + SDL_CONTROLLER_BUTTON_A, KPADA, KPADA, KPADGoThere},
    {PAD + SDL_CONTROLLER_BUTTON_B, KPADB, KPADZ, KPADSneak},
    {PAD + SDL_CONTROLLER_BUTTON_X, KPADOne, SHAKE},
    {PAD + SDL_CONTROLLER_BUTTON_Y, KPADOne, 0},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_UP, KPADUp, KPADUp, KPADMate2},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_DOWN, KPADDown, KPADOne, KPADAllMates},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_LEFT, KPADLeft, KPADLeft, KPADMate1},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_RIGHT, KPADRight, KPADRight, KPADMate3},
    {PAD + SDL_CONTROLLER_BUTTON_LEFTSTICK, KPADOne, KPADC},
    {PAD + SDL_CONTROLLER_BUTTON_RIGHTSTICK, KPADOne, KPADMelee},
    {PAD + SDL_CONTROLLER_BUTTON_LEFTSHOULDER, KPADMinus, KPADMinus, KPADLeanLeft},
    {PAD + SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, KPADPlus, KPADPlus, KPADLeanRight},
    {PAD + SDL_CONTROLLER_BUTTON_START, KPADTwo, KPADTwo},
    {PAD + SDL_CONTROLLER_BUTTON_BACK, KPADHome, KPADHome},
    {PAD + SDL_CONTROLLER_BUTTON_GUIDE, KPADHome, KPADHome},
    {LEFT_TRIGGER, KPADOne, KPADDown},
    {RIGHT_TRIGGER, KPADOne, KPADB},
    {STICK_UP, KPADUp, 0},
    {STICK_DOWN, KPADDown, 0},
    {STICK_LEFT, KPADLeft, 0},
    {STICK_RIGHT, KPADRight, 0},
};

constexpr Control SECOND_CONTROLS[] = {
    {PAD + SDL_CONTROLLER_BUTTON_A, KPADA, KPADA},          {RIGHT_TRIGGER, KPADB, KPADB},
    {PAD + SDL_CONTROLLER_BUTTON_DPAD_UP, KPADUp, KPADUp},  {PAD + SDL_CONTROLLER_BUTTON_X, 0, SHAKE},
    {PAD + SDL_CONTROLLER_BUTTON_BACK, KPADHome, KPADHome},
};

using Sources = std::bitset<SOURCES>;

struct Stick
{
	float x, y; // y down
};

// One player's buttons, as the remote tells them: one change at a time.
class Hands
{
public:
	explicit Hands(std::span<const Control> controls) : m_Controls(controls) {}

	void Take(const Sources &down, bool aiming);
	void Tap(uint32_t button); // unless a change of it is waiting
	void Tell(KPADStatus &sample);
	bool IsHolding() const { return m_nHeld || !m_Changes.empty(); }
	float TakeSeconds(); // of real time, since the last call

private:
	struct Change
	{
		uint32_t button;
		bool fromKeys;
	};

	uint32_t GetButtons() const { return std::accumulate(m_Meanings.begin(), m_Meanings.end(), 0u, std::bit_or()); }

	std::span<const Control> m_Controls;
	Sources m_Down;
	std::array<uint32_t, std::size(CONTROLS)> m_Meanings{}; // of what is down, since it was pressed
	std::deque<Change> m_Changes;                           // that were not told yet
	uint32_t m_nHeld = 0;                                   // as it was told
	int64_t m_tRead = 0;
};

// What is down keeps its meaning until it is let go: the click that leaves a menu is no shot, and the thumb may leave
// the shift while its soldier leans.
void Hands::Take(const Sources &down, bool aiming)
{
	for (size_t i = 0; i < m_Controls.size(); i++)
	{
		const Control &control = m_Controls[i];
		if (down[control.source] == m_Down[control.source])
			continue;
		const uint32_t before = GetButtons();
		const uint32_t meaning = !aiming ? control.pointing : down[SHIFT] ? control.shifted : control.aiming;
		m_Meanings[i] = down[control.source] ? meaning : 0;
		const bool fromKeys = control.source != MOUSE_LEFT && control.source != MOUSE_RIGHT;
		if (const uint32_t changed = (before ^ GetButtons()) & ~SHAKE)
			m_Changes.push_back({changed, fromKeys});
	}
	m_Down = down;
}

void Hands::Tap(uint32_t button)
{
	const auto isOfButton = [button](const Change &change) { return change.button == button; };
	if (!(m_nHeld & button) && std::none_of(m_Changes.begin(), m_Changes.end(), isOfButton))
		m_Changes.insert(m_Changes.end(), 2, {button, true});
}

void Hands::Tell(KPADStatus &sample)
{
	if (!m_Changes.empty())
	{
		const Change change = m_Changes.front();
		m_Changes.pop_front();
		(m_nHeld & change.button ? sample.released : sample.pressed) = change.button;
		m_nHeld ^= change.button;
		sample.fromKeys = change.fromKeys;
	}
	sample.held = m_nHeld;
	sample.stickAccelerationSpeed = GetButtons() & SHAKE ? 1 : 0;
}

float Hands::TakeSeconds()
{
	const int64_t now = ConsoleClock::Now();
	return float(std::min(now - std::exchange(m_tRead, now), LONGEST_READ)) / 1000;
}

struct FedRead
{
	std::vector<KPADStatus> samples;
	int32_t status;
};

bool isAiming = false, isSecondAiming = false;
bool usesGamepad = false;
bool isAway = false; // the first player; whoever presses something is back
Hands first(CONTROLS), second(SECOND_CONTROLS);
Stick secondPointer = {};
std::deque<FedRead> fed[2];

Stick GetLeftStick(const ConsoleGamepad &gamepad)
{
	return {gamepad.axes[SDL_CONTROLLER_AXIS_LEFTX], gamepad.axes[SDL_CONTROLLER_AXIS_LEFTY]};
}

Stick GetRightStick(const ConsoleGamepad &gamepad)
{
	return {gamepad.axes[SDL_CONTROLLER_AXIS_RIGHTX], gamepad.axes[SDL_CONTROLLER_AXIS_RIGHTY]};
}

// A round dead zone, and the rest squared: fine near the middle, quick at the rim.
Stick ShapeForAiming(Stick stick)
{
	const float length = std::hypot(stick.x, stick.y);
	if (length <= AIM_DEAD_ZONE)
		return {};
	const float share = std::min((length - AIM_DEAD_ZONE) / (1 - AIM_DEAD_ZONE), 1.0f);
	return {stick.x / length * share * share, stick.y / length * share * share};
}

// Walking is on or off: -1, 0 or 1 each way.
Stick ShapeForWalking(Stick stick)
{
	const float length = std::hypot(stick.x, stick.y);
	const auto shape = [length](float part)
	{ return length < WALK_DEAD_ZONE || std::abs(part) < WALK_SECTOR * length ? 0 : std::copysign(1.0f, part); };
	return {shape(stick.x), shape(stick.y)};
}

Sources ReadSources(const ConsoleGamepad &gamepad)
{
	Sources down = Sources(gamepad.buttons) << PAD;
	down[LEFT_TRIGGER] = gamepad.axes[SDL_CONTROLLER_AXIS_TRIGGERLEFT] > TRIGGER_PULLED;
	down[RIGHT_TRIGGER] = gamepad.axes[SDL_CONTROLLER_AXIS_TRIGGERRIGHT] > TRIGGER_PULLED;
	const Stick stick = GetLeftStick(gamepad);
	down[STICK_UP] = stick.y < -MENU_STEP;
	down[STICK_DOWN] = stick.y > MENU_STEP;
	down[STICK_LEFT] = stick.x < -MENU_STEP;
	down[STICK_RIGHT] = stick.x > MENU_STEP;
	return down;
}

Sources ReadSources(const ConsoleInput &input)
{
	Sources down = ReadSources(input.gamepad) | Sources(input.mouseButtons) << MOUSE_LEFT;
	for (size_t i = 0; i < SDL_NUM_SCANCODES; i++)
		down[i] = input.keys[i];
	return down;
}

KPADStatus ReadFirstPlayer()
{
	const ConsoleInput input = ConsoleReadInput();
	const float seconds = first.TakeSeconds();
	const Sources down = ReadSources(input);
	if (down.any())
		usesGamepad = (down >> FIRST_OF_PAD).any();
	isAway = input.isThere ? !*input.isThere : isAway && down.none();
	if (isAway && isAiming) // perhaps since a film, and play has only begun
		first.Tap(KPADTwo); // which pauses, before what goes up with him gives an order
	first.Take(down, isAiming);

	KPADStatus sample;
	first.Tell(sample);
	sample.wheel = input.wheel;
	if (!isAiming)
	{
		sample.x = input.mouseX;
		sample.y = input.mouseY;
		return sample;
	}

	const auto direction = [&](SDL_Scancode less, SDL_Scancode more, float stick)
	{ return std::clamp(float(input.keys[more]) - float(input.keys[less]) + stick, -1.0f, 1.0f); };
	const Stick walk = ShapeForWalking(GetLeftStick(input.gamepad));
	sample.stickX = direction(SDL_SCANCODE_A, SDL_SCANCODE_D, walk.x);
	sample.stickY = direction(SDL_SCANCODE_S, SDL_SCANCODE_W, -walk.y);
	const Stick turn = ShapeForAiming(GetRightStick(input.gamepad));
	sample.mouseX = input.mouseMovedX + turn.x * AIM_COUNTS_PER_SECOND * seconds;
	sample.mouseY = input.mouseMovedY + turn.y * AIM_COUNTS_PER_SECOND * seconds;
	return sample;
}

// He neither walks nor turns: either stick moves his pointer, which stays where it is left.
KPADStatus ReadSecondPlayer(const ConsoleGamepad &gamepad)
{
	const float seconds = second.TakeSeconds(), way = isSecondAiming ? SECOND_POINTER_SPEED * seconds : 0;
	const Stick left = ShapeForAiming(GetLeftStick(gamepad)), right = ShapeForAiming(GetRightStick(gamepad));
	const auto move = [way](float place, float push)
	{ return std::clamp(place + std::clamp(push, -1.0f, 1.0f) * way, -1.0f, 1.0f); };
	secondPointer = {move(secondPointer.x, left.x + right.x), move(secondPointer.y, left.y + right.y)};

	KPADStatus sample;
	second.Take(ReadSources(gamepad), isAiming);
	second.Tell(sample);
	sample.accelerationSpeed = sample.stickAccelerationSpeed; // he has no nunchuk to shake
	sample.x = secondPointer.x;
	sample.y = secondPointer.y;
	return sample;
}

} // namespace

void KPADReset()
{
	KPADSetAiming(false);
	isSecondAiming = false;
	first = Hands(CONTROLS);
	second = Hands(SECOND_CONTROLS);
	secondPointer = {};
	usesGamepad = isAway = false;
	for (auto &reads : fed)
		reads.clear();
}

char KPADGetKeyLabel(char key)
{
	if (key < 'A' || key > 'Z')
		return key;
	const SDL_Keycode label = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(SDL_SCANCODE_A + key - 'A'));
	return label >= 'a' && label <= 'z' ? static_cast<char>(label - 'a' + 'A') : key;
}

bool KPADHasMoved(float fromX, float fromY, float x, float y)
{
	return std::hypot(x - fromX, y - fromY) > SHAKING;
}

bool KPADUsesGamepad()
{
	return usesGamepad;
}

void KPADSetAiming(bool aiming)
{
	if (std::exchange(isAiming, aiming) != aiming)
		ConsoleHoldMouse(aiming);
}

void KPADSetSecondAiming(bool aiming)
{
	isSecondAiming = aiming;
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

	*status = 0;
	if (channel == 0)
		samples[0] = ReadFirstPlayer();
	else if (const std::optional<ConsoleGamepad> gamepad = ConsoleReadSecondGamepad(); gamepad || second.IsHolding())
		samples[0] = ReadSecondPlayer(gamepad.value_or(ConsoleGamepad())); // pulled out, it first lets go of everything
	else
	{
		secondPointer = {};
		*status = -2;
	}
	return *status == 0;
}

void KPADFeed(uint32_t channel, std::vector<KPADStatus> samples, int32_t status)
{
	fed[channel].push_back({std::move(samples), status});
}
