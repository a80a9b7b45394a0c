#pragma once

#include <string>

namespace quorli {

// Where their cookies and what else they keep is.
std::string GetWebFolder();

// Ends them when they take too much from now on: memory, also for what a closed page leaves behind,
// cookies, or the program's time. WebKit reads each address here that a page asks for, however long
// it is.
void WatchCostsOfPages();

}  // namespace quorli
