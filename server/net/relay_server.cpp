/*
 * Relays chat messages between clients over TCP, with one thread that waits in epoll and owns all
 * connections. Bytes received are cut into frames, joined into messages and handled by command;
 * answers and relayed messages are only appended to the "waiting" text of a connection, and
 * SendWaiting sends them at the end of the round. Other threads touch none of this: they Post
 * work, which the loop runs. A connection that fails is just marked dead, and CloseDeadConnections
 * alone removes it, so the pointers in logins_ and viewers_ stay valid until then.
 */
#include "server/net/relay_server.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <stdexcept>

#include "kit/base/debug_log.h"
#include "server/areas/areas.h"
#include "server/sessions.h"

namespace quorli {
namespace {

// A frame is a marker, the length of what follows, and that. Length 0 is a piece of fixed size: the
// message goes on in the next frame.
constexpr std::string_view kMarker = "\xCD\xAB";
// Two bytes of marker and two of length, the low one first.
constexpr size_t kHeaderSize = 4;
constexpr size_t kPieceSize = 8188;
constexpr size_t kMaxFrame = 65535;
constexpr size_t kMaxMessage = 1 << 20;
constexpr size_t kMaxWaiting = 8 << 20;  // for a client that doesn't read

enum class Command : char { kLogin = 0, kLogout = 1, kJoin = 2, kMessage = 3 };

// A message of 70000 bytes becomes a piece of 8188 with length 0, then a frame with the other
// 61812, whose length bytes are 74 F1. The message must not be empty, because its length 0 would
// announce a piece; here each begins with a command byte.
std::string Frame(std::string_view message) {
  std::string frames;
  const auto append = [&](size_t length, size_t size) {
    frames.append(kMarker);
    frames += static_cast<char>(length & 0xFF);
    frames += static_cast<char>(length >> 8);
    frames.append(message.substr(0, size));
    message.remove_prefix(size);
  };
  while (message.size() > kMaxFrame) append(0, kPieceSize);
  append(message.size(), message.size());
  return frames;
}

// The low byte goes first: 258 is written as 02 01 00 00.
void AppendNumber(int32_t number, std::string* out) {
  for (int shift = 0; shift < 32; shift += 8) *out += static_cast<char>(number >> shift);
}

// The text ends at its first zero byte, since that ends the field for the reader and whatever came
// after would be taken for the next fields.
void AppendText(std::string_view text, std::string* out) {
  out->append(text.substr(0, text.find('\0')));
  *out += '\0';
}

// A query that fails costs what needed it, not the thread that serves everybody.
void Try(const std::function<void()>& work) {
  // Only database errors stop here. BadMessage passes through to HandleMessages, and what the work
  // did before it failed remains done.
  try {
    work();
  } catch (const DatabaseError& error) {
    DebugLog("Chat server: %s", error.what());
  }
}

// Takes values off a message; throws when it is too short for them.
struct BadMessage {};

uint8_t TakeByte(std::string_view* message) {
  if (message->empty()) throw BadMessage();
  const uint8_t byte = message->front();
  message->remove_prefix(1);
  return byte;
}

int32_t TakeNumber(std::string_view* message) {
  uint32_t number = 0;
  // The bytes are joined unsigned, so that the highest one can be shifted into the sign bit.
  for (int shift = 0; shift < 32; shift += 8) number |= uint32_t{TakeByte(message)} << shift;
  return static_cast<int32_t>(number);
}

std::string TakeText(std::string_view* message) {
  const size_t end = message->find('\0');
  if (end == std::string_view::npos) throw BadMessage();
  const std::string text(message->substr(0, end));
  message->remove_prefix(end + 1);
  return text;
}

}  // namespace

// Lives behind a unique_ptr in connections_, because logins_ and viewers_ hold plain pointers to
// it. LogOut must take it out of both before it is destroyed.
struct RelayServer::Connection {
  int socket = -1;
  std::string received;  // not yet parsed
  std::string message;   // the pieces of one that is still coming
  std::string waiting;   // to be sent
  // What epoll was last told, beginning with what Accept registers; Watch compares with it to save
  // system calls.
  uint32_t watched = EPOLLIN;
  // Once set, it stays set, and no more messages are handled or sent.
  bool is_dead = false;

