/*
 * Shows a vote with its options and lets the user tick and send a choice. SetVote has to come
 * before the screen is shown, because the bars, the layout and the drawing all read the vote.
 * Showing the screen, resizing it and answers about votes lay the page out again through Rebuild,
 * which also drops ticks that no longer apply. The options have no controls of their own:
 * LayOutOptions records their rows, and drawing, mouse and keys work from that one table.
 */
#include "app/screens/votes/vote_result_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/calls/vote_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/refusals.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "app/screens/votes/vote_edit_ui.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/votes.h"

namespace quorli {
namespace {

enum class VoteRefusal { kEnded = 6 };

}  // namespace

void VoteResultUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  option_viewer_ = Require<KW_HTMLViewer>("ItemHTML");
  single_box_ = Require<KW_CheckBox>("SelectButton");
  multiple_box_ = Require<KW_CheckBox>("MultiSelectButton");
  options_panel_ = Require("ItemPanel");
  options_panel_->on_after_draw = [this] { DrawOptions(); };
  options_panel_->SetFocusable(true);
  options_panel_->on_key_down = [this](KeyCode key) { return ChooseByKey(key); };
  options_panel_->get_chosen_point = [this]() -> std::optional<Point> {
    if (chosen_row_ == kNoRow) return std::nullopt;
    const Rect place = GetPlace(rows_[chosen_row_]);
    return Point{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
  };
  options_panel_->on_mouse_down = [this](MouseButton, int, int) {
    // A press of the mouse ends the choice by keys, so that the click that follows goes by the
    // pointer.
    chosen_row_ = kNoRow;
    return false;
  };
  options_panel_->on_click = [this] {
    // Rows are measured from the top of the panel: with the panel at 200, a pointer at 250 gives
    // 50. A row chosen by keys passes its own top instead.
    const int clicked = manager().desktop().pointer().y - options_panel_->top();
    TickOptionAt(chosen_row_ == kNoRow ? clicked : rows_[chosen_row_].y);
  };
  OnClick("SubmitButton", [this] { Submit(); });
  Listen(UIEventId::kVoteEventListAnswered, [this] {
    Rebuild();
    if (needs_refresh_) Refresh();
  });
  // Which may come when the user has been told that nobody knows.
  Listen(UIEventId::kVoteAnswered, [this] { Refresh(); });
}

void VoteResultUI::SetVote(RefPtr<VoteEvent> vote) {
  vote_ = std::move(vote);
  chosen_row_ = kNoRow;
  channel_ = GetGameCenter()->channels.FindById(vote_->channel_id);
  ticked_.clear();
  ticked_edition_ = vote_->edition;
}

std::optional<PageBars> VoteResultUI::GetBars() {
  PageBars bars{.title = Text::VoteResult};
  if (vote_->creator == GetGameCenter()->GetUid() || (channel_ && channel_->IsManagedByUser())) {
    bars.buttons.push_back({OptionButton::kEdit, [this] {
                              editor_->SetVote(vote_, channel_);
                              SlideOutTo(*editor_);
                            }});
  }
  return bars;
}

void VoteResultUI::OnVisibleChanged(bool visible) {
  CustomUI::OnVisibleChanged(visible);
  if (!visible) return;
  Rebuild();
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  Refresh();
}

void VoteResultUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  // The text wraps anew for the new width. A hidden screen can wait, as showing it rebuilds it
  // anyway.
  if (IsVisible()) Rebuild();
}

// The store asks for one vote at a time.
void VoteResultUI::Refresh() {
  // A call that wasn't accepted is remembered, and the next answer about votes tries again.
  needs_refresh_ = !getVoteEventList(*GetGameCenter(), channel_.get(), vote_->id, 1);
}

void VoteResultUI::Rebuild() {
  // Compares the edition for which the options were ticked with the present one. After an edit a
  // tick may stand for something else, so the ticks go; the notice comes only when there were some
  // to lose.
  const bool has_changed = std::exchange(ticked_edition_, vote_->edition) != vote_->edition;
  if (has_changed && !ticked_.empty()) {
    ticked_.clear();
    ShowNotice(Text::VoteHasChanged);
  }
  SetMarkup("DescHTML", EscapeHtml(vote_->name));
  Require<KW_Label>("OptionLabel")
      ->SetCaption(GetText(vote_->multi_vote ? Text::MultipleChoice : Text::SingleChoice));
  LayOutOptions();

  std::string note = BuildVoteCount(*vote_, /*is_own=*/false);
  if (const std::tm& deadline = vote_->expired_time; IsTimeSet(deadline)) {
    note += GetText(vote_->IsOpen() ? Text::VoteDeadline : Text::VoteEnded,
                    FormatVoteDate(deadline), FormatTimeOfDay(deadline));
  }
  SetMarkup("NoteHTML", note);

  const bool may_vote = MayVote(*vote_);
  options_panel_->SetPickable(may_vote);
  Require("SubmitButton")->SetVisible(may_vote);
  // It may have become a single choice meanwhile.
  if (!may_vote || (!vote_->multi_vote && ticked_.size() > 1)) ticked_.clear();
}

