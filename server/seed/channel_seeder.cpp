#include "server/seed/channel_seeder.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <memory>

#include "server/passwords.h"
#include "server/plain_text.h"
#include "server/seed/recording.h"

namespace quorli {
namespace {

constexpr int64_t kDay = 86'400;

// Without the lines that mean something else.
std::string SectionText(const Section& section) {
  std::string text;
  for (const std::string& line : section.lines) {
    if (!line.starts_with('+')) text += (text.empty() ? "" : "\n") + line;
  }
  return text;
}

}  // namespace

ChannelSeeder::ChannelSeeder(SeedContext& context, const std::vector<Section>& sections)
    : context_(context), data_(context.data) {
  const Section& about = sections.front();
  owner_ = context_.FindPerson(about.Get("owner"));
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
  AddMembers(about, time);
  AddOffers(about);
  room_ = OpenRoom(data_, {.channel = id_});
  int position = 0;
  for (const std::string& text : SplitWords(about.Get("tags"), '/')) {
    const std::string id = tags_[text] = data_.NewId();
    data_.Change(
        "INSERT INTO hashtag VALUES (:id, :channel, :text, @seq)",
        {{"id", id}, {"channel", id_}, {"text", text}, {"seq", std::to_string(position++)}});
  }
  for (const Section& section : sections) AddSection(section);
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
  for (const std::string& key : SplitWords(about.Get("applicants"), ' ')) {
    context_.AddEvent(std::time(nullptr) - 3 * kDay, [this, about, key](int64_t asked) {
      const std::string uid = context_.FindPerson(key);
      AddMember(uid, asked, about, "0");
      const std::string answer = "最近讀的那本散文，最後一篇留著捨不得看。";
      data_.Change(
          "UPDATE member SET join_answer = :answer WHERE channel_id = :channel "
          "AND uid = :uid",
          {{"answer", answer}, {"channel", id_}, {"uid", uid}});
      Notify(context_.call, owner_,
             {.type = NoticeType::kJoinRequest,
              .text = "想加入社群",
              .sender = uid,
              .channel = id_,
              .redeem_code = answer,
              .time = asked});
    });
  }
}

void ChannelSeeder::AddMember(const std::string& uid, int64_t time, const Section& about,
                              const char* grant) {
  const bool is_manager =
      std::ranges::count(SplitWords(about.Get("managers"), ' '), context_.FindKey(uid));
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
    data_.Change(
        "INSERT INTO subscription SELECT :id, :uid, id, unixepoch('now', '-6 days'), "
        "unixepoch('now', '+24 days'), 1, price, 1, 1 FROM channel WHERE id = :channel",
        {{"id", data_.NewId()}, {"uid", context_.FindPerson(key)}, {"channel", id_}});
  }
  const std::vector<std::string> discount = SplitWords(about.Get("discount"), ' ');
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
    data_.Change("INSERT OR IGNORE INTO ex_account VALUES (@app, :mail, :hash)", values);
    data_.Change("INSERT INTO ex_purchase VALUES (@app, :mail, :channel)", values);
  }
  for (int i = 0; i < about.GetNumber("serials"); ++i) {
    std::string code = MakePassword(10);
    std::ranges::transform(code, code.begin(), ::toupper);
    data_.Change("INSERT INTO join_serial VALUES (:id, :channel, :code, unixepoch(), 0)",
                 {{"id", data_.NewId()}, {"channel", id_}, {"code", code}});
  }
  context_.AddFinalStep([this, combo = about.Get("combo")] {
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
  } else if (section.kind == "talk") {
    const std::string room = OpenRoom(
        data_,
        {.channel = id_, .type = RoomType::kOwner, .member = context_.FindPerson(section.title)});
    for (const std::string& line : section.lines) AddChatLine(room, line);
    context_.AddFinalStep([this, room] { MarkRead(room, ""); });
  } else if (section.kind == "post" || section.kind == "topic") {
    AddArticle(section);
  } else if (section.kind == "class") {
    AddClass(section);
  } else if (section.kind == "quiz") {
    context_.AddQuiz(id_, section);
  } else if (section.kind == "cards") {
    AddCards(section);
  }
}

// "3d 20:15 zhe (photo photo_cat) words"
void ChannelSeeder::AddChatLine(const std::string& room, std::string_view line) {
  const int64_t time = TakeTime(&line);
  const std::string who = context_.FindPerson(TakeWord(&line));
  std::string kind, what;
  if (line.starts_with('(')) {
    line.remove_prefix(1);
    std::string inside = TakeWord(&line, ')');
    std::string_view rest = inside;
    kind = TakeWord(&rest);
    what = rest;
  }
  context_.AddEvent(time, [=, this, words = std::string(line)](int64_t moment) {
    NewChat chat{.room = room, .sender = who, .text = context_.Markup(words), .time = moment};
    if (FillChat(kind, what, &chat)) chats_[who] = AddChat(data_, chat);
    NotifyNewcomer(chat);
  });
}

