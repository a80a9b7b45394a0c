#pragma once

#include "kit/ui/screen/ui_manager.h"
#include "tools/viewer/sample_store.h"

namespace quorli {

// A screen that has its controls and the sample store behind it, but isn't shown yet.
template <typename Screen>
Screen& MakeScreen(UIManager& manager) {
  GetSampleStore();
  Screen& screen = manager.Create<Screen>();
  screen.Open(/*activate=*/false);
  return screen;
}

// Shows a screen after `prepare` has given it its subject.
template <typename Screen, typename Prepare>
Screen& ShowScreen(UIManager& manager, Prepare prepare) {
  Screen& screen = MakeScreen<Screen>(manager);
  prepare(screen);
  screen.SetActive(true);
  return screen;
}

// The same for a dialog.
template <typename Dialog, typename Prepare>
Dialog& ShowModal(UIManager& manager, Prepare prepare) {
  Dialog& dialog = MakeScreen<Dialog>(manager);
  prepare(dialog);
  dialog.ShowModal();
  return dialog;
}

}  // namespace quorli
