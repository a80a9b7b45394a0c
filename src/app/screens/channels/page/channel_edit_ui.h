#pragma once

#include <memory>

#include "app/backend/records/channel.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/form_sections.h"

namespace quorli {

class ChannelForm;
class ChannelEditUI;
class ChannelJoining;

// The doors on a channel's page, which lead to all features: channel_menu.cpp stands above them.
class ChannelDoors {
 public:
  virtual ~ChannelDoors() = default;
};
std::unique_ptr<ChannelDoors> MakeChannelMenu(ChannelEditUI& page);

// A channel's own page: what it is about, the way in, and the doors to everything that it has. In
// edit mode it is the form that changes the channel, or founds a new one.
//
//   page_->SetChannel(channel, /*may_join=*/false);
//   SlideOutTo(*page_);
class ChannelEditUI final : public CustomUI {
 public:
  ChannelEditUI();
  ~ChannelEditUI() override;

  // Null founds a new channel. `may_join` is for a channel that the user hasn't joined.
  void SetChannel(RefPtr<Channel> channel, bool may_join = false);
  const RefPtr<Channel>& channel() const { return channel_; }
  bool MayTalkToOwner() const;
  // Leaving edit mode drops what was typed.
  void SetEditMode(bool edit);

  const char* GetClassName() const override { return "ChannelEditUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;
  void OnVisibleChanged(bool visible) override;

 private:
  void Refresh();
  void ShowHeading();
  void ShowDetails();
  void ShowReview();
  void LoadPictures();
  void DrawWallpaper() const;
  void OnChannelsChanged();
  bool IsMember() const;
  void SetCaption(std::string_view label, const std::string& text);

  RefPtr<Channel> channel_;
  bool may_join_ = false;
  bool is_unfolded_ = false;  // all of the introduction is shown
  bool is_editing_ = true;    // always, without a channel
  FormSections sections_;
  std::unique_ptr<ChannelForm> form_;
  std::unique_ptr<ChannelJoining> joining_;
  std::unique_ptr<ChannelDoors> menu_;
  KW_Control* top_panel_ = nullptr;
};

}  // namespace quorli
