#pragma once

#include <atomic>
#include <cstddef>
#include <type_traits>
#include <utility>

namespace quorli {

// Base of every object that several owners share: records, tasks, requests, presets, pictures.
// A new object carries its creator's reference; MakeRef hands that one straight to a RefPtr.
class RefCountable {
 public:
  RefCountable() = default;
  // A copy is an object of its own, with its own count.
  RefCountable(const RefCountable&) {}
  RefCountable& operator=(const RefCountable&) { return *this; }

  // Takes a reference only while somebody still holds one. The new count, or 0 when the object is
  // already being destroyed.
  int TryAddRef() const;

  // Drops a reference; the one that drops the last destroys the object. The remaining count.
  int Release() const;

  int ref_count() const { return count_.load(std::memory_order_relaxed); }

 protected:
  virtual ~RefCountable() = default;

 private:
  mutable std::atomic<int> count_{1};
};

// Owns one reference to a RefCountable, or nothing.
template <typename T>
class RefPtr {
 public:
  RefPtr() = default;
  RefPtr(std::nullptr_t) {}
  explicit RefPtr(T* object) { Assign(object); }
  RefPtr(const RefPtr& other) { Assign(other.object_); }
  RefPtr(RefPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <typename U>
    requires std::is_convertible_v<U*, T*>
  RefPtr(const RefPtr<U>& other) {
    Assign(other.get());
  }
  template <typename U>
    requires std::is_convertible_v<U*, T*>
  RefPtr(RefPtr<U>&& other) noexcept : object_(other.Detach()) {}
  ~RefPtr() { Release(); }

  RefPtr& operator=(RefPtr other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  // Takes over a reference that the caller holds, such as that of a new object.
  static RefPtr Adopt(T* object) {
    RefPtr result;
    result.object_ = object;
    return result;
  }

  // Holds the object from now on. Stays empty when the object is already being destroyed.
  void Assign(T* object) {
    if (object == object_) return;
    T* taken = object && object->TryAddRef() > 0 ? object : nullptr;
    if (T* old = std::exchange(object_, taken)) old->Release();
  }

  void Release() {
    if (T* old = std::exchange(object_, nullptr)) old->Release();
  }

  // Gives the reference to the caller.
  T* Detach() { return std::exchange(object_, nullptr); }

  bool IsSet() const { return object_ != nullptr; }
  bool Equals(const T* object) const { return object_ == object; }
  explicit operator bool() const { return IsSet(); }
  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }

  friend bool operator==(const RefPtr& a, const RefPtr& b) { return a.object_ == b.object_; }
  friend bool operator==(const RefPtr& a, const T* b) { return a.object_ == b; }

 private:
  T* object_ = nullptr;
};

template <typename T, typename... Args>
RefPtr<T> MakeRef(Args&&... args) {
  return RefPtr<T>::Adopt(new T(std::forward<Args>(args)...));
}

}  // namespace quorli
