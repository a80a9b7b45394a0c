/*
 * Decides who comes into a channel and what managers may do with its members. JoinChannel either
 * lets the asker in at once or files a request, which HandleJoinRequest later accepts or rejects.
 * HandleMember carries out the numbered decisions of kDecisions, whose order it shares with
 * MemberAction and FindMemberNotice. The handlers check input and rights first, then leave larger
 * changes to the functions of server/membership, and then answer with the new state. TellOfMember
 * passes the change on to the channel and to the member's partners.
 */
#include <algorithm>

#include "app/backend/records/channel_fields.h"
#include "server/areas/areas.h"
#include "server/membership/membership.h"
#include "server/passwords.h"

namespace quorli {
namespace {

// A join code has status 0 until somebody uses it. It is unique across all channels, so a code
// alone identifies its row.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS join_serial (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  code TEXT NOT NULL UNIQUE,
  create_time INTEGER NOT NULL,
  status INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS join_serial_by_channel ON join_serial (channel_id, id);
)sql";

// The view has rows of every grant_status and also holds e-mail addresses and join answers, so a
// query for ordinary members has to choose its rows and columns, as SearchUsers does.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW channel_member AS
SELECT m.channel_id, m.uid, m.grant_status, m.is_muted, m.is_proxy, m.bypass_pay, m.join_answer,
  m.join_image, m.join_time, m.nickname, m.avatar, u.email, u.name, u.photo AS thumbnail,
  EXISTS (SELECT 1 FROM active_subscription a WHERE a.channel_id = m.channel_id AND a.uid = m.uid)
    AS is_unlock
FROM member m JOIN user u ON u.uid = m.uid;
)sql";

// Refusals of these calls.
constexpr int kUnderReview = 3, kWrongAnswer = 4, kNoSuchCode = 5, kUsedCode = 6;  // joinChannel
// The numbers are only unique within a call: 3 is kUnderReview in joinChannel, and 4 is
// kWrongAnswer there but kTooManyCodes in generateJoinSerials.
constexpr int kMayNotComeIn = 3;  // handleJoinRequest
constexpr int kTooManyCodes = 4;  // generateJoinSerials

// Whoever passes the community's check need not pay where the owner says so.
bool IsCheckEnough(Call& call) {
  // A free channel gives false, since there is no payment to be spared.
  return call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND price > 0 AND auth_bypass_pay");
}

// Returns whether the asker passes the check by a password or code. Others have to be reviewed.
bool PassesCheck(Call& call) {
  // The rule becomes part of the SQL text, so it has to be a constant from this code and never
  // something out of the request.
  const auto has_rule = [&](const char* rule) {
    return call.Has(std::string("SELECT 1 FROM channel WHERE id = :channel_sn AND ") + rule);
  };
  const bool has_answer = !call.Get("join_answer").empty();
  // In a public channel an answer only helps where passing the check replaces the payment. It
  // isn't judged here: false sends it to the managers.
  if (has_rule("is_public")) {
    Call::Require(has_answer && has_rule("auth_bypass_pay"));
    return false;
  }
  Call::Require(has_answer, kInvalid);  // which is no guess either
  // A wrong password ends the call inside RequireWord, so the line after it is reached only with
  // the right one. An unset password matches nothing.
  if (has_rule("auth_type = 1")) {
    RequireWord(call,
                "SELECT 1 FROM channel WHERE id = :channel_sn AND password <> '' "
                "AND password = :join_answer",
                kWrongAnswer);
    return true;
  }
  // With any other auth_type the answer is something for people to read, so it becomes a request.
  if (!has_rule("auth_type = 2")) return false;
  // The first step tells an unknown code from a used one. The UPDATE then checks and marks the
  // code in one statement, so it lets in one person only: a second attempt changes no row and gets
  // kUsedCode. It needn't name the channel, because the code is unique and was just found in this
  // one. Codes are stored in capitals, hence upper().
  RequireWord(call,
              "SELECT 1 FROM join_serial WHERE code = upper(:join_answer) "
              "AND channel_id = :channel_sn",
              kNoSuchCode);
  Call::Require(call.Change("UPDATE join_serial SET status = 1 "
                            "WHERE code = upper(:join_answer) AND status = 0"),
                kUsedCode);
  return true;
}

