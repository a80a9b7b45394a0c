/*
 * Turns one section of a channel's text into a class: a schedule row and, around it, the medium,
 * tickets, room, materials and chats. The schedule row comes first, because the later steps update
 * it or read it back by its id. Rows are written at once, but what was said in the room is only
 * queued as events in the context. People must be known to the context beforehand, since tickets
 * and chats look them up by key.
 */
#include "server/seed/class_seeder.h"

#include <ctime>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Blank lines before the first text vanish, as nothing has been gathered yet, while later ones
// stay: "", "a", "", "b" gives "a", an empty line, "b".
std::string GetDescription(const Section& section) {
  std::string text;
  for (const std::string& line : section.lines) {
    if (!line.starts_with('+') && !line.starts_with('>')) text += (text.empty() ? "" : "\n") + line;
  }
  return text;
}

// Without a text the time is 0, which RenewClasses takes as no deadline when it moves book_time.
int64_t ReadTime(std::string_view text) { return text.empty() ? 0 : TakeTime(&text); }

void AddMaterial(SeedContext& context, const std::string& id, const std::string& owner,
                 std::string_view line) {
  const NewChat content = context.ReadAttachment(line, owner);
  context.data.Change(
      "INSERT INTO material (id, schedule_id, sender, create_time, type, text, image, content, "
      "size) VALUES (:id, :schedule, :who, unixepoch('now', '-1 day'), @type, :text, :image, "
      ":content, @size)",
      {{"id", context.data.NewId()},
       {"schedule", id},
       {"who", owner},
       {"type", std::to_string(content.type)},
       {"text", content.text},
       {"image", content.image},
       {"content", content.content},
       {"size", std::to_string(content.size)}});
}

// "5m zhe words"
void AddChatLine(SeedContext& context, const std::string& room, std::string_view line) {
  // Both calls cut what they read off the front of the line, so the time must be taken before the
  // person, and the rest is the words.
  const int64_t time = TakeTime(&line);
  const std::string who = context.FindPerson(TakeWord(&line));
  // The event runs after this function has returned, so it owns copies of the room, sender and
  // words. Only the context is held by reference and must outlive it.
  context.AddEvent(time, [=, &context, words = std::string(line)](int64_t moment) {
    AddChat(context.data,
            {.room = room, .sender = who, .text = context.Markup(words), .time = moment});
  });
}

// The stream or its recording, or a room for talking.
void AddMedium(SeedContext& context, const std::string& id, const std::string& medium) {
  const Values values{{"id", id}, {"server", context.call.services.address}};
  if (medium == "audio") {
    context.data.Change("UPDATE schedule SET audio_room_id = id WHERE id = :id", values);
  } else if (medium == "video") {
    // The stream row has to exist before the update below, which joins it to read play_key.
    context.data.Change("INSERT INTO stream (schedule_id, has_run) VALUES (:id, 1)", values);
    // A class that is over (status 2) gets only the recording, any other only the running stream.
    // With play_key "k" that is live/k.mp4 or live/k.m3u8, put straight after the server address,
    // which must therefore bring its own slash.
    context.data.Change(
        "UPDATE schedule SET stream_state = iif(status = 2, '', 'started'), "
        "video_url = iif(status = 2, '', :server || 'live/' || play_key || '.m3u8'), "
        "vod_url = iif(status = 2, :server || 'live/' || play_key || '.mp4', '') "
        "FROM stream WHERE schedule_id = id AND id = :id",
        values);
  }
}

// The ready account has bought the class there already.
void SellInOtherApp(SeedContext& context, const std::string& id, const std::string& app) {
  const Values values{
      {"id", id}, {"app", app}, {"mail", context.ready_mail}, {"hash", context.password_hash}};
  // The class serves as its own counterpart in the other app, so the purchase below can name it by
  // the same id.
  context.data.Change(
      "UPDATE schedule SET ex_app_id = @app, ex_schedule_id = id, ex_schedule_name = name "
      "WHERE id = :id",
      values);
  context.data.Change("INSERT OR IGNORE INTO ex_account VALUES (@app, :mail, :hash)", values);
  context.data.Change(
      "INSERT INTO ex_purchase (app_id, account, product) VALUES (@app, :mail, :id)", values);
}

}  // namespace

void SeedClass(SeedContext& context, const std::string& channel, const std::string& owner,
               const Section& section) {
  Database& data = context.data;
  const bool is_live = section.Get("when") == "live";
  const int64_t start = is_live ? std::time(nullptr) : ReadTime(section.Get("when"));
  // A live class is excluded by name, since the clock may have moved on a second since start was
  // read.
  const bool is_over = !is_live && start < std::time(nullptr);
  const std::string id = data.NewId();
  // A live class is stored with status 0 and repeats -1. The negative number is what makes
  // RenewClasses set it to status 1 and start it anew.
  data.Change(
      "INSERT INTO schedule (id, channel_id, name, text, speaker, theme, start_time, book_time, "
      "est_hours, price, status, subscriber_only, valid_days, discount_schedule_id, repeats) "
      "VALUES (:id, :channel, :name, :text, :speaker, :theme, @start, @deadline, @hours, @price, "
      "@status, @subscribers, @days, :discount, @repeats)",
      {{"id", id},
       {"channel", channel},
       {"name", section.title},
       {"text", GetDescription(section)},
       {"speaker", section.Get("speaker")},
       {"theme", section.Get("theme")},
       {"start", std::to_string(start)},
       {"deadline", std::to_string(ReadTime(section.Get("deadline")))},
       {"hours", section.Get("hours")},
       {"price", section.Get("price")},
       {"status", is_over ? "2" : "0"},
       {"subscribers", section.Is("subscribers") ? "1" : "0"},
       {"days", section.Get("days")},
       {"discount", section.Is("discounted") ? id : ""},
       {"repeats", is_live ? "-1" : section.Get("repeats")}});
  AddMedium(context, id, section.Get("medium"));
  if (!section.Get("app").empty()) SellInOtherApp(context, id, section.Get("app"));
  for (const std::string& key : SplitWords(section.Get("signed"), ' ')) {
    // The ticket is dated a day before the start or before now, whichever is earlier. For a class
    // in three days that is yesterday, for one five days ago it is six days ago.
    data.Change(
        "INSERT INTO ticket (id, uid, schedule_id, create_time, cost, status) "
        "SELECT :ticket, :uid, id, min(start_time, unixepoch()) - 86400, price, 1 FROM schedule "
        "WHERE id = :id",
        {{"ticket", data.NewId()}, {"uid", context.FindPerson(key)}, {"id", id}});
  }
  // A class still to come gets no room here; RenewClasses opens one for classes of status 1 that
  // lack it.
  const std::string room =
      is_live || is_over
          ? OpenRoom(data, {.channel = channel, .type = RoomType::kSchedule, .schedule = id})
          : "";
  for (const std::string_view line : section.lines) {
    if (line.starts_with('+')) AddMaterial(context, id, owner, TrimBlanks(line.substr(1)));
    if (line.starts_with('>')) AddChatLine(context, room, TrimBlanks(line.substr(1)));
  }
}

}  // namespace quorli
