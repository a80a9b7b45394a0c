// How the device's state reaches the shaders: as the choice of a variant, and as uniforms.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kit/base/debug_log.h"
#include "kit/engine/device/gles2/dx_device_gles2.h"
#include "kit/engine/device/gles2/resources_gles2.h"
#include "kit/engine/device/gles2/shader_program_gles2.h"

namespace quorli {
namespace {

using enum RenderState;
constexpr int8_t kOff = ShaderVariant::kOff;
constexpr int kProgramCoordSets = 2;
constexpr const char* kSamplers[] = {"texUnit0", "texUnit1", "texUnit2", "texUnit3"};

// T consists of one to four floats, or is a Matrix.
template <typename T>
void Send(DxShaderProgram& program, std::string_view name, const T* values, int count) {
  const auto* floats = reinterpret_cast<const float*>(values);
  if constexpr (std::is_same_v<T, Matrix>) {
    program.SetUniformMatrices(name, floats, 4, count);
  } else {
    program.SetUniformFloats(name, floats, sizeof(T) / sizeof(float), count);
  }
}

template <typename T>
void Send(DxShaderProgram& program, std::string_view name, const T& value) {
  Send(program, name, &value, 1);
}

ShaderVariant::Operation Narrow(const DxStageOp& op) {
  return {static_cast<int8_t>(op.op), static_cast<int8_t>(op.arg1), static_cast<int8_t>(op.arg2)};
}

DxVertexDeclaration AllAttributes() {
  using enum VertexUsage;
  DxVertexDeclaration all;
  for (const VertexUsage usage : {kPosition, kBlendWeights, kBlendIndices, kNormal, kColor}) {
    all.push_back({usage, VertexType::kFloat4});
  }
  all.insert(all.end(), kMaxCoordSets, {kTexCoord, VertexType::kFloat2});
  return all;
}

// The inverse transpose but for its scale, so that normals stay upright on a stretched mesh.
std::array<Vector3, 3> NormalMatrix(const Matrix& world) {
  const Vector3 x = world.row(0), y = world.row(1), z = world.row(2);
  const float sign = Dot(x, Cross(y, z)) < 0 ? -1 : 1;
  return {Cross(y, z) * sign, Cross(z, x) * sign, Cross(x, y) * sign};
}

void SetSampling(const DxTextureStage& stage) {
  const GLint filter = stage.filter == TextureFilter::kPoint ? GL_NEAREST : GL_LINEAR;
  const auto wrap = [](TextureAddress address) {
    return address == TextureAddress::kWrap ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  };
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap(stage.address_u));
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap(stage.address_v));
}

}  // namespace

ShaderVariant DxDeviceGLES2::ChooseVariant(VertexElements declaration) const {
  const auto find = [&](VertexUsage usage) { return FindVertexElement(declaration, usage); };
  ShaderVariant variant;
  int coord_sets = kProgramCoordSets;
  if (vertex_program_) {
    variant.vertex_program = vertex_program_->source();
  } else {
    coord_sets = std::ranges::count(declaration, VertexUsage::kTexCoord, &DxVertexElement::usage);
    variant.has_normals = find(VertexUsage::kNormal).has_value();
    if (GetRenderState(kLighting)) {
      variant.light_count = 0;
      for (int i = 0; i < kMaxLights; ++i) variant.light_count += IsLightEnabled(i);
      variant.has_specular = GetRenderState(kSpecular);
    }
    variant.has_vertex_color =
        find(VertexUsage::kColor) && (GetRenderState(kVertexColor) || !GetRenderState(kLighting));
    const auto weights = find(VertexUsage::kBlendWeights);
    const auto indices = find(VertexUsage::kBlendIndices);
    if (GetRenderState(kSkinning) && (weights || indices)) {
      variant.blend_weights = weights ? GetVertexTypeSize(declaration[weights->index].type) / 4 : 0;
      variant.has_blend_indices = indices.has_value();
    }
  }

  for (const DxTextureStage& stage : std::span(stages_).first(kStageCount)) {
    if (stage.color.op == TextureOp::kDisable) break;
    ShaderVariant::Stage& chosen = variant.stages[variant.stage_count++];
    chosen.color = Narrow(stage.color);
    chosen.alpha = Narrow(stage.alpha);
    chosen.has_texture = stage.texture && stage.texture->level_count() > 0;
    if (!chosen.has_texture) continue;
    chosen.texture_has_alpha = FormatHasAlpha(stage.texture->format());
    chosen.has_transform = stage.transform.has_value();
    const bool is_available =
        stage.coord_set < coord_sets || stage.coord_set >= kEnvironmentCoordSet;
    chosen.coord_set = is_available ? stage.coord_set : kOff;
  }
  if (GetRenderState(kFog)) variant.fog_mode = std::clamp(static_cast<int>(GetFog().mode), 0, 2);
  if (GetRenderState(kAlphaTest)) variant.alpha_func = static_cast<int8_t>(alpha_test_.func);
  variant.has_clip_plane = is_clip_plane_enabled_;
  return variant;
}

