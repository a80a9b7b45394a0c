#include "app/core/snapshot.h"

#include <cstdio>
#include <optional>
#include <string>
#include <utility>

#include "app/core/redraw.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/window_pixels.h"
#include "platform/service.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

constexpr int kKeptSnapshots = 100;

std::optional<Rect> g_requested;

std::string GetNextFile() {
  static int count = 0;
  char name[32];
  std::snprintf(name, sizeof(name), "/snapshot%02d.png", count++ % kKeptSnapshots);
  return GetWritablePath() + name;
}

}  // namespace

void AppRequestSnapshot(const Rect& area) {
  g_requested = area;
  GetRenderDevice()->Invalidate();
  AppRequestRedraw();
}

void SaveSnapshot() {
  if (!g_requested) return;
  const Size window = GetRenderDevice()->GetScreenSize();
  const Rect area =
      std::exchange(g_requested, {})->Intersect(Rect::At(0, 0, window.width, window.height));
  const std::string file = GetNextFile();
  const bool is_written =
      !area.IsEmpty() && SaveImageFile(file, WithoutAlpha(ReadWindow(window, area)));
  if (is_written) BitmapCache::Get().OnFileChanged(file);
  PostServiceEvent(UIEventId::kSnapshotWritten, is_written, is_written ? file : "");
}

}  // namespace quorli
