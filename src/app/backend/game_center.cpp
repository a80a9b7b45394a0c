/*
 * Sets up the program's store with its outbox and its line to the chat server, and keeps it within
 * reach through GetGameCenter(). The rest are helpers that the calls share: they keep the handle
 * of a submission, merge a room from an answer into the store, look up the user's own entry, and
 * build or recognize addresses of the server. Most addresses pass through host_.connection, which
 * may rewrite them, so the order of rewriting and appending matters.
 */
#include "app/backend/game_center.h"

#include <utility>

#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "kit/base/clock.h"
#include "messenger/buddy_chat_client.h"
#include "platform/service.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

GameCenter* game_center = nullptr;

}  // namespace

GameCenter* GetGameCenter() { return game_center; }

// The base class has taken over `host` by the time the messenger is made, so the certificate path
// is read from host_. GetGameCenter() still returns null while the outbox is being built.
GameCenter::GameCenter(Host host)
    : ApiClient(std::move(host)),
      outbox_(std::make_unique<Outbox>(*this)),
      messenger_(std::make_unique<CBuddyChatCommunicator>(host_.ca_file)) {
  game_center = this;
  paused_at_ = static_cast<uint32_t>(ClockMilliseconds());
  messenger_->on_ready = [this] { ConnectMessenger(); };
  messenger_->on_login = [this] {
    // Relays may have been lost both ways while the line was down: ours go out again, then what
    // others may have changed is fetched.
    RelayAgain();
    RefreshRelayed();
  };
}

GameCenter::~GameCenter() { game_center = nullptr; }

// Doesn't check for a submission under way: a new handle replaces the old one in submission_, so
// ask IsSubmitting() first.
CallHandle GameCenter::Submit(const ApiCall& call, const ApiParams& params, AnswerHandler apply) {
  const CallHandle handle = Ask(call, params, std::move(apply));
  submission_ = handle;
  return handle;
}

RefPtr<ChatSession> GameCenter::TakeSession(const DocNode& node) {
  const auto session = MakeRef<ChatSession>();
  session->ReadNode(node);
  // The answer is read into a fresh session to learn its id. A known room keeps its object, and
  // takes only the unread count from the answer.
  RefPtr<ChatSession> known = chat_sessions.FindById(session->id);
  if (!known) {
    chat_sessions.Add(session);
    chat_sessions.MarkChanged();
    known = session;
  }
  JoinRoom(*known);
  known->TakeUnreadCount(*session);
  return known;
}

void GameCenter::JoinRoom(const ChatSession& session) { messenger_->JoinSession(session.id); }

RefPtr<UserDataLite> GameCenter::UpdateOwnEntry() {
  RefPtr<UserDataLite> entry = GetUserLite(GetUid(), "");
  entry->CopyFrom(user);
  return entry;
}

RefPtr<UserDataLite> GameCenter::GetOwnEntry(const std::string& channel_id) {
  RefPtr<UserDataLite> entry = GetUserLite(GetUid(), channel_id);
  return entry->name.empty() ? UpdateOwnEntry() : entry;  // nothing of theirs has come from there
}

void GameCenter::PurgeOrphanPosts() {
  const size_t count =
      posts.RemoveIf([this](const Post& post) { return !channels.FindById(post.channel_id); });
  if (count > 0) PostServiceEvent(UIEventId::kPostListChanged, 1);
}

// Not a call: the pictures lie elsewhere, and anybody may see them.
RefPtr<HTTPRequest> GameCenter::RequestStockChart(const std::string& chart_path,
                                                  const std::string& file_path, bool busy) {
  if (chart_path.empty()) return nullptr;
  const auto request =
      MakeRef<HTTPRequest>(host_.stock_chart_url + chart_path, HTTPRequest::Method::kGet);
  request->output_path = file_path;
  // The event is posted without a look at the answer, so whoever gets it has to check the request
  // that comes along.
  Send(request, busy,
       [](Answer& answer) { PostServiceEvent(UIEventId::kStockChartAnswered, 0, answer.request); });
  return request;
}

std::string GameCenter::GetServerAddress() const {
  std::string url = GetApiBaseUrl();
  host_.connection.RewriteUrl(&url);
  return url.substr(0, url.find('/', url.find("://") + 3));
}

bool GameCenter::IsApiServerUrl(std::string_view address) const {
  const std::string host = SplitWebAddress(address).host;
  // The host counts both as rewritten and as configured, since addresses of either form may turn
  // up.
  return !host.empty() && (host == SplitWebAddress(GetServerAddress()).host ||
                           host == SplitWebAddress(GetApiBaseUrl()).host);
}

std::string GameCenter::GetPageUrl(std::string_view name) const {
  std::string url = GetApiBaseUrl() + "resources/";
  host_.connection.RewriteUrl(&url);
  return url.append(name);
}

std::string GameCenter::GetPaymentUrl(const DocNode& answer) const {
  std::string url;
  answer.ReadField("url", url);
  host_.connection.RewriteUrl(&url);
  return url;
}

std::string GameCenter::GetChannelShareUrl(const std::string& id) const {
  std::string url = BuildApiUrl("channelInfo");
  host_.connection.RewriteUrl(&url);
  return url + "?id=" + id;
}

std::string GameCenter::ParseChannelShareUrl(std::string_view text) const {
  // The share address of an empty id is just what stands before any id, so this has to change
  // together with GetChannelShareUrl(). Text may surround the address; the id ends at the first
  // character that ids in addresses can't have.
  const std::string start = GetChannelShareUrl("");
  const size_t found = text.find(start);
  if (found == std::string_view::npos) return "";
  text.remove_prefix(found + start.size());
  return std::string(text.substr(0, text.find_first_not_of(kUrlIdCharacters)));
}

}  // namespace quorli
