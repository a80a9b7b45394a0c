#include "kit/base/ref_countable.h"

namespace quorli {

int RefCountable::TryAddRef() const {
  int count = count_.load(std::memory_order_relaxed);
  while (count > 0) {
    if (count_.compare_exchange_weak(count, count + 1, std::memory_order_relaxed)) return count + 1;
  }
  return 0;
}

int RefCountable::Release() const {
  const int left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return left;
}

}  // namespace quorli
