/*
 * Opens the program's layouts and samples on a Stage, acts on them as a user would with keys and
 * clicks, and checks what is in sight, focused or logged. StageTest mounts the assets and gathers
 * the log; SampleTest repeats its tests for the name of each sample. A sample needs the private
 * home and the string presets before it is opened, and time to settle before it is judged. The
 * stage has to be gone before the services and the sample store are dropped.
 */
#include "tools/viewer/stage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "app/core/input/text_focus.h"
#include "app/core/screen/custom_ui.h"
#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "platform/soft_keyboard.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/private_home.h"
#include "tests/support/paths.h"
#include "tests/support/sight.h"
#include "texts/common.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

class StageTest : public testing::Test {
 protected:
  StageTest() {
    EXPECT_TRUE(MountArchive(AssetArchiveFile(), "assets", ""));
    SetDebugLogSink([this](std::string_view line) { log_ += line; });
  }
  ~StageTest() override {
    // The sink writes to log_ of this object, so it has to be taken away before the object goes.
    SetDebugLogSink(nullptr);
    ResetFileSystem();
  }

  std::string log_;
};

// Only stretched images are looked at: one without a bitmap fails, while an image that isn't
// stretched may lack its bitmap and still pass.
bool HasAllPictures(const KW_Object& object) {
  return std::ranges::none_of(object.GetProperties(), [](const KW_Property& property) {
    const auto* const image = std::get_if<KW_Image>(&property.value);
    return image && image->stretch && !image->bitmap;
  });
}

TEST_F(StageTest, EveryLayoutOpens) {
  Stage stage({640, 960});
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator(SourceFile("assets/screens"))) {
    const std::string name = entry.path().stem();
    UI* const screen = stage.OpenLayout(name);
    ASSERT_TRUE(screen) << name;
    for (const auto& object : screen->project().objects()) {
      EXPECT_TRUE(HasAllPictures(*object)) << name << ": " << object->name();
    }
    screen->Close();
    ++count;
  }
  // Without this a folder with no layouts would pass, as the loop would have checked nothing.
  EXPECT_GT(count, 0);
  EXPECT_EQ(log_, "");
}

// What no sample shows is looked at by nobody, and by none of the tests below.
TEST_F(StageTest, EveryScreenHasASample) {
  UsePrivateHome();
  LoadStringPresets();
  std::set<std::string> unseen;
  for (const auto& entry : std::filesystem::directory_iterator(SourceFile("assets/screens"))) {
    const std::string name = entry.path().stem();
    // The gallery layouts need no sample. The others are kept by file name and struck off as
    // samples show them, so what remains at the end is what no sample shows.
    if (!name.starts_with("gallery_")) unseen.insert(name + ".xml");
  }
  for (const auto& [name, open] : GetSamples()) {
    {
      // The inner block destroys the stage before the services and the sample store that its
      // screens use are dropped.
      Stage stage({640, 960});
      open(stage.manager());
      stage.Wait(0.1f);
      for (const UI* screen : stage.manager().screens()) {
        if (!screen->IsVisible()) continue;
        // A layout is matched by the class name in lower case, so ChatInputUI strikes off
        // chatinputui.xml. A CustomUI also strikes off the file that it names itself.
        unseen.erase(LowerAscii(screen->GetClassName()) + ".xml");
        const auto* const custom = dynamic_cast<const CustomUI*>(screen);
        if (custom) unseen.erase(custom->GetLayoutFile());
      }
    }
    RemoveServices();
    DropSampleStore();
  }
  EXPECT_THAT(unseen, testing::IsEmpty());
}

class SampleTest : public StageTest, public testing::WithParamInterface<std::string> {
  // Runs after the test's body, when its local stage is already destroyed, and before the
  // destructor of StageTest resets the file system.
  void TearDown() override {
    RemoveServices();
    DropSampleStore();
  }
};

// A mistyped name of a control, a picture or a text leaves a line in the log.
TEST_P(SampleTest, OpensWithACleanLog) {
  UsePrivateHome();
  LoadStringPresets();
  Stage stage({640, 960});
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  EXPECT_EQ(log_, "");
}

// The question is known by its text in the current string table, not by the class of its screen.
// Hidden screens and those without a TextLabel don't count.
bool IsAskedToDiscard(const UIManager& manager) {
  return std::ranges::any_of(manager.screens(), [](const UI* screen) {
    const auto* const text = screen->project().Find<KW_Label>("TextLabel");
    return screen->IsVisible() && text && text->caption() == GetText(Text::AskDiscardInput);
  });
}

