/*
 * Shows the chat of one live room as a scrolling stack of bubbles and passes likes on to
 * LiveLikes. Showing the screen or a room event leads to AddNewChats, which adds lines, lays out
 * the area and leaves the painting to DrawChat. One HTML viewer serves all lines: each lends it
 * its own document for measuring and drawing. The room is held outside the screen, so it can be
 * set before the screen exists.
 */
#include "app/screens/live_overlay/live_chat_ui.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "app/screens/live_overlay/live_likes.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/live_overlay.h"

namespace quorli {
namespace {

constexpr Color kBubble{0.2f, 0.2f, 0.2f, 0.65f};

LiveChatUI* instance = nullptr;

RefPtr<ChatSession>& ShownSession() {
  static RefPtr<ChatSession> session;
  return session;
}

}  // namespace

LiveChatUI::LiveChatUI() { instance = this; }

LiveChatUI::~LiveChatUI() {
  // A newer screen may have taken the place already, and must keep it.
  if (instance == this) instance = nullptr;
}

LiveChatUI* LiveChatUI::Get() { return instance; }

void LiveChatUI::SetSession(RefPtr<ChatSession> session) { ShownSession() = std::move(session); }

void LiveChatUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  area_ = Require("ChatPanel");
  text_ = Require<KW_HTMLViewer>("ChatHTML");
  arrow_ = Require<KW_Button>("ArrowButton");
  arrow_->on_click = [this] { LayoutChatArea(); };
  likes_ = std::make_unique<LiveLikes>(*this);
  likes_->on_notice = [this](const std::string& text) { AddNotice(text); };
  likes_->find_room = [] { return ShownSession() ? ShownSession()->id : ""; };
  likes_->on_like = [this](int32_t emoji_id) {
    if (!ShownSession()) return;
    GetGameCenter()->SendLikeEmoji(ShownSession()->id, emoji_id);
    likes_->PlayLikeEffect(emoji_id);  // the chat server tells only the others
  };

  bar_.SetOrientation(KW_Scrollbar::Orientation::kVertical);
  area_->on_after_draw = [this] { DrawChat(); };
  area_->on_mouse_down = [this](MouseButton, int x, int y) {
    likes_->HideList();
    GetScrollCtrl().TouchDown(x, y);
    return true;
  };
  area_->on_mouse_move = [this](int x, int y) {
    GetScrollCtrl().TouchMove(x, y);
    // Claims the move only while the chat is being dragged.
    return GetScrollCtrl().IsPressed();
  };
  area_->on_mouse_up = [this](MouseButton, int x, int y) { GetScrollCtrl().TouchUp(x, y); };
}

void LiveChatUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  likes_->HideList();
  // SetUp reads the sizes of controls, so it waits for the first resize; the flag keeps later ones
  // from running it again.
  if (!std::exchange(is_laid_out_, true)) likes_->SetUp();
  LayoutChatArea();
}

void LiveChatUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  likes_->HideList();
  // Each showing starts afresh. With the last id cleared, AddNewChats builds the lines again from
  // the room's chats, while earlier notices are gone.
  lines_.clear();
  last_chat_id_.clear();
  content_height_ = 0;
  LayoutChatArea();
  AddNewChats();
}

bool LiveChatUI::OnEvent(const UIEvent& event) {
  if (event.id != UIEventId::kLiveRoomUpdated) return CustomUI::OnEvent(event);
  // Events of other rooms end here without effect.
  if (*event.Data<RefPtr<ChatSession>>() != ShownSession()) return true;
  // The value is either the mark for a new chat or the id of a liked emoji.
  event.value == kNewLiveChat ? AddNewChats()
                              : likes_->PlayLikeEffect(static_cast<int32_t>(event.value));
  return true;
}

// --- The chat ---

void LiveChatUI::ShowChat(bool show) {
  area_->SetVisible(show);
  arrow_->SetVisible(show);
  Require("BarPanel")->SetVisible(!show);
}

void LiveChatUI::AddNotice(const std::string& text) { AddLine(text); }

void LiveChatUI::AddNewChats() {
  if (!ShownSession()) return;
  for (const RefPtr<Chat>& chat : ShownSession()->chat_list) {
    const bool is_text = chat->type == ContentType::kText || chat->type == ContentType::kSticker;
    // Ids are compared as text and must rise along the list, or a later chat with a smaller id is
    // passed over. Skipped chats don't move last_chat_id_.
    if (chat->id <= last_chat_id_ || chat->IsHidden() || chat->text.empty() || !is_text) continue;
    const bool is_own = chat->sender->uid == GetGameCenter()->GetUid();
    AddLine(
        GetText(is_own ? Text::OwnLiveName : Text::OtherLiveName, EscapeHtml(chat->sender->name)) +
        chat->text);
    last_chat_id_ = chat->id;
  }
}

// The view follows the newest line unless the user has scrolled away from it.
void LiveChatUI::AddLine(const std::string& markup) {
  constexpr int kMostLines = 10;
  // Must be read before LayoutChatArea raises the maximum: at 100 of 100, a line that adds 30
  // makes it 100 of 130, which would look scrolled away.
  const bool follows = bar_.value() >= bar_.max();
  ChatLine& line = lines_.emplace_back();
  {
    // The text stays in the line's document, so DrawChat needn't set it again.
    const KW_HTMLViewer::Loan loan(*text_, line.document);
    text_->SetText(markup, kMostLines);
    line.bubble = Rect::At(0, content_height_, text_->content_width(), text_->content_height());
  }
  content_height_ = line.bubble.bottom + text_->line_spacing();
  LayoutChatArea();
  if (follows) bar_.SetValue(bar_.max());
}

// It grows upwards from the like button, and the arrow above it folds it away.
void LiveChatUI::LayoutChatArea() {
  const int bottom = Require("EmojiPanel")->top();
  // With the like button at 600, the panel's top at 0 and an arrow 40 high, the room is 560.
  // Content of 300 fills 300 to 600; content of 800 is cut to 560 and scrolls from 0 to 240.
  const int room = bottom - Require("BgPanel")->top() - arrow_->height();
  const int height = arrow_->down() ? 0 : std::min(content_height_, room);
  area_->SetBounds({text_->left(), bottom - height, text_->right(), bottom});
  arrow_->SetTop(area_->top() - arrow_->height());
  if (arrow_->down()) return;
  bar_.SetRange(0, content_height_ - height);
  GetScrollCtrl().Attach(&bar_, UI_ScrollCtrl::Motion::kKeep);
}

void LiveChatUI::DrawChat() {
  const int top = bar_.value();
  // Bubbles are stacked downwards, so their bottoms rise and a binary search finds the first in
  // view. Scrolled to 40, a bubble from 0 to 40 is left out.
  auto line = std::ranges::partition_point(
      lines_, [&](const ChatLine& l) { return l.bubble.bottom <= top; });
  for (; line != lines_.end() && line->bubble.top < top + area_->height(); ++line) {
    const Rect place = line->bubble.MovedBy(area_->left(), area_->top() - top);
    FillRoundRect(place, 0, kBubble, kCardCorner);
    const KW_HTMLViewer::Loan loan(*text_, line->document);
    // The right edge is the area's, not the bubble's: LayoutChatArea reads the viewer's left and
    // right back as the area's width.
    text_->SetBounds({place.left, place.top, area_->right(), place.bottom});
    text_->Draw();
  }
}

}  // namespace quorli
