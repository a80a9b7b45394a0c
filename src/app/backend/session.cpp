// Signing in and out.

#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

// Tells StartSignIn why an answer wasn't valid. A fault that the request itself reports goes
// first, and kUnknownHost is only concluded when it reports none.
HTTPRequest::Fault FindFault(const HTTPRequest& request) {
  constexpr int kTooManyRequests = 429;
  // Another server replies as well, but not with our answers.
  const bool is_whole = request.status() == HTTPRequest::Status::kDone;
  // A whole 200 that still wasn't valid, or a 404, gives kUnknownHost. A 429 or a 503 doesn't
  // count as another server, so request.fault is returned as it is, even when that is kNone.
  const bool is_another = (request.http_code == 200 && is_whole) ||
                          (request.http_code / 100 == 4 && request.http_code != kTooManyRequests);
  const bool is_explained = request.fault != HTTPRequest::Fault::kNone;
  return is_another && !is_explained ? HTTPRequest::Fault::kUnknownHost : request.fault;
}

}  // namespace

bool GameCenter::IsTestUser() const {
  // appBuild brings test_user_id_. Without the check for an empty one, a user whose uid is still
  // empty would match it.
  return IsSignedIn() && !test_user_id_.empty() && GetUid() == test_user_id_;
}

CallHandle GameCenter::SignInWithToken(bool busy) {
  // After kDenied, kEnded, kRefused or kRenew the token isn't tried again from here. A request
  // that got no valid answer ends in kFailed, which may be repeated.
  const bool may_sign_in =
      session_state_ == SessionState::kSignedOut || session_state_ == SessionState::kFailed;
  if (!may_sign_in || otp_.empty()) return {};
  // Holds just while signIn runs, because StartSignIn reads it at the moment of sending. It has to
  // be reset before anything else sends a request.
  is_in_background_ = !busy;
  const CallHandle call = signIn(AuthType::kToken, GetUid(), otp_);
  is_in_background_ = false;
  return call;
}

CallHandle GameCenter::signIn(AuthType type, const std::string& aid, const std::string& token) {
  // An empty handle means that nothing was begun: a sign-in, a new account or a binding is still
  // under way, or the user is signed in already.
  const bool is_under_way =
      session_state_ == SessionState::kSigningIn || IsSignedIn() || new_account_ || bind_account_;
  if (is_under_way) return {};
  DropGuestChanges();
  // Reset here and not in StartSignIn, which RenewAccount calls as well. There it would allow one
  // renewal after another.
  has_renewed_ = false;
  const CallHandle outcome = CallHandle::Begin();
  // Stored before the request goes out, so that EndSignIn finds the handle to finish when the
  // answer is there.
  sign_in_ = outcome;
  return StartSignIn(type, aid, token) ? outcome : CallHandle();
}

bool GameCenter::StartSignIn(AuthType type, const std::string& aid, const std::string& token) {
  // The former state and type are kept to be put back if the request can't be sent.
  const SessionState state_before = std::exchange(session_state_, SessionState::kSigningIn);
  const AuthType type_before = std::exchange(auth_type_, type);
  // Tells a late answer from the current one. If attempt 4 is given up and attempt 5 begun, the
  // state is kSigningIn again, and only the number shows that answer 4 is out of date.
  const int attempt = ++sign_in_attempts_;
  const RefPtr<HTTPRequest> request = MakeRequest("signIn", kSignature,
                                                  {{"auth_type", type},
                                                   {"aid", aid},
                                                   {"token", token},
                                                   {"device_id", host_.device_id},
                                                   {"device_token", GetDeviceToken()},
                                                   {"device_type", kDeviceType},
                                                   {"notif_sound", play_notif_sound}});
  const bool is_sent = Send(request, /*busy=*/!is_in_background_, [=, this](Answer& answer) {
    // The user may have given up meanwhile, or tried again.
    if (attempt != sign_in_attempts_ || session_state_ != SessionState::kSigningIn) return;
    if (answer.is_valid) return OnSignInAnswered(answer, aid, token);
    sign_in_fault_ = FindFault(*answer.request);
    EndSignIn(SessionState::kFailed);
  });
  if (is_sent) return true;
  session_state_ = state_before;
  auth_type_ = type_before;
  sign_in_ = {};
  return false;
}

