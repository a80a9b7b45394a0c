/*
 * Plays the talk room screens against a sample voice service and a sample recorder, which the
 * tests can also change directly. Some tests click as the user and look at what the service then
 * holds; others change a room in the service, publish it and look at the screen. The screens take
 * in such changes while the stage runs, so the helpers wait a moment after each. EnterRoom gives
 * most tests a room with three more people in it.
 */
#include "app/screens/talks/audio_rooms.h"
#include "app/screens/talks/talk_room_list_ui.h"
#include "tests/app/screens/page_fixture.h"
#include "texts/talks.h"
#include "tools/viewer/sample_audio_rooms.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kUser[] = "1000000001";

// Declared first, since screens call the services until they are closed.
class TalkServices {
 protected:
  ~TalkServices() { RemoveServices(); }

  SampleAudioRooms& service_ = SampleAudioRooms::Create();
  SampleRecorder& recorder_ = InstallSample<SampleRecorder>();
};

// Bases are destroyed in reverse order, so PageTest is gone with its screens before RemoveServices
// runs. The order of the two must stay.
class TalkRoomTest : public TalkServices, public PageTest {
 protected:
  TalkRoomTest() { Enter(list_); }

  // Id and name are the same, so that a test can click on a room by the id it gave. The result is
  // the service's own record, not the local copy: what a test changes in it, the service has too.
  JanusRTC::AudioRoom& AddRoom(const std::string& id, const std::string& host) {
    JanusRTC::AudioRoom room;
    room.id = room.name = id;
    room.host.uid = host;
    service_.AddRoom(room);
    stage_.Wait(0.1f);
    return *service_.rooms().FindById(id);
  }
  // Ann, Bob and Cy are there too, under these names as their uids.
  JanusRTC::AudioRoom& EnterRoom(const std::string& host) {
    JanusRTC::AudioRoom& room = AddRoom("Books", host);
    Click("Books");
    for (const char* name : {"Ann", "Bob", "Cy"}) service_.AddPerson(name, name);
    stage_.Wait(0.1f);
    return room;
  }
  // Changing a room's fields tells nobody. The screens hear of it when the service reports the
  // room as JSON.
  void Publish(const JanusRTC::AudioRoom& room) {
    service_.OnRoomUpdated(room.id, room.ToJson());
    stage_.Wait(0.1f);
  }
  void Choose(const std::string& person, int32_t choice) {
    Click(person);
    Click(GetText(choice));
  }
  // The user has to be in a room already, as the result of the search is used unchecked.
  JanusRTC::Participant& User() { return *service_.participants().FindById(kUser); }

  TalkRoomListUI& list_ = MakeChild<TalkRoomListUI>(page_);
};

TEST_F(TalkRoomTest, ARoomIsOpenedRenamedAndClosed) {
  EXPECT_TRUE(Sees(GetText(Text::NoTalkRooms)));
  Press(OptionButton::kNew);
  Click("OkButton");
  // A room without a name isn't opened.
  EXPECT_TRUE(service_.rooms().empty());
  Do("click=NameEdit");
  // The name looks like markup, and has to be shown as it was typed.
  Do("type=<b>Tea");
  Click("OkButton");
  Click("<b>Tea");
  ASSERT_TRUE(Sees("MicButton"));

  Press(OptionButton::kTalkMenu);
  Click(GetText(Text::RenameTalkRoom));
  // The editor begins with the old name and the text goes behind it, which makes "<b>Tea time".
  Do("type= time");
  Do("key=enter");
  stage_.Wait(1);
  EXPECT_TRUE(Sees("<b>Tea time"));

  Press(OptionButton::kTalkMenu);
  Click(GetText(Text::CloseTalkRoom));
  EXPECT_THAT(ReadMessage(), HasSubstr("<b>Tea time"));
  stage_.Wait(1);
  EXPECT_TRUE(Sees(GetText(Text::NoTalkRooms)));
}

TEST_F(TalkRoomTest, TheEditorWaitsForItsOwnRoom) {
  Press(OptionButton::kNew);
  service_.is_reachable = false;
  Do("type=Tea");
  Click("OkButton");
  // Ann's room has the very name the user asked for, but the user's own was not opened. The editor
  // must not close because of the name alone.
  AddRoom("Tea", "Ann");
  EXPECT_TRUE(Sees("NameEdit"));
}

