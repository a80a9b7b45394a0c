/*
 * Runs the function menu of a room or a board and the message search above it, with filter_
 * deciding which of the two is seen. While the filter is empty the grid of functions shows;
 * otherwise the list holds the rows that search_ finds for it. Text, sender and votes all go
 * through SetFilter, which switches the panels and then either asks the server or begins the
 * search afresh. Answers are merged into search_ before the list is refreshed. The session has to
 * be set before the menu is shown, because becoming visible begins the search with it.
 */
#include "app/screens/channels/options/channel_option_ui.h"

#include "app/backend/calls/chat_calls.h"
#include "app/backend/game_center.h"
#include "app/core/dialogs/calendar_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/channels/members/member_list_ui.h"
#include "kit/base/date_time.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/channels.h"

namespace quorli {

void ChannelOptionUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  context.focus = project().FindObject("SearchEdit");
  search_edit_ = Require<KW_Edit>("SearchEdit");
  viewer_ = Require<KW_HTMLViewer>("ItemHTML");
  grid_ = Require("PagePanel");
  cell_ = RequireTemplate("CellPanel");
  date_ = LocalTimeNow();
  // The values have gaps, such as 3 and 5 to 9, and BindFunction passes over numbers without a
  // button. kStartClass has to stay the highest value, or later ones are never bound.
  for (int slot = 0; slot <= static_cast<int>(ChannelFunction::kStartClass); ++slot) {
    BindFunction(static_cast<ChannelFunction>(slot));
  }
  // Comes after the loop, since SetAction looks the function up with at(), which throws for one
  // that is not bound.
  SetAction(ChannelFunction::kVotes, [this] { SetFilter({.votes = true}); });

  // The new filter holds nothing but the text, so typing ends a search by sender or for votes.
  // Text of blanks alone gives an empty filter, which brings the functions back.
  search_edit_->on_text_changed = [this] {
    SetFilter({.text = std::string(TrimBlanks(search_edit_->text()))});
  };
  OnClick("ClearButton", [this] {
    GoBack();
    search_edit_->SetFocus();
  });
  OnClick("DimPanel", [this] { SetVisible(false); });
  // Where nothing has the focus, typing starts a message in the room.
  Handle(UIEventId::kTypingStarted, [this](const UIEvent&) {
    if (session_ && !manager().desktop().focus()) SetVisible(false);
    return false;
  });
  OnClick("DateButton", [this] { PickDate(); });
  OnClick("FindUserButton", [this] { PickSender(); });
}

// The owner's title and tab bar stay.
std::optional<PageBars> ChannelOptionUI::GetBars() {
  CustomUI* const owner = GetParentScreen();
  const std::optional<PageBars> below = owner ? owner->GetBars() : std::nullopt;
  // The owner's own choice about the tab bar wins; where it made none, the bar stays if the owner
  // is a page of the main frame. `below` has a value only if there is an owner, so it is tested
  // before *owner is used.
  return PageBars{below ? below->title : ScreenText(),
                  {{OptionButton::kCloseChatMenu, [this] { SetVisible(false); }}},
                  below && below->tab_bar.value_or(MainFrameUI::IsPage(*owner))};
}

void ChannelOptionUI::GoBack() {
  if (filter_.IsEmpty()) return SetVisible(false);
  // A search by sender or for votes does not stand in the edit, so emptying the edit need not end
  // it. When SetText returns false, the filter is cleared here instead.
  if (!search_edit_->SetText("")) SetFilter({});
}

Point ChannelOptionUI::GetDefaultPosition() const { return {0, MainFrameUI::GetPageRect().top}; }

void ChannelOptionUI::SetSession(RefPtr<Channel> channel, RefPtr<ChatSession> session) {
  channel_ = std::move(channel);
  session_ = std::move(session);
}

void ChannelOptionUI::OnVisibleChanged(bool visible) {
  // Reset both on showing and on hiding, so no opening starts with an old search, and a hidden
  // menu does not hold on to its rows.
  filter_ = {};
  search_ = {};
  if (!visible) return ClearItems();
  CustomListUI::OnVisibleChanged(visible);
  if (!search_edit_->SetText("")) SetFilter({});
}

void ChannelOptionUI::OnResize(int width, int height) {
  CustomListUI::OnResize(width, height);
  if (IsVisible()) PlaceFunctions();
}

