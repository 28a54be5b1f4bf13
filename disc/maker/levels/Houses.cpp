/*
 * Dresses the outside of houses with doors, windows, bands and wear, all placed by rule and by
 * chance. A Facade handles one side: it counts bays and storeys, and its steps share one Wall, on
 * which doors and windows reserve their places and later steps ask whether a place is free. The
 * order of the steps therefore decides what gives way. Chance comes from a counter that each roll
 * advances, so a house looks the same every time, but an added or dropped roll changes what
 * follows on that side. Distant houses get only panes and a roof.
 */
#include "disc/maker/levels/Houses.h"

#include "disc/maker/levels/Surfaces.h"
#include "disc/maker/levels/Walls.h"
#include "disc/maker/pictures/Patterns.h"
#include "engine/foundation/KRMath.h"

#include <algorithm>

namespace levels
{
namespace
{
constexpr float BAY = 2.5f, STOREY = 2.9f;
constexpr float WINDOW_WIDTH = 0.9f, WINDOW_HEIGHT = 1.25f, SILL_HEIGHT = 1.1f;
constexpr float DOOR_WIDTH = 1.24f, DOOR_HEIGHT = 2.26f;
constexpr float NICHE_DEPTH = 0.18f; // less than a wall is thick
constexpr float PLINTH_HEIGHT = 0.62f, DADO_HEIGHT = 0.95f, COURSE_HEIGHT = 3.0f, CORNICE_HEIGHT = 0.24f;
constexpr float SHUTTER_OUT = 0.06f;
constexpr unsigned UPRIGHT_SIDES = Mason::FRONT | Mason::LEFT | Mason::RIGHT;

// One side of a house. What is left to chance depends on where the house stands, not on the line that describes it.
class Facade
{
public:
	// A bay is added once 0.7 of its width is there: a wall of 7 m gives 2.8 + 0.3, so 3 bays, and
	// one of 8 m also 3. A height of 6.4 m gives 2 storeys. Even the smallest wall has one of
	// each, so that GetBayMiddle never divides by 0.
	Facade(const Mason &house, const Solid &solid, Side side)
	    : m_Site(house.GetSite()), m_House(solid), m_Side(side),
	      m_Wall(house.Outside(side, solid.box.size), GetWallOutline(solid, side), solid.finish),
	      m_Trim(m_Site.GetFinish("plain:trim")), m_Shutter{FindSurface("shutter"), solid.style.paint},
	      m_nBays(std::max(1, static_cast<int>(m_Wall.GetWidth() / BAY + 0.3f))),
	      m_nStoreys(std::max(1, static_cast<int>((solid.box.size.z + 0.2f) / STOREY)))
	{
	}

	// Real doors come before the blind one, and that before the windows, which keep clear of it.
	// Wear comes last and takes what room is left.
	void Dress()
	{
		for (const Opening &hole : m_Wall.GetHoles())
			DressHole(hole);
		const std::vector<Side> &faces = m_House.style.faces;
		// The first of the listed faces is the front. An empty list shows no side, and then
		// faces[0] is not read.
		const bool shown = std::ranges::count(faces, m_Side), front = shown && faces[0] == m_Side;
		if (front && std::ranges::none_of(m_Wall.GetHoles(), &Opening::IsDoor))
			AddBlindDoor();
		// A tower has its belfry on all sides, shown or not, and gets no rows of windows.
		if (m_House.style.roof == HouseStyle::Roof::Tower)
			AddBelfry(shown);
		else if (shown)
			AddWindows(front);
		AddBands();
		if (shown)
			AddWear(front);
	}

	void AddDistantWindows()
	{
		for (int storey = 0; storey < m_nStoreys; ++storey)
			for (int bay = 0; bay < m_nBays; ++bay)
				if (Roll() < 0.7f)
					AddDistantPane(GetWindow(bay, storey));
	}

private:
	float Roll()
	{
		// The place counts in tenths of a metre. Multiplying by 4 leaves room for the side: x =
		// 12.5 gives 500 plus the side, so the walls of one house roll differently.
		const KRVECTOR3 &place = m_House.box.low;
		return Chance(static_cast<int>(place.x * 10) * 4 + static_cast<int>(m_Side), static_cast<int>(place.y * 10),
		              ++m_nRolls);
	}

	void AddDistantPane(const Opening &window)
	{
		// Without stars no second roll is made, so the same house has other panes by day than by
		// night.
		const bool lit = m_Site.level.weather.stars && Roll() < 0.5f;
		m_Wall.GetMason().AddFace(window.GetOutline(-0.2f), m_Site.GetFinish(lit ? "plain:glowpane" : "plain:pane"),
		                          lit ? Face::Role::Glow : Face::Role::Thread);
	}

