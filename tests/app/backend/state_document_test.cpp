/*
 * Checks what a GameCenter writes to its state document and what it makes of one it finds.
 * LoadState comes first in each test that saves, as it tells the store the path which SaveState
 * and Update later write to. LoadAgain then replaces the store with a new one that reads the same
 * file, as the next run of the program would. Some tests change the file in between, to stand for
 * damage or for documents of other versions.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/quiz.h"
#include "kit/base/clock.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class StateDocumentTest : public StoreTest {
 protected:
  std::string path() const { return folder_ / "gamecenter.xml"; }
  // What the next run finds.
  bool LoadAgain() {
    // Destroys the former store, so references into its lists must not be used after this.
    StartAgain();
    return store_->LoadState(path());
  }
  void SaveSomething() {
    // The result doesn't matter, since there is usually no file yet. The call is needed for the
    // path.
    store_->LoadState(path());
    SignIn("7");
    store_->channels.ReadNode(Xml("<l><o><id>1</id><name>Coffee</name></o></l>"));
    store_->hidden_ids = {"101", "99"};
    EXPECT_TRUE(store_->SaveState());
  }

  TemporaryFolder folder_;
};

TEST_F(StateDocumentTest, TheFirstRunStartsWithTheDefaults) {
  // False means that nothing was loaded, not that the store can't be used: saving works
  // afterwards.
  EXPECT_FALSE(store_->LoadState(path()));
  EXPECT_TRUE(store_->receive_push_notif);
  EXPECT_FALSE(store_->read_nimbra_eula);
  EXPECT_TRUE(store_->SaveState());
  // XML text can't begin with these two bytes, so the store saves in the other form of DocNode.
  EXPECT_EQ(folder_.Read("gamecenter.xml").substr(0, 2), "\xFF\xFF");
}

TEST_F(StateDocumentTest, BringsEverythingBack) {
  store_->LoadState(path());
  SignIn("7");
  // Each setting is given the opposite of what a new store has, otherwise loading nothing would
  // pass as well.
  store_->receive_push_notif = false;
  store_->sort_chatroom_by_time = true;
  store_->user.name = "Ting";
  store_->channels.ReadNode(
      Xml("<l><o><id>1</id><name>Coffee</name><join_passwd>sesame</join_passwd>"
          "<hashtag_list><id>4</id></hashtag_list></o></l>"));
  store_->items.ReadNode(Xml("<l><o><id>2</id></o><o><id>3</id></o></l>"));
  store_->chat_sessions.ReadNode(Xml("<l><o><id>5</id></o></l>"));
  store_->quiz_temps.ReadNode(Xml("<l><o><uid>6</uid><answer_list>2 1</answer_list></o></l>"));
  store_->recent_emojis = {12, 5, 7};
  store_->hidden_ids = {"101", "99"};
  store_->iap_records.emplace_back().receipt = "paid";
  ASSERT_TRUE(store_->SaveState());

  const std::string saved = folder_.Read("gamecenter.xml");
  // The one-time password, the key, the password and the channel's join password must not be
  // readable in the file. The protect of the fixture merely encodes, but that is enough to change
  // the text searched for.
  for (const char* secret : {"otp1", "key1", "secret1", "sesame"}) {
    EXPECT_THAT(saved, Not(HasSubstr(secret)));
  }

  EXPECT_TRUE(LoadAgain());
  EXPECT_FALSE(store_->receive_push_notif);
  EXPECT_TRUE(store_->sort_chatroom_by_time);
  // The login is brought back but not the session, so SignInWithToken below has something to work
  // with.
  EXPECT_EQ(store_->session_state(), SessionState::kSignedOut);
  EXPECT_EQ(store_->GetUid(), "7");
  EXPECT_EQ(store_->user.name, "Ting");
  EXPECT_EQ(store_->GetSavedLogin().account, "me@example.com");
  EXPECT_EQ(store_->GetSavedLogin().password, "secret1");
  EXPECT_EQ(store_->channels.At(0)->name, "Coffee");
  EXPECT_EQ(store_->channels.At(0)->hashtag_list.At(0)->id, "4");
  EXPECT_EQ(store_->items.size(), 2u);
  // Unlike channels and items, this room is not brought back.
  EXPECT_TRUE(store_->chat_sessions.empty());
  EXPECT_THAT(store_->quiz_temps.At(0)->answer_list, ElementsAre(2, 1));
  EXPECT_THAT(store_->recent_emojis, ElementsAre(12, 5, 7));
  EXPECT_THAT(store_->hidden_ids, ElementsAre("101", "99"));
  EXPECT_EQ(store_->iap_records.at(0).receipt, "paid");
  EXPECT_TRUE(store_->SignInWithToken());
}

TEST_F(StateDocumentTest, SavesAMessageWhileItIsWritten) {
  store_->LoadState(path());
  SignIn("7");
  ChatSession room;
  room.id = "5";
  RoomDraft draft{"@小梅 還沒\n寫完", {{"8", "小梅"}}};
  const auto quoted = MakeRef<Chat>();
  quoted->text = "幾點？";
  quoted->sender->name = "小梅";
  draft.quote = quoted;
  store_->KeepDraft(room, draft);
  // Nobody calls SaveState here. Letting the store's time go on is enough to have the draft
  // written.
  store_->Update(2);
  EXPECT_TRUE(LoadAgain());
  RoomDraft loaded = store_->GetDraft(room);
  // The loaded quote is an object of its own. It is swapped for the original one so that the rest
  // of the drafts can be compared as a whole, and is then compared by its sender and text.
  const RefPtr<ContentData> kept = std::exchange(loaded.quote, draft.quote);
  EXPECT_EQ(loaded, draft);
  const auto* const quote = dynamic_cast<Chat*>(kept.get());
  ASSERT_TRUE(quote);
  EXPECT_EQ(quote->sender->name + "：" + quote->text, "小梅：幾點？");

  // An empty draft removes the kept one, and that has to reach the file too.
  store_->KeepDraft(room, {});
  store_->Update(2);
  EXPECT_TRUE(LoadAgain());
  EXPECT_EQ(store_->GetDraft(room), RoomDraft());
}

TEST_F(StateDocumentTest, ADamagedFileIsKeptAside) {
  SaveSomething();
  const std::string saved = folder_.Read("gamecenter.xml");
  // A file cut in half, XML that ends too early, sound XML with another root, and the right first
  // bytes with nothing useful behind them.
  const std::string kDamages[] = {saved.substr(0, saved.size() / 2), "<gamecenter><otp>",
                                  "<other/>", "\xFF\xFF\x7F"};
  int kept = 0;
  for (const std::string& damage : kDamages) {
    folder_.Write("gamecenter.xml", damage);
    EXPECT_FALSE(LoadAgain());
    EXPECT_EQ(store_->GetUid(), "");
    EXPECT_TRUE(store_->channels.empty());
    EXPECT_TRUE(store_->SaveState());
    // The first damaged file gets no number and the second gets 2, so the names end in "damaged",
    // "damaged2", "damaged3" and "damaged4". No earlier one is overwritten.
    const std::string number = ++kept == 1 ? "" : std::to_string(kept);
    EXPECT_EQ(folder_.Read("gamecenter.xml.damaged" + number), damage);
    EXPECT_TRUE(store_->LoadState(path()));
  }
}

TEST_F(StateDocumentTest, SurvivesBeingKilledWhileItIsSaved) {
  SaveSomething();
  for (int i = 0; i < 10; ++i) {
    // The child closes its end of this pipe once the first save is done, which tells the parent
    // that it is now saving over and over.
    int has_saved[2];
    ASSERT_EQ(pipe(has_saved), 0);
    const pid_t child = fork();
    if (child == 0) {
      store_->SaveState();
      close(has_saved[1]);
      while (true) store_->SaveState();
    }
    // The parent has to close its own writing end, or read would wait forever instead of returning
    // 0 when the child closes the other.
    close(has_saved[1]);
    char nothing;
    EXPECT_EQ(read(has_saved[0], &nothing, 1), 0);
    close(has_saved[0]);
    // Waits between 0 and 6300 microseconds, so that the ten children are killed at different
    // points of a save.
    std::this_thread::sleep_for(std::chrono::microseconds(700 * i));
    kill(child, SIGKILL);
    // Once the child has been waited for, it can't write any more while the file is loaded.
    waitpid(child, nullptr, 0);
    ASSERT_TRUE(LoadAgain());
    EXPECT_EQ(store_->channels.size(), 1u);
    EXPECT_EQ(store_->hidden_ids.size(), 2u);
  }
}

TEST_F(StateDocumentTest, UnderstandsOtherVersions) {
  SaveSomething();
  DocNode document;
  ASSERT_TRUE(document.Load(path()));

  // A newer one has more fields, which are kept for it.
  document.AddChild("night_mode").set_value("1");
  // Written as XML on purpose: LoadState has to take either form.
  ASSERT_TRUE(document.Save(path(), DocNode::Form::kXml));
  EXPECT_TRUE(LoadAgain());
  EXPECT_EQ(store_->channels.size(), 1u);
  EXPECT_TRUE(store_->SaveState());
  DocNode again;
  ASSERT_TRUE(again.Load(path()));
  // The store has no use for this field but must write it again, or running this version once
  // would lose it for the newer one.
  ASSERT_TRUE(again.Find("night_mode"));
  EXPECT_EQ(again.Find("night_mode")->value(), "1");

  // Or even other lists.
  document.GetChild("version").set_value("1.00");
  ASSERT_TRUE(document.Save(path(), DocNode::Form::kBinary));
  EXPECT_TRUE(LoadAgain());
  EXPECT_TRUE(store_->channels.empty());
  EXPECT_EQ(store_->GetUid(), "7");
  EXPECT_THAT(store_->hidden_ids, ElementsAre("101", "99"));

  // An old one has plain secrets.
  document.GetChild("pwd").set_value("b2xk");
  document.GetChild("otp").set_value("plain");
  ASSERT_TRUE(document.Save(path(), DocNode::Form::kBinary));
  EXPECT_TRUE(LoadAgain());
  EXPECT_EQ(store_->GetSavedLogin().password, "old");
  EXPECT_TRUE(store_->SignInWithToken());
}

TEST_F(StateDocumentTest, ReadsTicksEmojisAndDraftsOfOlderDocuments) {
  ASSERT_TRUE(
      Xml("<gamecenter><version>1.0</version><last_system_tick>4000000000</last_system_tick>"
          "<recent_emoji_list>12 -1 5 x 7</recent_emoji_list><chatsession_list><o><id>5</id>"
          "<last_editing_text>half</last_editing_text></o></chatsession_list></gamecenter>")
          .Save(path(), DocNode::Form::kBinary));
  ASSERT_TRUE(store_->LoadState(path()));
  // The -1 is skipped, and reading stops at the x, so the 7 behind it is lost.
  EXPECT_THAT(store_->recent_emojis, ElementsAre(12, 5));
  ChatSession& room = *store_->chat_sessions.At(0);
  EXPECT_EQ(store_->GetDraft(room).text, "half");
  // Clearing the draft must also get rid of the text from the old document, or it would come back
  // with the next GetDraft.
  store_->KeepDraft(room, {});
  EXPECT_EQ(store_->GetDraft(room), RoomDraft());

  // Just past 32 bits: of 2^32 + 77 only the lower 32 bits are saved, which leaves 77.
  SetClockForTest((int64_t{1} << 32) + 77);
  store_->OnPause();
  // The clock is shared by the whole process, so it is released as soon as OnPause has read it.
  ReleaseClockForTest();
  ASSERT_TRUE(store_->SaveState());
  DocNode saved;
  ASSERT_TRUE(saved.Load(path()));
  EXPECT_EQ(saved.GetChild("last_system_tick").value(), "77");
}

}  // namespace
}  // namespace quorli
