/*
 * Checks the chat room that belongs to a class: the docked video, what the teacher can do from the
 * room's menu, the banner in the channel's own chat, and what happens to a draft when the class
 * ends. A test prepares class_ and the user's role, opens a room through OpenRoom or
 * OpenLiveClass, then posts events or presses buttons. Outcomes are read mainly from the sample
 * player's film and rectangle and from where the message list begins. Role, status and address are
 * set before the room opens, because opening it may already start the video.
 */
#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/overlays/notice_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/compose/chat_input_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "tests/app/screens/classes/class_fixture.h"
#include "tests/support/memory_clipboard.h"
#include "tests/support/sight.h"
#include "texts/classes.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::Not;

constexpr char kStream[] = "http://a/live.m3u8";

class ClassRoomTest : public ClassTest {
 protected:
  ChatSessionUI& OpenRoom(const RefPtr<ChatSession>& room) {
    auto& chat = MakeChild<ChatSessionUI>(page_, room->type);
    chat.SetChannel(channel_);
    chat.SetChatSession(room);
    page_.SlideOutTo(chat);
    stage_.Wait(1);
    return chat;
  }
  // Makes the class live, gives the user a ticket and opens its room. For a member the film is
  // playing when this returns, while an owner gets the menu and no film.
  ChatSessionUI& OpenLiveClass(const std::string& address = kStream) {
    class_->status = ScheduleStatus::kLive;
    class_->video_url = address;
    AddTicket(*class_);
    return OpenRoom(AddClassRoom());
  }
  // The list begins where the docked video ends, so 0 means that nothing is docked above it.
  static int GetListTop(ChatSessionUI& chat) { return chat.Require("ItemPanel")->top(); }
  void Press(ChatSessionUI& chat, OptionButton button) {
    chat.SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(button));
    stage_.Wait(1);
  }
};

TEST_F(ClassRoomTest, TheVideoIsDockedAboveTheChatAndGivesWayToWhatIsInFront) {
  auto& menu = stage_.manager().Create<ClipboardMenuUI>();
  menu.Open(/*activate=*/false);
  ChatSessionUI& chat = OpenLiveClass();
  EXPECT_EQ(player_.film, kStream);
  EXPECT_TRUE(player_.is_docked && !player_.is_covered);
  EXPECT_GT(player_.rect.height(), 0);
  EXPECT_EQ(player_.rect.bottom, GetListTop(chat));

  chat.Tell("請稍等");
  stage_.Wait(0.1f);
  EXPECT_TRUE(player_.is_covered);
  ReadMessage();
  EXPECT_FALSE(player_.is_covered);
  for (const int options : {0x1, 0xfff}) {  // a short menu lies below it
    menu.SetOptions(options);
    // Both menus are shown at the same point. With one option the menu stays clear of the video,
    // with twelve bits set it grows tall enough to reach it, and the video has to give way.
    menu.ShowAt(320, 800);
    stage_.Wait(0.1f);
    EXPECT_EQ(player_.is_covered, options != 0x1);
    Do("key=escape");
    stage_.Wait(0.1f);
    EXPECT_FALSE(player_.is_covered);
  }

  Click("FullViewButton");
  EXPECT_FALSE(player_.is_docked);
  // The first call fetches the handler that the room has given to the player, the second runs it,
  // as if the user had left the full view.
  player_.on_back()();
  EXPECT_EQ(player_.rect.bottom, GetListTop(chat));

  Do("key=escape");
  stage_.Wait(1);
  EXPECT_EQ(player_.film, "");
}

TEST_F(ClassRoomTest, TheDockGoesWhenItsWindowIsClosedOrTaken) {
  ChatSessionUI& chat = OpenLiveClass();
  player_.Close();
  stage_.Wait(0.1f);
  EXPECT_EQ(GetListTop(chat), 0);

  Press(chat, OptionButton::kPlayVideo);
  EXPECT_GT(GetListTop(chat), 0);
  // Another film takes over the same player. The chat has to give back the space without stopping
  // a film that is no longer its own, hence the empty rectangle and the new address.
  player_.PlayMedia("http://a/cat.mp4");
  stage_.Wait(0.1f);
  EXPECT_EQ(GetListTop(chat), 0);
  EXPECT_EQ(player_.film, "http://a/cat.mp4");
  EXPECT_EQ(player_.rect, Rect());
}

TEST_F(ClassRoomTest, AVideoThatIsClosedWhileTheUserWritesCanBeOpenedAgain) {
  GiveMainFramePages();
  MainFrameUI::Enter();
  ChatSessionUI& chat = OpenLiveClass();
  // The button to play the video is offered just while no video is docked, so its return shows
  // that the room has noticed the closing.
  EXPECT_THAT(MainFrameUI::GetOptionButtons(), Not(Contains(OptionButton::kPlayVideo)));
  FindShown("DockPlayerUI")->project().Find("CloseButton")->on_click();
  chat.FitToPage();  // as when the message field loses the focus
  stage_.Wait(0.1f);
  EXPECT_THAT(MainFrameUI::GetOptionButtons(), Contains(OptionButton::kPlayVideo));
}

