/*
 * Shows a channel room's shared pictures as a row of cells that scrolls sideways above the list.
 * Rebuild merges the room's two chat lists into shares_, and FetchMore asks for a further page
 * when the row is scrolled to its end. Drawing, taps and image loading all work out the cell from
 * the strip's offset and one cell width, so they agree on what is where. The layout holds the
 * controls of one cell only, which Draw repeats for each share in view.
 */
#include "app/screens/chat/session/share_strip.h"

#include <algorithm>
#include <functional>
#include <map>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/game_center.h"
#include "app/core/control_group.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/picture_viewer.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

// The newest share when the user closed the strip. It stays closed until there is a newer one.
std::string g_closed_at;

// Groups of the layout: the strip, and what is only drawn in it.
constexpr int kStrip = 2;
// Moved with the strip but not shown by PlaceBar, since Draw paints these controls once per cell.
constexpr int kDrawnInStrip = 3;

}  // namespace

ShareStrip::ShareStrip(ChatSessionUI& screen)
    : SessionPart(screen), strip_(screen, *screen.Require("ShareItemPanel")) {
  strip_.panel().on_after_draw = [this] { Draw(); };
  strip_.on_tap = [this](Point point) {
    // FindCell and GetPlace reckon in the window, while the strip reports a point of its own.
    // ToWindow takes a Rect, hence the one of size 1.
    const Rect place = strip_.ToWindow(Rect::At(point.x, point.y, 1, 1));
    OnStripTap({place.left, place.top});
  };
  screen.OnClick("AddShareButton", [this] {
    screen_.PickFiles({.several = true}, [this](const auto& files) { SendPictures(files); });
  });
  screen.OnClick("SharePanelCloseButton", [this] {
    g_closed_at = shares_.front()->id;
    screen_.FitToPage();
  });
  screen.Handle<Point>(UIEventId::kContextMenuRequested,
                       [this](Point point) { return ShowPictureAt(point); });
  screen.Listen({UIEventId::kSharedChatListChanged, UIEventId::kShareChatAnswered,
                 UIEventId::kChatListChanged, UIEventId::kRemoveChatAnswered},
                [this] { Rebuild(); });
  screen.Listen(UIEventId::kRefreshRequested, [this] { OnOpened(); });
  screen.EachFrame([this](float) { Update(); });
}

// --- The shares ---

bool ShareStrip::IsEnabled() const {
  const RefPtr<ChatSession>& room = screen_.session();
  return room && room->type == SessionType::kChannelRoom && !screen_.IsContentLocked() &&
         GetGameCenter()->share_strip_channels.contains(room->channel_id);
}

// Only equality with the first share's id counts, so any other first share brings the strip back.
// The order of the tests keeps front() off an empty list.
bool ShareStrip::IsShown() const { return !shares_.empty() && shares_.front()->id != g_closed_at; }

void ShareStrip::OnOpened() {
  // FetchMore dereferences the session, which IsEnabled has checked. Rebuild then shows the shares
  // already known without waiting for the answer.
  if (IsEnabled()) FetchMore();
  Rebuild();
}

void ShareStrip::Reset() {
  shares_.clear();
  may_have_more_ = is_fetching_ = false;
}

void ShareStrip::Rebuild() {
  if (!IsEnabled()) return;
  // Sorts by id in falling order, and drops doubles: a chat that is in both lists is kept as it
  // stands in shared_chats, which is read first.
  std::map<std::string, RefPtr<Chat>, std::greater<>> by_id;
  for (const GCArray<Chat>* list :
       {&screen_.session()->shared_chats, &screen_.session()->chat_list}) {
    for (const RefPtr<Chat>& chat : *list) {
      if (chat->shared && !chat->IsHidden() && chat->root_id.empty()) by_id.emplace(chat->id, chat);
    }
  }
  shares_.clear();
  for (const auto& [id, chat] : by_id) shares_.push_back(chat);
  std::vector<Rect> places;
  for (size_t i = 0; i < shares_.size(); ++i) {
    // With cells 80 wide, the third share (i = 2) starts at 160.
    const int left = static_cast<int>(i) * GetCellWidth();
    places.push_back(Rect::At(left, 0, GetCellWidth(), strip_.panel().height()));
  }
  strip_.SetContentWidth(static_cast<int>(shares_.size()) * GetCellWidth());
  strip_.SetCells(std::move(places));
  // The strip may have got its first share or lost its last, which changes the height that
  // PlaceBar takes.
  screen_.FitToPage();
}

void ShareStrip::FetchMore() {
  ChatSession& room = *screen_.session();
  const size_t known = room.shared_chats.size();
  // Must be worked out before may_have_more_ is cleared below. Only while more is expected does
  // the page go on from a known share.
  const Page page{.last_id = may_have_more_ && known > 0 ? room.shared_chats.At(0)->id : ""};
  // Keeps Update from asking again in each frame until the answer is there.
  may_have_more_ = false;
  is_fetching_ = true;
  screen_.Await(getChatList(*GetGameCenter(), room, {.page = page, .options = kSharedChats}),
                [this, known](const Reply&) {
                  is_fetching_ = false;
                  // A full page suggests that there are more. If max_count were 20 and 20 were
                  // known, 40 afterwards would mean going on, and 33 the end.
                  may_have_more_ =
                      screen_.session()->shared_chats.size() >= known + Page().max_count;
                });
}

