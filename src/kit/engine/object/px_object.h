#pragma once

#include <string>
#include <string_view>

#include "kit/base/ref_countable.h"
#include "kit/base/weak_ref.h"
#include "kit/engine/math/matrix.h"
#include "kit/engine/mesh/resource_stats.h"
#include "kit/engine/object/track_set.h"

namespace quorli {

class Area;
class PxObjectList;
class WorldBase;

// A type's number and that of the type it derives from.
struct ObjectClassId {
  int32_t id = 0;
  int32_t parent = 0;

  friend bool operator==(const ObjectClassId&, const ObjectClassId&) = default;
};

inline constexpr ObjectClassId kWaterSurfaceClassId{0x28, 0x10};

// What every type of scene object declares. Its copy constructor makes the clone.
#define QUORLI_SCENE_OBJECT(Class, type_name, ...)                    \
  static constexpr ObjectClassId kClassId{__VA_ARGS__};               \
  ObjectClassId GetClassId() const override { return kClassId; }      \
  std::string_view GetTypeName() const override { return type_name; } \
  RefPtr<PxObject> Clone() const override { return MakeRef<Class>(*this); }

enum class ShowTime : int32_t { kAlways = 0, kDay = 1, kNight = 2 };

// The base of everything in a 3D scene. An object is a member of at most one group, its container,
// which owns it; it may carry a group of its own, whose members move with it. Main thread only.
class PxObject : public RefCountable, public TrackOwner {
 public:
  virtual ObjectClassId GetClassId() const = 0;
  // The name of its element in scene files.
  virtual std::string_view GetTypeName() const = 0;
  // A deep copy that is in no group and no scene.
  virtual RefPtr<PxObject> Clone() const = 0;
  // Knows the ancestors only as far as they have prototypes.
  bool IsKindOf(ObjectClassId kind) const;

  // --- Text form ---

  // Names of files in the document are relative to its folder.
  virtual bool LoadFromText(const std::string& path);
  virtual bool SaveToText(const std::string& path, bool binary);
  // An element that is missing leaves its field as it is.
  virtual bool Load(const DocNode& node);
  virtual bool Save(DocNode& node);
  // What the object is made of. False refuses it.
  virtual bool SerializeCommon(TextForm form);
  // What tracks and events can change while it runs.
  void SerializeProperties(TextForm form) override;
  void SetProperty(std::string_view property, std::string_view value);

  // --- Each frame ---

  virtual void Update(float seconds);
  virtual void Render();
  virtual void Show(bool show);
  // Passes the value on to the descendants even when the object's own flag has it already.
  void ForceShow(bool show);
  bool shown() const { return shown_; }
  virtual bool IsVisible() const;
  // Transparent objects are drawn last, the one with the largest sort depth first.
  virtual bool IsTransparent() const;
  virtual float GetSortDepth() const { return 0; }
  virtual void EnableLod(bool) {}
  virtual int GetLodLevel() const { return 0; }
  virtual ResourceStats GetResourceStats() const;

  // --- Place ---

  // A type with a world matrix of its own stores it and calls DeriveLocalMatrix.
  virtual void SetWorldMatrix(const Matrix& world) = 0;
  virtual Matrix GetWorldMatrix() const = 0;
  const Matrix& local_matrix() const { return local_; }
  virtual void SetRotation(const Quaternion& rotation);
  virtual Quaternion GetRotation() const;
  // Makes the next update treat the object as moved.
  virtual void MarkMoved() {}

  // --- Relatives ---

  PxObjectList* container() const { return container_; }
  // The object whose child group contains this one, or null.
  virtual PxObject* GetParent() const;
  // Null until GetChildGroup has made it.
  PxObjectList* child_group() const { return child_group_.get(); }
  PxObjectList& GetChildGroup();
  Area* scene() const { return scene_; }
  // Enters the scene that the world belongs to; null leaves it.
  virtual void SetScene(WorldBase* world);

  // --- Events ---

  // Sends the event up to the scene, or else to the outermost group.
  void PostEvent(const KeyFrameEvent& event, PxObject* sender = nullptr) override;
  // True when the event needs no further handling.
  virtual bool HandleEvent(PxObject* /*sender*/, const KeyFrameEvent&) { return false; }

  std::string name;
  std::string template_name;  // of the template that it was made from; not copied
  TrackSet tracks;
  ShowTime show_time = ShowTime::kAlways;

 protected:
  PxObject();
  PxObject(const PxObject& other);
  PxObject& operator=(const PxObject& other);
  ~PxObject() override;

  void DeriveLocalMatrix(const Matrix& world);
  // A matrix or point that is relative to the parent, in world space.
  Matrix ToWorld(const Matrix& local) const;
  Vector3 ToWorld(const Vector3& local) const;
  // The world of the scene that the object is in, or null.
  WorldBase* scene_world() const;

  Matrix local_;
  bool transform_changed_ = false;  // the child group has yet to get the new world matrix
  bool rotation_set_ = false;
  Area* scene_ = nullptr;

 private:
  friend class PxObjectList;
  friend class WeakRef<PxObject>;

  // Sets the world matrix without deriving the local one back from it.
  void Place(const Matrix& world);
  void MoveChildGroup();
  void DropChildGroup();

  bool shown_ = true;
  bool being_placed_ = false;
  PxObjectList* container_ = nullptr;
  RefPtr<PxObjectList> child_group_;
  const WeakRefSource<PxObject> self_{this};
};

// The object as a T, or null when it is none.
template <typename T>
RefPtr<T> ObjectAs(const RefPtr<PxObject>& object) {
  return RefPtr<T>(dynamic_cast<T*>(object.get()));
}

}  // namespace quorli
