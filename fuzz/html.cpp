#include <cstdlib>

#include "kit/graphics/render_device.h"
#include "kit/ui/html/html_document.h"

// Any text becomes lines that lie one below the other, and each but the first run of a line fits on
// it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  if (!GetRenderDevice()) {
    SetRenderDevice(CreateRenderDeviceGLES2());
    GetRenderDevice()->SetShapeFont(CreateShapeFont());
  }
  if (size == 0) return 0;
  HTMLDocument document;
  document.SetText({reinterpret_cast<const char*>(data) + 1, size - 1}, KW_Font());
  const HTMLPage page{.width = data[0] * 4, .height = 600, .max_lines = data[0] % 3 * 10};
  document.LayOut(page);

  int bottom = 0;
  for (const HTMLLine& line : document.lines()) {
    if (line.top < bottom || line.height < 0) std::abort();
    bottom = line.top + line.height;
    const HTMLRun* const last = line.runs.size() > 1 ? &line.runs.back() : nullptr;
    if (last && last->size.width > 0 && last->position.x >= std::max(page.width, 1)) std::abort();
  }
  if (bottom != document.height()) std::abort();
  document.GetTextLines();
  return 0;
}
