/*
 * Plays a user of the study card screens, from the deck list to the page viewer, and the server
 * that answers them. Start enters the deck list in a mode and answers its first request; Read goes
 * on from there into the deck "Nouns" and returns the viewer. A request waits until the test
 * answers it, so an Answer has to come after the action that sends its call. What was sent and
 * what is seen are then checked.
 */
#include "texts/study_cards.h"

#include "app/screens/study_cards/edit_study_card_content_list_ui.h"
#include "app/screens/study_cards/edit_study_card_list_ui.h"
#include "app/screens/study_cards/study_card_view_ui.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/app/screens/page_fixture.h"

namespace quorli {
namespace {

using Mode = EditStudyCardListUI::Mode;

// The second page is longer than the window, and has a wallpaper that doesn't exist.
std::string MakePages() {
  // The doubled backslash leaves \n as an escape for the JSON parser, which makes 40 lines of it.
  // A real line break isn't allowed inside a JSON string.
  std::string lines;
  for (int i = 0; i < 40; ++i) lines += "line\\n";
  return R"("study_card_content_list":[{"id":"p1","page":1,"title":"First","content":"one"},
    {"id":"p2","page":2,"title":"Second","wallpaperId":99,"content":")" +
         lines + R"("},{"id":"p3","page":3,"title":"Third","content":"three"}])";
}

class StudyCardsTest : public PageTest {
 protected:
  // The answer has the deck with sort 2 before the one with sort 1. The list has to order them
  // itself, or DragFirstRow would not take hold of d1.
  void Start(Mode mode) {
    LoadWallpaperPresets();
    decks_.SetChannel("c1", mode);
    Enter(decks_);
    Answer("getStudyCardList", R"("study_card_list":[{"id":"d2","name":"Verbs","sort":2},
                                                     {"id":"d1","name":"Nouns","sort":1}])");
  }
  // What is in more follows the page list directly, so it has to begin with a comma, as
  // ,"evaluated":1 does. The viewer is looked up after the wait and must be there by then.
  StudyCardViewUI& Read(const std::string& more = "") {
    Click("Nouns");
    Answer("getStudyCardContentList", MakePages() + more);
    stage_.Wait(1);
    return *static_cast<StudyCardViewUI*>(decks_.FindChild("StudyCardViewUI"));
  }
  void Swipe(const std::string& distance) {
    Do("press=320,600");
    Do("drag=" + distance);
    Do("release");
    stage_.Wait(1);
  }

  EditStudyCardListUI& decks_ = MakeChild<EditStudyCardListUI>(page_);
};

TEST(StarsTest, HalvesRoundDown) {
  // A half isn't enough for a star: 0.5 gives none, while 2.6 gives three and 4.51 is just far
  // enough for the fifth.
  EXPECT_EQ(FormatStars(0.5f), "00000");
  EXPECT_EQ(FormatStars(2.6f), "11100");
  EXPECT_EQ(FormatStars(4.51f), "11111");
}

TEST_F(StudyCardsTest, TheFirstDirectionTakesTheGesture) {
  Start(Mode::kView);
  const StudyCardViewUI& viewer = Read();
  // The rows build on each other, and pages count from 0. A drag of 30 is too short either way,
  // 200 to the right finds no page before the first, and 200 to the left turns to page 1. The last
  // drag goes mainly upwards, so it leaves the page as it is.
  const std::pair<const char*, int> swipes[] = {
      {"30,0", 0}, {"-30,0", 0}, {"200,0", 0}, {"-200,0", 1}, {"-80,-400", 1}};
  for (const auto& [distance, page] : swipes) {
    Swipe(distance);
    EXPECT_EQ(viewer.page(), page) << distance;
  }
  // Shows that the last drag has scrolled the long page and wasn't just ignored.
  EXPECT_GT(viewer.project().Find<KW_Scrollbar>("ScrollBar")->value(), 0);
}

TEST_F(StudyCardsTest, AsksForARatingOnceTheLastPageWasSeen) {
  // Two clicks lead from the first of the three pages to the last, and the third closes the viewer
  // there.
  const auto read_to_end = [this](const std::string& more) {
    Read(more);
    for (const char* button : {"NextPagePanel", "NextPagePanel", "ClosePanel"}) Click(button);
  };
  Start(Mode::kView);
  Read();
  Click("ClosePanel");
  EXPECT_FALSE(Sees("OKButton"));
  read_to_end(R"(,"evaluated":1)");
  EXPECT_FALSE(Sees("OKButton"));
  read_to_end(R"(,"evaluated":0)");
  Click("StarLabel");
  Click("OKButton");
  EXPECT_EQ(Sent("evaluateStudyCardList", "id"), "d1");
  EXPECT_EQ(Sent("evaluateStudyCardList", "difficulty"), "3");
}

