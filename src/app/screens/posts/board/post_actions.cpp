/*
 * Offers what can be done with posts: publishing from a button, taps on a card, and the menu of a
 * single post. OnTap decides by the part that was hit and by whether the post is locked. ShowMenu
 * gathers entries by the post's kind, its author and who manages its channel. Each entry holds a
 * counted pointer to the post, so the post outlives the open menu, and calls back into this class,
 * MessageMenu or PinnedBar.
 */
#include "app/screens/posts/board/post_actions.h"

#include <utility>

#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/screens/channels/options/function_menu.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/message_menu.h"
#include "app/screens/chat/session/pinned_bar.h"
#include "app/screens/posts/board/post_board.h"
#include "app/screens/posts/editor/post_edit_ui.h"
#include "app/screens/shop/subscription_offer.h"
#include "platform/service.h"
#include "texts/chat.h"
#include "texts/posts.h"
#include "texts/votes.h"

namespace quorli {
namespace {

bool IsPlain(const PostItem& item) { return !item.IsSticker() && !item.IsVote(); }

bool IsManaged(const PostItem& item) { return item.channel && item.channel->IsManagedByUser(); }

void ForwardAsPost(const PostItem& item, const Channel& channel) {
  // The copier is given a board's address, and the cast below relies on its records being posts.
  std::vector<OutboxEntry> entries = MessageMenu::MakeCopier(item)(OutboxAddress::OfBoard(channel));
  int32_t seq = 0;
  for (const OutboxEntry& entry : entries) {
    auto& copy = static_cast<Post&>(*entry.record);
    // Copies of a locked post stay locked in the other channel.
    copy.locked = item.post().locked;
    // Numbers the copies in their order, so three of them get 0, 1 and 2. PostCards sorts the
    // parts of a card by this number.
    copy.seq = seq++;
  }
  PublishEntries(channel, std::move(entries)).Then([](const Reply& reply) {
    if (reply.ok()) PostNotice(Text::Forwarded);
  });
}

}  // namespace

PostActions::PostActions(ChatSessionUI& screen) : SessionPart(screen) {
  // The tag is read each time the menu opens, since the user may have selected another one by
  // then.
  screen.FindPart<FunctionMenu>()->WhenOpening(
      [this](ChannelOptionUI& menu) { menu.SetFilterText(board().tags().tag_id()); });
}

PostBoard& PostActions::board() const { return *screen_.FindPart<PostBoard>(); }

MessageMenu& PostActions::menu() const { return *screen_.FindPart<MessageMenu>(); }

// --- Writing ---

void PostActions::AddButtons(std::vector<BarButton>& buttons) {
  if (!MayPost(screen_.channel().get())) return;
  buttons.push_back({OptionButton::kNew, [this] { OfferNewPost(); }});
}

// Who manages a single channel isn't asked for which one they write, and can choose a tag.
void PostActions::OfferNewPost() {
  if (!screen_.channel()) {
    const std::vector<RefPtr<Channel>> managed = GetGameCenter()->GetManagedChannels();
    // With no managed channel or several, the editor starts without one.
    return Write(managed.size() == 1 ? managed.front() : nullptr);
  }
  const auto pick_file = [this] {
    screen_.PickFiles({.any_file = true},
                      [this](const auto& files) { screen_.ShareDraft(MakeDraft(files)); });
  };
  Actions actions{{Text::WritePost, [this] { Write(screen_.channel()); }},
                  {Text::SendFile, pick_file},
                  {Text::StartVote, [this] { screen_.SendEvent(UIEventId::kNewVoteRequested); }}};
  // Entries that other features have added through OfferToPublish come after the built-in ones.
  actions.insert(actions.end(), publishing_.begin(), publishing_.end());
  screen_.ShowMenu(std::move(actions), Text::PublishWhat);
}

void PostActions::Write(const RefPtr<Channel>& channel) {
  editor_->NewPost(channel);
  // ShowNewPost also drops the tag filter, which might hide what was just written.
  screen_.SlideOutTo(*editor_, [this] { board().ShowNewPost(); });
}

void PostActions::Edit(const Post& post) {
  // The screen slides out only if the editor accepts the post.
  if (editor_->EditPost(board().cards().GetPosts(), post.id)) screen_.SlideOutTo(*editor_);
}

// --- Taps ---

bool PostActions::OnTap(const MessageHit& hit) {
  using enum MessagePart;
  const RefPtr<PostItem> item(static_cast<PostItem*>(hit.item.get()));
  const bool is_on_author = hit.part == kName || hit.part == kPhoto;
  // On the board of a single channel, a tap on the author isn't handled here and ends in the false
  // below.
  if (is_on_author && item->channel && !screen_.channel()) {
    ShowChannel(item->channel);
  } else if (item->is_locked && !is_on_author && hit.part != kNone && hit.part != kBubble) {
    // This comes before the replies and the menu, so on a locked post those parts lead to the
    // subscription offer too. Taps on the bare bubble or beside it are left to others.
    screen_.FindPart<SubscriptionOffer>()->JoinOrPurchase(item->channel);
  } else if (hit.part == kReply) {
    screen_.OpenNestedSession(item->channel, nullptr, item->record.post);
  } else if (hit.part == kMore) {
    ShowMenu(item);
  } else {
    return false;
  }
  return true;
}

void PostActions::ShowChannel(const RefPtr<Channel>& channel) {
  channel_page_->SetChannel(channel);
  screen_.SlideOutTo(*channel_page_);
}

// --- The menu ---

void PostActions::ShowMenu(const RefPtr<PostItem>& item) {
  Actions actions;
  // A reported post loses these entries and the one for reporting it, but can still be hidden or
  // its author blocked. A sticker or a vote has no entries for readers or for editing, only for
  // deleting and complaints.
  if (IsPlain(*item) && !item->record.IsReported()) AddReaderActions(item, actions);
  if (IsPlain(*item) && IsManaged(*item)) AddManagerActions(item, actions);
  if (IsManaged(*item) || item->is_own) {
    if (IsPlain(*item)) actions.push_back({Text::EditPost, [=, this] { Edit(item->post()); }});
    actions.push_back(
        {Text::DeletePost, [=, this] { menu().Delete(item->record, Text::AskDeletePost); }});
  }
  if (!item->is_own) AddComplaints(item, actions);
  screen_.ShowMenu(std::move(actions), item->record.author().name);
}

void PostActions::AddReaderActions(const RefPtr<PostItem>& item, Actions& actions) {
  if (!item->record->text.empty()) {
    actions.push_back({Text::CopyPostText, [=, this] { menu().CopyText(*item); }});
  }
  if (item->record->type == ContentType::kPicture && item->GetPicture()) {
    actions.push_back({Text::CopyPostPicture, [=, this] { menu().CopyPicture(*item); }});
  }
  actions.push_back(
      {Text::KeepPost, [=, this] { menu().Keep(item->record, /*with_parts=*/true); }});
  const std::vector<MessageItem*> files = item->GetFiles();
  // A single attached file is saved in place of the post. With none or several, the post itself is
  // asked whether it has media to save.
  const RefPtr<MessageItem> file(files.size() == 1 ? files.front() : item.get());
  if (file->CanSaveMedia()) {
    actions.push_back({Text::SaveAttachment, [=, this] { menu().Download(*file); }});
  }
  if (IsManaged(*item)) actions.push_back({Text::ForwardPost, [=, this] { Forward(item); }});
}

void PostActions::AddManagerActions(const RefPtr<PostItem>& item, Actions& actions) {
  // Read once, so that the entry does what its label says even if the post changes while the menu
  // is open.
  const bool is_bookmarked = item->post().bookmarked;
  actions.push_back({is_bookmarked ? Text::RemoveBookmark : Text::BookmarkPost,
                     [=, this] { SetBookmarked(item->post(), !is_bookmarked); }});
  // PostBoard::Pin needs the screen's channel, so a board of all channels offers no pinning.
  if (screen_.channel() && board().GetPinnedId() != item->record->id) {
    actions.push_back(
        {Text::PinPost, [=, this] { screen_.FindPart<PinnedBar>()->Pin(item->record); }});
  }
}

void PostActions::AddComplaints(const RefPtr<PostItem>& item, Actions& actions) {
  if (!item->record.IsReported()) {
    actions.push_back({Text::ReportPost, [=, this] { menu().Report(item->record); }});
  }
  actions.push_back({Text::HidePost, [=, this] { menu().Hide(item->record, Text::AskHidePost); }});
  actions.push_back({GetText(Text::BlockAuthor, item->record.author().name),
                     [=, this] { Block(item->record.author()); }});
}

void PostActions::SetBookmarked(const Post& post, bool bookmarked) {
  // Only a failure is told here. PostBoard loads the posts again when the server refuses the
  // change.
  screen_.Await(bookmarkPost(*GetGameCenter(), post, bookmarked), [this](const Reply& reply) {
    if (!reply.ok()) screen_.ShowNotice(ExplainFailure(reply));
  });
}

// Into a single channel that the user manages, it can go as a post too.
void PostActions::Forward(const RefPtr<PostItem>& item) {
  const auto forward = [=, this](const ChannelPicker::Channels& chosen) {
    const auto as_chat = [=, this] {
      menu().channel_picker().SendToRooms(chosen, MessageMenu::MakeCopier(*item));
    };
    // At least one channel has to be chosen, as the first is read here. Several channels, or one
    // that the user doesn't manage, get the post as chat without a further question.
    if (chosen.size() > 1 || !chosen.front()->IsManagedByUser()) return as_chat();
    const auto as_post = [=] { ForwardAsPost(*item, *chosen.front()); };
    screen_.ShowMenu({{Text::ForwardAsPost, as_post}, {Text::ForwardAsChat, as_chat}},
                     Text::ForwardAs);
  };
  menu().channel_picker().Pick(Text::ForwardTo, ChannelPicker::GetShareTargets(), forward);
}

void PostActions::Block(const UserDataLite& author) {
  // The uid is copied, because the author is only a reference and the answer comes later.
  screen_.Confirm(GetText(Text::AskBlockAuthor, author.name), [this, uid = author.uid] {
    screen_.Await(blockUser(*GetGameCenter(), uid), [this](const Reply& reply) {
      screen_.ShowNotice(DescribeOutcome(reply, Text::PersonBlocked, Text::NotDone));
    });
  });
}

}  // namespace quorli
