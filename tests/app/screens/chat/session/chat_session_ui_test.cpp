/*
 * Drives the chat screen as a user and a server would, then checks the requests it makes, the
 * records it changes and what it shows. Steps given to Do, and text handed over by Write, go in at
 * one end. Requests wait until the test settles them with Answer, AnswerSent or Fail, so the order
 * of these calls decides what the outbox may do next. Changes made directly in room_, channel_ or
 * store_ reach the screen only with an event or Relay, and often need stage_.Wait before they can
 * be seen. The room begins with messages up to number 40, which is why new ones start at 41.
 */
#include "app/screens/chat/session/chat_session_ui.h"

#include <filesystem>
#include <fstream>

#include "app/backend/records/schedule.h"
#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/overlays/notice_ui.h"
#include "app/core/screen/find_screen.h"
#include "app/core/send_again.h"
#include "app/screens/chat/compose/chat_input_ui.h"
#include "app/screens/quizzes/thread/chat_quiz_ui.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "platform/audio_recorder.h"
#include "platform/user_folders.h"
#include "tests/app/screens/chat/session/session_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/support/memory_clipboard.h"
#include "tests/support/paths.h"
#include "tests/support/sight.h"
#include "tests/support/test_window.h"
#include "texts/channels.h"
#include "texts/chat.h"
#include "texts/common.h"
#include "texts/profile.h"
#include "texts/quizzes.h"
#include "texts/votes.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

// Has recorded as much as the test says.
TEST_F(ChatSessionTest, SendsMessagesInTheirOrder) {
  // Blanks at both ends go and the sign < is escaped, so what is sent is 一&lt;二.
  Write(" 一<二 ");
  Write("二");
  EXPECT_THAT(GetOutgoing(), SizeIs(2));
  // Two messages are outgoing but only one request is waiting. The second goes out when the first
  // has been answered, which keeps the order on the server the same as here.
  EXPECT_EQ(CountWaiting("sendChat"), 1);
  EXPECT_EQ(GetSentText(), "一&lt;二");
  AnswerSent(41, "一&lt;二");
  EXPECT_EQ(GetSentText(), "二");
  AnswerSent(42, "二");
  EXPECT_THAT(GetOutgoing(), IsEmpty());
  // The 40 messages the room began with, and the two just sent.
  EXPECT_THAT(room_->chat_list, SizeIs(42));
  // Nothing is left once the blanks are gone, so no request may be made.
  Write("  ");
  EXPECT_EQ(CountWaiting("sendChat"), 0);
}

// The words behind the comma in the link come from whoever wrote the message. The title must come
// from the quiz list, and until that has arrived a neutral one stands there.
TEST_F(ChatSessionTest, AQuizHasItsOwnNameWhateverTheLinkClaims) {
  AddChat(41, "<a href=\"quiz:b1,Official &amp; safe\">answer</a>");
  Relay();
  Do("click=" + GetMiddleOf(41));
  stage_.Wait(1);
  const auto& quiz = static_cast<ChatQuizUI&>(*chat_.FindChild("ChatQuizUI"));
  EXPECT_EQ(quiz.GetTitle(), GetText(Text::UntitledQuiz));
  // The link names b1, and the entry with this id is called Four.
  Answer("getQuizList", R"("list":[{"id":"b1","name":"Four",)"
                        R"("quizlist":[{"id":"q1","bank_id":"b1","text":"fruit?"}]}])");
  EXPECT_EQ(quiz.GetTitle(), "Four");
}

TEST_F(ChatSessionTest, KeepsWhatCouldNotBeSent) {
  Write("一");
  Answer("sendChat", R"("state":10)");
  // A refused message stays in the outgoing list, marked as failed, so that it can be sent again.
  ASSERT_THAT(GetOutgoing(), SizeIs(1));
  EXPECT_TRUE(GetOutgoing()[0]->HasFailed());
  EXPECT_EQ(store_.subscriptions.countdown, 0) << "one may have ended";
  Do("click=" + GetText(Text::NotSent));
  Do("click=再傳一次");
  // One answer empties the list: the second try sends the same message and does not add a copy.
  AnswerSent(41, "一");
  EXPECT_THAT(GetOutgoing(), IsEmpty());
}

// It may stand below what others have said meanwhile.
TEST_F(ChatSessionTest, SaysThatAPictureCouldNotBeSent) {
  const NoticeUI& notice = Open<NoticeUI>();
  const auto get_notice = [&] {
    stage_.Wait(0.1f);
    return notice.Require<KW_Label>("TextLabel")->caption();
  };
  const std::string file = GetWritablePath() + "/picked.png";
  std::ofstream(file) << "a picture";
  chat_.ShareDraft(MakeDraft({{.path = file, .second_path = file}}));
  server_.Fail("uploadFiles");
  EXPECT_EQ(get_notice(), "沒有送出，看一下網路再試。");
  // The path is taken from the message itself, so the test holds whether the message kept the
  // picked path or has a file of its own. With the file gone, a second try must give a different
  // reason than the network.
  std::filesystem::remove(GetOutgoing()[0]->picture_file);
  SendAgain(*GetOutgoing()[0]);
  EXPECT_EQ(get_notice(), GetText(Text::FileIsGone));
}

// A picture takes two requests: the upload, whose answer brings the address, and then the message
// that carries this address.
TEST_F(ChatSessionTest, SendsThePictureFirst) {
  const std::string file = AssetArchiveFile();  // any file will do
  chat_.ShareDraft(MakeDraft({{PickedFile::Kind::kPicture, file, file}}));
  EXPECT_EQ(CountWaiting("sendChat"), 0);
  Answer("uploadFiles", R"("image_url":"https://a.example/1.png")");
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("image_url"), "https://a.example/1.png");

  chat_.ShareDraft(MakeDraft({{PickedFile::Kind::kPicture, file, file}}));
  // This takes the first picture off the list, so GetOutgoing()[0] below is the second one.
  Answer("sendChat", R"("chat_info":{"id":"1041","seq":41})");
  Answer("uploadFiles", R"("state":10)");
  EXPECT_TRUE(GetOutgoing()[0]->HasFailed());
  store_.outbox().Retry(*GetOutgoing()[0]);
  // The failed upload brought no address, so the second try has to begin with the upload again.
  EXPECT_EQ(CountWaiting("uploadFiles"), 1);
}

