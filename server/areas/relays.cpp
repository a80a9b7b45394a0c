/*
 * Turns a client's short request into the message that a room's members receive. ComposeRelay
 * reads the request, checks that the sender belongs to the room and, for some types, manages it,
 * and then lets Compose pick the statements for the type. Composer runs them all with one set of
 * values, in which the room, the sender and the channel take precedence over fields of the same
 * name in the request. The rows found make up the message, and a missing row usually drops the
 * relay altogether. At the end ComposeRelay adds who may hear it and, for a class, a second text
 * without addresses.
 */
#include "server/areas/relays.h"

#include <algorithm>
#include <string_view>

#include "app/backend/records/channel_fields.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/schedule_fields.h"
#include "kit/base/documents/doc_node.h"
#include "server/areas/areas.h"
#include "server/areas/record_answer.h"

namespace quorli {
namespace {

// Composes one relay: its statements know the room, its channel, the sender, and the fields of what
// the client has sent.
class Composer {
 public:
  Composer(Database& database, const std::string& room, const std::string& sender,
           const DocNode& request)
      : database_(database), values_{{"room", room}, {"sender", sender}} {
    for (const DocNode& field : request.children()) {
      // Of two fields with the same name the first one counts, as emplace leaves an existing entry
      // alone.
      values_.emplace(field.name(), field.value());  // never replaces the room or the sender
    }
    // Unlike the fields above, this one replaces: a "channel" in the request must not decide which
    // channel the statements check. It has to come after the room is in the values, because the
    // statement looks the channel up by it.
    values_.insert_or_assign("channel", FindText("SELECT channel_id FROM room WHERE id = :room"));
  }

  // No row and an empty column both give an empty text. Where the difference matters, use Has or
  // FindParts.
  std::string FindText(std::string_view statement) const {
    Rows rows = database_.Find(statement, values_);
    return rows.Next() ? std::string(rows.GetText(0)) : "";
  }
  int64_t FindNumber(std::string_view statement) const {
    Rows rows = database_.Find(statement, values_);
    return rows.Next() ? rows.GetNumber(0) : 0;
  }
  bool Has(std::string_view statement) const { return database_.Find(statement, values_).Next(); }
  std::string FindNotice(int64_t method) const {
    return FindMemberNotice(database_, method, values_);
  }

  // A gift reaches the others once for each time that it was paid.
  bool TakeGift() const {
    // Two payments for the same emoji are two rows, and LIMIT 1 takes one of them, so they allow
    // two relays and no third. The row is then deleted by its id, which leaves the other payments
    // in place.
    const std::string id =
        FindText("SELECT id FROM live_gift WHERE uid = :sender AND emoji_id = @emoji_id LIMIT 1");
    return !id.empty() && database_.Change("DELETE FROM live_gift WHERE id = :id", {{"id", id}});
  }

  template <class Record>
  std::optional<DocNode> FindRecord(std::string_view name, std::string_view statement) const {
    // AppendRecords puts its records below a parent node. This one serves only for that, and its
    // first child is what the caller gets.
    DocNode found;
    int64_t space = 1;  // for one record
    AppendRecords(name, &Schema<Record>, database_.Find(statement, values_), &found, &space,
                  kRelayed);
    if (found.children().empty()) return std::nullopt;
    return found.children().front();
  }

  // A message of a few fields, each with the first column that its statement finds. Nothing when
  // one of them finds none.
  struct Part {
    std::string_view name;
    std::string_view statement;
  };
  // The condition in a part's statement is also a check: as soon as one finds no row, the whole
  // message is given up, even if earlier parts were found. To permit something only under a
  // condition, it is enough to put the condition into one part.
  std::optional<DocNode> FindParts(std::string_view name, std::span<const Part> parts) const {
    DocNode message(name);
    for (const Part& part : parts) {
      Rows rows = database_.Find(part.statement, values_);
      if (!rows.Next()) return std::nullopt;
      message.AddChild(part.name).set_value(rows.GetText(0));
    }
    return message;
  }

