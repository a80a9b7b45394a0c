/*
 * Keeps the message that is being read in place while rows come, go and change height. Refresh,
 * Append, LayOut, Resize and LoadPictures take one course: GetAnchor notes what is in view, the
 * rows change, and Place gives them positions and chooses where to scroll. The anchor has to be
 * taken before the change, and changed rows measured before Place. Add and AddOutgoing turn
 * records into rows or parts of rows, taking known items back from reusable_. MoveTo sets the
 * flags that tell where the list is heading, and Update clears them as the scroll ends or the user
 * takes over.
 */
#include "app/screens/chat/messages/message_list.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <limits>
#include <tuple>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/list/item_painter.h"
#include "app/core/redraw.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/motion/scroll_ctrl.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

// A scroll to this position goes on to the end, however much the list grows meanwhile.
constexpr int kBeyondEnd = std::numeric_limits<int>::max() / 2;

// Stops from here on number the entries of FindThingsToPress: entry 2 is part kFirstStop + 2, and
// GetHitByKey subtracts the offset again. Both sides therefore have to build the same list.
constexpr int kFirstStop = kFirstOwnPart;

bool IsAuthor(MessagePart part) {
  return part == MessagePart::kPhoto || part == MessagePart::kName;
}

bool IsContent(MessagePart part) {
  using enum MessagePart;
  return part == kText || part == kPicture || part == kSticker || part == kVoice ||
         part == kSendState;
}

// A press on a text alone only uncovers what is reported, or offers what is locked.
bool DoesAnything(const MessageHit& hit) {
  using enum MessagePart;
  if (hit.part == kNone || hit.part == kBubble) return false;
  const MessageItem& item = *hit.item;
  return hit.part != kText || !hit.link.empty() || hit.picture || item.is_locked ||
         item.record.IsReported();
}

// Each once: a link may be broken over lines.
std::vector<MessageArea> FindThingsToPress(const std::vector<MessageArea>& areas) {
  // Keeps the order of the areas, and the first piece stands for the rest: a second area with
  // equal part, link and picture is skipped, also when the same link comes again further down.
  std::vector<MessageArea> things;
  for (const MessageArea& area : areas) {
    const bool is_known = std::ranges::any_of(things, [&](const MessageArea& thing) {
      return thing.hit.part == area.hit.part && thing.hit.link == area.hit.link &&
             thing.hit.picture == area.hit.picture;
    });
    if (!area.place.IsEmpty() && !is_known && DoesAnything(area.hit)) things.push_back(area);
  }
  return things;
}

const MessageArea* FindContent(const std::vector<MessageArea>& areas) {
  const auto found = std::ranges::find_if(areas, [](const MessageArea& area) {
    return !area.place.IsEmpty() && IsContent(area.hit.part);
  });
  return found == areas.end() ? nullptr : &*found;
}

// Where the menu of the whole message opens: a picture has one of its own when there are several.
const MessageArea* FindMenuPlace(const std::vector<MessageArea>& areas) {
  const MessageArea* const content = FindContent(areas);
  if (!content || content->hit.part != MessagePart::kPicture) return content;
  const auto mark = std::ranges::find_if(areas, [](const MessageArea& area) {
    return !area.place.IsEmpty() && area.hit.part == MessagePart::kMenuMark;
  });
  return mark == areas.end() ? content : &*mark;
}

}  // namespace

