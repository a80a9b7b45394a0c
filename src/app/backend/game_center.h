#pragma once

#include <cstdint>
#include <ctime>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/api_client.h"
#include "app/backend/attempts.h"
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

// How `searchUsers` finds people. By a uid it finds that one.
enum class UserSearch : int32_t { kByName = 0, kByUid = 1, kByEmail = 2 };

// Which of many records: those from the first id on, or those before the last, or the newest. A
// count of 0 is no limit.
struct Page {
  int32_t max_count = 50;
  std::string first_id = {};
  std::string last_id = {};
};

enum ChatListOption : int32_t {
  kJumpToChat = 1,
  kFromSender = 4,   // the filter is a uid
  kSharedChats = 8,  // what stands in the share strip
};

// Chats of a room. With a filter they go into `chat_search`.
struct ChatQuery {
  Page page = {};
  int32_t options = 0;  // of ChatListOption
  std::string filter = {};
};

// Posts of a channel. With a filter they go into `post_search`.
struct PostQuery {
  Page page = {};
  std::string tag_id = {};
  bool bookmarked = false;
  std::string filter = {};

  // What a list has to hold the posts of, besides its channel; a search names that as well.
  std::string GetSubject(const Channel* searched = nullptr) const;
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

// The store, together with the session, the calls to the server and the relays between members.
//
// Each call to the server is a function with the call's name. The answer changes the store on the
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
  CallHandle findPassword(const std::string& email);
  CallHandle resetNimbraPassword(const std::string& email);
  CallHandle modifyPassword(const std::string& new_password);
  // Asks for a code, by text message or by e-mail, or checks the one that the user has got.
  CallHandle verifyPhone(const std::string& phone_number, const std::string& code,
                         bool allow_email);
  // Fetches somebody's profile; the user's own for an empty uid.
  CallHandle getUserData(const std::string& target_uid);
  // The picture may be missing.
  CallHandle modifyUserData(const UserData& draft, const std::string& picture_path);
  CallHandle getPayeeInfo();
  CallHandle setPayeeData(const Payee& payee, const UserData& user);

  // Other people.
  CallHandle blockUser(const std::string& uid);
  CallHandle unblockUser(const std::string& uid);
  CallHandle getBlockedUserList();
  // Members of a channel, page by page, into `users`.
  CallHandle searchUsers(const Channel& channel, UserSearch type, const std::string& filter,
                         int32_t start_index, int32_t page_size);
  CallHandle sendCustomMail(const std::string& receiver, const std::string& subject,
                            const std::string& content);

  // Channels: the user's own, or a search. A serial is what a link or a scanned code names.
  CallHandle searchChannels(const std::string& filter, bool is_serial, bool has_joined);
  CallHandle getChannelRankList(bool only_when_due);
  CallHandle joinChannel(const std::string& channel_id, const std::string& answer,
                         const std::string& image_url);
  CallHandle leaveChannel(const Channel& channel);
  CallHandle pinChannel(const Channel& channel, bool pinned);
  CallHandle setChannelNotifStatus(const Channel& channel, bool on);
  // Sets the user's nickname and avatar in that channel.
  CallHandle setChannelPersonalInfo(const std::string& channel_id, const std::string& nickname,
                                    const std::string& avatar_url);
  // A draft without an id makes a new channel.
  CallHandle submitChannel(const Channel& draft);
  CallHandle getExAppInfo();
  CallHandle getExSubscriptionProducts(Channel& channel);

  // For a channel's managers.
  CallHandle handleChannelMember(const Channel& channel, const std::string& uid,
                                 MemberAction action);
  CallHandle handleJoinRequest(const Channel& channel, const std::string& uid, bool accept,
                               const std::string& response);
  CallHandle channelBlockUser(const Channel& channel, const std::string& uid);
  CallHandle channelUnblockUser(const Channel& channel, const std::string& uid);
  CallHandle getChannelBlockedUserList(const Channel& channel);
  CallHandle generateJoinSerials(const std::string& channel_id, int32_t amount);
  CallHandle getJoinSerialList(const std::string& channel_id, int32_t max_count,
                               const std::string& last_id);

