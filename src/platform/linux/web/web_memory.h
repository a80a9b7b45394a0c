#pragma once

namespace quorli {

// Ends all web pages if they have taken more memory than that, in whatever process. WebKit itself
// would only count what a page has in its own, and wait for a pause of the page's scripts.
void EndPagesAbove(int megabytes);

// Does so from now on, also for what a closed page leaves behind.
void WatchMemoryOfPages();

}  // namespace quorli