void VoteResultUI::SetMarkup(const char* name, const std::string& markup) {
  KW_HTMLViewer& viewer = *Require<KW_HTMLViewer>(name);
  viewer.SetText(markup);
  viewer.Refresh();
  GrowPanel(viewer, viewer.content_height() - viewer.height(), 1);
}

void VoteResultUI::LayOutOptions() {
  rows_.clear();
  chosen_row_ = std::min(chosen_row_, static_cast<int>(vote_->options.size()) - 1);
  const int gap = single_box_->height() / 2;
  int y = 0;
  for (const RefPtr<VoteOption>& option : vote_->options) {
    auto document = std::make_unique<HTMLDocument>();
    // One viewer lays out the options in turn, so each row owns the document that DrawOptions
    // lends to it later.
    const KW_HTMLViewer::Loan loan(*option_viewer_, *document);
    // rows_.size() is the index of this option, as its row isn't added yet.
    option_viewer_->SetText(BuildVoteOption(*vote_, rows_.size(), /*has_links=*/false));
    const int height = option_viewer_->content_height() + gap;
    rows_.push_back({option, std::move(document), y, height});
    y += height;
  }
  // With a gap of 10, contents of 30 and 50 give rows at 0 and 40 that are 40 and 60 high, so y
  // ends at 100 and the panel takes up the difference.
  GrowPanel(*options_panel_, y - options_panel_->height(), option_viewer_->height() + 1);
}

bool VoteResultUI::ChooseByKey(KeyCode key) {
  const int step = (key == KeyCode::kDown) - (key == KeyCode::kUp);
  if (step == 0 || rows_.empty()) return false;
  const int last = static_cast<int>(rows_.size()) - 1;
  // The first arrow key chooses the first row whichever way it points; after that the choice stops
  // at either end instead of going round.
  chosen_row_ = chosen_row_ == kNoRow ? 0 : std::clamp(chosen_row_ + step, 0, last);
  return true;
}

void VoteResultUI::TickOptionAt(int y) {
  // The rows follow each other without holes, so the first that ends below y holds it: with rows
  // ending at 40 and 100, a y of 40 falls into the second.
  const auto row = std::ranges::find_if(rows_, [y](auto& row) { return y < row.y + row.height; });
  if (row == rows_.end()) return;
  if (!vote_->multi_vote) ticked_.clear();
  // Ticks or unticks an option of a multiple choice. In a single choice the set is empty by now,
  // so a click on the ticked option leaves it ticked.
  if (ticked_.erase(row->option->id) == 0) ticked_.insert(row->option->id);
}

Rect VoteResultUI::GetPlace(const OptionRow& row) const {
  return Rect::At(options_panel_->left(), options_panel_->top() + row.y, options_panel_->width(),
                  row.height);
}

void VoteResultUI::DrawOptions() {
  KW_CheckBox& box = vote_->multi_vote ? *multiple_box_ : *single_box_;
  const int window_height = manager().GetScreenSize().height;
  const bool may_vote = options_panel_->pickable();
  for (const OptionRow& row : rows_) {
    const int top = options_panel_->top() + row.y;
    if (top + row.height < 0 || top > window_height) continue;
    const KW_HTMLViewer::Loan loan(*option_viewer_, *row.document);
    option_viewer_->MoveBy(0, row.y);
    option_viewer_->SetHeight(row.height);
    option_viewer_->Draw();
    box.SetChecked(row.option->user_voted || ticked_.contains(row.option->id));
    // Without the right to vote, only a ticked box is drawn, which shows what the user voted for
    // earlier.
    if (!may_vote && !box.checked()) continue;
    DrawMovedBy(box, 0, row.y);
  }
  if (chosen_row_ == kNoRow || !options_panel_->focused()) return;
  DrawFocusFrame(GetPlace(rows_[chosen_row_]));
}

void VoteResultUI::Submit() {
  std::vector<RefPtr<VoteOption>> chosen;
  for (const OptionRow& row : rows_) {
    // Going through the rows sends the options in the order of the vote, not in that of ticking.
    if (ticked_.contains(row.option->id)) chosen.push_back(row.option);
  }
  if (!CheckForm({{!chosen.empty(), Text::TickAnOption}})) return;
  Await(vote(*GetGameCenter(), *vote_, chosen), [this](const Reply& reply) {
    if (reply.ok()) return Tell(Text::Voted, [this] { SlideBack(DialogResult::kOk); });
    if (reply.Is(VoteRefusal::kEnded)) return Tell(Text::VoteIsOver);
    if (reply.Is(CommonRefusal::kOutdated)) {
      ticked_.clear();
      return Tell(Text::VoteHasChanged);
    }
    Tell(ExplainFailure(reply, Text::NotVoted));
  });
}

}  // namespace quorli
