#pragma once

#include "engine/foundation/KRUnknown.h"

// Holds one reference to a callback, or none.
class Hook
{
public:
	explicit Hook(KRCallback *callback = nullptr) { Set(callback); }
	Hook(const Hook &other) : Hook(other.m_pCallback) {}
	Hook &operator=(const Hook &) = delete;
	~Hook() { Set(nullptr); }

	void Set(KRCallback *callback)
	{
		if (callback)
			callback->AddRef();
		if (m_pCallback)
			m_pCallback->Release();
		m_pCallback = callback;
	}
	void Run(KRAbsoluteTime now) const
	{
		if (m_pCallback)
			m_pCallback->Execute(now);
	}

private:
	KRCallback *m_pCallback = nullptr;
};
