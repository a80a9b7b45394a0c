/*
 * Follows a class through its page, from the form where it is planned, through signing up,
 * starting, entering and stopping, to its recording. Most tests set up channel_, class_ and
 * tickets, open the page with OpenClass, and then alternate between clicks, the answers of the
 * sample server and the messages that the user reads. Answers have to come in the order in which
 * the page asks, since a later request may depend on an earlier reply. Reading a message also
 * accepts the question in it, whereas enter or escape can decline it.
 */
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/screens/classes/editor/live_type_select_ui.h"
#include "app/screens/classes/schedule_captions.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/label.h"
#include "tests/app/screens/classes/class_fixture.h"
#include "texts/channels.h"
#include "texts/classes.h"

namespace quorli {
namespace {

using enum ScheduleStatus;

class ScheduleEditTest : public ClassTest {
 protected:
  // The page is looked up anew at each call, and store_.hosted decides which of the two it is. It
  // must be visible, because the result is dereferenced.
  UI& editor() { return *FindShown(store_.hosted ? "LiveScheduleEditUI" : "ScheduleEditUI"); }
  // Joins the names of the visible buttons in a fixed order, with the countdown last: a manager's
  // upcoming class gives "PrepareStart".
  std::string GetActions() {
    std::string shown;
    for (const std::string name : {"Signup", "Prepare", "Start", "Enter", "Stop"}) {
      if (editor().project().Find(name + "Button")->visible()) shown += name;
    }
    return editor().project().Find("CountdownLabel")->visible() ? shown + "Countdown" : shown;
  }
  void Fill(const std::string& field, const std::string& text) {
    editor().project().Find<KW_EditBase>(field + "Edit")->SetText(text);
    stage_.Wait(0.1f);
  }
  void Submit() {
    // The submit button lies at the end of a long form, so the page is scrolled down before the
    // click.
    Do("wheel=-30");
    stage_.Wait(1);
    Click("SubmitButton");
  }
  void MoveByAWeek() {
    Click("StartDateButton");
    Do("key=down");
    Click("OkButton");
  }
  // Before a change is sent. The page has asked as well.
  void AnswerClass(const std::string& members = "") {
    while (IsWaiting("getSchedule")) Answer("getSchedule", members);
  }
};

TEST_F(ScheduleEditTest, TheButtonsFitTheUserAndTheStatus) {
  const struct {
    bool manages;
    ScheduleStatus status;
    int price;
    bool has_ticket;
    const char* actions;
  } cases[] = {
      {true, kUpcoming, 199, false, "PrepareStart"},
      {true, kLive, 199, false, "EnterStop"},
      {true, kRecorded, 199, false, "Enter"},
      {true, kClosed, 0, false, ""},
      {false, kUpcoming, 0, false, "Countdown"},
      {false, kLive, 0, false, "Enter"},
      {false, kUpcoming, 199, false, "Signup"},
      {false, kLive, 199, false, "Signup"},
      {false, kUpcoming, 199, true, "Countdown"},
      {false, kRecorded, 199, true, "Enter"},
      {false, kRecorded, 199, false, ""},
  };
  for (const auto& test : cases) {
    channel_->creator = test.manages ? store_.GetUid() : "2";
    class_->status = test.status;
    class_->price = test.price;
    // At its start, a free class has none.
    class_->book_time = test.price > 0 ? AddSeconds(LocalTimeNow(), -3600) : class_->start_time;
    // The store outlives a round. Without this the ticket of case 9 would still be there in case
    // 10, which has the same status and price but expects no button.
    store_.schedule_tickets.Clear();
    if (test.has_ticket) AddTicket(*class_);
    OpenClass(class_);
    EXPECT_EQ(GetActions(), test.actions) << "case " << &test - cases;
    Do("key=escape");
    stage_.Wait(1);
  }
}

TEST_F(ScheduleEditTest, AClassIsSharedByThoseWhoMayWriteInTheChannelsRoom) {
  // The page is opened and closed for each question, so that the button is judged with the channel
  // as it is at that moment.
  const auto may_share = [&] {
    OpenClass(class_);
    const bool is_offered = editor().project().Find("ShareButton")->visible();
    Do("key=escape");
    stage_.Wait(1);
    return is_offered;
  };
  channel_->creator = "2";
  EXPECT_TRUE(may_share());
  channel_->is_muted = true;
  EXPECT_FALSE(may_share());
  // The mute is lifted first, so that the price alone decides the last answer.
  channel_->is_muted = false;
  channel_->price = 99;
  EXPECT_FALSE(may_share()) << "without a subscription";
}

TEST_F(ScheduleEditTest, WhoSharesAClassCanReadAllThatTheySay) {
  class_->speaker = "Ting";
  OpenClass(class_);
  // The reference is used again after the page has been closed and reopened, which relies on the
  // page being kept in between.
  auto& speaker = *editor().project().Find<KW_Label>("SpeakerLabel");
  const int line = speaker.height();
  class_->speaker = "Ting, her guests and whoever else has a word to say about her debts and mine";
  Do("key=escape");
  stage_.Wait(1);
  OpenClass(class_);
  // Two lines need not be exactly twice as high as one: with a first height of 40, 70 is enough.
  // The next check makes sure that no text is cut off.
  EXPECT_GE(speaker.height(), 2 * line - 10);
  EXPECT_GE(speaker.height(), speaker.GetTextHeight());
}

TEST_F(ScheduleEditTest, ANewClassIsCheckedAndItsNumbersAreLimited) {
  BecomeOwner();
  OpenClass(nullptr);
  // These three values test the limits: the price of 50 is raised to 199, 9 hours are cut to 3,
  // and 7 days go out unchanged.
  Fill("Price", "50");
  Fill("Hours", "9");
  Fill("Days", "7");
  // Each submit stops at one complaint, and filling the named field leads to the next. The name
  // comes twice, because four characters are too short for a paid class while five will do.
  const struct {
    int32_t complaint;
    const char* field;
    const char* text;
  } steps[] = {{Text::EnterClassName, "Name", "四個字啊"},
               {Text::PaidClassNameTooShort, "Name", "五個字了啊"},
               {Text::EnterClassSpeaker, "Speaker", "小雪"},
               {Text::EnterClassTheme, "Theme", "散文"},
               {Text::EnterClassText, "Desc", "第一行\n第二行"}};
  for (const auto& step : steps) {
    Submit();
    EXPECT_EQ(ReadMessage(), GetText(step.complaint));
    Fill(step.field, step.text);
  }
  Click("NoDeadlineButton");
  Click("SharableButton");
  Click("SubscriberButton");
  Submit();
  // Raising the price takes up this submit, so that the user sees the new amount. The next one
  // sends it.
  EXPECT_EQ(ReadMessage(), GetText(Text::PriceRaised, 199));
  Submit();
  EXPECT_EQ(GetSent("submitSchedule", "price"), "199");
  EXPECT_EQ(GetSent("submitSchedule", "est_hours"), "3");
  EXPECT_EQ(GetSent("submitSchedule", "valid_days"), "7");
  EXPECT_EQ(GetSent("submitSchedule", "material_sharable"), "1");
  EXPECT_EQ(GetSent("submitSchedule", "subscriber_only"), "1");
  EXPECT_EQ(GetSent("submitSchedule", "text"), "第一行\n第二行");
  // A date would begin with its year, as in 2026, so this shows that no deadline was sent.
  EXPECT_THAT(GetSent("submitSchedule", "book_time"), testing::Not(testing::StartsWith("2")));

  // The server refuses a paid class with this state, and the page leads to the payee form. Escape
  // there returns to the filled form, which can be submitted again.
  Answer("submitSchedule", R"("state":942)");
  EXPECT_EQ(ReadMessage(), GetText(Text::PaidClassNeedsPayee));
  Answer("getPayeeInfo");
  stage_.Wait(1);
  EXPECT_TRUE(FindShown("PayeeFormUI"));
  Do("key=escape");
  stage_.Wait(1);
  Submit();
  // Escape is pressed while the request still waits. The answer must nevertheless report the class
  // as saved and lead back to the first page.
  Do("key=escape");
  Answer("submitSchedule");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassSaved)) << "nothing is lost any more";
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
}

