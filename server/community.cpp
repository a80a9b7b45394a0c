/*
 * Fills the database with an example community described by section files in a folder: people, a
 * shop, and channels with their chats, posts, classes and quizzes. The founder writes rows that
 * others point to at once, queues what happened at a certain time in events_ to replay it oldest
 * first, and leaves to finishes_ what needs the rest to be there. Maps filled by earlier stages
 * turn the files' keys into ids, so people are read before the shop and the channels. RenewClasses
 * works on its own: it brings live and repeating classes up to the present and opens missing rooms
 * for live ones.
 */
#include "server/community.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <stdexcept>

#include "kit/base/value_text.h"
#include "server/areas.h"
#include "server/files.h"
#include "server/passwords.h"
#include "server/plain_text.h"
#include "server/recording.h"
#include "server/section_file.h"

namespace quorli {
namespace {

constexpr int64_t kMinute = 60, kDay = 86'400;
// The key of the person who gets the ready account. people.txt must have a section with this
// title, because memberships, read marks and the first gifts look it up with FindPerson, which
// throws otherwise.
constexpr char kYou[] = "you";

using Words = std::vector<std::string>;

// "3d 20:15" is a time of that day, "in 2d 20:00" one that lies ahead, "25m" so many minutes ago.
int64_t TakeTime(std::string_view* text) {
  const int64_t now = std::time(nullptr);
  std::string word = TakeWord(text);
  const bool is_ahead = word == "in";
  if (is_ahead) word = TakeWord(text);
  // std::stoi stops at the first character that isn't a digit, so "3d" gives 3 and "25m" gives 25.
  // A word without a number throws.
  const int number = std::stoi(word);
  // The minutes form has no clock after it, so it must return before another word is taken. What
  // follows in the text belongs to the caller.
  if (word.back() == 'm') return now - number * kMinute;
  const std::string clock = TakeWord(text);
  std::tm day{};
  localtime_r(&now, &day);
  // The day may leave its month here, since mktime puts it right. On 2 March of a year without a
  // leap day, "5d" gives day -3, which becomes 25 February.
  day.tm_mday += is_ahead ? number : -number;
  day.tm_hour = std::stoi(clock);
  day.tm_min = std::stoi(clock.substr(clock.find(':') + 1));
  day.tm_sec = 0;
  // Lets mktime find out whether daylight saving time holds on that day. Today's flag, which
  // localtime_r has filled in, could move the clock by an hour.
  day.tm_isdst = -1;
  return std::mktime(&day);
}

// Serves one run of Found(). Queued callbacks hold this object and references to elements of
// channels_, so that must stay a container that doesn't move its elements when others are added,
// as std::map is.
class Founder {
 public:
  Founder(Call& call, std::string folder)
      : call_(call), data_(call.database), folder_(std::move(folder)) {}

  ReadyAccount Found() {
    // People come first, because the channels look up their owners and members at once, and
    // AddOffers needs the mail and the password hash of the ready account.
    const std::vector<Section> people = Read("people.txt");
    for (const Section& section : people) AddPerson(section);
    const std::vector<Section> shop = Read("shop.txt");
    for (const Section& section : shop) AddToShop(section);
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder_)) {
      if (entry.path().filename().string().starts_with("channel_")) files.push_back(entry.path());
    }
    // A directory is listed in no particular order. Sorted by name, the channels get their ids in
    // the same order each time.
    std::ranges::sort(files);
    for (const auto& file : files) AddChannel(Read(file.filename()));

    // Newer things have greater ids, so all of them happen in their order.
    std::ranges::stable_sort(events_, {}, &Event::time);
    // Callbacks here must not call Happen: adding to events_ during the loop could move the vector
    // that it walks through. Events of the same time keep the order in which they were queued.
    for (const Event& event : events_) event.happen(event.time);
    // By now all people, classes and chats are written, so these steps can look up things that
    // stand further down in the files, and the last chat of each room is final.
    for (const auto& finish : finishes_) finish();
    // Comes last because it picks from what is there: a prize of a pool and the newest photo in
    // the chats.
    GiveToNewcomer();
    return ready_;
  }

 private:
  // The time by which events are sorted is also handed to the callback, which uses it as the time
  // of the row that it writes.
  struct Event {
    int64_t time;
    std::function<void(int64_t time)> happen;
  };

  // What the parts of a channel must know of each other. The id, room, owner and tags are set
  // while the file is read. The vote and chats change during the replay, so a quote or a ballot
  // refers to what came before it in time, not to what stands above it in the file.
  struct Channel {
    std::string id;
    std::string room;
    std::string owner;
    std::string vote;                          // the last one
    std::map<std::string, std::string> tags;   // ids by text
    std::map<std::string, std::string> chats;  // each person's last one, by uid
  };

  std::vector<Section> Read(const std::string& name) { return ReadSections(folder_ + "/" + name); }

  // Throws rather than giving an empty id, so that a misspelt key in the files stops the founding
  // instead of leaving rows that belong to nobody.
  std::string FindPerson(const std::string& key) const {
    const auto found = people_.find(key);
    if (found == people_.end()) throw std::runtime_error("The community knows no " + key);
    return found->second;
  }

  // Only queues. The ids of chats and articles are taken when the callback runs, which makes them
  // follow time and not the order of the files.
  void Happen(int64_t time, std::function<void(int64_t time)> happen) {
    events_.push_back({time, std::move(happen)});
  }

