#include "kit/ui/controls/rich_edit.h"

#include <random>

#include "tests/kit/ui/edit_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// A field 10 characters wide and 4 lines high, that has the focus.
class RichEditTest : public EditFixture {
 protected:
  // The properties come before the text, so a limit such as MaxLines already holds when the text
  // is set.
  KW_RichEdit& AddEdit(std::string_view text = "",
                       std::initializer_list<std::string_view> properties = {}) {
    KW_RichEdit& edit = Add<KW_RichEdit>(ControlType::kRichEdit, "a", Rect::At(0, 0, 100, 48),
                                         {kFont10, "Color=0 0 0 0"});
    for (const std::string_view property : properties) Set("a", property);
    edit.SetText(text);
    edit.SetFocus();
    Frame();
    return edit;
  }
};

TEST_F(RichEditTest, KeysMoveThroughWrappedLines) {
  const struct {
    const char* text;
    const char* keys;
    const char* result;
  } cases[] = {
      {"", "'a' Enter Enter 'b'", "a\n\nb|"},
      {"ab\ncd", "Down Back", "ab|cd"},
      {"ab\ncd", "End Delete", "ab|cd"},
      {"ab\ncd", "End Right Right Left Left", "ab|\ncd"},
      {"abcdefg hijk", "End", "abcdefg |hijk"},
      {"abcdefg hijk", "End 'x' End", "abcdefg xhijk|"},
      {"abcdefg hijk", "End Down Home Right Up Home", "|abcdefg hijk"},
      {"abcdefg hijk", "Down Right Right Up End Right", "abcdefg h|ijk"},
      {"abcd\na\nabcd", "Right Right Right Down Down", "abcd\na\nabc|d"},
      {"abcd\na\nabcd", "Right Right Right S-Down S-Down", "abc[d\na\nabc|]d"},
      {"abcd\na\nabcd", "Down S-Up Delete", "|a\nabcd"},
      {"1\n2\n3\n4\n5\n6\n7\n8\n9", "PageDown PageDown PageUp", "1\n2\n3\n4\n|5\n6\n7\n8\n9"},
      {"1\n2\n3", "Up C-End PageDown", "1\n2\n3|"},
      {"1\n2\n3", "C-End C-Home", "|1\n2\n3"},
      {"one two\nthree", "C-Right C-Right C-Right C-Left 'x'", "one two\nx|three"},
      {"ab\ncd", "Right S-Down C-X Home C-V", "b\nc|ad"},
  };
  KW_RichEdit& edit = AddEdit();
  for (const auto& test : cases) {
    edit.SetText(test.text);
    edit.SetCaret(0);
    Type(test.keys);
    EXPECT_EQ(Show(edit), test.result) << test.text << ": " << test.keys;
  }
}

TEST_F(RichEditTest, PointerSelectsAcrossLines) {
  KW_RichEdit& edit = AddEdit("abcdefg hijk\nlm\n\nop");
  Click(95, 5);
  EXPECT_EQ(edit.GetCaret(), (KW_RichEdit::Caret{0, 8}));
  EXPECT_EQ(edit.GetCaretRect(), Rect::At(80, 0, 3, 12));
  Click(2, 17);
  EXPECT_EQ(edit.GetCaret(), (KW_RichEdit::Caret{1, 0}));
  EXPECT_EQ(edit.GetCaretRect(), Rect::At(0, 12, 3, 12));
  // The same offset as after the first click; only the line tells the two carets apart.
  EXPECT_EQ(edit.caret(), 8u);

  // The press puts the anchor behind "lm" in the third line, and the move takes the caret up to
  // column 3 of the first, so the caret lies before its anchor.
  Press(21, 30);
  desktop_.MouseMove(31, 5);
  Release(31, 5);
  EXPECT_EQ(Show(edit), "abc[|defg hijk\nlm]\n\nop");
  Type("Back");
  EXPECT_EQ(Show(edit), "abc|\n\nop");
  desktop_.DoubleClick(MouseButton::kLeft, 80, 30);
  EXPECT_EQ(Show(edit), "abc\n\n[op|]");
}

