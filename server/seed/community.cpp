/*
 * Builds the example community in a database from a folder of texts, and later keeps its classes
 * and challenges current. SeedCommunity adds people first, then the shop, quizzes and channels,
 * which share one context and may look those people up. Chats and other timed events are queued
 * there until Run, and only then can the newcomer be given things picked from them. RenewClasses
 * and RenewChallenges need no context: they work on the stored rows alone and can be called
 * repeatedly.
 */
#include "server/seed/community.h"

#include <algorithm>
#include <deque>
#include <filesystem>

#include "server/areas/areas.h"
#include "server/passwords.h"
#include "server/seed/channel_seeder.h"
#include "server/seed/seed_context.h"
#include "server/seed/shop_seeder.h"

namespace quorli {
namespace {

std::string AddPerson(SeedContext& context, const Section& person) {
  const std::string uid = context.data.NewId();
  // The title is the key under which the other texts name this person, and FindPerson turns it
  // into the uid.
  context.AddPerson(person.title, person.Get("name"), uid);
  context.data.Change(
      "INSERT INTO user (uid, name, photo, gender, city, email, phone, confirmed_phone, coins, "
      "rods) VALUES (:uid, :name, :photo, @gender, :city, :email, :phone, :phone, @coins, @rods)",
      {{"uid", uid},
       {"name", person.Get("name")},
       {"photo", context.Picture(person.Get("picture"), uid)},
       {"gender", person.Get("gender")},
       {"city", person.Get("city")},
       {"email", person.Get("email")},
       {"phone", person.Get("phone")},
       {"coins", person.Get("coins")},
       {"rods", person.Get("rods")}});
  return uid;
}

ReadyAccount AddReadyAccount(SeedContext& context, const Section& person) {
  const std::string uid = AddPerson(context, person);
  const ReadyAccount account{person.Get("email"), MakePassword(10)};
  // Classes sold in another app reuse this mail and hash for the account there, so both must be
  // set before any channel is read. The plain password leaves only through the returned account.
  context.ready_mail = account.mail;
  context.password_hash = HashPassword(account.password);
  context.data.Change(
      "INSERT INTO login (auth_type, aid, uid, password) VALUES (1, :mail, :uid, :hash)",
      {{"mail", account.mail}, {"uid", uid}, {"hash", context.password_hash}});
  for (const std::string& key : SplitWords(person.Get("blocks"), ' ')) {
    // The key is looked up only when the step runs, so a person may block somebody who comes
    // further down in the file.
    context.AddFinalStep([&context, uid, key] {
      context.data.Change("INSERT INTO block VALUES (:uid, :other)",
                          {{"uid", uid}, {"other", context.FindPerson(key)}});
    });
  }
  return account;
}

// A person offered by the sign-in pages of providers.
void AddVisitor(SeedContext& context, const Section& person) {
  // The same person is offered under both types. No user row is made, and the context learns no
  // key for them.
  for (const char* type : {"2", "3"}) {
    context.data.Change("INSERT INTO social_person VALUES (@type, :id, :name, :mail, :picture)",
                        {{"type", type},
                         {"id", person.title},
                         {"name", person.Get("name")},
                         {"mail", person.Get("email")},
                         {"picture", context.Picture(person.Get("picture"))}});
  }
}

// So that no list is empty at the first look.
void GiveToNewcomer(SeedContext& context) {
  Database& data = context.data;
  const Values you{{"you", context.FindPerson(kYou)}};
  // Of each kind, the latest chat that somebody else has sent.
  for (const std::string& chat : data.FindTexts(
           "SELECT max(c.id) FROM chat c JOIN room_member m USING (room_id) "
           "WHERE m.uid = :you AND m.may_read AND c.sender <> :you GROUP BY c.type ORDER BY 1",
           you)) {
    // The chats were picked by their highest id, which is the latest only as long as ids grow with
    // time. Each is copied as if kept five minutes after it was sent: one from 1000 is kept at
    // 1300.
    data.Change(
        "INSERT INTO keep SELECT :id, :you, '', c.create_time + 300, c.type, c.text, c.image, "
        "c.content, c.size, c.duration, r.channel_id, 0 FROM chat c "
        "JOIN room r ON r.id = c.room_id WHERE c.id = :chat",
        {{"id", data.NewId()}, {"you", you.at("you")}, {"chat", chat}});
  }
  Notify(context.call, you.at("you"),
         {.type = NoticeType::kCode, .text = "送你一份見面禮", .redeem_code = "WELCOME"});
}

}  // namespace

ReadyAccount SeedCommunity(Call& call, const std::string& folder) {
  SeedContext context(call, folder);
  ReadyAccount account;
  for (const Section& person : context.Read("people.txt")) {
    if (person.kind == "visitor") {
      AddVisitor(context, person);
    } else if (person.title == kYou) {
      // Without a person titled kYou the returned account stays empty.
      account = AddReadyAccount(context, person);
    } else {
      AddPerson(context, person);
    }
  }
  const ShopSeeder shop(context, context.Read("shop.txt"));
  const ShopSeeder quiz_section(context, context.Read("quizzes.txt"));
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    const std::string name = entry.path().filename();
    if (name.starts_with("channel_")) files.push_back(name);
  }
  // A directory is listed in no fixed order, so sorting makes the channels come out in the same
  // order every time.
  std::ranges::sort(files);
  // A deque leaves its elements in place as it grows. The seeders must stay alive and unmoved
  // until Run is through.
  std::deque<ChannelSeeder> channels;
  for (const std::string& file : files) channels.emplace_back(context, context.Read(file));
  context.Run();
  GiveToNewcomer(context);
  return account;
}