  // Every picture and document is there once, however often it is shown.
  std::string Keep(const std::string& name, const std::string& owner) {
    // A new name gets an empty entry, which the last line fills through this reference. A later
    // call with the same name returns the address from the first, so the first owner remains the
    // file's owner.
    std::string& address = files_[name];
    if (!address.empty() || name.empty()) return address;
    // KeepFile gets a copy, just as it would get an upload, and the original in the community's
    // folder stays where it is. A copy left over from an earlier file is overwritten.
    const std::string copy = call_.services.folder + "/incoming/community";
    std::filesystem::copy_file(folder_ + "/" + name, copy,
                               std::filesystem::copy_options::overwrite_existing);
    return address = KeepIncoming(copy, std::filesystem::path(name).filename(), owner);
  }
  std::string KeepIncoming(const std::string& path, const std::string& name,
                           const std::string& owner) {
    // KeepFile has no argument for the owner, so the file is kept in the name of the asker. This
    // sets just the field, while ActFor would also change asker() in statements.
    call_.asker = owner;
    const auto size = static_cast<int64_t>(std::filesystem::file_size(path));
    return KeepFile(call_, {"", name, path, size}, FileKind::kAny);
  }
  std::string Picture(const std::string& name, const std::string& owner = "") {
    return name.empty() ? "" : Keep("pictures/" + name + ".png", owner);
  }

  // Words as their sender would have sent them, with links to the people that they name.
  std::string Markup(const std::string& text) const {
    // Tags are escaped before the links are put in, or the links would be escaped too.
    std::string markup = EscapeTags(text);
    for (const auto& [name, uid] : names_) {
      const std::string call = "@" + name;
      // Links the first mention of each name and leaves further ones as plain text. NotifyNewcomer
      // looks for the quoted "@" and uid that are written here, so both must change together.
      const size_t at = markup.find(call);
      if (at == std::string::npos) continue;
      markup.replace(at, call.size(), "<a href=\"@" + uid + "\">" + call + "</a>");
    }
    return markup;
  }

  void AddPerson(const Section& person) {
    if (person.kind == "visitor") return AddVisitor(person);
    // Taken before the row is put together, because the picture is kept in this person's name.
    const std::string uid = data_.TakeId();
    // Two ways to find a person: the section's title is the key that the files use, and the name
    // is what chat words have after an "@".
    people_[person.title] = uid;
    names_[person.Get("name")] = uid;
    data_.Change(
        "INSERT INTO user (uid, name, photo, gender, city, email, phone, recovery_phone, coins, "
        "rods) VALUES (:uid, :name, :photo, @gender, :city, :email, :phone, :phone, @coins, @rods)",
        {{"uid", uid},
         {"name", person.Get("name")},
         {"photo", Picture(person.Get("picture"), uid)},
         {"gender", person.Get("gender")},
         {"city", person.Get("city")},
         {"email", person.Get("email")},
         {"phone", person.Get("phone")},
         {"coins", person.Get("coins")},
         {"rods", person.Get("rods")}});
    // Nobody else gets a login, so the other people are there just to be seen.
    if (person.title != kYou) return;
    // The readable password goes back to the caller in ready_, while the table gets its hash.
    // AddOffers uses the same mail and hash again for the account in an outside app.
    ready_ = {person.Get("email"), MakePassword(10)};
    password_hash_ = HashPassword(ready_.password);
    data_.Change("INSERT INTO login (auth_type, aid, uid, password) VALUES (1, :mail, :uid, :hash)",
                 {{"mail", ready_.mail}, {"uid", uid}, {"hash", password_hash_}});
    // Blocked people may stand further down in people.txt, where they have no uid yet, so the rows
    // wait until all are known.
    for (const std::string& key : SplitWords(person.Get("blocks"), ' ')) {
      finishes_.push_back([this, uid, key] {
        data_.Change("INSERT INTO block VALUES (:uid, :other)",
                     {{"uid", uid}, {"other", FindPerson(key)}});
      });
    }
  }

  // A visitor gets no uid and isn't put into people_, so channel files can't name one as a member.
  // The same person is written once for each of the two types.
  void AddVisitor(const Section& person) {
    for (const char* type : {"2", "3"}) {
      data_.Change("INSERT INTO social_person VALUES (@type, :id, :name, :mail, :picture)",
                   {{"type", type},
                    {"id", person.title},
                    {"name", person.Get("name")},
                    {"mail", person.title + "@quorli.example"},
                    {"picture", Picture(person.Get("picture"))}});
    }
  }

  void AddChannel(const std::vector<Section>& sections) {
    // The first section describes the channel itself, so the file must have at least one.
    const Section& about = sections.front();
    Channel& channel = channels_[about.title];
    channel.owner = FindPerson(about.Get("owner"));
    std::string_view created = about.Get("created");
    const int64_t time = TakeTime(&created);
    channel.id = data_.TakeId();
    // The word after "join" decides two columns. Without it the channel is public with auth_type
    // 0. "password" gives not public and 1, "serial" not public and 2, and another word not public
    // and 0. For "pay", "once" gives pay_type 2 and all else 1.
    data_.Change(
        "INSERT INTO channel (id, name, text, image, creator, create_time, price, pay_type, "
        "is_public, auth_type, auth_bypass_pay, join_quiz, password, welcome_msg, takes_newcomers) "
        "VALUES (:id, :name, :text, :image, :owner, @time, @price, @pay_type, @is_public, "
        "@auth_type, @asked, :question, :password, :welcome, @newcomers)",
        {{"id", channel.id},
         {"name", about.Get("name")},
         {"text", about.GetText()},
         {"image", Picture(about.Get("picture"), channel.owner)},
         {"owner", channel.owner},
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
         {"newcomers", about.Is("newcomers") ? "1" : "0"}});
    AddMembers(channel, about, time);
    AddOffers(channel, about);
    // Must be known before the sections are added, since each chat line copies the room's id into
    // its event when it is read.
    channel.room = OpenRoom(data_, {.channel = channel.id});
    int position = 0;
    for (const std::string& text : SplitWords(about.Get("tags"), '/')) {
      // Kept under its text as well, because AddArticle looks up a post's tag while the file is
      // read. The order of the tags counts from 0.
      const std::string id = channel.tags[text] = data_.TakeId();
      data_.Change("INSERT INTO hashtag VALUES (:id, :channel, :text, @seq)",
                   {{"id", id},
                    {"channel", channel.id},
                    {"text", text},
                    {"seq", std::to_string(position++)}});
    }
    // The head section goes through here too. AddToChannel does nothing for a kind that it has no
    // branch for.
    for (const Section& section : sections) AddToChannel(channel, section);
    // The unread count is copied, because the sections are gone when this runs. The channel lives
    // on in channels_, so a reference will do.
    finishes_.push_back(
        [this, &channel, unread = about.Get("unread")] { MarkRead(channel.room, unread); });
  }

