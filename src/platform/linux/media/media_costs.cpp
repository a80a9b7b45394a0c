/*
 * Puts probes on the pads of a pipeline's elements, which read the size of a picture or count the
 * bytes of a playlist before the element gets them. Past a limit they post an error on the bus,
 * which MediaPipeline treats like any other failure. LimitElement is applied to the elements that
 * are there and to those added later, so the limits have to be set before the pipeline starts.
 * Decoders of libav also get a limit on memory, which holds for the whole process, and surplus
 * picture tracks are skipped before they get a decoder.
 */
#include "platform/linux/media/media_costs.h"

#include <dlfcn.h>

#include <algorithm>
#include <string_view>

#include "kit/base/debug_log.h"
#include "platform/linux/media/media_pipeline.h"
#include "platform/linux/media/media_sources.h"

namespace quorli {
namespace {

constexpr int kMaxLength = 8192;
// 35,389,440 pixels. A film of 8192 x 4320 passes, also when it is upright, but one of 8192 x 8192
// doesn't. At two bytes a pixel that is 70,778,880 bytes, which leaves some room below kMaxPlane.
constexpr int64_t kMaxPixels = int64_t{kMaxLength} * 4320;
// The brightness of such a picture takes up to two bytes a pixel, and a little for its edges.
constexpr size_t kMaxPlane = 80'000'000;
constexpr gsize kMaxPlaylist = 1024 * 1024;

void Refuse(GstPad* pad, const char* reason) {
  // A pad that has already been taken from its element has no parent, and then there is nobody to
  // post the error.
  const GstPtr<GstElement> element(gst_pad_get_parent_element(pad));
  if (!element) return;
  // The message takes over the text and frees it, hence the copy.
  gst_element_message_full(element.get(), GST_MESSAGE_ERROR, GST_RESOURCE_ERROR,
                           GST_RESOURCE_ERROR_READ, g_strdup(reason), nullptr, __FILE__, __func__,
                           __LINE__);
}

GstPadProbeReturn CheckSize(GstPad* pad, int width, int height) {
  if (std::max(width, height) <= kMaxLength && int64_t{width} * height <= kMaxPixels) {
    return GST_PAD_PROBE_OK;
  }
  Refuse(pad, "Its pictures are too large");
  return GST_PAD_PROBE_DROP;
}

GstPadProbeReturn CheckPictureSize(GstPad* pad, GstPadProbeInfo* info, gpointer) {
  if (GST_EVENT_TYPE(info->data) != GST_EVENT_CAPS) return GST_PAD_PROBE_OK;
  GstCaps* caps = nullptr;
  gst_event_parse_caps(static_cast<GstEvent*>(info->data), &caps);
  const GstStructure* const format = gst_caps_get_structure(caps, 0);
  // Formats without a size, such as those of sound, leave both at 0 and pass.
  int width = 0;
  int height = 0;
  gst_structure_get_int(format, "width", &width);
  gst_structure_get_int(format, "height", &height);
  return CheckSize(pad, width, height);
}

// A film in Theora has a packet for its size, in units of 16 pixels. The decoder goes by nothing
// else.
GstPadProbeReturn CheckTheoraSize(GstPad* pad, GstPadProbeInfo* info, gpointer) {
  constexpr uint8_t kSizePacket = 0x80;
  // A packet shorter than this leaves the rest at 0.
  uint8_t packet[14] = {};
  gst_buffer_extract(static_cast<GstBuffer*>(info->data), 0, packet, sizeof(packet));
  if (packet[0] != kSizePacket) return GST_PAD_PROBE_OK;
  // Width and height are counted in blocks: 120 and 68 give 1920 x 1088.
  return CheckSize(pad, GST_READ_UINT16_BE(packet + 10) * 16, GST_READ_UINT16_BE(packet + 12) * 16);
}

// What the container says isn't passed on, so it has to be found in the film itself.
GstPadProbeReturn ForgetField(GstPad*, GstPadProbeInfo* info, gpointer name) {
  if (GST_EVENT_TYPE(info->data) != GST_EVENT_CAPS) return GST_PAD_PROBE_OK;
  auto* const event = static_cast<GstEvent*>(info->data);
  GstCaps* caps = nullptr;
  gst_event_parse_caps(event, &caps);
  // The caps belong to the event, which others may hold as well, so the field is taken from a copy
  // and a new event is put in its place. The probe owns the old event from then on and has to
  // release it.
  caps = gst_caps_copy(caps);
  gst_structure_remove_field(gst_caps_get_structure(caps, 0), static_cast<const char*>(name));
  info->data = gst_event_new_caps(caps);
  gst_caps_unref(caps);
  gst_event_unref(event);
  return GST_PAD_PROBE_OK;
}

void Forget(GstPad* pad, const char* name) {
  // The probe keeps its own copy of the name and frees it when it is removed.
  gst_pad_add_probe(pad, GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM, ForgetField, g_strdup(name), g_free);
}

GstPadProbeReturn CountBytes(GstPad* pad, GstPadProbeInfo* info, gpointer data) {
  gsize& count = *static_cast<gsize*>(data);
  if (info->type & GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM) {
    // A new stream starts from nothing, so that several short playlists read one after the other
    // don't add up.
    if (GST_EVENT_TYPE(info->data) == GST_EVENT_STREAM_START) count = 0;
    return GST_PAD_PROBE_OK;
  }
  count += gst_buffer_get_size(static_cast<GstBuffer*>(info->data));
  if (count <= kMaxPlaylist) return GST_PAD_PROBE_OK;
  Refuse(pad, "The playlist is too long");
  // A probe that answers HANDLED has taken the buffer over and must release it. The flow return is
  // what the sender gets to see; without the error it would go on reading.
  gst_buffer_unref(static_cast<GstBuffer*>(info->data));
  GST_PAD_PROBE_INFO_FLOW_RETURN(info) = GST_FLOW_ERROR;
  return GST_PAD_PROBE_HANDLED;
}

// Within a pipeline a source only passes on what it reads.
GstPadProbeReturn CountUnattendedBytes(GstPad* pad, GstPadProbeInfo* info, gpointer data) {
  // The parent of the pad is the source, and the parent of that is the bin it is in, which is null
  // for a source used by itself.
  return GST_OBJECT_PARENT(GST_OBJECT_PARENT(pad)) ? GST_PAD_PROBE_OK : CountBytes(pad, info, data);
}

void LimitReading(GstElement* element, const char* pad_name, GstPadProbeCallback count_bytes) {
  constexpr auto kAll =
      static_cast<GstPadProbeType>(GST_PAD_PROBE_TYPE_BUFFER | GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM);
  const GstPtr<GstPad> pad(gst_element_get_static_pad(element, pad_name));
  // Each pad has a count of its own, which starts at 0 and is freed with the probe.
  gst_pad_add_probe(pad.get(), kAll, count_bytes, g_new0(gsize, 1), g_free);
}

// The libraries of libav take the memory for a picture in a few pieces, whatever the film says of
// its size.
bool LimitDecoderMemory() {
  // Loading the plug-in brings libav's libraries into memory. RTLD_NOLOAD then only gives a handle
  // to what is there, and dlsym also searches the libraries that the plug-in depends on, where
  // av_max_alloc is.
  const GstPtr<GstPlugin> decoders(gst_plugin_load_by_name("libav"));
  void* const library =
      decoders ? dlopen(gst_plugin_get_filename(decoders.get()), RTLD_LAZY | RTLD_NOLOAD) : nullptr;
  using SetLimit = void (*)(size_t);
  const auto set_limit =
      library ? reinterpret_cast<SetLimit>(dlsym(library, "av_max_alloc")) : nullptr;
  // The limit is for a single block of memory and not for their sum, which is why it is the size
  // of one plane.
  if (set_limit) set_limit(kMaxPlane);
  return set_limit;
}

// True for decoders of films or of still pictures, and not for those of sound. Elements that were
// made without a factory count as neither.
bool DecodesPictures(GstElementFactory* factory) {
  constexpr GstElementFactoryListType kType = GST_ELEMENT_FACTORY_TYPE_DECODER |
                                              GST_ELEMENT_FACTORY_TYPE_MEDIA_VIDEO |
                                              GST_ELEMENT_FACTORY_TYPE_MEDIA_IMAGE;
  return factory && gst_element_factory_list_is_type(factory, kType);
}

// All tracks of a film are decoded, also those that nobody sees. Further ones are left out.
int ChooseTracks(GstElement*, GstPad*, GstCaps*, GstElementFactory* factory, GstBin* pipeline) {
  constexpr int kMost = 4, kTry = 0, kSkip = 2;
  if (!DecodesPictures(factory)) return kTry;
  int count = 0;
  GstIterator* const elements = gst_bin_iterate_recurse(pipeline);
  const auto add = +[](const GValue* item, gpointer sum) {
    const auto element = GST_ELEMENT(g_value_get_object(item));
    *static_cast<int*>(sum) += DecodesPictures(gst_element_get_factory(element));
  };
  // RESYNC means that elements came or went during the count. It starts again from 0, or some
  // would be counted twice.
  while (gst_iterator_foreach(elements, add, &count) == GST_ITERATOR_RESYNC) {
    gst_iterator_resync(elements);
    count = 0;
  }
  gst_iterator_free(elements);
  // The decoder in question isn't in the pipeline yet: with three there a fourth is tried, with
  // four the next is skipped.
  return count < kMost ? kTry : kSkip;
}

// Has the signature of "deep-element-added", so that it serves both as its handler and for the
// elements that are there from the start.
void LimitElement(GstBin* pipeline, GstBin*, GstElement* element, gpointer) {
  constexpr char kChoice[] = "autoplug-select";
  // Only the elements that choose decoders have this signal, and connecting to one that doesn't
  // exist gives a warning.
  if (g_signal_lookup(kChoice, G_OBJECT_TYPE(element)))
    g_signal_connect(element, kChoice, G_CALLBACK(ChooseTracks), pipeline);
  // Only libav's decoders have this. With it they would take their pictures from elsewhere, and as
  // large as they like.
  constexpr char kDirectRendering[] = "direct-rendering";
  if (g_object_class_find_property(G_OBJECT_GET_CLASS(element), kDirectRendering)) {
    // Once is enough, since the limit is global to libav.
    static const bool is_limited = LimitDecoderMemory();
    if (!is_limited) DebugLog("A film may take any memory: libav has no limit for it");
    g_object_set(element, kDirectRendering, FALSE, nullptr);
  }
  const GstPtr<GstPad> pad(gst_element_get_static_pad(element, "sink"));
  // Sources, for example, have no such pad, and nothing to check on it.
  if (!pad) return;
  gst_pad_add_probe(pad.get(), GST_PAD_PROBE_TYPE_EVENT_DOWNSTREAM, CheckPictureSize, nullptr,
                    nullptr);
  const GstElementFactory* const factory = gst_element_get_factory(element);
  const std::string_view name = factory ? GST_OBJECT_NAME(factory) : "";
  if (name == kPlaylistReader) LimitReading(element, "sink", CountBytes);
  // Without these fields the parser takes the size from the film, and the decoder behind it is
  // checked against that one.
  if (name == "av1parse") {
    Forget(pad.get(), "width");
    Forget(pad.get(), "height");
  }
  if (name == "theoradec") {
    // Headers within the caps would not pass CheckTheoraSize, which sees buffers only.
    Forget(pad.get(), "codec_data");
    gst_pad_add_probe(pad.get(), GST_PAD_PROBE_TYPE_BUFFER, CheckTheoraSize, nullptr, nullptr);
  }
}

}  // namespace

void LimitMediaCosts(GstElement* pipeline) {
  // The signal below tells only of what is added from now on, so the children that the player was
  // made with are handled here.
  for (const GList* item = GST_BIN_CHILDREN(pipeline); item; item = item->next) {
    LimitElement(GST_BIN(pipeline), nullptr, GST_ELEMENT(item->data), nullptr);
  }
  g_signal_connect(pipeline, "deep-element-added", G_CALLBACK(LimitElement), nullptr);
}

void LimitUnattendedReading(GstElement* source) {
  LimitReading(source, "src", CountUnattendedBytes);
}

}  // namespace quorli
