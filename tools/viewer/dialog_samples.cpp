#include "app/core/about_ui.h"
#include "app/core/custom_report_ui.h"
#include "app/core/eula_ui.h"
#include "kit/base/text_table.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// Over a list, as most dialogs are.
template <typename Dialog>
Dialog& OpenDialog(UIManager& manager) {
  OpenSample("samplelistui", manager);
  auto& dialog = manager.Create<Dialog>();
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

}  // namespace

Samples GetDialogSamples() {
  return {
      {"aboutui", OpenPrivacyPolicy},
      {"eula_ui", OpenLicense},
      {"customreportui", OpenReport},
  };
}

}  // namespace quorli
