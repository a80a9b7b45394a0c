#pragma once

#include <filesystem>

#include "tools/assets/source_file.h"

namespace quorli {

// Loads every template of a library among the built files, and reports what it names in vain. The
// program itself would leave such things out without a word.
void CheckTemplates(const std::filesystem::path& built, const std::filesystem::path& source,
                    SourceErrors& errors);

}  // namespace quorli