  void AddMember(const Channel& channel, const std::string& uid, int64_t time, const Section& about,
                 const char* grant = "1") {
    // The file lists managers by key, so the uid is turned back into one. The owner counts as a
    // manager only when listed there too.
    const bool is_manager = std::ranges::count(SplitWords(about.Get("managers"), ' '), KeyOf(uid));
    data_.Change(
        "INSERT INTO member (channel_id, uid, join_time, grant_status, is_proxy, pin_time, "
        "bypass_pay) VALUES (:channel, :uid, @time, @grant, @is_manager, @pin_time, @is_free)",
        {{"channel", channel.id},
         {"uid", uid},
         {"time", std::to_string(time)},
         {"grant", grant},
         {"is_manager", is_manager ? "1" : "0"},
         {"pin_time", about.Is("pinned") && uid == FindPerson(kYou) ? std::to_string(time) : "0"},
         // Who was there from the start has paid long ago.
         {"is_free", uid == FindPerson(kYou) ? "0" : "1"}});
  }

  std::string KeyOf(const std::string& uid) const {
    // The map is sorted by key, so a uid has to be searched for from one end to the other. An
    // unknown one gives an empty key.
    const auto found =
        std::ranges::find(people_, uid, [](const auto& person) { return person.second; });
    return found == people_.end() ? "" : found->first;
  }

  void AddMembers(const Channel& channel, const Section& about, int64_t created) {
    AddMember(channel, channel.owner, created, about);
    // Managers stand before the other members, so they also join before them.
    Words members = SplitWords(about.Get("managers"), ' ');
    std::ranges::copy(SplitWords(about.Get("members"), ' '), std::back_inserter(members));
    // They have come one after the other.
    const int64_t gap = (std::time(nullptr) - created) / (static_cast<int64_t>(members.size()) + 1);
    int64_t time = created;
    for (const std::string& key : members) {
      AddMember(channel, FindPerson(key), time += gap, about);
    }
    for (const std::string& key : SplitWords(about.Get("applicants"), ' ')) {
      // Queued, so that the notice to the owner gets its place among the other events. The section
      // is captured as a copy since it doesn't outlive the reading. A grant of "0" marks someone
      // who has asked but isn't let in yet.
      Happen(std::time(nullptr) - 3 * kDay, [this, &channel, about, key](int64_t asked) {
        const std::string uid = FindPerson(key);
        AddMember(channel, uid, asked, about, "0");
        const std::string answer = "最近讀的那本散文，最後一篇留著捨不得看。";
        data_.Change(
            "UPDATE member SET join_answer = :answer WHERE channel_id = :channel "
            "AND uid = :uid",
            {{"answer", answer}, {"channel", channel.id}, {"uid", uid}});
        // The owner sees the applicant's answer in the notice itself: redeem_code carries the same
        // text that join_answer has.
        Notify(call_, channel.owner,
               {.type = NoticeType::kJoinRequest,
                .text = "想加入社群",
                .sender = uid,
                .channel = channel.id,
                .redeem_code = answer,
                .time = asked});
      });
    }
  }

  void AddOffers(const Channel& channel, const Section& about) {
    for (const std::string& key : SplitWords(about.Get("subscribed"), ' ')) {
      // Selecting from the channel takes over the price that it has now. The period of 30 days
      // began 6 days ago, so the subscription is running.
      data_.Change(
          "INSERT INTO subscription SELECT :id, :uid, id, unixepoch('now', '-6 days'), "
          "unixepoch('now', '+24 days'), 1, price, 1, 1 FROM channel WHERE id = :channel",
          {{"id", data_.TakeId()}, {"uid", FindPerson(key)}, {"channel", channel.id}});
    }
    const Words discount = SplitWords(about.Get("discount"), ' ');
    // Two words are expected, the code and the percentage. Anything else, such as a missing field,
    // makes no discount.
    if (discount.size() == 2) {
      data_.Change("INSERT INTO discount VALUES (:channel, :code, @percent)",
                   {{"channel", channel.id}, {"code", discount[0]}, {"percent", discount[1]}});
    }
    if (!about.Get("app").empty()) {
      // The ready account has bought it there already.
      const Values values{{"channel", channel.id},
                          {"app", about.Get("app")},
                          {"mail", ready_.mail},
                          {"hash", password_hash_}};
      data_.Change("INSERT INTO ex_product VALUES (:channel, @app, '1', '全套課程')", values);
      // Several channels may sell through the same app, whose account for this mail then exists
      // already and is left as it is.
      data_.Change("INSERT OR IGNORE INTO ex_account VALUES (@app, :mail, :hash)", values);
      data_.Change("INSERT INTO ex_purchase VALUES (@app, :mail, :channel)", values);
    }
    for (int i = 0; i < about.GetNumber("serials"); ++i) {
      std::string code = MakePassword(10);
      std::ranges::transform(code, code.begin(), ::toupper);
      data_.Change("INSERT INTO join_serial VALUES (:id, :channel, :code, unixepoch(), 0)",
                   {{"id", data_.TakeId()}, {"channel", channel.id}, {"code", code}});
    }
    // Waits because the class that it names is added further down in the channel's file. The last
    // blank separates name and price, so names may have blanks: "Summer course 300" is "Summer
    // course" for 300. Without a blank there is no offer.
    finishes_.push_back([this, &channel, combo = about.Get("combo")] {
      const size_t blank = combo.rfind(' ');
      if (blank == std::string::npos) return;
      data_.Change(
          "UPDATE channel SET combo_schedule_name = :name, combo_schedule_price = @price, "
          "discount_schedule_id = (SELECT id FROM schedule WHERE name = :name) WHERE id = :channel",
          {{"name", combo.substr(0, blank)},
           {"price", combo.substr(blank + 1)},
           {"channel", channel.id}});
    });
  }

