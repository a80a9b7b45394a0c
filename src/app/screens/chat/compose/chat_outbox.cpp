/*
 * Keeps one queue of outgoing messages for all rooms and lets one message of a room be under way
 * at a time. Send appends a message with its parts, SendNext picks the next that can start, and
 * Start uploads its files first and then sends it. OnEvent takes the results, which are matched to
 * a message by the address of its upload or request. Deliver then removes it, or Fail keeps it for
 * Retry or Cancel; both let the room's queue go on. A message whose answer never came is first
 * looked for in the room before it is sent again.
 */
#include "app/screens/chat/compose/chat_outbox.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <system_error>
#include <utility>

#include "app/backend/game_center.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

// Said by the user, now.
RefPtr<Chat> MakeChat(const Channel& channel, ContentType type, const std::string& text) {
  GameCenter& store = *GetGameCenter();
  const auto chat = MakeRef<Chat>(channel.id);
  chat->type = type;
  chat->text = text;
  chat->create_time = LocalTimeNow();
  chat->sender = store.GetUserLite(store.GetUid(), channel.id);
  return chat;
}

RefPtr<Chat> MakeChat(const Channel& channel, const ChatMessageDraft& draft) {
  const RefPtr<Chat> chat = MakeChat(channel, draft.kind, draft.text);
  chat->duration = draft.value;
  chat->image_path = draft.content;
  if (draft.kind == ContentType::kFile) {
    // With an error code as argument the call returns instead of throwing when the file can't be
    // read.
    std::error_code error;
    chat->size = static_cast<int32_t>(std::filesystem::file_size(draft.file_path, error));
  }
  // The name in brackets replaces the draft's text, so a sticker called "wave" is sent as
  // "[wave]". Its own picture replaces the draft's content in the same way.
  if (draft.emoji) {
    chat->text = "[" + draft.emoji->name + "]";
    chat->image_path = draft.emoji->image_path;
    GetGameCenter()->addRecentId(draft.emoji->id());
  }
  // The picture is still a file of the user's.
  if (!draft.file_path.empty()) chat->bitmap = BitmapCache::Get().Find(draft.content);
  return chat;
}

// Sender and time are new, while the file addresses are those of the original. No file path is set
// for such a message, so it is sent without an upload.
RefPtr<Chat> MakeChat(const Channel& channel, const Chat& original) {
  const RefPtr<Chat> chat = MakeChat(channel, original.type, original.text);
  chat->image_path = original.image_path;
  chat->content = original.content;
  chat->size = original.size;
  chat->duration = original.duration;
  return chat;
}

// The first web address in a markup text that MarkupLinks has made.
std::string FindWebLink(const std::string& markup) {
  constexpr std::string_view kStart = "<a href=\"";
  // With "http" in the search, links of other kinds are passed over. The address begins 9
  // characters after the match, behind the opening quote mark, and ends before the next one.
  const size_t start = markup.find(std::string(kStart) + "http");
  if (start == std::string::npos) return "";
  const std::string_view rest = std::string_view(markup).substr(start + kStart.size());
  return std::string(rest.substr(0, rest.find('"')));
}

// The room itself hasn't changed, so none is named.
void TellScreens() { GetUIManager()->PostEvent(UIEventId::kChatListChanged, 1); }

// Whether the room may have chats that this client doesn't know yet.
bool HasGap(const ChatSession& session) {
  const RefPtr<Chat> last = session.chat_list.At(session.chat_list.size() - 1);
  return last && session.GetChatIdBeforeGap() != last->id;
}

}  // namespace

// Members are initialised in the order of the header, so this->channel is ready when the chat is
// made. The parameter of the same name has been moved from by then.
OutgoingChat::OutgoingChat(RefPtr<Channel> channel, RefPtr<ChatSession> session,
                           const ChatMessageDraft& draft, RefPtr<Chat> answered)
    : channel(std::move(channel)),
      session(std::move(session)),
      chat(MakeChat(*this->channel, draft)),
      file_path_(draft.file_path),
      tagged_users_(draft.tagged_users) {
  // Who is answered gets tagged if the draft tags nobody. The next line moves the answered chat
  // away, so it must be read here.
  if (answered && tagged_users_.empty()) tagged_users_.push_back(answered->sender->uid);
  chat->reply_chat = std::move(answered);
}

// The parameter root is read for channel and session before it is moved into the member. This
// depends on the header declaring root after them.
OutgoingChat::OutgoingChat(RefPtr<OutgoingChat> root, const ChatMessageDraft& part)
    : channel(root->channel),
      session(root->session),
      chat(MakeChat(*channel, part)),
      root(std::move(root)),
      file_path_(part.file_path) {}

OutgoingChat::OutgoingChat(RefPtr<Channel> channel, RefPtr<ChatSession> session,
                           const Chat& original)
    : channel(std::move(channel)),
      session(std::move(session)),
      chat(MakeChat(*this->channel, original)) {}

// A message that still waits for its turn gives 100 as well.
int OutgoingChat::GetUploadProgress() const {
  return state_ == State::kUploading && upload_ ? upload_->progress : 100;
}