TEST_F(ClassRoomTest, OnlyTheEndOfItsOwnClassStopsTheVideo) {
  ChatSessionUI& chat = OpenLiveClass();
  // A request to stop the player is no reason to end a live class. It is handled during the wait
  // in RelayStatus, together with the end of a different class.
  stage_.manager().PostEvent(UIEventId::kPlayerWindowChanged, kPlayerToBeStopped);
  RelayStatus(AddClass("s2", "別堂課", 0), ScheduleStatus::kRecorded);
  EXPECT_EQ(player_.film, kStream);

  // The address of the recording is set before the news goes out, so that the play button finds it
  // after the live stream has stopped.
  class_->vod_url = "http://a/lesson.mp4";
  RelayStatus(class_, ScheduleStatus::kRecorded);
  EXPECT_EQ(player_.film, "");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassWasRecorded));
  Press(chat, OptionButton::kPlayVideo);
  EXPECT_EQ(player_.film, class_->vod_url);
}

TEST_F(ClassRoomTest, WhoIsRemovedWatchesNoLonger) {
  ChatSessionUI& chat = OpenLiveClass();
  EXPECT_EQ(player_.film, kStream);
  // The channel leaves the store before the event tells of it. The second half makes sure that the
  // play button can't bring the film back either.
  store_.channels.RemoveById(channel_->id);
  stage_.manager().PostEvent(UIEventId::kChannelListChanged, 1, true);
  stage_.Wait(0.1f);
  EXPECT_EQ(player_.film, "");
  Press(chat, OptionButton::kPlayVideo);
  EXPECT_EQ(player_.film, "");
}

TEST_F(ClassRoomTest, ThePageOfAClassClosesForWhoIsRemoved) {
  auto& notice = stage_.manager().Create<NoticeUI>();
  notice.Open(/*activate=*/false);
  OpenClass(class_);
  EXPECT_TRUE(FindShown("ScheduleEditUI"));
  // The test posts no event here: taking the channel out of the store is enough to close the open
  // page and show the notice.
  store_.channels.RemoveById(channel_->id);
  stage_.Wait(1);
  EXPECT_FALSE(FindShown("ScheduleEditUI"));
  EXPECT_TRUE(notice.IsVisible());
  OpenClass(class_);
  EXPECT_TRUE(FindShown("ScheduleEditUI")) << "as a visitor sees it";
}

TEST_F(ClassRoomTest, APreparedClassIsStartedFromItsRoom) {
  BecomeOwner();
  OpenRoom(AddClassRoom());
  Click("開始上課");
  EXPECT_FALSE(IsWaiting("setScheduleStatus")) << "its time is tomorrow";
  // Reading the message also accepts its question, and the request with status 1 goes out after
  // that.
  ReadMessage();
  EXPECT_EQ(GetSent("setScheduleStatus", "status"), "1");
}

TEST_F(ClassRoomTest, AStreamMayNotBeAFileOfThisMachine) {
  // The address is a bare path without a scheme, and the player must not be given it at all, so
  // its URL is checked and not just the film.
  OpenLiveClass("/etc/passwd");
  EXPECT_EQ(player_.GetUrl(), "");
}

TEST_F(ClassRoomTest, TheTeacherStopsTheStreamAndEndsTheClassFromTheMenu) {
  BecomeOwner();
  ChatSessionUI& chat = OpenLiveClass();
  // An owner does not watch the class on entering. The menu is open instead, which is why the next
  // click needs no kChatMenu first, while the later one does.
  EXPECT_EQ(player_.film, "");
  Click("PageButton14");
  EXPECT_EQ(GetSent("setLiveStreamStatus", "status"), "0");
  Press(chat, OptionButton::kChatMenu);
  Click("PageButton16");
  ReadMessage();
  EXPECT_EQ(GetSent("setScheduleStatus", "status"), "2");
}

TEST_F(ClassRoomTest, TheTeacherGreetsWithoutClosingTheMenu) {
  BecomeOwner();
  ChatSessionUI& chat = OpenLiveClass();
  ASSERT_TRUE(FindShown("ChannelOptionUI"));
  // The menu has opened by itself, so typing closes it and the letters reach the message field.
  // Once the user has called it up with kChatMenu, the same typing stays in the menu.
  Do("type=Hello");
  EXPECT_FALSE(FindShown("ChannelOptionUI"));
  EXPECT_EQ(chat.FindPart<Composer>()->input().GetDraft().text, "Hello");

  Press(chat, OptionButton::kChatMenu);
  Do("type=Hello");
  EXPECT_TRUE(FindShown("ChannelOptionUI")) << "who has opened it searches";
}

TEST_F(ClassRoomTest, TheTeacherChecksTheStreamBeforeTheClassBegins) {
  BecomeOwner();
  // The status stays upcoming, so the film is a preview. Neither a request to stop the player nor
  // news about the stream may end it before the class begins.
  class_->video_url = kStream;
  OpenRoom(AddClassRoom());
  Click("看直播");
  EXPECT_EQ(player_.film, kStream);
  stage_.manager().PostEvent(UIEventId::kPlayerWindowChanged, kPlayerToBeStopped);
  stage_.manager().PostEvent(UIEventId::kLiveStreamChanged, 1, class_);
  stage_.Wait(0.1f);
  EXPECT_EQ(player_.film, kStream);
}