// A row is as wide as the list, so the panel serves as the template of a row as well.
MessageList::MessageList(KW_Project& project, UI_ScrollCtrl& scroll,
                         std::unique_ptr<MessagePainter> painter)
    : panel_(*project.Find("ItemPanel")),
      bar_(*project.Find<KW_Scrollbar>("ScrollBar")),
      scroll_(scroll),
      list_({.panel = &panel_, .item = &panel_, .bar = &bar_}, scroll),
      painter_(std::move(painter)) {
  list_.draw_item = [this](ListItem& item, const ItemPainter& painter) {
    auto& row = static_cast<MessageItem&>(item);
    const bool is_marked = marked_.item.get() == &item;
    // A mark on the whole message looks like a press. A mark on one picture leaves the row as it
    // is, and a frame is drawn over that picture afterwards.
    const bool is_pressed = painter.pressed_part() != kNoPart || (is_marked && !marked_.picture);
    painter_->Draw(row, list_.GetPlace(item), is_pressed);
    if (!is_marked || !marked_.picture) return;
    for (const MessageArea& area : GetAreas(row)) {
      if (area.hit.picture == marked_.picture) DrawFocusFrame(area.place);
    }
  };
  list_.EnterAtEnd();
  list_.get_stops = [this](ListItem& item) { return GetStops(static_cast<MessageItem&>(item)); };
  list_.on_tap = [this](ListItem& item, int part) {
    if (!on_tap) return;
    on_tap(IsTappedByKey() ? GetHitByKey(static_cast<MessageItem&>(item), part)
                           : HitTest(list_.pointer()));
  };
}

// --- Keys ---

// The author, the message as a whole, and all that can be pressed on it.
std::vector<ItemList::Stop> MessageList::GetStops(MessageItem& row) const {
  const std::vector<MessageArea> areas = GetAreas(row);
  const std::vector<MessageArea> things = FindThingsToPress(areas);
  std::vector<ItemList::Stop> stops;
  for (size_t i = 0; i < things.size(); ++i) {
    stops.push_back({kFirstStop + static_cast<int>(i), things[i].place, things[i].place});
  }
  const MessageArea* const menu = FindMenuPlace(areas);
  const Rect frame = list_.GetPlace(row);
  // Inserting behind the author's stops works as long as the painter lists the author's areas
  // first. With photo, name and link, authors is 2 and the order becomes photo, name, message,
  // link.
  const auto authors =
      std::ranges::count_if(things, [](const auto& thing) { return IsAuthor(thing.hit.part); });
  stops.insert(stops.begin() + authors, {kWholeItem, frame, menu ? menu->place : frame});
  return stops;
}

// As a whole, a message opens what it shows, or its menu when there is nothing to open.
MessageHit MessageList::GetHitByKey(MessageItem& row, int part) const {
  const std::vector<MessageArea> things = FindThingsToPress(GetAreas(row));
  const size_t index = part - kFirstStop;
  if (part != kWholeItem && index < things.size()) return things[index].hit;
  if (const MessageArea* const content = FindContent(things)) return content->hit;
  return {RefPtr(&row), row.record.post ? MessagePart::kMore : MessagePart::kMenuMark};
}

// --- Filling ---

void MessageList::Clear() {
  list_.Clear();
  // Both containers hold plain pointers to rows, so they are emptied together with the list.
  rows_by_id_.clear();
  rows_with_unsent_parts_.clear();
  is_going_to_end_ = is_going_to_looked_up_ = false;
  looked_up_ = nullptr;
  news_ = nullptr;
}

void MessageList::Refresh() {
  list_.KeepAim();
  const Anchor anchor = GetAnchor();
  for (MessageItem& row : items()) {
    // Keyed by the address of the record's data, so Add finds the old item when the store still
    // holds the same data. The references also keep the items alive while the list is cleared.
    reusable_.emplace(row.record.get(), &row);
    // Parts leave their rows, since Add attaches them anew. A row that is used again would
    // otherwise show them twice.
    for (const auto& part : std::exchange(row.parts, {}))
      reusable_.emplace(part->record.get(), part);
  }
  list_.items().clear();
  rows_by_id_.clear();
  rows_with_unsent_parts_.clear();
  first_changed_ = 0;
  FillItems();
  reusable_ = {};
  for (MessageItem& row : items()) Measure(row);
  Place(0, anchor, Motion::kScroll);
}