  void AddToChannel(Channel& channel, const Section& section) {
    if (section.kind == "chat") {
      for (const std::string& line : section.lines) AddChatLine(channel, channel.room, line);
    } else if (section.kind == "talk") {
      // Opened while the file is read and not during the replay, because the events of its lines
      // need the room's id.
      const std::string room = OpenRoom(
          data_,
          {.channel = channel.id, .type = RoomType::kOwner, .member = FindPerson(section.title)});
      for (const std::string& line : section.lines) AddChatLine(channel, room, line);
      finishes_.push_back([this, room] { MarkRead(room, ""); });
    } else if (section.kind == "post" || section.kind == "topic") {
      AddArticle(channel, section);
    } else if (section.kind == "class") {
      AddClass(channel, section);
    } else if (section.kind == "quiz") {
      AddQuiz(channel.id, section);
    } else if (section.kind == "cards") {
      AddCards(channel, section);
    }
  }

  // "3d 20:15 zhe (photo photo_cat) words"
  void AddChatLine(Channel& channel, const std::string& room, std::string_view line) {
    const int64_t time = TakeTime(&line);
    // Looked up while the file is read, so an unknown sender stops the founding before a single
    // event has happened.
    const std::string who = FindPerson(TakeWord(&line));
    std::string kind, what;
    // The brackets hold a kind and what belongs to it. In "(photo photo_cat) words", kind is
    // "photo", what is "photo_cat", and the line keeps the words that follow.
    if (line.starts_with('(')) {
      line.remove_prefix(1);
      std::string inside = TakeWord(&line, ')');
      std::string_view rest = inside;
      kind = TakeWord(&rest);
      what = rest;
    }
    // All but the channel is copied, since the line is a view of a section that is gone when the
    // event happens. The channel has to be a reference: its last chats and vote are read and
    // changed from event to event.
    Happen(time, [=, this, &channel, words = std::string(line)](int64_t moment) {
      NewChat chat{.room = room, .sender = who, .text = Markup(words), .time = moment};
      // A ballot adds no chat, so the sender's last chat stays the one that quotes refer to.
      if (FillChat(channel, kind, what, &chat)) channel.chats[who] = AddChat(data_, chat);
      NotifyNewcomer(channel, chat);
    });
  }

  // False for what isn't a chat of its own.
  bool FillChat(Channel& channel, const std::string& kind, const std::string& what, NewChat* chat) {
    // Without a kind, or with one that isn't listed here, the chat stays a plain text and is still
    // added.
    if (kind == "photo") {
      chat->type = 2;
      chat->image = Picture(what, chat->sender);
    } else if (kind == "file") {
      chat->type = 5;
      const std::string name = "documents/" + what + ".pdf";
      chat->content = Keep(name, chat->sender);
      chat->size = static_cast<int>(std::filesystem::file_size(folder_ + "/" + name));
      // A document without words shows its file name.
      if (chat->text.empty()) chat->text = what + ".pdf";
    } else if (kind == "voice") {
      const Recording recording = PlayStrings(what);
      const std::string path = call_.services.folder + "/incoming/voice";
      // The stream is a temporary object that closes at the end of this statement. The bytes have
      // to be in the file before KeepIncoming asks for its size.
      std::ofstream(path, std::ios::binary) << recording.wave;
      chat->type = 3;
      chat->content = KeepIncoming(path, "voice.wav", chat->sender);
      chat->size = static_cast<int>(recording.wave.size());
      chat->duration = recording.milliseconds;
    } else if (kind == "sticker") {
      // The first word is the picture and the rest its text. A single word serves as both: without
      // a blank, find gives npos, and npos + 1 wraps to 0. So "wave" shows img/stickers/wave.png
      // with the text "[wave]".
      const size_t blank = what.find(' ');
      chat->type = 1;
      chat->image = "img/stickers/" + what.substr(0, blank) + ".png";
      chat->text = "[" + what.substr(blank + 1) + "]";
    } else if (kind == "quote") {
      // Someone who has said nothing here up to this moment gives an empty id.
      chat->reply_chat = channel.chats[FindPerson(what)];
    } else if (kind == "vote") {
      chat->text = OpenVote(channel, what, *chat);
    } else if (kind == "votes") {
      // Choices count from 1 in the file and from 0 in the table, so "2" finds the option with seq
      // 1. It goes to the channel's latest vote. A number that no option has adds nothing.
      data_.Change(
          "INSERT INTO ballot SELECT id, :uid FROM vote_option WHERE event_id = :vote "
          "AND seq = @choice - 1",
          {{"uid", chat->sender}, {"vote", channel.vote}, {"choice", what}});
      return false;
    }
    return true;
  }

