/*
 * Encodes 16-bit stereo sound with LAME and saves it block by block. Write may follow the
 * constructor as often as needed, and Finish then fetches what the encoder still holds and closes
 * the file. Any failure clears is_whole_ for good: nothing more is saved, and Finish returns
 * false.
 */
#include "platform/linux/media/mp3_file.h"

#include <lame.h>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

constexpr int kKilobitsPerSecond = 128;
// What LAME may still hold back from earlier frames.
constexpr size_t kSpareBytes = 7200;

}  // namespace

void Mp3File::LameClose::operator()(lame_global_struct* lame) const { lame_close(lame); }

Mp3File::Mp3File(const std::string& path) : path_(path), file_(path, "wb"), lame_(lame_init()) {
  lame_set_in_samplerate(lame_.get(), kSampleRate);
  lame_set_num_channels(lame_.get(), kChannels);
  lame_set_mode(lame_.get(), JOINT_STEREO);
  lame_set_brate(lame_.get(), kKilobitsPerSecond);
  // The first frame would be a table that can only be written at the end.
  lame_set_bWriteVbrTag(lame_.get(), 0);
  is_whole_ = lame_init_params(lame_.get()) == 0 && file_;
}

void Mp3File::Write(std::span<const int16_t> samples) {
  const int frames = static_cast<int>(samples.size()) / kChannels;
  frames_ += frames;
  // LAME's bound for the worst case: 1000 frames need 1250 + 7200 = 8450 bytes.
  buffer_.resize(frames * 5 / 4 + kSpareBytes);
  // It only reads them.
  Save(lame_encode_buffer_interleaved(lame_.get(), const_cast<int16_t*>(samples.data()), frames,
                                      reinterpret_cast<unsigned char*>(buffer_.data()),
                                      static_cast<int>(buffer_.size())));
}

bool Mp3File::Finish() {
  buffer_.resize(kSpareBytes);
  Save(lame_encode_flush(lame_.get(), reinterpret_cast<unsigned char*>(buffer_.data()),
                         static_cast<int>(buffer_.size())));
  // Close stands first so that the file is closed even when something has failed before.
  is_whole_ = file_.Close() && is_whole_;
  if (!is_whole_) DebugLog("%s could not be written", path_.c_str());
  return is_whole_;
}

void Mp3File::Save(int size) {
  // LAME reports errors as negative sizes, which must not reach the cast.
  is_whole_ = is_whole_ && size >= 0 && file_.WriteAll({buffer_.data(), static_cast<size_t>(size)});
}

}  // namespace quorli