void MessageList::Append(const std::function<void()>& add) {
  list_.KeepAim();
  const Anchor anchor = GetAnchor();
  // Raises changes_ before anything is measured: new rows get the new number, and LoadPictures
  // measures the older ones again once they come into view. In the other order, the new rows would
  // be measured twice.
  LayOutInView();
  // Starts behind the last row; DropOutgoing and Add lower it. Of 50 rows with 2 unsent at the
  // end, dropping leaves 48, and a new part in row 45 lowers it to 45, where measuring and placing
  // then begin.
  first_changed_ = list_.items().size();
  DropOutgoing();
  add();
  reusable_ = {};
  for (MessageItem& row : items() | std::views::drop(first_changed_)) Measure(row);
  Place(first_changed_, anchor, Motion::kScroll);
}

void MessageList::DropOutgoing() {
  // Comes before the unsent rows are dropped, because such a row may have unsent parts itself, and
  // GetIndex has no end when the row isn't in the list.
  for (MessageItem* row : std::exchange(rows_with_unsent_parts_, {})) {
    std::erase_if(row->parts, [this](const RefPtr<MessageItem>& part) {
      return part->outgoing && reusable_.emplace(part->record.get(), part).second;
    });
    MarkChanged(*row);
  }
  std::vector<RefPtr<ListItem>>& rows = list_.items();
  while (!rows.empty() && Cast(rows.back()).outgoing) {
    MessageItem& row = Cast(rows.back());
    reusable_.emplace(row.record.get(), &row);
    rows.pop_back();
  }
  first_changed_ = std::min(first_changed_, rows.size());
}

// Changed rows are nearly always the last ones.
size_t MessageList::GetIndex(const MessageItem& row) const {
  size_t index = list_.items().size() - 1;
  while (list_.items()[index] != &row) --index;
  return index;
}

void MessageList::MarkChanged(const MessageItem& row) {
  if (first_changed_ > 0) first_changed_ = std::min(first_changed_, GetIndex(row));
}

RefPtr<MessageItem> MessageList::MakeItem(const MessageRecord& record,
                                          RefPtr<OutgoingMessage> outgoing) {
  return MakeRef<MessageItem>(record, std::move(outgoing));
}

// Nobody can write inside somebody else's message, and there is room for one preview. What isn't
// shown inside stands by itself: nobody forwards it unseen.
bool MessageList::IsShownInside(const MessageItem& part, const MessageItem& root) const {
  const bool is_preview = part.record->type == ContentType::kCaption;
  const bool fits = is_preview ? !root.GetLinkPreview() : part.IsFurtherPicture();
  return fits && (part.record.post || part.record.author().uid == root.record.author().uid);
}

// A part isn't shown while its root is unknown.
void MessageList::Add(const MessageRecord& record, const RefPtr<OutgoingMessage>& outgoing) {
  // A hidden record is listed only when its chat tells of the removal. Such a chat gets a new item
  // even if one is known, so nothing measured for the old one carries over.
  const bool is_removed = record.chat && record.chat->TellsOfRemoval();
  if (record.IsHidden() && !is_removed) return;
  const auto known = reusable_.find(record.get());
  const RefPtr<MessageItem> item =
      known != reusable_.end() && !is_removed ? known->second : MakeItem(record, outgoing);
  item->is_locked = !outgoing && IsLocked(record);
  // A reused item may still point to an edit that has left the outbox. AddOutgoing runs later and
  // sets this again when there is one.
  item->unsent_change = nullptr;
  const bool is_part = !record->root_id.empty() || (outgoing && outgoing->root);
  // Looks among the rows added so far, so a root has to be added before its parts.
  MessageItem* row = is_part ? FindRoot(*item) : nullptr;
  if (is_part && !row) return;
  if (row && IsShownInside(*item, *row)) {
    item->is_root_reported = row->record.IsReported();
    row->parts.push_back(item);
    if (outgoing) rows_with_unsent_parts_.push_back(row);
    MarkChanged(*row);
  } else {
    row = item.get();
    // Called before the row joins the list, so that back() is still the row before it.
    OnRowAdded(*row, IsEmpty() ? nullptr : &Cast(list_.items().back()));
    list_.items().push_back(item);
  }
  // A part's id leads to the row it stands in, so a message that names this part as its root finds
  // the same row. Unsent messages get no entry.
  if (!outgoing) rows_by_id_[record->id] = row;
}

