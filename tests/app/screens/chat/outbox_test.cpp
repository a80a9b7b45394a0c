/*
 * Checks how unsent chat messages and posts are queued, saved, retried, cancelled and matched with
 * what the server lists. A test usually queues entries in outbox_, plays the server by answering
 * or failing a named call, and then looks at the waiting calls and at GetMessages(). Outbox, store
 * and server are shared by all steps of a test, so the order of answers matters: one answer often
 * releases the next call. A restart happens within the process, by emptying the outbox and reading
 * the state file back.
 */
#include <filesystem>
#include <fstream>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "kit/base/clock.h"
#include "kit/base/documents/json.h"
#include "platform/media_folder.h"
#include "platform/user_folders.h"
#include "tests/app/screens/chat/chat_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

// outbox_ refers to the one outbox inside store_. It stays valid over Restart(), which empties and
// refills that object, but messages have to be fetched anew with GetMessages() afterwards.
class OutboxTest : public ChatTest {
 protected:
  // Recordings, photos and films all use this file, since the tests need one that exists and not
  // one that plays. The stream is a temporary, so the five bytes are written and the file is
  // closed before the path is returned.
  static std::string MakeFile() {
    const std::string file = MakeMediaPath("voice", ".mp3");
    std::ofstream(file) << "sound";
    return file;
  }
  void Send(const OutboxAddress& address, const std::string& text) {
    ChatMessageDraft draft;
    draft.text = text;
    outbox_.Send(address, MakeEntries(address, draft));
  }
  // An answer's record that the user has written.
  static std::string MakeOwn(int number, const std::string& text, const std::string& name = "") {
    // Both sender and poster are given so that one record fits a chat list as well as a post list.
    // The name goes into call_key, by which a listed record is matched with a message still in the
    // outbox. The text is put in unescaped, so it must not contain quotes or backslashes.
    return R"({"id":")" + GetId(number) + R"(","seq":)" + std::to_string(number) + R"(,"text":")" +
           text + R"(","call_key":")" + name +
           R"(","sender":{"uid":"1000000001"},"poster":{"uid":"1000000001"}})";
  }
  // Takes what follows the first space of the header, so "Key: ab" gives "ab". The call has to be
  // waiting, because the result of Find() is used unchecked.
  std::string GetName(std::string_view call) const {
    const std::string& header = server_.Find(call)->header_text;
    return header.substr(header.find(' ') + 1);
  }
  // As the next run of the program finds it.
  void Restart() {
    ASSERT_TRUE(store_.SaveState());
    Crash();
  }
  // Nothing is saved here, so the outbox comes back as the state file last had it. Emptying it
  // first makes sure that what a test finds afterwards was read from the file.
  void Crash() {
    outbox_.Clear();
    ClearMediaFolder();
    ASSERT_TRUE(store_.LoadState(state_));
  }
  void SetUp() override {
    // The tests share one path, and a file left by the test before would bring its messages into
    // this one.
    std::filesystem::remove(state_);
    store_.LoadState(state_);
  }

  const std::string state_ = GetWritablePath() + "/outbox_test_state";
  // These initialisers run before SetUp(), so room_ must already be set by the constructor of the
  // base class.
  const OutboxAddress room_address_ = OutboxAddress::Of(*room_);
  Outbox& outbox_ = store_.outbox();
};

TEST_F(OutboxTest, KeepsUnsentMessagesOverARestart) {
  ChatMessageDraft voice(ContentType::kVoice);
  voice.file_path = MakeFile();
  // A part becomes a message of its own with the first one as its root, hence the two messages
  // below.
  voice.parts.emplace_back().text = "二";
  outbox_.Send(room_address_, MakeEntries(room_address_, voice));
  // One name is the test's, the other the outbox's own. A copy would leave the count at 1.
  EXPECT_EQ(std::filesystem::hard_link_count(voice.file_path), 2u) << "the disk has it once";
  server_.Fail("uploadFiles");
  Restart();

  const auto unsent = outbox_.GetMessages(room_address_);
  ASSERT_THAT(unsent, SizeIs(2));
  EXPECT_TRUE(unsent[0]->HasFailed());
  EXPECT_EQ(unsent[1]->root, unsent[0]);
  EXPECT_THAT(server_.waiting(), Not(Contains("uploadFiles")))
      << "nothing leaves unless the user asks";
  EXPECT_FALSE(outbox_.IsSending());
  EXPECT_TRUE(std::filesystem::exists(unsent[0]->file)) << "the recording is still there";
  outbox_.Retry(*unsent[0]);
  EXPECT_THAT(server_.waiting(), Contains("uploadFiles"));

  // Cancelling the part takes the whole message with it, including the root and its recording. The
  // elements of unsent are still read after that, so the list has to keep them alive.
  outbox_.Cancel(*unsent[1]);
  Restart();
  EXPECT_THAT(outbox_.GetMessages(room_address_), IsEmpty());
  EXPECT_FALSE(std::filesystem::exists(unsent[0]->file));
}

