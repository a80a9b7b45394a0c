/*
 * Keeps what the user sends to a chat room, a board or the materials of a class until the server
 * has it. The entries of one Send form a whole: the first is the root of the others, and they
 * share one outcome. SendNext starts what MayStart lets go. Files are uploaded first, after which
 * the message waits again and is published in a second round. A success ends in Deliver, which
 * takes the message out; a failure ends in Fail, which leaves it there for Retry or
 * SendUnanswered. The state document carries the list over to the next run.
 */
#include "app/backend/outbox.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <iterator>
#include <ranges>
#include <set>
#include <system_error>
#include <utility>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/material_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/upload_calls.h"
#include "app/backend/edits.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "app/backend/refusals.h"
#include "kit/base/clock.h"
#include "kit/base/date_time.h"
#include "kit/base/string_list.h"
#include "kit/graphics/remote_image.h"
#include "platform/service.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

using Kind = OutboxAddress::Kind;

constexpr std::string_view kMessage = "message";  // in the state document

UIEventId GetChangeEvent(Kind kind) {
  if (kind == Kind::kRoom) return UIEventId::kChatListChanged;
  return kind == Kind::kBoard ? UIEventId::kPostListChanged : UIEventId::kMaterialListChanged;
}

// Calls `visit` with the record as the type that it really has.
template <typename Visit>
void VisitRecord(Kind kind, ContentData& record, const Visit& visit) {
  // The kind alone decides the cast, so a record must have been made for the kind of its address,
  // as MakeRecord does.
  switch (kind) {
    case Kind::kRoom:
      return visit(static_cast<Chat&>(record));
    case Kind::kBoard:
      return visit(static_cast<Post&>(record));
    case Kind::kMaterials:
      return visit(static_cast<Material&>(record));
  }
}

// Returns the first web address that a markup text links to.
std::string FindWebLink(const std::string& markup) {
  constexpr std::string_view kStart = "<a href=\"";
  // The search includes "http" to pass over links of other kinds, but the result starts right
  // after the quote, so it keeps those letters.
  const size_t start = markup.find(std::string(kStart) + "http");
  if (start == std::string::npos) return "";
  const std::string_view rest = std::string_view(markup).substr(start + kStart.size());
  return std::string(rest.substr(0, rest.find('"')));
}

// What was just sent needn't be downloaded again. Somebody else may have put another picture there.
void KeepPicture(const ContentData& sent, ContentData& stored) {
  if (!stored.bitmap && stored.image_path == sent.image_path) stored.bitmap = sent.bitmap;
}

std::filesystem::path GetCopiesFolder() { return GetWritablePath() + "/outbox"; }

// The program's own recordings, crops and snapshots are deleted by its next run, so the outbox
// gives them a second name. The user's files stay where they are.
std::string KeepFile(const std::string& file) {
  if (!file.starts_with(GetWritablePath() + "/")) return file;
  std::error_code error;
  // Each kept file has a numbered folder to itself. It keeps its own name that way, and two files
  // called photo.jpg don't meet: with 1 and 2 taken, the next one becomes outbox/3/photo.jpg.
  int number = 1;
  while (std::filesystem::exists(GetCopiesFolder() / std::to_string(number), error)) ++number;
  const std::filesystem::path folder = GetCopiesFolder() / std::to_string(number);
  const std::filesystem::path kept = folder / std::filesystem::path(file).filename();
  std::filesystem::create_directories(folder, error);
  std::filesystem::create_hard_link(file, kept, error);
  // A hard link takes no extra room but works only within one file system, so a copy is tried
  // next. If that fails too, the message goes on with the original path.
  return !error || std::filesystem::copy_file(file, kept, error) ? kept.string() : file;
}

void KeepFiles(OutboxEntry& entry) {
  // Where both paths name one file, they must stay equal; keeping each by itself would give two
  // names in two folders.
  const bool is_one_file = entry.file == entry.picture_file;
  entry.picture_file = KeepFile(entry.picture_file);
  entry.file = is_one_file ? entry.picture_file : KeepFile(entry.file);
}

