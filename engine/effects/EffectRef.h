#pragma once

#include <cstdint>
#include <utility>

class KRSFX;

// One use of a shared effect, given back when the holder ends.
class EffectRef
{
public:
	EffectRef() = default;
	// So many starts can be seen at once, unless somebody has loaded it before. Holds none for a missing script.
	explicit EffectRef(const char *name, uint32_t copies = 1);
	EffectRef(const EffectRef &other);
	EffectRef &operator=(EffectRef other)
	{
		std::swap(m_pEffect, other.m_pEffect);
		return *this;
	}
	~EffectRef();

	KRSFX *Get() const { return m_pEffect; }
	KRSFX *operator->() const { return m_pEffect; }
	explicit operator bool() const { return m_pEffect != nullptr; }

private:
	KRSFX *m_pEffect = nullptr;
};