TEST_F(ScheduleEditTest, BackLeadsFromTheFormToTheClass) {
  BecomeOwner();
  OpenClass(class_);
  editor().SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kEdit));
  EXPECT_TRUE(editor().project().Find("NameEdit")->visible());
  // The form and the class share one screen, so the first escape leaves the form and keeps the
  // page open.
  Do("key=escape");
  stage_.Wait(1);
  EXPECT_FALSE(editor().project().Find("NameEdit")->visible());
  EXPECT_EQ(GetActions(), "PrepareStart");
}

TEST_F(ScheduleEditTest, ANewClassIsSoldUntilItBeginsWheneverThatIs) {
  BecomeOwner();
  for (const char* price : {"0", "199"}) {
    OpenClass(nullptr);
    for (const char* field : {"Name", "Speaker", "Theme", "Desc"}) Fill(field, "散文入門班");
    Fill("Price", price);
    MoveByAWeek();
    Submit();
    // For the free class the question is still open, so nothing has been sent and "(not sent)"
    // differs from "199" too. For the paid one the request is already out.
    const bool is_free = GetSent("submitSchedule", "price") != "199";
    if (is_free) EXPECT_EQ(ReadMessage(), GetText(Text::AskFreeClass));
    // The paid class must be sold up to its new start, although the date was moved after the form
    // opened. The free one must not carry its start as the deadline.
    EXPECT_EQ(GetSent("submitSchedule", "book_time") == GetSent("submitSchedule", "start_time"),
              !is_free);
    Answer("submitSchedule");
    ReadMessage();
    stage_.Wait(1);
  }
}

