/*
 * Opens a library for good, as its handle is never closed. RTLD_GLOBAL lets the program's own
 * calls find its functions.
 */
#include "platform/linux/late_library.h"

#include <dlfcn.h>

#include "kit/base/debug_log.h"

namespace quorli {

bool LoadLateLibrary(const char* file) {
  if (dlopen(file, RTLD_LAZY | RTLD_GLOBAL)) return true;
  DebugLog("%s", dlerror());
  return false;
}

}  // namespace quorli
