/*
 * Implements the nested chunks on top of the plain binary reader and writer. Reading cuts each
 * body out of its parent, so an inner reader can't run into the next chunk. Writing goes the other
 * way: a header is written with a size of 0, and EndChunk fills it in once the body is complete.
 * ChunkSerializer wraps both with the root header and leaves the body to its subclasses.
 */
#include "kit/engine/mesh/chunk_serializer.h"

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

constexpr size_t kHeaderSize = sizeof(ChunkId) + sizeof(uint32_t);

}  // namespace

// Reads from a copy, so this reader's position stays where it was.
ChunkId ChunkReader::PeekChunkId() const { return ChunkId{BinaryReader(*this).Read<uint16_t>()}; }

std::optional<ChunkReader> ChunkReader::ReadChunk(ChunkId id, const char* what) {
  const ChunkId found{Read<uint16_t>()};
  // The body is made before the checks so that a refusal is logged under the name of the wanted
  // chunk. By then this reader has moved past the chunk, even if its id is wrong.
  const ChunkReader body(Take(Read<uint32_t>()), format_, what);
  if (found == id && ok()) return body;
  body.Refuse(found == id ? "chunk size" : "chunk id");
  return std::nullopt;
}

bool ChunkReader::Report(const std::string& message) const {
  DebugLog("%s: %s", format_, message.c_str());
  return false;
}

bool ChunkReader::Refuse(const char* invalid_field) const {
  return Report(std::string("Read ") + what_ + " failed(invalid " + invalid_field + ").");
}

void ChunkWriter::WriteChunkHeader(ChunkId id, uint32_t size) {
  Write(id);
  Write(size);
}

void ChunkWriter::EndChunk(size_t start) {
  if (bytes_.size() > INT32_MAX) Fail();
  // A chunk that starts at byte 10 and ends at 36 has a body of 36 - 10 - 6 = 20 bytes, stored at
  // byte 12, just after the id.
  const auto size = static_cast<uint32_t>(bytes_.size() - start - kHeaderSize);
  std::memcpy(&bytes_[start + sizeof(ChunkId)], &size, sizeof size);
}

bool ChunkSerializer::LoadFile(const std::string& path) {
  const std::optional<std::string> bytes = ReadWholeFile(path);
  return bytes && ReadRoot(*bytes);
}

bool ChunkSerializer::SaveFile(const std::string& path) {
  const std::optional<std::string> bytes = WriteRoot();
  return bytes && SaveFileAtomically(path, *bytes);
}

bool ChunkSerializer::IsOfFormat(std::string_view bytes) const {
  ChunkReader in(bytes, format_.name, "file");
  return ReadHeader(in);
}

bool ChunkSerializer::ReadRoot(std::string_view bytes) {
  ChunkReader in(bytes, format_.name, "file");
  return ReadHeader(in) && ReadBody(in);
}

bool ChunkSerializer::ReadHeader(ChunkReader& in) const {
  const ChunkId id{in.Read<uint16_t>()};
  in.Read<uint32_t>();  // The root's size measures nothing.
  return id == format_.root_id && in.ReadString() == format_.version;
}

std::optional<std::string> ChunkSerializer::WriteRoot() {
  ChunkWriter out;
  out.WriteChunkHeader(format_.root_id, format_.version.size() + 1);
  out.WriteString(format_.version);
  WriteBody(out);
  // Failures in nested chunks collect in the one writer, so asking once at the end is enough.
  if (out.ok()) return out.bytes();
  DebugLog("%s: Write failed(a count or a name is too large for the format).", format_.name);
  return std::nullopt;
}

}  // namespace quorli
