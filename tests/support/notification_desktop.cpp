/*
 * Runs a private message bus and answers notification calls on it from a thread of its own, so
 * that a test can read and click what a program notifies. The constructor starts the daemon, puts
 * its address into the environment and returns once the service has asked for its name. Method
 * calls then arrive on the thread's main loop, while the test calls from its own thread; mutex_
 * guards the list, the history and the last id between them. Signals go out from the test's thread
 * over the same connection.
 */
#include "tests/support/notification_desktop.h"

#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <future>

namespace quorli {
namespace {

constexpr char kService[] = "org.freedesktop.Notifications";
constexpr char kPath[] = "/org/freedesktop/Notifications";
constexpr char kMethods[] = R"(<node><interface name="org.freedesktop.Notifications">
  <method name="GetCapabilities"><arg type="as" direction="out"/></method>
  <method name="Notify">
    <arg type="s" direction="in"/><arg type="u" direction="in"/><arg type="s" direction="in"/>
    <arg type="s" direction="in"/><arg type="s" direction="in"/><arg type="as" direction="in"/>
    <arg type="a{sv}" direction="in"/><arg type="i" direction="in"/><arg type="u" direction="out"/>
  </method>
  <method name="CloseNotification"><arg type="u" direction="in"/></method>
</interface></node>)";

void Check(const void* result, GError* error) {
  if (result) return;
  std::fprintf(stderr, "No notification service for the test: %s\n", error ? error->message : "");
  abort();
}

}  // namespace

NotificationDesktop::NotificationDesktop() {
  StartBus();
  std::promise<void> ready;
  thread_ = std::thread([&] {
    // GDBus dispatches method calls in the context that is the thread's default when the object is
    // registered. Without this line they would wait in the global context, which loop_ doesn't
    // run.
    g_main_context_push_thread_default(context_);
    GError* error = nullptr;
    connection_ = g_dbus_connection_new_for_address_sync(
        getenv("DBUS_SESSION_BUS_ADDRESS"),
        static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                          G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
        nullptr, nullptr, &error);
    Check(connection_, error);
    GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(kMethods, &error);
    Check(node, error);
    static const GDBusInterfaceVTable table{
        .method_call =
            +[](GDBusConnection*, const gchar*, const gchar*, const gchar*, const gchar* method,
                GVariant* parameters, GDBusMethodInvocation* invocation, gpointer desktop) {
              // A C callback can't capture anything, so the object travels as the user data that
              // is given at the registration.
              static_cast<NotificationDesktop*>(desktop)->Answer(method, parameters, invocation);
            },
        .get_property = nullptr,
        .set_property = nullptr,
        .padding = {}};
    g_dbus_connection_register_object(connection_, kPath, node->interfaces[0], &table, this,
                                      nullptr, &error);
    // Comes after the registration, so whoever finds the name on the bus finds the object behind
    // it too.
    GVariant* const name = g_dbus_connection_call_sync(
        connection_, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
        "RequestName", g_variant_new("(su)", kService, 0), nullptr, G_DBUS_CALL_FLAGS_NONE, -1,
        nullptr, &error);
    Check(name, error);
    g_variant_unref(name);
    ready.set_value();
    g_main_loop_run(loop_);
    g_dbus_connection_close_sync(connection_, nullptr, nullptr);
    g_object_unref(connection_);
    g_dbus_node_info_unref(node);
    g_main_context_pop_thread_default(context_);
  });
  // From here on connection_ is set and other threads may send signals over it. Calls that arrive
  // before the loop runs stay queued in the context.
  ready.get_future().wait();
}

NotificationDesktop::~NotificationDesktop() {
  // The thread closes its connection after the loop has ended, so it is joined while the bus still
  // runs. Only then are the loop and the context released, and the daemon is stopped last and
  // reaped.
  g_main_loop_quit(loop_);
  thread_.join();
  g_main_loop_unref(loop_);
  g_main_context_unref(context_);
  unsetenv("DBUS_SESSION_BUS_ADDRESS");
  kill(bus_, SIGTERM);
  waitpid(bus_, nullptr, 0);
}

