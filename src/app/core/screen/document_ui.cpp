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

void DocumentUI::SetTitle(std::string_view title) { title_->SetCaption(title); }

void DocumentUI::LoadDocument(const std::string& file, std::string_view extra_line) {
  const std::optional<std::string> document = ReadWholeFile(file);
  if (!document) DebugLog("No such document: %s", file.c_str());
  viewer_->SetText(document.value_or("") + std::string(extra_line));
  viewer_->scrollbar().SetValue(0);
}

}  // namespace quorli