  std::string OpenVote(Channel& channel, const std::string& what, const NewChat& chat) {
    // The question comes first, then its options: "Where to?/Hills/Sea" makes a vote with "Hills"
    // as seq 0 and "Sea" as seq 1.
    const Words words = SplitWords(what, '/');
    // Remembered in the channel, so that later ballots find this vote. From the next vote on, they
    // go to that one.
    channel.vote = data_.TakeId();
    data_.Change(
        "INSERT INTO vote_event (id, channel_id, creator, name, create_time, expired_time) "
        "VALUES (:id, :channel, :uid, :name, @time, unixepoch('now', '+7 days'))",
        {{"id", channel.vote},
         {"channel", channel.id},
         {"uid", chat.sender},
         {"name", words.front()},
         {"time", std::to_string(chat.time)}});
    for (size_t i = 1; i < words.size(); ++i) {
      data_.Change("INSERT INTO vote_option VALUES (:id, :vote, @seq, :text)",
                   {{"id", data_.TakeId()},
                    {"vote", channel.vote},
                    {"seq", std::to_string(i - 1)},
                    {"text", words[i]}});
    }
    // This replaces the text that went through Markup, so the question has to be escaped here.
    return "<a href=vote:" + channel.vote + ">" + EscapeTags(words.front()) + "</a>";
  }

  void NotifyNewcomer(const Channel& channel, const NewChat& chat) {
    const std::string you = FindPerson(kYou);
    // The quotes belong to the link that Markup writes. They keep a uid from matching a longer one
    // that begins with it, and a name that was typed without becoming a link from counting as a
    // mention.
    if (chat.sender == you || chat.text.find("\"@" + you + "\"") == std::string::npos) return;
    // The chat must have been added before: its id is taken from the channel's last chats, and
    // at() throws for a sender who has none.
    Notify(call_, you,
           {.type = NoticeType::kMention,
            .text = ToPlainText(chat.text, 300),
            .sender = chat.sender,
            .channel = channel.id,
            .content = channel.chats.at(chat.sender),
            .time = chat.time});
  }

  // Everybody has seen everything; only the newcomer has something left.
  void MarkRead(const std::string& room, const std::string& unread) {
    // Puts each member's mark on a chat counted back from the last one. With last_chat_seq 40 and
    // 3 unread, the newcomer's mark is at 37 and the others' at 40. Where no chat has that number,
    // as in an empty room, the join gives no row and the member gets no mark. It must run after
    // the replay, when the last number is final.
    data_.Change(
        "REPLACE INTO seat (room_id, uid, last_read_chat, last_read_seq) "
        "SELECT m.room_id, m.uid, c.id, c.seq FROM room_member m JOIN chat c "
        "ON c.room_id = m.room_id AND c.seq = (SELECT last_chat_seq FROM room WHERE id = :room) "
        "- iif(m.uid = :you, @unread, 0) WHERE m.room_id = :room",
        {{"room", room}, {"you", FindPerson(kYou)}, {"unread", unread}});
  }

  // A post or a topic: its head says who and when. Lines with ">" are answers.
  void AddArticle(const Channel& channel, const Section& section) {
    const bool is_post = section.kind == "post";
    std::string_view head = section.title;
    const std::string who = FindPerson(TakeWord(&head));
    std::string text;
    // The article's id is known only when its event has happened, so its answers share this string
    // and read it in their own events. They must not be dated before the article, or they would
    // find it empty. At equal times the article comes first, because it is queued first.
    auto root = std::make_shared<std::string>();
    std::vector<std::string> answers;
    for (const std::string& line : section.lines) {
      if (line.starts_with('>')) {
        answers.push_back(line.substr(1));
      } else {
        // The body is used as it stands, so it may have markup of its own. Answers go through
        // Markup instead.
        text += (text.empty() ? "" : "<br>") + line;
      }
    }
    const auto tag = channel.tags.find(section.Get("tag"));
    // What the article and its answers have in common. Each event works on a copy, so the
    // article's picture doesn't get into the answers. A tag that the channel doesn't have is left
    // empty.
    const Values common{{"channel", channel.id},
                        {"tag", tag == channel.tags.end() ? "" : tag->second},
                        {"locked", section.Is("locked") ? "1" : "0"}};
    Happen(TakeTime(&head), [=, this](int64_t time) {
      Values values = common;
      values["image"] = Picture(section.Get("photo"), who);
      *root = Publish(is_post, values, who, text, "", time);
      int count = 0;
      for (const std::string& key : SplitWords(section.Get("likes"), ' ')) {
        // The count goes up before it is used, so every third liking is of type 2: five people
        // give 1, 1, 2, 1, 1.
        data_.Change("INSERT INTO liking VALUES (:id, :uid, @type)",
                     {{"id", *root}, {"uid", FindPerson(key)}, {"type", ++count % 3 ? "1" : "2"}});
      }
      // Has to be done in the event, since the id doesn't exist earlier. If several are pinned,
      // the one that happens last stays.
      if (section.Is("pinned")) {
        data_.Change("UPDATE channel SET pinned_post_id = :id WHERE id = :channel",
                     {{"id", *root}, {"channel", channel.id}});
      }
    });
    for (const std::string& answer : answers) {
      std::string_view rest = TrimBlanks(answer);
      const int64_t when = TakeTime(&rest);
      const std::string other = FindPerson(TakeWord(&rest));
      Happen(when, [=, this, words = std::string(rest)](int64_t time) {
        Values values = common;
        // A locked post still has answers that can be read.
        values["locked"] = "0";
        Publish(is_post, values, other, Markup(words), *root, time);
      });
    }
  }

