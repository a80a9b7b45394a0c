/*
 * Puts a subclass of GStreamer's souphttpsrc ahead of it, so that pipelines get one whose create
 * step looks at the data before passing it on. Create reads enough to tell a playlist from a film:
 * a film inside a pipeline flows on piece by piece, anything else is gathered whole, and a
 * playlist must then pass NamesOnlyWebAddresses. Registering the type also stores the parent's
 * class in g_base_class, through which Create does its reading.
 */
#include "platform/linux/media/web_source.h"

#include <gst/base/gstpushsrc.h>

#include <string>
#include <string_view>

#include "kit/base/debug_log.h"
#include "kit/base/text_convert.h"
#include "platform/linux/media/media_pipeline.h"

namespace quorli {
namespace {

constexpr std::string_view kPlaylistMark = "#EXTM3U";
constexpr gsize kMaxPlaylistSize = 1024 * 1024;

GstPushSrcClass* g_base_class = nullptr;

// Takes over the buffer. An element that returns GST_FLOW_ERROR has to post the error itself, and
// the message frees its text, hence the copy.
GstFlowReturn Refuse(GstPushSrc* source, GstBuffer* buffer, const char* reason) {
  gst_buffer_unref(buffer);
  gst_element_message_full(GST_ELEMENT(source), GST_MESSAGE_ERROR, GST_RESOURCE_ERROR,
                           GST_RESOURCE_ERROR_READ, g_strdup(reason), nullptr, __FILE__, __func__,
                           __LINE__);
  return GST_FLOW_ERROR;
}

bool NamesOnlyWebAddresses(GstBuffer* playlist) {
  GstMapInfo bytes;
  if (!gst_buffer_map(playlist, &bytes, GST_MAP_READ)) return false;
  const std::string text = LowerAscii({reinterpret_cast<const char*>(bytes.data), bytes.size});
  gst_buffer_unmap(playlist, &bytes);
  for (size_t at = text.find(":/"); at != text.npos; at = text.find(":/", at + 1)) {
    const std::string_view before = std::string_view(text).substr(0, at);
    if (!before.ends_with("http") && !before.ends_with("https")) return false;
  }
  return true;
}

// Also called for what a playlist names. What is read outside a pipeline is kept whole, as keys and
// new versions of a playlist are.
GstFlowReturn Create(GstPushSrc* source, GstBuffer** buffer) {
  constexpr char kEnd[] = "quorli-end";  // how the reading ended that went ahead of this call
  if (gpointer end = g_object_steal_data(G_OBJECT(source), kEnd)) {
    return static_cast<GstFlowReturn>(GPOINTER_TO_INT(end));
  }
  const GstFlowReturn result = g_base_class->create(source, buffer);
  if (result != GST_FLOW_OK) return result;
  // An end met while reading ahead is kept for the next call, so that the bytes before it still go
  // out. GST_FLOW_OK, which is 0, isn't stored, so null means that no end was met.
  const auto read_on = [&] {
    if (g_object_get_data(G_OBJECT(source), kEnd)) return false;
    GstBuffer* more = nullptr;
    const GstFlowReturn next = g_base_class->create(source, &more);
    if (next == GST_FLOW_OK) {
      *buffer = gst_buffer_append(*buffer, more);
    } else {
      g_object_set_data(G_OBJECT(source), kEnd, GINT_TO_POINTER(next));
    }
    return next == GST_FLOW_OK;
  };
  // The first piece may be shorter than the seven bytes of the mark. If the reading ends before
  // that, the comparison below finds no playlist.
  while (gst_buffer_get_size(*buffer) < kPlaylistMark.size() && read_on()) {
  }
  const bool is_playlist =
      gst_buffer_memcmp(*buffer, 0, kPlaylistMark.data(), kPlaylistMark.size()) == 0;
  if (!is_playlist && GST_OBJECT_PARENT(source)) return GST_FLOW_OK;
  // The size is looked at before each further read, so a reply without end is refused soon after 1
  // MiB.
  do {
    if (gst_buffer_get_size(*buffer) > kMaxPlaylistSize) {
      return Refuse(source, *buffer, "The playlist is too long");
    }
  } while (read_on());
  if (is_playlist && !NamesOnlyWebAddresses(*buffer)) {
    return Refuse(source, *buffer, "The playlist names something that is not on the web");
  }
  return GST_FLOW_OK;
}

// Takes the place of GStreamer's own source for web addresses, whoever asks for one.
void RegisterWebSource() {
  const GstPtr<GstElementFactory> factory(gst_element_factory_find("souphttpsrc"));
  const GstPtr<GstPluginFeature> loaded(
      factory ? gst_plugin_feature_load(GST_PLUGIN_FEATURE(factory.get())) : nullptr);
  if (!loaded) return DebugLog("No films and sounds from the web: GStreamer has no souphttpsrc");
  const GType base = gst_element_factory_get_element_type(GST_ELEMENT_FACTORY(loaded.get()));
  GTypeQuery size;
  // The subclass adds no fields, so it takes the sizes of its parent.
  g_type_query(base, &size);
  const auto init_class = +[](gpointer web_source_class, gpointer) {
    g_base_class = GST_PUSH_SRC_CLASS(g_type_class_peek_parent(web_source_class));
    GST_PUSH_SRC_CLASS(web_source_class)->create = Create;
  };
  const GType type =
      g_type_register_static_simple(base, "QuorliWebSource", size.class_size, init_class,
                                    size.instance_size, nullptr, static_cast<GTypeFlags>(0));
  // The higher rank has GStreamer prefer this type for the addresses that both handle.
  gst_element_register(nullptr, "quorliwebsrc", GST_RANK_PRIMARY + 1, type);
}

}  // namespace

void GuardWebSources() {
  RegisterWebSource();
  // These read other lists of addresses, which nobody uses here.
  for (const char* name : {"dashdemux", "mssdemux", "sdpdemux"}) {
    const GstPtr<GstPluginFeature> reader(gst_registry_lookup_feature(gst_registry_get(), name));
    if (reader) gst_plugin_feature_set_rank(reader.get(), GST_RANK_NONE);
  }
}

}  // namespace quorli