// Only at the start: until then, rows show sent pictures from their copies.
void DeleteUnusedCopies(const std::vector<RefPtr<OutgoingMessage>>& messages) {
  std::set<std::filesystem::path> used;
  for (const RefPtr<OutgoingMessage>& message : messages) {
    // A copy's parent is its numbered folder, so the set holds the folders still in use. The
    // parents of the user's own files get in as well, but match nothing there.
    used.insert(std::filesystem::path(message->picture_file).parent_path());
    used.insert(std::filesystem::path(message->file).parent_path());
  }
  std::error_code error;
  for (const auto& folder : std::filesystem::directory_iterator(GetCopiesFolder(), error)) {
    if (!used.contains(folder.path())) std::filesystem::remove_all(folder.path(), error);
  }
}

// The root stands for the whole, and its parts are recognised by its address in memory. Since they
// hold a reference, this works even after the root has been delivered and has left the list.
const OutgoingMessage& GetWhole(const OutgoingMessage& message) {
  return message.root ? *message.root : message;
}

}  // namespace

// --- Addresses and messages ---

OutboxAddress OutboxAddress::Of(const ChatSession& room) {
  return {Kind::kRoom, room.channel_id, room.id};
}

OutboxAddress OutboxAddress::OfBoard(const Channel& channel) { return {Kind::kBoard, channel.id}; }

OutboxAddress OutboxAddress::OfMaterials(const Schedule& schedule) {
  return {Kind::kMaterials, schedule.channel_id, schedule.id};
}

RefPtr<ContentData> OutboxAddress::MakeRecord() const {
  GameCenter& store = *GetGameCenter();
  // The record types keep the author and the place in different fields, so each case below names
  // its own by member pointers.
  const auto sign = [&]<typename T>(RefPtr<T> record, RefPtr<UserDataLite> T::* author,
                                    std::string T::* place, const std::string& place_id) {
    (*record).*author = store.GetOwnEntry(channel_id);
    (*record).*place = place_id;
    record->create_time = LocalTimeNow();
    return RefPtr<ContentData>(record);
  };
  switch (kind) {
    case Kind::kRoom:
      return sign(MakeRef<Chat>(), &Chat::sender, &Chat::channel_id, channel_id);
    case Kind::kBoard:
      return sign(MakeRef<Post>(), &Post::poster, &Post::channel_id, channel_id);
    case Kind::kMaterials:
      return sign(MakeRef<Material>(), &Material::sender, &Material::schedule_id, id);
  }
  return nullptr;
}

OutgoingMessage::OutgoingMessage(OutboxAddress address, OutboxEntry entry,
                                 RefPtr<OutgoingMessage> root)
    : OutboxEntry(std::move(entry)),
      address(std::move(address)),
      root(std::move(root)),
      started_at_(ClockSeconds()),
      key_(MakeCallKey()) {
  if (picture_file.empty()) return;
  // Until the upload, the image path names the local file, so that the picture can be shown at
  // once. OnUploaded replaces it with the web address.
  record->image_path = picture_file;
  record->bitmap = FindPhoto(picture_file);
}

// Such a message isn't repeated unasked: IsSentAgain leaves one with a large or vanished file to
// the user's Retry.
bool OutgoingMessage::NeedsUser() const {
  return std::ranges::any_of(std::array{&picture_file, &file}, [](const std::string* path) {
    std::error_code error;  // a file that is gone has the largest size of all
    return !path->empty() && std::filesystem::file_size(*path, error) > kLargeFile;
  });
}

// --- What the user does ---

CallHandle Outbox::Send(const OutboxAddress& address, std::vector<OutboxEntry> entries) {
  if (entries.empty()) return {};
  const CallHandle outcome = CallHandle::Begin();
  RefPtr<OutgoingMessage> root;
  for (OutboxEntry& entry : entries) {
    // This must come before the message is made, because its constructor takes the picture's path
    // over into the record.
    KeepFiles(entry);
    const auto message = MakeRef<OutgoingMessage>(address, std::move(entry), root);
    message->outcome_ = outcome;
    messages_.push_back(message);
    // The first message was made with a null root and now becomes the root of all that follow.
    if (!root) root = message;
  }
  SendNext(address);
  return outcome;
}

