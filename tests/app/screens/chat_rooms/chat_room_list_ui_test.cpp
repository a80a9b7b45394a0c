/*
 * Tests the list of chat rooms: which rooms get a row, how rows are titled, sorted and searched,
 * and what happens when one is opened, pinned, hidden or written in. Tests put channels and rooms
 * straight into store_, open the list and compare the visible titles in their order. Steps given
 * to Do act at fixed places on the screen, while Answer and Fail decide how a request to the
 * server ends. A change made directly in the store may need RefreshItems, an event or a return to
 * the list before the rows follow.
 */
#include "app/screens/chat_rooms/chat_room_list_ui.h"

#include <vector>

#include "app/backend/outbox.h"
#include "app/core/list/no_data_ui.h"
#include "app/core/overlays/notice_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat_rooms/chat_room_frame_ui.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/app/core/screen_fixture.h"
#include "texts/chat_rooms.h"
#include "texts/classes.h"
#include "texts/common.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Opens the items and the list control to the tests. Rooms that are filtered out can stay among
// the items with visible unset, so GetTitles skips them; indexing items() directly does not.
class RoomList : public ChatRoomListUI {
 public:
  using ChatRoomListUI::items;
  using ChatRoomListUI::list;

  std::vector<std::string> GetTitles() const {
    std::vector<std::string> titles;
    for (const RoomItem& item : items()) {
      if (item.visible) titles.push_back(item.title);
    }
    return titles;
  }
};

class ChatRoomsTest : public ScreenTest {
 protected:
  ChatRoomsTest() { SignIn(); }

  // The user is a member of it, and somebody else owns it.
  Channel& AddChannel(const std::string& name) {
    const auto channel = MakeRef<Channel>();
    // The name serves as the id too, so it must be unique within a test, and FindById takes the
    // name.
    channel->id = channel->name = name;
    channel->creator = "owner of " + name;
    channel->owner->name = channel->creator;
    channel->grant_status = GrantStatus::kMember;
    store_.channels.Add(channel);
    return *channel;
  }
  ChatSession& AddRoom(const Channel& channel, SessionType type = SessionType::kChannelRoom) {
    const auto room = MakeRef<ChatSession>();
    // Ids count up from "0" in the order of adding, and tests rely on that: the second room is
    // "1". It holds as long as no room is taken out of the store.
    room->id = std::to_string(store_.chat_sessions.size());
    room->channel_id = channel.id;
    room->type = type;
    // A room without a time counts as one where nothing was written, which would keep a private
    // room off the list.
    room->last_chat_time = LocalTimeNow();
    store_.chat_sessions.Add(room);
    return *room;
  }
  // A channel with its room, and the last word there.
  ChatSession& AddRoom(const std::string& name, int minutes_ago = 0, int unread = 0) {
    ChatSession& room = AddRoom(AddChannel(name));
    room.last_chat_time = AddSeconds(LocalTimeNow(), -60 * minutes_ago);
    room.unread_count = unread;
    return room;
  }
  void Say(ChatSession& room, const std::string& text) {
    room.last_chat_text = text;
    // said_ grows with each call, so even two calls within the same second get different times.
    // The first is one second ahead of the clock and thus newer than a room added with the present
    // time.
    room.last_chat_time = AddSeconds(LocalTimeNow(), ++said_);  // one after the other
    ++room.unread_count;
    stage_.manager().PostEvent(UIEventId::kChatListChanged, 1, RefPtr(&room));
    stage_.Wait(0.1f);
  }

  // Rows are about 104 pixels high.
  static std::string At(int x, int row) {
    // Rows are counted on the screen, not in the list: row 2 is at 125 + 208 = 333, whatever room
    // is scrolled to that place.
    return std::to_string(x) + "," + std::to_string(125 + 104 * row);
  }
  static std::string Row(int index) { return At(300, index); }
  // Of a row that is pulled aside.
  static std::string PinOf(int index) { return At(480, index); }
  static std::string HideOf(int index) { return At(590, index); }
  void PullAside(int row) {
    // The drag starts where the pointer hovers. Pulling 250 to the left uncovers the places that
    // PinOf and HideOf click, and the wait lets the row come to rest first.
    Do("hover=" + Row(row));
    Do("drag=-250,5");
    Do("wait=0.5");
  }

  int said_ = 0;
};

