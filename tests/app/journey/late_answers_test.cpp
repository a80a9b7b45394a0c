// What is saved in more than one call, with the answer to each of them lost until the user is told
// something. What they are promised comes about. Anything else is still in the form, and can be
// sent again from there.

#include <algorithm>
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "app/core/overlays/loading_ui.h"
#include "app/screens/channels/joining/join_channel_ui.h"
#include "app/screens/channels/members/edit_avatar_ui.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "app/screens/classes/editor/class_runner.h"
#include "app/screens/payee/payee_form_ui.h"
#include "app/screens/profile/profile_ui.h"
#include "app/screens/quizzes/editor/edit_quiz_option_ui.h"
#include "app/screens/shop/purchase_ui.h"
#include "app/screens/topics/edit_topic_ui.h"
#include "kit/base/date_time.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/base/tasks/async_task.h"
#include "kit/graphics/image_file.h"
#include "kit/ui/controls/edit.h"
#include "platform/linux/http/http_connection_imp.h"
#include "tests/app/core/stage_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/server/test_client.h"
#include "tests/support/faulty_line.h"
#include "tests/support/sight.h"
#include "texts/common.h"
#include "tools/viewer/sample_audio_rooms.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

// Something that the user saves in several calls. Each time it has a word of its own.
struct Task {
  // Only shown in the trace when a check fails.
  const char* name;
  // Each of these is lost in a round of its own, so a task with three calls is tried three times.
  // A name here is what the line is told to lose.
  std::vector<std::string> calls;
  // Opens the form, if there is one, and fills it in.
  std::function<CustomUI*(const std::string& word)> prepare;
  // Called again when the user is told to retry, so it has to work on whatever prepare has left
  // open, without filling in anything.
  std::function<void()> save;
  // Asked over and over until it is true. The word keeps it from being satisfied by what an
  // earlier round has saved.
  std::function<bool(const std::string& word)> is_done;
};

// Real screens with a store, and the server behind a line that loses answers.
class LateAnswersTest : public StageFixture {
 protected:
  LateAnswersTest() {
    connection_.SetScheduler(workers_);
    // The program's usual address leads to the line. So does whatever names the server's own port,
    // or such calls would go round the line and couldn't be lost.
    connection_.SetRewrite(GetApiBaseUrl(), address_ + "/QuorleApi2.0/");
    connection_.SetRewrite("http://127.0.0.1:" + std::to_string(server_.call_port()), address_);
    workers_.Start(5);
    LoadZipCodePresets();
    loading_.Open(/*activate=*/false);
    const auto keep = [this](const UIEvent& event) {
      if (const auto* const text = event.Data<std::string>()) notices_.push_back(*text);
    };
    // A form that slides over the page hides it, and the notices have to be heard all the same.
    page_.Listen(UIEventId::kNoticeRequested, keep, HandlerUI::Hearing::kAlsoHidden);
    // The picture that Pick hands to the forms.
    SaveImageFile(folder_ / "photo.png", PixelBuffer(600, 400, 3));
    store_.signIn(AuthType::kMember, "mei@example.com", "secret123");
    // The sign-in is answered in the background. The community of one's own is only made and
    // looked up once the store has its first list.
    EXPECT_TRUE(WaitUntil([this] { return store_.IsSignedIn() && !store_.channels.empty(); }));
    own_ = Found(mei_, {{"name", "茶會"}});
  }
  ~LateAnswersTest() override {
    // Calls are broken off first, so that no worker goes on waiting for one. Once the workers have
    // stopped they can't leave anything more for the main thread, and what they have left is
    // dropped before the members it may use are gone.
    connection_.CancelAll();
    workers_.Stop();
    DropMainThreadWork();
    RemoveServices();
  }