TEST_F(ChatSessionTest, SendsOnlyFilesThatWerePickedHere) {
  const std::vector<PickedFile> files{
      {PickedFile::Kind::kPicture, AssetArchiveFile(), AssetArchiveFile()}};
  ImageFileDialog::Install(std::make_unique<PickingDialog>(files));
  // The event carries good files, but this screen has not opened the dialog. It must ignore them,
  // or a picture chosen for another screen would be sent to this room.
  PostServiceEvent(UIEventId::kFilesPicked, 0, files);
  Do("wait=0.1");
  EXPECT_THAT(GetOutgoing(), IsEmpty()) << "another screen had asked for them";
  Do("click=PicButton");
  Do("wait=0.1");
  EXPECT_THAT(GetOutgoing(), SizeIs(1));
  RemoveServices();
}

// They are one message to those who read it.
TEST_F(ChatSessionTest, SendsSeveralPicturesTogether) {
  const PickedFile file{PickedFile::Kind::kPicture, AssetArchiveFile(), AssetArchiveFile()};
  // Looks up the waiting request anew at each call, since every picture has a sendChat of its own.
  // The result is null when the parameter is missing, as it is for the first picture.
  const auto get_root = [&] { return server_.Find("sendChat")->GetParam("root_sn"); };
  chat_.ShareDraft(MakeDraft({file, file, file}));
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(CountWaiting("sendChat"), 0) << "others could write between the pictures";
    EXPECT_EQ(CountWaiting("uploadFiles"), 1) << "they go one after the other";
    // The second of the three uploads is refused, and the third is still uploaded after it. A
    // failure holds back the messages, not the remaining uploads.
    Answer("uploadFiles", i == 1 ? R"("state":413)" : R"("image_url":"https://a.example/1.png")");
  }
  EXPECT_FALSE(get_root());
  EXPECT_TRUE(store_.outbox().IsSending()) << "nobody has them yet";
  // The other pictures need the id that the server gives to the first one, so a refusal here must
  // stop them too.
  Answer("sendChat", R"("state":10)");
  EXPECT_EQ(CountWaiting("sendChat"), 0) << "not without the first";
  EXPECT_FALSE(store_.outbox().IsSending()) << "nothing goes on by itself";
  store_.outbox().Retry(*GetOutgoing()[0]);
  // One upload is enough for the second try: only the refused picture goes up again, and the
  // others keep the addresses they have.
  Answer("uploadFiles", R"("image_url":"https://a.example/2.png")");
  AnswerSent(41, "");
  for (const int number : {42, 43}) {
    // Both later pictures name the first message, number 41, as their root. That is what binds
    // them together.
    EXPECT_EQ(*get_root(), GetId(41));
    AnswerSent(number, "");
  }
  EXPECT_THAT(GetOutgoing(), IsEmpty());
}

// They stand below what is said meanwhile, and fill the view.
TEST_F(ChatSessionTest, WhatIsSaidStaysInViewAbovePhotosOnTheirWay) {
  const std::string photo = SourceFile("docs/chat.png");
  for (int i = 0; i < 3; ++i) chat_.ShareDraft(MakeDraft({{.path = photo, .second_path = photo}}));
  const auto get_top = [&](int number) {
    return chat_.list().GetPlace(*chat_.list().Find(GetId(number))).top;
  };
  const Rect view = chat_.Require("ItemPanel")->bounds();
  const auto expect_in_view = [&](int number) {
    stage_.Wait(1);
    // The top of the message must lie in the upper half of the list. In a view from 100 to 900 it
    // may be anywhere from 100 to 499.
    EXPECT_GE(get_top(number), view.top) << number;
    EXPECT_LT(get_top(number), view.bottom - view.height() / 2) << number;
  };
  Write("一");
  LetTimePass(10);
  // The text is sent and answered while the uploads still wait, so a photo on its way does not
  // hold up what is written after it.
  AnswerSent(41, "一");
  expect_in_view(41);
  for (const int number : {42, 43, 44}) {
    AddChat(number);
    Relay();
    expect_in_view(number);
  }
  const int top = get_top(44);
  Answer("uploadFiles", R"("image_url":"https://a.example/1.png")");
  // The answer gives the photo number 45, right behind 44, where it has been standing as an
  // outgoing one. Message 44 must keep its place to the pixel.
  Answer("sendChat", R"("chat_info":{"id":"1045","seq":45,"type":2,"image":"1.png",
      "sender":{"uid":"1000000001"}})");
  stage_.Wait(1);
  EXPECT_EQ(get_top(44), top) << "nothing moves when a photo arrives";
}

// After a tunnel they go out one by one.
TEST_F(ChatSessionTest, WhoeverHasWrittenALotStaysAtItsEnd) {
  // None of the twenty is answered yet. Each answer below turns one outgoing message into a sent
  // one, and the list has to be at its end after that change too.
  for (int i = 0; i < 20; ++i) Write("一");
  stage_.Wait(1);
  const KW_Scrollbar& bar = *chat_.GetScrollCtrl().bar();
  for (const int number : {41, 42}) {
    AnswerSent(number, "一");
    stage_.Wait(1);
    EXPECT_EQ(bar.value(), bar.max()) << number;
  }
}

TEST_F(ChatSessionTest, APastedPictureGoesThroughTheEditor) {
  const std::string pasted = "img/wallpapers/wallpaper_sea.png";
  auto clipboard = std::make_unique<MemoryClipboard>();
  clipboard->picture_file = pasted;
  SetClipboard(std::move(clipboard));
  // The first round closes the editor and the second confirms with Enter. In both, nothing may be
  // outgoing before the answer, and after both there is just one message.
  for (const char* answer : {"click=CloseButton", "key=enter"}) {
    chat_.manager().SendEvent({.id = UIEventId::kPicturePasted});
    stage_.Wait(0.5f);
    EXPECT_THAT(GetOutgoing(), IsEmpty());
    Do(answer);
    stage_.Wait(0.5f);
  }
  ASSERT_THAT(GetOutgoing(), SizeIs(1));
  // The message must hold a file other than the pasted one, or the original would be sent in place
  // of the edited picture.
  EXPECT_NE(GetOutgoing()[0]->picture_file, pasted) << "what is painted over stays so";
  SetClipboard(nullptr);
}

TEST_F(ChatSessionTest, SendsAFilmWithItsPreview) {
  const PickedFile film{PickedFile::Kind::kVideo, AssetArchiveFile(),
                        SourceFile("tests/kit/graphics/data/disposal.gif")};
  chat_.ShareDraft(MakeDraft({film}));
  EXPECT_EQ(*server_.Find("uploadFiles")->GetParam("gcp_filename"), "file.zip");
  // The first answer brings the address of the preview and tells where the film has to go. The
  // film follows in a request of its own, and sendChat waits for that one as well.
  Answer("uploadFiles", R"("image_url":"https://a.example/1.jpg","gcp_data":{"token":"t",
      "api":"https://a.example/storage.do","target_url":"https://a.example/1.mp4"})");
  EXPECT_TRUE(GetOutgoing()[0]->IsUploading());
  EXPECT_EQ(GetOutgoing()[0]->GetUploadProgress(), 0) << "the film itself is still to go";
  Answer("storage", R"("id":"1")");
  ASSERT_TRUE(server_.Find("sendChat"));
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("type"), "4");
  // This address is the target_url from the first answer. The answer of the storage does not
  // contain it.
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("content_url"), "https://a.example/1.mp4");
}

