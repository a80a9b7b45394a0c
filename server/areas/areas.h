#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "server/call.h"

namespace quorli {

// A field of the community's life: what it keeps, and the calls that deal with it.
struct Area {
  const char* tables;  // made when they are missing
  const char* views;   // of this connection, and so always those of this version of the program
  std::span<const CallEntry> calls;
};

const Area& Accounts();
const Area& Channels();
const Area& Chats();
const Area& Notices();
const Area& Posts();
const Area& Schedules();
const Area& Purchases();
const Area& Items();
const Area& Quizzes();
const Area& Files();

std::span<const Area* const> AllAreas();
// Makes the tables that are missing. When the server has another address than before, so has
// everything that lies on it.
void PrepareDatabase(const std::string& path, const std::string& old_address,
                     const std::string& address);
// What each connection needs.
void MakeViews(Database& database);

// What the areas do for each other.

void RequireMember(Call& call, const std::string& channel);
void RequireManager(Call& call, const std::string& channel);
// A line of text without tags, of so many bytes.
bool IsPlainLine(std::string_view text, size_t max_size);
// Where pictures and files may lie: nowhere, or in the web.
bool IsAddress(std::string_view text);

// Once the call is done.
void TellMembers(Call& call, Occasion occasion);

// The parts that posts, topics and materials have in common.
void RequireContent(const Call& call);

// What a member reads when a manager has done that with him; empty for what there isn't.
std::string_view GetDeedNotice(int64_t method);

// Makes somebody a member of the channels that are open to newcomers.
void AdmitNewcomer(Call& call, const std::string& uid);
// Channels of who leaves for good pass on to the member who has been there for longest.
void LeaveAllChannels(Call& call);

enum class RoomType { kChannel = 0, kOwner = 1, kSchedule = 2 };

struct NewRoom {
  std::string channel = {};
  RoomType type = RoomType::kChannel;
  std::string member = {};    // who talks with the channel's owner
  std::string schedule = {};  // whose viewers talk
};
std::string OpenRoom(Database& database, const NewRoom& room);

struct NewChat {
  std::string room = {};
  std::string sender = {};
  int type = 0;
  std::string text = {};
  std::string image = {};
  std::string content = {};
  int size = 0;
  int duration = 0;
  std::string root = {};
  std::string reply_post = {};
  std::string reply_chat = {};
  bool is_shared = false;
  int64_t time = 0;  // now, unless it is given
};
// Answers its id. Rights are the caller's matter.
std::string AddChat(Database& database, const NewChat& chat);
// The owner greets a new member if the channel has words for that. Everybody in its room hears it,
// whoever has let the newcomer in.
void Welcome(Call& call, const std::string& channel, const std::string& uid);

enum class NoticeType {
  kContent = 1,
  kJoinRequest = 2,
  kSubscription = 9,
  kSchedule = 10,
  kMention = 16,
  kOwnerRoomMention = 17,
  kCode = 18,
};

struct Notice {
  NoticeType type = NoticeType::kContent;
  std::string text = {};
  std::string sender = {};
  std::string channel = {};
  std::string content = {};
  std::string redeem_code = {};
  int64_t time = 0;  // now, unless it is given
};
void Notify(Call& call, const std::string& uid, const Notice& notice);
void NotifyManagers(Call& call, const std::string& channel, const Notice& notice);

// Who sells something has to say where the money should go: submitChannel, submitSchedule.
inline constexpr int kNoPayee = 942;

// The price with the call's "discount_code", if there is one for that channel.
int64_t Discount(Call& call, const std::string& channel, int64_t price);

struct Payment {
  std::string subscription = {};
  std::string ticket = {};
  int64_t price = 0;
};
// Answers the address of the page where it is made.
std::string OpenPayment(Call& call, const Payment& payment);
// The user has paid, or not. Answers the status that the payment page ends with.
int FinishPayment(Call& call, const std::string& token, bool is_paid);
// Whether the call's "account" and "passwd" belong together in somebody else's app.
bool CheckOtherApp(Call& call, const std::string& app);

// The first page that a client asks for is the newest one. From a first id on it wants all that
// is newer, that one included; below a last id, what came just before. Rows come oldest first.
struct ListPage {
  std::string_view from;   // "my_chat WHERE room_id = :session_sn"
  std::string_view first;  // the parameters' names
  std::string_view last;
  std::string_view count;  // 0 is no limit
};
std::string PageStatement(const Call& call, const ListPage& page);

}  // namespace quorli