TEST_F(RichEditTest, SelectingGoesOnOutside) {
  KW_RichEdit& edit = AddEdit("1\n2\n3\n4\n5\n6\n7\n8\n9");
  Press(1, 30);
  desktop_.MouseMove(30, 55);
  // Seven frames scroll only three lines, as the clock sets the pace and not the number of frames.
  // The pointer at 55 is then over line (55 + 36) / 12 = 7, which holds the "8".
  for (int time = 0; time <= 150; time += 25) {
    SetClockForTest(time);
    Frame();
  }
  EXPECT_EQ(Show(edit), "1\n2\n[3\n4\n5\n6\n7\n8|]\n9");
  Release(30, 55);
  SetClockForTest(1000);
  Frame();
  EXPECT_EQ(Show(edit), "1\n2\n[3\n4\n5\n6\n7\n8|]\n9");
}

TEST_F(RichEditTest, EnterSendsWhereShiftBreaksTheLine) {
  KW_RichEdit& edit = AddEdit("", {"ShiftReturn=true"});
  int keys = 0;
  edit.on_key_down = [&](KeyCode key) {
    // Returning false doesn't claim the key, and still a plain Enter must not break the line.
    keys += key == KeyCode::kEnter;
    return false;
  };
  Type("'a' S-Enter 'b'");
  EXPECT_EQ(Show(edit), "a\nb|");
  EXPECT_EQ(keys, 0);
  Type("Enter");
  EXPECT_EQ(Show(edit), "a\nb|");
  EXPECT_EQ(keys, 1);
}

TEST_F(RichEditTest, KeepsToItsLines) {
  KW_RichEdit& edit = AddEdit("", {"MaxLines=3"});
  Type("'a' Enter 'b' Enter 'c'");
  EXPECT_EQ(Show(edit), "a\nbc|");
  // The second Enter was not taken, but a paste can still fill the third line. What follows the
  // "2" is dropped.
  clipboard_->text = "1\n2\r\n3\n4";
  Type("C-V");
  EXPECT_EQ(edit.text(), "a\nbc1\n2");

  // A text that is too long goes on in the last line, and the caret stays in sight.
  edit.SetText("abcdefgh abcdefgh abcdefgh abcdefgh abcdefgh");
  Type("C-End");
  Frame();
  EXPECT_EQ(edit.line_count(), 3);
  // The last line holds 26 characters, or 260 pixels. The view moves sideways until the caret, 3
  // pixels wide, ends at the right edge: 97 + 3 = 100.
  EXPECT_EQ(edit.GetCaretRect(), Rect::At(97, 24, 3, 12));
  Type("C-Home");
  Frame();
  EXPECT_EQ(edit.GetCaretRect(), Rect::At(0, 0, 3, 12));
}

TEST_F(RichEditTest, ShowsItsBeginningUntilSomebodyWritesThere) {
  KW_RichEdit& edit = AddEdit("a\nb\nc\nd\ne\nf");
  Type("C-End");
  Frame();
  // Without the focus, a caret at the end doesn't move the view. With it, the view goes to 6 * 12
  // - 48 = 24.
  desktop_.SetFocus(nullptr);
  edit.SetText("1\n2\n3\n4\n5\n6");
  edit.SetCaret(edit.text().size());
  Frame();
  EXPECT_EQ(edit.scrollbar().value(), 0);
  edit.SetFocus();
  Frame();
  EXPECT_EQ(edit.scrollbar().value(), 24);
}

TEST_F(RichEditTest, TheViewFollowsTheCaret) {
  KW_RichEdit& edit = AddEdit("1\n2\n3\n4\n5\n6");
  EXPECT_TRUE(edit.scrollbar().visible());
  Type("Down Down Down Down");
  Frame();
  EXPECT_EQ(edit.scrollbar().value(), 12);
  EXPECT_EQ(edit.GetCaretRect().top, 36);

  desktop_.MouseMove(5, 5);
  // The wheel may leave the caret out of sight, and the next edit brings it back: its line ends at
  // 60, and 60 - 48 = 12.
  EXPECT_TRUE(desktop_.MouseWheel(1));
  Frame();
  EXPECT_EQ(edit.scrollbar().value(), 0);
  Type("Delete");
  Frame();
  EXPECT_EQ(edit.scrollbar().value(), 12);
  Click(110, 45);
  EXPECT_EQ(edit.scrollbar().value(), 24);
  EXPECT_TRUE(edit.focused());

  // A field that grows with its text never has to scroll.
  edit.on_text_changed = [&] { edit.SetHeight(edit.line_count() * edit.line_height()); };
  Type("C-End Enter Enter 'x'");
  Frame();
  EXPECT_EQ(edit.height(), 8 * 12);
  EXPECT_EQ(edit.scrollbar().value(), 0);
  EXPECT_FALSE(edit.scrollbar().visible());
  edit.Clear();
  EXPECT_EQ(edit.height(), 12);
}

