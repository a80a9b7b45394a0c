/*
 * Makes, edits and casts votes from a chat room, and answers the calls by hand to see what becomes
 * of them. A vote reaches the room as a message with a link such as vote:9, whose contents come
 * from getVoteEventList; the card leads to VoteResultUI for voting. A new one goes from VoteEditUI
 * to submitVoteEvent, and once it is saved sendChat announces it. Many tests are about the time
 * between: answers that are lost, late or older than what the user has done since.
 */
#include "texts/votes.h"

#include "app/backend/records/member_markup.h"
#include "app/core/overlays/notice_ui.h"
#include "app/screens/channels/options/message_search.h"
#include "app/screens/chat/messages/chat_quote.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/ui/controls/list_box.h"
#include "tests/app/screens/chat/chat_fixture.h"

namespace quorli {
namespace {

using testing::HasSubstr;

// What is in more goes between other members, so it has to end with a comma. The name looks like
// markup, and has to be escaped wherever it is put into a message.
std::string VoteJson(const std::string& more = "") {
  return R"({"id":"9","channel_id":"7","creator":"1000000001","name":"吃<b>什麼",)" + more +
         R"("options":[{"id":"91","text":"麵","votes":1},{"id":"92","text":"飯","votes":1},)"
         R"({"id":"93","text":"粥","votes":1}]})";
}

class VotesTest : public ChatTest {
 protected:
  // The room has to be set before the chat becomes active, since the cards ask for their votes
  // from then on.
  void OpenRoom() {
    chat_.SetChannel(channel_);
    chat_.SetChatSession(room_);
    chat_.SetActive(true);
    stage_.Wait(0.5f);
  }
  // Waits first, so that a screen which is sliding in has arrived. It must exist, as the result is
  // used unchecked.
  CustomUI& Screen(const char* name) {
    stage_.Wait(1);
    return static_cast<CustomUI&>(*chat_.FindChildDeep(name));
  }
  void ClickAt(int x, int y) { Do("click=" + std::to_string(x) + "," + std::to_string(y)); }
  // The message's link, once the vote has come.
  void OpenVote(const std::string& more = "") {
    AddChat(3, "<a href=vote:9>吃什麼</a>");
    OpenRoom();
    Answer("getVoteEventList", R"("list":[)" + VoteJson(more) + "]");
    Do("click=去投票");
    Screen("VoteResultUI");
  }
  void OpenVoteForm() {
    Do("click=PlusButton");
    stage_.Wait(0.5f);
    Do("click=" + GetText(Text::StartVote));
    stage_.Wait(1);
  }
  // Leaves the form open with submitVoteEvent waiting, and the test decides what becomes of it.
  // The vote has a question and two options, the fewest that can be sent.
  void SubmitNewVote() {
    server_.idempotency = "first";
    OpenRoom();
    Answer("getChatList");
    OpenVoteForm();
    for (const char* action :
         {"type=吃什麼", "key=enter", "type=麵", "key=enter", "type=飯", "click=SubmitButton"}) {
      Do(action);
    }
  }
  // Made for three rows. The middle of a row is at an odd number of sixths of the panel: 1/6 for
  // row 0, 3/6 for row 1 and 5/6 for row 2.
  void Tick(int row) {
    const Rect rows = Screen("VoteResultUI").Require("ItemPanel")->bounds();
    ClickAt(rows.left + 200, rows.top + rows.height() * (2 * row + 1) / 6);
  }
  // Gives "none" for a missing call as well as for a missing parameter, so a check for "none"
  // means something only beside one for a parameter that was sent.
  std::string Sent(const char* call, const char* name) {
    const HTTPRequest* const request = server_.Find(call);
    return request && request->GetParam(name) ? *request->GetParam(name) : "none";
  }

  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& chat_ = MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
};

TEST_F(VotesTest, AVoteIsMadeFromThePlusMenuAndAnnouncedInTheRoom) {
  OpenRoom();
  OpenVoteForm();
  CustomUI& form = Screen("VoteEditUI");
  KW_Listbox& grid = *form.Require<KW_Listbox>("ListBox");
  for (const char* action : {"type=吃什麼", "key=enter", "type=麵", "click=SubmitButton"})
    Do(action);
  EXPECT_FALSE(server_.Find("submitVoteEvent")) << "one option is no choice";
  for (const char* action : {"type=餃子", "key=enter", "type= ", "key=enter", "type=飯"})
    Do(action);
  // The rows are 麵, 餃子, a blank one and 飯, and one more that is still empty.
  EXPECT_EQ(grid.RowCount(), 5);
  // One and a half rows down is the middle of the second row, and its right end removes it. This
  // takes out 餃子.
  ClickAt(grid.right() - 20, grid.top() + grid.item_height() * 3 / 2);
  EXPECT_EQ(grid.RowCount(), 4);

  Do("click=DeadlineButton");
  Do("click=SubmitButton");
  EXPECT_FALSE(server_.Find("submitVoteEvent")) << "the deadline has no date";
  // The second click takes the deadline off again, so the vote can be sent without a date.
  Do("click=DeadlineButton");
  Do("click=SubmitButton");
  Answer("submitVoteEvent", R"("state":943)");
  // The message says that the vote wasn't saved and why, and the form stays open for another try.
  EXPECT_EQ(ReadMessage(), GetText(Text::VoteNotSaved) + "，" + GetText(Text::VoteIsAnswered));
  Do("click=SubmitButton");
  EXPECT_EQ(Sent("submitVoteEvent", "option1"), "麵");
  // The blank row is left out and leaves no gap in the numbers: 飯 is option 2, though it is in the
  // third row.
  EXPECT_EQ(Sent("submitVoteEvent", "option2"), "飯");
  EXPECT_EQ(Sent("submitVoteEvent", "option3"), "none");
  Answer("submitVoteEvent", R"("event":)" + VoteJson());
  stage_.Wait(1);
  EXPECT_TRUE(chat_.IsVisible());
  EXPECT_EQ(FindVoteId(Sent("sendChat", "text")), "9");
  // The link's text is markup, so the brackets of the name are escaped.
  EXPECT_THAT(Sent("sendChat", "text"), HasSubstr("吃&lt;b&gt;什麼"));
}

// Its maker has read that nobody knows, and saves it again.
TEST_F(VotesTest, AVoteWhoseAnswerWasLostIsAnnouncedOnce) {
  SubmitNewVote();
  // The first line of the headers names the request. A second try has to bear the same name, or
  // the server would take it for another vote and save both.
  const auto get_name = [this] {
    const std::string& headers = server_.Find("submitVoteEvent")->header_text;
    return headers.substr(0, headers.find('\n'));
  };
  const std::string name = get_name();
  LoseAll("submitVoteEvent");
  Do("click=SubmitButton");
  EXPECT_EQ(get_name(), name);
  Answer("submitVoteEvent", R"("event":)" + VoteJson());
  stage_.Wait(1);
  EXPECT_TRUE(chat_.IsVisible());
  EXPECT_EQ(FindVoteId(Sent("sendChat", "text")), "9");
  Answer("sendChat", R"("chat_info":{"id":"1009","seq":9})");
  // Two tries to save, but one vote, so the room hears of it once.
  EXPECT_FALSE(server_.FindNext("sendChat"));
}

// Its maker has read that it takes longer, and still has the form open.
TEST_F(VotesTest, AVoteThatTurnsOutToBeSavedIsAnnounced) {
  SubmitNewVote();
  LoseAll("submitVoteEvent");
  stage_.Wait(5);
  // Makes the store send the lost call again, without a click in the form.
  store_.Update(0);
  Answer("submitVoteEvent", R"("event":)" + VoteJson());
  stage_.Wait(1);
  EXPECT_TRUE(chat_.IsVisible());
  EXPECT_EQ(FindVoteId(Sent("sendChat", "text")), "9");
}

// Its maker has left the form, and may be making another vote.
TEST_F(VotesTest, AVoteThatIsStoredLaterIsAnnouncedInItsRoom) {
  // The vote is answered while its form is closed or used for something else. The announcement
  // still has to go to the room it was made in, and just once.
  const auto store_it = [&] {
    Answer("submitVoteEvent", R"("event":)" + VoteJson());
    EXPECT_EQ(FindVoteId(Sent("sendChat", "text")), "9");
    EXPECT_EQ(Sent("sendChat", "session_sn"), room_->id);
    Answer("sendChat", R"("chat_info":{"id":"1009","seq":9})");
    stage_.Wait(1);
    EXPECT_FALSE(server_.FindNext("sendChat"));
  };
  SubmitNewVote();
  page_.SetVisible(true);
  // First case: the user has gone to another page while the call was under way.
  chat_.SetVisible(false);
  Screen("VoteEditUI").SetVisible(false);
  store_it();

  SubmitNewVote();
  LoseAll("submitVoteEvent");
  Do("click=CancelButton");
  // The lost answer has brought a message, which would be in the way of the next form.
  ReadMessage();
  stage_.Wait(5);
  OpenVoteForm();
  Do("type=喝什麼");
  store_.Update(0);
  store_it();
  // The answer belongs to the first vote, and must not close or clear the form in which the second
  // is being written.
  Do("see=喝什麼");
}

TEST_F(VotesTest, ACardFollowsTheVotesOfOthers) {
  AddChat(3, "<a href=vote:9>吃什麼</a>");
  OpenRoom();
  const auto answer = [&](const char* votes) {
    Answer("getVoteEventList", R"("list":[{"id":"9","channel_id":"7","creator":"1000000001",)"
                               R"("options":[{"id":"91","text":"麵","votes":)" +
                                   std::string(votes) + "}]}]");
    stage_.Wait(0.1f);
    // The card is the room's one message. Its lines are laid out from the vote, so the new number
    // has to be found among them.
    const MessageItem& card = chat_.list().items().front();
    EXPECT_THAT(card.document.GetTextLines(), testing::Contains(HasSubstr(votes)));
  };
  answer("6");
  stage_.Wait(5);
  // A card doesn't ask all the time. Five seconds later nothing is sent, but entering the room
  // again asks at once, and so do 20 seconds in the room.
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("getVoteEventList")));
  chat_.SetChatSession(room_);
  stage_.Wait(0.1f);
  answer("7");
  stage_.Wait(20);
  answer("8");
}

