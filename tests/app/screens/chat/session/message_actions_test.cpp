/*
 * Works the chat screen through clicks, keys and menus and checks what a message offers and what
 * the server is asked. OpenMenu right-clicks a message by its number and returns the offered
 * options as bits, and Choose turns one such bit back into a click on its button. Requests wait
 * until a test answers or fails them, so a test can change the room between a request and its
 * answer. Tests that add messages call Relay before they read places from the list, because clicks
 * go to coordinates on the screen.
 */
#include <bit>

#include "app/core/overlays/notice_ui.h"
#include "app/screens/chat/compose/channel_picker.h"
#include "app/screens/chat/session/message_menu.h"
#include "kit/base/string_list.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "platform/audio_player.h"
#include "platform/web_view_dialog.h"
#include "tests/app/screens/chat/session/session_fixture.h"
#include "tests/support/sight.h"
#include "texts/chat.h"
#include "texts/photo.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

using enum ClipboardMenuUI::Option;
using testing::ElementsAre;

// Reports that playing has begun without making a sound, and its position stays at 0. A voice can
// thus count as playing on a machine without sound output.
class SilentPlayer : public AudioPlayer {
  bool Start(const std::string&, double) override { return true; }
  void Stop() override {}
  int64_t ReadPosition() const override { return 0; }
};

// Keeps the last address. ShowPage passes on to OpenBrowser, so tests needn't know which of the
// two the screen has used.
class TestBrowser final : public WebViewDialog {
 public:
  void Close() override {}
  void SetTitle(const std::string&) override {}
  void SetInsets(const Rect&) override {}
  bool ShowPage(const std::string& address) override { return OpenBrowser(address); }
  bool OpenBrowser(const std::string& address) override {
    opened = address;
    return true;
  }

  std::string opened;
};

class MessageActionsTest : public ChatSessionTest {
 protected:
  MessageActionsTest() { AudioPlayer::Install(std::make_unique<SilentPlayer>()); }
  // The player and the browser are installed for the whole program, so they would otherwise live
  // on into the next test.
  ~MessageActionsTest() override { RemoveServices(); }

  // With a root the picture belongs to an earlier message and is shown as part of it. The bitmap
  // is set at once, so the row has its final height after the next Relay.
  RefPtr<Chat> AddPicture(int number, const std::string& name, int root = 0) {
    const RefPtr<Chat> chat = AddChat(number, "");
    chat->type = ContentType::kPicture;
    chat->sender = store_.GetUserLite("2", "7");
    chat->image_path = "https://a.example/" + name;
    chat->bitmap = BitmapCache::Get().Find("img/wallpapers/wallpaper_" + name + ".png");
    if (root != 0) chat->root_id = GetId(root);
    return chat;
  }
  // The bits of what a right click on the message offers.
  int OpenMenu(int number) {
    // Hides the menu of an earlier message first. If the click opens none, GetOptions then returns
    // 0 and not the old options.
    stage_.manager().FindUI("ClipboardMenuUI")->SetVisible(false);
    Do("menu=" + GetMiddleOf(number));
    return GetOptions();
  }
  int GetOptions() {
    const UI& menu = *stage_.manager().FindUI("ClipboardMenuUI");
    int options = 0;
    // The number in a button's name is the place of its bit, so a visible OptionButton3 adds 8. A
    // hidden menu gives 0, whatever its buttons say.
    for (int bit = 0; bit < 18 && menu.IsVisible(); ++bit) {
      if (menu.project().Find("OptionButton" + std::to_string(bit))->visible()) options |= 1 << bit;
    }
    return options;
  }
  void Choose(ClipboardMenuUI::Option option) {
    // The way back from bit to button: 8 has three zeros at its end and leads to OptionButton3.
    // The option must therefore be a single bit.
    Do("click=OptionButton" + std::to_string(std::countr_zero(static_cast<unsigned>(option))));
    Do("wait=0.5");
  }
  void ChooseFromSheet(const std::string& text) {
    Do("wait=0.5");
    Do("click=" + text);
    Do("wait=0.5");
  }
  std::string GetParam(const char* call, const char* name) {
    const auto request = server_.Find(call);
    const std::string* const value = request ? request->GetParam(name) : nullptr;
    // The same word stands for a call that wasn't made and for one that lacks the parameter.
    return value ? *value : "none";
  }
};

