/*
 * Keeps scene objects as descriptions and builds the real object when it is first asked for. A
 * library reads a file into templates, each with its own copy of its element, and GetObject turns
 * that copy into an object through EnsureObject. Each successful GetObject also moves the template
 * to the front of the cache, which makes the templates at the back drop their objects; the
 * description stays, so they can be built again. The loaded libraries are in one list for the
 * whole program, and that list owns them.
 */
#include "kit/engine/object/template_library.h"

#include <algorithm>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/texture_slot.h"

namespace quorli {
namespace {

std::vector<RefPtr<TemplateLibrary>>& Libraries() {
  TemplateObjectCache::Get();  // made first, so that it outlives the libraries that leave it
  static std::vector<RefPtr<TemplateLibrary>> libraries;
  return libraries;
}

// Saves a newly made object of the same type and removes what is equal in both. An element whose
// type can't be created stays whole. Members of groups are objects too, so they are handled the
// same way.
void StripDefaults(DocNode& element) {
  const RefPtr<PxObject> fresh = CreateLoadableObject(element.name());
  if (!fresh) return;
  DocNode defaults;
  fresh->SerializeCommon(TextForm::Saving(defaults));
  fresh->SerializeProperties(TextForm::Saving(defaults));
  PruneMatchingProperties(element, defaults);

  DocNode* child = element.FindChild("Child");
  if (DocNode* objects = child ? child->FindChild("Objects") : nullptr) {
    std::ranges::for_each(objects->children(), StripDefaults);
  }
}

}  // namespace

// --- ObjectTemplate ---

void ObjectTemplate::SetObject(RefPtr<PxObject> object) {
  object_ = std::move(object);
  name_.clear();
  definition_.Clear();
  failed_ = false;
  if (!object_) return;
  object_->Save(definition_);
  // The element's name is the type that EnsureObject creates, so it must be set for the object to
  // be built again.
  definition_.set_name(object_->GetTypeName());
  name_ = object_->name;
}

void ObjectTemplate::Serialize(TextForm form) {
  if (form.saving()) {
    form.output() = definition_;
  } else {
    // The template needs its own copy, because the document that Load reads from is a local there.
    definition_ = form.node();
    form.Read("Name", name_);
  }
}

RefPtr<PxObject> ObjectTemplate::GetObject(bool build) {
  if (build) EnsureObject();
  // This reference is taken before Touch, which may trim the cache. With a limit of 0 it releases
  // this very template's object, and the caller still gets it.
  RefPtr<PxObject> object = object_;
  if (object) TemplateObjectCache::Get().Touch(*this);
  return object;
}

bool ObjectTemplate::EnsureObject() {
  if (failed_ || object_) return !failed_;
  failed_ = true;  // also for an object that, while it loads, asks for its own template
  const RefPtr<TemplateLibrary> library(library_);  // reading an Area unloads all others
  RefPtr<PxObject> object = CreateLoadableObject(definition_.name());
  // Names in the definition are relative to the library, so both scopes have to last until Load
  // has returned.
  const FileDirectoryScope folder(library_ ? library_->directory() + library_->file_name() : "");
  const TextureFolderScope textures(library_ ? library_->image_path : "");
  if (!object || !object->Load(definition_)) {
    DebugLog("The template %s could not be built", name_.c_str());
    return false;
  }
  object_ = std::move(object);
  failed_ = false;
  return true;
}

// --- TemplateLibrary ---

bool TemplateLibrary::Load(const std::string& path) {
  const FileDirectoryScope scope(path);
  DocNode document;
  if (!document.Load(scope.file_name())) return false;
  Serialize(TextForm::Reading(document));
  file_name_ = scope.file_name();
  // Asked for while the scope is still alive, so that it is the library's folder.
  directory_ = GetWorkingDirectory();
  return true;
}

bool TemplateLibrary::Save(const std::string& path, bool binary) {
  DocNode document("Template");
  Serialize(TextForm::Saving(document));
  return document.Save(path, binary ? DocNode::Form::kBinary : DocNode::Form::kXml);
}

int TemplateLibrary::Serialize(TextForm form) {
  form.Field("ImagePath", image_path);
  const auto objects = form.Child("Objects");
  if (!objects) return 0;
  if (form.saving()) {
    for (const auto& [name, object_template] : templates_) {
      // The name can be empty, since the template replaces the whole element, name included.
      // StripDefaults then works on this output, and the template keeps its full definition.
      const TextForm element = objects->Append({});
      object_template->Serialize(element);
      StripDefaults(element.output());
    }
    return 0;
  }
  for (const DocNode& element : objects->node().children()) {
    auto object_template = MakeRef<ObjectTemplate>();
    object_template->Serialize(TextForm::Reading(element));
    Add(std::move(object_template));
  }
  // Counts elements, not templates: two elements with the same name give 2, but Add refuses the
  // second and the first one stays.
  return static_cast<int>(objects->node().children().size());
}

bool TemplateLibrary::Add(RefPtr<ObjectTemplate> object_template) {
  if (Find(object_template->name())) return false;
  // The library can be this one. A template that SetObject has renamed is taken out under its old
  // key and entered again under the new name.
  if (object_template->library_) object_template->library_->Remove(*object_template);
  object_template->library_ = this;
  templates_.emplace(object_template->name(), object_template);
  return true;
}

bool TemplateLibrary::Remove(ObjectTemplate& object_template) {
  // Not by name: SetObject may have renamed it since.
  const auto entry = std::ranges::find_if(
      templates_, [&](const auto& named) { return named.second == &object_template; });
  if (entry == templates_.end()) return false;
  // Cleared before the erase, which may drop the last reference to the template.
  object_template.library_ = nullptr;
  templates_.erase(entry);
  return true;
}

ObjectTemplate* TemplateLibrary::Find(std::string_view name) const {
  const auto entry = templates_.find(name);
  return entry != templates_.end() ? entry->second.get() : nullptr;
}

void TemplateLibrary::ReleaseObjects() {
  for (const auto& [name, object_template] : templates_) object_template->ReleaseObject();
}

void TemplateLibrary::Clear() {
  // Must come first, because the cache finds its entries by the library pointer that the next line
  // clears. Templates that others still hold must not keep a pointer to a library that is gone.
  TemplateObjectCache::Get().RemoveLibrary(*this);
  for (const auto& [name, object_template] : templates_) object_template->library_ = nullptr;
  templates_.clear();
}

// --- TemplateObjectCache ---

TemplateObjectCache& TemplateObjectCache::Get() {
  static TemplateObjectCache cache;
  return cache;
}

void TemplateObjectCache::Touch(ObjectTemplate& object_template) {
  const auto entry = std::ranges::find(recent_, &object_template, &RefPtr<ObjectTemplate>::get);
  if (entry != recent_.end()) {
    // Moves the entry to the front without making a new one.
    recent_.splice(recent_.begin(), recent_, entry);
  } else {
    recent_.emplace_front(&object_template);
  }
  // Trims after the insertion. With a limit of 2, touching a third template makes the first one
  // drop its object.
  SetLimit(limit_);
}

void TemplateObjectCache::RemoveLast() {
  if (recent_.empty()) return;
  // Only the template's own reference goes; an object that somebody else holds lives on.
  recent_.back()->ReleaseObject();
  recent_.pop_back();
}

int TemplateObjectCache::SetLimit(int limit) {
  if (limit >= 0) limit_ = limit;
  while (std::ssize(recent_) > limit_) RemoveLast();
  return limit_;
}

void TemplateObjectCache::RemoveLibrary(const TemplateLibrary& library) {
  recent_.remove_if([&library](const auto& entry) { return entry->library_ == &library; });
}

void TemplateObjectCache::ReleaseAll() {
  while (!recent_.empty()) RemoveLast();
}

// --- The libraries of the whole program ---

TemplateLibrary* LoadTemplateLibrary(const std::string& path) {
  const std::string file_name = SplitPath(path).file;
  for (const RefPtr<TemplateLibrary>& library : Libraries()) {
    if (library->file_name() == file_name) return library.get();
  }
  // Enters the list only after it has loaded, so a failure leaves nothing behind. The list owns
  // the library, and a caller that wants to keep it past a removal needs a reference of its own.
  auto library = MakeRef<TemplateLibrary>();
  if (!library->Load(path)) {
    DebugLog("The template library %s could not be loaded", path.c_str());
    return nullptr;
  }
  return Libraries().emplace_back(std::move(library)).get();
}

TemplateLibrary& CreateTemplateLibrary() {
  return *Libraries().emplace_back(MakeRef<TemplateLibrary>());
}

bool RemoveTemplateLibrary(const TemplateLibrary& library) {
  // This may destroy the library, so the argument can be used afterwards only if somebody else
  // holds it.
  return std::erase(Libraries(), &library) > 0;
}

void ReleaseTemplateLibraries() {
  // A count of 1 is the list's own reference. Plain pointers from LoadTemplateLibrary don't count.
  std::erase_if(Libraries(), [](const auto& library) { return library->ref_count() == 1; });
}

int GetTemplateLibraryCount() { return static_cast<int>(Libraries().size()); }

TemplateLibrary* GetTemplateLibrary(int index) {
  return index >= 0 && index < GetTemplateLibraryCount() ? Libraries()[index].get() : nullptr;
}

ObjectTemplate* FindTemplate(std::string_view name) {
  for (const RefPtr<TemplateLibrary>& library : Libraries()) {
    if (ObjectTemplate* found = library->Find(name)) return found;
  }
  return nullptr;
}

}  // namespace quorli
