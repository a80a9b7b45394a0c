/*
 * Checks how the channel search reads what was typed, as words or as an id, and that it says so
 * while it is searching. The tests write into the field directly, press the button and look at the
 * searchChannels request, which they then answer.
 */
#include "app/screens/channels/joining/search_channel_ui.h"

#include "tests/app/screens/channels/channel_fixture.h"
#include "tests/support/sight.h"

namespace quorli {
namespace {

using SearchChannelTest = ChannelFixture;

TEST_F(SearchChannelTest, APastedAddressOrIdIsSearchedAsAnId) {
  SlideTo(MakeChild<SearchChannelUI>(home_));
  // The address stands in the middle of a sentence, and just its id, 42, may be sent. The last
  // case has words again, so is_serial has to return to 0 after two ids.
  const std::tuple<std::string, const char*, const char*> cases[] = {
      {"存股", "存股", "0"},
      {"來吧 " + store_.GetChannelShareUrl("42") + "！", "42", "1"},
      {"ID:7", "7", "1"},
      {"夜跑", "夜跑", "0"}};
  for (const auto& [typed, filter, is_id] : cases) {
    home_.FindChild("SearchChannelUI")->project().Find<KW_EditBase>("TextEdit")->SetText(typed);
    Click("SearchButton");
    EXPECT_EQ(Sent("searchChannels", "filter"), filter);
    EXPECT_EQ(Sent("searchChannels", "is_serial"), is_id);
    Answer("searchChannels");
  }
}

TEST_F(SearchChannelTest, ANumberThatIsNoNameIsSearchedAsAnId) {
  SlideTo(MakeChild<SearchChannelUI>(home_));
  home_.FindChild("SearchChannelUI")
      ->project()
      .Find<KW_EditBase>("TextEdit")
      ->SetText("1000001257");
  Click("SearchButton");
  // A number could be a name, so it is first searched as one. The empty answer then sets off a
  // second request, with is_serial at 1.
  EXPECT_EQ(Sent("searchChannels", "is_serial"), "0");
  Answer("searchChannels");
  EXPECT_EQ(Sent("searchChannels", "is_serial"), "1");
  Answer("searchChannels", R"("channel_list":[{"id":"1000001257","name":"夜跑"}])");
  EXPECT_TRUE(FindInSight(stage_.manager().desktop(), "夜跑", Wish::kSee).has_value());
}

TEST_F(SearchChannelTest, SaysThatItSearchesUntilTheAnswerComes) {
  SlideTo(MakeChild<SearchChannelUI>(home_));
  home_.FindChild("SearchChannelUI")->project().Find<KW_EditBase>("TextEdit")->SetText("存股");
  Click("SearchButton");
  const auto says_so = [this] {
    return FindInSight(stage_.manager().desktop(), "正在找社群", Wish::kSee).has_value();
  };
  EXPECT_TRUE(says_so());
  Answer("searchChannels");
  EXPECT_FALSE(says_so());
}

}  // namespace
}  // namespace quorli