TEST_F(MessageActionsTest, OffersWhatFitsTheMessage) {
  constexpr int kAny = kSnapshot | kQuote | kForward;
  constexpr int kOthers = kReport | kHide;
  const struct {
    const char* what;
    bool is_own;
    bool is_manager;
    ContentType type;
    const char* text;
    int options;
  } kCases[] = {
      {"own text", true, false, ContentType::kText, "早安", kAny | kCopy | kKeep | kDelete},
      {"other text", false, false, ContentType::kText, "早安", kAny | kCopy | kKeep | kOthers},
      {"as a manager", false, true, ContentType::kText, "早安",
       kAny | kCopy | kKeep | kOthers | kDelete | kPin},
      {"sticker", false, false, ContentType::kSticker, "", kAny},
      {"voice", false, false, ContentType::kVoice, "", kAny | kKeep | kOthers | kDownload},
      {"film", false, false, ContentType::kVideo, "", kAny | kKeep | kOthers},
      {"vote", false, false, ContentType::kText, "<a href=vote:5>茶</a>", kRefreshVote | kOthers},
      {"no vote", false, false, ContentType::kText, "<a href=vote:6>茶</a>",
       kAny | kCopy | kKeep | kOthers},
      {"somebody else's vote", true, false, ContentType::kText, "<a href=vote:5>茶</a>",
       kAny | kCopy | kKeep | kDelete},
  };
  // Vote 5 belongs to member 2. A link to it offers the vote's options in that member's message,
  // while in the user's own message, and with the unknown vote 6, it is treated as plain text.
  store_.votes.Add(MakeRef<VoteEvent>());
  store_.votes.At(0)->id = "5";
  store_.votes.At(0)->creator = "2";
  store_.votes.At(0)->channel_id = "7";
  int number = 40;
  for (const auto& test : kCases) {
    const RefPtr<Chat> chat = AddChat(++number, test.text);
    chat->type = test.type;
    chat->content = "https://a.example/1";
    chat->sender = store_.GetUserLite(test.is_own ? store_.GetUid() : "2", "7");
    // Set for each case, as the channel is shared and the manager of one case would otherwise stay
    // one in the next.
    channel_->is_proxy = test.is_manager;
    Relay();
    EXPECT_EQ(OpenMenu(number), test.options) << test.what;
  }
}

// The stickers close with it, and what stood above them moves down.
TEST_F(MessageActionsTest, AClickBesideTheStickersMeetsWhatItIsAimedAt) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  TestBrowser& browser = InstallSample<TestBrowser>();
  const KW_Control& stickers = *chat_.FindChild("ChatInputUI")->project().Find("EmojiListPanel");
  const auto open_stickers = [&] {
    Do("wait=1");
    Do("click=EmojiButton");
    ASSERT_TRUE(stickers.visible());
  };
  channel_->is_proxy = true;
  // Each link carries the id of its own message, so the opened address tells which row the click
  // has met.
  for (int number = 41; number < 50; ++number) {
    AddChat(number, "<a href=https://a.example/" + GetId(number) + ">" + GetId(number) + "</a>");
  }
  Relay();
  for (const int number : {47, 48, 49}) {
    open_stickers();
    Do("click=" + GetMiddleOf(number));
    EXPECT_EQ(browser.opened, "https://a.example/" + GetId(number));
    EXPECT_FALSE(stickers.visible());

    // The click before has closed the stickers, so they are opened again for the right click.
    open_stickers();
    // Taken while the stickers are still open. The menu must not shift the row, or it would stand
    // beside another message than the one it is for.
    const std::string place = GetMiddleOf(number);
    Do("menu=" + place);
    EXPECT_EQ(GetMiddleOf(number), place) << "it stays beside its menu";
    Choose(kDelete);
    Do("click=YesButton");
    EXPECT_EQ(GetParam("removeChat", "chat_sn"), GetId(number));
    Answer("removeChat");
    EXPECT_FALSE(stickers.visible());
  }
  open_stickers();
  // Dragging down shows what is further up, so the value of the bar has to fall.
  const int before = chat_.GetScrollCtrl().bar()->value();
  Do("hover=300,300");
  Do("drag=0,100");
  EXPECT_LT(chat_.GetScrollCtrl().bar()->value(), before);
  EXPECT_FALSE(stickers.visible());
}

TEST_F(MessageActionsTest, APictureThatComesDuringAClickMovesNothingUnderIt) {
  TestBrowser& browser = InstallSample<TestBrowser>();
  const RefPtr<Chat> chat = AddChat(41);
  for (const char* link : {"1", "2", "3"}) {
    chat->text += "<br><a href=https://a.example/" + std::string(link) + ">第" + link + "篇</a>";
  }
  // A picture without its bitmap, with three links in its text. Once the bitmap comes, the row
  // needs another height and the links would move.
  chat->type = ContentType::kPicture;
  chat->image_path = "https://a.example/sea";
  Relay();
  // Press and release are apart here, and the bitmap arrives between them. The release must still
  // count for the second link.
  Do("press=第2篇");
  chat->bitmap = BitmapCache::Get().Find("img/wallpapers/wallpaper_sea.png");
  Do("wait=0.1");
  Do("release");
  EXPECT_EQ(browser.opened, "https://a.example/2");
}

TEST_F(MessageActionsTest, WhoeverQuotesWritesAndDoesNotRecord) {
  InstallSample<SampleRecorder>();
  Do("click=MicButton");
  Do("see=" + GetText(Text::StartRecording));
  Do("menu=" + GetMiddleOf(40));
  Choose(kQuote);
  // The recorder takes the place of the text field, so quoting has to close it before the user can
  // write.
  EXPECT_FALSE(FindInSight(stage_.manager().desktop(), GetText(Text::StartRecording), Wish::kSee));
}

TEST_F(MessageActionsTest, TheKeysReachTheMenu) {
  Do("key=up");
  Do("key=menu");
  const int options = GetOptions();
  Do("key=escape");
  // With the menu closed, Enter opens it again for the same message, since this message has
  // nothing else to open.
  Do("key=enter");
  EXPECT_EQ(GetOptions(), options);
  Do("key=end");
  // Sets the mark on the first entry, and three steps down lead to the one that keeps the message.
  // Until Enter is pressed, moving the mark must send nothing.
  Do("key=home");
  for (const char* option : {"quote", "forward", "keep"}) {
    EXPECT_EQ(server_.Find("addKeep"), nullptr) << option;
    Do("key=down");
  }
  Do("key=enter");
  EXPECT_NE(GetParam("addKeep", "target_sn"), "none");
}

