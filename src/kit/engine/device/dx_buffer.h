#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "kit/engine/device/dx_resource.h"
#include "kit/engine/device/vertex_declaration.h"

namespace quorli {

enum class LockMode {
  kReadWrite,
  kDiscard,  // The caller writes all that it will draw.
  kReadOnly,
};

// Bytes that the device draws from. They stay in memory and reach GL at the next draw, so a buffer
// works without a context and on any thread.
class DxBuffer : public DxResource {
 public:
  // A size of 0 locks to the end. Empty when the range doesn't fit.
  std::span<std::byte> Lock(size_t offset = 0, size_t size = 0,
                            LockMode mode = LockMode::kReadWrite);
  // The whole buffer as vertices or indices.
  template <typename T>
  std::span<T> LockAs(LockMode mode = LockMode::kReadWrite) {
    const std::span<std::byte> bytes = Lock(0, 0, mode);
    return {reinterpret_cast<T*>(bytes.data()), bytes.size() / sizeof(T)};
  }
  // False when not locked.
  bool Unlock();

  // Reading needs no lock.
  std::span<const std::byte> bytes() const { return bytes_; }
  size_t size() const { return bytes_.size(); }
  bool is_dynamic() const { return is_dynamic_; }
  // Grows whenever the bytes change.
  uint64_t version() const { return version_; }

 protected:
  struct Range {
    size_t begin = 0;
    size_t end = 0;
  };

  bool Allocate(const void* data, size_t size, bool dynamic);
  // What was written since the last call.
  Range TakeChanges();

 private:
  std::vector<std::byte> bytes_;
  bool is_dynamic_ = false;
  bool is_locked_ = false;
  Range written_;  // By the open lock.
  Range changed_;
  uint64_t version_ = 0;
};

// Made by DxDevice::CreateVertexBuffer.
class DxVertexBuffer : public DxBuffer {
 public:
  // The size is in bytes. Without data the buffer starts as zeros.
  bool Create(const void* data, size_t size, VertexElements declaration, bool dynamic = false);

  const DxVertexDeclaration& declaration() const { return declaration_; }
  int stride() const { return stride_; }
  size_t vertex_count() const { return stride_ > 0 ? size() / stride_ : 0; }

 protected:
  DxVertexBuffer() = default;

 private:
  DxVertexDeclaration declaration_;
  int stride_ = 0;
};

// Made by DxDevice::CreateIndexBuffer.
class DxIndexBuffer : public DxBuffer {
 public:
  bool Create(const void* data, size_t size, bool is_32_bit, bool dynamic = false);

  bool is_32_bit() const { return is_32_bit_; }
  size_t index_count() const { return size() / (is_32_bit_ ? 4 : 2); }

 protected:
  DxIndexBuffer() = default;

 private:
  bool is_32_bit_ = false;
};

}  // namespace quorli
