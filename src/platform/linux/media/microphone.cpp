/*
 * Records 16-bit stereo sound through SDL and passes it to a listener. Open counts up SDL's audio
 * subsystem, opens the default device and returns an object only when both have worked. SDL opens
 * devices paused, so nothing is heard before Start.
 */
#include "platform/linux/media/microphone.h"

#include "kit/base/debug_log.h"

namespace quorli {

std::unique_ptr<Microphone> Microphone::Open(int sample_rate, Listener listener) {
  // Each time anew, since the microphone may just have been plugged in.
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    std::unique_ptr<Microphone> microphone(new Microphone(sample_rate, std::move(listener)));
    if (microphone->device_) return microphone;
  }
  DebugLog("No microphone: %s", SDL_GetError());
  return nullptr;
}

Microphone::Microphone(int sample_rate, Listener listener) : listener_(std::move(listener)) {
  SDL_AudioSpec wanted{};
  wanted.freq = sample_rate;
  wanted.format = AUDIO_S16SYS;
  wanted.channels = 2;
  wanted.samples = 1024;
  wanted.callback = OnSamples;
  wanted.userdata = this;
  device_ = SDL_OpenAudioDevice(nullptr, /*iscapture=*/true, &wanted, nullptr, 0);
}

Microphone::~Microphone() {
  if (device_) SDL_CloseAudioDevice(device_);
  // SDL counts the calls, so this balances Open's, also when the device didn't open.
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void Microphone::OnSamples(void* self, Uint8* bytes, int size) {
  // The size is in bytes: 4096 of them are 2048 samples.
  static_cast<Microphone*>(self)->listener_(
      {reinterpret_cast<const int16_t*>(bytes), size / sizeof(int16_t)});
}

}  // namespace quorli
