/*
 * Times how long a saved layout takes to open, as XML and as binary, and what a frame costs when
 * nothing in it has changed. Both work on a project of 200 controls, which a screen holds together
 * with its desktop and an offscreen window. The opening benchmarks save that project to a file
 * once and load it into a new project on each pass. The frame benchmarks attach it and draw, and
 * use the result of ending the frame to check that nothing was sent.
 */
#include <benchmark/benchmark.h>

#include <filesystem>

#include "kit/ui/controls/label.h"
#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

constexpr int kControls = 200;

// A screen as layouts have them: rows of a plate, a title, a note and a button.
void Fill(KW_Project& project) {
  constexpr ControlType kRow[] = {ControlType::kBitPanel, ControlType::kLabel, ControlType::kLabel,
                                  ControlType::kBitButton};
  for (int i = 0; i < kControls; ++i) {
    KW_Object& object =
        project.AddObject(std::make_unique<KW_Object>(kRow[i % 4], "Control" + std::to_string(i)));
    object.SetProperty("Caption", i % 2 ? "週末一起去爬山嗎？" : "王小明");
    object.SetProperty("BevelStyle", "BEVEL_NONE");
    object.SetProperty("TruncateType", "TRUNCATE_ELLIPSIS");
    object.SetProperty("Font", "Sans 21 ff382b1f ff000000 0");
    // Four columns and 50 rows: control 5 lies at 180, 26. The last one ends at 710, 1298, just
    // inside the window of 750 by 1334.
    object.control().SetBounds(Rect::At(i % 4 * 180, i / 4 * 26, 170, 24));
  }
}

class Screen {
 public:
  Screen() : window_(750, 1334), project_(desktop_) {
    // The font is set before the controls are made and given their properties.
    window_.device().SetShapeFont(CreateShapeFont());
    Fill(project_);
  }

  KW_Desktop& desktop() { return desktop_; }
  KW_Project& project() { return project_; }

  bool DrawFrame() {
    RenderDevice& device = window_.device();
    device.Clear(0xFFFFFFFF);
    device.Begin2D();
    desktop_.Render();
    return device.End2D();
  }

 private:
  // The desktop and the project are destroyed before the window, and the project before the
  // desktop it was made for.
  OffscreenWindow window_;
  KW_Desktop desktop_;
  KW_Project project_;
};

void OpenScreen(benchmark::State& state, bool xml) {
  Screen screen;
  const std::string path = std::filesystem::temp_directory_path() / "controls_benchmark";
  if (!(xml ? screen.project().SaveXml(path) : screen.project().SaveBinary(path))) {
    return state.SkipWithError("The layout can't be saved");
  }
  for (auto _ : state) {
    // Made anew on each pass, so its destruction is timed as well.
    KW_Project project(screen.desktop());
    if (!project.Load(path)) state.SkipWithError("The layout can't be read");
    project.AttachToDesktop();
  }
  std::filesystem::remove(path);
}
BENCHMARK_CAPTURE(OpenScreen, Xml, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenScreen, Binary, false)->Unit(benchmark::kMillisecond);

void UnchangedFrame(benchmark::State& state, bool visible) {
  Screen screen;
  screen.project().AttachToDesktop();
  for (const auto& object : screen.project().objects()) object->control().SetVisible(visible);
  screen.DrawFrame();
  // Drawn twice before the timing, so the first timed frame already follows one just like it.
  screen.DrawFrame();
  for (auto _ : state) {
    if (screen.DrawFrame()) state.SkipWithError("Nothing should be sent");
  }
}
BENCHMARK_CAPTURE(UnchangedFrame, Visible, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnchangedFrame, Hidden, false)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
