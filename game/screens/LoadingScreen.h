#pragma once

#include "engine/ui/ImageField.h"

#include <cstdint>
#include <string>

// What the player looks at while a map loads: a hint with its picture.
class LoadingScreen : public ImageField
{
public:
	explicit LoadingScreen(Field *parent);

	using Field::Init;
	int32_t Init(const std::string &map);

private:
	void ShowHint(const std::string &key, const std::string &picture);
};

// The bar on the loading screen. No frames run while a map loads, so it draws and shows one itself when it moves.
class BinaryLoadProgress
{
public:
	BinaryLoadProgress();
	BinaryLoadProgress(const BinaryLoadProgress &) = delete;
	BinaryLoadProgress &operator=(const BinaryLoadProgress &) = delete;
	~BinaryLoadProgress();

	void Update(float fraction); // 0 to 1

private:
	int32_t m_nTexture;  // one counted use
	float m_fShown = -1; // what the screen shows
};
