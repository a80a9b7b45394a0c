#pragma once

#include <list>
#include <map>
#include <string>

#include "kit/engine/object/px_object.h"

namespace quorli {

class TemplateLibrary;

// The description of a scene object, from which the object is built when it is first needed.
class ObjectTemplate : public RefCountable {
 public:
  ObjectTemplate() = default;
  explicit ObjectTemplate(RefPtr<PxObject> object) { SetObject(std::move(object)); }

  const std::string& name() const { return name_; }
  // Describes this object from now on, under the object's name.
  void SetObject(RefPtr<PxObject> object);
  void Serialize(TextForm form);

  // The object that scenes place copies of, or null.
  RefPtr<PxObject> GetObject(bool build = true);
  // After a failure it doesn't try again.
  bool EnsureObject();
  void ReleaseObject() { object_.Release(); }

 private:
  friend class TemplateLibrary;
  friend class TemplateObjectCache;

  std::string name_;
  DocNode definition_;
  RefPtr<PxObject> object_;
  TemplateLibrary* library_ = nullptr;
  bool failed_ = false;
};

// A file of templates. Names of files in it are relative to its folder.
class TemplateLibrary : public RefCountable {
 public:
  using Templates = std::map<std::string, RefPtr<ObjectTemplate>, std::less<>>;

  // Adds to the templates that it has.
  bool Load(const std::string& path);
  // Leaves out the properties that have their default value.
  bool Save(const std::string& path, bool binary);
  // Returns the number of object elements read.
  int Serialize(TextForm form);

  // Takes the template out of its library. False when the name is taken.
  bool Add(RefPtr<ObjectTemplate> object_template);
  bool Remove(ObjectTemplate& object_template);
  ObjectTemplate* Find(std::string_view name) const;
  int Count() const { return static_cast<int>(templates_.size()); }
  const Templates& templates() const { return templates_; }
  void ReleaseObjects();
  void Clear();

  const std::string& file_name() const { return file_name_; }
  // Ends in a separator; empty for a library that wasn't loaded.
  const std::string& directory() const { return directory_; }

  std::string image_path;  // where its objects' textures are

 private:
  ~TemplateLibrary() override { Clear(); }

  Templates templates_;
  std::string file_name_;
  std::string directory_;
};

// Limits the number of templates that keep their built object: the least recently used drop it.
class TemplateObjectCache {
 public:
  static TemplateObjectCache& Get();

  void Touch(ObjectTemplate& object_template);
  void RemoveLast();
  // Returns the limit; a negative value leaves it as it is.
  int SetLimit(int limit);
  // Its templates keep their objects.
  void RemoveLibrary(const TemplateLibrary& library);
  void ReleaseAll();

 private:
  std::list<RefPtr<ObjectTemplate>> recent_;  // the latest first
  int limit_ = 256;
};

// --- The libraries of the whole program ---

// A file name is loaded once, whatever its folder. Null when the file can't be read.
TemplateLibrary* LoadTemplateLibrary(const std::string& path);
TemplateLibrary& CreateTemplateLibrary();
bool RemoveTemplateLibrary(const TemplateLibrary& library);
// Unloads all that nobody else holds.
void ReleaseTemplateLibraries();
int GetTemplateLibraryCount();
TemplateLibrary* GetTemplateLibrary(int index);
// In the first library that has it.
ObjectTemplate* FindTemplate(std::string_view name);

}  // namespace quorli
