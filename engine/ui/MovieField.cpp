/*
 * Lends a single movie player to whichever field loaded a movie last and passes that field's calls
 * on to it. pPlaying and m_pPlayer change together: Init takes the player from its holder before
 * making a new one, and ReleaseMovie clears both. Without a player the controls do nothing and
 * IsOver is true.
 */
#include "engine/ui/MovieField.h"

#include "engine/script/Words.h"

std::unique_ptr<MoviePlayer> (*gMakeMoviePlayer)() = nullptr;

namespace
{
MovieField *pPlaying = nullptr; // whoever has the player
}

MovieField::MovieField(const char *name)
{
	SetFieldName(name);
}

MovieField::~MovieField()
{
	ReleaseMovie();
}

bool MovieField::Init(const char *movie, bool flag)
{
	// The holder may be this very field, whose old movie then ends before the new one loads.
	if (pPlaying)
		pPlaying->ReleaseMovie();
	m_pPlayer = gMakeMoviePlayer ? gMakeMoviePlayer() : nullptr;
	if (!m_pPlayer)
		return false;
	pPlaying = this;
	if (m_pPlayer->LoadMovie(movie, flag))
		return true;
	ReleaseMovie();
	return false;
}

void MovieField::ReleaseMovie()
{
	// A field without the player must not clear pPlaying, which may name another field.
	if (!m_pPlayer)
		return;
	m_pPlayer.reset();
	pPlaying = nullptr;
}

void MovieField::Play(bool)
{
	if (m_pPlayer && m_pPlayer->Play())
		SetFieldIdle(0, true);
}

void MovieField::Pause(bool pause)
{
	if (m_pPlayer)
		m_pPlayer->Pause(pause);
}

void MovieField::Stop()
{
	if (m_pPlayer)
		m_pPlayer->Stop();
}

void MovieField::SetLooping(bool loop)
{
	if (m_pPlayer)
		m_pPlayer->SetLooping(loop);
}

void MovieField::SetVolume(float volume)
{
	if (m_pPlayer)
		m_pPlayer->SetVolume(volume, 0);
}

bool MovieField::IsOver() const
{
	return !m_pPlayer || m_pPlayer->HasEnded();
}

int32_t MovieField::FieldIdle()
{
	if (!m_pPlayer)
		return 1;
	m_pPlayer->Refresh();
	return 0;
}

int32_t MovieField::FieldRedraw()
{
	if (m_pPlayer)
	{
		UseViewport();
		m_pPlayer->Render();
	}
	return Field::FieldRedraw();
}

int32_t MovieField::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<MovieField> WORDS[] = {
	    {"movie", Exactly(1, PASS_ON),
	     [](auto &movie, Arguments in)
	     {
		     if (!movie.Init(in.Text(0).c_str(), true))
			     return ReportFault(in.Text(0), "is no movie that plays here");
		     // Play turns looping off, so SetLooping has to come second.
		     movie.Play();
		     movie.SetLooping(true);
	     }},
	};
	if (const auto answer = RunWord(WORDS, *this, word, {arguments, count, result}))
		return *answer;
	return Field::HandleCommand(word, arguments, count, result);
}
