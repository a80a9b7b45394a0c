/*
 * Shows the parts that screens are built from: a form, a frame with pages, the drawing helpers,
 * message boxes, lists and option sheets. The small classes at the top name a layout and connect
 * its controls in BindControls, after the base class has done its own binding. The functions below
 * them open a screen directly, or open a SamplePage first and put a message box or sheet over it.
 * Options and modes are set on a sheet before it is shown as a modal.
 */
#include "app/core/drawing.h"
#include "app/core/list/option_list_ui.h"
#include "app/core/screen/child_frame_ui.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/look.h"
#include "tools/viewer/sample_list_ui.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// What lies behind a dialog.
class SamplePage : public CustomUI {
 public:
  const char* GetClassName() const override { return "SamplePage"; }
  std::string GetLayoutFile() const override { return "gallery_list.xml"; }
};

SamplePage& OpenPage(UIManager& manager) {
  auto& page = manager.Create<SamplePage>();
  page.Open();
  return page;
}

// A form that scrolls and grows.
class SampleForm : public CustomUI {
 public:
  const char* GetClassName() const override { return "SampleForm"; }
  std::string GetLayoutFile() const override { return "gallery_form.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomUI::BindControls(context);
    // The layout has to contain an IntroEdit, as the result of Find is used without a check.
    auto& intro = *project().Find<KW_RichEdit>("IntroEdit");
    // The callback is kept by the control it refers to, so the captured reference lasts as long as
    // the callback does.
    intro.on_text_changed = [this, &intro] { FitEditToText(intro); };
  }
  void OnVisibleChanged(bool visible) override {
    if (!visible) return;
    // The callback above reacts to changes of the text, so the starting height is fitted here each
    // time the form appears. The scroll bar is attached after that.
    FitEditToText(*project().Find<KW_RichEdit>("IntroEdit"));
    SetScrollBar(project().Find<KW_Scrollbar>("ScrollBar"));
  }
};

// Pages below a strip of buttons.
class SampleFrameUI : public ChildFrameUI {
 public:
  const char* GetClassName() const override { return "SampleFrameUI"; }
  // Has to match the number of AddPage calls in BindControls.
  int GetPageCount() const override { return 2; }
  void BindControls(ContextObjects& context) override {
    ChildFrameUI::BindControls(context);
    // The order of these calls is the order of the pages: the form first, the plain page second.
    AddPage(MakeChild<SampleForm>(*this));
    AddPage(MakeChild<SamplePage>(*this));
  }
};

// What screens can draw besides their controls.
class SampleShapes : public CustomUI {
 public:
  const char* GetClassName() const override { return "SampleShapes"; }
  std::string GetLayoutFile() const override { return "gallery_shapes.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomUI::BindControls(context);
    // DrawShapes uses no state of the screen, so it can be static and serve as the callback
    // without a capture.
    context.anchor->control().on_after_draw = DrawShapes;
  }

 private:
  static void DrawShapes();
};

// Draws four columns 150 apart, one for each i, and one helper per row. The column picks the
// variant: a corner radius in the first three rows, then a corner, a side, a way to fit a picture
// and an angle.
void SampleShapes::DrawShapes() {
  constexpr Color kNoTint{1, 1, 1, 1};
  const float corners[] = {kBubbleCorner, kButtonCorner, kCardCorner, kSmallCorner};
  Bitmap* const photo = BitmapCache::Get().Find("img/wallpapers/wallpaper_city.png");
  for (int i = 0; i < 4; ++i) {
    const Rect place = Rect::At(20 + 150 * i, 20, 130, 90);
    FillRoundRect(place, 0, look::kCard, corners[i]);
    DrawRoundImage(place.MovedBy(0, 110), 0, photo, kNoTint, corners[i]);
    DrawRoundRectPolygon(place.MovedBy(0, 220), look::kEdge, look::kCard, corners[i]);
    // The casts of i to Corner here and to Side below rely on both enums having the values 0 to 3.
    FillRoundRectCorners(place.MovedBy(0, 330), 0, look::kOwnBubble, 1, static_cast<Corner>(i));
    const Rect bubble = Rect::At(30 + 150 * i, 470, 110, 90);
    // The last argument is a point 30 to the right of and 30 below the bubble's top left corner;
    // for i = 1 the bubble starts at (180, 470) and the point is (210, 500).
    FillBubble(bubble, 0, look::kCard, kCardCorner, static_cast<Side>(i), {30 + 150 * i + 30, 500});
    DrawDot(bubble, look::kBadge);
    Bitmap* const mask = BitmapCache::Get().Find("img/avatar_319px.png");
    const Rect square = Rect::At(20 + 150 * i, 590, 130, 130);
    // The two choices are crossed to cover all four pairs: columns 0 and 1 have no mask, 2 and 3
    // have one, and the odd columns fill while the even ones fit inside.
    DrawBitmapInRect(square, photo, i < 2 ? nullptr : mask, 1, i % 2 ? Fit::kFill : Fit::kInside);
    // The angles are 80, 160, 240 and 320, so even the last pie is not a full circle. The mask is
    // passed by reference here, so the avatar image has to be found.
    FillPie(Rect::At(30 + 150 * i, 740, 110, 110), 0, 80.0f * (static_cast<float>(i) + 1), *mask,
            kNoTint);
  }
}

