#pragma once

#include <concepts>
#include <deque>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "app/core/screen/screen_text.h"
#include "kit/base/tasks/call_handle.h"
#include "kit/ui/screen/ui.h"

namespace quorli {

struct PickedFile;

struct PickOptions {
  bool several = false;
  bool videos = false;    // besides pictures
  bool any_file = false;  // one file of any kind
};

// What to do when a child screen is done. A function without parameter runs only for kOk and kYes.
class ResultHandler {
 public:
  ResultHandler() = default;
  template <std::invocable<DialogResult> Handler>
  ResultHandler(Handler handler) : handler_(std::move(handler)) {}
  template <std::invocable<> Handler>
  ResultHandler(Handler on_ok)
      : handler_([on_ok = std::move(on_ok)](DialogResult result) {
          if (result == DialogResult::kOk || result == DialogResult::kYes) on_ok();
        }) {}

  void operator()(DialogResult result) const {
    if (handler_) handler_(result);
  }

 private:
  std::function<void(DialogResult)> handler_;
};

// The part of CustomUI that ties answers to whoever asked: a handler stands next to the line that
// makes the call, asks the question or opens the child.
//
// A visit lasts from when the user enters the screen until they leave it; opening a child screen is
// not leaving. What a visit has asked for is dropped with it. All of this is public, so that a
// large screen can be made of parts that register their own handlers.
class HandlerUI : public UI {
 public:
  // --- Answers ---
  // A call that the store has refused to send runs the handler with a failure.
  void Await(const CallHandle& call, ReplyHandler handler);
  // The same for a call that is worth nothing without what its handler does next. Nobody would go
  // on from there later, so it has failed when it takes long.
  void AwaitStep(const CallHandle& call, ReplyHandler handler);
  // The handler doesn't run when the user picks nothing.
  void PickFiles(PickOptions options, std::function<void(const std::vector<PickedFile>&)> handler);
  // For kPicturePasted. The handler runs when the other program has handed over the picture.
  void PastePicture(std::function<void(const std::string& file)> handler);
  // Message boxes: with yes and no, with OK and cancel, and with OK alone. `then` runs however the
  // box is closed.
  void Confirm(ScreenText question, std::function<void()> on_yes, std::function<void()> on_no = {});
  // For what others lose, or what can't be taken back: Enter says no.
  void ConfirmLoss(ScreenText question, ResultHandler on_result);
  void Offer(ScreenText offer, std::function<void()> on_ok);
  void Tell(ScreenText message, std::function<void()> then = {});
  // A child's result always arrives.
  void ShowDialog(HandlerUI& dialog, ResultHandler on_result = {});
  // For any other callback: returns one that does nothing once the answers are dropped, and tells
  // whether it has done something.
  template <typename Callback>
  auto DuringVisit(Callback callback) const {
    return [visit = std::weak_ptr(visit_), callback = std::move(callback)](auto&&... arguments) {
      if (visit.expired()) return false;
      callback(std::forward<decltype(arguments)>(arguments)...);
      return true;
    };
  }
  // For a screen that changes its subject: another room, another channel.
  void DropAnswers();
  // Also the visits of all screens that were opened from this one.
  void EndVisit();
  // While it is being shown: whether the user comes back from a screen opened from here.
  bool IsReturning() const { return is_returning_; }

  // --- Events; for BindControls ---
  enum class Hearing { kWhileShown, kAlsoHidden };
  // Follows what happens in the store, and keeps the event from nobody. The handler takes the
  // UIEvent, or nothing.
  template <typename Handler>
  void Listen(UIEventId id, Handler handler, Hearing hearing = Hearing::kWhileShown) {
    if constexpr (std::invocable<Handler>) {
      listeners_.push_back({id, hearing, [handler](const UIEvent&) { handler(); }});
    } else {
      listeners_.push_back({id, hearing, std::move(handler)});
    }
  }
  template <typename Handler>
  void Listen(std::initializer_list<UIEventId> ids, Handler handler) {
    for (const UIEventId id : ids) Listen(id, handler);
  }
  // For input and commands, while the screen takes input; before OnEvent, in the order of
  // registration. The handler returns whether it keeps the event from everybody else. It takes the
  // UIEvent, or the event's data: Handle<Point>(UIEventId::kPointerPressed, ...).
  template <typename Payload = UIEvent, typename Handler>
  void Handle(UIEventId id, Handler handler) {
    if constexpr (std::same_as<Payload, UIEvent>) {
      handlers_.push_back({id, std::move(handler)});
    } else {
      Handle(id, [handler](const UIEvent& event) {
        const Payload* const payload = event.Data<Payload>();
        return payload && handler(*payload);
      });
    }
  }

  // --- The screen's life, for its parts; for BindControls ---
  // These two after OnVisibleChanged, also around a child screen.
  void WhenShown(std::function<void()> action) { when_shown_.push_back(std::move(action)); }
  void WhenHidden(std::function<void()> action) { when_hidden_.push_back(std::move(action)); }
  // At the end of a visit.
  void WhenLeft(std::function<void()> action) { when_left_.push_back(std::move(action)); }
  void EachFrame(std::function<void(float seconds)> step) { steps_.push_back(std::move(step)); }

  void Close() override;
  void Update(float seconds) override;
  bool DispatchEvent(const UIEvent& event) override;

 protected:
  virtual bool TakesInput() const { return IsVisible() && IsEnabled(); }
  void BeforeVisibleChange(bool visible) override;
  // `child` tells its result to the handler when it is done.
  void ExpectResult(HandlerUI& child, ResultHandler on_result);
  // Hides this screen without ending its visit.
  void HideBehind(HandlerUI& next);
  // Hides this screen, and tells its result only when `show_opener` has run.
  void HideAndReturn(const std::function<void()>& show_opener);

 private:
  struct Listener {
    UIEventId id;
    Hearing hearing;
    std::function<void(const UIEvent&)> run;
  };
  struct InputHandler {
    UIEventId id;
    std::function<bool(const UIEvent&)> run;
  };

  void AfterVisibleChange(bool visible) final;
  void ObserveEvent(const UIEvent& event) final;
  void AskWithBox(ScreenText text, MessageButtons buttons, ResultHandler on_result,
                  bool defaults_to_no = false);
  bool IsHidingBehindChild() const;

  std::shared_ptr<bool> visit_ = std::make_shared<bool>();  // handlers keep it weakly
  bool is_visited_ = false;
  bool is_returning_ = false;
  bool is_hiding_behind_child_ = false;
  UIRef covered_by_;
  ResultHandler on_result_;  // the opener's
  // A handler may register more while it runs: these are walked by index, and nothing in them
  // moves.
  std::deque<Listener> listeners_;
  std::deque<InputHandler> handlers_;
  std::deque<std::function<void()>> when_shown_;
  std::deque<std::function<void()>> when_hidden_;
  std::deque<std::function<void()>> when_left_;
  std::deque<std::function<void(float)>> steps_;
};

}  // namespace quorli
