#pragma once

#include "kit/engine/object/px_object.h"

namespace quorli {

// Objects are made by type name as clones of prototypes. scene/standard_types.h registers the
// engine's own.

// Replaces a prototype of the same class id.
void RegisterPrototype(RefPtr<PxObject> prototype);
// A type that files may name although it has no prototype, and that IsKindOf doesn't know.
void RegisterLoadableType(RefPtr<PxObject> example);
// Empties both lists.
void ClearPrototypes();

const PxObject* FindPrototype(int32_t class_id);

// Null when no prototype has exactly that name.
RefPtr<PxObject> CreateObjectByType(std::string_view type_name);
// For loaders: also makes the types without a prototype.
RefPtr<PxObject> CreateLoadableObject(std::string_view type_name);

}  // namespace quorli