// An edit marks the stored post, which then shows the new text. A first picture is shown as a part
// until the stored post has it.
void MessageList::AddOutgoing(const OutboxAddress& address) {
  for (const RefPtr<OutgoingMessage>& outgoing : GetGameCenter()->outbox().GetMessages(address)) {
    if (auto* const chat = dynamic_cast<Chat*>(outgoing->record.get())) {
      Add(RefPtr(chat), outgoing);
    } else if (auto* const post = dynamic_cast<Post*>(outgoing->record.get())) {
      MessageItem* const edited = Find(post->id);
      if (edited && !edited->unsent_change) edited->unsent_change = outgoing;
      // Find leads from a part to its row too, so the ids are compared to make sure that the edit
      // is of the row itself.
      const bool adds_picture = edited && edited->record->id == post->id && !edited->HasPicture() &&
                                !post->image_path.empty();
      if (adds_picture) edited->parts.push_back(MakeItem(RefPtr(post), outgoing));
      // An edit of a post that isn't listed gets a row just when it has failed; a post without an
      // id is new.
      if (!edited && (post->id.empty() || outgoing->HasFailed())) Add(RefPtr(post), outgoing);
    }
  }
}

MessageItem* MessageList::FindRoot(const MessageItem& part) const {
  if (!part.record->root_id.empty()) return Find(part.record->root_id);
  for (MessageItem& row : items() | std::views::reverse) {
    if (row.outgoing == part.outgoing->root) return &row;
  }
  return nullptr;
}

// --- Finding ---

MessageItem* MessageList::Find(const std::string& id) const {
  const auto found = rows_by_id_.find(id);
  return found == rows_by_id_.end() ? nullptr : found->second;
}

// Above its bubble a row is empty.
const MessageItem* MessageList::GetLastInView() const {
  const MessageItem* last = nullptr;
  // Goes up from the bottom and stops at the first text that ends in view. With the bottom at 600,
  // a text from 500 to 650 is noted, but one above it that ends at 480 replaces it. Without that
  // one, the cut text remains the answer.
  for (const MessageItem& row : GetItemsInView() | std::views::reverse) {
    const int top = list_.GetPlace(row).top;
    if (row.outgoing || top + row.shape.bubble.top >= panel_.bottom()) continue;
    last = &row;
    if (top + row.shape.text.bottom <= panel_.bottom()) break;
  }
  return last;
}

bool MessageList::IsReadable(const MessageItem& row) const {
  const auto& [bubble, quote, text, pictures] = row.shape;
  const Rect& words = text.height() > 0 ? text : pictures.height() > 0 ? pictures : bubble;
  const int top = list_.GetPlace(row).top + words.top;
  // In a view 600 high, a text of 900 needs its first 300 in view, and one of 200 needs all 200.
  const int beginning = std::min(words.height(), panel_.height() / 2);
  return top >= panel_.top() && top + beginning <= panel_.bottom();
}

bool MessageList::IsReadOnFrom(const std::string& id) const {
  const auto in_view = list_.GetItemsInView();
  const auto begins_above = [this](const RefPtr<ListItem>& row) {
    return list_.GetPlace(*row).top + Cast(row).shape.text.top < panel_.top();
  };
  const auto first_whole = std::ranges::find_if_not(in_view, begins_above);
  // The rows in view are a stretch of the list's own array, so the difference of the pointers is
  // the index of the first. If that is 12 and its text begins above the view, but the next one's
  // inside, above is 13 and the loop goes from row 12 upwards.
  const size_t above = (in_view.data() - list_.items().data()) + (first_whole - in_view.begin());
  for (const MessageItem& row : items() | std::views::take(above) | std::views::reverse) {
    // The nearest message by others decides. Ids are compared as text, so they have to sort in the
    // order of the messages.
    if (!row.is_own) return row.record->id <= id;
  }
  return true;
}