TEST_F(OutboxTest, SendsFilesWithNamesOfOldSystems) {
  const TemporaryFolder folder;
  // The name isn't valid UTF-8, as 0xB3 can't begin a character, but it has to reach the server
  // readable. The message's text is made from it too, and must still be right after a restart.
  const std::string file = folder.Write("\xB3\xF8\xA7i.txt", "text");
  outbox_.Send(room_address_,
               MakeEntries(room_address_, MakeDraft({{PickedFile::Kind::kAnyFile, file, ""}})));
  EXPECT_EQ(*server_.Find("uploadFiles")->GetParam("gcp_filename"), "報告.txt");
  server_.Fail("uploadFiles");
  Restart();
  outbox_.Retry(*outbox_.GetMessages(room_address_).at(0));
  // This upload takes two steps: uploadFiles only says where the file goes, and sendChat follows
  // once storage has answered as well.
  Answer("uploadFiles", R"("gcp_data":{"token":"t","api":"https://a.example/storage.do",
      "target_url":"https://a.example/1.txt"})");
  Answer("storage", R"("id":"1")");
  ASSERT_TRUE(server_.Find("sendChat"));
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("text"), "報告.txt");
}

TEST_F(OutboxTest, IsSavedAlsoWhileMoreIsOnItsWay) {
  // A save that waited for a quiet moment would be put off by each new message. Three updates of
  // 0.6, 1.8 in all, have to bring at least one save. Which messages are in it is left open, so
  // the check only asks for some.
  for (int i = 0; i < 3; ++i) {
    Send(room_address_, "早安");
    store_.Update(0.6f);
  }
  Crash();
  EXPECT_THAT(outbox_.GetMessages(room_address_), Not(IsEmpty()));
}

TEST_F(OutboxTest, WhatIsCancelledDoesNotComeBackAfterACrash) {
  Send(room_address_, "早安");
  ASSERT_TRUE(store_.SaveState());
  // The file still holds the message at this point. Cancel() has to see to it that the file
  // changes too, as Crash() saves nothing and would otherwise read the message back.
  outbox_.Cancel(*outbox_.GetMessages(room_address_).front());
  Crash();
  EXPECT_THAT(outbox_.GetMessages(room_address_), IsEmpty());
}

TEST_F(OutboxTest, AFilmThatIsCancelledTakesNobodysLine) {
  ChatMessageDraft film(ContentType::kVideo);
  film.file_path = MakeFile();
  outbox_.Send(room_address_, MakeEntries(room_address_, film));
  Answer("uploadFiles", R"("gcp_data":{"token":"t","api":"https://a.example/storage.do",
      "target_url":"https://a.example/1.mp4"})");
  ASSERT_TRUE(server_.FindNext("storage"));
  // The film is on its way to storage by now. Dropping the message alone would leave that request
  // running, so it has to end as well.
  outbox_.Cancel(*outbox_.GetMessages(room_address_).front());
  stage_.Wait(0.1f);
  EXPECT_FALSE(server_.FindNext("storage"));
}

