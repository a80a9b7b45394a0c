#pragma once

#include <string>

namespace quorli {

// Ends all web pages if they have taken more memory than that, in whatever process. WebKit itself
// would only count what a page has in its own, and wait for a pause of the page's scripts.
void EndPagesAbove(int megabytes);

// Where their cookies and what else they keep is.
std::string GetWebFolder();

// Ends them when they take too much from now on: memory, also for what a closed page leaves behind,
// cookies, or the program's time. WebKit reads each address here that a page asks for, however long
// it is.
void WatchCostsOfPages();

}  // namespace quorli
