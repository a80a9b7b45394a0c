/*
 * Checks how WindowInput turns SDL events into calls of its client, without a window. The helpers
 * build zeroed events with just the fields that matter, Translate() runs a list of them through a
 * new WindowInput, and the recorded strings are compared in order. The clipboard is the one thing
 * shared between tests, so the test that sets it clears it again.
 */
#include "platform/linux/window_input.h"

#include <gmock/gmock.h>

#include <cstring>

#include "kit/base/clipboard.h"
#include "tests/platform/linux/recording_client.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The scancode is looked up from the key code, so tests need to set it themselves only where the
// two are meant to disagree.
SDL_Event Key(Uint32 type, SDL_Keycode key, Uint16 modifiers = 0) {
  SDL_Event event{};
  event.type = type;
  event.key.keysym = {SDL_GetScancodeFromKey(key), key, modifiers, 0};
  return event;
}

SDL_Event Text(const char* text) {
  SDL_Event event{};
  event.type = SDL_TEXTINPUT;
  // Copies one byte less than the field holds; the zeroed event then guarantees the terminating
  // zero. Longer text would be cut, possibly inside a character.
  std::strncpy(event.text.text, text, sizeof event.text.text - 1);
  return event;
}

SDL_Event Button(Uint32 type, Uint8 button, int x, int y, Uint8 clicks = 1) {
  SDL_Event event{};
  event.type = type;
  event.button.button = button;
  event.button.clicks = clicks;
  event.button.x = x;
  event.button.y = y;
  return event;
}

SDL_Event Motion(int x, int y) {
  SDL_Event event{};
  event.type = SDL_MOUSEMOTION;
  event.motion.x = x;
  event.motion.y = y;
  return event;
}

std::vector<std::string> Translate(const std::vector<SDL_Event>& events,
                                   bool developer_keys = false) {
  RecordingClient client;
  WindowInput input(client, developer_keys);
  for (const SDL_Event& event : events) input.Handle(event);
  // Delivers text that no later event has pushed out, such as the final "a" in the next test.
  input.FlushText();
  return client.calls;
}

TEST(WindowInputTest, KeepsTextTogetherThatSdlCuts) {
  // The two text events must come out as one call, because a joiner at the end of the first links
  // its emoji to the rocket in the second.
  EXPECT_THAT(Translate({Text("今天很好👩🏽‍"), Text("🚀"), Key(SDL_KEYDOWN, SDLK_RETURN),
                         Text("a")}),
              ElementsAre("Text 今天很好👩🏽‍🚀", "KeyDown 13", "Text a"));
}

TEST(WindowInputTest, TranslatesKeys) {
  const SDL_Event cyrillic_v = [] {
    SDL_Event event = Key(SDL_KEYDOWN, 0x43C, KMOD_LCTRL);
    // 0x43C is a Cyrillic letter, so only this position on the keyboard tells that Ctrl+V was
    // meant, which is 86.
    event.key.keysym.scancode = SDL_SCANCODE_V;
    return event;
  }();
  // The keypad's 4 with Num Lock and the volume key leave no trace in the result; without Num Lock
  // the 4 acts as the left arrow, 37.
  EXPECT_THAT(Translate({Key(SDL_KEYDOWN, SDLK_v), Key(SDL_KEYUP, SDLK_7), cyrillic_v,
                         Key(SDL_KEYDOWN, SDLK_KP_4), Key(SDL_KEYDOWN, SDLK_KP_4, KMOD_NUM),
                         Key(SDL_KEYDOWN, SDLK_F12), Key(SDL_KEYDOWN, SDLK_VOLUMEUP)}),
              ElementsAre("KeyDown 86", "KeyUp 55", "KeyDown 86", "KeyDown 37", "KeyDown 123"));
}

TEST(WindowInputTest, EscapeLeadsOneStepBack) {
  SDL_Event repeated = Key(SDL_KEYDOWN, SDLK_ESCAPE);
  repeated.key.repeat = 1;
  // Three events give two calls: the first press is the command, the repeat vanishes, and the
  // release remains a key.
  EXPECT_THAT(Translate({Key(SDL_KEYDOWN, SDLK_ESCAPE), repeated, Key(SDL_KEYUP, SDLK_ESCAPE)}),
              ElementsAre("Command 1 0", "KeyUp 27"));
}

