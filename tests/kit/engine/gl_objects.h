#pragma once

#include <GLES2/gl2.h>

namespace quorli {

inline int CountGlObjects() {
  constexpr GLuint kMostNames = 20'000;  // GL may never hand out a name twice.
  int count = 0;
  for (GLuint name = 1; name < kMostNames; ++name) {
    count += glIsBuffer(name) + glIsTexture(name) + glIsProgram(name) + glIsShader(name) +
             glIsFramebuffer(name) + glIsRenderbuffer(name);
  }
  return count;
}

}  // namespace quorli