TEST_F(OutboxTest, ReadsWhatOlderProgramsHaveSaved) {
  DocNode saved;
  // Only the last element may turn up under kMaterials: the first is of another kind, and the
  // second, though of the same kind, was cancelled.
  ASSERT_TRUE(saved.ReadXml(R"(<outbox><message><kind>2</kind><record/></message>
      <cancelled><kind>3</kind><record/></cancelled>
      <message><kind>3</kind><record><text>notes</text></record></message></outbox>)"));
  outbox_.ReadNode(saved);
  const auto unsent = outbox_.GetMessages({OutboxAddress::Kind::kMaterials});
  ASSERT_THAT(unsent, SizeIs(1));
  EXPECT_EQ(unsent[0]->record->text, "notes");
}

TEST_F(OutboxTest, ARemovalWaitsForTheChangeBeforeItAlsoAfterARestart) {
  const OutboxAddress board = OutboxAddress::OfBoard(*channel_);
  const OutboxEntry change{board.MakeRecord()};
  const OutboxEntry removal{.record = board.MakeRecord(), .removes = true};
  // The removal of 51 names 50 as its root, the very post that the change rewrites. This ties the
  // two together, so their order matters.
  change.record->id = removal.record->root_id = "50";
  removal.record->id = "51";
  outbox_.Send(board, {change, removal});
  server_.Fail("sendPost");
  Restart();

  // The user retries only the removal, yet the change before it has to go out again first. The
  // removal follows when that is answered.
  outbox_.Retry(*outbox_.GetMessages(board).back());
  EXPECT_THAT(server_.waiting(), Not(Contains("removePost")));
  Answer("sendPost", R"("post_info":{"id":"50"})");
  EXPECT_THAT(server_.waiting(), Contains("removePost"));
}

TEST_F(OutboxTest, OnesOwnTwoChangesOfAPostDoNotMeet) {
  const OutboxAddress board = OutboxAddress::OfBoard(*channel_);
  const auto get_stored = [](const std::string& text) {
    return R"({"id":"50","create_time":"2024/3/5 9:0:0","text":")" + text + "\"}";
  };
  const auto opened = MakeRef<Post>();
  DocNode stored;
  ASSERT_TRUE(ParseJson(get_stored("早安"), &stored));
  opened->ReadNode(stored);
  int minute = 0;
  for (const char* text : {"午安", "晚安"}) {
    // Both changes start from the same opened post, so the second knows nothing of the first.
    const OutboxEntry change{.record = board.MakeRecord(), .opened = opened};
    change.record->create_time.tm_min = ++minute;
    change.record->id = "50";
    change.record->text = text;
    outbox_.Send(board, {change});
  }
  // A change of an opened post first asks what is stored. That still reads 早安, as when it was
  // opened, so the change may go out.
  Answer("getPostList", R"("post_list":[)" + get_stored("早安") + "]");
  Answer("sendPost", R"("post_info":)" + get_stored("午安"));
  // The stored text is now 午安 and no longer the 早安 of the opened post. The difference comes from
  // the user's own first change, so it must not stop the second.
  Answer("getPostList", R"("post_list":[)" + get_stored("午安") + "]");
  ASSERT_TRUE(server_.FindNext("sendPost"));
  EXPECT_EQ(*server_.FindNext("sendPost")->GetParam("text"), "晚安");
}

// The lists say under which name the user has sent a message. The same words of yesterday have
// another.
TEST_F(OutboxTest, TakesOutWhatHasArrivedWithoutAnAnswer) {
  const OutboxAddress board = OutboxAddress::OfBoard(*channel_);
  // Each round ends with both lists empty, which the next one relies on when it expects exactly
  // one message.
  for (const bool restarts : {false, true}) {
    Send(room_address_, "早安");
    Send(board, "早安");
    // The names are read while the calls are still waiting; after Fail() there would be no request
    // to read them from.
    const std::string chat = GetName("sendChat"), post = GetName("sendPost");
    server_.Fail("sendChat");
    server_.Fail("sendPost");
    if (restarts) Restart();
    // The first listing has the same words under another name, and the message must stay. The
    // second has its own name, and the message must go, though its call was never answered.
    for (const bool has_arrived : {false, true}) {
      getChatSessionList(store_, nullptr);
      Answer("getChatSessionList", R"("session_list":[{"id":"70","channel_id":"7"}])");
      getChatList(store_, *store_.chat_sessions.FindById("70"), {});
      Answer("getChatList",
             R"("chat_list":[)" + MakeOwn(5, "早安", has_arrived ? chat : "other") + "]");
      // The posts of all communities, and then those of one.
      Channel* const shown = restarts ? store_.channels.FindById(channel_->id).get() : nullptr;
      getPostList(store_, shown, {});
      Answer("getPostList",
             R"("post_list":[)" + MakeOwn(5, "早安", has_arrived ? post : "other") + "]");
      EXPECT_THAT(outbox_.GetMessages(room_address_), SizeIs(has_arrived ? 0 : 1));
      EXPECT_THAT(outbox_.GetMessages(board), SizeIs(has_arrived ? 0 : 1));
    }
  }
}

