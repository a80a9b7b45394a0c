/*
 * Lists people page by page from the server, with a search by name or email, and offers on each
 * row what the user may do with that person. Search asks for a page and copies the store's result
 * into members_; FillItems turns it into rows and sets their flags, which OnItemClick later
 * follows. The same screen serves as member list, as sign-up list of a schedule and as picker,
 * depending on schedule_ and on_picked_. The channel must be set before the rows are built, as
 * they compare each member with its creator.
 */
#include "app/screens/channels/members/member_list_ui.h"

#include <algorithm>

#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/channels/members/review_joiner_ui.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/channels.h"

namespace quorli {
namespace {

// The first match wins. A muted manager is thus shown as muted to those who manage the channel,
// and as a manager to everyone else. The owner gets no text, having a mark instead.
std::string DescribeStanding(const MemberRow& row, bool for_manager) {
  const Subscriber& member = *row.member;
  if (row.is_owner) return "";
  if (member.grant_status == GrantStatus::kPending) return GetText(Text::WaitsForReview);
  if (for_manager && member.is_muted) return GetText(Text::IsMuted);
  return member.is_proxy ? GetText(Text::IsManager) : "";
}

}  // namespace

void MemberListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  name_ = RequireTemplate<KW_Label>("ItemLabel");
  footer_ = RequireTemplate<KW_Label>("FooterLabel");
  owner_mark_ = RequireTemplate("OwnerPanel");
  paid_mark_ = RequireTemplate("CheckPanel");
  AddButton(kReview, "ReviewButton", &MemberRow::is_pending);
  AddButton(kMore, "MorePanel", &MemberRow::has_actions);
  AddMark("RightPanel", &MemberRow::has_chat);
  SetNoDataMessage("empty_people", Text::NobodyFound);
  // The user stays where they are, however far down that is.
  SetSource([this] { return Search(0, std::max(members_.size(), kPageSize)); });

  search_edit_ = Require<KW_Edit>("SearchEdit");
  search_edit_->on_text_changed = [this] { OnSearchChanged(); };
  // After an action on a member the rows may no longer be true, so the list is fetched again.
  actions_.on_changed = [this] {
    UpdateBars();
    AskServer();
  };
  WhenLeft([this] { is_searching_ = false; });
}

std::optional<PageBars> MemberListUI::GetBars() {
  PageBars bars{on_picked_ ? Text::ChooseMember : schedule_ ? Text::SignedUpPeople : Text::Members};
  if (Manages()) {
    bars.buttons.push_back({OptionButton::kAction, [this] { SetEmailMode(!searches_emails_); },
                            searches_emails_ ? Text::SearchByName : Text::SearchByEmail});
  }
  return bars;
}

void MemberListUI::GoBack() { on_picked_ ? SetVisible(false) : SlideBack(); }

// Also as a dialog, it is a page below the top bar.
Point MemberListUI::GetDefaultPosition() const { return {0, MainFrameUI::GetPageRect().top}; }

void MemberListUI::OnVisibleChanged(bool visible) {
  if (visible && !IsReturning()) {
    // The order matters: with is_searching_ already set, emptying the edit cannot start a search
    // of its own through on_text_changed.
    members_.clear();
    is_searching_ = true;  // the list asks by itself when it is shown
    search_edit_->SetText("");
    SetEmailMode(false);
  }
  CustomListUI::OnVisibleChanged(visible);
}

// --- Searching ---

void MemberListUI::SetEmailMode(bool on) {
  searches_emails_ = on;
  search_edit_->SetHint(GetText(on ? Text::SearchEmailHint : Text::SearchNameHint));
  UpdateBars();
  // With a text in place, the new mode gives it another meaning, so it is searched for again.
  // Without one, no request is made.
  if (!search_edit_->text().empty()) OnSearchChanged();
}

// One search at a time: what is typed meanwhile is searched for when its answer has come.
void MemberListUI::OnSearchChanged() {
  // Nothing typed is lost by returning here: Search compares the text when its reply comes.
  if (is_searching_ || !IsVisible()) return;
  GetScrollCtrl().bar()->SetValue(0);
  AskServer();
}

