#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "app/core/effects/main_area.h"
#include "kit/base/date_time.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/base/random.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/graphics/window_pixels.h"
#include "kit/ui/layout/layout_fit.h"
#include "platform/service.h"
#include "tests/private_home.h"
#include "tests/support/paths.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

constexpr Size kFirst{640, 960}, kWide{900, 960}, kNarrow{560, 960}, kLarge{1120, 1920};

// A window that changes its size as the program's does: layouts keep the scale that they had in the
// beginning, and all together are shown larger or smaller.
class ChangingWindow {
 public:
  explicit ChangingWindow(Size size) : scale_(GetDesignScale(size)) {
    SetDesignScale(scale_);
    Resize(size);
  }

  void Resize(Size size) {
    size_ = size;
    RenderDevice& device = *GetRenderDevice();
    device.SetScreenSize(size.width, size.height);
    device.SetZoom(GetDesignScale(size) / scale_);
    stage_.manager().Resize(device.GetViewport().width(), device.GetViewport().height());
  }
  // While it is minimised nothing is drawn, but screens go on, and may want textures. Nothing of
  // what is on the card then is there afterwards.
  void Pause() {
    PauseEffects();
    BitmapCache::Get().ReleaseTextures();
    GetRenderDevice()->ReleaseResources();
    GoOnUnseen();
    GetRenderDevice()->CreateResources();
    ResumeEffects();
  }
  void GoOnUnseen() {
    for (int frame = 0; frame < 10; ++frame) stage_.manager().Update(0.05f);
  }
  // Of what has come to rest. Drawing each frame until then would take most of the time.
  PixelBuffer Draw() {
    GoOnUnseen();
    stage_.Wait(0.05f);
    return ReadWindow(size_);
  }
  UIManager& manager() { return stage_.manager(); }

 private:
  Stage stage_{kLarge};  // which has room for all of them
  const float scale_;
  Size size_;
};

class SamePictureTest : public testing::TestWithParam<std::string> {
 protected:
  SamePictureTest() {
    UsePrivateHome();
    EXPECT_TRUE(MountArchive(AssetArchiveFile(), "assets", ""));
    LoadStringPresets();
  }
  ~SamePictureTest() override {
    RemoveServices();
    DropSampleStore();
    ResetFileSystem();
  }

  // Opens the sample in a window of that size, and takes a picture after each step.
  using Step = std::function<void(ChangingWindow&)>;
  static Step ResizeTo(Size size) {
    return [size](ChangingWindow& window) { window.Resize(size); };
  }
  static std::vector<PixelBuffer> Draw(Size size, const std::vector<Step>& steps) {
    DropSampleStore();  // its pictures belong to the last stage
    SeedRandom(1);
    ChangingWindow window(size);
    EXPECT_TRUE(OpenSample(GetParam(), window.manager()));
    window.Draw();
    std::vector<PixelBuffer> pictures;
    for (const Step& step : steps) {
      step(window);
      pictures.push_back(window.Draw());
    }
    return pictures;
  }
};

// Edges and letters differ a little in another scale, and the mean colours of large squares don't.
int GetCoarseDifference(const PixelBuffer& a, const PixelBuffer& b) {
  const PixelBuffer squares = ScaleImageDown(a, 14, 24);
  const PixelBuffer others = ScaleImageDown(b, 14, 24);
  int difference = 0;
  for (size_t i = 0; i < squares.bytes.size(); ++i) {
    difference = std::max(difference, std::abs(squares.bytes[i] - others.bytes[i]));
  }
  return difference;
}

// All of these but the last have the height of the first window, and so its scale.
TEST_P(SamePictureTest, AfterAResizeAndAPause) {
  const Step wait = [](ChangingWindow&) {};
  std::vector<PixelBuffer> changed, wide, narrow;
  int minute;
  do {  // which some of them show
    minute = LocalTimeNow().tm_min;
    changed = Draw(kFirst,
                   {ResizeTo(kWide), ResizeTo(kNarrow), &ChangingWindow::Pause, ResizeTo(kLarge)});
    wide = Draw(kWide, {wait});
    narrow = Draw(kNarrow, {wait, wait, &ChangingWindow::GoOnUnseen, wait});
  } while (minute != LocalTimeNow().tm_min);
  EXPECT_TRUE(changed[0].bytes == wide[0].bytes) << "wider";
  EXPECT_TRUE(changed[1].bytes == narrow[1].bytes) << "narrower";
  EXPECT_TRUE(changed[2].bytes == narrow[2].bytes) << "after a pause";
  EXPECT_LT(GetCoarseDifference(changed[3], narrow[3]), 12) << "larger";
}

std::vector<std::string> GetSampleNames() {
  const auto names = std::views::keys(GetSamples());
  return {names.begin(), names.end()};
}

INSTANTIATE_TEST_SUITE_P(All, SamePictureTest, testing::ValuesIn(GetSampleNames()),
                         [](const auto& info) { return info.param; });

}  // namespace
}  // namespace quorli
