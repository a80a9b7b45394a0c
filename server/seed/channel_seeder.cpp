/*
 * Fills the database with one channel of the example community, as described by a list of
 * sections. The constructor inserts the channel, its members, offers, room and tags, then passes
 * the sections on, some of them to the seeders for posts, classes and quizzes. Chats, notices and
 * applications are handed to the context as events with a time, and what depends on the finished
 * content as final steps. These hold a pointer to this object, so it has to stay alive and in
 * place until they have run.
 */
#include "server/seed/channel_seeder.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "kit/base/text_convert.h"
#include "server/passwords.h"
#include "server/plain_text.h"
#include "server/seed/class_seeder.h"
#include "server/seed/post_seeder.h"
#include "server/seed/quiz_seeder.h"

namespace quorli {
namespace {

constexpr int64_t kDay = 86'400;

}  // namespace

ChannelSeeder::ChannelSeeder(SeedContext& context, const std::vector<Section>& sections)
    : context_(context), data_(context.data) {
  // The first section describes the channel itself, so the list mustn't be empty.
  const Section& about = sections.front();
  owner_ = context_.FindPerson(about.Get("owner"));
  name_ = about.Get("name");
  std::string_view created = about.Get("created");
  const int64_t time = TakeTime(&created);
  id_ = data_.NewId();
  data_.Change(
      "INSERT INTO channel (id, name, text, image, creator, create_time, price, pay_type, "
      "is_public, auth_type, auth_bypass_pay, join_quiz, password, welcome_msg, wallpaper, "
      "takes_newcomers) "
      "VALUES (:id, :name, :text, :image, :owner, @time, @price, @pay_type, @is_public, "
      "@auth_type, @asked, :question, :password, :welcome, @wallpaper, @newcomers)",
      {{"id", id_},
       {"name", about.Get("name")},
       {"text", about.GetText()},
       {"image", context_.Picture(about.Get("picture"), owner_)},
       {"owner", owner_},
       {"time", std::to_string(time)},
       {"price", about.Get("price")},
       {"pay_type", about.Get("pay") == "once" ? "2" : "1"},
       {"is_public", about.Get("join").empty() ? "1" : "0"},
       {"auth_type", about.Get("join") == "password" ? "1"
                     : about.Get("join") == "serial" ? "2"
                                                     : "0"},
       {"asked", about.Is("asked") ? "1" : "0"},
       {"question", about.Get("question")},
       {"password", about.Get("password")},
       {"welcome", about.Get("welcome")},
       {"wallpaper", about.Get("wallpaper")},
       {"newcomers", about.Is("newcomers") ? "1" : "0"}});
  // Needs the channel's id, as do the offers and the room, so the channel's row is inserted first.
  AddMembers(about, time);
  AddOffers(about);
  room_ = OpenRoom(data_, {.channel = id_, .id = about.Get("room_id")});
  if (about.Is("room_muted"))
    data_.Change("UPDATE room SET is_muted = 1 WHERE id = :room", {{"room", room_}});
  int position = 0;
  for (const std::string& text : SplitWords(about.Get("tags"), '/')) {
    // Remembers the id by its text, because posts name their tag that way. The tags have to be
    // known before the sections are added below.
    const std::string id = tags_[text] = data_.NewId();
    data_.Change(
        "INSERT INTO hashtag VALUES (:id, :channel, :text, @seq)",
        {{"id", id}, {"channel", id_}, {"text", text}, {"seq", std::to_string(position++)}});
  }
  // This passes the channel's own section too, and AddSection skips a kind that it doesn't handle.
  for (const Section& section : sections) AddSection(section);
  // Counts back from the room's last chat, so it has to wait until the chats are there.
  context_.AddFinalStep([this, unread = about.Get("unread")] { MarkRead(room_, unread); });
}

void ChannelSeeder::AddMembers(const Section& about, int64_t created) {
  AddMember(owner_, created, about);
  std::vector<std::string> members = SplitWords(about.Get("managers"), ' ');
  std::ranges::copy(SplitWords(about.Get("members"), ' '), std::back_inserter(members));
  // They have come one after the other.
  const int64_t gap = (std::time(nullptr) - created) / (static_cast<int64_t>(members.size()) + 1);
  int64_t time = created;
  for (const std::string& key : members) {
    AddMember(context_.FindPerson(key), time += gap, about);
  }
  AddCrowd(about, time);
  for (const std::string& key : SplitWords(about.Get("muted"), ' ')) {
    // Changes an existing row, so it has an effect just for people added as members above. Blocked
    // people, in contrast, need no member row.
    data_.Change("UPDATE member SET is_muted = 1 WHERE channel_id = :channel AND uid = :uid",
                 {{"channel", id_}, {"uid", context_.FindPerson(key)}});
  }
  for (const std::string& key : SplitWords(about.Get("blocked"), ' ')) {
    data_.Change("INSERT INTO channel_block VALUES (:channel, :uid)",
                 {{"channel", id_}, {"uid", context_.FindPerson(key)}});
  }
  std::string photo = about.Get("applicant_photo");  // of the first applicant
  for (const std::string& key : SplitWords(about.Get("applicants"), ' ')) {
    // The exchange empties the name of the photo, so the applicants after the first get an empty
    // one.
    const std::string image = context_.Picture(std::exchange(photo, ""));
    context_.AddEvent(std::time(nullptr) - 3 * kDay, [this, about, key, image](int64_t asked) {
      const std::string uid = context_.FindPerson(key);
      // The row has to exist before its answer and image are set below. The grant of "0" marks a
      // request that is still open, unlike the members added above.
      AddMember(uid, asked, about, "0");
      const std::string answer = "最近讀的那本散文，最後一篇留著捨不得看。";
      data_.Change(
          "UPDATE member SET join_answer = :answer, join_image = :image "
          "WHERE channel_id = :channel AND uid = :uid",
          {{"answer", answer}, {"image", image}, {"channel", id_}, {"uid", uid}});
      Notify(context_.call, owner_,
             {.type = NoticeType::kJoinRequest,
              .text = "想加入「" + name_ + "」",
              .sender = uid,
              .channel = id_,
              .redeem_code = answer,
              .time = asked});
    });
  }
}

// Members who never write, so that the list of members has several pages.
void ChannelSeeder::AddCrowd(const Section& about, int64_t time) {
  static const std::vector<std::string> kFamilyNames =
      SplitWords("陳 林 黃 張 李 王 吳 劉 蔡", ' ');
  static const std::vector<std::string> kGivenNames =
      SplitWords("怡君 志明 雅婷 家豪 佩珊 冠宇 淑芬 承恩 詩涵 宗翰", ' ');
  // The two lists have 9 and 10 names, without a common divisor, so 90 different names appear
  // before one repeats. Number 10 combines the second family name with the first given name.
  for (int i = 0; i < about.GetNumber("crowd"); ++i) {
    const std::string uid = data_.NewId();
    data_.Change(
        "INSERT INTO user (uid, name) VALUES (:uid, :name)",
        {{"uid", uid},
         {"name", kFamilyNames[i % kFamilyNames.size()] + kGivenNames[i % kGivenNames.size()]}});
    // The crowd joins an hour apart, and its first member at the same time as the last one listed
    // by name.
    AddMember(uid, time + i * 3600, about);
  }
}

void ChannelSeeder::AddMember(const std::string& uid, int64_t time, const Section& about,
                              const char* grant) {
  // The section lists managers by key, not by uid, so the uid is turned back into its key for the
  // comparison.
  const bool is_manager =
      std::ranges::count(SplitWords(about.Get("managers"), ' '), context_.FindKey(uid));
  // The pin time is the join time if the channel is pinned and this is the ready account, and 0
  // otherwise.
  data_.Change(
      "INSERT INTO member (channel_id, uid, join_time, grant_status, is_proxy, pin_time, "
      "bypass_pay) VALUES (:channel, :uid, @time, @grant, @is_manager, @pin_time, @is_free)",
      {{"channel", id_},
       {"uid", uid},
       {"time", std::to_string(time)},
       {"grant", grant},
       {"is_manager", is_manager ? "1" : "0"},
       {"pin_time",
        about.Is("pinned") && uid == context_.FindPerson(kYou) ? std::to_string(time) : "0"},
       // The bots need not pay.
       {"is_free", uid == context_.FindPerson(kYou) ? "0" : "1"}});
}

void ChannelSeeder::AddOffers(const Section& about) {
  for (const std::string& key : SplitWords(about.Get("subscribed"), ' ')) {
    // Takes the price from the channel's row, which therefore has to be there already. The end
    // lies 24 days ahead, so with type 1 and status 1 the active_subscription view counts it.
    data_.Change(
        "INSERT INTO subscription SELECT :id, :uid, id, unixepoch('now', '-6 days'), "
        "unixepoch('now', '+24 days'), 1, price, 1, 1 FROM channel WHERE id = :channel",
        {{"id", data_.NewId()}, {"uid", context_.FindPerson(key)}, {"channel", id_}});
  }
  const std::vector<std::string> discount = SplitWords(about.Get("discount"), ' ');
  // Expects a code and a percentage, such as "SPRING 20". With fewer or more words there is no
  // discount.
  if (discount.size() == 2) {
    data_.Change("INSERT INTO discount VALUES (:channel, :code, @percent)",
                 {{"channel", id_}, {"code", discount[0]}, {"percent", discount[1]}});
  }
  if (!about.Get("app").empty()) {
    // The ready account has bought it there already.
    const Values values{{"channel", id_},
                        {"app", about.Get("app")},
                        {"mail", context_.ready_mail},
                        {"hash", context_.password_hash}};
    data_.Change("INSERT INTO ex_product VALUES (:channel, @app, '1', '全套課程')", values);
    // Several channels may name the same app, and the account may then exist already, so a second
    // insertion is ignored.
    data_.Change("INSERT OR IGNORE INTO ex_account VALUES (@app, :mail, :hash)", values);
    data_.Change(
        "INSERT INTO ex_purchase (app_id, account, product) VALUES (@app, :mail, :channel)",
        values);
  }
  for (int i = 0; i < about.GetNumber("serials"); ++i) {
    // A given code replaces the first random one; it doesn't add to the number of serials.
    const bool is_given = i == 0 && !about.Get("code").empty();
    std::string code = is_given ? about.Get("code") : MakePassword(10);
    std::ranges::transform(code, code.begin(), ::toupper);
    // The used ones come first. With 5 serials of which 2 are used, numbers 0 and 1 are marked,
    // and that includes a given code.
    data_.Change("INSERT INTO join_serial VALUES (:id, :channel, :code, unixepoch(), @used)",
                 {{"id", data_.NewId()},
                  {"channel", id_},
                  {"code", code},
                  {"used", i < about.GetNumber("used_serials") ? "1" : "0"}});
  }
  // Waits for the classes, which are seeded from later sections, because the class is looked up by
  // its name.
  context_.AddFinalStep([this, combo = about.Get("combo")] {
    // The price is behind the last blank, so the name may contain blanks itself: "Spring class
    // 500" gives "Spring class" and 500. Without a blank there is no combo.
    const size_t blank = combo.rfind(' ');
    if (blank == std::string::npos) return;
    data_.Change(
        "UPDATE channel SET combo_schedule_name = :name, combo_schedule_price = @price, "
        "discount_schedule_id = (SELECT id FROM schedule WHERE name = :name) WHERE id = :channel",
        {{"name", combo.substr(0, blank)}, {"price", combo.substr(blank + 1)}, {"channel", id_}});
  });
}

void ChannelSeeder::AddSection(const Section& section) {
  if (section.kind == "chat") {
    for (const std::string& line : section.lines) AddChatLine(room_, line);
  } else if (section.kind == "daily") {
    AddDailyChats(section);
  } else if (section.kind == "talk") {
    // Opens a separate room between the owner and the person in the title. Its lines have the same
    // form as those of the channel's room.
    const std::string room = OpenRoom(
        data_,
        {.channel = id_, .type = RoomType::kOwner, .member = context_.FindPerson(section.title)});
    for (const std::string& line : section.lines) AddChatLine(room, line);
    context_.AddFinalStep([this, room] { MarkRead(room, ""); });
  } else if (section.kind == "post") {
    const auto tag = tags_.find(section.Get("tag"));
    // A tag that the channel doesn't list, or none, gives an empty tag id.
    SeedPost(context_, id_, tag == tags_.end() ? "" : tag->second, section);
  } else if (section.kind == "topic") {
    SeedTopic(context_, id_, section);
  } else if (section.kind == "notices") {
    for (const std::string& line : section.lines) AddNotice(line);
  } else if (section.kind == "class") {
    SeedClass(context_, id_, owner_, section);
  } else if (section.kind == "quiz") {
    SeedQuiz(context_, id_, section);
  } else if (section.kind == "cards") {
    AddCards(section);
  }
}

// A long past from a few lines, which take turns.
void ChannelSeeder::AddDailyChats(const Section& section) {
  constexpr int kLinesPerDay = 4;
  const std::vector<std::string> range = SplitWords(section.title, ' ');
  // The title holds two numbers of days ago, the greater one first, and both days are included.
  // "30 4" gives 27 days with four chats each, so 108 chats. A missing number throws.
  const int first = std::stoi(range.at(0));
  size_t turn = 0;
  for (int day = first; day >= std::stoi(range.at(1)); --day) {
    for (int i = 0; i < kLinesPerDay; ++i) {
      // The turn goes on across days: with five lines, the second day begins with the fifth. The
      // section needs at least one line, or the remainder would divide by zero.
      std::string line = section.lines[turn++ % section.lines.size()];
      const size_t mark = line.find("{day}");
      // Numbers the days from 1. With a first day of 30, the chats of 28 days ago say 3.
      if (mark != line.npos) line.replace(mark, 5, std::to_string(first - day + 1));
      const std::string clock =
          std::to_string(8 + 2 * i) + ":" + std::to_string(10 + turn * 7 % 50);
      AddChatLine(room_, std::to_string(day) + "d " + clock + " " + line);
    }
  }
}

// "3d 20:15 zhe (photo photo_cat) words"
void ChannelSeeder::AddChatLine(const std::string& room, std::string_view line) {
  // Each step takes its part off the front of the line, so they have to follow the order of the
  // line: time, person, brackets, words.
  const int64_t time = TakeTime(&line);
  const std::string who = context_.FindPerson(TakeWord(&line));
  std::string kind, what;
  if (line.starts_with('(')) {
    line.remove_prefix(1);
    // Kept in a string of its own, because the view below points into it. "photo photo_cat" gives
    // the kind "photo" and the rest "photo_cat".
    std::string inside = TakeWord(&line, ')');
    std::string_view rest = inside;
    kind = TakeWord(&rest);
    what = rest;
  }
  // The words are copied into a string, since the line is a view that may be gone when the event
  // runs.
  context_.AddEvent(time, [=, this, words = std::string(line)](int64_t moment) {
    NewChat chat{.room = room, .sender = who, .text = context_.Markup(words), .time = moment};
    if (!FillChat(kind, what, &chat)) return;
    const std::string id = AddChat(data_, chat);
    // Remembers the sender's latest chat for the kinds that refer to a person's chat, like a quote
    // or a pin. Chats attached to another one don't count, so several photos in a row get the same
    // root.
    if (chat.root.empty()) chats_[who] = id;
    NotifyNewcomer(chat);
  });
}

// Returns false if there is no chat left to add.
bool ChannelSeeder::FillChat(const std::string& kind, const std::string& what, NewChat* chat) {
  if (kind == "quote") {
    // Someone who hasn't written yet gives an empty id, so the chat goes out without a quote. The
    // pin below throws in that case.
    chat->reply_chat = chats_[context_.FindPerson(what)];
  } else if (kind == "vote" || kind == "multivote" || kind == "endedvote") {
    chat->text = OpenVote(kind, what, *chat);
  } else if (kind == "votes") {
    for (const std::string& choice : SplitWords(what, ' ')) {
      // Choices count from 1 but options from 0, so "votes 1 3" picks those with seq 0 and 2. They
      // go to the vote opened last, so that one has to come earlier.
      data_.Change(
          "INSERT INTO ballot SELECT id, :uid FROM vote_option WHERE event_id = :vote "
          "AND seq = @choice - 1",
          {{"uid", chat->sender}, {"vote", vote_}, {"choice", choice}});
    }
    return false;
  } else if (kind == "quiz") {
    chat->text = MakeQuizInvitation(context_, id_, what);
  } else if (kind == "pin") {
    data_.Change("UPDATE room SET pinned_chat_id = :chat WHERE id = :room",
                 {{"chat", chats_.at(context_.FindPerson(what))}, {"room", chat->room}});
    return false;
  } else if (kind == "also") {
    context_.Attach("photo", what, chat);
    // Attaches the photo to the sender's latest chat, which has to exist, or this throws.
    chat->root = chats_.at(chat->sender);
  } else if (kind == "link") {
    // Adds its chats itself, so the caller mustn't add this one again.
    AddLinkToChannel(*chat);
    return false;
  } else {
    context_.Attach(kind, what, chat);
  }
  return true;
}

// The chat, and behind it the link's preview.
void ChannelSeeder::AddLinkToChannel(NewChat chat) {
  const std::string link = context_.call.services.address + "api/channelInfo.do?id=" + id_;
  const auto get = [this](const std::string& column) {
    return data_.FindTexts("SELECT " + column + " FROM channel WHERE id = :id", {{"id", id_}})
        .front();
  };
  chat.text += " <a href=\"" + link + "\">" + link + "</a>";
  // The chat is added while its root is still empty. The new id then becomes the root of the
  // preview added below, and also the chat that later lines refer to.
  chat.root = chats_[chat.sender] = AddChat(data_, chat);
  chat.type = 8;
  chat.text = "社群" + EscapeHtml(QuoteName(get("name"))) + "<br>" + EscapeHtml(get("text"));
  chat.image = get("image");
  chat.content = link;
  AddChat(data_, chat);
}

std::string ChannelSeeder::OpenVote(const std::string& kind, const std::string& what,
                                    const NewChat& chat) {
  // The first part is the question and the others are the options. "Lunch?/Rice/Noodles" gives
  // Rice the seq 0 and Noodles 1.
  const std::vector<std::string> words = SplitWords(what, '/');
  vote_ = data_.NewId();
  // An ended vote closes an hour after its chat, so that chat has to be more than an hour old.
  // Other votes run for seven days from now, however old their chat is.
  data_.Change(
      "INSERT INTO vote_event (id, channel_id, creator, name, create_time, expired_time, "
      "multi_vote) VALUES (:id, :channel, :uid, :name, @time, "
      "iif(:kind = 'endedvote', @time + 3600, unixepoch('now', '+7 days')), :kind = 'multivote')",
      {{"id", vote_},
       {"kind", kind},
       {"channel", id_},
       {"uid", chat.sender},
       {"name", words.front()},
       {"time", std::to_string(chat.time)}});
  for (size_t i = 1; i < words.size(); ++i) {
    data_.Change("INSERT INTO vote_option VALUES (:id, :vote, @seq, :text)",
                 {{"id", data_.NewId()},
                  {"vote", vote_},
                  {"seq", std::to_string(i - 1)},
                  {"text", words[i]}});
  }
  // Replaces the text of the chat. Bots::Vote searches for this very form, so a change here has to
  // be made there too.
  return "<a href=vote:" + vote_ + ">" + EscapeHtml(words.front()) + "</a>";
}

void ChannelSeeder::NotifyNewcomer(const NewChat& chat) {
  const std::string you = context_.FindPerson(kYou);
  // Looks for the uid between quotes behind an @, the way a mention stands in the markup, so a
  // name that is merely written out gives no notice.
  if (chat.sender == you || chat.text.find("\"@" + you + "\"") == std::string::npos) return;
  // Has to run after the chat's id was stored, as the notice refers to the sender's latest chat.
  // For an attached photo, this is the chat it belongs to.
  Notify(context_.call, you,
         {.type = NoticeType::kMention,
          .text = ToPlainText(chat.text, 300),
          .sender = chat.sender,
          .channel = id_,
          .content = chats_.at(chat.sender),
          .time = chat.time});
}

// Marks the room as read for everybody, except the ready account's last `unread` chats.
void ChannelSeeder::MarkRead(const std::string& room, const std::string& unread) {
  // With a last seq of 50 and 3 unread, the ready account has read up to 47, and the others up to
  // 50. If no chat has the resulting number, the join gives no row and the seat stays as it was.
  data_.Change(
      "REPLACE INTO seat (room_id, uid, last_read_chat, last_read_seq) "
      "SELECT m.room_id, m.uid, c.id, c.seq FROM room_member m JOIN chat c "
      "ON c.room_id = m.room_id AND c.seq = (SELECT last_chat_seq FROM room WHERE id = :room) "
      "- iif(m.uid = :you, @unread, 0) WHERE m.room_id = :room",
      {{"room", room}, {"you", context_.FindPerson(kYou)}, {"unread", unread}});
}

// "2d 19:01 post ting words"
void ChannelSeeder::AddNotice(std::string_view line) {
  // Ties each word to a type of notice and to the query for what it points to. SELECT '' stands
  // where there is no target, as it still gives the one row that is read below.
  static const std::map<std::string, std::pair<NoticeType, const char*>> kKinds = {
      {"post",
       {NoticeType::kContent,
        "SELECT max(id) FROM post WHERE channel_id = :channel AND root_id = ''"}},
      {"talk",
       {NoticeType::kOwnerRoomMention,
        "SELECT max(chat.id) FROM chat JOIN room ON room.id = room_id "
        "WHERE channel_id = :channel AND room.type = 1"}},
      {"class",
       {NoticeType::kSchedule,
        "SELECT id FROM schedule WHERE channel_id = :channel ORDER BY start_time DESC"}},
      {"subscription", {NoticeType::kSubscription, "SELECT ''"}},
      {"invitation", {NoticeType::kInvitation, "SELECT ''"}}};
  const int64_t when = TakeTime(&line);
  // An unknown word throws here, so a typing error in the data shows at once.
  const auto kind = kKinds.at(TakeWord(&line));
  const std::string sender = context_.FindPerson(TakeWord(&line));
  // The query runs inside the event, so it finds the content that exists by then. A "class" notice
  // needs a class in the channel at that point, because the first row is read without a check; it
  // is the class that starts last.
  context_.AddEvent(when, [=, this, text = std::string(line)](int64_t time) {
    Notify(context_.call, context_.FindPerson(kYou),
           {.type = kind.first,
            .text = text,
            .sender = sender,
            .channel = id_,
            .content = data_.FindTexts(kind.second, {{"channel", id_}}).front(),
            .redeem_code = kind.first == NoticeType::kInvitation ? name_ : "",
            .time = time});
  });
}

// "=" begins a card.
void ChannelSeeder::AddCards(const Section& section) {
  const std::string deck = data_.NewId();
  // The count of the channel's decks becomes the position of the new one. An aggregate gives a row
  // even when there are none, so the first deck gets 0.
  data_.Change(
      "INSERT INTO card_deck SELECT :id, :channel, :name, unixepoch('now', '-5 days'), count(*) "
      "FROM card_deck WHERE channel_id = :channel",
      {{"id", deck}, {"channel", id_}, {"name", section.title}});
  std::string title, card;
  int page = 0;
  for (const std::string& line : section.lines) {
    if (line.starts_with('=')) {
      // Lines that follow go to this card. Those before the first "=" have an empty card id and
      // change nothing.
      card = data_.NewId();
      data_.Change(
          "INSERT INTO card VALUES (:id, :deck, :title, '', unixepoch('now', '-5 days'), @page, "
          "@page % 6)",
          {{"id", card},
           {"deck", deck},
           {"title", std::string(TrimBlanks(std::string_view(line).substr(1)))},
           {"page", std::to_string(++page)}});
    } else {
      // Puts a line break between lines but not before the first: "Warm" and "Bright" become two
      // lines without an empty one above.
      data_.Change(
          "UPDATE card SET content = content || iif(content = '', '', char(10)) || :text "
          "WHERE id = :id",
          {{"id", card}, {"text", line}});
    }
  }
  // Both people give the same rating, from 2 to 4 depending on the number of cards: five cards
  // give 5 % 3 + 2 = 4.
  for (const char* key : {"mei", "hao"}) {
    data_.Change(
        "INSERT INTO deck_rating VALUES (:deck, :uid, @page % 3 + 2)",
        {{"deck", deck}, {"uid", context_.FindPerson(key)}, {"page", std::to_string(page)}});
  }
}

}  // namespace quorli