  // Rooms: all, or those of a channel.
  CallHandle getChatSessionList(const Channel* channel);
  CallHandle getPublicChatSessionList(const std::string& channel_ids,
                                      const std::string& last_read_time);
  // Fetches the members' read marks; with `throttled`, at most once a minute.
  CallHandle getLastChatList(RefPtr<ChatSession> session, bool throttled);
  CallHandle joinChat(const Channel& channel, SessionType type, const std::string& peer_uid);
  CallHandle setChatSessionPinned(const ChatSession& session, bool pinned);
  CallHandle setChatSessionHidden(const ChatSession& session, bool hidden);
  CallHandle setChatSessionMuted(const ChatSession& session, bool muted);
  // The user has read up to that chat. The server hears of it every ten seconds at most.
  bool SendChatRead(ChatSession& session, const Chat& chat);
  // What the user has begun to write there. It is saved when they pause, in case the program is
  // killed.
  RoomDraft GetDraft(const ChatSession& session) const;
  void KeepDraft(ChatSession& session, const RoomDraft& draft);

  // Chats.
  CallHandle getChatList(ChatSession& session, const ChatQuery& query);
  CallHandle getChatByDate(const ChatSession& session, const std::tm& date);
  // Into a room, or into a channel whose room is not known. The reply's data is the id of the new
  // chat, a std::string.
  CallHandle sendChat(const Channel* channel, const ChatSession* session, const Chat& draft,
                      const std::vector<std::string>& tagged_uids = {});
  // A preview of a link, behind the chat that has it.
  CallHandle sendOpenGraphChat(const ChatSession& session, const Chat& root,
                               const std::string& link);
  CallHandle removeChat(const Channel& channel, const Chat& chat);
  CallHandle reportChat(const Chat& chat, int32_t reason);
  CallHandle shareChat(const Channel& channel, const Chat& chat, bool shared);
  // Null pins none.
  CallHandle setPinnedChat(const ChatSession& session, const Chat* chat);

  // Labels of a channel, or of all for an empty id, and effects that words set off.
  CallHandle getHashTagList(const std::string& channel_id);
  CallHandle submitHashTag(const Channel& channel, const HashTag& tag);
  CallHandle removeHashTag(const Channel& channel, const HashTag& tag);
  CallHandle getChatFxEventList(bool only_when_due);

  // Posts: of a channel, or of all, or a search.
  CallHandle getPostList(Channel* channel, const PostQuery& query);
  // As sendChat. A draft with an id changes that post, one with a root answers it.
  CallHandle sendPost(const Channel& channel, const Post& draft,
                      const std::vector<std::string>& tagged_uids = {});
  // A negative type takes the like back.
  CallHandle likePost(const std::string& post_id, int32_t like_type);
  CallHandle bookmarkPost(const Post& post, bool on);
  CallHandle reportPost(const Post& post, int32_t type);
  CallHandle removePost(const std::string& post_id);
  CallHandle setPinnedPost(const Channel& channel, const Post* post);
  // These two into `post_likers`.
  CallHandle getPostLikerList(const Post& post, int32_t max_count, const std::string& first_uid);
  CallHandle getTopicLikerList(const Topic& topic, int32_t max_count, const std::string& first_uid);

  // Topics of a channel's forum, or the replies to one of them.
  CallHandle getTopicList(Channel& channel, Topic* root, const Page& page);
  CallHandle sendTopic(const Channel& channel, const Topic& draft);
  CallHandle likeTopic(const Topic& topic, int32_t like_type);
  CallHandle removeTopic(const Topic& topic);

  // Votes.
  CallHandle getVoteEventList(const Channel* channel, const std::string& vote_id,
                              int32_t max_count);
  CallHandle submitVoteEvent(const VoteEvent& draft);
  CallHandle vote(const VoteEvent& vote, const std::vector<RefPtr<VoteOption>>& options);
  CallHandle getVoteResultList(const VoteEvent& vote, int32_t max_count,
                               const std::string& first_uid);

