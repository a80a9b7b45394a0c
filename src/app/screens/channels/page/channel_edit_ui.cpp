/*
 * Shows what a channel is about, and turns into the form for editing it or founding a new one.
 * SetChannel picks the record and SetEditMode the mode; both end in Refresh, which shows the
 * sections that fit the mode and the user's standing. Without a channel the page is always in edit
 * mode, so code for reading may rely on channel_, while code that also runs in editing may not.
 * When the list of channels changes, the record is replaced and the mode checked again.
 */
#include "app/screens/channels/page/channel_edit_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/picture_panel.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/channels/joining/channel_joining.h"
#include "app/screens/channels/page/channel_form.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/channels.h"
#include "texts/chat.h"

namespace quorli {
namespace {

std::string DescribePrice(const Channel& channel) {
  if (channel.price < 1) return GetText(Text::Free);
  return GetText(channel.pay_type == PayType::kOnce ? Text::OneTimePrice : Text::MonthlyPrice,
                 channel.price);
}

std::string DescribeJoinRule(const Channel& channel) {
  // The order counts: a public channel is open whatever its auth_type says. When neither a
  // password nor a serial is asked for, the presence of a quiz decides between an answer and an
  // introduction.
  if (channel.is_public) return GetText(Text::JoinOpenly);
  if (channel.auth_type == JoinRule::kPassword) return GetText(Text::JoinByPassword);
  if (channel.auth_type == JoinRule::kSerial) return GetText(Text::JoinBySerial);
  return GetText(channel.join_quiz.empty() ? Text::JoinByIntroduction : Text::JoinByAnswer);
}

std::string DescribeMembers(const Channel& channel) {
  // A limit of 0 or less means that there is none.
  if (channel.entry_limit <= 0) return GetText(Text::MemberCount, channel.subscribe_count);
  return GetText(Text::MemberCountAndLimit, channel.subscribe_count, channel.entry_limit);
}

// What members need stands below it.
std::string FoldIntroduction(const std::string& text) {
  constexpr size_t kMostCharacters = 200;
  constexpr int kMostLines = 10;
  // Counted in UTF-16 units, not in the bytes of the local encoding, where one character may take
  // several.
  const std::u16string wide = LocalToWide(text);
  size_t end = 0;
  for (int lines = 0; end < std::min(wide.size(), kMostCharacters); ++end) {
    // Stops at the tenth line break without taking it in, so ten lines remain. A text of 250 units
    // without breaks ends at 200 instead.
    if (wide[end] == '\n' && ++lines == kMostLines) break;
  }
  // A text that fits comes back unchanged; ShowHeading compares the two to see whether anything
  // was cut.
  return end == wide.size() ? text : WideToLocal(wide.substr(0, end)) + "…";
}

}  // namespace

// Both are defined here, where ChannelForm and ChannelJoining are complete types, as their
// unique_ptrs need for deletion.
ChannelEditUI::ChannelEditUI() = default;
ChannelEditUI::~ChannelEditUI() = default;

void ChannelEditUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  sections_.Bind(*this, *Require("BgPanel"),
                 {"InfoPanel", "ReviewPanel", "OwnerPanel", "FuncPanel", "DetailPanel", "JoinPanel",
                  "NameEditPanel", "PayTypePanel", "PriceEditPanel", "BypassPayPanel", "PayeePanel",
                  "AccessPanel", "AuthPanel", "QuizEditPanel", "PasswordPanel", "SerialPanel",
                  "BotEditPanel", "SubmitPanel"});
  // After sections_ is bound, since the form is given it.
  form_ = std::make_unique<ChannelForm>(*this, sections_);
  joining_ = std::make_unique<ChannelJoining>(*this);
  menu_ = MakeChannelMenu(*this);

  top_panel_ = Require("TopPanel");
  top_panel_->on_after_draw = [this] { DrawWallpaper(); };
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [this] {
    // A picture just picked in the form goes before the channel's own; a new channel without one
    // has none.
    return form_->picked_picture() ? form_->picked_picture()
           : channel_              ? channel_->bitmap
                                   : nullptr;
  });
  ShowPictureOn(*Require<KW_BitPanel>("OwnerImagePanel"),
                [this] { return channel_ ? channel_->owner->avatar : nullptr; });
  OnClick("JoinButton", [this] { joining_->Join(channel_, &MainFrameUI::ShowSelectedPage); });
  OnClick("UnfoldLabel", [this] {
    is_unfolded_ = true;
    ShowHeading();
  });
  OnClick("CancelButton", [this] { Discard([this] { GoBack(); }); });
  Listen(UIEventId::kImageDownloaded, [this] { LoadPictures(); });
  Listen(UIEventId::kChannelListChanged, [this] { OnChannelsChanged(); });
}

// --- Modes ---