void GameCenter::OnSignInAnswered(const Answer& answer, const std::string& aid,
                                  const std::string& token) {
  // Each way out of here calls EndSignIn, except when RenewAccount goes on with the same sign-in.
  // Whoever waits then gets the outcome of that one.
  switch (answer.state) {
    case Answer::kDone:
      // Comes first, since it sets the uid, the otp and the state that the steps below work with.
      // EndSignIn comes last, so that whoever waits finds the session set up.
      BeginSession(answer.node);
      // Only a kMember sign-in is kept. In one by SignInWithToken the token is otp_, which would
      // take the place of the saved password.
      if (auth_type_ == AuthType::kMember) saved_login_ = {aid, token};
      SaveState();
      RefreshLists();
      ConnectMessenger();
      searchChannels(*this, "", /*is_serial=*/false, /*has_joined=*/true);
      return EndSignIn(SessionState::kSignedIn);
    case Answer::kSessionOver:
      return EndSignIn(SessionState::kEnded);
    case 3:
      return EndSignIn(SessionState::kDenied);
    case 5:
      // Set before RenewAccount, because StartSignIn takes it as the state to go back to if its
      // request can't be sent.
      session_state_ = SessionState::kRenew;
      if (!RenewAccount(answer.node, aid, token)) EndSignIn(SessionState::kRenew);
      return;
    default:
      return EndSignIn(SessionState::kRefused);
  }
}

// Sets the state first, for whoever waits for the sign-in.
void GameCenter::EndSignIn(SessionState state) {
  session_state_ = state;
  // Taken out before it is finished, so that a sign-in begun by whoever waits can store its own
  // handle. ResetSession also gets here with no sign-in running, and then there is nothing to
  // finish.
  const CallHandle outcome = std::exchange(sign_in_, {});
  if (outcome) outcome.Finish({IsSignedIn()});
}

// For a change of user, not for signing out: BeginSession calls it when the uid differs,
// BeginAccount for a new account. It empties `user` too, so the new uid must be set afterwards.
void GameCenter::ForgetUser() {
  outbox_->Clear();
  DropChanges();
  relays_.clear();
  watched_.clear();
  ResetUserData();
}

void GameCenter::RememberVisit() {
  // Does nothing once the state has changed, so it has to run before a session is ended.
  if (IsSignedIn()) last_visits_[GetUid()] = GetLastContact();
}

void GameCenter::BeginSession(const DocNode& answer) {
  std::string uid = GetUid();
  answer.ReadField("uid", uid);
  // Must come before the answer is read into `user`, or it would wipe the new values.
  if (uid != GetUid()) ForgetUser();
  if (const DocNode* node = answer.Find("user")) user.ReadNode(*node);
  user.uid = uid;
  answer.ReadField("is_verified", user.is_verified);
  answer.ReadField("is_nimbra_member", user.is_nimbra_member);
  answer.ReadField("otp", otp_);
  answer.ReadField("key", key_);
  answer.ReadField("daily_coins", daily_rewards_.coins);
  answer.ReadField("daily_rods", daily_rewards_.rods);
  // Read before SaveState, whose RememberVisit moves the entry on to this session. A uid without a
  // visit gets a zeroed time.
  away_since_ = last_visits_[uid];
  session_state_ = SessionState::kSignedIn;
  // What the former session has asked for may never come.
  ForEachList([](auto& list) { list.call = {}; });
}

