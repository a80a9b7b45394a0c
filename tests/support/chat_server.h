/*
 * Lets a test play the chat server by hand on a loopback port of its own. It listens from
 * construction on, so a client may connect before Accept is called, but Send, Receive and IsLeft
 * need Accept first. Frame and Message build the bytes to send: a message is the payload of a
 * frame.
 */
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "messenger/buddy_chat.h"

namespace quorli {

// A chat server with one client at a time, which says and hears plain bytes. What doesn't come
// within a minute fails the test.
class ChatServer {
 public:
  ChatServer() {
    listener_ = socket(AF_INET, SOCK_STREAM, 0);
    SetPatience(listener_);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(listener_, 5), 0);
    // The address was bound with port 0, for which the system picks a free one; this reads it
    // back.
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
  }
  ~ChatServer() {
    Disconnect();
    close(listener_);
  }

  std::string port() const { return std::to_string(port_); }
  std::string host() const { return "127.0.0.1:" + port(); }

  void Accept() {
    Disconnect();
    client_ = accept(listener_, nullptr, nullptr);
    EXPECT_GE(client_, 0);
    SetPatience(client_);
  }
  void Disconnect() {
    if (client_ >= 0) close(client_);
    client_ = -1;
  }

  void Send(std::string_view bytes) {
    // Without MSG_NOSIGNAL a client that has gone would end the whole test program by a signal,
    // not fail this check.
    EXPECT_EQ(send(client_, bytes.data(), bytes.size(), MSG_NOSIGNAL), ssize_t(bytes.size()));
  }
  std::string Receive(size_t size) {
    std::string bytes(size, 0);
    // MSG_WAITALL joins what TCP delivers in pieces. After a timeout the bytes that didn't come
    // stay zero.
    EXPECT_EQ(recv(client_, bytes.data(), size, MSG_WAITALL), ssize_t(size));
    return bytes;
  }
  // Waits until the client has closed the connection.
  bool IsLeft() {
    char byte;
    // Only an orderly close gives 0. A byte still unread gives 1 and a timeout -1, both of which
    // mean no.
    return recv(client_, &byte, 1, 0) == 0;
  }
  // The next frame's payload.
  std::string ReceiveFrame() {
    const std::string header = Receive(4);
    if (!header.starts_with("\xCD\xAB")) {
      ADD_FAILURE() << "no frame";
      return "";
    }
    // The length is in the low byte first: C8 01 is 200 + 256 = 456. Without the casts a byte from
    // 80 up could turn negative.
    return Receive(uint8_t(header[2]) | uint8_t(header[3]) << 8);
  }

  // The parts of what the server says.
  static std::string Int(int32_t value) {
    return std::string(reinterpret_cast<const char*>(&value), 4);
  }
  // The length has two bytes, so a payload may have 65535 bytes at most.
  static std::string Frame(std::string_view payload) {
    std::string frame = "\xCD\xAB";
    frame += static_cast<char>(payload.size() & 0xFF);
    frame += static_cast<char>(payload.size() >> 8);
    return frame.append(payload);
  }
  static std::string Message(int32_t login_id, RelayType type, std::string_view body,
                             std::string_view sender = "ting") {
    std::string message = "\3" + Int(login_id) + static_cast<char>(type) + Int(77);
    // The zero bytes are appended by count, as one within a literal would end it.
    message.append(sender).append(1, '\0').append(body).append(1, '\0');
    return message + Int(0) + Int(5);
  }

 private:
  // For accept and recv alike.
  static void SetPatience(int socket) {
    const timeval patience{60, 0};
    setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
  }

  int listener_ = -1;
  int client_ = -1;
  int port_ = 0;
};

}  // namespace quorli
