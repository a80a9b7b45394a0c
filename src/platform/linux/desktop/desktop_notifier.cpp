/*
 * Puts notifications on the Linux desktop over D-Bus, now or at a later time, and hands clicks on
 * them back to the main thread. Calls from the main thread become tasks posted to a GLib context,
 * and one thread runs them, so the maps of awaited and shown notifications and the connection need
 * no lock. Only the wishes and the sign that the service is absent are atomic, as both threads use
 * them. A notification waits until its time has come, is sent once a connection stands, and is
 * then known by the number that the service gave it. That number serves to replace it, to take it
 * back and to match the service's signals.
 */
#include "platform/linux/desktop/desktop_notifier.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/pixel_operations.h"
#include "texts/notifications.h"

namespace quorli {
namespace {

constexpr char kService[] = "org.freedesktop.Notifications";
constexpr char kPath[] = "/org/freedesktop/Notifications";
constexpr char kProgram[] = "Quorli";
constexpr char kDesktopEntry[] = "quorli";
constexpr char kClick[] = "default";  // the action of the notification itself
// How long one call may block the notifier's thread. Cancelling end_ cuts it short.
constexpr int kPatienceMilliseconds = 10'000;

// GLib takes no text with an invalid character.
std::string MakeValid(std::string_view text) {
  gchar* const valid = g_utf8_make_valid(text.data(), static_cast<gssize>(text.size()));
  std::string result = valid;
  g_free(valid);
  return result;
}

// Expects valid UTF-8, so MakeValid comes first.
std::string EscapeMarkup(const std::string& text) {
  gchar* const escaped = g_markup_escape_text(text.c_str(), -1);
  std::string result = escaped;
  g_free(escaped);
  return result;
}

// The program's mark, in the form that the service takes. Null when it can't be read.
GVariant* LoadMark() {
  std::optional<PixelBuffer> mark = LoadImageFile("img/window_icon.png");
  if (!mark) return nullptr;
  // The rows change places in memory, the top one with the bottom one, before they are sent.
  MirrorPixels(*mark, /*horizontally=*/false, /*vertically=*/true);
  constexpr int kBitsPerChannel = 8;
  // GLib copies the bytes here, so the picture may go when the function returns.
  GVariant* const pixels =
      g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, mark->bytes.data(), mark->bytes.size(), 1);
  // The order is fixed by the service: width, height, bytes per row, alpha, bits per channel,
  // channels, pixels. The result is floating, and the builder that it is added to takes it over.
  return g_variant_new("(iiibii@ay)", mark->width, mark->height, static_cast<int>(mark->RowSize()),
                       mark->HasAlpha(), kBitsPerChannel, mark->channels, pixels);
}

// Has the work run on the thread that runs the context. GLib deletes the task together with its
// source, which is after the first run unless it repeats.
void AttachSource(GSource* source, GMainContext* context, std::function<void()> work, bool repeat) {
  struct Task {
    std::function<void()> work;
    bool repeat;
  };
  g_source_set_callback(
      source,
      +[](gpointer data) -> gboolean {
        const auto* const task = static_cast<Task*>(data);
        task->work();
        return task->repeat;
      },
      new Task{std::move(work), repeat}, +[](gpointer data) { delete static_cast<Task*>(data); });
  g_source_attach(source, context);
  // The context holds its own reference from here on.
  g_source_unref(source);
}

}  // namespace

DesktopNotifier::DesktopNotifier(ClickHandler on_click)
    : on_click_(std::make_shared<ClickHandler>(std::move(on_click))) {}

DesktopNotifier::~DesktopNotifier() {
  if (thread_.joinable()) {
    // The order matters. Cancelling first frees the thread from a call that still waits. Quitting
    // is posted, since a quit that came before g_main_loop_run would be lost. The join comes
    // before anything that the thread uses is released.
    g_cancellable_cancel(end_);
    Post([this] { g_main_loop_quit(loop_); });
    thread_.join();
  }
  g_object_unref(end_);
  g_main_loop_unref(loop_);
  g_main_context_unref(context_);
}

void DesktopNotifier::Show(int id, std::string text, std::time_t time) {
  // What is posted before the loop runs stays in the context until then.
  if (!thread_.joinable()) thread_ = std::thread([this] { Run(); });
  Post([=, this, text = std::move(text)] {
    awaited_[id] = {text, time};
    // Shows it without waiting for the next tick of the timer if its time has come.
    ShowDue();
  });
}

void DesktopNotifier::Cancel(int id) {
  // Without a thread nothing was ever posted, so there is nothing to cancel.
  if (!thread_.joinable()) return;
  Post([=, this] {
    awaited_.erase(id);
    TakeBack(id);
  });
}

