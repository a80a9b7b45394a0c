#include "app/core/screen/document_ui.h"

#include "app/core/links.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/html/html_viewer.h"

namespace quorli {

void DocumentUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  title_ = project().Find<KW_Label>("TitleLabel");
  viewer_ = project().Find<KW_HTMLViewer>("HTMLViewer");
  viewer_->on_link = [](const std::string& address) { OpenLink(address, /*outside=*/true); };
}

void DocumentUI::FocusButton(ContextObjects& context, std::string_view name) {
  context.focus = project().FindObject(name);
  context.focus->control().on_key_down = [this](KeyCode key) { return ScrollWithKey(key); };
}

bool DocumentUI::ScrollWithKey(KeyCode key) {
  const int page = viewer_->height() * 9 / 10;
  const int line = viewer_->height() / 10;
  KW_Scrollbar& bar = viewer_->scrollbar();
  switch (key) {
    case KeyCode::kUp:
      bar.SetValue(bar.value() - line);
      return true;
    case KeyCode::kDown:
      bar.SetValue(bar.value() + line);
      return true;
    case KeyCode::kPageUp:
      bar.SetValue(bar.value() - page);
      return true;
    case KeyCode::kPageDown:
      bar.SetValue(bar.value() + page);
      return true;
    case KeyCode::kHome:
      bar.SetValue(bar.min());
      return true;
    case KeyCode::kEnd:
      bar.SetValue(bar.max());
      return true;
    default:
      return false;
  }
}

void DocumentUI::SetTitle(std::string_view title) { title_->SetCaption(title); }

void DocumentUI::LoadDocument(const std::string& file, std::string_view extra_line) {
  const std::optional<std::string> document = ReadWholeFile(file);
  if (!document) DebugLog("No such document: %s", file.c_str());
  viewer_->SetText(document.value_or("") + std::string(extra_line));
  viewer_->scrollbar().SetValue(0);
}

}  // namespace quorli
