/*
 * Tests votes in a channel: submitVoteEvent makes or changes one, vote answers it, and the list
 * calls read it back. State 1 means that the call was accepted, and the other numbers tell the
 * refusals apart. What may still be changed, and who may still vote, depends on the votes cast
 * before, so the order of the calls within a test matters.
 */
#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

using Votes = ChannelTest;

TEST_F(Votes, AVoteHasAllItsOptionsOrIsRefused) {
  // An empty event_sn asks for a new vote. The same fields are sent twice, first with 50 options
  // and then with one more, which refuses the whole vote instead of dropping the last option.
  Fields vote{{"channel_sn", channel}, {"event_sn", ""}, {"name", "選一個"}};
  for (int i = 1; i <= 50; ++i) vote.emplace_back("option" + std::to_string(i), "x");
  EXPECT_EQ(StateOf(guest.Call("submitVoteEvent", vote)), 1);
  vote.emplace_back("option51", "x");
  EXPECT_EQ(StateOf(guest.Call("submitVoteEvent", vote)), 12);
}

TEST_F(Votes, VotesCountEachMemberOnce) {
  const DocNode made = guest.Call("submitVoteEvent", {{"channel_sn", channel},
                                                      {"event_sn", ""},
                                                      {"name", "下週讀什麼？"},
                                                      {"option1", "第 5 章"},
                                                      {"option2", "第 6 章"}});
  const std::string id = TextAt(made, "event/id");
  const std::vector<std::string> options = TextsOf(*made.Find("event"), "options", "id");
  // Stops the test here, because the lines below index both options.
  ASSERT_EQ(options.size(), 2u);
  const auto vote = [&](const TestClient& client, const Fields& choice) {
    Fields fields{{"channel_sn", channel}, {"event_sn", id}};
    fields.insert(fields.end(), choice.begin(), choice.end());
    return StateOf(client.Call("vote", fields));
  };
  // The guest's second choice replaces the first. The owner's two options at once are refused and
  // count for neither.
  EXPECT_EQ(vote(guest, {{"option_sn1", options[0]}}), 1);
  EXPECT_EQ(vote(guest, {{"option_sn1", options[1]}}), 1);
  EXPECT_EQ(vote(owner, {{"option_sn1", options[0]}, {"option_sn2", options[1]}}), 12);
  EXPECT_EQ(vote(stranger, {{"option_sn1", options[0]}}), 10);
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  EXPECT_EQ(vote(stranger, {{"option_sn1", options[0]}}), 1);
  EXPECT_EQ(StateOf(stranger.Call("deleteAccount")), 1) << "and could come back to vote again";
  // Only the guest's vote for the second option is left, hence "0" and "1": the stranger's vote
  // for the first went with their account.
  const DocNode list = guest.Call("getVoteEventList", {{"event_sn", id}});
  EXPECT_THAT(TextsOf(*list.Find("list"), "options", "votes"), ElementsAre("0", "1"));

  // A deadline in the past ends the vote. The new text for option1 doesn't get through: options
  // and counts stay as they were.
  owner.Call("submitVoteEvent", {{"channel_sn", channel},
                                 {"event_sn", id},
                                 {"name", "下週讀什麼？"},
                                 {"expired_time", "2020/1/1 0:0:0"},
                                 {"option1", "不讀了"}});
  EXPECT_EQ(vote(guest, {{"option_sn1", options[0]}}), 6) << "it is over";
  const DocNode changed = guest.Call("getVoteEventList", {{"event_sn", id}});
  EXPECT_THAT(TextsOf(*changed.Find("list"), "options", "text"), ElementsAre("第 5 章", "第 6 章"));
  EXPECT_THAT(TextsOf(*changed.Find("list"), "options", "votes"), ElementsAre("0", "1"));
}

TEST_F(Votes, AVoteIsForEverybodyInTheCommunityAndKeepsWhatOthersHaveAnswered) {
  // The name is the option's text too, so a new name changes both the question and what was
  // answered.
  const auto ask = [&](const std::string& id, const char* name) {
    return owner.Call(
        "submitVoteEvent",
        {{"channel_sn", channel}, {"event_sn", id}, {"name", name}, {"option1", name}});
  };
  const DocNode made = ask("", "吃披薩？");
  const std::string id = TextAt(made, "event/id");
  const Fields choice{{"event_sn", id}, {"option_sn1", TextAt(made, "event/options/id")}};
  EXPECT_EQ(StateOf(owner.Call("vote", choice)), 1);
  EXPECT_EQ(StateOf(ask(id, "吃披薩好嗎？")), 1) << "nobody else has voted";
  // The price is set in the database after the guest has become a member, which makes them one who
  // hasn't paid.
  server.Query("UPDATE channel SET price = 199 WHERE id = '" + channel + "'");
  for (const char* call : {"vote", "getVoteResultList"}) {
    EXPECT_EQ(StateOf(guest.Call(call, choice)), 1) << "who hasn't paid";
    EXPECT_EQ(StateOf(stranger.Call(call, choice)), 10);
  }
  EXPECT_EQ(stranger.Call("getVoteEventList", choice).Find("list"), nullptr);
  // The guest has voted in the loop above, so another question is refused now. Sending the present
  // wording again is no change and passes.
  EXPECT_EQ(StateOf(ask(id, "每人交三千元？")), 943);
  EXPECT_EQ(StateOf(ask(id, "吃披薩好嗎？")), 1) << "it may end at another time";
}

TEST_F(Votes, NobodyVotesForAQuestionThatTheyHaveNotSeen) {
  const auto ask = [&](const std::string& id, const char* name, const char* end) {
    return owner.Call("submitVoteEvent", {{"channel_sn", channel},
                                          {"event_sn", id},
                                          {"name", name},
                                          {"expired_time", end},
                                          {"option1", "好"}});
  };
  const DocNode made = ask("", "週六爬山？", "");
  const std::string id = TextAt(made, "event/id");
  // Sends the edition found in an answer that the member has seen. The option's id is that of the
  // first answer, which stays valid through the changes.
  const auto vote = [&](const TestClient& client, const DocNode& seen) {
    return StateOf(client.Call("vote", {{"event_sn", id},
                                        {"edition", TextAt(seen, "event/edition")},
                                        {"option_sn1", TextAt(made, "event/options/id")}}));
  };
  const DocNode corrected = ask(id, "週日爬山？", "");
  // The new question has made the first answer's edition outdated. Moving the deadline doesn't do
  // that, so the edition of the corrected one still holds afterwards.
  EXPECT_EQ(vote(guest, made), 13);
  ask(id, "週日爬山？", "2090/1/1 0:0:0");
  EXPECT_EQ(vote(guest, corrected), 1) << "only the deadline has moved";
  // This node has no edition in it, so an empty one is sent, and that isn't checked against the
  // present one.
  EXPECT_EQ(vote(owner, DocNode("older")), 1) << "who doesn't say what they have seen";
}

}  // namespace
}  // namespace quorli