TEST_F(ScheduleEditTest, NoClassIsMovedBehindItsDeadline) {
  BecomeOwner();
  class_->book_time = AddSeconds(LocalTimeNow(), -3600);
  class_->name = "散文入門班";
  class_->price = 199;
  OpenClass(class_);
  editor().SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kEdit));
  // Saving works while the start stays as it was, even with a deadline that passed an hour ago.
  // Once the start has been moved, the same form is refused.
  Submit();
  AnswerClass();
  Answer("submitSchedule");
  ReadMessage();
  editor().SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kEdit));
  MoveByAWeek();
  Submit();
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassDeadlineIsOver));
}

TEST_F(ScheduleEditTest, AFreeClassMayWantPeopleToSignUpBeforeItBegins) {
  // A deadline that differs from the start makes signing up necessary even without a price. With
  // both equal, the page would show the countdown at once.
  class_->book_time = AddSeconds(class_->start_time, -3600);
  OpenClass(class_);
  EXPECT_EQ(GetActions(), "Signup");
  Do("see=" + FormatScheduleMoment(class_->book_time));
  Click("SignupButton");
  Answer("signupSchedule", R"("ticket":{"id":"t","schedule_id":"s1"})");
  EXPECT_EQ(ReadMessage(), GetText(Text::SignedUpForClass));
  EXPECT_EQ(GetActions(), "Countdown");
}

