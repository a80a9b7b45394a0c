#pragma once

#include <string>
#include <utility>

#include "app/stock/back_off.h"

namespace quorli {

// The token by which the stock service knows the program: when to ask for a new one, and how long
// to wait after a failure. Reports and feeds use it, and say when it was refused.
class StockToken {
 public:
  const std::string& text() const { return text_; }
  bool IsHeld() const { return !text_.empty(); }
  // Whether no other is needed or on its way.
  bool IsSettled() const { return !is_needed_ && !is_requested_; }
  bool IsDue() const { return is_needed_ && !is_requested_ && !back_off_.IsWaiting(); }
  bool is_requested() const { return is_requested_; }

  void OnRequested() { is_requested_ = true; }
  // An empty text stands for a failure: the old token stays.
  void OnAnswered(std::string text) {
    is_requested_ = false;
    if (text.empty()) return back_off_.Fail();
    text_ = std::move(text);
    is_needed_ = false;
  }
  void OnAccepted() { back_off_.Reset(); }

  // Asks for a new one, and leaves the old one to those who can still use it.
  void Replace() {
    if (!std::exchange(is_needed_, true)) back_off_.Fail();
  }
  void Drop() {
    text_.clear();
    Replace();
  }
  void Tick(float seconds) { back_off_.Tick(seconds); }

 private:
  std::string text_;
  bool is_needed_ = true;
  bool is_requested_ = false;
  BackOff back_off_;
};

}  // namespace quorli
