// Two have opened the same record: `Mine` is what one of them changes, and the server's answer has
// what the other has changed meanwhile. Both stay.

#include "app/backend/edits.h"

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "app/backend/outbox.h"
#include "app/backend/refusals.h"
#include "kit/base/date_time.h"
#include "kit/base/documents/json.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"
#include "kit/base/text_table.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

// One row of a table of saves. The tests call `save` more than once on the same row, so whatever
// the closure has captured has to last from one try to the next.
struct Edit {
  const char* call;  // that is sent in the end
  std::function<CallHandle(GameCenter& store)> save;
  // The names are split at spaces, and the tests answer the calls in the order given here.
  const char* fetch;   // one call, or several
  const char* theirs;  // answered to them
  // Pairs of name and value that the final call must carry, split at spaces, so a space within a
  // value is written as an underscore. The table of decisions further down puts something else
  // here: the text that the refusal hands to the user, or nothing where the save goes straight
  // through.
  const char* sent;
};

// `change` makes of the opened record what the user wants.
template <class T, class Change>
auto Save(const T& record, Change change) {
  // The closure owns the opened record and makes the draft from it when it is called, not when the
  // table is built. It is mutable so that SaveChanges may alter that record; a second call then
  // goes on from what the first one left.
  return [=, opened = Opened<T>(record)](GameCenter&) mutable {
    T draft = opened;
    change(draft);
    return SaveChanges(opened, draft);
  };
}
// The same for a record that is saved with its channel.
template <class T, class Change>
auto SaveIn(const T& record, Change change) {
  // The channel is looked up at the time of the call, as the store belongs to the running test
  // while the table outlives it. One channel must have been loaded by then.
  return [=, opened = Opened<T>(record)](GameCenter& store) mutable {
    T draft = opened;
    change(draft);
    return SaveChanges(store.channels.At(0), opened, draft);
  };
}

// Builds a record by the same ReadNode that takes a parsed answer. JSON that can't be parsed fails
// the test, but the record is still returned, with whatever the node gave.
template <class T>
T Open(std::string_view json) {
  DocNode node;
  EXPECT_TRUE(ParseJson(json, &node));
  T record;
  record.ReadNode(node);
  return record;
}

