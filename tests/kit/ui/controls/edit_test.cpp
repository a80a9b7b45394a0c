/*
 * Types, clicks and pastes into a single-line edit and compares the result as a string, in which |
 * is the caret and brackets enclose the selection. Type sends keys to the focused edit, clipboard_
 * stands in for the system's clipboard, and the callbacks of edit and desktop record what is
 * reported. As characters are 10 pixels wide, an x position divided by 10 tells the place in the
 * text.
 */
#include "kit/ui/controls/edit.h"

#include "tests/kit/ui/edit_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Two emoji joined by a zero-width joiner, so three code points that count as one character. As a
// macro it can stand between string literals, which the compiler joins.
#define FAMILY "👩‍👧"
// A hand and its skin tone, two code points that make one character.
#define WAVE "👋🏽"

// An edit at the left edge, 10 characters wide, that has the focus.
class EditTest : public EditFixture {
 protected:
  // Returns the edit focused and drawn once. The text comes after the properties, so it meets
  // their limits. The height is given as 0, yet presses at y 5 reach the edit, because it sets its
  // own height. The name is fixed, so a test can have one such edit.
  KW_Edit& AddEdit(std::string_view text, std::initializer_list<std::string_view> properties = {}) {
    KW_Edit& edit =
        Add<KW_Edit>(ControlType::kEdit, "a", Rect::At(0, 0, 100, 0), {kFont10, "Color=0 0 0 0"});
    for (const std::string_view property : properties) Set("a", property);
    edit.SetText(text);
    edit.SetFocus();
    Frame();
    return edit;
  }
};

TEST_F(EditTest, KeysEditAsEverywhere) {
  // Quoted keys are typed characters, the others are key presses, with S- for Shift and C- for
  // Control. For example, "Right S-Right C-X End C-V C-V" on "abcd" cuts the b and pastes it twice
  // behind "acd". Back removes a whole visible character: in the last case the e goes together
  // with its accent.
  const struct {
    const char* text;
    const char* keys;
    const char* result;
  } cases[] = {
      {"abc", "Right 'x' 'y'", "axy|bc"},
      {"abc", "End 'd' Left Left Back", "a|cd"},
      {"abc", "Delete End Delete Home Back", "|bc"},
      {"a" FAMILY WAVE "b", "End Left Left Back", "a|" WAVE "b"},
      {"a" FAMILY WAVE "b", "Right Delete S-Right", "a[" WAVE "|]b"},
      {"中文字", "Right Right Back '國'", "中國|字"},
      {"one  two three", "C-Right C-Right C-Right C-Left", "one  two |three"},
      {"one two", "S-C-Right S-Right", "[one t|]wo"},
      {"one two", "End S-C-Left 'x'", "one x|"},
      {"abcd", "Right S-Right S-Right S-Right S-Left Left", "a|bcd"},
      {"abcd", "Right S-Right S-Right Right", "abc|d"},
      {"abcd", "S-End Back", "|"},
      {"abcd", "End S-Left S-Left", "ab[|cd]"},
      {"abcd", "C-A 'x'", "x|"},
      {"abcd", "Right S-Right C-X End C-V C-V", "acdbb|"},
      {"abcd", "C-A C-C Home C-V", "abcd|abcd"},
      {"abcd", "Up Down Enter Space", "|abcd"},
      {"one two  three", "End C-Back C-Back", "one |"},
      {"one two  three", "C-Right C-Delete", "one |three"},
      {"你好，世界 ", "End C-Back Left C-Delete", "你好|"},
      {"cafe\u0301s", "End Back Back", "caf|"},
  };
  KW_Edit& edit = AddEdit("");
  for (const auto& test : cases) {
    edit.SetText(test.text);
    edit.SetCaret(0);
    Type(test.keys);
    EXPECT_EQ(Show(edit), test.result) << test.text << ": " << test.keys;
  }
}

