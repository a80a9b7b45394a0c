#pragma once

#include <memory>

namespace quorli {

// What an object holds so that others may refer to it with a WeakRef:
//
//   friend class WeakRef<UI>;
//   const WeakRefSource<UI> self_{this};
template <typename T>
class WeakRefSource {
 public:
  explicit WeakRefSource(T* object) : object_(std::make_shared<T*>(object)) {}
  ~WeakRefSource() { Clear(); }
  WeakRefSource(const WeakRefSource&) = delete;
  WeakRefSource& operator=(const WeakRefSource&) = delete;

  // All references become empty, before the object itself is gone.
  void Clear() const { *object_ = nullptr; }

 private:
  template <typename>
  friend class WeakRef;

  const std::shared_ptr<T*> object_;
};

// Refers to an object that somebody else owns, and is empty once that is gone. Any thread may keep
// and copy one; only the thread that deletes the object may look at it.
template <typename T>
class WeakRef {
 public:
  WeakRef() = default;
  WeakRef(T* object) {
    if (object) object_ = object->self_.object_;
  }

  T* get() const { return object_ ? *object_ : nullptr; }
  T* operator->() const { return *object_; }
  explicit operator bool() const { return get(); }

  // Whether it refers to an object, be that gone or not.
  bool IsSet() const { return object_ != nullptr; }

 private:
  std::shared_ptr<T*> object_;
};

}  // namespace quorli
