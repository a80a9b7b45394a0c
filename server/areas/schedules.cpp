/*
 * Keeps the classes of a channel with their tickets and materials, and answers the calls about
 * them. The tables hold the state, while the views add counts and narrow the rows to what asker()
 * may see. A handler typically checks rights and input, changes the tables and then answers from
 * the views. Changes to an existing class pass through RequireOwnSchedule, which also sets the
 * channel_sn that later statements use. Both ways to sign up start with RequireBookable and end
 * with AnswerSignUp, which expects the new ticket's id in new_id.
 */
#include "app/backend/records/channel_fields.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/schedule_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// These statements can run again on an existing database. For the same reason a column added here
// doesn't reach a table that already exists. A book_time of 0 means that booking has no deadline,
// a filled ex_schedule_id that the class is sold by another app, and a filled root_id that a
// material belongs to another one.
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

CREATE TABLE IF NOT EXISTS ticket (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  schedule_id TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  cost INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  is_used INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS ticket_by_schedule ON ticket (schedule_id, uid);
CREATE INDEX IF NOT EXISTS ticket_by_user ON ticket (uid);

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
  seq REAL NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS material_by_schedule ON material (schedule_id, id);
)sql";

// A ticket that cost 300 admits nobody while its status is 0, unless the class becomes free. An
// est_hours of 0 counts as one hour. In my_schedule somebody without a row in standing still sees
// the classes of public channels that aren't hidden, thanks to the LEFT JOIN; my_material joins
// standing strictly, so the same person finds no materials there, not even those of a free class.
constexpr char kViews[] = R"sql(
-- Tickets that admit their owner to the class.
CREATE TEMP VIEW valid_ticket AS
SELECT t.* FROM ticket t JOIN schedule s ON s.id = t.schedule_id
WHERE t.status = 1 OR t.cost = 0 OR s.price = 0;

CREATE TEMP VIEW schedule_record AS
SELECT s.*, max(s.est_hours, 1) AS hours,
  (SELECT count(*) FROM valid_ticket WHERE schedule_id = s.id) AS signup_user_count,
  (SELECT count(*) FROM material WHERE schedule_id = s.id) AS material_count
FROM schedule s;

-- As the asking user sees it. Nobody gets a stream's key but who switches it on.
CREATE TEMP VIEW my_schedule AS
SELECT s.* FROM schedule_record s JOIN channel c ON c.id = s.channel_id
LEFT JOIN standing st ON st.channel_id = s.channel_id AND st.uid = asker()
WHERE st.is_in OR (c.is_public AND NOT c.is_hidden);

CREATE TEMP VIEW my_ticket AS
SELECT t.*, s.channel_id, s.name AS schedule_name, s.start_time, c.name AS channel_name,
  c.image AS image_url
FROM ticket t JOIN schedule s ON s.id = t.schedule_id JOIN channel c ON c.id = s.channel_id
WHERE t.uid = asker();

CREATE TEMP VIEW my_material AS
SELECT m.*, 0 AS hidden, p.uid AS "sender.uid", p.name AS "sender.name",
  p.thumbnail AS "sender.thumbnail"
FROM material m JOIN schedule s ON s.id = m.schedule_id
JOIN standing st ON st.channel_id = s.channel_id AND st.uid = asker()
LEFT JOIN channel_person p ON p.channel_id = s.channel_id AND p.uid = m.sender
WHERE st.manages OR s.price = 0 OR EXISTS (
  SELECT 1 FROM valid_ticket WHERE schedule_id = s.id AND uid = asker());
)sql";

// The numbers are stored in schedule.status, and RequireBookable writes 3 in its statement, so
// they can't be reordered. SetStatus relies on the first being the lowest and the last the
// highest.
enum Status { kUpcoming = 0, kLive = 1, kRecorded = 2, kClosed = 3 };

// Refusals of these calls.
constexpr int kHasTicket = 4, kSubscribersOnly = 5, kOtherAppOnly = 6;  // signupSchedule
// A number has its meaning only within its call: 5 is kSubscribersOnly for one and kNothingBought
// for the other.
constexpr int kNothingBought = 5, kWrongLogin = 6;                      // signup3rdPartySchedule

