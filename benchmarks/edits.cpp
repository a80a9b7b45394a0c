// What the program itself does in a frame while somebody types or scrolls.

#include <benchmark/benchmark.h>

#include <memory>
#include <string>
#include <vector>

#include "kit/graphics/text/shape_font.h"
#include "kit/ui/controls/list_box.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/desktop.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

constexpr std::string_view kSentence =
    "晚上八點一起讀第 4 章，bring a notebook 和一杯喝的，投影片放在檔案裡。";

// Each benchmark gets a fresh window and desktop. The window comes first, as its device does the
// desktop's drawing, and goes last.
class EditsBenchmark : public benchmark::Fixture {
 public:
  void SetUp(benchmark::State&) override {
    window_ = std::make_unique<OffscreenWindow>(540, 960);
    window_->device().SetShapeFont(CreateShapeFont());
    desktop_ = std::make_unique<KW_Desktop>();
  }
  void TearDown(benchmark::State&) override {
    desktop_.reset();
    window_.reset();
  }

 protected:
  // Takes the control to where a user would have it: sized, on the desktop, focused and drawn
  // once. Without the focus, keys sent to the desktop wouldn't reach it.
  void Open(KW_Control& control) {
    control.SetSize(520, 900);
    desktop_->AddControl(control);
    control.SetFocus();
    DrawFrame();
  }

  void DrawFrame() {
    window_->device().Begin2D();
    desktop_->Render();
    window_->device().End2D();
  }
  // Only the program's own part is timed.
  void DrawFrame(benchmark::State& state) {
    window_->device().Begin2D();
    desktop_->Render();
    // Ending the frame hands it to the graphics driver, so the clock stands still for that.
    state.PauseTiming();
    window_->device().End2D();
    state.ResumeTiming();
  }

  // A key a frame, in the middle of the text.
  void TypeInto(std::string text, benchmark::State& state) {
    KW_RichEdit edit;
    edit.SetText(text);
    Open(edit);
    // The start of the first whole sentence in the second half. The text must hold one there, or
    // find answers npos.
    edit.SetCaret(text.find(kSentence, text.size() / 2));
    // Draws the jump to the caret now, so it doesn't fall into the first timed frame.
    DrawFrame();
    int typed = 0;
    for (auto _ : state) {
      // 19 passes type a character each, and the 20th takes all 19 back, so the text stays within
      // 19 characters of its first length however many passes run.
      if (++typed % 20 == 0) {
        for (int i = 1; i < 20; ++i) desktop_->KeyDown(KeyCode::kBackspace);
      } else {
        desktop_->Char("文");
      }
      DrawFrame(state);
    }
    state.counters["lines"] = edit.line_count();
  }

  std::unique_ptr<OffscreenWindow> window_;
  std::unique_ptr<KW_Desktop> desktop_;
};

BENCHMARK_F(EditsBenchmark, TypeIntoManyParagraphs)(benchmark::State& state) {
  std::string text;
  for (int i = 0; i < 1000; ++i) text += std::string(kSentence) + "\n";
  TypeInto(text, state);
}

BENCHMARK_F(EditsBenchmark, TypeIntoOneParagraph)(benchmark::State& state) {
  std::string text;
  // No line breaks, so all lines come from wrapping a single paragraph, the opposite of the case
  // above.
  for (int i = 0; i < 1000; ++i) text += kSentence;
  TypeInto(text, state);
}

BENCHMARK_F(EditsBenchmark, OpenLongText)(benchmark::State& state) {
  std::string text;
  for (int i = 0; i < 1000; ++i) text += std::to_string(i) + std::string(kSentence) + "\n";
  for (auto _ : state) {
    KW_RichEdit edit;
    edit.SetText(text);
    // Draws a whole frame including its end, so unlike in the other benchmarks the sending is
    // timed here. The edit is destroyed on each pass too.
    Open(edit);
  }
}

BENCHMARK_F(EditsBenchmark, ScrollTenThousandRows)(benchmark::State& state) {
  KW_Listbox list;
  list.SetHeaders({"", "", ""});
  // Together 520, the width that Open gives the control.
  list.SetColumnWidths({200, 160, 160});
  std::vector<std::string> items;
  // A flat list for three columns, hence 10,000 rows.
  for (int i = 0; i < 30'000; ++i) items.push_back("第 " + std::to_string(i) + " 項");
  list.SetItems(items);
  Open(list);
  int scrolled = 0;
  for (auto _ : state) {
    // Steps of 7 that wrap at the end. The list is filled and drawn before, as a max of 0 would
    // divide by zero.
    list.scrollbar().SetValue(scrolled = (scrolled + 7) % list.scrollbar().max());
    DrawFrame(state);
  }
}

}  // namespace
}  // namespace quorli
