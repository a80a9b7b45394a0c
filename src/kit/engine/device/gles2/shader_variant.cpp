/*
 * Writes the GLSL of a vertex and a fragment shader for one combination of device state. Each
 * texture stage becomes a run of GLSL statements in which '#' stands for the stage's number until
 * ForStage fills it in. Preamble gathers those runs and the other state into #define lines and
 * puts the shared source behind them. Both shaders start with that same preamble, so the varyings
 * they are given agree, and only the source after it differs.
 */
#include "kit/engine/device/gles2/shader_variant.h"

#include "kit/engine/device/gles2/shader_sources.h"

namespace quorli {
namespace {

using Stage = ShaderVariant::Stage;
constexpr int kOff = ShaderVariant::kOff;

class Defines {
 public:
  void Add(const std::string& name, const std::string& value) {
    // A macro ends with its line, so a value must hold no line break; the stage code below
    // separates its statements with spaces instead.
    text_ += "#define " + name + " " + value + "\n";
  }
  void AddIf(bool condition, const std::string& name) {
    if (condition) Add(name, "");
  }
  // Zero is a value of its own: a light count of 0 gives "#define LIGHTS 0", while kOff leaves
  // LIGHTS undefined.
  void AddUnlessOff(const std::string& name, int value) {
    if (value != kOff) Add(name, std::to_string(value));
  }
  const std::string& text() const { return text_; }

