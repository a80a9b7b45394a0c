#include "tests/server/test_client.h"

#include <httplib.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "kit/base/clock.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"

namespace quorli {
namespace {

std::string EncodeUrl(const std::string& text) {
  std::string encoded;
  for (const unsigned char c : text) {
    char hex[4];
    std::snprintf(hex, sizeof hex, "%%%02X", c);
    encoded += hex;
  }
  return encoded;
}

std::string Number(int32_t number) {
  return {static_cast<char>(number), static_cast<char>(number >> 8),
          static_cast<char>(number >> 16), static_cast<char>(number >> 24)};
}

int32_t TakeNumber(std::string_view* text) {
  int32_t number = 0;
  for (int i = 0; i < 4; ++i) number |= uint8_t((*text)[i]) << 8 * i;
  text->remove_prefix(4);
  return number;
}

std::string TakeText(std::string_view* text) {
  const std::string taken(text->substr(0, text->find('\0')));
  text->remove_prefix(taken.size() + 1);
  return taken;
}

}  // namespace

TestClient TestClient::Register(const ServerProcess& server, const std::string& mail) {
  TestClient client(server);
  client.Post("newAccount", {{"auth_type", "1"}, {"aid", mail}, {"token", "secret123"}});
  client.SignIn(1, mail, "secret123");
  client.ConfirmPhone();
  client.Call("modifyUserData", {{"name", mail.substr(0, mail.find('@'))}, {"email", mail}});
  return client;
}

DocNode TestClient::Call(const std::string& name, const Fields& fields) const {
  Fields all{{"uid", uid}, {"otp", token}};
  all.insert(all.end(), fields.begin(), fields.end());
  std::string covered;
  for (const auto& [field, value] : all) covered += value;
  std::string checksum = Md5Hex(covered + key);
  std::ranges::transform(checksum, checksum.begin(), ::toupper);
  all.emplace_back("chsm", checksum);
  return Post(name, all);
}

DocNode TestClient::Post(const std::string& name, const Fields& fields) const {
  std::string body;
  for (const auto& [field, value] : fields) {
    body += (body.empty() ? "" : "&") + EncodeUrl(field) + "=" + EncodeUrl(value);
  }
  httplib::Client client = MakeHttpClient(server_);
  httplib::Headers headers;
  if (!call_key.empty()) headers.emplace("Idempotency-Key", call_key);
  if (edition > 0) headers.emplace("Edition", std::to_string(edition));
  const auto result = client.Post("/QuorleApi2.0/api/" + name + ".do", headers, body,
                                  "application/x-www-form-urlencoded");
  is_repeated = result && result->get_header_value("Idempotency") == "repeated";
  DocNode answer;
  if (result) ParseJson(result->body, &answer);
  return answer;
}

DocNode TestClient::SignIn(int type, const std::string& account, const std::string& password) {
  const DocNode answer =
      Post("signIn", {{"auth_type", std::to_string(type)}, {"aid", account}, {"token", password}});
  uid = TextAt(answer, "uid");
  token = TextAt(answer, "otp");
  key = TextAt(answer, "key");
  return answer;
}

void TestClient::ConfirmPhone() const {
  Fields fields{{"uid", uid}, {"otp", token}, {"phone_number", phone()}};
  Post("verifyPhone", fields);
  fields.emplace_back("verify_code", TakeCode(server_, phone()));
  Post("verifyPhone", fields);
}

std::string TakeCode(const ServerProcess& server, const std::string& receiver) {
  std::string name, text;
  for (const auto& entry : std::filesystem::directory_iterator(server.folder() / "outbox")) {
    const std::string file = entry.path().filename();
    const std::string message = server.folder().Read("outbox/" + file);
    if (file < name || !message.starts_with("To: " + receiver + "\n")) continue;
    name = file;
    text = message.substr(message.find("\n\n"));
  }
  if (name.empty()) return "";
  std::filesystem::remove(server.folder() / ("outbox/" + name));
  const size_t begin = text.find_first_of("0123456789");
  return text.substr(begin, text.find_first_not_of("0123456789", begin) - begin);
}

httplib::Client MakeHttpClient(const ServerProcess& server) {
  httplib::Client client("127.0.0.1", server.call_port());
  client.set_read_timeout(60);
  client.set_write_timeout(60);
  return client;
}

std::string Fetch(const ServerProcess& server, const std::string& address) {
  httplib::Client client = MakeHttpClient(server);
  const auto result = client.Get(address.substr(address.find('/', 8)));
  return result && result->status == 200 ? result->body : "";
}

std::string Press(const ServerProcess& server, const std::string& page, const std::string& button) {
  if (page.empty()) throw std::runtime_error("No page to press on: its call was refused");
  httplib::Client browser = MakeHttpClient(server);
  const auto result =
      browser.Post(page.substr(page.find('/', 8)), button, "application/x-www-form-urlencoded");
  return result ? result->get_header_value("Location") + result->body : "";
}

int StateOf(const DocNode& answer) {
  int state = -1;
  answer.ReadField("state", state);
  return state;
}

std::string TextAt(const DocNode& node, std::string_view path) {
  const DocNode* found = &node;
  while (found && !path.empty()) {
    const size_t slash = std::min(path.find('/'), path.size());
    found = found->Find(path.substr(0, slash));
    path.remove_prefix(std::min(slash + 1, path.size()));
  }
  return found ? std::string(found->value()) : "";
}

std::vector<std::string> TextsOf(const DocNode& node, std::string_view name,
                                 std::string_view field) {
  std::vector<std::string> texts;
  for (const DocNode& child : node.children()) {
    if (child.name() == name) texts.push_back(TextAt(child, field));
  }
  return texts;
}

ChatConnection::ChatConnection(const ServerProcess& server) {
  socket_ = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(server.chat_port());
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address);
}