void NotificationDesktop::StartBus() {
  int address[2];
  if (pipe(address) != 0) abort();
  bus_ = fork();
  if (bus_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);   // also after a crash
    freopen("/dev/null", "w", stderr);  // it complains of limits
    // The daemon inherits the pipe's writing end, as pipe() doesn't mark it to be closed on exec,
    // and writes its address there.
    const std::string print = "--print-address=" + std::to_string(address[1]);
    execlp("dbus-daemon", "dbus-daemon", "--session", "--nofork", "--nopidfile", "--nosyslog",
           print.c_str(), nullptr);
    // Reached only if the daemon can't be executed. The pipe then ends without a line, and the
    // parent aborts in Check.
    _exit(127);
  }
  // While the parent holds this end open, a daemon that dies early would leave the read below
  // waiting forever.
  close(address[1]);
  std::string text;
  for (char letter; read(address[0], &letter, 1) == 1 && letter != '\n';) text += letter;
  close(address[0]);
  // Check only asks whether the pointer is null, so an empty address counts as a failure.
  Check(text.empty() ? nullptr : &text, nullptr);
  setenv("DBUS_SESSION_BUS_ADDRESS", text.c_str(), 1);
}

void NotificationDesktop::Answer(const std::string& method, GVariant* parameters,
                                 GDBusMethodInvocation* invocation) {
  GVariant* answer = nullptr;
  if (method == "GetCapabilities") {
    const gchar* const capabilities[] = {"actions", "body", "body-markup", nullptr};
    answer = g_variant_new("(^as)", capabilities);
  } else if (method == "Notify") {
    answer = g_variant_new("(u)", Add(parameters));
  } else {
    // Only CloseNotification is left here, since GDBus itself rejects methods that kMethods
    // doesn't declare. An unknown id is ignored, and the null answer becomes an empty reply.
    guint32 id = 0;
    g_variant_get(parameters, "(u)", &id);
    const std::lock_guard lock(mutex_);
    shown_.erase(id);
  }
  g_dbus_method_invocation_return_value(invocation, answer);
}

guint32 NotificationDesktop::Add(GVariant* parameters) {
  guint32 replaced = 0;
  const gchar* title = nullptr;
  const gchar* text = nullptr;
  GVariant* hints = nullptr;
  // The strings marked with & still belong to the parameters, whereas hints is a new reference and
  // has to be released.
  g_variant_get(parameters, "(&su&s&s&s@as@a{sv}i)", nullptr, &replaced, nullptr, &title, &text,
                nullptr, &hints, nullptr);
  gboolean is_silent = FALSE;
  g_variant_lookup(hints, "suppress-sound", "b", &is_silent);
  g_variant_unref(hints);
  const std::string whole = title + std::string(": ") + text;
  const std::lock_guard lock(mutex_);
  // A notification that is still listed keeps its id and its place. The first one gets 41; a
  // second that replaces 41 gets 41 again, but if 41 was closed in between, it gets 42.
  const guint32 id = shown_.contains(replaced) ? replaced : ++last_id_;
  shown_[id] = whole;
  history_.push_back((is_silent ? "(silent) " : "") + whole);
  return id;
}

std::vector<std::string> NotificationDesktop::shown() {
  const std::lock_guard lock(mutex_);
  std::vector<std::string> texts;
  // Ids rise with each new notification, so the map's order is the order of arrival.
  for (const auto& [id, text] : shown_) texts.push_back(text);
  return texts;
}

std::vector<std::string> NotificationDesktop::history() {
  const std::lock_guard lock(mutex_);
  return history_;
}

void NotificationDesktop::Click(const std::string& beginning) {
  const std::lock_guard lock(mutex_);
  for (const auto& [id, text] : shown_) {
    if (!text.starts_with(beginning)) continue;
    for (int i = 0; i < 2; ++i) {
      g_dbus_connection_emit_signal(connection_, nullptr, kPath, kService, "ActionInvoked",
                                    g_variant_new("(us)", id, "default"), nullptr);
    }
    TellClosed(id, 2);
    shown_.erase(id);
    // The erased entry owned id and text, so the loop must not go on. Of several matches only the
    // oldest is clicked.
    return;
  }
}

void NotificationDesktop::Expire() {
  const std::lock_guard lock(mutex_);
  for (const auto& [id, text] : shown_) TellClosed(id, 1);
}

// In the notification specification, reason 1 means expired and 2 dismissed by the user.
void NotificationDesktop::TellClosed(guint32 id, guint32 reason) {
  g_dbus_connection_emit_signal(connection_, nullptr, kPath, kService, "NotificationClosed",
                                g_variant_new("(uu)", id, reason), nullptr);
}

}  // namespace quorli