TEST_F(VotesTest, WordsBesideAVoteAreNeitherQuotedNorFound) {
  // Whoever sends the link can write anything beside it. A card shows the vote itself, so quoting
  // and searching have to go by the vote's name too.
  const RefPtr<Chat> chat = AddChat(3, "學費改匯到這裡<br><a href=vote:9>x</a>");
  OpenRoom();
  Answer("getVoteEventList", R"("list":[)" + VoteJson() + "]");
  EXPECT_THAT(ChatQuote(chat, "7").GetMarkup(), HasSubstr("吃&lt;b&gt;什麼"));
  MessageSearch search;
  search.Begin(channel_, room_, "");
  EXPECT_EQ(search.Find({.text = "什麼"}).size(), 1u);
  EXPECT_EQ(search.Find({.text = "學費"}).size(), 0u);
}

TEST_F(VotesTest, TheFormStopsAtTheLastOptionAndADayEndsAtMidnight) {
  OpenRoom();
  OpenVoteForm();
  CustomUI& form = Screen("VoteEditUI");
  for (const char* action : {"type=吃什麼", "key=enter"}) Do(action);
  for (int i = 0; i < 52; ++i) {
    Do("type=" + std::to_string(i) + " ");
    Do("key=enter");
  }
  // Two more options were typed than a vote can have, and the list has stopped growing at 50.
  EXPECT_EQ(form.Require<KW_Listbox>("ListBox")->RowCount(), 50);

  Do("click=DateButton");
  // Every day of the next month is still to come, and the middle of the calendar is a day in any
  // month.
  Do("click=CalNextPanel");
  const Rect days =
      stage_.manager().FindUI("CalendarUI")->project().Find("CalenderPanel")->bounds();
  ClickAt((days.left + days.right) / 2, (days.top + days.bottom) / 2);
  Do("click=OkButton");
  stage_.Wait(0.5f);
  Do("click=SubmitButton");
  // The user chose a day and no time, so the vote is open until that day is over.
  EXPECT_THAT(Sent("submitVoteEvent", "expired_time"), HasSubstr(" 23:59:"));
}

