/*
 * Draws the pages shown before the first menu and writes them to the disc as textures: two pages
 * for each of six languages, one legal page with the same notice in all of them, and two logos.
 * MakeStartPages drives a PageWriter, which lays out text and has the Draw functions put a
 * pictogram beside or above it. Shapes are given as functions that return a distance, negative
 * inside and positive outside, so min joins two shapes, max keeps what they share and adding a
 * number shrinks them. Later shapes cover earlier ones, so the order of calls is part of each
 * drawing.
 */
#include "disc/maker/DiscMaker.h"
#include "disc/maker/pictures/Lettering.h"
#include "disc/maker/pictures/Picture.h"
#include "disc/maker/pictures/Shapes.h"
#include "disc/maker/pictures/TextureFile.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <utility>

// What the player sees before the first menu: two pages of friendly advice, the legal page and two companies' logos.
// All are 4:3. The game fills a wide screen's sides with the same white, black or blue.

namespace
{
// All positions and text sizes below are texels of this page, with y growing downwards.
constexpr int PAGE_WIDTH = 1024, PAGE_HEIGHT = 768;
constexpr float PAGE_MARGIN = 96;

constexpr KRCOLORVALUE WHITE{1, 1, 1, 1}, BLACK{0, 0, 0, 1};
constexpr KRCOLORVALUE INK{0.13f, 0.17f, 0.18f, 1}, QUIET_INK{0.42f, 0.47f, 0.46f, 1};

struct Language
{
	// Goes into a texture's name, as in strapA_German, so it is no text to translate.
	const char *name; // the end of the pictures' names
	// The advice is matched with the signs in WriteAdvice by its index: rest with the clock, the
	// bright room with the lamp, stopping with the pause sign. A translation must keep this order.
	const char *care, *advice[3];
	// Devices, uses and the signs in WriteControls share an index too: mouse, keys, gamepad.
	const char *control, *devices[3], *uses[3];
	const char *next;
	const char *madeUp; // for the legal page
};

// The first entry is special: WriteLegalPage sets it larger and brighter than the rest. A further
// language adds two textures and one more paragraph to the legal page, which has to find room
// there.
constexpr Language LANGUAGES[] = {
    {"English",
     "Look after yourself",
     {"Rest for ten minutes in every hour. Stand up, and look out of a window.",
      "Play in a bright room, and keep some distance from the screen.", "Stop when you feel tired, dizzy or unwell."},
     "Three ways to play",
     {"Mouse", "Keys", "Gamepad"},
     {"Point at something and press the left button. The right one goes back.",
      "Choose with the arrow keys and press Return. Escape goes back.",
      "Choose with the direction buttons and press A. B goes back."},
     "Press any button to go on.",
     "Everybody and everything in this game is made up: people, armies, companies, places and events. Any "
     "resemblance to real ones is coincidental."},
    {"German",
     "Achte auf dich",
     {"Mach jede Stunde zehn Minuten Pause. Steh auf und schau aus dem Fenster.",
      "Spiel in einem hellen Raum und halte Abstand zum Bildschirm.",
      "Hör auf, wenn du müde wirst oder dich unwohl fühlst."},
     "Drei Arten zu spielen",
     {"Maus", "Tastatur", "Gamepad"},
     {"Zeig auf etwas und drück die linke Taste. Die rechte führt zurück.",
      "Wähl mit den Pfeiltasten und drück die Eingabetaste. Escape führt zurück.",
      "Wähl mit dem Steuerkreuz und drück A. B führt zurück."},
     "Weiter mit einer beliebigen Taste.",
     "Alles in diesem Spiel ist erfunden: Personen, Armeen, Firmen, Orte und Ereignisse. Jede Ähnlichkeit mit der "
     "Wirklichkeit ist Zufall."},
    {"French",
     "Prenez soin de vous",
     {"Faites dix minutes de pause toutes les heures. Levez-vous et regardez par la fenêtre.",
      "Jouez dans une pièce bien éclairée, à bonne distance de l’écran.",
      "Arrêtez-vous si vous êtes fatigué ou si vous ne vous sentez pas bien."},
     "Trois façons de jouer",
     {"Souris", "Clavier", "Manette"},
     {"Visez un élément et cliquez avec le bouton gauche. Le bouton droit permet de revenir.",
      "Choisissez avec les flèches et appuyez sur Entrée. Échap permet de revenir.",
      "Choisissez avec la croix directionnelle et appuyez sur A. B permet de revenir."},
     "Appuyez sur un bouton pour continuer.",
     "Tout dans ce jeu est inventé : personnes, armées, sociétés, lieux et événements. Toute ressemblance avec la "
     "réalité serait fortuite."},
    {"Spanish",
     "Cuídate",
     {"Descansa diez minutos cada hora. Levántate y mira por la ventana.",
      "Juega en una habitación bien iluminada y a cierta distancia de la pantalla.",
      "Deja de jugar si te sientes cansado, mareado o indispuesto."},
     "Tres formas de jugar",
     {"Ratón", "Teclado", "Mando"},
     {"Apunta a algo y pulsa el botón izquierdo. El derecho sirve para volver.",
      "Elige con las flechas y pulsa Intro. Escape sirve para volver.",
      "Elige con la cruceta y pulsa A. B sirve para volver."},
     "Pulsa cualquier botón para continuar.",
     "Todo en este juego es inventado: personas, ejércitos, empresas, lugares y sucesos. Cualquier parecido con la "
     "realidad es casualidad."},
    {"Italian",
     "Abbi cura di te",
     {"Riposati dieci minuti ogni ora. Alzati e guarda fuori dalla finestra.",
      "Gioca in una stanza ben illuminata e a una certa distanza dallo schermo.",
      "Smetti di giocare se ti senti stanco o poco bene."},
     "Tre modi di giocare",
     {"Mouse", "Tastiera", "Controller"},
     {"Punta un elemento e premi il pulsante sinistro. Il destro torna indietro.",
      "Scegli con le frecce e premi Invio. Esc torna indietro.",
      "Scegli con la croce direzionale e premi A. B torna indietro."},
     "Premi un pulsante qualsiasi per continuare.",
     "Tutto in questo gioco è inventato: persone, eserciti, aziende, luoghi ed eventi. Ogni somiglianza con la realtà "
     "è casuale."},
    {"Dutch",
     "Zorg goed voor jezelf",
     {"Neem elk uur tien minuten pauze. Sta op en kijk uit het raam.",
      "Speel in een goed verlichte kamer en houd afstand tot het scherm.",
      "Stop als je moe of duizelig wordt of je niet lekker voelt."},
     "Drie manieren om te spelen",
     {"Muis", "Toetsen", "Controller"},
     {"Wijs iets aan en druk op de linkerknop. Met de rechterknop ga je terug.",
      "Kies met de pijltjestoetsen en druk op Enter. Met Escape ga je terug.",
      "Kies met de richtingsknoppen en druk op A. Met B ga je terug."},
     "Druk op een knop om verder te gaan.",
     "Alles in dit spel is verzonnen: personen, legers, bedrijven, plaatsen en gebeurtenissen. Elke gelijkenis met de "
     "werkelijkheid berust op toeval."},
};

// Signs. Each is drawn around a point, from dark lines on a sand-coloured ground.
class Sign
{
public:
	// Keeps a reference to the page, so a Sign handed over by value still draws on the same
	// picture.
	Sign(Picture &picture, float x, float y) : m_Picture(picture), m_fX(x), m_fY(y) {}