  // What the user keeps, and what there is to read, hear and watch.
  CallHandle getKeepList(int32_t max_count, const std::string& last_id);
  // `is_chat` tells a chat from a post.
  CallHandle addKeep(const std::string& target_id, bool is_chat, bool with_replies);
  CallHandle removeKeep(const std::string& keep_id);
  CallHandle queryMultiMediaList(const std::string& category, int32_t page, int32_t page_size);

  // Sends a picture, and perhaps a second, larger file. Null when that can't begin; else the
  // record shows how far it is, and where they are in the end. It can be awaited like a call.
  RefPtr<UploadState> uploadFiles(const std::string& picture_path, const std::string& file_path,
                                  bool is_temporary, bool busy);

  // Classes: all, or those of a channel.
  CallHandle getScheduleList(const Channel* channel);
  CallHandle getSchedule(const std::string& schedule_id);
  CallHandle submitSchedule(const Schedule& draft);
  CallHandle setScheduleStatus(const Schedule& schedule, ScheduleStatus status);
  CallHandle setLiveStreamStatus(const Schedule& schedule, bool on, const std::string& play_url);
  CallHandle setScheduleAudioRoom(const Schedule& schedule, const std::string& audio_room_id);
  // Tells the system when to remind the user of their classes.
  void RefreshScheduleReminders();

  // What a class shows.
  CallHandle getMaterialList(Schedule& schedule, const Page& page);
  CallHandle sendMaterial(const Schedule& schedule, const Material& draft);
  CallHandle removeMaterial(const std::string& material_id);

  // Tickets. The account and password of the second are those of somebody else's app.
  CallHandle getScheduleTicketList(bool only_when_due);
  CallHandle signupSchedule(const Schedule& schedule, const std::string& discount_code);
  CallHandle signup3rdPartySchedule(const Schedule& schedule, const std::string& account,
                                    const std::string& password);
  CallHandle useScheduleTicket(const ScheduleTicket& ticket);
  // Into `users`, page by page.
  CallHandle getSignupUsers(const Schedule& schedule, const std::string& filter,
                            int32_t start_index, int32_t page_size);

  // Subscriptions to channels.
  CallHandle getSubscribeList(bool only_when_due);
  CallHandle addSubscription(Channel& channel, const std::string& discount_code, bool use_combo);
  CallHandle add3rdPartySubscription(Channel& channel, const std::string& account,
                                     const std::string& password);
  CallHandle recoverSubscription(Channel& channel);
  CallHandle cancelSubscription(const std::string& subscription_id, const std::string& reason);
  CallHandle getSubscribeSummaryList(const std::string& channel_id,
                                     const std::vector<int32_t>& types, SummaryGroup group,
                                     const std::tm& start, const std::tm& end);

  // Purchases in another company's shop. A receipt is kept until the server has taken it.
  CallHandle getIAPList();
  CallHandle addIAPRecord(int32_t product_id, const std::string& receipt);

  // Fetches the notifications after `first`, or before `last`, or the newest.
  CallHandle getNotificationList(int32_t max_count, const Notification* first,
                                 const Notification* last);
  // Null changes all notifications.
  CallHandle setNotificationStatus(const Notification* notification, NotificationStatus status);

  // What the user owns and can win.
  CallHandle getItemList(bool only_when_due);
  // One, or all of the type for an empty id.
  CallHandle readItems(ItemType type, const std::string& item_id);
  // For the item's value when the price is 0.
  CallHandle sellItem(const Item& item, int32_t quantity, float price);
  CallHandle buyItem(const Item& item);
  CallHandle removeItem(const Item& item);
  CallHandle getPoolList(bool only_when_due);
  CallHandle drawPrize(const Pool& pool);
  // Only looks what the code would give unless `redeem` is set.
  CallHandle redeemCode(const std::string& code, bool redeem);
  // With `test`, only asks for the price.
  CallHandle buyOneTimeUseEmoji(int32_t emoji_id, bool test);
  int32_t one_time_emoji_price = 0;
  CallHandle buyNimbraMedia(int32_t coins, const std::string& media_id);
  CallHandle getItemDeliveryList();
  CallHandle setItemDelivery(const ItemDelivery& delivery);

