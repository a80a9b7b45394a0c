/*
 * Carries people through a community: in, out, into management and on to ownership. What somebody
 * may do is read from `entrance` and `holding`, while changes go to `member`, `channel` and
 * `channel_block`, along with the notices and orders that depend on them. A row of `member`
 * outlives the membership: leaving or rejection changes its status, and coming back revives it.
 * Block and Leave build on EndMembership, and EndOwnership hands over through MakeOwner, which
 * lets the heir in first if need be.
 */
#include "server/membership/membership.h"

#include "app/backend/records/channel.h"
#include "server/areas/areas.h"
#include "server/membership/orders.h"

namespace quorli {
namespace {

constexpr char kPaysNothing[] = "你在這裡不用付費";

Values ToValues(const std::string& channel, const std::string& uid) {
  return {{"channel", channel}, {"uid", uid}};
}

}  // namespace

Entrance FindEntrance(Work& work, const std::string& channel, const std::string& uid) {
  Rows found =
      work.database.Find("SELECT state FROM entrance WHERE channel_id = :channel AND uid = :uid",
                         ToValues(channel, uid));
  // No row means closed, so an unknown community or person is refused.
  return found.Next() ? static_cast<Entrance>(found.GetNumber(0)) : Entrance::kClosed;
}

bool Holds(Work& work, const std::string& channel, const std::string& uid,
           const std::string& what) {
  Values holding = ToValues(channel, uid);
  holding["what"] = what;
  return work.database.Has(
      "SELECT 1 FROM holding WHERE channel_id = :channel AND uid = :uid AND what = :what", holding);
}

// Relies on the order of the enum: states up to kGuarded let people in. LetInNewcomer makes the
// same comparison in SQL, so both must change together.
bool MayComeIn(Entrance entrance) { return entrance <= Entrance::kGuarded; }

void LetIn(Work& work, const std::string& channel, const std::string& uid, bool is_guest) {
  const Entrance entrance = FindEntrance(work, channel, uid);
  Work::Require(MayComeIn(entrance), static_cast<int>(entrance));
  Values member = ToValues(channel, uid);
  member["is_guest"] = is_guest ? "1" : "0";
  // EndMembership sets leave_time and nothing here clears it, so a former member isn't welcomed
  // again. Somebody whose first request was rejected has none, and is welcomed when let in later.
  const bool is_back = work.database.Has(
      "SELECT 1 FROM member WHERE channel_id = :channel AND uid = :uid AND leave_time > 0", member);
  // The insert doesn't name grant_status, so `excluded` has the column's default, which replaces a
  // pending, rejected or removed status. The WHERE leaves a present member alone; nothing has
  // changed then, and the early return avoids a second round of notices.
  if (!work.database.Change(
          "INSERT INTO member (channel_id, uid, join_time, bypass_pay) "
          "VALUES (:channel, :uid, unixepoch(), @is_guest) ON CONFLICT DO UPDATE SET "
          "grant_status = excluded.grant_status, join_time = excluded.join_time, "
          "bypass_pay = excluded.bypass_pay WHERE grant_status <> GrantStatus::kMember",
          member)) {
    return;
  }
  RestorePlaces(work, channel, uid);
  RemoveJoinNotices(work, channel, uid);
  TellPartners(work, uid, channel);
  if (!is_back) SendWelcome(work, channel, uid);
}

// They come by dozens, so the communities don't greet each of them.
void LetInNewcomer(Work& work, const std::string& uid) {
  // An existing row is ignored, so a person who has left or was rejected isn't brought back by
  // this.
  work.database.Change(
      "INSERT OR IGNORE INTO member (channel_id, uid, join_time) "
      "SELECT id, uid, unixepoch() FROM channel JOIN entrance ON channel_id = id "
      "WHERE takes_newcomers AND uid = :uid AND state <= Entrance::kGuarded",
      {{"uid", uid}});
  NotifyBots(work, {.kind = BotEvent::kNewcomer, .uid = uid});
}

// An answer is read with its question, since the community may ask something else by then.
void AskToComeIn(Work& work, const std::string& channel, const std::string& uid,
                 const std::string& answer, const std::string& image) {
  Values request = ToValues(channel, uid);
  request["answer"] = answer;
  request["image"] = image;
  // Puts the question, cut to 300 characters, and a line break before the answer. With auth types
  // 1 and 2, or without a question, the answer stands alone.
  request["read_answer"] = work.database.FindText(
      "SELECT iif(auth_type NOT IN (1, 2) AND join_quiz <> '', "
      "quoted(substr(join_quiz, 1, 300)) || char(10), '') || :answer "
      "FROM channel WHERE id = :channel",
      request);
  // Asking again replaces the earlier answer and picture.
  work.database.Change(
      "INSERT INTO member (channel_id, uid, grant_status, join_time, join_answer, join_image) "
      "VALUES (:channel, :uid, GrantStatus::kPending, unixepoch(), :read_answer, :image) "
      "ON CONFLICT DO UPDATE SET grant_status = excluded.grant_status, "
      "join_time = excluded.join_time, join_answer = excluded.join_answer, "
      "join_image = excluded.join_image",
      request);
  // Where approval also waives the price, the text says so, for the managers to know before they
  // decide. The answer with its question travels in redeem_code.
  NotifyManagers(
      work, channel,
      {.type = NoticeType::kJoinRequest,
       .text = work.database.FindText("SELECT '想加入' || quoted(name) || iif(price > 0 AND "
                                      "auth_bypass_pay, '，通過後不用付 ' || price || ' 元', '') "
                                      "FROM channel WHERE id = :channel",
                                      request),
       .sender = uid,
       .channel = channel,
       .redeem_code = request["read_answer"]});
  NotifyBots(work, {.kind = BotEvent::kJoinRequest, .uid = uid, .channel = channel});
}

void RejectApplicant(Work& work, const std::string& channel, const std::string& uid) {
  // The row stays, so a new request or LetIn can still change its status.
  work.database.Change(
      "UPDATE member SET grant_status = GrantStatus::kRejected "
      "WHERE channel_id = :channel AND uid = :uid",
      ToValues(channel, uid));
  RemoveJoinNotices(work, channel, uid);
}

void EndMembership(Work& work, const std::string& channel, const std::string& uid) {
  // Must come before the update, while the person still holds the membership. Those who leave on
  // their own aren't told.
  if (uid != work.asker && Holds(work, channel, uid, "member")) {
    NotifyOfDecision(work, channel, uid, "把你移出社群了");
  }
  // SQLite evaluates these expressions with the old values, so leave_time depends on the status
  // before the update: ending a mere application doesn't set it. is_muted isn't reset, so leaving
  // doesn't lift a mute.
  work.database.Change(
      "UPDATE member SET leave_time = iif(grant_status = GrantStatus::kMember, unixepoch(), "
      "leave_time), grant_status = GrantStatus::kRemoved, is_proxy = 0, bypass_pay = 0, "
      "pin_time = 0, nickname = '', avatar = '', join_answer = '', join_image = '' "
      "WHERE channel_id = :channel AND uid = :uid",
      ToValues(channel, uid));
  RemoveJoinNotices(work, channel, uid);
  EndOrders(work, channel, uid);
  TellPartners(work, uid, channel);
}

void Leave(Work& work, const std::string& channel) {
  const Values leaver = ToValues(channel, work.asker);
  if (work.database.Has("SELECT 1 FROM channel WHERE id = :channel AND creator = :uid", leaver)) {
    const auto others_hold = [&](const std::string& what) {
      return work.database.Has(
          "SELECT 1 FROM holding WHERE channel_id = :channel AND uid <> :uid "
          "AND what = '" +
              what + "'",
          leaver);
    };
    // Both conditions are checked before anything changes: an owner can't leave while others are
    // members or hold places.
    Work::Require(!others_hold("member"), kMembersStay);
    Work::Require(!others_hold("place"), kPlacesStay);
    // Must precede EndMembership: a handover makes the old owner a manager, and EndMembership
    // takes that away again.
    EndOwnership(work, channel);
  }
  EndMembership(work, channel, work.asker);
}

void Block(Work& work, const std::string& channel, const std::string& uid) {
  // For somebody who never joined, the update matches no row, and the block is still recorded.
  EndMembership(work, channel, uid);
  work.database.Change("INSERT OR IGNORE INTO channel_block VALUES (:channel, :uid)",
                       ToValues(channel, uid));
}

void Unblock(Work& work, const std::string& channel, const std::string& uid) {
  // Lifts the block but doesn't restore the membership that Block has ended.
  work.database.Change("DELETE FROM channel_block WHERE channel_id = :channel AND uid = :uid",
                       ToValues(channel, uid));
}

void MakeManager(Work& work, const std::string& channel, const std::string& uid) {
  work.database.Change("UPDATE member SET is_proxy = 1 WHERE channel_id = :channel AND uid = :uid",
                       ToValues(channel, uid));
  // The text passed along says that nothing is to be paid here; MakeOwner gives the same one.
  EndRenewal(work, channel, uid, kPaysNothing);
}

void EndManagement(Work& work, const std::string& channel, const std::string& uid) {
  const Values member = ToValues(channel, uid);
  work.database.Change(
      "UPDATE member SET is_proxy = 0, nickname = '', avatar = '' "
      "WHERE channel_id = :channel AND uid = :uid",
      member);
  // There is nothing to tell where nothing is due: in a free community, or to a person listed in
  // `exempt`.
  if (!work.database.Has("SELECT 1 FROM channel WHERE id = :channel AND price > 0 AND NOT EXISTS "
                         "(SELECT 1 FROM exempt WHERE channel_id = :channel AND uid = :uid)",
                         member)) {
    return;
  }
  // Tells apart two messages: former subscribers learn that the old subscription won't resume by
  // itself, the others that they now have to pay to see everything.
  const bool has_subscribed = work.database.Has(
      "SELECT 1 FROM subscription WHERE channel_id = :channel AND uid = :uid "
      "AND status <> SubscriptionStatus::kUnpaid",
      member);
  Notify(
      work, uid,
      {.type = NoticeType::kSubscription,
       .text = has_subscribed ? "你在這裡又要付費了。以前的訂閱不會自動恢復，到期後要再訂閱一次。"
                              : "你在這裡要付費才能看所有貼文和聊天室訊息了。",
       .channel = channel});
}

void MakeOwner(Work& work, const std::string& channel, const std::string& uid) {
  const Values heir = ToValues(channel, uid);
  // The update below needs a row in `member`, so an heir from outside comes in first, under
  // LetIn's usual check of the entrance.
  if (!Holds(work, channel, uid, "member")) LetIn(work, channel, uid);
  // Runs before the creator changes, since the subquery must still find the old one, who stays on
  // as a manager. A mute is lifted for the heir only.
  work.database.Change(
      "UPDATE member SET is_proxy = 1, is_muted = iif(uid = :uid, 0, is_muted) "
      "WHERE channel_id = :channel "
      "AND uid IN (:uid, (SELECT creator FROM channel WHERE id = :channel))",
      heir);
  work.database.Change("UPDATE channel SET creator = :uid WHERE id = :channel", heir);
  EndRenewal(work, channel, uid, kPaysNothing);
  // A price above 0, of the community or of anything in its schedule, is enough to ask an heir
  // without a payee for the details.
  const bool needs_payee = work.database.Has(
      "SELECT 1 FROM (SELECT price FROM channel WHERE id = :channel UNION ALL "
      "SELECT price FROM schedule WHERE channel_id = :channel) "
      "WHERE price > 0 AND NOT EXISTS (SELECT 1 FROM payee WHERE uid = :uid)",
      heir);
  NotifyOfDecision(work, channel, uid,
                   std::string("把這個社群交給你主持了") +
                       (needs_payee ? "。這裡有收費，請到社群頁面填寫「收款資料」。" : ""));
}

void EndOwnership(Work& work, const std::string& channel) {
  const Values community{{"channel", channel}};
  // Members come before outsiders, managers before other members, then subscribers, then the
  // earliest to join. An outsider must have an open entrance, so that LetIn accepts the heir in
  // MakeOwner. Without a row in `member`, is_proxy is null, which SQLite sorts last in descending
  // order.
  const std::string heir = work.database.FindText(
      "SELECT uid FROM holding h LEFT JOIN member m USING (channel_id, uid) "
      "WHERE h.channel_id = :channel AND uid <> (SELECT creator FROM channel WHERE id = :channel) "
      "AND (what = 'member' OR EXISTS (SELECT 1 FROM entrance WHERE channel_id = :channel "
      "AND uid = h.uid AND state = Entrance::kOpen)) "
      "ORDER BY what = 'member' DESC, m.is_proxy DESC, what = 'subscription' DESC, m.join_time "
      "LIMIT 1",
      community);
  if (!heir.empty()) {
    MakeOwner(work, channel, heir);
    return TellOfMember(work, channel, heir, MemberAction::kMakeOwner, heir);
  }
  // Without an heir the community stays in the table, with no creator, hidden from search and
  // suspended. The steps below settle what was still waiting: applications are rejected and
  // upcoming entries of the schedule closed.
  work.database.Change(
      "UPDATE channel SET creator = '', is_searchable = 0, review_status = "
      "ReviewStatus::kSuspended WHERE id = :channel",
      community);
  work.database.Change(
      "UPDATE member SET grant_status = GrantStatus::kRejected "
      "WHERE channel_id = :channel AND grant_status = GrantStatus::kPending",
      community);
  work.database.Change(
      "UPDATE schedule SET status = ScheduleStatus::kClosed "
      "WHERE channel_id = :channel AND status = ScheduleStatus::kUpcoming",
      community);
  work.database.Change(
      "UPDATE notification SET status = 2 WHERE channel_id = :channel AND type = 2", community);
}

}  // namespace quorli