TEST_F(ChatRoomsTest, ListsTheRoomsThatTheUserCanWriteIn) {
  Channel& island = AddChannel("島");
  AddRoom(island);
  AddRoom(island, SessionType::kOwnerRoom);
  AddRoom(island).is_hidden = true;
  // This channel is never added to the store, so the room's channel cannot be found and it gets no
  // row.
  AddRoom(*MakeRef<Channel>());
  Channel& left = AddChannel("left");
  left.grant_status = GrantStatus::kRemoved;
  AddRoom(left);
  Channel& own = AddChannel("own");
  own.creator = store_.GetUid();
  // In the user's own channel a private room is titled by the room's name, elsewhere by the
  // channel's owner.
  AddRoom(own, SessionType::kOwnerRoom).name = "小雪";
  for (const auto& [id, status] :
       {std::pair("live", ScheduleStatus::kLive), {"later", ScheduleStatus::kUpcoming}}) {
    const auto schedule = MakeRef<Schedule>();
    schedule->id = schedule->name = id;
    schedule->status = status;
    store_.schedules.Add(schedule);
    AddRoom(island, SessionType::kScheduleRoom).schedule_id = id;
  }
  auto& list = Open<RoomList>();
  EXPECT_THAT(list.GetTitles(), ElementsAre("live", "owner of 島 - 島", "島", "小雪 - own"));

  // The list is put away while its channel changes, and shows that channel's rooms when it is
  // active again. Titles then drop the channel's name, and the hidden room is listed as well.
  list.SetVisible(false);
  list.SetChannel(RefPtr(&island));
  list.SetActive(true);
  EXPECT_THAT(list.GetTitles(), ElementsAre("live", "owner of 島", "島", "島"));  // one is hidden
}

TEST_F(ChatRoomsTest, AClassThatHasEndedStaysUntilItsLastWordsWereRead) {
  const auto schedule = MakeRef<Schedule>();
  schedule->id = schedule->name = "lesson";
  // A class that is over has no row unless something unread is left in its room, hence the empty
  // list until Say raises the count to 1.
  schedule->status = ScheduleStatus::kRecorded;
  store_.schedules.Add(schedule);
  const auto ticket = MakeRef<ScheduleTicket>();
  ticket->schedule_id = "lesson";
  ticket->status = TicketStatus::kPaid;
  store_.schedule_tickets.Add(ticket);
  Channel& channel = AddChannel("paid");
  channel.price = 100;  // a ticket is enough for the class
  ChatSession& room = AddRoom(channel, SessionType::kScheduleRoom);
  room.schedule_id = "lesson";
  auto& list = Open<RoomList>();
  EXPECT_THAT(list.GetTitles(), IsEmpty());
  Say(room, "劍潭站一號出口");
  ASSERT_THAT(list.GetTitles(), ElementsAre("lesson"));
  EXPECT_EQ(list.items()[0].GetRowText(), "劍潭站一號出口");
  EXPECT_EQ(list.items()[0].GetCountText(), "1");
  room.was_missed = true;
  list.RefreshItems();
  EXPECT_THAT(list.GetTitles(), IsEmpty()) << "of somebody who watches the recording";
  room.was_missed = false;

  list.OpenRoom(RefPtr(&room));
  stage_.Wait(1);
  EXPECT_EQ(*server_.Find("getChatList")->GetParam("session_sn"), room.id);
  Do("see=" + GetText(Text::ClassHasEnded));
  // The count is cleared by hand, as nothing here answers the request for the messages. The row
  // goes once the user is back at the list.
  room.unread_count = 0;
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  stage_.Wait(1);
  EXPECT_THAT(list.GetTitles(), IsEmpty());
}

TEST_F(ChatRoomsTest, APrivateRoomIsListedOnceSomethingIsWrittenThere) {
  ChatSession& room = AddRoom(AddChannel("島"), SessionType::kOwnerRoom);
  // AddRoom has stamped the room with the present time, which would be enough to list it.
  room.last_chat_time = {};
  auto& list = Open<RoomList>();
  EXPECT_THAT(list.GetTitles(), ElementsAre());
  store_.KeepDraft(room, {"老師好"});
  list.RefreshItems();
  EXPECT_THAT(list.GetTitles(), ElementsAre("owner of 島 - 島"));
  // The draft is emptied again, so that the row below is owed to the message alone.
  store_.KeepDraft(room, {});
  Say(room, "老師好");
  EXPECT_THAT(list.GetTitles(), ElementsAre("owner of 島 - 島"));
}