void OpenMessageBox(UIManager& manager) {
  OpenPage(manager).ShowMessageBox(
      {.text = "要隱藏這個聊天室嗎？<br>有新訊息時，它會再回到清單裡。",
       .buttons = MessageButtons::kYesNo});
}

void OpenLongMessage(UIManager& manager) {
  std::string text = "我們更新了社群的使用規則。";
  // Thirty more copies of one sentence with no line breaks, so the box has to wrap the text itself
  // and cope with its height.
  for (int i = 0; i < 30; ++i)
    text += "發言前先想想別人的感受，不要洗版，也不要公開別人的個人資料。";
  OpenPage(manager).ShowMessageBox({.text = text, .buttons = MessageButtons::kYesNoCancel});
}

void OpenList(UIManager& manager) {
  std::vector<RefPtr<Lesson>> lessons{
      MakeRef<Lesson>("認識財報", "星期一 晚上8:00", 1, true),
      MakeRef<Lesson>("資產負債表怎麼看", "星期三 晚上8:00", 2),
      MakeRef<Lesson>("現金流量表：錢從哪裡來，又到哪裡去了？三個真實的例子", "星期五 晚上8:00", 3,
                      true)};
  // Adds lessons 4 to 29 to the three above, 29 in all, enough for the list to scroll.
  for (int i = 4; i < 30; ++i) {
    lessons.push_back(MakeRef<Lesson>("第 " + std::to_string(i) + " 課", "之後公布", i));
  }
  manager.Create<SampleListUI>(std::move(lessons)).Open();
}

void OpenEmptyList(UIManager& manager) {
  auto& list = manager.Create<SampleListUI>(std::vector<RefPtr<Lesson>>());
  list.Open();
  // The list starts with no lessons, so this refresh after opening has nothing to add and leaves
  // it empty.
  list.RefreshItems();
}

// The sheet is made as a child of a freshly opened page and returned hidden, so the caller can
// still add options before showing it.
template <typename Sheet>
Sheet& MakeSheet(UIManager& manager, std::string_view title) {
  auto& sheet = MakeChild<Sheet>(OpenPage(manager));
  sheet.SetTitle(title);
  return sheet;
}

void OpenMenu(UIManager& manager) {
  auto& menu = MakeSheet<PopupMenuUI>(manager, "許庭瑜");
  for (const char* text : {"傳訊息", "設為管理員", "靜音", "請他離開"}) menu.AddOption(text);
  menu.ShowModal();
}

// Fills in the eight options that OpenRooms and OpenCities share. Each of them adds one more and
// its own settings, then shows the sheet.
OptionListUI& MakeRooms(UIManager& manager) {
  auto& rooms = MakeSheet<OptionListUI>(manager, "轉傳到");
  for (const char* text : {"存股小島", "晨讀財報", "週末咖啡桌遊團", "日文一起背單字",
                           "新手投資互助會", "親子露營", "三更半夜讀書會", "貓咪日常"}) {
    rooms.AddOption(text);
  }
  return rooms;
}

void OpenRooms(UIManager& manager) {
  OptionListUI& rooms = MakeRooms(manager);
  const auto coffee = MakeRef<ImageData>();
  coffee->bitmap = BitmapCache::Get().Find("img/community_coffee.png");
  // Only this ninth option is given an image record, so with images switched on the list shows
  // rows with and without one.
  rooms.AddOption("公館桌遊", "", true).record = coffee;
  rooms.SetShowImages(true);
  rooms.SetSelectMode(SelectMode::kSeveral);
  rooms.ShowModal();
}

// The select mode is left at its default here, while OpenRooms allows several choices.
void OpenCities(UIManager& manager) {
  OptionListUI& cities = MakeRooms(manager);
  cities.AddOption("台北市", "", true);
  cities.ShowSearchPanel(false);
  cities.ShowModal();
}

// The dialog samples open "samplelistui" and "gallery_form" by name as their background, so
// renaming either breaks them too.
const SampleRegistration kSamples({
    {"gallery_form", [](UIManager& manager) { manager.Create<SampleForm>().Open(); }},
    {"gallery_shapes", [](UIManager& manager) { manager.Create<SampleShapes>().Open(); }},
    {"samplelistui", OpenList},
    {"nodataui", OpenEmptyList},
    {"sampleframeui", [](UIManager& manager) { manager.Create<SampleFrameUI>().Open(); }},
    {"popupmenuui", OpenMenu},
    {"optionlistui", OpenRooms},
    {"optionlistui_one", OpenCities},
    {"cmessageboxui", OpenMessageBox},
    {"cmessageboxui_long", OpenLongMessage},
});

}  // namespace
}  // namespace quorli
