/*
 * Opens dialogs and overlays on top of another sample, which OpenSample finds by name. Dialogs are
 * made as children of the screen that is then active and shown as modals. Overlays are created by
 * the manager without being activated, so the screen below stays the active one, and they get
 * their content afterwards from an event or a direct call.
 */
#include "app/core/dialogs/cancel_message_ui.h"
#include "app/core/dialogs/custom_report_ui.h"
#include "app/core/dialogs/send_report_ui.h"
#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/overlays/notice_ui.h"
#include "app/core/screen/about_ui.h"
#include "app/core/screen/eula_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/base/text_table.h"
#include "tests/support/memory_clipboard.h"
#include "texts/account.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// Over a list, as most dialogs are.
template <typename Dialog>
Dialog& OpenDialog(UIManager& manager) {
  // This has to come first: it makes the list the active screen, which the next line uses as the
  // parent.
  OpenSample("samplelistui", manager);
  return MakeChild<Dialog>(*manager.active());
}

void OpenPrivacyPolicy(UIManager& manager) {
  auto& dialog = OpenDialog<AboutUI>(manager);
  dialog.SetTitle(GetText(Text::PrivacyPolicy));
  // The document is loaded before the dialog is shown, so it does not open blank. OpenLicense
  // keeps the same order.
  dialog.LoadDocument("privacy.html");
  dialog.ShowModal();
}

void OpenLicense(UIManager& manager) {
  auto& dialog = OpenDialog<EULA_UI>(manager);
  dialog.SetTitle(GetText(Text::LicenseAgreement));
  dialog.LoadDocument("eula.html");
  dialog.ShowModal();
}

void OpenReport(UIManager& manager) {
  auto& dialog = OpenDialog<CustomReportUI>(manager);
  dialog.SetEmail("tingyu.hsu@example.com");
  dialog.ShowModal();
}

template <typename Dialog>
void OpenQuestion(UIManager& manager) {
  OpenDialog<Dialog>(manager).ShowModal();
}

// What the program opens before all others, and what it says with them.
template <typename Screen>
void OpenInFront(UIManager& manager) {
  OpenSample("samplelistui", manager);
  manager.Create<Screen>().Open(/*activate=*/false);
}

void OpenNotice(UIManager& manager) {
  OpenInFront<NoticeUI>(manager);
  // Posted after the overlay has been created, because the notice has to exist to receive the
  // event.
  manager.PostEvent(UIEventId::kNoticeRequested, 0, std::string("已經複製連結"));
}

void OpenLongNotice(UIManager& manager) {
  OpenInFront<NoticeUI>(manager);
  manager.PostEvent(UIEventId::kNoticeRequested, 0,
                    std::string("許庭瑜邀請你加入「新手投資互助會」，到聊天室看看大家在聊什麼。"));
}

void OpenLoading(UIManager& manager) {
  OpenInFront<LoadingUI>(manager);
  manager.PostEvent(UIEventId::kBusyChanged, 1);
}

void OpenClipboardMenu(UIManager& manager) {
  OpenInFront<ClipboardMenuUI>(manager);
  // OpenInFront returns nothing, so the menu is looked up by its class name. The cast is valid
  // because that name belongs to the class just created.
  auto& menu = static_cast<ClipboardMenuUI&>(*manager.FindUI("ClipboardMenuUI"));
  // The options are bit flags, joined into one value.
  menu.SetOptions(ClipboardMenuUI::kCopy | ClipboardMenuUI::kQuote | ClipboardMenuUI::kForward |
                  ClipboardMenuUI::kKeep | ClipboardMenuUI::kSnapshot | ClipboardMenuUI::kPin |
                  ClipboardMenuUI::kDelete);
  menu.ShowAt(600, 120);
}

// "menu=IntroEdit" opens it for a field.
void OpenFormWithMenu(UIManager& manager) {
  // Replaces the clipboard before the form opens, so copying and pasting in this sample stays in
  // memory and leaves the system's clipboard alone.
  SetClipboard(std::make_unique<MemoryClipboard>());
  OpenSample("gallery_form", manager);
  manager.Create<ClipboardMenuUI>().Open(/*activate=*/false);
}

const SampleRegistration kSamples({
    {"aboutui", OpenPrivacyPolicy},
    {"cancelmessageui", OpenQuestion<CancelMessageUI>},
    {"clipboardmenuui", OpenClipboardMenu},
    {"clipboardmenuui_field", OpenFormWithMenu},
    {"customreportui", OpenReport},
    {"eula_ui", OpenLicense},
    {"loadingui", OpenLoading},
    {"noticeui", OpenNotice},
    {"noticeui_long", OpenLongNotice},
    {"sendreportui", OpenQuestion<SendReportUI>},
});

}  // namespace
}  // namespace quorli