void ChannelEditUI::SetChannel(RefPtr<Channel> channel, bool may_join) {
  // An answer still on its way for the previous channel would otherwise replace the new channel_.
  DropAnswers();
  channel_ = std::move(channel);
  may_join_ = channel_ && may_join;
  is_unfolded_ = false;
  SetEditMode(false);
}

void ChannelEditUI::SetEditMode(bool edit) {
  // Keeps the rule that a page that is not being edited has a channel. SetChannel relies on it
  // too: with null, its call with false still opens the form for a new channel.
  is_editing_ = edit || !channel_;
  // While hidden only the mode is noted; OnVisibleChanged calls this again to load the form.
  if (!IsVisible()) return;
  // The focused control may belong to the mode that is being left.
  if (ContainsControl(manager().desktop().focus())) manager().desktop().SetFocus(nullptr);
  form_->Load(channel_, is_editing_);
  // After Load, so that it is the loaded values that are remembered.
  RememberInput();
  Refresh();
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  if (!channel_) Require("NameEdit")->SetFocus();
}

void ChannelEditUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  // On returning from another screen the form is not loaded again, as that would throw away what
  // the user has entered.
  if (!IsReturning()) return SetEditMode(is_editing_);
  // Members may have come and gone meanwhile, and the owner may be another.
  if (!is_editing_ && !may_join_) searchChannels(*GetGameCenter(), "", false, /*has_joined=*/true);
  channel_ ? OnChannelsChanged() : Refresh();
  SetScrollBar(Require<KW_Scrollbar>("ScrollBar"));
}

std::optional<PageBars> ChannelEditUI::GetBars() {
  // Returns before channel_ is used below, since a new channel has none.
  if (is_editing_) return PageBars{channel_ ? Text::EditChannel : Text::NewChannel};
  PageBars bars{Text::AboutChannel};
  if (channel_->IsManagedByUser()) {
    bars.buttons.push_back({OptionButton::kEdit, [this] { SetEditMode(true); }});
  }
  return bars;
}

void ChannelEditUI::GoBack() {
  // Leaves only the form when there is a channel to read about. A new one has no such view, so the
  // page itself closes.
  if (is_editing_ && channel_) return SetEditMode(false);
  SlideBack();
}

// Managers may accept, promote or remove the user while the page is open.
void ChannelEditUI::OnChannelsChanged() {
  if (!channel_) return;
  // The user's own list decides: a channel found there is taken from it and cannot be joined
  // again. For one that is missing, may_join_ turns true, and only that change sends a request, so
  // further events do not repeat it.
  if (const RefPtr<Channel> own = GetGameCenter()->channels.FindById(channel_->id)) {
    channel_ = own;
    may_join_ = false;
  } else if (!std::exchange(may_join_, true)) {
    // The known record still counts the user.
    GameCenter& store = *GetGameCenter();
    Await(searchChannels(store, channel_->id, /*is_serial=*/true, /*has_joined=*/false),
          [this, &store](const Reply&) {
            const RefPtr<Channel> found = store.channel_search.FindById(channel_->id);
            // The user may have got into the channel before the answer came. Then may_join_ is
            // false again, and the record from the user's own list must stay.
            if (found && may_join_) channel_ = found;
            Refresh();
          });
  }
  // Whoever loses the channel or its management while editing is put back to reading.
  if (is_editing_ && (may_join_ || !channel_->IsManagedByUser())) return SetEditMode(false);
  Refresh();
}

// --- What the page tells ---

bool ChannelEditUI::IsMember() const {
  // With may_join_ the record need not describe this user, so its grant_status is not consulted.
  return !may_join_ && channel_->review_status == ReviewStatus::kApproved &&
         channel_->grant_status == GrantStatus::kMember;
}

void ChannelEditUI::Refresh() {
  UpdateBars();
  const bool is_read = !is_editing_;
  for (const char* section : {"InfoPanel", "OwnerPanel", "DetailPanel"}) {
    sections_.Show(section, is_read);
  }
  // There may be another way in since the user has asked.
  const bool may_ask_again =
      is_read &&
      (channel_->grant_status == GrantStatus::kRejected ||
       (channel_->grant_status == GrantStatus::kPending && !channel_->ReviewsApplicants()));
  // Someone pending sees the way in again once the channel no longer reviews applicants, and
  // someone rejected sees it in any case, but only while the channel itself is approved.
  sections_.Show("JoinPanel", is_read && (may_join_ || may_ask_again) &&
                                  channel_->review_status == ReviewStatus::kApproved);
  // is_read has to be tested first: IsMember uses channel_, which is null for a new channel.
  sections_.Show("FuncPanel", is_read && IsMember());
  Require("ShareButton")->SetVisible(is_read && IsMember());
  ShowReview();
  LoadPictures();
  // All below describes an existing channel and needs channel_.
  if (!is_read) return;
  ShowHeading();
  ShowDetails();
  Require("OwnerChatButton")->SetVisible(IsMember() && MayTalkToOwner());
}

