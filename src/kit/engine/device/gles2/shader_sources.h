/*
 * Gives the text of both shader stages, with macros deciding which parts exist. The vertex stage
 * finds a world position through Animate, blended bones or the world matrix, lights it there
 * unless Animate supplies the colour, and passes the results on as varyings. The fragment stage
 * runs the colour through the texture stages, then applies the alpha test, highlight and fog. Both
 * must be built with the same macros, or one would read a varying that the other doesn't declare.
 * Uniform and attribute names must match the tables in the program class.
 */
#pragma once

// The fixed-function pipeline in GLSL. ShaderVariant defines the names in capitals.

namespace quorli {

// Stands in front of both stages, so that their varyings agree in name and type. Fragment shaders
// in ES 2 have no default precision for floats, and highp is optional there, hence the choice by
// macro. Each optional varying sits behind its feature, since hardware offers only a few.
// clipPosition carries x, y and w undivided: the division has to happen for each fragment, because
// the quotient doesn't interpolate correctly across a triangle seen at an angle.
inline constexpr char kSharedShaderSource[] = R"(
#ifdef GL_FRAGMENT_PRECISION_HIGH
precision highp float;
precision highp sampler2D;
#else
precision mediump float;
#endif

varying vec4 diffuse;
STAGE_VARYINGS
#ifdef SPECULAR
varying vec3 highlight;
#endif
#ifdef FOG
varying float viewDepth;
#endif
#ifdef CLIP_PLANE
varying float clipDistance;
#endif
#ifdef MIRROR
varying vec3 clipPosition;
#endif
)";

// Lighting happens in world space, so that lights stay right whatever the camera does.
inline constexpr char kVertexShaderSource[] = R"(
attribute vec3 vertexPosition;
attribute vec4 blendWeights;
attribute vec4 blendIndices;
attribute vec3 vertexNormal;
attribute vec4 vertexColor;
attribute vec2 texCoord0, texCoord1, texCoord2, texCoord3;
attribute vec2 texCoord4, texCoord5, texCoord6, texCoord7;

uniform mat4 worldMatrix;
uniform mat3 normalMatrix;
uniform mat4 viewMatrix;
uniform mat4 viewProjMatrix;
uniform float upward;  // -1 in a render target, whose first row is the top.
uniform mat4 texMatrix[4];
uniform vec4 clipPlane;

// Layers that are drawn over each other with different shaders must meet at the same depth.
invariant gl_Position;

vec3 Unit(vec3 v) { return v * inversesqrt(max(dot(v, v), 1e-30)); }

#ifdef BLEND_WEIGHTS
uniform mat4 boneMatrix[26];

mat4 Bone(int place) {
#ifdef BLEND_INDICES
  return boneMatrix[int(min(blendIndices[place], 25.0))];
#else
  return boneMatrix[place];
#endif
}

mat4 BlendBones() {
  mat4 sum = mat4(0.0);
  float rest = 1.0;
  for (int i = 0; i < BLEND_WEIGHTS; ++i) {
    sum += Bone(i) * blendWeights[i];
    rest -= blendWeights[i];
  }
#if BLEND_WEIGHTS < 4
  sum += Bone(BLEND_WEIGHTS) * rest;
#endif
  return sum;
}
#endif

#ifdef LIGHTS
uniform vec4 materialDiffuse;
uniform vec3 materialGlow;  // Emissive, plus the scene's ambient light.
uniform float materialPower;
uniform vec3 eyePosition;

#if LIGHTS > 0
// The colours are multiplied by the material's.
uniform vec3 lightAmbient[LIGHTS];
uniform vec3 lightDiffuse[LIGHTS];
uniform vec3 lightSpecular[LIGHTS];
uniform vec4 lightPosition[LIGHTS];     // With w = 0, the way to a directional light.
uniform vec4 lightAttenuation[LIGHTS];  // Constant, linear, quadratic; range.
uniform vec3 lightDirection[LIGHTS];
uniform vec3 lightSpot[LIGHTS];         // Cosines of the inner and the outer cone; falloff.
#endif

