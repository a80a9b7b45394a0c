/*
 * Lets the users without a login react to chats, newcomers and join requests. OnEvent puts a
 * reaction into a queue ordered by time, and a single thread takes out what is due and runs it.
 * Reactions read the database in short transactions and then act through the backend's calls as
 * the chosen member. The queue and the ending flag are shared under the mutex, while the topics
 * are filled before the thread starts and are then used on that thread alone.
 */
#include "server/seed/bots.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "kit/base/clock.h"
#include "kit/base/random.h"
#include "kit/base/text_convert.h"
#include "server/net/relay_server.h"
#include "server/seed/section_file.h"

namespace quorli {
namespace {

constexpr char kOtherwise[] = "otherwise";

double RandomSeconds(double from, double to) { return from + (to - from) * RandomUnit(); }

}  // namespace

Bots::Bots(Backend& backend, const std::string& folder) : backend_(backend) {
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    const std::string name = entry.path().filename();
    if (!name.starts_with("channel_") && name != "answers.txt") continue;
    // Stays empty in a file without a channel section, which makes its topics fit all channels.
    // Otherwise it holds for the sections that follow.
    std::string channel;
    for (const Section& section : ReadSections(entry.path())) {
      if (section.kind == "channel") channel = section.Get("name");
      if (section.kind != "when" && section.kind != kOtherwise) continue;
      // Lower case, since ChooseReply looks for these words in a chat that it has put in lower
      // case too.
      topics_.push_back({channel, SplitWords(LowerAscii(section.title), ' '), section.lines});
    }
  }
  // A channel's own replies take precedence.
  std::ranges::stable_partition(topics_, [](const Topic& topic) { return !topic.channel.empty(); });
  // Comes last, because the thread reads the topics without a lock.
  thread_ = std::thread([this] { Run(); });
}

// Waits for a reaction that is already running, so it mustn't be called from one. A second call,
// as from the destructor, finds no thread to join and does nothing more.
void Bots::Stop() {
  {
    // Under the lock, so that the change can't fall between the thread's look at the flag and its
    // wait, where the wake-up would be lost.
    const std::lock_guard lock(mutex_);
    is_ending_ = true;
  }
  wake_.notify_one();
  if (thread_.joinable()) thread_.join();
}

void Bots::Run() {
  std::unique_lock lock(mutex_);
  while (!is_ending_) {
    if (due_.empty()) {
      wake_.wait(lock);
      continue;
    }
    // Worked out anew after each wake-up, since a new reaction may be due before the one that was
    // waited for.
    const int64_t left = due_.begin()->first - ClockMilliseconds();
    if (left > 0) {
      wake_.wait_for(lock, std::chrono::milliseconds(left));
      continue;
    }
    // Taken out of the map before unlocking, as other threads may add to the map while the work
    // runs.
    const auto next = due_.extract(due_.begin());
    // The work may call Later, which locks the same mutex and would block forever if it were still
    // held here.
    lock.unlock();
    next.mapped()();
    lock.lock();
  }
}

void Bots::Later(double seconds, std::function<void()> work) {
  constexpr size_t kMaxWaiting = 1000;
  {
    const std::lock_guard lock(mutex_);
    // Drops the reaction when 1000 are waiting, so a flood of events can't grow the queue without
    // end.
    if (due_.size() >= kMaxWaiting) return;
    due_.emplace(ClockMilliseconds() + static_cast<int64_t>(seconds * 1000), std::move(work));
  }
  // Wakes the thread even if this reaction isn't the next one; Run then just waits again.
  wake_.notify_one();
}

void Bots::OnEvent(const BotEvent& event) {
  switch (event.kind) {
    case BotEvent::kChat:
      // Not on the thread of the call, which has a client waiting.
      return Later(0, [this, event] { OnChat(event); });
    case BotEvent::kNewcomer:
      return Later(RandomSeconds(6, 12), [this, uid = event.uid] { Greet(uid); });
    case BotEvent::kJoinRequest:
      return Later(RandomSeconds(6, 12), [this, event] { Accept(event.channel, event.uid); });
  }
}

