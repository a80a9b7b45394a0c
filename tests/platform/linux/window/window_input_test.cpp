/*
 * Feeds made-up SDL events to WindowInput and compares the calls that reach its client, recorded
 * as strings in their order. No window is needed. Each Translate() starts with a fresh
 * WindowInput, so held keys, click counts and pending text never leak from one list of events into
 * another; only the clipboard is shared, and the test that replaces it resets it. The key numbers
 * are Windows virtual-key codes, such as 13 for Enter and 86 for V.
 */
#include "platform/linux/window/window_input.h"

#include <gmock/gmock.h>

#include "kit/base/clipboard.h"
#include "tests/platform/linux/recording_client.h"
#include "tests/support/sdl_events.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> Translate(const std::vector<SDL_Event>& events,
                                   bool developer_keys = false) {
  RecordingClient client;
  WindowInput input(client, developer_keys);
  for (const SDL_Event& event : events) input.Handle(event);
  // Text is held back until something other than text follows, so text at the end of the list
  // would be missing without this.
  input.FlushText();
  return client.calls;
}

// The first event ends with a zero width joiner, which binds the woman and the rocket into a
// single emoji. Passed on separately, the two would fall apart. Enter ends the text, so "a" starts
// a new one.
TEST(WindowInputTest, KeepsTextTogetherThatSdlCuts) {
  EXPECT_THAT(Translate({TextEvent("今天很好👩🏽‍"), TextEvent("🚀"),
                         KeyEvent(SDL_KEYDOWN, SDLK_RETURN), TextEvent("a")}),
              ElementsAre("Text 今天很好👩🏽‍🚀", "KeyDown 13", "Text a"));
}

TEST(WindowInputTest, TranslatesKeys) {
  // The Russian layout has this letter on the V key. Its key code says nothing of V, so the
  // scancode must decide, or Ctrl+V would fail on such a layout.
  const SDL_Event cyrillic_v = [] {
    SDL_Event event = KeyEvent(SDL_KEYDOWN, 0x43C, KMOD_LCTRL);
    event.key.keysym.scancode = SDL_SCANCODE_V;
    // Keeps its distance from the V pressed before, or this could count as the same key pressed
    // twice.
    event.key.timestamp = 1000;
    return event;
  }();
  // Keypad 4 is the left arrow (37) without Num Lock. With it, the key gives no call, nor does the
  // volume key, so seven events make five calls.
  EXPECT_THAT(
      Translate({KeyEvent(SDL_KEYDOWN, SDLK_v), KeyEvent(SDL_KEYUP, SDLK_7), cyrillic_v,
                 KeyEvent(SDL_KEYDOWN, SDLK_KP_4), KeyEvent(SDL_KEYDOWN, SDLK_KP_4, KMOD_NUM),
                 KeyEvent(SDL_KEYDOWN, SDLK_F12), KeyEvent(SDL_KEYDOWN, SDLK_VOLUMEUP)}),
      ElementsAre("KeyDown 86", "KeyUp 55", "KeyDown 86", "KeyDown 37", "KeyDown 123"));
}

// Holding the key must not go back several steps, so the repeat is dropped. The release is still
// passed on as a key.
TEST(WindowInputTest, EscapeLeadsOneStepBack) {
  SDL_Event repeated = KeyEvent(SDL_KEYDOWN, SDLK_ESCAPE);
  repeated.key.repeat = 1;
  EXPECT_THAT(
      Translate({KeyEvent(SDL_KEYDOWN, SDLK_ESCAPE), repeated, KeyEvent(SDL_KEYUP, SDLK_ESCAPE)}),
      ElementsAre("Command 1 0", "KeyUp 27"));
}

TEST(WindowInputTest, TellsAKeyThatIsHeldOrPressedTwice) {
  const auto enter = [](Uint32 type, Uint32 time, Uint8 repeat = 0) {
    SDL_Event event = KeyEvent(type, SDLK_RETURN);
    event.key.timestamp = time;
    event.key.repeat = repeat;
    return event;
  };
  SDL_Event tab = KeyEvent(SDL_KEYDOWN, SDLK_TAB);
  tab.key.timestamp = 4000;
  // Enter at 2100 is "again", as it comes 100 after the release. At 3000 it is 900 after the last
  // press and counts as new. At 4100 it follows Tab, a different key, and is new as well.
  EXPECT_THAT(Translate({enter(SDL_KEYDOWN, 1000), enter(SDL_KEYDOWN, 1600, 1),
                         enter(SDL_KEYUP, 2000), enter(SDL_KEYDOWN, 2100), enter(SDL_KEYUP, 2200),
                         enter(SDL_KEYDOWN, 3000), tab, enter(SDL_KEYDOWN, 4100)}),
              ElementsAre("KeyDown 13", "KeyDown again 13", "KeyUp 13", "KeyDown again 13",
                          "KeyUp 13", "KeyDown 13", "KeyDown 9", "KeyDown 13"));
  // A third press counts as a new one.
  EXPECT_THAT(Translate({enter(SDL_KEYDOWN, 1000), enter(SDL_KEYUP, 1050), enter(SDL_KEYDOWN, 1300),
                         enter(SDL_KEYUP, 1350), enter(SDL_KEYDOWN, 1600)}),
              ElementsAre("KeyDown 13", "KeyUp 13", "KeyDown again 13", "KeyUp 13", "KeyDown 13"));
}