// The table is built on the first call and kept. A row reads as a merge of three: what was opened,
// what `save` changes in it, and what `theirs` has stored meanwhile. For the channel, the name
// goes from old to mine and the text from old to theirs, so both are sent, together with the price
// of 5 that the opened record lacked.
const std::vector<Edit>& Edits() {
  static const std::vector<Edit> edits{
      {"submitChannel",
       Save(Open<Channel>(R"({"id":"c","name":"old","text":"old"})"),
            [](Channel& mine) { mine.name = "mine"; }),
       "searchChannels", R"("channel_list":[{"id":"c","name":"old","text":"theirs","price":5}])",
       "name=mine text=theirs price=5"},
      {"submitSchedule",
       Save(Open<Schedule>(R"({"id":"s","name":"old","start_time":"2024/3/5 9:0:0"})"),
            [](Schedule& mine) { mine.name = "mine"; }),
       "getSchedule", R"("schedule":{"id":"s","name":"old","start_time":"2024/3/5 8:30:0"})",
       "name=mine start_time=2024/3/5_8:30:0"},
      {"submitVoteEvent",
       Save(Open<VoteEvent>(R"({"id":"v","name":"old","options":[{"text":"a"},{"text":"b"}]})"),
            [](VoteEvent& mine) { mine.multi_vote = true; }),
       "getVoteEventList",
       R"("list":[{"id":"v","name":"theirs","options":[{"text":"a"},{"text":"b"}]}])",
       "name=theirs multi_vote=1 option1=a option2=b"},
      {"submitHashTag",
       SaveIn(Open<HashTag>(R"({"id":"t","text":"old","seq":"1"})"),
              [](HashTag& mine) { mine.seq = 4; }),
       "getHashTagList", R"("list":[{"id":"t","text":"theirs","seq":"1"}])",
       "text=theirs seq=4.000000"},
      {"sendTopic",
       SaveIn(Open<Topic>(R"({"id":"t","text":"old","image":"old"})"),
              [](Topic& mine) { mine.text = "mine"; }),
       "getTopicList", R"("topic_list":[{"id":"t","text":"old","image":"theirs"}])",
       "text=mine image_url=theirs"},
      {"sendPost",
       [](GameCenter& store) {
         // The post goes through the outbox, which is given both versions. `mine` has to be a
         // copy: were it the same object, unlocking it would change the opened one too, and no
         // difference would be left to find.
         const auto opened = MakeRef<Post>(Open<Post>(R"({"id":"p","text":"old","locked":"1"})"));
         const auto mine = MakeRef<Post>(*opened);
         mine->locked = false;
         return store.outbox().Send(OutboxAddress::OfBoard(*store.channels.At(0)),
                                    {{.record = mine, .opened = opened}});
       },
       "getPostList", R"("post_list":[{"id":"p","text":"theirs","locked":"1"}])",
       "text=theirs locked=0"},
      {"updateQuizBankList",
       Save(Open<QuizBank>(R"({"id":"b","name":"old","sort":"1","difficulty":"2"})"),
            [](QuizBank& mine) { mine.name = "mine"; }),
       "getChannelQuizBankList",
       R"("quizbank_list":[{"id":"b","name":"old","sort":"3","difficulty":"5"}])",
       "name=mine seq=3 difficulty=5"},
      {"submitQuizOption",
       Save(Open<Quiz>(R"({"id":"q","bank_id":"b","text":"old","answer":"1",
                             "quizOptionList":[{"text":"a"},{"text":"b"}]})"),
            [](Quiz& mine) {
              // The first option stays as it was opened and the second one is replaced. Options
              // are merged by their place, so the first takes the others' text and the second
              // keeps the new one. `first` holds a reference because Clear drops those of the
              // list.
              mine.answer = 2;
              const auto option = MakeRef<QuizOption>();
              option->text = "mine";
              const RefPtr<QuizOption> first = mine.options.At(0);
              mine.options.Clear();
              mine.options.Add(first);
              mine.options.Add(option);
            }),
       "getQuizList", R"("list":[{"id":"b","quizlist":[{"id":"q","text":"theirs","answer":"1",
                          "quizOptionList":[{"text":"theirs"},{"text":"b"}]}]}])",
       "quiz_text=theirs answer=2 option1=theirs option2=mine"},
      {"updateQuiz",
       [](GameCenter&) {
         // Just the place changes, to 4. The record at hand still says "old", but the text that is
         // sent has to be the one the server has now.
         return MoveQuiz(Open<Quiz>(R"({"id":"q","bank_id":"b","text":"old"})"), 4);
       },
       "getQuizList", R"("list":[{"id":"b","quizlist":[{"id":"q","text":"theirs"}]}])",
       "text=theirs seq=4.000000"},
      {"setStudyCardContent",
       Save(Open<StudyCardContentList>(R"({"id":"p","card_id":"d","title":"a","content":"old"})"),
            [](StudyCardContentList& mine) { mine.title = "mine"; }),
       "getStudyCardContentList",
       R"("study_card_content_list":[{"id":"p","card_id":"d","title":"a","content":"theirs"}])",
       "title=mine content=theirs"},
      {"modifyUserData",
       [](GameCenter&) {
         // This form of SaveChanges takes a third argument, so Save can't be used. The opened
         // record is made anew on each call here. Phone and gender were opened as 1 and 2 and are
         // now 2 and 1; the draft leaves them alone, so the stored ones are sent.
         Opened<UserData> opened = Open<UserData>(R"({"name":"old","phone":"1","gender":"2"})");
         UserData mine = opened;
         mine.name = "mine";
         return SaveChanges(opened, mine, "");
       },
       "getUserData", R"("user":{"name":"old","phone":"2","gender":"1","address":"theirs"})",
       "name=mine phone=2 gender=1 address=theirs"},
      {"setPayeeData",
       [](GameCenter&) {
         // Two records are edited as one and go out in one call. Each has its own fetch, and the
         // row's answer holds both "user" and "payee", so that the same text can be given to
         // either.
         PayeeData opened{Open<Payee>(R"({"accountType":"1","recipient":"old",
                                                  "tax_id":"1","idImage":"old"})"),
                          Open<UserData>(R"({"city":"old","address":"old"})")};
         PayeeData mine = opened;
         mine.payee.tax_id = "2";
         mine.profile.city = "mine";
         return SaveChanges(opened, mine);
       },
       "getUserData getPayeeInfo",
       R"("user":{"city":"old","address":"theirs"},
          "payee":{"accountType":"1","recipient":"theirs","tax_id":"1","idImage":"theirs"})",
       "recipient=theirs tax_id=2 idImage=theirs city=mine address=theirs"},
      {"setChannelPersonalInfo",
       Save(Open<Subscriber>(R"({"uid":"u","channel_id":"c","nickname":"old","avatar":"old"})"),
            [](Subscriber& mine) { mine.nickname = "mine"; }),
       "searchUsers", R"("user_list":[{"uid":"u","nickname":"old","avatar":"theirs"}])",
       "channel_sn=c nickname=mine avatar_url=theirs"},
      {"setItemDelivery",
       Save(Open<ItemDelivery>(R"({"item_id":"i","recipient":"old","phone":"1"})"),
            [](ItemDelivery& mine) { mine.phone = "2"; }),
       "getItemDeliveryList", R"("list":[{"item_id":"i","recipient":"theirs","phone":"1"}])",
       "item_id=i recipient=theirs phone=2"},
  };
  return edits;
}

