#pragma once

#include <vector>

class KRURLIndex;

// Asset libraries made ready outside the frame wait here; the asset manager gets them when the next frame starts.
class BaseAppThreads
{
public:
	BaseAppThreads();
	BaseAppThreads(const BaseAppThreads &) = delete;
	BaseAppThreads &operator=(const BaseAppThreads &) = delete;
	~BaseAppThreads();

	void PostLibrary(KRURLIndex *library); // takes over the caller's reference
	void ProcessNotifications();

private:
	std::vector<KRURLIndex *> m_Libraries; // one reference each
};

extern BaseAppThreads *gBaseAppThreads; // while there is one
