#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

using StudyCards = ChannelTest;

TEST_F(StudyCards, AreWrittenSortedAndRated) {
  EXPECT_EQ(StateOf(guest.Call("setStudyCardTitle", {{"channel_id", channel}, {"name", "x"}})), 10);
  owner.Call("setStudyCardTitle", {{"id", ""}, {"channel_id", channel}, {"name", "單字"}});
  const std::string deck =
      TextAt(guest.Call("getStudyCardList", {{"channel_id", channel}}), "study_card_list/id");
  for (const char* title : {"駅", "切符"}) {
    owner.Call("setStudyCardContent",
               {{"id", ""}, {"card_id", deck}, {"title", title}, {"content", "..."}});
  }
  const Fields of_deck{{"card_id", deck}};
  const DocNode cards = guest.Call("getStudyCardContentList", of_deck);
  EXPECT_THAT(TextsOf(cards, "study_card_content_list", "title"), ElementsAre("駅", "切符"));
  EXPECT_EQ(TextAt(cards, "evaluated"), "0");
  const std::string first = TextAt(cards, "study_card_content_list/id");
  EXPECT_THAT(TextsOf(owner.Call("updateStudyCardPage",
                                 {{"id", first}, {"card_id", deck}, {"page", "9.5"}}),
                      "study_card_content_list", "title"),
              ElementsAre("切符", "駅"));
  guest.Call("evaluateStudyCardList", {{"id", deck}, {"difficulty", "4"}});
  EXPECT_EQ(TextAt(owner.Call("evaluateStudyCardList", {{"id", deck}, {"difficulty", "3"}}),
                   "difficulty"),
            "3.5");
}

}  // namespace
}  // namespace quorli
