/*
 * Owns the one installed clipboard, which is never destroyed at exit; installing another deletes
 * the one before, so pointers from GetClipboard end there.
 */
#include "kit/base/clipboard.h"

#include <utility>

namespace quorli {
namespace {

std::unique_ptr<Clipboard>& Installed() {
  static auto& clipboard = *new std::unique_ptr<Clipboard>;
  return clipboard;
}

}  // namespace

Clipboard* GetClipboard() { return Installed().get(); }
void SetClipboard(std::unique_ptr<Clipboard> clipboard) { Installed() = std::move(clipboard); }

}  // namespace quorli
