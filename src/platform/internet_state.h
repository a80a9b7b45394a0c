#pragma once

#include "platform/service.h"

namespace quorli {

// Decides what a failed request is blamed on.
class InternetState : public Service<InternetState> {
 public:
  virtual bool IsReachable() const = 0;
};

}  // namespace quorli
