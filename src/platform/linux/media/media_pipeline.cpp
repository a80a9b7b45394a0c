#include "platform/linux/media/media_pipeline.h"

#include <gst/pbutils/missing-plugins.h>

#include <algorithm>
#include <string_view>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"
#include "platform/linux/late_library.h"
#include "platform/linux/media/media_costs.h"
#include "platform/linux/media/media_sources.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

struct GFree {
  void operator()(gpointer memory) const { g_free(memory); }
};
using GText = std::unique_ptr<gchar, GFree>;

struct GErrorFree {
  void operator()(GError* error) const { g_error_free(error); }
};
using GErrorPtr = std::unique_ptr<GError, GErrorFree>;

// Flags of playbin, which no header has.
constexpr int kPlayVideo = 1 << 0;
constexpr int kPlayAudio = 1 << 1;
constexpr int kSoftVolume = 1 << 4;
constexpr int kDeinterlace = 1 << 9;

constexpr int kUsefulMessages = GST_MESSAGE_EOS | GST_MESSAGE_ERROR | GST_MESSAGE_WARNING |
                                GST_MESSAGE_BUFFERING | GST_MESSAGE_ASYNC_DONE |
                                GST_MESSAGE_CLOCK_LOST | GST_MESSAGE_ELEMENT;

bool InitGStreamer() {
  for (const char* file : {"libgstpbutils-1.0.so.0", "libgstvideo-1.0.so.0", "libgstapp-1.0.so.0"})
    if (!LoadLateLibrary(file)) return false;
  GError* error = nullptr;
  if (gst_init_check(nullptr, nullptr, &error)) {
    ChooseMediaSources();
    return true;
  }
  const GErrorPtr owned(error);
  DebugLog("No sound and no film: %s", error ? error->message : "GStreamer can't start");
  return false;
}

GstElement* MakePlaybin() {
  if (!StartGStreamer()) return nullptr;
  GstElement* playbin = gst_element_factory_make("playbin", nullptr);
  if (!playbin) DebugLog("No sound and no film: GStreamer has no playbin");
  return playbin;
}

// Who reads from the web then says no more than that it can't go on. A server's refusal has a code
// of its own, and what is wrong with a film is told first by those who play it.
bool IsLineLost(const GstMessage& message, const GError& error) {
  if (!g_error_matches(&error, GST_STREAM_ERROR, GST_STREAM_ERROR_FAILED)) return false;
  GstElementFactory* const reader = gst_element_get_factory(GST_ELEMENT(GST_MESSAGE_SRC(&message)));
  const std::string_view name = reader ? GST_OBJECT_NAME(reader) : "";
  return name == kWebSource || name == kPlaylistReader;
}

// The message that enough has come may be lost when it comes just as the film gets ready.
bool HasToWaitForData(GstElement* playbin) {
  GstQuery* const query = gst_query_new_buffering(GST_FORMAT_PERCENT);
  gboolean has_to_wait = true;
  if (gst_element_query(playbin, query)) {
    gst_query_parse_buffering_percent(query, &has_to_wait, nullptr);
  }
  gst_query_unref(query);
  return has_to_wait;
}

}  // namespace

bool StartGStreamer() {
  static const bool started = InitGStreamer();
  return started;
}

std::unique_ptr<MediaPipeline> MediaPipeline::Create(const std::string& source, Options options) {
  GstElement* playbin = MakePlaybin();
  if (!playbin) return nullptr;
  return std::unique_ptr<MediaPipeline>(new MediaPipeline(source, playbin, options));
}

MediaPipeline::MediaPipeline(const std::string& source, GstElement* playbin, Options options)
    : name_(IsWebAddress(source) ? AddressForLog(source) : source),
      has_video_(options.video_sink != nullptr),
      playbin_(playbin),
      speed_(options.speed) {
  LimitMediaCosts(playbin);
  // Sound servers remember what is set as the playbin's own volume, and start the next sound so.
  if (GstElement* filter =
          gst_parse_bin_from_description("scaletempo ! volume name=volume", true, nullptr)) {
    volume_.reset(gst_bin_get_by_name(GST_BIN(filter), "volume"));
    g_object_set(playbin, "audio-filter", filter, nullptr);
  }
  if (has_video_) {
    // Phones store films as they were held.
    g_object_set(playbin, "video-filter",
                 gst_parse_bin_from_description("videoflip video-direction=auto", true, nullptr),
                 nullptr);
  }
  // Left alone, the playbin tries all sinks of the system on a film, even when nobody wants to see
  // it.
  GstElement* video_sink =
      has_video_ ? options.video_sink : gst_element_factory_make("fakesink", nullptr);
  g_object_set(playbin, "video-sink", video_sink, "flags",
               kPlayAudio | kSoftVolume | (has_video_ ? kPlayVideo | kDeinterlace : 0), nullptr);
  SetMediaSource(playbin, source);
  gchar* address = nullptr;
  g_object_get(playbin, "uri", &address, nullptr);
  address_ = GText(address).get();

  const GstPtr<GstBus> bus(gst_element_get_bus(playbin));
  gst_bus_set_sync_handler(
      bus.get(), OnBusMessage, new WeakRef<MediaPipeline>(this),
      [](gpointer self) { delete static_cast<WeakRef<MediaPipeline>*>(self); });
}

MediaPipeline::~MediaPipeline() {
  const GstPtr<GstBus> bus(gst_element_get_bus(playbin_.get()));
  gst_bus_set_sync_handler(bus.get(), nullptr, nullptr, nullptr);
  gst_element_set_state(playbin_.get(), GST_STATE_NULL);
}

