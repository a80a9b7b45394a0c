#pragma once

// Meshes, animations and worlds are stored as chunk files: a tree of chunks, each a 16-bit id, the
// 32-bit size of its body, and the body. The root chunk names the format and its version; one body
// chunk follows it.

#include <optional>
#include <string>
#include <string_view>

#include "kit/engine/mesh/binary_stream.h"

namespace quorli {

enum class ChunkId : uint16_t {
  kNone = 0,

  kMeshFile = 0x1001,
  kClump = 0x1002,
  kAtomic = 0x1003,
  kFrame = 0x1004,
  kMaterialSet = 0x1005,
  kMaterial = 0x1006,
  kGeometry = 0x1007,
  kFaces = 0x1008,
  kVertexColors = 0x1009,
  kTexCoords = 0x100A,
  kMorphTargetSet = 0x100D,
  kMorphTarget = 0x100E,
  kSkinInfo = 0x1011,
  kVertexWeights = 0x1012,
  kBoundingBox = 0x1013,
  kBoundingSphere = 0x1014,
  kDiffuseMap = 0x1015,
  kBumpEnvMap = 0x1016,
  kLightMap = 0x1017,

  kSkeletonAnimFile = 0x2001,
  kSkeletonAnim = 0x2002,
  kBoneTrack = 0x2003,

  kUVAnimFile = 0x3001,
  kUVAnim = 0x3002,
  kUVTrack = 0x3003,

  kWorldFile = 0x4001,
  kWorld = 0x4002,
  kSector = 0x4003,
  kVertexTankSet = 0x4004,
  kVertexTank = 0x4005,
  kFaceTankSet = 0x4006,
  kFaceTank = 0x4007,
  kSectorBox = 0x4008,
};

// Reads the body of one chunk, and can't get past its end. Bytes left unread are skipped, so newer
// writers may add fields.
class ChunkReader : public BinaryReader {
 public:
  // `format` begins every message in the log; `what` names this chunk in them.
  ChunkReader(std::string_view body, const char* format, const char* what)
      : BinaryReader(body), format_(format), what_(what) {}

  // kNone when no header is left.
  ChunkId PeekChunkId() const;
  // Steps over the next chunk and returns a reader of its body. When it has another id or doesn't
  // fit into this chunk, logs that and returns nothing.
  std::optional<ChunkReader> ReadChunk(ChunkId id, const char* what);
  bool SkipChunk() { return ReadChunk(PeekChunkId(), what_).has_value(); }

  // These log a line and return false.
  bool Report(const std::string& message) const;
  bool Refuse(const char* invalid_field) const;
  // Refuses the chunk when a read has failed.
  bool Check() const { return ok() || Refuse("data"); }

 private:
  const char* format_;
  const char* what_;
};

class ChunkWriter : public BinaryWriter {
 public:
  // Whatever is written while this lives is the body of a chunk.
  class [[nodiscard]] Chunk {
   public:
    Chunk(ChunkWriter& out, ChunkId id) : out_(out), start_(out.bytes().size()) {
      out.WriteChunkHeader(id, 0);
    }
    ~Chunk() { out_.EndChunk(start_); }
    Chunk(const Chunk&) = delete;
    Chunk& operator=(const Chunk&) = delete;

   private:
    ChunkWriter& out_;
    const size_t start_;
  };

  void WriteChunkHeader(ChunkId id, uint32_t size);
  template <typename T>
  void WriteValueChunk(ChunkId id, const T& value) {
    WriteChunkHeader(id, sizeof value);
    Write(value);
  }

 private:
  void EndChunk(size_t start);
};

// Base of the readers and writers of chunk files. Each is bound to one target, which a failed read
// leaves as it was. A file of another format or version is refused without a word in the log, so
// that callers can try one format after another.
class ChunkSerializer {
 public:
  struct Format {
    const char* name;
    ChunkId root_id;
    std::string_view version;
  };

  virtual ~ChunkSerializer() = default;

  bool LoadFile(const std::string& path);
  bool SaveFile(const std::string& path);

  bool IsOfFormat(std::string_view bytes) const;
  bool ReadRoot(std::string_view bytes);
  // Nothing when the target doesn't fit the format.
  std::optional<std::string> WriteRoot();

 protected:
  explicit ChunkSerializer(const Format& format) : format_(format) {}

  virtual bool ReadBody(ChunkReader& in) = 0;
  virtual void WriteBody(ChunkWriter& out) = 0;

 private:
  bool ReadHeader(ChunkReader& in) const;

  const Format format_;
};

}  // namespace quorli