	// Moves the shape to the sign's place: the shape gets coordinates relative to the centre, so
	// signs are written around 0, 0 and can stand anywhere on a page.
	template <typename Shape>
	void Add(const KRCOLORVALUE &colour, const Shape &shape)
	{
		// Limits the drawing to a square around the centre. A larger sign would be cut off there.
		constexpr float REACH = 130; // no sign is larger
		Draw(m_Picture, m_fX - REACH, m_fY - REACH, m_fX + REACH, m_fY + REACH, colour,
		     [&](float x, float y) { return shape(x - m_fX, y - m_fY); });
	}
	// Width and height are whole, as for a line's width, while RoundedBox takes halves.
	void AddBox(const KRCOLORVALUE &colour, float x, float y, float width, float height, float radius)
	{
		Add(colour, [&](float px, float py) { return RoundedBox(px - x, py - y, width / 2, height / 2, radius); });
	}
	void AddLine(float fromX, float fromY, float toX, float toY, float width = 6)
	{
		Add(INK, [&](float x, float y) { return Line(x, y, fromX, fromY, toX, toY, width); });
	}
	void AddDisc(const KRCOLORVALUE &colour, float x, float y, float radius)
	{
		Add(colour, [&](float px, float py) { return std::hypot(px - x, py - y) - radius; });
	}

private:
	Picture &m_Picture;
	float m_fX, m_fY;
};

void DrawClock(Sign sign)
{
	sign.AddDisc(SAND, 0, 0, 44);
	// A ring: the distance from a circle of radius 24, less 3, is negative between 21 and 27.
	sign.Add(INK, [](float x, float y) { return std::abs(std::hypot(x, y) - 24) - 3; });
	sign.AddLine(0, 0, 0, -14, 5);
	sign.AddLine(0, 0, 10, 5, 5);
}

void DrawLamp(Sign sign)
{
	sign.AddDisc(SAND, 0, 0, 44);
	sign.AddDisc(INK, 0, 0, 10);
	for (int i = 0; i < 8; ++i)
	{
		// The factor is a quarter of pi, which spreads eight rays evenly. They begin at 18, clear
		// of the disc of radius 10.
		const float x = std::cos(0.7853982f * static_cast<float>(i)), y = std::sin(0.7853982f * static_cast<float>(i));
		sign.AddLine(18 * x, 18 * y, 26 * x, 26 * y, 5);
	}
}

void DrawPause(Sign sign)
{
	sign.AddDisc(SAND, 0, 0, 44);
	sign.AddBox(INK, -10, 0, 9, 36, 2);
	sign.AddBox(INK, 10, 0, 9, 36, 2);
}

void DrawMouse(Sign sign)
{
	sign.AddBox(INK, 0, 0, 92, 140, 46);
	// Six smaller than the ink on all sides ((92 - 80) / 2), which leaves an outline as thick as
	// the lines below.
	sign.AddBox(WHITE, 0, 0, 80, 128, 40);
	// The largest of three distances keeps what lies in all three shapes: the white body, left of
	// x = -3 and above y = -12. This marks the left button.
	sign.Add(SAND, [](float x, float y) { return std::max({RoundedBox(x, y, 40, 64, 40), x + 3, y + 12}); });
	// These two lines run along the marked button's straight edges and cover them, so they must
	// come after it.
	sign.AddLine(0, -60, 0, -14);
	sign.AddLine(-38, -12, 38, -12);
}

void DrawKeys(Sign sign)
{
	constexpr float STEP = 58;
	const struct
	{
		// The key's centre, and the direction of its arrow as a unit vector. Neighbours are 58
		// apart and 52 wide, so a gap of 6 remains.
		float x, y, arrowX, arrowY;
	} keys[] = {{0, -STEP / 2, 0, -1}, {-STEP, STEP / 2, -1, 0}, {0, STEP / 2, 0, 1}, {STEP, STEP / 2, 1, 0}};
	for (const auto &key : keys)
	{
		sign.AddBox(INK, key.x, key.y, 52, 52, 9);
		sign.AddBox(key.arrowY < 0 ? SAND : WHITE, key.x, key.y, 41, 41, 5);
		// The tip lies 9 from the key's centre. Both strokes go 11 back and 11 to one side;
		// swapping arrowX and arrowY gives the sideways direction. For the upper key the tip is at
		// 0, -38 and the strokes end at 11 and -11, -27.
		const float tipX = key.x + 9 * key.arrowX, tipY = key.y + 9 * key.arrowY;
		for (float side : {-1.0f, 1.0f})
			sign.AddLine(tipX, tipY, tipX - 11 * key.arrowX + 11 * side * key.arrowY,
			             tipY - 11 * key.arrowY + 11 * side * key.arrowX, 5);
	}
}

void DrawGamepad(Sign sign)
{
	const auto body = [](float x, float y)
	{
		// The middle part and a slanting grip, joined by min. Taking the absolute x draws the grip
		// on both sides at once.
		const float middle = RoundedBox(x, y + 8, 76, 40, 36);
		return std::min(middle, Line(std::abs(x), y, 58, 4, 76, 44, 52));
	};
	sign.Add(INK, body);
	// Adding 6 to the distance moves the edge inwards by 6, so an outline of ink is left.
	sign.Add(WHITE, [&](float x, float y) { return body(x, y) + 6; });
	sign.AddBox(INK, -46, -8, 34, 11, 2);
	sign.AddBox(INK, -46, -8, 11, 34, 2);
	sign.AddDisc(SAND, 46, 8, 10);
	// With the sand-coloured disc at 46, 8 these form a diamond of radius 16 around 46, -8.
	for (const auto &[x, y] : {std::pair{46.0f, -24.0f}, {30.0f, -8.0f}, {62.0f, -8.0f}})
		sign.AddDisc(INK, x, y, 8);
}

// Keeps what all pages need, the disc and the two letterings. The page itself is a local Picture
// in each writing method, so pages of different languages do not share one. The DiscWriter is held
// by reference and must outlive the writer.
class PageWriter
{
public:
	explicit PageWriter(DiscWriter &disc) : m_Disc(disc) {}