// Runs each row against a store that is signed in and has one channel.
class EditsTest : public StoreTest, public testing::WithParamInterface<Edit> {
 protected:
  EditsTest() {
    SignIn();
    // The saves that need a channel take the first one of this list.
    store_->channels.ReadNode(Xml("<l><o><id>c</id></o></l>"));
  }
};

TEST_P(EditsTest, KeepWhatOthersHaveChanged) {
  const Edit& edit = GetParam();
  bool has_failed = false;
  // The fetch fails before anything is submitted, and whoever asked must hear of it.
  edit.save(*store_).Then([&](const Reply& reply) { has_failed = !reply.answered(); });
  const std::vector<std::string> fetches = SplitText(edit.fetch, ' ');
  while (server_.FindNext(fetches.front())) server_.Fail(fetches.front());
  EXPECT_TRUE(has_failed);

  // The same closure again, as when the user presses the button a second time. The failed try must
  // not stand in the way of this one.
  edit.save(*store_);
  for (const std::string& fetch : fetches) server_.Answer(fetch, edit.theirs);
  const HTTPRequest* const request = server_.Find(edit.call);
  ASSERT_TRUE(request);
  for (const std::string& param : SplitText(edit.sent, ' ')) {
    // Cut at the first equals sign: "start_time=2024/3/5_8:30:0" gives the name start_time and,
    // once the underscore is replaced, the value "2024/3/5 8:30:0".
    const size_t end = param.find('=');
    std::string value = param.substr(end + 1);
    std::ranges::replace(value, '_', ' ');
    // A parameter that was not sent shows up as "none" in the failure instead of ending the test
    // with a null pointer.
    const std::string* const sent = request->GetParam(param.substr(0, end));
    EXPECT_EQ(sent ? *sent : "none", value) << param;
  }
}