TEST_F(ScheduleEditTest, AClassThatHasBegunCanBeSavedWhenItHasNoDeadline) {
  // Equal times stand for a class without a deadline. Both lie in the past, yet the form has to
  // get as far as the question about a free class.
  class_->start_time = class_->book_time = AddSeconds(LocalTimeNow(), -3600);
  BecomeOwner();
  OpenClass(class_);
  editor().SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kEdit));
  for (const char* choice : {"NoDeadlineButton", "DeadlineButton"}) {
    Click(choice);
    Click("StartDateButton");
    Do("key=up");
    Click("OkButton");
    Submit();
    EXPECT_EQ(ReadMessage(), GetText(Text::AskFreeClass)) << choice;
    AnswerClass();
    // This answer leaves the form open, so the second choice can be made without pressing the edit
    // button again.
    Answer("submitSchedule", R"("state":0)");
    ReadMessage();
  }
}

TEST_F(ScheduleEditTest, WhoSubscribesToAttendAClassJoinsItsChannel) {
  // The user is outside the channel, so a subscription alone isn't enough: joinChannel has to
  // follow addSubscription before the countdown appears.
  store_.channels.RemoveById(channel_->id);
  channel_->price = 199;
  class_->subscriber_only = true;
  OpenClass(class_);
  Click("SignupButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassIsForSubscribers));
  Answer("searchChannels");
  Answer("getExSubscriptionProducts");
  // After this reply the user still has to buy, so the test goes on with the button.
  Answer("recoverSubscription", R"("state":11)");
  stage_.Wait(1);
  Click("BuyButton");
  Answer("addSubscription",
         R"("subscription":{"id":"s","channel_id":"7","type":3,"cost":199,"status":1})");
  ReadMessage();
  Answer("joinChannel", R"("channel":{"id":"7","name":"茶會","price":199,"grant_status":1,
                                     "is_unlock":1})");
  stage_.Wait(1);
  EXPECT_EQ(GetActions(), "Countdown");
}

TEST_F(ScheduleEditTest, WhoHasSignedUpBeforeTheChannelChargedIsOfferedASubscription) {
  channel_->price = 199;
  class_->subscriber_only = true;
  class_->status = kLive;
  // The ticket would normally open a live class. Here the class is for subscribers and the channel
  // now has a price, so entering leads to the offer.
  AddTicket(*class_);
  OpenClass(class_);
  Click("EnterButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassIsForSubscribers));
}

TEST_F(ScheduleEditTest, NewsLeaveTheFormAloneAndThePageKeepsItsHeight) {
  BecomeOwner();
  OpenClass(class_);
  // Measured before the form opens. The four lines typed below make the form grow, and the page
  // must return to this height after saving.
  const int height = editor().client_size().height;
  editor().SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kEdit));
  Fill("Name", "還沒存的名字");
  Fill("Desc", "一\n二\n三\n四");
  // Both events concern something other than this form, a ticket list and another class. Neither
  // may replace what has been typed.
  stage_.manager().PostEvent(UIEventId::kScheduleTicketListAnswered, 1);
  RelayStatus(AddClass("s2", "別堂課", 1), kClosed);
  stage_.Wait(1);
  Submit();
  EXPECT_EQ(ReadMessage(), GetText(Text::AskFreeClass));
  // It has begun meanwhile.
  AnswerClass(R"("schedule":{"id":"s1","name":"共讀第 5 章","start_time":"2026/1/2 3:4:0"})");
  // The user hasn't touched the start, so the newer value from the server is sent. The name was
  // edited, so the typed one wins over the server's.
  EXPECT_EQ(GetSent("submitSchedule", "start_time"), "2026/1/2 3:4:0");
  EXPECT_EQ(GetSent("submitSchedule", "name"), "還沒存的名字");
  Answer("submitSchedule");
  ReadMessage();
  EXPECT_EQ(editor().client_size().height, height);
}