void JoinChannel(Call& call) {
  const std::string channel = call.GetRequired("channel_sn");
  // The limit counts bytes, so a text in Chinese reaches it with far fewer than 2000 characters.
  Call::Require(call.Get("join_answer").size() <= 2000, kInvalid);
  Call::Require(IsAddress(call.Get("join_image")), kInvalid);
  const bool is_checked = FindEntrance(call, channel, call.asker) == Entrance::kGuarded;
  // A false result means that the answer needs a review. A wrong password or code doesn't get this
  // far, since PassesCheck ends the call itself.
  if (is_checked && !PassesCheck(call)) {
    Call::Require(!call.Has("SELECT 1 FROM member WHERE channel_id = :channel_sn "
                            "AND uid = asker() AND grant_status = GrantStatus::kPending"),
                  kUnderReview);
    AskToComeIn(call, channel, call.asker, call.Get("join_answer"), call.Get("join_image"));
  } else {
    // The last argument is true only if a check was really passed. Whoever comes in through an
    // unguarded entrance gets false, even where the owner lets the check replace the payment.
    LetIn(call, channel, call.asker, is_checked && IsCheckEnough(call));
  }
  AnswerChannel(call);
}

void PinChannel(Call& call) {
  // A flag of 1 stores the current time and 0 stores 0, which unpins the channel.
  Call::Require(call.Change("UPDATE member SET pin_time = @flag * unixepoch() "
                            "WHERE channel_id = :channel_sn AND uid = asker()"),
                kNotFound);
  call.AnswerFields<Channel>(
      "SELECT pin_time FROM member WHERE channel_id = :channel_sn AND uid = asker()");
}

void SetPersonalInfo(Call& call) {
  // An empty nickname skips IsName, so that a member can take the nickname back.
  Call::Require(call.Get("nickname").empty() || IsName(call.Get("nickname")), kBadName);
  Call::Require(IsAddress(call.Get("avatar_url")), kInvalid);
  Call::Require(call.Change("UPDATE member SET nickname = :nickname, avatar = :avatar_url "
                            "WHERE channel_id = :channel_sn AND uid = asker()"),
                kNotFound);
}

// What members are told of a manager's decision, by the call's "method", and what is true of them
// afterwards.
struct Decision {
  const char* notice;
  // This is an SQL condition on the member's row. FindMemberNotice uses it to see whether the
  // decision still holds.
  const char* result;
  bool is_for_owner = false;  // managers may not do it
};
// The entry at index method - 1 belongs to that method, so 1 is muting and 3 is removal. A new
// decision needs a value of MemberAction, an entry at the matching place and a case in
// HandleMember.
constexpr Decision kDecisions[] = {
    {"你暫時不能在這裡發言了。", "is_muted"},
    {"你可以在這裡發言了。", "NOT is_muted"},
    {"你已經不在這個社群裡了。", "grant_status > GrantStatus::kMember"},
    {"你現在是這裡的管理員。", "is_proxy", true},
    {"你不再是這裡的管理員。", "NOT is_proxy", true},
    {"你現在是這個社群的主持人。", "uid = (SELECT creator FROM channel WHERE id = channel_id)",
     true},
};

void AnswerMemberState(Call& call, const std::string& channel) {
  // The row is read after the change, so callers have to finish their updates first. The query
  // takes the channel from channel_sn and not from the argument, so both must name the same one.
  call.AnswerFields<Subscriber>(
      "SELECT is_muted, is_proxy, grant_status FROM member "
      "WHERE channel_id = :channel_sn AND uid = :target_uid");
  TellOfMember(call, channel, call.Get("target_uid"),
               static_cast<MemberAction>(call.GetNumber("method")), call.asker);
}

bool IsOwner(Call& call) {
  return call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND creator = asker()");
}