TEST_F(MessageActionsTest, EnterOpensWhatAMessageShowsAndTheMenuKeyItsMenu) {
  auto browser = std::make_unique<TestBrowser>();
  std::string& opened = browser->opened;
  WebViewDialog::Install(std::move(browser));
  const std::string link = "<a href=https://a.example/x>x</a>";
  std::string long_text;
  for (int i = 0; i < 40; ++i) long_text += "很長的句子<br>";
  int number = 40;
  // A link alone, a link above a text so long that it is folded, and a link behind other words.
  // Enter opens the link in all three.
  for (const std::string& text : {link, link + "<br>" + long_text, "早安 " + link}) {
    AddChat(++number, text);
    Relay();
    // What the mouse offers is the measure for what the menu key offers below.
    const int options = OpenMenu(number);
    Do("key=escape");
    // Each text leads to the same address, so an old one left here would hide that Enter did
    // nothing.
    opened.clear();
    Do("key=up");
    Do("key=menu");
    EXPECT_TRUE(IsShown("ClipboardMenuUI"));
    EXPECT_EQ(GetOptions(), options) << text;
    Do("key=escape");
    Do("key=enter");
    EXPECT_EQ(opened, "https://a.example/x") << text;
  }
  MessageItem& item = *chat_.list().Find(GetId(42));
  EXPECT_FALSE(item.is_expanded);
  // The mark is still on message 43 from the loop, so one step up reaches 42. There the steps to
  // the right go past the first link to the one that unfolds the text.
  for (const char* key : {"key=up", "key=right", "key=right", "key=enter"}) Do(key);
  EXPECT_TRUE(item.is_expanded) << "by the link behind the other one";
}

TEST_F(MessageActionsTest, APictureIsKeptAndForwardedAloneUnlessTheWholeMessageIsMeant) {
  AddPicture(41, "sea");
  AddPicture(42, "city", 41);
  AddPicture(43, "dusk", 41);
  Relay();
  // What is kept, and what is forwarded.
  const auto keep_and_forward = [&](const std::vector<std::string>& steps) {
    const auto choose = [&](ClipboardMenuUI::Option option) {
      for (const std::string& step : steps) Do(step);
      Choose(option);
    };
    choose(kKeep);
    std::vector<std::string> names{GetParam("addKeep", "target_sn") + " " +
                                   GetParam("addKeep", "add_child")};
    Answer("addKeep");
    choose(kForward);
    Do("see=" + GetText(Text::ForwardOneTo));
    ChooseFromSheet("茶會");
    ChooseFromSheet("ConfirmButton");
    for (const RefPtr<OutgoingMessage>& sent : GetOutgoing()) {
      const std::string& picture = sent->record->image_path;
      names.push_back(picture.substr(picture.rfind('/') + 1));
    }
    // Takes the sent picture out again, so that the next call lists its own pictures alone.
    store_.outbox().Clear();
    Relay();
    return names;
  };
  // 80 below the top lies in the first picture and 60 above the bottom in the last one.
  const Rect place = chat_.list().GetPlace(*chat_.list().Find(GetId(41)));
  EXPECT_THAT(keep_and_forward({"menu=300," + std::to_string(place.top + 80)}),
              ElementsAre("1041 0", "sea"));
  EXPECT_THAT(keep_and_forward({"menu=300," + std::to_string(place.bottom - 60)}),
              ElementsAre("1043 0", "dusk"));
  const auto& whole = *chat_.list().Find(GetId(41));
  // The copier of the whole message makes one outgoing message for each of its three pictures.
  EXPECT_EQ(MessageMenu::MakeCopier(whole)(OutboxAddress::Of(*room_)).size(), 3u);
}

TEST_F(MessageActionsTest, TheKeysKeepAWholeMessageOrEachOfItsPictures) {
  AddPicture(41, "sea");
  AddPicture(42, "city", 41);
  const auto keep_each = [&] {
    std::vector<std::string> kept;
    Relay();
    Do("key=end");
    // parts holds the pictures behind the first. With two pictures that is 1 + 3 = 4 rounds: the
    // whole message, the first, the second, and the whole again, which shows that the mark goes
    // round.
    for (size_t i = 0; i < chat_.list().Find(GetId(41))->parts.size() + 3; ++i) {
      Do("key=menu");
      Choose(kKeep);
      kept.push_back(GetParam("addKeep", "target_sn") + " " + GetParam("addKeep", "add_child"));
      Answer("addKeep");
      Do("key=right");
    }
    return kept;
  };
  Do("key=up");
  // The number behind the id is add_child. It is 1 for the whole message and 0 for a single
  // picture, and the first picture shares its id with the whole.
  EXPECT_THAT(keep_each(), ElementsAre("1041 1", "1041 0", "1042 0", "1041 1"));
  AddPicture(43, "dusk", 41);
  EXPECT_THAT(keep_each(), ElementsAre("1041 1", "1041 0", "1042 0", "1043 0", "1041 1"));
}