TEST_F(ScheduleEditTest, AVideoClassStartsWhenTheStreamHasStarted) {
  BecomeOwner();
  // A start at the present moment avoids the question about starting too early.
  class_->start_time = LocalTimeNow();
  OpenClass(class_);
  Click("StartButton");
  Click("VideoButton");
  Answer("setLiveStreamStatus", R"("upload_url":"host/live","upload_key":"key")");
  Click("SubmitButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::ChooseStreamSource));
  Click("AddressButton");
  Click("SubmitButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::EnterStreamAddress));

  Click("EncoderButton");
  Click("SubmitButton");
  Answer("setLiveStreamStatus", R"("play_url":"http://a/b.m3u8","stream_state":"starting")");
  EXPECT_FALSE(IsWaiting("setScheduleStatus"));
  // The stream is merely "starting", so the page asks again after a while. The wait is long enough
  // for that second request, and the class goes live when the reply says "started".
  stage_.Wait(2.1f);
  Answer("setLiveStreamStatus", R"("stream_state":"started")");
  EXPECT_EQ(GetSent("setScheduleStatus", "status"), "1");
  Answer("setScheduleStatus");
  EXPECT_EQ(GetActions(), "EnterStop");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassHasBegun));
}

TEST_F(ScheduleEditTest, AnAudioClassKeepsItsRoomUntilTheServerHasEndedIt) {
  BecomeOwner();
  class_->start_time = LocalTimeNow();
  OpenClass(class_);
  // A room of somebody else is already open, and it must not be taken for the room of this class.
  JanusRTC::AudioRoom other;
  other.id = "somebody else's";
  audio_.AddRoom(other);
  Click("StartButton");
  EXPECT_FALSE(IsWaiting("setScheduleAudioRoom"));
  Click("AudioButton");
  // The room carries the id of its class, which is how it is found again below.
  EXPECT_EQ(GetSent("setScheduleAudioRoom", "audio_room_id"), "s1");
  Answer("setScheduleAudioRoom", R"("name":"共讀第 5 章")");
  Answer("setScheduleStatus");
  // The class is fetched once after the status has changed and once more on the way into the room,
  // so two answers are needed.
  Answer("getSchedule");
  ReadMessage();
  Answer("getSchedule");
  stage_.Wait(1);
  ASSERT_TRUE(FindShown("TalkRoomUI"));

  Do("key=escape");
  stage_.Wait(1);
  // The refusal has to come first, since an ended class couldn't be stopped again. The room is
  // still there after it and is gone once the server agrees.
  for (const bool agrees : {false, true}) {
    Click("StopButton");
    ReadMessage();
    Answer("setScheduleStatus", agrees ? "" : R"("state":10)");
    EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(agrees ? Text::ClassHasEnded
                                                                  : Text::ClassStatusNotChanged)));
    EXPECT_EQ(audio_.rooms().FindById("s1") == nullptr, agrees);
  }
}

TEST_F(ScheduleEditTest, AClassIsNotStartedLongBeforeItsTimeByASlip) {
  BecomeOwner();
  // The limit lies between the two times used here: 3700 seconds ahead the page asks first, and
  // 3500 seconds ahead it goes straight on.
  class_->start_time = AddSeconds(LocalTimeNow(), 3700);
  OpenClass(class_);
  Click("StartButton");
  // Enter declines the question, so a careless key press doesn't start the class. ReadMessage
  // below accepts the same question.
  Do("key=enter");
  stage_.Wait(0.6f);
  EXPECT_FALSE(FindShown("LiveTypeSelectUI"));
  Click("StartButton");
  EXPECT_THAT(ReadMessage(), testing::HasSubstr(FormatScheduleMoment(class_->start_time)));
  stage_.Wait(0.6f);
  EXPECT_TRUE(FindShown("LiveTypeSelectUI")) << "a teacher who is ready goes on";
  Click("CancelButton");

  class_->start_time = AddSeconds(LocalTimeNow(), 3500);
  Click("StartButton");
  EXPECT_TRUE(FindShown("LiveTypeSelectUI"));
}