	float GetBayMiddle(int bay) const { return (bay + 0.5f) * m_Wall.GetWidth() / m_nBays; }

	// On the second storey the sill is at 2.9 + 1.1 = 4 m and the top at 5.25.
	Opening GetWindow(int bay, int storey) const
	{
		const float middle = GetBayMiddle(bay), sill = storey * STOREY + SILL_HEIGHT;
		return {middle - WINDOW_WIDTH / 2, sill, middle + WINDOW_WIDTH / 2, sill + WINDOW_HEIGHT};
	}

	// A blind window there would show from outside and not from inside.
	bool HasRoomBehind(const Opening &opening) const
	{
		// In the wall's own measures y leads inwards, so this point lies 1 m behind the wall. Any
		// scene but the house's own counts as a room.
		const KRVECTOR3 behind = m_Wall.GetMason().ToWorld({opening.GetMiddle(), 1, opening.bottom + 0.5f});
		return m_Site.level.FindScene(behind) != m_House.scene;
	}

	void DressHole(const Opening &hole)
	{
		if (hole.IsDoor())
		{
			m_Wall.AddFrame(hole, 0.16f, m_Trim);
			AddStep(hole, hole.bottom);
			return AddDoorLamp(hole);
		}
		AddSillAndLintel(hole);
		AddOpenShutters(hole);
	}

	void AddStep(const Opening &door, float height)
	{
		m_Wall.AddBoard({door.left - 0.2f, 0, door.right + 0.2f, height}, 0.34f, m_Site.GetFinish("plain:stone"),
		                UPRIGHT_SIDES | Mason::TOP);
	}

	void AddDoorLamp(const Opening &door)
	{
		// Left out where less than 0.8 m of wall remains beside the door, so that the lamp does
		// not hang over the corner.
		if (door.right + 0.8f < m_Wall.GetWidth())
			m_Wall.GetMason().AddProp("lamp", {door.right + 0.45f, 0, 2.45f});
	}

	void AddBlindDoor()
	{
		constexpr float THRESHOLD = 0.16f;
		// Begins at a bay left to chance and goes round: of 3 bays, starting at 2, it tries 2, 0
		// and 1. If none is free, the front stays without a door.
		const int first = static_cast<int>(Roll() * m_nBays);
		for (int i = 0; i < m_nBays; ++i)
		{
			const float middle = GetBayMiddle((first + i) % m_nBays);
			const float top = THRESHOLD + DOOR_HEIGHT + (m_House.style.arches ? 0.15f : 0);
			const Opening door = {middle - DOOR_WIDTH / 2, THRESHOLD, middle + DOOR_WIDTH / 2, top};
			if (!m_Wall.IsFree(door, 0.3f) || HasRoomBehind(door))
				continue;
			const bool painted = m_House.style.arches || Roll() < 0.5f;
			const Finish leaf = {FindSurface("wood"), painted ? m_House.style.paint : m_Site.GetColour("leather")};
			// Keeps the windows of the ground floor off the door, as AddWindows asks IsFree later.
			m_Wall.Reserve(door);
			m_Wall.Recess(m_House.style.arches ? door.GetArch() : door.GetOutline(), NICHE_DEPTH, leaf);
			if (m_House.style.arches)
				m_Wall.AddArchStones(door);
			else
				m_Wall.AddFrame(door, 0.14f, m_Trim);
			AddStep(door, THRESHOLD);
			if (Roll() < 0.6f)
				AddDoorLamp(door);
			return;
		}
	}

	void AddWindows(bool front)
	{
		// The middle bay of the front, or -1, which no bay equals. A house of one storey never
		// reaches the storey that would carry it.
		const int balcony = front && m_House.style.balcony ? m_nBays / 2 : -1;
		for (int storey = 0; storey < m_nStoreys; ++storey)
		{
			for (int bay = 0; bay < m_nBays; ++bay)
			{
				const Opening window = GetWindow(bay, storey);
				// Both are rolled before anything is skipped, and the first roll stands before the
				// test for the front, so every window uses up these two whatever becomes of it.
				const bool dropped = Roll() < 0.3f && !front, shut = Roll() < 0.25f;
				if (dropped || !m_Wall.IsFree(window, 0.5f))
					continue;
				if (storey == 1 && bay == balcony)
					AddBalcony(window);
				else
					AddWindow(window, shut || HasRoomBehind(window));
				// The balcony's bay is left out on every storey, not only where the balcony hangs.
				if (storey > 0 && bay != balcony && Roll() < 0.3f)
					m_Wall.GetMason().AddProp("flowers", {window.GetMiddle(), -0.24f, window.bottom - 0.12f});
			}
		}
	}