TEST_F(MessageActionsTest, ARemovedPictureStaysOneOfSeveral) {
  AddPicture(41, "sea");
  AddPicture(42, "city", 41);
  AddPicture(43, "dusk", 41);
  DocNode removal("chat");
  removal.WriteField("text", GetText(Text::DeletedMessage));
  for (int i = 0; i < 2; ++i) room_->RemoveChat(GetId(42), removal);  // the others tell of it, too
  Relay();
  MessageItem& whole = *chat_.list().Find(GetId(41));
  // The removed picture keeps its place, so the third one is still at index 2 and the others don't
  // move.
  ASSERT_THAT(whole.GetPictures(), testing::SizeIs(3));
  EXPECT_EQ(whole.GetPictures()[2]->record->id, GetId(43));
  const Rect pictures = whole.shape.pictures.MovedBy(0, chat_.list().GetPlace(whole).top);
  const std::string height = "," + std::to_string(pictures.top + 50);
  // 50 from the right edge of the top row lies the removed picture, which offers no menu. The
  // first picture on the left still has one.
  Do("menu=" + std::to_string(pictures.right - 50) + height);
  EXPECT_FALSE(IsShown("ClipboardMenuUI"));
  Do("menu=" + std::to_string(pictures.left + 50) + height);
  EXPECT_TRUE(IsShown("ClipboardMenuUI"));
}

TEST_F(MessageActionsTest, NobodyForwardsAPreviewThatTheyHaventSeen) {
  AddPicture(41, "sea");
  // Both name 41 as their root, but a message has room for one preview. The first takes it, and
  // the second gets a row of its own.
  for (const int number : {42, 43}) {
    const RefPtr<Chat> preview = AddPicture(number, "city", 41);
    preview->type = ContentType::kCaption;
    preview->text = "preview " + std::to_string(number);
  }
  Relay();
  const MessageItem& whole = *chat_.list().Find(GetId(41));
  EXPECT_EQ(whole.GetLinkPreview()->record->id, GetId(42));
  EXPECT_NE(chat_.list().Find(GetId(43)), &whole) << "the second one stands by itself";
  // The copy holds the picture without its preview.
  EXPECT_EQ(MessageMenu::MakeCopier(whole)(OutboxAddress::Of(*room_)).size(), 1u);
}

TEST_F(MessageActionsTest, WhoHasntPaidCopiesNothing) {
  // Shows that the message does have a menu, so the 0 further down comes from the price.
  EXPECT_NE(OpenMenu(40), 0);
  channel_->price = 199;
  chat_.list().Refresh();
  EXPECT_EQ(OpenMenu(40), 0);
}

TEST_F(MessageActionsTest, SaysThatAMessageIsForwardedOnceItIsThere) {
  // Without this overlay there would be nothing on the desktop in which the notices could be seen.
  stage_.manager().Create<NoticeUI>().Open(/*activate=*/false);
  // Stops before the sheet is confirmed, so that the tests below can let a message arrive or be
  // recalled while the user is choosing.
  const auto pick = [&] {
    stage_.Wait(0.6f);  // until the user has seen what is new
    OpenMenu(40);
    Choose(kForward);
    ChooseFromSheet("茶會");
  };
  const auto forward = [&] {
    pick();
    ChooseFromSheet("ConfirmButton");
  };
  const auto sees = [&](const std::string& text) {
    return FindInSight(stage_.manager().desktop(), text, Wish::kSee).has_value();
  };
  forward();
  EXPECT_TRUE(sees(GetText(Text::Forwarding)));
  EXPECT_FALSE(sees(GetText(Text::Forwarded)));
  // The same message to the same room is still waiting, so a second copy must not join it.
  forward();
  EXPECT_THAT(GetOutgoing(), testing::SizeIs(1)) << "it is still on its way";
  AnswerSent(41, "");
  EXPECT_TRUE(sees(GetText(Text::Forwarded)));
  forward();
  Answer("sendChat", R"("state":5)");
  EXPECT_TRUE(sees(GetText(Text::NotForwarded, "茶會")));
  // The new attempt takes the place of the refused one. If both stayed, the outbox wouldn't be
  // empty after the answer.
  forward();
  AnswerSent(42, "");
  EXPECT_THAT(GetOutgoing(), testing::IsEmpty()) << "the one that failed doesn't stay behind";

  forward();
  // The sheet is open while the first copy arrives. Confirming then reports it as forwarded and
  // sends nothing more.
  pick();
  AnswerSent(43, "");
  ChooseFromSheet("ConfirmButton");
  EXPECT_THAT(GetOutgoing(), testing::IsEmpty()) << "it has arrived while the user chose";
  EXPECT_TRUE(sees(GetText(Text::Forwarded)));

  pick();
  room_->RemoveChat(GetId(40));
  ChooseFromSheet("ConfirmButton");
  EXPECT_THAT(GetOutgoing(), testing::IsEmpty()) << "it was recalled meanwhile";
  EXPECT_TRUE(sees(GetText(Text::ItIsGone)));

  room_->is_muted = true;
  EXPECT_TRUE(ChannelPicker::GetShareTargets().empty()) << "the user may not write there";
}

