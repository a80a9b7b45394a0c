/*
 * Checks how the list of a conversation lays out its messages and where it stands while they
 * arrive, change or go. A test changes room_, calls Refresh or TakeNewMessages so that the list
 * takes notice, and then Wait, which lets scrolling and pictures move on. An item's y counts from
 * the top of the whole content; less the scrollbar's value, it is a place in view. The tests on
 * scrolling compare such places: a reader in the middle must keep what they read, and one at the
 * end must be taken along to what is new.
 */
#include "app/screens/chat/messages/chat_list.h"

#include <set>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/screens/chat/messages/line_limit.h"
#include "kit/base/string_list.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/app/screens/chat/chat_fixture.h"
#include "texts/chat.h"

namespace quorli {
namespace {

class ChatListTest : public ChatTest {
 protected:
  // Fills the room with 40 messages, ids 1020 to 1059. Numbers below 20 stay free for older
  // messages and those from 60 on for newer ones.
  ChatListTest() { AddChats(20, 59); }

  // Moves the list and the stage on in turn by a hundredth of a second, so that each can react to
  // the other within the time waited.
  void Wait(float seconds) {
    for (; seconds > 0; seconds -= 0.01f) {
      list_.Update(0.01f);
      stage_.Wait(0.01f);
    }
  }
  // The message in the middle of the list, and where it stands.
  std::pair<std::string, int> GetMiddle() {
    // The point is fixed, so two equal results mean that the same message stands at the same
    // height to the pixel. Where no message is hit, the result is an empty id and 0.
    const auto touched = list_.HitTest({200, 480});
    if (!touched.item) return {};
    return {touched.item->record->id,
            touched.item->y + touched.item->shape.bubble.top - bar_.value()};
  }