// What is written meanwhile waits behind it.
TEST_F(OutboxTest, SendsAMessageUntilTheAnswerComes) {
  // The clock stands still unless wait() moves it, in milliseconds: wait(5) adds 5000. wait(0)
  // sets it before anything is sent.
  int64_t now = ClockMilliseconds();
  const auto wait = [&](int seconds) {
    SetClockForTest(now += seconds * 1000);
    store_.Update(0);
  };
  wait(0);
  // With this set, a failed sendChat is expected to go out again by itself.
  // KeepsUnsentMessagesOverARestart leaves it unset and expects the message to wait for Retry().
  server_.idempotency = "first";
  getChatList(store_, *room_, {});
  Answer("getChatList");
  Send(room_address_, "早安");
  Send(room_address_, "你好");
  const std::string name = GetName("sendChat");
  // Twelve failures, five seconds apart, make a minute. The pause between two tries must therefore
  // not grow beyond five seconds, and the name must stay the same so that the server can recognise
  // a repeat.
  for (int i = 0; i < 12; ++i) {
    server_.Fail("sendChat");
    store_.Update(0);
    ASSERT_THAT(server_.waiting(), testing::Not(testing::Contains("sendChat")))
        << "without a pause";
    wait(5);
    ASSERT_EQ(GetName("sendChat"), name);
  }
  // An answer to a repeat counts like a first one: the message leaves the outbox, its chat is in
  // the room, and the second message goes out under a name of its own.
  server_.idempotency = "repeated";
  Answer("sendChat", R"("chat_info":)" + MakeOwn(9, "早安", name));
  EXPECT_EQ(outbox_.GetMessages(room_address_).size(), 1u);
  EXPECT_NE(GetName("sendChat"), name);
  EXPECT_NE(room_->FindChat(GetId(9)), nullptr);
  ReleaseClockForTest();
}

TEST_F(OutboxTest, SendsAgainUnderTheSameNameUnlessItWasRefused) {
  Send(room_address_, "早安");
  const std::string name = GetName("sendChat");
  server_.Fail("sendChat");
  Restart();
  outbox_.Retry(*outbox_.GetMessages(room_address_)[0]);
  EXPECT_EQ(GetName("sendChat"), name);
  // Any value but 0 would do, so that the reset by the refusal shows.
  store_.chat_sessions.countdown = 50;
  Answer("sendChat", R"("state":5)");
  EXPECT_EQ(store_.chat_sessions.countdown, 0) << "what refuses it isn't known here yet";
  outbox_.Retry(*outbox_.GetMessages(room_address_)[0]);
  EXPECT_NE(GetName("sendChat"), name) << "the server would refuse that one again";
}

// Nobody looks for it in a room that they have left.
TEST_F(OutboxTest, ATextGoesOutInTheNextRunUnlessItWasRefused) {
  server_.idempotency = "first";
  // Nothing cancels the refused message of the first round, so it must neither go out in the
  // second nor hold up the text sent there.
  for (const bool is_refused : {true, false}) {
    Send(room_address_, "早安");
    const std::string name = GetName("sendChat");
    server_.is_reached = is_refused;
    is_refused ? Answer("sendChat", R"("state":5)") : server_.Fail("sendChat");
    server_.is_reached = true;
    Restart();
    EXPECT_EQ(outbox_.IsSending(), !is_refused);
    // After the restart the text already counts as being sent, but its call waits until this list
    // shows that the room is still there.
    getChatSessionList(store_, nullptr);
    Answer("getChatSessionList", R"("session_list":[{"id":"70","channel_id":"7"}])");
    ASSERT_EQ(server_.FindNext("sendChat") == nullptr, is_refused);
    if (!is_refused) EXPECT_EQ(GetName("sendChat"), name);
  }
}

