/*
 * Fills in the registration form by clicks and keys, then checks what reaches the server and when
 * the form closes. The fixture slides the form over a test page, which records the form's result
 * in its answers. Registration takes two requests, newAccount and then signIn, and the form may
 * close only after the second has succeeded.
 */
#include "app/screens/account/register_ui.h"

#include "kit/ui/controls/edit.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {
namespace {

class RegisterTest : public ScreenTest {
 protected:
  RegisterTest() {
    page_.SlideOutTo(form_);
    stage_.Wait(1);
  }

  void Fill(const std::string& mail, const std::string& password, const std::string& again) {
    for (const auto& [field, text] :
         {std::pair("AccountEdit", mail), {"PassEdit", password}, {"ConfirmEdit", again}}) {
      // Typing adds to what a field holds, so text from an earlier round is removed first.
      form_.project().Find<KW_Edit>(field)->SetText("");
      Do(std::string("click=") + field);
      Do("type=" + text);
    }
  }

  TestPage& page_ = Open<TestPage>();
  // Declared after page_ because members are initialized in order and the form is made as that
  // page's child.
  RegisterUI& form_ = MakeChild<RegisterUI>(page_);
};

TEST_F(RegisterTest, SendsOnlyWhatCanBeAnAccount) {
  // Covers bad addresses, then passwords that are empty, too short, without digits, without
  // letters or twenty characters long, then repetitions that are missing or different.
  const std::vector<std::vector<std::string>> refused = {
      {"", "abcd1234", "abcd1234"},
      {"me", "abcd1234", "abcd1234"},
      {"me@example.com", "", ""},
      {"me@example.com", "abc1234", "abc1234"},
      {"me@example.com", "abcdefgh", "abcdefgh"},
      {"me@example.com", "12345678", "12345678"},
      {"me@example.com", "taipeisummer2026rain", "taipeisummer2026rain"},
      {"me@example.com", "abcd1234", ""},
      {"me@example.com", "abcd1234", "abcd1235"},
  };
  for (const auto& form : refused) {
    Fill(form[0], form[1], form[2]);
    Do("click=NextButton");
    EXPECT_THAT(server_.waiting(), testing::IsEmpty()) << form[0] << " " << form[1];
  }
  Fill("me @example.com", "abcd 1234", "abcd-1234");  // blanks and signs aren't taken
  Do("click=NextButton");
  const HTTPRequest* const request = server_.Find("newAccount");
  ASSERT_TRUE(request);
  EXPECT_EQ(*request->GetParam("aid"), "me@example.com");
  // The name is the part of the address before the @ sign.
  EXPECT_EQ(*request->GetParam("name"), "me");
}

TEST_F(RegisterTest, SignsInWithTheNewAccount) {
  Fill("me@example.com", "abcd1234", "abcd1234");
  Do("click=VerifyButton");
  Answer("newAccount");
  Do("click=NextButton");
  Answer("newAccount", R"("state":3)");
  EXPECT_TRUE(form_.IsVisible());

  // After a refusal the same button sends the request again, with nothing retyped.
  Do("click=NextButton");
  Answer("newAccount", R"("uid":"1000000002","otp":"otp1","key":"key1")");
  EXPECT_TRUE(form_.IsVisible()) << "until the server has let them in";
  Answer("signIn");
  EXPECT_FALSE(form_.IsVisible());
  EXPECT_THAT(page_.answers, testing::ElementsAre("RegisterUI=1"));
  EXPECT_FALSE(store_.remember_pwd) << "nobody was asked";
}

}  // namespace
}  // namespace quorli