void DesktopNotifier::SetWishes(bool are_wanted, bool have_sound) {
  have_sound_ = have_sound;
  const bool were_wanted = are_wanted_.exchange(are_wanted);
  // Only the change from on to off takes anything back. What is still awaited stays, and is
  // dropped at its time if notifications are still off then.
  if (were_wanted && !are_wanted && thread_.joinable()) Post([this] { TakeBackAll(); });
}

void DesktopNotifier::Post(std::function<void()> work) {
  GSource* const source = g_idle_source_new();
  // Idle sources have a lower priority by default. With this one, tasks run in the order they were
  // posted and don't have to wait behind other events.
  g_source_set_priority(source, G_PRIORITY_DEFAULT);
  AttachSource(source, context_, std::move(work), /*repeat=*/false);
}

// --- The notifier's own thread ---

void DesktopNotifier::Run() {
  // GDBus delivers signals to the context that is the thread's default when they are subscribed
  // to, so this brings OnSignal to this thread.
  g_main_context_push_thread_default(context_);
  // By the clock on the wall: a timer would stand still while the computer sleeps.
  AttachSource(g_timeout_source_new_seconds(1), context_, [this] { ShowDue(); }, /*repeat=*/true);
  g_main_loop_run(loop_);
  TakeBackAll();
  Disconnect();
  g_main_context_pop_thread_default(context_);
}

void DesktopNotifier::ShowDue() {
  const std::time_t now = std::time(nullptr);
  for (auto next = awaited_.begin(); next != awaited_.end();) {
    // The loop steps on before the entry is erased, which leaves other iterators of a map valid.
    const auto notification = next++;
    if (notification->second.time > now) continue;
    ShowNow(notification->first, notification->second.text);
    // It goes whether or not it could be shown: there is no second try.
    awaited_.erase(notification);
  }
}

void DesktopNotifier::ShowNow(int id, const std::string& text) {
  if (!are_wanted_ || !Connect()) return;
  // "News\nHello" gives 4, so the title is "News" and the rest starts at 5. Without a line break
  // both ends are held to the size, as substr throws beyond it, and the rest is empty.
  const size_t end_of_title = std::min(text.find('\n'), text.size());
  const std::string title = MakeValid(text.substr(0, end_of_title));
  std::string rest = MakeValid(text.substr(std::min(end_of_title + 1, text.size())));
  if (reads_markup_) rest = EscapeMarkup(rest);

  const auto known = shown_.find(id);
  // For the service, 0 means a new notification instead of a replacement.
  const guint32 replaced = known == shown_.end() ? 0 : known->second;
  GVariantBuilder actions;
  // Actions come in pairs, a key and its label. Both builders are used up by g_variant_new below
  // and need no clearing.
  g_variant_builder_init(&actions, G_VARIANT_TYPE("as"));
  g_variant_builder_add(&actions, "s", kClick);
  g_variant_builder_add(&actions, "s", GetText(Text::ShowNews).c_str());  // Xfce makes it a button
  GVariantBuilder hints;
  g_variant_builder_init(&hints, G_VARIANT_TYPE("a{sv}"));
  g_variant_builder_add(&hints, "{sv}", "desktop-entry", g_variant_new_string(kDesktopEntry));
  if (GVariant* const mark = LoadMark()) {
    g_variant_builder_add(&hints, "{sv}", "image-data", mark);
  }
  if (have_sound_) {
    g_variant_builder_add(&hints, "{sv}", "sound-name", g_variant_new_string("message"));
  } else {
    g_variant_builder_add(&hints, "{sv}", "suppress-sound", g_variant_new_boolean(TRUE));
  }
  constexpr gint32 kAsLongAsUsual = -1;
  GVariant* const answer =
      Call("Notify", g_variant_new("(susssasa{sv}i)", kProgram, replaced, "", title.c_str(),
                                   rest.c_str(), &actions, &hints, kAsLongAsUsual));
  if (!answer) return;
  // The call accepts an answer of any type, so it is checked before it is unpacked.
  if (g_variant_is_of_type(answer, G_VARIANT_TYPE("(u)"))) {
    g_variant_get(answer, "(u)", &shown_[id]);
  }
  g_variant_unref(answer);
}

// Nobody waits for the answer, so that it also works at the end.
void DesktopNotifier::TakeBack(int id) {
  const auto shown = shown_.find(id);
  if (shown == shown_.end()) return;
  // Shown notifications imply a connection, since Disconnect forgets them all.
  g_dbus_connection_call(bus_, kService, kPath, kService, "CloseNotification",
                         g_variant_new("(u)", shown->second), nullptr, G_DBUS_CALL_FLAGS_NONE, -1,
                         nullptr, nullptr, nullptr);
  // Erased at once, so the signal that it was closed finds nothing more.
  shown_.erase(shown);
}

