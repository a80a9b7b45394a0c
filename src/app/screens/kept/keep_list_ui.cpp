/*
 * Lists what is kept, posted, sent or attached to a schedule, as cards or as a grid of squares. A
 * KeepSource says where the records come from and a view style which of them are shown. Records
 * are fetched page by page; each reply rebuilds the cells and may ask for another page until the
 * window is full. The cells outlive a rebuild through `cells_`, which is emptied when the style
 * changes or the screen is left. Selecting is a mode that changes the bars, the drawing and what a
 * tap does.
 */
#include "app/screens/kept/keep_list_ui.h"

#include <algorithm>
#include <unordered_set>

#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/material_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/core/redraw.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/messages/line_limit.h"
#include "app/screens/chat/messages/message_painter.h"
#include "app/screens/posts/editor/post_edit_ui.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/chat.h"
#include "texts/kept.h"
#include "texts/posts.h"

namespace quorli {
namespace {

constexpr int kGridColumns = 3;
// A style may show nothing of a whole page. So many pages are fetched to fill the window.
constexpr int kMostPagesWithoutAsking = 10;

// Neither cast is checked, so this is only for cells of a list whose source is materials.
Material& GetMaterial(const ListItem& cell) {
  return static_cast<Material&>(*static_cast<const KeptCell&>(cell).entry().record);
}

}  // namespace

void KeepListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  painter_ = std::make_unique<KeptPainter>(*this);
  channel_label_ = Require("RightLabel");
  time_label_ = RequireTemplate<KW_Label>("TimeLabel");
  up_button_ = Require("UpPanel");
  card_box_ = RequireTemplate<KW_CheckBox>("CardCheckBox");
  grid_box_ = RequireTemplate<KW_CheckBox>("GridCheckBox");
  AddButton(kMove, "MoveButton", [this](const KeptCell& cell) {
    // Materials are moved while selecting, and only those that have nothing unsent.
    return is_selecting_ && EditsMaterials() && !cell.GetUnsent();
  });
  OnClick("UpPanel", [this] { ScrollToTop(); });
  taps_.on_unlocked = [this](const std::string& id) {
    RefreshItems();
    source_.RequestMedium(id);  // the server has withheld its address so far
  };
  tags_ = std::make_unique<TagFilter>(*this);
  tags_->on_changed = [this] { OnTagChanged(); };
  tags_->on_resized = [this] {
    PlaceTags();
    PlaceItems();
  };

  // The base class is named because this class has a SetSource() of its own, which hides it. On a
  // return with items still there no request is made, so the list stays as it was left.
  CustomListUI::SetSource([this] {
    has_more_ = true;
    pages_without_asking_ = 0;
    return IsReturning() && item_count() > 0 ? CallHandle() : RequestPage(/*more=*/false);
  });
  // The source skips its request on a return, so an explicit wish to refresh has to make one.
  Listen(UIEventId::kRefreshRequested, [this] {
    if (IsReturning()) RequestPage(/*more=*/false);
  });
  Follow({UIEventId::kKeepListAnswered, UIEventId::kRemoveKeepAnswered, UIEventId::kPostListChanged,
          UIEventId::kChatListChanged, UIEventId::kHashTagListAnswered,
          UIEventId::kMaterialListChanged, UIEventId::kRemoveMaterialAnswered});
  // `cells_` holds references too, so clearing the list alone would keep the cells alive.
  WhenLeft([this] {
    ClearItems();
    cells_.clear();
  });
}

// --- What it shows ---

void KeepListUI::SetSource(KeepSource source, RefPtr<Channel> channel,
                           RefPtr<ChatSession> session) {
  // Without a session the chats are those of the channel's room. It is looked up before the
  // channel is moved away below.
  if (source == KeepSource::kChats && !session) {
    session = GetGameCenter()->FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
  }
  source_.kind = source;
  source_.channel = std::move(channel);
  source_.session = std::move(session);
}