TEST_F(ChatRoomsTest, EachMemberIsToldWhatIsMeantForThem) {
  Channel& own = AddChannel("own");
  own.creator = store_.GetUid();
  auto& list = Open<RoomList>();
  // Both rooms share the channel and the type and differ in id and creator. The second round shows
  // that the chat asks for the room just opened, not for the one before.
  for (const char* member : {"Ann", "Bob"}) {
    ChatSession& room = AddRoom(own, SessionType::kOwnerRoom);
    room.creator = member;
    list.OpenRoom(RefPtr(&room));
    stage_.Wait(1);
    EXPECT_EQ(*server_.Find("getChatList")->GetParam("session_sn"), room.id);
    stage_.manager().PostEvent(UIEventId::kBackRequested);
    stage_.Wait(1);
  }
}

TEST_F(ChatRoomsTest, SortsThem) {
  AddRoom("new", 1);
  AddRoom("old", 5000, 3);
  AddRoom("pinned", 9000).is_pinned = true;
  AddRoom("older", 6000, 7);
  // Its unread message does not lift it: by default it comes after "new", which has nothing
  // unread, because the channel is not paid for. Sorted by time it takes its place by its 5
  // minutes, between 1 and 5000.
  AddRoom("unpaid", 5, 1);
  store_.channels.FindById("unpaid")->price = 100;
  auto& list = Open<RoomList>();
  EXPECT_THAT(list.GetTitles(), ElementsAre("pinned", "old", "older", "new", "unpaid"));
  list.SendEvent(UIEventId::kOptionButtonClicked, 6);
  EXPECT_THAT(list.GetTitles(), ElementsAre("pinned", "new", "unpaid", "old", "older"));
  EXPECT_TRUE(store_.sort_chatroom_by_time);
}

TEST_F(ChatRoomsTest, TellsWhatWasSaid) {
  ChatSession& room = AddRoom("room", 0, 99);
  room.last_chat_text = "早安";
  const auto& list = Open<RoomList>();
  // The item works out its texts from the room and its channel at each call, so the changes below
  // show without a refresh. The count is written out up to 99, and 100 becomes "99+".
  const RoomItem& item = list.items()[0];
  EXPECT_EQ(item.GetLastText(), "早安");
  EXPECT_EQ(item.GetTimeText(), "剛剛");
  EXPECT_EQ(item.GetCountText(), "99");
  room.unread_count = 100;
  EXPECT_EQ(item.GetCountText(), "99+");
  store_.channels.FindById("room")->price = 100;
  EXPECT_EQ(item.GetLastText() + item.GetCountText(), "") << "before it is paid";
}

TEST_F(ChatRoomsTest, TellsWhereSomethingWasNotSent) {
  ChatSession& room = AddRoom("room");
  room.last_chat_text = "早安";
  const auto address = OutboxAddress::Of(room);
  const auto& list = Open<RoomList>();
  store_.outbox().Send(address, {{address.MakeRecord()}});
  EXPECT_EQ(list.items()[0].GetRowText(), "早安");
  server_.Fail("sendChat");
  // Only the row's text turns into the failure; the last text is kept apart from it and comes back
  // as soon as the message is tried again.
  EXPECT_EQ(list.items()[0].GetRowText(), GetText(Text::NotSent));
  EXPECT_EQ(list.items()[0].GetLastText(), "早安") << "what others have said is still news";
  store_.outbox().Retry(*store_.outbox().GetMessages(address)[0]);
  EXPECT_EQ(list.items()[0].GetRowText(), "早安");
}

TEST_F(ChatRoomsTest, FindsRoomsByTheirName) {
  for (const char* name : {"Toeic 讀書會", "存股小島", "讀財報"}) AddRoom(name);
  auto& list = Open<RoomList>();
  const auto find = [&](const std::string& text) {
    // Setting the text filters at once, without regard to case: "TOEIC" finds "Toeic 讀書會". When
    // nothing matches, the same screen appears as for a list without rooms.
    list.project().Find<KW_Edit>("SearchEdit")->SetText(text);
    return list.GetTitles();
  };
  EXPECT_THAT(find("讀"), ElementsAre("Toeic 讀書會", "讀財報"));
  EXPECT_THAT(find("TOEIC"), ElementsAre("Toeic 讀書會"));
  EXPECT_THAT(find("貓"), IsEmpty());
  EXPECT_TRUE(stage_.manager().FindUI("NoDataUI")->IsVisible());
  Do("click=ClearButton");
  EXPECT_EQ(list.GetTitles().size(), 3);
}

