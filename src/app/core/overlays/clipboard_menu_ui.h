#pragma once

#include <array>
#include <functional>
#include <map>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_EditBase;

// A small menu at the pointer, for text fields and for messages. It never gets the focus, so a
// field keeps its selection. What the user chooses comes as kMenuOptionChosen with the option's
// bit; when the menu belonged to a field, that has done its part already, and is the event's data.
class ClipboardMenuUI : public CustomUI {
 public:
  enum Option : int {
    kPaste = 0x1,
    kSelect = 0x2,
    kCopy = 0x4,
    kCut = 0x8,
    kKeep = 0x10,
    kDelete = 0x20,
    kForward = 0x40,
    kQuote = 0x80,
    kReport = 0x100,
    kHide = 0x200,
    kBlock = 0x400,
    kPin = 0x800,
    kCancelSending = 0x1000,
    kSendAgain = 0x2000,
    kRefreshVote = 0x4000,
    kDownload = 0x8000,
    kSnapshot = 0x10000,
    kShare = 0x20000,
  };

  const char* GetClassName() const override { return "ClipboardMenuUI"; }
  void BindControls(ContextObjects& context) override;
  void OnClose() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

  // Before it is shown: the bits of all that can be done.
  void SetOptions(int options);
  // The arrows and the keys beside them choose an option, and Enter takes it. Returns false for
  // other keys.
  bool UseKey(KeyCode key);
  // The option that Enter chooses, or null.
  KW_Control* GetChosen() const { return chosen_ ? chosen_->button : nullptr; }
  // The menu was opened with a key.
  void ChooseFirst();
  // Above the point, or below when there is no room.
  void ShowAt(int x, int y);
  // Shows the program's menu with these options. The chosen one's action runs unless the user has
  // left `owner` meanwhile.
  using Actions = std::map<Option, std::function<void()>>;
  static void ShowActions(HandlerUI& owner, Point place, Actions actions);

 private:
  static constexpr int kOptionCount = 18;
  struct Row {
    int option;
    KW_Control* button;
    std::array<KW_Control*, 2> looks;  // icon and caption
  };

  void ShowFor(KW_EditBase& field);
  void Enable(int option, bool enabled);
  void Choose(int option);
  void ChooseNext(bool forward);
  void Apply(int option, KW_EditBase& field);
  bool PastePicture();

  std::array<Row, kOptionCount> rows_;  // from the top
  Actions actions_;
  Point place_;                   // of what it is for
  const Row* chosen_ = nullptr;   // with the arrows
  KW_EditBase* field_ = nullptr;  // while it is shown for one; may be gone
};

}  // namespace quorli