TEST_F(MessageActionsTest, AWholeMessageIsntTakenForItsFirstPictureThatHasFailed) {
  AddPicture(41, "sea");
  AddPicture(42, "city", 41);
  AddPicture(43, "dusk", 41);
  Relay();
  const auto forward = [&] {
    Choose(kForward);
    ChooseFromSheet("茶會");
    ChooseFromSheet("ConfirmButton");
    return GetOutgoing().size();
  };
  // The first picture is refused both times. The count stays at 1, because the second attempt
  // replaces the failed one.
  for (const char* time : {"first", "second"}) {
    const Rect place = chat_.list().GetPlace(*chat_.list().Find(GetId(41)));
    Do("menu=300," + std::to_string(place.top + 80));
    EXPECT_EQ(forward(), 1u) << time;
    Answer("sendChat", R"("state":5)");
  }
  const MessageItem& whole = *chat_.list().Find(GetId(41));
  const Rect bubble = whole.shape.bubble.MovedBy(0, chat_.list().GetPlace(whole).top);
  // Starts at the left edge of the bubble at half its height and goes left unit by unit until it
  // meets the menu mark. A menu opened there is for the whole message and not for one picture.
  Point mark{bubble.left, (bubble.top + bubble.bottom) / 2};
  while (mark.x > 0 && chat_.list().HitTest(mark).part != MessagePart::kMenuMark) --mark.x;
  Do("menu=" + std::to_string(mark.x) + "," + std::to_string(mark.y));
  // The refused picture stays as it was, and the whole message adds its three: 1 + 3.
  EXPECT_EQ(forward(), 4u);
}

TEST_F(MessageActionsTest, SaysWhenAllPicturesGoWithTheFirst) {
  // The pictures are from member 2, so the user needs to be a manager to be offered their removal.
  channel_->is_proxy = true;
  AddPicture(41, "sea");
  AddPicture(42, "city", 41);
  AddPicture(43, "dusk", 41);
  Relay();
  const Rect place = chat_.list().GetPlace(*chat_.list().Find(GetId(41)));
  // The others have the first picture as their root, so removing it takes them along, and the
  // question has to say so. The last one goes alone.
  for (const auto& [y, question] : {std::pair(place.top + 80, Text::AskDeleteWholeChat),
                                    std::pair(place.bottom - 60, Text::AskDeletePart)}) {
    Do("menu=300," + std::to_string(y));
    Choose(kDelete);
    EXPECT_EQ(ReadMessage(), GetText(question));
  }
}

TEST_F(MessageActionsTest, ViewsTheTappedPicture) {
  AddPicture(41, "sea");
  AddPicture(42, "city");
  Relay();
  Do("click=" + GetMiddleOf(42));
  Do("wait=0.5");
  // The pictures of separate messages make up one series, and the viewer begins at the one that
  // was clicked.
  Do("see=" + GetText(Text::PhotoPage, 2, 2));
}

TEST_F(MessageActionsTest, LeadsToTheFilmsBehindTheLastOneThatIsShown) {
  for (int number = 41; number <= 46; ++number) {
    // 41 is the root itself, and the five others name it as theirs.
    AddPicture(number, "sea", number == 41 ? 0 : 41)->type = ContentType::kVideo;
  }
  Relay();
  const MessageItem& item = *chat_.list().Find(GetId(41));
  const Rect last = item.shape.pictures.MovedBy(0, chat_.list().GetPlace(item).top);
  // The corner at the bottom right belongs to the fourth film, the last one with a place in the
  // message. The viewer opens there and counts the two that aren't shown.
  Do("click=" + std::to_string(last.right - 9) + "," + std::to_string(last.bottom - 9));
  Do("wait=0.5");
  Do("see=" + GetText(Text::PhotoPage, 4, 6));
}

TEST_F(MessageActionsTest, GoesOnToPicturesThatTheRoomHasntLoaded) {
  AddPicture(41, "sea");
  AddPicture(42, "city");
  Relay();
  Do("click=" + GetMiddleOf(41));
  Do("wait=0.5");
  Do("see=" + GetText(Text::PhotoPage, 1, 2));
  // The viewer has asked for older messages by itself. After a failure it must pause, so one
  // second later no request waits, and after five more there is one again.
  server_.Fail("getChatList");
  Do("wait=1");
  EXPECT_EQ(CountWaiting("getChatList"), 0) << "it doesn't ask again in every frame";
  Do("wait=5");
  Answer("getChatList");
  // 0998 comes before the messages that the room has. Its picture goes to the front of the series,
  // so the one in view turns from 1 of 2 into 2 of 3.
  Answer("getChatList", R"("chat_list":[{"id":"0998","seq":0,"type":2,
      "image":"https://a.example/dusk","sender":{"uid":"2"}}])");
  Do("wait=0.5");
  Do("see=" + GetText(Text::PhotoPage, 2, 3));
}

TEST_F(MessageActionsTest, APictureThatIsTakenBackIsNoLongerShown) {
  AddPicture(41, "sea");
  AddPicture(42, "city");
  Relay();
  Do("click=" + GetMiddleOf(42));
  Do("wait=0.5");
  Do("see=" + GetText(Text::PhotoPage, 2, 2));
  const auto take_back = [&](int number) {
    room_->RemoveChat(GetId(number));
    // The viewer learns of the removal through this event, so it has to follow once the message is
    // gone from the room.
    chat_.manager().PostEvent(UIEventId::kChatListChanged, kChatRemoved, room_);
    Do("wait=1");
  };
  // Taking back the neighbour changes the count in the title. Taking back the picture in view
  // closes the viewer.
  take_back(41);
  EXPECT_TRUE(IsShown("EditPhotoUI")) << "the other one may still be seen";
  const std::string old_title = GetText(Text::PhotoPage, 2, 2);
  EXPECT_FALSE(FindInSight(stage_.manager().desktop(), old_title, Wish::kSee));
  take_back(42);
  EXPECT_FALSE(IsShown("EditPhotoUI"));
}

