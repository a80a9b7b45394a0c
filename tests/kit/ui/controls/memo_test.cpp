#include "kit/ui/controls/memo.h"

#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class MemoTest : public ControlTest {
 protected:
  KW_Memo& AddMemo(std::initializer_list<std::string_view> properties) {
    KW_Memo& memo =
        Add<KW_Memo>(ControlType::kMemo, "a", Rect::At(0, 0, 100, 36), {kFont10, "Color=0 0 0 0"});
    for (const std::string_view property : properties) Set("a", property);
    Frame();
    return memo;
  }
};

TEST_F(MemoTest, WrapsToItsWidth) {
  KW_Memo& memo = AddMemo({"Lines=one two three\nfour"});
  EXPECT_THAT(font_->TakePainted(), ElementsAre("one two ", "three", "four"));
  EXPECT_FALSE(memo.scrollbar().visible());
  // Six characters fit now, which gives "one ", "two ", "three" and "four": 48 pixels of text in
  // 36, so 12 remain to scroll.
  memo.SetWidth(60);
  EXPECT_EQ(memo.line_count(), 4);
  Frame();
  EXPECT_TRUE(memo.scrollbar().visible());
  EXPECT_EQ(memo.scrollbar().max(), 12);
  memo.SetWidth(200);
  EXPECT_EQ(memo.line_count(), 2);
  EXPECT_EQ(memo.GetLineRect(1), Rect::At(1, 12, 40, 12));
  EXPECT_EQ(memo.text(), "one two three\nfour");
  // A layout may fold it away.
  memo.SetBounds({});
  Frame();
}

TEST_F(MemoTest, LinesInSightCanBeDrawnByOthers) {
  KW_Memo& memo = AddMemo({"LineHeight=10", "AutoLineHeight=false"});
  std::string text;
  for (int i = 0; i < 14; ++i) text += "line\n";
  memo.SetText(text);
  Frame();
  // The last line break opens a fifteenth, empty line.
  EXPECT_EQ(memo.scrollbar().max(), 15 * 10 - 36);

  std::vector<int> drawn;
  memo.on_draw_line = [&](int line, const Rect& place) {
    EXPECT_EQ(place, Rect::At(1, line * 10 - memo.scrollbar().value(), 100, 10));
    drawn.push_back(line);
  };
  desktop_.MouseMove(5, 5);
  desktop_.MouseWheel(-2);
  font_->TakePainted();
  Frame();
  EXPECT_EQ(memo.scrollbar().value(), 60);
  EXPECT_THAT(drawn, ElementsAre(6, 7, 8, 9));
  EXPECT_THAT(font_->TakePainted(), testing::IsEmpty());
  EXPECT_EQ(memo.TopLine(), 6);
}

}  // namespace
}  // namespace quorli
