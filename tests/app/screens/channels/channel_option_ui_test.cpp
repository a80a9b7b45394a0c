/*
 * Checks a channel's menu: which functions it offers, and how its search joins messages already in
 * the room with those the server finds. OpenMenu puts two messages into the room, shows the menu
 * over the home page and has it report a chosen message into chosen_. A test then types or clicks
 * and plays the server by answering the getChatList that waits. Since local hits need no answer,
 * the tests tell the two sources apart by their texts.
 */
#include "app/screens/channels/options/channel_option_ui.h"

#include "app/backend/records/schedule.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "tests/app/screens/channels/channel_fixture.h"
#include "tests/support/sight.h"

namespace quorli {
namespace {

using enum ChannelFunction;
using testing::ElementsAre;

class ChannelOptionTest : public ChannelFixture {
 protected:
  void OpenMenu() {
    BeMember();
    room_->id = "r";
    // The first text reads "xABC & more" once its markup is taken away, so it tells a search in
    // the visible words from one in the source.
    for (const char* text : {"<a href=link>x</a>ABC &amp; more", "nothing"}) {
      const auto chat = MakeRef<Chat>();
      // The id uses the size before the message is added, so the two messages are "50" and "51".
      chat->id = "5" + std::to_string(room_->chat_list.size());
      chat->text = text;
      room_->chat_list.Add(chat);
    }
    menu_.SetSession(channel_, room_);
    menu_.on_message_chosen = [this](const std::string& id) { chosen_ = id; };
    home_.ShowDialog(menu_);
    Settle();
  }