TEST(WindowInputTest, DeveloperKeysNeedTheirSwitch) {
  const std::vector<SDL_Event> keys = {Key(SDL_KEYUP, SDLK_F1),
                                       Key(SDL_KEYUP, SDLK_F2, KMOD_LCTRL)};
  EXPECT_THAT(Translate(keys), ElementsAre("KeyUp 112", "KeyUp 113"));
  // F1 gives its command before its own release; with the switch off only the release is left.
  EXPECT_THAT(Translate(keys, true), ElementsAre("Command 2 3", "KeyUp 112", "KeyUp 113"));
}

TEST(WindowInputTest, PointerMovesOnlyWhilePressed) {
  // The button decides between "Hover" and "Move", and releasing it brings hovering back.
  EXPECT_THAT(
      Translate({Motion(1, 2), Button(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 1, 2), Motion(-3, 4),
                 Button(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, -3, 4), Motion(5, 6)}),
      ElementsAre("Hover 1 2", "Down 0 1 2", "Move 0 -3 4", "Up 0 -3 4", "Hover 5 6"));
}

TEST(WindowInputTest, DoubleClickIsTwoClicksAndMore) {
  // SDL's click count of 2 is enough for a double click; no earlier press is needed. It is
  // reported after the release, and one pixel of movement is tolerated.
  EXPECT_THAT(Translate({Button(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 9, 9, 2),
                         Button(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, 10, 9, 2)}),
              ElementsAre("Down 0 9 9", "Up 0 10 9", "DoubleClick 10 9"));
  // The second press became a drag.
  EXPECT_THAT(Translate({Button(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 9, 9, 2),
                         Button(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, 50, 9, 2)}),
              ElementsAre("Down 0 9 9", "Up 0 50 9"));
}

TEST(WindowInputTest, RightClickIsALongPress) {
  // The client sees an ordinary press with a long press inside it, without any waiting.
  EXPECT_THAT(Translate({Button(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT, 7, 8),
                         Button(SDL_MOUSEBUTTONUP, SDL_BUTTON_RIGHT, 7, 8)}),
              ElementsAre("Down 0 7 8", "LongPress", "Up 0 7 8"));
}

TEST(WindowInputTest, WheelCountsInNotches) {
  SDL_Event wheel{};
  wheel.type = SDL_MOUSEWHEEL;
  wheel.wheel.mouseX = 30;
  wheel.wheel.mouseY = 40;
  EXPECT_THAT(Translate({wheel}), IsEmpty());
  wheel.wheel.preciseY = -1.5f;
  // One notch counts 120, so -1.5 notches make -180; the position comes from the wheel event
  // itself.
  EXPECT_THAT(Translate({wheel}), ElementsAre("Wheel 30 40 -180"));
}

class PictureClipboard : public Clipboard {
 public:
  std::optional<std::string> GetText() override { return std::nullopt; }
  bool SetText(const std::string&) override { return false; }
  // The path returned here is what the command must carry in the test below.
  std::optional<std::string> GetBitmap() override { return "/picture.bmp"; }
};

TEST(WindowInputTest, PastedPictureHidesTheKeyThatPastedIt) {
  const std::vector<SDL_Event> keys = {Key(SDL_KEYDOWN, SDLK_v), Key(SDL_KEYUP, SDLK_v),
                                       Key(SDL_KEYDOWN, SDLK_v, KMOD_RCTRL),
                                       Key(SDL_KEYUP, SDLK_v)};
  EXPECT_THAT(Translate(keys), ElementsAre("KeyDown 86", "KeyUp 86", "KeyDown 86", "KeyUp 86"));
  SetClipboard(std::make_unique<PictureClipboard>());
  // Only V with Control pastes: the plain V before it keeps both its calls. For the second V the
  // release is missing, and the command with the picture's path and the release of Control (17)
  // stand in its place.
  EXPECT_THAT(Translate(keys), ElementsAre("KeyDown 86", "KeyUp 86", "KeyDown 86",
                                           "Command 148 0 /picture.bmp", "KeyUp 17"));
  // The clipboard outlives the test, and a picture left in it would change what Ctrl+V does in
  // others.
  SetClipboard(nullptr);
}

}  // namespace
}  // namespace quorli