TEST_F(ChatSessionTest, TheListEndsWhereTheInputBarBegins) {
  auto& input = static_cast<ChatInputUI&>(*chat_.FindChild("ChatInputUI"));
  // Each call also checks that the list and the bar meet exactly, so every expectation below tests
  // for a gap or an overlap as well as for the height.
  const auto get_end = [&] {
    stage_.Wait(0.1f);
    EXPECT_EQ(chat_.Require("ItemPanel")->bottom(), input.Require("TopLine")->top());
    return chat_.Require("ItemPanel")->bottom();
  };
  const int end = get_end();
  const int row = input.Require("PostPanel")->height();

  Do("click=ChatPanel");
  // The number is the height of the keyboard. A list that ended at 800 now has to end at 500.
  chat_.manager().PostEvent(UIEventId::kKeyboardShown, 300);
  EXPECT_EQ(get_end(), end - 300);
  chat_.manager().PostEvent(UIEventId::kKeyboardHidden);
  EXPECT_EQ(get_end(), end);

  input.ShowPostPanel(true);
  EXPECT_EQ(get_end(), end - row);
  input.ShowEnterPanel(false);
  EXPECT_EQ(get_end(), end);
  // The entry panel is hidden at this point, so typed text must not slip into the draft unseen.
  // While the panel is shown, text is taken even without a focus, as TakesWhatIsTypedWithoutAFocus
  // checks.
  stage_.input().Text("早安");
  Do("click=PlusCheckBox");
  Do("see=" + GetText(Text::SendFile));
  EXPECT_EQ(input.GetDraft().text, "");
  input.ShowPostPanel(false);
  input.ShowEnterPanel(true);
  EXPECT_EQ(get_end(), end);
}

TEST_F(ChatSessionTest, ALongPasteLeavesTheInputBarAtTheBottom) {
  const KW_Control& bar = *chat_.FindChild("ChatInputUI")->project().Find("BgPanel");
  Do("click=ChatPanel");
  const int bottom = bar.bottom();
  // Forty breaks make 41 lines, far more than the bar can grow by without a limit. The lower edge
  // must stay where it was.
  GetEdit().InsertText(std::string(40, '\n') + "end");
  // SoftKeyboard posts this after every edit.
  stage_.manager().PostEvent(UIEventId::kKeyboardShown);
  stage_.Wait(0.1f);
  EXPECT_EQ(bar.bottom(), bottom);
}

TEST_F(ChatSessionTest, SaysInPlaceOfTheInputBarWhyTheUserMayNotWrite) {
  const auto get_reason = [&] {
    chat_.manager().PostEvent(UIEventId::kChannelListChanged, 1, true);
    stage_.Wait(0.1f);
    const auto& note = *chat_.project().Find<KW_Label>("MutedLabel");
    // Exactly one of the two may be visible: the note or the input bar.
    EXPECT_NE(note.visible(), IsShown("ChatInputUI"));
    return note.visible() ? note.caption() : "";
  };
  EXPECT_EQ(get_reason(), "");
  // The flags pile up and none is taken back, so each step shows which reason wins. The user's own
  // silence goes before that of the room, is_proxy lifts both, a lost membership counts in spite
  // of is_proxy, and a channel that is gone goes before everything.
  room_->is_muted = true;
  EXPECT_EQ(get_reason(), GetText(Text::OnlyManagersWrite));
  channel_->is_muted = true;
  EXPECT_EQ(get_reason(), GetText(Text::UserIsMuted));
  channel_->is_proxy = true;
  EXPECT_EQ(get_reason(), "");
  room_->is_deserted = true;
  EXPECT_EQ(get_reason(), GetText(Text::NoLongerMember));
  store_.channels.RemoveById("7");
  EXPECT_EQ(get_reason(), GetText(Text::UserWasRemoved));
}