// --- Functions ---

void ChannelOptionUI::BindFunction(ChannelFunction id) {
  // The controls are numbered from 1: kPosts (0) has PageButton1 and kStartClass (22) has
  // PageButton23.
  const std::string number = std::to_string(static_cast<int>(id) + 1);
  auto* const button = project().Find<KW_BitButton>("PageButton" + number);
  if (!button) return;
  // The click handler keeps this reference. That works because a std::map does not move its
  // entries when others are added.
  Function& function = functions_[id];
  function.button = button;
  function.label = Require<KW_Label>("PageLabel" + number);
  button->on_click = function.label->on_click = [this, id, &function] {
    if (id != ChannelFunction::kVotes) SetVisible(false);  // that one is a search
    function.action();
  };
}

void ChannelOptionUI::SetAction(ChannelFunction function, std::function<void()> action) {
  functions_.at(function).action = std::move(action);
}

std::string ChannelOptionUI::GetCaption(ChannelFunction function) const {
  return functions_.at(function).label->caption();
}

void ChannelOptionUI::PlaceFunctions() {
  constexpr int kColumns = 5;
  for (auto& [id, function] : functions_) {
    function.button->Hide();
    function.label->Hide();
  }
  // Remembered along with the caption, so that a press does what the label said even if is_muted
  // has changed since.
  offers_muting_ = !session_ || !session_->is_muted;
  functions_[ChannelFunction::kMute].label->SetCaption(
      GetText(offers_muting_ ? Text::MuteRoom : Text::UnmuteRoom));
  const int margin = cell_->left() - grid_->left();
  // The margin left of the first cell is kept free on the right too: a grid 500 wide with a margin
  // of 10 gives columns of (500 - 20) / 5 = 96.
  const int width = (grid_->width() - 2 * margin) / kColumns;
  int count = 0;
  for (const ChannelFunction id : GetChannelFunctions(channel_.get(), session_.get())) {
    const Function& function = functions_[id];
    // With a filter every function is passed over, so count stays 0 and the grid is hidden below.
    if (!function.action || !function.is_allowed || !filter_.IsEmpty()) continue;
    // Cells fill row by row: the eighth function has count 7 and so stands in column 7 % 5 = 2 of
    // row 7 / 5 = 1, both counted from 0.
    const Rect cell =
        Rect::At(cell_->left() + count % kColumns * width,
                 cell_->top() + count / kColumns * cell_->height(), width, cell_->height());
    KW_Control& button = *function.button;
    button.SetPosition(cell.left + (width - button.width()) / 2, cell.top);
    function.label->SetBounds({cell.left, button.bottom(), cell.right, cell.bottom - margin});
    button.Show();
    function.label->Show();
    ++count;
  }
  // Rounds up: 6 functions need (6 + 4) / 5 = 2 rows, and none need 0.
  const int rows = (count + kColumns - 1) / kColumns;
  grid_->SetHeight(cell_->top() - grid_->top() + rows * cell_->height());
  grid_->SetVisible(count > 0);
  Require("DimPanel")->SetBounds(Require("BgPanel")->bounds());
}

// --- Searching ---

// Without a filter the functions are shown, and the owner's page shines through.
void ChannelOptionUI::SetFilter(MessageSearch::Filter filter) {
  // Has to be set first, since PlaceFunctions and AskServerForFilter below read the member.
  filter_ = std::move(filter);
  const bool is_searching = !filter_.IsEmpty();
  const bool is_room = !is_searching && session_;
  search_edit_->SetHint(filter_.votes
                            ? GetCaption(ChannelFunction::kVotes)
                            : GetText(session_ ? Text::SearchChatsHint : Text::SearchPostsHint));
  // Other words help only where words were searched for.
  if (filter_.votes) {
    SetNoDataMessage("empty_topics", Text::NoVotes, Text::NoVotesHint);
  } else {
    SetNoDataMessage("empty_search", Text::NoMessageFound,
                     filter_.text.empty() ? ScreenText() : Text::NothingFoundHint);
  }
  Require<KW_Panel>("BgPanel")->SetColor(is_searching ? look::kCard : look::kClear);
  Require("DimPanel")->SetVisible(!is_searching);
  Require("ClearButton")->SetVisible(is_searching);
  Require("DateButton")->SetVisible(is_room);
  Require("FindUserButton")
      ->SetVisible(is_room && channel_ && session_->type != SessionType::kOwnerRoom);
  PlaceFunctions();
  if (is_searching) {
    AskServerForFilter();
  } else {
    DropAnswers();  // to the search that is given up
    // The dropped answer can no longer reset this, and while it is true AskServerForFilter sends
    // nothing.
    is_asking_ = false;
    search_.Begin(channel_, session_, tag_id_);
  }
  GetScrollCtrl().bar()->SetValue(0);
  RefreshItems();
}