TEST_F(EditTest, OnlyGoodTextGetsIn) {
  KW_Edit& edit = AddEdit("abcd", {"MaxLength=5"});
  edit.SetCaret(4);
  // The limit counts visible characters: the family is the fifth and fits, the x would be the
  // sixth.
  Type("'" FAMILY "' 'x'");
  EXPECT_EQ(Show(edit), "abcd" FAMILY "|");

  // What has no room behind a pasted text falls off.
  edit.SetText("abcde");
  edit.SetCaret(2);
  clipboard_->text = "12";
  Type("C-V");
  EXPECT_EQ(Show(edit), "ab12|c");

  edit.accepts_character = [](std::string_view character) {
    // Characters come one at a time as UTF-8. Bytes compare as unsigned, so one like 中, which
    // begins with 0xE4, is above "9" and is refused.
    return character >= "0" && character <= "9";
  };
  edit.SetText("");
  clipboard_->text = "NT$ 1,20";
  Type("'7' 'x' '中' C-V");
  EXPECT_EQ(Show(edit), "7120|");
  // A number ends with its point, until it is changed.
  edit.ends_text = ".";
  // The point isn't inserted; it closes the number to what follows. In the second case the 5 is
  // refused, Back removes the 2 and opens the number again, and "34" remains. A refused character
  // such as q closes nothing, while a pasted point does. SetText("") opens it too, or the second
  // case couldn't begin after the first.
  const struct {
    const char* pasted;
    const char* keys;
    const char* result;
  } numbers[] = {{"", "'2' '5' '.' '5' '0'", "25|"},
                 {"", "'2' '.' '5' Back '3' '4'", "34|"},
                 {"", "'2' '.' C-A '3'", "3|"},
                 {"", "'1' '2' 'q' '0' '0'", "1200|"},
                 {"NT$ 1,20", "C-V '5'", "1205|"},
                 {"25.", "C-V '5' '0'", "25|"},
                 {"25.", "'1' C-A C-V '5' Back '6' '7'", "267|"}};
  for (const auto& [pasted, keys, result] : numbers) {
    clipboard_->text = pasted;
    edit.SetText("");
    Type(keys);
    EXPECT_EQ(Show(edit), result) << keys;
  }
  edit.accepts_character = nullptr;

  // One line stays one line.
  clipboard_->text = "a\r\nb\n\n";
  Type("C-A C-V");
  // A line break between the lines becomes one space, also as \r\n, and those at the end are
  // dropped.
  EXPECT_EQ(edit.text(), "a b");
  clipboard_->text = std::nullopt;
  Type("C-A C-V");
  // With nothing on the clipboard, pasting must not delete the selection.
  EXPECT_EQ(Show(edit), "[a b|]");
}