void KeepListUI::SetMaterialTarget(RefPtr<Schedule> schedule) {
  source_.schedule = std::move(schedule);
  // The list reads the order from the material's `seq` and reports a move with the new value,
  // which MoveMaterial() stores and sends.
  list().SetOrder(kMove, {[](const ListItem& cell) { return GetMaterial(cell).seq; },
                          [this](ListItem& cell, float order) {
                            MoveMaterial(static_cast<KeptCell&>(cell), order);
                          }});
}

void KeepListUI::ShowMaterialsOf(const RefPtr<Schedule>& schedule) {
  SetSource(KeepSource::kMaterials, GetGameCenter()->channels.FindById(schedule->channel_id));
  SetMaterialTarget(schedule);
  SetViewStyle(KeepViewStyle::kAll);
}

void KeepListUI::SetViewStyle(KeepViewStyle style) {
  // The style is stored even while the screen is hidden; OnVisibleChanged() applies it later.
  if (std::exchange(style_, style) == style || !IsVisible()) return;
  ApplyViewStyle();
  GetScrollCtrl().bar()->SetValue(0);
  // Cells made for the former style aren't to be reused by FillItems().
  cells_.clear();
  RefreshItems();
  // The new style may show less of the same records, so it gets a fresh allowance of pages to fill
  // the window.
  pages_without_asking_ = 0;
  FillWindow();
}

// The list takes the place of its first item from "ItemPanel".
void KeepListUI::ApplyViewStyle() {
  const KW_Control& card = *Require("CardPanel");
  const int gap = Require("GridPanel")->top() - Require("BgPanel")->top();
  // Three squares and the two gaps between them fill the width of a card: with a card of 320 and a
  // gap of 10 a side is (320 - 20) / 3 = 100.
  const int side = (card.width() - (kGridColumns - 1) * gap) / kGridColumns;
  KW_Control& item = *Require("ItemPanel");
  item.SetWidth(IsGrid() ? side : card.width());
  grid_box_->SetLeft(item.left() + side - grid_box_->width() - gap);
  list().SetColumns(IsGrid() ? kGridColumns : 1);
  list().SetGap(gap);
  source_.only_bookmarked = style_ == KeepViewStyle::kBookmarks;

  if (source_.kind == KeepSource::kMaterials) {
    SetNoDataMessage("empty_files", Text::NoMaterials);
  } else if (source_.kind == KeepSource::kKept) {
    SetNoDataMessage(IsGrid() ? "empty_pictures" : "empty_box",
                     IsGrid()                          ? Text::NoPicturesKept
                     : style_ == KeepViewStyle::kTexts ? Text::NoTextsKept
                                                       : Text::NothingKept,
                     Text::NothingKeptHint);
  } else {
    SetNoDataMessage(IsGrid() ? "empty_pictures" : "empty_files", Text::NothingYet);
  }
}

void KeepListUI::OnVisibleChanged(bool visible) {
  if (visible) {
    SetSelecting(false);
    ApplyViewStyle();
    if (!IsReturning()) GetScrollCtrl().bar()->SetValue(0);
    if (!IsReturning()) tags_->SetChannel(nullptr);  // a visit begins with all posts
    // Only posts shown as cards can be filtered by tag. The tag is read back afterwards and before
    // the base class has its turn, so that a request made there already has it.
    tags_->SetChannel(source_.kind == KeepSource::kPosts && !IsGrid() ? source_.channel : nullptr);
    source_.tag_id = tags_->tag_id();
    PlaceTags();
  }
  CustomListUI::OnVisibleChanged(visible);
}

void KeepListUI::OnResize(int width, int height) {
  CustomListUI::OnResize(width, height);
  if (!IsVisible()) return;
  ApplyViewStyle();
  PlaceItems();
}

// The first card stands below the strip, one gap away as from the top.
void KeepListUI::PlaceTags() {
  // The difference between where the first item belongs and where it is, so repeated calls don't
  // add up. With the grid panel at 20 and 40 from Place(), an item at 20 moves by 40, and the next
  // time by 0.
  const int shift = Require("GridPanel")->top() + tags_->Place(0) - Require("ItemPanel")->top();
  for (const char* name : {"ItemPanel", "CardPanel", "RightLabel", "TimeLabel", "MoveButton",
                           "CardCheckBox", "GridCheckBox", "ItemHTML", "UpPanel"}) {
    Require(name)->MoveBy(0, shift);
  }
}

