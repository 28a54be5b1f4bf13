#pragma once

#include <memory>

class DiscWriter;
class HalvecsEnv;

namespace levels
{

// As much of the game as scenes and nodes need to be made and saved, without a screen or a sound. It finds the assets
// that are on the disc when it starts.
class Editor
{
public:
	explicit Editor(const DiscWriter &disc);
	~Editor();

	HalvecsEnv &GetWorld() const;

private:
	struct Managers;
	std::unique_ptr<Managers> m_pManagers;
};

} // namespace levels