  // Quizzes. Their answers bring whole lists.
  CallHandle getQuizTypeList(int32_t type);
  CallHandle getQuizAnnouncementList();
  CallHandle getQuizActivityList();
  CallHandle getQuizBankList(const std::string& type_id);
  CallHandle getChannelQuizBankList(const std::string& channel_id);
  CallHandle getPostQuizBankList(const std::string& id);
  CallHandle setQuizBankList(const std::string& name, const std::string& type_id, int32_t seq,
                             int32_t difficulty);
  CallHandle updateQuizBankList(const std::string& name, const std::string& bank_id, int32_t seq,
                                int32_t difficulty);
  CallHandle updatePostQuizBank(const std::string& bank_id, bool post);
  CallHandle delQuizBankList(const std::string& bank_id);
  CallHandle cloneQuizBank(const std::string& bank_id, const std::string& target_type_id);
  CallHandle getQuizList(const std::string& bank_id);
  CallHandle setQuiz(const std::string& bank_id, const std::string& text, float seq);
  CallHandle updateQuiz(const std::string& quiz_id, const std::string& text, float seq);
  CallHandle removeQuiz(const std::string& quiz_id);
  // The question with its options, picture and video.
  CallHandle submitQuizOption(const Quiz& quiz);
  CallHandle sendQuizLog(const std::string& bank_id, int32_t score, int32_t type,
                         int32_t reward_count, int32_t reward_type);
  CallHandle getQuizLogRanks(const std::string& bank_id);
  CallHandle getQuizRewardList(const std::string& action_id);
  CallHandle getQuizResponse(const std::string& bank_id, const std::string& quiz_id);
  CallHandle submitQuizResponse(const std::string& bank_id, const std::string& quiz_id,
                                int32_t answer, const std::string& reason);
  CallHandle updateQuizResponse(int32_t read_flag, const std::string& bank_id,
                                const std::string& quiz_id);

  // Study cards: sets of them, and the pages of one set.
  CallHandle getStudyCardList(const std::string& channel_id);
  CallHandle setStudyCardTitle(const std::string& set_id, const std::string& channel_id,
                               const std::string& name);
  CallHandle updateStudyCardListSort(const std::string& set_id, float sort);
  CallHandle evaluateStudyCardList(const std::string& set_id, int32_t difficulty);
  CallHandle removeStudyCard(const std::string& set_id);
  CallHandle getStudyCardContentList(const std::string& set_id);
  // An empty page id makes a new page.
  CallHandle setStudyCardContent(const std::string& page_id, const std::string& set_id,
                                 const std::string& title, const std::string& content,
                                 int32_t wallpaper_id);
  CallHandle updateStudyCardPage(const std::string& page_id, const std::string& set_id, float page);
  CallHandle removeStudyCardContent(const std::string& page_id);

  // Messages that members relay to each other through the chat server.
  bool SendLikeEmoji(const std::string& session_id, int32_t emoji_id);  // false without a line
  void SendViewerPresence(const std::string& session_id, const std::string& schedule_id,
                          bool watching);
  // The server has written down a chat of the user. The second form takes an answer's node.
  void RelayChat(const std::string& session_id, const Chat& chat);
  void RelayChat(const DocNode& chat);

  // Downloads a stock's price chart into a file.
  RefPtr<HTTPRequest> RequestStockChart(const std::string& chart_path, const std::string& file_path,
                                        bool busy);

  // Drops posts of channels that the user has left, and what they still wanted to say there.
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

 protected:
  // Tells the other members of a room, now or after the next login; returns whether it is sent.
  // Bodies of records go by what may be relayed.
  bool Relay(const std::string& session_id, RelayType type, const DocNode& body);
  // The same for all members of a channel.
  bool RelayToChannel(const std::string& channel_id, RelayType type, const DocNode& body);

  void RelayMember(const Answer& answer);
  void RelaySchedule(const Schedule& schedule, RelayType type, DocNode& body);

 private:
  template <class Document>
  void SerializeState(Document& document);

