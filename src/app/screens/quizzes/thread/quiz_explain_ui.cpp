#include "app/screens/quizzes/thread/quiz_explain_ui.h"

#include <algorithm>

#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "kit/ui/html/html_viewer.h"

namespace quorli {

void QuizExplainUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.ok = project().FindObject("SubmitButton");
  context.cancel = project().FindObject("NoButton");
  Require<KW_HTMLViewer>("ExplainHTML")->on_link = [](const std::string& link) { OpenLink(link); };
}

// A text that would push the buttons out of the window scrolls inside the card.
void QuizExplainUI::SetText(std::string_view text) {
  KW_HTMLViewer& viewer = *Require<KW_HTMLViewer>("ExplainHTML");
  const int tallest = manager().GetScreenSize().height * 2 / 3;
  viewer.SetText(MarkupLinks(text));
  GrowPanel(viewer, std::min(viewer.content_height(), tallest) - viewer.height(), 1);
  viewer.Refresh();
  viewer.scrollbar().SetValue(0);
}

}  // namespace quorli