 private:
  std::string text_;
};

// Puts the number of a stage for each '#'.
std::string ForStage(int stage, std::string text) {
  // One character is replaced by one digit, so this holds for stages 0 to 9 only.
  std::ranges::replace(text, '#', static_cast<char>('0' + stage));
  return text;
}

// A vec4 expression, of which the stage takes either the colour or the alpha.
std::string Expression(const Stage& stage, ShaderVariant::Operation operation) {
  // The arguments index this table unchecked, so they must lie in 0 to 3 and follow its order.
  constexpr const char* kArguments[] = {"diffuse", "current", "texel", "texFactor[#]"};
  const std::string a = kArguments[operation.arg1];
  const std::string b = kArguments[operation.arg2];
  const auto blend_by = [&](const char* weight) {
    // GLSL's mix(b, a, w) is b * (1 - w) + a * w, so a weight of 1 gives the first argument alone.
    return "mix(" + b + ", " + a + ", " + weight + ".a)";
  };
  const auto clamped = [](const std::string& sum) { return "clamp(" + sum + ", 0.0, 1.0)"; };

  switch (static_cast<TextureOp>(operation.op)) {
    using enum TextureOp;
    case kSelectArg1:
      return a;
    case kSelectArg2:
      return b;
    case kModulate:
      return "(" + a + " * " + b + ")";
    case kModulate2x:
      return clamped(a + " * " + b + " * 2.0");
    case kModulate4x:
      return clamped(a + " * " + b + " * 4.0");
    case kAdd:
      return clamped(a + " + " + b);
    case kAddSigned:
      return clamped(a + " + " + b + " - 0.5");
    case kAddSigned2x:
      return clamped("(" + a + " + " + b + " - 0.5) * 2.0");
    case kSubtract:
      return clamped(a + " - " + b);
    case kAddSmooth:
      return clamped(a + " + " + b + " - " + a + " * " + b);
    case kBlendDiffuseAlpha:
      return blend_by("diffuse");
    case kBlendTextureAlpha:
      // Without alpha in the texture, the alpha of the stage's factor is the weight.
      return blend_by(stage.texture_has_alpha ? "texel" : "texFactor[#]");
    case kBlendCurrentAlpha:
      return blend_by("current");
    case kBlendTextureAlphaPremultiplied:
      return clamped(a + " + " + b + " * (1.0 - texel.a)");
    case kUntouched:
    case kDisable:
    case kBumpNextStage:
      break;
  }
  // These operations hand on the previous stage's result; a bump stage shows only through the
  // coordinates of the next.
  return "current";
}

bool IsBump(const Stage& stage) {
  return stage.has_texture && static_cast<TextureOp>(stage.color.op) == TextureOp::kBumpNextStage;
}

std::string StageCode(const Stage& stage, bool follows_bump) {
  std::string coords = stage.coord_set == kMirrorCoordSet ? "MirrorCoords()" : "stageCoords#";
  if (follows_bump) coords += " + bump";
  std::string code =
      stage.has_texture ? "texel = texture2D(texUnit#, " + coords + "); " : "texel = vec4(1.0); ";
  if (IsBump(stage)) code += "bump = Slope(texel) * texFactor[#].r; ";
  // Both halves read the old "current", as GLSL builds the whole vec4 before it assigns.
  return code + "current = vec4(" + Expression(stage, stage.color) + ".rgb, " +
         Expression(stage, stage.alpha) + ".a); ";
}

std::string CoordinateCode(const Stage& stage, bool has_program) {
  std::string coords = (has_program ? "coords" : "texCoord") + std::to_string(stage.coord_set);
  if (stage.coord_set == kEnvironmentCoordSet) coords = "SphereCoords(normal)";
  if (stage.coord_set == kOff) coords = "vec2(0.0)";
  // Comes last to wrap whichever source was chosen. With both trailing components 1, an offset in
  // the third or the fourth matrix column shifts the result.
  if (stage.has_transform) coords = "(texMatrix[#] * vec4(" + coords + ", 1.0, 1.0)).xy";
  return "stageCoords# = " + coords + "; ";
}

std::string Preamble(const ShaderVariant& variant) {
  Defines defines;
  std::string varyings, coordinates, stages;
  bool has_mirror = false;
  for (int i = 0; i < variant.stage_count; ++i) {
    const Stage& stage = variant.stages[i];
    stages += ForStage(i, StageCode(stage, i > 0 && IsBump(variant.stages[i - 1])));
    if (stage.coord_set == kMirrorCoordSet) {
      has_mirror = true;
    } else if (stage.has_texture) {
      varyings += ForStage(i, "varying vec2 stageCoords#; ");
      coordinates += ForStage(i, CoordinateCode(stage, variant.vertex_program));
    }
  }
  defines.Add("STAGE_VARYINGS", varyings);
  defines.Add("STAGE_COORDINATES", coordinates);
  defines.Add("STAGES", stages);
  defines.AddIf(has_mirror, "MIRROR");
  defines.AddIf(variant.vertex_program, "PROGRAM");
  defines.AddUnlessOff("BLEND_WEIGHTS", variant.blend_weights);
  defines.AddIf(variant.has_blend_indices, "BLEND_INDICES");
  defines.AddIf(variant.has_normals, "NORMALS");
  defines.AddIf(variant.has_vertex_color, "VERTEX_COLOR");
  defines.AddUnlessOff("LIGHTS", variant.light_count);
  defines.AddIf(variant.has_specular, "SPECULAR");
  defines.AddUnlessOff("FOG", variant.fog_mode);
  defines.AddIf(variant.has_clip_plane, "CLIP_PLANE");
  if (variant.alpha_func != kOff) {
    // Indexed by the comparison's number: 4 gives "#define ALPHA_PASSES(a, b) a > b".
    constexpr const char* kTests[] = {"false", "a < b",  "a == b", "a <= b",
                                      "a > b", "a != b", "a >= b", "true"};
    defines.Add("ALPHA_PASSES(a, b)", kTests[variant.alpha_func]);
  }
  return defines.text() + kSharedShaderSource;
}

}  // namespace

std::string ShaderVariant::VertexShader() const {
  // Null means no program, and appending a null pointer to a std::string is undefined.
  return Preamble(*this) + kVertexShaderSource + (vertex_program ? vertex_program : "");
}

std::string ShaderVariant::FragmentShader() const {
  return Preamble(*this) + kFragmentShaderSource;
}

}  // namespace quorli