void DesktopNotifier::TakeBackAll() {
  while (!shown_.empty()) TakeBack(shown_.begin()->first);
}

// On a connection of its own: GLib's shared one belongs to GTK. No bus is started for it.
bool DesktopNotifier::Connect() {
  if (bus_ && !g_dbus_connection_is_closed(bus_)) return true;
  Disconnect();
  const gchar* const known = g_getenv("DBUS_SESSION_BUS_ADDRESS");
  // Where the variable isn't set, this gives for example "unix:path=/run/user/1000/bus".
  const std::string address =
      known ? known : "unix:path=" + std::string(g_get_user_runtime_dir()) + "/bus";
  GError* error = nullptr;
  bus_ = g_dbus_connection_new_for_address_sync(
      address.c_str(),
      static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                        G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
      nullptr, end_, &error);
  if (!bus_) {
    TellOnce(*error);
    g_error_free(error);
    return false;
  }
  g_dbus_connection_signal_subscribe(
      bus_, kService, kService, nullptr, kPath, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
      +[](GDBusConnection*, const gchar*, const gchar*, const gchar*, const gchar* name,
          GVariant* parameters, gpointer notifier) {
        static_cast<DesktopNotifier*>(notifier)->OnSignal(name, parameters);
      },
      this, nullptr);
  // Also tests whether the service answers. If it doesn't, the connection is given up, and the
  // next notification tries again.
  GVariant* const answer = Call("GetCapabilities", nullptr);
  if (!answer) {
    Disconnect();
    return false;
  }
  reads_markup_ = false;
  if (g_variant_is_of_type(answer, G_VARIANT_TYPE("(as)"))) {
    const gchar** capabilities = nullptr;
    // Only the array is allocated. Its strings belong to the answer, which must therefore be
    // released last.
    g_variant_get(answer, "(^a&s)", &capabilities);
    reads_markup_ = g_strv_contains(capabilities, "body-markup");
    g_free(capabilities);
  }
  g_variant_unref(answer);
  return true;
}

void DesktopNotifier::Disconnect() {
  shown_.clear();
  if (!bus_) return;
  // Sends what TakeBack has only queued. Neither this nor closing takes end_, which is already
  // cancelled when the program ends.
  g_dbus_connection_flush_sync(bus_, nullptr, nullptr);
  g_dbus_connection_close_sync(bus_, nullptr, nullptr);
  g_object_unref(std::exchange(bus_, nullptr));
}

GVariant* DesktopNotifier::Call(const char* method, GVariant* parameters) {
  GError* error = nullptr;
  GVariant* const answer =
      g_dbus_connection_call_sync(bus_, kService, kPath, kService, method, parameters, nullptr,
                                  G_DBUS_CALL_FLAGS_NONE, kPatienceMilliseconds, end_, &error);
  // Each answer makes the service count as present again.
  is_absent_ = !answer;
  if (!answer) {
    TellOnce(*error);
    g_error_free(error);
  }
  return answer;
}

void DesktopNotifier::TellOnce(const GError& error) {
  is_absent_ = true;
  // An error after cancelling comes from ending, so it isn't worth a message.
  if (g_cancellable_is_cancelled(end_) || std::exchange(has_complained_, true)) return;
  DebugLog("The desktop shows no notifications: %s", error.message);
}

void DesktopNotifier::OnSignal(const std::string& name, GVariant* parameters) {
  const bool is_click = name == "ActionInvoked";
  // Other signals of the service arrive here too, and those of another form end here.
  if (!g_variant_is_of_type(parameters, G_VARIANT_TYPE(is_click ? "(us)" : "(uu)"))) return;
  guint32 number = 0;
  g_variant_get_child(parameters, 0, "u", &number);
  // The signal may be about another program's notification. The map is sorted by id, so the number
  // has to be searched for.
  const auto shown = std::ranges::find(
      shown_, number, [](const auto& notification) { return notification.second; });
  if (shown == shown_.end()) return;
  if (is_click) {
    // The handler runs later on the main thread, when the notifier may be gone. The weak pointer
    // then finds nothing. The id is copied, as the entry is erased right below.
    RunOnMainThread([id = shown->first, on_click = std::weak_ptr(on_click_)] {
      if (const auto handler = on_click.lock()) (*handler)(id);
    });
    // GNOME tells of the click once more for each time that the notification was replaced.
    TakeBack(shown->first);
  } else if (name == "NotificationClosed") {
    constexpr guint32 kExpired = 1;  // it stays in the desktop's list of notifications
    guint32 reason = 0;
    g_variant_get_child(parameters, 1, "u", &reason);
    // An expired one stays known, so that it can still be clicked, replaced or taken back.
    if (reason != kExpired) shown_.erase(shown);
  }
}

}  // namespace quorli
