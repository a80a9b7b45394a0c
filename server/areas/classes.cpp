/*
 * Serves a channel's classes: listing, planning, streaming, signing up, tickets and materials. The
 * table at the end ties a call's name to the right it needs and to its handler. Handlers work on a
 * shared Call whose fields are bound by name in the SQL, so fields such as schedule_sn and
 * channel_sn must hold the right value before a statement uses them. Changes go straight to the
 * tables, while records are mostly answered from views that cut rows and columns down to the
 * asker's role. Planning and status changes write the row first and tell the members afterwards,
 * so that notices show what is stored.
 */
#include "app/backend/records/channel_fields.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/schedule_fields.h"
#include "platform/web_address.h"
#include "server/areas/areas.h"
#include "server/membership/orders.h"

namespace quorli {
namespace {

// A stream row needs nothing but its schedule_id, as the defaults draw its keys at random when it
// is inserted. In material, root_id is the id of the material a row belongs to, or empty. The
// index on sending_key leaves out rows without a key.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS schedule (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  name TEXT NOT NULL,
  text TEXT NOT NULL DEFAULT '',
  speaker TEXT NOT NULL DEFAULT '',
  theme TEXT NOT NULL DEFAULT '',
  start_time INTEGER NOT NULL,
  book_time INTEGER NOT NULL DEFAULT 0,
  est_hours INTEGER NOT NULL DEFAULT 1,
  price INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  subscriber_only INTEGER NOT NULL DEFAULT 0,
  material_sharable INTEGER NOT NULL DEFAULT 1,
  valid_days INTEGER NOT NULL DEFAULT 0,
  ex_app_id INTEGER NOT NULL DEFAULT 0,
  ex_schedule_id TEXT NOT NULL DEFAULT '',
  ex_schedule_name TEXT NOT NULL DEFAULT '',
  discount_schedule_id TEXT NOT NULL DEFAULT '',
  video_url TEXT NOT NULL DEFAULT '',
  vod_url TEXT NOT NULL DEFAULT '',
  stream_state TEXT NOT NULL DEFAULT '',
  audio_room_id TEXT NOT NULL DEFAULT '',
  repeats INTEGER NOT NULL DEFAULT 0  -- every so many days; -1 is live whenever the server starts
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS schedule_by_channel ON schedule (channel_id, start_time);

-- What the stand-in encoder knows of a class. Viewers learn only the play key.
CREATE TABLE IF NOT EXISTS stream (
  schedule_id TEXT PRIMARY KEY,
  play_key TEXT NOT NULL UNIQUE DEFAULT (lower(hex(randomblob(16)))),
  upload_key TEXT NOT NULL DEFAULT (lower(hex(randomblob(8)))),
  passwd TEXT NOT NULL DEFAULT (lower(hex(randomblob(6)))),
  has_run INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS material (
  id TEXT PRIMARY KEY,
  schedule_id TEXT NOT NULL,
  root_id TEXT NOT NULL DEFAULT '',
  sender TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL DEFAULT 0,
  text TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  content TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  duration INTEGER NOT NULL DEFAULT 0,
  seq REAL NOT NULL DEFAULT 0,
  sending_key TEXT NOT NULL DEFAULT ''  -- the key of the sender's call
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS material_by_schedule ON material (schedule_id, id);
CREATE INDEX IF NOT EXISTS material_by_key ON material (sending_key) WHERE sending_key <> '';
)sql";

// The inner join with my_class_role drops each class in which the asker has no role above 0, so an
// empty result stands for both missing and forbidden. Below role 3 the addresses come out empty.
// When a class is recorded without a vod_url, such askers get the earlier of start time and now as
// book_time, while those with role 3 and up see the stored one.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW schedule_record AS
SELECT s.*, max(s.est_hours, 3) AS hours,  -- how long it may take
  (SELECT count(*) FROM ticket WHERE schedule_id = s.id
    AND status = TicketStatus::kPaid) AS signup_user_count,
  (SELECT count(*) FROM material WHERE schedule_id = s.id) AS material_count
FROM schedule s;

-- Others can't tell whether there is a recording: without one, nobody signs up any more.
CREATE TEMP VIEW my_schedule AS
SELECT s.id, s.channel_id, s.name, s.text, s.speaker, s.theme, s.start_time,
  iif(s.status = ScheduleStatus::kRecorded AND s.vod_url = '' AND r.role < 3,
    min(s.start_time, unixepoch()), s.book_time) AS book_time,
  s.est_hours, s.hours, s.price, s.status, s.subscriber_only, s.material_sharable, s.valid_days,
  s.ex_app_id, s.ex_schedule_id, s.ex_schedule_name, s.discount_schedule_id, s.stream_state,
  s.signup_user_count, s.material_count, iif(r.role >= 3, s.video_url, '') AS video_url,
  iif(r.role >= 3, s.vod_url, '') AS vod_url, iif(r.role >= 3, s.audio_room_id, '') AS audio_room_id
FROM schedule_record s JOIN my_class_role r ON r.schedule_id = s.id AND r.role > 0;

-- Programs count the days of a ticket by themselves: without a recording none has passed.
CREATE TEMP VIEW my_ticket AS
SELECT t.id, t.schedule_id, t.cost, t.status, t.is_used, t.valid_days,
  iif(s.status = ScheduleStatus::kRecorded AND s.vod_url = '', unixepoch(), t.create_time)
    AS create_time,
  s.channel_id, s.name AS schedule_name, s.start_time, c.name AS channel_name, c.image AS image_url
FROM ticket t JOIN schedule s ON s.id = t.schedule_id JOIN channel c ON c.id = s.channel_id
WHERE t.uid = asker() AND (t.cost > 0 OR t.status = TicketStatus::kPaid);

CREATE TEMP VIEW my_material AS
SELECT m.*, 0 AS hidden, p.uid AS "sender.uid", p.name AS "sender.name",
  p.thumbnail AS "sender.thumbnail", iif(m.sender = asker(), m.sending_key, NULL) AS call_key
FROM material m JOIN schedule s ON s.id = m.schedule_id
JOIN my_class_role r ON r.schedule_id = s.id AND r.role >= 3
LEFT JOIN channel_person p ON p.channel_id = s.channel_id AND p.uid = m.sender;
)sql";

// Refusals of these calls.
constexpr int kSubscribersOnly = 5, kOtherAppOnly = 6;  // signupSchedule
constexpr int kIsOver = 946;                            // submitSchedule

constexpr Subject kClass{"schedule_sn",
                         "SELECT role, speaks FROM my_class_role WHERE schedule_id = :_subject"};
// A material has no rights of its own: the join by schedule_id yields the asker's role in the
// class it belongs to.
constexpr Subject kMaterial{
    "material_sn",
    "SELECT role FROM material JOIN my_class_role USING (schedule_id) WHERE id = :_subject"};

// The channel is that of the class, whatever the request says.
void UseChannelOfClass(Call& call) {
  // Handlers call this before anything reads channel_sn, be it :channel_sn in a statement or the
  // channel of a notice. It needs schedule_sn to be set.
  call.SetField("channel_sn",
                call.FindText("SELECT channel_id FROM schedule WHERE id = :schedule_sn"));
}

// First whatever the asker has a ticket for, also after leaving its channel. Then the nearest of
// each channel, the second nearest, and so on: none can push out those of others.
void GetSchedules(Call& call) {
  // Tickets enter with place 0, and min(place) merges a class that appears twice: one that is
  // third nearest in its channel and also has a ticket comes as 3 and 0, and keeps 0. Without a
  // channel up to 200 classes of each joined channel count, with one up to 1000 of it and no
  // tickets are added. The last join drops what the asker has no role in.
  call.AnswerList<Schedule>(
      "list",
      "SELECT s.* FROM (SELECT id, min(place) AS place FROM (SELECT id, row_number() "
      "OVER (PARTITION BY channel_id ORDER BY abs(start_time - unixepoch())) AS place "
      "FROM schedule WHERE channel_id = :channel_sn OR (:channel_sn = '' AND channel_id IN "
      "(SELECT channel_id FROM standing WHERE uid = asker() AND is_in)) "
      "UNION ALL SELECT schedule_id, 0 FROM valid_ticket WHERE uid = asker() AND :channel_sn = '') "
      "WHERE place <= iif(:channel_sn = '', 200, 1000) GROUP BY id) "
      "JOIN my_schedule s USING (id) ORDER BY place");
}

void GetSchedule(Call& call) {
  // The class itself must be visible. The channel and the room below are not required, so a view
  // that has no row for the asker doesn't make the call fail.
  Call::Require(
      call.AnswerRecord<Schedule>("schedule", "SELECT * FROM my_schedule WHERE id = :schedule_sn"),
      kNotFound);
  // The channel is looked up from the class, because this handler doesn't set channel_sn from it.
  call.AnswerRecord<Channel>("channel",
                             "SELECT * FROM my_channel WHERE id = "
                             "(SELECT channel_id FROM schedule WHERE id = :schedule_sn)");
  call.AnswerRecord<ChatSession>("session",
                                 "SELECT * FROM my_room WHERE schedule_id = :schedule_sn");
}

// Members hear of it unless they have turned that off, and whoever has signed up in any case. News
// of the same kind about a class replace each other.
void TellMembers(Call& call, const std::string& news, const std::string& details = "") {
  // The subject is made of the news and the id without the details. Two moves of one class thus
  // share a subject although their texts name different times, so whatever varies belongs in
  // details and not in news.
  const Notice notice{
      .type = NoticeType::kSchedule,
      .text = news + call.FindText("SELECT name FROM schedule WHERE id = :schedule_sn") + details,
      .sender = call.asker,
      .channel = call.Get("channel_sn"),
      .content = call.Get("schedule_sn"),
      .subject = news + call.Get("schedule_sn")};
  NotifyMembers(call, notice.channel, notice);
  // Takes the ticket holders, minus the asker, minus the members with notif_status set, whom
  // NotifyMembers has told already. Nobody hears it twice, and a ticket holder who turned notices
  // off as a member still hears it here.
  for (const std::string& uid : call.FindTexts(
           "SELECT uid FROM valid_ticket WHERE schedule_id = :schedule_sn EXCEPT SELECT asker() "
           "EXCEPT SELECT uid FROM member WHERE channel_id = :channel_sn "
           "AND grant_status = GrantStatus::kMember AND notif_status")) {
    Notify(call, uid, notice);
  }
}

// Sends just the id of the class, not what has changed. Both schedule_sn and channel_sn must be
// set by then.
void TellOfClass(Call& call) {
  DocNode schedule("schedule");
  schedule.WriteField("schedule_sn", call.Get("schedule_sn"));
  TellChannel(call, call.Get("channel_sn"), call.asker, RelayType::kSchedule, schedule);
}

// Creates a class when schedule_sn is empty and edits it otherwise. The order matters: check the
// request, insert a bare row if new, compare the stored row with the request, overwrite it, then
// answer and tell the members.
void SubmitSchedule(Call& call) {
  const std::string& speaker = call.Get("speaker");
  // The name is required, while the speaker may stay empty.
  Call::Require(IsName(call.GetRequired("name"), 200) && (speaker.empty() || IsName(speaker, 200)),
                kBadName);
  Call::Require(call.Get("text").size() <= 10'000 && IsPlainLine(call.Get("theme"), 200), kInvalid);
  // A price from 0 to 1,000,000 and 0 to 100 hours are accepted, and the start must parse to a
  // time above 0.
  const int64_t price = call.GetNumber("price");
  const int64_t hours = call.GetNumber("est_hours");
  Call::Require(price >= 0 && price <= 1'000'000 && hours >= 0 && hours <= 100 &&
                    call.Has("SELECT 1 WHERE parse_time(:start_time) > 0"),
                kInvalid);
  const bool is_new = call.Get("schedule_sn").empty();
  // An edited class stays in its own channel. A new one has no row to look the channel up from, so
  // it takes channel_sn from the request.
  if (!is_new) UseChannelOfClass(call);
  // Charging needs a payee for the channel's creator, unless the price stays as it is. If a class
  // costs 500 and there is no payee any more, saving it with a new name at 500 passes, but 600 is
  // refused. A new class has no stored price to fall back on.
  Call::Require(price == 0 || call.Has("SELECT 1 FROM payee JOIN channel ON creator = uid "
                                       "WHERE channel.id = :channel_sn UNION ALL SELECT 1 "
                                       "FROM schedule WHERE id = :schedule_sn AND price = @price"),
                kNoPayee);
  // The row starts with a start_time of 0 and just the columns without a default. The UPDATE below
  // fills in the rest for new and edited classes alike.
  if (is_new) {
    call.SetMade("schedule_sn", call.NewId());
    call.Change(
        "INSERT INTO schedule (id, channel_id, name, start_time) "
        "VALUES (:schedule_sn, :channel_sn, :name, 0)");
  }
  // What is over isn't held again.
  Call::Require(!call.Has("SELECT 1 FROM schedule WHERE id = :schedule_sn "
                          "AND status > ScheduleStatus::kLive "
                          "AND abs(start_time - parse_time(:start_time)) >= 60 "
                          "AND parse_time(:start_time) > unixepoch()"),
                kIsOver);
  // Must be read before the UPDATE, since it compares the stored time with the requested one. Less
  // than 60 seconds counts as unchanged: from 10:00:00 to 10:00:30 is no move, to 10:01:00 is one.
  const bool has_moved = !is_new && call.Has(
                                        "SELECT 1 FROM schedule WHERE id = :schedule_sn "
                                        "AND status = ScheduleStatus::kUpcoming "
                                        "AND abs(start_time - parse_time(:start_time)) >= 60");
  // Also needs the old row. It holds for an upcoming class going from free to a price; a rise from
  // 100 to 200 isn't announced.
  const bool begins_to_charge = !is_new && price > 0 &&
                                call.Has(
                                    "SELECT 1 FROM schedule WHERE id = :schedule_sn AND price = 0 "
                                    "AND status = ScheduleStatus::kUpcoming");
  // The flags are stored as 0 or 1, whatever number the request holds. The status is left alone,
  // as it changes through SetStatus.
  call.Change(
      "UPDATE schedule SET name = :name, text = :text, speaker = :speaker, theme = :theme, "
      "start_time = parse_time(:start_time), book_time = parse_time(:book_time), price = @price, "
      "est_hours = @est_hours, subscriber_only = @subscriber_only <> 0, "
      "material_sharable = @material_sharable <> 0, "
      "valid_days = @valid_days WHERE id = :schedule_sn");
  // Runs on each save of a free class, not just when the price drops to 0, and after the UPDATE,
  // so the row already holds the price of 0.
  if (price == 0) GiveOrderedPlaces(call, call.Get("schedule_sn"));
  call.AnswerRecord<Schedule>("schedule", "SELECT * FROM my_schedule WHERE id = :schedule_sn");
  // From here on the row is final. TellMembers reads the name from the table, so a renamed class
  // is announced under its new name.
  TellOfClass(call);
  if (is_new) TellMembers(call, "新課程：");
  if (begins_to_charge) {
    TellMembers(call, "課程開始收費了：", "，" + call.Get("price") + " 元。報名過的人不用付。");
  }
  // The time is read back from the updated row, so the notice shows what was stored.
  if (has_moved) {
    TellMembers(call, "課程改時間了：",
                call.FindText("SELECT '，改到' || time_in_words(start_time) FROM schedule "
                              "WHERE id = :schedule_sn"));
  }
}

// Reads the table and not my_schedule, so the addresses come unblanked. The handlers that lead
// here are all entered in kCalls for managers of the class. They must have set channel_sn before.
void AnswerStream(Call& call) {
  call.Answer("channel_sn", call.Get("channel_sn"));
  call.Answer("schedule_sn", call.Get("schedule_sn"));
  call.AnswerFields<Schedule>(
      "SELECT video_url AS play_url, vod_url, stream_state FROM schedule "
      "WHERE id = :schedule_sn");
}

// A class that was streamed by this server leaves a recording.
void EndClass(Call& call) {
  call.Set("_server", call.services.address);
  // If the stream has run, vod_url becomes the server's address plus live/, the play key and .mp4,
  // so key ab12 gives live/ab12.mp4 and replaces an earlier vod_url. Otherwise the subquery yields
  // NULL and coalesce keeps the old value. The address must end in a slash, as none is added.
  call.Change(
      "UPDATE schedule SET stream_state = '', video_url = '', audio_room_id = '', vod_url = "
      "coalesce((SELECT :_server || 'live/' || play_key || '.mp4' FROM stream "
      "WHERE schedule_id = id AND has_run), vod_url) WHERE id = :schedule_sn");
  AnswerStream(call);
}

// Whoever comes in while nobody speaks has been there, too.
void TakeSeat(Call& call) {
  // Without a room the SELECT is empty and nothing happens. A seat that is there already is left
  // as it is, with its was_in_class mark.
  call.Change(
      "INSERT OR IGNORE INTO seat (room_id, uid) "
      "SELECT id, asker() FROM room WHERE schedule_id = :schedule_sn");
}

// Preparing a class opens its room, as starting it does.
void SetStatus(Call& call) {
  using enum ScheduleStatus;
  const auto status = static_cast<ScheduleStatus>(call.GetNumber("status"));
  // Much here relies on the order of the enumerators: up to kLive a class is still to come or
  // going on, above kLive it is over.
  Call::Require(status >= kUpcoming && status <= kClosed, kInvalid);
  UseChannelOfClass(call);
  // Must be read before the UPDATE. The later steps compare it with the new status to tell a real
  // change from a repeated call.
  const auto former = static_cast<ScheduleStatus>(
      call.FindNumber("SELECT status FROM schedule WHERE id = :schedule_sn"));
  const bool begins = former != kLive && status == kLive;
  // Comes before the UPDATE, so the row still holds its former status at this point.
  if (status == kRecorded) StartTicketDays(call, call.Get("schedule_sn"));
  // One that begins early keeps the time that was announced, and so does one that goes on after it
  // was ended by mistake. Signing up until the class begins moves along: a free class that begins
  // late stays open to all.
  call.Set("_start", call.FindText("SELECT iif(@status = ScheduleStatus::kLive AND status "
                                   "NOT IN (ScheduleStatus::kLive, ScheduleStatus::kRecorded), "
                                   "max(start_time, unixepoch()), start_time) "
                                   "FROM schedule WHERE id = :schedule_sn"));
  // The right-hand sides see the old row, so start_time inside iif is the former one. Say a class
  // planned for 18:00 goes live at 18:10: start_time becomes 18:10, a book_time of 18:00 moves to
  // 18:10, and one of 17:00 stays. Going live at 17:50 keeps 18:00 for both.
  call.Change(
      "UPDATE schedule SET status = @status, start_time = @_start, "
      "book_time = iif(book_time < start_time, book_time, max(book_time, @_start)) "
      "WHERE id = :schedule_sn");
  if (status > kLive) EndClass(call);
  // Marks everybody with a seat once the class passes from not over to over. Going from recorded
  // to closed, or repeating the call, doesn't mark people who took a seat later.
  if (former <= kLive && status > kLive) {
    call.Change(
        "UPDATE seat SET was_in_class = 1 "
        "WHERE room_id = (SELECT id FROM room WHERE schedule_id = :schedule_sn)");
  }
  TellOfClass(call);
  // Whoever comes at the time that was announced would find nobody.
  const bool is_lost =
      status == kClosed ||
      (status == kRecorded &&
       (former == kUpcoming ||
        call.Has("SELECT 1 FROM schedule WHERE id = :schedule_sn AND start_time > unixepoch()")));
  // Closing is announced, and so is recording a class that was upcoming or whose start is still
  // ahead. A class planned for 18:00 that went live at 17:50 and is recorded at 17:55 is told as
  // ended early; recorded at 18:30, it brings no notice. Repeating a status tells nobody again.
  if (former != status && is_lost) {
    const bool has_begun = status == kRecorded && former == kLive;
    TellMembers(call, has_begun ? "課程提早結束了：" : "課程取消了：");
  }
  // A class that is over needs no room. EndClass has given the answer already.
  if (status > kLive) return;
  // The room is kept across status changes, so a class that goes live after being prepared doesn't
  // get a second one.
  if (!call.Has("SELECT 1 FROM room WHERE schedule_id = :schedule_sn")) {
    OpenRoom(call.database, {.channel = call.Get("channel_sn"),
                             .type = RoomType::kSchedule,
                             .schedule = call.Get("schedule_sn")});
  }
  // Has to follow OpenRoom, because TakeSeat finds the room by its class.
  TakeSeat(call);
  if (begins) TellMembers(call, "開始上課了：");  // my_notification knows it by these words
  if (former == kClosed && status == kUpcoming) {
    TellMembers(call, "課程恢復了：");
  }
  // Going live may have moved both times, so the client gets them as they are stored now.
  call.AnswerFields<Schedule>("SELECT start_time, book_time FROM schedule WHERE id = :schedule_sn");
  call.AnswerRecord<ChatSession>("session",
                                 "SELECT * FROM my_room WHERE schedule_id = :schedule_sn");
}

// Without an address the stand-in encoder plays (net/live_stream.h). Like a real one it needs a
// moment: the stream has started when the client asks again.
void SetLiveStream(Call& call) {
  UseChannelOfClass(call);
  Call::Require(IsAddress(call.Get("play_url")), kInvalid);
  // What another class shows is for those who may attend that.
  call.Set("_shown", UrlDecode(call.Get("play_url")));
  // Looks for the play key of another class anywhere in the address. It is decoded first because a
  // key could otherwise be written with percent escapes, such as %61 for a, and go unnoticed.
  Call::Require(
      !call.Has("SELECT 1 FROM stream WHERE schedule_id <> :schedule_sn "
                "AND instr(:_shown, play_key)"));
  call.Set("_server", call.services.address);
  // The first call draws the keys of the class. Later ones leave the row alone, so an encoder that
  // is already set up keeps working.
  call.Change("INSERT OR IGNORE INTO stream (schedule_id) VALUES (:schedule_sn)");
  // CASE reads the old video_url, which makes this a two-step start. The first call without an
  // address finds it empty, answers 'starting' and stores the server's own playlist; the next
  // finds it filled and answers 'started'. A given address starts at once. Stopping empties
  // video_url, so the next start without an address begins with 'starting' again.
  call.Change(R"sql(
    UPDATE schedule SET
      stream_state = CASE WHEN NOT @status THEN 'stopped'
                          WHEN :play_url = '' AND video_url = '' THEN 'starting'
                          ELSE 'started' END,
      video_url = CASE WHEN NOT @status THEN ''
                       WHEN :play_url <> '' THEN :play_url
                       WHEN video_url <> '' THEN video_url
                       ELSE :_server || 'live/' || play_key || '.m3u8' END
    FROM stream WHERE schedule_id = id AND id = :schedule_sn)sql");
  // Reads what the UPDATE above has stored, so it must come second. A class shown from another
  // address doesn't get has_run here, and EndClass then makes no recording address for it.
  call.Change(
      "UPDATE stream SET has_run = 1 FROM schedule "
      "WHERE schedule_id = id AND id = :schedule_sn AND stream_state = 'started' "
      "AND video_url = :_server || 'live/' || play_key || '.m3u8'");
  AnswerStream(call);
  // The column names are sent as the names of the answer's fields, so renaming an alias changes
  // what the client receives. The INSERT above makes sure that there is a row.
  Rows ingest = call.database.Find(
      "SELECT '127.0.0.1/live' AS upload_url, upload_key, 'teacher' AS account, passwd "
      "FROM stream WHERE schedule_id = :id",
      {{"id", call.Get("schedule_sn")}});
  ingest.Next();
  for (int i = 0; i < ingest.column_count(); ++i) call.Answer(ingest.GetName(i), ingest.GetText(i));
}

void SetAudioRoom(Call& call) {
  // Both AnswerStream and the proxy list below depend on channel_sn.
  UseChannelOfClass(call);
  Call::Require(IsPlainLine(call.Get("audio_room_id"), 100), kInvalid);
  call.Change("UPDATE schedule SET audio_room_id = :audio_room_id WHERE id = :schedule_sn");
  AnswerStream(call);
  call.AnswerFields<Schedule>("SELECT audio_room_id, name FROM schedule WHERE id = :schedule_sn");
  call.AnswerList<Subscriber>("proxy_list",
                              "SELECT channel_id, uid, name, thumbnail FROM channel_member "
                              "WHERE channel_id = :channel_sn AND is_proxy "
                              "AND grant_status = GrantStatus::kMember");
}

// Shows the ticket through my_ticket, so it must be the asker's own, and either paid or with a
// cost above 0. The count comes from the class in schedule_sn, which has to be set.
void AnswerTicket(Call& call, const std::string& id) {
  call.Set("_ticket", id);
  call.AnswerRecord<ScheduleTicket>("ticket", "SELECT * FROM my_ticket WHERE id = :_ticket");
  call.AnswerFields<Schedule>(
      "SELECT signup_user_count FROM schedule_record WHERE id = :schedule_sn");
}

// The checks run from the general offer to the particular refusals, and all of them before
// PlaceOrder, so a refused call leaves no order behind.
void SignUp(Call& call) {
  const std::string& lesson = call.Get("schedule_sn");
  RequireOffer(call, lesson);
  Call::Require(!call.Has("SELECT 1 FROM schedule s WHERE id = :schedule_sn AND subscriber_only "
                          "AND NOT EXISTS (SELECT 1 FROM reader "
                          "WHERE channel_id = s.channel_id AND uid = asker())"),
                kSubscribersOnly);
  // A class that is tied to another app and has no price can't be had here for nothing. With a
  // price it can still be bought here.
  Call::Require(
      !call.Has(
          "SELECT 1 FROM schedule WHERE id = :schedule_sn AND ex_schedule_id <> '' AND price = 0"),
      kOtherAppOnly);
  const std::string channel =
      call.FindText("SELECT channel_id FROM schedule WHERE id = :schedule_sn");
  const int64_t price = call.FindNumber("SELECT price FROM schedule WHERE id = :schedule_sn");
  const Purchase purchase =
      PlaceOrder(call, {.schedule = lesson, .schedule_price = Discount(call, channel, price)});
  AnswerTicket(call, purchase.ticket);
  // The client gets a url just when the purchase came with a page.
  if (!purchase.page.empty()) call.Answer("url", purchase.page);
}

void SignUpWithOtherApp(Call& call) {
  const OtherPurchase purchase = FindOtherPurchase(
      call, call.FindText("SELECT ex_app_id FROM schedule WHERE id = :schedule_sn"),
      call.FindText("SELECT ex_schedule_id FROM schedule WHERE id = :schedule_sn"));
  AnswerTicket(call, OpenClassWith(call, purchase, call.Get("schedule_sn")));
}

void GetSignupUsers(Call& call) {
  UseChannelOfClass(call);
  // An email is shown where the member's grant_status is below 2. For somebody without a member
  // row the comparison is NULL and iif gives an empty string. The filter runs on the name as
  // shown, the one in the channel before that of the account. A max_users of 0 becomes 1, and 5000
  // becomes 1000.
  call.AnswerList<Subscriber>(
      "user_list",
      "SELECT * FROM (SELECT t.id AS place, u.uid, coalesce(p.name, u.name) AS name, "
      "coalesce(p.thumbnail, u.photo) AS thumbnail, iif(m.grant_status < 2, u.email, '') AS email, "
      ":channel_sn AS channel_id, 1 AS grant_status FROM ticket t JOIN user u ON u.uid = t.uid "
      "LEFT JOIN member m ON m.channel_id = :channel_sn AND m.uid = t.uid "
      "LEFT JOIN channel_person p ON p.channel_id = :channel_sn AND p.uid = t.uid "
      "WHERE t.schedule_id = :schedule_sn AND t.status = TicketStatus::kPaid) "
      "WHERE :filter = '' OR instr(fold(name), fold(:filter)) ORDER BY place "
      "LIMIT min(max(@max_users, 1), 1000) OFFSET @start_index");
  // Counts all paid tickets, whatever the filter and the limit left in the list.
  call.AnswerFields<Schedule>(
      "SELECT signup_user_count FROM schedule_record WHERE id = :schedule_sn");
}

void AnswerMaterialCount(Call& call) {
  call.Answer("total_count",
              call.FindNumber("SELECT count(*) FROM material WHERE schedule_id = :schedule_sn"));
}

// Sends a new material when material_sn is empty and changes an existing one otherwise. Either way
// the content is written by one UPDATE.
void SendMaterial(Call& call) {
  const bool is_new = call.Get("material_sn").empty();
  // When AnswerSent says that it has answered, just the count is added and no second row is
  // inserted. Edits skip this, since writing the same content twice does no harm.
  if (is_new && AnswerSent<Material>(call, "material", "material")) {
    return AnswerMaterialCount(call);
  }
  RequireContent(call);
  // A material can hang on another one of the same class only. An edit leaves root_id, sender and
  // create_time as they were.
  Call::Require(
      call.Get("root_sn").empty() || call.Has("SELECT 1 FROM material WHERE id = :root_sn "
                                              "AND schedule_id = :schedule_sn"),
      kNotFound);
  if (is_new) {
    call.SetMade("material_sn", call.NewId());
    call.Change(
        "INSERT INTO material (id, schedule_id, root_id, sender, create_time, sending_key) "
        "VALUES (:material_sn, :schedule_sn, :root_sn, asker(), unixepoch(), :_call_key)");
  }
  // The right was checked for schedule_sn, not for the material. The condition on schedule_id
  // makes an edit of another class's material match no row, which ends in kNotFound.
  Call::Require(
      call.Change("UPDATE material SET type = @type, text = :text, image = :image_url, "
                  "content = :content_url, size = @content_size, duration = @duration, seq = $seq "
                  "WHERE id = :material_sn AND schedule_id = :schedule_sn"),
      kNotFound);
  call.AnswerRecord<Material>("material", "SELECT * FROM my_material WHERE id = :material_sn");
  AnswerMaterialCount(call);
}

void RemoveMaterial(Call& call) {
  // The class has to be looked up before the row is gone, as the count at the end needs it.
  call.SetField("schedule_sn",
                call.FindText("SELECT schedule_id FROM material WHERE id = :material_sn"));
  // Takes the material together with those whose root_id points to it.
  call.Change("DELETE FROM material WHERE :material_sn IN (id, root_id)");
  AnswerMaterialCount(call);
}

// The handlers hold no check of the asker's role in managing a class, so the right given here must
// fit what they do. submitSchedule falls back to the channel because a new class has no id yet.
// The calls on own data have no subject and limit their rows to asker() in the SQL or the view.
constexpr CallEntry kCalls[] = {
    {"getScheduleList", Caller::kSigned, VisitorOf(kChannel).IfGiven(), GetSchedules},
    {"getSchedule", Caller::kSigned, VisitorOf(kClass), GetSchedule},
    {"submitSchedule", Caller::kSigned, ManagerOf(kClass).OrElse(kChannel).Speaking(),
     SubmitSchedule},
    {"setScheduleStatus", Caller::kSigned, ManagerOf(kClass), SetStatus},
    {"setLiveStreamStatus", Caller::kSigned, ManagerOf(kClass), SetLiveStream},
    {"setScheduleAudioRoom", Caller::kSigned, ManagerOf(kClass), SetAudioRoom},
    {"getScheduleTicketList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<ScheduleTicket>("list", "SELECT * FROM my_ticket ORDER BY create_time DESC");
     }},
    {"signupSchedule", Caller::kSigned, VisitorOf(kClass), SignUp},
    {"signup3rdPartySchedule", Caller::kSigned, VisitorOf(kClass), SignUpWithOtherApp},
    {"useScheduleTicket", Caller::kSigned, kOwnData,
     [](Call& call) {
       // Its days have begun already, since its owner could watch the recording.
       Call::Require(call.Change("UPDATE ticket SET is_used = 1 "
                                 "WHERE NOT is_used AND id = (SELECT id FROM valid_ticket "
                                 "WHERE id = :ticket_sn AND uid = asker())"),
                     kNotFound);
       // The request names a ticket, while TakeSeat finds the room by schedule_sn. A ticket that
       // is already used was refused above, as no row matched.
       call.SetField("schedule_sn",
                     call.FindText("SELECT schedule_id FROM ticket WHERE id = :ticket_sn"));
       TakeSeat(call);
     }},
    {"getSignupUsers", Caller::kSigned, ManagerOf(kClass), GetSignupUsers},
    {"getMaterialList", Caller::kSession, ReaderOf(kClass),
     [](Call& call) {
       call.AnswerPage<Material>("list", {"my_material WHERE schedule_id = :schedule_sn",
                                          "first_sn", "last_sn", "max_count"});
     }},
    {"sendMaterial", Caller::kSigned, ManagerOf(kClass), SendMaterial},
    {"removeMaterial", Caller::kSigned, ManagerOf(kMaterial), RemoveMaterial},
};

}  // namespace

// The area is static, so the reference stays valid for as long as the program runs.
const ServerArea& Classes() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