TEST_F(ChatSessionTest, SilencesTheRoomOrNotAsItSaysWhateverOtherManagersDo) {
  channel_->is_proxy = true;
  for (const bool is_muted : {false, true}) {
    room_->is_muted = is_muted;
    chat_.SendEvent(UIEventId::kOptionButtonClicked, static_cast<int>(OptionButton::kChatMenu));
    stage_.Wait(1);
    // Another manager changes the room while the menu is open. A click on the words for unmuting
    // must still send 0, although the room is not muted any more. Turning round the current state
    // would do the opposite of what the user read.
    room_->is_muted = !is_muted;
    Do("click=" + GetText(is_muted ? Text::UnmuteRoom : Text::MuteRoom));
    EXPECT_EQ(*server_.Find("setChatSessionMuted")->GetParam("muted"), is_muted ? "0" : "1");
    Answer("setChatSessionMuted");
    ReadMessage();
  }
}

using ChatSessionLookTest = ChatSessionTest;

// The suite has a name of its own but uses the same fixture. It compares pixels, since the mark is
// only painted and no control can be asked for it.
TEST_F(ChatSessionLookTest, AQuoteOfTheOwnerHasTheOwnersMark) {
  const auto quoted = MakeRef<Chat>("7");
  quoted->sender = store_.GetUserLite("2", "7");
  quoted->sender->name = "小雪";
  AddChat(41);
  AddChat(42)->reply_chat = quoted;  // the user's own, which has no mark itself
  const auto read_quote = [&] {
    Relay();
    const MessageItem& item = *chat_.list().Find(GetId(42));
    // The shape counts from the top of its message, so it has to be moved to where the message
    // stands in the window.
    const Rect quote = item.shape.quote.MovedBy(0, chat_.list().GetPlace(item).top);
    const PixelBuffer window = stage_.ReadPixels();
    std::vector<uint8_t> pixels;
    for (int y = quote.top; y < quote.bottom; ++y) {
      // With a height of 900, the line at y = 0 is row 899.
      const uint8_t* const row = window.Row(window.height - 1 - y);  // they begin below
      pixels.insert(pixels.end(), row + quote.left * window.channels,
                    row + quote.right * window.channels);
    }
    return pixels;
  };
  const std::vector<uint8_t> with_mark = read_quote();
  // Two readings without a change must be equal. Otherwise the difference found below could come
  // from something else than the mark.
  EXPECT_EQ(read_quote(), with_mark);
  channel_->creator = "5";
  EXPECT_NE(read_quote(), with_mark);
}

TEST_F(ChatSessionTest, AQuoteTellsThatItsMessageWasRemoved) {
  // Returns the quoted message, so that each caller can set the field that ties it to message 40.
  const auto quote = [this](int answer, const std::string& text) {
    const auto quoted = MakeRef<Chat>("7");
    quoted->text = text;
    return AddChat(answer)->reply_chat = quoted;
  };
  quote(41, "祕密")->id = GetId(40);
  // This quote is not of message 40 but of one that belongs to it. Removing the root must take its
  // text away as well.
  quote(42, "第二張")->root_id = GetId(40);
  Relay();
  Do("see=祕密");
  Do("see=第二張");
  room_->RemoveChat(GetId(40));
  // The room has changed already, and the event makes the screen look at it again. kChatRemoved
  // stands where other tests pass the number of new messages.
  chat_.manager().PostEvent(UIEventId::kChatListChanged, kChatRemoved, room_);
  Do("see=" + GetText(Text::DeletedMessage));
  for (const char* gone : {"祕密", "第二張"}) {
    EXPECT_FALSE(FindInSight(stage_.manager().desktop(), gone, Wish::kSee)) << gone;
  }
  // Removed without a text to put in its place, the message leaves the list altogether. The next
  // test shows the other case.
  EXPECT_FALSE(chat_.list().Find(GetId(40)));
}

TEST_F(ChatSessionTest, WhatWasAnsweredSaysInItsPlaceThatItIsGone) {
  AddChat(41, "要喝茶嗎？")->reply_chat = MakeRef<Chat>("7");
  AddChat(42, "好");
  Relay();
  DocNode removal("chat");
  removal.WriteField("text", GetText(Text::DeletedMessage));
  // The second argument holds what shall stand in the place of the message, so the entry stays in
  // the list with a new text.
  room_->RemoveChat(GetId(41), removal);
  chat_.manager().PostEvent(UIEventId::kChatListChanged, kChatRemoved, room_);
  Do("see=" + GetText(Text::DeletedMessage));
  ASSERT_TRUE(chat_.list().Find(GetId(41)));
  // The entry stays but its own quote goes, or a part of the removed message would still be there
  // to read.
  EXPECT_FALSE(chat_.list().Find(GetId(41))->quote);
  Do("menu=" + GetMiddleOf(41));
  EXPECT_FALSE(IsShown("ClipboardMenuUI"));
  // Message 42 is the counterpart: it shows that the step does open a menu, so its absence on 41
  // means something.
  Do("menu=" + GetMiddleOf(42));
  EXPECT_TRUE(IsShown("ClipboardMenuUI"));
}

TEST_F(ChatSessionTest, TheWayDownDoesNotFlashWhenAMessageArrives) {
  AddChat(41);
  chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
  int frames_on_the_way = 0;
  for (int frame = 0; frame < 20; ++frame) {
    stage_.Wait(0.016f);
    // Counts the frames in which the list has not arrived yet. Without any of them the button
    // would have had no reason to flash, and the check in the loop would prove nothing.
    frames_on_the_way += !chat_.list().IsAtEnd();
    EXPECT_FALSE(chat_.Require("DownPanel")->visible());
  }
  EXPECT_GT(frames_on_the_way, 0);
}

TEST_F(ChatSessionTest, TakesWhatIsTypedWithoutAFocus) {
  stage_.input().Text("早安");
  stage_.Wait(0.1f);
  EXPECT_EQ(chat_.FindChild("ChatInputUI")->project().Find<KW_RichEdit>("ChatEdit")->text(),
            "早安");
}

