#pragma once

#include <httplib.h>

#include <mutex>
#include <vector>

namespace quorli {

// Waits for its clients, but not for ever: whoever neither sends nor takes anything uses up its
// patience, and each byte renews some. When all places are taken, the client with whom it would
// lose patience next makes room for a new one. So does whoever is slowest with a long request or
// answer, when these fill too much memory.
class PatientServer : public httplib::Server {
 public:
  PatientServer();

  // Whoever has sent a whole request still gets the answer.
  void Close();

 private:
  class Client;

  // Of those for whom at least so much lies in memory. The caller holds the lock.
  bool DropSlowest(size_t held);
  void LimitHeld();

  bool process_and_close_socket(socket_t socket) override;

  std::mutex mutex_;
  std::vector<Client*> clients_;
};

}  // namespace quorli
