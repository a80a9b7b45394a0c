#include "tools/viewer/stage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "kit/base/debug_log.h"
#include "kit/base/file_system.h"
#include "kit/base/zip_file_system.h"
#include "kit/ui/check_box.h"

namespace quorli {
namespace {

class StageTest : public testing::Test {
 protected:
  StageTest() {
    EXPECT_TRUE(MountArchive(ASSET_ARCHIVE, "assets", ""));
    SetDebugLogSink([this](std::string_view line) { log_ += line; });
  }
  ~StageTest() override {
    SetDebugLogSink(nullptr);
    ResetFileSystem();
  }

  std::string log_;
};

bool HasAllPictures(const KW_Object& object) {
  return std::ranges::none_of(object.GetProperties(), [](const KW_Property& property) {
    const auto* const image = std::get_if<KW_Image>(&property.value);
    return image && image->stretch && !image->bitmap;
  });
}

TEST_F(StageTest, EveryLayoutOpens) {
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator(LAYOUTS)) {
    const std::string name = entry.path().stem();
    Stage stage({640, 960});
    const UI* const screen = stage.OpenLayout(name);
    ASSERT_TRUE(screen) << name;
    for (const auto& object : screen->project().objects()) {
      EXPECT_TRUE(HasAllPictures(*object)) << name << ": " << object->name();
    }
    ++count;
  }
  EXPECT_GT(count, 0);
  EXPECT_EQ(log_, "");
}

TEST_F(StageTest, DoesWhatAPersonWould) {
  Stage stage({640, 960});
  const UI* const screen = stage.OpenLayout("gallery_parts");
  ASSERT_TRUE(screen);
  const auto& box = *screen->project().Find<KW_CheckBox>("SoundCheck");
  EXPECT_TRUE(stage.Do("click=SoundCheck"));
  EXPECT_TRUE(box.checked());
  EXPECT_FALSE(stage.Do("click=Nothing"));
  EXPECT_FALSE(stage.Do("kick=SoundCheck"));
}

}  // namespace
}  // namespace quorli