  std::string Publish(bool is_post, Values values, const std::string& who, const std::string& text,
                      const std::string& root, int64_t time) {
    const std::string id = data_.TakeId();
    values["id"] = id;
    values["who"] = who;
    values["text"] = text;
    // The text may have markup, which is taken out before the cut at 120, so that no tag is cut in
    // half. What is left is plain and has to be escaped again.
    values["summary"] = EscapeTags(ToPlainText(text, 120)) + "……";
    values["root"] = root;
    values["time"] = std::to_string(time);
    // Asking for the image also makes an empty one for answers, which have none. The statements
    // name it, and one that names a value nobody has set fails.
    values["type"] = values["image"].empty() ? "0" : "2";
    // Both statements take the same values, though a topic has no use for the summary, the tag and
    // the lock. A locked post is also not sharable.
    data_.Change(
        is_post ? "INSERT INTO post (id, channel_id, root_id, poster, create_time, type, text, "
                  "summary, image, locked, sharable, tag_id) VALUES (:id, :channel, :root, "
                  ":who, @time, @type, :text, :summary, :image, @locked, NOT @locked, :tag)"
                : "INSERT INTO topic (id, channel_id, root_id, sender, create_time, type, "
                  "text, image) VALUES (:id, :channel, :root, :who, @time, @type, :text, "
                  ":image)",
        values);
    return id;
  }

