#pragma once

#include <GLES2/gl2.h>

namespace quorli {

// Owns a GL name. It becomes empty by itself when its context is lost, and may be destroyed on any
// thread.
class GlObject {
 public:
  enum class Kind { kBuffer, kTexture, kRenderbuffer, kFramebuffer, kShader, kProgram };

  explicit GlObject(Kind kind) : kind_(kind) {}
  ~GlObject() { Delete(); }
  GlObject(const GlObject&) = delete;
  GlObject& operator=(const GlObject&) = delete;

  // Replaces the object with a new one. Only a shader has a type.
  void Create(GLenum shader_type = 0);
  void Delete();

  GLuint name() const { return name_; }
  explicit operator bool() const { return name_ != 0; }

  // Makes the current context the one that objects live in. If it is a new one, those of the old
  // one are forgotten. False when there is none.
  static bool EnterContext();
  static void DeleteAll();

 private:
  const Kind kind_;
  GLuint name_ = 0;
};

}  // namespace quorli