TEST_F(TalkRoomTest, TheUserHearsOfEachNewRoleAndLowersTheHand) {
  JanusRTC::AudioRoom& room = EnterRoom("Ann");
  const struct {
    std::function<void()> change;
    std::string message;
    bool speaks;
  } steps[] = {
      {[&] { room.guest_ids = {kUser}; }, GetText(Text::NowSpeaker), true},
      {[&] { room.proxy_ids = {kUser}; }, GetText(Text::NowTalkProxy), true},
      {[&] { room.host.uid = kUser; }, GetText(Text::NowTalkHost), true},
      {[&] { room.host.uid = "Ann"; }, "", true},
      {[&] { room.proxy_ids = {}; }, GetText(Text::NoLongerTalkProxy), true},
      {[&] { room.guest_ids = {}; }, GetText(Text::NowListener), false},
  };
  for (const auto& step : steps) {
    // Set anew for each step, so that a lowered hand and a closed microphone can only come from
    // this step's change.
    User().has_hand_up = true;
    User().is_muted = service_.is_muted = false;
    step.change();
    Publish(room);
    EXPECT_EQ(ReadMessage(), step.message);
    EXPECT_FALSE(User().has_hand_up);
    EXPECT_EQ(service_.published, User().ToJson());
    EXPECT_EQ(service_.is_muted, !step.speaks);
    EXPECT_EQ(Sees("MicButton"), step.speaks);
    EXPECT_EQ(Sees("HandUpButton"), !step.speaks);
  }
}

TEST_F(TalkRoomTest, TheHostGivesRolesAndHandsTheRoomOver) {
  const JanusRTC::AudioRoom& room = EnterRoom(kUser);
  Choose("Cy", Text::InviteToSpeak);
  Choose("Bob", Text::InviteToSpeak);
  // Both are invited, and the first of them is the room's guest. Bob follows once Cy is back among
  // the listeners.
  EXPECT_EQ(room.guest.name, "Cy");
  Choose("Cy", Text::MoveToListeners);
  EXPECT_EQ(room.guest.name, "Bob");
  // Of the four people the user is host and Bob speaks, which leaves Ann and Cy.
  EXPECT_TRUE(Sees(GetText(Text::TalkListeners, 2)));

  Choose("Ann", Text::MakeTalkProxy);
  Choose("Ann", Text::HandOverTalkRoom);
  EXPECT_EQ(room.host.name, "Ann");
  EXPECT_FALSE(Sees("RecordButton"));
  Click("Cy");
  EXPECT_FALSE(Sees(GetText(Text::InviteToSpeak)));
}

TEST_F(TalkRoomTest, TheMicrophoneOpensOnlyWithPermission) {
  EnterRoom(kUser);
  recorder_.is_allowed = false;
  Click("MicButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::AskAllowMicrophone));
  EXPECT_TRUE(service_.is_muted);
  // The test doesn't set is_allowed again: once the question was read, a second click is enough.
  Click("MicButton");
  EXPECT_FALSE(service_.is_muted);
  EXPECT_FALSE(User().is_muted);
}

TEST_F(TalkRoomTest, OnlyTheEndOfThisRoomClosesIt) {
  AddRoom("Films", "Bob");
  EnterRoom("Ann");
  service_.DestroyRoom("Films");
  // Neither the end of another room nor this error may close the room, or there would be no
  // LeaveButton to click.
  service_.OnError(kUnknownRoomError);
  stage_.Wait(1);
  Click("LeaveButton");
  // The user has left by now, so the end of the room is no news and brings no message.
  service_.DestroyRoom("Books");
  stage_.Wait(1);
  EXPECT_TRUE(list_.IsVisible());
  EXPECT_EQ(ReadMessage(), "");
}

TEST_F(TalkRoomTest, SeatsAreOrderedByRoleWithRaisedHandsFirst) {
  std::vector<TalkSeat> seats;
  // One letter for each person: H is the host, p a proxy, s another speaker, l a listener and h a
  // listener with a raised hand.
  for (const char kind : std::string("llsHlspshl")) {
    const auto person = MakeRef<JanusRTC::Participant>();
    person->name = kind;
    person->is_host = kind == 'H';
    person->is_proxy = kind == 'p';
    person->has_hand_up = kind == 'h';
    person->is_listener = kind == 'l' || kind == 'h';
    seats.push_back({person, nullptr});
  }
  std::vector<std::string> lines;
  for (const SeatLine& line : ArrangeSeats(seats)) {
    lines.push_back(line.heading);
    for (const TalkSeat& seat : line.seats) lines.back() += seat.person->name;
  }
  // Speakers sit three to a line and listeners four, so five of each take two lines. The headings
  // have lines of their own.
  EXPECT_THAT(lines, ElementsAre(GetText(Text::TalkSpeakers, 5), "Hps", "ss",
                                 GetText(Text::TalkListeners, 5), "hlll", "l"));
}

}  // namespace
}  // namespace quorli
