#pragma once

#include <SDL.h>

#include <string>

#include "platform/window_client.h"

namespace quorli {

// An SDL_TEXTINPUT for a character of a dead key, while the input method is off.
inline constexpr Uint32 kComposedText = SDL_LASTEVENT - 1;

// Turns what SDL reports of keyboard and mouse into the calls that the program expects.
class WindowInput {
 public:
  // Developer keys: F1 and F2 open and close a chat's options, F3 and F4 open two chat sessions of
  // the test server, F5 and F6 report on-screen keyboards of two heights.
  WindowInput(WindowClient& client, bool developer_keys)
      : client_(client), developer_keys_(developer_keys) {}

  void Handle(const SDL_Event& event);
  // After the last event of a batch.
  void FlushText();

 private:
  void OnKeyDown(const SDL_KeyboardEvent& event);
  void OnKeyUp(const SDL_KeyboardEvent& event);
  void OnButtonDown(const SDL_MouseButtonEvent& event);
  void OnButtonUp(const SDL_MouseButtonEvent& event);
  void RunDeveloperKey(KeyCode key);
  bool PastePicture();

  WindowClient& client_;
  const bool developer_keys_;
  std::string text_;      // SDL cuts long texts into several events, even within an emoji
  bool pasting_ = false;  // V was pressed with Ctrl, which may be released first
  KeyCode last_key_ = KeyCode::kNone;
  // When a key last went down or up. Second presses don't count: whoever goes on pressing has seen
  // what the first one has led to.
  Uint32 key_time_ = 0;
  bool is_second_press_ = false;
  bool left_button_ = false;
  Point press_;
  int clicks_ = 0;  // quick ones at that place
};

}  // namespace quorli
