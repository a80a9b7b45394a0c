// Signing in and out.

#include <utility>

#include "app/backend/game_center.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
bool GameCenter::IsTestUser() const {
  return IsSignedIn() && !test_user_id_.empty() && GetUid() == test_user_id_;
}

bool GameCenter::SignInWithToken() {
  const bool may_sign_in =
      session_state_ == SessionState::kSignedOut || session_state_ == SessionState::kFailed;
  if (!may_sign_in || otp_.empty()) return false;
  signIn(AuthType::kToken, GetUid(), otp_);
  return true;
}

void GameCenter::signIn(AuthType type, const std::string& aid, const std::string& token) {
  has_renewed_ = false;
  StartSignIn(type, aid, token);
}

void GameCenter::StartSignIn(AuthType type, const std::string& aid, const std::string& token) {
  const bool is_under_way = session_state_ == SessionState::kSigningIn || IsSignedIn() ||
                            new_account_pending_ || bind_account_pending_;
  if (is_under_way) return;
  const auto request = MakeRequest("signIn", kSignature,
                                   {{"auth_type", type},
                                    {"aid", aid},
                                    {"token", token},
                                    {"device_id", host_.device_id},
                                    {"device_token", GetDeviceToken()},
                                    {"device_type", kDeviceType},
                                    {"notif_sound", play_notif_sound}});
  const SessionState state_before = std::exchange(session_state_, SessionState::kSigningIn);
  const AuthType type_before = std::exchange(auth_type_, type);
  sign_in_ = request;
  if (!Send(request, true, [=, this](Answer& answer) { OnSignInAnswered(answer, aid, token); })) {
    session_state_ = state_before;
    auth_type_ = type_before;
  }
}

void GameCenter::OnSignInAnswered(Answer& answer, const std::string& aid,
                                  const std::string& token) {
  // The user may have given up meanwhile, or tried again.
  if (answer.request != sign_in_) return;
  sign_in_ = nullptr;
  if (!answer.is_valid) {
    session_state_ = SessionState::kFailed;
    return;
  }
  switch (answer.state) {
    case Answer::kDone:
      BeginSession(answer.node);
      if (auth_type_ == AuthType::kMember) saved_login_ = {aid, token};
      SaveState();
      ClearPendingFlags();
      ConnectMessenger();
      searchChannels("", /*is_serial=*/false, /*has_joined=*/true);
      break;
    case Answer::kSessionOver:
      session_state_ = SessionState::kEnded;
      break;
    case 3:
      session_state_ = SessionState::kDenied;
      break;
    case 5:
      session_state_ = SessionState::kRenew;
      RenewAccount(answer.node, aid, token);
      break;
    default:
      session_state_ = SessionState::kRefused;
  }
}

void GameCenter::BeginSession(const DocNode& answer) {
  std::string uid = GetUid();
  answer.ReadField("uid", uid);
  if (uid != GetUid()) {
    outbox_.Clear();
    ResetUserData();
  }
  if (const DocNode* node = answer.Find("user")) user.ReadNode(*node);
  user.uid = uid;
  answer.ReadField("is_verified", user.is_verified);
  answer.ReadField("is_nimbra_member", user.is_nimbra_member);
  answer.ReadField("otp", otp_);
  answer.ReadField("key", key_);
  answer.ReadField("daily_coins", daily_rewards_.coins);
  answer.ReadField("daily_rods", daily_rewards_.rods);
  session_state_ = SessionState::kSignedIn;
}

// Once for each time that the user signs in: a server that never has enough must not keep the
// program busy for ever.
void GameCenter::RenewAccount(const DocNode& answer, const std::string& aid,
                              const std::string& token) {
  if (std::exchange(has_renewed_, true)) return;
  bool need_relogin = false;
  answer.ReadField("need_relogin", need_relogin);
  if (auth_type_ == AuthType::kMember && need_relogin) StartSignIn(auth_type_, aid, token);
  if (auth_type_ == AuthType::kRenewed) newAccount(auth_type_, aid, token, "", /*test=*/false);
}

void GameCenter::ResetSession() {
  setPushNotifToken(/*clear=*/true);
  session_state_ = SessionState::kSignedOut;
  sign_in_ = nullptr;
  otp_.clear();
  new_account_pending_ = false;
  bind_account_pending_ = false;
  submit_pending_ = false;
  daily_rewards_ = {};
  messenger_->Logout();
}

CallHandle GameCenter::newAccount(AuthType type, const std::string& aid, const std::string& token,
                                  const std::string& name, bool test) {
  if (!new_account_pending_) ResetSession();
  return AskOnce(new_account_pending_, {"newAccount", kBusy, UIEventId::kNewAccountAnswered, test},
                 {{"auth_type", type},
                  {"aid", aid},
                  {"token", token},
                  {"name", name},
                  {"device_id", host_.device_id},
                  {"device_token", GetDeviceToken()},
                  {"device_type", kDeviceType},
                  {"is_version", IsTestUser()},
                  {"is_test", test},
                  {"is_nimbra", true}},
                 [=, this](Answer& answer) {
                   if (!test) BeginAccount(answer.node, type, {aid, token});
                 });
}

void GameCenter::BeginAccount(const DocNode& answer, AuthType type, const SavedLogin& login) {
  outbox_.Clear();
  ResetUserData();
  answer.ReadField("user_sn", user.uid);
  answer.ReadField("otp", otp_);
  answer.ReadField("is_nimbra_member", user.is_nimbra_member);
  const bool has_password = type == AuthType::kMember || type == AuthType::kRenewed;
  if (has_password) saved_login_ = login;
  if (type == AuthType::kRenewed) StartSignIn(type, login.account, login.password);
  SaveState();
}

CallHandle GameCenter::deleteAccount() {
  return Ask({"deleteAccount", kSigned, UIEventId::kDeleteAccountAnswered});
}

CallHandle GameCenter::setPushNotifToken(bool clear) {
  if (!IsSignedIn()) return {};
  return Start(MakeRequest("setPushNotifToken", kSigned,
                           {{"device_token", clear ? "" : push_notif_token},
                            {"device_type", kDeviceType},
                            {"notif_sound", play_notif_sound}}));
}

CallHandle GameCenter::appBuild() {
  return Ask({"appBuild", kAnyState, UIEventId::kAppBuildAnswered}, {}, [this](Answer& answer) {
    answer.node.ReadField("app_build", app_build);
    answer.node.ReadField("review_build", review_build);
    answer.node.ReadField("quiz_enabled", quiz_enabled);
    answer.node.ReadField("edu_enabled", edu_enabled);
    answer.node.ReadField("test_user_id", test_user_id_);
  });
}

std::string GameCenter::GetDeviceToken() const {
  return receive_push_notif ? push_notif_token : "";
}

DailyRewards GameCenter::TakeDailyRewards() {
  return IsSignedIn() ? std::exchange(daily_rewards_, {}) : DailyRewards();
}

}  // namespace quorli
