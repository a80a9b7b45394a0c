#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/records/names.h"
#include "server/areas/relays.h"
#include "server/call.h"

namespace quorli {

struct OtherPurchase;

// One feature of the server: its tables, views and calls.
struct ServerArea {
  const char* tables;  // made when they are missing
  const char* views;   // temporary, so they always match this version of the program
  std::span<const CallEntry> calls;
};

const ServerArea& Accounts();
const ServerArea& Rights();
const ServerArea& Orders();
const ServerArea& Channels();
const ServerArea& Members();
const ServerArea& Chats();
const ServerArea& Notices();
const ServerArea& Posts();
const ServerArea& Topics();
const ServerArea& Votes();
const ServerArea& Kept();
const ServerArea& Classes();
const ServerArea& Shop();
const ServerArea& Items();
const ServerArea& Fishing();
const ServerArea& Gifts();
const ServerArea& Quizzes();
const ServerArea& StudyCards();
const ServerArea& Files();
const ServerArea& Answers();

std::span<const ServerArea* const> AllAreas();
// Makes the tables and columns that are missing, and throws for data of a newer server. If the
// server's address has changed, also rewrites all stored links to it. Older data don't name theirs.
void PrepareDatabase(const std::string& path, const std::string& first_address,
                     const std::string& address);
// All columns that hold texts, as "table" and "column".
std::vector<std::pair<std::string, std::string>> FindTextColumns(Database& database);
// Creates the temporary views; needed once for each connection.
void MakeViews(Database& database);

// Helpers shared between areas.

// Whether the text is one line of at most `max_size` bytes. Where clients escape it, that is enough
// for a title: "x < y" is one.
bool IsOneLine(std::string_view text, size_t max_size);
// Whether it is one without tags, too.
bool IsPlainLine(std::string_view text, size_t max_size);
// Whether people, channels and classes may be called so: it is such a line, and not blank.
bool IsName(std::string_view text, size_t max_size = 120);
// Whether the text is empty or an acceptable address of a picture or file.
bool IsAddress(std::string_view text);

// Whether the request's "email", "phone" and postal address are fit for a profile.
bool HasValidContactData(const Call& call);

// Returns whether the request knows the secret that `key` names. After 40 wrong guesses within five
// minutes, all are refused unchecked until these are over.
bool Guess(Call& call, const std::string& key, const std::function<bool()>& is_right);
// For whatever opens by a word, such as a gift code: the statement finds it, or the call is
// refused. All wrong words of the asker are counted together.
void RequireWord(Call& call, std::string_view statement, int refusal);

// Tells a room's members what the sender has done, after the commit. Clients tell each other too,
// but not while they have no line, nor when the sender has lost the right to it meanwhile. The
// session with the token "known_to" has made the call, and needs no telling.
void TellRoom(Work& work, const std::string& room, const std::string& sender, RelayType type,
              const DocNode& what, const std::string& known_to = {});
// The same for all members of a channel.
void TellChannel(Work& work, const std::string& channel, const std::string& sender, RelayType type,
                 const DocNode& what, const std::string& known_to = {});

// Sends the event to the bots after the commit.
void NotifyBots(Work& work, BotEvent event);

// Validates the fields that chats, posts, topics and materials have in common.
void RequireContent(Call& call);
// Says in a line what has been sent, for lists and notices: its words, or what kind of thing it is.
std::string Summarize(int64_t type, const std::string& text);
// Whoever got no answer may send a chat, post or material again days later, when the first answer
// is forgotten. Then this answers with what the call has made. False when it hasn't made anything
// yet.
template <class Record>
bool AnswerSent(Call& call, std::string_view key, const std::string& table) {
  return call.AnswerRecord<Record>(
      key, "SELECT * FROM my_" + table + " WHERE id = (SELECT id FROM " + table +
               " WHERE sending_key = :_call_key AND sending_key <> '')");
}

// Likes a post or topic, the target, which the view has. A negative type takes it back.
void Like(Call& call, const std::string& view, const std::string& target);
void AnswerLikers(Call& call, const std::string& view, const std::string& target);

// Refuses the call when the asker has too few coins.
void PayCoins(Call& call, int64_t coins);
void EarnCoins(Call& call, int64_t coins);
void AnswerCoins(Call& call);

// What a manager's action means for its ":target_uid" in ":channel"; empty unless it is true.
std::string FindMemberNotice(Database& database, int64_t method, const Values& member);

// Tells a channel's members what a manager has decided about one of them.
void TellOfMember(Work& work, const std::string& channel, const std::string& uid,
                  MemberAction action, const std::string& sender);

// Answers the record of the request's "channel_sn".
void AnswerChannel(Call& call);

enum class RoomType { kChannel = 0, kOwner = 1, kSchedule = 2 };

struct NewRoom {
  std::string channel = {};
  RoomType type = RoomType::kChannel;
  std::string member = {};    // for kOwner: the member who talks with the owner
  std::string schedule = {};  // for kSchedule
  std::string id = {};        // a new one, unless it is given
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
  int64_t time = 0;      // now, unless it is given
  std::string key = {};  // of the call that has sent it
};
// Returns the chat's id. Does not check permissions.
std::string AddChat(Database& database, const NewChat& chat);
// Posts the channel's welcome message, if it has one, in the channel's own name and relays it to
// the room.
void SendWelcome(Work& work, const std::string& channel, const std::string& uid);
// Somebody has come or gone: tells those who talk with them in private.
void TellPartners(Work& work, const std::string& uid, const std::string& channel);

enum class NoticeType {
  kContent = 1,
  kJoinRequest = 2,
  kInvitation = 4,
  kSubscription = 9,
  kSchedule = 10,
  kDecision = 15,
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
  // Or the place where it leads: "room ID", "topic ID", "question BANK ID" or "price".
  std::string redeem_code = {};
  int64_t time = 0;          // now, unless it is given
  std::string subject = {};  // the content, unless it is given
};
// All notices pass here. A newer one of the same sender and subject takes an unread one's place.
void Notify(Work& work, const std::string& uid, const Notice& notice);
// The user's programs ask for the notices again, except the one that has made the call, if its
// token is given.
void TellOfNotices(Work& work, const std::string& uid, const std::string& known_to = {});
// Tells somebody what the work's asker has decided about them in a channel.
void NotifyOfDecision(Work& work, const std::string& channel, const std::string& uid,
                      const std::string& decision);
// Notifies the members who have the channel's notifications on, except the sender.
void NotifyMembers(Work& work, const std::string& channel, const Notice& notice);
// Removes the managers' notices of a join request that is settled, and the applicant's answer.
void RemoveJoinNotices(Work& work, const std::string& channel, const std::string& applicant);
void NotifyManagers(Work& work, const std::string& channel, const Notice& notice);

// What somebody has written, and the request reports for the reason in its "type".
struct ReportedContent {
  std::string id = {};
  std::string author = {};
  std::string channel = {};
  std::string text = {};  // plain
  std::string room = {};  // of a chat
  bool is_private = false;
};
void Report(Call& call, const ReportedContent& content);

// Refusals of submitChannel and submitSchedule: a name that isn't acceptable, and a price without
// payee data.
inline constexpr int kBadName = 910, kNoPayee = 942;

// The price with the call's "discount_code", if there is one for that channel.
int64_t Discount(Call& call, const std::string& channel, int64_t price);
// Checks the call's "account" and "passwd" of a third-party app.
OtherPurchase FindOtherPurchase(Call& call, const std::string& app, const std::string& product);

}  // namespace quorli