DxShaderProgram& DxDeviceGLES2::ProgramFor(const ShaderVariant& variant) {
  auto& [program, has_failed] = programs_[variant];
  if (program && (program->IsLinked() || has_failed)) return *program;
  program = CreateShaderProgram();
  has_failed = !program->Compile(ShaderStage::kVertex, variant.VertexShader()) ||
               !program->Compile(ShaderStage::kFragment, variant.FragmentShader()) ||
               !program->Link(AllAttributes());
  if (has_failed) DebugLog("Failed to create shader! %s", program->GetInfoLog().c_str());
  program->Use();
  for (int unit = 0; unit < kStageCount; ++unit) program->SetUniformInts(kSamplers[unit], &unit, 1);
  return *program;
}

void DxDeviceGLES2::SendTransforms(DxShaderProgram& program, const ShaderVariant& variant) {
  const Matrix& view = GetTransform(TransformKind::kView);
  Send(program, "viewMatrix", view);
  Send(program, "viewProjMatrix", view * GetTransform(TransformKind::kProjection));
  Send(program, "upward", GetRenderTarget() ? -1.f : 1.f);

  if (vertex_program_) {
    for (const auto& [name, values] : vertex_program_->uniforms()) {
      if (values.size() > 4) {
        program.SetUniformMatrices(name, values.data(), 4);
      } else {
        program.SetUniformFloats(name, values.data(), values.size());
      }
    }
  } else if (variant.blend_weights != kOff) {
    Send(program, "boneMatrix", bones_.data(), bones_.size());
  } else {
    const Matrix& world = GetTransform(TransformKind::kWorld);
    Send(program, "worldMatrix", world);
    if (variant.has_normals)
      program.SetUniformMatrices("normalMatrix", &NormalMatrix(world)[0].x, 3);
  }
}

void DxDeviceGLES2::SendLights(DxShaderProgram& program) {
  const DxMaterial& material = GetMaterial();
  Send(program, "materialDiffuse", material.diffuse);
  Send(program, "materialGlow", Rgb(material.emissive + material.ambient * GetAmbient()));
  if (GetRenderState(kSpecular)) {
    Send(program, "materialPower", material.power);
    Send(program, "eyePosition", GetTransform(TransformKind::kView).Inverse().translation());
  }

  // One formula serves all types: what a type lacks gets values that change nothing.
  constexpr Vector4 kNoAttenuation{1, 0, 0, FLT_MAX};
  constexpr Vector3 kNoCone{-2, -3, 1};
  Vector3 ambient[kMaxLights], diffuse[kMaxLights], specular[kMaxLights];
  Vector3 direction[kMaxLights], spot[kMaxLights];
  Vector4 position[kMaxLights], attenuation[kMaxLights];
  int n = 0;
  for (int index = 0; index < kMaxLights; ++index) {
    if (!IsLightEnabled(index)) continue;
    const DxLight& light = GetLight(index);
    ambient[n] = Rgb(light.ambient * material.ambient);
    diffuse[n] = Rgb(light.diffuse * material.diffuse);
    specular[n] = Rgb(light.specular * material.specular);
    direction[n] = Normalize(light.direction);
    if (light.type == LightType::kDirectional) {
      position[n] = {-direction[n].x, -direction[n].y, -direction[n].z, 0};
      attenuation[n] = kNoAttenuation;
    } else {
      position[n] = {light.position.x, light.position.y, light.position.z, 1};
      const Vector3 terms = light.attenuation == Vector3{} ? Vector3{1, 0, 0} : light.attenuation;
      attenuation[n] = {terms.x, terms.y, terms.z, light.range};
    }
    const Vector3 cone{std::cos(ToRadians(light.theta / 2)), std::cos(ToRadians(light.phi / 2)),
                       light.falloff};
    spot[n++] = light.type == LightType::kSpot ? cone : kNoCone;
  }
  if (n == 0) return;
  Send(program, "lightAmbient", ambient, n);
  Send(program, "lightDiffuse", diffuse, n);
  Send(program, "lightSpecular", specular, n);
  Send(program, "lightPosition", position, n);
  Send(program, "lightAttenuation", attenuation, n);
  Send(program, "lightDirection", direction, n);
  Send(program, "lightSpot", spot, n);
}

void DxDeviceGLES2::SendStages(DxShaderProgram& program, const ShaderVariant& variant) {
  Color factors[kStageCount];
  Matrix transforms[kStageCount];
  for (int i = 0; i < variant.stage_count; ++i) {
    const DxTextureStage& stage = stages_[i];
    factors[i] = stage.factor;
    if (stage.transform) transforms[i] = *stage.transform;
    if (!variant.stages[i].has_texture) continue;
    glActiveTexture(GL_TEXTURE0 + i);
    static_cast<DxTextureGLES2&>(*stage.texture).Bind();
    SetSampling(stage);
  }
  Send(program, "texFactor", factors, variant.stage_count);
  Send(program, "texMatrix", transforms, variant.stage_count);
}

void DxDeviceGLES2::SendFogAndTests(DxShaderProgram& program, const ShaderVariant& variant) {
  if (variant.fog_mode != kOff) {
    const DxFog& fog = GetFog();
    Send(program, "fogColor", Rgb(fog.color));
    Send(program, "fogParams",
         Vector3{fog.end, 1 / std::max(fog.end - fog.start, 1e-6f), fog.density});
  }
  if (variant.alpha_func != kOff) {
    // Comparing whole 255ths makes "equal" and "greater or equal" exact.
    Send(program, "alphaTestThreshold", std::floor(alpha_test_.threshold * 255 + 0.01f));
  }
  if (variant.has_clip_plane) Send(program, "clipPlane", clip_plane_);
}

}  // namespace quorli
