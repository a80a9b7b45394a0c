#include "tools/assets/model_writer.h"

#include <algorithm>

#include "kit/engine/mesh/anim_serializers.h"
#include "kit/engine/mesh/mesh_serializer.h"

namespace quorli {
namespace {

// The window, 1334 design pixels high, shows 210 units of the plane z = 0.
constexpr float kUnitsPerPixel = 210.f / 1334;
constexpr float kFramesPerSecond = 30;

// The camera stands on +z, and so sees +x on the left.
Vector3 ToUnits(Model::Pair pixels) { return Vector3{-pixels.x, -pixels.y, 0} * kUnitsPerPixel; }

// Where the bone rests, as seen from its parent.
Vector3 RestOffset(const Model& model, const Model::Bone& bone) {
  return ToUnits(bone.parent < 0 ? bone.position
                                 : bone.position - model.bones[bone.parent].position);
}

TriangleMesh MakeGrid(const Model::Card& card, Vector3 origin) {
  TriangleMesh mesh;
  const uint32_t row_length = card.grid.width + 1;
  // Beyond 0 and 1 a texture repeats its edge.
  const float overhang = card.reach / card.size.x;
  for (int row = 0; row <= card.grid.height; ++row) {
    for (int column = 0; column <= card.grid.width; ++column) {
      const TexCoord at{Lerp(-overhang, 1 + overhang, 1.f * column / card.grid.width),
                        1.f * row / card.grid.height};
      const uint32_t vertex = mesh.positions.size();
      mesh.positions.push_back(
          ToUnits(card.corner + Model::Pair{card.size.x * at.u, card.size.y * at.v}) - origin);
      if (!card.picture.empty()) mesh.tex_coords[0].push_back(at);
      if (!card.colors.empty()) {
        mesh.colors.push_back(PackColor(Lerp(card.colors.front(), card.colors.back(), at.v)));
      }
      if (row == 0 || column == 0) continue;
      const uint32_t above = vertex - row_length;
      mesh.triangles.push_back({above - 1, above, vertex});
      mesh.triangles.push_back({above - 1, vertex, vertex - 1});
    }
  }
  return mesh;
}

// The card's bones form a chain. Each vertex follows the two bones of the link nearest to it, by
// where along that link it lies.
Skin MakeSkin(const Model& model, const Model::Card& card, std::span<const Vector3> positions) {
  std::vector<SkinBone> bones;
  std::vector<Vector3> joints;
  for (const int index : card.bones) {
    joints.push_back(ToUnits(model.bones[index].position));
    bones.push_back({model.bones[index].name, {}, Matrix::Translation(-joints.back())});
  }
  for (uint32_t vertex = 0; vertex < positions.size(); ++vertex) {
    size_t nearest_link = 0;
    float nearest_share = 0;
    float nearest_distance = FLT_MAX;
    for (size_t link = 0; link + 1 < joints.size(); ++link) {
      const Vector3 along = joints[link + 1] - joints[link];
      const float reach = Dot(positions[vertex] - joints[link], along);
      const float share = reach > 0 ? std::min(reach / LengthSquared(along), 1.f) : 0;
      const float distance = Distance(positions[vertex], joints[link] + along * share);
      if (distance >= nearest_distance) continue;
      nearest_link = link;
      nearest_share = share;
      nearest_distance = distance;
    }
    bones[nearest_link].influences.push_back({vertex, 1 - nearest_share});
    bones[nearest_link + 1].influences.push_back({vertex, nearest_share});
  }
  std::erase_if(bones, [](const SkinBone& bone) { return bone.influences.empty(); });
  Skin skin;
  skin.Allocate(positions.size(), bones.size());
  for (size_t i = 0; i < bones.size(); ++i) skin.SetBone(i, std::move(bones[i]));
  return skin;
}

BoneKey MakeBoneKey(const Model::Key& from, const Model::Key& to, int frame, Vector3 rest) {
  float share = to.frame > from.frame ? 1.f * (frame - from.frame) / (to.frame - from.frame) : 1;
  if (to.is_smooth) share = (1 - std::cos(share * kPi)) / 2;
  // As the camera sees it, a positive turn about z is clockwise.
  return {frame / kFramesPerSecond,
          {Quaternion::FromAxisAngle({0, 0, 1}, Lerp(from.turn, to.turn, share)),
           {Lerp(from.scale.x, to.scale.x, share), Lerp(from.scale.y, to.scale.y, share), 1},
           rest + Lerp(ToUnits(from.move), ToUnits(to.move), share)}};
}

// The engine goes straight from key to key, and turns the short way round. Where that isn't what
// the model says, every frame gets a key.
std::vector<BoneKey> MakeBoneKeys(std::vector<Model::Key> keys, Vector3 rest) {
  if (keys.empty()) keys.emplace_back();
  std::vector<BoneKey> baked = {MakeBoneKey(keys[0], keys[0], keys[0].frame, rest)};
  for (size_t i = 1; i < keys.size(); ++i) {
    const Model::Key& from = keys[i - 1];
    const Model::Key& to = keys[i];
    const bool is_straight = !to.is_smooth && to.turn == from.turn;
    for (int frame = is_straight ? to.frame : from.frame + 1; frame <= to.frame; ++frame) {
      baked.push_back(MakeBoneKey(from, to, frame, rest));
    }
  }
  return baked;
}

}  // namespace

std::optional<std::string> WriteMeshFile(const Model& model) {
  Clump clump;
  std::vector<Frame*> frames;
  for (const Model::Bone& bone : model.bones) {
    Frame& parent = bone.parent < 0 ? clump.root() : *frames[bone.parent];
    frames.push_back(&parent.AddChild(
        std::make_unique<Frame>(bone.name, Matrix::Translation(RestOffset(model, bone)))));
    frames.back()->id = frames.size();
  }
  for (const Model::Card& card : model.cards) {
    // A card of one bone hangs on its frame, so that its bounds go wherever the bone goes.
    const bool is_rigid = card.bones.size() == 1;
    const TriangleMesh mesh =
        MakeGrid(card, is_rigid ? ToUnits(model.bones[card.bones[0]].position) : Vector3{});
    RefPtr<DcGeometry> geometry = MakeGeometry(mesh);
    if (!geometry) return std::nullopt;
    if (card.bones.size() > 1) geometry->SetSkin(MakeSkin(model, card, mesh.positions));
    if (!card.picture.empty()) {
      // The file takes only its name.
      auto& texture = geometry->GetMaterial(0)->textures[0] = MakeRef<DcTexture>();
      texture->SetDeviceTexture(nullptr, card.picture);
    }
    clump.AddAtomic(std::move(geometry), is_rigid ? *frames[card.bones[0]] : clump.root());
  }
  return DcMeshSerializer(clump).WriteRoot();
}

std::optional<std::string> WriteAnimationFile(const Model& model, const Model::Clip& clip) {
  // Every bone has a track, so that none keeps the pose that another clip left it in.
  std::vector<BoneTrack> tracks;
  for (const Model::Bone& bone : model.bones) {
    const int index = tracks.size();
    tracks.push_back(
        {bone.name, index + 1, MakeBoneKeys(clip.keys_of_bones[index], RestOffset(model, bone))});
  }
  SkeletonAnim animation;
  animation.Assign(std::move(tracks), clip.frames / kFramesPerSecond);
  return DcSkeletonAnimSerializer(animation).WriteRoot();
}

void SpreadColors(PixelBuffer& pixels) {
  if (!pixels.HasAlpha()) return;
  // There are no mipmaps, so filtering reaches one pixel far.
  for (int y = 0; y < pixels.height; ++y) {
    for (int x = 0; x < pixels.width; ++x) {
      uint8_t* const pixel = pixels.Row(y) + x * 4;
      if (pixel[3] > 0) continue;
      int sums[4] = {};
      for (int v = std::max(y - 1, 0); v < std::min(y + 2, pixels.height); ++v) {
        for (int u = std::max(x - 1, 0); u < std::min(x + 2, pixels.width); ++u) {
          const uint8_t* const neighbor = pixels.Row(v) + u * 4;
          for (int c = 0; c < 3; ++c) sums[c] += neighbor[c] * neighbor[3];
          sums[3] += neighbor[3];
        }
      }
      for (int c = 0; c < 3 && sums[3] > 0; ++c) pixel[c] = sums[c] / sums[3];
    }
  }
}

}  // namespace quorli
