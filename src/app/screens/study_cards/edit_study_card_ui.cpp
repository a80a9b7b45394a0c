/*
 * Shows or edits one page of a deck: its title, text and wallpaper. SetContent fills the controls
 * and keeps the starting state in opened_; BuildCard reads the controls back, and Submit checks
 * the result and hands both states to SaveChanges. The wallpaper is held in wallpaper_, which
 * gives the picture, the background and the text colours.
 */
#include "app/screens/study_cards/edit_study_card_ui.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/quiz.h"
#include "app/core/refusal_text.h"
#include "app/screens/channels/page/wallpaper_list_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/common.h"
#include "texts/study_cards.h"

namespace quorli {

void EditStudyCardUI::SetContent(const StudyCardContentList* card, std::string deck_id,
                                 bool is_read_only) {
  opened_ = card ? *card : StudyCardContentList();
  opened_.card_id = std::move(deck_id);
  title_->SetText(opened_.title);
  content_->SetText(opened_.content);
  SetWallpaper(opened_.wallpaperId);
  // The starting state is read back from the controls, so that blanks trimmed by BuildCard do not
  // look like a change by the user. The texts and the wallpaper must be set by now, since
  // BuildCard takes them from there.
  opened_ = BuildCard();
  is_read_only_ = is_read_only;
  // This is set both ways, since the screen is reused and the page before may have been read-only.
  for (const char* name : {"TitleEdit", "ContentEdit"}) Require(name)->SetEnabled(!is_read_only);
  for (const char* name : {"SubmitButton", "CancelButton"})
    Require(name)->SetVisible(!is_read_only);
}

void EditStudyCardUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  KW_Control* const page = Require("BgPanel");
  page->on_after_draw = [this, page] { wallpaper_.DrawPicture(page->bounds(), page->opacity()); };
  title_ = Require<KW_Edit>("TitleEdit");
  content_ = Require<KW_RichEdit>("ContentEdit");
  content_->on_text_changed = [this] { FitEditToText(*content_); };
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("CancelButton", [this] { Discard([this] { SlideBack(); }); });
  // No edit control holds the wallpaper, so its id is added as an input of its own.
  AddInput([this] { return std::to_string(wallpaper_.id); });
}

std::optional<PageBars> EditStudyCardUI::GetBars() {
  if (is_read_only_) return PageBars{Text::DeckPages};
  return PageBars{Text::EditDeckPage,
                  {{OptionButton::kAction, [this] { PickWallpaper(); }, Text::Wallpaper}}};
}

void EditStudyCardUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  // The text is fitted first, so that the bar is set up for its full height. The bar then goes
  // back to the top, as a page shown earlier may have left it further down.
  FitEditToText(*content_);
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  if (opened_.id.empty()) title_->SetFocus();
}

void EditStudyCardUI::SetWallpaper(int32_t id) {
  wallpaper_ = CardWallpaper(id);
  Require<KW_Panel>("BasePanel")->SetColor(wallpaper_.background);
  title_->SetTextColor(wallpaper_.text_color);
  content_->SetTextColor(wallpaper_.text_color);
}

void EditStudyCardUI::PickWallpaper() {
  wallpapers_->SetCurrent(wallpaper_.id);
  ShowDialog(*wallpapers_, [this] { SetWallpaper(wallpapers_->GetPicked()->id()); });
}

StudyCardContentList EditStudyCardUI::BuildCard() const {
  StudyCardContentList card;
  card.id = opened_.id;
  card.card_id = opened_.card_id;
  card.title = TrimBlanks(title_->text());
  card.content = TrimBlanks(content_->text());
  card.wallpaperId = wallpaper_.id;
  return card;
}

void EditStudyCardUI::Submit() {
  // The limit is in bytes, not letters: of letters that take three bytes each, 6,666 fit.
  constexpr size_t kMostContentBytes = 20'000;  // that the server takes
  const StudyCardContentList card = BuildCard();
  if (!CheckForm({{!card.title.empty(), Text::EnterCardTitle},
                  {!card.content.empty(), Text::EnterCardContent},
                  {card.content.size() <= kMostContentBytes, Text::CardTooLong}})) {
    return;
  }
  // Whether the page is new is noted before the call, so that the reply gets the message that fits
  // what was sent.
  Await(SaveChanges(opened_, card), [this, is_new = card.id.empty()](const Reply& reply) {
    if (!reply.ok()) {
      return Tell(ExplainFailure(reply, is_new ? Text::CardNotAdded : Text::CardNotSaved));
    }
    ShowNotice(is_new ? Text::CardAdded : Text::CardSaved);
    SlideBack(DialogResult::kOk);
  });
}

}  // namespace quorli