// The owner decides about everybody else, managers about those who don't manage.
void RequireMayDecide(Call& call) {
  // For the owner only the target's owning the channel is an obstacle, for a manager already the
  // target's managing it. So manager M can't mute manager N, but the owner can, and nobody decides
  // about the owner.
  Call::Require(
      !call.Has("SELECT 1 FROM standing WHERE channel_id = :channel_sn "
                "AND uid = :target_uid AND " +
                std::string(IsOwner(call) ? "owns" : "manages")));
}

// Only the owner puts out whoever has paid.
void RequireMayPutOut(Call& call) {
  Call::Require(IsOwner(call) ||
                !Holds(call, call.Get("channel_sn"), call.Get("target_uid"), "subscription"));
}

void HandleMember(Call& call) {
  const std::string &channel = call.Get("channel_sn"), &target = call.Get("target_uid");
  const int64_t method = call.GetNumber("method");
  // This keeps the index below within the table: with six entries, 0 and 7 are refused.
  Call::Require(method >= 1 && method <= std::ssize(kDecisions), kInvalid);
  const Decision& decision = kDecisions[method - 1];
  Call::Require(Holds(call, channel, target, "member"), kNotFound);
  Call::Require(!decision.is_for_owner || IsOwner(call));
  RequireMayDecide(call);
  const auto action = static_cast<MemberAction>(method);
  switch (action) {
    case MemberAction::kMute:
    case MemberAction::kUnmute:
      // The first = assigns and the second compares, so method 1 stores 1 and method 2 stores 0.
      call.Change(
          "UPDATE member SET is_muted = @method = 1 "
          "WHERE channel_id = :channel_sn AND uid = :target_uid");
      break;
    case MemberAction::kRemove:
      RequireMayPutOut(call);
      EndMembership(call, channel, target);
      break;
    case MemberAction::kMakeManager:
      MakeManager(call, channel, target);
      break;
    case MemberAction::kRemoveManager:
      EndManagement(call, channel, target);
      break;
    case MemberAction::kMakeOwner:
      // Afterwards the target is the creator and IsOwner no longer holds for the asker, so the
      // checks of rights have to come before the switch.
      MakeOwner(call, channel, target);
      break;
  }
  AnswerMemberState(call, channel);
  // Removal and a new owner send no notification from here, but their words still go into the
  // answer below.
  if (action != MemberAction::kRemove && action != MemberAction::kMakeOwner) {
    NotifyOfDecision(call, channel, target, std::string("改了你在這裡的權限：") + decision.notice);
  }
  DocNode& notice = call.answer.AddChild("notif");
  notice.AddChild("name").set_value(
      call.FindText("SELECT name || '：' FROM channel WHERE id = :channel_sn"));
  notice.AddChild("text").set_value(decision.notice);
}

void HandleJoinRequest(Call& call) {
  const std::string &channel = call.Get("channel_sn"), &applicant = call.Get("target_uid");
  // Once a request has been decided it is no longer pending, so a second decision on it gets
  // kNotFound.
  Call::Require(call.Has("SELECT 1 FROM member WHERE channel_id = :channel_sn "
                         "AND uid = :target_uid AND grant_status = GrantStatus::kPending"),
                kNotFound);
  if (call.GetFlag("is_accept")) {
    // The request stays, since the applicant may be able to come in later.
    Call::Require(MayComeIn(FindEntrance(call, channel, applicant)), kMayNotComeIn);
    // Being accepted by a manager counts as passing the check, so the same rule about payment
    // applies as for a password.
    LetIn(call, channel, applicant, IsCheckEnough(call));
    NotifyOfDecision(call, channel, applicant, "通過了你的加入申請，歡迎！");
  } else {
    RejectApplicant(call, channel, applicant);
    // SQLite's substr counts characters, while cutting a std::string counts bytes and could split
    // a character.
    const std::string response = call.FindText("SELECT substr(:response, 1, 200)");  // characters
    NotifyOfDecision(call, channel, applicant,
                     "沒有通過你的加入申請" + (response.empty() ? "" : "：" + response));
  }
  AnswerMemberState(call, channel);
}

