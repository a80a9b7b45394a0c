/*
 * Hands the text to the clipboard and turns the outcome, a missing clipboard included, into both
 * the notice and the result.
 */
#include "app/core/copy_text.h"

#include "app/core/screen/custom_ui.h"
#include "kit/base/clipboard.h"
#include "texts/chat.h"

namespace quorli {

bool CopyText(CustomUI& screen, const std::string& text) {
  const bool is_copied = GetClipboard() && GetClipboard()->SetText(text);
  screen.ShowNotice(is_copied ? Text::Copied : Text::NotAvailable);
  return is_copied;
}

}  // namespace quorli