TEST_F(MessageActionsTest, OpensAFileByItsName) {
  auto browser = std::make_unique<TestBrowser>();
  const std::string& opened = browser->opened;
  WebViewDialog::Install(std::move(browser));
  const RefPtr<Chat> file = AddChat(41, "a very long name of a letter.txt");
  file->type = ContentType::kFile;
  // The ampersand and the quotation marks have a meaning in markup, and the address still has to
  // come out unchanged.
  file->content = "https://a.example/1?key=2&name=\"3\"";
  Relay();
  const Rect place = chat_.list().GetPlace(*chat_.list().Find(GetId(41)));
  const Rect text = chat_.list().Find(GetId(41))->shape.text;
  Do("click=" + std::to_string((text.left + text.right) / 2) + "," +
     std::to_string(place.top + text.top + text.height() / 3));
  EXPECT_EQ(opened, file->content);
}

TEST_F(MessageActionsTest, PlaysAVoiceUntilTheUserLeaves) {
  const RefPtr<Chat> voice = AddChat(41, "");
  voice->type = ContentType::kVoice;
  voice->content = "https://a.example/1.mp3";
  Relay();
  Do("click=" + GetMiddleOf(41));
  // The path is what tells that a voice is on. It must be empty again after the user has left the
  // room.
  EXPECT_EQ(AudioPlayer::GetInstance().GetFilePath(), voice->content);
  Do("key=escape");
  Do("wait=1");
  EXPECT_EQ(AudioPlayer::GetInstance().GetFilePath(), "");
}

TEST_F(MessageActionsTest, SendsASnapshot) {
  OpenMenu(40);
  Choose(kSnapshot);
  Do("wait=0.5");
  ASSERT_TRUE(IsShown("EditPhotoUI"));
  Do("click=SubmitButton");
  while (IsShown("EditPhotoUI")) Do("wait=0.1");
  // The editor needs some frames to finish, so the loop above waits until it has closed before the
  // sheet is used.
  ChooseFromSheet(GetText(Text::SendSnapshot));
  const Bitmap* const sent = GetOutgoing().at(0)->record->bitmap;
  ASSERT_TRUE(sent);
  // Compares heights at a width of 640, as the picture may have been drawn at a larger scale: 1280
  // by 200 would give 100. The 3 allows for rounding.
  EXPECT_NEAR(sent->height() * 640 / sent->width(), chat_.list().Find(GetId(40))->height, 3);
}

TEST_F(MessageActionsTest, ASnapshotStaysWhenAPictureThatWasLookedAtIsTakenBack) {
  AddPicture(41, "sea");
  AddPicture(42, "city");
  AddChat(43);
  Relay();
  // Looking at a picture first leaves EditPhotoUI with a series that includes 41. The snapshot
  // then uses the same screen, and the removal of 41 must no longer concern it.
  Do("click=" + GetMiddleOf(42));
  Do("wait=0.5");
  Do("key=escape");
  Do("wait=0.5");
  OpenMenu(43);
  Choose(kSnapshot);
  Do("wait=0.5");
  Do("see=" + GetText(Text::SnapshotTitle));
  room_->RemoveChat(GetId(41));
  chat_.manager().PostEvent(UIEventId::kChatListChanged, kChatRemoved, room_);
  Do("wait=0.5");
  Do("see=" + GetText(Text::SnapshotTitle));
}

TEST_F(MessageActionsTest, SharesPicturesInTheStrip) {
  store_.share_strip_channels = {"7"};
  channel_->is_proxy = true;
  AddPicture(41, "sea");
  Relay();
  const KW_Control& strip = *chat_.project().Find("ShareListPanel");
  EXPECT_FALSE(strip.visible());
  OpenMenu(41);
  Choose(kShare);
  Answer("shareChat");
  EXPECT_TRUE(strip.visible());
  // The strip takes its room from the list, which begins where the strip ends and isn't covered by
  // it.
  EXPECT_EQ(chat_.project().Find("ItemPanel")->top(), strip.bottom());

  Do("click=SharePanelCloseButton");
  Relay();
  EXPECT_FALSE(strip.visible());
  // A picture that others have shared after the strip was closed. A click on it in the strip sends
  // flag 0 for message 42.
  AddPicture(42, "city")->shared = true;
  Relay();
  Do("click=88,18");
  EXPECT_EQ(GetParam("shareChat", "chat_sn"), GetId(42));
  EXPECT_EQ(GetParam("shareChat", "flag"), "0");
}

TEST_F(MessageActionsTest, LeadsBackFromAQuote) {
  // Message 41 quotes message 5, which stands far enough above it that the list has to scroll.
  AddChat(41, "")->reply_chat = room_->FindChat(GetId(5));
  AddChats(42, 43);
  Relay();
  const auto is_in_view = [this](int number) {
    const Rect place = chat_.list().GetPlace(*chat_.list().Find(GetId(number)));
    return place.top > 0 && place.bottom < 900;
  };
  Do("click=" + GetMiddleOf(41));
  Do("wait=0.5");
  EXPECT_TRUE(is_in_view(5));
  Do("click=PrevPanel");
  Do("wait=0.5");
  EXPECT_TRUE(is_in_view(41));
  // With the user back at the quote, there is no place left to return to.
  EXPECT_FALSE(chat_.project().Find("PrevPanel")->visible());
}

