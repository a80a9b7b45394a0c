/*
 * Opens dialogs and screens of the program with fixed contents, each under a name in the table of
 * GetDialogSamples. Dialogs go through OpenDialog, which puts them over the sample list, and are
 * filled before ShowModal. Notice and loading screens go through OpenInFront and get their
 * contents from an event.
 */
#include "app/core/about_ui.h"
#include "app/core/custom_report_ui.h"
#include "app/core/eula_ui.h"
#include "app/core/loading_ui.h"
#include "app/core/notice_ui.h"
#include "kit/base/text_table.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// Over a list, as most dialogs are.
template <typename Dialog>
Dialog& OpenDialog(UIManager& manager) {
  OpenSample("samplelistui", manager);
  auto& dialog = manager.Create<Dialog>();
  // Not activated, so that the next line can hang it beneath the screen that the manager has
  // active.
  dialog.Open(/*activate=*/false);
  manager.active()->AddChild(dialog);
  return dialog;
}

void OpenPrivacyPolicy(UIManager& manager) {
  auto& dialog = OpenDialog<AboutUI>(manager);
  dialog.SetTitle(GetText(Text::PrivacyPolicy));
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

// What the program opens before all others, and what it says with them.
template <typename Screen>
void OpenInFront(UIManager& manager) {
  OpenSample("samplelistui", manager);
  manager.Create<Screen>().Open(/*activate=*/false);
}

void OpenNotice(UIManager& manager) {
  OpenInFront<NoticeUI>(manager);
  // Posted only after the screen has been created and opened.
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

}  // namespace

// Both notice entries open the same screen, once with a short text and once with a long one.
Samples GetDialogSamples() {
  return {
      {"aboutui", OpenPrivacyPolicy}, {"eula_ui", OpenLicense}, {"customreportui", OpenReport},
      {"loadingui", OpenLoading},     {"noticeui", OpenNotice}, {"noticeui_long", OpenLongNotice},
  };
}

}  // namespace quorli