void MediaPipeline::SetPlaying(bool playing) {
  playing_ = playing;
  ApplyState();
}

void MediaPipeline::Restart() {
  // Anything less leaves parts of a failed one that fail again without a word.
  gst_element_set_state(playbin_.get(), GST_STATE_NULL);
  // One that has failed before it could play forgets what it was to play.
  g_object_set(playbin_.get(), "uri", address_.c_str(), nullptr);
  has_failed_ = false;
  buffering_ = false;
  is_ready_ = false;
  position_ = 0;
  SetPlaying(true);
}

bool MediaPipeline::IsLoading() const {
  return !is_ready_ || buffering_ ||
         gst_element_get_state(playbin_.get(), nullptr, nullptr, 0) == GST_STATE_CHANGE_ASYNC;
}

void MediaPipeline::SetVolume(double volume) {
  if (volume_) g_object_set(volume_.get(), "volume", volume, nullptr);
}

// For a moment after a seek there is no position, or it is 0.
int64_t MediaPipeline::GetPosition() const {
  gint64 position = 0;
  if (gst_element_query_position(playbin_.get(), GST_FORMAT_TIME, &position) && position > 0) {
    position_ = position / GST_MSECOND;
  }
  return position_;
}

int64_t MediaPipeline::GetDuration() const {
  gint64 duration = 0;
  if (!gst_element_query_duration(playbin_.get(), GST_FORMAT_TIME, &duration)) return 0;
  return std::max<int64_t>(duration, 0) / GST_MSECOND;
}

// GStreamer may stand still for ever when it is told to go elsewhere while it gets ready.
bool MediaPipeline::Seek(int64_t position) {
  const auto flags = static_cast<GstSeekFlags>(GST_SEEK_FLAG_FLUSH | GST_SEEK_FLAG_ACCURATE);
  if (!is_ready_ || has_failed_ ||
      !gst_element_seek(playbin_.get(), speed_, GST_FORMAT_TIME, flags, GST_SEEK_TYPE_SET,
                        position * GST_MSECOND, GST_SEEK_TYPE_NONE, -1)) {
    return false;
  }
  position_ = position;
  return true;
}

// On a thread of GStreamer, where the pipeline can't even be stopped.
GstBusSyncReply MediaPipeline::OnBusMessage(GstBus* bus, GstMessage* message, gpointer self) {
  const std::shared_ptr<GstMessage> owned(message, gst_message_unref);
  if (GST_MESSAGE_TYPE(message) & kUsefulMessages) {
    RunOnMainThread([owned, pipeline = *static_cast<WeakRef<MediaPipeline>*>(self)] {
      if (pipeline) pipeline->HandleMessage(*owned);
    });
  }
  return GST_BUS_DROP;
}

void MediaPipeline::HandleMessage(GstMessage& message) {
  switch (GST_MESSAGE_TYPE(&message)) {
    case GST_MESSAGE_EOS:  // one that has failed still plays what it has got
      if (const auto callback = on_end; callback && !has_failed_) callback();
      break;
    case GST_MESSAGE_ERROR:
    case GST_MESSAGE_WARNING:
      HandleError(message);
      break;
    case GST_MESSAGE_BUFFERING: {
      int percent = 0;
      gst_message_parse_buffering(&message, &percent);
      buffering_ = percent < 100;
      if (is_ready_) ApplyState();
      break;
    }
    case GST_MESSAGE_ASYNC_DONE:
      HandleReady();
      break;
    case GST_MESSAGE_CLOCK_LOST:  // another sound device
      gst_element_set_state(playbin_.get(), GST_STATE_PAUSED);
      ApplyState();
      break;
    default:
      if (gst_is_missing_plugin_message(&message)) {
        const GText what(gst_missing_plugin_message_get_description(&message));
        DebugLog("%s needs a %s", name_.c_str(), what.get());
      }
  }
}

void MediaPipeline::HandleError(GstMessage& message) {
  const bool is_error = GST_MESSAGE_TYPE(&message) == GST_MESSAGE_ERROR;
  GError* error = nullptr;
  if (is_error) {
    gst_message_parse_error(&message, &error, nullptr);
  } else {
    gst_message_parse_warning(&message, &error, nullptr);
  }
  const GErrorPtr owned(error);
  DebugLog("%s: %s", name_.c_str(), error->message);
  if (!is_error) return;
  if (!has_failed_) has_lost_line_ = IsLineLost(message, *error);
  Fail();
}

void MediaPipeline::HandleReady() {
  int sounds = 0;
  g_object_get(playbin_.get(), "n-audio", &sounds, nullptr);
  if (!has_video_ && sounds == 0) {
    DebugLog("%s has no sound", name_.c_str());
    return Fail();
  }
  buffering_ = buffering_ && HasToWaitForData(playbin_.get());
  if (!std::exchange(is_ready_, true) && speed_ != 1.0) ApplySpeed();
  ApplyState();
}

// One failure makes several elements complain.
void MediaPipeline::Fail() {
  if (std::exchange(has_failed_, true)) return;
  if (const auto callback = on_failure) callback();
}

// Only what is ready to play can be told its speed.
void MediaPipeline::ApplySpeed() {
  if (!Seek(0)) {
    DebugLog("%s plays at its own speed", name_.c_str());
    speed_ = 1.0;
  }
}

// While it gets ready it is only told to pause. Told to play, GStreamer would go on by itself, and
// stand still for ever when it is told to wait at that moment.
void MediaPipeline::ApplyState() {
  const bool plays = playing_ && is_ready_ && !buffering_;
  gst_element_set_state(playbin_.get(), plays ? GST_STATE_PLAYING : GST_STATE_PAUSED);
}

}  // namespace quorli
