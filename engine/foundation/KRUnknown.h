#pragma once

#include "engine/foundation/KRTime.h"

#include <cstdint>

// An object that lives as long as somebody counts on it. Its creator holds the first reference.
class KRUnknown
{
public:
	KRUnknown() = default;
	KRUnknown(const KRUnknown &) = delete;
	KRUnknown &operator=(const KRUnknown &) = delete;

	void AddRef() { ++m_nReferences; }
	int32_t Release(); // the references left; with 0 the object is gone

protected:
	virtual ~KRUnknown() = default;

private:
	int32_t m_nReferences = 1;
};

// Something to be done at a moment that another object chooses: when it is refreshed, or when it comes into view.
class KRCallback : public KRUnknown
{
public:
	virtual void Execute(KRAbsoluteTime now) = 0;
};