// While a dialog is open, no key reaches the room behind it; Escape leads back there.
TEST_P(SampleTest, LeavesTheDraftBehindADialogAlone) {
  UsePrivateHome();
  LoadStringPresets();
  ImageFileDialog::Install(std::make_unique<PickingDialog>());
  Stage stage({640, 960});
  ASSERT_TRUE(OpenSample("chatsessionui", stage.manager()));
  stage.Wait(0.1f);
  ASSERT_TRUE(stage.Do("type=草稿"));
  const UI& bar = *stage.manager().FindUI("ChatInputUI");
  const auto& draft = *bar.project().Find<KW_EditBase>("ChatEdit");
  // Opened on the same stage, above the room. A sample that leaves the chat bar enabled ends the
  // loop below before its first key.
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  for (const char* action : {"type=x", "key=tab", "key=space", "key=enter", "key=escape",
                             "key=escape", "key=escape", "key=escape"}) {
    // Checked before each action, since a key pressed once the bar is free again would go to the
    // draft and change it. The four escapes leave room for several dialogs on top of each other.
    if (bar.IsEnabled()) break;
    EXPECT_TRUE(stage.Do(action));
    if (IsAskedToDiscard(stage.manager())) stage.Do("click=YesButton");
    stage.Wait(0.5f);
  }
  EXPECT_TRUE(bar.IsEnabled()) << "the dialog stays";
  EXPECT_EQ(draft.text(), "草稿");
}

// Where something could be typed that belongs to a form.
KW_EditBase* FindFormField(UIManager& manager) {
  // Text in these fields is no part of a form, so closing their screen may drop it without a
  // question.
  constexpr std::string_view kNotOfAForm[] = {"SearchEdit", "TextEdit", "ChatEdit", "QuantityEdit"};
  for (KW_Control* control : manager.desktop().controls()) {
    auto* const field = dynamic_cast<KW_EditBase*>(control);
    if (!field || !field->visible() || !field->pickable() || field->IsSecret()) continue;
    if (!manager.desktop().TakesInput(*field)) continue;
    const std::string& name = field->project()->FindObjectByControl(field)->name();
    if (std::ranges::find(kNotOfAForm, name) == std::end(kNotOfAForm)) return field;
  }
  return nullptr;
}

TEST_P(SampleTest, LosesNothingThatWasTyped) {
  UsePrivateHome();
  LoadStringPresets();
  constexpr const char* kWaysOut[] = {"key=escape", "click=BackButton", "click=CancelButton",
                                      "click=CloseButton", "click=5,5"};
  for (const bool is_filled_in : {false, true}) {
    for (const char* way_out : kWaysOut) {
      DropSampleStore();  // its pictures belong to the last stage
      Stage stage({640, 960});
      ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
      stage.Wait(0.5f);
      KW_EditBase* const field = FindFormField(stage.manager());
      // Ends the whole test, not just this round: a sample without a form field has nothing to
      // lose, whichever way out is taken.
      if (!field) return;
      UI& form = *stage.manager().FindUIByControl(field);
      if (is_filled_in) {
        field->SetFocus();
        stage.Do("type=5");
        stage.Do("key=escape");  // only leaves the field
      }
      // Taken after the typing, so it is what the field must still hold if the form closes without
      // a question.
      const std::string text = field->text();
      // Do reports false if the screen has no such button, and then there is nothing to check for
      // this way out.
      if (!stage.Do(way_out)) continue;
      const bool asks = IsAskedToDiscard(stage.manager());
      EXPECT_FALSE(asks && !is_filled_in) << way_out;
      stage.Wait(1);
      // Nothing is lost if the question came up or the form stayed open. A form that closed
      // silently is shown again, and must have kept its text.
      if (asks || form.IsVisible()) continue;
      form.SetActive(true);
      EXPECT_EQ(field->text(), text) << way_out;
    }
  }
}

std::string DescribeControl(const KW_Control& control) {
  return control.project()->FindObjectByControl(&control)->name();
}

TEST_P(SampleTest, TabLeadsOnlyToWhatCanBeClicked) {
  UsePrivateHome();
  LoadStringPresets();
  Stage stage({640, 960});
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  KW_Desktop& desktop = stage.manager().desktop();
  std::vector<const KW_Control*> stops;
  // Ends when Tab can't be pressed, nothing has the focus, or a stop comes up for the second time,
  // so a closed round can't run forever.
  while (stage.Do("key=tab") && desktop.focus() &&
         std::ranges::count(stops, desktop.focus()) == 0) {
    stage.Wait(0.3f);  // until the page has scrolled there
    const KW_Control& stop = *desktop.focus();
    stops.push_back(&stop);
    const Point middle{(stop.left() + stop.right()) / 2, (stop.top() + stop.bottom()) / 2};
    // A field is really clicked and must have the focus afterwards. Other controls are only looked
    // up at their middle, because a click would set them off and could change the screen in the
    // midst of the walk.
    if (dynamic_cast<const KW_EditBase*>(&stop)) {
      stage.Do("click=" + std::to_string(middle.x) + "," + std::to_string(middle.y));
      EXPECT_TRUE(stop.focused()) << DescribeControl(stop);
    } else {
      EXPECT_EQ(desktop.ControlAt(middle.x, middle.y), &stop) << DescribeControl(stop);
    }
  }
}

