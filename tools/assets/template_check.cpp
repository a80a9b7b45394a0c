/*
 * Checks a template library by loading what its source names against the built files. The source
 * XML is walked twice: FindLines first notes where each element stands in the text, then
 * CheckChildren goes down the tree and tries objects, meshes, pictures, clips, bones and events,
 * reporting failures at their lines through Require. Names of clips, bones and joints are looked
 * up in the innermost object around them, and only if that is an Entity. CheckTemplates sets up
 * the shared caches for this and releases them afterwards.
 */
#include "tools/assets/template_check.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "kit/base/files/file_system.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/object/texture_slot.h"
#include "kit/engine/scene/standard_types.h"

namespace quorli {
namespace {

// A missing field reads the same as an empty one.
std::string FieldOf(const DocNode& node, std::string_view name) {
  const DocNode* field = node.Find(name);
  return std::string(field ? field->value() : "");
}

// The element of that kind and name anywhere below the node.
const DocNode* FindNamed(const DocNode* node, std::string_view kind, std::string_view name) {
  // Callers pass the result of Find straight in, so a missing set counts as one without the name.
  if (!node) return nullptr;
  for (const DocNode& child : node->children()) {
    if (child.name() == kind && FieldOf(child, "Name") == name) return &child;
    if (const DocNode* found = FindNamed(&child, kind, name)) return found;
  }
  return nullptr;
}

class TemplateChecker {
 public:
  TemplateChecker(std::filesystem::path source, SourceErrors& errors)
      : source_(std::move(source)), text_(ReadWholeFile(source_).value_or("")), errors_(errors) {}

  void Run(const std::string& built) {
    DocNode document;
    // The tree comes from the source, so that errors get its lines, while the library is loaded
    // from the built file.
    if (!document.ReadXml(text_) || !library_->Load(built)) {
      return errors_.Add({source_, 1}, "this is no template library");
    }
    size_t offset = 0;
    FindLines(document, offset);
    const FileDirectoryScope folder(built);
    // Has to follow Load, since the library supplies the path.
    const TextureFolderScope textures(library_->image_path);
    CheckChildren(document, nullptr);
  }

 private:
  // An entity's element, with its mesh.
  struct Entity {
    const DocNode& node;
    MeshObject mesh;
  };

  void FindLines(const DocNode& node, size_t& offset) {
    // Relies on the tree keeping the order of the text: the next '<' with the name behind it is
    // then the element's own tag. Closing tags don't match, because a '/' follows their '<'.
    for (; (offset = text_.find('<', offset)) != text_.npos; ++offset) {
      if (text_.compare(offset, 4, "<!--") == 0) offset = text_.find("-->", offset) - 1;
      if (text_.compare(offset + 1, node.name().size(), node.name()) == 0) break;
    }
    if (offset == text_.npos) return;
    // Stepping past the '<' keeps a child from matching its parent's tag.
    offsets_[&node] = offset++;
    for (const DocNode& child : node.children()) FindLines(child, offset);
  }

  void Require(bool holds, const DocNode& node, const std::string& message) {
    if (holds) return;
    const int line = 1 + std::count(text_.begin(), text_.begin() + offsets_[&node], '\n');
    errors_.Add({source_, line}, message);
  }

  void RequireClip(const DocNode& entity, const std::string& clip, const DocNode& node) {
    Require(clip.empty() || FindNamed(entity.Find("AnimationSet"), "Animation", clip), node,
            "there is no clip " + clip);
  }

  void CheckChildren(const DocNode& parent, const Entity* entity) {
    for (const DocNode& node : parent.children()) {
      if (parent.name() == "Objects") {
        CheckObject(node);
      } else {
        CheckElement(node, entity);
        CheckChildren(node, entity);
      }
    }
  }

  void CheckObject(const DocNode& node) {
    const std::string type(node.name());
    Require(CreateLoadableObject(type).IsSet(), node, "there is no type of object " + type);
    Entity entity{node, {}};
    // An error found from here on, in the mesh or anything beneath the object, silences the vaguer
    // "can't be built" below and skips building it.
    const int earlier_errors = errors_.count();
    if (const DocNode* file = node.Find("P2M")) {
      const std::string name(file->value());
      Require(entity.mesh.LoadClump(name), *file, "there is no mesh " + name);
      const auto model = (source_.parent_path() / name).replace_extension(".model");
      bool no_depth_write = false;
      node.ReadField("NoZWritting", no_depth_write);
      Require(no_depth_write || !std::filesystem::exists(model), *file,
              "the cards of a model lie in one plane: its entity needs NoZWritting");
    }
    // The mesh must be loaded by now, as BoneName elements are looked up in its skeleton.
    CheckChildren(node, type == "Entity" ? &entity : nullptr);
    ObjectTemplate* own = library_->Find(FieldOf(node, "Name"));
    Require(!own || errors_.count() > earlier_errors || own->EnsureObject(), node,
            "this template can't be built");
  }

  void CheckElement(const DocNode& node, const Entity* entity) {
    const std::string value(node.value());
    // An empty Texture field passes, an empty FileName is tried like any other.
    if (node.name() == "FileName" || (node.name().starts_with("Texture") && !value.empty())) {
      Require(TextureSlot().Load(value), node, "there is no picture " + value);
    } else if (node.name() == "Event") {
      CheckEvent(node, entity);
    } else if (node.name() == "ANM") {
      SkeletonAnimResource clip;
      Require(clip.Open(value) && clip.EnsureLoaded(), node, "there is no clip " + value);
    } else if (entity && (node.name() == "CurrentAnim" || node.name() == "NextAnim")) {
      RequireClip(entity->node, value, node);
    } else if (entity && node.name() == "BoneName") {
      const SkeletonInstance* skeleton = entity->mesh.skeleton();
      Require(skeleton && skeleton->FindFrame(value), node, "there is no bone " + value);
    }
  }

  void CheckEvent(const DocNode& event, const Entity* entity) {
    const std::string command = FieldOf(event, "Name");
    std::string first, second, third;
    // Words that are missing stay empty. With "a spark hand", create_at_joint needs a template
    // "spark" and a joint "hand".
    std::istringstream(FieldOf(event, "Data")) >> first >> second >> third;
    if (command.starts_with("create_")) {
      Require(library_->Find(second), event, "there is no template " + second);
    }
    if (!entity) return;
    if (command == "create_at_joint") {
      Require(FindNamed(entity->node.Find("JointSet"), "Joint", third), event,
              "there is no joint " + third);
    } else if (command == "play_anim") {
      RequireClip(entity->node, first, event);
    } else if (command == "play_child_anim") {
      const DocNode* child = FindNamed(&entity->node, "Entity", first);
      Require(child, event, "there is no child " + first);
      if (child) RequireClip(*child, second, event);
    }
  }

  // Declared before text_, whose initializer reads it.
  const std::filesystem::path source_;
  const std::string text_;
  SourceErrors& errors_;
  const RefPtr<TemplateLibrary> library_ = MakeRef<TemplateLibrary>();
  // Keyed by address, so the entries hold only as long as Run's document.
  std::map<const DocNode*, size_t> offsets_;  // Of the elements in the text.
};

}  // namespace

void CheckTemplates(const std::filesystem::path& built, const std::filesystem::path& source,
                    SourceErrors& errors) {
  TextureCache textures;
  RegisterStandardTypes();
  TemplateChecker(std::filesystem::absolute(source), errors).Run(std::filesystem::absolute(built));
  // The checker was a temporary, so its reference to the library is already gone here.
  TemplateObjectCache::Get().ReleaseAll();
  ClearPrototypes();
}

}  // namespace quorli