 private:
  Database& database_;
  Values values_;
};

using Part = Composer::Part;

// A SELECT without a table has one row, so this part adds a value and checks nothing.
constexpr Part kRoomId = {"session_sn", "SELECT :room"};
constexpr Part kChannelId = {"channel_sn", "SELECT :channel"};
// Ties the class to the room's channel. The parts below look up a class by its id alone, so a list
// that uses them needs this one too.
constexpr Part kScheduleId = {
    "schedule_sn", "SELECT id FROM schedule WHERE id = :schedule_sn AND channel_id = :channel"};
constexpr Part kPlayUrl = {"play_url", "SELECT video_url FROM schedule WHERE id = :schedule_sn"};
constexpr Part kVodUrl = {"vod_url", "SELECT vod_url FROM schedule WHERE id = :schedule_sn"};
constexpr Part kStreamState = {"stream_state",
                               "SELECT stream_state FROM schedule WHERE id = :schedule_sn"};

// The chat must be marked as hidden before the relay is asked for, and the sender must be listed
// for it in chat_moderator. The text is the one stored by then, not one that the client sends.
constexpr Part kRemovedParts[] = {
    kRoomId,
    {"chat_sn",
     "SELECT chat_id FROM chat_moderator WHERE chat_id = :chat_sn AND room_id = :room "
     "AND uid = :sender AND hidden"},
    {"text", "SELECT text FROM chat WHERE id = :chat_sn"}};
constexpr Part kSharedParts[] = {
    kRoomId,
    {"chat_sn",
     "SELECT chat_id FROM chat_moderator WHERE chat_id = :chat_sn AND room_id = :room "
     "AND uid = :sender"},
    {"shared", "SELECT shared FROM chat WHERE id = :chat_sn"}};
// The second part makes sure that the chat is in this room; the third can then go by the id alone.
constexpr Part kReadParts[] = {
    kRoomId,
    {"chat_sn", "SELECT id FROM chat WHERE id = :chat_sn AND room_id = :room"},
    {"seq", "SELECT seq FROM chat WHERE id = :chat_sn"}};
constexpr Part kLikeParts[] = {kRoomId, {"emoji_id", "SELECT @emoji_id"}};
constexpr Part kMutedParts[] = {kRoomId, {"muted", "SELECT is_muted FROM room WHERE id = :room"}};
constexpr Part kEffectParts[] = {kRoomId,
                                 {"chatfx_id", "SELECT id FROM chat_effect WHERE id = :chatfx_id"}};
constexpr Part kLiveParts[] = {kScheduleId, kChannelId, kPlayUrl, kVodUrl, kStreamState};
constexpr Part kAudioParts[] = {
    kScheduleId,  kChannelId,
    kPlayUrl,     kVodUrl,
    kStreamState, {"audio_room_id", "SELECT audio_room_id FROM schedule WHERE id = :schedule_sn"}};
// Fields that lead to a class's video or audio. ComposeRelay empties them in the reduced text, so
// a new field with such an address belongs here as well.
constexpr std::string_view kStreamFields[] = {"video_url", "play_url", "vod_url", "audio_room_id"};
constexpr int kFirstGift = 11;  // in the client's catalogue, where the free likes come before
// Starts with a space because it is joined directly to "SELECT is_muted" and the like.
constexpr char kOfTarget[] = " FROM member WHERE channel_id = :channel AND uid = :target_uid";

// Decides two things in ComposeRelay: that the sender has to manage the room, and that the relay
// names no speaker. A new type that isn't listed here is open to ordinary members.
bool IsForManagers(RelayType type) {
  switch (type) {
    case RelayType::kSchedule:
    case RelayType::kLiveStream:
    case RelayType::kChannel:
    case RelayType::kMember:
    case RelayType::kAudioRoom:
    case RelayType::kMuted:
    case RelayType::kPosts:
      return true;
    default:
      return false;
  }
}

std::optional<DocNode> ComposeMember(const Composer& composer) {
  // The parts only hold views of their statements, so these strings have to live until FindParts
  // is done.
  const std::string of_target = kOfTarget;
  const std::string muted = "SELECT is_muted" + of_target, proxy = "SELECT is_proxy" + of_target,
                    grant = "SELECT grant_status" + of_target;
  // The last three read the target's row in member. Without such a row there is no relay.
  const Part parts[] = {kChannelId,
                        {"target_uid", "SELECT :target_uid"},
                        {"method", "SELECT @method"},
                        {"is_muted", muted},
                        {"is_proxy", proxy},
                        {"grant_status", grant}};
  std::optional<DocNode> member = composer.FindParts("member", parts);
  if (!member) return std::nullopt;
  const int64_t method = composer.FindNumber("SELECT @method");
  // Without a method the members just learn the new state, and no notice goes with it.
  if (method <= 0) return member;
  const std::string words = composer.FindNotice(method);
  if (words.empty()) return std::nullopt;
  DocNode& notice = member->AddChild("notif");
  notice.AddChild("name").set_value(
      composer.FindText("SELECT name || '：' FROM channel WHERE id = :channel"));
  notice.AddChild("text").set_value(words);
  return member;
}

std::optional<DocNode> Compose(const Composer& composer, RelayType type) {
  switch (type) {
    // Without what was said last: members who block each other don't see the same. Each of the two
    // in a private room sees the other's name and picture.
    case RelayType::kSession:
      return composer.FindRecord<ChatSession>(
          "session",
          "SELECT id, channel_id, schedule_id, type, is_muted, pinned_chat_id, "
          "iif(type = 1, NULL, creator) AS creator, iif(type = 1, NULL, name) AS name, "
          "iif(type = 1, NULL, image) AS image, id IN (SELECT id FROM deserted_room) "
          "AS is_deserted FROM room_record WHERE id = :room");
    case RelayType::kChat: {
      // The client only gives an id. If that chat is somebody else's, in another room or hidden,
      // nothing is found and nothing is sent.
      std::optional<DocNode> chat =
          composer.FindRecord<Chat>("chat_info",
                                    "SELECT * FROM chat_record WHERE id = :id AND room_id = :room "
                                    "AND sender_uid = :sender AND NOT hidden");
      if (chat) chat->AddChild("session_sn").set_value(composer.FindText("SELECT :room"));
      return chat;
    }
    case RelayType::kChatRemoved:
      return composer.FindParts("chat", kRemovedParts);
    case RelayType::kShared:
      return composer.FindParts("chat", kSharedParts);
    case RelayType::kRead:
      return composer.FindParts("chatread", kReadParts);
    case RelayType::kLike:
      // Emoji 10 goes out freely; emoji 11 first uses up a row in live_gift and is dropped if
      // there is none.
      if (composer.FindNumber("SELECT @emoji_id") >= kFirstGift && !composer.TakeGift()) {
        return std::nullopt;
      }
      return composer.FindParts("like", kLikeParts);
    case RelayType::kMuted:
      return composer.FindParts("mute", kMutedParts);
    case RelayType::kPosts:
      // A span of one part, made from the single constant.
      return composer.FindParts("posts", {&kChannelId, 1});
    case RelayType::kTopics:
      return composer.FindParts("topics", {&kChannelId, 1});
    case RelayType::kChatEffect:
      return composer.FindParts("chat_info", kEffectParts);
    case RelayType::kLiveStream:
      return composer.FindParts("schedule", kLiveParts);
    case RelayType::kAudioRoom:
      return composer.FindParts("schedule", kAudioParts);
    case RelayType::kMember:
      return ComposeMember(composer);
    case RelayType::kSchedule: {
      std::optional<DocNode> schedule =
          composer.FindRecord<Schedule>("schedule",
                                        "SELECT * FROM schedule_record WHERE id = :schedule_sn "
                                        "AND channel_id = :channel");
      if (!schedule) return std::nullopt;
      // ComposeRelay looks for this child to tell that the message is about a class; without it
      // there would be no reduced text.
      schedule->AddChild("schedule_sn").set_value(composer.FindText("SELECT :schedule_sn"));
      schedule->AddChild("channel_sn").set_value(composer.FindText("SELECT :channel"));
      return schedule;
    }
    case RelayType::kChannel: {
      std::optional<DocNode> channel =
          composer.FindRecord<Channel>("channel", "SELECT * FROM my_channel WHERE id = :channel");
      if (channel) channel->AddChild("channel_sn").set_value(composer.FindText("SELECT :channel"));
      return channel;
    }
    default:
      return std::nullopt;
  }
}

}  // namespace

// For the types that return true at once nothing is looked up. That the sender is in the room at
// all is checked in ComposeRelay, so a yes from here isn't enough on its own.
bool MayRelay(Database& database, RelayType type, const std::string& room, const std::string& uid) {
  switch (type) {
    case RelayType::kWatching:
    case RelayType::kStoppedWatching:
    case RelayType::kRead:
    case RelayType::kChatRemoved:
      return true;
    case RelayType::kChat:
      return false;
    default:
      return database
          .Find("SELECT 1 FROM room_member WHERE room_id = :room AND uid = :uid AND speaks",
                {{"room", room}, {"uid", uid}})
          .Next();
  }
}

bool IsAboutChats(RelayType type) {
  return type == RelayType::kSession || type == RelayType::kChat || type == RelayType::kShared ||
         type == RelayType::kChatEffect;
}

std::optional<RelayBody> ComposeRelay(Database& database, RelayType type, const std::string& room,
                                      const std::string& sender, const std::string& body) {
  DocNode request;
  request.ReadXml(body);
  const Composer composer(database, room, sender, request);
  // The server also speaks for the community itself.
  if (!composer.Has("SELECT 1 FROM room_member WHERE room_id = :room AND uid = :sender "
                    "UNION ALL SELECT 1 FROM room WHERE id = :room AND channel_id = :sender")) {
    return std::nullopt;
  }
  if (IsForManagers(type) && !composer.Has("SELECT 1 FROM room_member WHERE room_id = :room "
                                           "AND uid = :sender AND manages")) {
    return std::nullopt;
  }
  if (type == RelayType::kWatching || type == RelayType::kStoppedWatching) {
    const std::string schedule =
        composer.FindText("SELECT schedule_id FROM room WHERE id = :room AND type = 2");
    // For these types the body is the bare id of the class. The test for an empty one comes first:
    // in a room without a class, an empty body would otherwise match.
    if (schedule.empty() || body != schedule) return std::nullopt;
    return RelayBody{schedule};
  }
  // The text goes to many members, so views that use asker() must not answer for whoever asked
  // last. The asker isn't put back afterwards.
  database.set_asker("");
  std::optional<DocNode> message = Compose(composer, type);
  if (!message) return std::nullopt;
  RelayBody relay{message->WriteXml()};
  // Whoever has blocked the speaker doesn't hear it. What managers do concerns everybody.
  if (type == RelayType::kChatRemoved || type == RelayType::kShared) {
    // The speaker is the author of the chat, not the sender of the relay. When a moderator hides
    // Ann's chat, it is Ann whom a member may have blocked.
    relay.speaker = composer.FindText("SELECT sender FROM chat WHERE id = :chat_sn");
  } else if (!IsForManagers(type)) {
    relay.speaker = sender;
  }
  // A new owner is everybody's business.
  if (type == RelayType::kMember &&
      composer.FindNumber("SELECT @method") != static_cast<int>(MemberAction::kMakeOwner)) {
    relay.target_uid = composer.FindText("SELECT :target_uid");
  }
  if (const DocNode* schedule = message->Find("schedule_sn")) {
    relay.schedule = schedule->value();
    // The full text has been written already, so emptying the fields now affects the reduced text
    // alone. They stay in the message as empty fields instead of vanishing from it.
    for (DocNode& field : message->children()) {
      if (std::ranges::count(kStreamFields, field.name())) field.set_value("");
    }
    relay.reduced_text = message->WriteXml();
  }
  return relay;
}

}  // namespace quorli