TEST_F(EditTest, PointerSelects) {
  KW_Edit& edit = AddEdit("one two");
  int menus = 0;
  desktop_.on_edit_menu = [&](KW_EditBase& field) { menus += &field == &edit; };
  desktop_.SetFocus(nullptr);

  // A click goes to the nearest gap between characters: 24 is closer to 20, 26 is closer to 30.
  Click(24, 5);
  EXPECT_TRUE(edit.focused());
  EXPECT_EQ(Show(edit), "on|e two");
  Click(26, 5);
  EXPECT_EQ(Show(edit), "one| two");
  Click(99, 5);
  EXPECT_EQ(Show(edit), "one two|");
  // The menu is offered for a selection, so plain clicks don't open it.
  EXPECT_EQ(menus, 0);

  Press(11, 5);
  // The pressed edit keeps getting the moves outside its bounds, and the caret stops at the start
  // of the text.
  desktop_.MouseMove(-20, 30);
  EXPECT_EQ(Show(edit), "[|o]ne two");
  desktop_.MouseMove(51, 30);
  Release(51, 30);
  EXPECT_EQ(Show(edit), "o[ne t|]wo");
  EXPECT_EQ(menus, 1);
  desktop_.MouseMove(80, 5);
  EXPECT_EQ(Show(edit), "o[ne t|]wo");

  // A right click is a long press in between.
  Press(31, 5);
  desktop_.MouseDown(MouseButton::kRight, 31, 5);
  desktop_.MouseUp(MouseButton::kRight, 31, 5);
  Release(31, 5);
  EXPECT_EQ(menus, 2);
  EXPECT_EQ(Show(edit), "o[ne t|]wo");
  Click(31, 5);
  EXPECT_EQ(Show(edit), "one| two");

  desktop_.KeyDown(KeyCode::kShift);
  Click(70, 5);
  desktop_.KeyUp(KeyCode::kShift);
  EXPECT_EQ(Show(edit), "one[ two|]");

  desktop_.DoubleClick(MouseButton::kLeft, 29, 5);
  EXPECT_EQ(Show(edit), "[one|] two");
  desktop_.DoubleClick(MouseButton::kLeft, 90, 5);
  EXPECT_EQ(Show(edit), "one [two|]");
  // A word ends where the kind of character changes, so neither the comma nor the Latin letters
  // belong to it.
  edit.SetText("你好，世界ok!");
  desktop_.DoubleClick(MouseButton::kLeft, 39, 5);
  EXPECT_EQ(Show(edit), "你好，[世界|]ok!");
}

TEST_F(EditTest, WithoutPastingNothingIsSelected) {
  KW_Edit& edit = AddEdit("abcd", {"AllowPaste=false"});
  int menus = 0;
  desktop_.on_edit_menu = [&](KW_EditBase&) { ++menus; };
  clipboard_->text = "x";
  Type("S-Right C-A C-V C-C C-X");
  Press(1, 5);
  desktop_.MouseMove(31, 5);
  Release(31, 5);
  desktop_.DoubleClick(MouseButton::kLeft, 5, 5);
  desktop_.MouseUp(MouseButton::kRight, 5, 5);
  edit.SelectAtCaret();
  // The drag still moves the caret, from 0 to 3, but selects nothing, and the double click leaves
  // it there.
  EXPECT_EQ(Show(edit), "abc|d");
  EXPECT_EQ(clipboard_->text, "x");
  EXPECT_EQ(menus, 0);
}

TEST_F(EditTest, PasswordsAreNeverShown) {
  KW_Edit& edit = AddEdit("中文字", {"PasswordChar=*"});
  font_->TakePainted();
  Click(21, 5);
  Type("S-Left C-C");
  Frame();
  EXPECT_EQ(Show(edit), "中[|文]字");
  // Copying gives what is on the screen, not the text behind it.
  EXPECT_EQ(clipboard_->text, "*");
  edit.SetText("秘密");
  Frame();
  // The list would also hold the real text if any frame had passed it to the font.
  EXPECT_THAT(font_->TakePainted(), ElementsAre("**"));
  edit.SetPasswordChar("");
  Frame();
  EXPECT_THAT(font_->TakePainted(), ElementsAre("秘密"));
}

TEST_F(EditTest, TheCaretStaysInSight) {
  KW_Edit& edit = AddEdit("");
  for (const HorizontalAlign align : {HorizontalAlign::kLeft, HorizontalAlign::kRight}) {
    KW_Font font = edit.font();
    font.align = align;
    edit.SetFont(font);
    edit.SetText("0123456789abcdefghij");
    Type("Home");
    EXPECT_EQ(edit.GetCaretRect().left, 0);
    Type("End");
    // The text of 200 pixels is shifted by 110 to the left, so 52 is 162 within it, next to
    // character 16 at 160 - 110 = 50.
    EXPECT_EQ(edit.GetCaretRect().left, 90);
    // The text moves only when it must.
    Click(52, 5);
    EXPECT_EQ(Show(edit), "0123456789abcdef|ghij");
    EXPECT_EQ(edit.GetCaretRect().left, 50);

    edit.SetText("ab");
    Type("End");
    // Right-aligned, the text ends at the edge of 100, and the caret is moved in to 97 to stay
    // visible.
    EXPECT_EQ(edit.GetCaretRect().left, align == HorizontalAlign::kLeft ? 20 : 97);
  }
}