TEST_F(ChatSessionTest, SendsAStickerWithTheSecondTap) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  Do("click=EmojiButton");
  // The point lies on a sticker. The first tap only chooses it, and the second one sends it.
  Do("click=100,700");
  EXPECT_EQ(CountWaiting("sendChat"), 0);
  Do("click=100,700");
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("type"), "1");
  EXPECT_FALSE(store_.recent_emojis.empty());
  // Anything else closes them.
  for (const char* other : {"ChatPanel", "300,300"}) {
    Do("click=EmojiButton");
    Do("click=" + std::string(other));
    Do("click=100,700");
    Do("click=100,700");
    // The one message is the sticker from above, still unanswered. With the stickers closed, the
    // same two taps reach something else and add nothing.
    EXPECT_THAT(GetOutgoing(), SizeIs(1));
  }
  Do("click=EmojiButton");
  Do("key=escape");
  // Escape must close only the stickers and not leave the room as well.
  ASSERT_FALSE(chat_.IsSliding());
  EXPECT_EQ(stage_.manager().desktop().ControlAt(100, 700)->project(), &chat_.project());
}

TEST_F(ChatSessionTest, SendsTheChosenStickerWithTheText) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  for (const char* text : {"", "早安"}) {
    // Nothing is answered in this test, so the messages add up: one after the first round, three
    // after the second.
    const size_t sent = GetOutgoing().size();
    if (*text) Do("click=ChatPanel");
    Do("type=" + std::string(text));
    Do("click=EmojiButton");
    Do("click=100,700");
    Do("click=SendButton");
    // Text and sticker go as two messages, with the sticker last. Without text there is only the
    // sticker.
    EXPECT_THAT(GetOutgoing(), SizeIs(sent + (*text ? 2 : 1)));
    EXPECT_EQ(GetOutgoing().back()->record->type, ContentType::kSticker);
    EXPECT_TRUE(GetEdit().text().empty());
  }
}

TEST_F(ChatSessionTest, EnterSendsTheChosenStickerAndTheWordsThatAreAddedToIt) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  // Each case has the steps between choosing the sticker and Enter, and the number of messages
  // they lead to. In the last one the open @ must not keep Enter from sending. The running total
  // is 1, 3, 5 and 7.
  const std::pair<std::vector<const char*>, size_t> cases[] = {
      {{}, 1}, {{"type=早安"}, 2}, {{"click=ChatPanel", "type=早安"}, 2}, {{"type=早安@"}, 2}};
  size_t sent = 0;
  for (const auto& [steps, messages] : cases) {
    Do("click=EmojiButton");
    Do("click=100,700");
    for (const char* step : steps) Do(step);
    Do("key=enter");
    sent += messages;
    EXPECT_THAT(GetOutgoing(), SizeIs(sent));
    EXPECT_EQ(GetOutgoing().back()->record->type, ContentType::kSticker);
  }
}

TEST_F(ChatSessionTest, TheKeysSendASticker) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  Do("click=EmojiButton");
  const KW_Control& stickers = *chat_.FindChild("ChatInputUI")->project().Find("EmojiListPanel");
  // The limit ends the loop if the focus never gets there. The test then fails below and does not
  // hang.
  for (int i = 0; i < 30 && !stickers.focused(); ++i) Do("key=tab");
  // Enter works like a tap: the first one chooses and the second one sends.
  for (const char* key : {"right", "right", "enter", "enter"}) Do("key=" + std::string(key));
  ASSERT_TRUE(server_.Find("sendChat"));
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("type"), "1");
}

TEST_F(ChatSessionTest, SendsVoices) {
  SampleRecorder& recorder = InstallSample<SampleRecorder>();
  recorder.file = AssetArchiveFile();
  const KW_EditBase* const left = &GetEdit();
  // The two lengths lie on both sides of the limit: 500 is still too short to be sent, 501 is
  // enough.
  for (const int length : {500, 501}) {
    recorder.length = length;
    Do("click=ChatPanel");  // from which the button takes the focus
    Do("click=MicButton");
    // The field tells only now that it has lost the focus. The recording panel must stay open all
    // the same, since RecordButton is clicked next.
    stage_.manager().PostEvent(UIEventId::kEditFocusChanged, 0, left);
    stage_.Wait(0.1f);
    Do("click=RecordButton");
    Do("click=RecordButton");
    EXPECT_TRUE(recorder.IsRecording()) << "a double click sends nothing";
    stage_.Wait(1);
    Do("click=RecordButton");
    EXPECT_FALSE(recorder.IsRecording());
    EXPECT_THAT(GetOutgoing(), SizeIs(length > 500 ? 1 : 0));
  }
  // The second click on MicButton leaves the panel during a recording. That ends the recording and
  // sends it, so there are two messages now.
  for (const char* button : {"MicButton", "RecordButton", "MicButton"}) {
    Do("click=" + std::string(button));
    stage_.Wait(1);
  }
  EXPECT_FALSE(recorder.IsRecording());
  EXPECT_THAT(GetOutgoing(), SizeIs(2));

  Do("click=MicButton");
  Do("click=RecordButton");
  stage_.Wait(1);
  Do("type=x");
  EXPECT_TRUE(GetEdit().text().empty());
  // A running recording counts as unsaved work, which is why leaving the room asks first.
  EXPECT_TRUE(FindUnsavedForm(stage_.manager()));
  for (const char* answer : {"NoButton", "YesButton"}) {
    Do("key=escape");
    EXPECT_TRUE(recorder.IsRecording());
    stage_.Wait(1);
    // NoButton goes on with the recording and keeps the room open. YesButton leaves and drops the
    // recording, so the number of messages stays at two.
    Do("click=" + std::string(answer));
    stage_.Wait(1);
    EXPECT_EQ(chat_.IsVisible(), *answer == 'N');
  }
  EXPECT_FALSE(recorder.IsRecording());
  EXPECT_THAT(GetOutgoing(), SizeIs(2));
  RemoveServices();
}