	void WriteAdvice(const Language &language)
	{
		constexpr void (*SIGNS[])(Sign) = {DrawClock, DrawLamp, DrawPause};
		// Text starts at 96 + 130 = 226, right of the signs, and may run 1024 - 96 - 226 = 702
		// wide.
		constexpr float LEFT = PAGE_MARGIN + 130, LINE = PAGE_WIDTH - PAGE_MARGIN - LEFT;
		Picture page(PAGE_WIDTH, PAGE_HEIGHT, WHITE);
		WriteFrame(page, language.care, language.next);
		for (int i = 0; i < 3; ++i)
		{
			// Rows at 290, 414 and 538. The sign is centred on y, and the text is set to match it.
			const float y = 290 + 124.0f * i;
			SIGNS[i](Sign(page, PAGE_MARGIN + 44, y));
			// Measured at the size that is drawn below; change both together. A single line sits
			// 11 below the sign's centre, while longer text starts 9 above it, so that two lines
			// lie around the centre.
			const bool oneLine = m_Plain.Measure(language.advice[i], 30) <= LINE;
			m_Plain.WriteLines(page, LEFT, y + (oneLine ? 11 : -9), LINE, 30, INK, language.advice[i]);
		}
		WriteTexture(m_Disc, std::string("strapA_") + language.name, page, TexelFormat::CMPR);
	}