TEST_F(MessageActionsTest, MentionsAMemberFromTheList) {
  Do("click=ChatPanel");
  Do("type=嗨 @");
  Do("type=小");
  // The first answer belongs to the bare @ and comes after 小 was typed. The second one belongs to
  // the narrower search.
  Answer("searchUsers", R"("user_list":[{"uid":"3","name":"阿凱","grant_status":1}])");
  EXPECT_EQ(GetParam("searchUsers", "filter"), "小");
  Answer("searchUsers", R"("user_list":[{"uid":"4","name":"小 梅","grant_status":1}])");
  Do("click=小 梅");
  // The name has a space in it and has to be taken as a whole, with one more space behind it to
  // write on.
  EXPECT_EQ(GetEdit().text(), "嗨 @小 梅 ");
  EXPECT_FALSE(IsShown("MentionListUI"));

  Do("type=@");
  Answer("searchUsers", R"("user_list":[{"uid":"3","name":"阿凱","grant_status":1},)"
                        R"({"uid":"5","name":"阿丹","grant_status":1}])");
  // The first member is marked when the list opens, so one step down leads to 阿丹.
  for (const char* action : {"key=down", "key=enter"}) Do(action);
  EXPECT_EQ(GetEdit().text(), "嗨 @小 梅 @阿丹 ");

  const auto other = MakeRef<ChatSession>();
  other->id = "71";
  chat_.SetChatSession(other);
  // The text goes away with its room and comes back with it. The ids of both mentioned members
  // have to come back too, or the message would be sent without them.
  chat_.SetChatSession(room_);
  Do("click=ChatPanel");
  Do("key=enter");
  EXPECT_EQ(GetParam("sendChat", "tag_users"), "4,5");
}

TEST_F(MessageActionsTest, AChosenStickerStaysWhileAMemberIsMentioned) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  Do("click=EmojiButton");
  Do("click=100,700");
  Do("type=嗨 @");
  Answer("searchUsers", R"("user_list":[{"uid":"4","name":"小梅","grant_status":1}])");
  Do("click=小梅");
  EXPECT_EQ(GetEdit().text(), "嗨 @小梅 ");
  Do("key=enter");
  // The words and the sticker become two messages, and the sticker is the later one.
  ASSERT_THAT(GetOutgoing(), testing::SizeIs(2));
  EXPECT_EQ(GetOutgoing().back()->record->type, ContentType::kSticker);
}

TEST_F(MessageActionsTest, EnterTakesWhoIsMarkedAndSendsWhenNobodyIs) {
  const std::string members = R"("user_list":[{"uid":"3","name":"阿凱","grant_status":1},)"
                              R"({"uid":"5","name":"阿丹","grant_status":1}])";
  Do("click=ChatPanel");
  Do("type=請問 @阿");
  Answer("searchUsers", members);
  // The second press is the repeat of a key that is still held. The first one takes the marked
  // member and closes the list, so the repeat would send the message if it counted.
  for (const bool again : {false, true}) stage_.input().KeyDown(KeyCode::kEnter, again);
  stage_.input().KeyUp(KeyCode::kEnter);
  EXPECT_EQ(GetEdit().text(), "請問 @阿凱 ") << "a held key sends nothing";

  // Whoever doesn't match any more isn't taken while the server looks for others.
  Do("type=@阿");
  Answer("searchUsers", members);
  // Narrows the list before the server has answered, so Enter takes 阿丹 and not the member who was
  // marked before.
  Do("type=丹");
  Do("key=enter");
  EXPECT_EQ(GetEdit().text(), "請問 @阿凱 @阿丹 ");

  EXPECT_FALSE(server_.Find("sendChat"));
  // Nobody matches this, so no one is marked and Enter sends. The words stay in the text without
  // adding an id to the two members.
  Do("type=@abc");
  Do("key=enter");
  EXPECT_EQ(GetParam("sendChat", "tag_users"), "3,5");
}

TEST_F(MessageActionsTest, AManagerMentionsEverybody) {
  // Makes the user the creator of the channel, which the entry for everybody depends on here.
  channel_->creator = store_.GetUid();
  Do("click=ChatPanel");
  Do("type=@所");
  Do("click=" + GetText(Text::MentionEverybody));
  Do("key=enter");
  // One word stands for all members in the request, so their ids needn't be known.
  EXPECT_EQ(GetParam("sendChat", "tag_users"), "all");
  EXPECT_THAT(GetSentText(), testing::HasSubstr("@" + GetText(Text::MentionEverybody)));
}

// The list stands on the field, so it grows upwards when the server has found others.
TEST_F(MessageActionsTest, MentionsWhoStoodThereWhenTheHandSetOut) {
  channel_->creator = store_.GetUid();
  const auto mention = [&](const std::string& typed, const std::string& name,
                           const std::string& answer) {
    Do("type=" + typed);
    stage_.Wait(1);
    // Taken before the server answers, while the click comes after it. The list has grown by then,
    // and the click must still get the name that stood there when the hand set out.
    const auto place = FindInSight(stage_.manager().desktop(), name, Wish::kTouch);
    ASSERT_TRUE(place) << name;
    Answer("searchUsers", R"("user_list":[)" + answer + "]");
    Do("click=" + std::to_string(place->x) + "," + std::to_string(place->y));
    EXPECT_THAT(GetEdit().text(), testing::EndsWith("@" + name + " "));
  };
  const std::string kai = R"({"uid":"3","name":"阿凱","grant_status":1})";
  const std::string dan = R"({"uid":"5","name":"阿丹","grant_status":1})";
  Do("click=ChatPanel");
  mention("@", GetText(Text::MentionEverybody), kai + "," + dan);
  Do("type=@");
  Answer("searchUsers", R"("user_list":[)" + kai + "]");
  // The answer puts another member in front of 阿凱, so a list that simply followed the server would
  // have moved him.
  mention("阿", "阿凱", dan + "," + kai);
}