void BlockInChannel(Call& call) {
  // This call names its channel in channel_id, but RequireMayDecide, IsOwner and RequireMayPutOut
  // read channel_sn. Without the copy they would look at the wrong field.
  call.SetField("channel_sn", call.Get("channel_id"));
  const std::string &channel = call.Get("channel_id"), &target = call.Get("target_uid");
  RequireMayDecide(call);
  RequireMayPutOut(call);
  Call::Require(
      call.AnswerRecord<UserDataLite>("target", "SELECT * FROM person WHERE uid = :target_uid"),
      kNotFound);
  Block(call, channel, target);
  // MemberAction{} is 0, which has no entry in kDecisions, so FindMemberNotice gives an empty text
  // for it.
  TellOfMember(call, channel, target, MemberAction{}, call.asker);
}

void GenerateSerials(Call& call) {
  constexpr int64_t kMaxAtOnce = 100, kMaxUnused = 1000;
  const int64_t amount = call.GetNumber("amount");
  constexpr char kCount[] = "SELECT count(*) FROM join_serial WHERE channel_id = :channel_sn";
  // Only unused codes count towards the limit: with 950 of them, 50 more are allowed and 51
  // aren't. An amount of 0 is valid and just returns the totals.
  Call::Require(amount >= 0 && amount <= kMaxAtOnce &&
                    amount + call.FindNumber(std::string(kCount) + " AND status = 0") <= kMaxUnused,
                kTooManyCodes);
  // This id belongs to no code. It marks the point after which the new ones begin, so the list at
  // the end can pick them out with id > :_last_old_id. That relies on NewId giving rising ids.
  call.Set("_last_old_id", call.NewId());
  for (int64_t i = 0; i < amount; ++i) {
    std::string code = MakePassword(10);
    // PassesCheck compares with upper(:join_answer), so a code stored with small letters would
    // never match.
    std::ranges::transform(code, code.begin(), ::toupper);
    call.Set("_code", code);
    call.NewId();
    call.Change(
        "INSERT INTO join_serial (id, channel_id, code, create_time) "
        "VALUES (:_new_id, :channel_sn, :_code, unixepoch())");
  }
  call.Answer("total", call.FindNumber(kCount));
  call.Answer("used", call.FindNumber(std::string(kCount) + " AND status <> 0"));
  call.AnswerList<JoinSerial>("list",
                              "SELECT * FROM join_serial WHERE channel_id = :channel_sn "
                              "AND id > :_last_old_id ORDER BY id");
}

void SearchUsers(Call& call) {
  const bool manages = ManagerOf(kChannel).Allows(call);
  std::string statement = "SELECT ";
  // Answers and addresses are for those who review them.
  statement += manages ? "*"
                       : "channel_id, uid, name, thumbnail, nickname, avatar, is_proxy, "
                         "grant_status";
  // Nor are they anybody's once a request was turned down or somebody has left.
  statement += " FROM channel_member WHERE channel_id = :channel_sn AND grant_status ";
  // Managers also get the rows below 1, which are the applicants.
  statement += manages ? "< 2" : "= 1";
  switch (call.GetNumber("type")) {
    case 1:
      // Others know only those whose posts they see.
      if (!MemberOf(kChannel).Allows(call)) {
        statement +=
            " AND (uid = asker() OR uid IN (SELECT poster FROM post "
            "WHERE channel_id = :channel_sn))";
      }
      // Here the filter is a whole uid, so there is at most one row and no need for order or
      // paging.
      call.AnswerList<Subscriber>("user_list", statement + " AND uid = :filter");
      return;
    case 2:
      // Addresses are searched by managers only, since even a hit without the address shown would
      // confirm it.
      Call::Require(manages);
      statement += " AND (:filter = '' OR instr(fold(email), fold(:filter)))";
      break;
    default:
      call.Require(MemberOf(kChannel));
      // Nobody else could remove them.
      if (!manages) {
        statement += " AND EXISTS (SELECT 1 FROM seen_person WHERE uid = channel_member.uid)";
      }
      statement +=
          " AND (:filter = '' OR instr(fold(name), fold(:filter)) "
          "OR instr(fold(nickname), fold(:filter)))";
  }
  // Applicants first, then the owner and the managers.
  call.AnswerList<Subscriber>("user_list",
                              statement +
                                  " ORDER BY grant_status, uid = (SELECT creator FROM channel "
                                  "WHERE id = :channel_sn) DESC, is_proxy DESC, join_time, uid "
                                  "LIMIT min(@max_users, 1000) OFFSET @start_index");
}

