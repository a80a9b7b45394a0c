/*
 * Runs particle effects without a stage: an attractor that catches a particle, a textured sprite
 * drawn into a small window, and a particle system that gives pictures to its particles. The
 * fixture writes the templates, hangs the effects under a dispatcher whose events a recorder
 * collects, and reads back one pixel to tell what was drawn. Time moves only through the calls of
 * Update, so the results follow from the steps.
 */
#include <cstring>

#include "app/core/effects/event_dispatcher.h"
#include "app/core/effects/main_area.h"
#include "app/core/effects/px_prt_system_ex.h"
#include "app/core/effects/px_spirit_attractor.h"
#include "kit/engine/effects/px_emitter.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/scene/area.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tests/kit/engine/scene_fixture.h"
#include "tests/support/event_recorder.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

constexpr char kTemplates[] = R"(
    <Sprite><Name>splash</Name><Tracks><Duration>1</Duration>
      <Events><Event><Time>0.5</Time><Name>destroy</Name></Event></Events></Tracks></Sprite>
    <Sprite><Name>card</Name><Texture>red.png</Texture><BlendFunction>1</BlendFunction>
      <Position>-3 48 0</Position><Size>20</Size></Sprite>)";

class EffectsLookTest : public SceneFixture {
 protected:
  EffectsLookTest() {
    WriteTemplates("fx/fx.xml", kTemplates);
    effects_ = MakeRef<EventDispatcher>(recorder_.manager());
  }
  // The dispatcher is released by hand because members are destroyed only after this body, and by
  // then the effects would already be shut down.
  ~EffectsLookTest() override {
    effects_.Release();
    ShutdownEffects();
  }

  // The colour in the middle of the window.
  PackedColor DrawFrame() {
    window_.device().Clear(0xFFFFFFFF);
    window_.device().Begin2D();
    effects_->Draw(Rect::At(0, 0, 64, 64), *GetMainArea().main_camera());
    is_frame_sent_ = window_.device().End2D();
    const PixelBuffer pixels = window_.ReadPixels();
    const uint8_t* const pixel = pixels.Row(32) + 4 * 32;
    // Red ends up in the lowest byte, so pure red is 0x0000FF. Alpha is left out.
    return pixel[0] | pixel[1] << 8 | pixel[2] << 16;
  }

  OffscreenWindow window_{64, 64};
  EventRecorder recorder_;
  RefPtr<EventDispatcher> effects_;
  bool is_frame_sent_ = false;
};

TEST_F(EffectsLookTest, ACatchIsReportedOnceAndItsSplashRemovesItself) {
  const auto attractor = Make<PxSpiritAttractor>(
      "<Position>20 0 0</Position><InnerRadius>5</InnerRadius><Force>20</Force>");
  attractor->event_name = "hook_hit";
  attractor->scene_template = "splash";
  const auto emitter = Make<PxEmitter>(
      "<MaxParticles>1</MaxParticles><LifeSpan>60</LifeSpan><EmitRate>10</EmitRate>");
  emitter->AddModifier(attractor);
  effects_->AddChild(emitter);
  // A whole second at a rate of 10 would have given the emitter its one particle, so a count of 0
  // shows that it was passed over.
  effects_->Update(1, /*except=*/emitter.get());
  EXPECT_EQ(emitter->live_count(), 0);

  // Gives the particle up to two seconds to reach the attractor, in steps of 0.02.
  for (int i = 0; i < 100 && !effects_->FindChildByName("splash"); ++i) effects_->Update(0.02f);
  ASSERT_TRUE(effects_->FindChildByName("splash"));
  EXPECT_THAT(PlaceOf(*effects_->FindChildByName("splash")), IsAt(20, 0, 0));
  // No further particle may be caught, or it would bring another event and another splash.
  emitter->emit_rate = 0;
  // Goes past the splash's destroy event at 0.5, after which only the emitter is left.
  effects_->Update(0.6f);
  EXPECT_EQ(effects_->members().size(), 1u);
  EXPECT_THAT(recorder_.TakeIds(), testing::ElementsAre(UIEventId::kHookHit));
}

TEST_F(EffectsLookTest, AnEffectSurvivesALostContextAndTheWindowIdlesAfterIt) {
  PixelBuffer red(2, 2, 4);
  // Two opaque red pixels a row. The length is given because the string has zeros in it.
  for (int y = 0; y < 2; ++y) std::memcpy(red.Row(y), "\xFF\0\0\xFF\xFF\0\0\xFF", 8);
  ASSERT_TRUE(SaveImageFile(folder_ / "fx/red.png", red));
  effects_->AddChild(GetMainArea().CreateFromTemplate("card"));
  EXPECT_EQ(DrawFrame(), 0x0000FFu);

  // The order matters: the effects pause before the device gives up its resources, and resume only
  // once the new context has its own.
  PauseEffects();
  window_.device().ReleaseResources();
  window_.ReplaceContext();
  window_.device().CreateResources();
  ResumeEffects();
  EXPECT_EQ(DrawFrame(), 0x0000FFu);

  effects_->RemoveAllChildren();
  EXPECT_EQ(DrawFrame(), 0xFFFFFFu);
  // Further frames with nothing new in them, of which the last needn't be sent.
  DrawFrame();
  DrawFrame();
  EXPECT_FALSE(is_frame_sent_);
}

TEST(PxPrtSystemExTest, EachParticleKeepsItsStickerAndEmissionStops) {
  EmojiPreset usual, added;
  added.category = EmojiPreset::kAddedLater;
  const auto likes = MakeRef<PxPrtSystemEx>(100);
  likes->life_span = 9;
  likes->emit_rate = 16;
  likes->emit_time = 0.1f;
  // A rate of 16 gives one particle for each step of 1/16. Emission ends at 0.1, between the first
  // step (0.0625) and the end of the second (0.125), so the third picture gets no particle.
  for (EmojiPreset* picture : {&usual, &added, &usual}) {
    likes->current_picture = picture;
    likes->Update(1.f / 16);
  }
  ASSERT_EQ(likes->live_count(), 2);
  EXPECT_EQ(likes->GetPicture(likes->particles()[0]), &usual);
  EXPECT_EQ(likes->GetPicture(likes->particles()[1]), &added);
  EXPECT_EQ(likes->particles()[1].size.x, 2);
}

}  // namespace
}  // namespace quorli
