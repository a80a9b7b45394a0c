/*
 * Tests particle systems and emitters by stepping them by hand and comparing single particles with
 * values worked out beforehand. Systems are built from XML, then Update() gives birth to
 * particles, ages them and moves them; emitters add modifiers, carried objects and meshes to be
 * born from. Many steps are sixteenths of a second, which floats hold exactly, so that sums come
 * out even. EmitOne() isolates one particle, whose slot in the pool a test can go on watching.
 */
#include "kit/engine/effects/px_emitter.h"
#include "kit/engine/effects/px_sprite.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

using testing::FloatNear;
using ParticlesTest = SceneFixture;

// One particle, born now.
template <typename T>
const Particle& EmitOne(T& system) {
  // 16 * 1/16 is exactly one birth. The rate then goes back to 0, so later updates only move this
  // particle, and the returned reference keeps showing it.
  system.emit_rate = 16;
  system.Update(1.f / 16);
  system.emit_rate = 0;
  return system.particles()[0];
}

TEST_F(ParticlesTest, FractionsOfAParticleAddUpUntilThePoolIsFull) {
  const auto system = Make<PxPrtSystem>(
      "<EmitRate>10</EmitRate><LifeSpan>100</LifeSpan><MaxParticles>15</MaxParticles>");
  // Each step earns 10 / 64 = 0.15625 of a particle, which floats hold exactly, so 64 steps give
  // 10 and not 9.
  for (int i = 0; i < 64; ++i) system->Update(1.f / 64);
  EXPECT_EQ(system->live_count(), 10);
  system->Update(1);
  EXPECT_EQ(system->live_count(), 15);
  // Hiding keeps the particles; it is showing the system again that starts it afresh.
  system->Show(false);
  EXPECT_EQ(system->live_count(), 15);
  system->Show(true);
  EXPECT_EQ(system->live_count(), 0);
  EXPECT_EQ(Make<PxPrtSystem>("<MaxParticles>99999</MaxParticles>")->max_particles(), 16384);
}

TEST_F(ParticlesTest, APreRunIsSimulatedInStepsOfATenth) {
  // The rate is a little over 10, so that rounding cannot cost a step its particle.
  const auto system = Make<PxPrtSystem>(R"(<EmitRate>10.01</EmitRate><LifeSpan>5</LifeSpan>
      <PreUpdateTime>1</PreUpdateTime><GravityStart>0 -10 0</GravityStart><GravityEnd>0 -10 0</GravityEnd>)");
  system->Update(0.05f);
  EXPECT_EQ(system->live_count(), 10);
  // Born in the first step, it has fallen for nine more and a half.
  EXPECT_THAT(system->particles()[0].life, FloatNear(4.05f, 1e-4f));
  // Position moves by the old velocity before gravity changes it: nine steps give 0.1 * (0 + 1 +
  // ... + 8) = 3.6, and the last half step 0.05 * 9 = 0.45.
  EXPECT_THAT(system->particles()[0].position, IsAt(0, -4.05, 0));
}

TEST_F(ParticlesTest, AMovingSystemSpreadsParticlesAlongItsWay) {
  const auto system =
      Make<PxPrtSystem>(R"(<LifeSpan>1</LifeSpan><EnhancedEmitRate>2</EnhancedEmitRate>
      <EnhancedEmitVelocity>0.5</EnhancedEmitVelocity>)");
  // An update at the starting place, so that the next one has a way to measure: 5 units at 2
  // particles a unit make 10.
  system->Update(0);
  system->SetPosition({5, 0, 0});
  system->Update(0.05f);
  ASSERT_EQ(system->live_count(), 10);
  EXPECT_THAT(system->particles()[9].position, IsAt(4.5, 0, 0));
  // Half the system's own speed, which is 5 / 0.05 = 100.
  EXPECT_THAT(system->particles()[9].velocity, IsAt(50, 0, 0));
}

TEST_F(ParticlesTest, ABirthDrawsItsRandomNumbersInAFixedOrder) {
  const auto system = Make<PxPrtSystem>(R"(<LifeSpan>4 1</LifeSpan><AlphaStart>0.5</AlphaStart>
      <AlphaVar>0.5</AlphaVar><ColorStart>0.5 0.5 0.5</ColorStart><ColorVar>0.5 0 0</ColorVar>
      <Size>3 1 1</Size><Speed>7</Speed><ConeAngle>90</ConeAngle><Spin>0 0 10</Spin>
      <BBoxMin>-1 -2 -3</BBoxMin><BBoxMax>1 2 3</BBoxMax><EmitDir>0 2 0</EmitDir>)");
  SeedRandom(5);
  float u[10];
  // Replays the draws the birth will make, each scaled to between -1 and 1. The same seed is set
  // again below, so a draw added, dropped or moved in the birth code breaks the checks.
  for (float& number : u) number = 1 - 2.f * RandomInt() / kRandomMax;
  SeedRandom(5);
  const Particle& particle = EmitOne(*system);
  const auto near = [](float value) { return FloatNear(value, 1e-4f); };
  EXPECT_THAT(particle.life, near(4 + u[0]));
  EXPECT_THAT(particle.alpha, near(0.5f + 0.5f * u[1]));
  EXPECT_THAT(particle.color.x, near(0.5f + 0.5f * u[2]));
  EXPECT_THAT(particle.size.y, near((3 + u[3]) * 2));
  const float azimuth = u[4] * 2 * kPi;
  const float polar = u[5] * kPi / 2;
  // The emit direction is not normalized: speed 7 times its length 2 gives 14.
  EXPECT_THAT(particle.velocity / 14, IsAt(std::sin(azimuth) * std::sin(polar), std::cos(polar),
                                           -std::cos(azimuth) * std::sin(polar)));
  EXPECT_THAT(particle.position, IsAt(u[6], 2 * u[7], 3 * u[8]));
  EXPECT_THAT(particle.spin, near(10 * u[9]));
}

