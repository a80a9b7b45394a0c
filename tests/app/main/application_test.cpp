/*
 * Runs the whole Application inside the test's own process. RunScripted gets the steps of each
 * test, which push SDL events or call the application directly, and its result is the exit code. A
 * step that needs an answer from the server calls Tick itself until the store has it.
 * ApplicationTest has no server to talk to; SignedInTest starts one and signs in to its ready
 * account.
 */
#include "app/main/application.h"

#include <gmock/gmock.h>

#include <csignal>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/host_hooks.h"
#include "app/backend/outbox.h"
#include "app/backend/records/chat.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/core/snapshot.h"
#include "kit/base/clipboard.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/screen/ui_manager.h"
#include "platform/user_folders.h"
#include "tests/server/test_client.h"
#include "tests/support/memory_clipboard.h"
#include "tests/support/paths.h"
#include "tests/support/scripted_program.h"
#include "tests/support/sdl_events.h"

namespace quorli {
namespace {

// SDL copies the event into its queue, so a parameter that ends with this call is enough.
void Push(SDL_Event event) { SDL_PushEvent(&event); }

void Click(Uint8 button, int x, int y) {
  Push(ButtonEvent(SDL_MOUSEBUTTONDOWN, button, x, y));
  Push(ButtonEvent(SDL_MOUSEBUTTONUP, button, x, y));
}

class ApplicationTest : public testing::Test {
 protected:
  // The environment is set before a test's body creates its Application.
  ApplicationTest() {
    UsePrivateHome();
    setenv("QUORLI_API_SERVER", "localhost:1", 1);  // nobody's
  }
};

TEST_F(ApplicationTest, SaysThatItNeedsAServer) {
  // Takes back what the fixture has set, and must come before the Application is there.
  unsetenv("QUORLI_API_SERVER");
  Application application;
  RunScripted(application, {[] {
                const UI* const box = GetUIManager()->active();
                ASSERT_STREQ(box->GetClassName(), "CMessageBoxUI");
              }});
}

TEST_F(ApplicationTest, ThePointerHitsWhatIsSeenInAWindowOfAnySize) {
  Application application;
  std::vector<std::function<void()>> steps;
  for (const Size window : {Size{300, 700}, Size{1400, 900}, Size{640, 960}}) {
    // The size is captured by value, since the steps run after the loop is over.
    steps.push_back([&application, window] {
      application.Resize(window);
      const KW_Control* const button =
          GetUIManager()->FindUI("IntroUI")->project().Find("StartButton");
      // The button's bounds are in the desktop's units, the pointer's place is in the window's.
      const Rect place = GetRenderDevice()->ToWindow(button->bounds());
      // A rectangle cut to the window stays the same only if it lies wholly inside.
      EXPECT_EQ(place.Intersect(Rect::At(0, 0, window.width, window.height)), place);
      // Two opposite corners, 4 pixels inward, must hit and a point 4 above must miss. With a top
      // edge at 500, 504 is on the button and 496 isn't.
      for (const Point inside :
           {Point{place.left + 4, place.top + 4}, Point{place.right - 4, place.bottom - 4}}) {
        application.PointerHover(inside);
        EXPECT_EQ(GetUIManager()->desktop().hover(), button) << window.width;
      }
      application.PointerHover({place.left + 4, place.top - 4});
      EXPECT_NE(GetUIManager()->desktop().hover(), button) << window.width;
    });
  }
  EXPECT_EQ(RunScripted(application, std::move(steps)), 0);
}

// A screen with a field to fill in, for the question about unsaved input.
class Form : public CustomUI {
 public:
  const char* GetClassName() const override { return "Form"; }
  std::string GetLayoutFile() const override { return "gallery_form.xml"; }
};

TEST_F(ApplicationTest, ClosingTheWindowAsksBeforeInputIsLost) {
  Application application;
  Form* form = nullptr;
  // Set by the last step. If the program ended at the close event without asking, that step
  // wouldn't run and this would stay false.
  bool goes_on = false;
  const auto fill_in = [&] {
    form = &GetUIManager()->Create<Form>();
    form->Open();
    application.Tick();
    form->Require<KW_EditBase>("NameEdit")->SetText("Mei");
  };
  const auto answer = [&] {
    goes_on = true;
    // The form must still hold its input while the question is open; the answer comes after this
    // check.
    EXPECT_TRUE(form->HasUnsavedInput());
    GetUIManager()->active()->project().Find("YesButton")->OnClick();
  };
  EXPECT_EQ(RunScripted(application, {fill_in, [] { PushWindowEvent(SDL_WINDOWEVENT_CLOSE); },
                                      [&] { application.Tick(); }, answer}),
            0);
  EXPECT_TRUE(goes_on);
}

TEST_F(ApplicationTest, RunsAndEndsWithoutAPerson) {
  SetClipboard(std::make_unique<MemoryClipboard>());  // a field has no menu without one
  Application application;
  KW_Edit edit;
  edit.SetBounds(Rect::At(10, 20, 200, 40));
  // Each of these three starts as the opposite of what is expected, so a step that didn't run is
  // noticed.
  bool menu_opened = false;
  bool drawn_while_minimized = true;
  bool drawn_again = false;
  const int exit_code = RunScripted(
      application, {
                       [&] {
                         // The field belongs to the test, not to the desktop, so a later step
                         // takes it off again before it goes out of scope.
                         KW_Desktop& desktop = GetUIManager()->desktop();
                         desktop.AddControl(edit);
                         desktop.on_edit_menu = [&](KW_EditBase&) { menu_opened = true; };
                       },
                       [] { Click(SDL_BUTTON_LEFT, 50, 25); },
                       [] { Push(TextEvent("你好啊")); },
                       [] { Push(KeyEvent(SDL_KEYDOWN, SDLK_BACKSPACE)); },
                       [] { Click(SDL_BUTTON_RIGHT, 50, 25); },
                       [&] { EXPECT_EQ(GetUIManager()->desktop().focus(), &edit); },
                       // Both in one frame.
                       [] {
                         // The text must reach the field before Escape takes the focus away,
                         // though both wait in the queue together.
                         Push(TextEvent("嗎"));
                         Push(KeyEvent(SDL_KEYDOWN, SDLK_ESCAPE));
                       },
                       [] { EXPECT_EQ(GetUIManager()->desktop().focus(), nullptr); },
                       [] { PushWindowEvent(SDL_WINDOWEVENT_MINIMIZED); },
                       [&] { drawn_while_minimized = application.Tick(); },
                       [] { PushWindowEvent(SDL_WINDOWEVENT_RESTORED); },
                       [&] { drawn_again = application.Tick(); },
                       [] { AppRequestSnapshot(Rect::At(0, 0, 20, 10)); },
                       [&] { GetUIManager()->desktop().RemoveControl(edit); },
                       [] { std::raise(SIGTERM); },
                   });
  // The last step raises SIGTERM, which has to count as an orderly end.
  EXPECT_EQ(exit_code, 0);
  // 你好啊 loses its last character to Backspace, and 嗎 is added: 你好嗎.
  EXPECT_EQ(edit.text(), "你好嗎");
  EXPECT_TRUE(menu_opened);
  EXPECT_FALSE(drawn_while_minimized);
  EXPECT_TRUE(drawn_again);
  const std::filesystem::directory_iterator media(GetWritablePath() + "/media");
  // Stops here if the folder is empty, because the end iterator must not be dereferenced.
  ASSERT_NE(media, std::filesystem::directory_iterator());
  const auto snapshot = LoadImageFile(media->path());
  ASSERT_TRUE(snapshot);
  // As wide as the rectangle that was asked for, 20 by 10.
  EXPECT_EQ(snapshot->width, 20);
}

// Hears what links are opened.
class LinkListener : public CustomUI {
 public:
  const char* GetClassName() const override { return "BackgroundUI"; }
  bool OnEvent(const UIEvent& event) override {
    if (event.id != UIEventId::kDeepLinkOpened) return false;
    links.push_back(*event.Data<std::string>());
    return true;
  }

