#pragma once

#include <string>

namespace quorli {

class KW_HTMLViewer;

// The speech bubble above the angler: a random line of the pool's text, a pause, and the next.
class PoolTalk {
 public:
  // The viewer is hidden. The bubble grows from the middle of its right edge.
  explicit PoolTalk(KW_HTMLViewer& viewer) : viewer_(viewer) {}

  // Hides the bubble; the next comes soon.
  void Restart();
  void Update(float step, const std::string& lines);
  // On a head at that height, but no higher than `highest`.
  void Draw(int highest, int head);

 private:
  void ShowNextMessage(const std::string& lines);
  void ShowMessage(const std::string& text, float seconds);

  KW_HTMLViewer& viewer_;
  float message_time_ = 0;   // seconds that the bubble has left
  float message_pause_ = 0;  // and that follow it
};

}  // namespace quorli
