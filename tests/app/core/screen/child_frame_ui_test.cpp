/*
 * Opens a frame with two child pages and switches between them by button and by event. The frame
 * shows one page at a time, below its strip of buttons, and remembers the choice while it is
 * hidden.
 */
#include "app/core/screen/child_frame_ui.h"

#include "app/core/screen/lazy_screen.h"
#include "kit/ui/controls/button.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

class FormPage : public TestPage {
 public:
  FormPage() : TestPage("gallery_form.xml", "form") {}
  const char* GetClassName() const override { return "FormPage"; }
};

class TestFrame : public ChildFrameUI {
 public:
  const char* GetClassName() const override { return "SampleFrameUI"; }
  int GetPageCount() const override { return 2; }
  // The base class binds first. The order of AddPage then decides the buttons: PageButton1 shows
  // the form, PageButton2 the list.
  void BindControls(ContextObjects& context) override {
    ChildFrameUI::BindControls(context);
    AddPage(MakeChild<FormPage>(*this));
    AddPage(MakeChild<TestPage>(*this));
  }
};

TEST_F(StageFixture, AFrameShowsOnePageBelowItsButtons) {
  auto& frame = Open<TestFrame>();
  UI& form = *frame.FindChild("form");
  UI& list = *frame.FindChild("page");
  const int strip = frame.project().Find("TopPanel")->bottom();
  EXPECT_TRUE(form.IsVisible());
  EXPECT_EQ(form.GetPosition().y, strip);

  Do("click=PageButton2");
  EXPECT_FALSE(form.IsVisible());
  EXPECT_TRUE(list.IsVisible());
  EXPECT_EQ(list.GetPosition().y, strip);
  EXPECT_TRUE(frame.project().Find<KW_Button>("PageButton2")->down());
  EXPECT_FALSE(frame.project().Find<KW_Button>("PageButton1")->down());

  // A class name in the event wins over the number. Without one, 1 counts from zero and means the
  // second page.
  frame.SendEvent(UIEventId::kChildPageRequested, 1, std::string("FormPage"));
  EXPECT_TRUE(form.IsVisible());
  frame.SendEvent(UIEventId::kChildPageRequested, 1);
  EXPECT_TRUE(list.IsVisible());

  frame.SetVisible(false);
  frame.SetActive(true);
  EXPECT_TRUE(list.IsVisible());
}

}  // namespace
}  // namespace quorli