CallHandle Outbox::Retry(OutgoingMessage& message) {
  // Should a reply come in while SendNext runs, Deliver takes the message out of the list. This
  // reference keeps it, and the address passed below, alive.
  const RefPtr<OutgoingMessage> kept(&message);
  const std::vector<RefPtr<OutgoingMessage>> all_unsent = GetUnsentOfWhole(message);
  if (all_unsent.empty()) return CallHandle::Done();
  const CallHandle outcome = CallHandle::Begin();
  for (const RefPtr<OutgoingMessage>& unsent : all_unsent) {
    // Parts that are under way just go on. They get the new outcome too, so it finishes when
    // everything left of the whole has arrived, or at the first failure.
    if (unsent->HasFailed()) unsent->state_ = State::kWaiting;
    unsent->outcome_ = outcome;
  }
  SendNext(message.address);
  return outcome;
}

void Outbox::Cancel(const OutgoingMessage& message) {
  // A copy, since the message may cease to exist once it has left the list.
  const OutboxAddress address = message.address;
  for (const RefPtr<OutgoingMessage>& unsent : GetUnsentOfWhole(message)) {
    // Cancelling one part takes out all unsent parts. Each leaves the list before its calls are
    // stopped, so that the handler in Await no longer finds it and ignores a late reply.
    std::erase(messages_, unsent);
    if (const auto upload = std::exchange(unsent->upload_, nullptr)) StopUpload(store_, *upload);
    const bool is_new = unsent->record->id.empty();
    // The call may have reached the server already. If the reply names a new record, that is
    // removed again, so the user doesn't find there what was cancelled.
    store_.StopChange(unsent->key_, [=, this](const Reply& sent) {
      // What was to change or remove another one stays done.
      if (const auto* const id = sent.Data<std::string>(); id && is_new) Remove(address, *id);
    });
  }
  SendNext(address);
  // SendNext asks for a save soon, but this one is made at once: if the program ended before it,
  // ReadNode would bring the cancelled message back.
  store_.SaveState();
}

CallHandle Outbox::Remove(const OutboxAddress& from, const std::string& id) {
  if (from.kind == Kind::kBoard) return removePost(store_, id);
  if (from.kind == Kind::kMaterials) return removeMaterial(store_, id);
  // The call takes records, so two are made with the ids at hand; the store needn't hold the chat.
  const auto channel = MakeRef<Channel>();
  channel->id = from.channel_id;
  const auto chat = MakeRef<Chat>(from.channel_id);
  chat->id = id;
  return removeChat(store_, *channel, *chat);
}

bool Outbox::IsEmpty() const {
  // Messages whose channel or room is gone may still be in the list, but they don't count.
  return std::ranges::none_of(messages_,
                              [this](const auto& message) { return HasPlace(*message); });
}

// What is held back goes if what it waits for does.
bool Outbox::IsSending(const std::string& channel_id) const {
  return std::ranges::any_of(messages_, [&](const RefPtr<OutgoingMessage>& message) {
    // An empty id asks about all channels.
    const bool is_asked = channel_id.empty() || message->address.channel_id == channel_id;
    const bool has_turn = !message->HasFailed() && !IsHeldBack(*message);
    return is_asked && HasPlace(*message) && (has_turn || IsSentAgain(*message));
  });
}

// A running upload holds its message, and may never end.
void Outbox::Clear() {
  for (const RefPtr<OutgoingMessage>& message : messages_) message->upload_ = nullptr;
  messages_.clear();
}

std::vector<RefPtr<OutgoingMessage>> Outbox::GetMessages(const OutboxAddress& address) const {
  // The result is a list of its own, in the order of sending, so callers can walk it while
  // messages leave the outbox. An address without a channel matches by kind and id alone.
  std::vector<RefPtr<OutgoingMessage>> found;
  std::ranges::copy_if(messages_, std::back_inserter(found), [&](const auto& message) {
    const OutboxAddress& other = message->address;
    return other.kind == address.kind && other.id == address.id &&
           (address.channel_id.empty() || other.channel_id == address.channel_id);
  });
  return found;
}

bool Outbox::Contains(const OutgoingMessage& message) const {
  return std::ranges::any_of(messages_, [&](const auto& other) { return other == &message; });
}

bool Outbox::IsRoomGone(const OutboxAddress& address) const {
  return address.kind == Kind::kRoom && store_.IsRoomGone(address.id);
}

// Whether the user still has the channel and the room.
bool Outbox::HasPlace(const OutgoingMessage& message) const {
  return store_.channels.FindById(message.address.channel_id) && !IsRoomGone(message.address);
}

