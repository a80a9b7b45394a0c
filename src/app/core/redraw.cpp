#include "app/core/redraw.h"

#include <atomic>

#include "kit/base/clock.h"

namespace quorli {
namespace {

constexpr int64_t kRedrawMilliseconds = 5000;

std::atomic<int64_t> g_redraw_until = 0;

}  // namespace

void AppRequestRedraw() { g_redraw_until = ClockMilliseconds() + kRedrawMilliseconds; }

bool IsRedrawRequested() { return ClockMilliseconds() < g_redraw_until; }

}  // namespace quorli
