/*
 * Plays whole sign-ins against a scripted server: by password, by a login kept from an earlier
 * run, by a new registration and through another service's account. A test opens the choice
 * screen, acts through clicks and keys, then answers the waiting requests in the order in which
 * the screens send them. Success shows as the main frame being open, reached after a signIn answer
 * with a verified session. Where the phone number is still unproved or the account is not yet
 * bound, further screens come in between and a second signIn follows.
 */
#include "app/core/overlays/notice_ui.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/account/login_select_ui.h"
#include "kit/ui/controls/edit.h"
#include "platform/fb_friend_fetcher.h"
#include "platform/internet_state.h"
#include "tests/app/core/screen_fixture.h"
#include "texts/account.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::Not;

// Reports a network whatever the state of the machine's own, so that failures come from the
// scripted server.
class Network : public InternetState {
 public:
  bool IsReachable() const override { return true; }
};

// A provider whose page says at once what the test wants.
class TestFetcher : public FBFriendFetcher {
 public:
  explicit TestFetcher(SocialProvider provider) : FBFriendFetcher(std::move(provider)) {}
  void Login() override {
    // The person is filled in before the state changes, so whoever reacts to kSignedIn finds the
    // profile there already.
    own_ = person;
    SetState(outcome);
  }
  void Logout() override { SetState(State::kSignedOut); }
  void FetchProfile() override {}
  void FetchFriends() override {}
  void PostFeed() override {}
  std::optional<std::string> GetAccessToken() const override {
    // The token carries the provider's name, as in "google-token", so a test can tell from a
    // request whose login was used.
    return GetState() == State::kSignedIn ? std::optional(GetProvider() + "-token") : std::nullopt;
  }

  // Static because the factory creates the fetcher and a test has no object to set them on. They
  // outlive a test, so the fixture's constructor sets both again.
  static inline State outcome;
  static inline Person person;
};

class SignInTest : public ScreenTest {
 protected:
  SignInTest() {
    InternetState::Install(std::make_unique<Network>());
    FBFriendFetcher::Install([](HTTPConnection&, SocialProvider provider) {
      return std::make_unique<TestFetcher>(std::move(provider));
    });
    FBFriendFetcher::SetUp(server_, {{"facebook", "", ""}, {"google", "", ""}});
    TestFetcher::outcome = FBFriendFetcher::State::kSignedIn;
    TestFetcher::person = {"77", "小薇", "wei@example.com", "", "", "", ""};
    GiveMainFramePages();
  }
  ~SignInTest() override { RemoveServices(); }

  void OpenLoginForm() {
    Open<LoginSelectUI>();
    Do("click=MemberButton");
    stage_.Wait(1);
  }

  // A screen that was never made or has been removed counts as not seen.
  bool Sees(const std::string& screen) {
    const UI* const found = stage_.manager().FindUI(screen);
    return found && found->IsVisible();
  }
  bool SeesControl(const std::string& screen, const std::string& control) {
    // Needs the screen and the control to exist, unlike Sees, since both results are dereferenced.
    return stage_.manager().FindUI(screen)->project().Find(control)->visible();
  }
  // An unsent call and an absent parameter both read as "", so comparing with "" can't tell them
  // apart from an empty value.
  std::string Sent(const std::string& call, const std::string& name) {
    const HTTPRequest* const request = server_.Find(call);
    const std::string* const value = request ? request->GetParam(name) : nullptr;
    return value ? *value : "";
  }
  // The answer to who may come in.
  static std::string Session(const std::string& more = R"("is_verified":1,"is_nimbra_member":1)") {
    // The text ends in a comma, so more has to bring at least one field and no comma of its own in
    // front.
    return R"("uid":"1000000001","otp":"otp1","key":"key1",)" + more;
  }
};