std::vector<RefPtr<OutgoingMessage>> Outbox::GetUnsentOfWhole(
    const OutgoingMessage& message) const {
  std::vector<RefPtr<OutgoingMessage>> found;
  std::ranges::copy_if(messages_, std::back_inserter(found),
                       [&](const auto& other) { return &GetWhole(*other) == &GetWhole(message); });
  return found;
}

bool Outbox::IsFirstOfWhole(const OutgoingMessage& message) const {
  // The message must still be in the outbox; otherwise the list could be empty and have no front.
  return GetUnsentOfWhole(message).front() == &message;
}

// A message appears whole, so its files are uploaded first. A post waits for all of them; a chat
// goes on without those that have failed.
bool Outbox::IsHeldBack(const OutgoingMessage& message) const {
  if (message.HasFiles()) return false;
  // Take two photos and a text. In a room, the text goes once each photo is uploaded or has
  // failed; on a board, one failed photo keeps it back until a Retry succeeds or the whole is
  // cancelled.
  const bool lacks_files =
      std::ranges::any_of(GetUnsentOfWhole(message), [](const RefPtr<OutgoingMessage>& part) {
        return part->HasFiles() && (part->address.kind != Kind::kRoom || !part->HasFailed());
      });
  // A record that has an id already exists on the server, so its changes go one after the other,
  // in the order in which they were made.
  return lacks_files || message.IsWaitingForRoot() ||
         (!message.record->id.empty() && !IsFirstOfWhole(message));
}

// Calls `visit` with the stored messages, the oldest first, unless the place is gone.
template <class Visit>
void Outbox::VisitStored(const OutboxAddress& address, const Visit& visit) const {
  if (address.kind == Kind::kRoom) {
    if (const auto room = store_.chat_sessions.FindById(address.id)) visit(room->chat_list);
  } else if (address.kind == Kind::kBoard) {
    // A post may be in just one of the two lists, so both are visited; one that is in both is seen
    // twice.
    visit(store_.posts);
    if (const auto channel = store_.channels.FindById(address.channel_id)) {
      visit(channel->post_list);
    }
  } else if (const auto schedule = store_.schedules.FindById(address.id)) {
    visit(schedule->materials);
  }
}

// --- Sending ---

// On an ordinary line a text still follows a photo, but nobody who reads the room should wait for
// it as long as the photo takes on a slow one. Time without a line doesn't count, but a silence of
// some seconds does, since slow lines have them.
bool Outbox::MayPass(const OutgoingMessage& message, const OutgoingMessage& other) const {
  constexpr double kSlowUpload = 6;  // seconds
  const bool is_in_room = message.address.kind == Kind::kRoom;
  if (!is_in_room || message.HasFiles() || !other.IsUploading()) return false;
  // The time runs from the start of the whole or the return of the line, whichever is later. With
  // an upload begun at second 100 and a line since 103, word from the server at 108 gives 5
  // seconds, so the text waits; at 109 it may pass.
  const double start = std::max(GetWhole(other).started_at_, store_.line_since());
  return store_.heard_at() - start >= kSlowUpload;
}

bool Outbox::MayStart(const OutgoingMessage& message) const {
  if (message.state_ != State::kWaiting || IsHeldBack(message)) return false;
  // Each address has one message under way at a time, apart from a text that passes a slow upload.
  // This keeps the order in which the user sent them.
  return std::ranges::none_of(GetMessages(message.address), [&](const auto& other) {
    return other->IsUnderWay() && !MayPass(message, *other);
  });
}

// Sends what can go to that address next. Every change of the outbox ends with it.
void Outbox::SendNext(const OutboxAddress& address) {
  // MayStart is asked afresh for each message: one that has just started holds back those after
  // it, while failed ones are stepped over and don't block the rest.
  for (const RefPtr<OutgoingMessage>& message : GetMessages(address)) {
    if (MayStart(*message)) Start(*message);
  }
  store_.SaveStateSoon();
  PostServiceEvent(GetChangeEvent(address.kind), 1);
}

