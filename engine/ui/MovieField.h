#pragma once

#include "engine/ui/Field.h"

// Plays a movie over its rectangle. There is one movie player: the field that loads a movie takes it over.
class MovieField : public Field
{
public:
	explicit MovieField(const char *name = nullptr);
	~MovieField() override;

	using Field::Init;
	bool Init(const char *movie, bool); // false when the movie cannot be played
	bool LoadMovie(const char *movie, bool);
	bool IsMovieLoaded() const { return m_bLoaded; }
	void Play(bool = true);
	void Pause(bool pause);
	void Stop();
	void ReleaseMovie();
	void SetLooping(bool loop);
	void SetVolume(float volume); // 0..1
	bool IsOver() const;          // also when no movie is loaded

	int32_t FieldIdle() override;
	int32_t FieldRedraw() override;
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

private:
	bool m_bLoaded = false;
};
