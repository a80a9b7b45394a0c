#include "platform/linux/web/webkit_library.h"

#include <gmodule.h>

#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"

namespace quorli {

#define QUORLI_DEFINE(name) decltype(&::name) name = nullptr;
QUORLI_FOR_EACH_WEBKIT_FUNCTION(QUORLI_DEFINE)
#undef QUORLI_DEFINE

namespace {

template <typename Function>
bool Find(GModule* library, const char* name, Function*& function) {
  if (g_module_symbol(library, name, reinterpret_cast<gpointer*>(&function))) return true;
  DebugLog("WebKit has no %s", name);
  return false;
}

bool Load() {
  // WebKit opens a module of GLib's while it is loaded, as GStreamer does for its parts in another
  // thread. With dlopen, each could hold the lock that the other waits for.
  constexpr auto kFlags = GModuleFlags(G_MODULE_BIND_LAZY | G_MODULE_BIND_LOCAL);
  GModule* const library = g_module_open("libwebkit2gtk-4.1.so.0", kFlags);
  if (!library) {
    DebugLog("No web pages: %s", g_module_error());
    return false;
  }
  bool is_complete = true;
#define QUORLI_FIND(name) is_complete &= Find(library, #name, name);
  QUORLI_FOR_EACH_WEBKIT_FUNCTION(QUORLI_FIND)
#undef QUORLI_FIND
  return is_complete;
}

}  // namespace

bool LoadWebKit() {
  static const bool is_loaded = Load();
  return is_loaded;
}

void WebKitWork::Start(std::function<void()> work) {
  const bool is_waiting = *work_ != nullptr;
  *work_ = std::move(work);
  if (is_waiting) return;
  loading_ = std::async(std::launch::async, [waiting = std::weak_ptr(work_)] {
    LoadWebKit();
    RunOnMainThread([waiting] {
      const auto work = waiting.lock();
      if (work && *work) std::exchange(*work, nullptr)();
    });
  });
}

}  // namespace quorli