// One request at a time: what is typed meanwhile is asked for when the answer has come.
void ChannelOptionUI::AskServerForFilter() {
  if (std::exchange(is_asking_, true)) return;
  Await(search_.AskServer(filter_), [this, asked = filter_](const Reply& reply) {
    is_asking_ = false;
    // Runs after a failed request too: messages that the room or board has received meanwhile are
    // still taken in, but not the store's search results.
    search_.Update(/*with_found=*/reply.ok());
    // The filter has changed while the request was under way, so this answer was for another one.
    // `asked` is a copy for that reason.
    if (filter_ != asked) {
      AskServerForFilter();
    } else if (!reply.answered()) {
      SetNoDataMessage("offline", Text::Offline, Text::OfflineHint);
    }
    RefreshItems();
  });
}

bool ChannelOptionUI::RequestMore() {
  // The filter is the same as last time, so AskServer goes on below the oldest message found.
  AskServerForFilter();
  return true;
}

void ChannelOptionUI::ShowNoData(bool show) {
  // An empty list means nothing while the functions are shown or an answer is still awaited.
  CustomListUI::ShowNoData(show && !filter_.IsEmpty() && !is_asking_);
}

void ChannelOptionUI::FillItems() {
  if (!filter_.IsEmpty()) list().items() = search_.Find(filter_);
}

void ChannelOptionUI::Update(float seconds) {
  CustomListUI::Update(seconds);
  PrepareRowsInView();
}

// Rows only grow when they are prepared, so no other can come into view by it.
void ChannelOptionUI::PrepareRowsInView() {
  bool has_changed = false;
  for (const RefPtr<ListItem>& row : list().GetItemsInView()) {
    // Unlike ||, |= evaluates its right side each time, so every row in view is prepared, not just
    // the first that changes.
    has_changed |= static_cast<SearchRow&>(*row).Prepare(*viewer_);
  }
  if (!has_changed) return;
  PlaceItems();
  list().LoadPictures();
}

void ChannelOptionUI::PickSender() {
  senders_->SetChannel(channel_);
  senders_->SetPickerMode([this](const Subscriber& sender) {
    SetFilter({.sender_uid = sender.uid});
    // After SetFilter, which sets a hint of its own.
    search_edit_->SetHint(GetText(Text::MessagesOf, sender.name));
  });
  ShowDialog(*senders_, [this](DialogResult) { UpdateBars(); });
}

void ChannelOptionUI::PickDate() {
  calendar_->SetMinDate(2000, 1, 1);
  // date_ starts as today and then keeps the last day picked, so the calendar opens there again.
  calendar_->SetTime(date_);
  ShowDialog(*calendar_, [this] {
    calendar_->GetTime(&date_);
    // Needs a session; SetFilter shows DateButton only where there is one.
    Await(getChatByDate(*GetGameCenter(), *session_, date_), [this](const Reply& reply) {
      if (const auto* const chat = reply.Data<RefPtr<Chat>>()) return Choose((*chat)->id);
      ShowNotice(reply.answered() ? Text::NoMessageThatDay : Text::Offline);
    });
  });
}

void ChannelOptionUI::OnItemClick(SearchRow& row, int part) {
  const ContentData& message = *row.message;
  // An answer leads to the message that it belongs to. The id is copied because Choose hides the
  // menu, which drops the rows and possibly this message with them.
  Choose(std::string(message.root_id.empty() ? message.id : message.root_id));
}

void ChannelOptionUI::Choose(const std::string& id) {
  SetVisible(false);
  if (on_message_chosen) on_message_chosen(id);
}

}  // namespace quorli