	void AddWindow(const Opening &window, bool shut)
	{
		m_Wall.Reserve(window);
		AddSillAndLintel(window);
		if (shut)
		{
			const float middle = window.GetMiddle();
			// The two leaves leave out the sides where they meet, which nobody can see.
			m_Wall.AddBoard({window.left, window.bottom, middle, window.top}, 0.04f, m_Shutter,
			                Mason::FRONT | Mason::LEFT);
			m_Wall.AddBoard({middle, window.bottom, window.right, window.top}, 0.04f, m_Shutter,
			                Mason::FRONT | Mason::RIGHT);
			return;
		}
		m_Wall.Recess(window.GetOutline(), NICHE_DEPTH, m_Site.GetFinish("window"));
		AddOpenShutters(window);
		if (m_House.style.lit && Roll() < 0.6f)
			m_Wall.GetMason().AddProp("litpanes", {window.GetMiddle(), NICHE_DEPTH, window.bottom});
	}

	void AddBalcony(Opening door)
	{
		// The window is lowered to a door, from 4 m to 3.12, just clear of the course that ends at
		// 3.11. It is a copy, so the caller's window keeps its sill.
		door.bottom = COURSE_HEIGHT + 0.12f;
		m_Wall.Reserve(door);
		m_Wall.Recess(door.GetOutline(), NICHE_DEPTH, m_Site.GetFinish("window"));
		AddOpenShutters(door);
		m_Wall.GetMason().AddProp("balcony", {door.GetMiddle(), 0, door.bottom});
	}

	void AddSillAndLintel(const Opening &window)
	{
		const float left = window.left - 0.1f, right = window.right + 0.1f;
		m_Wall.AddBoard({left, window.bottom - 0.09f, right, window.bottom}, 0.13f, m_Trim);
		m_Wall.AddBoard({left, window.top, right, window.top + 0.13f}, 0.06f, m_Trim, Mason::FRONT | Mason::BOTTOM);
	}

	void AddOpenShutters(const Opening &window)
	{
		// Each leaf covers half the opening, 0.45 m for a common window, but on wide holes it
		// stops at 0.55.
		const float width = std::min((window.right - window.left) / 2, 0.55f);
		// Undersides are drawn only overhead, where one looks up at them.
		const unsigned sides = UPRIGHT_SIDES | (window.bottom > STOREY ? Mason::BOTTOM : 0u);
		for (float left : {window.left - width, window.right})
			m_Wall.AddBoard({left, window.bottom, left + width, window.top}, SHUTTER_OUT, m_Shutter, sides);
	}

	void AddBelfry(bool shown)
	{
		const float middle = m_Wall.GetWidth() / 2, height = m_House.box.size.z;
		const Finish dark = m_Site.GetFinish("plain:pane");
		// Two arches 0.9 m wide, each 0.25 m from the middle. All heights here are measured down
		// from the tower's top.
		for (float left : {middle - 1.15f, middle + 0.25f})
		{
			const Opening arch = {left, height - 2.9f, left + 0.9f, height - 0.9f};
			m_Wall.Recess(arch.GetArch(), 0.35f, dark);
			m_Wall.AddArchStones(arch);
		}
		m_Wall.AddBand(height - 3.2f, height - 3.0f, 0.12f, m_Trim, Mason::TOP | Mason::BOTTOM);
		m_Wall.AddBand(height - 6.8f, height - 6.65f, 0.08f, m_Trim, Mason::TOP | Mason::BOTTOM);
		if (!shown)
			return;
		m_Wall.GetMason().AddProp("clock", {middle, 0, height - 4.9f});
		// Slits go down every 3.5 m and stop above the door. A tower of 20 m has them at 10.4 and
		// 6.9, for the next would be at 3.4, under the limit of 3.5.
		for (float bottom = height - 9.6f; bottom > COURSE_HEIGHT + 0.5f; bottom -= 3.5f)
			m_Wall.Recess(Upright(middle - 0.28f, bottom, middle + 0.28f, bottom + 1.3f), NICHE_DEPTH, dark);
	}

	void AddBands()
	{
		const float height = m_House.box.size.z;
		if (const std::optional<KRVECTOR3> &dado = m_House.style.dado)
			m_Wall.AddFoot(DADO_HEIGHT, 0.025f, {m_House.finish.surface, *dado});
		else
			m_Wall.AddFoot(PLINTH_HEIGHT, 0.07f, m_Site.GetFinish("stone"));
		if (m_nStoreys > 1)
			m_Wall.AddBand(COURSE_HEIGHT, COURSE_HEIGHT + 0.11f, 0.06f, m_Trim, Mason::TOP | Mason::BOTTOM);
		if (m_House.style.roof != HouseStyle::Roof::Flat)
			m_Wall.AddBand(height - CORNICE_HEIGHT - 0.06f, height - 0.06f, 0.13f, m_Trim, Mason::TOP | Mason::BOTTOM);
	}