// The two fields are filled in once, and Enter then sends the same form again after every refusal.
// That works only if a failed attempt leaves both fields and the focus usable.
TEST_F(SignInTest, EveryRefusalIsExplained) {
  OpenLoginForm();
  Do("type=me@example.com");
  Do("key=enter");
  Do("type=secret12");
  // State 3 comes twice running: the second wrong password has to be explained like the first.
  const std::vector<std::pair<const char*, int32_t>> refusals = {
      {R"("state":3)", Text::WrongPassword},  {R"("state":3)", Text::WrongPassword},
      {R"("state":5)", Text::UnknownAccount}, {R"("state":2)", Text::SignInExpired},
      {R"("state":0)", Text::SignInFailed},   {R"("state":10)", Text::SignInFailed},
      {R"("state":429)", Text::SignInFailed},
  };
  for (const auto& [answer, text] : refusals) {
    Do("key=enter");
    stage_.Wait(0.1f);
    Answer("signIn", answer);
    EXPECT_EQ(ReadMessage(), GetText(text)) << answer;
  }
  using Fault = HTTPRequest::Fault;
  // Here the request itself fails. An HTTP code of 429 reads as a lost connection, while a "state"
  // of 429 inside an answer, as above, reads as a failed sign-in. A named fault such as
  // kUnknownHost decides the text even when the code is 0.
  const struct {
    int http_code;
    Fault fault;
    int32_t text;
  } failures[] = {
      {0, Fault::kNone, Text::NoConnection},
      {200, Fault::kNone, Text::NoConnection},  // the line broke in the middle of the answer
      {503, Fault::kNone, Text::NoConnection},
      {429, Fault::kNone, Text::NoConnection},
      {404, Fault::kNone, Text::NoSuchServer},
      {0, Fault::kUnknownHost, Text::NoSuchServer},
      {0, Fault::kCertificate, Text::ServerNotTrusted},
      {405, Fault::kNeedsHttps, Text::ServerNeedsHttps},
  };
  for (const auto& [http_code, fault, text] : failures) {
    Do("key=enter");
    stage_.Wait(0.1f);
    server_.Fail("signIn", http_code, fault);
    stage_.Wait(0.1f);
    EXPECT_EQ(ReadMessage(), GetText(text)) << http_code;
  }

  // Nothing had to be typed again.
  EXPECT_EQ(Sent("signIn", "aid"), "me@example.com");
  EXPECT_EQ(Sent("signIn", "token"), "secret12");
}

TEST_F(SignInTest, AFieldSaysWhatItDoesNotTake) {
  NoticeUI& notice = Open<NoticeUI>();
  OpenLoginForm();
  // Refused characters are dropped one by one and the rest is kept: "Pa$$ w0rd!" loses both dollar
  // signs, the blank and the exclamation mark and becomes "Paw0rd".
  const struct {
    std::string field, typed, kept;
    std::string notice;
  } cases[] = {{"PassEdit", "Pa$$ w0rd!", "Paw0rd", GetText(Text::PasswordCharacterRefused)},
               {"AccountEdit", "me @例.tw", "me@.tw", GetText(Text::MailCharacters)}};
  for (const auto& c : cases) {
    Do("click=" + c.field);
    Do("type=" + c.typed);
    stage_.Wait(0.1f);
    EXPECT_EQ(stage_.manager().FindUI("MemberLoginUI")->project().Find<KW_Edit>(c.field)->text(),
              c.kept);
    EXPECT_EQ(notice.project().Find<KW_Label>("TextLabel")->caption(), c.notice);
  }
}

TEST_F(SignInTest, TheFormRemembersWhatTheUserWants) {
  SignIn();
  // Ends the session but leaves the saved login, which is the state in which a returning user
  // finds the form.
  store_.ResetSession();
  store_.remember_pwd = false;
  OpenLoginForm();
  UI& form = *stage_.manager().FindUI("MemberLoginUI");
  EXPECT_EQ(form.project().Find<KW_Edit>("AccountEdit")->text(), "me@example.com");
  EXPECT_EQ(form.project().Find<KW_Edit>("PassEdit")->text(), "");
  EXPECT_FALSE(SeesControl("MemberLoginUI", "EyeButton"));
  // No click is needed first: with the account filled in, typing goes to the password field. The
  // blank and the hyphen are dropped.
  Do("type=a b-1");
  EXPECT_EQ(form.project().Find<KW_Edit>("PassEdit")->text(), "ab1");
  EXPECT_EQ(form.project().Find<KW_Edit>("PassEdit")->password_char(), "*");
  Do("click=EyeButton");
  // An empty password_char means that the text is shown as it is.
  EXPECT_EQ(form.project().Find<KW_Edit>("PassEdit")->password_char(), "");
  EXPECT_TRUE(form.project().Find<KW_Edit>("PassEdit")->focused());

  // The switches turn over what the store holds at once, without a sign-in: the account was
  // remembered and the password was not, and now it is the other way round.
  Do("click=AccountSwitch");
  Do("click=PassSwitch");
  EXPECT_FALSE(store_.remember_account);
  EXPECT_TRUE(store_.remember_pwd);
}

