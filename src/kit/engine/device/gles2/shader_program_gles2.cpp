/*
 * Compiles and links GL programs and sends their uniforms, skipping values that a program already
 * holds. Both stages must be compiled before Link, which fixes the attribute locations and looks
 * up the pipeline's uniforms. Other uniforms are looked up by name when first set. The setters all
 * end in Set, which writes to the program in use, so Use must come before them.
 */
#include "kit/engine/device/gles2/shader_program_gles2.h"

#include <algorithm>
#include <array>
#include <span>

namespace quorli {
namespace {

// By PipelineUniform.
constexpr const char* kPipelineUniformNames[] = {
    "worldMatrix",        "normalMatrix",     "viewMatrix",     "viewProjMatrix",  "upward",
    "texMatrix",          "clipPlane",        "boneMatrix",     "materialDiffuse", "materialGlow",
    "materialPower",      "eyePosition",      "lightAmbient",   "lightDiffuse",    "lightSpecular",
    "lightPosition",      "lightAttenuation", "lightDirection", "lightSpot",       "texFactor",
    "alphaTestThreshold", "fogColor",         "fogParams"};
// Checks the number only; the order must follow the enum by hand, since Link fills the locations
// by index.
static_assert(std::size(kPipelineUniformNames) == kPipelineUniformCount);

// Gives the name for a location from ForEachAttribute: kTexCoord + 2 is texCoord2, and lower ones
// index the list.
std::string AttributeName(int location) {
  constexpr const char* kNames[] = {"vertexPosition", "blendWeights", "blendIndices",
                                    "vertexNormal", "vertexColor"};
  const int coord_set = location - static_cast<int>(VertexUsage::kTexCoord);
  return coord_set < 0 ? kNames[location] : "texCoord" + std::to_string(coord_set);
}

// Serves shaders and programs alike, since both GL functions have the same signature. Longer logs
// are cut at 1023 characters.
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
  // Without a context there is no shader, and the log stays empty.
  if (!shader) return false;
  const char* text = source.data();
  // The length goes along because a string_view need not end in a null character.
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
  // A linked program isn't linked again; ReleaseGL must come first, and then both stages have to
  // be compiled anew.
  if (!vertex_shader_ || !fragment_shader_ || program_) return false;
  program_.Create();
  // Locations hold for one linked program only, and a lookup before linking has stored -1.
  other_uniforms_.clear();
  glAttachShader(program_.name(), vertex_shader_.name());
  glAttachShader(program_.name(), fragment_shader_.name());
  // Bound locations take effect at the next link, so this must come before it.
  ForEachAttribute(declaration, [&](int location, VertexType, int) {
    glBindAttribLocation(program_.name(), location, AttributeName(location).c_str());
  });
  glLinkProgram(program_.name());
  GLint is_linked = GL_FALSE;
  glGetProgramiv(program_.name(), GL_LINK_STATUS, &is_linked);
  if (is_linked) {
    std::ranges::transform(kPipelineUniformNames, pipeline_uniforms_.begin(),
                           [this](const char* name) { return Locate(name); });
    return true;
  }
  // The log has to be read before ReleaseGL deletes the program. After that IsLinked is false,
  // which is how callers see the failure.
  log_ = ReadLog(glGetProgramInfoLog, program_.name());
  ReleaseGL();
  return false;
}

bool DxShaderProgramGLES2::Use() {
  // If there is no program, the one used before stays current.
  if (program_) glUseProgram(program_.name());
  return IsLinked();
}

void DxShaderProgramGLES2::ReleaseGL() {
  program_.Delete();
  vertex_shader_.Delete();
  fragment_shader_.Delete();
}

DxShaderProgramGLES2::Uniform DxShaderProgramGLES2::Locate(const char* name) const {
  return {program_ ? glGetUniformLocation(program_.name(), name) : -1, {}};
}

DxShaderProgramGLES2::Uniform& DxShaderProgramGLES2::Find(std::string_view name) {
  // Names that the program lacks are kept too, with location -1, so GL is asked once for each. The
  // lookup needs no string; one is made only for a new name, as GL wants it to end in a null
  // character.
  const auto found = other_uniforms_.find(name);
  if (found != other_uniforms_.end()) return found->second;
  const std::string key(name);
  return other_uniforms_[key] = Locate(key.c_str());
}

bool DxShaderProgramGLES2::Set(Uniform& uniform, ValueKind kind, const void* values, int size,
                               int count) {
  static constexpr std::array kFloatSetters = {glUniform1fv, glUniform2fv, glUniform3fv,
                                               glUniform4fv};
  static constexpr std::array kIntSetters = {glUniform1iv, glUniform2iv, glUniform3iv,
                                             glUniform4iv};
  static constexpr std::array kMatrixSetters = {glUniformMatrix2fv, glUniformMatrix3fv,
                                                glUniformMatrix4fv};
  const bool is_matrix = kind == ValueKind::kMatrices;
  // A location of -1 means that the program has no such uniform or that the linker dropped it as
  // unused. Vectors have 1 to 4 components, matrices a side of 2 to 4.
  if (uniform.location < 0 || size < (is_matrix ? 2 : 1) || size > 4) return false;
  // Ints are as wide as floats here. A 3x3 matrix takes 4 * 3 * 3 = 36 bytes, and 26 bones take 4
  // * 4 * 4 * 26 = 1664.
  const std::span bytes(static_cast<const std::byte*>(values),
                        sizeof(float) * size * (is_matrix ? size : 1) * count);
  // A program keeps its uniforms while others are in use, so equal bytes need no sending. A
  // different count differs in length and is sent. This holds only as long as nothing else writes
  // these uniforms.
  if (std::ranges::equal(bytes, uniform.value)) return true;
  uniform.value.assign(bytes.begin(), bytes.end());

  const auto* floats = static_cast<const float*>(values);
  if (is_matrix) {
    // The tables start at the smallest size, 2 for matrices and 1 for vectors. ES 2 accepts only
    // GL_FALSE for transposing.
    kMatrixSetters[size - 2](uniform.location, count, GL_FALSE, floats);
  } else if (kind == ValueKind::kFloats) {
    kFloatSetters[size - 1](uniform.location, count, floats);
  } else {
    kIntSetters[size - 1](uniform.location, count, static_cast<const int*>(values));
  }
  return true;
}

bool DxShaderProgramGLES2::SetUniform(PipelineUniform uniform, ValueKind kind, const void* values,
                                      int size, int count) {
  // The enum indexes the locations directly, which spares the device's own uniforms the lookup by
  // name.
  return Set(pipeline_uniforms_[static_cast<int>(uniform)], kind, values, size, count);
}

bool DxShaderProgramGLES2::SetUniformFloats(std::string_view name, const float* values,
                                            int components, int count) {
  return Set(Find(name), ValueKind::kFloats, values, components, count);
}

bool DxShaderProgramGLES2::SetUniformInts(std::string_view name, const int* values, int components,
                                          int count) {
  return Set(Find(name), ValueKind::kInts, values, components, count);
}

bool DxShaderProgramGLES2::SetUniformMatrices(std::string_view name, const float* values,
                                              int dimension, int count) {
  return Set(Find(name), ValueKind::kMatrices, values, dimension, count);
}

}  // namespace quorli