	void AddWear(bool front)
	{
		const float width = m_Wall.GetWidth(), height = m_House.box.size.z;
		if (m_House.style.quoins)
			AddQuoins();
		// One patch for every 4 m, as long as more than 2 m are left: a wall of 8 m tries two. The
		// braces fix the order of the two rolls.
		for (float from = 0; from + 2 < width; from += 4)
			AddBareBrick({from + 0.5f + 3 * Roll(), 0, 0.95f + 0.2f * Roll()});

		// Quoins reach up to 0.55 m in from the corner, so the pipe moves inwards to pass them.
		const float pipe = width - (m_House.style.quoins ? 0.75f : 0.3f);
		const Opening place = {pipe, 0, pipe + 0.1f, height - CORNICE_HEIGHT};
		if (front && HasEaves(m_House, m_Side) && m_House.style.roof != HouseStyle::Roof::Tower &&
		    m_Wall.IsFree(place, 0.4f))
			m_Wall.AddBoard(place, 0.16f, m_Site.GetFinish("iron:rust"), UPRIGHT_SIDES);
	}

	// Long and short by turns, and the other way round on the next wall, as if each stone went round the corner
	void AddQuoins()
	{
		constexpr float OUT = 0.05f;
		const float bottom = m_House.style.dado ? 0 : PLINTH_HEIGHT, span = m_House.box.size.z - 0.3f - bottom;
		// Whole stones, stretched to fill the span: 6.4 m above a plinth leaves 5.48, which makes
		// 14 stones of 0.39 m.
		const int count = static_cast<int>(span / 0.38f);
		const float width = m_Wall.GetWidth(), height = span / count;
		for (int i = 0; i < count; ++i)
		{
			const float low = bottom + i * height, high = low + height - 0.025f;
			const float left = i % 2 ? 0.55f : 0.3f, right = 0.85f - left;
			m_Wall.AddBoard({-OUT, low, left, high}, OUT, m_Trim, Mason::FRONT);
			m_Wall.AddBoard({width - right, low, width + OUT, high}, OUT, m_Trim, Mason::FRONT);
		}
	}

	void AddBareBrick(KRVECTOR3 middle)
	{
		constexpr int CORNERS = 7;
		// Rolled before the tests, so a patch that is refused uses up this roll too.
		const float half = 0.3f + 0.2f * Roll();
		if (m_House.finish.surface != FindSurface("plaster") ||
		    !m_Wall.IsFree({middle.x - half, middle.z - 0.3f, middle.x + half, middle.z + 0.3f}, 0.5f))
			return;
		Polygon outline;
		for (int i = 0; i < CORNERS; ++i)
		{
			// The first edge is level, like the bricks.
			const float angle = 2 * PI * (i - 0.5f + (i > 1 ? 0.6f * Roll() - 0.3f : 0)) / CORNERS;
			// Corners 0 and 1 lie at equal angles either side of the lowest point and so at one
			// height. The others stray by at most 0.3 of a step, which keeps them in order round
			// the oval. The face stands 12 mm before the wall, so that the two do not flicker.
			outline.push_back(middle + KRVECTOR3{half * std::sin(angle), -0.012f, -0.28f * std::cos(angle)});
		}
		m_Wall.GetMason().AddFace(outline, m_Site.GetFinish("brick"), Face::Role::Thread);
	}

	Site &m_Site;
	const Solid &m_House;
	Side m_Side;
	// Stands before the counts of bays, which read its width as they are initialised.
	Wall m_Wall;
	Finish m_Trim, m_Shutter;
	int m_nBays, m_nStoreys;
	uint32_t m_nRolls = 0;
};
} // namespace

void AddHouse(Site &site, const Solid &house)
{
	const Mason mason(site, house.scene, house.box.GetFrame());
	for (Side side : SIDES)
		Facade(mason, house, side).Dress();
	AddRoof(mason, house);
	AddRoofTrim(mason, house);
}

void AddPlainHouse(Site &site, const Solid &house)
{
	const Mason mason(site, house.scene, house.box.GetFrame());
	// A Facade is made for every side, listed or not, but only the listed ones get windows.
	for (Side side : SIDES)
		if (Facade facade(mason, house, side); std::ranges::count(house.style.faces, side))
			facade.AddDistantWindows();
	AddRoof(mason, house);
}

} // namespace levels
