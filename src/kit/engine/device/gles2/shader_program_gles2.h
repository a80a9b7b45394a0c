#pragma once

#include <array>
#include <functional>
#include <map>
#include <vector>

#include "kit/engine/device/dx_shader_program.h"
#include "kit/engine/device/gles2/gl_object.h"

namespace quorli {

inline constexpr int kMaxCoordSets = 8;
inline constexpr int kAttributeCount = static_cast<int>(VertexUsage::kTexCoord) + kMaxCoordSets;

// Calls visit(location, type, offset) for each element that shaders can read. The location is the
// number of the usage, plus that of the set for texture coordinates.
template <typename Visit>
void ForEachAttribute(VertexElements declaration, Visit visit) {
  int offset = 0;
  int coord_sets = 0;
  for (const auto& [usage, type] : declaration) {
    if (usage >= VertexUsage::kPosition && usage <= VertexUsage::kColor) {
      visit(static_cast<int>(usage), type, offset);
    } else if (usage == VertexUsage::kTexCoord && coord_sets < kMaxCoordSets) {
      visit(static_cast<int>(usage) + coord_sets++, type, offset);
    }
    offset += GetVertexTypeSize(type);
  }
}

// What the device's own shaders read.
enum class PipelineUniform {
  kWorldMatrix,
  kNormalMatrix,
  kViewMatrix,
  kViewProjMatrix,
  kUpward,
  kTexMatrix,
  kClipPlane,
  kBoneMatrix,
  kMaterialDiffuse,
  kMaterialGlow,
  kMaterialPower,
  kEyePosition,
  kLightAmbient,
  kLightDiffuse,
  kLightSpecular,
  kLightPosition,
  kLightAttenuation,
  kLightDirection,
  kLightSpot,
  kTexFactor,
  kAlphaTestThreshold,
  kFogColor,
  kFogParams,
};
inline constexpr int kPipelineUniformCount = 23;

class DxShaderProgramGLES2 : public DxShaderProgram {
 public:
  enum class ValueKind { kFloats, kInts, kMatrices };

  bool Compile(ShaderStage stage, std::string_view source) override;
  bool Link(VertexElements declaration) override;
  bool Use() override;
  void ReleaseGL() override;
  bool IsLinked() const override { return static_cast<bool>(program_); }
  const std::string& GetInfoLog() const override { return log_; }

  bool SetUniformFloats(std::string_view name, const float* values, int components,
                        int count) override;
  bool SetUniformInts(std::string_view name, const int* values, int components, int count) override;
  bool SetUniformMatrices(std::string_view name, const float* values, int dimension,
                          int count) override;
  // The size is that of a vector, or of a matrix along each side.
  bool SetUniform(PipelineUniform uniform, ValueKind kind, const void* values, int size, int count);

 private:
  // Where a uniform is, and what it holds.
  struct Uniform {
    GLint location = -1;
    std::vector<std::byte> value;
  };

  Uniform Locate(const char* name) const;
  Uniform& Find(std::string_view name);
  // Sends only what differs from the value that is there.
  static bool Set(Uniform& uniform, ValueKind kind, const void* values, int size, int count);

  GlObject vertex_shader_{GlObject::Kind::kShader};
  GlObject fragment_shader_{GlObject::Kind::kShader};
  GlObject program_{GlObject::Kind::kProgram};
  std::array<Uniform, kPipelineUniformCount> pipeline_uniforms_;
  std::map<std::string, Uniform, std::less<>> other_uniforms_;
  std::string log_;
};

}  // namespace quorli
