/*
 * Drives the two password forms, one for a forgotten password and one for a new password, through
 * typed keys, clicks and scripted server answers. Each form is opened as a child of a plain test
 * page, and that page being visible again is the sign that the form has finished. A refusal has to
 * leave the form open and usable, so the tests send again from the same form after each one.
 */
#include "app/screens/account/change_passwd_ui.h"
#include "app/screens/account/reset_passwd_ui.h"
#include "kit/ui/controls/edit.h"
#include "tests/app/core/screen_fixture.h"
#include "texts/account.h"

namespace quorli {
namespace {

class PasswordTest : public ScreenTest {
 protected:
  template <typename Form>
  Form& OpenForm() {
    auto& form = MakeChild<Form>(page_);
    page_.SlideOutTo(form);
    stage_.Wait(1);
    return form;
  }

  TestPage& page_ = Open<TestPage>();
};

TEST_F(PasswordTest, AForgottenOneComesToThePhone) {
  auto& form = OpenForm<ResetPasswdUI>();
  Do("key=enter");
  // An empty address is stopped in the form, before a request is made.
  EXPECT_THAT(server_.waiting(), testing::IsEmpty());
  Do("type=me@example.com");
  for (const char* refusal : {R"("state":3)", R"("state":0)"}) {
    Do("key=enter");
    Answer("findPassword", refusal);
    EXPECT_NE(ReadMessage(), "");
    EXPECT_TRUE(form.IsVisible());
  }
  Do("key=enter");
  Answer("findPassword", R"("phone_number":"0912345678")");
  // The first three and last three digits stay readable: 0912345678 is shown as 091****678.
  EXPECT_THAT(ReadMessage(), testing::HasSubstr("091****678"));
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
}

TEST_F(PasswordTest, OrByMailWhenTheUserWants) {
  OpenForm<ResetPasswdUI>();
  Do("type=me@example.com");
  for (const char* answer : {"CancelButton", "OkButton"}) {
    // On the second round this shows that cancelling the offer in the first sent no mail request.
    EXPECT_FALSE(server_.Find("resetNimbraPassword"));
    Do("click=SubmitButton");
    Answer("findPassword", R"("state":5)");
    Do(std::string("click=") + answer);
  }
  EXPECT_EQ(*server_.Find("resetNimbraPassword")->GetParam("email"), "me@example.com");
  Answer("resetNimbraPassword", R"("state":0)");
  // Whose phone it was doesn't matter then.
  Do("click=UseEmailButton");
  Answer("resetNimbraPassword");
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
}

TEST_F(PasswordTest, ANewOneIsTypedTwice) {
  SignIn();
  OpenForm<ChangePasswdUI>();
  // In order: nothing at all, seven characters, letters without a digit, and a repetition that
  // differs in its last character.
  const std::vector<std::pair<std::string, std::string>> refused = {
      {"", ""}, {"abc1234", "abc1234"}, {"abcdefgh", "abcdefgh"}, {"abcd1234", "abcd1235"}};
  const auto fill = [&](const std::string& password, const std::string& again) {
    for (const auto& [field, text] : {std::pair("PassEdit", password), {"ConfirmEdit", again}}) {
      stage_.manager().FindUI("ChangePasswdUI")->project().Find<KW_Edit>(field)->SetText(text);
    }
    Do("click=SubmitButton");
  };
  for (const auto& [password, again] : refused) {
    fill(password, again);
    EXPECT_FALSE(server_.Find("modifyPassword")) << password;
  }
  fill("abcd1234", "abcd1234");
  Answer("modifyPassword", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::PasswordNotChanged)));
  fill("abcd1234", "abcd1234");
  Answer("modifyPassword");
  EXPECT_EQ(ReadMessage(), GetText(Text::PasswordChanged));
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
  // The saved login has to follow the change, or the next sign-in would use the old password.
  EXPECT_EQ(store_.GetSavedLogin().password, "abcd1234");
}

}  // namespace
}  // namespace quorli
