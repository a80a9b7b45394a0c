/*
 * Shows a text in an HTML viewer after passing it through MarkupLinks, and hands a tapped link to
 * OpenLink.
 */
#include "app/screens/quizzes/thread/quiz_explain_ui.h"

#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "kit/ui/html/html_viewer.h"

namespace quorli {

void QuizExplainUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.ok = project().FindObject("SubmitButton");
  context.cancel = project().FindObject("NoButton");
  // The handler captures nothing, so it doesn't depend on this dialog.
  Require<KW_HTMLViewer>("ExplainHTML")->on_link = [](const std::string& link) { OpenLink(link); };
}

void QuizExplainUI::SetText(std::string_view text) {
  SetLongText(*Require<KW_HTMLViewer>("ExplainHTML"), MarkupLinks(text));
}

}  // namespace quorli
