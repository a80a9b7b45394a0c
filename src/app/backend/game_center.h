#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/api_client.h"
#include "kit/base/http_request.h"
#include "messenger/buddy_chat.h"

namespace quorli {

class CBuddyChatCommunicator;
class Outbox;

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

// Values of events.
inline constexpr int64_t kRelayedChange = 2;      // of two that are a call's answer as well
inline constexpr int64_t kNewLiveChat = -1;       // of kLiveRoomUpdated
inline constexpr int64_t kChatRemoved = -1;       // of kChatListChanged
inline constexpr int64_t kPlayerToBeStopped = 2;  // of kPlayerWindowChanged

// The data of kChatFxStarted.
struct ChatFxStart {
  RefPtr<ChatSession> session;
  RefPtr<ChatFxEvent> effect;
};

// The store, together with the session and the relays between members. The calls to the server
// stand in calls/: each is a function with the call's name. The answer changes the store on the
// main thread, posts the call's event, and finishes the handle that the function has returned.
class GameCenter : public ApiClient {
 public:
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
  // Whether another program embeds this one.
  bool hosted = false;
  // What such a host can switch: the entries of the input bar's plus menu and of a room's function
  // menu, a bit each; the channels whose rooms have a strip of shared pictures; and those whose
  // managers can go live from the input bar, with video or with sound alone.
  uint32_t feature_mask = ~0u;
  uint32_t function_mask = ~0u;
  std::set<std::string> share_strip_channels;
  std::set<std::string> video_live_channels;
  std::set<std::string> audio_live_channels;

  // The state document holds the settings, the kept sign-in, and the lists that should be there at
  // once. The path is remembered for saving, whether there is a document yet or not.
  bool LoadState(const std::string& path);
  bool SaveState();
  // Saves it once nothing has changed for a second.
  void SaveStateSoon();

  // Chats, posts, topics and materials that are written by the user go through it.
  Outbox& outbox() { return *outbox_; }

  // Call once a frame: applies relayed messages, and refreshes lists that are due.
  void Update(float seconds);
  void OnPause();
  void OnResume();
  // Whether read marks are being sent to the server.
  bool IsSendingReadMarks() const { return read_marks_in_flight_ > 0; }
  // Applies a message that another member has relayed; see relayed_messages.cpp.
  void ApplyMessage(const BuddyChatMessage& message);
  // Whether it names or quotes the user, who then gets a notification of it.
  bool IsMentioned(const Chat& chat) const;

  // The session.
  AuthType auth_type() const { return auth_type_; }
  bool IsTestUser() const;
  const SavedLogin& GetSavedLogin() const { return saved_login_; }
  // Signs in with the saved token, if there is one. With `busy` the user sees the spinner.
  CallHandle SignInWithToken(bool busy = true);
  // False unless somebody is being signed in.
  const CallHandle& GetRunningSignIn() const { return sign_in_; }
  // Why the last sign-in has failed without a valid answer.
  HTTPRequest::Fault sign_in_fault() const { return sign_in_fault_; }
  void ResetSession();
  // Until when the user was last signed in on this computer, by the server's clock. Unset when that
  // isn't known.
  const std::tm& away_since() const { return away_since_; }
  // Returns the rewards of the last sign-in, and clears them.
  DailyRewards TakeDailyRewards();

  // The handle ends when session_state() says how it went.
  CallHandle signIn(AuthType type, const std::string& aid, const std::string& token);
  // With `test`, only checks whether the account is available.
  CallHandle newAccount(AuthType type, const std::string& aid, const std::string& token,
                        const std::string& name, bool test);
  CallHandle deleteAccount();
  CallHandle setPushNotifToken(bool clear);
  CallHandle appBuild();
  // Set by the answer to appBuild.
  int32_t app_build = 0;
  int32_t review_build = 0;
  bool quiz_enabled = false;
  bool edu_enabled = false;

  // The user's account.
  CallHandle bindAccount(AuthType type, const std::string& email, const std::string& token);
  CallHandle modifyPassword(const std::string& new_password);

  // The user has read up to that chat. The server hears of it every ten seconds at most.
  bool SendChatRead(ChatSession& session, const Chat& chat);
  // What the user has begun to write there. It is saved when they pause, in case the program is
  // killed.
  RoomDraft GetDraft(const ChatSession& session) const;
  void KeepDraft(ChatSession& session, const RoomDraft& draft);

  // Tells the system when to remind the user of their classes.
  void RefreshScheduleReminders();

  int32_t one_time_emoji_price = 0;  // as last answered

  // Messages that members relay to each other through the chat server.
  bool SendLikeEmoji(const std::string& session_id, int32_t emoji_id);  // false without a line
  void SendViewerPresence(const std::string& session_id, const std::string& schedule_id,
                          bool watching);
  // Tells the other members of a chat that the server has stored. The second form takes an answer's
  // node.
  void RelayChat(const std::string& session_id, const Chat& chat);
  void RelayChat(const DocNode& chat);

  // Downloads a stock's price chart into a file.
  RefPtr<HTTPRequest> RequestStockChart(const std::string& chart_path, const std::string& file_path,
                                        bool busy);

  // Drops posts of channels that the user has left.
  void PurgeOrphanPosts();

  // "https://host:port"
  std::string GetServerAddress() const;
  // Whether an address leads to our own server.
  bool IsApiServerUrl(std::string_view address) const;
  // One of the pages that the server has for web views.
  std::string GetPageUrl(std::string_view name) const;
  // Where the server shows a channel to people outside, and the channel's id in such an address.
  std::string GetChannelShareUrl(const std::string& id) const;
  std::string ParseChannelShareUrl(std::string_view text) const;