TEST_F(ScheduleEditTest, AClassIsNotEndedBeforeItsTimeByASlip) {
  BecomeOwner();
  // The class is live although its start is still a day away, so stopping it names that time in
  // the question.
  class_->status = kLive;
  OpenClass(class_);
  Click("StopButton");
  Do("key=enter");
  stage_.Wait(0.1f);
  EXPECT_FALSE(IsWaiting("setScheduleStatus"));
  Click("StopButton");
  EXPECT_THAT(ReadMessage(), testing::HasSubstr(FormatScheduleMoment(class_->start_time)));
  // The refusal keeps the class live, so the button can be pressed once more with a start that has
  // been reached.
  Answer("setScheduleStatus", R"("state":10)");
  ReadMessage();

  class_->start_time = LocalTimeNow();
  Click("StopButton");
  EXPECT_THAT(ReadMessage(), testing::StartsWith("要下課了嗎？"));
  EXPECT_TRUE(IsWaiting("setScheduleStatus"));
}

TEST_F(ScheduleEditTest, WhoHasATicketSeesForHowLongItLeadsToTheRecording) {
  const auto get_days = [&] {
    OpenClass(class_);
    const std::string days = editor().project().Find<KW_Label>("DaysLabel")->caption();
    Do("key=escape");
    stage_.Wait(1);
    return days;
  };
  class_->price = 300;
  class_->valid_days = 1;
  // The wording for a recording that may not exist wraps the same number of days that the plain
  // caption shows.
  const std::string if_any = GetText(Text::RecordingIfAny, GetText(Text::RecordingDays, 1));
  EXPECT_EQ(get_days(), if_any) << "nobody knows yet";
  class_->status = kRecorded;
  EXPECT_EQ(get_days(), GetText(Text::RecordingDays, 1)) << "it is what is sold now";
  class_->book_time = AddSeconds(LocalTimeNow(), -3600);
  EXPECT_EQ(get_days(), if_any) << "others aren't told";
  // With a ticket the page is definite: no address means no recording, and an address brings the
  // days back.
  AddTicket(*class_);
  EXPECT_EQ(get_days(), GetText(Text::NoRecording));
  class_->vod_url = "https://example.com/film.mp4";
  EXPECT_EQ(get_days(), GetText(Text::RecordingDays, 1));
  // The days on the ticket come before those of the class: 30 replaces the 1, and 0 means without
  // end. The manager sees the class's own 1 again, whatever the ticket says.
  store_.schedule_tickets.At(0)->valid_days = 30;
  EXPECT_EQ(get_days(), GetText(Text::RecordingDays, 30));
  store_.schedule_tickets.At(0)->valid_days = 0;
  EXPECT_EQ(get_days(), GetText(Text::RecordingForEver));
  BecomeOwner();
  EXPECT_EQ(get_days(), GetText(Text::RecordingDays, 1)) << "what is sold now";
}

TEST_F(ScheduleEditTest, MembersWatchTheRecordingOfAFreeClassWithoutEnd) {
  // The class was 40 days ago and its recording is limited to 7, so a member who can still watch
  // shows that the limit doesn't apply to a free class.
  class_->start_time = AddSeconds(LocalTimeNow(), -3600 * 24 * 40);
  class_->status = kRecorded;
  class_->valid_days = 7;
  class_->vod_url = "https://example.com/film.mp4";
  OpenClass(class_);
  Do("see=" + GetText(Text::RecordingForEver));
  Click("EnterButton");
  // Watching takes a ticket, so the page signs the member up first and fetches the class
  // afterwards.
  Answer("signupSchedule", R"("ticket":{"id":"t1","schedule_id":"s1"})");
  Answer("getSchedule");
  EXPECT_EQ(player_.film, class_->vod_url);
  Do("key=escape");
  stage_.Wait(1);
  OpenClass(class_);
  Do("see=" + GetText(Text::RecordingForEver));
  Do("key=escape");
  stage_.Wait(1);
  class_->vod_url.clear();
  OpenClass(class_);
  Do("see=" + GetText(Text::NoRecording));
  Do("key=escape");
  stage_.Wait(1);
  store_.schedule_tickets.Clear();
  channel_->price = 199;
  OpenClass(class_);
  Do("see=有的話");  // only subscribers are told
}