// The editor may be gone by then.
TEST_P(EditsTest, AreFetchedAgainWhenOthersWereFaster) {
  const Edit& edit = GetParam();
  const std::vector<std::string> fetches = SplitText(edit.fetch, ' ');
  // Describes the waiting fetch by its parameters, so that the one after the refusal can be
  // compared with the first. It is empty if none is waiting.
  const auto get_question = [&] {
    std::string question;
    if (const HTTPRequest* const request = server_.FindNext(fetches.back())) {
      for (const auto& [name, value] : request->params()) {
        // The two requests may differ in this one.
        if (name != "sig") question += name + "=" + value + " ";
      }
    }
    return question;
  };
  edit.save(*store_);
  // With two fetches the first is answered here, once. After the refusal just the last one is
  // answered again, and that must be enough for the call to go out.
  if (fetches.size() > 1) server_.Answer(fetches.front(), edit.theirs);
  const std::string question = get_question();
  server_.Answer(fetches.back(), edit.theirs);
  // State 13 says that somebody else has saved between the fetch and the call. It must lead to the
  // same question again, not to a failure.
  server_.Answer(edit.call, R"("state":13)");
  EXPECT_EQ(get_question(), question);
  server_.Answer(fetches.back(), edit.theirs);
  EXPECT_TRUE(server_.FindNext(edit.call));
}

TEST_F(StoreTest, WhoSavesBehindSomebodyElseKeepsTheirChanges) {
  SignIn();
  Opened<Channel> opened = Open<Channel>(R"({"id":"c","name":"old","text":"old"})"), draft = opened;
  draft.name = "mine";
  bool is_saved = false;
  SaveChanges(opened, draft).Then([&](const Reply& reply) { is_saved = reply.ok(); });
  server_.Answer("searchChannels", R"("channel_list":[{"id":"c","name":"old","text":"old"}])");
  // The first fetch found nothing new; the others' text comes in between that and this refusal.
  // The save has to merge a second time, from what the second fetch brings.
  server_.Answer("submitChannel", R"("state":13)");
  server_.Answer("searchChannels", R"("channel_list":[{"id":"c","name":"old","text":"theirs"}])");
  EXPECT_EQ(*server_.FindNext("submitChannel")->GetParam("name"), "mine");
  EXPECT_EQ(*server_.FindNext("submitChannel")->GetParam("text"), "theirs");
  server_.Answer("submitChannel");
  // Replies may still be queued for the main thread, so the queue is emptied before the result is
  // read.
  DrainMainThreadWork();
  EXPECT_TRUE(is_saved);
}

TEST_F(StoreTest, NobodyReplacesTheWordsOfOthersWithoutKnowing) {
  SignIn();
  Opened<Channel> opened =
                      Open<Channel>(R"({"id":"c","name":"a","text":"old","pinned_post_id":"1"})"),
                  draft = opened;
  draft.text = "mine";
  // Changed as well, and the server's answer has no such field. The expected messages below hold
  // the text alone, so this difference is not reported as somebody's words.
  draft.pinned_post_id = "2";
  std::string told;
  // Returns whether the change was submitted. The same `opened` and draft go into each try, so the
  // tries differ only in the server's text and in what the user has been told before.
  const auto save = [&](const std::string& theirs) {
    told = "nothing";
    SaveChanges(opened, draft).Then([&](const Reply& reply) {
      const auto* const replaced = reply.Data<std::string>();
      if (reply.Is(CommonRefusal::kOutdated) && replaced) told = *replaced;
    });
    server_.Answer("searchChannels",
                   R"("channel_list":[{"id":"c","name":"a","text":")" + theirs + R"("}])");
    DrainMainThreadWork();
    return server_.FindNext("submitChannel") != nullptr;
  };
  EXPECT_FALSE(save("theirs"));
  EXPECT_EQ(told, "theirs\n");
  // Having read "theirs" is no consent to replace "theirs, later". The save passes once the stored
  // text is the one that was last shown.
  EXPECT_FALSE(save("theirs, later"));
  EXPECT_EQ(told, "theirs, later\n");
  EXPECT_TRUE(save("theirs, later"));
}