  bool StartSignIn(AuthType type, const std::string& aid, const std::string& token);
  void OnSignInAnswered(const Answer& answer, const std::string& aid, const std::string& token);
  void EndSignIn(SessionState state);
  void ForgetUser();
  void BeginSession(const DocNode& answer);
  bool RenewAccount(const DocNode& answer, const std::string& aid, const std::string& token);
  std::string GetDeviceToken() const;
  void BeginAccount(const DocNode& answer, AuthType type, const SavedLogin& login);

  // These apply answers to the store.
  RefPtr<UserDataLite> UpdateOwnEntry();
  void TakePayee(const DocNode& answer);
  void ReadOwnChannels(const DocNode& answer);
  static void TakeBlockedUser(const Answer& answer, GCArray<UserDataLite>& list);
  void HandOver(Channel& channel, const std::string& uid);
  RefPtr<ChatSession> TakeSession(const DocNode& node);
  void FollowChats(const RefPtr<ChatSession>& session, const Answer& answer);
  void TakeSentChat(Answer& answer);
  GCArray<Topic>* GetTopicListFor(const std::string& channel_id, const std::string& root_id);
  void UpdateTopic(const std::string& root_id, const Answer& answer);
  bool UploadToStorage(const RefPtr<UploadState>& upload, const std::string& path,
                       const DocNode& ticket);
  void AnnounceStream(const Schedule& schedule);
  void OpenAudioRoom(const Schedule& schedule, const DocNode& answer);
  void TakeSchedules(const Answer& answer);
  // Tells the screens that a class has begun or ended.
  void TellScheduleStatus(const RefPtr<Schedule>& schedule);
  RefPtr<ScheduleTicket> TakeTicket(const DocNode& answer);
  std::string GetPaymentUrl(const DocNode& answer) const;
  void TakeOpenSubscription(const DocNode& answer);
  IAPRecord* FindIAPRecord(int32_t product_id, const std::string& receipt);
  void OnReceiptAnswered(int32_t product_id, const std::string& receipt, const Answer& answer);
  std::string DescribePurchase(const DocNode& answer) const;
  void TakeWealth(const DocNode& answer);
  void FollowRedemption(const RedeemResult& result);
  CallHandle AskForQuizBanks(std::string_view call, const std::string& id);

  // Sends what the user has made. One thing at a time.
  CallHandle Submit(const ApiCall& call, const ApiParams& params, AnswerHandler apply);
  // Makes every list due.
  void RefreshLists();
  void RefreshDueList(float seconds);
  // Fetches all that relays keep current, for who has been out of touch.
  void RefreshRelayed();
  // The user is in a channel more, or less, and so in its rooms and classes.
  void RefreshMembership();
  // Fetches what the notification is about.
  void RefreshSubject(const Notification& notification);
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
  bool IsMentioned(const Chat& chat) const;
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
  void ApplyChatEffect(const DocNode& body);
  void ApplyShared(const DocNode& body);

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
  std::string test_user_id_;
  CallHandle sign_in_;  // for whoever waits for it
  int sign_in_attempts_ = 0;
  HTTPRequest::Fault sign_in_fault_ = HTTPRequest::Fault::kNone;
  bool has_renewed_ = false;  // since the user last signed in
  RunningCall new_account_;
  RunningCall bind_account_;
  RunningCall submission_;  // of a channel, a schedule or a vote

  int read_marks_in_flight_ = 0;

  Attempts attempts_;
  const std::unique_ptr<Outbox> outbox_;
  std::string state_path_;
  std::vector<DocNode> unknown_state_;  // fields that a newer version has saved

  std::unique_ptr<CBuddyChatCommunicator> messenger_;
  std::vector<KeptRelay> relays_;
  std::map<std::string, std::string> watched_;  // classes that the user watches, by their rooms
  float save_countdown_ = 0;                    // seconds until the state is saved; 0 when it is
  float messenger_countdown_ = 0;               // seconds until the connection is looked after
  uint32_t paused_at_ = 0;                      // the low 32 bits of ClockMilliseconds
};

// The program's store; null before it is made.
GameCenter* GetGameCenter();

}  // namespace quorli