TEST_F(EditTest, TellsWhatHappens) {
  std::vector<std::string> heard;
  const auto take_heard = [&] { return std::exchange(heard, {}); };
  KW_Edit& edit = AddEdit("");
  edit.on_text_changed = [&] { heard.push_back("text " + edit.text()); };
  edit.on_key_down = [&](KeyCode key) {
    heard.push_back("key " + std::to_string(static_cast<int>(key)));
    return false;
  };
  edit.on_click = [&] { heard.push_back("click"); };
  desktop_.on_caret_moved = [&](KW_EditBase& field) {
    heard.push_back("caret " + std::to_string(field.caret()));
  };

  EXPECT_TRUE(edit.SetText("ab"));
  EXPECT_FALSE(edit.SetText("ab"));
  EXPECT_THAT(take_heard(), ElementsAre("text ab"));
  // Keys are reported by their codes, typed characters by the new text. Back changes the text
  // before its key is reported. The caret is told once, during the frame and with its last place,
  // however often it moved.
  Type("End 'c' Back Enter Space C-C");
  Frame();
  EXPECT_THAT(take_heard(), ElementsAre("key 35", "text abc", "text ab", "key 8", "key 13",
                                        "key 32", "key 17", "caret 2"));
  Frame();
  EXPECT_THAT(take_heard(), ElementsAre());

  std::string sounds;
  desktop_.on_play_sound = [&](const std::string& file) { sounds += file; };
  Set("a", "KeyDownSound=k");
  Set("a", "BackKeyDownSound=b");
  Set("a", "BufferEndSound=e");
  Type("Home A Back Delete Delete Delete");
  EXPECT_EQ(sounds, "kbbee");
}

TEST_F(EditTest, HintStandsInEmptyFields) {
  KW_Edit& edit = AddEdit("", {"Hint=name", "ShowHintWhenEmpty=true"});
  EXPECT_THAT(font_->TakePainted(), ElementsAre("name"));
  edit.SetEnabled(false);
  font_->TakePainted();
  edit.SetText("x");
  Frame();
  EXPECT_THAT(font_->TakePainted(), ElementsAre("x"));
}

TEST_F(EditTest, RangesAreEditedAsOneCharacter) {
  KW_Edit& edit = AddEdit("hi @ann and @bob!");
  edit.AddRange(1, {3, 7});
  edit.AddRange(2, {12, 16});
  edit.SetCaret(3);
  Type("Right");
  EXPECT_EQ(Show(edit), "hi @ann| and @bob!");
  // Text put in before a range moves it along: the first range becomes 4 to 8 and the second 13 to
  // 17.
  Type("Left 'x' S-Right");
  EXPECT_EQ(Show(edit), "hi x[@ann|] and @bob!");
  edit.SetCaret(10);
  Click(67, 5);
  EXPECT_EQ(edit.FindRange(2), (TextRange{13, 17}));
  edit.SetCaret(17);
  Type("Back");
  EXPECT_EQ(Show(edit), "hi x@ann and |!");
  EXPECT_EQ(edit.FindRange(2), std::nullopt);
  edit.SetText("hello x@ann and !");
  // SetText keeps a range that lies in the unchanged part. The new beginning is three characters
  // longer, so 4 to 8 becomes 7 to 11.
  EXPECT_EQ(edit.FindRange(1), (TextRange{7, 11}));
  Type("Enter");
  EXPECT_EQ(edit.FindRange(1), std::nullopt);
}

}  // namespace
}  // namespace quorli