// Reports that no keyboard was shown or hidden, so that fields are used as with a real keyboard.
class NoKeyboard : public SoftKeyboard {
 public:
  bool Show(const std::string&, int, int) override { return false; }
  bool Hide() override { return false; }
};

// What Tab leads to from the control that has the focus, until it is back there.
std::vector<std::string> WalkRound(Stage& stage, bool back) {
  // Bounds the walk if Tab gets caught in a round that doesn't include the first control.
  constexpr int kMostSteps = 200;
  const KW_Desktop& desktop = stage.manager().desktop();
  const KW_Control* const first = desktop.focus();
  const KW_Control* last = first;
  std::vector<std::string> stops;
  for (int i = 0; i < kMostSteps; ++i) {
    if (back) stage.input().KeyDown(KeyCode::kShift);
    stage.input().KeyDown(KeyCode::kTab);
    stage.input().KeyUp(KeyCode::kTab);
    if (back) stage.input().KeyUp(KeyCode::kShift);
    stage.Wait(0.3f);  // until the page has scrolled there
    const KW_Control* const focus = desktop.focus();
    // The first control isn't listed itself. With stops A, B and C, a walk from A gives B, C
    // forwards and C, B backwards, which is why the caller reverses one of them.
    if (focus == first || !focus) break;
    // A table has stops of its own.
    if (std::exchange(last, focus) != focus) stops.push_back(DescribeControl(*focus));
  }
  return stops;
}

// Some controls are shown only while a field is written in, which also grows with its text.
TEST_P(SampleTest, TabLeadsRoundAllStopsEitherWay) {
  UsePrivateHome();
  LoadStringPresets();
  SoftKeyboard::Install(std::make_unique<NoKeyboard>());
  Stage stage({640, 960});
  KW_Desktop& desktop = stage.manager().desktop();
  const TextFocus text_focus(desktop);
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  stage.Do("key=tab");
  stage.Wait(0.3f);
  // Goes through a copy, because a new text can make controls appear or vanish and so change the
  // desktop's own list.
  for (KW_Control* control : std::vector(desktop.controls())) {
    auto* const field = dynamic_cast<KW_RichEdit*>(control);
    if (field && desktop.TakesInput(*field)) field->SetText("1\n2\n3\n4");
  }
  std::vector<std::string> stops = WalkRound(stage, /*back=*/false);
  std::ranges::reverse(stops);
  EXPECT_EQ(WalkRound(stage, /*back=*/true), stops);
  // text_focus is destroyed before the stage, whose desktop must not call it any more.
  desktop.on_focus_changed = nullptr;
}

// The vertical bars of what is in sight, and of what it contains.
std::vector<const KW_Scrollbar*> FindScrollbars(const UIManager& manager) {
  std::vector<const KW_Scrollbar*> bars;
  const auto add = [&bars](const KW_Control& control) {
    const auto* const bar = dynamic_cast<const KW_Scrollbar*>(&control);
    if (bar && bar->HasRange() && !bar->IsHorizontal()) bars.push_back(bar);
  };
  for (const UI* screen : manager.screens()) {
    if (!screen->IsVisible() || !screen->IsEnabled()) continue;
    for (const auto& object : screen->project().objects()) {
      add(object->control());
      // The bar inside a text field is left out, as it moves the field's text and not the page.
      if (!object->control().visible() || dynamic_cast<const KW_EditBase*>(&object->control()))
        continue;
      for (const auto& child : object->control().children()) add(*child);
    }
  }
  return bars;
}

TEST_P(SampleTest, KeysScrollWhatIsLongerThanTheWindow) {
  UsePrivateHome();
  LoadStringPresets();
  // Smaller than the window of the other tests, so that more samples have something to scroll.
  Stage stage({480, 760});
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  const std::vector<const KW_Scrollbar*> bars = FindScrollbars(stage.manager());
  if (bars.empty()) return;
  // With the focus in a field, Home and End would move its cursor instead of the page.
  stage.manager().desktop().SetFocus(nullptr);
  const auto press = [&](const std::string& key) {
    stage.Do("key=" + key);
    stage.Wait(0.5f);
    std::vector<int> values;
    for (const KW_Scrollbar* bar : bars) values.push_back(bar->value());
    return values;
  };
  const std::vector<int> top = press("home");
  // Compares the values of all bars together: one that has moved is enough, as a sample may have
  // bars that these keys don't reach.
  EXPECT_NE(press("end"), top);
}