TEST_F(OutboxTest, ATextForAClassThatHasEndedWaitsUntilItGoesOn) {
  server_.idempotency = "first";
  Send(room_address_, "早安");
  server_.is_reached = false;
  server_.Fail("sendChat");
  server_.is_reached = true;
  // The first list says that the class is over and holds the text back. The second lets it go
  // without a Retry().
  for (const char* is_over : {"1", "0"}) {
    getChatSessionList(store_, nullptr);
    Answer(
        "getChatSessionList",
        std::string(R"("session_list":[{"id":"70","channel_id":"7","is_over":)") + is_over + "}]");
    EXPECT_EQ(server_.FindNext("sendChat") == nullptr, *is_over == '1');
  }
}

TEST_F(OutboxTest, ALargeFileWithoutAnAnswerWaitsForTheUser) {
  server_.idempotency = "first";
  getChatList(store_, *room_, {});
  Answer("getChatList");
  for (const bool is_large : {false, true}) {
    ChatMessageDraft film(ContentType::kVideo);
    film.file_path = MakeFile();
    // One byte above the limit is enough to make it a large file; the other round has just the
    // five bytes of MakeFile().
    if (is_large) std::filesystem::resize_file(film.file_path, kLargeFile + 1);
    outbox_.Send(room_address_, MakeEntries(room_address_, film));
    EXPECT_TRUE(outbox_.IsSending());
    server_.is_reached = false;
    server_.Fail("uploadFiles");
    EXPECT_EQ(outbox_.IsSending(), !is_large);
    outbox_.Cancel(*outbox_.GetMessages(room_address_).front());
  }
}

