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
	m_libraries.push_back(library);
}

void BaseAppThreads::ProcessNotifications()
{
	while (!m_libraries.empty())
	{
		KRURLIndex *library = m_libraries.front();
		m_libraries.pop_front();
		gAssetManager->AddInputLibrary(library, DELIVERED_LIBRARIES);
		library->Release();
	}
}