// Up to five listeners read the chat one after the other, each 0.6 to 2 seconds behind the one
// before, and vote if they can. The likeliest listener also answers after 3 to 6 seconds. As the
// first reader it is due within 2 seconds, so it has read the chat before it answers.
void Bots::OnChat(const BotEvent& event) {
  constexpr size_t kMaxReaders = 5;
  const ChatInfo info = FindChat(event.chat);
  const std::vector<std::string> listeners = FindListeners(info, event.chat);
  // Also ends here for a chat that FindChat didn't find, since no room matches its empty id.
  if (listeners.empty()) return;
  double time = 0;
  for (size_t i = 0; i < std::min(listeners.size(), kMaxReaders); ++i) {
    time += RandomSeconds(0.6, 2);
    Later(time, [this, room = info.room, chat = event.chat, reader = listeners[i]] {
      backend_.CallAs(reader, "setLastReadChat", {{"session_sn", room}, {"chat_sn", chat}});
      Vote(chat, reader);
    });
  }
  Later(RandomSeconds(3, 6), [this, info, chat = event.chat, member = listeners.front()] {
    Answer(info, chat, member);
  });
}

Bots::ChatInfo Bots::FindChat(const std::string& chat) {
  ChatInfo info;
  backend_.RunTransaction([&](Call& call) {
    Rows rows = call.database.Find(
        "SELECT c.room_id, r.channel_id, ch.name, c.sender, p.name, c.display_text "
        "FROM chat c JOIN room r ON r.id = c.room_id JOIN channel ch ON ch.id = r.channel_id "
        "JOIN channel_person p ON p.channel_id = ch.id AND p.uid = c.sender WHERE c.id = :chat",
        {{"chat", chat}});
    if (!rows.Next()) return;
    std::string* const fields[] = {&info.room,   &info.channel,     &info.channel_name,
                                   &info.sender, &info.sender_name, &info.text};
    // The fields stand in the order of the selected columns, so both lists have to change
    // together.
    for (int i = 0; i < 6; ++i) *fields[i] = rows.GetText(i);
  });
  return info;
}

// Bots are the users without a login. A mentioned or quoted bot comes first. Bots don't react to
// each other.
std::vector<std::string> Bots::FindListeners(const ChatInfo& info, const std::string& chat) {
  std::vector<std::string> listeners;
  backend_.RunTransaction([&](Call& call) {
    // A sender without a login empties the whole list, which keeps bots from answering each other
    // without end. Users without a photo are left out. IS gives 0 where the chat quotes nothing,
    // while = would give null. Chance decides among those who are neither mentioned nor quoted.
    Rows rows = call.database.Find(
        "SELECT m.uid FROM room_member m JOIN user u ON u.uid = m.uid, "
        "(SELECT * FROM chat WHERE id = :chat) c LEFT JOIN chat q ON q.id = c.reply_chat_id "
        "WHERE m.room_id = :room AND m.may_read AND u.photo <> '' "
        "AND m.uid NOT IN (SELECT uid FROM login) "
        "AND :sender NOT IN (SELECT uid FROM user WHERE uid NOT IN (SELECT uid FROM login)) "
        "ORDER BY instr(c.text, '\"@' || m.uid || '\"') > 0 DESC, m.uid IS q.sender DESC, random()",
        {{"room", info.room}, {"sender", info.sender}, {"chat", chat}});
    while (rows.Next()) listeners.emplace_back(rows.GetText(0));
  });
  return listeners;
}

// For any option, if the chat announces a vote.
void Bots::Vote(const std::string& chat, const std::string& member) {
  Parameters ballot;
  backend_.RunTransaction([&](Call& call) {
    // Looks for the link exactly as ChannelSeeder::OpenVote writes it, without quotes around the
    // address. The first row of the shuffled options is the choice.
    Rows rows = call.database.Find(
        "SELECT o.event_id, o.id FROM chat c JOIN vote_option o "
        "ON instr(c.text, '<a href=vote:' || o.event_id || '>') WHERE c.id = :chat "
        "ORDER BY random()",
        {{"chat", chat}});
    if (!rows.Next()) return;
    ballot.emplace_back("event_sn", rows.GetText(0));
    ballot.emplace_back("option_sn1", rows.GetText(1));
  });
  if (!ballot.empty()) backend_.CallAs(member, "vote", ballot);
}

void Bots::Answer(const ChatInfo& info, const std::string& chat, const std::string& member) {
  // Reply only to the sender's latest chat.
  bool is_last = false;
  // Asked when the answer is due, not when the chat came. Of three quick chats by one sender, the
  // first two find a later one and stay without an answer. This relies on later chats having
  // greater ids.
  backend_.RunTransaction([&](Call& call) {
    is_last = !call.database
                   .Find(
                       "SELECT 1 FROM chat WHERE room_id = :room AND id > :chat "
                       "AND sender = :sender",
                       {{"room", info.room}, {"chat", chat}, {"sender", info.sender}})
                   .Next();
  });
  if (!is_last) return;
  SendChat(info.room, member, {{"text", EscapeHtml(ChooseReply(info))}});
}