	void WriteControls(const Language &language)
	{
		constexpr void (*SIGNS[])(Sign) = {DrawMouse, DrawKeys, DrawGamepad};
		// (1024 - 192 - 64) / 3 = 256, which puts the middles of the columns at 224, 512 and 800.
		constexpr float GAP = 32, COLUMN = (PAGE_WIDTH - 2 * PAGE_MARGIN - 2 * GAP) / 3;
		Picture page(PAGE_WIDTH, PAGE_HEIGHT, WHITE);
		WriteFrame(page, language.control, language.next);
		for (int i = 0; i < 3; ++i)
		{
			const float middle = PAGE_MARGIN + COLUMN / 2 + (COLUMN + GAP) * i;
			SIGNS[i](Sign(page, middle, 320));
			m_Bold.Write(page, middle, 450, 30, INK, language.devices[i], Align::Centre);
			// Wraps at the column's width, so long instructions grow downwards rather than into
			// the neighbour. The footer at 690 is the limit.
			m_Plain.WriteLines(page, middle, 494, COLUMN, 24, INK, language.uses[i], Align::Centre);
		}
		WriteTexture(m_Disc, std::string("strapB_") + language.name, page, TexelFormat::CMPR);
	}

	void WriteLegalPage()
	{
		Picture page(PAGE_WIDTH, PAGE_HEIGHT, BLACK);
		m_Bold.Write(page, PAGE_MARGIN, 170, 44, LIGHT, "HALVECS", Align::Left, 8);
		float y = 250;
		for (const Language &language : LANGUAGES)
		{
			// Compares addresses, which works because the loop runs by reference; a copy would not
			// match the first entry.
			const bool first = &language == LANGUAGES;
			const KRCOLORVALUE colour = first ? LIGHT : KRCOLORVALUE{0.58f, 0.62f, 0.60f, 1};
			// WriteLines returns how far down it came, and the next paragraph starts 18 below
			// that. Longer translations push the following ones down.
			y = m_Plain.WriteLines(page, PAGE_MARGIN, y, PAGE_WIDTH - 2 * PAGE_MARGIN, first ? 26 : 20, colour,
			                       language.madeUp) +
			    18;
		}
		WriteTexture(m_Disc, "legal_screen_wii", page, TexelFormat::CMPR);
	}

