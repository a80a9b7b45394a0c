#pragma once

namespace quorli {

// Puts the system's services in their places. RemoveServices ends them again.
void InstallPlatformServices();

}  // namespace quorli
