#include "engine/app/BaseAppThreads.h"

#include "engine/files/KRAssetManager.h"
#include "engine/files/KRURLIndex.h"

BaseAppThreads *gBaseAppThreads = nullptr;

namespace
{
constexpr KRAssetManager::SearchPriority DELIVERED_LIBRARIES = -1; // searched before the disc's own
}

BaseAppThreads::BaseAppThreads()
{
	gBaseAppThreads = this;
}

BaseAppThreads::~BaseAppThreads()
{
	gBaseAppThreads = nullptr;
	for (KRURLIndex *library : m_Libraries)
		library->Release();
}

void BaseAppThreads::PostLibrary(KRURLIndex *library)
{
	m_Libraries.push_back(library);
}

void BaseAppThreads::ProcessNotifications()
{
	for (KRURLIndex *library : m_Libraries)
	{
		gAssetManager->AddInputLibrary(library, DELIVERED_LIBRARIES);
		library->Release();
	}
	m_Libraries.clear();
}
