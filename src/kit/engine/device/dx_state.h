#pragma once

// The vocabulary of DxDevice. Scene files hold some of these values as numbers.

#include "kit/base/ref_countable.h"
#include "kit/engine/device/dx_texture.h"
#include "kit/engine/math/matrix.h"

namespace quorli {

enum class RenderState {
  kDepthTest,
  kDepthWrite,
  kAlphaTest,
  kAlphaBlend,
  kFog,
  kSpecular,
  kStencilTest,
  kColorWrite,
  kScissorTest,
  kLighting,
  kVertexColor,       // Tints the lit colour. Unlit vertices show their colour in any case.
  kNormalizeNormals,  // Only remembered: normals are always normalised.
  kCullBackFaces,
  kSkinning,
  kMorphing,
};
inline constexpr int kRenderStateCount = 15;

enum class CompareFunc {
  kNever,
  kLess,
  kEqual,
  kLessEqual,
  kGreater,
  kNotEqual,
  kGreaterEqual,
  kAlways
};

enum class BlendFactor {
  kZero,
  kOne,
  kSrcColor,
  kInvSrcColor,
  kSrcAlpha,
  kInvSrcAlpha,
  kDestAlpha,
  kInvDestAlpha,
  kDestColor,
  kInvDestColor,
};

enum class StencilOp { kKeep, kZero, kReplace, kInvert, kIncrement, kDecrement };
enum class TransformKind { kWorld, kView, kProjection };
// Which triangles face the viewer.
enum class CullMode { kCounterClockwiseFront, kClockwiseFront };
enum class FillMode { kWireframe = 1, kSolid = 2 };
enum ClearFlags { kClearColor = 1, kClearDepth = 2, kClearStencil = 4 };

// What a stage makes of its arguments a and b. Results are clamped to 0..1.
enum class TextureOp {
  kUntouched,          // Passes the current value on.
  kDisable,            // As a colour operation, also disables the later stages.
  kSelectArg1,         // a
  kSelectArg2,         // b
  kModulate,           // a b
  kModulate2x,         // 2 a b
  kModulate4x,         // 4 a b
  kAdd,                // a + b
  kAddSigned,          // a + b - 0.5
  kAddSigned2x,        // 2 (a + b - 0.5)
  kSubtract,           // a - b
  kAddSmooth,          // a + b - a b
  kBlendDiffuseAlpha,  // a t + b (1 - t)
  kBlendTextureAlpha,  // The same; for a texture without alpha, t is the factor's alpha.
  kBlendCurrentAlpha,  // The same, by the alpha that the stage before worked out.
  kBlendTextureAlphaPremultiplied,  // a + b (1 - t)
  // Passes the current value on, and shifts the next stage's coordinates by this stage's bump map
  // times the factor's red.
  kBumpNextStage,
};

enum class TextureArg { kDiffuse, kCurrent, kTexture, kFactor };
enum class TextureFilter { kPoint, kLinear, kMipmap };
enum class TextureAddress { kWrap, kClamp };

// Not a set of the vertex: the coordinates of a sphere map, from the normal as the camera sees it.
inline constexpr int kEnvironmentCoordSet = 8;
// Nor is this: the pixel's place in the viewport, right to left, as a mirrored camera sees it.
inline constexpr int kMirrorCoordSet = 9;

struct DxStageOp {
  TextureOp op = TextureOp::kUntouched;
  TextureArg arg1 = TextureArg::kDiffuse;
  TextureArg arg2 = TextureArg::kDiffuse;

  friend bool operator==(const DxStageOp&, const DxStageOp&) = default;
};

struct DxTextureStage {
  RefPtr<DxTexture> texture;  // None samples as white.
  DxStageOp color;
  DxStageOp alpha;
  int coord_set = 0;
  Color factor{1, 1, 1, 1};
  TextureFilter filter = TextureFilter::kMipmap;
  TextureAddress address_u = TextureAddress::kClamp;
  TextureAddress address_v = TextureAddress::kClamp;
  // Applied to (u, v, 1, 1), so the offset may stand in row 2 or in row 3.
  std::optional<Matrix> transform;
};

enum class LightType { kDirectional, kPoint, kSpot };

// In world space.
struct DxLight {
  LightType type = LightType::kDirectional;
  Color diffuse{1, 1, 1, 1};
  Color specular{0, 0, 0, 0};
  Color ambient{0, 0, 0, 1};
  Vector3 position;
  Vector3 direction{0, 0, 1};
  float range = 1;
  float falloff = 1;
  Vector3 attenuation;  // Constant, linear and quadratic.
  float theta = 180;    // The whole inner cone, in degrees.
  float phi = 180;      // The whole outer cone.

  friend bool operator==(const DxLight&, const DxLight&) = default;
};

struct DxMaterial {
  Color diffuse{1, 1, 1, 1};
  Color ambient{1, 1, 1, 1};
  Color specular{0, 0, 0, 1};
  Color emissive{0, 0, 0, 1};
  float power = 0;

  friend bool operator==(const DxMaterial&, const DxMaterial&) = default;
};

enum class FogMode { kExp, kExpSquared, kLinear };

struct DxFog {
  FogMode mode = FogMode::kLinear;
  Color color{0.5f, 0.5f, 0.5f, 0.5f};
  float start = 1;
  float end = 1000;
  float density = 0;
};

struct DxBlendFunc {
  BlendFactor source = BlendFactor::kSrcAlpha;
  BlendFactor destination = BlendFactor::kInvSrcAlpha;

  friend bool operator==(const DxBlendFunc&, const DxBlendFunc&) = default;
};

struct DxAlphaTest {
  CompareFunc func = CompareFunc::kGreater;
  float threshold = 0;
};

struct DxDepthBias {
  float factor = 0;  // Times the polygon's slope.
  float units = 0;   // As a fraction of the depth range; negative is nearer.

  friend bool operator==(const DxDepthBias&, const DxDepthBias&) = default;
};

struct DxStencil {
  CompareFunc func = CompareFunc::kAlways;
  int reference = 0;
  int mask = -1;
  StencilOp on_fail = StencilOp::kKeep;
  StencilOp on_depth_fail = StencilOp::kKeep;
  StencilOp on_pass = StencilOp::kKeep;

  friend bool operator==(const DxStencil&, const DxStencil&) = default;
};

}  // namespace quorli
