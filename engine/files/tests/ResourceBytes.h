#pragma once

#include "engine/files/KRResourceFile.h"
#include "engine/files/KRURL.h"
#include "tests/TestFolders.h"

#include <gtest/gtest.h>
#include <string>

// The file that a resource writes.
inline std::string SaveResource(const TestFolders &folders, KRResource &resource)
{
	const KRURL locator("resource.bin");
	KRResourceFile file(&locator, "wb");
	EXPECT_TRUE(resource.Write(&file));
	EXPECT_TRUE(file.Close());
	return folders.ReadSaved("data/resource.bin");
}

// The resource that such a file holds; null when it is damaged.
template <class Resource>
Resource *LoadResource(const std::string &bytes, KRResource::Type type)
{
	const KRURL locator("resource", bytes.data(), uint32_t(bytes.size()), nullptr);
	KRResource *resource = nullptr;
	return KRResourceFile::LoadKRResource(&locator, type, &resource) ? static_cast<Resource *>(resource) : nullptr;
}