TEST_F(ChatRoomsTest, PinsAndHidesWhatIsPulledAside) {
  AddRoom("a", 1);
  AddRoom("b", 2);
  const auto& list = Open<RoomList>();
  PullAside(1);
  // "b" starts in row 1, being a minute older than "a", and moves to row 0 once the server has
  // confirmed the pin.
  Do("click=" + PinOf(1));
  Answer("setChatSessionPinned");
  Do("wait=0.5");
  EXPECT_THAT(list.GetTitles(), ElementsAre("b", "a"));
  Do("click=OkButton");

  PullAside(0);
  Do("click=" + PinOf(0));
  // This request is left without an answer, so "b" is still pinned in row 0 when it is hidden
  // next.
  EXPECT_EQ(*server_.Find("setChatSessionPinned")->GetParam("enabled"), "0");
  Do("wait=0.5");
  PullAside(0);
  Do("click=" + HideOf(0));
  EXPECT_FALSE(server_.Find("setChatSessionHidden")) << "it asks first";
  Do("click=YesButton");
  Answer("setChatSessionHidden");
  Do("wait=0.5");
  EXPECT_THAT(list.GetTitles(), ElementsAre("a"));
}

TEST_F(ChatRoomsTest, TheRightButtonOffersTheSame) {
  AddRoom("a", 1);
  AddRoom("b", 2);
  Open<RoomList>();
  const auto choose = [&](int row, const std::string& action) {
    // The menu has to be open before its entry can be clicked, so there is a wait after each step.
    for (const std::string& step : {"menu=" + Row(row), "click=" + action}) {
      Do(step);
      Do("wait=0.5");
    }
  };
  choose(1, GetText(Text::PinRoom));
  ASSERT_TRUE(server_.Find("setChatSessionPinned"));
  EXPECT_EQ(*server_.Find("setChatSessionPinned")->GetParam("session_sn"), "1");
  // The pin was not answered, so the rows have not changed places: row 0 is still "a", whose id is
  // "0".
  choose(0, GetText(Text::HideRoom));
  Do("click=YesButton");
  ASSERT_TRUE(server_.Find("setChatSessionHidden"));
  EXPECT_EQ(*server_.Find("setChatSessionHidden")->GetParam("session_sn"), "0");
}

TEST_F(ChatRoomsTest, StaysInPlaceWhilePeopleTalk) {
  // Room "r5" has the id "5" and was last written in 5 minutes ago, so the list begins in the
  // order of the numbers.
  for (int i = 0; i < 40; ++i) AddRoom("r" + std::to_string(i), i);
  auto& list = Open<RoomList>();
  Do("hover=300,700");
  Do("drag=0,-300");
  ASSERT_TRUE(list.GetScrollCtrl().IsMoving());
  Say(*store_.chat_sessions.FindById("37"), "誰要一起吃飯？");
  EXPECT_TRUE(list.GetScrollCtrl().IsMoving()) << "it glides on";
  Do("wait=5");
  PullAside(2);
  const auto get_title = [&](int row) {
    // The same height as in At, so this tells which room is seen in a row at the moment, however
    // far the list is scrolled.
    const auto hit = list.list().HitTest({100, 125 + 104 * row});
    return hit.item ? static_cast<RoomItem&>(*hit.item).title : "";
  };
  const std::string first = get_title(0);
  const auto get_opened = [&] {
    for (const RoomItem& item : list.items()) {
      // A row that is pulled aside has moved to the left, so its x is negative.
      if (item.x < 0) return item.title;
    }
    return std::string();
  };
  const std::string opened = get_opened();
  ASSERT_NE(opened, "");

  // "r39" becomes the first of the list, above what is on the screen. The row at the top and the
  // one pulled aside must both stay what they were, so the scroll position has to make up for the
  // added row.
  Say(*store_.chat_sessions.FindById("39"), "有人在嗎？");
  EXPECT_EQ(list.GetTitles()[0], "r39");
  EXPECT_EQ(get_title(0), first);
  EXPECT_EQ(get_opened(), opened);

  Do("wheel=100");
  Do("wait=1");
  Say(*store_.chat_sessions.FindById("38"), "我在");
  EXPECT_EQ(get_title(0), "r38") << "at the beginning, what is new shall be seen";
}

