#pragma once

#include <any>
#include <cstdint>
#include <ctime>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/backend/api_request.h"
#include "app/backend/store.h"
#include "kit/base/async_task.h"
#include "kit/base/http_request.h"
#include "kit/ui/ui_event_id.h"
#include "messenger/buddy_chat.h"

namespace quorli {

class CBuddyChatCommunicator;

enum class SessionState : int32_t {
  kSignedOut = 0,
  kSigningIn = 1,
  kSignedIn = 2,
  kRefused = 3,
  kFailed = 4,  // no valid answer
  kEnded = 5,   // by the server
  kDenied = 6,
  kRenew = 7,  // the account has to be renewed first
};

// How the user signs in.
enum class AuthType : int32_t {
  kToken = 0,  // with what the last sign-in has left
  kMember = 1,
  kFacebook = 2,
  kGoogle = 3,
  kRenewed = 5,
  kExistingMember = 6,  // only to bind an account
};

struct SavedLogin {
  std::string account;
  std::string password;
};

struct DailyRewards {
  int32_t coins = 0;
  int32_t rods = 0;
};

// Of something that begins or ends soon.
struct Reminder {
  std::tm time{};
  std::string text;
};

// Values of events.
inline constexpr int64_t kRelayedChange = 2;      // of two that are a call's answer as well
inline constexpr int64_t kNewLiveChat = -1;       // of kLiveRoomUpdated
inline constexpr int64_t kPlayerToBeStopped = 2;  // of kPlayerWindowChanged

// The data of kChatFxStarted.
struct ChatFxStart {
  RefPtr<ChatSession> session;
  RefPtr<ChatFxEvent> effect;
};

// The store as it lives: signed in or not, in touch with the server and with other members.
//
// Each call to the server is a function with the call's name. It answers whether the call is on its
// way; the answer changes the store on the main thread and then posts the call's event.
class GameCenter : public Store {
 public:
  // What the store needs of the program around it.
  struct Host {
    HTTPConnection& connection;
    TaskScheduler& workers;
    std::string chat_server;  // "host" or "host:port"
    std::string device_id;
    // For secrets in the state document. What is protected begins with "gcm1:".
    std::function<std::string(std::string_view text)> protect;
    std::function<std::optional<std::string>(std::string_view text)> unprotect;
    // Takes the place of all reminders that were given before. May be empty.
    std::function<void(std::vector<Reminder> reminders)> remind;
  };
  explicit GameCenter(Host host);
  virtual ~GameCenter();

  // Settings.
  bool receive_push_notif = true;
  bool play_notif_sound = true;
  bool remember_account = true;
  bool remember_pwd = true;
  bool enable_touch_id = false;
  bool read_nimbra_eula = false;
  bool sort_chatroom_by_time = false;
  std::string push_notif_token;
  // A program that has this one inside itself.
  bool hosted = false;

  // The state document holds the settings, the kept sign-in, and the lists that should be there at
  // once. The path is remembered for saving, whether there is a document yet or not.
  bool LoadState(const std::string& path);
  bool SaveState();

  // Once a frame: takes in what other members tell, and keeps the lists fresh.
  void Update(float seconds);
  void OnPause();
  void OnResume();
  // What another member tells, see relayed_messages.cpp.
  void ApplyMessage(const BuddyChatMessage& message);

  // The session.
  SessionState session_state() const { return session_state_; }
  bool IsSignedIn() const { return session_state_ == SessionState::kSignedIn; }
  AuthType auth_type() const { return auth_type_; }
  bool IsTestUser() const;
  const SavedLogin& GetSavedLogin() const { return saved_login_; }
  // With what the last run has kept; false when that is nothing.
  bool SignInWithToken();
  virtual void ResetSession();
  // Once each: what the sign-in has brought.
  DailyRewards TakeDailyRewards();

  virtual void signIn(AuthType type, const std::string& aid, const std::string& token);
  // With `test`, only whether the account could be had.
  virtual bool newAccount(AuthType type, const std::string& aid, const std::string& token,
                          const std::string& name, bool test);
  virtual bool deleteAccount();
  virtual bool setPushNotifToken(bool clear);
  virtual bool appBuild();
  // What appBuild has brought.
  int32_t app_build = 0;
  bool quiz_enabled = false;
  bool edu_enabled = false;

  // What the store itself asks for; `only_when_due` leaves it at that if the last time is not long
  // ago.
  virtual bool getSubscribeList(bool only_when_due);
  virtual bool getScheduleTicketList(bool only_when_due);
  // Those behind `first`, or those before `last`, or the newest.
  virtual bool getNotificationList(int32_t max_count, const Notification* first,
                                   const Notification* last);
  virtual bool getPoolList(bool only_when_due);
  virtual bool getItemList(bool only_when_due);
  virtual bool getChatFxEventList(bool only_when_due);

  // Channels: the user's own, or a search.
  virtual bool searchChannels(const std::string& filter, bool is_serial, bool has_joined);

  // Rooms: all, or those of a channel.
  virtual bool getChatSessionList(const Channel* channel);
  virtual bool getPublicChatSessionList(const std::string& channel_ids,
                                        const std::string& last_read_time);
  // How far the members have read. Throttled, once a minute at most.
  virtual bool getLastChatList(RefPtr<ChatSession> session, bool throttled);

  // Classes.
  virtual bool setScheduleStatus(const Schedule& schedule, ScheduleStatus status);
  // Tells the system when to remind the user of their classes.
  void RefreshScheduleReminders();