  void AddClass(const Channel& channel, const Section& section) {
    // A live class starts now and gets repeats -1, by which RenewClasses recognizes it and sets it
    // to status 1. Others begin with status 2 if their start has passed, else with 0.
    const bool is_live = section.Get("when") == "live";
    std::string_view when = section.Get("when");
    const int64_t start = is_live ? std::time(nullptr) : TakeTime(&when);
    const std::string id = data_.TakeId();
    data_.Change(
        "INSERT INTO schedule (id, channel_id, name, text, speaker, theme, start_time, est_hours, "
        "price, status, discount_schedule_id, repeats) VALUES (:id, :channel, :name, :text, "
        ":speaker, :theme, @start, @hours, @price, @status, :discount, @repeats)",
        {{"id", id},
         {"channel", channel.id},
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
      // Selecting from the class takes over its price as the cost of the ticket, so its row must
      // be there already.
      data_.Change(
          "INSERT INTO ticket (id, uid, schedule_id, create_time, cost, status) "
          "SELECT :ticket, :uid, id, unixepoch('now', '-1 day'), price, 1 FROM schedule "
          "WHERE id = :id",
          {{"ticket", data_.TakeId()}, {"uid", FindPerson(key)}, {"id", id}});
    }
    for (const std::string& line : section.lines) {
      // These lines are materials. SectionText leaves them out of the description of the class.
      if (line.starts_with('+')) AddMaterial(channel, id, TrimBlanks(line.substr(1)));
    }
  }

  // Without the lines that mean something else.
  static std::string SectionText(const Section& section) {
    std::string text;
    for (const std::string& line : section.lines) {
      if (!line.starts_with('+')) text += (text.empty() ? "" : "\n") + line;
    }
    return text;
  }

  void AddMaterial(const Channel& channel, const std::string& schedule, std::string_view line) {
    // Drops the opening bracket, with which the line must begin. The rest is like a chat line
    // without time and sender: "(file notes) words".
    line.remove_prefix(1);
    const std::string inside = TakeWord(&line, ')');
    std::string_view rest = inside;
    const std::string kind = TakeWord(&rest);
    NewChat content{.sender = channel.owner, .text = std::string(line)};
    // FillChat needs a channel for quotes and votes. Photos, files, recordings and stickers don't
    // touch it, so an empty one is enough for materials.
    Channel nobody;
    FillChat(nobody, kind, std::string(rest), &content);
    data_.Change(
        "INSERT INTO material (id, schedule_id, sender, create_time, type, text, image, content, "
        "size) VALUES (:id, :schedule, :who, unixepoch('now', '-1 day'), @type, :text, :image, "
        ":content, @size)",
        {{"id", data_.TakeId()},
         {"schedule", schedule},
         {"who", channel.owner},
         {"type", std::to_string(content.type)},
         {"text", content.text},
         {"image", content.image},
         {"content", content.content},
         {"size", std::to_string(content.size)}});
  }

  // "?" is a question, "*" its right option, "-" a wrong one, "=" what is said afterwards.
  std::string AddQuiz(const std::string& type, const Section& section) {
    // Questions refer to their bank, so its id is taken first. The bank's own row comes after the
    // loop, when the description has been gathered. The type is a channel's id for a channel's
    // quiz and a quiz type's id for a public one.
    const std::string bank = data_.TakeId();
    std::string quiz, description;
    int questions = 0, options = 0;
    for (const std::string& line : section.lines) {
      // The first character tells what a line is, so it is cut off here. Lines must not be empty,
      // or substr throws.
      const std::string text(TrimBlanks(std::string_view(line).substr(1)));
      // Built before the counters move, so the numbers are those that this line would get, counted
      // from 1. The quiz is still the question above.
      const Values values{{"quiz", quiz},
                          {"bank", bank},
                          {"text", text},
                          {"question", std::to_string(questions + 1)},
                          {"option", std::to_string(options + 1)}};
      if (line.front() == '?') {
        quiz = data_.TakeId();
        Values asked = values;
        asked["quiz"] = quiz;
        data_.Change(
            "INSERT INTO quiz (id, bank_id, text, seq) VALUES (:quiz, :bank, :text, "
            "@question)",
            asked);
        ++questions;
        // Options are counted anew for each question.
        options = 0;
      } else if (line.front() == '=') {
        data_.Change("UPDATE quiz SET description = :text WHERE id = :quiz", values);
      } else if (line.front() == '*' || line.front() == '-') {
        Values chosen = values;
        chosen["id"] = data_.TakeId();
        data_.Change(
            "INSERT INTO quiz_option (id, quiz_id, seq, text) "
            "VALUES (:id, :quiz, @option, :text)",
            chosen);
        if (line.front() == '*') {
          // The answer is the number of the right option. With the lines "-", "*", "-" the options
          // are 1, 2 and 3, and the answer is 2.
          data_.Change("UPDATE quiz SET answer = @option WHERE id = :quiz", values);
        }
        ++options;
      } else {
        description += line;
      }
    }
    data_.Change(
        "INSERT INTO quiz_bank (id, type_id, name, description, difficulty, post) "
        "VALUES (:id, :type, :name, :text, @difficulty, @post)",
        {{"id", bank},
         {"type", type},
         {"name", section.title},
         {"text", description},
         {"difficulty", section.Get("difficulty")},
         {"post", section.Is("attached") ? "1" : "0"}});
    AddResults(bank);
    return bank;
  }

  // Some have tried it before.
  void AddResults(const std::string& bank) {
    int score = 60;
    // All four must be in people.txt. They get the scores 60, 70, 80 and 90 and, from the
    // remainder by 3, the tries 1, 2, 3 and 1.
    for (const char* key : {"hao", "zhe", "mei", "pei"}) {
      data_.Change("INSERT INTO quiz_log VALUES (:id, :uid, :bank, '', @score, @tries)",
                   {{"id", data_.TakeId()},
                    {"uid", FindPerson(key)},
                    {"bank", bank},
                    {"score", std::to_string(score)},
                    {"tries", std::to_string(1 + score % 3)}});
      score += 10;
    }
  }

  // "=" begins a card.
  void AddCards(const Channel& channel, const Section& section) {
    const std::string deck = data_.TakeId();
    // The count of the channel's decks before this one is its position, so the first gets 0. An
    // aggregate gives a row even when there is nothing to count.
    data_.Change(
        "INSERT INTO card_deck SELECT :id, :channel, :name, unixepoch('now', '-5 days'), count(*) "
        "FROM card_deck WHERE channel_id = :channel",
        {{"id", deck}, {"channel", channel.id}, {"name", section.title}});
    std::string title, card;
    int page = 0;
    for (const std::string& line : section.lines) {
      if (line.starts_with('=')) {
        card = data_.TakeId();
        data_.Change(
            "INSERT INTO card VALUES (:id, :deck, :title, '', unixepoch('now', '-5 days'), @page, "
            "@page % 6)",
            {{"id", card},
             {"deck", deck},
             {"title", std::string(TrimBlanks(std::string_view(line).substr(1)))},
             {"page", std::to_string(++page)}});
      } else {
        // Adds the line to the card begun last, with a line break before it unless it is the
        // first. Lines above the first "=" have no card, so they change nothing.
        data_.Change(
            "UPDATE card SET content = content || iif(content = '', '', char(10)) || :text "
            "WHERE id = :id",
            {{"id", card}, {"text", line}});
      }
    }
    for (const char* key : {"mei", "hao"}) {
      // By now the page is the number of cards, which gives ratings from 2 to 4: a deck of 7 cards
      // gets 7 % 3 + 2 = 3.
      data_.Change("INSERT INTO deck_rating VALUES (:deck, :uid, @page % 3 + 2)",
                   {{"deck", deck}, {"uid", FindPerson(key)}, {"page", std::to_string(page)}});
    }
  }

  void AddToShop(const Section& section) {
    Values values{{"id", data_.TakeId()}, {"title", section.title}, {"text", section.GetText()}};
    // The section's fields become values under their own names, so the statements below can use
    // them directly. The picture is set after this loop, because its address has to replace the
    // name that the field gave.
    for (const auto& [name, value] : section.fields) values[name] = value;
    values["picture"] = Picture(section.Get("picture"));
    if (section.kind == "pool") {
      AddPool(section, values);
    } else if (section.kind == "gift") {
      // The prize is looked up right away, so its pool must stand above the gift in shop.txt.
      // Without a match the code gives no prize, just coins and rods.
      data_.Change(
          "INSERT INTO gift_code SELECT :title, @coins, @rods, "
          "coalesce((SELECT id FROM pool_prize WHERE name = :prize), ''), "
          "unixepoch('now', '-1 day'), unixepoch('now', '+365 days'), 1000",
          values);
    } else if (section.kind == "media") {
      data_.Change(
          "INSERT INTO media VALUES (:id, :category, unixepoch('now', '-10 days'), 0, :title, "
          ":text, "
          ":picture, '', :creator, '', @price)",
          values);
    } else if (section.kind == "product") {
      data_.Change(
          "INSERT INTO shop_product SELECT count(*) + 1, @type, @amount, :title, :text, "
          ":icon, $price FROM shop_product",
          values);
    } else if (section.kind == "effect") {
      data_.Change(
          "INSERT INTO chat_effect (id, name, start_time, end_time, duration, bg_color, "
          "fg_image_path, keywords) VALUES (:id, :title, unixepoch('now', '-1 day'), "
          "unixepoch('now', '+3650 days'), 3, :color, :picture, replace(:words, ' ', ','))",
          values);
    } else if (section.kind == "app") {
      data_.Change(
          "INSERT INTO ex_app SELECT count(*) + 1, 'finance', :title, :picture, '' "
          "FROM ex_app",
          values);
    } else if (section.kind == "announcement") {
      data_.Change("INSERT INTO quiz_announcement VALUES (:id, :title, :second, :picture, '')",
                   values);
    } else if (section.kind == "quiztype") {
      data_.Change("INSERT INTO quiz_type VALUES (:id, @kind, :title)", values);
      quiz_types_[section.title] = values["id"];
    } else if (section.kind == "quiz") {
      // Waits until the whole shop is read, so that a quiz may stand above the section of its
      // type. AddPublicQuiz throws for a type that no section has made.
      finishes_.push_back([this, section] { AddPublicQuiz(section); });
    }
  }

  void AddPublicQuiz(const Section& section) {
    const std::string bank = AddQuiz(quiz_types_.at(section.Get("of")), section);
    // Without an activity it is just a quiz, with no period and no rewards.
    if (section.Get("activity").empty()) return;
    const std::string activity = data_.TakeId();
    data_.Change(
        "INSERT INTO quiz_activity VALUES (:id, :name, :bank, unixepoch('now', '-1 day'), "
        "unixepoch('now', '+365 days'))",
        {{"id", activity}, {"name", section.Get("activity")}, {"bank", bank}});
    constexpr struct {
      const char* level;
      const char* type;  // 1 is a fishing rod
      const char* count;
    } kRewards[] = {{"a+", "1", "2"}, {"a", "0", "30"},  {"b+", "0", "20"},
                    {"b", "0", "15"}, {"c+", "0", "10"}, {"c", "0", "5"}};
    for (const auto& reward : kRewards) {
      data_.Change("INSERT INTO quiz_reward VALUES (:activity, :level, @type, @count)",
                   {{"activity", activity},
                    {"level", reward.level},
                    {"type", reward.type},
                    {"count", reward.count}});
    }
  }

  // "* name | price | picture | what it is good for"
  void AddPool(const Section& section, Values values) {
    std::string words;
    for (const std::string& line : section.lines) {
      if (!line.starts_with('*')) words += (words.empty() ? "" : "\n") + line;
    }
    // Replaces the text from AddToShop, which was taken from the whole section. Prize lines don't
    // belong in the description.
    values["text"] = words;
    data_.Change(
        "INSERT INTO pool SELECT :id, count(*) + 1, 0, :title, :text, :scene, :fish, :music, "
        "unixepoch('now', '-1 day'), unixepoch('now', '+3650 days'), 1 FROM pool",
        values);
    for (const std::string& line : section.lines) {
      if (!line.starts_with('*')) continue;
      // All four parts must be there, even where one is empty, since at() throws for a missing
      // one.
      const Words prize = SplitWords(std::string_view(line).substr(1), '|');
      data_.Change(
          "INSERT INTO pool_prize (id, pool_id, name, type, value, image, redeem_desc) "
          "VALUES (:prize, :pool, :name, 0, @value, :image, :words)",
          {{"prize", data_.TakeId()},
           {"pool", values["id"]},
           {"name", prize.at(0)},
           {"value", prize.at(1)},
           {"image", Picture(prize.at(2))},
           {"words", prize.at(3)}});
    }
  }

  // So that no list is empty at the first look.
  void GiveToNewcomer() {
    const Values you{{"you", FindPerson(kYou)}, {"id", data_.TakeId()}, {"keep", data_.TakeId()}};
    // Copies the prize with the lowest id, which is the first one in shop.txt. Without prizes
    // nothing is added.
    data_.Change(
        "INSERT INTO item (id, uid, name, type, value, image, create_time, expired_time, "
        "redeem_desc) SELECT :id, :you, name, 0, value, image, unixepoch('now', '-2 days'), "
        "unixepoch('now', '+60 days'), redeem_desc FROM pool_prize ORDER BY id LIMIT 1",
        you);
    // Type 2 is what FillChat gives to photos. The newest one from somebody else is kept, as if
    // the newcomer had done so 300 seconds after it was sent.
    data_.Change(
        "INSERT INTO keep SELECT :keep, :you, '', c.create_time + 300, c.type, c.text, c.image, "
        "c.content, c.size, c.duration, r.channel_id FROM chat c JOIN room r ON r.id = c.room_id "
        "WHERE c.type = 2 AND c.sender <> :you ORDER BY c.id DESC LIMIT 1",
        you);
    // Gift codes are the titles of the gifts in shop.txt, so this word and that title have to
    // change together.
    Notify(call_, you.at("you"),
           {.type = NoticeType::kCode, .text = "送你一份見面禮", .redeem_code = "WELCOME"});
  }

  Call& call_;
  Database& data_;
  const std::string folder_;
  ReadyAccount ready_;
  std::string password_hash_;
  std::map<std::string, std::string> people_;  // uids by key
  std::map<std::string, std::string> names_;   // and by name
  std::map<std::string, std::string> files_;   // addresses by name
  std::map<std::string, std::string> quiz_types_;
  std::map<std::string, Channel> channels_;
  std::vector<Event> events_;
  std::vector<std::function<void()>> finishes_;
};

}  // namespace

