#include "platform/linux/web/webkit_library.h"

#include <dlfcn.h>

#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"

namespace quorli {

#define QUORLI_DEFINE(name) decltype(&::name) name = nullptr;
QUORLI_FOR_EACH_WEBKIT_FUNCTION(QUORLI_DEFINE)
#undef QUORLI_DEFINE

namespace {

template <typename Function>
bool Find(void* library, const char* name, Function*& function) {
  function = reinterpret_cast<Function*>(dlsym(library, name));
  if (!function) DebugLog("WebKit has no %s", name);
  return function;
}

bool Load() {
  void* const library = dlopen("libwebkit2gtk-4.1.so.0", RTLD_LAZY);
  if (!library) {
    DebugLog("No web pages: %s", dlerror());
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
