/*
 * Registers the account screens as samples. Most open through OpenSignedOut, which ends the sample
 * store's session first; changing the password keeps the session, and the binding screen comes in
 * three variants with different arguments.
 */
#include "app/screens/account/change_passwd_ui.h"
#include "app/screens/account/intro_ui.h"
#include "app/screens/account/login_select_ui.h"
#include "app/screens/account/member_login_ui.h"
#include "app/screens/account/nimbra_binding_ui.h"
#include "app/screens/account/phone_verify_ui.h"
#include "app/screens/account/register_ui.h"
#include "app/screens/account/reset_passwd_ui.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// Without extra arguments an instance already has the signature that the table stores, so it is
// listed directly; screens that take arguments are wrapped in a lambda.
template <typename Screen, typename... Args>
void OpenSignedOut(UIManager& manager, Args... args) {
  // A newly made sample store is signed in, so the session has to be reset before the screen is
  // created.
  GetSampleStore().ResetSession();
  manager.Create<Screen>(args...).Open();
}

const SampleRegistration kSamples({
    {"introui", OpenSignedOut<IntroUI>},
    {"loginselectui", OpenSignedOut<LoginSelectUI>},
    {"memberloginui", OpenSignedOut<MemberLoginUI>},
    {"registerui", OpenSignedOut<RegisterUI>},
    {"resetpasswdui", OpenSignedOut<ResetPasswdUI>},
    {"phoneverifyui", OpenSignedOut<PhoneVerifyUI>},
    {"changepasswdui",
     [](UIManager& manager) {
       // Called only for its effect: it makes sure that the signed-in store exists before the
       // screen does.
       GetSampleStore();
       manager.Create<ChangePasswdUI>().Open();
     }},
    {"nimbrabindingui1",
     [](UIManager& manager) {
       OpenSignedOut<NimbraBindingUI>(manager, AuthType::kGoogle, "christopher@mail.example.com");
     }},
    {"nimbrabindingui2",
     [](UIManager& manager) {
       // Shows the screen for a member sign-in with an explicit reason, which the other two
       // variants don't pass.
       OpenSignedOut<NimbraBindingUI>(manager, AuthType::kMember, "christopher@mail.example.com",
                                      NimbraBindingUI::Reason::kConfirmMember);
     }},
    {"nimbrabindingui3",
     [](UIManager& manager) { OpenSignedOut<NimbraBindingUI>(manager, AuthType::kGoogle, ""); }},
});

}  // namespace
}  // namespace quorli