  TestPage& page_ = Open<TestPage>("chatsessionui.xml");
  KW_Scrollbar& bar_ = *page_.project().Find<KW_Scrollbar>("ScrollBar");
  // Has to be declared after page_, from which it is built, since members are initialised in the
  // order of their declaration.
  ChatList list_{page_.project(), page_.GetScrollCtrl()};
};

TEST_F(ChatListTest, OpensWhereTheUserWantsToReadOn) {
  list_.Open(room_);
  EXPECT_TRUE(list_.IsAtEnd());
  EXPECT_EQ(list_.GetLastInView()->record->id, GetId(59));

  room_->unread_count = 30;
  // Messages 30 to 59 are unread, but 30 is the user's own, as 30 % 3 is 0. The line therefore
  // belongs above 31.
  room_->last_read_chat = GetId(29);
  list_.Open(room_);
  EXPECT_FALSE(list_.IsAtEnd());
  EXPECT_FALSE(list_.Find(GetId(30))->is_first_unread);  // the user's own
  // This reference is used again after Refresh, so the list has to keep the item and not replace
  // it by a new one.
  const MessageItem& first = *list_.Find(GetId(31));
  EXPECT_TRUE(first.is_first_unread);
  EXPECT_GT(first.y, bar_.value());
  EXPECT_LT(first.y, bar_.value() + 200);

  // The line stays while the user reads on, and news don't move it.
  room_->last_read_chat = GetId(59);
  AddChat(60);
  list_.Refresh();
  EXPECT_TRUE(first.is_first_unread);
  EXPECT_FALSE(list_.Find(GetId(61)));
}

// New messages may come after the list was opened.
TEST_F(ChatListTest, FindsTheFirstNewMessageWhenItArrives) {
  // The room counts 30 unread messages, yet the last one it holds has been read: the 30 are still
  // to come. They arrive as 60 to 89, and since 60 is the user's own, the line goes above 61 and
  // the list moves there.
  room_->unread_count = 30;
  room_->last_read_chat = GetId(59);
  list_.Open(room_);
  EXPECT_TRUE(list_.IsAtEnd());
  AddChats(60, 89);
  list_.Refresh();
  EXPECT_TRUE(list_.Find(GetId(61))->is_first_unread);
  EXPECT_FALSE(list_.IsAtEnd());
  EXPECT_LT(list_.Find(GetId(61))->y, bar_.value() + 200);
}

TEST_F(ChatListTest, KeepsWhatIsReadInItsPlace) {
  list_.Open(room_);
  list_.Show(*list_.Find(GetId(40)), ChatList::Motion::kJump);
  const auto middle = GetMiddle();
  EXPECT_EQ(middle.first, GetId(40));
  // Twenty messages are added above the reader and twenty below. The ones above push the content
  // down, and the scrollbar has to make up for their height.
  AddChats(0, 19);
  AddChats(60, 79);
  list_.Refresh();
  EXPECT_EQ(GetMiddle(), middle);
  // One message above the middle goes and another grows, so the height above changes in both
  // directions at once.
  room_->RemoveChat(GetId(39));
  room_->chat_list.FindById(GetId(38))->text = "一<br>二<br>三<br>四";
  list_.Refresh();
  EXPECT_EQ(GetMiddle(), middle);
  // Nothing may be put right late, either: the place has to hold while time passes.
  Wait(0.5f);
  EXPECT_EQ(GetMiddle(), middle);
}

TEST_F(ChatListTest, TheFrameOfTheKeysStaysInSight) {
  list_.Open(room_);
  list_.EnterByKey();
  Do("key=home");
  const KW_Control& panel = *page_.project().Find("ItemPanel");
  // The point is empty while the framed message is out of view, so this may be called only when it
  // is in view.
  const auto get_chosen = [&] { return list_.HitTest(*panel.get_chosen_point()).item; };
  // Holding the item keeps its address from being used for another one, so the comparison after
  // Refresh is reliable.
  const RefPtr<MessageItem> first = get_chosen();
  EXPECT_EQ(first->record->id, GetId(20));
  for (int i = 21; i < 25; ++i) {
    room_->chat_list.FindById(GetId(i))->text = "一<br>二<br>三<br>四<br>五<br>六<br>七<br>八";
  }
  list_.Refresh();
  EXPECT_EQ(get_chosen(), first);
  bar_.SetValue(bar_.max());
  EXPECT_FALSE(panel.get_chosen_point());
  // With the frame out of view, the key doesn't go on from 1020 but starts with the last message
  // in view.
  Do("key=up");
  EXPECT_EQ(get_chosen()->record->id, GetId(59));
}

TEST_F(ChatListTest, FollowsTheConversation) {
  list_.Open(room_);
  // The second one comes while the list is still on its way to the first.
  for (const int number : {60, 61}) {
    AddChat(number, "一<br>二<br>三<br>四");
    list_.Refresh();
    // The list scrolls to a new message rather than jumping, so right after Refresh it can't be at
    // the end yet.
    EXPECT_FALSE(list_.IsAtEnd());
    Wait(0.05f);
  }
  Wait(0.5f);
  EXPECT_TRUE(list_.IsAtEnd());
  EXPECT_EQ(list_.GetLastInView()->record->id, GetId(61));
}

TEST_F(ChatListTest, NewsTakeNoPressFromTheMessageThatStoodThere) {
  std::string pressed;
  list_.on_tap = [&](const MessageHit& hit) { pressed = hit.item->record->id; };
  list_.Open(room_);
  Wait(1);
  const Rect last = list_.GetPlace(*list_.Find(GetId(59)));
  // The middle of the last message in view. The same point is pressed throughout the test, while
  // different messages come to stand there.
  const Point place{200, (last.top + last.bottom) / 2};
  const std::string click = "click=200," + std::to_string(place.y);
  AddChat(60);
  list_.Refresh();
  Wait(0.1f);  // the list is on its way
  // FollowAim turns a point that was aimed at before the list moved into the place where the
  // message meant stands now.
  EXPECT_EQ(list_.HitTest(*list_.FollowAim(place)).item->record->id, GetId(59)) << "for its menu";
  Do(click);
  // The exchange also empties the string, so the next press is judged by itself and not by what
  // was left from this one.
  EXPECT_EQ(std::exchange(pressed, ""), GetId(59));
  // Once the list has rested, the press counts for what is visible at that place, which is now 60.
  Wait(1);
  Do(click);
  EXPECT_EQ(std::exchange(pressed, ""), GetId(60));

  Wait(1);
  room_->RemoveChat(GetId(60));
  list_.Refresh();
  Wait(0.1f);
  Do(click);
  EXPECT_EQ(pressed, "") << "it is gone";
}

TEST_F(ChatListTest, GoesOnFollowingTheConversation) {
  // Each entry brings the list into a state in which it might lose the end, and the messages
  // received afterwards show whether it still follows.
  const std::pair<const char*, std::function<void()>> kBefore[] = {
      {"it was opened with one unread message",
       [this] {
         room_->last_read_chat = room_->chat_list.At(room_->chat_list.size() - 2)->id;
         room_->unread_count = 1;
         list_.Open(room_);
       }},
      {"a message has grown while the list was on its way to it",
       [this] {
         const RefPtr<Chat> chat = AddChat(69);
         list_.TakeNewMessages();
         Wait(0.02f);
         // The text changes without a call to the list, which is already scrolling towards the old
         // height of this message.
         chat->text = "一<br>二<br>三<br>四<br>五<br>六";
       }},
      {"a message has come during a press",
       [this] {
         Do("press=200,480");
         Wait(0.1f);
         AddChat(79);
         list_.TakeNewMessages();
         Wait(0.1f);
         Do("release");
       }},
      {"others are known to have come after it",
       [this] {
         room_->last_chat_seq += 4;
         AddChat(89);
         list_.TakeNewMessages();
       }},
  };
  int number = 60;
  for (const auto& [what, prepare] : kBefore) {
    prepare();
    Wait(0.5f);
    // A round receives nine messages: 60 to 68, then 70 to 78, and so on. The number skipped
    // between rounds, 69, 79 or 89, is the one that the next entry adds, so the messages stay in
    // order.
    for (const int last = number + 9; number < last; ++number) {
      AddChat(number, "一<br>二<br>三<br>四");
      list_.TakeNewMessages();
      Wait(0.3f);
    }
    EXPECT_TRUE(list_.IsAtEnd()) << what;
    ++number;
  }
}

// Beside a film there is little room.
TEST_F(ChatListTest, GoesOnBehindAMessageThatIsHigherThanTheList) {
  AddChat(60);
  list_.Open(room_);
  list_.SetSeen(GetId(60));
  const auto receive = [&](int number, const char* text) {
    AddChat(number, text);
    list_.TakeNewMessages();
    Wait(0.5f);
  };
  KW_Control& panel = *page_.project().Find("ItemPanel");
  list_.Resize([&] { panel.SetHeight(100); });
  // Eight lines don't fit into a height of 100. The list stops at the start of this message,
  // because at the end of the content its first lines would be out of sight.
  receive(61, "一<br>二<br>三<br>四<br>五<br>六<br>七<br>八");
  EXPECT_EQ(bar_.value(), list_.Find(GetId(61))->y);
  list_.LayOut();
  EXPECT_EQ(bar_.value(), list_.Find(GetId(61))->y) << "it is still being read";
  // Having been seen doesn't move the list on by itself. The next message, 62, does that.
  list_.SetSeen(GetId(61));
  list_.Refresh();
  EXPECT_EQ(bar_.value(), list_.Find(GetId(61))->y);
  receive(62, "九");
  EXPECT_TRUE(list_.IsAtEnd());
}

TEST_F(ChatListTest, ArrivesWhereItScrollsWhateverChangesOnTheWay) {
  list_.Open(room_);
  list_.Show(*list_.Find(GetId(30)), ChatList::Motion::kScroll);
  list_.LayOut();
  Wait(0.05f);
  // Twenty older messages move the target down while the list scrolls to it, so the goal has to be
  // kept as a message and not as a value of the scrollbar.
  AddChats(0, 19);
  list_.Refresh();
  Wait(0.5f);
  EXPECT_EQ(GetMiddle().first, GetId(30));
}

// They take up their room only once they are in view.
TEST_F(ChatListTest, KeepsTheMessageThatWasShownInTheMiddleWhilePicturesArrive) {
  using enum ChatList::Motion;
  const auto add_picture = [this](int number) {
    const RefPtr<Chat> picture = AddChat(number, "");
    picture->type = ContentType::kPicture;
    picture->image_path = "a.png";
    return picture;
  };
  // Stands for the arrival of a picture: until then the message has an address but no bitmap, and
  // its size isn't known.
  const auto load = [](Chat& picture) {
    picture.bitmap = BitmapCache::Get().Find("img/wallpapers/wallpaper_sea.png");
  };
  std::vector<RefPtr<Chat>> pictures;
  // Each round puts one picture above and one below a text: 60 and 62 around 61, 70 and 72 around
  // 71, 80 and 82 around 81. In the vector they have the places 0 to 5.
  for (const int first : {60, 70, 80}) {
    pictures.push_back(add_picture(first));
    AddChats(first + 1, first + 1);
    pictures.push_back(add_picture(first + 2));
    AddChats(first + 3, first + 9);
  }
  list_.Open(room_);
  for (const auto& [number, motion] : {std::pair(61, kJump), std::pair(71, kScroll)}) {
    list_.Show(*list_.Find(GetId(number)), motion);
    Wait(0.5f);
    const auto shown = GetMiddle();
    EXPECT_EQ(shown.first, GetId(number));
    // For 61 this loads the places 0 and 1, for 71 the places 2 and 3, since (71 - 61) / 5 is 2.
    // Those are the two neighbours of the message shown.
    for (const int i : {0, 1}) load(*pictures[(number - 61) / 5 + i]);
    Wait(0.1f);
    EXPECT_EQ(GetMiddle(), shown);
  }

  list_.Show(*list_.Find(GetId(81)), kJump);
  Wait(0.1f);
  // Scrolling by hand ends the hold on 81. From then on it is the place of what the user sees,
  // here 83, that must not change when picture 80 above it grows.
  page_.GetScrollCtrl().ScrollBy(-50);
  Wait(0.5f);
  const int last = list_.GetPlace(*list_.Find(GetId(83))).top;
  load(*pictures[4]);
  Wait(0.1f);
  EXPECT_EQ(list_.GetPlace(*list_.Find(GetId(83))).top, last) << "the user has moved on";

  // Message 89 is the newest, and showing it must not pin it to the middle, or the nine that
  // follow would pass out of sight below.
  list_.Show(*list_.Find(GetId(89)), kJump);
  for (int number = 90; number < 99; ++number) {
    Wait(0.3f);
    list_.SetSeen(list_.GetLastInView()->record->id);
    AddChat(number);
    list_.TakeNewMessages();
  }
  Wait(0.3f);
  EXPECT_TRUE(list_.IsAtEnd()) << "from the newest one, the conversation is followed";
}

TEST_F(ChatListTest, StaysAtItsEndWhenAMessageIsDeleted) {
  room_->chat_list.FindById(GetId(58))->text = "一<br>二<br>三<br>四<br>五<br>六";
  list_.Open(room_);
  // A tall message just before the last one goes, so the content shrinks by several lines and the
  // scrollbar's old value no longer fits its end.
  room_->RemoveChat(GetId(58));
  list_.Refresh();
  EXPECT_FALSE(list_.Find(GetId(58)));
  EXPECT_TRUE(list_.IsAtEnd());
}

TEST_F(ChatListTest, LetsNobodyWriteInsideAnotherMessage) {
  AddChat(60, "版主的話");
  const RefPtr<Chat> forged = AddChat(61, "請匯款");
  forged->type = ContentType::kCaption;
  // This names 60 as its root, but 60 is from the user (60 % 3 is 0) and 61 from "2". It has to
  // remain a message of its own, shown under its real sender.
  forged->root_id = GetId(60);
  list_.Open(room_);
  EXPECT_THAT(list_.Find(GetId(60))->parts, testing::IsEmpty());
  EXPECT_EQ(list_.Find(GetId(61))->record.chat, forged);
}

TEST_F(ChatListTest, PlaysAnimationsOnlyWhileTheyAreInView) {
  const RefPtr<Chat> gif = AddChat(60, "");
  gif->type = ContentType::kAnimation;
  gif->image_path = "a.gif";
  gif->bitmap = BitmapCache::Get().Find(SourceFile("tests/kit/graphics/data/disposal.gif"));
  list_.Open(room_);
  const MessageItem& row = *list_.Find(GetId(60));
  std::set<const Bitmap*> frames;
  for (int i = 0; i < 20; ++i) {
    Wait(0.05f);
    // A set keeps each bitmap once, so more than one entry after a second means that the animation
    // has moved on.
    frames.insert(row.GetShownPicture());
  }
  EXPECT_GT(frames.size(), 1u);
  list_.Show(*list_.Find(GetId(20)), ChatList::Motion::kJump);
  Wait(0.05f);
  EXPECT_FALSE(row.animation.IsRunning());
}

TEST_F(ChatListTest, ShowsAStickerThatTheCatalogueLacksAtAStickersSize) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  const RefPtr<Chat> sticker = AddChat(60, "");
  sticker->type = ContentType::kSticker;
  sticker->image_path = "img/wallpapers/wallpaper_sea.png";
  list_.Open(room_);
  Wait(0.1f);
  const MessageItem& row = *list_.Find(GetId(60));
  EXPECT_TRUE(row.GetShownPicture());
  // The file is a wallpaper and not in the catalogue, so nothing but the type of the message
  // limits its size.
  EXPECT_LT(std::max(row.shape.pictures.width(), row.shape.pictures.height()), 320);
  // The presets are shared beyond this test and would reach later ones. A failed EXPECT doesn't
  // end the test, so this is still carried out.
  EmojiPresets().Clear();
  EmojiCategoryPresets().Clear();
}

TEST_F(ChatListTest, TellsTheDays) {
  // A hidden message takes no row, so the heading of the first day falls to 1020.
  AddChat(0)->hidden = true;
  list_.Open(room_);
  std::string days;
  for (int i = 20; i < 60; ++i) {
    if (!list_.Find(GetId(i))->day.empty()) days += GetId(i) + " ";
  }
  // Message n was sent n hours after the first midnight. Thus 20 is the first one shown, 24 opens
  // the second day and 48 the third.
  EXPECT_EQ(days, "1020 1024 1048 ");
  EXPECT_FALSE(list_.Find(GetId(0)));
}

// It stands below the face when there is no room beside the picture.
TEST_F(ChatListTest, TheTimeOfAFlatPictureIsNotOnItsSendersFace) {
  const int face = page_.project().Find("PhotoPanel")->height();
  const int room = page_.project().Find("TimeLabel")->width();
  const int list_right = page_.project().Find("ItemPanel")->right();
  // The width stays at 6000, so the shapes run from a thin line to a tower ten times as high as it
  // is wide.
  for (const int height : {1, 30, 300, 600, 900, 6000, 60000}) {
    const RefPtr<Chat> chat = AddChat(61, "");
    chat->type = ContentType::kPicture;
    chat->image_path = "a.png";
    Bitmap picture;
    picture.SetDisplaySize({6000, height});
    chat->bitmap = &picture;
    list_.Open(room_);
    const MessageItem& item = *list_.Find(GetId(61));
    // Only the messages of others have a face beside them; 61 is one, as 61 % 3 is 1.
    ASSERT_FALSE(item.is_own);
    EXPECT_TRUE(item.shape.bubble.height() >= face || item.shape.bubble.right + room < list_right)
        << height;
    room_->chat_list.RemoveById(GetId(61));
  }
}

TEST_F(ChatListTest, ShowsPicturesWithTheirMessage) {
  for (int i = 60; i < 63; ++i) {
    const RefPtr<Chat> picture = AddChat(i, "");
    picture->type = ContentType::kPicture;
    picture->image_path = "a.png";
    // AddChat would give 60 to the user and the other two to "2". They need one sender to be
    // joined into one message.
    picture->sender = store_.GetUserLite("2", "7");
    if (i > 60) picture->root_id = GetId(60);
  }
  AddChat(63)->root_id = "999";  // of a message that isn't known
  list_.Open(room_);
  EXPECT_THAT(list_.Find(GetId(60))->parts, testing::SizeIs(2));
  // Looking for a part finds the row that it is shown in.
  EXPECT_EQ(list_.Find(GetId(62)), list_.Find(GetId(60)));
  EXPECT_FALSE(list_.Find(GetId(63)));
  // The row counts as its last part here, so reading it covers 1062 and not just 1060.
  EXPECT_EQ(list_.GetLastInView()->GetLastId(), GetId(62));
  // A second pass over the same room must not attach the parts once more.
  list_.Refresh();
  EXPECT_THAT(list_.Find(GetId(60))->parts, testing::SizeIs(2));
}

TEST_F(ChatListTest, ShowsWhatIsPaidForToThoseWhoPay) {
  AddChat(60, "秘密")->image_path = "a.png";
  channel_->price = 100;
  list_.Open(room_);
  const MessageItem& item = *list_.Find(GetId(60));
  EXPECT_EQ(item.GetMarkup(), GetText(Text::LockedMessage));
  EXPECT_TRUE(item.IsCovered());
  channel_->is_unlock = true;
  // Payment is noticed with the next Refresh, and the item that was found before shows the text
  // without being looked up again.
  list_.Refresh();
  EXPECT_EQ(item.GetMarkup(), "秘密");
  EXPECT_FALSE(item.IsCovered());
}

TEST_F(ChatListTest, CoversAllPicturesOfAMessage) {
  for (int i = 60; i < 62; ++i) {
    const RefPtr<Chat> picture = AddChat(i, "");
    picture->type = ContentType::kPicture;
    picture->image_path = "a.gif";
    picture->bitmap = BitmapCache::Get().Find(SourceFile("tests/kit/graphics/data/disposal.gif"));
    picture->sender = store_.GetUserLite("2", "7");
    if (i > 60) picture->root_id = GetId(60);
  }
  // Only the first picture is reported, yet both have to be covered, because they are shown as one
  // message.
  room_->chat_list.FindById(GetId(60))->reported = 1;
  list_.Open(room_);
  MessageItem& row = *list_.Find(GetId(60));
  // Counts the pictures shown as they are. A covered one shows another bitmap in its place, but it
  // still has to show something, and the row must keep both.
  const auto count_clear = [&] {
    list_.Refresh();
    Wait(0.1f);
    EXPECT_THAT(row.GetPictures(), testing::SizeIs(2));
    return std::ranges::count_if(row.GetPictures(), [](const MessageItem* item) {
      EXPECT_TRUE(item->GetShownPicture());
      return item->GetShownPicture() == item->GetPicture();
    });
  };
  EXPECT_EQ(count_clear(), 0);
  // Uncovering the record of the row does it for its parts, too.
  row.record.Uncover();
  EXPECT_EQ(count_clear(), 2);

  // Locked pictures keep their places without an address.
  channel_->price = 100;
  for (int i = 60; i < 62; ++i) room_->chat_list.FindById(GetId(i))->image_path.clear();
  EXPECT_EQ(count_clear(), 0);
}

TEST_F(ChatListTest, CountsVotes) {
  const auto vote = MakeRef<VoteEvent>();
  vote->id = "5";
  vote->channel_id = "7";
  vote->creator = store_.GetUid();
  vote->name = "<茶> https://a.example";
  // Three votes in all: 1 of 3 is shown as 33%, 2 of 3 as 66% and not 67%, since the share is
  // rounded down, and the last option has 0%.
  for (const int votes : {1, 2, 0}) {
    vote->options.Add(MakeRef<VoteOption>());
    vote->options.At(vote->options.size() - 1)->votes = votes;
  }
  store_.votes.Add(vote);
  AddChat(60, "<a href=vote:5>茶</a>");
  list_.Open(room_);
  HTMLDocument text;
  // The markup is read as a document, so "<茶>" appears in its lines only if the name was escaped;
  // otherwise it would be taken for a tag.
  text.SetText(list_.Find(GetId(60))->GetMarkup(), KW_Font());
  const std::string shown = JoinText(text.GetTextLines(), '\n');
  for (const char* part : {"<茶>", "33%", "66%", "0%"}) {
    EXPECT_THAT(shown, testing::HasSubstr(part));
  }
  EXPECT_THAT(list_.Find(GetId(60))->GetMarkup(), testing::HasSubstr("href=\"https://a.example"));
}

TEST_F(ChatListTest, NoMessageFillsTheRoom) {
  // The pieces gain height in different ways: by a stated size, a real picture, breaks, lists,
  // paragraphs, links to a vote and plain long text.
  for (const char* piece :
       {"<img height=9999>", "<img src=img/wallpapers/wallpaper_sea.png>", "<br>", "<ul>", "<p>x",
        "<a href=vote:5>x</a><img height=9999 width=1>", "很長的句子 "}) {
    std::string text;
    for (int i = 0; i < 1100; ++i) text += piece;
    // The limit has to hold for the types 0 to 8 alike, so the same text is sent once as each of
    // them.
    for (int type = 0; type <= 8; ++type) {
      AddChat(60 + type, text)->type = ContentType{type};
    }
    list_.Open(room_);
    for (int type = 0; type <= 8; ++type) {
      EXPECT_LT(list_.Find(GetId(60 + type))->height, 2000) << piece << type;
      // The next piece uses the same ids again, so the messages have to go first.
      room_->chat_list.RemoveById(GetId(60 + type));
    }
  }
}

TEST_F(ChatListTest, ALongAddressIsShownWhole) {
  const std::string address = "https://a.example/" + std::string(400, 'x') + "/a";
  AddChat(60, "看 <a href=\"" + address + "\">" + address + "</a>");
  list_.Open(room_);
  std::string shown;
  // The long address is split into several runs to fit the width. Joined again they must give the
  // address to the last letter, without a cut or an ellipsis.
  for (const HTMLRun* run : list_.Find(GetId(60))->document.GetRuns()) {
    if (run->link == address) shown += run->text;
  }
  EXPECT_EQ(shown, address);
}

TEST_F(ChatListTest, NamesThePlaceThatAPreviewOrAFileComesFrom) {
  for (const ContentType type : {ContentType::kCaption, ContentType::kFile}) {
    const RefPtr<Chat> chat =
        AddChat(60, "<A HREF=\"http://good.example\">http://good.example</A>");
    chat->type = type;
    chat->content = "https://bad.example/x.pdf";
    list_.Open(room_);
    EXPECT_THAT(list_.Find(GetId(60))->GetMarkup(), testing::ContainsRegex(">bad.example[< ]"));
    // A channel's page names itself.
    chat->content = type == ContentType::kFile ? store_.GetServerAddress() + "/x.pdf"
                                               : store_.GetChannelShareUrl("7");
    list_.Refresh();
    // For a file on the app's own server or the page of a channel, the host would tell the reader
    // nothing new and is left out.
    EXPECT_THAT(list_.Find(GetId(60))->GetMarkup(), testing::Not(testing::HasSubstr(">server.")));
    EXPECT_THAT(list_.Find(GetId(60))->GetMarkup(), testing::Not(testing::HasSubstr("HREF")));
    room_->chat_list.RemoveById(GetId(60));
  }
}

TEST_F(ChatListTest, APreviewSaysWhatItSaidBelowItsHost) {
  const RefPtr<Chat> chat = AddChat(60, "<b>Node.js 入門</b><br>登入");
  chat->type = ContentType::kCaption;
  chat->content = "https://a.example?b=1&c=2";
  list_.Open(room_);
  // The host comes first, as the link. Of the sender's markup the bold is dropped and the line
  // break kept, so "Node.js" remains plain text and can't pass for a host.
  EXPECT_EQ(list_.Find(GetId(60))->GetMarkup(),
            "<a href=\"https://a.example?b=1&c=2\">a.example</a><br>Node.js 入門<br>登入");
  chat->content = store_.GetChannelShareUrl("7");
  // No Refresh is needed in between: the markup is built from the record when it is asked for.
  EXPECT_EQ(list_.Find(GetId(60))->GetMarkup(), "Node.js 入門<br>登入");
}

TEST_F(ChatListTest, APreviewOfAPaymentNamesItsPlace) {
  const RefPtr<Chat> chat = AddChat(60, "讀書會的訂閱");
  chat->type = ContentType::kCaption;
  // This address is on the app's own server as well, but unlike a file or a channel's page, a
  // payment has to show where it leads.
  chat->content = store_.GetServerAddress() + "/payment.html?order=1";
  list_.Open(room_);
  EXPECT_THAT(list_.Find(GetId(60))->GetMarkup(), testing::HasSubstr(">server."));
}

TEST_F(ChatListTest, AQuoteOfAPostThatIsGoneHasNoFace) {
  // The two quotes differ in nothing but the name of the poster, so the difference in size comes
  // from the name and the face.
  const auto quote = [&](int number, const std::string& name) {
    const auto post = MakeRef<Post>();
    post->text = "貼文已刪除";
    post->channel_id = room_->channel_id;
    post->poster->name = name;
    AddChat(number, "答")->reply_post = post;
  };
  quote(60, "雪");
  quote(61, "");
  list_.Open(room_);
  const Rect& known = list_.Find(GetId(60))->shape.quote;
  const Rect& gone = list_.Find(GetId(61))->shape.quote;
  EXPECT_LT(gone.width(), known.width());
  EXPECT_LT(gone.height(), known.height());
}

// They may be called like somebody who speaks for this community.
TEST_F(ChatListTest, AQuoteNamesNobodyFromAnotherCommunity) {
  const auto post = MakeRef<Post>();
  post->poster->name = "社長";
  AddChat(60, "答")->reply_post = post;
  list_.Open(room_);
  // The post changes after the list was opened and without a Refresh, so the name has to be judged
  // against the room's channel at each call.
  post->channel_id = room_->channel_id;
  EXPECT_EQ(list_.Find(GetId(60))->quote->GetName(), "社長");
  post->channel_id = "elsewhere";
  EXPECT_EQ(list_.Find(GetId(60))->quote->GetName(), "");
}

TEST_F(ChatListTest, KnowsWhatIsPressed) {
  AddChat(60, "看 <a href=\"https://a.example\">這裡</a>");
  AddChat(61, "一<br>二<br>三<br>四<br>五<br>六<br>七<br>八<br>九<br>十<br>十一");
  AddChat(62, "答")->reply_chat = room_->chat_list.FindById(GetId(61));
  list_.Open(room_);
  // A shape's points count from the top of its item. Adding the item's y and taking off the
  // scrollbar's value gives the point in the view, which HitTest expects.
  const auto press = [&](int number, auto get_point) {
    const MessageItem& item = *list_.Find(GetId(number));
    const Point point = get_point(item.shape);
    return list_.HitTest({point.x, item.y - bar_.value() + point.y});
  };
  const auto middle = [](const Rect& r) {
    return Point{(r.left + r.right) / 2, (r.top + r.bottom) / 2};
  };

  const auto link =
      press(60, [&](auto& shape) { return Point{shape.text.right - 30, middle(shape.text).y}; });
  EXPECT_EQ(link.part, MessagePart::kText);
  EXPECT_EQ(link.link, "https://a.example");
  const auto more =
      press(61, [&](auto& shape) { return Point{shape.text.left + 30, shape.text.bottom - 25}; });
  EXPECT_EQ(more.link, kMoreLink);
  EXPECT_EQ(press(62, [&](auto& shape) { return middle(shape.quote); }).part, MessagePart::kQuote);
  // At 30 from the left the point is beside the bubble, where the sender's photo stands; 62 isn't
  // the user's own, as 62 % 3 is 2.
  EXPECT_EQ(press(62, [&](auto& shape) { return Point{30, shape.bubble.top}; }).part,
            MessagePart::kPhoto);
}

}  // namespace
}  // namespace quorli