// Who moves a class means it as much as a text. They have read what the others have chosen, and
// save it again.
TEST_F(StoreTest, NobodyReplacesTheDecisionsOfOthersWithoutKnowing) {
  const auto at = [](const char* time) {
    std::tm moment{};
    ReadDateTime(time, &moment);
    return moment;
  };
  const auto lesson = Open<Schedule>(
      R"({"id":"s","name":"a","price":"199","start_time":"2024/3/5 9:0:0","book_time":"2024/3/5 9:0:0"})");
  const auto vote = Open<VoteEvent>(
      R"({"id":"v","name":"a","expired_time":"2024/3/5 9:0:0","options":[{"text":"a"}]})");
  // Here `sent` is what the user is told. In the first row both times clash with the same 20:30,
  // and the line appears once. In the second the price went from 199 to 250 against the user's
  // 300; the start has moved too, but the user left it alone, so it isn't mentioned. The tag's
  // place, 1 against 4 and 2, is no such decision and is saved at once.
  const Edit decisions[] = {
      {"submitSchedule",
       Save(lesson, [&](Schedule& mine) { mine.start_time = mine.book_time = at("2024/3/6 9:0"); }),
       "getSchedule",
       R"("schedule":{"id":"s","name":"a","price":"199","start_time":"2024/3/5 20:30:0",
                      "book_time":"2024/3/5 20:30:0"})",
       "2024年3月5日 下午8:30\n"},
      {"submitSchedule", Save(lesson, [](Schedule& mine) { mine.price = 300; }), "getSchedule",
       R"("schedule":{"id":"s","name":"a","price":"250","start_time":"2024/3/5 20:30:0"})",
       "250 元\n"},
      {"submitVoteEvent",
       Save(vote, [&](VoteEvent& mine) { mine.expired_time = at("2024/3/6 9:0"); }),
       "getVoteEventList", R"("list":[{"id":"v","name":"a","options":[{"text":"a"}]}])",
       "沒有期限\n"},
      {"submitHashTag",
       SaveIn(Open<HashTag>(R"({"id":"t","text":"a","seq":"1"})"),
              [](HashTag& mine) { mine.seq = 4; }),
       "getHashTagList", R"("list":[{"id":"t","text":"a","seq":"2"}])", ""},
  };
  // The expected sentences are made from the text table, which is looked for in this folder.
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  SignIn();
  store_->channels.ReadNode(Xml("<l><o><id>c</id></o></l>"));
  for (const Edit& decision : decisions) {
    std::string told;
    decision.save(*store_).Then([&](const Reply& reply) {
      const auto* const replaced = reply.Data<std::string>();
      if (reply.Is(CommonRefusal::kOutdated) && replaced) told = *replaced;
    });
    server_.Answer(decision.fetch, decision.theirs);
    DrainMainThreadWork();
    EXPECT_EQ(told, decision.sent);
    // Either the user is told something or the call goes out, not both and not neither.
    EXPECT_EQ(server_.FindNext(decision.call) == nullptr, !told.empty()) << decision.call;
    if (told.empty()) continue;
    // They have seen it now, and the server still has the same, so the second try must be sent.
    decision.save(*store_);
    server_.Answer(decision.fetch, decision.theirs);
    EXPECT_TRUE(server_.FindNext(decision.call)) << decision.call;
    // Two rows in succession use submitSchedule. Left waiting, this call would be found by the
    // next row's check that nothing was sent.
    server_.Answer(decision.call);
  }
  // The presets are shared by the whole program and would still be loaded in the tests that
  // follow.
  StringPresets().Clear();
}