// The eye is offered once the field holds nothing but what was typed on this form. A password
// filled in from the store stays covered, even after part of it has been deleted.
TEST_F(SignInTest, OnlyATypedPasswordCanBeUncovered) {
  SignIn();
  store_.ResetSession();
  OpenLoginForm();
  const auto has_eye = [&] { return SeesControl("MemberLoginUI", "EyeButton"); };
  EXPECT_FALSE(has_eye());
  Do("key=backspace");
  EXPECT_FALSE(has_eye()) << "the rest of it was kept";
  Do("type=x");
  EXPECT_TRUE(has_eye());
  const UI& form = *stage_.manager().FindUI("MemberLoginUI");
  EXPECT_EQ(form.project().Find<KW_Edit>("PassEdit")->text(), "x") << "in place of the kept one";
  Do("click=ClearPassPanel");
  EXPECT_FALSE(has_eye());
}

TEST_F(SignInTest, WhoWasHereBeforeIsNotAsked) {
  store_.newAccount(AuthType::kMember, "me@example.com", "secret12", "me", /*test=*/false);
  server_.Answer("newAccount", R"("user_sn":"1000000001","otp":"kept")");
  Open<LoginSelectUI>();
  // The one-time value kept from newAccount goes out as the token, not the password, and it does
  // so on opening, without a click.
  EXPECT_EQ(Sent("signIn", "token"), "kept");
  EXPECT_FALSE(SeesControl("LoginSelectUI", "MemberButton"));
  Answer("signIn", Session());
  EXPECT_TRUE(MainFrameUI::Get());
  EXPECT_FALSE(stage_.manager().FindUI("LoginSelectUI"));
}

TEST_F(SignInTest, WhoWasHereBeforeIsInWhenTheNetworkComesUp) {
  store_.newAccount(AuthType::kMember, "me@example.com", "secret12", "me", /*test=*/false);
  server_.Answer("newAccount", R"("user_sn":"1000000001","otp":"kept")");
  Open<LoginSelectUI>();
  // Failures of an attempt nobody asked for are silent, and a new attempt follows within each wait
  // of 6. There is no wait after the third, so the next signIn is the one that the click causes.
  for (int attempt = 0; attempt < 3; ++attempt) {
    server_.Fail("signIn", 0, HTTPRequest::Fault::kUnknownHost);
    stage_.Wait(0.1f);
    EXPECT_TRUE(SeesControl("LoginSelectUI", "WaitingLabel"));
    EXPECT_EQ(ReadMessage(), "");
    if (attempt < 2) stage_.Wait(6);
  }
  Do("click=MemberButton");
  server_.Fail("signIn", 0, HTTPRequest::Fault::kUnknownHost);
  stage_.Wait(0.1f);
  // The same fault is explained now, because this time the user asked to sign in.
  EXPECT_EQ(ReadMessage(), GetText(Text::NoSuchServer));
  Do("key=enter");
  stage_.Wait(6);
  Answer("signIn", Session());
  EXPECT_TRUE(MainFrameUI::Get());
}

TEST_F(SignInTest, AnOldSessionLeadsToTheChoice) {
  store_.newAccount(AuthType::kMember, "me@example.com", "secret12", "me", /*test=*/false);
  server_.Answer("newAccount", R"("user_sn":"1000000001","otp":"kept")");
  Open<LoginSelectUI>();
  Answer("signIn", R"("state":2)");
  EXPECT_EQ(ReadMessage(), GetText(Text::SignInExpired));
  // The choice was hidden while the kept login was tried and has to come back once that is
  // refused.
  EXPECT_TRUE(SeesControl("LoginSelectUI", "MemberButton"));
}

