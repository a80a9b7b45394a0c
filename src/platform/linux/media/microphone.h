#pragma once

#include <SDL.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace quorli {

// The system's microphone, open as long as this lives.
class Microphone {
 public:
  // Samples of two channels, on a thread of the microphone's own.
  using Listener = std::function<void(std::span<const int16_t> samples)>;

  // Null when there is none, which is in the log.
  static std::unique_ptr<Microphone> Open(int sample_rate, Listener listener);
  // The last samples have been handed over when it is gone.
  ~Microphone();
  Microphone(const Microphone&) = delete;
  Microphone& operator=(const Microphone&) = delete;

  void Start() { SDL_PauseAudioDevice(device_, false); }

 private:
  Microphone(int sample_rate, Listener listener);
  static void OnSamples(void* self, Uint8* bytes, int size);

  const Listener listener_;
  SDL_AudioDeviceID device_ = 0;
};

}  // namespace quorli