// Replaces the channel_sn of the request with the channel that the class really belongs to.
// Otherwise the manager of one channel could name it together with a class of another. Call it
// before any statement that uses :channel_sn.
void RequireOwnSchedule(Call& call) {
  call.Set("channel_sn", call.FindText("SELECT channel_id FROM schedule WHERE id = :schedule_sn"));
  RequireManager(call, call.Get("channel_sn"));
}

void GetSchedule(Call& call) {
  Call::Require(
      call.AnswerRecord<Schedule>("schedule", "SELECT * FROM my_schedule WHERE id = :schedule_sn"),
      kNotFound);
  // The class above had to be found, but these two records may be missing: a class that has never
  // been live can have no room yet, and then the answer simply has no session.
  call.AnswerRecord<Channel>("channel",
                             "SELECT * FROM my_channel WHERE id = "
                             "(SELECT channel_id FROM schedule WHERE id = :schedule_sn)");
  call.AnswerRecord<ChatSession>("session",
                                 "SELECT * FROM my_room WHERE schedule_id = :schedule_sn");
}

// Creates a class when schedule_sn is empty and edits one otherwise. Input is checked before
// anything is written, and both cases share the UPDATE that fills in the columns.
void SubmitSchedule(Call& call) {
  Call::Require(IsPlainLine(call.GetRequired("name"), 200) && call.Get("text").size() <= 10'000 &&
                    IsPlainLine(call.Get("speaker"), 200) && IsPlainLine(call.Get("theme"), 200),
                kInvalid);
  const int64_t price = call.GetNumber("price");
  const int64_t hours = call.GetNumber("est_hours");
  Call::Require(price >= 0 && price <= 1'000'000 && hours >= 0 && hours <= 100 &&
                    call.Has("SELECT 1 WHERE parse_time(:start_time) > 0"),
                kInvalid);
  // Only a class that costs something needs payee data, and it is the channel's creator who must
  // have them, not the manager who makes the call.
  Call::Require(price == 0 || call.Has("SELECT 1 FROM payee JOIN channel ON creator = uid "
                                       "WHERE channel.id = :channel_sn"),
                kNoPayee);
  const bool is_new = call.Get("schedule_sn").empty();
  if (is_new) {
    // A new class has no channel to look up, so the one in the request is checked, and the class
    // is then stored under the same one.
    RequireManager(call, call.Get("channel_sn"));
    // Keeps the new id under the name that an edit would have brought along, so the statements
    // below work for both cases.
    call.NewId("schedule_sn");
    // A bare row with the columns that have no default. The start time of 0 lasts only until the
    // UPDATE below.
    call.Change(
        "INSERT INTO schedule (id, channel_id, name, start_time) "
        "VALUES (:schedule_sn, :channel_sn, :name, 0)");
  } else {
    RequireOwnSchedule(call);
  }
  // Flags are stored as 0 or 1, whatever number the client sends. Status, stream and audio room
  // are left alone, so editing a class that is live doesn't interrupt it.
  call.Change(
      "UPDATE schedule SET name = :name, text = :text, speaker = :speaker, theme = :theme, "
      "start_time = parse_time(:start_time), book_time = parse_time(:book_time), price = @price, "
      "est_hours = @est_hours, subscriber_only = @subscriber_only <> 0, "
      "material_sharable = @material_sharable <> 0, valid_days = @valid_days "
      "WHERE id = :schedule_sn");
  call.AnswerRecord<Schedule>("schedule", "SELECT * FROM my_schedule WHERE id = :schedule_sn");
  // Members are told of a new class, but not of later edits.
  if (!is_new) return;
  std::vector<std::string> members;
  {
    // Accepted members who want notices, except the one who creates the class. They are collected
    // first, and the block ends the query before Notify works with the same call.
    Rows rows = call.database.Find(
        "SELECT uid FROM member WHERE channel_id = :channel AND grant_status = 1 AND notif_status "
        "AND uid <> asker()",
        {{"channel", call.Get("channel_sn")}});
    while (rows.Next()) members.emplace_back(rows.GetText(0));
  }
  for (const std::string& uid : members) {
    Notify(call, uid,
           {.type = NoticeType::kSchedule,
            .text = "新課程：" + call.Get("name"),
            .sender = call.asker,
            .channel = call.Get("channel_sn"),
            .content = call.Get("schedule_sn")});
  }
}