TEST_F(SignInTest, ANewcomerProvesAPhoneNumberAndIsIn) {
  Open<LoginSelectUI>();
  Do("click=RegisterButton");
  stage_.Wait(1);
  ASSERT_TRUE(Sees("AboutUI"));
  Do("key=enter");
  stage_.Wait(1);
  // Enter moves on from field to field and, after the repeated password, sends the form.
  for (const char* step : {"type=me@example.com", "key=enter", "type=secret12", "key=enter",
                           "type=secret12", "key=enter"}) {
    Do(step);
  }
  Answer("newAccount", R"("user_sn":"1000000001","otp":"otp0","is_nimbra_member":1)");
  stage_.Wait(1);
  Answer("signIn", Session(R"("is_verified":0,"is_nimbra_member":1)"));
  stage_.Wait(1);
  ASSERT_TRUE(Sees("PhoneVerifyUI"));
  // The server has accepted the login, but with is_verified 0 the store must not count it as
  // signed in yet.
  EXPECT_FALSE(store_.IsSignedIn());

  Do("type=+0912 345678");
  Do("key=enter");
  // The plus sign and the blank are dropped from what was typed.
  EXPECT_EQ(Sent("verifyPhone", "phone_number"), "0912345678");
  EXPECT_EQ(Sent("verifyPhone", "otp"), "otp1") << "of the session that has ended";
  Answer("verifyPhone");
  EXPECT_EQ(ReadMessage(), GetText(Text::CodeSent));
  // The button for asking again goes away once a code has been sent. It is looked for again after
  // the long wait further down.
  EXPECT_FALSE(SeesControl("PhoneVerifyUI", "VerifyButton"));
  // Two rounds show that the code can be mailed again. ReadMessage also accepts the offer it
  // reads, which is what lets the request go out.
  for (int mail = 0; mail < 2; ++mail) {
    Do("click=UseEmailLabel");
    EXPECT_EQ(ReadMessage(), GetText(Text::OfferCodeByMail));
    EXPECT_EQ(Sent("verifyPhone", "allow_email"), "1");
    Answer("verifyPhone");
    EXPECT_EQ(ReadMessage(), GetText(Text::CodeMailed));
  }
  Do("type=111111");
  Do("key=enter");
  Answer("verifyPhone", R"("state":12)");
  EXPECT_EQ(ReadMessage(), GetText(Text::WrongCode));
  Do("click=NextButton");
  Answer("verifyPhone", R"("state":429)");
  EXPECT_EQ(ReadMessage(), ExplainFailure({.state = 429}));
  stage_.Wait(21);
  EXPECT_TRUE(SeesControl("PhoneVerifyUI", "VerifyButton"));
  Do("click=NextButton");
  Answer("verifyPhone");
  EXPECT_EQ(ReadMessage(), GetText(Text::PhoneVerified));
  stage_.Wait(1);
  // The password typed at registration is still at hand after the detour through the phone number,
  // so nobody has to enter it again.
  EXPECT_EQ(Sent("signIn", "token"), "secret12");
  Answer("signIn", Session());
  EXPECT_TRUE(MainFrameUI::Get());
}

// The program was killed while it asked for the number.
TEST_F(SignInTest, WhoProvesAPhoneNumberInALaterRunIsIn) {
  store_.newAccount(AuthType::kMember, "me@example.com", "secret12", "me", /*test=*/false);
  server_.Answer("newAccount", R"("user_sn":"1000000001","otp":"kept")");
  Open<LoginSelectUI>();
  Answer("signIn", Session(R"("is_verified":0,"is_nimbra_member":1)"));
  stage_.Wait(1);
  Do("type=0912345678");
  Do("key=enter");
  Answer("verifyPhone");
  Do("key=enter");
  Do("type=111111");
  Do("key=enter");
  Answer("verifyPhone");
  EXPECT_EQ(ReadMessage(), GetText(Text::PhoneVerified));
  stage_.Wait(1);
  // No password was typed in this run, so the value from the latest session is used: "otp1", no
  // longer the "kept" one that opened it.
  EXPECT_EQ(Sent("signIn", "token"), "otp1");
  Answer("signIn", Session());
  EXPECT_TRUE(MainFrameUI::Get());
}

TEST_F(SignInTest, WhoDoesNotVerifyIsBackAtTheForm) {
  OpenLoginForm();
  for (const char* step : {"type=me@example.com", "key=enter", "type=secret12", "key=enter"}) {
    Do(step);
  }
  Answer("signIn", Session(R"("is_verified":0)"));
  stage_.Wait(1);
  ASSERT_TRUE(Sees("PhoneVerifyUI"));
  Do("click=BackButton");
  stage_.Wait(1);
  EXPECT_TRUE(Sees("MemberLoginUI"));
  // Going back gives up the half-open session, so the form starts from a clean state.
  EXPECT_EQ(store_.session_state(), SessionState::kSignedOut);
}

