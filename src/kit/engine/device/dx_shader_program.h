#pragma once

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/ref_countable.h"
#include "kit/engine/device/vertex_declaration.h"
#include "kit/engine/math/matrix.h"

namespace quorli {

enum class ShaderStage { kVertex, kFragment };

// A linked pair of shaders. Unlike the other resources it needs a GL context at once, and is gone
// with it. Made by DxDevice::CreateShaderProgram.
class DxShaderProgram : public RefCountable {
 public:
  virtual bool Compile(ShaderStage stage, std::string_view source) = 0;
  // The declaration's elements become the attributes vertexPosition, blendWeights, blendIndices,
  // vertexNormal, vertexColor and texCoord0 and up. False when linked already.
  virtual bool Link(VertexElements declaration) = 0;
  virtual bool Use() = 0;
  virtual void ReleaseGL() = 0;
  virtual bool IsLinked() const = 0;
  // Why the last Compile or Link failed.
  virtual const std::string& GetInfoLog() const = 0;

  // For the program in use. False when it has no such uniform. The count is that of an array.
  virtual bool SetUniformFloats(std::string_view name, const float* values, int components,
                                int count = 1) = 0;
  virtual bool SetUniformInts(std::string_view name, const int* values, int components,
                              int count = 1) = 0;
  virtual bool SetUniformMatrices(std::string_view name, const float* values, int dimension,
                                  int count = 1) = 0;
};

// Takes the place of the device's transform and lighting, for water and grass. Its source defines
//
//   void Animate(out vec3 position, out vec4 color, out vec2 coords0, out vec2 coords1)
//
// which turns the attributes into a point of the world, its diffuse colour and two coordinate sets.
// The camera, the stages and the fog work as ever.
class DxVertexProgram {
 public:
  // The source must be a constant: compiled shaders are found by its address.
  explicit DxVertexProgram(const char* source) : source_(source) {}

  // One to four floats.
  void Set(const std::string& uniform, std::initializer_list<float> values) {
    uniforms_[uniform] = values;
  }
  void Set(const std::string& uniform, Vector2<float> v) { Set(uniform, {v.x, v.y}); }
  void Set(const std::string& uniform, Vector3 v) { Set(uniform, {v.x, v.y, v.z}); }
  void Set(const std::string& uniform, const Color& c) { Set(uniform, {c.r, c.g, c.b, c.a}); }
  void Set(const std::string& uniform, const Matrix& matrix) {
    std::vector<float>& values = uniforms_[uniform];
    values.clear();
    for (const auto& row : matrix.m) values.insert(values.end(), row, row + 4);
  }

  const char* source() const { return source_; }
  const std::map<std::string, std::vector<float>>& uniforms() const { return uniforms_; }

 private:
  const char* source_;
  std::map<std::string, std::vector<float>> uniforms_;
};

}  // namespace quorli
