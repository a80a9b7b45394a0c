#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "platform/window_client.h"

namespace quorli {

class SimulatedUser;

// Somebody who uses the whole program, and does one thing after the other. For what isn't there yet
// they wait, up to a minute; then they give up, by an exception that ends the visit.
class Visitor {
 public:
  Visitor();
  ~Visitor();

  // As SimulatedUser does it.
  void Do(const std::string& action);

  // A control by its name, or a text in the window.
  void See(const std::string& what) { Do("see=" + what); }
  void Click(const std::string& what);
  void Type(const std::string& text) { Do("type=" + text); }
  void Press(const std::string& key) { Do("key=" + key); }
  void WriteInto(const std::string& field, const std::string& text) {
    Click(field);
    Type(text);
  }
  void TakePicture(const std::string& path);
  // What could be pressed now, to be told when something goes wrong.
  std::string ListSight();

  // For what can't be seen or done in the window. On the main thread.
  void WaitUntil(const std::function<bool()>& is_so,
                 std::chrono::seconds patience = std::chrono::minutes(1));
  void RunBetweenFrames(const std::function<void()>& task);

 private:
  std::unique_ptr<SimulatedUser> person_;  // from the first frame on
};

// Runs the program until the visit is over. Answers whether both went well; what
// the visitor has given up on is told on the standard error output.
bool RunVisit(WindowClient& client, const std::function<void(Visitor& visitor)>& visit);

}  // namespace quorli