// What a click at that point is aimed at: a control, or what it draws there.
const void* FindAim(const KW_Desktop& desktop, Point point) {
  // The control's own lookup takes a point relative to its corner: for a control at 100, a click
  // at 130 is 30. The result is only compared as an address, and is null where nothing is hit.
  const KW_Control* const control = desktop.ControlAt(point.x, point.y);
  const void* const part =
      control && control->identify
          ? control->identify(point.x - control->left(), point.y - control->top())
          : nullptr;
  return part ? part : control;
}

TEST_P(SampleTest, APressMovesNothingUnderThePointer) {
  UsePrivateHome();
  LoadStringPresets();
  Stage stage({640, 960});
  KW_Desktop& desktop = stage.manager().desktop();
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  // The result is ignored, since a sample without this button is tested as it is.
  stage.Do("click=EmojiButton");  // the stickers close with a click beside them
  for (const auto& [name, place] : ListTargets(desktop)) {
    const void* const aim = FindAim(desktop, place);
    stage.input().PointerDown(0, place);
    stage.Wait(0.05f);
    // Where nothing has taken the press, a shift does no harm. Otherwise the aim must be what it
    // was before the press, or letting go would hit something else.
    const bool may_be_clicked = desktop.pressed();
    EXPECT_TRUE(!may_be_clicked || FindAim(desktop, place) == aim) << name;
    // The press is dropped instead of released, so no click is carried out and the next target
    // meets the same screen.
    desktop.CancelPress();
  }
}

// Whoever has pressed Enter to get here may do it again.
TEST_P(SampleTest, BeginsWithNoButtonThatEnterWouldPress) {
  // A document closes, a question is answered, and the first way to sign in opens its form.
  constexpr std::string_view kHarmless[] = {"AboutUI", "CMessageBoxUI", "LoginSelectUI"};
  UsePrivateHome();
  LoadStringPresets();
  Stage stage({640, 960});
  ASSERT_TRUE(OpenSample(GetParam(), stage.manager()));
  stage.Wait(0.5f);
  // Null if nothing has the focus or if it is no button, and Enter then presses nothing.
  const auto* const button = dynamic_cast<const KW_Button*>(stage.manager().desktop().focus());
  if (!button) return;
  EXPECT_THAT(kHarmless, testing::Contains(stage.manager().FindUIByControl(button)->GetClassName()))
      << DescribeControl(*button);
}

// Called while the tests are being registered, before a fixture exists, so it can't depend on
// mounted assets.
std::vector<std::string> GetSampleNames() {
  const auto names = std::views::keys(GetSamples());
  return {names.begin(), names.end()};
}

// A sample's name becomes part of the test's name, so it has to be unique and made of letters,
// digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, SampleTest, testing::ValuesIn(GetSampleNames()),
                         [](const auto& info) { return info.param; });

TEST_F(StageTest, DoesWhatAPersonWould) {
  Stage stage({640, 960});
  const UI* const screen = stage.OpenLayout("gallery_parts");
  ASSERT_TRUE(screen);
  const auto& box = *screen->project().Find<KW_CheckBox>("SoundCheck");
  EXPECT_TRUE(stage.Do("click=SoundCheck"));
  EXPECT_TRUE(box.checked());
  // Other tests rely on this false, for a missing control as for an unknown action, to tell that a
  // way out doesn't exist.
  EXPECT_FALSE(stage.Do("click=Nothing"));
  EXPECT_FALSE(stage.Do("kick=SoundCheck"));
}

// Texts, pictures and animations are all made again.
TEST_F(StageTest, AScreenLooksTheSameAfterALostContext) {
  OffscreenWindow window(750, 1334);
  RenderDevice& device = window.device();
  KW_Desktop desktop;
  KW_Project project(desktop);
  ASSERT_TRUE(project.Load("gallery_table.xml"));
  project.AttachToDesktop();
  // A standing clock gives the animations the same frame in both drawings.
  SetClockForTest(0);
  const auto draw = [&] {
    device.Clear(0xFFFFFFFF);
    device.Begin2D();
    desktop.Render();
    EXPECT_TRUE(device.End2D());
    return window.ReadPixels().bytes;
  };
  const std::vector<uint8_t> before = draw();

  // Textures and device resources belong to the old context, so they are released before it is
  // replaced and made again after it.
  BitmapCache::Get().ReleaseTextures();
  device.ReleaseResources();
  window.ReplaceContext();
  device.CreateResources();
  EXPECT_TRUE(draw() == before);
  ReleaseClockForTest();
  BitmapCache::Get().Purge();
}

}  // namespace
}  // namespace quorli
