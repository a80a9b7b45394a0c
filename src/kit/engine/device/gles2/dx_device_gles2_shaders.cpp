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

using enum PipelineUniform;
using enum RenderState;
// Marks a feature that a variant lacks. It must differ from 0, which is a real count of blend
// weights: indices alone give that.
constexpr int8_t kOff = ShaderVariant::kOff;
// With a vertex program, coordinates come from the two outputs of Animate in the vertex shader,
// not from the declaration.
constexpr int kProgramCoordSets = 2;
// The index is the texture unit. The names must be those in the fragment shader: a sampler that
// isn't found stays at unit 0.
constexpr const char* kSamplers[] = {"texUnit0", "texUnit1", "texUnit2", "texUnit3"};

using NormalMatrix = std::array<Vector3, 3>;

// T consists of one to four floats, or is a matrix.
template <typename T>
void Send(DxShaderProgramGLES2& program, PipelineUniform uniform, const T* values, int count) {
  using enum DxShaderProgramGLES2::ValueKind;
  // A matrix passes the length of its side, since its 16 floats would fail the size check in Set.
  if constexpr (std::is_same_v<T, Matrix>) {
    program.SetUniform(uniform, kMatrices, values, 4, count);
  } else if constexpr (std::is_same_v<T, NormalMatrix>) {
    program.SetUniform(uniform, kMatrices, values, 3, count);
  } else {
    program.SetUniform(uniform, kFloats, values, sizeof(T) / sizeof(float), count);
  }
}

template <typename T>
void Send(DxShaderProgramGLES2& program, PipelineUniform uniform, const T& value) {
  Send(program, uniform, &value, 1);
}

// The numbers must fit int8_t, or different operations would wrap to the same variant and share a
// program.
ShaderVariant::Operation Narrow(const DxStageOp& op) {
  return {static_cast<int8_t>(op.op), static_cast<int8_t>(op.arg1), static_cast<int8_t>(op.arg2)};
}

// Lists each usage that ForEachAttribute passes on, so that all programs get the same attribute
// locations whatever the declaration drawn with. Link ignores the types given here.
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
NormalMatrix MakeNormalMatrix(const Matrix& world) {
  const Vector3 x = world.row(0), y = world.row(1), z = world.row(2);
  // The cross products are the inverse transpose times the determinant. The shader's Unit removes
  // the size of that factor but not its sign, which is negative for a mirrored mesh. Stretching x
  // by 2 gives the diagonal 1, 2, 2, which is twice the exact 0.5, 1, 1.
  const float sign = Dot(x, Cross(y, z)) < 0 ? -1 : 1;
  return {Cross(y, z) * sign, Cross(z, x) * sign, Cross(x, y) * sign};
}

}  // namespace

// Gathers the state that changes the shader text, as the key for ProgramFor. Fields of unused
// features keep their defaults, so that state without effect doesn't multiply the programs.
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
      // Lighting with no light enabled is a case of its own, in which only the material's glow
      // shows.
      variant.light_count = 0;
      for (int i = 0; i < kMaxLights; ++i) variant.light_count += IsLightEnabled(i);
      variant.has_specular = GetRenderState(kSpecular);
    }
    // Without lighting the vertex colour counts whenever there is one; with it, kVertexColor must
    // ask for it.
    variant.has_vertex_color =
        find(VertexUsage::kColor) && (GetRenderState(kVertexColor) || !GetRenderState(kLighting));
    const auto weights = find(VertexUsage::kBlendWeights);
    const auto indices = find(VertexUsage::kBlendIndices);
    if (GetRenderState(kSkinning) && (weights || indices)) {
      // Weights count as floats of 4 bytes: a type of 12 bytes gives 3, and the shader gives a
      // fourth bone what is missing to 1. With indices alone the count is 0, and the first bone
      // gets everything.
      variant.blend_weights = weights ? GetVertexTypeSize(declaration[weights->index].type) / 4 : 0;
      variant.has_blend_indices = indices.has_value();
    }
  }

  for (const DxTextureStage& stage : std::span(stages_).first(kStageCount)) {
    // The first disabled stage ends the chain, so the stages kept have the same numbers here and
    // in stages_. SendStages relies on that.
    if (stage.color.op == TextureOp::kDisable) break;
    ShaderVariant::Stage& chosen = variant.stages[variant.stage_count++];
    chosen.color = Narrow(stage.color);
    chosen.alpha = Narrow(stage.alpha);
    chosen.has_texture = stage.texture && stage.texture->level_count() > 0;
    if (!chosen.has_texture) continue;
    chosen.texture_has_alpha = FormatHasAlpha(stage.texture->format());
    chosen.has_transform = stage.transform.has_value();
    // Sets from kEnvironmentCoordSet on need nothing from the vertices. Of the others, a vertex
    // with 2 sets offers 0 and 1, and set 2 becomes kOff.
    const bool is_available =
        stage.coord_set < coord_sets || stage.coord_set >= kEnvironmentCoordSet;
    chosen.coord_set = is_available ? stage.coord_set : kOff;
  }
  // The fragment shader tells three fog formulas apart, so other modes move to the nearest of 0 to
  // 2.
  if (GetRenderState(kFog)) variant.fog_mode = std::clamp(static_cast<int>(GetFog().mode), 0, 2);
  if (GetRenderState(kAlphaTest)) variant.alpha_func = static_cast<int8_t>(alpha_test_.func);
  variant.has_clip_plane = is_clip_plane_enabled_;
  return variant;
}

