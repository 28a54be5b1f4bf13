#pragma once

#include "engine/files/Chunks.h"
#include "engine/scene/BoneNode.h"
#include "engine/script/Words.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

// A node that notes the words which it does not know, and the blasts that reach it.
class Witness : public BoneNode
{
public:
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override
	{
		if (BoneNode::HandleCommand(word, arguments, count, result) != HANDLED)
			m_sHeard += std::string(word) + ";";
		return HANDLED;
	}
	void ApplyShockWave(const ShockWaveInfo &wave) override
	{
		m_sHeard += "blast" + std::to_string(int(wave.fForce)) + ";";
	}
	uint32_t GetTriggerKind() const override { return m_dwKind; }

	std::string Take() { return std::exchange(m_sHeard, ""); }

	uint32_t m_dwKind = 0;

private:
	std::string m_sHeard;
};

// As a level description does it: "radius=80 top=100".
inline void Describe(Node &node, const std::string &settings)
{
	for (size_t start = 0; start < settings.size();)
	{
		const size_t equals = settings.find('=', start), end = std::min(settings.find(' ', start), settings.size());
		const std::string key = settings.substr(start, equals - start),
		                  value = settings.substr(equals + 1, end - equals - 1);
		Chunks chunks = Chunks::Setting(key, value);
		node.ListChunks(chunks);
		EXPECT_TRUE(chunks.WasListed() && !chunks.HasFailed()) << key;
		start = end + 1;
	}
	node.FinishLoading();
}

#define EXPECT_AT(point, ...) EXPECT_LT(Distance(point, KRVECTOR3{__VA_ARGS__}), 0.01f)