bool ChannelEditUI::MayTalkToOwner() const {
  return !channel_->IsCreatedByUser() && !channel_->NeedsPayment();
}

void ChannelEditUI::ShowHeading() {
  const Channel& channel = *channel_;
  SetCaption("NameLabel", channel.name);
  const WallpaperPreset* const wallpaper = WallpaperPresets().Find(channel.wallpaper);
  Require<KW_Label>("NameLabel")->SetTextColor(wallpaper ? wallpaper->color : look::kInk);
  SetCaption("MembersLabel",
             GetText(channel.is_public ? Text::PublicChannel : Text::PrivateChannel) + "・" +
                 DescribeMembers(channel));
  SetCaption("OwnerLabel", channel.owner->name);
  const std::string text = is_unfolded_ ? channel.text : FoldIntroduction(channel.text);
  SetCaption("TextLabel", text);
  // An empty caption where nothing was folded, or where the user has already unfolded the text.
  SetCaption("UnfoldLabel", text == channel.text ? "" : GetText(Text::ShowAll));
  for (const char* label : {"TextLabel", "UnfoldLabel"}) FitLabelToText(*Require<KW_Label>(label));

  const GameCenter& store = *GetGameCenter();
  // A stream with media goes before a class without: if both are live, only LivePanel shows.
  const bool is_streaming = store.CountLiveSchedules(channel.id, /*with_media=*/true) > 0;
  Require("LivePanel")->SetVisible(is_streaming);
  Require("ClassPanel")
      ->SetVisible(!is_streaming && store.CountLiveSchedules(channel.id, /*with_media=*/false) > 0);
}

void ChannelEditUI::ShowDetails() {
  const Channel& channel = *channel_;
  SetCaption("PriceLabel", DescribePrice(channel));
  SetCaption("JoinRuleLabel", DescribeJoinRule(channel));
  SetCaption("SearchableLabel",
             GetText(channel.is_searchable ? Text::Searchable : Text::NotSearchable));
  SetCaption("FoundedLabel", FormatDay(Text::LongDate, channel.create_time));
  SetCaption("IdLabel", "ID:" + channel.id);
}

// Of the channel by the service, or of the user's request by the channel's managers.
void ChannelEditUI::ShowReview() {
  std::string state;
  std::string reason;
  if (!is_editing_) {
    const ReviewStatus review = channel_->review_status;
    // For someone who may join, the grant in the record is not theirs. Taking it as kMember keeps
    // the page from telling them of a rejection.
    const GrantStatus grant = may_join_ ? GrantStatus::kMember : channel_->grant_status;
    const std::string& response = channel_->review_response;
    // The first case that fits wins: a user whom the managers rejected reads that, even if the
    // channel is suspended as well.
    if (review == ReviewStatus::kPending || (!may_join_ && channel_->IsAskedToWait())) {
      state = GetText(Text::UnderReview);
      reason = GetText(Text::UnderReviewHint);
    } else if (review == ReviewStatus::kRejected || grant == GrantStatus::kRejected) {
      state = GetText(Text::ReviewRejected);
      reason = response.empty() ? "" : GetText(Text::RejectedBecause) + response;
    } else if (review == ReviewStatus::kSuspended) {
      state = GetText(Text::ChannelSuspended);
      reason = response.empty() ? "" : GetText(Text::SuspendedBecause) + response;
    }
  }
  // No state, as for a member of an approved channel, hides the panel.
  sections_.Show("ReviewPanel", !state.empty());
  if (state.empty()) return;
  SetCaption("ReviewTitle", state);
  SetCaption("ReviewLabel", reason);
  FitLabelToText(*Require<KW_Label>("ReviewLabel"));
}

void ChannelEditUI::SetCaption(std::string_view label, const std::string& text) {
  Require<KW_Label>(label)->SetCaption(text);
}

void ChannelEditUI::LoadPictures() {
  // The owner's avatar is tried only when LoadImage returns false. Each kImageDownloaded event
  // runs this again, which gives the avatar its turn.
  if (channel_ && !channel_->LoadImage()) channel_->owner->LoadAvatar();
}

void ChannelEditUI::DrawWallpaper() const {
  // In editing, the background follows the choice in the form, and channel_ may be null.
  const int32_t id = is_editing_ ? form_->wallpaper() : channel_->wallpaper;
  const WallpaperPreset* const wallpaper = WallpaperPresets().Find(id);
  if (!wallpaper) return;
  const Rect& place = top_panel_->bounds();
  const float opacity = top_panel_->opacity();
  // Where the picture cannot be drawn, the preset's colour fills the panel at the same opacity.
  if (!DrawBitmapInRect(place, wallpaper->GetImage().bitmap, nullptr, opacity, Fit::kFill)) {
    FillRoundRect(place, 0, wallpaper->bg_color.WithAlpha(opacity), 0);
  }
}

}  // namespace quorli
