#include "app/core/snapshot.h"

#include <optional>
#include <string>
#include <utility>

#include "app/core/redraw.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/window_pixels.h"
#include "platform/media_folder.h"
#include "platform/service.h"

namespace quorli {
namespace {

std::optional<Rect> g_requested;

}  // namespace

void AppRequestSnapshot(const Rect& area) {
  g_requested = area;
  GetRenderDevice()->Invalidate();
  AppRequestRedraw();
}

bool IsSnapshotRequested() { return g_requested.has_value(); }

void SaveSnapshot() {
  if (!g_requested) return;
  const RenderDevice& device = *GetRenderDevice();
  const Size window = device.GetScreenSize();
  const Rect area = device.ToWindow(*std::exchange(g_requested, {}))
                        .Intersect(Rect::At(0, 0, window.width, window.height));
  const std::string file = MakeMediaPath("snapshot", ".png");
  const bool is_written =
      !area.IsEmpty() && SaveImageFile(file, WithoutAlpha(ReadWindow(window, area)));
  PostServiceEvent(UIEventId::kSnapshotWritten, is_written, is_written ? file : "");
}

}  // namespace quorli