void SetStatus(Call& call) {
  const int64_t status = call.GetNumber("status");
  // Comes before the UPDATE, since the column itself would take any number.
  Call::Require(status >= kUpcoming && status <= kClosed, kInvalid);
  RequireOwnSchedule(call);
  call.Change("UPDATE schedule SET status = @status WHERE id = :schedule_sn");
  // Any status but live ends the stream and the audio room. The addresses in video_url and vod_url
  // stay.
  if (status != kLive) {
    call.Change(
        "UPDATE schedule SET stream_state = '', audio_room_id = '' "
        "WHERE id = :schedule_sn");
    return;
  }
  // Going live sets the start time and opens a room for the viewers.
  call.Change("UPDATE schedule SET start_time = unixepoch() WHERE id = :schedule_sn");
  // A class that goes live a second time gets a new start time but keeps its room.
  if (!call.Has("SELECT 1 FROM room WHERE schedule_id = :schedule_sn")) {
    OpenRoom(call.database, {.channel = call.Get("channel_sn"),
                             .type = RoomType::kSchedule,
                             .schedule = call.Get("schedule_sn")});
  }
  // The server has just chosen the start time, so the client has to be told.
  call.AnswerFields<Schedule>("SELECT start_time FROM schedule WHERE id = :schedule_sn");
  call.AnswerRecord<ChatSession>("session",
                                 "SELECT * FROM my_room WHERE schedule_id = :schedule_sn");
}

// The shared answer of the calls for video and audio. It takes channel_sn from the call, where
// RequireOwnSchedule has put it.
void AnswerStream(Call& call) {
  call.Answer("channel_sn", call.Get("channel_sn"));
  call.Answer("schedule_sn", call.Get("schedule_sn"));
  call.AnswerFields<Schedule>(
      "SELECT video_url AS play_url, vod_url, stream_state FROM schedule "
      "WHERE id = :schedule_sn");
}

// The video comes from wherever its address leads: this server has no streams of its own, and so
// no address to send one to.
void SetLiveStream(Call& call) {
  RequireOwnSchedule(call);
  Call::Require(IsAddress(call.Get("play_url")), kInvalid);
  // Any status but 0 starts the stream and stores the address; 0 stops it and clears the address,
  // even if the client sent one. A recording in vod_url isn't touched.
  call.Change(
      "UPDATE schedule SET stream_state = iif(@status, 'started', 'stopped'), "
      "video_url = iif(@status, :play_url, '') WHERE id = :schedule_sn");
  AnswerStream(call);
}

void SetAudioRoom(Call& call) {
  RequireOwnSchedule(call);
  Call::Require(IsPlainLine(call.Get("audio_room_id"), 100), kInvalid);
  call.Change("UPDATE schedule SET audio_room_id = :audio_room_id WHERE id = :schedule_sn");
  AnswerStream(call);
  // Adds to the fields that AnswerStream has answered.
  call.AnswerFields<Schedule>("SELECT audio_room_id, name FROM schedule WHERE id = :schedule_sn");
  call.AnswerList<Subscriber>("proxy_list",
                              "SELECT channel_id, uid, name, thumbnail FROM channel_member "
                              "WHERE channel_id = :channel_sn AND is_proxy AND grant_status = 1");
}

// The count takes in only tickets that admit, so right after signing up for a class that still has
// to be paid, the number is the same as before.
void AnswerSignUp(Call& call) {
  call.AnswerRecord<ScheduleTicket>("ticket", "SELECT * FROM my_ticket WHERE id = :new_id");
  call.AnswerFields<Schedule>(
      "SELECT signup_user_count FROM schedule_record WHERE id = :schedule_sn");
}

void RequireBookable(Call& call) {
  Call::Require(call.Has("SELECT 1 FROM my_schedule WHERE id = :schedule_sn"), kNotFound);
  // Status 3 is kClosed. With a deadline of 0 a class can be booked at any time, otherwise only
  // until that moment.
  Call::Require(
      call.Has("SELECT 1 FROM schedule WHERE id = :schedule_sn AND status <> 3 "
               "AND (book_time = 0 OR book_time > unixepoch())"));
  // An unpaid ticket doesn't count here, so whoever broke off a payment can sign up again.
  Call::Require(!call.Has("SELECT 1 FROM valid_ticket WHERE schedule_id = :schedule_sn "
                          "AND uid = asker()"),
                kHasTicket);
}