  // The stage's time runs faster than the server's.
  bool WaitUntil(const std::function<bool()>& is_so) {
    // The limit is in real time. Each round moves the stage and the store on by 0.05 seconds but
    // sleeps for only 1 millisecond, so a second on the stage takes 20 rounds. What is already
    // true returns at once, without a frame.
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!is_so()) {
      if (std::chrono::steady_clock::now() > limit) return false;
      stage_.Wait(0.05f);
      store_.Update(0.05f);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  void Finish(const CallHandle& call) {
    bool has_ended = false;
    // Only a good reply counts. A failed one leaves this waiting until the limit and then fails
    // the test. The assertion leaves just this method, and the caller goes on.
    call.Then([&](const Reply& reply) { has_ended = reply.ok(); });
    ASSERT_TRUE(WaitUntil([&] { return has_ended; }));
  }
  // A community of somebody's, as the user's program knows it.
  RefPtr<Channel> Found(const TestClient& owner, Fields fields) {
    // The empty number asks for a new community. It goes in front of the fields that the caller
    // has chosen.
    fields.insert(fields.begin(), {"channel_sn", ""});
    const std::string id = TextAt(owner.Call("submitChannel", fields), "channel/id");
    const bool is_own = owner.uid == mei_.uid;
    // Mei's own communities are fetched as those she has joined and land in channels. Somebody
    // else's is searched for by its number and lands in channel_search, so the last line has to
    // look in the matching list.
    Finish(searchChannels(store_, is_own ? "" : id, /*is_serial=*/!is_own, /*has_joined=*/is_own));
    return (is_own ? store_.channels : store_.channel_search).FindById(id);
  }
  RefPtr<Schedule> AddClass(const Channel& channel, const std::string& name) {
    mei_.Call("submitSchedule", {{"channel_sn", channel.id},
                                 {"name", name},
                                 {"start_time", WriteDateTime(ZoneTimeNow(8))},
                                 {"est_hours", "2"}});
    Finish(getScheduleList(store_, nullptr));
    // Found by name, so each class needs a name that no other has. The list has to contain it,
    // since the result is used without a check.
    return *std::ranges::find(store_.schedules, name, &Schedule::name);
  }

  template <class T>
  T& Show(const std::function<void(T&)>& set_up, bool is_dialog) {
    T& form = MakeChild<T>(page_);
    // A dialog gets its data before it is shown, a page only after it has had a second to slide
    // in. The set-up function has to fit that order.
    if (is_dialog) set_up(form);
    is_dialog ? page_.ShowDialog(form) : page_.SlideOutTo(form);
    stage_.Wait(1);
    if (!is_dialog) set_up(form);
    return form;
  }
  void Press(CustomUI& form, const std::string& button) {
    // Calls the handler directly, without the pointer, so the button needn't be in sight. It only
    // has to exist under this name.
    form.Require(button)->on_click();
    stage_.Wait(1);
  }
  void Press(OptionButton button) {
    // For the buttons that aren't looked up in the form: the screen hears of the click through an
    // event.
    stage_.manager().PostEvent(UIEventId::kOptionButtonClicked, static_cast<int64_t>(button));
    stage_.Wait(1);
  }
  void Pick(CustomUI& form, const std::string& button, const std::string& film = "") {
    const auto kind = film.empty() ? PickedFile::Kind::kPicture : PickedFile::Kind::kVideo;
    const std::string photo = folder_ / "photo.png";
    // Installed before the press, because the press is what asks for a file. Without a film the
    // answer is the photo as a picture. With film.mp4 it is that file as a video, with the photo
    // alongside.
    ImageFileDialog::Install(std::make_unique<PickingDialog>(
        std::vector<PickedFile>{{kind, film.empty() ? photo : film, photo}}));
    Press(form, button);
    const UI* const editor = stage_.manager().FindUI("EditPhotoUI");  // crops it
    // Not each choice leads to cropping. When the editor stays away there is nothing to confirm.
    if (!editor || !editor->IsVisible()) return;
    EXPECT_TRUE(WaitUntil([&] { return Sees("完成"); }));
    Do("click=完成");
    // The form only has the cropped picture once the editor has gone, so saving earlier could
    // leave it out.
    EXPECT_TRUE(WaitUntil([&] { return !editor->IsVisible(); }));
    stage_.Wait(1);
  }
  bool Sees(const std::string& what) {
    return FindInSight(stage_.manager().desktop(), what, Wish::kSee).has_value();
  }
  // What the user reads once it takes long. They agree to all that is asked before.
  std::string ReadOutcome() {
    std::string message;
    // Messages other than these two are passed over. If neither comes within the limit, the last
    // one read is returned, and Try treats it as no promise.
    WaitUntil([&] {
      message = ReadMessage();
      return message == GetText(Text::NotKnownYet) ||
             message.ends_with(GetText(Text::CheckNetworkAndRetry));
    });
    return message;
  }
  bool Has(const std::string& rows) {
    // Takes what follows FROM, with its condition. Exactly one row will do: none means that
    // nothing was saved, and two would mean that sending again has saved it twice.
    return server_.Query("SELECT count(*) FROM " + rows) == "1\n";
  }

  void Try(const Task& task, const std::string& lost, const std::string& word);

  // The order of these members matters. The line needs the server's port, the address needs the
  // line's, and the store needs the connection. They are destroyed the other way round.
  const TemporaryFolder folder_;
  const ServerProcess server_;
  const TestClient mei_ = TestClient::Register(server_, "mei@example.com");
  const TestClient kai_ = TestClient::Register(server_, "kai@example.com");
  FaultyLine line_{server_.call_port()};
  const std::string address_ = "http://127.0.0.1:" + std::to_string(line_.port());
  HTTPConnectionImp connection_{HTTPOptions()};
  TaskScheduler workers_;
  GameCenter store_{GameCenter::Host{.connection = connection_, .device_id = "device"}};
  LoadingUI& loading_ = stage_.manager().Create<LoadingUI>();
  TestPage& page_ = Open<TestPage>();
  std::vector<std::string> notices_;
  RefPtr<Channel> own_;
};

// One round: fill in the form, lose every answer to one call, save, and read what the user is
// told. NotKnownYet is a promise, so from then on the test doesn't save again and the program has
// to bring it about. Otherwise the user is asked to retry, and the same form is sent again. Either
// way the server must have the result in the end.
void LateAnswersTest::Try(const Task& task, const std::string& lost, const std::string& word) {
  CustomUI* const form = task.prepare(word);
  // Only after prepare, which may need the same call itself. The question, for one, is fetched
  // with getQuizList before its form opens.
  line_.LoseAll(lost);
  task.save();
  const std::string told = ReadOutcome();
  const bool is_promised = told == GetText(Text::NotKnownYet);
  stage_.Wait(1);
  EXPECT_FALSE(loading_.IsVisible()) << "the form can be used again";
  if (form) {
    Do("key=escape");
    stage_.Wait(1);
    // Escape shows what the form thinks of its input. After a promise it counts as sent, so nobody
    // asks about discarding it. Otherwise the question has to come, and No keeps the form open for
    // the next attempt.
    EXPECT_EQ(Sees(GetText(Text::AskDiscardInput)), !is_promised) << told;
    if (!is_promised) Do("click=NoButton");
  } else if (is_promised) {
    // Without a form to leave by Escape, the dialogs are put away by hand, so that the promised
    // result has to come without them.
    for (UI* const dialog : std::vector(page_.children())) dialog->SetVisible(false);
    page_.DropAnswers();
  }
  line_.LoseAll("");
  // Only notices from here on count, so the one looked for below can't be left over from an
  // earlier moment.
  notices_.clear();
  if (!is_promised) task.save();
  EXPECT_TRUE(WaitUntil([&] {
    // On a busy machine an answer may be late once more.
    const bool has_failed = ReadMessage().ends_with(GetText(Text::CheckNetworkAndRetry));
    // Saves again only where the user was told to. After a promise this would hide that the
    // program hasn't kept it.
    if (has_failed && !is_promised) task.save();
    return task.is_done(word);
  })) << told;
  const auto is_told = [this] {
    return std::ranges::count(notices_, GetText(Text::DoneAfterAll)) > 0;
  };
  // It isn't enough that the server has it: the user has to hear that it worked after all.
  if (is_promised) EXPECT_TRUE(WaitUntil(is_told));
  // What follows, like an offer to invite others.
  WaitUntil([&] { return ReadMessage().empty() && !loading_.IsVisible(); });
  page_.DropAnswers();
  // Walks over a copy, since closing a child may change the page's own list.
  for (UI* const child : std::vector(page_.children())) child->Close();
  // All rounds share this page, so it has to be ready for the next form.
  page_.SetActive(true);
  stage_.Wait(1);
}

TEST_F(LateAnswersTest, WhatIsSaidToBeDoneIsThereAndTheRestCanBeSentAgain) {
  // The stored address has to point to an uploaded file, so a text that was saved without its
  // picture doesn't count as done.
  const auto with_photo = [](const std::string& column) { return column + " LIKE '%/files/%'"; };
  const auto fill = [](CustomUI& form, const std::string& field, const std::string& text) {
    form.Require<KW_EditBase>(field)->SetText(text);
  };
  kai_.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "阿凱"}});
  Finish(setQuizBankList(store_, "小考", own_->id, 1, 2));
  const std::string bank = store_.quiz_banks.At(0)->id;
  SampleAudioRooms::Create();
  auto& browser = InstallSample<SampleBrowser>();

  // The tasks hold these by reference: prepare sets them, and save uses them afterwards. Each
  // round replaces what the one before has left, so save belongs to the latest prepare.
  CustomUI* form = nullptr;
  std::unique_ptr<ClassRunner> runner;
  const auto submit = [&] { Press(*form, "SubmitButton"); };
  const auto start = [&](const std::string& word, LiveType type) {
    runner = std::make_unique<ClassRunner>(page_);
    const RefPtr<Channel> school = Found(mei_, {{"name", word}});
    runner->SetClass(school, AddClass(*school, word));
    // With a film, starting only leads to the form where the address is entered, so it is part of
    // the preparation. With a talk room, starting is the saving itself and is left to the task.
    if (type == LiveType::kVideo) runner->Start(ScheduleStatus::kLive, type);
  };
  const auto has_begun = [&](const std::string& word) {
    return Has("schedule WHERE status = " + std::to_string(int(ScheduleStatus::kLive)) +
               " AND name = '" + word + "'");
  };
  // The calls that a task names are those whose answers get lost, one per round. Its save and
  // is_done are the same in each of its rounds.
  const std::vector<Task> tasks{
      {"a community",
       {"uploadFiles", "submitChannel"},
       [&](const std::string& word) {
         form = &Show<ChannelEditUI>([](auto& page) { page.SetChannel(nullptr); }, false);
         fill(*form, "NameEdit", word);
         fill(*form, "TextEdit", "喝茶聊天");
         Pick(*form, "PhotoButton");
         return form;
       },
       submit,
       [&](const std::string& word) {
         return Has("channel WHERE name = '" + word + "' AND " + with_photo("image"));
       }},
      {"a topic",
       {"uploadFiles", "sendTopic"},
       [&](const std::string& word) {
         form = &Show<EditTopicUI>([&](auto& dialog) { dialog.SetTopic(own_, nullptr, nullptr); },
                                   true);
         fill(*form, "TopicEdit", word);
         Pick(*form, "PicButton");
         return form;
       },
       submit,
       [&](const std::string& word) {
         return Has("topic WHERE text = '" + word + "' AND " + with_photo("image"));
       }},
      {"one's picture in a community",
       {"uploadFiles", "searchUsers", "setChannelPersonalInfo"},
       [&](const std::string& word) {
         // Clears it for all members, so that each round begins without the name and picture that
         // the one before has set.
         server_.Query("UPDATE member SET nickname = '', avatar = ''");
         const auto entry = MakeRef<Subscriber>();
         entry->uid = store_.GetUid();
         entry->channel_id = own_->id;
         form = &Show<EditAvatarUI>([&](auto& dialog) { dialog.SetChannel(entry); }, true);
         fill(*form, "NameEdit", word);
         Pick(*form, "PhotoButton");
         return form;
       },
       submit,
       [&](const std::string& word) {
         return Has("member WHERE nickname = '" + word + "' AND " + with_photo("avatar"));
       }},
      {"a question with a film",
       {"uploadFiles", "storage/upload", "getQuizList", "submitQuizOption"},
       [&](const std::string& word) {
         Quiz question;
         question.bank_id = bank;
         question.text = "茶從哪裡來？";
         question.answer = 1;
         for (const char* const text : {"樹", "海"}) {
           question.options.Add(MakeRef<QuizOption>());
           question.options.At(question.options.size() - 1)->text = text;
         }
         // Saved without a film first and fetched again, so that the form changes a question which
         // the server already knows.
         Finish(submitQuizOption(store_, question));
         Finish(getQuizList(store_, bank));
         const GCArray<Quiz>& questions = store_.quiz_lists.At(0)->questions;
         // The question from the round before has that round's word as its text by now, so only
         // the new one matches. The copy stays as it is when the list is fetched anew.
         const Quiz stored = **std::ranges::find(questions, question.text, &Quiz::text);
         form = &Show<EditQuizOptionUI>([&](auto& page) { page.SetQuiz(stored); }, false);
         fill(*form, "QuizEdit", word);
         Pick(*form, "PicButton", folder_.Write("film.mp4", "film"));
         return form;
       },
       submit,
       [&](const std::string& word) {
         return Has("quiz WHERE text = '" + word + "' AND " + with_photo("vedio"));
       }},
      {"a request to join",
       {"uploadFiles", "joinChannel"},
       [&](const std::string& word) {
         // Not public, so that joining takes a request with an answer and a picture.
         const auto club = Found(kai_, {{"name", word}, {"is_public", "0"}});
         form = &Show<JoinChannelUI>([&](auto& dialog) { dialog.SetChannel(club); }, true);
         fill(*form, "RichEdit", word);
         Pick(*form, "PicButton");
         return form;
       },
       [&] { Press(*form, "OKButton"); },
       [&](const std::string& word) {
         return Has("member WHERE join_answer = '" + word + "' AND " + with_photo("join_image"));
       }},
      {"the payee's data",
       {"uploadFiles", "getUserData", "getPayeeInfo", "setPayeeData"},
       [&](const std::string& word) {
         // The row from the round before would otherwise still be there, and the form is opened as
         // for somebody who has entered nothing yet.
         server_.Query("DELETE FROM payee WHERE uid = " + mei_.uid);
         form = &Show<PayeeFormUI>([](auto& page) { page.SetPayee(nullptr); }, false);
         for (const auto& [field, text] :
              std::initializer_list<std::pair<const char*, std::string>>{
                  {"Name", word},
                  {"Tax", "A123456789"},
                  {"Bank", "台灣銀行"},
                  {"Branch", "信義分行"},
                  {"Holder", "許庭瑜"},
                  {"Number", "0041234"},
                  {"Contact", "小婷"},
                  {"City", "台北市"},
                  {"District", "信義區"},
                  {"ZipCode", "110"},
                  {"Address", "市府路 1 號"},
                  {"Email", "ting@example.com"}}) {
           // Name becomes NameEdit, and so on.
           fill(*form, field + std::string("Edit"), text);
         }
         for (const char* photo : {"IdButton", "HealthyCardButton", "BankButton"}) {
           Pick(*form, photo);
         }
         return form;
       },
       [&] {
         Press(OptionButton::kAction);
         const UI* const contract = stage_.manager().FindUI("EULA_UI");
         // The contract needn't come up each time this is called, so it is only agreed to when it
         // is in sight.
         if (contract && contract->IsVisible()) Do("click=OkButton");
       },
       [&](const std::string& word) {
         return Has("payee WHERE recipient = '" + word + "' AND " + with_photo("accountImage"));
       }},
      {"the profile",
       {"getUserData", "modifyUserData"},
       [&](const std::string& word) {
         form = &Show<ProfileUI>([](auto& page) { page.ShowUser(); }, false);
         // The page opens to show the user. Only after this can the fields be filled in.
         Press(OptionButton::kEdit);
         fill(*form, "NameEdit", word);
         Pick(*form, "PhotoButton");
         return form;
       },
       [&] { Press(OptionButton::kAction); },
       [&](const std::string& word) {
         return Has("user WHERE name = '" + word + "' AND " + with_photo("photo"));
       }},
      {"an order",
       {"addSubscription"},
       [&](const std::string& word) {
         const auto club = Found(kai_, {{"name", word}, {"is_public", "1"}, {"price", "199"}});
         // The browser is shared by all rounds, and a page from an earlier one would count as
         // opened.
         browser.page.clear();
         form = &Show<PurchaseUI>([&](auto& dialog) { dialog.SetChannel(club); }, true);
         // Nothing typed could be lost here, so Try skips the question about discarding.
         return nullptr;
       },
       [&] { Press(*form, "BuyButton"); },
       [&](const std::string& word) {
         // The payment page has to have opened, and there has to be exactly one payment for this
         // community, so an order that is sent twice fails.
         return !browser.page.empty() &&
                Has("payment p JOIN subscription s ON s.id = p.subscription_id "
                    "JOIN channel c ON c.id = s.channel_id WHERE c.name = '" +
                    word + "'");
       }},
      {"a class with a film",
       {"setLiveStreamStatus", "setScheduleStatus"},
       [&](const std::string& word) {
         start(word, LiveType::kVideo);
         // The form can only be filled in once it has come into sight and nothing is loading any
         // more.
         EXPECT_TRUE(WaitUntil([&] { return Sees("ShareButton") && !loading_.IsVisible(); }));
         form = static_cast<CustomUI*>(stage_.manager().FindUI("LiveSelectUI"));
         fill(*form, "URLEdit", "https://example.com/live.m3u8");
         form->Require("AddressButton")->OnClick();
         return nullptr;
       },
       submit,
       has_begun},
      {"a class with a talk room",
       {"setScheduleAudioRoom", "setScheduleStatus"},
       [&](const std::string& word) {
         start(word, LiveType::kAudio);
         return nullptr;
       },
       [&] { runner->Start(ScheduleStatus::kLive, LiveType::kAudio); },
       has_begun},
  };
  int count = 0;
  for (const Task& task : tasks) {
    for (const std::string& lost : task.calls) {
      SCOPED_TRACE(std::string(task.name) + " without the answer to " + lost);
      // Counts on across the tasks: the community gets 茶1 and 茶2, the topic 茶3 and 茶4. No two
      // rounds can find each other's rows.
      Try(task, lost, "茶" + std::to_string(++count));
    }
  }
}

}  // namespace
}  // namespace quorli
