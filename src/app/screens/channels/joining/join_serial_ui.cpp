/*
 * Shows the store's join serials in two memos, one for those still unused and one for the rest,
 * and lets each memo be copied as a whole. The two sides are wired by one loop, as their control
 * names differ only in the prefix. Each call of ShowSerials builds both texts and counts anew from
 * the store.
 */
#include "app/screens/channels/joining/join_serial_ui.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/copy_text.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/memo.h"
#include "texts/channels.h"

namespace quorli {

void JoinSerialUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  sections_.Bind(*this, *Require("BgPanel"), {"UsedPanel"});
  for (const std::string kind : {"Unused", "Used"}) {
    auto* const memo = Require<KW_Memo>(kind + "Memo");
    OnClick(kind + "CopyButton", [this, memo] { CopyText(*this, memo->text()); });
    // Both memos share one scroll controller, so a press attaches it to this memo's bar before the
    // drag begins. Otherwise the drag would move whichever memo was attached last.
    memo->on_mouse_down = [this, memo](MouseButton, int x, int y) {
      GetScrollCtrl().Attach(&memo->scrollbar());
      GetScrollCtrl().TouchDown(x, y);
      return true;
    };
    memo->on_mouse_move = [this](int x, int y) {
      GetScrollCtrl().TouchMove(x, y);
      return GetScrollCtrl().IsPressed();
    };
    memo->on_mouse_up = [this](MouseButton, int x, int y) { GetScrollCtrl().TouchUp(x, y); };
    // The wheel turns the memo under the pointer.
    memo->on_mouse_enter = [this, memo] { GetScrollCtrl().Attach(&memo->scrollbar()); };
  }
}

void JoinSerialUI::ShowSerials(bool after_generation) {
  for (const bool used : {false, true}) {
    std::string codes;
    int count = 0;
    for (const RefPtr<JoinSerial>& serial : GetGameCenter()->join_serials) {
      if ((serial->status != SerialStatus::kUnused) != used) continue;
      // The break goes before each code but the first, so "A" and "B" give "A\nB" and a count of
      // 2.
      codes += (count++ > 0 ? "\n" : "") + serial->code;
    }
    Require<KW_Memo>(used ? "UsedMemo" : "UnusedMemo")->SetText(codes);
    Require<KW_Label>(used ? "UsedLabel" : "UnusedLabel")
        ->SetCaption(GetText(used ? Text::UsedSerials : Text::UnusedSerials, count));
  }
  sections_.Show("UsedPanel", !after_generation);
}

}  // namespace quorli