TEST_F(RichEditTest, DrawsOnlyWhatIsInSight) {
  std::string text;
  for (int i = 0; i < 1000; ++i) text += "line " + std::to_string(i) + "\n";
  KW_RichEdit& edit = AddEdit(text, {"ShowHintWhenEmpty=true", "Hint=hint"});
  EXPECT_THAT(font_->TakePainted(), ElementsAre("line 0", "line 1", "line 2", "line 3"));
  edit.SetCaret(text.find("500"));
  Type("'x'");
  font_->measured.clear();
  Frame();
  EXPECT_THAT(font_->TakePainted(), ElementsAre("line 497", "line 498", "line 499", "line x500"));
  font_->measured.clear();
  Type("'y'");
  Frame();
  // Only the line that was typed into is measured again, not the other thousand.
  EXPECT_THAT(font_->measured, testing::Each(testing::HasSubstr("line x")));
  EXPECT_FALSE(Frame());

  edit.Clear();
  Frame();
  EXPECT_THAT(font_->TakePainted(), testing::Contains("hint"));
}

// --- Long random sequences of keys ---

// The same text as a plain list of characters. Lines are told by the field.
class PlainText {
 public:
  using Characters = std::vector<std::string>;

  // The list counts whole characters but the field counts bytes, so offsets are compared as the
  // length of the joined text.
  std::string GetText() const { return Join(0, characters.size()); }
  size_t GetCaret() const { return Join(0, caret).size(); }
  std::string GetSelected() const { return Join(std::min(caret, anchor), std::max(caret, anchor)); }

  void Insert(const Characters& typed) {
    const auto first = characters.begin() + std::min(caret, anchor);
    const auto place = characters.erase(first, characters.begin() + std::max(caret, anchor));
    // The caret is worked out before the insertion, since inserting may invalidate the iterator.
    caret = anchor = place - characters.begin() + typed.size();
    characters.insert(place, typed.begin(), typed.end());
  }
  void Delete(int direction) {
    // With nothing selected, the neighbour is selected and then replaced by nothing. At either end
    // Move clamps, the selection stays empty and nothing is deleted.
    if (caret == anchor) Move(caret + direction, /*select=*/true);
    Insert({});
  }
  void Move(ptrdiff_t position, bool select) {
    // The position is signed, so that a step back from 0 arrives as -1 and is clamped to 0.
    caret = std::clamp<ptrdiff_t>(position, 0, characters.size());
    if (!select) anchor = caret;
  }

  Characters characters;
  size_t caret = 0;
  size_t anchor = 0;

 private:
  std::string Join(size_t start, size_t end) const {
    std::string text;
    for (size_t i = start; i < end; ++i) text += characters[i];
    return text;
  }
};

class RandomTyping {
 public:
  RandomTyping(KW_RichEdit& edit, unsigned seed) : edit_(edit), random_(seed) {}

