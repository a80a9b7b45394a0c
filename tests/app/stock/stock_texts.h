#pragma once

#include <gtest/gtest.h>

#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "tests/support/paths.h"

namespace quorli {

// Units, and the names of the indices, are texts.
class WithStockTexts : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    const FileDirectoryScope texts(TextTableFile());
    ASSERT_TRUE(LoadStringPresets());
  }
};

}  // namespace quorli
