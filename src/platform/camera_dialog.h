#pragma once

#include "platform/service.h"

namespace quorli {

// Takes pictures and films with the device's camera. What it takes arrives as kFilesPicked.
class CameraDialog : public Service<CameraDialog> {
 public:
  virtual bool HasCamera() const = 0;
  virtual bool NeedsPermission() const = 0;
  virtual bool RequestPermission() = 0;
  virtual void Open() = 0;
};

}  // namespace quorli