ReadyAccount FoundCommunity(Call& call, const std::string& folder) {
  return Founder(call, folder).Found();
}

void RenewClasses(Database& database) {
  // A live class never gets old: each call lets it start anew at this moment.
  database.Change("UPDATE schedule SET start_time = unixepoch(), status = 1 WHERE repeats < 0");
  // Moves a class that is over by as many whole periods as it takes to lie ahead. If it repeats
  // after 7 days and began 10 days ago, the division gives 1, one more makes 2, and 14 days later
  // is 4 days from now. A class that is still within its hours isn't moved, and without repeats it
  // stays in the past.
  database.Change(
      "UPDATE schedule SET status = 0, start_time = start_time + repeats * 86400 * "
      "((unixepoch() - start_time) / (repeats * 86400) + 1) "
      "WHERE repeats > 0 AND start_time < unixepoch() - est_hours * 3600");
  // Gathered first and opened afterwards, so that no query is still reading the rooms while new
  // ones are added.
  std::vector<std::pair<std::string, std::string>> live;
  {
    // Leaves out classes that have a room, so a repeated call opens no second one. Rooms of other
    // types must have an empty schedule_id and not NULL, because NOT IN is never true for a list
    // with a NULL in it.
    Rows rows = database.Find(
        "SELECT id, channel_id FROM schedule WHERE status = 1 "
        "AND id NOT IN (SELECT schedule_id FROM room)");
    while (rows.Next()) live.emplace_back(rows.GetText(0), rows.GetText(1));
  }
  for (const auto& [schedule, channel] : live) {
    OpenRoom(database, {.channel = channel, .type = RoomType::kSchedule, .schedule = schedule});
  }
}

}  // namespace quorli
