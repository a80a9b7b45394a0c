/*
 * Builds the path of a picture in the graphics tests' data folder.
 */
#pragma once

#include "tests/support/paths.h"

namespace quorli {

inline std::string TestPicture(const std::string& name) {
  return SourceFile("tests/kit/graphics/data/" + name);
}

}  // namespace quorli
