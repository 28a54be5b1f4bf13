#pragma once

#include "engine/ui/Field.h"

#include <cstdint>
#include <memory>

// What plays the movies. Its results are 1 for success and 0 for failure.
class MoviePlayer
{
public:
	virtual ~MoviePlayer() = default;
	virtual uint32_t LoadMovie(const char *name, bool) = 0;
	virtual uint32_t Play() = 0; // looping is off afterwards
	virtual void Pause(bool pause) = 0;
	virtual void SetLooping(bool loop) = 0;
	virtual void SetVolume(float volume, int32_t fade) = 0; // 0..1; milliseconds
	virtual void Refresh() = 0;                             // once a frame
	virtual void Render() = 0;                              // over the current viewport
	virtual void Stop() = 0;
	virtual bool HasEnded() const = 0;
};

// Set by the platform's layer, which has the player; without it no movie plays.
extern std::unique_ptr<MoviePlayer> (*gMakeMoviePlayer)();

// Plays a movie over its rectangle. There is only one player: a field that loads a movie takes it from the last one.
class MovieField : public Field
{
public:
	explicit MovieField(const char *name = nullptr);
	~MovieField() override;

	using Field::Init;
	bool Init(const char *movie, bool); // false when the movie cannot be played
	bool LoadMovie(const char *movie, bool flag) { return Init(movie, flag); }
	bool IsMovieLoaded() const { return m_pPlayer != nullptr; }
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
	std::unique_ptr<MoviePlayer> m_pPlayer;
};
