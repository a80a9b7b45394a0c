#pragma once

#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/ui/controls/edit_base.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {

// A signed-in user, and a page from which the screen under test is opened.
class ChannelFixture : public ScreenTest {
 protected:
  ChannelFixture() {
    SignIn();
    LoadWallpaperPresets();
    channel_->id = "7";
    channel_->name = "存股小島";
    channel_->text = "一起讀財報";
    channel_->creator = "2";
    channel_->review_status = ReviewStatus::kApproved;
  }

  void BeMember() {
    channel_->grant_status = GrantStatus::kMember;
    store_.channels.Add(channel_);
  }
  void BeOwner() {
    channel_->creator = store_.GetUid();
    BeMember();
  }
  void SlideTo(CustomUI& screen) {
    home_.HideChildren();
    home_.SetVisible(true);
    home_.SlideOutTo(screen);
    Settle();
  }
  void Settle() { stage_.Wait(0.8f); }
  void Click(const std::string& what) {
    Do("click=" + what);
    Settle();
  }
  // The value that the last such call was made with.
  std::string Sent(const std::string& call, const std::string& name) {
    const HTTPRequest* const request = server_.Find(call);
    const std::string* const value = request ? request->GetParam(name) : nullptr;
    return value ? *value : "(none)";
  }

  const RefPtr<Channel> channel_ = MakeRef<Channel>();
  TestPage& home_ = Open<TestPage>();
};

}  // namespace quorli