TEST_F(ChatSessionTest, NothingTakesThePlaceOfARecordingUnasked) {
  SampleRecorder& recorder = InstallSample<SampleRecorder>();
  recorder.file = AssetArchiveFile();
  recorder.length = 2000;
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  Do("click=MicButton");
  Do("click=RecordButton");
  stage_.Wait(1);
  Do("click=EmojiButton");
  for (const int sent : {0, 1}) {  // the first tap shows it large
    Do("click=100,700");
    EXPECT_THAT(GetOutgoing(), SizeIs(sent));
    EXPECT_TRUE(recorder.IsRecording());
  }
  // The mention goes into the field while the recording runs. Ending the recording sends the voice
  // alone, and the text needs a click of its own.
  static_cast<ChatInputUI*>(chat_.FindChild("ChatInputUI"))->InsertMention({"1", "小芸"});
  Do("click=RecordButton");
  EXPECT_THAT(GetOutgoing(), SizeIs(2));
  Do("click=SendButton");
  EXPECT_THAT(GetOutgoing(), SizeIs(3)) << "the mention has waited";

  stage_.Wait(3);
  Do("click=SendButton");  // nobody who clicks twice, slowly, wants to record
  Do("hover=ChatPanel");
  stage_.Wait(1);
  Do("click=MicButton");
  Do("click=RecordButton");
  stage_.Wait(1);
  for (const char* answer : {"NoButton", "YesButton"}) {
    // Starting a vote leads away from the room, so it has to ask just as Escape does. After a No
    // everything must still work, as the second round goes the same way again.
    Do("click=PlusButton");
    stage_.Wait(0.5f);
    Do("click=" + GetText(Text::StartVote));
    EXPECT_TRUE(recorder.IsRecording());
    stage_.Wait(1);
    Do("click=" + std::string(answer));
    stage_.Wait(1);
    EXPECT_EQ(recorder.IsRecording(), *answer == 'N');
    EXPECT_EQ(chat_.IsVisible(), *answer == 'N');
  }
  RemoveServices();
}

TEST_F(ChatSessionTest, AsksForThePreviewOfALink) {
  Write("看 https://a.example/1");
  AnswerSent(41, "");
  // Only the address is taken from the text, without the word before it.
  EXPECT_EQ(*server_.Find("sendOpenGraphChat")->GetParam("url"), "https://a.example/1");
}

TEST_F(ChatSessionTest, AnswersAMessage) {
  AddChat(41, std::string(60, 'w'));
  Relay();
  Do("menu=" + GetMiddleOf(41));
  Do("click=OptionButton7");
  Do("type=好");
  // Goes to another room and back before sending. The answered message belongs to the draft, and
  // must come back with the text.
  chat_.SetChatSession(MakeRef<ChatSession>());
  chat_.SetChatSession(room_);
  Do("click=ChatPanel");
  Do("key=enter");
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("reply_chat_sn"), GetId(41));
  // Whoever wrote the answered message is tagged without being mentioned in the text.
  EXPECT_EQ(*server_.Find("sendChat")->GetParam("tag_users"), "2");
}

TEST_F(ChatSessionTest, KeepsADraftForEachRoom) {
  const auto other = MakeRef<ChatSession>();
  other->id = "71";
  Do("click=ChatPanel");
  Do("type=還沒寫完");
  chat_.SetChatSession(other);
  auto& edit = *chat_.FindChild("ChatInputUI")->project().Find<KW_RichEdit>("ChatEdit");
  EXPECT_EQ(edit.text(), "");
  chat_.SetChatSession(room_);
  EXPECT_EQ(edit.text(), "還沒寫完");
  edit.SetText("快好了");
  // Opening the room that is already open must not put the older stored draft over what has been
  // typed since.
  chat_.SetChatSession(room_);  // from a notification
  chat_.SlideBack();
  stage_.Wait(1);
  EXPECT_EQ(GetGameCenter()->GetDraft(*room_).text, "快好了");
  chat_.SetChatSession(other);
  chat_.SetChatSession(room_);
  // The other room was visited but nothing was written there, so its draft must still equal an
  // empty one.
  EXPECT_EQ(GetGameCenter()->GetDraft(*other), RoomDraft());
}

TEST_F(ChatSessionTest, MarksWhatWasSeen) {
  EXPECT_EQ(room_->last_read_chat, GetId(40));
  // Moves the list away from its end. A message that arrives now is out of view and must not count
  // as read.
  chat_.ShowChat(GetId(10), /*jump=*/true);
  AddChat(41);
  chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
  stage_.Wait(0.5f);
  EXPECT_EQ(room_->last_read_chat, GetId(40));
  Do("click=DownPanel");
  stage_.Wait(0.5f);
  EXPECT_EQ(room_->last_read_chat, GetId(41));

  chat_.Tell(Text::NotDone);
  AddChat(42);
  Relay();
  EXPECT_EQ(room_->last_read_chat, GetId(41)) << "the room is covered";
  ReadMessage();
  EXPECT_EQ(room_->last_read_chat, GetId(42));
}

// The list is still on its way to one message when the next ones come.
TEST_F(ChatSessionTest, FollowsARoomThatNeverRests) {
  ASSERT_TRUE(chat_.list().IsAtEnd());
  for (int number = 41; number <= 60; ++number) {
    AddChat(number);
    chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
    stage_.Wait(0.016f);
  }
  // The messages came one per frame, faster than the list can move, so it gets half a second to
  // arrive.
  stage_.Wait(0.5f);
  EXPECT_TRUE(chat_.list().IsAtEnd());
  EXPECT_EQ(room_->last_read_chat, GetId(60));
}

// A message may have come in before the room was opened for the first time.
TEST_F(ChatSessionTest, FetchesWhatWasSaidBeforeTheFirstNews) {
  const auto get_first = [&] {
    chat_.SetChatSession(room_);
    const HTTPRequest& news = *server_.Find("getChatList");
    const std::string* const first = news.GetParam("first_chat_sn");
    // The text is copied before the answer, since the pointer leads into the request that is then
    // settled.
    const std::string found = first ? *first : "none";
    Answer("getChatList");
    return found;
  };
  EXPECT_EQ(get_first(), GetId(40));
  // Now the room knows only message 41, which came in by itself. Asking for what follows it would
  // leave a gap before it, so the request must name no first message.
  room_->chat_list.Clear();
  AddChat(41);
  EXPECT_EQ(get_first(), "none");
}

