#include "tools/viewer/samples.h"

#include <functional>
#include <map>

#include "app/core/custom_ui.h"
#include "app/core/drawing.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/look.h"
#include "kit/ui/rich_edit.h"
#include "tools/viewer/sample_list_ui.h"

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
    auto& intro = *project().Find<KW_RichEdit>("IntroEdit");
    intro.on_text_changed = [this, &intro] { FitEditToText(intro); };
  }
  void OnVisibleChanged(bool visible) override {
    if (!visible) return;
    FitEditToText(*project().Find<KW_RichEdit>("IntroEdit"));
    SetScrollBar(project().Find<KW_Scrollbar>("ScrollBar"));
  }
};

// What screens can draw besides their controls.
class SampleShapes : public CustomUI {
 public:
  const char* GetClassName() const override { return "SampleShapes"; }
  std::string GetLayoutFile() const override { return "gallery_shapes.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomUI::BindControls(context);
    context.anchor->control().on_after_draw = DrawShapes;
  }

 private:
  static void DrawShapes();
};

void SampleShapes::DrawShapes() {
  constexpr Color kNoTint{1, 1, 1, 1};
  const float corners[] = {kBubbleCorner, kButtonCorner, kCardCorner, kSmallCorner};
  Bitmap* const photo = BitmapCache::Get().Find("img/wallpapers/wallpaper_city.png");
  for (int i = 0; i < 4; ++i) {
    const Rect place = Rect::At(20 + 150 * i, 20, 130, 90);
    FillRoundRect(place, 0, look::kCard, corners[i]);
    DrawRoundImage(place.MovedBy(0, 110), 0, photo, kNoTint, corners[i]);
    DrawRoundRectPolygon(place.MovedBy(0, 220), look::kEdge, look::kCard, corners[i]);
    FillRoundRectCorners(place.MovedBy(0, 330), 0, look::kOwnBubble, 1, static_cast<Corner>(i));
    const Rect bubble = Rect::At(30 + 150 * i, 470, 110, 90);
    FillBubble(bubble, 0, look::kCard, kCardCorner, static_cast<Side>(i), {30 + 150 * i + 30, 500});
    DrawDot(bubble, look::kBadge);
    Bitmap* const mask = BitmapCache::Get().Find("img/avatar_319px.png");
    const Rect square = Rect::At(20 + 150 * i, 590, 130, 130);
    DrawBitmapInRect(square, photo, i < 2 ? nullptr : mask, 1, i % 2 ? Fit::kFill : Fit::kInside);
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
  for (int i = 0; i < 30; ++i)
    text += "發言前先想想別人的感受，不要洗版，也不要公開別人的個人資料。";
  OpenPage(manager).ShowMessageBox({.text = text, .buttons = MessageButtons::kYesNoCancel});
}

void OpenList(UIManager& manager) {
  static std::vector<Lesson> lessons;
  lessons = {{"認識財報", "星期一 晚上8:00", 1, true},
             {"資產負債表怎麼看", "星期三 晚上8:00", 2},
             {"現金流量表：錢從哪裡來，又到哪裡去了？三個真實的例子", "星期五 晚上8:00", 3, true}};
  for (int i = 4; i < 30; ++i) {
    lessons.push_back({"第 " + std::to_string(i) + " 課", "之後公布", static_cast<float>(i)});
  }
  manager.Create<SampleListUI>(lessons).Open();
}

void OpenEmptyList(UIManager& manager) {
  static std::vector<Lesson> lessons;
  auto& list = manager.Create<SampleListUI>(lessons);
  list.Open();
  list.RefreshItems();
}

const std::map<std::string, std::function<void(UIManager&)>> kSamples = {
    {"gallery_form", [](UIManager& manager) { manager.Create<SampleForm>().Open(); }},
    {"gallery_shapes", [](UIManager& manager) { manager.Create<SampleShapes>().Open(); }},
    {"samplelistui", OpenList},
    {"nodataui", OpenEmptyList},
    {"cmessageboxui", OpenMessageBox},
    {"cmessageboxui_long", OpenLongMessage},
};

}  // namespace

bool OpenSample(const std::string& name, UIManager& manager) {
  const auto sample = kSamples.find(name);
  if (sample == kSamples.end()) return false;
  sample->second(manager);
  return true;
}

}  // namespace quorli
