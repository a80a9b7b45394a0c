// An Area's description file, and the objects that it makes from templates.

#include "kit/base/debug_log.h"
#include "kit/base/files/file_count.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/entity/px_light.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/nature/px_water_surface.h"
#include "kit/engine/navigation/nav_graph.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/scene/px_event_dispatcher.h"
#include "kit/engine/world/dc_world.h"

namespace quorli {
namespace {

// ReadWorld falls back on this box when no world file is named or the named one fails to load.
constexpr BoundingBox kEmptyWorldBox{{-10000, -10000, -10000}, {10000, 10000, 10000}};

// One value for all Areas, set by ReadDescription before it makes the objects that look there.
std::string g_lightmap_path;

// Null when the element is missing or its file can't be read.
template <typename Pointer>
Pointer LoadNamedFile(TextForm form, std::string_view element, Pointer empty) {
  std::string path;
  // Load is tried only once a path has been read. When it fails, the partly filled object is
  // dropped and doesn't reach the caller.
  return form.Read(element, path) && empty->Load(path) ? std::move(empty) : nullptr;
}

// Afterwards only the named libraries are loaded, and those that somebody holds.
void ReadLibraries(TextForm form) {
  // These references must last beyond the release below, since being held is what spares a
  // library. Releasing first would unload libraries that the old and the new scene share, only to
  // load them again.
  std::vector<RefPtr<TemplateLibrary>> named;
  form.ForEach("Templates", [&named](const DocNode& element) {
    named.emplace_back(LoadTemplateLibrary(std::string(element.value())));
  });
  ReleaseTemplateLibraries();
}

void WriteLibraries(DocNode& node) {
  for (int i = 0; i < GetTemplateLibraryCount(); ++i) {
    const TemplateLibrary& library = *GetTemplateLibrary(i);
    node.AddChild("Templates")
        .set_value(MakeRelativePath(library.directory(), GetWorkingDirectory()) +
                   library.file_name());
  }
}

std::string_view GetSectorWorldElement(std::string_view file) {
  constexpr std::string_view kBsp = ".bsp";
  // tolower takes only values that fit an unsigned char (or EOF), and a plain char may be
  // negative.
  const auto same_letter = [](unsigned char a, char b) { return std::tolower(a) == b; };
  // The last four characters, or the whole of a shorter name, for which the subtraction would
  // otherwise wrap round and make substr throw. "Town.BSP" gives ".BSP", which matches in spite of
  // its case.
  const std::string_view end = file.substr(file.size() - std::min(file.size(), kBsp.size()));
  return std::ranges::equal(end, kBsp, same_letter) ? "BSP" : "P2W";
}

// The object that such an object was copied from. Null, with a line in the log, when there is none.
RefPtr<PxObject> FindOriginal(const PxObject& object) {
  ObjectTemplate* source = FindTemplate(object.template_name);
  RefPtr<PxObject> original = source ? source->GetObject() : nullptr;
  if (!original) {
    DebugLog("Area: %s has no template, so the scene can't be saved", object.name.c_str());
  }
  return original;
}

// Adds what differs from the object's template. False without a template.
bool DescribeObject(PxObject& object, DocNode& list) {
  const RefPtr<PxObject> original = FindOriginal(object);
  // Both objects are written in full and then compared as text nodes. If only the scale differs
  // from the template's, only the scale is left in the element.
  DocNode element(object.GetTypeName()), defaults;
  if (!original || !object.Save(element) || !original->Save(defaults)) return false;
  PruneMatchingProperties(element, defaults);
  // Written after the pruning, so that neither field can be lost to it. ReadObjects skips an
  // element without "Template".
  element.WriteField("Name", object.name);
  element.WriteField("Template", object.template_name);
  list.children().push_back(std::move(element));
  return true;
}

}  // namespace

const std::string& GetLightmapPath() { return g_lightmap_path; }

RefPtr<PxObject> Area::CreateFromTemplate(std::string_view source_name) const {
  const RefPtr<ObjectTemplate> source(FindTemplate(source_name));
  if (!source) return nullptr;
  // Stays in force to the end of the function, so that textures loaded by GetObject or Clone are
  // looked for in this scene's folders.
  const TextureFolderScope textures(image_path_);
  const RefPtr<PxObject> original = source->GetObject();
  if (!original) return nullptr;
  RefPtr<PxObject> object = original->Clone();
  // Saving finds the original again by this name, and GetResourceStats groups copies by it.
  object->template_name = source_name;
  return object;
}

PxObject* Area::AddFromTemplate(std::string_view source_name,
                                std::optional<std::string_view> object_name) {
  const RefPtr<PxObject> object = CreateFromTemplate(source_name);
  if (object && object_name) object->name = *object_name;
  // If the list refuses the object, the local reference is its last one here, so null is returned
  // and not a pointer about to dangle.
  return AddChild(object) ? object.get() : nullptr;
}

bool Area::SerializeCommon(TextForm form) {
  // PxObject's version and not the list's, as the members are read and written by the two
  // functions below.
  PxObject::SerializeCommon(form);
  if (form.saving()) return WriteDescription(form);
  ReadDescription(form);
  return true;
}

// Serves both directions, so a changed element name would no longer match descriptions already
// saved.
void Area::SerializeSettings(TextForm form) {
  form.Field("Ambient", ambient);
  form.Field("FogColor", fog_color);
  form.Field("FogNear", fog_near);
  form.Field("FogFar", fog_far);
  form.Field("FogDensity", fog_density);
  form.Field("BloomLumiThreshold", bloom_luminance_threshold);
  form.Field("ImagePath", image_path_);
  form.Field("PartitionViewTestDist", partition_view_test_distance);
  form.Field("RenderWorldAlphaLast", render_world_alpha_last);
  form.Field("DrawBackground", draw_background);
  form.Field("BackgroundColor", background_color);
  form.Field("EstimatedOpenFiles", estimated_open_files_);
  form.Field("LightmapPath", lightmap_path);
}

// --- Reading ---

void Area::ReadDescription(TextForm form) {
  RemoveAllChildren();
  // Must come before anything is loaded: image_path_ feeds the texture scope, and lightmap_path
  // the global below.
  SerializeSettings(form);
  g_lightmap_path = lightmap_path;

  const int files_before = GetClosedFileCount();
  const TextureFolderScope textures(image_path_);
  ReadWorld(form);
  nav_mesh_ = LoadNamedFile(form, "NAV", std::make_unique<NavMesh>());
  nav_graph_ = LoadNamedFile(form, "NavGraph", std::make_unique<NavGraph>(/*directed=*/true));
  if (const auto materials = form.Child("WorldMaterials")) world_materials.Serialize(*materials);
  // Whatever is made from templates has to come after this: the objects, camera, light, sky and
  // water.
  ReadLibraries(form);
  if (const auto objects = form.Child("Objects")) ReadObjects(*objects);
  // After the objects, because the main entity is looked up by name among the members.
  ReadMainObjects(form);
  dispatcher_ = CreateEventDispatcher();
  // Takes no element of its own: a scene has water when a loaded library has a template of this
  // name.
  water_surface_ = ObjectAs<PxWaterSurface>(CreateFromTemplate("WaterSurface"));
  // Replaces the number that SerializeSettings read. With 40 files closed before and 165 now it
  // becomes 125, which the next save writes.
  estimated_open_files_ = GetClosedFileCount() - files_before;
}

void Area::ReadWorld(TextForm form) {
  RefPtr<WorldBase> world;
  // "P2W" wins over "BSP", and either over "Terrain". A named file that fails to load leads to the
  // empty world, not to the next element.
  if (form.Child("P2W") || form.Child("BSP")) {
    world = LoadNamedFile(form, form.Child("P2W") ? "P2W" : "BSP", MakeRef<DcWorld>());
  } else {
    world = LoadNamedFile(form, "Terrain", MakeRef<DcTerrain>());
  }
  if (world) {
    SetWorld(std::move(world));
  } else {
    CreateEmptyWorld(kEmptyWorldBox);
  }
}

void Area::ReadObjects(TextForm list) {
  for (const DocNode& element : list.node().children()) {
    const DocNode* source = element.Find("Template");
    const RefPtr<PxObject> object = source ? CreateFromTemplate(source->value()) : nullptr;
    // Scenes within scenes could go on for ever.
    if (!object || object->GetClassId() == kClassId) continue;
    // Lays the saved differences over the template's values, the reverse of DescribeObject. An
    // object that fails is left out, and reading goes on.
    if (!object->Load(element)) continue;
    object->Update(0);
    AddChild(object);
  }
}

void Area::ReadMainObjects(TextForm form) {
  const auto create = [this, form](std::string_view element) {
    std::string source;
    return form.Read(element, source) ? CreateFromTemplate(source) : nullptr;
  };
  // The camera has to be there before the main entity, since SetMainEntity aims only the camera
  // that is set at that moment.
  SetMainCamera(ObjectAs<PxCamera>(create("MainCamera")));
  SetMainLight(ObjectAs<PxLight>(create("MainLight")));
  sky_ = ObjectAs<PxEntity>(create("Sky"));
  if (std::string entity; form.Read("MainEntity", entity)) SetMainEntityByName(entity);
}

// --- Writing ---

bool Area::WriteDescription(TextForm form) {
  DocNode& node = form.output();
  node.set_name(GetTypeName());
  WriteFileNames(node);
  WriteLibraries(node);
  SerializeSettings(form);
  world_materials.Serialize(*form.Child("WorldMaterials"));
  const PxObject* const main_objects[] = {main_camera_.get(), main_light_.get(), sky_.get()};
  // For these three only the template's name is saved, not their own values, so one without a
  // template can't be described.
  for (const PxObject* object : main_objects) {
    if (object && !FindOriginal(*object)) return false;
  }
  if (main_camera_) node.WriteField("MainCamera", main_camera_->template_name);
  if (main_light_) node.WriteField("MainLight", main_light_->template_name);
  if (sky_) node.WriteField("Sky", sky_->template_name);
  // By name and not by template, because this entity is one of the members listed under "Objects".
  if (main_entity_) node.WriteField("MainEntity", main_entity_->name);

  DocNode& objects = node.GetChild("Objects");
  for (const RefPtr<PxObject>& member : members()) {
    // The main light is a member too. Listed here as well, it would come back twice when the scene
    // is read.
    if (std::ranges::count(main_objects, member.get()) > 0) continue;
    // The node is partly filled by now, so a caller must heed the result before using it.
    if (!DescribeObject(*member, objects)) return false;
  }
  return true;
}

void Area::WriteFileNames(DocNode& node) const {
  const auto write = [&node](std::string_view element, const std::string& path) {
    // An empty path leaves the element out; for a world, reading then ends in the empty one.
    if (!path.empty()) node.WriteField(element, MakeWorkingRelativePath(path));
  };
  // The element decides which class ReadWorld creates, so it must fit the kind of world.
  if (world_) write(terrain_ ? "Terrain" : GetSectorWorldElement(world_->name()), world_->name());
  if (nav_mesh_) write("NAV", nav_mesh_->path());
  if (nav_graph_) write("NavGraph", nav_graph_->path());
}

}  // namespace quorli