  // What members tell each other without the server.
  // The user has read up to that chat. The server hears of it every ten seconds at most.
  virtual bool SendChatRead(ChatSession& session, const Chat& chat);
  void SendLikeEmoji(const std::string& session_id, int32_t emoji_id);
  void SendViewerPresence(const std::string& session_id, const std::string& schedule_id,
                          bool watching);
  // Passes on a chat that the server has written for the user.
  void RelayChat(const DocNode& chat);

  // Drops posts of channels that the user has left.
  void PurgeOrphanPosts();

  // "https://host:port"
  std::string GetServerAddress() const;
  // Where the server shows a channel to people outside, and the channel's id in such an address.
  std::string GetChannelShareUrl(const std::string& id) const;
  std::string ParseChannelShareUrl(std::string_view text) const;

 protected:
  // What calls are made of. A request has the parameters in this order: who asks, the call's own,
  // and what they are signed with.
  RefPtr<HTTPRequest> MakeRequest(std::string_view call, Signing signing,
                                  std::initializer_list<ApiParam> params = {}) const;
  void AddSessionParams(HTTPRequest& request) const;
  void AddChecksum(HTTPRequest& request) const;

  // Whether the request is on its way. With `busy` the user sees that something is going on. The
  // handler is called once on the main thread, whatever comes back, unless the store is gone.
  virtual bool Send(RefPtr<HTTPRequest> request, bool busy = false, AnswerHandler handler = {});
  // The same for a call that must not be made twice at a time: `pending` is set meanwhile.
  bool SendOnce(bool& pending, RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler);
  // Finds out what the answer is worth, and follows the server when it has ended the session.
  virtual void CheckAnswer(Answer& answer);

  void Deliver(const AnswerHandler& handler, Answer& answer);

  // A call that asks for a list. The list is marked until the answer has come, and is not asked for
  // twice meanwhile.
  struct ListCall {
    std::string_view name;
    UIEventId event;
    std::string_view array = "list";  // its name in the answer
    Signing signing = kSigned;
    float seconds = 0;  // until it is due again
  };
  // The answer takes the place of the list; then `then` has a chance to sort it.
  template <class T>
  bool FetchList(GCArray<T>& list, const ListCall& call, std::function<void()> then = {});

  // The room that an answer brings: the known one, or a new one, which is joined.
  RefPtr<ChatSession> TakeSession(const DocNode& node);

  // Tells the other members of a room. Bodies of records go by what may be relayed.
  bool Relay(const std::string& session_id, RelayType type, const DocNode& body);
  // The same for all members of a channel.
  bool RelayToChannel(const std::string& channel_id, RelayType type, const DocNode& body);

  static void PostEvent(UIEventId id, int64_t value = 0, std::any data = {});

 private:
  template <class Document>
  void SerializeState(Document& document);

  void StartSignIn(AuthType type, const std::string& aid, const std::string& token);
  void OnSignInAnswered(Answer& answer, const std::string& aid, const std::string& token);
  void BeginSession(const DocNode& answer);
  void RenewAccount(const DocNode& answer, const std::string& aid, const std::string& token);
  std::string GetDeviceToken() const;

  // Lets every list be asked for again at once.
  void ClearPendingFlags();
  bool RefreshDueList(float seconds);
  void ConnectMessenger();
  void CheckLiveSchedules();
  void WarnOfEnd(const Schedule& schedule);
  void FlushReadMarks(float seconds);
  bool setLastReadChat(ChatSession& session);

  void ApplySession(const DocNode& body);
  void ApplyChat(const DocNode& body, const std::string& sender);
  bool IsMentioned(const Chat& chat) const;
  void ApplyChatRemoved(const DocNode& body);
  void ApplySchedule(const DocNode& body);
  void ApplyLiveStream(const DocNode& body);
  void ApplyViewerCount(const std::string& schedule_id, int32_t count);
  void ApplyChannel(const DocNode& body);
  void ApplyMember(const DocNode& body);
  void ApplyAudioRoom(const DocNode& body);
  void ApplyRead(const DocNode& body, const std::string& reader);
  void ApplyLike(const DocNode& body);
  void ApplyMuted(const DocNode& body);
  void ApplyChatEffect(const DocNode& body);
  void ApplyShared(const DocNode& body);

  const Host host_;
  // Empty once the store is gone, for answers that come later.
  const std::shared_ptr<GameCenter*> self_;

  SessionState session_state_ = SessionState::kSignedOut;
  AuthType auth_type_ = AuthType::kToken;
  std::string otp_;  // the session's token
  std::string key_;  // for checksums; never sent
  SavedLogin saved_login_;
  DailyRewards daily_rewards_;
  std::string test_user_id_;
  RefPtr<HTTPRequest> sign_in_;  // while it is under way
  bool has_renewed_ = false;     // since the user last signed in
  bool new_account_pending_ = false;
  bool bind_account_pending_ = false;
  bool submit_pending_ = false;  // a channel, a schedule or a vote is being saved

  std::string state_path_;
  std::vector<DocNode> unknown_state_;  // fields that a newer version has saved

  std::unique_ptr<CBuddyChatCommunicator> messenger_;
  float messenger_countdown_ = 0;  // seconds until the connection is looked after
  int64_t paused_at_ = 0;          // in ClockMilliseconds
};

template <class T>
bool GameCenter::FetchList(GCArray<T>& list, const ListCall& call, std::function<void()> then) {
  if (list.pending) return true;
  list.countdown = call.seconds;
  return SendOnce(list.pending, MakeRequest(call.name, call.signing), false,
                  [&list, call, then = std::move(then)](Answer& answer) {
                    if (answer.Succeeded()) {
                      list.MergeFromNode(answer.node, call.array, /*keep=*/false);
                      if (then) then();
                    }
                    PostEvent(call.event, answer.state);
                  });
}

// The program's store; null before it is made.
GameCenter* GetGameCenter();

}  // namespace quorli