void Outbox::Start(OutgoingMessage& message) {
  message.started_at_ = ClockSeconds();
  // A message with files comes through here twice: first for the upload, then, with its paths
  // emptied by OnUploaded, to be published.
  if (!message.HasFiles()) {
    return Await(Publish(message), message, State::kSending, &Outbox::OnSent);
  }
  const bool is_temporary = message.address.kind == Kind::kRoom;
  message.upload_ = uploadFiles(store_, message.picture_file, message.file, is_temporary,
                                message.record->type == ContentType::kFile);
  if (!message.upload_) return Fail(message, {store_.IsSignedIn() ? Reply::kNoFile : 0});
  Await(message.upload_->call, message, State::kUploading, &Outbox::OnUploaded);
}

// The handler doesn't run for a message that has left the outbox meanwhile.
void Outbox::Await(const CallHandle& call, OutgoingMessage& message, State state,
                   void (Outbox::*handler)(OutgoingMessage&, const Reply&)) {
  // Publish gives an empty handle when the place is no longer in the store, and that counts as a
  // failure.
  if (!call) return Fail(message, {});
  // Set before the handler is attached: if that ran at once, this line would overwrite the state
  // it leaves.
  message.state_ = state;
  call.Then([this, handler, message = RefPtr(&message)](const Reply& reply) {
    if (Contains(*message)) (this->*handler)(*message, reply);
    // Runs even if the message has left the outbox, because the end of its call may let the next
    // one at that address start.
    SendNext(message->address);
  });
}

CallHandle Outbox::Publish(OutgoingMessage& message) {
  const OutboxAddress& to = message.address;
  const ContentData& record = *message.record;
  const RefPtr<Channel> channel = store_.channels.FindById(to.channel_id);
  switch (to.kind) {
    case Kind::kRoom: {
      const RefPtr<ChatSession> room = store_.chat_sessions.FindById(to.id);
      if (!room) return {};
      return sendChat(store_, channel.get(), room.get(), static_cast<const Chat&>(record),
                      message.tagged_users, message.key_);
    }
    case Kind::kBoard:
      return channel ? PublishPost(message, channel) : CallHandle();
    case Kind::kMaterials: {
      const RefPtr<Schedule> schedule = store_.schedules.FindById(to.id);
      if (!schedule) return {};
      return sendMaterial(store_, *schedule, static_cast<const Material&>(record), message.key_);
    }
  }
  return {};
}

CallHandle Outbox::PublishPost(OutgoingMessage& message, const RefPtr<Channel>& channel) {
  if (message.removes) return removePost(store_, message.record->id, message.key_);
  // SaveChanges is handed this function to call in its own time, so it holds references to the
  // message and the channel and looks again whether the message is still wanted.
  const auto send = [=, this, message = RefPtr(&message)](const Post& post) {
    if (!Contains(*message)) return CallHandle();  // it was cancelled meanwhile
    return sendPost(store_, *channel, post, message->tagged_users, message->key_);
  };
  const auto& post = static_cast<const Post&>(*message.record);
  if (!message.opened) return send(post);
  return SaveChanges(static_cast<const Post&>(*message.opened), post, send, /*busy=*/false);
}

// The record keeps its bitmap: the picture needn't be downloaded again.
void Outbox::OnUploaded(OutgoingMessage& message, const Reply& reply) {
  if (!reply.ok()) return Fail(message, reply);
  const UploadState& upload = *message.upload_;
  ContentData& record = *message.record;
  // A picture without a separate preview is shown from its content address.
  const bool shows_content = record.type == ContentType::kPicture && upload.image_url.empty();
  record.image_path = shows_content ? upload.content_url : upload.image_url;
  record.content = upload.content_url;
  // Emptying the paths marks the upload as done, even across runs: a later failure repeats the
  // publishing alone, and NeedsUser finds no large file any more.
  message.picture_file.clear();
  message.file.clear();
  message.state_ = State::kWaiting;
}

void Outbox::OnSent(OutgoingMessage& message, const Reply& reply) {
  const bool is_chat = message.address.kind == Kind::kRoom;
  if (!reply.ok()) {
    // The message was removed meanwhile, and its other parts go with it.
    const bool is_part = is_chat && !message.record->root_id.empty();
    if (is_part && reply.Is(CommonRefusal::kGone)) return Cancel(message);
    return Fail(message, reply);
  }
  // A removal has its id from the start and needs no follow-up, so the reply's data isn't looked
  // at.
  if (message.removes) return Deliver(message, message.record->id);
  const std::string id = reply.Data<std::string>() ? *reply.Data<std::string>() : "";
  // The follow-ups look the record up in the store by this id and do nothing if it isn't there.
  if (is_chat) FollowUpChat(message, id);
  if (message.address.kind == Kind::kBoard) FollowUpPost(message, id);
  Deliver(message, id);
}