MessageHit MessageList::HitTest(Point point) const {
  const RefPtr<ListItem> item = list_.HitTest(point).item;
  return item ? painter_->HitTest(Cast(item), list_.GetPlace(*item), point) : MessageHit{};
}

// --- Placing ---

MessageList::Anchor MessageList::GetAnchor() const {
  const bool follows_end = IsAtEnd() ? FollowsOthers() : FollowsEnd();
  Anchor anchor{
      .position = bar_.value(), .follows_end = follows_end, .has_seen_news = HasSeenNews()};
  for (const RefPtr<ListItem>& row : list_.GetItemsInView()) {
    // The top of the text counts, not that of the row, so the words stay put when something above
    // them in the row grows. With y 1200, text top 30 and the bar at 1000, the distance is 230.
    anchor.rows.emplace_back(row, row->y + Cast(row).shape.text.top - bar_.value());
  }
  const RefPtr<ListItem> chosen = panel_.focused() ? list_.FindChosen() : nullptr;
  // Greater puts true before false, and a stable sort leaves equals from top to bottom. Texts at
  // -80, 120 and 400, with nothing chosen or looked up, come out as 120, 400, -80.
  std::ranges::stable_sort(anchor.rows, std::greater(), [&](const auto& row) {
    const bool begins_here = row.second >= 0;
    const bool is_text = Cast(row.first).shape.text.height() > 0;
    return std::tuple(row.first == chosen, begins_here, row.first == looked_up_, is_text);
  });
  return anchor;
}

void MessageList::Measure(MessageItem& row) {
  painter_->Measure(row);
  row.measured_with = {changes_, row.GetPictureSizes()};
}

void MessageList::LayOut() {
  const Anchor anchor = GetAnchor();
  for (MessageItem& row : items()) Measure(row);
  Place(0, anchor, Motion::kJump);
}

void MessageList::Expand(MessageItem& row) {
  row.is_expanded = true;
  Measure(row);
  // Goes without an anchor: the rows above keep their places and the scroll position stays, so the
  // top of the row doesn't move.
  list_.PlaceFrom(GetIndex(row));
}

void MessageList::Resize(const std::function<void()>& resize) {
  list_.KeepAim();
  const Anchor anchor = GetAnchor();
  resize();
  Place(list_.items().size(), anchor, Motion::kJump);
}

void MessageList::Place(size_t first, const Anchor& anchor, Motion motion_to_end) {
  list_.PlaceFrom(first);
  const std::optional<int> start = seeks_start_ ? GetStartPosition() : std::nullopt;
  const MessageItem* const unseen = is_sent_to_end_ ? nullptr : GetFirstUnseen();
  // The branches go by rank: the start, then a message that the list is scrolling to, then news or
  // the end, and last the place where the reader was.
  if (start) {
    MoveTo(*start, Motion::kJump);
    // When everything new is in view, the list follows the conversation from here on.
    seeks_start_ = SeeksStartOn();
  } else if (is_going_to_looked_up_ && IsListed(*looked_up_)) {
    Restore(anchor);
    MoveTo(GetPositionFor(*looked_up_), Motion::kScroll);
  } else if (anchor.rows.empty() || anchor.follows_end || (anchor.has_seen_news && unseen)) {
    const int news_position = unseen ? GetPositionForNews(*unseen) : bar_.max();
    // With max 5000, news at 4700 stops the list there, while news at 5100 lets it go to the end.
    const bool stops = news_position < bar_.max();
    news_ = RefPtr(stops ? unseen : nullptr);
    // Counted from the target, not from the bar, which may still have to scroll there. HasSeenNews
    // compares it later.
    news_distance_ = stops ? unseen->y + unseen->shape.text.top - news_position : 0;
    const Motion motion = is_going_to_end_ ? Motion::kScroll : motion_to_end;
    MoveTo(stops ? news_position : kBeyondEnd, anchor.rows.empty() ? Motion::kJump : motion);
  } else {
    Restore(anchor);
  }
  placed_at_ = bar_.value();
}

