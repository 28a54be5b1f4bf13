/*
 * Holds posted libraries until the frame calls ProcessNotifications, which passes them to the
 * asset manager in order of arrival.
 */
#include "engine/app/BaseAppThreads.h"

#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"

BaseAppThreads *gBaseAppThreads = nullptr;

namespace
{
constexpr KRAssetManager::SearchPriority DELIVERED_LIBRARIES = -1; // searched before the disc's own
}

void BaseAppThreads::PostLibrary(KRURLIndex *library)
{
	m_Libraries.push_back(library);
}

void BaseAppThreads::ProcessNotifications()
{
	while (!m_Libraries.empty())
	{
		KRURLIndex *library = m_Libraries.front();
		m_Libraries.pop_front();
		gAssetManager->AddInputLibrary(library, DELIVERED_LIBRARIES);
		// PostLibrary took over the poster's reference without adding one; this gives it up.
		library->Release();
	}
}
