/*
 * Opens one dialog after another from the same page and checks the result that the page hears.
 * Each row of a table says how to ask, which actions reply and what answer is due. The visit runs
 * in a separate program process, before any sign-in. A new dialog needs just another row, as long
 * as it reports its result to its parent.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "app/core/dialogs/calendar_ui.h"
#include "app/core/dialogs/cancel_message_ui.h"
#include "app/core/dialogs/custom_report_ui.h"
#include "app/core/dialogs/evaluate_ui.h"
#include "app/core/dialogs/send_report_ui.h"
#include "app/core/dialogs/time_picker_ui.h"
#include "app/core/list/option_list_ui.h"
#include "app/core/screen/about_ui.h"
#include "app/core/screen/eula_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/main/application.h"
#include "tests/app/online/companion.h"
#include "tests/support/scripted_program.h"
#include "tests/support/visitor.h"

namespace quorli {
namespace {

// A page that asks, and hears the answer.
class AskingPage : public CustomUI {
 public:
  const char* GetClassName() const override { return "AskingPage"; }
  std::string GetLayoutFile() const override { return "gallery_list.xml"; }
  void OnMessageBoxResult(const MessageBoxRequest&, DialogResult result) override {
    answer = result;
  }
  // Message boxes answer through the method above, other dialogs by being hidden. Both end in the
  // same field, so the loop needn't know which kind it opened.
  void OnChildHidden(UI& child, DialogResult result) override { answer = result; }

  // Empty until an answer arrives, which sets "not yet" apart from every DialogResult.
  std::optional<DialogResult> answer;
};

template <typename Dialog>
void Ask(AskingPage& page) {
  MakeChild<Dialog>(page).ShowModal();
}

// The options have to be in before the sheet is shown, as the replies click them by their text.
template <typename Sheet>
void AskToChoose(AskingPage& page) {
  auto& sheet = MakeChild<Sheet>(page);
  for (const char* option : {"紅茶", "綠茶"}) sheet.AddOption(option);
  sheet.ShowModal();
}

// The buttons are a template argument, so that each variant is a plain function that fits
// Question::ask.
template <MessageButtons buttons>
void AskWithBox(AskingPage& page) {
  page.ShowMessageBox({.text = "要喝茶嗎？", .buttons = buttons});
}

struct Question {
  void (*ask)(AskingPage& page);
  // Carried out in order; the last one is expected to close the dialog and also names the row in a
  // failure.
  std::vector<std::string> reply;
  DialogResult answer;
};

// Enter has to choose yes where yes, no and cancel are offered. For OptionListUI the typed text
// narrows the list before the click.
const std::vector<Question> kQuestions = {
    {AskWithBox<MessageButtons::kOk>, {"click=OkButton"}, DialogResult::kOk},
    {AskWithBox<MessageButtons::kOkCancel>, {"click=CancelButton"}, DialogResult::kCancel},
    {AskWithBox<MessageButtons::kYesNo>, {"click=NoButton"}, DialogResult::kNo},
    {AskWithBox<MessageButtons::kYesNoCancel>, {"key=enter"}, DialogResult::kYes},
    {AskToChoose<PopupMenuUI>, {"click=綠茶"}, DialogResult::kOk},
    {AskToChoose<OptionListUI>, {"click=SearchEdit", "type=紅", "click=紅茶"}, DialogResult::kOk},
    {Ask<CalendarUI>, {"click=OkButton"}, DialogResult::kOk},
    {Ask<TimePickerUI>, {"click=CancelButton"}, DialogResult::kCancel},
    {Ask<EvaluateUI>, {"click=StarLabel", "click=OKButton"}, DialogResult::kOk},
    {Ask<EULA_UI>, {"click=OkButton"}, DialogResult::kOk},
    {Ask<AboutUI>, {"click=CloseButton"}, DialogResult::kClose},
    {Ask<SendReportUI>, {"click=廣告或洗版"}, DialogResult::kOk},
    {Ask<CancelMessageUI>, {"click=RichEdit", "type=下次", "click=OkButton"}, DialogResult::kOk},
    {Ask<CustomReportUI>, {"click=CancelButton"}, DialogResult::kCancel},
};

TEST(DialogsTest, AnswerThePageThatAsks) {
  UsePrivateHome();
  // Set before the Companion starts, so that its process inherits the settings; the offscreen
  // driver needs no display.
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  setenv("QUORLI_API_SERVER", "127.0.0.1:9", 1);
  const auto visit = [](Visitor& somebody) {
    somebody.See("StartButton");
    AskingPage* page = nullptr;
    somebody.RunBetweenFrames([&] {
      page = &GetUIManager()->Create<AskingPage>();
      page->Open();
    });
    for (const Question& question : kQuestions) {
      somebody.Do("click=10,10");  // as on what leads to the question
      somebody.RunBetweenFrames([&] {
        // Without the reset, the previous row's answer would end the wait below at once.
        page->answer.reset();
        question.ask(*page);
      });
      // Nobody hits what still slides in.
      somebody.WaitUntil([&] {
        // The active screen may be null or of another type. The cast then gives null, and there is
        // no slide to wait for.
        const auto* const dialog = dynamic_cast<CustomUI*>(GetUIManager()->active());
        return !dialog || !dialog->IsSliding();
      });
      for (const std::string& action : question.reply) somebody.Do(action);
      somebody.WaitUntil([&] { return page->answer.has_value(); });
      EXPECT_EQ(page->answer, question.answer) << question.reply.back();
    }
  };
  Companion program([&](const Companion::GoOn&) {
    Application application;
    // Expectations fail inside the program's process, where the test runner can't see them, so
    // they have to be part of the returned result.
    return RunVisit(application, visit) && !testing::Test::HasFailure();
  });
  EXPECT_TRUE(program.EndsWell());
}

}  // namespace
}  // namespace quorli
