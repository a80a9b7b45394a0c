/*
 * Keeps the program's settings, sign-in, lists, drafts and unsent changes in a document between
 * two runs. SerializeState names each key once and is run with either a StateWriter or a
 * StateReader, whose methods match by name, so that saving and loading can't drift apart. The
 * reader notes the keys it was asked for. LoadState keeps the other nodes, and SaveState writes
 * them back behind its own. LoadState has to come first, as it sets the path without which
 * SaveState does nothing.
 */
#include <filesystem>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "app/backend/records/server_time.h"
#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/string_list.h"
#include "kit/base/value_text.h"

namespace quorli {
namespace {

// LoadState takes a document with another root for a damaged one and puts it aside.
constexpr std::string_view kRootName = "gamecenter";
// Of another version everything is read but the lists.
constexpr std::string_view kVersion = "1.0";
// What host_.protect returns has to begin with this. The writer doesn't add it, and the reader
// would take text without it for unprotected.
constexpr std::string_view kProtectedMark = "gcm1:";

// Needs the same methods as StateReader, since SerializeState is compiled for both. It holds
// references only, so the node and the host must outlive it.
class StateWriter {
 public:
  StateWriter(DocNode& node, const GameCenter::Host& host) : node_(node), host_(host) {
    node_.set_name(kRootName);
    node_.WriteField("version", kVersion);
  }

  template <class Value>
  void Field(std::string_view key, const Value& value) {
    node_.WriteField(key, value);
  }
  void Secret(std::string_view key, const std::string& text) {
    // An empty text is written without asking the host, and is read back as empty because it has
    // no mark.
    node_.WriteField(key, text.empty() ? "" : host_.protect(text));
  }
  // The same as Secret here. It has a name of its own because the reader treats unprotected
  // passwords differently.
  void Password(std::string_view key, const std::string& text) { Secret(key, text); }
  void Record(std::string_view key, const UserData& user) { user.WriteNode(node_.AddChild(key)); }
  void Unsent(std::string_view key, const Outbox& outbox) { outbox.WriteNode(node_.AddChild(key)); }
  template <class T>
  void List(std::string_view key, const GCArray<T>& list) {
    list.WriteNode(node_.AddChild(key));
  }
  template <class T>
  void OldList(std::string_view, const GCArray<T>&) {}

  void Numbers(std::string_view key, const std::vector<int32_t>& numbers) {
    std::string text;
    for (const int32_t number : numbers) AppendValue(text, number);
    node_.WriteField(key, text);
  }
  void Ids(std::string_view key, const std::set<std::string>& ids) {
    // The reader splits at spaces, so an id that has one wouldn't come back whole.
    node_.WriteField(key, JoinText({ids.begin(), ids.end()}, ' '));
  }
  void Visits(std::string_view key, const std::map<std::string, std::tm>& visits) {
    DocNode& list = node_.AddChild(key);
    for (const auto& [uid, time] : visits) {
      DocNode& node = list.AddChild("visit");
      node.WriteField("uid", uid);
      node.WriteField("time", WriteServerTime(time));
    }
  }
  void Drafts(std::string_view key, const std::map<std::string, RoomDraft>& drafts) {
    DocNode& list = node_.AddChild(key);
    for (const auto& [room, draft] : drafts) {
      DocNode& node = list.AddChild("draft");
      node.WriteField("session_id", room);
      node.WriteField("text", draft.text);
      for (const Mention& mention : draft.mentions) {
        DocNode& person = node.AddChild("mention");
        person.WriteField("uid", mention.uid);
        person.WriteField("name", mention.name);
      }
      // A quote is a chat or a post, and its type decides the name of the node. A draft without a
      // quote gets neither.
      if (const auto* const chat = dynamic_cast<const Chat*>(draft.quote.get())) {
        // Stands beside the quoted chat, because ReadQuote sets it before it reads the chat
        // itself.
        node.WriteField("channel_id", chat->channel_id);
        chat->WriteNode(node.AddChild("reply_chat"));
      } else if (const auto* const post = dynamic_cast<const Post*>(draft.quote.get())) {
        post->WriteNode(node.AddChild("reply_post"));
      }
    }
  }
  void Receipts(std::string_view key, const std::vector<IAPRecord>& records) {
    // Without receipts there is no node at all, and the reader then leaves its records alone.
    if (records.empty()) return;
    DocNode& list = node_.AddChild(key);
    for (const IAPRecord& record : records) record.WriteNode(list.AddChild("iaprecord"));
  }