// With the addresses that its files have got.
Chat OutgoingChat::MakeMessage() const {
  // The addresses go into a copy: the chat itself keeps the local path of its picture, from which
  // Start uploads again after a failure.
  Chat message(*chat);
  if (!upload_) return message;
  message.image_path = upload_->image_url;
  message.content = upload_->content_url;
  return message;
}

RefPtr<Chat> OutgoingChat::FindDelivered() const {
  for (const RefPtr<Chat>& stored : session->chat_list) {
    // Ids are compared as text, so later chats must have greater ids. If the room was empty at the
    // time of sending, the id is "" and every stored chat with an id is newer.
    const bool is_newer = stored->id > last_chat_id_;
    const bool is_same = stored->type == chat->type && stored->text == chat->text &&
                         stored->sender->uid == chat->sender->uid;
    if (is_newer && is_same && !stored->is_local) return stored;
  }
  return nullptr;
}

// --- What the user does ---

ChatOutbox& ChatOutbox::Get() {
  static ChatOutbox outbox;
  return outbox;
}

void ChatOutbox::Send(RefPtr<OutgoingChat> chat, const std::vector<ChatMessageDraft>& parts) {
  const RefPtr<ChatSession> session = chat->session;
  chats_.push_back(chat);
  // The parts stand behind their root and are passed over until Deliver gives them its id. If the
  // root fails, they stay, but later messages of the room go on.
  for (const ChatMessageDraft& part : parts) chats_.push_back(MakeRef<OutgoingChat>(chat, part));
  SendNext(session);
  TellScreens();
}

// The room's news show whether one in doubt has arrived after all.
void ChatOutbox::Retry(OutgoingChat& chat) {
  if (!chat.HasFailed()) return;
  // One that isn't in doubt starts again from here, when SendNext reaches it. Files that have been
  // uploaded already aren't uploaded again.
  chat.state_ = OutgoingChat::State::kWaiting;
  if (chat.is_in_doubt_) {
    // Without an id to start from, a number of chats is asked for instead.
    const int32_t count = chat.last_chat_id_.empty() ? 50 : 0;
    const ChatQuery news{.page = {.max_count = count, .first_id = chat.last_chat_id_}};
    const bool is_asked = GetGameCenter()->getChatList(*chat.session, news);
    // While it is being checked it counts as under way, so the rest of the room waits until
    // OnChatsChanged has decided.
    chat.state_ = is_asked ? OutgoingChat::State::kChecking : OutgoingChat::State::kFailed;
  }
  SendNext(chat.session);
  TellScreens();
}

void ChatOutbox::Cancel(const OutgoingChat& chat) {
  // Remove may drop the last reference to the chat. The session is therefore kept first, and
  // afterwards only the address of the chat is used.
  const RefPtr<ChatSession> session = chat.session;
  Remove(chat);
  // Parts without the id of their root could never start, so they go with it.
  std::erase_if(chats_, [&](const auto& other) {
    return other->root.get() == &chat && other->IsWaitingForRoot();
  });
  SendNext(session);
  TellScreens();
}

// The result is a list of its own, so OnChatsChanged can walk through it while Deliver takes
// messages out of chats_.
std::vector<RefPtr<OutgoingChat>> ChatOutbox::GetChats(const ChatSession& session) const {
  std::vector<RefPtr<OutgoingChat>> chats;
  std::ranges::copy_if(chats_, std::back_inserter(chats),
                       [&](const auto& chat) { return chat->session == &session; });
  return chats;
}

// --- On the way ---

void ChatOutbox::SendNext(const RefPtr<ChatSession>& session) {
  for (const RefPtr<OutgoingChat>& chat : GetChats(*session)) {
    // If A has failed and B and C wait, A is skipped, B starts and C stays. If B fails at once in
    // Start, the loop goes on to C.
    const bool may_start = !chat->IsUnderWay() && !chat->HasFailed() && !chat->IsWaitingForRoot();
    if (may_start) Start(*chat);
    if (chat->IsUnderWay()) return;
  }
}

void ChatOutbox::Start(OutgoingChat& chat) {
  GameCenter& store = *GetGameCenter();
  // A message with a file comes here twice: SendNext starts the upload, and OnUploaded calls again
  // when it is done. The second time nothing needs uploading, and it is sent.
  if (chat.NeedsUpload()) {
    chat.state_ = OutgoingChat::State::kUploading;
    chat.upload_ = store.uploadFiles(chat.chat->image_path, chat.file_path_, /*is_temporary=*/true,
                                     /*busy=*/false);
    if (!chat.upload_) chat.state_ = OutgoingChat::State::kFailed;
    return;
  }
  // Remembered before sending, so that FindDelivered looks only at chats that came later.
  const RefPtr<Chat> last = chat.session->chat_list.At(chat.session->chat_list.size() - 1);
  chat.last_chat_id_ = last ? last->id : "";
  chat.state_ = OutgoingChat::State::kSending;
  const CallHandle call = store.sendChat(chat.channel.get(), chat.session.get(), chat.MakeMessage(),
                                         chat.tagged_users_);
  if (!call) chat.state_ = OutgoingChat::State::kFailed;
  // The callback holds a reference, so the message lives until the reply even if it is cancelled.
  // OnAnswered finds the message by the request stored here.
  call.Then([sent = RefPtr(&chat)](const Reply& reply) {
    if (const auto* request = reply.Data<RefPtr<HTTPRequest>>()) sent->request_ = *request;
  });
}

