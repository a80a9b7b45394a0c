#include "app/screens/profile/black_list_ui.h"

#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "texts/profile.h"

namespace quorli {

void BlackListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_blocked", GetText(Text::NobodyBlocked), GetText(Text::WhatBlockingDoes));
  AddLabel("ItemLabel", &BlockedUserItem::name);
  AddButton(kUnblock, "UnblockButton");
  search_ = project().Find<KW_Edit>("SearchEdit");
  search_->on_text_changed = [this] { Search(); };
  clear_button_ = project().Find("ClearButton");
  OnClick("ClearButton", [this] { search_->SetText(""); });
}

void BlackListUI::OnVisibleChanged(bool visible) {
  if (visible) {
    search_->SetText("");
    clear_button_->Hide();
  }
  CustomListUI::OnVisibleChanged(visible);
  if (!visible) return;
  MainFrameUI::SetTitle(GetText(Text::BlockedPeople));
  MainFrameUI::ShowOptionButtons({OptionButton::kBack});
  AskServer([this] {
    return channel_ ? GetGameCenter()->getChannelBlockedUserList(*channel_)
                    : GetGameCenter()->getBlockedUserList();
  });
}

void BlackListUI::FillItems() {
  const auto& users = channel_ ? channel_->blocked_users : GetGameCenter()->blocked_users;
  const std::string text = LowerAscii(search_->text());
  for (const RefPtr<UserDataLite>& user : users) {
    AddItem(user).visible = LowerAscii(user->name).find(text) != std::string::npos;
  }
}

void BlackListUI::Search() {
  clear_button_->SetVisible(!search_->text().empty());
  LayoutItems();
}

void BlackListUI::OnItemClick(BlockedUserItem& item, int part) {
  if (part != kUnblock) return;
  if (channel_) {
    GetGameCenter()->channelUnblockUser(*channel_, item.user->uid);
  } else {
    GetGameCenter()->unblockUser(item.user->uid);
  }
}

bool BlackListUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kBackRequested:
      SlideBack();
      return true;
    case UIEventId::kBlockedUserListAnswered:
      TakeAnswer(event.value);
      return true;
    case UIEventId::kUnblockUserAnswered:
      if (event.value == 1) {
        RefreshItems();
        ShowNotice(GetText(Text::Unblocked));
      }
      return true;
    default:
      return CustomListUI::OnEvent(event);
  }
}

}  // namespace quorli