  const RefPtr<ChatSession> room_ = MakeRef<ChatSession>();
  ChannelOptionUI& menu_ = MakeChild<ChannelOptionUI>(home_);
  std::string chosen_;
};

TEST_F(ChannelOptionTest, OffersWhatFitsThePlaceAndTheUser) {
  // Works the offer out anew from channel_ and room_ at each call, so the changes between the
  // calls take effect without further steps.
  const auto offered = [&] { return GetChannelFunctions(channel_.get(), room_.get()); };
  EXPECT_THAT(GetChannelFunctions(nullptr, nullptr), ElementsAre(kBookmarks, kPictures, kFiles));
  BeMember();
  room_->type = SessionType::kOwnerRoom;
  EXPECT_THAT(offered(),
              ElementsAre(kPosts, kBookmarks, kSchedules, kShare, kPictures, kStudyCards));
  channel_->price = 199;
  EXPECT_THAT(GetChannelFunctions(channel_.get(), nullptr), testing::IsEmpty());

  const auto lesson = MakeRef<Schedule>();
  // The room finds its lesson by this id, so both get "s", and the lesson has to be in the store
  // as well.
  lesson->id = room_->schedule_id = "s";
  lesson->status = ScheduleStatus::kLive;
  store_.schedules.Add(lesson);
  room_->type = SessionType::kScheduleRoom;
  EXPECT_THAT(offered(), ElementsAre(kMaterials));
  channel_->is_proxy = true;
  EXPECT_THAT(offered(), ElementsAre(kStartStream, kEndClass, kMaterials, kMute));
  lesson->video_url = "http://localhost/live.m3u8";
  // Clears the one bit at the position of kMute and leaves the others. That takes kMute out of the
  // offer, while the address of the video brings kWatch and puts kStopStream in the place of
  // kStartStream.
  store_.function_mask &= ~(1u << static_cast<int>(kMute));
  EXPECT_THAT(offered(), ElementsAre(kWatch, kStopStream, kEndClass, kMaterials));
}

TEST_F(ChannelOptionTest, FindsWordsButNotMarkup) {
  OpenMenu();
  MessageSearch search;
  search.Begin(channel_, room_, "");
  // "xabc" runs across the end of a tag and ignores case, "c & m" needs the entity decoded, and
  // "o" is in both "more" and "nothing". The last one has full-width letters and a wide space.
  const std::pair<const char*, size_t> cases[] = {{"xabc", 1}, {"c & m", 1}, {"href", 0},
                                                  {"amp", 0},  {"o", 2},     {"ＡＢＣ　", 1}};
  for (const auto& [text, count] : cases)
    EXPECT_EQ(search.Find({.text = text}).size(), count) << text;
}

TEST_F(ChannelOptionTest, SuggestsOtherWordsOnlyForWords) {
  OpenMenu();
  const auto sees = [this](const char* text) {
    return FindInSight(stage_.manager().desktop(), text, Wish::kSee).has_value();
  };
  Do("type=z");
  Answer("getChatList");
  EXPECT_TRUE(sees("換個字"));
  // The field now holds "zz". A failed request must not be taken for an empty result, so the
  // advice to try other words gives way to the news of being offline.
  Do("type=z");
  server_.Fail("getChatList");
  Settle();
  EXPECT_TRUE(sees(GetText(Text::Offline).c_str()));
  EXPECT_FALSE(sees("換個字"));
  Click("ClearButton");
  Click("投票");
  Answer("getChatList");
  EXPECT_TRUE(sees("還沒有投票"));
  EXPECT_FALSE(sees("換個字"));
}

// Those who have voted find it there, too.
TEST_F(ChannelOptionTest, TheListOfVotesAsksNobodyToVote) {
  VoteEvent vote;
  vote.id = "9";
  vote.name = "晚餐吃麵";
  OpenMenu();
  // This has to follow OpenMenu, which creates the messages.
  room_->chat_list.At(0)->text = BuildVoteMessage(vote);
  Click("投票");
  Answer("getChatList");
  const auto sees = [this](const char* text) {
    return FindInSight(stage_.manager().desktop(), text, Wish::kSee).has_value();
  };
  EXPECT_TRUE(sees("晚餐吃麵"));
  EXPECT_FALSE(sees("去投票"));
  MessageSearch search;
  search.Begin(channel_, room_, "");
  EXPECT_EQ(search.Find({.text = "投票"}).size(), 1u);
}

TEST_F(ChannelOptionTest, AnotherMonthIsSearchedFromItsFirst) {
  OpenMenu();
  Click("DateButton");
  for (const char* key : {"page_up", "enter", "enter"}) Do(std::string("key=") + key);
  EXPECT_THAT(Sent("getChatByDate", "date"), testing::EndsWith("/01"));
}

TEST_F(ChannelOptionTest, EnterKeepsTheHitsAndTheField) {
  OpenMenu();
  Do("type=ab");
  Answer("getChatList");
  // Enter neither chooses a hit nor takes the focus from the field: the "c" typed next makes "ab"
  // into "abc".
  Do("key=enter");
  Do("type=c");
  Answer("getChatList");
  EXPECT_EQ(Sent("getChatList", "filter"), "abc");
  Do("see=ABC & more");
  EXPECT_EQ(chosen_, "");
}

TEST_F(ChannelOptionTest, KeepsWhatTheServerHasFoundAndPagesOnFromThere) {
  OpenMenu();
  Do("type=a");
  Do("type=bc");
  Answer("getChatList");
  EXPECT_EQ(Sent("getChatList", "filter"), "abc");
  // Id and root differ on purpose: the next page is asked for from the message's own id, 30, but
  // choosing it reports its root, 29.
  Answer("getChatList", R"("chat_list":[{"id":"30","root_id":"29","text":"older abc"}])");
  Do("hover=300,500");
  Do("wheel=-1");
  EXPECT_EQ(Sent("getChatList", "last_chat_sn"), "30");
  Answer("getChatList");
  Click("older abc");
  EXPECT_EQ(chosen_, "29");
  EXPECT_FALSE(menu_.IsVisible());
}

TEST_F(ChannelOptionTest, WhatWasRemovedIsNotFoundAgain) {
  OpenMenu();
  // Types into an empty field, so ClearButton has to come between two calls. With an empty answer,
  // a hit in sight could only be left from an earlier search.
  const auto finds = [this](const std::string& answer) {
    Do("type=abc");
    Answer("getChatList", answer);
    return FindInSight(stage_.manager().desktop(), "older abc", Wish::kSee).has_value();
  };
  const std::string found = R"("chat_list":[{"id":"30","text":"older abc"}])";
  EXPECT_TRUE(finds(found));
  Click("ClearButton");
  EXPECT_FALSE(finds(""));
  Click("ClearButton");
  Do("type=abc");
  Click("ClearButton");
  Answer("getChatList", found);  // to a search that was given up
  EXPECT_FALSE(finds(""));
  Click("ClearButton");
  Do("type=abc");
  Click("ClearButton");
  // Both requests ask for the same words, so comparing the text can't tell an answer to the
  // abandoned search from one to the current search.
  Do("type=abc");
  Answer("getChatList", found);  // the same, once the next one has begun
  Answer("getChatList");
  Do("see=ABC & more");
  EXPECT_FALSE(FindInSight(stage_.manager().desktop(), "older abc", Wish::kSee));
  Click("ClearButton");
  EXPECT_TRUE(finds(found));
  menu_.SetVisible(false);
  home_.ShowDialog(menu_);
  Settle();
  EXPECT_FALSE(finds(""));
}

}  // namespace
}  // namespace quorli
