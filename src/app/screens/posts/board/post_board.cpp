#include "app/screens/posts/board/post_board.h"

#include <algorithm>

#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/message_menu.h"
#include "app/screens/posts/editor/post_publishing.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/look.h"
#include "texts/posts.h"

namespace quorli {

namespace {

std::string FindLastNotification() {
  std::string last;
  for (const auto& known : GetGameCenter()->notifications) last = std::max(last, known->id);
  return last;
}

}  // namespace

PostBoard::PostBoard(ChatSessionUI& screen)
    : Conversation(screen, std::make_unique<PostCards>(screen.project(), screen.GetScrollCtrl())),
      tags_(screen) {
  screen.Require<KW_BitPanel>("BgPanel")->SetColor(look::kPage);
  tags_.on_changed = [this] { Load(/*keeps_place=*/false); };
  tags_.on_resized = [this] { screen_.FitToPage(); };
  screen.Listen({UIEventId::kPostListChanged, UIEventId::kRemovePostAnswered,
                 UIEventId::kHashTagListAnswered},
                [this] { cards().Refresh(); });
  screen.Listen(UIEventId::kNotificationListAnswered, [this] { FollowNotifications(); });
  screen.Listen(UIEventId::kRefreshRequested, [this] { Load(/*keeps_place=*/true); });
  screen.Listen(UIEventId::kStockTableFilled, [this] {
    for (MessageItem& row : cards().items()) static_cast<PostItem&>(row).stock_links_source = {};
    cards().LayOut();
  });
  // The server refuses these when the post has been deleted meanwhile. Without an answer, they may
  // have been carried out.
  screen.Listen({UIEventId::kLikePostAnswered, UIEventId::kPostLikerListAnswered,
                 UIEventId::kAddKeepAnswered, UIEventId::kBookmarkPostAnswered,
                 UIEventId::kReportPostAnswered, UIEventId::kRemovePostAnswered},
                [this](const UIEvent& event) {
                  if (!Reply{event.value}.ok()) Load(/*keeps_place=*/true);
                });
  screen.Handle(UIEventId::kPageSelecting, [this](const UIEvent&) {
    Show("", MessageList::Motion::kScroll);
    Load(/*keeps_place=*/true);
    return true;
  });
}

std::string PostBoard::GetTitle() const {
  return (screen_.channel() ? screen_.channel()->name : "") + GetText(Text::Posts);
}

void PostBoard::PlaceBar(Rect& area) {
  area.top += tags_.Place(area.top - screen_.GetPosition().y);
}

// --- Which posts ---

void PostBoard::FindSubject() {
  tags_.SetChannel(screen_.channel());
  if (!screen_.channel()) getHashTagList(*GetGameCenter(), "");  // the cards name their tags
}

void PostBoard::OnOpened() {
  const bool was_reading = screen_.IsReturning() || cards().IsOnOlderPosts();
  Load(was_reading && cards().Shows(screen_.channel(), tags_.tag_id()));
}

// The call comes first: it empties the store's list when that holds the answer to another query.
void PostBoard::Load(bool keeps_place) {
  keeps_older_posts_ = keeps_place;
  read_id_.clear();
  last_notification_ = FindLastNotification();
  Conversation::OnOpened();
  if (keeps_place) return cards().Refresh();
  cards().Open(screen_.channel(), tags_.tag_id());
}

// Members are told of a new post by a notification only.
void PostBoard::FollowNotifications() {
  const bool has_news =
      std::ranges::any_of(GetGameCenter()->notifications, [this](const auto& notification) {
        const Channel* const channel = screen_.channel().get();
        return notification->id > last_notification_ &&
               notification->GetKind() == NotificationType::kContent &&
               notification->redeem_code.empty() &&
               (!channel || notification->channel_id == channel->id);
      });
  if (has_news) Load(/*keeps_place=*/true);
}

CallHandle PostBoard::Fetch(const Page& page, bool is_jump) {
  return getPostList(*GetGameCenter(), screen_.channel().get(),
                     {.page = page, .tag_id = tags_.tag_id()});
}

std::string PostBoard::GetOldestId() const {
  const PostList& posts = cards().GetPosts();
  return posts.empty() ? "" : posts.At(0)->id;
}

// Nobody is told when a post is liked, nor by every server when one is changed, deleted or
// completed, so the known ones are fetched again: a visit begins with the newest page, and goes on
// with all that it has loaded.
void PostBoard::FetchNews() {
  const std::string known = keeps_older_posts_ ? GetOldestId() : "";
  FetchPage(known.empty() ? Page() : Page{.max_count = 0, .first_id = known});
}

void PostBoard::FetchMissing() {
  constexpr float kSecondsBetweenNews = 60;
  // Further pictures of an older post may be all that is left of a page.
  if (cards().IsEmpty()) FetchOlder();
  const bool has_news = cards().GetPosts().is_outdated && GetGameCenter()->posts.pause <= 0;
  if (!has_news && seconds_waited() < kSecondsBetweenNews) return;
  keeps_older_posts_ = true;
  FetchNews();
}

// The oldest one may itself be hidden: a picture whose message is still to come.
bool PostBoard::FetchTarget(const std::string& id) {
  constexpr int kMaxJump = 1000;  // posts
  const std::string oldest = GetOldestId();
  if (oldest.empty() || id > oldest || !AskOnce(oldest)) return false;
  FetchPage(id < oldest ? Page{kMaxJump, id, oldest} : Page{.last_id = oldest}, /*is_jump=*/true);
  return true;
}

void PostBoard::OnPagesAwaited(bool have_come) {
  if (have_come) cards().TakeLastNews();
}

void PostBoard::Show(const std::string& id, MessageList::Motion motion) {
  const bool may_be_filtered_out = !id.empty() && !cards().Find(id);
  if (may_be_filtered_out || !screen_.IsVisible()) tags_.SelectAllPosts();
  skips_to_end_ = id.empty();
  Conversation::Show(id, motion);
}

void PostBoard::ShowNewPost() {
  tags_.SelectAllPosts();
  cards().Refresh();
  cards().ShowEnd(MessageList::Motion::kScroll);
}

NoDataMessage PostBoard::ExplainEmptiness() const {
  if (!tags_.tag_id().empty()) return {"empty_messages", GetText(Text::NoPostsWithTag), ""};
  return {"empty_messages", GetText(Text::NoPosts), GetText(Text::NoPostsHint)};
}

bool PostBoard::HasNewsBelow() const {
  const MessageItem* const last = cards().GetLastInView();
  if (!last) return false;
  const std::string known = std::max(cards().GetReadMark(), last->record->id);
  return std::ranges::any_of(cards().items(), [&known](const MessageItem& row) {
    return !row.outgoing && !row.is_own && !row.record->is_seen && row.record->id > known;
  });
}

// What lies above a post to which the user was led stays unread.
void PostBoard::MarkReadUpTo(const std::string& id, float) {
  skips_to_end_ &= cards().FollowsEnd();
  if (id <= read_id_) return;
  const std::string read = cards().GetReadMark();
  const bool is_done = read.empty() || (skips_to_end_ && cards().IsAtEnd());
  if (!is_done && !cards().IsReadOnFrom(read)) return;
  read_id_ = id;
  const auto mark = [&](Channel& channel) {
    channel.last_read_post = std::max(channel.last_read_post, id);
  };
  if (screen_.channel()) return mark(*screen_.channel());
  for (const RefPtr<Channel>& channel : GetGameCenter()->channels) mark(*channel);
}

// --- Pinning and sending ---

std::string PostBoard::GetPinnedId() const {
  return screen_.channel() ? screen_.channel()->pinned_post_id : "";
}

CallHandle PostBoard::Pin(const MessageRecord& record) {
  return setPinnedPost(*GetGameCenter(), *screen_.channel(), record.post.get());
}

void PostBoard::Send(const ChatMessageDraft& draft) {
  const auto publish = [this, draft](const ChannelPicker::Channels& channels) {
    for (const RefPtr<Channel>& channel : channels) {
      PublishEntries(*channel, MakeEntries(OutboxAddress::OfBoard(*channel), draft));
    }
    ShowNewPost();
  };
  if (screen_.channel()) return publish({screen_.channel()});
  const ChannelPicker::Channels managed = GetGameCenter()->GetManagedChannels();
  if (managed.empty()) return;
  screen_.FindPart<MessageMenu>()->channel_picker().Pick(Text::PublishWhere, managed, publish);
}

}  // namespace quorli
