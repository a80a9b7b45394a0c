// What another member relays may be anything. It can't change what somebody else has said, nor say
// something in their name.
#include <algorithm>
#include <cstdlib>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "fuzz/word_tree.h"
#include "kit/base/tasks/main_thread.h"

namespace quorli {
namespace {

// MakeTree opens one of these for a first byte from 128 to 207, and the second byte picks which:
// 200 and 9 open "reply_chat", as 9 % 8 is 1.
constexpr std::string_view kParents[] = {"sender",    "reply_chat", "reply_post", "chat_list",
                                         "last_chat", "notif",      "schedule",   "channel"};
constexpr std::string_view kFields[] = {"id",          "session_sn",     "chat_sn",
                                        "schedule_sn", "channel_sn",     "uid",
                                        "text",        "display_text",   "seq",
                                        "type",        "hidden",         "shared",
                                        "root_id",     "target_uid",     "method",
                                        "is_muted",    "is_proxy",       "grant_status",
                                        "creator",     "status",         "audio_room_id",
                                        "emoji_id",    "chatfx_id",      "muted",
                                        "start_time",  "name",           "last_chat_text",
                                        "schedule_id", "pinned_chat_id", "channel_id"};
// Many are ids that the store knows, so that relays can hit them: 7 is the user, 8 the sender, 10
// the channel, 20 and 21 the rooms, 30 the schedule and 100 the user's chat. Others, such as 9, 22
// and 101, name nothing at the start.
constexpr std::string_view kValues[] = {
    "",  "0",  "1",   "2",   "3",          "-1",           "7",
    "8", "9",  "10",  "20",  "21",         "30",           "100",
    "x", "22", "101", "1e9", "2147483647", "2024/1/2 3:4", "<a href=\"@7\">@me</a>",
    "<"};

// What a relay has to say to mean anything; the fuzzer's words come first and
// so win.
constexpr char kLeast[] = R"(<Least>
  <session_sn>20</session_sn> <schedule_sn>30</schedule_sn> <channel_sn>10</channel_sn>
  <chat_sn>100</chat_sn> <target_uid>7</target_uid> <id>101</id> <sender><uid>8</uid></sender>
</Least>)";

class NoConnection : public HTTPConnection {
  bool Submit(RefPtr<HTTPRequest>) override { return false; }
  void Cancel(HTTPRequest&) override {}
  void CancelAll() override {}
  void SetRewrite(const std::string&, const std::string&) override {}
  bool RewriteUrl(std::string*) const override { return false; }
};

// Room 20 holds the one chat that the user has written, which the relays must not reword. Room 21
// starts without chats and belongs to the schedule 30.
constexpr char kRooms[] = R"(<l>
  <o><id>20</id><channel_id>10</channel_id>
    <chat_list><id>100</id><seq>1</seq><text>mine</text><sender><uid>7</uid></sender></chat_list>
  </o>
  <o><id>21</id><channel_id>10</channel_id><schedule_id>30</schedule_id><type>2</type></o>
</l>)";

void Read(std::string_view xml, auto& list) {
  DocNode node;
  node.ReadXml(xml);
  list.ReadNode(node);
}

// Chat 100 in room 20 must still come from 7 and say "mine", unless it is hidden. Every other
// chat, even one with the id 100 in room 21, must name 8, who sends all the relays.
bool IsHonest(const ChatSession& room, const Chat& chat) {
  const bool is_users = room.id == "20" && chat.id == "100";
  if (!is_users) return chat.sender->uid == "8";
  return chat.sender->uid == "7" && (chat.hidden || chat.text == "mine");
}

}  // namespace
}  // namespace quorli

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  NoConnection connection;
  GameCenter store({.connection = connection});
  store.user.uid = "7";
  Read(kRooms, store.chat_sessions);
  Read("<l><o><id>10</id></o></l>", store.channels);
  Read("<l><o><id>30</id><channel_id>10</channel_id></o></l>", store.schedules);
  DocNode least;
  least.ReadXml(kLeast);
  // Each pass takes at least two bytes, so the loop ends. The length is cut to what is left: of 10
  // bytes with a length byte of 200, the body gets 8 and size becomes 0.
  while (size > 2) {
    // A type, the length of a body, and the body.
    const size_t length = std::min<size_t>(data[1], size - 2);
    DocNode body = Vocabulary{kParents, kFields, kValues}.MakeTree(data + 2, length);
    body.set_name("relay");
    for (const DocNode& field : least.children()) body.children().push_back(field);
    store.ApplyMessage({.type = RelayType{static_cast<uint8_t>(data[0] % 17)},
                        .sender = "8",
                        .body = body.WriteXml(),
                        .second_number = -1});
    data += 2 + length;
    size -= 2 + length;
  }
  // Checked once after all the relays, so a forgery may also be built up over several of them.
  for (const RefPtr<ChatSession>& room : store.chat_sessions) {
    for (const RefPtr<Chat>& chat : room->chat_list) {
      if (!IsHonest(*room, *chat)) std::abort();
    }
  }
  // Runs before the return, while the store and the connection, which are locals, still exist.
  DropMainThreadWork();
  return 0;
}
