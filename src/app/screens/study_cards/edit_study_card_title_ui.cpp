/*
 * Takes a deck's name and saves it, then closes with kOk so that the opener can go on. SetCard
 * comes before each use, and an empty id in opened_ stands for a new deck throughout.
 */
#include "app/screens/study_cards/edit_study_card_title_ui.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "texts/study_cards.h"

namespace quorli {

void EditStudyCardTitleUI::SetCard(const StudyCardList* deck, std::string channel_id) {
  opened_ = deck ? *deck : StudyCardList();
  channel_id_ = std::move(channel_id);
  // Left from an earlier use, this id would make the opener take that deck for the one just
  // created.
  created_id_.clear();
  name_->SetText(opened_.name);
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
  return PageBars{opened_.id.empty() ? Text::NewDeck : Text::RenameDeck};
}

void EditStudyCardTitleUI::Submit() {
  // The new name goes into a copy, so after a failure opened_ still holds what was opened.
  StudyCardList deck = opened_;
  deck.name = TrimBlanks(name_->text());
  // The name is trimmed by now, so one made of blanks counts as empty.
  if (!CheckForm({{!deck.name.empty(), Text::EnterDeckName}})) return;
  Await(SaveChanges(opened_, deck, channel_id_), [this,
                                                  is_new = opened_.id.empty()](const Reply& reply) {
    if (!reply.ok()) {
      return Tell(ExplainFailure(reply, is_new ? Text::DeckNotCreated : Text::DeckNotRenamed));
    }
    if (const auto* const id = reply.Data<std::string>()) created_id_ = *id;
    ShowNotice(is_new ? Text::DeckCreated : Text::DeckRenamed);
    SlideBack(DialogResult::kOk);
  });
}

}  // namespace quorli