	void WriteLogos()
	{
		Picture page(PAGE_WIDTH, PAGE_HEIGHT, {0, 75 / 255.0f, 142 / 255.0f, 1});
		// A thick and a thin stroke meet at 506, 424 and form a v, with a dot between their upper
		// ends. Unlike the signs, these shapes use the page's own coordinates.
		Draw(page, 300, 200, 724, 500, WHITE, [](float x, float y) { return Line(x, y, 442, 262, 506, 424, 34); });
		Draw(page, 300, 200, 724, 500, WHITE, [](float x, float y) { return Line(x, y, 506, 424, 590, 262, 14); });
		Draw(page, 300, 200, 724, 500, WHITE, [](float x, float y) { return std::hypot(x - 512, y - 268) - 17; });
		m_Bold.Write(page, PAGE_WIDTH / 2, 540, 72, WHITE, "veltrane", Align::Centre, 4);
		WriteTexture(m_Disc, "veltrane_logo", page);

		// A round tent with its door open
		page = Picture(PAGE_WIDTH, PAGE_HEIGHT, WHITE);
		// The upper half of an ellipse: the factor 0.8 widens the radius of 120 to 150 sideways,
		// and max cuts everything below y = 420.
		const auto tent = [](float x, float y)
		{ return std::max(std::hypot((x - 512) * 0.8f, y - 420) - 120, y - 420); };
		Draw(page, 300, 240, 724, 430, {0.75f, 0.36f, 0.22f, 1}, tent);
		Draw(page, 300, 240, 724, 430, WHITE,
		     [](float x, float y) { return RoundedBox(x - 512, y - 430, 30, 62, 30); });
		// A white band from y = 342 to 350. The max with the tent keeps it from running out over
		// the sides.
		Draw(page, 300, 240, 724, 430, WHITE,
		     [&](float x, float y) { return std::max(tent(x, y), std::abs(y - 346) - 4); });
		// The ground line comes last and hides the seam at the foot of tent and door. It ends at y
		// = 433, hence the deeper rectangle.
		Draw(page, 300, 240, 724, 460, INK, [](float x, float y) { return RoundedBox(x - 512, y - 428, 176, 5, 5); });
		m_Bold.Write(page, PAGE_WIDTH / 2, 540, 72, INK, "yurtel", Align::Centre, 4);
		WriteTexture(m_Disc, "yurtel_logo", page);
	}

private:
	// What both advice pages have in common: the heading, a short bar under it, and the line at
	// the foot that says how to go on.
	void WriteFrame(Picture &page, const char *title, const char *next)
	{
		m_Bold.Write(page, PAGE_MARGIN, 150, 52, INK, title);
		// The rectangle is just a limit for the drawing and slightly larger than the bar, which
		// spans 96 to 168 and 178 to 186.
		Draw(page, PAGE_MARGIN, 170, PAGE_MARGIN + 90, 190, SAND,
		     [](float x, float y) { return RoundedBox(x - PAGE_MARGIN - 36, y - 182, 36, 4, 4); });
		m_Plain.Write(page, PAGE_MARGIN, 690, 24, QUIET_INK, next);
	}

	DiscWriter &m_Disc;
	Lettering m_Plain{false}, m_Bold{true};
};
} // namespace

// Builds one writer and uses it for all pages. The language pages are independent of each other
// and go through ForEach; the legal page and the logos follow once.
void MakeStartPages(DiscWriter &disc)
{
	PageWriter writer(disc);
	ForEach(std::size(LANGUAGES),
	        [&](size_t language)
	        {
		        writer.WriteAdvice(LANGUAGES[language]);
		        writer.WriteControls(LANGUAGES[language]);
	        });
	writer.WriteLegalPage();
	writer.WriteLogos();
}