void KeepListUI::OnTagChanged() {
  source_.tag_id = tags_->tag_id();
  // Dropped at once, so that posts of the former tag aren't shown while the answer is awaited.
  ClearItems();
  GetScrollCtrl().bar()->SetValue(0);
  AskServer();
}

// The post isn't bookmarked yet, so this list won't show it.
void KeepListUI::WritePost() {
  post_editor_->NewPost(source_.channel);
  SlideOutTo(*post_editor_, [this] { ShowNotice(Text::PostIsOnBoard); });
}

// Needs a schedule to add to and a channel that the user manages. The edit and add buttons and the
// move button depend on it.
bool KeepListUI::EditsMaterials() const {
  return source_.kind == KeepSource::kMaterials && source_.schedule && source_.channel &&
         source_.channel->IsManagedByUser();
}

std::optional<PageBars> KeepListUI::GetBars() {
  PageBars bars{title_};
  if (source_.kind == KeepSource::kKept) bars.title = Text::KeptItems;
  if (source_.kind == KeepSource::kMedia) bars.title = Text::MediaLessons;
  if (source_.kind == KeepSource::kMaterials) bars.title = Text::Materials;
  // While selecting, the bar has just the two ways out of it, so nothing else can be begun.
  if (is_selecting_) {
    bars.buttons = {{OptionButton::kCancel, [this] { SetSelecting(false); }, Text::Cancel},
                    {OptionButton::kAction, [this] { AskToRemove(); }, Text::Remove}};
    return bars;
  }
  if (source_.kind == KeepSource::kKept || EditsMaterials()) {
    bars.buttons.push_back({OptionButton::kEdit, [this] { SetSelecting(true); }});
  }
  if (style_ == KeepViewStyle::kBookmarks && MayPost(source_.channel.get())) {
    bars.buttons.push_back({OptionButton::kNew, [this] { WritePost(); }});
  }
  if (EditsMaterials()) {
    bars.buttons.push_back(
        {OptionButton::kNew, [this] {
           ShowMenu({{Text::AddPictureMaterial,
                      [this] { AddMaterials({.several = true, .videos = true}); }},
                     {Text::AddFileMaterial, [this] { AddMaterials({.any_file = true}); }}},
                    Text::AddMaterials);
         }});
  }
  return bars;
}

// The first step back only ends the selecting, and the next one leaves the screen.
void KeepListUI::GoBack() { is_selecting_ ? SetSelecting(false) : SlideBack(); }

// --- Cells ---

CallHandle KeepListUI::RequestPage(bool more) {
  // Counted before the request, so that the reply can show whether it brought anything.
  const size_t count = source_.CountRecords();
  const CallHandle call = source_.RequestPage(more);
  Await(call, [=, this](const Reply& reply) {
    // Only an answer without new records ends the paging: 40 before and 40 after means that there
    // are no more. Without an answer it stays possible to ask again. This is noted even when the
    // screen is hidden by then.
    if (more) has_more_ = !reply.answered() || source_.CountRecords() > count;
    if (!IsVisible()) return;
    RefreshItems();
    // Not after a failure, or an empty window would repeat the failing request at once.
    if (reply.ok()) FillWindow();
  });
  return call;
}

void KeepListUI::FillWindow() {
  const bool has_room = !GetScrollCtrl().bar()->HasRange();
  // Each reply comes back here through RequestPage(), so this is a loop over replies. It ends when
  // the list can be scrolled, when no more is to be had, or after ten pages. The counter only runs
  // while there is room.
  if (has_room && ++pages_without_asking_ <= kMostPagesWithoutAsking) RequestMore();
}

bool KeepListUI::RequestMore() {
  // Without any record there is no first page yet that a further one could follow.
  return has_more_ && source_.CountRecords() > 0 && RequestPage(/*more=*/true);
}