// Of two photos that are one message, nothing comes between.
TEST_F(OutboxTest, OnlyInARoomATextPassesPhotosThatTakeLong) {
  // An empty result means either that no sendChat is there or that it has no text, as with a
  // photo. Where photos are expected, the Answer() that follows needs the call to be there.
  const auto get_sent = [&] {
    const HTTPRequest* const sent = server_.FindNext("sendChat");
    return sent ? *sent->GetParam("text") : "";
  };
  ChatMessageDraft photos(ContentType::kPicture);
  photos.file_path = photos.content = MakeFile();
  // The copy is made while parts is still empty, so the draft has two photos and no deeper
  // nesting.
  photos.parts.push_back(photos);
  const OutboxAddress board = OutboxAddress::OfBoard(*channel_);
  for (const OutboxAddress& address : {room_address_, board}) {
    outbox_.Send(address, MakeEntries(address, photos));
    Send(address, "一");
    Send(address, "二");
  }
  LetTimePass(20, /*has_line=*/false);
  EXPECT_EQ(get_sent(), "") << "nothing gets on in a tunnel";
  LetTimePass(5);
  EXPECT_EQ(get_sent(), "") << "an ordinary photo is there by now";
  const auto end_upload = [this] {
    Answer("uploadFiles", R"("image_url":"https://a.example/1.png")");
  };
  end_upload();  // the next photo of the same message doesn't keep them waiting anew
  // Seconds without a line don't count. Five with one were too few, and 5 + 4 = 9 are enough.
  // Counted from the second photo alone there would be only 4, and the text would still wait.
  LetTimePass(4);
  EXPECT_EQ(get_sent(), "一");
  Answer("sendChat", R"("chat_info":)" + MakeOwn(1, "一"));
  EXPECT_EQ(get_sent(), "二");
  Answer("sendChat", R"("chat_info":)" + MakeOwn(2, "二"));
  Send(room_address_, "三");
  EXPECT_EQ(get_sent(), "三") << "nobody expects the photos soon";
  Answer("sendChat", R"("chat_info":)" + MakeOwn(3, "三"));
  // On a board the order is kept, so its two texts are still behind the photos.
  EXPECT_THAT(server_.waiting(), Not(Contains("sendPost")));

  // Two photos for each of two addresses make four uploads. One has ended above; these are the
  // room's second and the board's two.
  for (int i = 0; i < 3; ++i) end_upload();
  Send(room_address_, "四");
  for (const int number : {4, 5}) {
    EXPECT_EQ(get_sent(), "") << "the photos' turn";
    Answer("sendChat", R"("chat_info":)" + MakeOwn(number, ""));
  }
  EXPECT_EQ(get_sent(), "四");
}

// Answers are late there, too.
TEST_F(OutboxTest, ATextPassesAPhotoThatFillsASlowLine) {
  ChatMessageDraft photo(ContentType::kPicture);
  photo.file_path = photo.content = MakeFile();
  outbox_.Send(room_address_, MakeEntries(room_address_, photo));
  Send(room_address_, "一");
  for (int seconds = 1; seconds <= 20; ++seconds) {
    // The line answers only in seconds 10 and 20, and two such seconds would be too few for a text
    // to pass. The progress of the upload in each second has to count as well.
    server_.TakePart("uploadFiles", seconds);
    LetTimePass(1, /*has_line=*/seconds % 10 == 0);
  }
  EXPECT_TRUE(server_.FindNext("sendChat"));
}

TEST_F(OutboxTest, DropsThePartsOfAMessageThatWasRemovedMeanwhile) {
  ChatMessageDraft draft;
  draft.text = "一";
  draft.parts.emplace_back().text = "二";
  draft.parts.emplace_back().text = "三";
  outbox_.Send(room_address_, MakeEntries(room_address_, draft));
  Answer("sendChat", R"("chat_info":)" + MakeOwn(1, "一"));
  // This refusal drops the second part together with the third, which is never sent. After the
  // state 5 used in other tests, a message stays for Retry().
  Answer("sendChat", R"("state":11)");
  EXPECT_THAT(outbox_.GetMessages(room_address_), IsEmpty());
}

TEST_F(OutboxTest, PublishesAPostWithItsPartsOnceTheirFilesAreThere) {
  const OutboxAddress board = OutboxAddress::OfBoard(*channel_);
  ChatMessageDraft draft;
  draft.tag_id = "3";
  draft.parts.emplace_back(ContentType::kAnimation).content = MakeFile();
  std::string sent_id;
  outbox_.Send(board, MakeEntries(board, draft));
  Answer("uploadFiles", R"("state":413)");
  // The first entry has no file of its own, but it waits for the animation of its part, so that no
  // post appears without its parts.
  EXPECT_THAT(server_.waiting(), Not(Contains("sendPost")));
  // Retrying the first entry also uploads the part's file again. The reply comes only when the
  // last part is published, and carries the id of the first post, 50, and not 51.
  outbox_.Retry(*outbox_.GetMessages(board)[0]).Then([&](const Reply& reply) {
    sent_id = *reply.Data<std::string>();
  });
  EXPECT_EQ(*server_.Find("uploadFiles")->GetParam("is_temp"), "0");
  Answer("uploadFiles", R"("image_url":"https://a.example/1.gif")");
  EXPECT_EQ(*server_.Find("sendPost")->GetParam("tag_sn"), "3");
  Answer("sendPost", R"("post_info":{"id":"50"})");
  for (const auto& [name, value] :
       {std::pair("root_sn", "50"), {"seq", "1"}, {"image_url", "https://a.example/1.gif"}}) {
    EXPECT_EQ(*server_.Find("sendPost")->GetParam(name), value);
  }
  EXPECT_EQ(sent_id, "");
  Answer("sendPost", R"("post_info":{"id":"51"})");
  EXPECT_EQ(sent_id, "50");
}

TEST_F(OutboxTest, APostShowsThePictureThatOthersHaveChosenMeanwhile) {
  const OutboxAddress board = OutboxAddress::OfBoard(*channel_);
  for (const std::string stored : {"mine", "theirs"}) {
    const OutboxEntry change{board.MakeRecord()};
    change.record->id = "post with " + stored;
    change.record->image_path = "mine";
    change.record->bitmap = GetDefaultAvatar();
    outbox_.Send(board, {change});
    // The answer names the picture that is stored. If it is the path that was sent, the bitmap at
    // hand belongs to it and is kept. With "theirs" it would show the wrong picture, so the post
    // must have none.
    Answer("sendPost",
           R"("post_info":{"id":")" + change.record->id + R"(","image":")" + stored + R"("})");
    const RefPtr<Post> post = store_.FindPost(change.record->id);
    ASSERT_TRUE(post);
    EXPECT_EQ(post->bitmap, stored == "mine" ? GetDefaultAvatar() : nullptr);
  }
}

}  // namespace
}  // namespace quorli
