/*
 * Decides for the whole process where GStreamer may read from and which decoders it may use.
 * ChooseMediaSources, called once GStreamer has started, derives a web source and a file source
 * from GStreamer's own, removes the elements that IsAllowed turns down, and registers the two. A
 * hook on GIO's connections closes those to places that MayOthersReach refuses. SetMediaSource
 * then gives a player either a web address or one fixed address that stands for a file, whose path
 * is set on the element itself.
 */
#include "platform/linux/media/media_sources.h"

#include <gio/gio.h>

#include <memory>
#include <string_view>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "platform/linux/http/private_network.h"
#include "platform/linux/media/media_costs.h"
#include "platform/linux/media/media_pipeline.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

constexpr char kFileSource[] = "quorlifilesrc";
constexpr char kFileScheme[] = "quorli-file";
constexpr char kFileUri[] = "quorli-file:";

// GStreamer's own element of that name, with what a type of ours adds to it.
GType DeriveType(const char* name, const char* element, GInstanceInitFunc init) {
  const GstPtr<GstElementFactory> factory(gst_element_factory_find(element));
  // The type of an element is known only once its plug-in is loaded.
  const GstPtr<GstPluginFeature> loaded(
      factory ? gst_plugin_feature_load(GST_PLUGIN_FEATURE(factory.get())) : nullptr);
  if (!loaded) {
    DebugLog("Not everything can be played: GStreamer has no %s", element);
    return G_TYPE_INVALID;
  }
  // The new type adds no fields, so it takes the sizes of its class and instances from its parent.
  GTypeQuery base;
  g_type_query(gst_element_factory_get_element_type(GST_ELEMENT_FACTORY(loaded.get())), &base);
  return g_type_register_static_simple(base.type, name, base.class_size, nullptr,
                                       base.instance_size, init, static_cast<GTypeFlags>(0));
}

GType MakeWebSourceType() {
  return DeriveType("QuorliWebSource", "souphttpsrc", [](GTypeInstance* source, gpointer) {
    // The parent's part of the instance is set up before this runs, so the "src" pad is already
    // there.
    LimitUnattendedReading(GST_ELEMENT(source));
  });
}

// Its file is set when it plays, and not by its address.
GType MakeFileSourceType() {
  const GType type = DeriveType("QuorliFileSource", "filesrc", nullptr);
  if (type == G_TYPE_INVALID) return type;
  const GInterfaceInitFunc init = [](gpointer handler, gpointer) {
    // GObject starts this table as a copy of the parent's, so what isn't set here, such as the
    // type of the handler, stays as filesrc has it.
    auto* const interface = static_cast<GstURIHandlerInterface*>(handler);
    interface->get_protocols = [](GType) -> const gchar* const* {
      // No other source claims this scheme, which leads the player to this element for kFileUri.
      static const gchar* const schemes[] = {kFileScheme, nullptr};
      return schemes;
    };
    interface->get_uri = [](GstURIHandler*) { return g_strdup(kFileUri); };
    // Takes the address without using it; a refusal would keep the player from making the source.
    interface->set_uri = [](GstURIHandler*, const gchar*, GError**) -> gboolean { return TRUE; };
  };
  const GInterfaceInfo info = {init, nullptr, nullptr};
  g_type_add_interface_static(type, GST_TYPE_URI_HANDLER, &info);
  return type;
}

// For each place that GIO tries for a server, before it connects there.
gboolean CloseUnlessOthersMayReach(GSignalInvocationHint*, guint, const GValue* values, gpointer) {
  // TRUE keeps the hook in place; FALSE would remove it for good. At this stage the place is known
  // but nothing has been sent there.
  if (g_value_get_enum(values + 1) != G_SOCKET_CLIENT_CONNECTING) return TRUE;
  const gpointer server = g_value_get_object(values + 2);
  auto* const line = G_SOCKET_CONNECTION(g_value_get_object(values + 3));
  // The check is on the place and not just the name, since one name can lead to several places.
  const std::unique_ptr<GSocketAddress, decltype(&g_object_unref)> place(
      g_socket_connection_get_remote_address(line, nullptr), g_object_unref);
  if (!G_IS_NETWORK_ADDRESS(server) || !G_IS_INET_SOCKET_ADDRESS(place.get())) return TRUE;
  sockaddr_storage native{};
  g_socket_address_to_native(place.get(), &native, sizeof native, nullptr);
  auto* const address = G_NETWORK_ADDRESS(server);
  if (!MayOthersReach(
          {g_network_address_get_hostname(address), g_network_address_get_port(address)},
          reinterpret_cast<const sockaddr&>(native))) {
    // With its socket closed, this attempt to connect fails.
    g_socket_close(g_socket_connection_get_socket(line), nullptr);
  }
  return TRUE;
}