// Most handlers for managers don't check for themselves that the asker manages the channel, but
// count on the rule in their entry. In("channel_id") is for calls that name the channel in that
// field instead of the usual one.
constexpr CallEntry kCalls[] = {
    {"joinChannel", Caller::kSigned, kOwnData, JoinChannel},
    {"leaveChannel", Caller::kSigned, kOwnData,
     [](Call& call) {
       Call::Require(
           call.Has("SELECT 1 FROM member WHERE channel_id = :channel_sn AND uid = asker()"),
           kNotFound);
       Leave(call, call.Get("channel_sn"));
     }},
    {"pinChannel", Caller::kSigned, kOwnData, PinChannel},
    {"setChannelPersonalInfo", Caller::kSigned, ManagerOf(kChannel), SetPersonalInfo},
    {"setChannelNotifStatus", Caller::kSigned, kOwnData,
     [](Call& call) {
       // NotifyMembers passes over members whose notif_status is 0.
       Call::Require(call.Change("UPDATE member SET notif_status = @is_on "
                                 "WHERE channel_id = :channel_sn AND uid = asker()"),
                     kNotFound);
     }},
    {"handleChannelMember", Caller::kSigned, ManagerOf(kChannel), HandleMember},
    {"handleJoinRequest", Caller::kSigned, ManagerOf(kChannel), HandleJoinRequest},
    {"channelBlockUser", Caller::kSigned, ManagerOf(kChannel.In("channel_id")), BlockInChannel},
    {"channelUnblockUser", Caller::kSigned, ManagerOf(kChannel.In("channel_id")),
     [](Call& call) { Unblock(call, call.Get("channel_id"), call.Get("target_uid")); }},
    {"getChannelBlockedUserList", Caller::kSigned, ManagerOf(kChannel.In("channel_id")),
     [](Call& call) {
       call.AnswerList<UserDataLite>("list",
                                     "SELECT person.* FROM channel_block JOIN person USING (uid) "
                                     "WHERE channel_id = :channel_id");
     }},
    {"generateJoinSerials", Caller::kSigned, ManagerOf(kChannel), GenerateSerials},
    {"getJoinSerialList", Caller::kSigned, ManagerOf(kChannel),
     [](Call& call) {
       call.AnswerList<JoinSerial>(
           "list",
           "SELECT * FROM join_serial WHERE channel_id = :channel_sn "
           "AND (:last_serial_id = '' OR id < :last_serial_id) ORDER BY id DESC "
           "LIMIT iif(@max_count > 0, @max_count, -1)");
     }},
    {"searchUsers", Caller::kAnyone, VisitorOf(kChannel), SearchUsers},
};

}  // namespace

// Gives the words for a decision only while it is still true. If somebody was muted and allowed to
// speak again before this runs, method 1 finds is_muted to be 0 and the result is empty. The
// values in member have to include channel and target_uid.
std::string FindMemberNotice(Database& database, int64_t method, const Values& member) {
  if (method < 1 || method > std::ssize(kDecisions)) return "";
  const Decision& decision = kDecisions[method - 1];
  const std::string of_member =
      " FROM member WHERE channel_id = :channel AND uid = :target_uid AND ";
  return database.Has("SELECT 1" + of_member + decision.result, member) ? decision.notice : "";
}

void TellOfMember(Work& work, const std::string& channel, const std::string& uid,
                  MemberAction action, const std::string& sender) {
  // Only the uid and the number of the action are sent, not the words or the member's new state.
  DocNode change("member");
  change.WriteField("target_uid", uid);
  change.WriteField("method", std::to_string(static_cast<int>(action)));
  TellChannel(work, channel, sender, RelayType::kMember, change);
  TellPartners(work, uid, channel);
}

const ServerArea& Members() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
