#pragma once

namespace quorli {

// The keys that the program knows by name. Letters and digits have the codes of their capitals in
// ASCII: KeyCode{'V'}. Typed text never comes this way, it arrives as text.
enum class KeyCode : int {
  kNone = 0,
  kBackspace = 8,
  kTab = 9,
  kBackTab = 10,  // with Shift, for controls that have stops of their own
  kEnter = 13,
  kShift = 16,
  kControl = 17,
  kAlt = 18,
  kEscape = 27,
  kSpace = 32,
  kPageUp = 33,
  kPageDown = 34,
  kEnd = 35,
  kHome = 36,
  kLeft = 37,
  kUp = 38,
  kRight = 39,
  kDown = 40,
  kInsert = 45,
  kDelete = 46,
  kMenu = 93,
  kF1 = 112,
  kF2,
  kF3,
  kF4,
  kF5,
  kF6,
  kF7,
  kF8,
  kF9,
  kF10,
  kF11,
  kF12,
  kPlus = 187,
  kMinus = 189,
};

}  // namespace quorli
