#pragma once

#include <functional>

namespace quorli {

// For work that waits for somebody else, such as a name server, and would hold a worker meanwhile.
// It gets a thread of its own, and must own what it uses: nobody waits for its end, not even the
// end of the program. Returns false when the system has no thread left.
bool RunOnOwnThread(std::function<void()> work);

}  // namespace quorli
