#include "app/screens/study_cards/edit_study_card_title_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "texts/study_cards.h"

namespace quorli {

void EditStudyCardTitleUI::SetCard(const StudyCardList* deck, std::string channel_id) {
  deck_id_ = deck ? deck->id : "";
  channel_id_ = std::move(channel_id);
  name_->SetText(deck ? deck->name : "");
  name_->SetCaret(name_->text().size());
}

void EditStudyCardTitleUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("TitleEdit");
  name_ = Require<KW_Edit>("TitleEdit");
  LinkFields({name_}, [this] { Submit(); });
  OnClick("SubmitButton", [this] { Submit(); });
}

std::optional<PageBars> EditStudyCardTitleUI::GetBars() {
  return PageBars{deck_id_.empty() ? Text::NewDeck : Text::RenameDeck};
}

void EditStudyCardTitleUI::Submit() {
  const std::string name(TrimBlanks(name_->text()));
  if (!CheckForm({{!name.empty(), Text::EnterDeckName}})) return;
  Await(
      setStudyCardTitle(*GetGameCenter(), deck_id_, channel_id_, name),
      [this, is_new = deck_id_.empty()](const Reply& reply) {
        if (!reply.ok()) {
          return Tell(ExplainFailure(reply, is_new ? Text::DeckNotCreated : Text::DeckNotRenamed));
        }
        ShowNotice(is_new ? Text::DeckCreated : Text::DeckRenamed);
        SlideBack(DialogResult::kOk);
      });
}

}  // namespace quorli