  // Static, so that the links can be read after the program has ended and its screens are gone.
  static inline std::vector<std::string> links;
};

// With a server behind it, and the account that this has ready.
class SignedInTest : public testing::Test {
 protected:
  // The members are built before this body runs. The addresses are therefore set after
  // application_ is there, but before RunScripted starts it.
  SignedInTest() {
    UsePrivateHome();
    setenv("QUORLI_API_SERVER", server_.Get("api_server").c_str(), 1);
    setenv("QUORLI_CHAT_SERVER", server_.Get("chat_server").c_str(), 1);
  }

  // Call it from within a step. The calls return before their answers are in, and the ticks let
  // these arrive. The account must have a room and a channel, since the last loop waits for both.
  void SignIn() {
    GameCenter& store = *GetGameCenter();
    store.outbox().Clear();  // another test may have left something
    store.signIn(AuthType::kMember, server_.Get("account"), server_.Get("password"));
    while (store.session_state() == SessionState::kSigningIn) application_.Tick();
    getChatSessionList(store, nullptr);
    while (store.chat_sessions.empty() || store.channels.empty()) application_.Tick();
  }

  // Declared first and so destroyed last: the application is gone before its server.
  ServerProcess server_;
  Application application_;
};

TEST_F(SignedInTest, RoomsAndLinksAreOpenedOnceThereIsAWay) {
  const auto is_in_room = [] {
    const UI* const active = GetUIManager()->active();
    // One side has to be a string_view, or two pointers would be compared instead of the names.
    return active && active->GetClassName() == std::string_view("ChatSessionUI");
  };
  const auto open_from_outside = [&] {
    GetUIManager()->Create<LinkListener>().Open(/*activate=*/false);
    // Nobody is signed in yet, so the link has to be held back. It is delivered after the sign-in.
    application_.OpenDeepLink("somewhere/123");
    application_.Tick();
    EXPECT_TRUE(LinkListener::links.empty());

    SignIn();
    MainFrameUI::Enter();
    const auto& rooms = GetGameCenter()->chat_sessions;
    const auto room = std::ranges::find(rooms, SessionType::kChannelRoom, &ChatSession::type);
    application_.OpenSession((*room)->id);
    while (!is_in_room()) application_.Tick();
  };
  EXPECT_EQ(RunScripted(application_, {open_from_outside}), 0);
  // Exactly one entry: the link is neither lost nor delivered twice.
  EXPECT_EQ(LinkListener::links, std::vector<std::string>{"somewhere/123"});
}

TEST_F(SignedInTest, ClosingTheWindowAsksWhilePhotosAreOnTheirWay) {
  const auto send = [&] {
    SignIn();
    MainFrameUI::Enter();
    Outbox& outbox = GetGameCenter()->outbox();
    const auto address = OutboxAddress::Of(*GetGameCenter()->chat_sessions.At(0));
    const RefPtr<ContentData> photo = address.MakeRecord();
    photo->type = ContentType::kPicture;
    // The same question three times: yes with nothing on its way, no with a photo just sent, and
    // yes again once the person has agreed to lose it.
    EXPECT_TRUE(application_.MayClose());
    outbox.Send(address, {{photo, SourceFile("docs/chat.png")}});
    EXPECT_FALSE(application_.MayClose());
    // The question is on the screen after this tick; without it there may be no YesButton to find.
    application_.Tick();
    GetUIManager()->active()->project().Find("YesButton")->OnClick();
    EXPECT_TRUE(application_.MayClose());
  };
  EXPECT_EQ(RunScripted(application_, {send}), 0);
}

TEST_F(SignedInTest, ClosingTheWindowAsksOnlyForTextsThatDoNotArriveAtOnce) {
  const auto send = [&] {
    SignIn();
    MainFrameUI::Enter();
    Outbox& outbox = GetGameCenter()->outbox();
    const auto address = OutboxAddress::Of(*GetGameCenter()->chat_sessions.At(0));
    const auto write = [&] {
      const RefPtr<ContentData> text = address.MakeRecord();
      text->text = "晚安";
      outbox.Send(address, {{text}});
    };
    write();
    // On a busy machine it may ask before the text is there.
    for (int i = 0; i < 30 && !application_.MayClose(); ++i) continue;
    // No Tick comes between the writing and this check, so the text must have left while MayClose
    // was being asked.
    EXPECT_TRUE(outbox.IsEmpty());
    // From here on a text can't arrive, so the second one must lead to the question.
    server_.Stop();
    write();
    EXPECT_FALSE(application_.MayClose());
    application_.Tick();
    GetUIManager()->active()->project().Find("YesButton")->OnClick();
    EXPECT_TRUE(application_.MayClose());
  };
  EXPECT_EQ(RunScripted(application_, {send}), 0);
}

TEST_F(SignedInTest, TheServerHearsWhatWasReadAtTheVeryEnd) {
  std::string read;
  const auto read_on = [&] {
    SignIn();
    GameCenter& store = *GetGameCenter();
    RefPtr<ChatSession> room;
    for (const RefPtr<ChatSession>& session : store.chat_sessions) {
      // Two messages are marked one after the other below, so a room with a single unread one
      // won't do. If several fit, the last is taken.
      if (session->unread_count > 1) room = session;
    }
    getChatList(store, *room, {});
    while (room->chat_list.empty()) application_.Tick();
    // The second has to wait, since the server was told of the first only now.
    for (size_t from_end : {2, 1}) {
      // Of ten messages, index 8 is marked first and then index 9. What stays in read is the id of
      // the newest.
      read = room->chat_list.At(room->chat_list.size() - from_end)->id;
      room->MarkReadUpTo(read);
    }
  };
  // The step ends right after the second mark, without another tick of its own, so that mark has
  // to go out while the program ends.
  EXPECT_EQ(RunScripted(application_, {read_on}), 0);
  // Signs in separately, to see what the server has stored and not what the program believes.
  TestClient client(server_);
  client.SignIn(1, server_.Get("account"), server_.Get("password"));
  EXPECT_THAT(TextsOf(client.Call("getChatSessionList"), "session_list", "last_read_chat"),
              testing::Contains(read));
}

TEST_F(SignedInTest, AHostSignsItsUserInAndGetsNoTabBar) {
  std::vector<HostState> states;
  // The hook keeps a reference to the local list. It is replaced by an empty one below, before the
  // list is gone.
  SetHostHooks({.on_state = [&](HostState state) { states.push_back(state); }});
  const auto start_hosted = [&] {
    GetUIManager()->FindUI("IntroUI")->Close();
    application_.Start(
        {.uid = server_.Get("account"), .token = server_.Get("password"), .hosted = true});
    GameCenter& store = *GetGameCenter();
    while (store.session_state() == SessionState::kSigningIn) application_.Tick();
    for (int i = 0; i < 3; ++i) application_.Tick();
    const UI* const frame = GetUIManager()->FindUI("MainFrameUI");
    // Leaves just this step, not the whole test; the checks after RunScripted are still made.
    ASSERT_TRUE(frame);
    // Even when asked for, the tab bar must stay hidden in a hosted program.
    MainFrameUI::ShowTabBar(true);
    EXPECT_FALSE(frame->project().Find("TabButton0")->visible());

    application_.SetPushNotifToken("device");
    EXPECT_EQ(store.push_notif_token, "device");
    // With no other screen opened by the test, going back leaves the program, which the host hears
    // as kLeft.
    application_.SendCommand(UIEventId::kBackRequested, 0, {});
  };
  EXPECT_EQ(RunScripted(application_, {start_hosted}), 0);
  SetHostHooks({});
  // Checks number and order: one sign-in, then one leaving, and nothing else in between.
  EXPECT_THAT(states, testing::ElementsAre(HostState::kSignedIn, HostState::kLeft));
}

}  // namespace
}  // namespace quorli