// From the first one on. Photos on their way stand below them, and may fill the view: then what was
// said before the news stays above them.
int MessageList::GetPositionForNews(const MessageItem& first) const {
  int position = first.y;
  for (const MessageItem& row : items() | std::views::reverse) {
    if (!row.outgoing) break;
    // With a view of 400, news at 5000 and the uppermost unsent row at 5050, the position is 4950,
    // so that row begins 100 below the top. Each pass replaces the last, so the uppermost one
    // decides.
    position = std::min(first.y, row.y - panel_.height() / 4);
  }
  return std::max(position, bar_.min());
}

// Searches by y, so the rows must have been placed. An item that has left the list keeps an old y,
// and the row found there is a different one.
bool MessageList::IsListed(const ListItem& row) const {
  const auto found =
      std::ranges::lower_bound(list_.items(), row.y, {}, [](const auto& item) { return item->y; });
  return found != list_.items().end() && *found == &row;
}

void MessageList::Restore(const Anchor& anchor) {
  for (const auto& [row, distance] : anchor.rows) {
    if (!IsListed(*row)) continue;
    // Undoes the sum in GetAnchor: a text that had distance 230 and now begins at 1530 gives 1300.
    const int position = row->y + Cast(row).shape.text.top - distance;
    if (position == anchor.position) return;
    bar_.SetValue(position);
    // A turn of the wheel goes on as far as it would have.
    if (HasScrollTarget()) scroll_.ScrollBy(position - anchor.position);
    return;
  }
}

// --- Every frame ---

void MessageList::Update(float seconds) {
  list_.Update(seconds);
  const bool has_stopped = scroll_.IsPressed() || !scroll_.IsMoving();
  if (has_stopped) is_going_to_end_ = is_sent_to_end_ = false;
  is_going_to_looked_up_ &= !has_stopped && !scroll_.IsMovedByUser();
  if (scroll_.IsPressed()) {
    // A press within the tap slop only holds the list up; one that drags further cancels the way
    // to the end.
    goes_on_to_end_ &= scroll_.travelled() <= TapSlop();
  } else if (std::exchange(goes_on_to_end_, false)) {
    MoveTo(kBeyondEnd, Motion::kScroll);
  }
  // The bar has left placed_at_ without a scroll to the end, so the user has moved on and the
  // start is no longer sought.
  if (!is_going_to_end_ && bar_.value() != placed_at_) seeks_start_ = false;
  placed_at_ = bar_.value();
  // Under a finger that may be about to let go, no message grows.
  if (!scroll_.IsPressed() || scroll_.travelled() > TapSlop()) LoadPictures();
  Animate();
}

// One download at a time, for the rows in view from the newest on.
void MessageList::LoadPictures() {
  const Anchor anchor = GetAnchor();
  const MessageItem* first_resized = nullptr;
  for (MessageItem& row : GetItemsInView() | std::views::reverse) {
    const int height = row.height;
    const bool is_loading = row.LoadPicture();
    if (row.measured_with != std::pair(changes_, row.GetPictureSizes())) Measure(row);
    // Going upwards, the last one noted is the uppermost, and Place starts from there.
    if (row.height != height) first_resized = &row;
    if (is_loading) break;
  }
  if (!first_resized) return;
  list_.KeepAim();
  Place(GetIndex(*first_resized), anchor, Motion::kJump);
}

void MessageList::Animate() {
  const auto in_view = list_.GetItemsInView();
  for (const RefPtr<ListItem>& item : animated_) {
    if (std::ranges::find(in_view, item) == in_view.end()) Cast(item).ReleaseAnimation();
  }
  animated_.assign(in_view.begin(), in_view.end());
  for (const RefPtr<ListItem>& item : animated_) {
    MessageItem& row = Cast(item);
    row.Animate();
    if (row.IsVoice() && row.IsPlaying()) AppRequestMotion();
  }
}