void ChatOutbox::OnEvent(const UIEvent& event) {
  if (event.id == UIEventId::kUploadFinished) {
    if (const auto* const upload = event.Data<RefPtr<UploadState>>()) OnUploaded(**upload);
  } else if (event.id == UIEventId::kSendChatAnswered) {
    if (const auto* const request = event.Data<RefPtr<HTTPRequest>>()) {
      OnAnswered(**request, event.value);
    }
  } else if (event.id == UIEventId::kChatListChanged) {
    // TellScreens posts this event without a room, so it doesn't lead back into OnChatsChanged.
    if (const auto* const session = event.Data<RefPtr<ChatSession>>()) {
      OnChatsChanged(**session, event.value == 1);
    }
  }
}

void ChatOutbox::OnUploaded(const UploadState& upload) {
  const auto chat =
      std::ranges::find(chats_, &upload, [](const auto& c) { return c->upload_.get(); });
  // Several screens may pass on the same event. After the first time the state is another one, and
  // the repetition does nothing.
  if (chat == chats_.end() || (*chat)->state_ != OutgoingChat::State::kUploading) return;
  if (upload.failed) return Fail(**chat);
  Start(**chat);
}

void ChatOutbox::OnAnswered(const HTTPRequest& request, int64_t state) {
  const auto found =
      std::ranges::find(chats_, &request, [](const auto& c) { return c->request_.get(); });
  if (found == chats_.end() || (*found)->state_ != OutgoingChat::State::kSending) return;
  // Deliver takes the message out of chats_, which invalidates the iterator, so a reference is
  // held until the end.
  const RefPtr<OutgoingChat> chat = *found;
  if (state != 1) {
    // After 0 the message may have arrived, and Retry checks the room first. After any other
    // failure Retry sends it straight away.
    chat->is_in_doubt_ = state == 0;
    return Fail(*chat);
  }
  Deliver(*chat, request.user_text);
  // Below a link there may be a preview of what it leads to.
  const std::string link = FindWebLink(chat->chat->text);
  const RefPtr<Chat> stored = chat->session->chat_list.FindById(request.user_text);
  // Parts have a root id and get no preview.
  if (stored && stored->root_id.empty() && !link.empty()) {
    GetGameCenter()->sendOpenGraphChat(*chat->session, *stored, link);
  }
}

// The room has it, and its parts can follow.
void ChatOutbox::Deliver(const OutgoingChat& chat, const std::string& id) {
  const RefPtr<ChatSession> session = chat.session;
  // The picture needn't be fetched: it has come from here.
  const RefPtr<Chat> stored = session->chat_list.FindById(id);
  if (stored && !stored->bitmap) stored->bitmap = chat.chat->bitmap;
  // The id must be set before SendNext, which would still pass over the parts otherwise.
  for (const RefPtr<OutgoingChat>& part : chats_) {
    if (part->root.get() == &chat) part->chat->root_id = id;
  }
  Remove(chat);
  SendNext(session);
}

void ChatOutbox::OnChatsChanged(const ChatSession& session, bool is_news) {
  // While chats are missing from the list, not finding the message proves nothing. It stays as it
  // is until a later event.
  if (is_news && HasGap(session)) return;
  for (const RefPtr<OutgoingChat>& chat : GetChats(session)) {
    if (!chat->is_in_doubt_ || chat->state_ == OutgoingChat::State::kSending) continue;
    const bool was_checking = chat->state_ == OutgoingChat::State::kChecking;
    // A failed message in doubt is looked for too, so it can turn out delivered without a Retry.
    if (const RefPtr<Chat> delivered = chat->FindDelivered()) {
      Deliver(*chat, delivered->id);
    } else if (was_checking && is_news) {
      // The news are complete and don't have it, so it can be sent again without being said twice.
      chat->is_in_doubt_ = false;
      chat->state_ = OutgoingChat::State::kWaiting;
    } else if (was_checking) {
      // No news came. It stays in doubt, and another Retry asks again.
      chat->state_ = OutgoingChat::State::kFailed;
    }
    // The check had held up the room, so the queue goes on whatever came out.
    if (was_checking) SendNext(chat->session);
  }
}

void ChatOutbox::Fail(OutgoingChat& chat) {
  chat.state_ = OutgoingChat::State::kFailed;
  SendNext(chat.session);
  TellScreens();
}

void ChatOutbox::Remove(const OutgoingChat& chat) {
  std::erase_if(chats_, [&](const auto& other) { return other == &chat; });
}

}  // namespace quorli