TEST_F(StudyCardsTest, OnlyEditingHasHandles) {
  Start(Mode::kView);
  DragFirstRow(decks_, 1);
  EXPECT_FALSE(server_.Find("updateStudyCardListSort"));
  stage_.Wait(2);
  Press(OptionButton::kEdit);
  DragFirstRow(decks_, 1);
  EXPECT_EQ(Sent("updateStudyCardListSort", "id"), "d1");
  // Dropped behind d2, whose sort is 2, the deck d1 gets 3. It is compared as a number, so the way
  // it is written doesn't matter.
  EXPECT_EQ(std::stof(Sent("updateStudyCardListSort", "sort")), 3);

  server_.idempotency = "repeated";
  const std::string old_answer = R"("study_card_list":[{"id":"d1","name":"Nouns","sort":1}])";
  Answer("updateStudyCardListSort", old_answer);
  store_.Update(0);
  stage_.Wait(0.1f);
  Answer("getStudyCardList", R"("study_card_list":[{"id":"d3","name":"Idioms","sort":1}])");
  EXPECT_TRUE(Sees("Idioms")) << "others have changed the list since the answer was given first";
}

TEST_F(StudyCardsTest, ANewDeckOpensWithItsOwnPages) {
  Start(Mode::kEdit);
  Press(OptionButton::kNew);
  Do("type=Adjectives");
  Click("SubmitButton");
  Answer("setStudyCardTitle", R"("id":"d3")");
  stage_.Wait(1);
  AnswerAll("getStudyCardList", R"("study_card_list":[{"id":"d2","name":"Verbs","sort":2},
      {"id":"d1","name":"Nouns","sort":1},{"id":"d3","name":"Adjectives","sort":3}])");
  stage_.Wait(1);
  const HTTPRequest* const pages = server_.Find("getStudyCardContentList");
  ASSERT_TRUE(pages);
  EXPECT_EQ(*pages->GetParam("card_id"), "d3");
}

TEST_F(StudyCardsTest, ReadOnlyPagesCanOnlyBeLookedAt) {
  auto& pages = MakeChild<EditStudyCardContentListUI>(page_);
  // Whether the pages can be changed is decided here and not by a mode, so this test needs no deck
  // list.
  pages.SetCard(*MakeRef<StudyCardList>(), /*is_read_only=*/true);
  Enter(pages);
  Answer("getStudyCardContentList", MakePages());
  DragFirstRow(pages, 1);
  EXPECT_FALSE(server_.Find("updateStudyCardPage"));
  stage_.Wait(2);
  const Rect button = pages.project().Find("DeleteButton")->bounds();
  Click(std::to_string(button.left + 10) + "," + std::to_string(button.top + 10));
  EXPECT_TRUE(Sees("one")) << "where the button would be, a tap opens the page";
  EXPECT_FALSE(Sees("SubmitButton"));
  EXPECT_FALSE(pages.FindChild("EditStudyCardUI")->project().Find("ContentEdit")->enabled());
}

TEST_F(StudyCardsTest, AFailedSaveKeepsThePage) {
  Start(Mode::kEdit);
  Click("Nouns");
  Answer("getStudyCardContentList", MakePages());
  Press(OptionButton::kNew);
  Do("type=Fourth");
  Click("SubmitButton");
  // A title without content is not sent.
  EXPECT_FALSE(server_.Find("setStudyCardContent"));
  Click("ContentEdit");
  for (const char* step : {"type=a", "key=enter", "type=b"}) Do(step);
  Press(OptionButton::kAction);
  Click("晚霞");
  Click("SubmitButton");
  // The form has to survive the refusal with all its input, since the next click sends the page
  // again without any typing.
  Answer("setStudyCardContent", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::CardNotAdded)));
  Click("SubmitButton");
  // A new page has an empty id. The enter key has become a line break in the content, and the
  // wallpaper is sent by its id, not by the name that was clicked.
  const std::pair<const char*, const char*> sent[] = {{"id", ""},
                                                      {"card_id", "d1"},
                                                      {"title", "Fourth"},
                                                      {"content", "a\nb"},
                                                      {"wallpaperId", "2"}};
  for (const auto& [name, value] : sent)
    EXPECT_EQ(Sent("setStudyCardContent", name), value) << name;
}

}  // namespace
}  // namespace quorli