// --- Moving ---

bool MessageList::IsAtTop() const { return bar_.value() <= bar_.min(); }
bool MessageList::IsAtEnd() const { return bar_.value() >= bar_.max() && EndsAtNewest(); }
bool MessageList::IsAtGap() const { return bar_.value() >= bar_.max() && !EndsAtNewest(); }
bool MessageList::IsNearTop() const { return bar_.value() < bar_.min() + panel_.height(); }
bool MessageList::IsNearEnd() const { return bar_.value() > bar_.max() - panel_.height(); }

bool MessageList::IsScrolling() const {
  return scroll_.IsMoving() || (scroll_.IsPressed() && scroll_.travelled() > TapSlop());
}

bool MessageList::IsAtRest() const { return !IsScrolling() && !scroll_.IsMovedByUser(); }

bool MessageList::HasSeenNews() const {
  if (!news_ || !EndsAtNewest() || !IsListed(*news_)) return false;
  // An equal distance means that neither the user nor a change has moved the text since the list
  // stopped for it.
  return news_->y + news_->shape.text.top - bar_.value() == news_distance_ && !GetFirstUnseen();
}

bool MessageList::IsOnItsWay() const {
  const bool is_passing = is_sent_to_end_ || !IsNearEnd();
  return (is_going_to_end_ && is_passing) || is_going_to_looked_up_;
}

void MessageList::ShowEnd(Motion motion) {
  seeks_start_ = false;
  looked_up_ = nullptr;
  is_going_to_looked_up_ = false;
  MoveTo(kBeyondEnd, motion);
  // Read after MoveTo, which sets is_going_to_end_ just when a scroll has begun; after a jump it
  // is false.
  is_sent_to_end_ = is_going_to_end_;
}

void MessageList::Show(MessageItem& item, Motion motion) {
  seeks_start_ = false;
  list_.BeginAt(RefPtr<ListItem>(&item));
  looked_up_ = RefPtr(&item);
  MoveTo(GetPositionFor(item), motion);
  is_going_to_looked_up_ = HasScrollTarget();
}

int MessageList::GetPositionFor(const MessageItem& row) const {
  // A row of 100 at 1000 in a view of 500 gives 800, which leaves 200 above and below it. MoveTo
  // brings the value into range.
  return row.y + (row.height - panel_.height()) / 2;
}

void MessageList::MoveTo(int value, Motion motion) {
  constexpr float kLongestScroll = 0.2f;  // seconds
  const int reached = std::clamp(value, bar_.min(), bar_.max());
  if (value != kBeyondEnd) value = reached;
  const int distance = std::abs(reached - bar_.value());
  // With a view of 600, a distance of 1000 gives 5000 a second and one of 60 gives 3000, so short
  // ways take less than the longest time.
  const float speed = static_cast<float>(std::max(distance, panel_.height())) / kLongestScroll;
  const bool scrolls = motion == Motion::kScroll && distance > 0 && !scroll_.IsPressed();
  is_going_to_end_ = scrolls && value == kBeyondEnd;
  if (scrolls) return scroll_.ScrollTo(value, speed);
  if (scroll_.IsPressed() && motion == Motion::kScroll) {
    // Nothing scrolls under a finger. A wish for the end waits until Update sees the press over;
    // another target is dropped.
    goes_on_to_end_ = value == kBeyondEnd;
    return;
  }
  bar_.SetValue(value);
  // A scroll that is under way would pull the list back to its old target. A fling goes on.
  if (HasScrollTarget()) scroll_.ScrollTo(value, speed);
}

bool MessageList::HasScrollTarget() const {
  // A movement with speed 0 is taken to have a target; one with a speed is a fling.
  return scroll_.IsMoving() && !scroll_.IsPressed() && scroll_.speed() == 0;
}

}  // namespace quorli
