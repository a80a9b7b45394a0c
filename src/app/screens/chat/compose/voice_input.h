#pragma once

#include <functional>
#include <string>

namespace quorli {

class CustomUI;
class KW_Button;
class KW_Control;

// Records a voice message: the microphone offers a button in place of the line, which starts the
// recording. Either of them, pressed again, ends it.
class VoiceInput {
 public:
  explicit VoiceInput(CustomUI& screen);

  std::function<void(const std::string& file, int milliseconds)> on_recorded;

  // While something is written, there is no microphone. A recording that still runs is dropped.
  void Show(bool shown);
  // In place of the line.
  bool IsOffered() const;
  bool IsRecording() const;

 private:
  void OfferRecording(bool offered);
  void Record();

  CustomUI& screen_;
  KW_Button& microphone_;
  KW_Button& record_;
  KW_Control& line_;  // its edge would show around the button
};

}  // namespace quorli
