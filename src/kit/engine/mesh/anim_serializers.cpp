/*
 * Converts bone and UV animations to and from chunk files through two templates, ReadAnimation and
 * WriteAnimation, which both serializers share. The track type picks the matching ReadTrackHeader
 * or WriteTrackHeader overload, so a field added to one must be added to the other in the same
 * place. Tracks are gathered in a local vector and reach the target through Assign once the last
 * one has been read, so a refused file leaves the target as it was.
 */
#include "kit/engine/mesh/anim_serializers.h"

#include <algorithm>

namespace quorli {
namespace {

// Keys are stored as raw memory, so a change in either size would change the file layout.
static_assert(sizeof(BoneKey) == 44 && sizeof(UVKey) == 36);

void ReadTrackHeader(ChunkReader& in, BoneTrack& track) {
  track.name = in.ReadString();
  track.bone_id = in.Read<uint16_t>();
}

void WriteTrackHeader(ChunkWriter& out, const BoneTrack& track) {
  out.WriteString(track.name);
  out.WriteCount<uint16_t>(track.bone_id);
}

void ReadTrackHeader(ChunkReader& in, UVTrack& track) {
  // Braces evaluate their reads from left to right, which keeps them in the order that
  // WriteTrackHeader writes.
  track.target = {in.Read<uint16_t>(), in.Read<uint16_t>(), in.Read<uint8_t>()};
  track.hold = in.Read<uint8_t>() != 0;
}

void WriteTrackHeader(ChunkWriter& out, const UVTrack& track) {
  out.Write(track.target.atomic);
  out.Write(track.target.material);
  out.Write(track.target.stage);
  out.Write<uint8_t>(track.hold);
}

template <typename Track>
bool ReadTrack(ChunkReader& animation, ChunkId id, Track& track) {
  auto in = animation.ReadChunk(id, "animationt track");
  if (!in) return false;
  ReadTrackHeader(*in, track);
  track.keys = in->ReadArray<typename decltype(track.keys)::value_type>(in->Read<uint32_t>());
  // One check covers the header, the count and the keys, since reads after a failure return zeros.
  // It must precede the empty test below, because a cut-off array comes back empty too.
  if (!in->Check()) return false;
  const auto time = [](const auto& key) { return key.time; };
  if (!std::ranges::is_sorted(track.keys, {}, time)) return in->Refuse("key order");
  // The animation is still of use: this track drives nothing.
  if (track.keys.empty()) in->Refuse("keyframe count");
  return true;
}

template <typename Track, typename Animation>
bool ReadAnimation(ChunkReader& file, ChunkId id, ChunkId track_id, Animation& animation) {
  auto in = file.ReadChunk(id, "animationt");
  if (!in) return false;
  const float duration = in->Read<float>();
  // A failed read gives 0, so a truncated chunk is refused here as well.
  if (duration <= 0) return in->Refuse("duration");
  const size_t count = in->Read<uint16_t>();
  if (count == 0) return in->Refuse("track count");
  std::vector<Track> tracks;
  while (tracks.size() < count) {
    if (!ReadTrack(*in, track_id, tracks.emplace_back())) return false;
  }
  animation.Assign(std::move(tracks), duration);
  return true;
}

template <typename Animation>
void WriteAnimation(ChunkWriter& out, ChunkId id, ChunkId track_id, const Animation& animation) {
  const ChunkWriter::Chunk chunk(out, id);
  out.Write(animation.duration());
  out.WriteCount<uint16_t>(animation.tracks().size());
  for (const auto& track : animation.tracks()) {
    // Ends with each pass of the loop, which fills in the track's size before the next track
    // starts.
    const ChunkWriter::Chunk track_chunk(out, track_id);
    WriteTrackHeader(out, track);
    out.WriteCount<uint32_t>(track.keys.size());
    out.WriteArray(track.keys);
  }
}

}  // namespace

DcSkeletonAnimSerializer::DcSkeletonAnimSerializer(SkeletonAnim& animation)
    : ChunkSerializer({"DcSkeletonAnimSerializer", ChunkId::kSkeletonAnimFile, "1.1"}),
      animation_(animation) {}

bool DcSkeletonAnimSerializer::ReadBody(ChunkReader& in) {
  return ReadAnimation<BoneTrack>(in, ChunkId::kSkeletonAnim, ChunkId::kBoneTrack, animation_);
}

void DcSkeletonAnimSerializer::WriteBody(ChunkWriter& out) {
  WriteAnimation(out, ChunkId::kSkeletonAnim, ChunkId::kBoneTrack, animation_);
}

DcUVAnimSerializer::DcUVAnimSerializer(UVAnim& animation)
    : ChunkSerializer({"DcUVAnimSerializer", ChunkId::kUVAnimFile, "1.2"}), animation_(animation) {}

bool DcUVAnimSerializer::ReadBody(ChunkReader& in) {
  return ReadAnimation<UVTrack>(in, ChunkId::kUVAnim, ChunkId::kUVTrack, animation_);
}

void DcUVAnimSerializer::WriteBody(ChunkWriter& out) {
  WriteAnimation(out, ChunkId::kUVAnim, ChunkId::kUVTrack, animation_);
}

}  // namespace quorli
