#pragma once

#include "tests/temporary_folder.h"

namespace quorli {

// The home of all tests of this process, since the program chooses its folders once.
const TemporaryFolder& Home();

}  // namespace quorli
