#pragma once

namespace quorli {

// How many Files the calling thread has closed so far. Loaders estimate their work with it.
int GetClosedFileCount();

}  // namespace quorli