vec4 Light(vec3 position, vec3 normal) {
  vec3 color = materialGlow;
  vec3 shine = vec3(0.0);
#if LIGHTS > 0
  for (int i = 0; i < LIGHTS; ++i) {
    vec3 toLight = lightPosition[i].xyz - position * lightPosition[i].w;
    float d = length(toLight);
    toLight = Unit(toLight);
    float strength = step(d, lightAttenuation[i].w) /
                     max(dot(lightAttenuation[i].xyz, vec3(1.0, d, d * d)), 1e-6);
    vec3 spot = lightSpot[i];
    float inCone = (dot(-toLight, lightDirection[i]) - spot.y) / max(spot.x - spot.y, 1e-6);
    strength *= inCone > 0.0 ? pow(min(inCone, 1.0), spot.z) : 0.0;

    float facing = max(dot(normal, toLight), 0.0);
    color += (lightAmbient[i] + lightDiffuse[i] * facing) * strength;
#ifdef SPECULAR
    float aligned = dot(normal, Unit(toLight + Unit(eyePosition - position)));
    if (facing > 0.0 && aligned > 0.0) {
      shine += lightSpecular[i] * pow(aligned, materialPower) * strength;
    }
#endif
  }
#endif
#ifdef SPECULAR
  highlight = min(shine, 1.0);
#endif
  return vec4(color, materialDiffuse.a);
}
#endif

vec2 SphereCoords(vec3 normal) {
  return (viewMatrix * vec4(normal, 0.0)).xy * vec2(0.5, -0.5) + 0.5;
}

#ifdef PROGRAM
void Animate(out vec3 position, out vec4 color, out vec2 coords0, out vec2 coords1);
#endif

void main() {
  vec3 position;
  vec3 normal = vec3(0.0);
  vec4 color = vec4(1.0);
#if defined(PROGRAM)
  vec2 coords0, coords1;
  Animate(position, color, coords0, coords1);
#else
#ifdef BLEND_WEIGHTS
  mat4 skin = BlendBones();
  position = (skin * vec4(vertexPosition, 1.0)).xyz;
#ifdef NORMALS
  normal = Unit((skin * vec4(vertexNormal, 0.0)).xyz);
#endif
#else
  position = (worldMatrix * vec4(vertexPosition, 1.0)).xyz;
#ifdef NORMALS
  normal = Unit(normalMatrix * vertexNormal);
#endif
#endif
#ifdef LIGHTS
  color = Light(position, normal);
#endif
#endif

  diffuse = clamp(color, 0.0, 1.0);
#ifdef VERTEX_COLOR
  diffuse *= vertexColor / 255.0;
#endif
  STAGE_COORDINATES

  vec4 point = vec4(position, 1.0);
  vec4 clip = viewProjMatrix * point;
  // The engine's depth runs from 0 to 1, that of GL from -1 to 1.
  gl_Position = vec4(clip.x, clip.y * upward, 2.0 * clip.z - clip.w, clip.w);
  gl_PointSize = 1.0;
#ifdef FOG
  viewDepth = (viewMatrix * point).z;
#endif
#ifdef CLIP_PLANE
  clipDistance = dot(clipPlane, point);
#endif
#ifdef MIRROR
  clipPosition = clip.xyw;
#endif
}
)";

// The order matters: the highlight comes after the texture stages, so that they don't darken it,
// and before the fog, which covers it too. Alpha is rounded to whole 255ths like the threshold, so
// 0.5 becomes floor(127.5 + 0.5) = 128. Slope maps the bytes 1, 128 and 255 to -1, 0 and 1.
// MirrorCoords turns -1 to 1 on the screen into 1 to 0; the z it divides by is the w of the clip
// position. Visibility is 1 for a clear view, and linear fog passes 1 before its start, hence the
// clamp.
inline constexpr char kFragmentShaderSource[] = R"(
uniform sampler2D texUnit0, texUnit1, texUnit2, texUnit3;
uniform vec4 texFactor[4];
uniform float alphaTestThreshold;  // In 255ths.
uniform vec3 fogColor;
uniform vec3 fogParams;  // The end, 1 / (end - start) and the density.

vec2 Slope(vec4 texel) { return (texel.xy * 255.0 - 128.0) / 127.0; }

#ifdef MIRROR
vec2 MirrorCoords() { return 0.5 - 0.5 * clipPosition.xy / clipPosition.z; }
#endif

#ifdef FOG
float Visibility() {
  float thickness = viewDepth * fogParams.z;
#if FOG == 0
  return exp(-thickness);
#elif FOG == 1
  return exp(-thickness * thickness);
#else
  return (fogParams.x - viewDepth) * fogParams.y;
#endif
}
#endif

void main() {
#ifdef CLIP_PLANE
  if (clipDistance < 0.0) discard;
#endif
  vec4 current = diffuse;
  vec4 texel;
  vec2 bump;
  STAGES

#ifdef ALPHA_PASSES
  float alpha = floor(current.a * 255.0 + 0.5);
  if (!(ALPHA_PASSES(alpha, alphaTestThreshold))) discard;
#endif
#ifdef SPECULAR
  current.rgb = min(current.rgb + highlight, 1.0);
#endif
#ifdef FOG
  current.rgb = mix(fogColor, current.rgb, clamp(Visibility(), 0.0, 1.0));
#endif
  gl_FragColor = current;
}
)";

}  // namespace quorli