ChatConnection::~ChatConnection() { close(socket_); }

bool ChatConnection::LogIn(const TestClient& client) {
  SendFrame(std::string(1, '\0') + Number(199881) + client.uid + '\0' + client.token + '\0');
  const std::optional<std::string> reply = TakeFrame();
  if (!reply || reply->size() != 5 || (*reply)[0] != 0) return false;
  std::string_view rest = std::string_view(*reply).substr(1);
  login_ = TakeNumber(&rest);
  return login_ != 0;
}

bool ChatConnection::Join(const std::string& room) {
  SendFrame('\2' + Number(login_) + room + '\0');
  std::optional<std::string> reply = TakeFrame();
  while (reply && reply->front() == 3) reply = TakeFrame();  // somebody has said something before
  return reply && reply->front() == 2 && reply->back() == 1;
}

void ChatConnection::Say(const std::string& room, int type, const std::string& body) {
  SendFrame('\3' + Number(login_) + room + '\0' + static_cast<char>(type) + body + '\0');
}

std::optional<ChatConnection::Message> ChatConnection::Hear(int milliseconds) {
  const std::optional<std::string> frame = TakeFrame(milliseconds);
  if (!frame || frame->size() < 20 || frame->front() != 3) return std::nullopt;
  std::string_view rest = std::string_view(*frame).substr(1);
  if (TakeNumber(&rest) != login_) return std::nullopt;
  Message message;
  message.type = rest.front();
  rest.remove_prefix(1);
  TakeNumber(&rest);
  message.sender = TakeText(&rest);
  message.body = TakeText(&rest);
  TakeNumber(&rest);
  message.viewers = TakeNumber(&rest);
  return message;
}

void ChatConnection::SendFrame(const std::string& payload) {
  std::string_view rest = payload;
  std::string frames;
  for (; rest.size() > 65535; rest.remove_prefix(8188)) {
    frames += std::string("\xCD\xAB\0\0", 4).append(rest.substr(0, 8188));
  }
  frames += "\xCD\xAB";
  frames += {static_cast<char>(rest.size()), static_cast<char>(rest.size() >> 8)};
  SendBytes(frames.append(rest));
}

void ChatConnection::SendBytes(std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t sent = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent <= 0) return;
    bytes.remove_prefix(sent);
  }
}

std::optional<std::string> ChatConnection::TakeFrame(int milliseconds) {
  const int64_t end = ClockMilliseconds() + milliseconds;
  while (true) {
    while (received_.size() >= 4) {
      const size_t length = uint8_t(received_[2]) | size_t{uint8_t(received_[3])} << 8;
      const size_t size = length ? length : 8188;
      if (received_.size() < 4 + size) break;
      message_ += received_.substr(4, size);
      received_.erase(0, 4 + size);
      if (length) return std::exchange(message_, {});
    }
    pollfd wait{socket_, POLLIN, 0};
    const int64_t left = std::max<int64_t>(end - ClockMilliseconds(), 0);
    if (poll(&wait, 1, static_cast<int>(left)) <= 0) return std::nullopt;
    char buffer[65536];
    const ssize_t size = recv(socket_, buffer, sizeof buffer, 0);
    if (size <= 0) return std::nullopt;
    received_.append(buffer, size);
  }
}

std::optional<ChatConnection::Message> ChatConnection::HearOf(int type) {
  std::optional<Message> heard = Hear();
  while (heard && heard->type != type) heard = Hear();
  return heard;
}

bool ChatConnection::WaitForClose() {
  pollfd wait{socket_, POLLIN, 0};
  char buffer[4096];
  while (poll(&wait, 1, kPatience) > 0) {
    if (recv(socket_, buffer, sizeof buffer, 0) <= 0) return true;
  }
  return false;
}

}  // namespace quorli
