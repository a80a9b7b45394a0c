#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "messenger/socket.h"

namespace quorli {

// Limits the waits of one connection attempt, so that a silent server can't hold a worker.
class ConnectDeadline {
 public:
  // The flag is borrowed; another thread sets it to end the attempt early.
  ConnectDeadline(std::chrono::milliseconds timeout, const std::atomic<bool>* cancelled)
      : end_(std::chrono::steady_clock::now() + timeout), cancelled_(cancelled) {}

  // Waits for poll() events on the socket. Returns false when the attempt is over.
  bool Wait(int handle, short events) const;
  // Ends no later than this one.
  ConnectDeadline Within(std::chrono::milliseconds timeout) const;

 private:
  std::chrono::steady_clock::time_point end_;
  const std::atomic<bool>* cancelled_;
};

// A byte stream to a server. Only Connect waits.
class BaseSocket {
 public:
  // Send and Receive return one of these in place of a byte count.
  static constexpr int kWouldBlock = -1;
  static constexpr int kFailed = -2;

  virtual ~BaseSocket() = default;

  virtual bool Connect(const std::string& host, uint16_t port, const ConnectDeadline& deadline) = 0;
  virtual void Close() = 0;
  // After kWouldBlock the next call must begin with the same bytes.
  virtual int Send(std::string_view bytes) = 0;
  // Returns 0 when the peer has closed the connection.
  virtual int Receive(std::span<char> buffer) = 0;
  virtual const Socket& socket() const = 0;
  int handle() const { return socket().handle(); }

  // Why Connect failed.
  const std::string& last_error() const { return last_error_; }

 protected:
  std::string last_error_;
};

class TCPSocket final : public BaseSocket {
 public:
  TCPSocket() = default;
  explicit TCPSocket(Socket socket) : socket_(std::move(socket)) {}

  bool Connect(const std::string& host, uint16_t port, const ConnectDeadline& deadline) override;
  void Close() override { socket_ = Socket(); }
  int Send(std::string_view bytes) override;
  int Receive(std::span<char> buffer) override;
  const Socket& socket() const override { return socket_; }

 private:
  Socket socket_;
};

// Connects only to a server whose certificate is trusted and carries the host's name or address.
class TLSSocket final : public BaseSocket {
 public:
  // Trusts the certificates of that file, or the system's when the name is empty.
  explicit TLSSocket(std::string ca_file);
  ~TLSSocket() override;

  bool Connect(const std::string& host, uint16_t port, const ConnectDeadline& deadline) override;
  void Close() override { tcp_.Close(); }
  int Send(std::string_view bytes) override;
  int Receive(std::span<char> buffer) override;
  const Socket& socket() const override { return tcp_.socket(); }

 private:
  struct Session;

  int SetUp(const std::string& host);
  bool Fail(int error);

  const std::string ca_file_;
  TCPSocket tcp_;
  std::unique_ptr<Session> session_;
  size_t blocked_size_ = 0;  // of the write that has to be repeated
};

}  // namespace quorli