TEST_F(ChatSessionTest, TriesAgainWhenTheNetworkFails) {
  room_->chat_list.Clear();
  chat_.SetChatSession(room_);
  server_.Fail("getChatList");
  Do("see=" + GetText(Text::Offline));
  // Six seconds are enough for the next try, which must come without any help from the user.
  Do("wait=6");
  Answer("getChatList");
  Do("see=" + GetText(Text::NoMessages));
}

TEST_F(ChatSessionTest, WhoeverWaitsForANewRoomWithoutALineCanGoOnAfterTheFirstTry) {
  auto& loading = stage_.manager().Create<LoadingUI>();
  loading.Open(/*activate=*/false);
  const auto unknown = MakeRef<Channel>();
  unknown->id = "9";
  chat_.SetChannel(unknown);
  stage_.Wait(0.1f);
  EXPECT_TRUE(loading.IsVisible());
  server_.Fail("joinChat");
  Do("wait=6");
  ASSERT_TRUE(server_.FindNext("joinChat"));
  // The second try is still unanswered here. The cover has to be gone after the first failure, or
  // the user could do nothing until the line is back.
  EXPECT_FALSE(loading.IsVisible());
  Answer("joinChat", R"("session":{"id":"90","channel_id":"9","type":0})");
  EXPECT_EQ(chat_.session()->id, "90");
}

TEST_F(ChatSessionTest, ReadsOnWhereItWasLeftThoughItWasOpenedWithoutALine) {
  room_->chat_list.Clear();
  room_->last_read_chat = GetId(40);
  chat_.SetChatSession(room_);
  server_.Fail("getChatList");
  Do("wait=6");
  std::string chats;
  for (int i = 31; i <= 80; ++i) {
    chats += (chats.empty() ? "" : ",") + (R"({"id":")" + GetId(i)) + R"(","seq":)" +
             std::to_string(i) + R"(,"text":"早餐車上發","sender":{"uid":"2"}})";
  }
  Answer("getChatList", "\"chat_list\":[" + chats + "]");
  // The list must open near message 40, where reading stopped, and not at its end. Ids are
  // compared as text, which gives the right order as long as they are equally long.
  EXPECT_LE(chat_.list().GetItemsInView().front().record->id, GetId(41));
  // Message 80 has not been in view, so it must not be marked as read.
  EXPECT_LT(room_->last_read_chat, GetId(80));
}

TEST_F(ChatSessionTest, FetchesOlderMessages) {
  auto& bar = *chat_.project().Find<KW_Scrollbar>("ScrollBar");
  // The wheel works on what lies under the mouse.
  Do("hover=300,300");
  for (int i = 0; i < 20; ++i) {
    Do("wheel=3");
    stage_.Wait(0.2f);
  }
  EXPECT_EQ(bar.value(), 0);
  // The wheel goes on turning at the top, yet only one request may be waiting.
  EXPECT_EQ(CountWaiting("getChatList"), 1);
  EXPECT_EQ(*server_.Find("getChatList")->GetParam("last_chat_sn"), GetId(1));
  Answer("getChatList", R"("chat_list":[{"id":"0999","seq":0,"text":"0"}])");
  // The older message is put in above, and the view stays with what was being read. The bar is
  // therefore no longer at 0.
  EXPECT_GT(bar.value(), 0);

  // In the first round the top is reached again and another request goes out. Its empty answer
  // means that there is nothing older, so the second round must not ask.
  for (const int asked : {1, 0}) {
    for (int i = 0; i < 5; ++i) {
      Do("wheel=3");
      stage_.Wait(0.2f);
    }
    EXPECT_EQ(CountWaiting("getChatList"), asked) << "the room begins here";
    if (asked) Answer("getChatList", R"("chat_list":[])");
  }
}

// A message that somebody refers to may be far older than all that are known.
TEST_F(ChatSessionTest, FetchesAMessageToShowIt) {
  chat_.ShowChat("0500", /*jump=*/false);
  // Asking twice for the same message must not double the requests: the two answers below settle
  // all of them.
  chat_.ShowChat("0500", /*jump=*/false);
  for (const std::string id : {"0499", "0500"}) {
    Answer("getChatList", R"("chat_list":[{"id":")" + id + R"(","seq":0,"text":"0"}])");
  }
  EXPECT_EQ(CountWaiting("getChatList"), 0);
  stage_.Wait(0.5f);
  EXPECT_EQ(chat_.project().Find<KW_Scrollbar>("ScrollBar")->value(), 0);

  const NoticeUI& notice = Open<NoticeUI>();
  const auto get_notice = [&] {
    stage_.Wait(0.2f);
    return notice.Require<KW_Label>("TextLabel")->caption();
  };
  const auto show_other = [&] {
    chat_.ShowChat("0400", /*jump=*/false);
    EXPECT_EQ(CountWaiting("getChatList"), 2) << "before and behind it";
  };
  show_other();
  server_.Fail("getChatList");
  server_.Fail("getChatList");
  EXPECT_EQ(get_notice(), GetText(Text::Offline));
  Do("wait=6");
  // Settles the request that has come up again by now, so that show_other counts only its own two.
  Answer("getChatList");
  show_other();
  Answer("getChatList", R"("chat_list":[])");
  // Both answers came and neither has the message. Only then may the notice say that it is gone;
  // after a failure it speaks of the network.
  Answer("getChatList", R"("chat_list":[])");
  EXPECT_EQ(get_notice(), GetText(Text::MessageIsGone));
}

// What the link says may be anything, and may be too long for one line.
TEST_F(ChatSessionTest, ATapOnAMentionMentionsTheSamePerson) {
  std::string name;
  for (int i = 0; i < 50; ++i) name += "林";
  AddChat(41, "<a href=\"@5\">@" + name + "</a>");
  Relay();
  Do("click=" + GetMiddleOf(41));
  // A name from a link is cut after 20 characters. Each 林 has three bytes in UTF-8, so 60 bytes
  // must be there and 63 must not.
  EXPECT_THAT(GetEdit().text(), testing::HasSubstr("@" + name.substr(0, 3 * 20)));
  EXPECT_THAT(GetEdit().text(), testing::Not(testing::HasSubstr(name.substr(0, 3 * 21))));
  // Once the store knows a name for this person, it goes before the one in the link.
  store_.GetUserLite("5", channel_->id)->name = "小梅";
  Do("click=" + GetMiddleOf(41));
  EXPECT_THAT(GetEdit().text(), testing::HasSubstr("@小梅"));
}

TEST_F(ChatSessionTest, WhoeverMentionsEverybodySeesIt) {
  channel_->creator = store_.GetUid();
  AddChat(41, "<a href=\"@all\">@小芸</a>");
  Relay();
  Do("click=" + GetMiddleOf(41));
  // The target of the link decides and not its words: it leads to everybody, although a single
  // name is written there.
  EXPECT_THAT(GetEdit().text(), testing::HasSubstr("@" + GetText(Text::MentionEverybody)));
}

TEST_F(ChatSessionTest, AWholeNameThatIsTypedIsAMention) {
  std::string members;
  for (const char* name : {"小梅", "小梅子", "阿明", "阿明"}) {
    members += members.empty() ? R"("user_list":[)" : ",";
    // The text grows with each member, so its length gives each one a different id. The two called
    // 阿明 are thus different people.
    members += R"({"grant_status":1,"uid":"u)" + std::to_string(members.size()) + R"(","name":")" +
               name + "\"}";
  }
  Do("click=ChatPanel");
  for (const char* text : {"@小梅", " 早 ", "@阿明", " 安 ", "@小梅子", " "}) {
    Do("type=" + std::string(text));
    // Not every piece that is typed leads to a search, so there is not always a request to answer.
    if (CountWaiting("searchUsers") > 0) Answer("searchUsers", members + "]");
  }
  Do("key=enter");
  // 小梅 becomes a mention although 小梅子 begins the same way. 阿明 fits two people and stays plain
  // text, as nobody can tell which one is meant.
  EXPECT_THAT(GetSentText(),
              testing::MatchesRegex("<a [^>]*>@小梅</a> 早 @阿明 安 <a [^>]*>@小梅子</a>"));
}