TEST_F(ParticlesTest, AlphaPassesThroughItsMiddleValueAndFades) {
  const auto system = Make<PxPrtSystem>(R"(<LifeSpan>2</LifeSpan><AlphaStart>0</AlphaStart>
      <AlphaMiddle>1</AlphaMiddle><FadeOutTime>1</FadeOutTime>)");
  const Particle& particle = EmitOne(*system);
  const auto run = [&](int sixteenths) {
    while (sixteenths-- > 0) system->Update(1.f / 16);
  };
  run(16);
  EXPECT_EQ(particle.opacity, 1);
  run(8);  // the first of these steps still rises
  // Alpha changes by 1/16 a step. It rises once more to 17/16, then falls seven times: 10/16 =
  // 0.625.
  EXPECT_EQ(particle.alpha, 0.625f);
  // Half a second of life is left out of a fade of one second, so the alpha is halved.
  EXPECT_EQ(particle.opacity, 0.3125f);
  run(8);
  EXPECT_EQ(system->live_count(), 0);
}

// Straight up without spread, at exactly one unit in each sixteenth of a second.
constexpr char kShot[] = "<LifeSpan>9</LifeSpan><Speed>16</Speed><ConeAngle>0</ConeAngle>";

TEST_F(ParticlesTest, AnAttractorPullsAndCatches) {
  const auto emitter = Make<PxEmitter>(R"(<LifeSpan>9</LifeSpan><Modifiers><Attractor>
      <Position>10 0 0</Position><OuterRadius>40</OuterRadius><InnerRadius>5</InnerRadius>
      <Force>20</Force></Attractor><Sprite><Name>plain</Name></Sprite></Modifiers>)");
  // A sprite is no modifier, so the list ends after the attractor.
  EXPECT_FALSE(emitter->GetModifier(1));
  const Particle& particle = EmitOne(*emitter);
  EXPECT_THAT(particle.velocity, IsAt(100. / 16, 0, 0));
  for (int i = 0; i < 16; ++i) emitter->Update(1.f / 16);
  EXPECT_FALSE(particle.IsAlive());
  // A caught particle is dead, but its slot can still be read and shows that it ended at the
  // attractor's centre.
  EXPECT_THAT(particle.previous_position, IsAt(10, 0, 0));
}

TEST_F(ParticlesTest, ADeflectorMirrorsWhatCrossesIt) {
  const auto emitter = Make<PxEmitter>(std::string(kShot) + R"(<Modifiers><Deflector>
      <Position>0 0.75 0</Position><Elasticity>0.5</Elasticity></Deflector></Modifiers>)");
  const Particle& particle = EmitOne(*emitter);
  emitter->Update(1.f / 16);
  // The step would end at 1, 0.25 beyond the plane, and is mirrored to 0.75 - 0.25. Elasticity
  // halves the speed but not this distance.
  EXPECT_THAT(particle.position, IsAt(0, 0.5, 0));
  EXPECT_THAT(particle.velocity, IsAt(0, -8, 0));
}

TEST_F(ParticlesTest, AParticleCarriesItsObjectUntilItDies) {
  const auto emitter = Make<PxEmitter>(std::string(kShot) + R"(<AlignToVelocity>1</AlignToVelocity>
      <EmitObject><Sprite><Scale>2</Scale></Sprite></EmitObject>)");
  EmitOne(*emitter);
  emitter->Update(1.f / 16);
  // A weak reference, as a strong one would keep the object alive after its particle.
  const WeakRef<PxObject> object = emitter->particle_objects()[0].get();
  EXPECT_THAT(PlaceOf(*object.get()), IsAt(0, 1, 0));
  EXPECT_THAT(object->GetWorldMatrix().row(0), IsAt(0, 2, 0));
  emitter->Update(10);
  EXPECT_FALSE(object);
}

TEST_F(ParticlesTest, AMeshEmitsFromItsVerticesAlongTheirNormals) {
  WriteSquare("square.mesh", 3);
  const auto emitter = Make<PxEmitter>(R"(<LifeSpan>9</LifeSpan><Speed>2</Speed>
      <MeshObject>square.mesh</MeshObject><Position>0 7 0</Position>)");
  const Particle& particle = EmitOne(*emitter);
  const auto [x, y, z] = particle.position;
  // The particle may start at any corner, so only the distances along x and z are compared.
  EXPECT_THAT((Vector3{std::abs(x), y, std::abs(z)}), IsAt(3, 7, 3));
  EXPECT_THAT(particle.velocity, IsAt(0, 2, 0));
}

}  // namespace
}  // namespace quorli
