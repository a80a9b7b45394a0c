// Draws known set-ups and compares the pixels with the arithmetic of a fixed-function pipeline.

#include "kit/engine/device/dx_render_target.h"
#include "kit/engine/device/dx_shader_program.h"
#include "tests/kit/engine/device/device_fixture.h"

namespace quorli {
namespace {

using enum RenderState;
using enum TextureArg;
using enum TextureOp;
using Pipeline = DeviceFixture;

constexpr Vector3 kOnes{1, 1, 1};

TEST_F(Pipeline, EveryTextureOperation) {
  // The three alphas differ, so each blend case shows whose alpha is the weight. With the diffuse
  // alpha, red is 0.6 + (0.2 - 0.6) * 0.8 = 0.28. Some results leave 0..1 on purpose: blue under
  // kModulate4x is 1.28 and must show as 1.
  const Color t{0.2f, 0.4f, 0.8f, 0.2f}, d{0.6f, 0.2f, 0.4f, 0.8f}, f{0.4f, 0.8f, 0.2f, 0.5f};
  const Color half{0.5f, 0.5f, 0.5f, 0.5f};
  // Stage 0 makes the factor current. Stage 1 works on its texture and the diffuse colour.
  const std::pair<TextureOp, Color> cases[] = {
      {kUntouched, f},
      {kDisable, f},
      {kSelectArg1, t},
      {kSelectArg2, d},
      {kModulate, t * d},
      {kModulate2x, t * d * 2},
      {kModulate4x, t * d * 4},
      {kAdd, t + d},
      {kAddSigned, t + d - half},
      {kAddSigned2x, (t + d - half) * 2},
      {kSubtract, t - d},
      {kAddSmooth, t + d - t * d},
      {kBlendDiffuseAlpha, Lerp(d, t, d.a)},
      {kBlendTextureAlpha, Lerp(d, t, t.a)},
      {kBlendCurrentAlpha, Lerp(d, t, f.a)},
      {kBlendTextureAlphaPremultiplied, t + d * (1 - t.a)},
  };
  for (const auto& [op, expected] : cases) {
    SCOPED_TRACE(static_cast<int>(op));
    // The alpha check at the end of each round turns blending on, which would spoil the colour
    // check of the next round.
    Restart();
    device_.SetTextureFactor(0, f);
    device_.SetColorOp(0, kSelectArg1, kFactor);
    device_.SetAlphaOp(0, kSelectArg1, kFactor);
    // The only reference held here ends with this statement, so the stage must keep the texture
    // alive until the draw.
    device_.SetTexture(1, Texture({t}).get());
    device_.SetColorOp(1, op, kTexture, kDiffuse);
    device_.SetAlphaOp(1, op, kTexture, kDiffuse);
    Fill(d);
    EXPECT_THAT(Pixel(), Shows(Rgb(expected)));

    // Alpha shows as what is left of a white background.
    device_.Clear(kClearColor, 0xFFFFFFFF);
    device_.SetRenderState(kAlphaBlend, true);
    // The source adds nothing and the white is multiplied by the source's alpha, so an alpha of
    // 0.2 leaves a grey of 0.2.
    device_.SetBlendFunc(BlendFactor::kZero, BlendFactor::kSrcAlpha);
    Fill(d);
    EXPECT_THAT(Pixel(), Shows(kOnes * expected.a));
  }
}

TEST_F(Pipeline, FourStagesChainAndADisabledOneEndsThem) {
  const Color a{1, 0.8f, 0.6f}, b{0.5f, 0.5f, 1}, c{0.1f, 0.2f, 0.1f};
  ShowTexture(Texture({a}).get());
  device_.SetTexture(1, Texture({b}).get());
  device_.SetColorOp(1, kModulate, kTexture, kCurrent);
  device_.SetColorOp(2, kModulate, kTexture, kCurrent);  // No texture is white.
  device_.SetTexture(3, Texture({c}).get());
  device_.SetColorOp(3, kAdd, kTexture, kCurrent);
  // Stages run from 0 to 3, so this call is refused and must leave the chain as it is. The draw
  // then shows a * b + c, which is 0.6, 0.6, 0.7.
  EXPECT_FALSE(device_.SetColorOp(4, kAdd));
  Fill();
  EXPECT_THAT(Pixel(), Shows(Rgb(a * b + c)));

  // What follows the disabled stage no longer counts either, so neither the product nor the sum is
  // seen.
  device_.DisableStage(1);
  Fill();
  EXPECT_THAT(Pixel(), Shows(Rgb(a)));

  device_.SetTexture(1, Texture({b}, 1, TextureFormat::kRgb).get());
  device_.SetTextureFactor(1, {1, 1, 1, 0.25f});
  device_.SetColorOp(1, kBlendTextureAlpha, kTexture, kCurrent);
  Fill();
  EXPECT_THAT(Pixel(), Shows(Rgb(Lerp(a, b, 0.25f)))) << "without alpha, the factor weighs";
}

TEST_F(Pipeline, CoordinatesMatricesAndAddresses) {
  const RefPtr<DxTexture> corners = Texture({kRed, kGreen, kBlue, kWhite}, 2);
  Matrix in_row_2;
  // Row 2 acts as an offset only if the third component of a coordinate pair is taken as 1. Here
  // it adds 0.5 to u.
  in_row_2.set_row(2, {0.5f, 0, 1});
  // Pixel (2, 2) samples at 2.5 / 16 = 0.156 in both directions, inside the red texel. Adding 0.5
  // to u gives 0.656, which is green. Adding 1 stays at the right edge when clamped, also green,
  // but comes back to red when wrapped.
  const struct {
    int set;
    Matrix transform;
    TextureAddress address;
    Color top_left;
  } cases[] = {
      {0, {}, TextureAddress::kClamp, kRed},
      {1, {}, TextureAddress::kClamp, kWhite},
      {0, in_row_2, TextureAddress::kClamp, kGreen},
      {0, Matrix::Translation({0, 0.5f, 0}), TextureAddress::kClamp, kBlue},
      {0, Matrix::Translation({1, 0, 0}), TextureAddress::kClamp, kGreen},
      {0, Matrix::Translation({1, 0, 0}), TextureAddress::kWrap, kRed},
      {kMirrorCoordSet, {}, TextureAddress::kClamp, kGreen},
  };
  // Position, then two coordinate sets. The second is the first turned by half a circle, so the
  // top left shows white instead of red.
  const float vertices[][7] = {{-1, 1, 0, 0, 0, 1, 1},
                               {1, 1, 0, 1, 0, 0, 1},
                               {-1, -1, 0, 0, 1, 1, 0},
                               {1, -1, 0, 1, 1, 0, 0}};
  const DxVertexElement layout[] = {{VertexUsage::kPosition, VertexType::kFloat3},
                                    {VertexUsage::kTexCoord, VertexType::kFloat2},
                                    {VertexUsage::kTexCoord, VertexType::kFloat2}};
  for (int i = 0; const auto& [set, transform, address, top_left] : cases) {
    // The seven cases take the stages in turn: 0, 1, 2, 3, 0, 1, 2. As i is counted up here, the
    // failure message counts cases from 1.
    const int stage = i++ % DxDevice::kStageCount;
    Restart();
    // The stages in front must pass their input on, as a disabled one would end the chain before
    // the stage under test.
    for (int before = 0; before < stage; ++before) device_.SetColorOp(before, kUntouched);
    ShowTexture(corners.get(), stage);
    device_.SetTexCoordIndex(stage, set);
    device_.SetTextureTransform(stage, &transform);
    device_.SetTextureAddress(stage, address, address);
    device_.DrawPrimitiveUP(PrimitiveType::kTriangleStrip, vertices, layout, 0, 2);
    EXPECT_THAT(Pixel(2, 2), Shows(Rgb(top_left))) << "case " << i;
  }
}

TEST_F(Pipeline, ABumpMapShiftsTheNextStage) {
  const RefPtr<DxTexture> bumps = device_.CreateTexture();
  bumps->Create(1, 1, 1, TextureFormat::kRgba, TextureUsage::kBumpMap);
  // The bytes of a bump map are signed offsets, so -127 stands for -1 in u. The factor set below
  // scales it to -0.25.
  const uint8_t leftwards[] = {static_cast<uint8_t>(-127), 0, 0, 0};
  bumps->UploadLevel(0, 1, 1, TextureFormat::kRgba, 4, leftwards);
  device_.SetTexture(0, bumps.get());
  device_.SetColorOp(0, kBumpNextStage);
  device_.SetTextureFactor(0, {0.25f});
  ShowTexture(Texture({kRed, kGreen}, 2).get(), 1);
  Fill();
  // The texture turns green at u = 0.5. Column 11 reads 11.5 / 16 - 0.25 = 0.469 and column 12
  // reads 0.531, so the edge moves from column 8 to column 12.
  EXPECT_THAT(Pixel(11, 8), Shows(Rgb(kRed)));
  EXPECT_THAT(Pixel(12, 8), Shows(Rgb(kGreen)));
}

// The surface is so small, and so magnified, that all its vertices are lit as the origin is.
TEST_F(Pipeline, Lights) {
  const DxMaterial material{.diffuse = {0.8f, 0.6f, 0.4f},
                            .ambient = {0.5f, 0.5f, 0.5f},
                            .specular = {0.2f, 0.2f, 0.4f},
                            .emissive = {0, 0, 0.1f},
                            .power = 2};
  const Vector3 diffuse = Rgb(material.diffuse);
  // The light that remains without any lamp: the emissive part plus the material's ambient 0.5
  // times the scene's 0.2.
  const Vector3 glow = Rgb(material.emissive) + kOnes * (0.5f * 0.2f);
  const auto sun = [](Vector3 direction, float strength = 1) {
    DxLight light;
    light.direction = direction;
    light.diffuse = light.specular = ToColor(kOnes * strength);
    return light;
  };
  // The lamp stands 10 in front of the origin. A negative off_axis makes a point light; otherwise
  // it is the angle in degrees by which the spot is turned away from the surface.
  const auto lamp = [](float range, Vector3 attenuation, float off_axis = -1) {
    DxLight light;
    light.type = off_axis < 0 ? LightType::kPoint : LightType::kSpot;
    light.position = {0, 0, -10};
    light.direction = Matrix::RotationAxis({0, 1, 0}, off_axis).row(2);
    light.range = range;
    light.attenuation = attenuation;
    // Both are full cone angles, so the core ends 10 degrees off the axis and the rim 50 degrees
    // off.
    light.theta = 20;
    light.phi = 100;
    light.falloff = 2;
    return light;
  };
  const auto cosine = [](float degrees) { return std::cos(ToRadians(degrees)); };
  // How far 30 degrees lies between rim and core, measured in cosines: about 0.65. The falloff of
  // 2 squares it, which is why the table multiplies by it twice.
  const float in_cone = (cosine(30) - cosine(50)) / (cosine(10) - cosine(50));
  // This is 60 degrees off the surface's normal, so half the diffuse light arrives. The half-way
  // vector to the viewer is 30 degrees off, and with a power of 2 the specular part is cos(30)^2 =
  // 0.75.
  const Vector3 slanted{0, 0.866f, 0.5f};
  // At 0.2 each, the sum stays below the clamp, so a fifth light that wrongly counted would show
  // as full diffuse instead of 0.8.
  const DxLight faint = sun({0, 0, 1}, 0.2f);
  // The point case divides by 1 + 0.1 * 10 + 0.02 * 100 = 4. A range of 9 ends just short of the
  // surface, 10 away.
  const struct {
    const char* name;
    std::vector<DxLight> lights;
    Vector3 added;
    bool specular = false;
  } cases[] = {
      {"none", {}, {}},
      {"head on", {sun({0, 0, 1})}, diffuse},
      {"slanted", {sun(slanted)}, diffuse * 0.5f},
      {"from behind", {sun({0, 0, -1})}, {}},
      {"point", {lamp(20, {1, 0.1f, 0.02f})}, diffuse / 4},
      {"out of range", {lamp(9, {1, 0, 0})}, {}},
      {"spot's core", {lamp(20, {1, 0, 0}, 5)}, diffuse},
      {"spot's rim", {lamp(20, {1, 0, 0}, 30)}, diffuse * in_cone * in_cone},
      {"beside the spot", {lamp(20, {1, 0, 0}, 60)}, {}},
      {"four of five", {faint, faint, faint, faint, faint}, diffuse * 0.8f},
      {"specular", {sun(slanted)}, diffuse * 0.5f + Rgb(material.specular) * 0.75f, true},
  };
  for (const auto& [name, lights, added, specular] : cases) {
    Restart();
    device_.SetRenderState(kLighting, true);
    device_.SetRenderState(kSpecular, specular);
    device_.SetMaterial(material);
    device_.SetAmbient({0.2f, 0.2f, 0.2f});
    for (int i = 0; i < std::ssize(lights); ++i) {
      device_.SetLight(i, lights[i]);
      device_.LightEnable(i, true);
    }
    // Set after the lights, which must not care. The world turns the floor into a wall.
    device_.SetTransform(TransformKind::kWorld,
                         Matrix::Scaling({1, 7, 1}) * Matrix::RotationAxis({1, 0, 0}, -90));
    // Brings the surface to a depth of 50, between the planes at 1 and 100. The lights are given
    // in world space and must not shift with it.
    device_.SetTransform(TransformKind::kView, Matrix::Translation({0, 0, 50}));
    // The view is 0.01 wide and the quad 0.02, so the window is covered with room to spare.
    device_.SetTransform(TransformKind::kProjection, Matrix::Ortho(0.01f, 0.01f, 1, 100));
    std::vector<DxLitVertex> floor;
    for (const DxColorVertex& corner : Quad({})) {
      // The normal has length 3 and the world stretches y by 7. Brightness comes out right only if
      // the normal is brought to unit length after the transform.
      floor.push_back({Vector3{corner.position.x, 0, corner.position.y} * 0.01f, {0, 3, 0}, {}});
    }
    device_.DrawPrimitiveUP(PrimitiveType::kTriangleStrip, floor.data(), DxLitVertex::kDeclaration,
                            0, 2);
    EXPECT_THAT(Pixel(), Shows(glow + added)) << name;
  }
}

TEST_F(Pipeline, VertexColoursTintLightOnlyWhenAskedTo) {
  device_.SetRenderState(kLighting, true);
  device_.SetAmbient({0.5f, 0.5f, 0.5f});
  // No light is on, so just the ambient part is left, and the red of the vertices must not show in
  // it.
  Fill(kRed);
  EXPECT_THAT(Pixel(), Shows(kOnes * 0.5f));
  device_.SetRenderState(kVertexColor, true);
  Fill(kRed);
  EXPECT_THAT(Pixel(), Shows(Rgb(kRed) * 0.5f));
}

TEST_F(Pipeline, Fog) {
  device_.SetRenderState(kFog, true);
  device_.SetTransform(TransformKind::kProjection, Matrix::Ortho(2, 2, 0, 100));
  // The quad lies at view depth 30. Linear fog leaves (90 - 30) / (90 - 10) = 0.75 of it visible;
  // for the others, density times depth is 0.05 * 30 = 1.5, squared in the last case.
  for (const auto& [mode, visible] : {std::pair(FogMode::kLinear, 0.75f),
                                      {FogMode::kExp, std::exp(-1.5f)},
                                      {FogMode::kExpSquared, std::exp(-2.25f)}}) {
    device_.SetFog({mode, kBlue, 10, 90, 0.05f});
    Fill(kRed, 30);
    EXPECT_THAT(Pixel(), Shows(Rgb(Lerp(kBlue, kRed, visible))));
  }
}

TEST_F(Pipeline, AlphaTestAndDepthTestCompareAlike) {
  // Whether a value below, at and above the reference passes.
  const char* const passes[] = {"---", "+--", "-+-", "++-", "--+", "+-+", "-++", "+++"};
  for (int func = 0; func < 8; ++func) {
    for (int i = 0; i < 3; ++i) {
      const Vector3 expected = Rgb(passes[func][i] == '+' ? kRed : kBlack);
      Restart();
      device_.SetRenderState(kAlphaTest, true);
      device_.SetAlphaTest(static_cast<CompareFunc>(func), 127 / 255.f);
      // One step of 255 below the reference, exactly on it, and one step above.
      Fill(kRed.WithAlpha((126 + i) / 255.f));
      EXPECT_THAT(Pixel(), Shows(expected)) << "alpha " << func << ' ' << i;

      Restart();
      // OpenGL stops writing depth when its depth test is off. Here the black quad must still
      // leave 0.5 behind, the reference for the red one at 0.25, 0.5 or 0.75.
      device_.SetRenderState(kDepthTest, false);  // Still writes.
      Fill(kBlack, 0.5f);
      device_.SetRenderState(kDepthTest, true);
      device_.SetDepthFunc(static_cast<CompareFunc>(func));
      Fill(kRed, 0.25f + 0.25f * i);
      EXPECT_THAT(Pixel(), Shows(expected)) << "depth " << func << ' ' << i;
    }
  }
}

TEST_F(Pipeline, BiasCullingClippingAndViewport) {
  Fill(kRed);
  device_.SetDepthFunc(CompareFunc::kLess);
  // Both quads have the same depth, which kLess rejects. Only the small pull towards the viewer
  // lets the green one through.
  device_.SetDepthBias(0, -1.f / 65536);
  Fill(kGreen);
  EXPECT_THAT(Pixel(), Shows(Rgb(kGreen)));

  Restart();
  // The quad runs clockwise, so this mode takes it for a back face and drops it.
  device_.SetCullMode(CullMode::kCounterClockwiseFront);
  Fill(kRed);
  EXPECT_THAT(Pixel(), Shows(Rgb(kBlack)));

  Restart();
  // The rectangle gives edges, not a size: it runs from x = -4 to 8, so column 7 is the last one
  // drawn.
  device_.SetViewport(Rect{-4, 0, 8, 8});
  // Keeps y >= 0, the upper half of the viewport: rows 0 to 3 of its 8.
  device_.SetClipPlane(0, {0, 1, 0, 0});
  device_.EnableClipPlane(0, true);
  Fill(kRed);
  EXPECT_THAT(Pixel(7, 3), Shows(Rgb(kRed)));
  EXPECT_THAT(Pixel(7, 4), Shows(Rgb(kBlack)));
  EXPECT_THAT(Pixel(8, 3), Shows(Rgb(kBlack)));
}

// Each case moves the quad's left edge; the result is the first column that it covers.
TEST_F(Pipeline, SkinningTweeningAndProgramsMoveVertices) {
  // Gives kSide if no column is covered. The background must be pure black, as the comparison is
  // exact.
  const auto left_edge = [&] {
    int x = 0;
    while (x < kSide && Pixel(x, 8) == kBlack) ++x;
    return x;
  };
  struct Skinned {
    Vector3 position;
    float weights[2];
    uint8_t bones[4];
  };
  // Two weights are stored and the third bone gets the rest, 0.25. The shift is 0.5 * 1 - 0.25 * 1
  // + 0.25 * 2 = 0.75, which moves the edge from column 0 to 0.75 / 2 * 16 = 6.
  std::vector<Skinned> skinned;
  for (const auto& corner : Quad({}))
    skinned.push_back({corner.position, {0.5f, 0.25f}, {25, 3, 7}});
  const DxVertexElement layout[] = {{VertexUsage::kPosition, VertexType::kFloat3},
                                    {VertexUsage::kBlendWeights, VertexType::kFloat2},
                                    {VertexUsage::kBlendIndices, VertexType::kBytes4}};
  device_.SetRenderState(kSkinning, true);
  device_.SetBoneMatrix(25, Matrix::Translation({1, 0, 0}));
  device_.SetBoneMatrix(3, Matrix::Translation({-1, 0, 0}));
  device_.SetBoneMatrix(7, Matrix::Translation({2, 0, 0}));
  // Bone 25 is the last one accepted; the first index past it is refused.
  EXPECT_FALSE(device_.SetBoneMatrix(26, {}));
  device_.DrawPrimitiveUP(PrimitiveType::kTriangleStrip, skinned.data(), layout, 0, 2);
  EXPECT_EQ(left_edge(), 6);

  const auto shifted = [&](float by) {
    auto quad = Quad(kWhite);
    for (DxColorVertex& corner : quad) corner.position.x += by;
    RefPtr<DxVertexBuffer> buffer = device_.CreateVertexBuffer();
    buffer->Create(quad.data(), sizeof quad, DxColorVertex::kDeclaration);
    return buffer;
  };
  const RefPtr<DxVertexBuffer> base = shifted(0), from = shifted(0.5f), to = shifted(1.5f);
  const auto tween = [&](float weight) {
    device_.Clear(kClearColor);
    device_.SetMorphWeight(weight);
    EXPECT_TRUE(device_.DrawPrimitive(PrimitiveType::kTriangleStrip, 0, 2));
    return left_edge();
  };
  Restart();
  device_.SetStreamSource(base.get());
  // Two triangles of a strip need four vertices. Starting at 1 would read a fifth that the buffer
  // doesn't hold, so the draw is refused.
  EXPECT_FALSE(device_.DrawPrimitive(PrimitiveType::kTriangleStrip, 1, 2));
  device_.SetMorphTargets(from.get(), to.get());
  // Targets and weight are set, but the base is still drawn until kMorphing is on.
  EXPECT_EQ(tween(0.25f), 0);
  device_.SetRenderState(kMorphing, true);
  // A quarter of the way from 0.5 to 1.5 is 0.75, or column 6.
  EXPECT_EQ(tween(0.25f), 6);
  // A weight of 1.5 is held at 1: the shift is 1.5, or column 12. Unclamped it would be 2 and push
  // the quad out of view.
  EXPECT_EQ(tween(1.5f), 12);

  Restart();
  // The program outputs white, so the black quad filled below is seen only if the program really
  // runs. Its shift of 0.25 is two columns.
  DxVertexProgram program(R"(uniform vec3 shift;
      void Animate(out vec3 position, out vec4 color, out vec2 coords0, out vec2 coords1) {
        position = vertexPosition + shift; color = vec4(1.0); coords0 = coords1 = texCoord0; })");
  program.Set("shift", Vector3{0.25f, 0, 0});
  device_.SetVertexProgram(&program);
  Fill(kBlack);
  EXPECT_EQ(left_edge(), 2);
}

TEST_F(Pipeline, APartOfABufferCanBeRewrittenBetweenDraws) {
  const RefPtr<DxVertexBuffer> vertices = device_.CreateVertexBuffer();
  const std::array quads = {Quad(kRed), Quad(kGreen)};
  vertices->Create(quads.data(), sizeof quads, DxColorVertex::kDeclaration);
  // The first index is padding, so the draws start at 1, and the second strip replaces the four
  // indices behind it.
  const uint32_t strips[] = {0, 0, 1, 2, 3}, second[] = {4, 5, 6, 7};
  const RefPtr<DxIndexBuffer> indices = device_.CreateIndexBuffer();
  indices->Create(strips, sizeof strips, /*is_32_bit=*/true);
  device_.SetStreamSource(vertices.get());
  device_.SetIndices(indices.get());
  EXPECT_TRUE(device_.DrawIndexedPrimitive(PrimitiveType::kTriangleStrip, 1, 2));
  EXPECT_THAT(Pixel(), Shows(Rgb(kRed)));

  // The buffer has 20 bytes and this range would end at 21, so an empty span comes back.
  EXPECT_TRUE(indices->Lock(8, 13).empty());
  // With no size given, the lock reaches to the end: the 16 bytes that the second strip fills.
  std::memcpy(indices->Lock(4).data(), second, sizeof second);
  indices->Unlock();
  EXPECT_TRUE(device_.DrawIndexedPrimitive(PrimitiveType::kTriangleStrip, 1, 2));
  EXPECT_THAT(Pixel(), Shows(Rgb(kGreen)));
  // From index 2 only three are left, one too few for two triangles.
  EXPECT_FALSE(device_.DrawIndexedPrimitive(PrimitiveType::kTriangleStrip, 2, 2));
}

TEST_F(Pipeline, ATargetHoldsAnUprightPictureAndHasItsOwnDepthAndStencil) {
  const auto target = MakeRef<DxRenderTarget>();
  ASSERT_TRUE(target->Create(8, 8, TextureFormat::kRgba, DepthFormat::kDepth24Stencil8));
  EXPECT_FALSE(target->Begin()) << "inside a scene";
  {
    // Begin was refused because the fixture's scene is open, yet the pass starts, so it has to
    // deal with that scene itself. After the block, drawing goes to the window again.
    const RenderTargetPass pass(*target);
    ASSERT_TRUE(pass);
    device_.Clear(kClearColor | kClearDepth | kClearStencil, PackColor(kBlue));
    device_.SetRenderState(kStencilTest, true);
    device_.SetStencilFunc(CompareFunc::kEqual, 0, 0xFF);
    // Only the first quad finds a stencil of 0 and raises it to 1, so the white one is rejected
    // although it is nearer. The green one skips the stencil but lies behind red's depth of 0.5.
    // Red survives only if both buffers work.
    device_.SetStencilOp(StencilOp::kKeep, StencilOp::kKeep, StencilOp::kIncrement);
    // Moves the quad to the upper left quarter. A picture stored upside down would show red at the
    // bottom left instead.
    device_.SetTransform(TransformKind::kView, Matrix::Translation({-1, 1, 0}));
    Fill(kRed);
    Fill(kWhite, 0.1f);
    device_.SetRenderState(kStencilTest, false);
    Fill(kGreen, 0.9f);
  }
  ShowTexture(target->texture());
  Fill();
  EXPECT_THAT(Pixel(2, 2), Shows(Rgb(kRed)));
  EXPECT_THAT(Pixel(13, 2), Shows(Rgb(kBlue)));
  EXPECT_THAT(Pixel(2, 13), Shows(Rgb(kBlue)));
}

}  // namespace
}  // namespace quorli
