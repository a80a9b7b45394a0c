/*
 * Lists the reasons for a report as options whose keys are their places in the list, from 0, and
 * GetReason turns the chosen key back into that number. Another order would change the numbers.
 */
#include "app/core/dialogs/send_report_ui.h"

#include <cstdlib>

#include "kit/base/text_table.h"

namespace quorli {

void SendReportUI::BindControls(ContextObjects& context) {
  PopupMenuUI::BindControls(context);
  SetTitle(GetText(Text::WhyReport));
  int reason = 0;
  for (const int32_t text :
       {Text::ReportAdvertising, Text::ReportHarassment, Text::ReportViolence,
        Text::ReportAdultContent, Text::ReportFalseInformation, Text::ReportOther}) {
    AddOption(GetText(text), std::to_string(reason++));
  }
}

// Needs a chosen option, so call it only after the user has picked one.
int SendReportUI::GetReason() const { return std::atoi(GetChosenOption()->key.c_str()); }

}  // namespace quorli
