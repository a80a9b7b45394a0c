/*
 * Gathers messages from the store into one list of rows without duplicates, and filters that list.
 * Begin takes in what the room or board already has, AskServer requests a page of older matches,
 * and Update merges what has arrived. Find then only reads the rows. Paging relies on ids that
 * sort by age, and on the store keeping its search results between requests.
 */
#include "app/screens/channels/options/message_search.h"

#include <algorithm>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/member_markup.h"
#include "app/backend/records/post.h"
#include "app/screens/chat/messages/line_limit.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "kit/base/search_text.h"
#include "kit/base/text_table.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int kMostLines = 10;
constexpr int32_t kPageSize = 50;
// Used both as the text that the server is asked for and as the test in Find, so the two agree on
// what a vote is.
constexpr std::string_view kVoteLink = "href=vote:";

// Much cheaper than parsing, and good enough for finding words.
std::string StripMarkup(std::string_view markup) {
  std::string text;
  while (!markup.empty()) {
    const size_t tag = markup.find('<');
    // Without a further '<', `tag` is npos: the rest of the text is taken and the loop ends.
    // "a<b>c" gives "ac"; a tag that is never closed drops all that follows it.
    text += markup.substr(0, tag);
    const size_t end = markup.find('>', tag);
    markup = end == markup.npos ? "" : markup.substr(end + 1);
  }
  constexpr std::pair<std::string_view, std::string_view> kSigns[] = {{"&nbsp;", " "},
                                                                      {"&quot;", "\""}};
  // Before UnescapeXml, so that a written "&amp;nbsp;" ends as the text "&nbsp;" and not as a
  // space.
  for (const auto& [name, sign] : kSigns) {
    for (size_t at = 0; (at = text.find(name, at)) != text.npos; ++at) {
      text.replace(at, name.size(), sign);
    }
  }
  return UnescapeXml(text);
}

std::string DescribeMedium(const ContentData& message) {
  if (message.type == ContentType::kVideo) return GetText(Text::VideoMessage);
  if (message.type == ContentType::kVoice) return GetText(Text::VoiceMessage);
  return message.image_path.empty() ? "" : GetText(Text::PictureMessage);
}

}  // namespace

// `message` is declared before searched_text and so is set first. The text has to be built from
// this->message, since the parameter has been moved from by then.
SearchRow::SearchRow(RefPtr<ContentData> message, RefPtr<UserDataLite> writer)
    : message(std::move(message)),
      writer(std::move(writer)),
      searched_text(FoldForSearch(StripMarkup(BuildShortText(MessageRecord(this->message))))) {}

bool SearchRow::Prepare(KW_HTMLViewer& viewer) {
  if (std::exchange(is_prepared_, true)) return false;
  left_text = writer->name;
  right_text = FormatDay(Text::LongDate, message->create_time);
  text = message->text.empty() ? DescribeMedium(*message) : BuildShortText(MessageRecord(message));
  // The row leads to the message, and asks nobody to vote who has.
  const std::string link = BuildVoteLink(FindVoteId(text));
  // Text without such a link is left as it is.
  if (const size_t at = text.find(link); at != text.npos) text.erase(at, link.size());
  const KW_HTMLViewer::Loan loan(viewer, document());
  viewer.SetText(text, kMostLines);
  EndWithDots(document(), kMostLines);
  // Layout reports 0 until this is set, so a row can only grow by being prepared.
  text_height_ = viewer.content_height();
  return true;
}

void MessageSearch::Begin(RefPtr<Channel> channel, RefPtr<ChatSession> session,
                          std::string tag_id) {
  *this = {};
  channel_ = std::move(channel);
  session_ = std::move(session);
  tag_id_ = std::move(tag_id);
  // Without a subject, the next search empties these lists: what they hold may have been removed.
  GetGameCenter()->chat_search.subject.clear();
  GetGameCenter()->post_search.subject.clear();
  // After the members are set, as Update chooses its lists by them.
  Update(/*with_found=*/false);
}

void MessageSearch::Add(const RefPtr<ContentData>& message, const RefPtr<UserDataLite>& writer) {
  // The first row made for an id stays; the same message from another list is ignored. This lets
  // Update go through whole lists again.
  if (known_ids_.insert(message->id).second) rows_.push_back(MakeRef<SearchRow>(message, writer));
}

void MessageSearch::Update(bool with_found) {
  const GameCenter& store = *GetGameCenter();
  const auto add_chats = [this](const GCArray<Chat>& list) {
    for (const RefPtr<Chat>& chat : list) {
      if (!chat->IsHidden() && !chat->is_local) Add(chat, chat->sender);
    }
  };
  const auto add_posts = [this](const PostList& list) {
    for (const RefPtr<Post>& post : list) {
      const bool has_tag = tag_id_.empty() || post->tag_id == tag_id_;
      if (!post->IsHidden() && has_tag) Add(post, post->poster);
    }
  };
  if (session_) {
    add_chats(session_->chat_list);
    if (with_found) add_chats(store.chat_search);
  } else {
    // Without a channel, the store's posts from all channels are searched.
    add_posts(channel_ ? channel_->post_list : store.posts);
    if (with_found) add_posts(store.post_search);
  }
  std::ranges::sort(rows_, std::greater(),
                    [](const RefPtr<SearchRow>& row) -> auto& { return row->message->id; });
}

// A new filter begins at the newest message, since the room's list may have gaps.
CallHandle MessageSearch::AskServer(const Filter& filter) {
  GameCenter& store = *GetGameCenter();
  Page page{.max_count = kPageSize};
  const auto continue_in = [&](const auto& found) {
    // The smallest id found is the oldest: of "105", "103" and "104", the next page continues from
    // "103".
    for (const auto& message : found) {
      if (page.last_id.empty() || message->id < page.last_id) page.last_id = message->id;
    }
  };
  // Stores the new filter while comparing the previous one. If they differ, last_id stays empty,
  // so results for the old filter do not set the starting point.
  if (std::exchange(asked_filter_, filter) == filter) {
    session_ ? continue_in(store.chat_search) : continue_in(store.post_search);
  }
  const std::string text = filter.votes ? std::string(kVoteLink) : FoldForSearch(filter.text);
  if (!session_) {
    return getPostList(store, channel_.get(), {.page = page, .tag_id = tag_id_, .filter = text});
  }
  if (filter.sender_uid.empty())
    return getChatList(store, *session_, {.page = page, .filter = text});
  return getChatList(store, *session_, {page, kFromSender, filter.sender_uid});
}

std::vector<RefPtr<ListItem>> MessageSearch::Find(const Filter& filter) const {
  // Folded in the same way as searched_text; otherwise a difference that folding removes would
  // hide a match.
  const std::string text = FoldForSearch(filter.text);
  std::vector<RefPtr<ListItem>> found;
  // Copying keeps the order of rows_, so the result needs no sorting.
  std::ranges::copy_if(rows_, std::back_inserter(found), [&](const RefPtr<SearchRow>& row) {
    if (filter.votes) return row->message->text.find(kVoteLink) != std::string::npos;
    if (!filter.sender_uid.empty()) return row->writer->uid == filter.sender_uid;
    return row->searched_text.find(text) != std::string::npos;
  });
  return found;
}

}  // namespace quorli
