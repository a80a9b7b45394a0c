#include "kit/engine/device/gles2/shader_program_gles2.h"

#include <array>

namespace quorli {
namespace {

std::string AttributeName(int location) {
  constexpr const char* kNames[] = {"vertexPosition", "blendWeights", "blendIndices",
                                    "vertexNormal", "vertexColor"};
  const int coord_set = location - static_cast<int>(VertexUsage::kTexCoord);
  return coord_set < 0 ? kNames[location] : "texCoord" + std::to_string(coord_set);
}

std::string ReadLog(decltype(glGetShaderInfoLog) read, GLuint name) {
  char log[1024] = "";
  read(name, sizeof log, nullptr, log);
  return log;
}

}  // namespace

bool DxShaderProgramGLES2::Compile(ShaderStage stage, std::string_view source) {
  log_.clear();
  const bool is_vertex = stage == ShaderStage::kVertex;
  GlObject& shader = is_vertex ? vertex_shader_ : fragment_shader_;
  shader.Create(is_vertex ? GL_VERTEX_SHADER : GL_FRAGMENT_SHADER);
  if (!shader) return false;
  const char* text = source.data();
  const GLint length = source.size();
  glShaderSource(shader.name(), 1, &text, &length);
  glCompileShader(shader.name());
  GLint is_compiled = GL_FALSE;
  glGetShaderiv(shader.name(), GL_COMPILE_STATUS, &is_compiled);
  if (!is_compiled) log_ = ReadLog(glGetShaderInfoLog, shader.name());
  return is_compiled;
}

bool DxShaderProgramGLES2::Link(VertexElements declaration) {
  log_.clear();
  if (!vertex_shader_ || !fragment_shader_ || program_) return false;
  program_.Create();
  locations_.clear();
  glAttachShader(program_.name(), vertex_shader_.name());
  glAttachShader(program_.name(), fragment_shader_.name());
  ForEachAttribute(declaration, [&](int location, VertexType, int) {
    glBindAttribLocation(program_.name(), location, AttributeName(location).c_str());
  });
  glLinkProgram(program_.name());
  GLint is_linked = GL_FALSE;
  glGetProgramiv(program_.name(), GL_LINK_STATUS, &is_linked);
  if (is_linked) return true;
  log_ = ReadLog(glGetProgramInfoLog, program_.name());
  ReleaseGL();
  return false;
}

bool DxShaderProgramGLES2::Use() {
  if (program_) glUseProgram(program_.name());
  return IsLinked();
}

void DxShaderProgramGLES2::ReleaseGL() {
  program_.Delete();
  vertex_shader_.Delete();
  fragment_shader_.Delete();
}

GLint DxShaderProgramGLES2::Locate(std::string_view name) {
  if (!program_) return -1;
  if (const auto found = locations_.find(name); found != locations_.end()) return found->second;
  const std::string key(name);
  return locations_[key] = glGetUniformLocation(program_.name(), key.c_str());
}

bool DxShaderProgramGLES2::SetUniformFloats(std::string_view name, const float* values,
                                            int components, int count) {
  const GLint location = Locate(name);
  if (location < 0 || components < 1 || components > 4) return false;
  static constexpr std::array kSetters = {glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
  kSetters[components - 1](location, count, values);
  return true;
}

bool DxShaderProgramGLES2::SetUniformInts(std::string_view name, const int* values, int components,
                                          int count) {
  const GLint location = Locate(name);
  if (location < 0 || components < 1 || components > 4) return false;
  static constexpr std::array kSetters = {glUniform1iv, glUniform2iv, glUniform3iv, glUniform4iv};
  kSetters[components - 1](location, count, values);
  return true;
}

bool DxShaderProgramGLES2::SetUniformMatrices(std::string_view name, const float* values,
                                              int dimension, int count) {
  const GLint location = Locate(name);
  if (location < 0 || dimension < 2 || dimension > 4) return false;
  static constexpr std::array kSetters = {glUniformMatrix2fv, glUniformMatrix3fv,
                                          glUniformMatrix4fv};
  kSetters[dimension - 2](location, count, GL_FALSE, values);
  return true;
}

}  // namespace quorli
