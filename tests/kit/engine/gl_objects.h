#pragma once

#include <GLES2/gl2.h>

namespace quorli {

inline int CountGlObjects() {
  int count = 0;
  for (GLuint name = 1; name < 2000; ++name) {
    count += glIsBuffer(name) + glIsTexture(name) + glIsProgram(name) + glIsShader(name) +
             glIsFramebuffer(name) + glIsRenderbuffer(name);
  }
  return count;
}

}  // namespace quorli