TEST_F(ScheduleEditTest, ATicketShowsTheFilmToSomebodyWhoIsNotInTheChannel) {
  store_.channels.RemoveById(channel_->id);
  class_->status = kLive;
  AddTicket(*class_);
  OpenClass(class_);
  Click("EnterButton");
  ReadMessage();
  // Joining is refused. With no stream address there is nothing to show outside the channel, so
  // the user is told to join. Once video_url is set, the same refusal still leads to the film.
  Answer("joinChannel", R"("state":8)");
  Answer("getSchedule");
  EXPECT_EQ(ReadMessage(), GetText(Text::JoinForFreeTicket, channel_->name));
  class_->video_url = "https://example.com/live.m3u8";
  Click("EnterButton");
  ReadMessage();
  Answer("joinChannel", R"("state":8)");
  Answer("getSchedule");
  EXPECT_EQ(player_.film, class_->video_url);
}

TEST_F(ScheduleEditTest, WhoHasATicketForALiveClassComesIntoItsRoom) {
  store_.channels.RemoveById(channel_->id);
  class_->status = kLive;
  class_->price = 199;
  class_->video_url = "https://example.com/live.m3u8";
  AddTicket(*class_);
  OpenClass(class_);
  Click("EnterButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::AskJoinForClass, channel_->name));
  Answer("joinChannel", R"("channel":{"id":"7","name":"茶會","price":199,"grant_status":1})");
  // The reply brings the room along with the class, so the chat can open although the store had no
  // such room before.
  Answer("getSchedule", R"("schedule":{"id":"s1","status":1},
      "session":{"id":"71","channel_id":"7","schedule_id":"s1","type":2})");
  stage_.Wait(1);
  EXPECT_TRUE(FindShown("ChatSessionUI"));
}

TEST_F(ScheduleEditTest, AVisitorSignsUpOnTheWayIntoAFreeAudioClass) {
  // The owner gets an id that the audio room is expected to name as its host, even though it is
  // the visitor who enters here.
  channel_->owner->uid = "2";
  class_->audio_room_id = "s1";
  OpenClass(class_);
  // The class goes live while its page is open, and the page offers the way in by itself. The
  // visitor has no ticket yet, so signupSchedule comes before the class is fetched.
  RelayStatus(class_, kLive);
  Answer("getSchedule");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassHasBegun));
  Answer("signupSchedule", R"("ticket":{"id":"t1","schedule_id":"s1"})");
  Answer("getSchedule");
  stage_.Wait(1);
  ASSERT_TRUE(FindShown("TalkRoomUI"));
  EXPECT_EQ(audio_.rooms().FindById("s1")->name, class_->name);
  EXPECT_EQ(audio_.rooms().FindById("s1")->host.uid, "2");
  EXPECT_EQ(GetSent("useScheduleTicket", "ticket_sn"), "t1");
  // The visitor enters the room without announcing it to the server, as the teacher's start does.
  EXPECT_FALSE(server_.Find("setScheduleAudioRoom"));

  RelayStatus(class_, kRecorded);
  stage_.Wait(1);
  EXPECT_TRUE(FindShown("ScheduleEditUI")) << "the end of the class ends its talk room";
  EXPECT_EQ(audio_.room_id(), "");
}

TEST_F(ScheduleEditTest, WhoIsRemovedLeavesTheTalkRoomOfTheClass) {
  class_->audio_room_id = "s1";
  class_->status = kLive;
  AddTicket(*class_);
  OpenClass(class_);
  Click("EnterButton");
  Answer("getSchedule");
  stage_.Wait(1);
  ASSERT_TRUE(FindShown("TalkRoomUI"));
  // Leaving the channel has to close both the talk room and the page beneath it, and the audio
  // room must be left as well.
  store_.channels.RemoveById(channel_->id);
  stage_.Wait(2);
  EXPECT_EQ(audio_.room_id(), "");
  EXPECT_FALSE(FindShown("TalkRoomUI") || FindShown("ScheduleEditUI"));
}

