#pragma once

#include "server/database.h"

namespace quorli {

// Mends what servers of earlier versions have left in the data. All tables and columns are there by
// now, and the indexes that allow nothing twice are not.
void MendOldData(Database& database);

}  // namespace quorli
