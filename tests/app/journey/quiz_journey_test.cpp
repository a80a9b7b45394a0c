/*
 * A quiz goes from its author to a member and back as a score. Plain server calls first found the
 * channel and its room; then the author's program writes four questions and posts them. The member
 * answers two, ends the program, and answers the rest in a new one. The steps "posted", "shared"
 * and "ranked" keep the two sides in order, so a step renamed on one side leaves the other
 * waiting.
 */
#include "app/core/screen/custom_ui.h"
#include "kit/graphics/image_file.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

struct Question {
  std::string text;
  std::string wrong;
  std::string right;
};

// The member answers these right, wrong, right, right. That makes 3 right and 1 wrong, and 3 of 4
// gives the 75 points in the ranking.
const Question kQuestions[] = {{"哪一種茶不發酵？", "紅茶", "綠茶"},
                               {"凍頂在哪個縣？", "宜蘭", "南投"},
                               {"東方美人靠哪種蟲？", "蜜蜂", "小綠葉蟬"},
                               {"抹茶是什麼樣子？", "茶磚", "粉末"}};

void EnterRoom(Visitor& user) {
  user.Click("聊天");
  user.Click("喝茶的人");
}

// A press that stops the scrolling thread isn't a tap.
void Choose(Visitor& user, const std::string& text) {
  user.See(text);
  user.WaitUntil([] {
    auto* const thread = static_cast<CustomUI*>(GetUIManager()->FindUI("ChatQuizUI"));
    return !thread->GetScrollCtrl().IsMoving();
  });
  user.Click(text);
}

// Starts and ends at the list of questions, so that it can be called again and again.
void WriteQuestion(Visitor& author, const Question& question, bool has_film) {
  author.Click("OptionButton10");
  author.WriteInto("QuizEdit", question.text);
  author.Click("新增選項");
  author.Press("up");  // to the first of the empty rows
  author.Type(question.wrong);
  author.Press("enter");
  author.Type(question.right);
  author.Click("AnsLabel");
  // The answers are numbered in the order of typing. The right one is typed second, hence the "2.
  // " here.
  author.Click("2. " + question.right);
  if (has_film) {
    author.Click("PicButton");
    // The film has to be in the form before the question is submitted.
    author.See("PlayPanel");
  }
  author.Click("SubmitButton");
  // The dot belongs to the number in the list. Without it, the text still standing in QuizEdit
  // would do.
  author.See(". " + question.text);
}

TEST_F(JourneyTest, AQuizIsWrittenAndAnsweredAcrossARestart) {
  const std::string kai = "kai@example.com";
  // Nothing is done in this run; it is there to create the account that signs in below.
  ASSERT_TRUE(StartAsNewcomer(kai, [](Visitor&) {}).EndsWell());
  TestClient owner(server_), member(server_);
  owner.SignIn(1, server_.Get("account"), server_.Get("password"));
  member.SignIn(1, kai, "secret123");
  const DocNode founded =
      owner.Call("submitChannel", {{"channel_sn", ""}, {"name", "喝茶的人"}, {"is_public", "1"}});
  const std::string channel = TextAt(founded, "channel/id");
  ASSERT_EQ(StateOf(member.Call("joinChannel", {{"channel_sn", channel}})), 1);
  // A message brings the room to the top of the list.
  const DocNode rooms = owner.Call("getChatSessionList", {{"channel_sn", channel}});
  owner.Call("sendChat",
             {{"session_sn", TextAt(rooms, "session_list/id")}, {"type", "0"}, {"text", "歡迎"}});

  const TemporaryFolder folder;
  // The film's content is just four letters, but its preview must be a real picture, which is
  // saved before the author starts.
  const PickedFile film{PickedFile::Kind::kVideo, folder.Write("tea.mp4", "film"),
                        folder / "tea.png"};
  SaveImageFile(film.second_path, PixelBuffer(320, 180, 3));

  Companion author = StartAsReady([&](Visitor& mei) {
    EnterRoom(mei);
    mei.Click("PlusButton");
    mei.Click("發測驗");
    mei.Click("OptionButton4");
    mei.Do("wait=1");  // another button stands there now
    mei.Click("OptionButton10");
    // These marks have a meaning in XML. The name must come out unchanged in the thread, the
    // ranking and the list of quizzes.
    mei.WriteInto("QuizEdit", "茶 & \"水\" <小考>");
    mei.Click("AnsLabel");
    mei.Click("適中");
    mei.Click("SubmitButton");
    mei.See("還沒有題目");
    mei.RunBetweenFrames(
        [&] { ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{film})); });
    // Taken by reference, as the address tells which question is the first and gets the film. A
    // copy would never match.
    for (const Question& question : kQuestions)
      WriteQuestion(mei, question, &question == kQuestions);
    mei.Click("OptionButton1");
    mei.See("管理題庫");
    mei.Click("OptionButton1");
    mei.Click("適中・4 題");
    mei.Click("YesButton");
    mei.See("開始作答");
    Announce("posted");

    WaitFor(mei, "shared");
    mei.See("答對 3 題，答錯 1 題");
    mei.Click("OptionButton3");
    mei.Click("PageButton19");
    mei.Click("看排行");
    mei.Click("<小考>");
    mei.See("kai");
    mei.See("75 分");
    Announce("ranked");
  });

  // The temporary is asked for its result at once, so this program is over before the next one
  // starts on the same account.
  EXPECT_TRUE(StartOn(kai, [&](Visitor& user) {
                WaitFor(user, "posted");
                EnterRoom(user);
                user.Click("開始作答");
                Choose(user, kQuestions[0].right);
                user.See("茶 & \"水\" <小考>");
                Choose(user, kQuestions[1].wrong);
                user.See("差一點");
              }).EndsWell());

  // Goes on at the third question. The score can be right only if the first two answers outlived
  // the restart.
  EXPECT_TRUE(StartOn(kai, [&](Visitor& user) {
                EnterRoom(user);
                user.Click("OptionButton3");
                user.Click("PageButton19");
                user.Click("<小考>");
                user.Click("YesButton");
                Choose(user, kQuestions[2].right);
                Choose(user, kQuestions[3].right);
                WaitForChatServer(user);
                Choose(user, "分享成績");
                user.See("聊天室」嗎");
                user.Click("YesButton");
                user.See("我答完了");
                Announce("shared");
                WaitFor(user, "ranked");
              }).EndsWell());
  EXPECT_TRUE(author.EndsWell());

  // Asks the server as the member, who must get the picture and the film of the author's first
  // question. The field names, "vedio" too, are the server's.
  const DocNode banks = member.Call("getPostQuizBankList", {{"type_id", channel}});
  const DocNode bank = member.Call("getQuizList", {{"bank_id", TextAt(banks, "quizbank_list/id")}});
  EXPECT_THAT(TextAt(bank, "list/quizlist/image"), testing::StartsWith("http://"));
  EXPECT_THAT(TextAt(bank, "list/quizlist/vedio"), testing::EndsWith(".mp4"));
}

}  // namespace
}  // namespace quorli