  // What the calls need besides the lists and ApiClient.

  // Sends what the user has made. One thing at a time.
  CallHandle Submit(const ApiCall& call, const ApiParams& params, AnswerHandler apply);
  bool IsSubmitting() const { return bool(submission_); }
  std::string GetDeviceToken() const;
  // What others see of the user, as it is now.
  RefPtr<UserDataLite> UpdateOwnEntry();
  // The same for the members of a channel, where the user may have another name.
  RefPtr<UserDataLite> GetOwnEntry(const std::string& channel_id);
  // Returns the room that an answer brings, known or new, and joins it on the chat server.
  RefPtr<ChatSession> TakeSession(const DocNode& node);
  // Tells the screens that a class has begun or ended.
  void TellScheduleStatus(const RefPtr<Schedule>& schedule);
  // Where the user pays.
  std::string GetPaymentUrl(const DocNode& answer) const;
  // Relays of that room reach the user from now on.
  void JoinRoom(const ChatSession& session);

  // Tells the other members of a room, now or after the next login; returns whether it is sent.
  // Bodies of records go by what may be relayed.
  bool Relay(const std::string& session_id, RelayType type, const DocNode& body);
  // The same for all members of a channel.
  bool RelayToChannel(const std::string& channel_id, RelayType type, const DocNode& body);
  // To the members of the class's channel.
  void RelaySchedule(const Schedule& schedule, RelayType type, DocNode& body);

 private:
  template <class Document>
  void SerializeState(Document& document);

  bool StartSignIn(AuthType type, const std::string& aid, const std::string& token);
  void OnSignInAnswered(const Answer& answer, const std::string& aid, const std::string& token);
  void EndSignIn(SessionState state);
  void ForgetUser();
  void RememberVisit();
  void BeginSession(const DocNode& answer);
  bool RenewAccount(const DocNode& answer, const std::string& aid, const std::string& token);
  void BeginAccount(const DocNode& answer, AuthType type, const SavedLogin& login);

  // Makes every list due.
  void RefreshLists();
  void RefreshDueList(float seconds);
  // Fetches all that relays keep current, for who has been out of touch.
  void RefreshRelayed();
  // Fetches anew what depends on the user's standings, once one of them has changed.
  void FollowStandings(float seconds);
  void ConnectMessenger();
  bool IsInTouch() const;  // with the chat server
  void RelayAgain();
  void ForgetOldRelays(float seconds);
  void CheckLiveSchedules();
  void WarnOfEnd(const Schedule& schedule);
  void FlushReadMarks(float seconds);
  bool setLastReadChat(ChatSession& session);

  void ApplySession(const DocNode& body);
  void ApplyChat(const DocNode& body, const std::string& sender);
  void ApplyChatRemoved(const DocNode& body);
  void ApplySchedule(const DocNode& body);
  void ApplyLiveStream(const DocNode& body);
  void ApplyViewerCount(const std::string& schedule_id, int32_t count);
  void ApplyChannel(const DocNode& body);
  void ApplyMember(const DocNode& body);
  void ApplyStanding(Channel& channel, const DocNode& body);
  void ApplyAudioRoom(const DocNode& body);
  void ApplyRead(const DocNode& body, const std::string& reader);
  void ApplyLike(const DocNode& body);
  void ApplyMuted(const DocNode& body);
  void ApplyChatEffect(const DocNode& body, const std::string& sender);
  void ApplyShared(const DocNode& body);
  void ApplyPosts(const DocNode& body);
  void ApplyTopics(const DocNode& body);

  // Told to others, but perhaps never heard: nobody confirms a relay, and a dead line is noticed
  // late.
  struct KeptRelay {
    std::string session_id;
    RelayType type;
    std::string body;
    float seconds_left = 60;  // of being logged in
  };

  AuthType auth_type_ = AuthType::kToken;
  SavedLogin saved_login_;
  DailyRewards daily_rewards_;
  std::map<std::string, std::tm> last_visits_;  // of each account, by its uid
  std::tm away_since_{};
  std::string test_user_id_;
  CallHandle sign_in_;  // for whoever waits for it
  int sign_in_attempts_ = 0;
  HTTPRequest::Fault sign_in_fault_ = HTTPRequest::Fault::kNone;
  bool has_renewed_ = false;  // since the user last signed in
  RunningCall new_account_;
  RunningCall bind_account_;
  RunningCall submission_;  // of a channel, a schedule or a vote

  int read_marks_in_flight_ = 0;

  const std::unique_ptr<Outbox> outbox_;
  std::string state_path_;
  std::vector<DocNode> unknown_state_;  // fields that a newer version has saved

  std::unique_ptr<CBuddyChatCommunicator> messenger_;
  std::vector<KeptRelay> relays_;
  std::map<std::string, std::string> watched_;  // classes that the user watches, by their rooms
  std::map<std::string, Standing> standings_;   // by the channels' ids, in the last frame
  float screens_pause_ = 0;                     // seconds until the screens may ask again
  float save_countdown_ = 0;                    // seconds until the state is saved; 0 when it is
  float messenger_countdown_ = 0;               // seconds until the connection is looked after
  uint32_t paused_at_ = 0;                      // the low 32 bits of ClockMilliseconds
};

// The program's store; null before it is made.
GameCenter* GetGameCenter();

}  // namespace quorli