void RenewClasses(Database& database) {
  // A negative repeats means always live: such a class starts again now at each call.
  database.Change("UPDATE schedule SET start_time = unixepoch(), status = 1 WHERE repeats < 0");
  // Moves a class by whole periods to its first date after now, once its estimated hours have
  // passed. A weekly class that began 10 days ago has 10 / 7 = 1 full period behind it, plus 1
  // makes 14 days, so it starts in 4 days. A book_time of 0 means none and stays 0.
  database.Change(
      "UPDATE schedule SET status = 0, start_time = start_time + delay, "
      "book_time = iif(book_time, book_time + delay, 0) FROM (SELECT id AS class, "
      "repeats * 86400 * ((unixepoch() - start_time) / (repeats * 86400) + 1) AS delay "
      "FROM schedule WHERE repeats > 0 AND start_time < unixepoch() - est_hours * 3600) "
      "WHERE id = class");
  std::vector<std::pair<std::string, std::string>> live;
  {
    // Classes that have a room keep it. Rooms without a class must not hold NULL as schedule_id,
    // because NOT IN would then match no class at all.
    Rows rows = database.Find(
        "SELECT id, channel_id FROM schedule WHERE status = 1 "
        "AND id NOT IN (SELECT schedule_id FROM room)");
    while (rows.Next()) live.emplace_back(rows.GetText(0), rows.GetText(1));
  }
  for (const auto& [schedule, channel] : live) {
    OpenRoom(database, {.channel = channel, .type = RoomType::kSchedule, .schedule = schedule});
  }
}

void RenewChallenges(Database& database) {
  // The coming Sunday at 23:59:59 local time, or today if it is Sunday. It is an SQL expression,
  // so it is joined into the statements; bound as a value it would be mere text.
  const std::string end_of_week =
      "unixepoch('now', 'localtime', 'weekday 0', 'start of day', '+86399 seconds', 'utc')";
  // Challenges that already end this week are left alone, so a second call in the same week
  // changes nothing.
  for (const std::string& last :
       database.FindTexts("SELECT id FROM quiz_activity WHERE end_time <> " + end_of_week, {})) {
    const Values ids{{"last", last}, {"next", database.NewId()}};
    database.Change("UPDATE quiz_activity SET id = :next, start_time = unixepoch(), end_time = " +
                        end_of_week + " WHERE id = :last",
                    ids);
    // Rewards point to the challenge by its id and would be lost to it if they didn't follow.
    database.Change("UPDATE quiz_reward SET action_id = :next WHERE action_id = :last", ids);
  }
}

}  // namespace quorli