void KeepOutOfPrivateNetwork() {
  g_type_class_ref(G_TYPE_SOCKET_CLIENT);  // its signals come with it
  // An emission hook is called for all socket clients of the process, also for those that an
  // element makes for itself and doesn't show.
  g_signal_add_emission_hook(g_signal_lookup("event", G_TYPE_SOCKET_CLIENT), 0,
                             CloseUnlessOthersMayReach, nullptr, nullptr);
}

bool IsAllowed(GstElementFactory* factory) {
  const std::string_view name = GST_OBJECT_NAME(factory);
  // Whatever reads from an address is judged by its name alone, so filesrc is turned down and only
  // the type derived from it stays.
  if (gst_element_factory_get_uri_type(factory) == GST_URI_SRC) {
    return name == kWebSource || name == kFileSource;
  }
  const std::string_view kind =
      gst_element_factory_get_metadata(factory, GST_ELEMENT_METADATA_KLASS);
  // The class is a path of words, such as "Codec/Decoder/Video", so a part of it is enough to
  // match.
  const auto is = [kind](std::string_view word) { return kind.find(word) != kind.npos; };
  // They read lists of addresses.
  if (is("Adaptive")) return name == kPlaylistReader;
  // A film may lie about the size of its pictures, so its decoder is one that is told how much
  // memory it may take, has its own, or is only given what says its size.
  const bool decodes_pictures = is("Decoder/Video") || is("Decoder/Image");
  if (!decodes_pictures || is("Hardware") || name == "av1dec" || name == "theoradec") return true;
  // Of the remaining picture decoders only libav's stay, which LimitMediaCosts can limit.
  return gst_plugin_feature_get_plugin_name(GST_PLUGIN_FEATURE(factory)) ==
         std::string_view("libav");
}

// Called for the features that are there and as the handler of "feature-added", whose arguments it
// has.
void RemoveUnlessAllowed(GstRegistry* registry, GstPluginFeature* feature, gpointer) {
  if (GST_IS_ELEMENT_FACTORY(feature) && !IsAllowed(GST_ELEMENT_FACTORY(feature))) {
    gst_registry_remove_feature(registry, feature);
  }
}

}  // namespace

void ChooseMediaSources() {
  KeepOutOfPrivateNetwork();
  // Both types are made before anything is removed, since DeriveType has to find GStreamer's own
  // elements in the registry.
  const GType web_source = MakeWebSourceType();
  const GType file_source = MakeFileSourceType();
  GstRegistry* const registry = gst_registry_get();
  // The list holds references of its own, so features can be removed while it is gone through.
  GList* const features = gst_registry_get_feature_list(registry, GST_TYPE_ELEMENT_FACTORY);
  for (const GList* item = features; item; item = item->next) {
    RemoveUnlessAllowed(registry, GST_PLUGIN_FEATURE(item->data), nullptr);
  }
  gst_plugin_feature_list_free(features);
  // A plug-in adds all that it has once more when it is first used.
  g_signal_connect(registry, "feature-added", G_CALLBACK(RemoveUnlessAllowed), nullptr);
  for (const auto& [name, type] :
       {std::pair(kWebSource, web_source), std::pair(kFileSource, file_source)}) {
    // A source whose type couldn't be made is left out, and the rest can still be played.
    if (type != G_TYPE_INVALID) gst_element_register(nullptr, name, GST_RANK_PRIMARY, type);
  }
}

void SetMediaSource(GstElement* player, const std::string& source) {
  const bool is_file = !IsWebAddress(source);
  g_object_set(player, "uri", is_file ? kFileUri : source.c_str(), nullptr);
  if (!is_file) return;
  // Runs whenever the player makes its source, so a restart, which sets only the address again,
  // gets the file as well.
  const auto set_file = +[](GstElement*, GstElement* element, gpointer path) {
    g_object_set(element, "location", static_cast<const char*>(path), nullptr);
  };
  const auto free_path = +[](gpointer path, GClosure*) { g_free(path); };
  // The handler owns a copy of the path, which is freed when it is disconnected or the player
  // goes.
  g_signal_connect_data(player, "source-setup", G_CALLBACK(set_file),
                        g_strdup(GetFileSystem().RealPath(source).c_str()), free_path,
                        static_cast<GConnectFlags>(0));
}

}  // namespace quorli