  // The keys, after the plain text has taken them.
  std::string Next() {
    // Some of these are several code points long, yet each is one entry of the list and must be
    // one step for the caret.
    const std::string_view characters[] = {"a",  "b",  "i",    ".",          "中",
                                           "文", "，", "👋🏽", "👩‍👧"};
    const bool select = random_() % 3 == 0;
    const std::string shift = select ? "S-" : "";
    const int action = random_() % 20;
    // Up and Down in a row aim at the column where the first of them began. Copying keeps it too,
    // and pasting drops it only when something is inserted.
    if (action < 10 || action > 13) column_.reset();
    switch (action) {
      case 0:
      case 1:
        return Delete("Back", -1);
      case 2:
        return Delete("Delete", 1);
      case 3:
        plain.Insert({"\n"});
        return "Enter";
      case 4:
      case 5:
        return Step(shift + "Left", -1, select);
      case 6:
      case 7:
        return Step(shift + "Right", 1, select);
      case 8:
        return MoveInLine(shift + "Home", 0, select);
      case 9:
        return MoveInLine(shift + "End", 1000, select);
      case 10:
        // Copying nothing empties copied_ as well, and a later paste is then skipped, so it
        // doesn't matter what the field's clipboard still holds.
        copied_ = {plain.characters.begin() + std::min(plain.caret, plain.anchor),
                   plain.characters.begin() + std::max(plain.caret, plain.anchor)};
        return copied_.empty() ? "" : "C-C";
      case 11:
        // The limit stops repeated copying and pasting from growing the text without end.
        if (copied_.empty() || plain.characters.size() > 150) return "";
        column_.reset();
        plain.Insert(copied_);
        return "C-V";
      case 12:
        return MoveByLine(shift + "Up", -1, select);
      case 13:
        return MoveByLine(shift + "Down", 1, select);
      case 14:
        plain.Insert({" "});
        return "Blank";
      default:
        const std::string_view typed = characters[random_() % std::size(characters)];
        plain.Insert({std::string(typed)});
        return "'" + std::string(typed) + "'";
    }
  }

  PlainText plain;

 private:
  std::string Delete(const char* key, int direction) {
    plain.Delete(direction);
    return key;
  }

  std::string Step(std::string key, int direction, bool select) {
    // Without Shift, an arrow only closes a selection: with the anchor at 2 and the caret at 5,
    // Left goes to 2 and Right stays at 5.
    const bool leaves_selection = plain.caret != plain.anchor && !select;
    const size_t end =
        direction < 0 ? std::min(plain.caret, plain.anchor) : std::max(plain.caret, plain.anchor);
    plain.Move(leaves_selection ? end : plain.caret + direction, select);
    return key;
  }

  // Where the characters of a line begin and end, counted from the caret.
  std::string MoveInLine(std::string key, size_t column, bool select) {
    MoveTo(edit_.GetCaret().line, column, select);
    return key;
  }

  std::string MoveByLine(std::string key, int lines, bool select) {
    const KW_RichEdit::Caret caret = edit_.GetCaret();
    const size_t line_start = edit_.caret() - caret.column;
    if (!column_) {
      // Behind ten characters, blanks are out of sight.
      column_ = std::min<size_t>(
          CountChars(std::string_view(edit_.text()).substr(line_start, caret.column)), 10);
    }
    MoveTo(std::clamp(caret.line + lines, 0, edit_.line_count() - 1), *column_, select);
    return key;
  }

  // Wraps the field's text anew at the same width and finds the line's first character there. A
  // column beyond the line, such as the 1000 for End, becomes the line's length.
  void MoveTo(int line, size_t column, bool select) {
    WrappedText lines;
    lines.SetText(edit_.text(), Measure);
    lines.SetFormat({100}, Measure);
    const size_t start = lines.GetRange(line).start;
    const size_t length = CountChars(lines[line]);
    plain.Move(
        CountChars(std::string_view(edit_.text()).substr(0, start)) + std::min(column, length),
        select);
  }

  static int Measure(std::string_view text) { return static_cast<int>(CountChars(text)) * 10; }

  KW_RichEdit& edit_;
  std::mt19937 random_;
  PlainText::Characters copied_;
  std::optional<size_t> column_;
};

TEST_F(RichEditTest, LongTypingAgreesWithPlainText) {
  KW_RichEdit& edit = AddEdit();
  // A seed always gives the same random numbers, and a failure prints all keys so far, so it can
  // be played again.
  for (unsigned seed = 0; seed < 20; ++seed) {
    edit.Clear();
    RandomTyping typing(edit, seed);
    std::string typed;
    for (int i = 0; i < 1000; ++i) {
      const std::string keys = typing.Next();
      typed += keys + " ";
      if (keys == "Blank") {
        desktop_.Char(" ");
      } else {
        Type(keys);
      }
      ASSERT_EQ(edit.text(), typing.plain.GetText()) << typed;
      ASSERT_EQ(edit.caret(), typing.plain.GetCaret()) << typed << "\n" << Show(edit);
      ASSERT_EQ(edit.GetSelectedText(), typing.plain.GetSelected()) << typed;
    }
  }
}

}  // namespace
}  // namespace quorli