 private:
  DocNode& node_;
  const GameCenter::Host& host_;
};

// Leaves alone what the document lacks.
class StateReader {
 public:
  StateReader(const DocNode& node, const GameCenter::Host& host) : node_(node), host_(host) {
    // Goes through Take so that GetRest doesn't count the version as unknown. SaveState would
    // otherwise write it a second time.
    const DocNode* version = Take("version");
    // A document without a version is treated like one of another version: its lists aren't read.
    reads_lists_ = version && version->value() == kVersion;
  }

  template <class Value>
  void Field(std::string_view key, Value& value) {
    // Take notes the key even if the document lacks it.
    if (Take(key)) node_.ReadField(key, value);
  }
  void Secret(std::string_view key, std::string& text) {
    const DocNode* node = Take(key);
    if (!node) return;
    text = node->value();
    // What the host can't unprotect becomes empty. For otp_ this means that SignInWithToken does
    // nothing and the user has to sign in another way.
    if (text.starts_with(kProtectedMark)) text = host_.unprotect(text).value_or("");
  }
  // An unprotected one is in base64.
  void Password(std::string_view key, std::string& text) {
    const DocNode* node = node_.Find(key);
    // Looked at before Secret runs, because the text has lost its mark afterwards. A marked value
    // is unprotected, a plain aGk= is decoded to hi, and without a node the text stays as it was.
    const bool is_protected = node && node->value().starts_with(kProtectedMark);
    Secret(key, text);
    if (node && !is_protected) text = Base64Decode(text);
  }
  void Record(std::string_view key, UserData& user) {
    if (const DocNode* node = Take(key)) user.ReadNode(*node);
  }
  void Unsent(std::string_view key, Outbox& outbox) {
    if (const DocNode* node = Take(key)) outbox.ReadNode(*node);
  }
  template <class T>
  void List(std::string_view key, GCArray<T>& list) {
    // Taken before the version is considered, so a list of another version is neither read nor
    // carried along by GetRest.
    const DocNode* node = Take(key);
    if (node && reads_lists_) list.ReadNode(*node);
  }
  // Of documents that earlier versions have written.
  template <class T>
  void OldList(std::string_view key, GCArray<T>& list) {
    List(key, list);
  }

  void Numbers(std::string_view key, std::vector<int32_t>& numbers) {
    const DocNode* node = Take(key);
    if (!node) return;
    numbers.clear();
    constexpr int32_t kNone = -1;
    std::istringstream text{std::string(node->value())};
    // Stops at the first thing that isn't a number: from "7 -1 12 x 5" come 7 and 12.
    for (int32_t number = 0; text >> number;) {
      if (number != kNone) numbers.push_back(number);
    }
  }
  void Ids(std::string_view key, std::set<std::string>& ids) {
    const DocNode* node = Take(key);
    if (!node) return;
    const std::vector<std::string> texts = SplitText(node->value(), ' ');
    ids = {texts.begin(), texts.end()};
  }
  void Visits(std::string_view key, std::map<std::string, std::tm>& visits) {
    const DocNode* node = Take(key);
    if (!node) return;
    // Adds to the visits that are there already, where Drafts and Receipts start anew. For the
    // same uid the document wins.
    for (const DocNode& child : node->children()) {
      std::string uid, time;
      child.ReadField("uid", uid);
      child.ReadField("time", time);
      visits[uid] = ReadServerTime(time);
    }
  }
  template <class T>
  static void ReadQuote(const DocNode& saved, const char* name, RoomDraft& draft) {
    const DocNode* const node = saved.Find(name);
    if (!node) return;
    const RefPtr<T> quote = MakeRef<T>();
    saved.ReadField("channel_id", quote->channel_id);  // where its author goes by that name
    quote->ReadNode(*node);
    draft.quote = quote;
  }
  void Drafts(std::string_view key, std::map<std::string, RoomDraft>& drafts) {
    const DocNode* node = Take(key);
    if (!node) return;
    drafts.clear();
    for (const DocNode& child : node->children()) {
      std::string room;
      child.ReadField("session_id", room);
      RoomDraft& draft = drafts[room];
      child.ReadField("text", draft.text);
      ReadQuote<Chat>(child, "reply_chat", draft);
      // The writer saves at most one of the two quotes. If both were there, the post would replace
      // the chat.
      ReadQuote<Post>(child, "reply_post", draft);
      for (const DocNode& person : child.children()) {
        // The text and the quote are children of the same node, so mentions have to be picked out
        // by name.
        if (person.name() != "mention") continue;
        Mention& mention = draft.mentions.emplace_back();
        person.ReadField("uid", mention.uid);
        person.ReadField("name", mention.name);
      }
    }
  }
  void Receipts(std::string_view key, std::vector<IAPRecord>& records) {
    const DocNode* node = Take(key);
    if (!node) return;
    records.clear();
    for (const DocNode& child : node->children()) records.emplace_back().ReadNode(child);
  }

