#pragma once

#include <string>

#include "app/backend/calls/page.h"
#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// What a class shows.
CallHandle getMaterialList(GameCenter& store, Schedule& schedule, const Page& page);
CallHandle sendMaterial(GameCenter& store, const Schedule& schedule, const Material& draft,
                        const std::string& key = {});
CallHandle removeMaterial(GameCenter& store, const std::string& material_id);

}  // namespace quorli
