#include "engine/files/KRFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/SnapshotStream.h"
#include "engine/ui/ImageField.h"
#include "engine/ui/tests/ScreenFixture.h"

TEST_F(ScreenTest, DesignPixelsMeanTheSameInEveryParent)
{
	auto &panel = Add<Field>("panel", {0.13f, 0.37f, 0.93f, 0.77f});
	auto *child = new ImageField(&panel, "child");
	child->ResizeField(0, panel.ScaledPixelsToFieldHeight(96), panel.ScaledPixelsToFieldWidth(160),
	                   panel.ScaledPixelsToFieldHeight1024x768(76.8f));
	const float across = fields.GetHorizontalScale(), down = fields.GetVerticalScale();
	EXPECT_EQ(child->GetViewport().x, panel.GetViewport().x);
	EXPECT_NEAR(static_cast<float>(child->GetViewport().y - panel.GetViewport().y), 96 * down, 1);
	EXPECT_NEAR(static_cast<float>(child->GetViewport().width), 160 * across, 1);
	EXPECT_NEAR(static_cast<float>(child->GetViewport().height), 48 * down, 1);

	child->ResizeField(-1, 0.4f, 0.5f, 50); // held inside the parent
	EXPECT_EQ(child->GetFieldBounds().left, 0);
	EXPECT_EQ(child->GetFieldBounds().bottom, 1);
	EXPECT_NEAR(panel.GlobalToLocalHeight(0.53f), 0.5f, 0.001f);
}

// In a level a soldier may be called "team", too.
TEST_F(ScreenTest, PagesFindTheirWidgetsWhoeverElseHasTheName)
{
	Field other;
	other.SetFieldName("team");
	auto &widget = Add<Field>("team", {0, 0, 1, 1});
	EXPECT_EQ(screen.GetChildByName("team"), &widget);
	EXPECT_STRNE(widget.GetName(), "team");
}

TEST_F(ScreenTest, SnapshotsRememberWhatWasVisible)
{
	auto &field = Add<Field>("field", {0, 0, 1, 1});
	KRFile file("/tmp/snapshot", "w");
	field.SnapshotSave(true); // nobody asked yet
	gSnapshot.pWriting = &file;
	field.SnapshotSave(true);
	gSnapshot.pWriting = nullptr;
	ASSERT_TRUE(file.Close());
	field.SetFieldVisible(false);

	ASSERT_TRUE(file.Open("/tmp/snapshot", "r"));
	uint32_t chunk[2];
	std::string name;
	ReadUInt32(&file, chunk, 2);
	ReadString(&file, &name, 64);
	EXPECT_EQ(chunk[0], 0x230008u);
	EXPECT_EQ(chunk[1], 68u);
	EXPECT_EQ(name, "field");
	gSnapshot.pReading = &file;
	field.SnapshotRestart();
	EXPECT_TRUE(field.IsFieldVisible());
	field.SetFieldVisible(false);
	field.SnapshotRestart(); // the file has ended
	EXPECT_FALSE(field.IsFieldVisible());
	gSnapshot.pReading = nullptr;
}