void Outbox::FollowUpChat(const OutgoingMessage& message, const std::string& id) {
  const RefPtr<ChatSession> room = store_.chat_sessions.FindById(message.address.id);
  const RefPtr<Chat> stored = room ? room->FindChat(id) : nullptr;
  if (!stored) return;
  KeepPicture(*message.record, *stored);
  const std::string link = FindWebLink(message.record->text);
  // A part of another chat gets no link card, even if its text has a link.
  if (!link.empty() && stored->root_id.empty()) sendOpenGraphChat(store_, *room, *stored, link);
}

void Outbox::FollowUpPost(const OutgoingMessage& message, const std::string& id) {
  const RefPtr<Post> stored = store_.FindPost(id);
  if (!stored) return;
  KeepPicture(*message.record, *stored);
  // It may have been found in its channel's list only.
  if (!store_.posts.FindById(id)) store_.posts.Add(stored);
}

void Outbox::Deliver(OutgoingMessage& message, const std::string& id) {
  // Erasing may drop the last other reference, and the message is still needed below. It must be
  // in the list when this is called, which Await's handler and TakeOutArrived check first.
  const RefPtr<OutgoingMessage> kept(&message);
  const auto next = messages_.erase(std::ranges::find(messages_, kept));
  for (const RefPtr<OutgoingMessage>& later : std::ranges::subrange(next, messages_.end())) {
    // Parts that waited for their root learn its id here, which lets IsHeldBack release them.
    if (later->root == kept && later->IsWaitingForRoot()) later->record->root_id = id;
    // Later changes of the same post start from this one.
    if (later->opened && later->record->id == id) later->opened = message.record;
  }
  // Whichever part arrives last finishes the outcome. The id it reports is the root's, which a
  // part finds in its own root_id.
  if (!message.outcome_ || !GetUnsentOfWhole(message).empty()) return;
  message.outcome_.Finish({1, message.root ? message.record->root_id : id});
}

void Outbox::Fail(OutgoingMessage& message, const Reply& reply) {
  message.state_ = State::kFailed;
  message.failure_ = reply;
  // Without an answer the old key stays, because the call may have arrived after all:
  // TakeOutArrived finds the stored record by that key.
  if (reply.answered()) {
    message.key_ = MakeCallKey();  // with the same key the server would repeat its refusal
    // The user may have been muted, or a subscription has ended.
    store_.channels.MakeDue();
    store_.chat_sessions.MakeDue();
    store_.subscriptions.MakeDue();
  }
  const CallHandle outcome = message.outcome_;
  // Taken from all parts before it is finished, so that it finishes once, and a handler that calls
  // Retry doesn't lose the new outcome.
  for (const RefPtr<OutgoingMessage>& unsent : GetUnsentOfWhole(message)) unsent->outcome_ = {};
  if (outcome) outcome.Finish(reply);
}

void Outbox::Update() {
  for (const RefPtr<OutgoingMessage>& message : messages_) {
    if (message->IsUploading()) store_.CheckLine(*message->upload_);
  }
  // A text may come to pass a slow upload without any reply that would lead to SendNext, so the
  // waiting messages are tried again here. The copy is needed because SendNext can change the
  // list.
  for (const RefPtr<OutgoingMessage>& message : std::vector(messages_)) {
    if (MayStart(*message)) SendNext(message->address);
  }
}

// With a server that doesn't know names, it might be there twice.
bool Outbox::IsSentAgain(const OutgoingMessage& message) const {
  const OutboxAddress& to = message.address;
  const bool is_class_gone = to.kind == Kind::kMaterials && !store_.schedules.FindById(to.id);
  // A failure that the server answered is a refusal and waits for the user; one without an answer
  // can be repeated.
  return store_.knows_names() && message.HasFailed() && !message.failure_.answered() &&
         !message.NeedsUser() && !is_class_gone && !IsRoomGone(to);
}

void Outbox::SendUnanswered() {
  for (const RefPtr<OutgoingMessage>& message : std::vector(messages_)) {
    if (!IsSentAgain(*message)) continue;
    // Set free one by one in list order, so the earliest at an address gets its turn first.
    message->state_ = State::kWaiting;
    SendNext(message->address);
  }
}

