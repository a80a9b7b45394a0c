/*
 * Fills list boxes with numbered items and checks where cells lie, which of them are drawn, and
 * how clicks and scrolling act on them. Items run from left to right through the columns and then
 * on to the next row, so an item's number is row * columns + column. A shown header takes the top
 * 10 pixels, and the rows scroll beneath it.
 */
#include "kit/ui/controls/list_box.h"

#include "tests/kit/ui/control_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// 120 pixels wide and 50 high, with rows of 10.
class ListBoxTest : public ControlTest {
 protected:
  // Draws once before it returns, so the first TakePainted of a test includes the header's text.
  // With transparent colors and no padding, a row is just as high as its text.
  KW_Listbox& AddList(std::initializer_list<std::string_view> properties) {
    KW_Listbox& list = Add<KW_Listbox>(ControlType::kListBox, "a", Rect::At(0, 0, 120, 50),
                                       {kFont10, "HeaderFont= 10 ffffffff ff000000 0",
                                        "Color=0 0 0 0", "GridColor=0 0 0 0", "TextPadding=0"});
    for (const std::string_view property : properties) Set("a", property);
    Frame();
    return list;
  }

  static std::vector<std::string> Numbers(int count) {
    std::vector<std::string> numbers;
    for (int i = 0; i < count; ++i) numbers.push_back(std::to_string(i));
    return numbers;
  }
};

TEST_F(ListBoxTest, FindsCells) {
  KW_Listbox& list =
      AddList({"Headers=a\nb\nc", "ShowHeader=true", "ItemWidth=60", "FreezeColumns=1"});
  list.SetItems(Numbers(16));
  // 16 items in three columns need six rows, the last one with a single item.
  EXPECT_EQ(list.RowCount(), 6);
  EXPECT_EQ(list.ContentWidth(), 180);
  EXPECT_EQ(list.ContentHeight(/*with_header=*/true), 70);
  EXPECT_EQ(list.ContentHeight(/*with_header=*/false), 60);

  EXPECT_EQ(list.ItemAt(5, 5), -1);
  EXPECT_EQ(list.ItemAt(5, 15), 0);
  EXPECT_EQ(list.ItemAt(65, 25), 4);
  EXPECT_EQ(list.GetItemRect(4), Rect::At(60, 20, 60, 10));
  EXPECT_EQ(list.GetItemRect(16), std::nullopt);

  // Scrolled to the end of both ways; the first column stays.
  list.scrollbar().SetValue(20);
  list.horizontal_scrollbar().SetValue(60);
  EXPECT_EQ(list.ItemAt(5, 45), 15);
  // Row 5 ends with item 15, yet the empty cell gets its number all the same. Whoever calls ItemAt
  // has to compare it with the number of items.
  EXPECT_EQ(list.ItemAt(65, 45), 17);
  EXPECT_EQ(list.GetItemRect(15), Rect::At(0, 40, 60, 10));
  // The rectangle isn't cut off: this cell lies under the header and the fixed column.
  EXPECT_EQ(list.GetItemRect(4), Rect::At(0, 0, 60, 10));

  // Everything fits again.
  list.SetItems(Numbers(3));
  // The list has gone back to the top, as nothing is left to scroll downwards.
  EXPECT_EQ(list.GetItemRect(0), Rect::At(0, 10, 60, 10));
  EXPECT_EQ(list.RowAt(5, 25), -1);
}

TEST_F(ListBoxTest, TellsWhichCellIsClicked) {
  KW_Listbox& list = AddList({"Headers=a\nb", "ItemWidth=60", "ShowHeader=true"});
  list.SetItems(Numbers(5));
  std::vector<int> clicked;
  list.on_item_click = [&](int item) { clicked.push_back(item); };
  Click(65, 15);
  EXPECT_EQ(list.row_index(), 0);
  Click(5, 35);
  EXPECT_EQ(list.row_index(), 2);
  // This cell is in a row but holds no item, so no click is reported.
  Click(65, 35);
  Click(5, 5);
  // The header leaves the selected row as it is, while the empty space below the rows clears it.
  EXPECT_EQ(list.row_index(), 2);
  Click(5, 45);
  EXPECT_EQ(list.row_index(), -1);
  EXPECT_THAT(clicked, ElementsAre(1, 4));
}

TEST_F(ListBoxTest, DrawsWhatIsInSight) {
  KW_Listbox& list = AddList({"Headers=head", "ShowHeader=true"});
  list.SetItems(Numbers(10'000));
  Frame();
  EXPECT_THAT(font_->TakePainted(), ElementsAre("head", "0", "1", "2", "3"));
  desktop_.MouseMove(5, 25);
  EXPECT_TRUE(desktop_.MouseWheel(-1));
  Frame();
  EXPECT_EQ(list.scrollbar().value(), 36);
  // At 36, row 3 is still partly visible, but its text is reused from the last frame and isn't
  // painted again.
  EXPECT_THAT(font_->TakePainted(), ElementsAre("4", "5", "6", "7"));

  std::vector<int> drawn;
  list.on_draw_item = [&](int item, const Rect& cell) {
    EXPECT_EQ(cell, list.GetItemRect(item));
    drawn.push_back(item);
  };
  Frame();
  EXPECT_THAT(drawn, ElementsAre(3, 4, 5, 6, 7));
  EXPECT_THAT(font_->TakePainted(), IsEmpty());
}

TEST_F(ListBoxTest, ColumnsFitTheirTexts) {
  KW_Listbox& list = AddList({"AutoItemWidth=true", "TextPadding=4", "Headers=a\nlong"});
  list.SetItems({"abc", "b", "c", "d"});
  // The widest text of a column counts, headers included: "abc" gives 30 + 2 * 4 = 38 and "long"
  // gives 48.
  EXPECT_THAT(list.column_widths(), ElementsAre(38, 48));
  EXPECT_EQ(list.item_height(), 18);
  font_->measured.clear();
  Frame();
  Frame();
  // The widths were worked out when they were asked for, and frames without a change must not
  // measure again.
  EXPECT_THAT(font_->measured, IsEmpty());
}

// Selected rows lie under their texts, and scroll away under the header.
TEST_F(ListBoxTest, MarksRows) {
  KW_Listbox& list =
      AddList({"HighlightColor=0 0 255 255", "HotSpotColor=255 0 0 255", "HeaderColor=0 255 0 255",
               "Headers=", "ShowHeader=true", "ItemWidth=120"});
  list.SetItems(Numbers(10));
  list.SetRowIndex(0);
  desktop_.MouseMove(5, 25);
  Frame();
  // 110 is right of the short numbers, so the pixels show the background of each row.
  EXPECT_EQ(PixelAt(110, 5), kGreen);
  EXPECT_EQ(PixelAt(110, 15), kBlue);
  EXPECT_EQ(PixelAt(110, 25), kRed);
  EXPECT_EQ(PixelAt(110, 35), kBlack);
  list.scrollbar().SetValue(5);
  Frame();
  EXPECT_EQ(PixelAt(110, 9), kGreen);
  EXPECT_EQ(PixelAt(110, 12), kBlue);
  // Row 1 now covers y 15 to 24. The pointer at 25 hasn't moved, and the mark has scrolled along
  // with its row.
  EXPECT_EQ(PixelAt(110, 17), kRed);
}

}  // namespace
}  // namespace quorli
