#pragma once

#include <functional>

namespace quorli {

// Work that changes records, screens or controls runs on the main thread. Any thread may queue it;
// the frame runs it, in order, before events are delivered.
void RunOnMainThread(std::function<void()> work);

// Runs everything that was queued before the call. Work that is queued meanwhile waits for the next
// call. Only the main thread calls this.
void DrainMainThreadWork();

// Drops what is still queued; part of the shutdown.
void DropMainThreadWork();

// Ends the wait of an idle window. Whoever leaves something for the next frame calls it, from any
// thread; RunOnMainThread does.
void WakeMainThread();
// What WakeMainThread does. A call that has begun may end after another function was set.
void SetMainThreadWakeUp(std::function<void()> wake_up);

// The thread that called MarkMainThread first counts as the main one.
void MarkMainThread();
bool IsMainThread();

}  // namespace quorli