// Returns whether the sign-in goes on. Once for each time that the user signs in: a server that
// never has enough must not keep the program busy for ever.
bool GameCenter::RenewAccount(const DocNode& answer, const std::string& aid,
                              const std::string& token) {
  if (std::exchange(has_renewed_, true)) return false;
  bool need_relogin = false;
  answer.ReadField("need_relogin", need_relogin);
  if (auth_type_ == AuthType::kMember && need_relogin) return StartSignIn(auth_type_, aid, token);
  if (auth_type_ != AuthType::kRenewed) return false;
  // Taken out because newAccount calls ResetSession, whose EndSignIn would finish it as failed. It
  // is put back once the account has been answered.
  const CallHandle outcome = std::exchange(sign_in_, {});
  newAccount(auth_type_, aid, token, "", /*test=*/false).Then([=, this](const Reply& reply) {
    sign_in_ = outcome;
    if (!reply.ok() || !StartSignIn(AuthType::kRenewed, aid, token)) EndSignIn(session_state_);
  });
  return true;
}

// The order matters: the visit is noted and the push token cleared while the session still stands.
// With otp_ empty, RefreshScheduleReminders then hands the host an empty list.
void GameCenter::ResetSession() {
  RememberVisit();
  setPushNotifToken(/*clear=*/true);
  otp_.clear();
  RefreshScheduleReminders();
  new_account_ = bind_account_ = submission_ = {};
  daily_rewards_ = {};
  messenger_->Logout();
  EndSignIn(SessionState::kSignedOut);
}

CallHandle GameCenter::newAccount(AuthType type, const std::string& aid, const std::string& token,
                                  const std::string& name, bool test) {
  // A second call while one is running gets the handle of the first, and its own arguments aren't
  // used.
  if (const CallHandle running = new_account_.Get()) return running;
  ResetSession();
  const CallHandle call =
      Ask({"newAccount", test ? kBusy : kChange, UIEventId::kNewAccountAnswered, test},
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
            // A test leaves the user and the saved login as they are.
            if (!test) BeginAccount(answer.node, type, {aid, token});
          });
  new_account_ = call;
  return call;
}

// Doesn't sign in: session_state_ stays as ResetSession left it, and the uid and otp taken in here
// serve for a sign-in to follow.
void GameCenter::BeginAccount(const DocNode& answer, AuthType type, const SavedLogin& login) {
  ForgetUser();
  answer.ReadField("user_sn", user.uid);
  answer.ReadField("otp", otp_);
  answer.ReadField("is_nimbra_member", user.is_nimbra_member);
  const bool has_password = type == AuthType::kMember || type == AuthType::kRenewed;
  if (has_password) saved_login_ = login;
  SaveState();
}

CallHandle GameCenter::deleteAccount() {
  return Ask({"deleteAccount", kSigned | kOnce | kAwaited, UIEventId::kDeleteAccountAnswered}, {},
             [this](Answer&) {
               // Saved at once, so that the state document doesn't keep the account and password.
               saved_login_ = {};
               SaveState();
             });
}

CallHandle GameCenter::setPushNotifToken(bool clear) {
  // With `clear` an empty token is sent, as ResetSession does at the end of a session.
  return Ask({"setPushNotifToken", kMember | kOnce, {}, {}, {}, "push"},
             {{"device_token", clear ? "" : push_notif_token},
              {"device_type", kDeviceType},
              {"notif_sound", play_notif_sound}});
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
  // Handed out once: the exchange leaves nothing for a second call until BeginSession reads new
  // ones.
  return IsSignedIn() ? std::exchange(daily_rewards_, {}) : DailyRewards();
}

CallHandle GameCenter::modifyPassword(const std::string& new_password) {
  return Ask({"modifyPassword", kMember | kChange, UIEventId::kModifyPasswordAnswered},
             {{"new_pwd", new_password}},
             [=, this](Answer&) { saved_login_.password = new_password; });
}

CallHandle GameCenter::bindAccount(AuthType type, const std::string& email,
                                   const std::string& token) {
  if (const CallHandle running = bind_account_.Get()) return running;
  const CallHandle call = Ask(
      {"bindAccount", kSigned | kChange | kAnyState, UIEventId::kBindAccountAnswered},
      {{"auth_type", type}, {"email", email}, {"token", token}},
      [this](Answer& answer) { answer.node.ReadField("is_nimbra_member", user.is_nimbra_member); });
  // While it is running, signIn refuses to start and another bindAccount gets this same handle.
  bind_account_ = call;
  return call;
}

}  // namespace quorli
