/*
 * Draws the options of the quiz menu as filled buttons, and shows a tip in place of the title when
 * the media lessons are among them. That choice is made whenever the menu becomes visible, so the
 * options must be added before it is shown.
 */
#include "app/screens/quizzes/browse/quiz_popup_menu_ui.h"

#include <algorithm>

#include "app/core/drawing.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {

void QuizPopupMenuUI::BindControls(ContextObjects& context) {
  CustomOptionListUI::BindControls(context);
  button_ = Require("ItemPanel");
  caption_ = Require<KW_Label>("ItemLabel");
}

void QuizPopupMenuUI::OnVisibleChanged(bool visible) {
  CustomOptionListUI::OnVisibleChanged(visible);
  if (!visible) return;
  // The option is recognised by its text, so it has to be added under the same Text value.
  const bool has_tip =
      std::ranges::count(options(), GetText(Text::MediaLessons), &OptionItem::text) > 0;
  auto* const tip = Require<KW_HTMLViewer>("ChatHTML");
  tip->SetText(GetText(Text::MediaLessonsTip));
  // The content height depends on the text, which is therefore set first.
  tip->SetHeight(tip->content_height());
  tip->SetVisible(has_tip);
  Require("TitleLabel")->SetVisible(!has_tip);
}

void QuizPopupMenuUI::DrawOption(OptionItem& option, const ItemPainter& painter) {
  const bool is_pressed = painter.pressed_part() != kNoPart;
  FillRoundRect(painter.GetPlace(*button_), 0, is_pressed ? look::kPrimaryDown : look::kPrimary,
                kButtonCorner);
  painter.DrawText(caption_, option.text);
}

}  // namespace quorli