DxShaderProgramGLES2& DxDeviceGLES2::ProgramFor(const ShaderVariant& variant) {
  auto& [program, has_failed] = programs_[variant];
  // A variant that failed once is handed out as it is, without compiling again at each call. One
  // that was linked but no longer is has lost its context, and is built anew.
  if (program && (program->IsLinked() || has_failed)) return *program;
  program = MakeRef<DxShaderProgramGLES2>();
  // Stops at the first step that fails, so the log printed below belongs to that step.
  has_failed = !program->Compile(ShaderStage::kVertex, variant.VertexShader()) ||
               !program->Compile(ShaderStage::kFragment, variant.FragmentShader()) ||
               !program->Link(AllAttributes());
  if (has_failed) DebugLog("Failed to create shader! %s", program->GetInfoLog().c_str());
  // Uniforms go to the program in use. The units never change, so setting them once after linking
  // is enough.
  program->Use();
  for (int unit = 0; unit < kStageCount; ++unit)
    program->SetUniformInts(kSamplers[unit], &unit, 1, 1);
  return *program;
}

// The program must already be in use; ProgramFor sees to that only when it builds one.
void DxDeviceGLES2::SendTransforms(DxShaderProgramGLES2& program, const ShaderVariant& variant) {
  const Matrix& view = GetTransform(TransformKind::kView);
  Send(program, kViewMatrix, view);
  // The engine multiplies row vectors, so the view comes first. Sent without transposing, its rows
  // become GL's columns, which suits the matrix * vector order in the shader.
  Send(program, kViewProjMatrix, view * GetTransform(TransformKind::kProjection));
  Send(program, kUpward, GetRenderTarget() ? -1.f : 1.f);

  if (vertex_program_) {
    for (const auto& [name, values] : vertex_program_->uniforms()) {
      // More than four floats stand for one 4x4 matrix, so such a value must hold 16.
      if (values.size() > 4) {
        program.SetUniformMatrices(name, values.data(), 4, 1);
      } else {
        program.SetUniformFloats(name, values.data(), values.size(), 1);
      }
    }
  } else if (variant.blend_weights != kOff) {
    // The shader applies no world matrix to blended vertices, so the bones must lead to world
    // space themselves.
    Send(program, kBoneMatrix, bones_.data(), bones_.size());
  } else {
    const Matrix& world = GetTransform(TransformKind::kWorld);
    Send(program, kWorldMatrix, world);
    if (variant.has_normals) Send(program, kNormalMatrix, MakeNormalMatrix(world));
  }
}

