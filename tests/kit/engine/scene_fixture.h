/*
 * Gives engine tests a common ground: a seeded random generator, the standard types registered,
 * and a fresh folder that is the current one while a test runs. Tests build objects from short XML
 * through Make, or write template and mesh files for the engine to load. The destructor drops
 * template libraries and prototypes, so what one test loads doesn't reach the next.
 */
#pragma once

#include <gmock/gmock.h>

#include <string>

#include "kit/base/files/file_system.h"
#include "kit/base/random.h"
#include "kit/engine/effects/px_dummy.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/standard_types.h"
#include "tests/temporary_folder.h"

namespace quorli {

MATCHER_P3(IsAt, x, y, z, "") {
  *result_listener << "which is " << arg.x << ' ' << arg.y << ' ' << arg.z;
  return Distance(arg, Vector3{static_cast<float>(x), static_cast<float>(y),
                               static_cast<float>(z)}) < 0.01f;
}

inline DocNode Xml(std::string_view text) {
  DocNode node;
  EXPECT_TRUE(node.ReadXml(text)) << text;
  return node;
}

inline Vector3 PlaceOf(const PxObject& object) { return object.GetWorldMatrix().translation(); }

// Writes down the names of the events that reach it.
template <typename Base>
class Listening : public Base {
 public:
  bool HandleEvent(PxObject*, const KeyFrameEvent& event) override {
    // Names are joined without a separator, so "a" and then "b" are heard as "ab". Base's own
    // handler isn't called.
    heard_ += event.name;
    return true;
  }
  std::string TakeHeard() { return std::exchange(heard_, {}); }

 private:
  std::string heard_;
};

// Knows the engine's types, and has an empty folder as its current one.
class SceneFixture : public testing::Test {
 protected:
  SceneFixture() {
    SeedRandom(1);
    RegisterStandardTypes();
  }
  ~SceneFixture() override {
    ReleaseTemplateLibraries();
    ClearPrototypes();
  }

  // From the content of its element.
  template <typename T>
  static RefPtr<T> Make(const std::string& properties = "") {
    auto object = MakeRef<T>();
    EXPECT_TRUE(object->Load(Xml("<Object>" + properties + "</Object>")));
    return object;
  }

  void WriteTemplates(const std::string& file, const std::string& objects) {
    folder_.Write(file, "<Template><Objects>" + objects + "</Objects></Template>");
  }

  // A level square around the origin that faces up, with one bone, "arm".
  static void WriteSquare(const std::string& file, float reach) {
    const Vector3 corners[] = {
        {-reach, 0, -reach}, {-reach, 0, reach}, {reach, 0, reach}, {reach, 0, -reach}};
    // This order makes the normal point up: for a reach of 1, (0, 0, 2) x (2, 0, 2) has y = 4.
    const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
    MeshObject mesh;
    ASSERT_TRUE(mesh.BuildFromTriangles(corners, indices, 0xFFFFFF, /*flat=*/false));
    mesh.clump().root().AddChild(std::make_unique<Frame>("arm")).id = 1;
    ASSERT_TRUE(mesh.SaveClump(file));
  }

  const TemporaryFolder folder_;
  // Must stay below folder_: it is made from that folder's path, and as members are destroyed in
  // reverse order it ends before the folder does.
  const FileDirectoryScope current_folder_{folder_ / "."};
};

}  // namespace quorli
