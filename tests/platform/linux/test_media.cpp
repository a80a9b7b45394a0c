/*
 * Lets tests make sound and measure it without a sound device. GStreamer creates the sink element
 * itself, so the sink can't report to an Ear directly: its render function leaves a count and the
 * last sample in two globals, which Ear reads. They are atomic because render runs on a streaming
 * thread.
 */
#include "tests/platform/linux/test_media.h"

#include <gst/audio/audio.h>
#include <gst/base/gstbasesink.h>
#include <gst/gst.h>

#include <atomic>

#include "platform/linux/media/media_pipeline.h"

namespace quorli {
namespace {

constexpr uint32_t kSampleRate = 8000;

// The lowest byte comes first, as WAV wants it: 8000 in 4 bytes is 40 1F 00 00.
void Append(std::string& bytes, uint32_t number, int size) {
  for (int i = 0; i < size; ++i) bytes.push_back(static_cast<char>(number >> (8 * i)));
}

std::atomic<int64_t> g_heard_samples = 0;
std::atomic<int> g_loudness = 0;

GstFlowReturn Listen(GstBaseSink* sink, GstBuffer* buffer) {
  GstMapInfo bytes;
  gst_buffer_map(buffer, &bytes, GST_MAP_READ);
  // The newest sample stands at the end. A buffer too short for one leaves the old value.
  if (bytes.size >= 2) g_loudness = *reinterpret_cast<int16_t*>(bytes.data + bytes.size - 2);
  g_heard_samples += bytes.size / 2;
  gst_buffer_unmap(buffer, &bytes);
  return GST_FLOW_OK;
}

void InitEarClass(gpointer ear_class, gpointer) {
  GstElementClass* element_class = GST_ELEMENT_CLASS(ear_class);
  gst_element_class_set_static_metadata(element_class, "Ear", "Sink/Audio", "Listens", "Tests");
  // Counting two bytes as one sample is right only because these caps admit nothing but one
  // channel of 16 bits.
  gst_element_class_add_pad_template(
      element_class,
      gst_pad_template_new("sink", GST_PAD_SINK, GST_PAD_ALWAYS,
                           gst_caps_from_string("audio/x-raw,format=S16LE,layout=interleaved,"
                                                "channels=1,rate=8000")));
  GST_BASE_SINK_CLASS(ear_class)->render = Listen;
}

}  // namespace

Ear::Ear() {
  StartGStreamer();
  // A type name can be registered only once in a process, while several Ears may be made.
  static const GType type = g_type_register_static_simple(
      GST_TYPE_BASE_SINK, "QuorliEar", sizeof(GstBaseSinkClass), InitEarClass, sizeof(GstBaseSink),
      nullptr, static_cast<GTypeFlags>(0));
  // The rank puts this sink before the usual ones when GStreamer chooses a sink by itself.
  gst_element_register(nullptr, "ear", GST_RANK_PRIMARY + 100, type);
  // Each Ear counts from zero, but the loudness keeps its last value until something is played.
  g_heard_samples = 0;
}

// Multiplied before it is divided, so that 4000 samples give 500 and not 0.
int64_t Ear::GetHeardMilliseconds() const { return g_heard_samples * 1000 / kSampleRate; }

int Ear::GetLoudness() const { return g_loudness; }

std::string MakeSound(int milliseconds, int16_t sample) {
  // 100 milliseconds give 1600 bytes. The product has to fit into 32 bits, which it does up to 268
  // seconds.
  const uint32_t size = kSampleRate * 2 * milliseconds / 1000;
  std::string bytes = "RIFF";
  // The size leaves out the 8 bytes up to its own end: 4 for "WAVE", 24 for the format chunk and 8
  // for the head of the data make 36.
  Append(bytes, 36 + size, 4);
  bytes += "WAVEfmt ";
  Append(bytes, 16, 4);
  Append(bytes, 1, 2);  // plain samples
  Append(bytes, 1, 2);  // one channel
  Append(bytes, kSampleRate, 4);
  Append(bytes, kSampleRate * 2, 4);
  Append(bytes, 2, 2);
  Append(bytes, 16, 2);
  bytes += "data";
  Append(bytes, size, 4);
  for (uint32_t i = 0; i < size; i += 2) Append(bytes, static_cast<uint16_t>(sample), 2);
  return bytes;
}

bool RunGStreamer(const std::string& description) {
  if (!StartGStreamer()) return false;
  const GstPtr<GstElement> pipeline(gst_parse_launch(description.c_str(), nullptr));
  if (!pipeline) return false;
  gst_element_set_state(pipeline.get(), GST_STATE_PLAYING);
  const GstPtr<GstBus> bus(gst_element_get_bus(pipeline.get()));
  constexpr auto kEnd = static_cast<GstMessageType>(GST_MESSAGE_EOS | GST_MESSAGE_ERROR);
  // Waits without a limit, so the pipeline has to end or fail by itself.
  GstMessage* message = gst_bus_timed_pop_filtered(bus.get(), GST_CLOCK_TIME_NONE, kEnd);
  const bool succeeded = GST_MESSAGE_TYPE(message) == GST_MESSAGE_EOS;
  gst_message_unref(message);
  // An element must be back in the null state before its last reference goes.
  gst_element_set_state(pipeline.get(), GST_STATE_NULL);
  return succeeded;
}

}  // namespace quorli
