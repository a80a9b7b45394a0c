/*
 * Takes records through a round trip: from a tree of DocNodes into C++ members with ReadNode, and
 * back with WriteNode. The typed suite does so for a long list of record types, with Fill building
 * the tree from the same Schema table that the record goes by, and compares the XML on both sides.
 * The RecordTest cases then cover rules that go beyond a plain copy, such as marks that don't go
 * back, people shared within a channel, values derived from others and times moved between zones.
 */
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "app/backend/records/channel_fields.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/item_fields.h"
#include "app/backend/records/quiz_fields.h"
#include "app/backend/records/record_schema.h"
#include "app/backend/records/schedule_fields.h"
#include "app/backend/records/server_time.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/support/paths.h"
#include "tests/zone_scope.h"

namespace quorli {
namespace {

// Some fields are read from two keys, so both get the same value here.
std::string_view FieldBehind(std::string_view key) {
  // Both names of a pair must lead to one value. "play_url" and "video_url" both give "a
  // video_url", so the comparison holds whichever of the two the record has read last. A key that
  // isn't in the map stands for itself.
  static const std::map<std::string_view, std::string_view> same = {
      {"play_url", "video_url"}, {"liker_uid", "uid"}, {"user_id", "uid"},
      {"url", "image"},          {"nickname", "name"}, {"avatar", "thumbnail"}};
  const auto found = same.find(key);
  return found == same.end() ? key : found->second;
}

// A node with a value for each field, as a server that goes by the same table would build it.
void Fill(std::span<const FieldSchema> schema, DocNode& node, int depth) {
  for (const FieldSchema& field : schema) {
    // The value comes from the shared name while the node is written under the field's own key.
    // The number is the length of the shared name: "liker_uid" and "uid" both get 3.
    const std::string_view key = FieldBehind(field.key);
    // Captions have a text wherever they stand.
    const auto number = key == "type" ? int(ContentType::kCaption) : static_cast<int>(key.size());
    switch (field.kind) {
      case FieldKind::kText:
        node.WriteField(field.key, "a " + std::string(key));
        break;
      case FieldKind::kInt:
        node.WriteField(field.key, number);
        break;
      case FieldKind::kFlag:
        node.WriteField(field.key, true);
        break;
      case FieldKind::kFloat:
        // A half has an exact binary form, so the number comes back as the same text. A key of
        // five letters gives 5.5.
        node.WriteField(field.key, number + 0.5f);
        break;
      case FieldKind::kTime:
        // The number stands for the minutes, so "create_time" with its 11 characters gives
        // "2024/3/5 9:11:7". A key of 60 characters or more would give no valid time. There are no
        // leading zeros because the writer puts none, and the texts are compared as they are.
        node.WriteField(field.key, "2024/3/5 9:" + std::to_string(number) + ":7");
        break;
      case FieldKind::kInts:
        // Out of order on purpose: a reader or writer that sorted the numbers would fail the
        // comparison.
        node.WriteField(field.key, "3 1 2");
        break;
      case FieldKind::kPairs:
        node.WriteField(field.key, "-1 3 12 5");
        break;
      case FieldKind::kWords:
        node.WriteField(field.key, "apple,pear");
        break;
      case FieldKind::kRecord:
        // Records always have their people.
        if (depth < 3 || field.inner == &Schema<UserDataLite>) {
          // The depth limit ends the recursion for records that hold their own kind, as a chat
          // holds the chat it quotes. People are filled even at depth 3, which ends only as long
          // as their own table doesn't lead back to them.
          Fill(field.inner(), node.AddChild(field.key), depth + 1);
        }
        break;
      case FieldKind::kList:
        if (depth < 3) {
          // Two elements with the same values, so that a list which kept just the first or the
          // last of them would be noticed.
          Fill(field.inner(), node.AddChild(field.key), depth + 1);
          Fill(field.inner(), node.AddChild(field.key), depth + 1);
        }
        break;
    }
  }
}

template <class T>
class EveryRecordTest : public StoreTest {};

using Records =
    testing::Types<UserData, UserDataLite, Subscriber, PostLiker, VoteResult, Payee, Post, Topic,
                   Keep, NimbraMedia, VoteOption, VoteEvent, Chat, UserLastChat, ChatSession,
                   ChatFxEvent, HashTag, ExAppInfo, ExAppProduct, JoinSerial, Channel, Material,
                   Schedule, ScheduleTicket, Subscription, Notification, SubscribeSummaryLine, Item,
                   ItemDelivery, PoolPrize, Pool, RedeemResult, IAPRecord, QuizType,
                   QuizAnnouncement, QuizActivity, QuizBank, QuizOption, Quiz, QuizList, QuizLog,
                   QuizResponse, QuizReward, QuizTemp, StudyCardList, StudyCardContentList>;
TYPED_TEST_SUITE(EveryRecordTest, Records);

// Three passes over one record: a full node, a node without fields, and a node whose fields are
// all there but empty. The second and third differ in what they ask for: a missing key keeps the
// old value, an empty one clears it.
TYPED_TEST(EveryRecordTest, ReadsAndWritesItsWholeTable) {
  DocNode answer;
  Fill(Schema<TypeParam>(), answer, 1);
  TypeParam record;
  record.ReadNode(answer);
  DocNode written;
  record.WriteNode(written, kAnswer);
  // Comparing the text also checks the order of the fields, not just their values.
  EXPECT_EQ(written.WriteXml(), answer.WriteXml());

  // What is missing changes nothing.
  record.ReadNode(DocNode());
  DocNode again;
  record.WriteNode(again, kAnswer);
  EXPECT_EQ(again.WriteXml(), answer.WriteXml());

  // What is empty becomes empty. People stay records; read marks and a room's last chat never go
  // back.
  DocNode empty;
  // GetChild is called for what it leaves behind: an empty child under the key, which isn't the
  // same as a missing one.
  for (const FieldSchema& field : Schema<TypeParam>()) empty.GetChild(field.key);
  record.ReadNode(empty);
  DocNode rest;
  record.WriteNode(rest, kAnswer);
  for (const FieldSchema& field : Schema<TypeParam>()) {
    if (field.use & kGrowing || field.inner == &Schema<UserDataLite>) continue;
    if (field.key.starts_with("last_chat_")) continue;
    const DocNode* const left = rest.Find(field.key);
    // A cleared field may be left out on writing. If it is still written, it must have no children
    // and hold an empty text or the unset value of its kind.
    if (!left) continue;
    EXPECT_TRUE(left->children().empty()) << field.key;
    // A time that isn't set has a written form of its own, while numbers and flags fall back to
    // "0".
    const std::string unset = field.kind == FieldKind::kTime ? WriteServerTime({}) : "0";
    EXPECT_TRUE(left->value().empty() || left->value() == unset) << field.key << left->value();
  }
}

class RecordTest : public StoreTest {};

TEST_F(RecordTest, MembersTellNothingThatHoldsForThemselvesAlone) {
  Chat chat;
  chat.id = "5";
  chat.text = "hello";
  chat.reported = 2;
  chat.hidden = true;
  DocNode body;
  chat.WriteNode(body, kRelayed);
  EXPECT_EQ(body.Find("reported"), nullptr);

  const DocNode relayed = Xml("<chat><id>5</id><text>bye</text><reported>3</reported></chat>");
  // Reading goes by the same rule as writing: the relayed text is taken, but the 3 for "reported"
  // is passed over and the user's own 2 stays. The node doesn't mention "hidden", so that stays
  // too.
  chat.ReadNode(relayed, kRelayed);
  EXPECT_EQ(chat.text, "bye");
  EXPECT_EQ(chat.reported, 2);
  EXPECT_TRUE(chat.hidden);
}

TEST_F(RecordTest, ReadMarksNeverGoBack) {
  ChatSession session;
  EXPECT_LT(session.last_read_seq, 0);
  session.ReadNode(
      Xml("<s><last_read_chat>105</last_read_chat><last_read_seq>7</last_read_seq></s>"));
  // Here the seq falls from 7 to 6. The id 1040 is the greater number but comes before 105 when
  // compared as text. Neither field may move.
  session.ReadNode(
      Xml("<s><last_read_chat>1040</last_read_chat><last_read_seq>6</last_read_seq></s>"));
  EXPECT_EQ(session.last_read_chat, "105");
  EXPECT_EQ(session.last_read_seq, 7);
}

TEST_F(RecordTest, InnerListsAreReplacedOnlyByWhatTheAnswerHolds) {
  VoteEvent vote;
  vote.ReadNode(Xml("<v><options><id>1</id></options><options><id>2</id></options></v>"));
  // This node has no options at all, so the two from before stay. The next one has a single
  // option, which replaces both instead of joining them.
  vote.ReadNode(Xml("<v><name>lunch</name></v>"));
  ASSERT_EQ(vote.options.size(), 2u);
  vote.ReadNode(Xml("<v><options><id>3</id></options></v>"));
  ASSERT_EQ(vote.options.size(), 1u);
  EXPECT_EQ(vote.options.At(0)->id, "3");
}

TEST_F(RecordTest, AnOldPostGivesNobodyTheirOldNameBack) {
  Chat chat("channel");
  chat.ReadNode(Xml("<c><sender><uid>1</uid><name>new</name></sender></c>"));
  chat.ReadNode(
      Xml("<c><reply_post><id>2</id><channel_id>channel</channel_id><text>words</text>"
          "<poster><uid>1</uid><name>old</name></poster></reply_post></c>"));
  EXPECT_EQ(chat.reply_post->text, "words");
  // Both have uid 1 in one channel, so they are the same object. Had the quoted post been allowed
  // to write its name, the sender would be called "old" as well.
  EXPECT_EQ(chat.reply_post->poster, chat.sender);
  EXPECT_EQ(chat.sender->name, "new");
}

TEST_F(RecordTest, QuotesOfQuotesEndSomewhere) {
  std::string text;
  for (int i = 0; i < 20; ++i) text += "<reply_chat><id>" + std::to_string(i) + "</id>";
  for (int i = 0; i < 20; ++i) text += "</reply_chat>";
  const auto chat = MakeRef<Chat>("channel");
  chat->ReadNode(Xml(text));
  int depth = 0;
  const Chat* quoted = chat.get();
  for (; quoted; quoted = quoted->reply_chat.get()) {
    // The XML names no channel. Each quote gets it from the chat that holds it.
    EXPECT_EQ(quoted->channel_id, "channel");
    ++depth;
  }
  // The count starts with the chat itself, so eight means the chat and seven quotes. The remaining
  // levels of the twenty are dropped on reading.
  EXPECT_EQ(depth, 8);

  // A chat that quotes the deepest one is still written within the limit.
  Chat newest;
  newest.reply_chat = chat;
  DocNode written;
  newest.WriteNode(written, kRelayed);
  int levels = 0;
  // The new chat puts nine records in a row. Written out, they make eight levels again: the new
  // chat and seven of the eight below it.
  for (const DocNode* node = &written; node; node = node->Find("reply_chat")) ++levels;
  EXPECT_EQ(levels, 8);
}

TEST_F(RecordTest, AMessageSaysWhatItShows) {
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  // The header has to come first, since it tells which column each tab-separated cell of a row
  // belongs to.
  EmojiPresets().ParseHeader("Id\tType\tName\tImagePath");
  EmojiPresets().ParseRow("1\t108\t嗨\timg/hi.png");
  // The text sent along isn't always the one shown. A picture of type 2 keeps it unless it has a
  // root_id, while type 8 keeps it even then. Type 3 drops it. Type 1 shows the name of the preset
  // with that image, or a general word if there is none. Type 5 adds the ending of its address,
  // here ".pdf".
  constexpr const char* kCases[][2] = {
      {"<type>2</type><image>img/a.png</image>", "我欠你"},
      {"<type>2</type><image>img/a.png</image><root_id>1</root_id>", ""},
      {"<type>8</type><image>img/a.png</image><root_id>1</root_id>", "我欠你"},
      {"<type>3</type><content>http://a/b.wav</content>", ""},
      {"<type>1</type><image>img/hi.png</image>", "[嗨]"},
      {"<type>1</type><image>img/other.png</image>", "[圖片]"},
      {"<type>5</type><content>http://a/b.pdf</content>", "我欠你.pdf"},
  };
  for (const auto& [fields, text] : kCases) {
    Chat answer;
    answer.ReadNode(
        Xml(std::string("<c><reply_chat><text>我欠你</text>") + fields + "</reply_chat></c>"));
    EXPECT_EQ(answer.reply_chat->text, text) << fields;
  }
  // The presets are shared by the whole process, so the row must not stay for other tests.
  EmojiPresets().Clear();
}

TEST_F(RecordTest, PeopleAreOneRecordInEachChannel) {
  Chat chat("1");
  chat.ReadNode(Xml("<c><sender><uid>23</uid><name>Ting</name></sender></c>"));
  Post post;
  post.ReadNode(Xml("<p><channel_id>1</channel_id><poster><uid>23</uid></poster></p>"));
  EXPECT_EQ(post.poster, chat.sender);
  // The post gave only the uid. The name is there because the chat had already filled the shared
  // record.
  EXPECT_EQ(post.poster->name, "Ting");
  // Channel 12 with uid 3 and channel 1 with uid 23 both read "123" when put together, so a key
  // joined without a separator would take two people for one.
  Post elsewhere;
  elsewhere.ReadNode(Xml("<p><channel_id>12</channel_id><poster><uid>3</uid></poster></p>"));
  EXPECT_NE(elsewhere.poster, chat.sender);
}

TEST_F(RecordTest, SomeValuesFollowFromOthers) {
  Item stock;
  stock.ReadNode(Xml("<i><value>12.5</value></i>"));
  EXPECT_EQ(stock.init_value, 12.5f);
  EXPECT_EQ(stock.quantity, 1);
  stock.ReadNode(Xml("<i><value>13</value></i>"));
  // The first value read is kept as the initial one: 12.5 stays although the value itself has gone
  // on to 13.
  EXPECT_EQ(stock.init_value, 12.5f);

  // A new notification for each case, so that no image is left from the one before. An image of
  // its own wins over the other two. Without one, type 2 takes the sender's, and type 9 takes the
  // channel's or, if that is missing, the sender's.
  const auto picture = [](std::string_view node) {
    Notification notification;
    notification.ReadNode(Xml(node));
    return notification.image_path;
  };
  const std::string both = "<sender_image>s</sender_image><channel_image>c</channel_image>";
  EXPECT_EQ(picture("<n><type>2</type>" + both + "</n>"), "s");
  EXPECT_EQ(picture("<n><type>9</type>" + both + "</n>"), "c");
  EXPECT_EQ(picture("<n><type>9</type><sender_image>s</sender_image></n>"), "s");
  EXPECT_EQ(picture("<n><type>9</type><image>i</image>" + both + "</n>"), "i");

  Subscriber member;
  member.ReadNode(Xml("<m><name>Ting</name><nickname>T</nickname><avatar></avatar></m>"));
  EXPECT_EQ(member.name, "T");
}

TEST_F(RecordTest, ChatsInsideARoomAreFound) {
  ChatSession room;
  // The ids come out of order. A search that relies on a sorted list would miss some of them if
  // reading kept them as they came.
  room.ReadNode(
      Xml("<r><chat_list><id>102</id></chat_list><chat_list><id>100</id></chat_list>"
          "<chat_list><id>101</id></chat_list></r>"));
  for (const char* id : {"100", "101", "102"}) EXPECT_TRUE(room.FindChat(id)) << id;
}

// The server's clock is that of Taipei.
TEST_F(RecordTest, TimesAreThoseOfTheUsersClock) {
  // In these zone names the sign is turned round: "UTC-8" is eight hours ahead of UTC. So 9:05 in
  // Taipei is 1:05 in UTC and 20:05 of the day before in EST5. Central Europe is one hour ahead,
  // because its summer time starts only at the end of March.
  const struct {
    const char* zone;
    const char* time;
  } cases[] = {{"UTC-8", "2024/3/5 9:5:3"},
               {"UTC", "2024/3/5 1:5:3"},
               {"EST5", "2024/3/4 20:5:3"},
               {"CET-1CEST,M3.5.0,M10.5.0/3", "2024/3/5 2:5:3"}};
  for (const auto& [name, time] : cases) {
    const ZoneScope zone(name);
    Chat chat;
    chat.ReadNode(Xml("<c><create_time>2024/3/5 9:5:3</create_time></c>"));
    EXPECT_EQ(WriteDateTime(chat.create_time), time);
    DocNode written;
    chat.WriteNode(written);
    // Whatever the zone, the time goes back to the server as it came.
    EXPECT_EQ(written.Find("create_time")->value(), "2024/3/5 9:5:3");
  }
}

}  // namespace
}  // namespace quorli