TEST_F(ScheduleEditTest, WithoutSoundATalkRoomSaysSoAndLeadsToTheChatOfItsClass) {
  audio_.carries_sound = false;
  BecomeOwner();
  // The room has to exist in the store, because the chat button leads to it at the end.
  AddClassRoom();
  class_->status = kLive;
  class_->audio_room_id = "s1";
  OpenClass(class_);
  Click("EnterButton");
  Answer("getSchedule");
  stage_.Wait(1);
  UI* const room = FindShown("TalkRoomUI");
  ASSERT_TRUE(room);
  EXPECT_TRUE(room->project().Find("NoSoundLabel")->visible());
  for (const char* name : {"MicButton", "HandUpButton", "SpeakerButton", "RecordButton"}) {
    EXPECT_FALSE(room->project().Find(name)->visible()) << name;
  }
  Click("ChatButton");
  EXPECT_TRUE(FindShown("ChatSessionUI"));
}

TEST_F(ScheduleEditTest, AHostPlansAndDeletesLiveClassesOnTheSmallPage) {
  // Set before anything is opened, since it also decides which page editor() looks for.
  store_.hosted = true;
  BecomeOwner();
  door_.PlanLiveClass(channel_, LiveType::kAudio);
  stage_.Wait(1);
  Fill("Name", "午間閒聊");
  Fill("Speaker", "小雪");
  Submit();
  // Nobody has clicked the button for sharing, so this is the value that the small page sends by
  // itself.
  EXPECT_EQ(GetSent("submitSchedule", "material_sharable"), "1");
  Answer("submitSchedule");
  ReadMessage();
  stage_.Wait(1);

  // A second class is started after an audio class was planned. It has to ask for its type afresh.
  class_->start_time = LocalTimeNow();
  OpenClass(class_);
  Click("StartButton");
  ASSERT_TRUE(FindShown("LiveTypeSelectUI")) << "the type of the last class doesn't stick";
  Click("CancelButton");
  editor().SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kEdit));
  Click("DeleteButton");
  ReadMessage();
  EXPECT_EQ(GetSent("setScheduleStatus", "status"), "3");
  Answer("setScheduleStatus");
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
}

TEST_F(ScheduleEditTest, Captions) {
  std::tm now{};
  // The present moment is fixed, so the captions don't depend on the clock. Half past midnight is
  // written as 12:30 in the morning and not as 0:30.
  ReadDateTime("2030/5/6 0:30:0", &now);
  EXPECT_EQ(FormatScheduleMoment(now), "2030年5月6日 上午12:30");
  // Below a minute, and after the start, the caption has no number. 11,100 seconds are 3 hours and
  // 300 seconds, thus 5 minutes, and a full day still shows its 0 hours.
  const std::pair<int, const char*> countdowns[] = {{-5, "馬上就要開始了"},
                                                    {59, "馬上就要開始了"},
                                                    {1200, "再 20 分鐘開始"},
                                                    {11'100, "再 3 小時 5 分鐘開始"},
                                                    {86'400, "再 1 天 0 小時開始"}};
  for (const auto& [seconds, caption] : countdowns) {
    class_->start_time = AddSeconds(now, seconds);
    EXPECT_EQ(ScheduleCountdownCaption(*class_, now), caption);
  }
  // A name is free text, so markup in it must not reach the shared text as it stands.
  class_->name = "<img src=x>";
  EXPECT_THAT(ScheduleShareText(*class_), testing::Not(testing::HasSubstr("<img")));
}

}  // namespace
}  // namespace quorli
