/*
 * Suggests channel members for a name that is being typed. Search first narrows down the members
 * already known, so that the list reacts at once, and then asks the server; the reply replaces
 * them. FillItems decides who may be shown, and ShowMembers rebuilds the rows and fits the list
 * above the line set by StandOn. The keys reach the list through UseKey, as it never takes the
 * focus itself.
 */
#include "app/screens/chat/members/mention_list_ui.h"

#include <algorithm>

#include "app/backend/calls/page.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/game_center.h"
#include "kit/base/search_text.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int kMaxRows = 4;

}  // namespace

void MentionListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetFlag(kFocusable, false);
  Require("BgPanel")->SetFocusable(false);
  AddLabel("ItemLabel", &MentionItem::GetName);
  AddMark("AtImagePanel", &MentionItem::IsEverybody);
}

void MentionListUI::OnVisibleChanged(bool visible) {
  // With the asked name forgotten, the next Search asks the server again, even for the same name.
  asked_name_.reset();
  members_.clear();
  list().Clear();  // with what the keys had chosen the last time
}

void MentionListUI::Search(const RefPtr<Channel>& channel, const std::string& name) {
  channel_ = channel;
  name_ = name;
  SetVisible(true);
  BringToFront();
  const std::string wanted = FoldForSearch(name);
  // Only names containing the typed text stay, both folded in the same way for the comparison.
  std::erase_if(members_, [&](const RefPtr<Subscriber>& member) {
    return FoldForSearch(member->name).find(wanted) == std::string::npos;
  });
  list().BeginAt(nullptr);
  ShowMembers();
  Ask();
}

void MentionListUI::Ask() {
  GameCenter& store = *GetGameCenter();
  // The new name is stored and the old one compared in one step. The first time there is no old
  // name, so even an empty one is asked for; repeating "an" asks nothing.
  if (std::exchange(asked_name_, name_) == name_) return;
  Await(searchUsers(store, *channel_, UserSearch::kByName, name_, 0, Page().max_count),
        [this, &store, name = name_](const Reply& reply) {
          // If "a" was asked for and "an" is typed by now, the reply for "a" is dropped.
          if (name != name_ || !reply.ok()) return;  // the user may have typed on
          TakeMembers(store.users.Snapshot());
          ShowMembers();
        });
}

// Who was shown before stays the same row: the store makes everybody anew for each name.
void MentionListUI::TakeMembers(std::vector<RefPtr<Subscriber>> found) {
  for (RefPtr<Subscriber>& member : found) {
    const auto is_same = [&](const auto& known) { return known->uid == member->uid; };
    const auto known = std::ranges::find_if(members_, is_same);
    // The known object takes the place of the new one with the same uid.
    if (known != members_.end()) member = *known;
  }
  members_ = std::move(found);
}

// One is always marked, whom Enter takes.
void MentionListUI::ShowMembers() {
  RefreshItems();
  FitToPage();
  const KW_Control& panel = *Require("BgPanel");
  // Home marks the first row if none is marked yet; a choice made before is left alone.
  if (!panel.get_chosen_point()) panel.on_key_down(KeyCode::kHome);
}

void MentionListUI::FillItems() {
  everybody_->uid = kEverybody;
  everybody_->name = GetText(Text::MentionEverybody);
  // An empty name fits too, so a manager sees this row first as soon as the list opens.
  if (channel_->IsManagedByUser() && everybody_->name.starts_with(name_)) AddItem(everybody_);
  for (const RefPtr<Subscriber>& member : members_) {
    // The user and people who aren't full members are left out here, so fewer rows may appear than
    // were found.
    const bool is_member = member->grant_status == GrantStatus::kMember;
    if (is_member && member->uid != GetGameCenter()->GetUid()) AddItem(member);
  }
}

void MentionListUI::OnItemClick(MentionItem& item, int) {
  const Mention mention{item.member->uid, item.member->name};
  on_picked(mention);
}

std::optional<Mention> MentionListUI::FindByName(const std::string& name) const {
  std::optional<Mention> found;
  for (const MentionItem& item : items()) {
    if (item.GetName() != name) continue;
    // Two rows with the same name give no result, as the name doesn't tell which one is meant.
    if (found) return std::nullopt;
    found = Mention{item.member->uid, name};
  }
  return found;
}

bool MentionListUI::UseKey(KeyCode key) {
  // False leaves the key to the caller, so Enter keeps its usual effect while nothing is
  // suggested.
  if (!IsVisible() || item_count() == 0) return false;
  const KW_Control& panel = *Require("BgPanel");
  if (key == KeyCode::kEnter) return panel.on_click(), true;
  return (key == KeyCode::kUp || key == KeyCode::kDown) && panel.on_key_down(key);
}

// The list grows upwards: with a bottom of 300 and four rows of 30, its top is at 180.
Point MentionListUI::GetDefaultPosition() const { return {0, bottom_ - client_size().height}; }

void MentionListUI::StandOn(int bottom) {
  bottom_ = bottom;
  FitToPage();
}

void MentionListUI::FitToPage() {
  KW_Control& panel = *Require("BgPanel");
  // Seven rows give a height of four, and none a height of 0.
  const int rows = std::min(static_cast<int>(item_count()), kMaxRows);
  panel.SetHeight(rows * Require("ItemPanel")->height());
  Require("TopLine")->SetVisible(rows > 0);
  // The size must be set before the list moves, since GetDefaultPosition reckons with its height.
  SetClientSize(panel.width(), panel.height());
  MoveToDefaultPosition();
  PlaceItems();
}

}  // namespace quorli
