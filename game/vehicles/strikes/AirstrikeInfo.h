#pragma once

#include "game/vehicles/strikes/StrikeAsset.h"
#include "game/vehicles/strikes/StrikeInfo.h"

// A strike by aircraft. It is over once they are launched: they fly their runs and leave by themselves.
class AirstrikeInfo : public StrikeInfo
{
public:
	explicit AirstrikeInfo(Node *target); // null for one that is only ever begun by InitiateStrike

	void LoadScript(const char *name) override;
	void Request(KRAbsoluteTime now) override;
	void InitiateStrike(Node &at) const; // without a call
	void AssetFiredOrdinance();

private:
	void ReadAsset(TextReader &text);
	bool RefreshAttack() override;

	std::vector<StrikeAsset> m_Assets;
	int32_t m_nCallMusic = NO_SOUND;
	bool m_bHasFired = false;
};
