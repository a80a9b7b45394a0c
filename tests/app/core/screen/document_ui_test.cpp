/*
 * Shows documents in modal dialogs and checks how they are answered, read by keys and wheel, and
 * replaced. The fixture hangs a dialog below a page, whose answers collect the results as
 * dialog=number. Agreeing gives 1 and declining 2, while the plain document gives 0.
 */
#include "app/core/screen/document_ui.h"

#include "app/core/screen/about_ui.h"
#include "app/core/screen/eula_ui.h"
#include "kit/ui/html/html_viewer.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

class DocumentUITest : public StageFixture {
 protected:
  // The name set here is what the answers begin with. The wait lets the dialog finish appearing
  // before keys are sent.
  template <typename T>
  T& OpenDialog() {
    T& dialog = MakeChild<T>(page_);
    dialog.SetName("dialog");
    dialog.LoadDocument("eula.html");
    dialog.ShowModal();
    Do("wait=0.5");
    return dialog;
  }

  TestPage& page_ = Open<TestPage>();
};

TEST_F(DocumentUITest, EndsWithTheAnswerToTheTerms) {
  auto& terms = OpenDialog<EULA_UI>();
  struct Case {
    const char* action;
    const char* answer;
  };
  for (const Case& c : {Case{"click=OkButton", "dialog=1"}, Case{"click=CancelButton", "dialog=2"},
                        Case{"key=escape", "dialog=2"}}) {
    terms.ShowModal();
    Do(c.action);
    // Taking the answers out leaves the list empty for the next round.
    EXPECT_THAT(std::exchange(page_.answers, {}), ElementsAre(c.answer)) << c.action;
  }
}

// Whoever reads on with the keys chooses nothing by it.
TEST_F(DocumentUITest, KeysReadTheTermsAndAgreeOnlyWhenAskedTo) {
  auto& terms = OpenDialog<EULA_UI>();
  const auto& bar = terms.project().Find<KW_HTMLViewer>("HTMLViewer")->scrollbar();
  // No button has the focus yet, so Enter must not agree to anything.
  Do("key=enter");
  EXPECT_TRUE(terms.IsVisible());
  for (const char* button : {"OkButton", "CancelButton"}) {
    Do("key=tab");
    EXPECT_TRUE(terms.project().Find(button)->focused());
    const int before = bar.value();
    // The arrow scrolls the text although a button has the focus, and the button keeps it.
    Do("key=down");
    EXPECT_GT(bar.value(), before);
    EXPECT_TRUE(terms.project().Find(button)->focused());
  }
  // The loop ended on CancelButton, hence the answer 2.
  Do("key=enter");
  EXPECT_THAT(page_.answers, ElementsAre("dialog=2"));
}

TEST_F(DocumentUITest, FadesAwayOnceUnlessToldOtherwise) {
  auto& document = OpenDialog<AboutUI>();
  Do("click=CloseButton");
  // Comes during the fade and must not give a second answer.
  Do("key=escape");
  EXPECT_TRUE(document.IsVisible());
  Do("wait=0.5");
  EXPECT_FALSE(document.IsVisible());
  EXPECT_THAT(std::exchange(page_.answers, {}), ElementsAre("dialog=0"));

  document.SetAnimated(false);
  document.ShowModal();
  Do("key=escape");
  // Without animation the answer is there at once, with no wait.
  EXPECT_THAT(page_.answers, ElementsAre("dialog=0"));
}

TEST_F(DocumentUITest, ShowsEachDocumentFromTheTop) {
  auto& terms = OpenDialog<EULA_UI>();
  auto& viewer = *terms.project().Find<KW_HTMLViewer>("HTMLViewer");
  Do("hover=HTMLViewer");
  Do("wheel=-5");
  const int scrolled = viewer.scrollbar().value();
  EXPECT_GT(scrolled, 0);
  Do("key=page_down");
  EXPECT_GT(viewer.scrollbar().value(), scrolled);
  Do("key=end");
  EXPECT_EQ(viewer.scrollbar().value(), viewer.scrollbar().max());

  terms.LoadDocument("contract.html", "<p>林小美，台北市</p>");
  EXPECT_EQ(viewer.scrollbar().value(), 0);
  // The second argument is added after the document itself; the length below shows that the
  // document is still there.
  EXPECT_THAT(viewer.text(), EndsWith("<p>林小美，台北市</p>"));
  EXPECT_GT(viewer.text().size(), 500u);

  terms.LoadDocument("missing.html");
  // A file that can't be found empties the view, so the contract doesn't stay under another name.
  EXPECT_THAT(viewer.text(), IsEmpty());
}

}  // namespace
}  // namespace quorli