// The first answer was lost. Meanwhile somebody else has changed the phone number.
TEST_F(StoreTest, OnesOwnWordsAreNotTakenForThoseOfOthers) {
  SignIn();
  Opened<UserData> opened = Open<UserData>(R"({"name":"old","city":"old","phone":"1"})");
  UserData draft = opened;
  draft.name = draft.city = "mine";
  SaveChanges(opened, draft, "");
  server_.Answer("getUserData", R"("user":{"name":"old","city":"old","phone":"1"})");
  // The server may have stored the first try, and the next fetch shows that it has.
  server_.Fail("modifyUserData");
  draft.name = "mine, later";
  // This equals what was opened, so compared with that alone it would look untouched, and the
  // stored "mine" would stay. It has to count as a change from the user's own first try.
  draft.city = "old";  // after all
  SaveChanges(opened, draft, "");
  // Name and city differ from what was opened, yet they are the user's own, so there is no
  // refusal. The phone number is the others' and is kept.
  server_.Answer("getUserData", R"("user":{"name":"mine","city":"mine","phone":"2"})");
  const HTTPRequest* const request = server_.FindNext("modifyUserData");
  ASSERT_TRUE(request);
  EXPECT_EQ(*request->GetParam("name"), "mine, later");
  EXPECT_EQ(*request->GetParam("city"), "old");
  EXPECT_EQ(*request->GetParam("phone"), "2");
}

TEST_F(StoreTest, WhoIsPaidIsNotReplacedUnseen) {
  SignIn();
  PayeeData opened{Open<Payee>(R"({"accountType":"1","recipient":"old"})"), UserData()};
  PayeeData draft = opened;
  draft.payee.recipient = "mine";
  bool is_outdated = false;
  SaveChanges(opened, draft).Then([&](const Reply& reply) {
    is_outdated = reply.Is(CommonRefusal::kOutdated);
  });
  server_.Answer("getUserData", R"("user":{})");
  server_.Answer("getPayeeInfo", R"("payee":{"accountType":"1","recipient":"theirs"})");
  DrainMainThreadWork();
  EXPECT_TRUE(is_outdated);
  // The refusal ends the save: it waits for the user and doesn't start over by fetching the
  // profile.
  EXPECT_EQ(server_.FindNext("getUserData"), nullptr);
}

TEST_F(StoreTest, ATextIsTheSameWithoutWhatNoFieldHolds) {
  SignIn();
  Opened<Channel> opened = Open<Channel>(R"({"id":"c","name":"a","text":"one\ntwo"})"),
                  draft = opened;
  // The text itself is changed, so if the stored one counted as different, the save would be
  // refused.
  draft.text = "one\nthree";
  SaveChanges(opened, draft);
  // Blanks at the ends, the carriage return and the tab are all that sets this apart from
  // "one\ntwo".
  server_.Answer("searchChannels",
                 R"("channel_list":[{"id":"c","name":"a","text":" one\r\n\ttwo\n"}])");
  EXPECT_TRUE(server_.FindNext("submitChannel"));
}

// They may be let in again before a late call arrives.
TEST_F(StoreTest, WhoWasRemovedFromAChannelSavesNothingThere) {
  SignIn();
  Opened<Channel> opened = Open<Channel>(R"({"id":"c","name":"old"})");
  bool is_gone = false;
  // Nothing was changed, but even so the channel is fetched first.
  SaveChanges(opened, opened).Then([&](const Reply& reply) {
    is_gone = reply.Is(CommonRefusal::kGone);
  });
  // An answer without the channel means that it is out of the user's reach, which is reported as
  // gone and not as a failed fetch.
  server_.Answer("searchChannels");
  DrainMainThreadWork();
  EXPECT_TRUE(is_gone);
  EXPECT_EQ(server_.Find("submitChannel"), nullptr);
}

// Tests are named after the call, and GoogleTest wants such names to be unique and without special
// characters. A second row for the same call would need another name.
INSTANTIATE_TEST_SUITE_P(Calls, EditsTest, testing::ValuesIn(Edits()),
                         [](const auto& test) { return std::string(test.param.call); });

}  // namespace
}  // namespace quorli
