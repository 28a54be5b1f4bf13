#pragma once

#include <deque>

class KRURLIndex;

// Asset libraries made ready outside the frame wait here; the asset manager gets them when the next frame starts.
class BaseAppThreads
{
public:
	void PostLibrary(KRURLIndex *library); // takes over the caller's reference
	void ProcessNotifications();

private:
	std::deque<KRURLIndex *> m_Libraries; // one reference each
};

extern BaseAppThreads *gBaseAppThreads;
