/*
 * Registers the study card screens, from the list of decks to the viewer, with canned answers in
 * place of a server. Where a screen asks for its data itself, the opener shows it first and
 * answers the call afterwards. Where a screen is handed its cards, LoadCards makes the call,
 * answers it and reads the result back from the sample store.
 */
#include "app/backend/calls/quiz_calls.h"
#include "app/screens/study_cards/edit_study_card_content_list_ui.h"
#include "app/screens/study_cards/edit_study_card_list_ui.h"
#include "app/screens/study_cards/edit_study_card_title_ui.h"
#include "app/screens/study_cards/edit_study_card_ui.h"
#include "app/screens/study_cards/study_card_view_ui.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// A fragment without outer braces, as AnswerSampleCall gets it. The cards differ on purpose in
// wallpaper, script and length, and the first has a line break.
constexpr char kCards[] = R"("study_card_content_list":[
  {"id":"1","page":1,"wallpaperId":1,"title":"殖利率",
   "content":"一年的股利除以股價。\n股價跌的時候它會變高，不一定是好事。"},
  {"id":"2","page":2,"wallpaperId":7,"title":"駅（えき）","content":"車站"},
  {"id":"3","page":3,"wallpaperId":99,"title":"淨利","content":"扣掉成本、費用和稅之後剩下的。"}])";

std::vector<RefPtr<StudyCardContentList>> LoadCards() {
  // The order matters: the call has to be pending before it can be answered, and the store has the
  // pages only after the answer.
  getStudyCardContentList(GetSampleStore(), "d1");
  AnswerSampleCall("getStudyCardContentList", kCards);
  return GetSampleStore().study_card_pages.Snapshot();
}

void OpenDecks(UIManager& manager) {
  ShowScreen<EditStudyCardListUI>(
      manager, [](auto& decks) { decks.SetChannel("c1", EditStudyCardListUI::Mode::kEdit); });
  AnswerSampleCall("getStudyCardList", R"("study_card_list":[
    {"id":"d1","name":"財報單字卡","sort":1,"difficulty":3.7},{"id":"d2","name":"車站","sort":2}])");
}

void OpenDeckPages(UIManager& manager) {
  // Cards name their wallpaper by id, so the presets are loaded before a screen shows them.
  LoadWallpaperPresets();
  ShowScreen<EditStudyCardContentListUI>(
      manager, [](auto& pages) { pages.SetCard(*MakeRef<StudyCardList>()); });
  AnswerSampleCall("getStudyCardContentList", kCards);
}

void OpenDeckName(UIManager& manager) {
  ShowScreen<EditStudyCardTitleUI>(manager, [](auto& form) { form.SetCard(nullptr, "c1"); });
}

void OpenCard(UIManager& manager) {
  LoadWallpaperPresets();
  ShowScreen<EditStudyCardUI>(manager,
                              [](auto& form) { form.SetContent(LoadCards()[0].get(), "d1"); });
}

void OpenViewer(UIManager& manager) {
  LoadWallpaperPresets();
  ShowScreen<StudyCardViewUI>(manager, [](auto& viewer) { viewer.SetPages(LoadCards()); });
}

const SampleRegistration kSamples({
    {"editstudycardlistui", OpenDecks},
    {"editstudycardcontentlistui", OpenDeckPages},
    {"editstudycardtitleui", OpenDeckName},
    {"editstudycardui", OpenCard},
    {"studycardviewui", OpenViewer},
});

}  // namespace
}  // namespace quorli