// Finds messages that reached the server although their reply was lost: a fetched record with the
// same call key proves it. They then go through OnSent as if the reply had come.
void Outbox::TakeOutArrived(const OutboxAddress& fetched) {
  for (const RefPtr<OutgoingMessage>& message : GetMessages(fetched)) {
    const OutboxAddress& address = message->address;
    std::string id;
    VisitStored(address, [&](const auto& list) {
      for (const auto& stored : list) {
        if (stored->call_key == message->key_) id = stored->id;
      }
    });
    // An earlier round of this loop may have taken the message out, as it walks a copy of the
    // list.
    if (id.empty() || !Contains(*message)) continue;
    const RefPtr<ChatSession> room = store_.chat_sessions.FindById(address.id);
    const RefPtr<Chat> chat = room ? room->FindChat(id) : nullptr;
    if (chat) store_.RelayChat(room->id, *chat);  // the others may not have it
    OnSent(*message, {1, id});
    SendNext(address);
  }
}

// --- The state document ---

void Outbox::WriteNode(DocNode& node) const {
  for (const RefPtr<OutgoingMessage>& message : messages_) {
    DocNode& child = node.AddChild(kMessage);
    child.WriteField("kind", message->address.kind);
    child.WriteField("channel_id", message->address.channel_id);
    child.WriteField("id", message->address.id);
    child.WriteField("call_key", message->key_);
    child.WriteField("failure", message->failure_.state);
    // Stands for the root, which can't be written as a pointer. If the root is delivered and two
    // parts are left, the first is written as not following and becomes the root of the second
    // when read. This relies on the parts of a whole being next to each other, as Send puts them.
    child.WriteField("follows", !IsFirstOfWhole(*message));
    child.WriteField("removes", message->removes);
    child.WriteField("picture_file", message->picture_file);
    child.WriteField("file", message->file);
    // ReadNode splits at the same space, so no entry may contain one.
    child.WriteField("tagged_users", JoinText(message->tagged_users, ' '));
    const auto write = [&](std::string_view name, ContentData& content) {
      VisitRecord(message->address.kind, content,
                  [&](const auto& record) { record.WriteNode(child.AddChild(name)); });
    };
    write("record", *message->record);
    if (message->opened) write("opened", *message->opened);
  }
}

void Outbox::ReadNode(const DocNode& node) {
  Clear();
  RefPtr<OutgoingMessage> root;
  for (const DocNode& child : node.children()) {
    if (child.name() != kMessage) continue;  // older programs kept cancelled ones, too
    OutboxAddress address;
    child.ReadField("kind", address.kind);
    child.ReadField("channel_id", address.channel_id);
    child.ReadField("id", address.id);
    const auto read = [&](const char* name) {
      const DocNode* const saved = child.Find(name);
      // MakeRecord picks the type by the kind, so the address must be read before any record.
      const RefPtr<ContentData> content = saved ? address.MakeRecord() : nullptr;
      if (content) VisitRecord(address.kind, *content, [&](auto& r) { r.ReadNode(*saved); });
      return content;
    };
    OutboxEntry entry{.record = read("record"), .opened = read("opened")};
    if (!entry.record) continue;
    std::string tagged_users;
    bool follows = false;
    child.ReadField("picture_file", entry.picture_file);
    child.ReadField("file", entry.file);
    child.ReadField("tagged_users", tagged_users);
    child.ReadField("follows", follows);
    child.ReadField("removes", entry.removes);
    entry.tagged_users = SplitText(tagged_users, ' ');

    const auto message =
        MakeRef<OutgoingMessage>(address, std::move(entry), follows ? root : nullptr);
    // Replaces the key from the constructor, so that a message which arrived during the last run
    // can still be recognised.
    child.ReadField("call_key", message->key_);
    child.ReadField("failure", message->failure_.state);
    // No call survives the end of a run, so every message comes back as failed. The saved failure
    // lets SendUnanswered tell refusals from calls without an answer.
    message->state_ = State::kFailed;
    messages_.push_back(message);
    if (!follows) root = message;
  }
  // Last, because a copy counts as unused unless a message in the finished list names it.
  DeleteUnusedCopies(messages_);
}

}  // namespace quorli