  // What a newer version has written and this one doesn't know.
  std::vector<DocNode> GetRest() const {
    // Complete only after SerializeState has asked for all its keys; before that, known nodes
    // would be returned too. It looks at the top level and not inside known nodes.
    std::vector<DocNode> rest;
    for (const DocNode& child : node_.children()) {
      if (!known_.contains(child.name())) rest.push_back(child);
    }
    return rest;
  }

 private:
  const DocNode* Take(std::string_view key) {
    known_.insert(key);
    return node_.Find(key);
  }

  const DocNode& node_;
  const GameCenter::Host& host_;
  bool reads_lists_ = false;
  // Views, not copies: the keys must outlive the reader, as the literals in SerializeState do.
  std::set<std::string_view> known_;
};

// Somebody may still be able to mend it.
void KeepDamagedFile(const std::string& path) {
  std::error_code error;
  // There is nothing to keep when the program starts for the first time.
  if (!std::filesystem::exists(path, error)) return;
  std::string kept = path + ".damaged";
  // Earlier copies aren't overwritten: after .damaged come .damaged2 and .damaged3. The file has
  // to be moved away because the next SaveState writes to the same path.
  for (int i = 2; std::filesystem::exists(kept, error); ++i) {
    kept = path + ".damaged" + std::to_string(i);
  }
  std::filesystem::rename(path, kept, error);
  DebugLog("The state document can't be read, and was kept as %s", kept.c_str());
}

}  // namespace

// A new field needs one line here for both directions. A key that is renamed loses its saved
// value: the reader doesn't find it, and the old node is carried along as unknown.
template <class Document>
void GameCenter::SerializeState(Document& document) {
  document.Field("receive_push_notif", receive_push_notif);
  document.Field("play_notif_sound", play_notif_sound);
  document.Field("enable_touch_id", enable_touch_id);
  document.Field("remember_account", remember_account);
  document.Field("remember_pwd", remember_pwd);
  document.Field("read_nimbra_eula", read_nimbra_eula);
  document.Field("sort_chatroom_by_time", sort_chatroom_by_time);
  document.Field("push_notif_token", push_notif_token);
  document.Field("auth_type", auth_type_);
  document.Secret("otp", otp_);
  document.Secret("key", key_);
  document.Field("last_system_tick", paused_at_);
  document.Field("account", saved_login_.account);
  document.Password("pwd", saved_login_.password);
  document.Record("user_data", user);
  document.List("channel_list", channels);
  document.OldList("chatsession_list", chat_sessions);
  document.OldList("post_list", posts);
  document.List("schedule_list", schedules);
  document.List("notification_list", notifications);
  document.List("keep_list", keeps);
  document.List("subscription_list", subscriptions);
  document.List("schedule_ticket_list", schedule_tickets);
  document.List("item_list", items);
  document.List("delivery_list", item_deliveries);
  document.List("vote_event_list", votes);
  document.List("block_user_list", blocked_users);
  document.List("nimbra_media_list", media);
  document.List("quiz_temp_list", quiz_temps);
  document.Visits("visit_list", last_visits_);
  document.Drafts("draft_list", drafts);
  document.Unsent("outbox", *outbox_);
  document.Numbers("recent_emoji_list", recent_emojis);
  document.Receipts("iaprecords", iap_records);
  document.Ids("hidden_list", hidden_ids);
}

bool GameCenter::LoadState(const std::string& path) {
  // Set even if loading fails, so that a first start can save its state.
  state_path_ = path;
  DocNode node;
  if (!node.Load(path) || node.name() != kRootName) {
    KeepDamagedFile(path);
    return false;
  }
  StateReader reader(node, host_);
  SerializeState(reader);
  // Must follow SerializeState, which tells the reader what is known. The steps below need the
  // loaded data as well: blocked people and hidden ids, channels and schedules, and otp_ for the
  // reminders.
  unknown_state_ = reader.GetRest();
  ApplyBlockedUsers();
  SortAndLinkSchedules();
  RefreshScheduleReminders();
  return true;
}

bool GameCenter::SaveState() {
  if (state_path_.empty()) return false;
  // Before the fields are written, so that the document gets the time of the present visit.
  RememberVisit();
  DocNode node;
  StateWriter writer(node, host_);
  SerializeState(writer);
  // Copied and not moved, because the next save has to write them again.
  for (const DocNode& unknown : unknown_state_) node.children().push_back(unknown);
  return node.Save(state_path_, DocNode::Form::kBinary);
}

}  // namespace quorli