  int login_id = 0;  // 0 while nobody is logged in
  std::string uid;
  std::string token;
  std::map<std::string, std::string> watching;  // rooms, and their schedules
};

RelayServer::RelayServer(const std::string& database_path, int port) : database_(database_path) {
  MakeViews(database_);
  listener_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  const int on = 1;
  setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(static_cast<uint16_t>(port));
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  // When the port is taken, port 0 lets the system choose a free one, and getsockname below finds
  // out which. The loopback address admits clients of this machine only.
  if (bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0) {
    address.sin_port = 0;
    bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
  }
  if (listen(listener_, 512) != 0 ||
      getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
    // The reason is read before close, which may change errno. The destructor doesn't run after a
    // throw from here, so the listener is closed by hand.
    const std::string reason = std::strerror(errno);
    close(listener_);
    throw std::runtime_error("Can't listen for chats: " + reason);
  }
  port_ = ntohs(address.sin_port);

  poll_ = epoll_create1(EPOLL_CLOEXEC);
  wake_ = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
  for (const int descriptor : {listener_, wake_}) {
    epoll_event event{.events = EPOLLIN, .data = {.fd = descriptor}};
    epoll_ctl(poll_, EPOLL_CTL_ADD, descriptor, &event);
  }
  // Starts last, since Run needs the descriptors above; from then on the methods here use
  // database_ in this thread only.
  thread_ = std::thread([this] { Run(); });
}

RelayServer::~RelayServer() {
  // The flag is set by the loop's own thread and so needs no lock. Work posted earlier still runs
  // first. The descriptors are closed after the join, as the loop uses them until its end.
  Post([this] { is_ending_ = true; });
  thread_.join();
  for (const auto& [socket, connection] : connections_) close(socket);
  for (const int descriptor : {listener_, wake_, poll_}) close(descriptor);
}

void RelayServer::SendToUser(const std::string& uid, RelayType type, const std::string& known_to) {
  // The work runs later in another thread, so it takes copies of the arguments. The fields after
  // the login id are the same as in Deliver, here without a sender.
  Post([=, this] {
    const auto found = logins_.find(uid);
    if (found == logins_.end()) return;
    for (Connection* connection : found->second) {
      if (connection->token == known_to) continue;
      std::string message(1, static_cast<char>(Command::kMessage));
      AppendNumber(connection->login_id, &message);
      message += static_cast<char>(type);
      AppendNumber(0, &message);
      AppendText("", &message);
      AppendText("<notification></notification>", &message);
      AppendNumber(0, &message);
      AppendNumber(0, &message);
      connection->waiting += Frame(message);
    }
  });
}

void RelayServer::SendToRoom(const std::string& room, const std::string& uid, RelayType type,
                             const std::string& body) {
  // Composing waits for the loop's thread too, because it reads database_. Without a sending
  // connection, the speaker's own clients get the message as well.
  Post([this, room, uid, type, body] {
    if (const auto composed = ComposeRelay(database_, type, room, uid, body)) {
      Deliver(room, uid, nullptr, type, *composed);
    }
  });
}

void RelayServer::SendToRoom(const std::string& room, const std::string& uid, RelayType type,
                             const RelayBody& body) {
  Post([=, this] { Deliver(room, uid, nullptr, type, body); });
}

void RelayServer::CheckLogins() {
  Post([this] {
    for (const auto& [socket, connection] : connections_) {
      if (connection->login_id && !FindSession(database_, connection->uid, connection->token)) {
        // Only marked here: closing would change connections_ during the iteration.
        // CloseDeadConnections follows in the same round. Connections without a login stay.
        connection->is_dead = true;
      }
    }
  });
}

// May be called from any thread, also from posted work. The work is queued before the wake-up, or
// else the loop could wake, find nothing and sleep again.
void RelayServer::Post(std::function<void()> work) {
  {
    const std::lock_guard lock(mutex_);
    posted_.push_back(std::move(work));
  }
  const uint64_t one = 1;
  if (write(wake_, &one, sizeof one) < 0) DebugLog("The chat server can't be woken");
}

void RelayServer::RunPosted() {
  // The counter is emptied before the queue is taken. Work posted in between is either in this
  // swap or leaves the counter above 0, which wakes the loop again.
  uint64_t count = 0;
  while (read(wake_, &count, sizeof count) > 0) continue;
  std::vector<std::function<void()>> posted;
  {
    const std::lock_guard lock(mutex_);
    // The swap lets the work run without the lock, so it can call Post itself.
    posted.swap(posted_);
  }
  for (const auto& work : posted) Try(work);
}

void RelayServer::Run() {
  while (!is_ending_) {
    epoll_event events[256];
    // An interrupted wait returns -1; then no event is handled, and the round goes on.
    const int count = epoll_wait(poll_, events, std::size(events), -1);
    for (int i = 0; i < count; ++i) {
      const int descriptor = events[i].data.fd;
      if (descriptor == wake_) {
        RunPosted();
      } else if (descriptor == listener_) {
        Accept();
      } else if (const auto found = connections_.find(descriptor); found != connections_.end()) {
        // No connection is closed while the events are gone through, so a descriptor can't
        // meanwhile belong to a new client.
        Serve(*found->second, events[i].events);
      }
    }
    // It tells the others who has gone. Those that are left follow in the next round.
    Try([this] { CloseDeadConnections(); });
    SendWaiting();
  }
}

void RelayServer::Accept() {
  while (true) {
    // Takes all clients that are queued, until none is left and the call fails.
    const int client = accept4(listener_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (client < 0) return;
    const int on = 1;
    setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    epoll_event event{.events = EPOLLIN, .data = {.fd = client}};
    epoll_ctl(poll_, EPOLL_CTL_ADD, client, &event);
    auto connection = std::make_unique<Connection>();
    connection->socket = client;
    connections_.emplace(client, std::move(connection));
  }
}

void RelayServer::Serve(Connection& connection, uint32_t events) {
  // A hang-up or an error shows in recv, which marks the connection dead. EPOLLOUT needs nothing
  // here, since SendWaiting comes at the end of each round.
  if (events & (EPOLLIN | EPOLLHUP | EPOLLERR)) ReadFrom(connection);
  HandleMessages(connection);
}

void RelayServer::ReadFrom(Connection& connection) {
  char buffer[65536];
  // One read for each event, so a busy client doesn't keep the others waiting. epoll reports what
  // is left again in the next round.
  const ssize_t size = recv(connection.socket, buffer, sizeof buffer, 0);
  if (size > 0) {
    connection.received.append(buffer, size);
  } else if (size == 0 || (errno != EAGAIN && errno != EINTR)) {
    connection.is_dead = true;
  }
}

void RelayServer::HandleMessages(Connection& connection) {
  // A view into "received", which must not change before the loop ends; the parsed part is erased
  // in one go below.
  std::string_view rest = connection.received;
  while (!connection.is_dead && rest.size() >= kHeaderSize) {
    const size_t length = uint8_t(rest[2]) | size_t{uint8_t(rest[3])} << 8;
    const size_t size = length > 0 ? length : kPieceSize;
    // Checked as soon as the header is there, so a message over 1 MiB is refused before the bytes
    // of its last frame are collected.
    if (!rest.starts_with(kMarker) || connection.message.size() + size > kMaxMessage) {
      connection.is_dead = true;
      break;
    }
    if (rest.size() < kHeaderSize + size) break;
    connection.message.append(rest.substr(kHeaderSize, size));
    rest.remove_prefix(kHeaderSize + size);
    if (length == 0) continue;
    // Empties the pieces before handling, so a message that fails leaves nothing behind for the
    // next one.
    const std::string message = std::exchange(connection.message, {});
    try {
      Try([&] { Handle(connection, message); });
    } catch (const BadMessage&) {
      // It says nothing to anybody.
    }
  }
  connection.received.erase(0, connection.received.size() - rest.size());
}

void RelayServer::Handle(Connection& connection, std::string_view message) {
  const auto command = static_cast<Command>(TakeByte(&message));
  if (command == Command::kLogin) return LogIn(connection, message);
  // Every command but a login repeats the login id. One sent under an earlier login of this
  // connection is dropped, as each login gets a new number.
  if (TakeNumber(&message) != connection.login_id || !connection.login_id) throw BadMessage();
  switch (command) {
    case Command::kLogout:
      return LogOut(connection);
    case Command::kJoin:
      return Join(connection, message);
    case Command::kMessage:
      return RelayMessage(connection, message);
    default:
      throw BadMessage();
  }
}

void RelayServer::LogIn(Connection& connection, std::string_view message) {
  TakeNumber(&message);  // the client's build
  const std::string uid = TakeText(&message);
  const std::string token = TakeText(&message);
  // Must come before uid is overwritten, because LogOut finds the entry in logins_ by it. The old
  // login ends even when the new one is refused, and the reply then carries 0.
  LogOut(connection);
  const auto session = FindSession(database_, uid, token);
  if (session && session->is_confirmed) {
    connection.login_id = ++last_login_;
    connection.uid = uid;
    connection.token = token;
    logins_[uid].insert(&connection);
  }
  std::string reply(1, static_cast<char>(Command::kLogin));
  AppendNumber(connection.login_id, &reply);
  connection.waiting += Frame(reply);
}

void RelayServer::LogOut(Connection& connection) {
  if (!connection.login_id) return;
  while (!connection.watching.empty()) {
    // Copies, not references: CountViewer erases this entry and needs both texts afterwards. It
    // does so before its queries, so when one fails, a later call goes on with the next room.
    const auto [room, schedule] = *connection.watching.begin();
    CountViewer(connection, room, schedule, /*is_watching=*/false);
  }
  const auto found = logins_.find(connection.uid);
  found->second.erase(&connection);
  if (found->second.empty()) logins_.erase(found);
  // Cleared last, so that a logout broken off by a failed query can be taken up again.
  connection.login_id = 0;
}

void RelayServer::Join(Connection& connection, std::string_view message) {
  const std::string room = TakeText(&message);
  // Nothing is remembered about joining: the client only learns whether it is a member, and
  // Deliver asks for the members anew each time.
  const bool may_join = database_
                            .Find("SELECT 1 FROM room_member WHERE room_id = :room AND uid = :uid",
                                  {{"room", room}, {"uid", connection.uid}})
                            .Next();
  std::string reply(1, static_cast<char>(Command::kJoin));
  AppendNumber(connection.login_id, &reply);
  AppendText(room, &reply);
  reply += static_cast<char>(may_join);
  connection.waiting += Frame(reply);
}

void RelayServer::RelayMessage(Connection& connection, std::string_view message) {
  const std::string room = TakeText(&message);
  const auto type = static_cast<RelayType>(TakeByte(&message));
  const std::string request = TakeText(&message);
  // What isn't allowed or can't be composed is dropped without an answer.
  if (!MayRelay(database_, type, room, connection.uid)) return;
  const auto body = ComposeRelay(database_, type, room, connection.uid, request);
  if (!body) return;
  if (type == RelayType::kWatching || type == RelayType::kStoppedWatching) {
    // For these two types the composed text is the schedule.
    CountViewer(connection, room, body->text, type == RelayType::kWatching);
  } else {
    Deliver(room, connection.uid, &connection, type, *body);
  }
}

void RelayServer::CountViewer(Connection& viewer, const std::string& room,
                              const std::string& schedule, bool is_watching) {
  // Counts connections, not people: one user on two devices is two viewers, while a repeated
  // message from one device changes nothing.
  std::set<Connection*>& viewers = viewers_[room];
  if (is_watching) {
    viewers.insert(&viewer);
    viewer.watching.emplace(room, schedule);
  } else {
    viewers.erase(&viewer);
    viewer.watching.erase(room);
  }
  // Taken before the erase, which destroys the set that "viewers" refers to.
  const int count = static_cast<int>(viewers.size());
  if (count == 0) viewers_.erase(room);
  // The viewer wants to know the number too.
  Deliver(room, viewer.uid, nullptr,
          is_watching ? RelayType::kWatching : RelayType::kStoppedWatching, {schedule}, count);
}

void RelayServer::Deliver(const std::string& room, const std::string& uid, const Connection* from,
                          RelayType type, const RelayBody& body, int viewers) {
  const auto encode = [&](const std::string& text) {
    std::string bytes(1, static_cast<char>(type));
    AppendNumber(from ? from->login_id : 0, &bytes);
    AppendText(uid, &bytes);
    AppendText(text, &bytes);
    AppendNumber(0, &bytes);
    AppendNumber(viewers, &bytes);
    return bytes;
  };
  // Both forms are encoded once; only the login id in front differs between receivers. If the body
  // names a schedule, its attendees get the full text and the others the reduced one.
  const std::string full = encode(body.text), reduced = encode(body.reduced_text);
  const auto gets_all = [&](const std::string& member) {
    return body.schedule.empty() ||
           database_
               .Find("SELECT 1 FROM attendee WHERE schedule_id = :schedule AND uid = :uid",
                     {{"schedule", body.schedule}, {"uid", member}})
               .Next();
  };

  // Leaves out members who have blocked the speaker and, for kRead, also those whom the reader has
  // blocked. For types about chats, a member needs may_read.
  std::vector<std::string> members = database_.FindTexts(
      "SELECT uid FROM room_member WHERE room_id = :room AND (may_read OR NOT @only_readers) "
      "AND uid NOT IN (SELECT uid FROM block WHERE target_uid = :speaker) "
      "AND uid NOT IN (SELECT target_uid FROM block WHERE uid = :reader)",
      {{"room", room},
       {"only_readers", IsAboutChats(type) ? "1" : "0"},
       {"speaker", body.speaker},
       {"reader", type == RelayType::kRead ? uid : ""}});
  // A message for one user replaces the whole list, so neither membership nor blocks count for it.
  if (!body.target_uid.empty()) members = {body.target_uid};
  for (const std::string& member : members) {
    // Looking for a login first spares the attendee query for members who aren't connected.
    const auto login = logins_.find(member);
    if (login == logins_.end()) continue;
    const std::string& relay = gets_all(member) ? full : reduced;
    for (Connection* connection : login->second) {
      if (connection == from || connection->token == body.known_to) continue;
      // A client with more than 8 MiB unsent isn't reading; it is given up instead of filling the
      // memory.
      connection->is_dead |= connection->waiting.size() > kMaxWaiting;
      if (connection->is_dead) continue;
      std::string message(1, static_cast<char>(Command::kMessage));
      AppendNumber(connection->login_id, &message);
      connection->waiting += Frame(message + relay);
    }
  }
}

// Updates the epoll events that the connection waits for.
void RelayServer::Watch(Connection& connection) {
  // EPOLLOUT is asked for only while something waits, as a socket that can be written to would
  // otherwise wake the loop without end.
  const uint32_t wanted = EPOLLIN | (connection.waiting.empty() ? 0u : EPOLLOUT);
  if (wanted == connection.watched) return;
  connection.watched = wanted;
  epoll_event event{.events = wanted, .data = {.fd = connection.socket}};
  epoll_ctl(poll_, EPOLL_CTL_MOD, connection.socket, &event);
}

void RelayServer::SendWaiting() {
  for (const auto& [socket, connection] : connections_) {
    std::string& waiting = connection->waiting;
    if (waiting.empty() || connection->is_dead) continue;
    // May take just a part; the rest stays and goes on when epoll reports room. MSG_NOSIGNAL turns
    // a broken connection into an error instead of a signal that ends the process.
    const ssize_t sent = send(socket, waiting.data(), waiting.size(), MSG_NOSIGNAL);
    if (sent > 0) {
      waiting.erase(0, sent);
      if (waiting.empty()) waiting.shrink_to_fit();
    } else if (errno != EAGAIN && errno != EINTR) {
      connection->is_dead = true;
    }
    if (waiting.size() > kMaxWaiting) connection->is_dead = true;
    Watch(*connection);
  }
}

void RelayServer::CloseDeadConnections() {
  for (auto next = connections_.begin(); next != connections_.end();) {
    Connection& connection = *next->second;
    if (!connection.is_dead) {
      ++next;
      continue;
    }
    // Removes the pointers to the connection before it is destroyed, and tells the rooms it
    // watched. That may mark others dead, even some already passed here.
    LogOut(connection);
    close(connection.socket);
    next = connections_.erase(next);
  }
}

}  // namespace quorli