void KeepListUI::FillItems() {
  auto old_cells = std::exchange(cells_, {});
  for (KeptEntry& entry : Arrange(source_.Read(), style_, source_.kind == KeepSource::kMaterials)) {
    // A cell is found again by the address of its record, so it keeps what belongs to it, such as
    // being selected, when the list is rebuilt. An unknown record yields null and gets a new cell;
    // cells whose records are gone vanish with `old_cells`.
    RefPtr<KeptCell>& cell = cells_[entry.record.get()] = std::move(old_cells[entry.record.get()]);
    if (cell) {
      cell->SetEntry(std::move(entry));
    } else {
      cell = MakeRef<KeptCell>(std::move(entry));
    }
    list().items().push_back(cell);
  }
}

int KeepListUI::MeasureItem(ListItem& item) {
  // In the grid a cell is as high as it is wide.
  return IsGrid() ? Require("ItemPanel")->width()
                  : painter_->MeasureCard(static_cast<KeptCell&>(item));
}

void KeepListUI::DrawItem(KeptCell& cell, const ItemPainter& painter) {
  const Rect place = list().GetPlace(cell);
  if (IsGrid()) {
    painter_->DrawSquare(cell, place, /*is_dimmed=*/is_selecting_);
  } else {
    painter_->DrawCard(cell, place);
    CustomListUI::DrawItem(cell, painter);
    if (!is_selecting_) painter.DrawText(time_label_, cell.time_text);  // else the box is there
  }
  // An outgoing entry has no box, because a tap doesn't select it either.
  if (!is_selecting_ || cell.entry().outgoing) return;
  KW_CheckBox* const box = IsGrid() ? grid_box_ : card_box_;
  box->SetChecked(cell.is_selected);
  painter.Draw(box);
}

void KeepListUI::Update(float seconds) {
  CustomListUI::Update(seconds);
  const KW_Control& panel = *Require("BgPanel");
  // Appears once the list is scrolled by more than half the height of the panel.
  up_button_->SetVisible(GetScrollCtrl().bar()->value() > panel.height() / 2);
  for (const RefPtr<ListItem>& item : list().GetItemsInView()) {
    auto& cell = static_cast<KeptCell&>(*item);
    const KeptEntry& entry = cell.entry();
    // Only cells in view advance, and only when the bitmap is loaded and the entry isn't locked.
    if (entry.type() == ContentType::kAnimation && entry.record->bitmap && !entry.is_locked) {
      cell.animation.Advance(*entry.record->bitmap);
    }
    if (entry.type() == ContentType::kVoice && IsPlaying(entry)) AppRequestMotion();
  }
}

void KeepListUI::ScrollToTop() {
  constexpr float kSeconds = 0.2f;
  // The speed follows from the distance, so that a long way also takes 0.2 seconds. The distance
  // counts as one panel height at least, so a short way is over sooner: 100 in a panel of 800 goes
  // at 4000 a second and takes 0.025.
  const int distance = std::max(GetScrollCtrl().bar()->value(), Require("BgPanel")->height());
  GetScrollCtrl().ScrollTo(0, static_cast<float>(distance) / kSeconds);
}

void KeepListUI::OnItemClick(KeptCell& cell, int part) {
  if (is_selecting_) {
    // A tap turns the selection on and off, but an outgoing entry stays unselected.
    cell.is_selected = !cell.is_selected && !cell.entry().outgoing;
    return;
  }
  const Point point = list().pointer();
  const KeptEntry& entry = cell.entry();
  // The channel's name is a way of its own only on cards that show it; this comes before the card
  // itself is asked what was hit.
  if (!IsGrid() && entry.channel && !cell.right_text.empty() &&
      list().GetPlace(cell, *channel_label_).Contains(point)) {
    return taps_.OpenChannel(entry.channel);
  }
  const KeptHit hit =
      IsGrid() ? KeptHit{.tile = &entry} : painter_->HitCard(cell, list().GetPlace(cell), point);
  if (hit.link == kMoreLink) {
    // The card grows, so the cells below it have to be placed again. Nothing is opened.
    cell.Expand();
    return PlaceItems();
  }
  // The tiles of all cells in the order of the list, not just of the tapped one. They point into
  // the cells and hold only as long as the entries there aren't replaced.
  std::vector<const KeptEntry*> shown;
  for (const KeptCell& other : items())
    std::ranges::copy(other.GetTiles(), std::back_inserter(shown));
  taps_.OnTap(cell, hit, shown);
}

