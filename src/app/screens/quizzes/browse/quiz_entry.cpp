/*
 * Tells whether the quiz section is offered, and opens it from a page. Without edu_enabled it goes
 * straight to the knowledge types; otherwise a menu on the page offers the lessons, the knowledge
 * types if quiz_enabled is set, and the media.
 */
#include "app/screens/quizzes/browse/quiz_entry.h"

#include "app/backend/game_center.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/menu_screens.h"
#include "app/screens/kept/keep_list_ui.h"
#include "app/screens/quizzes/browse/quiz_popup_menu_ui.h"
#include "app/screens/quizzes/browse/quiz_type_ui.h"
#include "texts/common.h"

namespace quorli {

namespace {

void OpenTypes(CustomUI& page, QuizTypeUI::Mode mode) {
  // The mode goes in before the screen slides in, because its title and its server call depend on
  // it.
  auto& types = GetMenuScreen<QuizTypeUI>();
  types.SetMode(mode);
  page.SlideOutTo(types);
}

}  // namespace

bool AreQuizzesOffered() {
  const GameCenter* const store = GetGameCenter();
  return store && (store->quiz_enabled || store->edu_enabled);
}

// Needs a game center, so AreQuizzesOffered should have returned true before.
void OpenQuizzes(CustomUI& page) {
  using enum QuizTypeUI::Mode;
  const GameCenter& store = *GetGameCenter();
  if (!store.edu_enabled) return OpenTypes(page, kKnowledge);
  // The menu stays a child of the page and is found again by its class name, so opening the
  // section repeatedly makes only one.
  auto* const made = static_cast<QuizPopupMenuUI*>(page.FindChild("QuizPopupMenuUI"));
  QuizPopupMenuUI& menu = made ? *made : MakeChild<QuizPopupMenuUI>(page);
  // A menu that is used again still has the options of the last time.
  menu.ClearOptions();
  menu.AddAction(Text::StudyQuizzes, [&page] { OpenTypes(page, kLessons); });
  if (store.quiz_enabled)
    menu.AddAction(Text::FunQuizzes, [&page] { OpenTypes(page, kKnowledge); });
  menu.AddAction(Text::MediaLessons, [&page] {
    auto& media = GetMenuScreen<KeepListUI>();
    media.SetSource(KeepSource::kMedia);
    page.SlideOutTo(media);
  });
  page.ShowDialog(menu);
}

}  // namespace quorli