void ShareStrip::Update() {
  screen_.Require("ShareLoadingPicture")->SetVisible(IsShown() && is_fetching_);
  if (!IsShown()) return;
  if (may_have_more_ && strip_.offset() >= strip_.max_offset()) FetchMore();
  const int width = GetCellWidth();
  // One past the last cell in view. With offset 150, panel width 300 and cells 80 wide, the loop
  // runs from cell 1 to cell 5, as 450 / 80 + 1 is 6.
  const size_t end = (strip_.offset() + strip_.panel().width()) / width + 1;
  for (size_t i = strip_.offset() / width; i < std::min(end, shares_.size()); ++i) {
    // Once a load call returns true, the other cells wait for a later frame.
    if (shares_[i]->sender->LoadAvatar() || shares_[i]->LoadImage()) return;
  }
}

// --- Places and drawing ---

void ShareStrip::PlaceBar(Rect& area) {
  const KW_Control& panel = *screen_.Require("ShareListPanel");
  const int shift = area.top - panel.top();
  const ControlGroup strip(screen_.project(), kStrip);
  strip.MoveBy(0, shift);
  strip.SetVisible(IsShown());
  // These must follow even though they aren't shown, because GetPlace reads their bounds.
  ControlGroup(screen_.project(), kDrawnInStrip).MoveBy(0, shift);
  if (IsShown()) area.top = panel.bottom();
}

int ShareStrip::GetCellWidth() const { return screen_.Require("ShareNameLabel")->width(); }

Rect ShareStrip::GetPlace(size_t cell, const char* control) const {
  // With cells 80 wide and offset 150, cell 3 lies 90 to the right of the first cell's place in
  // the layout.
  const int shift = static_cast<int>(cell) * GetCellWidth() - strip_.offset();
  return screen_.Require(control)->bounds().MovedBy(shift, 0);
}

// Beyond the shares when there is none.
size_t ShareStrip::FindCell(Point point) const {
  if (!IsShown() || !strip_.panel().bounds().Contains(point)) return shares_.size();
  // May also be past the last share, when the point is right of it, so callers compare with
  // shares_.size(). With the panel at 10, offset 150 and cells 80 wide, x = 100 gives cell 3.
  return (point.x - strip_.panel().left() + strip_.offset()) / GetCellWidth();
}

bool ShareStrip::MayRemove(const Chat& chat) const {
  return chat.sender->uid == GetGameCenter()->GetUid() || screen_.IsManagerSignedIn();
}

void ShareStrip::Draw() const {
  auto& name = *screen_.Require<KW_Label>("ShareNameLabel");
  for (size_t i = strip_.offset() / GetCellWidth(); i < shares_.size(); ++i) {
    const Chat& chat = *shares_[i];
    const Rect picture = GetPlace(i, "ShareImagePanel");
    if (picture.left >= strip_.panel().right()) break;
    // The sender's avatar stands in until the picture is loaded. If that is missing too, a plain
    // area is drawn.
    Bitmap* const bitmap = chat.bitmap ? chat.bitmap : chat.sender->avatar;
    DrawRoundImage(picture, 0, bitmap, bitmap ? look::kWhite : look::kRowLine, kCardCorner);
    // One label serves all cells, so its caption is set just before each drawing.
    name.SetCaption(chat.sender->name);
    DrawIn(name, GetPlace(i, "ShareNameLabel"));
    if (MayRemove(chat))
      DrawIn(*screen_.Require("ShareCloseButton"), GetPlace(i, "ShareCloseButton"));
  }
  strip_.DrawChosen();
}

// --- What the user does ---

void ShareStrip::OnStripTap(Point point) {
  const size_t cell = FindCell(point);
  if (cell >= shares_.size()) return;
  const Chat& chat = *shares_[cell];
  // Tested first, as the button lies within the cell. It reacts only for those for whom Draw shows
  // it.
  if (MayRemove(chat) && GetPlace(cell, "ShareCloseButton").Contains(point)) {
    shareChat(*GetGameCenter(), *screen_.channel(), chat, false);
  } else {
    screen_.ShowChat(chat.id, /*jump=*/false);
  }
}

bool ShareStrip::ShowPictureAt(Point point) {
  const size_t cell = FindCell(point);
  if (cell >= shares_.size() || !shares_[cell]->bitmap) return false;
  const Chat& chat = *shares_[cell];
  screen_.FindPart<PictureViewer>()->ShowFile(chat.bitmap->path(), chat.sender->name);
  return true;
}

void ShareStrip::SendPictures(const std::vector<PickedFile>& files) {
  const OutboxAddress address = OutboxAddress::Of(*screen_.session());
  std::vector<OutboxEntry> entries = MakeEntries(address, MakeDraft(files));
  // Set before Send, to which the entries are moved.
  static_cast<Chat&>(*entries.front().record).shared = true;
  GetGameCenter()->outbox().Send(address, std::move(entries));
}

void ShareStrip::AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) {
  const RefPtr<Chat> chat = hit.item->record.chat;
  // IsEnabled comes first, so the chat is looked at only in a channel room.
  if (!IsEnabled() || chat->type != ContentType::kPicture || chat->shared || !MayRemove(*chat))
    return;
  actions[ClipboardMenuUI::kShare] = [this, chat] {
    shareChat(*GetGameCenter(), *screen_.channel(), *chat, true);
  };
}

}  // namespace quorli
