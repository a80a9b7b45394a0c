#include "tools/viewer/samples.h"

#include <functional>
#include <map>

#include "app/core/custom_ui.h"
#include "kit/ui/rich_edit.h"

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

const std::map<std::string, std::function<void(UIManager&)>> kSamples = {
    {"gallery_form", [](UIManager& manager) { manager.Create<SampleForm>().Open(); }},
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