// Returns false if the line adds no chat (a ballot).
bool ChannelSeeder::FillChat(const std::string& kind, const std::string& what, NewChat* chat) {
  if (kind == "photo") {
    chat->type = 2;
    chat->image = context_.Picture(what, chat->sender);
  } else if (kind == "file") {
    chat->type = 5;
    const std::string name = "documents/" + what + ".pdf";
    chat->content = context_.StoreFile(name, chat->sender);
    chat->size = static_cast<int>(std::filesystem::file_size(context_.folder + "/" + name));
    if (chat->text.empty()) chat->text = what + ".pdf";
  } else if (kind == "voice") {
    const Recording recording = PlayStrings(what);
    const std::string path = context_.call.services.folder + "/incoming/voice";
    std::ofstream(path, std::ios::binary) << recording.wave;
    chat->type = 3;
    chat->content = context_.StoreIncoming(path, "voice.wav", chat->sender);
    chat->size = static_cast<int>(recording.wave.size());
    chat->duration = recording.milliseconds;
  } else if (kind == "sticker") {
    const size_t blank = what.find(' ');
    chat->type = 1;
    chat->image = "img/stickers/" + what.substr(0, blank) + ".png";
    chat->text = "[" + what.substr(blank + 1) + "]";
  } else if (kind == "quote") {
    chat->reply_chat = chats_[context_.FindPerson(what)];
  } else if (kind == "vote") {
    chat->text = OpenVote(what, *chat);
  } else if (kind == "votes") {
    data_.Change(
        "INSERT INTO ballot SELECT id, :uid FROM vote_option WHERE event_id = :vote "
        "AND seq = @choice - 1",
        {{"uid", chat->sender}, {"vote", vote_}, {"choice", what}});
    return false;
  }
  return true;
}