void SignUp(Call& call) {
  RequireBookable(call);
  // Somebody without a row in standing has NULL for may_read. The coalesce turns that into 0;
  // without it the condition would be NULL, no row would be found, and a stranger would pass as a
  // subscriber.
  Call::Require(!call.Has("SELECT 1 FROM schedule s LEFT JOIN standing st "
                          "ON st.channel_id = s.channel_id AND st.uid = asker() "
                          "WHERE s.id = :schedule_sn AND subscriber_only "
                          "AND NOT coalesce(st.may_read, 0)"),
                kSubscribersOnly);
  Call::Require(
      !call.Has("SELECT 1 FROM schedule WHERE id = :schedule_sn AND ex_schedule_id <> ''"),
      kOtherAppOnly);
  const std::string channel =
      call.FindText("SELECT channel_id FROM schedule WHERE id = :schedule_sn");
  // The price comes from the database; the request can only lower it with a discount code. The
  // result is set as cost for the INSERT below.
  const int64_t price = Discount(
      call, channel, call.FindNumber("SELECT price FROM schedule WHERE id = :schedule_sn"));
  call.Set("cost", std::to_string(price));
  // RequireBookable has already refused everyone with a valid ticket, so this removes just those
  // left over from an unfinished payment.
  call.Change("DELETE FROM ticket WHERE schedule_id = :schedule_sn AND uid = asker()");
  const std::string ticket = call.NewId();
  // The status follows from the cost: at 300 the ticket is stored with 0 and waits for the
  // payment, while a code that takes off 100 percent makes the cost 0 and the status 1.
  call.Change(
      "INSERT INTO ticket (id, uid, schedule_id, create_time, cost, status) "
      "VALUES (:new_id, asker(), :schedule_sn, unixepoch(), @cost, @cost = 0)");
  AnswerSignUp(call);
  if (price > 0) call.Answer("url", OpenPayment(call, {.ticket = ticket, .price = price}));
}

void SignUpWithOtherApp(Call& call) {
  RequireBookable(call);
  // Which app to ask is taken from the class, not from the request.
  const std::string app = call.FindText("SELECT ex_app_id FROM schedule WHERE id = :schedule_sn");
  Call::Require(CheckOtherApp(call, app), kWrongLogin);
  // The login is checked before this, so only the owner of an account learns whether it bought the
  // class. App and product must both match, as two apps may use the same product id.
  Call::Require(
      call.Has("SELECT 1 FROM ex_purchase JOIN schedule ON ex_schedule_id = product "
               "WHERE schedule.id = :schedule_sn AND app_id = ex_app_id AND account = :account"),
      kNothingBought);
  call.NewId();
  // The cost stays at its default of 0 because the other app was paid, and with status 1 the
  // ticket admits at once.
  call.Change(
      "INSERT INTO ticket (id, uid, schedule_id, create_time, status) "
      "VALUES (:new_id, asker(), :schedule_sn, unixepoch(), 1)");
  AnswerSignUp(call);
}

// The list contains e-mail addresses, so the right to manage is checked first. The filter ignores
// case: "an" finds "Anna". A page has 1 to 200 users: 0 becomes 1, and 500 becomes 200.
void GetSignupUsers(Call& call) {
  RequireOwnSchedule(call);
  call.AnswerList<Subscriber>(
      "user_list",
      "SELECT u.uid, u.name, u.photo AS thumbnail, u.email, :channel_sn AS channel_id, "
      "1 AS grant_status FROM valid_ticket t JOIN user u ON u.uid = t.uid "
      "WHERE t.schedule_id = :schedule_sn "
      "AND (:filter = '' OR instr(lower(u.name), lower(:filter))) ORDER BY t.id "
      "LIMIT min(max(@max_users, 1), 200) OFFSET @start_index");
  call.AnswerFields<Schedule>(
      "SELECT signup_user_count FROM schedule_record WHERE id = :schedule_sn");
}