TEST_F(MessageActionsTest, AMessageThatIsTooLongStaysInItsField) {
  const std::string text(30'001, 'x');
  GetEdit().SetText(text);
  Do("click=ChatPanel");
  Do("key=enter");
  EXPECT_FALSE(server_.Find("sendChat"));
  // The text isn't cut or lost, so the user can shorten it and try again.
  EXPECT_EQ(GetEdit().text(), text);
}

TEST_F(MessageActionsTest, RemovesAndBlocksAMember) {
  channel_->creator = store_.GetUid();
  Do("click=50,835");
  Answer("searchUsers", R"("user_list":[{"uid":"2","name":"R&B"}])");
  ChooseFromSheet(GetText(Text::RemoveMember));
  // The ampersand in the name has to be shown as it is and not be read as the start of an entity.
  Do("see=R&B」");
  EXPECT_FALSE(server_.Find("handleChannelMember")) << "it asks first";
  Do("click=YesButton");
  EXPECT_EQ(GetParam("handleChannelMember", "method"), "3");
  Answer("handleChannelMember");
  stage_.Wait(0.6f);
  // The second question has just come up in the place of the first. A click this early is ignored,
  // and one that comes a second later counts.
  Do("click=YesButton");
  EXPECT_FALSE(server_.Find("channelBlockUser")) << "it was meant for the first question";
  stage_.Wait(1);
  Do("click=YesButton");
  EXPECT_TRUE(server_.Find("channelBlockUser"));
}

TEST_F(MessageActionsTest, ManagersHaveNoSayOverEachOther) {
  // Someone else is the creator, so the user is a manager like member 2. With no action to offer,
  // the click leads straight to the profile.
  channel_->creator = "3";
  channel_->is_proxy = true;
  Do("click=50,835");
  Answer("searchUsers", R"("user_list":[{"uid":"2","name":"小雪","is_proxy":1}])");
  Do("wait=0.5");
  EXPECT_TRUE(IsShown("ProfileLiteUI")) << "there is nothing to choose from";
}

TEST_F(MessageActionsTest, RepliesToAPostInThePrivateRoom) {
  const auto post = MakeRef<Post>();
  post->id = "55";
  post->text = "貼文";
  // No room is given, so the nested screen has to join one first. The answer names room 71, and
  // the message goes there together with the id of the post.
  ASSERT_TRUE(chat_.OpenNestedSession(channel_, nullptr, post));
  Do("wait=1");
  Answer("joinChat", R"("session":{"id":"71","channel_id":"7","type":1,"creator":"1000000001"})");
  Write("請問");
  EXPECT_EQ(GetParam("sendChat", "session_sn"), "71");
  EXPECT_EQ(GetParam("sendChat", "reply_post_sn"), "55");
  // Goes back from the nested room, and the room that it was opened from has to be there again.
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  Do("wait=1");
  EXPECT_TRUE(chat_.IsVisible());
}

TEST_F(MessageActionsTest, KeepsTheConversationInViewOfALongText) {
  Do("click=ChatPanel");
  GetEdit().InsertText(JoinText(std::vector<std::string>(200, "一行"), '\n'));
  Do("wait=0.1");
  // 200 lines would fill the screen. The field stops growing before that and scrolls inside, so
  // most of the height stays with the messages.
  EXPECT_GT(chat_.project().Find("ItemPanel")->height(), 600);
  EXPECT_TRUE(chat_.list().IsAtEnd());
  EXPECT_GT(GetEdit().scrollbar().value(), 0);
  Do("click=ExpandButton");
  EXPECT_EQ(GetEdit().scrollbar().value(), 0) << "the one line that is left is the first";
}

TEST_F(MessageActionsTest, OpeningAHiddenRoomBringsItBack) {
  room_->is_hidden = true;
  chat_.SetChatSession(room_);
  // Setting the room is enough to send this request, without anything being written.
  Answer("setChatSessionHidden");
  EXPECT_FALSE(room_->is_hidden);
}

TEST_F(MessageActionsTest, SharesOnlyTextsAndPicturesFromOutside) {
  // The text comes out escaped, because message texts are read as markup and the brackets would
  // otherwise be taken for a tag.
  EXPECT_EQ(ReadSharedContent("quorli://text/<b>")->text, "&lt;b&gt;");
  EXPECT_EQ(ReadSharedContent("quorli://image/https://a.example/1")->kind, ContentType::kPicture);
  // A path on this machine isn't a web address, so nothing is returned. The same goes for kinds of
  // links other than text and image, such as the channel below.
  EXPECT_FALSE(ReadSharedContent("quorli://image//etc/passwd"));
  EXPECT_FALSE(ReadSharedContent("quorli://channel/7"));
}

}  // namespace
}  // namespace quorli
