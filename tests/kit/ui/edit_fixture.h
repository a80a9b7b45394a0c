/*
 * Lets a test drive a field with one string of key names and compare what the field holds with
 * another. Type cuts its script at blanks and passes each word either to the desktop as characters
 * or to TypeKey, which presses and releases the keys. Show puts the caret and selection into a
 * copy of the text. A clipboard kept in memory is installed as long as the fixture lives.
 */
#pragma once

#include <memory>
#include <optional>
#include <sstream>
#include <string>
#include <string_view>

#include "kit/ui/controls/edit_base.h"
#include "tests/kit/ui/control_fixture.h"
#include "tests/support/memory_clipboard.h"

namespace quorli {

// Types into fields and shows what they hold.
class EditFixture : public ControlTest {
 protected:
  EditFixture() {
    auto clipboard = std::make_unique<MemoryClipboard>();
    // The pointer is taken before the move gives the clipboard away, and is good until the
    // destructor takes the clipboard out.
    clipboard_ = clipboard.get();
    SetClipboard(std::move(clipboard));
  }
  ~EditFixture() override { SetClipboard(nullptr); }

  // Words stand for keys, with "S-" and "C-" for those held down; what is in quotes is typed.
  void Type(std::string_view keys) {
    // Quoted text cannot hold a blank, as it would be cut there; the key "Space" has its own word.
    std::istringstream words{std::string(keys)};
    for (std::string word; words >> word;) {
      if (word.front() == '\'') {
        desktop_.Char(std::string_view(word).substr(1, word.size() - 2));
      } else {
        TypeKey(word);
      }
    }
  }

  // The text, with a stroke at the caret and brackets around the selection.
  static std::string Show(const KW_EditBase& edit) {
    std::string shown = edit.text();
    const std::string_view selected = edit.GetSelectedText();
    if (selected.empty()) return shown.insert(edit.caret(), "|");
    // This distance only means something because the selection is a view into the field's own
    // text.
    const size_t start = selected.data() - edit.text().data();
    const bool caret_is_first = start == edit.caret();
    // The end goes in first, so that start still holds: "bc" of "abcd" gives "a[bc|]d", or
    // "a[|bc]d" with the caret in front.
    shown.insert(start + selected.size(), caret_is_first ? "]" : "|]");
    return shown.insert(start, caret_is_first ? "[|" : "[");
  }

  MemoryClipboard* clipboard_;

 private:
  static KeyCode KeyNamed(std::string_view name) {
    static const std::pair<std::string_view, KeyCode> kKeys[] = {
        {"Left", KeyCode::kLeft},      {"Right", KeyCode::kRight},
        {"Up", KeyCode::kUp},          {"Down", KeyCode::kDown},
        {"Home", KeyCode::kHome},      {"End", KeyCode::kEnd},
        {"PageUp", KeyCode::kPageUp},  {"PageDown", KeyCode::kPageDown},
        {"Back", KeyCode::kBackspace}, {"Delete", KeyCode::kDelete},
        {"Enter", KeyCode::kEnter},    {"Space", KeyCode::kSpace},
        {"Shift", KeyCode::kShift},    {"Control", KeyCode::kControl},
    };
    for (const auto& [key_name, key] : kKeys) {
      if (key_name == name) return key;
    }
    EXPECT_EQ(name.size(), 1u) << name;
    return KeyCode{name[0]};
  }

  void TypeKey(std::string_view name) {
    std::optional<KeyCode> modifier;
    if (name.starts_with("S-")) modifier = KeyCode::kShift;
    if (name.starts_with("C-")) modifier = KeyCode::kControl;
    // Modifiers nest: "C-S-Left" presses Control, Shift and Left and lets them go in reverse
    // order.
    if (modifier) {
      desktop_.KeyDown(*modifier);
      TypeKey(name.substr(2));
      desktop_.KeyUp(*modifier);
      return;
    }
    desktop_.KeyDown(KeyNamed(name));
    desktop_.KeyUp(KeyNamed(name));
  }
};

}  // namespace quorli
