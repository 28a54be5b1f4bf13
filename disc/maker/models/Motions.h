#pragma once

#include "disc/maker/models/KeyPose.h"

// Skeletons with their poses and clips from one text, in the language that docs/models.md describes. All skeletons of a
// text share its clips and slots. After a mistake nothing but GetMistake may be asked.
class Motions
{
public:
	Motions(const std::string &file, const std::string &text);

	const std::string &GetMistake() const { return m_Description.GetMistake(); }
	const std::vector<Rig> &GetRigs() const { return m_Rigs; }
	Moves Strike(const Rig &rig, std::string_view pose) const; // at rest when there is no such pose

	GltfFile MakeSkeleton(const Rig &rig) const; // with all clips
	std::string WriteSlotList(const Rig &rig) const;

private:
	struct Event
	{
		float time;
		std::string word;
	};

	struct Clip
	{
		std::string name;
		std::vector<float> slots;
		bool isFace = false, isGait = false, loops = false, straight = false;
		int32_t frames = 1;
		KRVECTOR3 velocity; // centimetres a second
		std::vector<float> times;
		std::vector<KeyPose> keys;
		std::vector<Event> events;
	};

	void Read(const Statement &statement);
	void ReadPoint(const Clause &point);
	void ReadClip(const Statement &statement);
	void ReadKeys(Clip &clip, const Statement &statement) const;
	void ReadGait(Clip &clip, const Clause &gait) const;
	void ReadVariant(Clip &clip, const Clause &variant) const;
	void ReadIdles(const Clause &idles);
	void Apply(KeyPose &pose, const Clause &clause, size_t firstName) const;
	void Set(KeyPose &pose, const Clause &clause, const Setting &setting) const;
	bool IsChannel(std::string_view name) const;
	const Clip *FindClip(const Clause &asker, std::string_view name) const;

	static GltfClip Sample(const Rig &rig, const Clip &clip);

	Description m_Description;
	std::vector<Rig> m_Rigs;
	std::map<std::string, HandPoint, std::less<>> m_Points;
	std::map<std::string, KeyPose, std::less<>> m_Poses;
	std::vector<Clip> m_Clips;
	std::vector<const Clause *> m_Idles;
};