TEST(WindowInputTest, DeveloperKeysNeedTheirSwitch) {
  const std::vector<SDL_Event> keys = {KeyEvent(SDL_KEYUP, SDLK_F1),
                                       KeyEvent(SDL_KEYUP, SDLK_F2, KMOD_LCTRL)};
  EXPECT_THAT(Translate(keys), ElementsAre("KeyUp 112", "KeyUp 113"));
  // The command comes in addition to the key, not in its place, and F2 with Control gives none.
  EXPECT_THAT(Translate(keys, true), ElementsAre("Command 2 3", "KeyUp 112", "KeyUp 113"));
}

TEST(WindowInputTest, PointerMovesOnlyWhilePressed) {
  // The same motion is a hover or a move depending on whether a button is down. A drag may leave
  // the window, hence the negative coordinate.
  EXPECT_THAT(Translate({MotionEvent(1, 2), ButtonEvent(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 1, 2),
                         MotionEvent(-3, 4), ButtonEvent(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, -3, 4),
                         MotionEvent(5, 6)}),
              ElementsAre("Hover 1 2", "Down 0 1 2", "Move 0 -3 4", "Up 0 -3 4", "Hover 5 6"));
}

TEST(WindowInputTest, DoubleClickIsTwoClicksAndMore) {
  const auto down = [](int x, Uint8 clicks) {
    return ButtonEvent(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, x, 9, clicks);
  };
  const auto up = [](int x, Uint8 clicks) {
    return ButtonEvent(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, x, 9, clicks);
  };
  // A shift of one pixel still makes a double click, reported after the release and at its place.
  // The third press is an ordinary one again and ends in a triple click.
  EXPECT_THAT(Translate({down(8, 1), up(8, 1), down(9, 2), up(10, 2), down(9, 3), up(9, 3)}),
              ElementsAre("Down 0 8 9", "Up 0 8 9", "Second down 0 9 9", "Up 0 10 9",
                          "DoubleClick 10 9", "Down 0 9 9", "Up 0 9 9", "TripleClick 9 9"));
  // The second press became a drag.
  EXPECT_THAT(Translate({down(9, 1), up(9, 1), down(9, 2), up(50, 2)}),
              ElementsAre("Down 0 9 9", "Up 0 9 9", "Second down 0 9 9", "Up 0 50 9"));
  // Two things that stand side by side are clicked one after the other, and the second one again.
  EXPECT_THAT(Translate({down(30, 1), up(30, 1), down(55, 2), up(55, 2), down(55, 3), up(55, 3)}),
              ElementsAre("Down 0 30 9", "Up 0 30 9", "Down 0 55 9", "Up 0 55 9",
                          "Second down 0 55 9", "Up 0 55 9", "DoubleClick 55 9"));
}

TEST(WindowInputTest, RightClickIsALongPress) {
  EXPECT_THAT(Translate({ButtonEvent(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT, 7, 8),
                         ButtonEvent(SDL_MOUSEBUTTONUP, SDL_BUTTON_RIGHT, 7, 8)}),
              ElementsAre("Down 0 7 8", "LongPress", "Up 0 7 8"));
}

TEST(WindowInputTest, WheelCountsInNotches) {
  SDL_Event wheel{};
  wheel.type = SDL_MOUSEWHEEL;
  wheel.wheel.mouseX = 30;
  wheel.wheel.mouseY = 40;
  // Only the precise amount is filled in below, so the whole-number field stays 0 and cannot be
  // the source. A notch is 120, and -1.5 * 120 = -180.
  EXPECT_THAT(Translate({wheel}), IsEmpty());
  wheel.wheel.preciseY = -1.5f;
  EXPECT_THAT(Translate({wheel}), ElementsAre("Wheel 30 40 -180"));
}

// Holds a picture and no text, as after copying an image.
class PictureClipboard : public Clipboard {
 public:
  std::optional<std::string> GetText() override { return std::nullopt; }
  bool SetText(const std::string&) override { return false; }
  bool HasBitmap() override { return true; }
};

TEST(WindowInputTest, PastedPictureHidesTheKeyThatPastedIt) {
  std::vector<SDL_Event> keys = {KeyEvent(SDL_KEYDOWN, SDLK_v), KeyEvent(SDL_KEYUP, SDLK_v),
                                 KeyEvent(SDL_KEYDOWN, SDLK_v, KMOD_RCTRL),
                                 KeyEvent(SDL_KEYUP, SDLK_v)};
  keys[2].key.timestamp = 1000;
  // First without a picture, to show that the same keys then pass unchanged.
  EXPECT_THAT(Translate(keys), ElementsAre("KeyDown 86", "KeyUp 86", "KeyDown 86", "KeyUp 86"));
  SetClipboard(std::make_unique<PictureClipboard>());
  // The press of V has already gone out when the picture is found. Instead of its release the
  // client gets the command and the release of Control (17).
  EXPECT_THAT(Translate(keys),
              ElementsAre("KeyDown 86", "KeyUp 86", "KeyDown 86", "Command 148 0", "KeyUp 17"));
  SetClipboard(nullptr);
}

}  // namespace
}  // namespace quorli