void DxDeviceGLES2::SendLights(DxShaderProgramGLES2& program) {
  const DxMaterial& material = GetMaterial();
  Send(program, kMaterialDiffuse, material.diffuse);
  Send(program, kMaterialGlow, Rgb(material.emissive + material.ambient * GetAmbient()));
  if (GetRenderState(kSpecular)) {
    Send(program, kMaterialPower, material.power);
    // The inverse of the view leads from the camera to the world, so its translation is where the
    // camera stands.
    Send(program, kEyePosition, GetTransform(TransformKind::kView).Inverse().translation());
  }

  // One formula serves all types: what a type lacks gets values that change nothing.
  constexpr Vector4 kNoAttenuation{1, 0, 0, FLT_MAX};
  // In the shader this gives (dot + 3) / 1, which is at least 2 and is cut to 1, so each direction
  // is fully inside the cone.
  constexpr Vector3 kNoCone{-2, -3, 1};
  Vector3 ambient[kMaxLights], diffuse[kMaxLights], specular[kMaxLights];
  Vector3 direction[kMaxLights], spot[kMaxLights];
  Vector4 position[kMaxLights], attenuation[kMaxLights];
  int n = 0;
  for (int index = 0; index < kMaxLights; ++index) {
    // Enabled lights move up to fill the arrays from 0: lights 1 and 4 become 0 and 1. Their
    // number must equal the light_count of the variant, which the shader loops over.
    if (!IsLightEnabled(index)) continue;
    const DxLight& light = GetLight(index);
    ambient[n] = Rgb(light.ambient * material.ambient);
    diffuse[n] = Rgb(light.diffuse * material.diffuse);
    specular[n] = Rgb(light.specular * material.specular);
    direction[n] = Normalize(light.direction);
    if (light.type == LightType::kDirectional) {
      // With w = 0 the shader ignores the vertex position, and the way to the light is the same
      // everywhere.
      position[n] = {-direction[n].x, -direction[n].y, -direction[n].z, 0};
      attenuation[n] = kNoAttenuation;
    } else {
      position[n] = {light.position.x, light.position.y, light.position.z, 1};
      // Three zero terms would have the shader divide by almost nothing, so they count as no
      // attenuation.
      const Vector3 terms = light.attenuation == Vector3{} ? Vector3{1, 0, 0} : light.attenuation;
      attenuation[n] = {terms.x, terms.y, terms.z, light.range};
    }
    // The angles span the whole cone and the shader measures from its axis, hence the halves: a
    // theta of 60 degrees gives cos 30, about 0.87. This must be the last use of n in the loop, as
    // it moves on here.
    spot[n++] = light.type != LightType::kSpot
                    ? kNoCone
                    : Vector3{std::cos(ToRadians(light.theta / 2)),
                              std::cos(ToRadians(light.phi / 2)), light.falloff};
  }
  if (n == 0) return;
  Send(program, kLightAmbient, ambient, n);
  Send(program, kLightDiffuse, diffuse, n);
  Send(program, kLightSpecular, specular, n);
  Send(program, kLightPosition, position, n);
  Send(program, kLightAttenuation, attenuation, n);
  Send(program, kLightDirection, direction, n);
  Send(program, kLightSpot, spot, n);
}

void DxDeviceGLES2::SendStages(DxShaderProgramGLES2& program, const ShaderVariant& variant) {
  Color factors[kStageCount];
  Matrix transforms[kStageCount];
  for (int i = 0; i < variant.stage_count; ++i) {
    const DxTextureStage& stage = stages_[i];
    factors[i] = stage.factor;
    if (stage.transform) transforms[i] = *stage.transform;
    // The variant has a texture only where the pointer was set and had levels, so the dereference
    // below relies on a variant chosen from the current stages.
    if (!variant.stages[i].has_texture) continue;
    auto& texture = static_cast<DxTextureGLES2&>(*stage.texture);
    const DxTextureGLES2::Sampling sampling{stage.filter == TextureFilter::kPoint, stage.address_u,
                                            stage.address_v};
    // A unit keeps its texture between draws. It is bound again only if another takes its place,
    // or if its pixels, sampling or GL object changed.
    if (sent_.textures[i] == &texture && texture.IsReady(sampling)) continue;
    sent_.textures[i].Assign(&texture);
    // Binding and sampling both act on the active unit, so it is selected first.
    glActiveTexture(GL_TEXTURE0 + i);
    texture.Bind();
    texture.SetSampling(sampling);
  }
  // With no stages the count is 0, and Set sends nothing.
  Send(program, kTexFactor, factors, variant.stage_count);
  Send(program, kTexMatrix, transforms, variant.stage_count);
}

void DxDeviceGLES2::SendFogAndTests(DxShaderProgramGLES2& program, const ShaderVariant& variant) {
  if (variant.fog_mode != kOff) {
    const DxFog& fog = GetFog();
    Send(program, kFogColor, Rgb(fog.color));
    // The shader multiplies by the reciprocal: from 10 to 60 it is 0.02, so a depth of 35 leaves
    // (60 - 35) * 0.02 = 0.5 of the colour. The lower bound prevents a division by zero when start
    // and end meet.
    Send(program, kFogParams,
         Vector3{fog.end, 1 / std::max(fog.end - fog.start, 1e-6f), fog.density});
  }
  // The added 0.01 keeps a threshold made from n / 255 from falling to n - 1 through rounding,
  // while 0.5 still becomes 127.
  if (variant.alpha_func != kOff) {
    // Comparing whole 255ths makes "equal" and "greater or equal" exact.
    Send(program, kAlphaTestThreshold, std::floor(alpha_test_.threshold * 255 + 0.01f));
  }
  // The plane must be in world space, where the shader measures the distance.
  if (variant.has_clip_plane) Send(program, kClipPlane, clip_plane_);
}

}  // namespace quorli
