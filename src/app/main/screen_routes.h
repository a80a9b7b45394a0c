#pragma once

#include "app/core/main_frame_ui.h"

namespace quorli {

// Which screens the main frame shows, and where it leads.
ScreenRoutes MakeScreenRoutes();
// Shows where the user signs in, or registers.
void OpenSignIn(bool show_register);

}  // namespace quorli
