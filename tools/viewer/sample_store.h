#pragma once

#include "app/backend/game_center.h"

namespace quorli {

// The store behind the samples. Somebody is signed in, and the server answers nothing by itself.
GameCenter& GetSampleStore();

}  // namespace quorli
