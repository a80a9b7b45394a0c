#include "kit/graphics/render_device.h"

#include <utility>

namespace quorli {
namespace {

std::unique_ptr<RenderDevice>& ProgramDevice() {
  static std::unique_ptr<RenderDevice> device;
  return device;
}

}  // namespace

RenderDevice* GetRenderDevice() { return ProgramDevice().get(); }

void SetRenderDevice(std::unique_ptr<RenderDevice> device) { ProgramDevice() = std::move(device); }

void SwapRenderDevice(std::unique_ptr<RenderDevice>& other) {
  ProgramDevice().swap(other);
  if (ProgramDevice()) ProgramDevice()->Invalidate();  // the other one has drawn over its picture
}

}  // namespace quorli
