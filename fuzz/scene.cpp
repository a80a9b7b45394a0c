/*
 * Turns the input into a tree of scene elements and takes it through the object system. MakeTree
 * picks the words from the three lists below, and Play makes the tree a template library, places
 * objects from it in an area, updates, renders and saves the area, and loads the tree into it.
 * Types are registered before any of this. Templates and prototypes outlast Play, so they are
 * released after each input, or one input would affect the next.
 */
#include <string_view>

#include "fuzz/word_tree.h"
#include "kit/base/random.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/scene/px_event_dispatcher.h"
#include "kit/engine/scene/standard_types.h"

namespace quorli {
namespace {

// The second byte of a pair picks from these when the first opens an element: 130 and 20 open an
// "AnimationSet". A first byte from 208 up closes the current one.
constexpr std::string_view kParents[] = {
    "Entity",      "Light",     "Camera",       "Group",      "Dummy",    "PrtSystem",
    "Sprite",      "Radiance",  "Halo",         "Emitter",    "Label",    "Area",
    "Attractor",   "Deflector", "Child",        "Objects",    "Tracks",   "Track",
    "Events",      "Event",     "AnimationSet", "Animation",  "JointSet", "Joint",
    "MaterialSet", "Material",  "Modifiers",    "EmitObject", "Texture",  "Shadow"};
constexpr std::string_view kFields[] = {"Name",          "Type",
                                        "Key",           "Lerp",
                                        "Time",          "Data",
                                        "Duration",      "Loopable",
                                        "PlaySpeed",     "RandomStart",
                                        "Show",          "Position",
                                        "Rotation",      "Scale",
                                        "Direction",     "MaxParticles",
                                        "EmitRate",      "EnhancedEmitRate",
                                        "LifeSpan",      "PreUpdateTime",
                                        "Speed",         "EmitDir",
                                        "MaxEdges",      "SubdivideThreshold",
                                        "LayerCount",    "Caption",
                                        "IndexText",     "Alignment",
                                        "BillboardType", "MorphRange",
                                        "NextAnim",      "CurrentAnim",
                                        "Locked",        "Delta",
                                        "PositionKey",   "BlendDuration",
                                        "FinishEvent",   "BoneIndex",
                                        "Flags",         "AlphaTestThreshold",
                                        "Target",        "Template",
                                        "MainCamera",    "MainLight",
                                        "MainEntity",    "InheritPublish",
                                        "Walkable",      "InnerRadius",
                                        "Size"};
// Any field can get any of these, so a "Position" may be a word or have too many numbers. The
// names "a" and "b" are those that Play places: the bytes 0 and 13 write a "Name" of "a". 1e38
// still fits a float, but its square doesn't.
constexpr std::string_view kValues[] = {"",
                                        "0",
                                        "1",
                                        "2",
                                        "3",
                                        "-1",
                                        "0.01",
                                        "1e-30",
                                        "1e38",
                                        "2147483647",
                                        "0 0 0",
                                        "0 1 2 3",
                                        "1 1e38 -1e38 5",
                                        "a",
                                        "b",
                                        "a a",
                                        "a b a",
                                        "destroy",
                                        "destroy_child",
                                        "create_child",
                                        "create_at_scene",
                                        "create_at_joint",
                                        "play_anim",
                                        "show",
                                        "hide",
                                        "camera_shake",
                                        "set_property",
                                        "Position",
                                        "CurrentAnim a"};

// The objects serve as templates, are placed and played, and the whole reads as a description too.
void Play(const DocNode& objects) {
  DocNode library;
  // Copies the children under an "Objects" element and leaves the tree itself as it was, because
  // Load takes it at the end.
  library.AddChild("Objects").children() = objects.children();
  CreateTemplateLibrary().Serialize(TextForm::Reading(library));

  const auto area = MakeRef<Area>();
  area->CreateEmptyWorld({{-100, -100, -100}, {100, 100, 100}});
  area->SetEventDispatcher(area->CreateEventDispatcher());
  // The tree may define none of these names, so AddFromTemplate has to cope with a template that
  // isn't there.
  for (const char* name : {"", "a", "b"}) area->AddFromTemplate(name);
  // Declared outside the loop, so that the active camera lasts through every Render.
  ViewCamera camera;
  camera.SetActive(true);
  // The first step lets no time pass, which would show up a division by the elapsed time. After
  // the third, 0.32 seconds have gone by.
  for (const float seconds : {0.f, 0.02f, 0.3f}) {
    area->Update(seconds);
    area->Render();
  }
  DocNode saved;
  // Nobody compares the result: the point is to write objects that have been played.
  area->Save(saved);
  // The area still holds the placed objects here, so this also tries loading into one that is in
  // use.
  area->Load(objects);
}

}  // namespace
}  // namespace quorli

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  // The same seed for every input makes a failure repeat with the same bytes.
  SeedRandom(1);
  // Runs for each input, so registering the types again must do no harm.
  RegisterStandardTypes();
  Play(Vocabulary{kParents, kFields, kValues}.MakeTree(data, size));
  // Play has returned and let go of its area by now, so the templates go after the objects that
  // were made from them.
  ReleaseTemplateLibraries();
  ClearPrototypes();
  return 0;
}
