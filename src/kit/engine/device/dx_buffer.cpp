/*
 * Keeps buffer contents in memory and records which bytes were changed. Lock notes the range about
 * to be written, Unlock merges it into the pending changes and gives the buffer a new version, and
 * TakeChanges hands the pending range over and empties it.
 */
#include "kit/engine/device/dx_buffer.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

namespace quorli {
namespace {

// Shared by all buffers, so that a version also tells which buffer it belongs to.
uint64_t NextVersion() {
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

}  // namespace

std::span<std::byte> DxBuffer::Lock(size_t offset, size_t size, LockMode mode) {
  // Compares by subtraction, as offset + size could overflow. An empty buffer can't be locked at
  // all.
  if (offset >= bytes_.size() || size > bytes_.size() - offset) return {};
  if (size == 0) size = bytes_.size() - offset;
  is_locked_ = true;
  written_ = mode == LockMode::kReadOnly ? Range{} : Range{offset, offset + size};
  return std::span(bytes_).subspan(offset, size);
}

bool DxBuffer::Unlock() {
  if (!std::exchange(is_locked_, false)) return false;
  // An end of 0 marks a read-only lock, which changes neither range nor version.
  if (written_.end == 0) return true;
  // One range covers all writes: 100..200 and then 40..60 give 40..200.
  changed_.begin = changed_.end == 0 ? written_.begin : std::min(changed_.begin, written_.begin);
  changed_.end = std::max(changed_.end, written_.end);
  version_ = NextVersion();
  return true;
}

bool DxBuffer::Allocate(const void* data, size_t size, bool dynamic) {
  bytes_ = std::vector<std::byte>(size);
  if (data && size > 0) std::memcpy(bytes_.data(), data, size);
  is_dynamic_ = dynamic;
  // New contents end any open lock, so a later Unlock answers false.
  is_locked_ = false;
  changed_ = {0, size};
  version_ = NextVersion();
  return true;
}

DxBuffer::Range DxBuffer::TakeChanges() { return std::exchange(changed_, {}); }

bool DxVertexBuffer::Create(const void* data, size_t size, VertexElements declaration,
                            bool dynamic) {
  declaration_ = DxVertexDeclaration(declaration.begin(), declaration.end());
  stride_ = GetVertexSize(declaration_);
  return Allocate(data, size, dynamic);
}

bool DxIndexBuffer::Create(const void* data, size_t size, bool is_32_bit, bool dynamic) {
  is_32_bit_ = is_32_bit;
  return Allocate(data, size, dynamic);
}

}  // namespace quorli