std::string Bots::ChooseReply(const ChatInfo& info) {
  const std::string text = LowerAscii(info.text);
  // The first fitting topic wins, and those of a channel stand before the general ones. A topic
  // without words fits any text, so it hides the topics of its group behind it.
  for (Topic& topic : topics_) {
    const bool fits =
        topic.words.empty() || std::ranges::any_of(topic.words, [&](const std::string& word) {
          // Also matches inside longer words: "cat" fits "category".
          return text.find(word) != std::string::npos;
        });
    if (!fits || topic.answers.empty()) continue;
    if (!topic.channel.empty() && topic.channel != info.channel_name) continue;
    // Three answers come in the order 0, 1, 2, 0. The position belongs to the topic, so all chats
    // that fit it share the rotation.
    return topic.answers[topic.next++ % topic.answers.size()];
  }
  return "👍";
}

void Bots::SendChat(const std::string& room, const std::string& member, Parameters words) {
  words.emplace_back("session_sn", room);
  const DocNode answer = backend_.CallAs(member, "sendChat", words);
  const DocNode* chat = answer.Find("chat_info");
  // Without a chat in the answer, there is nothing to add an effect to.
  if (!chat) return;
  std::string text;
  chat->ReadField("text", text);

  // As a client does when its user writes one of an effect's words.
  std::string effect;
  backend_.RunTransaction([&](Call& call) {
    for (Rows rows = call.database.Find("SELECT id, keywords FROM chat_effect", {}); rows.Next();) {
      for (const std::string& word : SplitWords(std::string(rows.GetText(1)), ',')) {
        // Goes on after a match, so the last fitting effect in the order of the rows is the one
        // sent.
        if (text.find(word) != std::string::npos) effect = rows.GetText(0);
      }
    }
  });
  if (effect.empty()) return;
  backend_.services().chat.SendToRoom(
      room, member, RelayType::kChatEffect,
      "<chat_info><chatfx_id>" + effect + "</chatfx_id></chat_info>");
}

// The owner of a channel that new accounts join automatically greets the new user.
void Bots::Greet(const std::string& newcomer) {
  std::string room, owner, name;
  backend_.RunTransaction([&](Call& call) {
    // Takes the first channel by id that accepts newcomers and whose owner is a bot. The newcomer
    // must have a channel_person row there, or there is no greeting. The name is cut to 20
    // characters.
    Rows rows = call.database.Find(
        "SELECT r.id, c.creator, quoted(substr(p.name, 1, 20)) FROM channel c "
        "JOIN room r ON r.channel_id = c.id AND r.type = 0 JOIN channel_person p ON p.channel_id = "
        "c.id AND p.uid = :uid "
        "WHERE c.takes_newcomers AND c.creator NOT IN (SELECT uid FROM login) ORDER BY c.id",
        {{"uid", newcomer}});
    if (!rows.Next()) return;
    room = rows.GetText(0);
    owner = rows.GetText(1);
    name = rows.GetText(2);
  });
  if (room.empty()) return;
  SendChat(room, owner,
           {{"text", "<a href=\"@" + newcomer + "\">@" + EscapeHtml(name) +
                         "</a> 歡迎加入！這裡的人都很好聊，先來打個招呼吧 👋<br>"
                         "想讓大家認得你，就到「我的」換上自己的名字和照片。"},
            {"tag_users", newcomer}});
}

void Bots::Accept(const std::string& channel, const std::string& applicant) {
  std::string owner;
  backend_.RunTransaction([&](Call& call) {
    // Finds nothing if the owner has a login, so the request is left for that owner to decide.
    Rows rows = call.database.Find(
        "SELECT creator FROM channel WHERE id = :channel AND creator NOT IN (SELECT uid FROM "
        "login)",
        {{"channel", channel}});
    if (rows.Next()) owner = rows.GetText(0);
  });
  if (owner.empty()) return;
  backend_.CallAs(owner, "handleJoinRequest",
                  {{"channel_sn", channel}, {"target_uid", applicant}, {"is_accept", "1"}});
}

}  // namespace quorli