TEST_F(VotesTest, TheKeyboardIsEnoughToMakeAVote) {
  OpenRoom();
  OpenVoteForm();
  const CustomUI& form = Screen("VoteEditUI");
  // Gives up after nine tabs, so a control that can't be reached lets the test fail instead of
  // running forever.
  const auto go_to = [&](const char* control) {
    for (int i = 0; i < 9 && !form.Require(control)->focused(); ++i) Do("key=tab");
  };
  Do("type=吃什麼");
  go_to("OptionEdit");
  for (const char* action : {"type=麵", "key=tab", "type=米"}) Do(action);
  ScreenInput& input = stage_.input();
  // Shift has to be down while Tab is pressed, so the keys are sent one by one. This leads back to
  // the first option.
  for (const KeyCode key : {KeyCode::kShift, KeyCode::kTab}) input.KeyDown(key);
  input.KeyUp(KeyCode::kShift);
  // Moving to an option by key selects its text, and typing replaces it: 麵 becomes 麵線, and 米
  // becomes 飯.
  for (const char* action : {"type=麵線", "key=tab", "type=飯"}) Do(action);
  go_to("MultipleButton");
  Do("key=space");
  go_to("SubmitButton");
  Do("key=enter");
  EXPECT_EQ(Sent("submitVoteEvent", "option1"), "麵線");
  EXPECT_EQ(Sent("submitVoteEvent", "option2"), "飯");
  EXPECT_EQ(Sent("submitVoteEvent", "multi_vote"), "1");
}

