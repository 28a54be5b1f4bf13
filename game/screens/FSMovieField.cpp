/*
 * Plays one film over a darkened full-screen field and queues the script line that moves the
 * application on. Playback failure, the end of the film and input all meet in AdvanceIf(), so the
 * line is queued only once.
 */
#include "game/screens/FSMovieField.h"

#include "engine/script/Commander.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/MovieField.h"
#include "game/screens/Widgets.h"

#include <utility>

FSMovieField::FSMovieField(Field *parent, const std::string &movie)
    : GameMenuField(parent, nullptr), m_sMovie(movie), m_pMovie(new MovieField)
{
	LoadImage("white");
	SetColor(0x000000FF);
	SetFieldKey(true);
	m_pMovie->SetFieldParent(this);
}

int32_t FSMovieField::Init()
{
	PlaceFilm(*m_pMovie);
	// AdvanceIf() hands the condition back, so a failed start leaves here before any input is
	// captured.
	if (AdvanceIf(!m_pMovie->Init(m_sMovie.c_str(), false)))
		return 1;
	m_pMovie->Play();
	SetFieldIdle(1, true);
	gFieldManager->SetKeyCapture(this);
	gFieldManager->SetMouseCapture(this);
	gFieldManager->RestPointer(true); // or it would stay in the picture
	return 1;
}

int32_t FSMovieField::AdvanceIf(bool condition, uint32_t delay)
{
	// The exchange runs only when the condition holds, so a key release doesn't use up the single
	// advance.
	if (condition && !std::exchange(m_bAdvanced, true))
		gCommander->AddEvent("app.advance()", delay);
	return condition;
}

int32_t FSMovieField::FieldIdle()
{
	static constexpr uint32_t LAST_PICTURE_MILLISECONDS = 100;
	return AdvanceIf(m_pMovie->IsOver(), LAST_PICTURE_MILLISECONDS);
}

int32_t FSMovieField::FieldKey(int32_t pressed, int32_t)
{
	return AdvanceIf(pressed);
}

int32_t FSMovieField::FieldMouse(uint32_t, uint32_t held, uint32_t, float, float, float)
{
	return AdvanceIf(held & SELECT_HELD);
}

int32_t FSMovieField::FieldMenu(int32_t action, int32_t)
{
	return AdvanceIf(IsAccept(action) || action == MENU_BACK);
}
