#pragma once

#include "kit/base/ref_countable.h"

namespace quorli {

// Something that is told when the GL context is about to be lost, and when it is back.
//
// The device's own buffers, textures and surfaces remake their GL objects at their next use, so a
// class that merely holds some has nothing to do here.
class DxResource : public RefCountable {
 public:
  DxResource() = default;
  // A copy starts unregistered.
  DxResource(const DxResource&) : RefCountable() {}
  DxResource& operator=(const DxResource&) { return *this; }
  ~DxResource() override;

  virtual void Invalidate() {}
  virtual void Restore() {}

  // Joins or leaves the restore list, from any thread. False when nothing changes, which is also
  // the case while the list is being walked.
  bool SetRestorable(bool restorable);
  bool IsRestorable() const { return is_registered_; }

 private:
  friend void ClearDeviceObjectList();

  bool is_registered_ = false;
};

// On pause, while the context is still current: frees every GL object of the engine.
void InvalidateDeviceObjects();
// On resume. Both go through the list in the order of registration.
void RestoreDeviceObjects();
// Forgets the entries without telling them.
void ClearDeviceObjectList();

}  // namespace quorli
