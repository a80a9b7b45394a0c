#pragma once

namespace quorli {

// Makes the engine's own object types known to the loaders. ClearPrototypes undoes it.
void RegisterStandardTypes();

}  // namespace quorli