CallHandle MemberListUI::Search(size_t start_index, size_t count) {
  GameCenter& store = *GetGameCenter();
  const std::string text = search_edit_->text();
  const auto start = static_cast<int32_t>(start_index);
  const auto size = static_cast<int32_t>(count);
  const UserSearch type = searches_emails_ ? UserSearch::kByEmail : UserSearch::kByName;
  const CallHandle call = schedule_ ? getSignupUsers(store, *schedule_, text, start, size)
                                    : searchUsers(store, *channel_, type, text, start, size);
  is_searching_ = true;
  Await(call, [=, this, &store](const Reply& reply) {
    is_searching_ = false;
    // If "a" was sent and the edit now holds "an", this reply is dropped and "an" is searched for.
    // The flag has to be lowered first, or OnSearchChanged would return at once.
    if (text != search_edit_->text()) return OnSearchChanged();
    if (!reply.ok()) return;
    members_ = store.users.Snapshot();
    // A full page suggests that there is more. With 50 a page, a first reply of 50 gives 50 >= 0 +
    // 50, so more is asked for from 50 on; if the list then holds 80, 80 >= 100 fails and paging
    // ends.
    has_more_ = members_.size() >= start_index + kPageSize;
  });
  return call;
}

bool MemberListUI::RequestMore() {
  if (!has_more_ || is_searching_) return false;
  Await(Search(members_.size()), [this](const Reply&) { RefreshItems(); });
  return true;
}

// --- Rows ---

void MemberListUI::FillItems() {
  const bool manages = Manages();
  for (const RefPtr<Subscriber>& member : members_) {
    MemberRow& row = AddItem(member);
    row.is_owner = member->uid == channel_->creator;
    // The user's own row keeps its flags off, apart from the owner's mark, so a tap on it does
    // nothing outside the picker.
    if (member->uid == GetGameCenter()->GetUid()) continue;
    row.has_chat = row.is_owner && !on_picked_ && !schedule_;
    row.is_pending = manages && !row.is_owner && member->grant_status == GrantStatus::kPending;
    const bool is_in = !row.is_owner && member->grant_status == GrantStatus::kMember;
    // Whoever is in gets the menu button only if there is at least one action to put in it.
    row.has_actions = manages && is_in && !actions_.GetActions(channel_, member).empty();
  }
}

// The marks stand behind the name, which moves up when a second line follows.
void MemberListUI::DrawItem(MemberRow& row, const ItemPainter& painter) {
  CustomListUI::DrawItem(row, painter);
  const Subscriber& member = *row.member;
  std::string footer = DescribeStanding(row, Manages());
  if (searches_emails_ && !member.email.empty())
    footer += (footer.empty() ? "" : "・") + member.email;
  painter.DrawText(footer_, footer);

  // Half the footer's height: a footer of 30 lifts the name by 15. Without a footer the name stays
  // where it is.
  const int lift = footer.empty() ? 0 : footer_->height() / 2;
  name_->MoveBy(0, -lift);
  painter.DrawText(name_, member.name);
  const bool has_paid = member.is_unlock && channel_->price > 0;
  if (KW_Control* const mark = row.is_owner ? owner_mark_ : has_paid ? paid_mark_ : nullptr) {
    // The font must be set on the canvas first, since TextExtent measures with the font that is
    // current there.
    name_->canvas().SetFont(name_->font());
    const int width = std::min(name_->canvas().TextExtent(member.name).width, name_->width());
    // The mark follows the text, not the label, with a gap of a third of its own width. With the
    // label at 60, a text of 100 and a mark of 24, it stands at 168. A name too long for the label
    // counts as wide as the label.
    mark->SetPosition(name_->left() + width + mark->width() / 3,
                      name_->top() + (name_->height() - mark->height()) / 2);
    painter.Draw(mark);
  }
  // The same label draws every row, so the lift must be undone, or the names would creep up from
  // row to row.
  name_->MoveBy(0, lift);
}

void MemberListUI::OnItemClick(MemberRow& row, int part) {
  // Holds its own reference, so that the member outlives the row if the list is rebuilt meanwhile.
  const RefPtr<Subscriber> member = row.member;
  if (on_picked_) {
    SetVisible(false);
    on_picked_(*member);
  } else if (row.is_pending) {
    review_->SetJoiner(channel_, member);
    review_->Review(*this, [this] { AskServer(); });
  } else if (row.has_actions) {
    ShowMenu(actions_.GetActions(channel_, member), member->name);
  } else if (row.has_chat) {
    private_room_.OpenWith(channel_, member->uid);
  }
}

}  // namespace quorli
