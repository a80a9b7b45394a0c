/*
 * Checks what a screen does with things that arrive later: answers to calls, results of children,
 * picked files and pasted pictures. Callbacks note what they heard in a shared list, and the tests
 * look at it before and after letting time pass. An answer belongs to the visit in which it was
 * asked for, so leaving the screen drops it. The last test covers controls that a layout doesn't
 * have.
 */
#include "app/core/screen/handler_ui.h"

#include "app/backend/calls/people_calls.h"
#include "app/core/overlays/loading_ui.h"
#include "kit/base/debug_log.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/support/memory_clipboard.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class HandlerTest : public ScreenTest {
 protected:
  HandlerTest() { SignIn(); }

  void Ask(CustomUI& screen) {
    screen.Await(blockUser(store_, "2"),
                 [this](const Reply& reply) { heard_.push_back(reply.ok()); });
  }
  void Settle() { stage_.Wait(1); }

  // Each page is the parent of the next, so the three must be declared in this order.
  TestPage& home_ = Open<TestPage>();
  TestPage& page_ = MakeChild<TestPage>(home_);
  TestPage& child_ = MakeChild<TestPage>(page_);
  std::vector<bool> heard_;
};

TEST_F(HandlerTest, AnAnswerReachesOnlyTheVisitThatAsked) {
  // What counts is the visit, not whether the page is visible. A page that was left and opened
  // again is in sight when the answer comes, yet must not hear it; one that is covered by its own
  // child must.
  const struct {
    const char* name;
    std::function<void()> meanwhile;
    bool is_heard;
  } cases[] = {
      {"stays", [] {}, true},
      {"opens a child", [&] { page_.SlideOutTo(child_); }, true},
      {"leaves", [&] { page_.SlideBack(); }, false},
      {"leaves and comes again", [&] { page_.SlideBack(), Settle(), home_.SlideOutTo(page_); },
       false},
      {"changes its subject", [&] { page_.DropAnswers(); }, false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // Undoes whatever the last case left open, so that each starts with a new visit to the page.
    home_.HideChildren();
    home_.SetVisible(true);
    home_.SlideOutTo(page_);
    Settle();
    heard_.clear();
    Ask(page_);
    test.meanwhile();
    Settle();
    Answer("blockUser");
    EXPECT_EQ(heard_.size(), test.is_heard ? 1u : 0u);
  }
}

TEST_F(HandlerTest, ACallThatIsNotSentFails) {
  store_.ResetSession();
  Ask(home_);
  // The failure isn't reported from within Await but a little later, so the caller can finish its
  // own work first.
  EXPECT_THAT(heard_, IsEmpty());
  Settle();
  EXPECT_THAT(heard_, ElementsAre(false));
}

TEST_F(HandlerTest, AChildsResultArrivesWhenTheOpenerIsBack) {
  home_.SlideOutTo(page_, [&](DialogResult result) {
    // Taken inside the callback: by then the opener must already be visible and know that it is
    // being returned to.
    heard_ = {result == DialogResult::kOk, home_.IsVisible(), home_.IsReturning()};
  });
  Settle();
  page_.SlideBack(DialogResult::kOk);
  Settle();
  EXPECT_THAT(heard_, ElementsAre(true, true, true));
}

TEST_F(HandlerTest, AGuardedAlbumIsAskedForBeforeItOpens) {
  // Refuses until the permission has been requested, then hands over one file.
  struct GuardedAlbum : PickingDialog {
    GuardedAlbum() : PickingDialog({PickedFile()}) {}
    bool NeedsAlbumPermission() const override { return !is_allowed; }
    void RequestAlbumPermission() override { is_allowed = true; }
    bool is_allowed = false;
  };
  ImageFileDialog::Install(std::make_unique<GuardedAlbum>());
  const auto pick = [this] {
    home_.PickFiles({}, [this](const auto&) { heard_.push_back(true); });
    Settle();
  };
  pick();
  // Agreeing only requests the permission; the album opens with the next pick.
  Do("click=YesButton");
  Settle();
  EXPECT_THAT(heard_, IsEmpty());
  pick();
  EXPECT_THAT(heard_, ElementsAre(true));
  RemoveServices();
}

TEST_F(HandlerTest, APictureThatIsStillComingHoldsNobodyUp) {
  // Keeps the callback instead of calling it, so the picture is on its way until the test hands it
  // over.
  struct SlowClipboard : MemoryClipboard {
    void GetBitmap(std::function<void(const PastedPicture&)> on_picture) override {
      hand_over = std::move(on_picture);
    }
    std::function<void(const PastedPicture&)> hand_over;
  };
  stage_.manager().Create<LoadingUI>().Open(/*activate=*/false);
  TestPage& form = Open<TestPage>("gallery_form.xml");
  form.project().Find("NoticeSwitch")->on_click = [this] { heard_.push_back(true); };
  SetClipboard(std::make_unique<SlowClipboard>());
  std::string pasted;
  form.PastePicture([&](const std::string& file) { pasted = file; });
  Settle();
  // The waiting screen is there, but a pending picture must not make it catch this click.
  Do("click=NoticeSwitch");
  EXPECT_THAT(heard_, ElementsAre(true));
  static_cast<SlowClipboard*>(GetClipboard())->hand_over({.file = "picture.png"});
  EXPECT_EQ(pasted, "picture.png");
  SetClipboard(nullptr);
}

TEST_F(HandlerTest, AMistypedControlFailsTheScreen) {
  struct Mistyped : TestPage {
    void BindControls(ContextObjects& context) override {
      TestPage::BindControls(context);
      // The layout has no control of this name, which has to make Open fail and not just leave a
      // button dead.
      OnClick("SubmitButon", [] {});
    }
  };
  std::string log;
  // The sink writes to a local string, so it is taken out again before the test ends.
  SetDebugLogSink([&](std::string_view line) { log += line; });
  EXPECT_FALSE(stage_.manager().Create<Mistyped>().Open());
  SetDebugLogSink(nullptr);
  EXPECT_THAT(log, testing::AllOf(HasSubstr("gallery_list"), HasSubstr("SubmitButon")));
}

}  // namespace
}  // namespace quorli
