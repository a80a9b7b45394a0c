/*
 * Makes objects by cloning registered examples, so that callers get a copy and the registered
 * object stays as it was. One list serves creation by name and lookup by id, the other only the
 * loading of files.
 */
#include "kit/engine/object/prototypes.h"

#include <vector>

namespace quorli {
namespace {

using TypeList = std::vector<RefPtr<PxObject>>;

TypeList g_prototypes;
TypeList g_loadable_types;

void Register(TypeList& types, RefPtr<PxObject> object) {
  for (RefPtr<PxObject>& type : types) {
    // Both the id and the parent must match for the new object to take over the old one's
    // position.
    if (type->GetClassId() != object->GetClassId()) continue;
    type = std::move(object);
    return;
  }
  types.push_back(std::move(object));
}

RefPtr<PxObject> Create(const TypeList& types, std::string_view type_name) {
  for (const RefPtr<PxObject>& type : types) {
    if (type->GetTypeName() == type_name) return type->Clone();
  }
  return nullptr;
}

}  // namespace

void RegisterPrototype(RefPtr<PxObject> prototype) { Register(g_prototypes, std::move(prototype)); }

void RegisterLoadableType(RefPtr<PxObject> example) {
  Register(g_loadable_types, std::move(example));
}

void ClearPrototypes() {
  g_prototypes.clear();
  g_loadable_types.clear();
}

const PxObject* FindPrototype(int32_t class_id) {
  for (const RefPtr<PxObject>& prototype : g_prototypes) {
    if (prototype->GetClassId().id == class_id) return prototype.get();
  }
  return nullptr;
}

RefPtr<PxObject> CreateObjectByType(std::string_view type_name) {
  return Create(g_prototypes, type_name);
}

RefPtr<PxObject> CreateLoadableObject(std::string_view type_name) {
  RefPtr<PxObject> object = CreateObjectByType(type_name);
  // A prototype wins over a loadable type of the same name.
  return object ? object : Create(g_loadable_types, type_name);
}

}  // namespace quorli