// --- Removing, adding and moving ---

void KeepListUI::SetSelecting(bool on) {
  is_selecting_ = on;
  // Cleared on the way in and out, so no selection is carried over into the next time.
  for (KeptCell& cell : items()) cell.is_selected = false;
  UpdateBars();
}

void KeepListUI::AskToRemove() {
  // With nothing selected there is nothing to confirm, and the mode just ends.
  if (std::ranges::none_of(items(), &KeptCell::is_selected)) return SetSelecting(false);
  const bool is_kept = source_.kind == KeepSource::kKept;
  ConfirmLoss(is_kept ? Text::AskDeleteKept : Text::AskDeleteMaterials,
              [this] { RemoveSelected(); });
}

void KeepListUI::RemoveSelected() {
  GameCenter& store = *GetGameCenter();
  // All ids are gathered before the first removal, since a root may stand after its part in the
  // list. With a root and its part selected only the root is removed by a call.
  std::unordered_set<std::string> selected;
  for (const KeptCell& cell : items()) {
    if (cell.is_selected) selected.insert(cell.entry().record->id);
  }
  for (const KeptCell& cell : items()) {
    // In the grid a part can be selected beside its root, which takes it along.
    if (!cell.is_selected || selected.contains(cell.entry().record->root_id)) continue;
    const std::string& id = cell.entry().record->id;
    Await(source_.kind == KeepSource::kKept ? removeKeep(store, id) : removeMaterial(store, id),
          [this](const Reply& reply) {
            ShowNotice(DescribeOutcome(reply, Text::Deleted, Text::NotRemoved));
          });
  }
  SetSelecting(false);
}

void KeepListUI::AddMaterials(PickOptions options) {
  PickFiles(options, [this](const std::vector<PickedFile>& files) {
    const OutboxAddress address = OutboxAddress::OfMaterials(*source_.schedule);
    std::vector<OutboxEntry> entries = MakeEntries(address, MakeDraft(files));
    float last = 0;
    for (const KeptCell& cell : items()) last = std::max(last, GetMaterial(cell).seq);
    for (size_t i = 0; i < entries.size(); ++i) {
      // The first file goes behind the highest number in the list and the others count from 0:
      // after a last number of 7, three files get 8, 0 and 1. In an empty list the first gets 1.
      static_cast<Material&>(*entries[i].record).seq =
          i == 0 ? last + 1 : static_cast<float>(i - 1);
    }
    Await(GetGameCenter()->outbox().Send(address, std::move(entries)), [this](const Reply& reply) {
      if (!reply.ok()) ShowNotice(ExplainUnsent(reply, Text::MaterialNotSent));
    });
    // The entries have been handed to the outbox, so the list is rebuilt and scrolled to its end
    // without waiting for the reply.
    RefreshItems();
    ScrollToEnd();
  });
}

void KeepListUI::MoveMaterial(KeptCell& cell, float order) {
  Material& material = GetMaterial(cell);
  const float old_order = std::exchange(material.seq, order);
  // For an outgoing entry only the number here changes, and no call is made.
  if (cell.entry().outgoing) return;
  // The store keeps the server's order, whether or not this screen is still there.
  sendMaterial(*GetGameCenter(), *source_.schedule, material)
      .Then([moved = RefPtr(&material), old_order, on_failure = DuringVisit([this] {
                                                     ShowNotice(Text::Offline);
                                                     RefreshItems();
                                                   })](const Reply& reply) {
        if (reply.ok()) return;
        // The reference in the handler keeps the material alive, so its old number is put back
        // even after the screen was left. The notice and the refresh happen only during the same
        // visit.
        moved->seq = old_order;
        on_failure();
      });
}

}  // namespace quorli