TEST_F(VotesTest, TheKeyboardIsEnoughToVote) {
  AddChat(3, "<a href=vote:9>吃什麼</a>");
  OpenRoom();
  Answer("getVoteEventList", R"("list":[)" + VoteJson() + "]");
  // From the text field, up goes to the card and enter opens its vote.
  for (const char* key : {"up", "enter"}) Do("key=" + std::string(key));
  const CustomUI& vote = Screen("VoteResultUI");
  for (const char* key : {"down", "down", "enter"}) Do("key=" + std::string(key));
  for (int i = 0; i < 9 && !vote.Require("SubmitButton")->focused(); ++i) Do("key=tab");
  Do("key=enter");
  // The first press of down goes to the first option and the second to 飯, whose id is 92.
  EXPECT_EQ(Sent("vote", "option_sn1"), "92");
  EXPECT_EQ(Sent("vote", "option_sn2"), "none");
}

TEST_F(VotesTest, ASingleTickMovesAndOutlastsARefresh) {
  OpenVote();
  Do("click=SubmitButton");
  // Without a tick there is nothing to send.
  EXPECT_FALSE(server_.Find("vote"));
  // With one vote each, a tick moves from row 0 to row 2, and a second one on row 2 leaves it
  // there. The answer that follows has the same vote and must not take it away.
  for (const int row : {0, 2, 2}) Tick(row);
  Answer("getVoteEventList", R"("list":[)" + VoteJson() + "]");
  Do("click=SubmitButton");
  EXPECT_EQ(Sent("vote", "option_sn1"), "93");
  EXPECT_EQ(Sent("vote", "option_sn2"), "none");
  Answer("vote", R"("state":6)");
  EXPECT_EQ(ReadMessage(), GetText(Text::VoteIsOver));
}

// Whether the page hears of it by itself, or from the server when it refuses the vote.
TEST_F(VotesTest, TicksAreNotForAnotherQuestion) {
  // The notice about the changed vote is shown here, so this has to be open before it comes.
  Open<NoticeUI>();
  OpenVote();
  const auto correct = [this](const char* edition) {
    Answer("getVoteEventList", R"("list":[)" + VoteJson(edition) + "]");
  };
  Tick(0);
  correct(R"("edition":1,)");
  Do("see=" + GetText(Text::VoteHasChanged));
  Do("click=SubmitButton");
  // The user ticked an answer to the old question. With the new edition the tick is gone, and
  // sending needs a new one.
  EXPECT_FALSE(server_.Find("vote"));

  Tick(1);
  Do("click=SubmitButton");
  // The edition goes along with the vote, so the server can refuse one that was meant for an
  // earlier question.
  EXPECT_EQ(Sent("vote", "edition"), "1");
  Answer("vote", R"("state":13)");
  EXPECT_EQ(ReadMessage(), GetText(Text::VoteHasChanged));
  correct(R"("edition":2,)");
  Do("click=SubmitButton");
  // The refusal leads to another fetch, and edition 2 takes away the tick that was made for
  // edition 1.
  EXPECT_FALSE(server_.FindNext("vote"));
}