std::string ChannelSeeder::OpenVote(const std::string& what, const NewChat& chat) {
  const std::vector<std::string> words = SplitWords(what, '/');
  vote_ = data_.NewId();
  data_.Change(
      "INSERT INTO vote_event (id, channel_id, creator, name, create_time, expired_time) "
      "VALUES (:id, :channel, :uid, :name, @time, unixepoch('now', '+7 days'))",
      {{"id", vote_},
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
  return "<a href=vote:" + vote_ + ">" + EscapeTags(words.front()) + "</a>";
}

void ChannelSeeder::NotifyNewcomer(const NewChat& chat) {
  const std::string you = context_.FindPerson(kYou);
  if (chat.sender == you || chat.text.find("\"@" + you + "\"") == std::string::npos) return;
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
  data_.Change(
      "REPLACE INTO seat (room_id, uid, last_read_chat, last_read_seq) "
      "SELECT m.room_id, m.uid, c.id, c.seq FROM room_member m JOIN chat c "
      "ON c.room_id = m.room_id AND c.seq = (SELECT last_chat_seq FROM room WHERE id = :room) "
      "- iif(m.uid = :you, @unread, 0) WHERE m.room_id = :room",
      {{"room", room}, {"you", context_.FindPerson(kYou)}, {"unread", unread}});
}

// A post or a topic: its head says who and when. Lines with ">" are answers.
void ChannelSeeder::AddArticle(const Section& section) {
  const bool is_post = section.kind == "post";
  std::string_view head = section.title;
  const std::string who = context_.FindPerson(TakeWord(&head));
  std::string text;
  auto root = std::make_shared<std::string>();
  std::vector<std::string> answers;
  for (const std::string& line : section.lines) {
    if (line.starts_with('>')) {
      answers.push_back(line.substr(1));
    } else {
      text += (text.empty() ? "" : "<br>") + line;
    }
  }
  const auto tag = tags_.find(section.Get("tag"));
  const Values common{{"channel", id_},
                      {"tag", tag == tags_.end() ? "" : tag->second},
                      {"locked", section.Is("locked") ? "1" : "0"}};
  context_.AddEvent(TakeTime(&head), [=, this](int64_t time) {
    Values values = common;
    values["image"] = context_.Picture(section.Get("photo"), who);
    *root = Publish(is_post, values, who, text, "", time);
    int count = 0;
    for (const std::string& key : SplitWords(section.Get("likes"), ' ')) {
      data_.Change(
          "INSERT INTO liking VALUES (:id, :uid, @type)",
          {{"id", *root}, {"uid", context_.FindPerson(key)}, {"type", ++count % 3 ? "1" : "2"}});
    }
    if (section.Is("pinned")) {
      data_.Change("UPDATE channel SET pinned_post_id = :id WHERE id = :channel",
                   {{"id", *root}, {"channel", id_}});
    }
  });
  for (const std::string& answer : answers) {
    std::string_view rest = TrimBlanks(answer);
    const int64_t when = TakeTime(&rest);
    const std::string other = context_.FindPerson(TakeWord(&rest));
    context_.AddEvent(when, [=, this, words = std::string(rest)](int64_t time) {
      Values values = common;
      values["locked"] = "0";
      Publish(is_post, values, other, context_.Markup(words), *root, time);
    });
  }
}

std::string ChannelSeeder::Publish(bool is_post, Values values, const std::string& who,
                                   const std::string& text, const std::string& root, int64_t time) {
  const std::string id = data_.NewId();
  values["id"] = id;
  values["who"] = who;
  values["text"] = text;
  values["summary"] = EscapeTags(ToPlainText(text, 120)) + "……";
  values["root"] = root;
  values["time"] = std::to_string(time);
  values["type"] = values["image"].empty() ? "0" : "2";
  data_.Change(is_post
                   ? "INSERT INTO post (id, channel_id, root_id, poster, create_time, type, text, "
                     "summary, image, locked, sharable, tag_id) VALUES (:id, :channel, :root, "
                     ":who, @time, @type, :text, :summary, :image, @locked, NOT @locked, :tag)"
                   : "INSERT INTO topic (id, channel_id, root_id, sender, create_time, type, "
                     "text, image) VALUES (:id, :channel, :root, :who, @time, @type, :text, "
                     ":image)",
               values);
  return id;
}

void ChannelSeeder::AddClass(const Section& section) {
  const bool is_live = section.Get("when") == "live";
  std::string_view when = section.Get("when");
  const int64_t start = is_live ? std::time(nullptr) : TakeTime(&when);
  const std::string id = data_.NewId();
  data_.Change(
      "INSERT INTO schedule (id, channel_id, name, text, speaker, theme, start_time, est_hours, "
      "price, status, discount_schedule_id, repeats) VALUES (:id, :channel, :name, :text, "
      ":speaker, :theme, @start, @hours, @price, @status, :discount, @repeats)",
      {{"id", id},
       {"channel", id_},
       {"name", section.title},
       {"text", SectionText(section)},
       {"speaker", section.Get("speaker")},
       {"theme", section.Get("theme")},
       {"start", std::to_string(start)},
       {"hours", section.Get("hours")},
       {"price", section.Get("price")},
       {"status", start < std::time(nullptr) && !is_live ? "2" : "0"},
       {"discount", section.Is("discounted") ? id : ""},
       {"repeats", is_live ? "-1" : section.Get("repeats")}});
  for (const std::string& key : SplitWords(section.Get("signed"), ' ')) {
    data_.Change(
        "INSERT INTO ticket (id, uid, schedule_id, create_time, cost, status) "
        "SELECT :ticket, :uid, id, unixepoch('now', '-1 day'), price, 1 FROM schedule "
        "WHERE id = :id",
        {{"ticket", data_.NewId()}, {"uid", context_.FindPerson(key)}, {"id", id}});
  }
  for (const std::string& line : section.lines) {
    if (line.starts_with('+')) AddMaterial(id, TrimBlanks(line.substr(1)));
  }
}

void ChannelSeeder::AddMaterial(const std::string& schedule, std::string_view line) {
  line.remove_prefix(1);
  const std::string inside = TakeWord(&line, ')');
  std::string_view rest = inside;
  const std::string kind = TakeWord(&rest);
  NewChat content{.sender = owner_, .text = std::string(line)};
  FillChat(kind, std::string(rest), &content);
  data_.Change(
      "INSERT INTO material (id, schedule_id, sender, create_time, type, text, image, content, "
      "size) VALUES (:id, :schedule, :who, unixepoch('now', '-1 day'), @type, :text, :image, "
      ":content, @size)",
      {{"id", data_.NewId()},
       {"schedule", schedule},
       {"who", owner_},
       {"type", std::to_string(content.type)},
       {"text", content.text},
       {"image", content.image},
       {"content", content.content},
       {"size", std::to_string(content.size)}});
}

// "=" begins a card.
void ChannelSeeder::AddCards(const Section& section) {
  const std::string deck = data_.NewId();
  data_.Change(
      "INSERT INTO card_deck SELECT :id, :channel, :name, unixepoch('now', '-5 days'), count(*) "
      "FROM card_deck WHERE channel_id = :channel",
      {{"id", deck}, {"channel", id_}, {"name", section.title}});
  std::string title, card;
  int page = 0;
  for (const std::string& line : section.lines) {
    if (line.starts_with('=')) {
      card = data_.NewId();
      data_.Change(
          "INSERT INTO card VALUES (:id, :deck, :title, '', unixepoch('now', '-5 days'), @page, "
          "@page % 6)",
          {{"id", card},
           {"deck", deck},
           {"title", std::string(TrimBlanks(std::string_view(line).substr(1)))},
           {"page", std::to_string(++page)}});
    } else {
      data_.Change(
          "UPDATE card SET content = content || iif(content = '', '', char(10)) || :text "
          "WHERE id = :id",
          {{"id", card}, {"text", line}});
    }
  }
  for (const char* key : {"mei", "hao"}) {
    data_.Change(
        "INSERT INTO deck_rating VALUES (:deck, :uid, @page % 3 + 2)",
        {{"deck", deck}, {"uid", context_.FindPerson(key)}, {"page", std::to_string(page)}});
  }
}

}  // namespace quorli