TEST_F(ChatRoomsTest, TellsWhyThereAreNone) {
  auto& list = Open<RoomList>();
  const KW_Control& loading = *list.project().Find("LoadingPicture");
  // The picture is held back at first, and shows only when the answer takes a while.
  EXPECT_FALSE(loading.visible());
  Do("wait=1");
  EXPECT_TRUE(loading.visible());
  server_.Fail("getChatSessionList");
  Do("wait=0.1");
  const auto get_message = [&] {
    UI* const message = stage_.manager().FindUI("NoDataUI");
    return message->IsVisible() ? message->project().Find<KW_Label>("TitleLabel")->caption() : "";
  };
  EXPECT_EQ(get_message(), GetText(Text::Offline));
  EXPECT_FALSE(loading.visible());

  // It tries again by itself.
  Do("wait=6");
  // There must be a second request waiting by now, sent after the failed one without any action of
  // the user.
  Answer("getChatSessionList");
  EXPECT_EQ(get_message(), GetText(Text::NoRooms));

  // Coming back to the list asks the server again, and the old message is gone until the answer is
  // there.
  list.SetVisible(false);
  list.SetActive(true);
  EXPECT_EQ(get_message(), "");
  Answer("getChatSessionList", R"("state":10)");
  EXPECT_EQ(get_message(), GetText(Text::NoRooms));
  // As long as the wait after the failure above, which was enough for another try; after a refusal
  // none may follow.
  Do("wait=6");
  EXPECT_THAT(server_.waiting(), testing::Not(testing::Contains("getChatSessionList")))
      << "it takes no for an answer";
}

TEST_F(ChatRoomsTest, OpensTheChatAndComesBackToTheSamePlace) {
  for (int i = 0; i < 20; ++i) AddRoom("r" + std::to_string(i), i);
  const auto& list = Open<RoomList>();
  Do("hover=300,500");
  Do("wheel=-5");
  Do("wait=1");
  const int scrolled = list.project().Find<KW_Scrollbar>("ScrollBar")->value();
  // Without this the last comparison would also hold for a list that never left its beginning.
  EXPECT_GT(scrolled, 0);
  Do("click=" + Row(0));
  Do("wait=1");
  UI* const chat = stage_.manager().FindUI("ChatSessionUI");
  EXPECT_TRUE(chat->IsVisible());
  EXPECT_FALSE(list.IsVisible());
  chat->SendEvent(UIEventId::kBackRequested);
  Do("wait=1");
  EXPECT_TRUE(list.IsVisible());
  EXPECT_EQ(list.project().Find<KW_Scrollbar>("ScrollBar")->value(), scrolled);
}

TEST_F(ChatRoomsTest, AFrameHasThoseOfOneChannel) {
  Channel& channel = AddChannel("a");
  auto& page = Open<TestPage>();
  auto& frame = MakeChild<ChatRoomFrameUI>(page);
  frame.SetChannel(RefPtr(&channel));
  page.SlideOutTo(frame);
  Do("wait=1");
  EXPECT_FALSE(frame.project().Find("PageButton3")->visible());
  Do("click=PageButton2");
  Do("wait=1");

  // The user now owns the channel, and setting it again makes the frame choose its pages anew: the
  // second button gives way to the third, which leads to the list of rooms.
  channel.creator = store_.GetUid();
  frame.SetChannel(RefPtr(&channel));
  EXPECT_FALSE(frame.project().Find("PageButton2")->visible());
  Do("click=PageButton3");
  UI& list = *frame.FindChild("ChatRoomListUI");
  EXPECT_TRUE(list.IsVisible());
  // The list sits inside the frame, so going back from it closes the whole frame and not just that
  // page.
  list.SendEvent(UIEventId::kBackRequested);
  Do("wait=1");
  EXPECT_FALSE(frame.IsVisible());
  EXPECT_TRUE(page.IsVisible());
}

TEST_F(ChatRoomsTest, ARoomOfAnUnknownKindGetsNoRow) {
  AddRoom("a", 1);
  AddRoom("b", 2);
  // The type is changed when the room is already in the store. Only this room may drop out; the
  // row of "a" must remain.
  store_.chat_sessions.At(1)->type = SessionType{3};
  EXPECT_THAT(Open<RoomList>().GetTitles(), ElementsAre("a"));
}

TEST_F(ChatRoomsTest, ARefusedPinIsTold) {
  AddRoom("a", 1);
  Open<RoomList>();
  PullAside(0);
  Do("click=" + PinOf(0));
  const NoticeUI& notice = Open<NoticeUI>();
  server_.Fail("setChatSessionPinned");
  Do("wait=0.2");
  // Only the beginning is compared, which leaves open what the notice says after it.
  EXPECT_THAT(notice.Require<KW_Label>("TextLabel")->caption(),
              testing::StartsWith(GetText(Text::RoomNotChanged)));
}

}  // namespace
}  // namespace quorli
