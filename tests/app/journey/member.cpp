/*
 * Plays a channel member who takes random steps on the running program's own store and notes what
 * should come of them. Act() picks a step from a seeded generator; server calls go through Do(),
 * which keeps the unanswered ones, while messages go through the store's outbox and are noted by
 * room. HasFinished() has to be polled, since it also repeats what failed. Once it is true,
 * FetchOwnChats() reloads the rooms and ExpectEachOnce() holds them against the notes. Describe()
 * turns a store into sorted text that can be compared with another's.
 */
#include "tests/app/journey/member.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ranges>
#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/member_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/member_markup.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/graphics/image_file.h"
#include "platform/user_folders.h"

namespace quorli {

RefPtr<ChatSession> FindRoom(const GameCenter& store, const std::string& channel) {
  return store.FindChannelChatSession(store.channels.FindById(channel).get(),
                                      SessionType::kChannelRoom);
}

void Member::Act() {
  GameCenter& store = *GetGameCenter();
  ++count_;
  const RefPtr<Channel> channel = store.channels.FindById(channel_);
  if (!channel) {
    // Never taken back: from now on ExpectEachOnce() accepts fewer messages than were written.
    has_given_up_ = true;  // what wasn't sent yet went with it
    return Do([this, &store] { return joinChannel(store, channel_, "", ""); });
  }
  const RefPtr<ChatSession> room = FindRoom(store, channel_);
  if (!room) return;
  // Rolls 0 to 8 mean the same in any channel. 9 to 12 come up only in the user's own one and go
  // to Manage(), which makes 4 steps in 13 there.
  switch (random_() % (channel->IsCreatedByUser() ? 13 : 9)) {
    case 0:
    case 1:
    case 2:
      return Write(*room);
    case 3:
      return Forward(*room);
    case 4:
    case 5:
      return ChangeOwnChat(*channel, *room);
    case 6:
      return Vote();
    case 7:
      return Block();
    case 8:
      return Edit(*channel);
    default:
      return Manage(*channel, *room);
  }
}

// People greet each other with the same words again and again, and send several photos at once.
void Member::Write(const ChatSession& room) {
  // count_ rises with each Act(), so these words are new each time, while the greeting below
  // repeats. Written::texts is therefore a multiset: it has to count equal texts.
  const std::string words = GetGameCenter()->user.name + " " + std::to_string(count_);
  const std::string photo = GetWritablePath() + "/photo.png";
  switch (random_() % 3) {
    case 0:
      return Send(room, {{.text = "早安"}});
    case 1:
      return Send(room, {{.text = words}, {.text = words + "！"}});
    default:
      SaveImageFile(photo, PixelBuffer(20, 20, 3));
      return Send(room, {{.photo = photo}, {.photo = photo}, {.photo = photo}});
  }
}

// Into any other room, which may never have been looked at.
void Member::Forward(const ChatSession& room) {
  const GameCenter& store = *GetGameCenter();
  const RefPtr<ChatSession> other = store.chat_sessions.At(random_() % store.chat_sessions.size());
  const RefPtr<Chat> last = room.chat_list.At(room.chat_list.size() - 1);
  const bool may_write =
      other->type == SessionType::kChannelRoom && other->id != room.id &&
      store.IsShareTargetChannel(store.channels.FindById(other->channel_id).get());
  // The program forwards no votes.
  const bool has_text = last && !last->text.empty() && FindVoteId(last->text).empty();
  if (may_write && has_text) Send(*other, {{.text = last->text}});
}

void Member::Send(const ChatSession& room, const std::vector<Part>& parts) {
  const OutboxAddress address = OutboxAddress::Of(room);
  // try_emplace leaves an existing entry alone, so behind_seq stays what it was before the first
  // message to this room. With a last seq of 40 at the first send and 55 at the second it stays
  // 40, and the check counts from 41 on. The callback below keeps this reference, which holds
  // because a map doesn't move its elements and nothing erases them.
  Written& written = written_.try_emplace(room.id, Written{room.last_chat_seq}).first->second;
  std::vector<OutboxEntry> entries;
  for (const Part& part : parts) {
    entries.push_back({address.MakeRecord(), part.photo, part.photo});
    entries.back().record->text = part.text;
    if (!part.photo.empty()) entries.back().record->type = ContentType::kPicture;
    written.texts.insert(part.text);
  }
  GetGameCenter()->outbox().Send(address, std::move(entries)).Then([&, parts](const Reply& reply) {
    // A send that fails adds nothing here, even if a retry succeeds later, so arrived is a lower
    // bound and not the exact number.
    if (reply.ok()) written.arrived += parts.size();
  });
}

void Member::ChangeOwnChat(const Channel& channel, const ChatSession& room) {
  GameCenter& store = *GetGameCenter();
  std::vector<RefPtr<Chat>> own;
  for (const RefPtr<Chat>& chat : room.chat_list) {
    if (chat->sender->uid == store.GetUid() && !chat->IsHidden()) own.push_back(chat);
  }
  if (own.empty()) return;
  const RefPtr<Chat> chat = own[random_() % own.size()];
  // Tossed here and not within the call, so that a repetition keeps to the same choice between
  // recalling and sharing.
  const bool recalls = Toss();
  // Its unsent parts go with it.
  has_given_up_ |=
      recalls &&
      std::ranges::any_of(store.outbox().GetMessages(OutboxAddress::Of(room)),
                          [&](const auto& part) { return part->record->root_id == chat->id; });
  // The call may run again long after this step, so it holds its own references to the channel and
  // the message.
  Do([=, &store, channel = RefPtr(&channel)] {
    return recalls ? removeChat(store, *channel, *chat)
                   : shareChat(store, *channel, *chat, !chat->shared);
  });
}

void Member::Vote() {
  GameCenter& store = *GetGameCenter();
  for (const RefPtr<VoteEvent>& vote : store.votes) {
    if (vote->channel_id != channel_) continue;
    const RefPtr<VoteOption> option = vote->options.At(random_() % vote->options.size());
    // The loop's variable hides the free function of the same name, hence the qualified call.
    return Do([=, &store] { return quorli::vote(store, *vote, {option}); });
  }
}

void Member::Block() {
  GameCenter& store = *GetGameCenter();
  // Decided now and not within the call: if the first attempt got through but its answer was lost,
  // the repetition asks for the same state again instead of undoing it.
  Do([this, &store, blocks = !store.blocked_users.FindById(friend_)] {
    return blocks ? blockUser(store, friend_) : unblockUser(store, friend_);
  });
}

void Member::Manage(const Channel& channel, const ChatSession& room) {
  GameCenter& store = *GetGameCenter();
  switch (random_() % 6) {
    case 0: {
      const RefPtr<Schedule> lesson = store.FindChannelCurrentSchedule(&channel);
      if (!lesson) return;
      const auto status = lesson->IsLive() ? ScheduleStatus::kUpcoming : ScheduleStatus::kLive;
      return Do([=, &store] { return setScheduleStatus(store, *lesson, status); });
    }
    case 1:
      return Treat(channel, Toss() ? MemberAction::kMakeManager : MemberAction::kRemoveManager);
    case 2:
      return Treat(channel, Toss() ? MemberAction::kMute : MemberAction::kUnmute);
    case 3:
      return Treat(channel, MemberAction::kRemove);
    case 4:
      return Treat(channel, MemberAction::kMakeOwner);
    default:
      return Do([&store, room = RefPtr(&room), mutes = Toss()] {
        return setChatSessionMuted(store, *room, mutes);
      });
  }
}

std::string& Member::GetOwnField(Channel& channel) const {
  // The friend compares the same two uids the other way round, so one gets the name and the other
  // the text. They are compared as strings: of "10" and "9", "10" is the smaller and edits the
  // name.
  return GetGameCenter()->GetUid() < friend_ ? channel.name : channel.text;
}

// Both have opened the channel's page at the beginning, and save it again and again.
void Member::Edit(const Channel& channel) {
  // One save at a time. The flag is cleared once an answer has come, even a refusal; a save
  // without one is repeated by HasFinished() and still holds back the next.
  if (std::exchange(is_saving_, true)) return;
  if (!opened_) opened_ = MakeRef<Opened<Channel>>(channel);
  Channel draft = *opened_;
  const std::string text = "茶會 " + std::to_string(count_);
  GetOwnField(draft) = text;
  Do([=, this] {
    const CallHandle call = SaveChanges(*opened_, draft);
    call.Then([=, this](const Reply& reply) {
      if (reply.ok()) saved_text_ = text;
      if (reply.answered()) is_saving_ = false;
    });
    return call;
  });
}

bool Member::FindsWhatTheyWrote() const {
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(channel_);
  // With nothing saved, or the channel gone from the store, there is nothing to compare, which
  // counts as found.
  return saved_text_.empty() || !channel || GetOwnField(*channel) == saved_text_;
}

void Member::Treat(const Channel& channel, MemberAction action) {
  Do([=, this, channel = RefPtr(&channel)] {
    return handleChannelMember(*GetGameCenter(), *channel, friend_, action);
  });
}

// Counts the call until its reply comes. Without an answer the whole call is kept for
// HasFinished(), so it must carry all it needs and bear being run twice; a refusal is an answer
// and isn't repeated. The callback uses this object, which must live until then.
void Member::Do(const Call& call) {
  ++under_way_;
  call().Then([this, call](const Reply& reply) {
    --under_way_;
    if (!reply.answered()) unanswered_.push_back(call);
  });
}

bool Member::HasFinished() {
  GameCenter& store = *GetGameCenter();
  // As fast as people try again.
  const bool tries_again = ClockSeconds() >= next_try_;
  if (tries_again) {
    next_try_ = ClockSeconds() + 1;
    // The list is emptied before the loop, because Do() may put a call back into it while the
    // others are still being repeated.
    for (const Call& call : std::exchange(unanswered_, {})) Do(call);
  }
  bool has_unsent = !unanswered_.empty();
  for (const RefPtr<ChatSession>& room : store.chat_sessions) {
    const RefPtr<Channel> channel = store.channels.FindById(room->channel_id);
    for (const auto& message : store.outbox().GetMessages(OutboxAddress::Of(*room))) {
      // Set even for a message that is cancelled further down, so a pass that clears the outbox
      // still returns false and the next one can return true.
      has_unsent = true;
      if (!message->HasFailed() || !tries_again) continue;
      DebugLog("\"%s\" wasn't sent: state %d", message->record->text.c_str(),
               static_cast<int>(message->failure().state));
      // Whoever was muted meanwhile gives up.
      const bool may_write = channel && !room->is_muted && !channel->is_muted;
      has_given_up_ |= !may_write;
      if (may_write) {
        store.outbox().Retry(*message);
      } else {
        store.outbox().Cancel(*message);
      }
    }
  }
  // Read marks are waited for as well, since Describe() prints the unread numbers.
  const bool has_marks = std::ranges::any_of(store.chat_sessions, &ChatSession::read_pending,
                                             [](const auto& session) -> auto& { return *session; });
  return under_way_ == 0 && !has_unsent && !has_marks && !store.IsSendingReadMarks();
}

CallHandle Member::FetchOwnChats() {
  CallHandle last = CallHandle::Done();
  for (const auto& [id, written] : written_) {
    const RefPtr<ChatSession> room = GetGameCenter()->chat_sessions.FindById(id);
    if (room) last = getChatList(*GetGameCenter(), *room, {.page = {.max_count = 0}});
  }
  return last;
}

void Member::ExpectEachOnce() const {
  const GameCenter& store = *GetGameCenter();
  for (const auto& [id, written] : written_) {
    const RefPtr<ChatSession> room = store.chat_sessions.FindById(id);
    if (!room) continue;
    size_t count = 0;  // with what has been recalled, which keeps its place
    std::multiset<std::string> texts;
    for (const RefPtr<Chat>& chat : room->chat_list) {
      if (chat->seq <= written.behind_seq || chat->sender->uid != store.GetUid()) continue;
      ++count;
      if (!chat->IsHidden()) texts.insert(chat->text);
    }
    // Multisets are sorted, as includes needs, and it minds repetitions: one greeting written but
    // two in the room fails here, where plain sets would let it pass.
    EXPECT_TRUE(std::ranges::includes(written.texts, texts)) << "twice in the room " << id;
    EXPECT_LE(count, written.texts.size()) << "in the room " << id;
    EXPECT_GE(count, written.arrived) << "in the room " << id;
    // With 5 written and 3 confirmed at the first attempt, a member who gave up may have 3, 4 or 5
    // in the room; any other must have exactly 5.
    if (!has_given_up_) EXPECT_EQ(count, written.texts.size()) << "in the room " << id;
  }
}

std::string Describe(const GameCenter& store, const std::string& channel) {
  std::vector<std::string> lines;
  const auto add = [&](std::string line,
                       std::initializer_list<std::pair<const char*, bool>> marks) {
    for (const auto& [name, is_set] : marks) line += is_set ? std::string(", ") + name : "";
    lines.push_back(line);
  };
  for (const RefPtr<Channel>& each : store.channels) {
    add("channel " + each->id + " " + each->name,
        {{"managed", each->is_proxy}, {"muted", each->is_muted}});
  }
  for (const RefPtr<ChatSession>& room : store.chat_sessions) {
    const RefPtr<Schedule> lesson = store.schedules.FindById(room->schedule_id);
    const bool is_listed = room->type != SessionType::kScheduleRoom || (lesson && lesson->IsLive());
    if (!is_listed) continue;
    add("room " + room->id + " " + room->last_chat_text + ", " +
            std::to_string(room->unread_count) + " unread",
        {{"muted", room->is_muted}});
  }
  for (const RefPtr<Schedule>& lesson : store.schedules) {
    // Others are known for a while once they have been opened.
    if (!store.channels.FindById(lesson->channel_id)) continue;
    add("class " + lesson->id + " " + lesson->name, {{"live", lesson->IsLive()}});
  }
  for (const RefPtr<UserDataLite>& person : store.blocked_users) add("blocked " + person->uid, {});
  if (const RefPtr<ChatSession> room = FindRoom(store, channel)) {
    for (const RefPtr<VoteEvent>& vote : store.votes) {
      std::string line = "vote " + vote->id;
      for (const RefPtr<VoteOption>& option : vote->options) {
        line += " " + std::to_string(option->votes);
      }
      if (vote->channel_id == channel) add(line, {});
    }
    // Those of blocked people come without a word, so their numbers tell nothing.
    constexpr int kNewest = 15;
    int count = 0;
    for (const RefPtr<Chat>& chat : room->chat_list | std::views::reverse) {
      // Hidden ones are passed over before the counter moves, so they take no place: with 3 hidden
      // among the newest 18, the other 15 are all listed.
      if (chat->IsHidden() || ++count > kNewest) continue;
      const std::string quote = chat->reply_chat ? " about " + chat->reply_chat->text : "";
      add("message " + chat->id + " " + chat->text + quote, {{"shared", chat->shared}});
    }
  }
  std::ranges::sort(lines);
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  return text;
}

}  // namespace quorli