// Counts anew from the table, so it has to be called after the change whose result it reports.
void AnswerMaterialCount(Call& call) {
  call.Answer("total_count",
              call.FindNumber("SELECT count(*) FROM material WHERE schedule_id = :schedule_sn"));
}

void SendMaterial(Call& call) {
  RequireOwnSchedule(call);
  RequireContent(call);
  // An empty material_sn means a new material. Only its fixed data are inserted here; the UPDATE
  // below fills in the rest, for old and new alike.
  if (call.Get("material_sn").empty()) {
    call.NewId("material_sn");
    call.Change(
        "INSERT INTO material (id, schedule_id, root_id, sender, create_time) "
        "VALUES (:material_sn, :schedule_sn, :root_sn, asker(), unixepoch())");
  }
  // The right was checked for schedule_sn only. The condition on it keeps a manager from changing
  // a material of another class by its id, which ends as not found.
  Call::Require(
      call.Change("UPDATE material SET type = @type, text = :text, image = :image_url, "
                  "content = :content_url, size = @content_size, duration = @duration, seq = $seq "
                  "WHERE id = :material_sn AND schedule_id = :schedule_sn"),
      kNotFound);
  call.AnswerRecord<Material>("material", "SELECT * FROM my_material WHERE id = :material_sn");
  AnswerMaterialCount(call);
}

// Being signed in merely lets a caller reach the handler. What somebody may see or do with a class
// is decided by the checks in the handlers and by the views.
constexpr CallEntry kCalls[] = {
    {"getScheduleList", Caller::kSigned,
     [](Call& call) {
       // With a channel_sn it lists that channel; with an empty one, the classes of all channels
       // that have accepted the asker. In both cases my_schedule leaves out what the asker may not
       // see.
       call.AnswerList<Schedule>(
           "list",
           "SELECT * FROM my_schedule WHERE channel_id = :channel_sn OR (:channel_sn = '' "
           "AND channel_id IN (SELECT channel_id FROM member WHERE uid = asker() "
           "AND grant_status = 1)) ORDER BY start_time DESC LIMIT 1000");
     }},
    {"getSchedule", Caller::kSigned, GetSchedule},
    {"submitSchedule", Caller::kSigned, SubmitSchedule},
    {"setScheduleStatus", Caller::kSigned, SetStatus},
    {"setLiveStreamStatus", Caller::kSigned, SetLiveStream},
    {"setScheduleAudioRoom", Caller::kSigned, SetAudioRoom},
    {"getScheduleTicketList", Caller::kSigned,
     [](Call& call) {
       call.AnswerList<ScheduleTicket>("list", "SELECT * FROM my_ticket ORDER BY create_time DESC");
     }},
    {"signupSchedule", Caller::kSigned, SignUp},
    {"signup3rdPartySchedule", Caller::kSigned, SignUpWithOtherApp},
    {"useScheduleTicket", Caller::kSigned,
     [](Call& call) {
       // Works once for each ticket: a second call finds no unused one and is refused. The time of
       // use replaces the time of creation, and the ticket list is sorted by it.
       Call::Require(call.Change("UPDATE ticket SET is_used = 1, create_time = unixepoch() "
                                 "WHERE id = :ticket_sn AND uid = asker() AND NOT is_used"),
                     kNotFound);
     }},
    {"getSignupUsers", Caller::kSigned, GetSignupUsers},
    {"getMaterialList", Caller::kSession,
     [](Call& call) {
       call.AnswerList<Material>(
           "list", PageStatement(call, {"my_material WHERE schedule_id = :schedule_sn", "first_sn",
                                        "last_sn", "max_count"}));
     }},
    {"sendMaterial", Caller::kSigned, SendMaterial},
    {"removeMaterial", Caller::kSigned,
     [](Call& call) {
       // The class is looked up from the material before the right is checked, so a schedule_sn in
       // the request has no influence.
       call.Set("schedule_sn",
                call.FindText("SELECT schedule_id FROM material WHERE id = :material_sn"));
       RequireOwnSchedule(call);
       // Takes along the materials that name this one as their root.
       call.Change("DELETE FROM material WHERE :material_sn IN (id, root_id)");
       AnswerMaterialCount(call);
     }},
};

}  // namespace

// The area is static, so the reference stays valid after the return.
const Area& Schedules() {
  static constexpr Area kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