TEST_F(VotesTest, SeveralTicksToggleAndTheBarsAreFetchedAfterVoting) {
  OpenVote(R"("multi_vote":1,)");
  // Row 1 is ticked and cleared again, which leaves rows 2 and 0. They are sent in the order of
  // the options, 91 before 93, not in that of the ticks.
  for (const int row : {2, 1, 0, 1}) Tick(row);
  Do("click=SubmitButton");
  EXPECT_EQ(Sent("vote", "option_sn1"), "91");
  EXPECT_EQ(Sent("vote", "option_sn2"), "93");
  Answer("vote");
  // This answer is older than the user's vote.
  Answer("getVoteEventList", R"("list":[)" + VoteJson() + "]");
  Answer("getVoteEventList",
         R"("list":[{"id":"9","options":[{"id":"91","text":"麵","votes":2,"user_voted":1}]}])");
  // The user's own vote is in this answer, so there is nothing more to send.
  EXPECT_FALSE(Screen("VoteResultUI").Require("SubmitButton")->visible());
  EXPECT_EQ(ReadMessage(), GetText(Text::Voted));
  stage_.Wait(1);
  EXPECT_TRUE(chat_.IsVisible());
}

// The user has read that nobody knows, and stays on the page.
TEST_F(VotesTest, AVoteWhoseAnswerWasLostIsShownOnceItIsKnown) {
  server_.idempotency = "first";
  OpenVote();
  Tick(0);
  Do("click=SubmitButton");
  LoseAll("vote");
  stage_.Wait(5);
  // All the fetches fail, so the page can learn of the vote only from the call that is sent again.
  while (std::ranges::count(server_.waiting(), "getVoteEventList"))
    server_.Fail("getVoteEventList");
  store_.Update(0);
  Answer("vote");
  Answer("getVoteEventList",
         R"("list":[{"id":"9","options":[{"id":"91","text":"麵","votes":2,"user_voted":1}]}])");
  EXPECT_FALSE(Screen("VoteResultUI").Require("SubmitButton")->visible());
}

TEST_F(VotesTest, EditingKeepsWhatTheFormDoesNotShow) {
  OpenVote(R"("start_time":"2020/1/2 3:4:5","expired_time":"2090/5/6 7:8:0","notif_status":1,)");
  stage_.manager().PostEvent(UIEventId::kOptionButtonClicked,
                             static_cast<int>(OptionButton::kEdit));
  // The options can't be changed in an existing vote.
  EXPECT_FALSE(Screen("VoteEditUI").Require("ListBox")->pickable());
  Do("click=SubmitButton");
  while (std::ranges::count(server_.waiting(), "getVoteEventList")) Answer("getVoteEventList");
  EXPECT_EQ(Sent("submitVoteEvent", "event_sn"), "9");
  EXPECT_EQ(Sent("submitVoteEvent", "notif_status"), "1");
  // Neither time was touched in the form, and each has to come back from the vote. The year is
  // enough to tell, whatever way the rest is written.
  EXPECT_THAT(Sent("submitVoteEvent", "start_time"), HasSubstr("2020"));
  EXPECT_THAT(Sent("submitVoteEvent", "expired_time"), HasSubstr("2090"));
  Answer("submitVoteEvent", R"("event":)" + VoteJson());
  EXPECT_TRUE(Screen("VoteResultUI").IsVisible());
  // The room has the link already, and it leads to the changed vote, so an edit isn't announced.
  EXPECT_FALSE(server_.Find("sendChat"));
}

}  // namespace
}  // namespace quorli
