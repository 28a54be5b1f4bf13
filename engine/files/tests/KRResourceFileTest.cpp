#include "engine/files/KRResourceFile.h"

#include "engine/files/KRCustomResource.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/KRURL.h"
#include "engine/files/tests/ResourceBytes.h"
#include "engine/scene/level/KRZone.h"
#include "tests/Damage.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{
// A resource that refers to another one of its package. The engine reads such references, but writes none.
class LinkedResource : public KRResource
{
public:
	explicit LinkedResource(const char *name, uint32_t target = 0)
	    : KRResource(KRRESOURCE_ZONE, name), m_nTarget(target)
	{
	}

	bool Read(KRResourceFile *file) override
	{
		return KRResource::Read(file) && file->ReadKRResourcePointer(&m_pTarget);
	}
	bool Write(KRResourceFile *file) override { return KRResource::Write(file) && WriteUInt32(file, &m_nTarget) != 0; }

	uint32_t m_nTarget;
	KRResource *m_pTarget = nullptr;
};

KRResource *MakeLinkedResource(KRResourceFile *file)
{
	LinkedResource *resource = new LinkedResource(nullptr);
	resource->Read(file);
	return resource;
}

// A package inside a package: the inner one is finished first, so its number is 0.
std::string WritePackage(const TestFolders &folders)
{
	KRResourcePackage outer("outer");
	KRResourcePackage *inner = new KRResourcePackage("inner");
	inner->Add(new LinkedResource("a", 0x10001));
	inner->Add(new LinkedResource("b", 0x00000));
	outer.Add(inner);
	outer.Add(new LinkedResource("c", 0x00001));
	outer.Add(new LinkedResource("d", 0x20000)); // there are only two packages
	return SaveResource(folders, outer);
}

KRResourcePackage *Load(const std::string &bytes)
{
	return LoadResource<KRResourcePackage>(bytes, KRRESOURCE_PACKAGE);
}

// Zones belong to a higher layer, so these tests bring a small class of that type.
class KRResourceFileTest : public testing::Test
{
protected:
	void SetUp() override { KRResourceFile::AddMaker(KRRESOURCE_ZONE, MakeLinkedResource); }
	void TearDown() override { KRResourceFile::AddMaker(KRRESOURCE_ZONE, KRResourceFile::Make<KRZone>); }

	TestFolders m_Folders;
};
} // namespace

TEST_F(KRResourceFileTest, PackagesKeepTheirElementsAndReferences)
{
	const std::string bytes = WritePackage(m_Folders);
	// The table says where the elements stand: the first right behind it, the third of them is the last 17 bytes.
	EXPECT_EQ(bytes.substr(17, 12), "\2\0\0\0\x35\0\0\0\0\0\0\0"s);
	EXPECT_EQ(bytes.substr(41, 12), "\xB\0\0\0"s + char(bytes.size() - 17) + "\0\0\0\0\0\0\0"s);
	KRResourcePackage *outer = Load(bytes);
	ASSERT_TRUE(outer);
	EXPECT_EQ(outer->GetResourceName(), "outer");
	KRResourcePackage *inner = dynamic_cast<KRResourcePackage *>(outer->GetElement(0));
	ASSERT_TRUE(inner);
	const auto getTarget = [](KRResource *resource) { return dynamic_cast<LinkedResource &>(*resource).m_pTarget; };
	EXPECT_EQ(getTarget(inner->GetElement(0)), outer->GetElement(1));
	EXPECT_EQ(getTarget(inner->GetElement(1)), inner->GetElement(0));
	EXPECT_EQ(getTarget(outer->GetElement(1)), inner->GetElement(1));
	EXPECT_EQ(getTarget(outer->GetElement(2)), nullptr);

	EXPECT_TRUE(outer->Release());
	EXPECT_EQ(KRResource::FindNext(nullptr, KRRESOURCE_ZONE, nullptr, false), nullptr); // nothing stays behind
}

TEST_F(KRResourceFileTest, SurvivesDamagedPackages)
{
	ExpectSurvivesDamage(WritePackage(m_Folders),
	                     [](const std::string &bytes)
	                     {
		                     if (KRResourcePackage *package = Load(bytes))
			                     package->Release();
	                     });
	EXPECT_EQ(KRResource::FindNext(nullptr, KRRESOURCE_ANY, "inner", false), nullptr);

	// Packages in packages without end: one element of type 2 in each, at an offset that nobody looks at.
	std::string endless;
	for (int i = 0; i < 100000; ++i)
		endless += "\0\0\x80\x3F\0\0\0\0\1\0\0\0\2\0\0\0\0\0\0\0\0\0\0\0"s;
	EXPECT_EQ(Load(endless), nullptr);
}

TEST_F(KRResourceFileTest, RefusesAnotherTypeUnderItsName)
{
	const std::string bytes = "\0\0\x80\x3F\1\0\0\0x\x4\0\0\0"s;
	const KRURL locator("zone", bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr);
	KRResourceFile file(&locator, "rb");
	LinkedResource zone("zone");
	EXPECT_FALSE(zone.Read(&file));
	EXPECT_EQ(zone.GetResourceName(), "zone");
	EXPECT_EQ(zone.GetResourceType(), KRRESOURCE_ZONE);
}

TEST_F(KRResourceFileTest, FindsResourcesByTypeAndName)
{
	LinkedResource first("Rock"), second("rock");
	KRResourcePackage package("rock");
	EXPECT_EQ(KRResource::FindNext(nullptr, KRRESOURCE_ZONE, "rock", false), &second);
	EXPECT_EQ(KRResource::FindNext(&first, KRRESOURCE_ZONE, "ROCK", true), &second);
	EXPECT_EQ(KRResource::FindNext(nullptr, KRRESOURCE_ANY, "rock", true), &package);
	EXPECT_EQ(KRResource::FindNext(&package, KRRESOURCE_ANY, "rock", true), &first);
	EXPECT_EQ(KRResource::FindNext(&second, KRRESOURCE_ANY, "rock", true), nullptr);
}