// The first signIn is refused as unknown, so an account is made under the provider's name for the
// person and signed in. That session has no is_nimbra_member, which leads on to bindAccount.
TEST_F(SignInTest, AnotherServicesAccountBecomesOneOfOurs) {
  NoticeUI& notice = Open<NoticeUI>();
  Open<LoginSelectUI>();
  Do("click=GoogleButton");
  stage_.Wait(0.1f);
  EXPECT_EQ(Sent("signIn", "token"), "google-token");
  Answer("signIn", R"("state":5)");
  EXPECT_EQ(Sent("newAccount", "name"), "小薇");
  Answer("newAccount", R"("user_sn":"1000000001","otp":"otp0")");
  Answer("signIn", Session(R"("is_verified":1)"));
  EXPECT_EQ(Sent("bindAccount", "email"), "wei@example.com");

  // The address belongs to an account here: its password joins the two.
  Answer("bindAccount", R"("state":6)");
  stage_.Wait(1);
  ASSERT_TRUE(Sees("NimbraBindingUI"));
  // This field takes more than the sign-in form does: the blank and the tilde stay, while 密 and é
  // are dropped, leaving "se cret~12".
  Do("type=se cr密et~é12");
  stage_.Wait(0.1f);
  EXPECT_EQ(notice.project().Find<KW_Label>("TextLabel")->caption(),
            GetText(Text::MemberPasswordCharacters));
  Do("key=enter");
  EXPECT_EQ(Sent("bindAccount", "auth_type"), "6");
  EXPECT_EQ(Sent("bindAccount", "token"), "se cret~12");
  Answer("bindAccount", R"("state":6)");
  // State 6 first meant that the address has an account here. After a password has been given, the
  // same state means that the password is wrong.
  EXPECT_EQ(ReadMessage(), GetText(Text::WrongPassword));
  Do("key=enter");
  Answer("bindAccount", R"("is_nimbra_member":1)");
  stage_.Wait(1);
  EXPECT_EQ(Sent("signIn", "auth_type"), "3");
  Answer("signIn", Session());
  EXPECT_TRUE(MainFrameUI::Get());
}

TEST_F(SignInTest, WhoHasNoAddressIsAskedForOne) {
  // Changed after the constructor has run and before the login copies it. The next test's
  // constructor puts the address back.
  TestFetcher::person.email = "";
  Open<LoginSelectUI>();
  Do("click=FacebookButton");
  stage_.Wait(0.1f);
  Answer("signIn", Session(R"("is_verified":1)"));
  Answer("bindAccount", R"("state":6)");
  stage_.Wait(1);
  Do("type=wei@example.com");
  Do("key=enter");
  EXPECT_EQ(Sent("bindAccount", "email"), "wei@example.com");
  // Without a password to prove the account, the provider's own token goes along with the typed
  // address.
  EXPECT_EQ(Sent("bindAccount", "token"), "facebook-token");
  const std::vector<std::pair<const char*, int32_t>> refusals = {
      {R"("state":4)", Text::SocialLoginExpired},
      {R"("state":5)", Text::AddressIsTaken},
      {R"("state":6)", Text::AddressNotAccepted},
      {R"("state":12)", Text::BindingFailed},
  };
  // Each round answers the request that is already waiting, and the Enter at its end sends the one
  // for the next round.
  for (const auto& [answer, text] : refusals) {
    Answer("bindAccount", answer);
    EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(text))) << answer;
    Do("key=enter");
  }
}

TEST_F(SignInTest, AProviderMayRefuse) {
  using State = FBFriendFetcher::State;
  Open<LoginSelectUI>();
  const std::vector<std::pair<State, std::string>> outcomes = {
      {State::kFailed, GetText(Text::SocialSignInFailed)},
      {State::kNoNetwork, GetText(Text::NoConnection)},
      {State::kCancelled, ""},
  };
  for (const auto& [outcome, message] : outcomes) {
    TestFetcher::outcome = outcome;
    Do("click=FacebookButton");
    stage_.Wait(0.1f);
    EXPECT_EQ(ReadMessage(), message);
    // Whatever the outcome, the fetcher has to end up signed out so that the next click can start
    // a new login.
    EXPECT_EQ(FBFriendFetcher::GetInstance()->GetState(), State::kSignedOut);
  }
  EXPECT_THAT(server_.waiting(), Not(Contains("signIn")));
}

TEST_F(SignInTest, AnOldProgramAsksForItsUpdate) {
  LoginSelectUI& choice = Open<LoginSelectUI>();
  Answer("appBuild", R"("app_build":199881)");
  EXPECT_EQ(ReadMessage(), "");
  // Showing the screen again asks for the build once more. The first answer, 199881, brought no
  // message; 199882 is one higher and does.
  choice.SetVisible(false);
  choice.SetVisible(true);
  Answer("appBuild", R"("app_build":199882)");
  EXPECT_TRUE(Sees("MessageBox"));
}

}  // namespace
}  // namespace quorli