TEST_F(ClassRoomTest, AnEmptyRoomSaysSoAtEveryVisit) {
  ChatSessionUI& chat = OpenRoom(AddClassRoom());
  Answer("getChatList");
  // Each screen that is raised meanwhile pushes it further back.
  FindShown("NoDataUI")->SendToBack();
  // The second visit asks for the chat list again, and the hint has to come back to the front
  // although it was sent behind the other screens.
  chat.SlideBack();
  stage_.Wait(1);
  page_.SlideOutTo(chat);
  stage_.Wait(1);
  Answer("getChatList");
  EXPECT_TRUE(FindInSight(stage_.manager().desktop(), "還沒有訊息", Wish::kSee));
}

TEST_F(ClassRoomTest, TheBannerLeadsToTheClassAndStaysClosedForIt) {
  ChatSessionUI& chat = OpenRoom(room_);
  EXPECT_FALSE(chat.Require("SignupButton")->visible());
  Click("CourseButton");
  EXPECT_TRUE(FindShown("ScheduleEditUI"));
  EXPECT_TRUE(FindInSight(stage_.manager().desktop(), "不用報名", Wish::kSee));
  Do("key=escape");
  stage_.Wait(1);
  // Closing the banner counts for this class, even when it goes live later. The class "s2" has
  // another id and brings the banner back.
  Click("BcastCloseButton");
  RelayStatus(class_, ScheduleStatus::kLive);
  EXPECT_FALSE(chat.Require("BcastPanel")->visible());

  RelayStatus(AddClass("s2", "更早的課", -1), ScheduleStatus::kLive);
  EXPECT_TRUE(chat.Require("CourseButton")->visible());

  store_.channels.RemoveById(channel_->id);
  stage_.manager().PostEvent(UIEventId::kChannelListChanged, 1, true);
  stage_.Wait(0.1f);
  EXPECT_FALSE(chat.Require("BcastPanel")->visible()) << "for whoever has left";
}

TEST_F(ClassRoomTest, WhatIsHalfWrittenWhenTheClassEndsCanBeCopied) {
  auto memory = std::make_unique<MemoryClipboard>();
  // The reference is taken before the pointer is moved away. It may be read until
  // SetClipboard(nullptr) at the end of the test replaces the clipboard.
  const MemoryClipboard& clipboard = *memory;
  SetClipboard(std::move(memory));
  OpenLiveClass().FindPart<Composer>()->input().SetDraft({"老師，我把"});
  stage_.Wait(0.1f);
  RelayStatus(class_, ScheduleStatus::kRecorded);
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::ClassHasEnded)));
  EXPECT_EQ(clipboard.text, "老師，我把");
  SetClipboard(nullptr);
}

TEST_F(ClassRoomTest, WhoeverComesBackAfterTheClassCanCopyWhatTheyHadWrittenOnce) {
  auto memory = std::make_unique<MemoryClipboard>();
  const MemoryClipboard& clipboard = *memory;
  SetClipboard(std::move(memory));
  class_->status = ScheduleStatus::kRecorded;
  const RefPtr<ChatSession> room = AddClassRoom();
  // The draft is stored before the room opens and the class is already over, so the room finds it
  // on entering. The second visit has no message, because the draft was handed over the first
  // time.
  store_.KeepDraft(*room, {"老師，我把"});
  ChatSessionUI& chat = OpenRoom(room);
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::ClassHasEnded)));
  EXPECT_EQ(clipboard.text, "老師，我把");
  chat.SlideBack();
  stage_.Wait(1);
  page_.SlideOutTo(chat);
  stage_.Wait(1);
  EXPECT_EQ(ReadMessage(), "");
  SetClipboard(nullptr);
}

TEST_F(ClassRoomTest, ARecordingFromTheListPlaysAboveTheChannelsChat) {
  class_->status = ScheduleStatus::kRecorded;
  class_->vod_url = "http://a/lesson.mp4";
  AddTicket(*class_);
  // This class has a ticket but no recording. The click near the top of the list has to play the
  // film of class_ all the same.
  AddTicket(*AddClass("s2", "還沒有影片的課", 48));
  ChatSessionUI& chat = OpenRoom(room_);
  Press(chat, OptionButton::kClassVideos);
  Click("200,60");
  EXPECT_EQ(player_.film, class_->vod_url);
  EXPECT_EQ(player_.rect.bottom, GetListTop(chat));
}

TEST_F(ClassRoomTest, AHostNamesTheChannelsWhoseManagersGoLiveFromTheInputBar) {
  BecomeOwner();
  class_->status = ScheduleStatus::kRecorded;
  store_.audio_live_channels = {channel_->id};
  const ChatInputUI& input = OpenRoom(room_).FindPart<Composer>()->input();
  EXPECT_TRUE(input.IsFeatureOn(ChatFeature::kNewClass));
  EXPECT_FALSE(input.IsFeatureOn(ChatFeature::kNewLiveStream));
}

}  // namespace
}  // namespace quorli
