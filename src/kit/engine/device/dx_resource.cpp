/*
 * Keeps a list of registered resources and calls Invalidate or Restore on each in turn. One lock
 * guards the list and is held for a whole walk, during which entries are neither added nor removed
 * one by one, only set to null.
 */
#include "kit/engine/device/dx_resource.h"

#include <algorithm>
#include <vector>

#include "kit/base/tasks/cs_lock.h"

namespace quorli {
namespace {

struct RestoreList {
  CS_Lock lock;
  std::vector<DxResource*> entries;  // Null for one that was destroyed during a walk.
  bool is_walking = false;
};

// Never destroyed: resources may outlive any other static object.
RestoreList& GetRestoreList() {
  static auto* const list = new RestoreList;
  return *list;
}

void TellAll(void (DxResource::*operation)()) {
  RestoreList& list = GetRestoreList();
  // Must be re-entrant, because Restore can lead to SetRestorable, which locks again on this
  // thread.
  CS_Lock::Guard guard(list.lock);
  list.is_walking = true;
  for (size_t i = 0; i < list.entries.size(); ++i) {
    // The reference is refused for a resource that another thread is destroying.
    if (const RefPtr<DxResource> resource{list.entries[i]}) (*resource.*operation)();
  }
  list.is_walking = false;
  std::erase(list.entries, nullptr);
}

}  // namespace

DxResource::~DxResource() {
  // For a registered resource SetRestorable fails only during a walk. Its entry is then set to
  // null instead of erased, so that the positions of the others don't shift under the loop.
  if (!is_registered_ || SetRestorable(false)) return;
  RestoreList& list = GetRestoreList();
  CS_Lock::Guard guard(list.lock);
  std::ranges::replace(list.entries, this, nullptr);
}

bool DxResource::SetRestorable(bool restorable) {
  RestoreList& list = GetRestoreList();
  CS_Lock::Guard guard(list.lock);
  // Other threads wait for the lock until a walk is over, so is_walking refuses only calls made
  // from within the walk.
  if (list.is_walking || restorable == is_registered_) return false;
  if (restorable) {
    list.entries.push_back(this);
  } else {
    std::erase(list.entries, this);
  }
  is_registered_ = restorable;
  return true;
}

void InvalidateDeviceObjects() { TellAll(&DxResource::Invalidate); }

void RestoreDeviceObjects() { TellAll(&DxResource::Restore); }

void ClearDeviceObjectList() {
  RestoreList& list = GetRestoreList();
  CS_Lock::Guard guard(list.lock);
  for (DxResource* resource : list.entries) {
    // Without this, a forgotten resource would still count as registered and could not join again.
    if (resource) resource->is_registered_ = false;
  }
  list.entries.clear();
}

}  // namespace quorli
