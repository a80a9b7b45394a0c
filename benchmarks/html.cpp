/*
 * Measures how long a chat of 1,000 HTML messages takes to lay out and to draw. MakeTexts writes
 * the messages, and ChatList holds one row per message but a single viewer, which takes up each
 * row's document in turn. LayOut gives every row its top and height; Draw relies on both and so
 * has to come after it. The benchmarks time a layout from nothing, a repeated one and a scrolled
 * frame.
 */
#include <benchmark/benchmark.h>

#include <deque>
#include <string>
#include <vector>

#include "kit/ui/html/html_viewer.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

constexpr int kRows = 1000;

// Chat messages as people write them: most are short, some have links, a few are long.
std::vector<std::string> MakeTexts(int first = 0) {
  const std::string kWords[] = {
      "今天下午開會，",   "謝謝大家！",    "meeting notes ", "👍🏽", "明天見 ",
      "報告已經上傳了，", "please check ", "有問題再說。",   "😀",   "第 4 章 "};
  std::vector<std::string> texts;
  for (int i = first; i < first + kRows; ++i) {
    std::string text = std::to_string(i) + " ";
    if (i % 5 == 0) text += "<a href=\"@u" + std::to_string(i) + "\">@阿哲</a> ";
    const int words = i % 10 == 0 ? 30 : 2 + i % 5;
    // The step of 3 has no factor in common with 10, so ten words in a row are all different. Row
    // 1 gets three words, those at 7, 0 and 3.
    for (int word = 0; word < words; ++word) text += kWords[(i * 7 + word * 3) % 10];
    if (i % 7 == 0)
      text += "<br><a href=\"https://example.com/\">https://example.com/" + text + "</a>";
    texts.push_back(std::move(text));
  }
  return texts;
}

class ChatList {
 public:
  ChatList() {
    window_.device().SetShapeFont(CreateShapeFont());
    KW_Font font;
    font.size = 15;
    font.color = {0.3f, 0.3f, 0.35f, 1};
    viewer_.SetFont(font);
    viewer_.SetBounds({90, 0, 520, 50});
  }

  void SetTexts(const std::vector<std::string>& texts) {
    // Drops the documents too. LayOut alone keeps them for rows that stay, which is what the
    // repeated pass measures.
    rows_.clear();
    LayOut(texts);
  }

  void LayOut(const std::vector<std::string>& texts) {
    rows_.resize(texts.size());
    int top = 0;
    for (size_t i = 0; i < texts.size(); ++i) {
      KW_HTMLViewer::Loan loan(viewer_, rows_[i].document);
      viewer_.SetText(texts[i], 10);
      rows_[i].top = top;
      rows_[i].height = viewer_.content_height();
      top += rows_[i].height + 20;
    }
    // Includes the gap of 20 below the last row: heights of 30 and 50 give tops of 0 and 50 and a
    // total of 120.
    height_ = top;
  }

  void Draw(int scrolled) {
    RenderDevice& device = window_.device();
    device.Clear(0xFFFFFFFF);
    device.Begin2D();
    for (Row& row : rows_) {
      const int top = row.top - scrolled;
      // A row at 40 with a height of 50, scrolled by 100, ends at -10 and is left out.
      if (top + row.height < 0 || top > window_.size().height) continue;
      KW_HTMLViewer::Loan loan(viewer_, row.document);
      viewer_.SetBounds(Rect::At(viewer_.left(), top, viewer_.width(), row.height));
      viewer_.Draw();
    }
    device.End2D();
  }

  int height() const { return height_; }

 private:
  struct Row {
    HTMLDocument document;
    int top = 0;
    int height = 0;
  };

  OffscreenWindow window_{540, 960};
  KW_HTMLViewer viewer_;
  std::deque<Row> rows_;
  int height_ = 0;
};

// Every text is new each time, as after a jump in a long chat.
void LayOut1000NewRows(benchmark::State& state) {
  ChatList list;
  int first = 0;
  for (auto _ : state) {
    state.PauseTiming();
    const std::vector<std::string> texts = MakeTexts(first += kRows);
    state.ResumeTiming();
    list.SetTexts(texts);
  }
}
BENCHMARK(LayOut1000NewRows)->Unit(benchmark::kMillisecond);

// The pass over all rows that follows every picture that arrives.
void LayOut1000RowsAgain(benchmark::State& state) {
  ChatList list;
  const std::vector<std::string> texts = MakeTexts();
  list.SetTexts(texts);
  for (auto _ : state) list.LayOut(texts);
}
BENCHMARK(LayOut1000RowsAgain)->Unit(benchmark::kMicrosecond);

void DrawWhileScrolling(benchmark::State& state) {
  ChatList list;
  list.SetTexts(MakeTexts());
  int scrolled = 0;
  for (auto _ : state) {
    list.Draw(scrolled);
    scrolled = (scrolled + 15) % list.height();
  }
}
BENCHMARK(DrawWhileScrolling)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