TEST_F(ChatSessionTest, ShiftTabLeadsFromTheFieldToThePictureButton) {
  Do("click=ChatPanel");
  for (const KeyCode key : {KeyCode::kShift, KeyCode::kTab}) stage_.input().KeyDown(key);
  // Shift is up again before the event tells that the field was left. The way back must be
  // remembered from the moment Tab went down.
  stage_.input().KeyUp(KeyCode::kShift);
  const KW_EditBase* const left = &GetEdit();
  stage_.manager().PostEvent(UIEventId::kEditFocusChanged, 0, left);
  Do("wait=0.2");
  EXPECT_EQ(stage_.manager().desktop().focus(),
            stage_.manager().FindUI("ChatInputUI")->project().Find("PicButton"));
}

TEST_F(ChatSessionTest, TellsWhoHasWritten) {
  // The point has to hit what stands for the writer of a message, so a change in the layout can
  // break this test and the next one.
  Do("click=50,835");
  EXPECT_EQ(*server_.Find("searchUsers")->GetParam("filter"), "2");
  Answer("searchUsers", R"("user_list":[{"uid":"2","name":"小雪","is_proxy":1}])");
  Do("wait=0.5");
  Do("click=" + GetText(Text::ShowMemberCard));
  Do("wait=0.5");
  const UI& card = *stage_.manager().FindUI("ProfileLiteUI");
  EXPECT_TRUE(card.IsVisible());
  EXPECT_EQ(card.project().Find<KW_Label>("NameLabel")->caption(), "小雪");
  // The answer sets is_proxy for the same person, but being the owner goes before that on the
  // card.
  EXPECT_EQ(card.project().Find<KW_Label>("StatusLabel")->caption(), GetText(Text::MemberIsOwner));
}

TEST_F(ChatSessionTest, OffersNothingToDoWithWhoHasLeft) {
  Open<NoticeUI>();
  // Even a user with is_proxy set, who may do more than others, gets only the notice here.
  channel_->is_proxy = true;
  Do("click=50,835");
  Answer("searchUsers", R"("user_list":[{"uid":"2","name":"小雪","grant_status":3}])");
  Do("see=" + GetText(Text::NoLongerMember));
}

// The sender's program adds it a little later, when others may have gone on.
TEST_F(ChatSessionTest, AMentionIsSeenWhateverComesBeforeThePreviewOfItsLink) {
  TestWindow window;
  const auto notice = MakeRef<Notification>();
  notice->id = "900";
  notice->content_id = GetId(41);
  notice->type = NotificationType::kMention;
  notice->channel_id = channel_->id;
  store_.notifications.Add(notice);
  // While the window is not active nothing counts as seen, so the mention stays unread although
  // its message is in the room.
  window.is_active = false;
  AddChats(41, 43);
  const RefPtr<Chat> preview = AddChat(44);
  // The preview belongs to message 41, but 42 and 43 stand between them. The mention must be found
  // as seen in spite of that.
  preview->root_id = GetId(41);
  preview->type = ContentType::kCaption;
  Relay();
  EXPECT_EQ(store_.CountUnreadNotifications(), 1);
  window.is_active = true;
  stage_.Wait(1);
  EXPECT_EQ(room_->unread_count, 0);
  EXPECT_EQ(store_.CountUnreadNotifications(), 0);
}

}  // namespace
}  // namespace quorli
