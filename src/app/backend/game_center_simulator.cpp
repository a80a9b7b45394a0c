/*
 * Answers the store's calls within the process, in place of a server. Send() takes the call's name
 * from the address, FindReply() picks the method for it, and that method fills an answer which
 * goes to Deliver() with the caller's handler. Replies mostly give back what the store already
 * holds, and make up a record or two where it has none. Made-up records reach the store only by
 * way of the answer, as a server's would. The state of each answered call is kept in last_state_,
 * which a later sign-in may repeat.
 */
#include "app/backend/game_center_simulator.h"

#include <utility>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "app/backend/records/server_time.h"
#include "kit/base/date_time.h"
#include "kit/base/random.h"
#include "platform/service.h"

namespace quorli {
namespace {

constexpr std::string_view kPicture = "img/avatar_319px.png";

// Midnight of that day. std::tm counts years from 1900 and months from 0, so Day(2019, 9, 1) holds
// 119, 8 and 1.
std::tm Day(int year, int month, int day) {
  std::tm time{};
  time.tm_year = year - 1900;
  time.tm_mon = month - 1;
  time.tm_mday = day;
  return time;
}

// As the arrays of a real answer come.
template <class T>
void WriteList(const GCArray<T>& list, std::string_view name, DocNode& node) {
  // Each record becomes a child of the same name, side by side with the others. An empty list
  // leaves no trace in the node.
  for (const RefPtr<T>& record : list) record->WriteNode(node.AddChild(name));
}

// "signIn" of ".../api/signIn.do"
std::string_view GetCallName(std::string_view url) {
  // The start is cut off by its length and not compared, so the address has to begin with what
  // BuildApiUrl("") returns.
  url.remove_prefix(BuildApiUrl("").size());
  return url.substr(0, url.rfind('.'));
}

RefPtr<UserDataLite> MakePerson(std::string uid, std::string name) {
  auto person = MakeRef<UserDataLite>();
  person->uid = std::move(uid);
  person->name = std::move(name);
  person->thumbnail = kPicture;
  return person;
}

}  // namespace

// Ids grow from run to run.
GameCenterSimulator::GameCenterSimulator(Host host)
    : GameCenter(std::move(host)),
      last_id_(static_cast<int64_t>(SecondsBetween(LocalTimeNow(), Day(2000, 1, 1)))) {}

GameCenterSimulator::Reply GameCenterSimulator::FindReply(std::string_view call) {
  using Self = GameCenterSimulator;
  // A call needs a line here to be answered at all. The names are compared exactly, upper and
  // lower case included.
  static constexpr std::pair<std::string_view, Reply> kReplies[] = {
      {"signIn", &Self::ReplySignIn},
      {"newAccount", &Self::ReplyNewAccount},
      {"appBuild", &Self::ReplyAppBuild},
      {"getUserData", &Self::ReplyUserData},
      {"modifyUserData", &Self::ReplyModifiedUserData},
      {"searchChannels", &Self::ReplyChannels},
      {"joinChannel", &Self::ReplyJoinedChannel},
      {"getChatSessionList", &Self::ReplyRooms},
      {"joinChat", &Self::ReplyJoinedRoom},
      {"getChatList", &Self::ReplyChats},
      {"getPostList", &Self::ReplyPosts},
      {"sendPost", &Self::ReplySentPost},
      {"getNotificationList", &Self::ReplyNotifications},
      {"getSubscribeList", &Self::ReplySubscriptions},
      {"getKeepList", &Self::ReplyKeeps},
      {"addKeep", &Self::ReplyNewKeep},
      {"bindAccount", &Self::ReplyNothing},
      {"findPassword", &Self::ReplyNothing},
      {"modifyPassword", &Self::ReplyNothing},
      {"verifyPhone", &Self::ReplyNothing},
      {"blockUser", &Self::ReplyNothing},
      {"leaveChannel", &Self::ReplyNothing},
      {"likePost", &Self::ReplyNothing},
      {"setNotificationStatus", &Self::ReplyNothing},
      {"removeKeep", &Self::ReplyNothing},
  };
  for (const auto& [name, reply] : kReplies) {
    if (name == call) return reply;
  }
  return nullptr;
}

bool GameCenterSimulator::Send(RefPtr<HTTPRequest> request, bool busy, AnswerHandler handler) {
  if (!request) return false;
  if (busy) PostServiceEvent(UIEventId::kBusyChanged, 1, request);
  const Reply reply = FindReply(GetCallName(request->url));
  if (!reply) {
    // A call without a reply stays open: nothing is delivered for it, though Send() reports
    // success. Only the latest such request is kept.
    kept_request_ = request;
    return true;
  }
  Answer answer;
  answer.request = request;
  // Each answer starts out valid and done, so a reply writes "state" only when the call is to end
  // otherwise.
  answer.is_valid = true;
  answer.node.WriteField("state", Answer::kDone);
  answer.node.WriteField("sig", answer.Sent("sig"));
  (this->*reply)(answer);
  // Read after the reply has run, so ReplySignIn still finds the state of the call before it, and
  // ahead of Deliver(), so that it is up to date for any call that the handler makes.
  answer.node.ReadField("state", last_state_);
  Deliver(handler, answer);
  return true;
}

// --- The user ---

// Members sign in with the password that they have chosen here. Other sign-ins can't be
// checked, and end as the last call did.
void GameCenterSimulator::ReplySignIn(Answer& answer) {
  const std::string& aid = answer.Sent("aid");
  // "1" is AuthType::kMember. For a member, both the account and the password must equal the saved
  // login, or the state becomes 0. The rest of the answer is filled in either way.
  const bool is_member = answer.Sent("auth_type") == "1";
  const SavedLogin& login = GetSavedLogin();
  if (!is_member) {
    answer.node.WriteField("state", last_state_);
  } else if (aid != login.account || answer.Sent("token") != login.password) {
    answer.node.WriteField("state", 0);
  }
  DocNode& profile = answer.node.AddChild("user");
  user.WriteNode(profile);
  if (user.name.empty()) {
    // A user without a name gets one from the account: for members the part before the '@', or all
    // of it when there is none.
    profile.WriteField("name", is_member ? aid.substr(0, aid.find('@')) : aid);
  }
  // The uid stays the same from one sign-in to the next, once there is one; "otp" and "key" are
  // new each time.
  answer.node.WriteField("uid", GetUid().empty() ? NewId() : GetUid());
  answer.node.WriteField("otp", NewId());
  answer.node.WriteField("key", NewId());
  answer.node.WriteField("login_time", WriteServerTime(LocalTimeNow()));
}

void GameCenterSimulator::ReplyNewAccount(Answer& answer) {
  answer.node.WriteField("user_sn", NewId());
  answer.node.WriteField("otp", NewId());
}

void GameCenterSimulator::ReplyAppBuild(Answer& answer) { answer.node.WriteField("app_build", 0); }

void GameCenterSimulator::ReplyUserData(Answer& answer) {
  const std::string& uid = answer.Sent("target_uid");
  UserData profile = user;
  // Without a uid, or with the user's own, the profile is theirs. Anybody else is the same made-up
  // teacher, whose uid is the user's with an "a" in front: "12" gives "a12".
  if (!uid.empty() && uid != GetUid()) {
    profile = UserData();
    profile.uid = "a" + GetUid();
    profile.name = "Teacher";
    profile.photo = profile.thumbnail = kPicture;
  }
  profile.WriteNode(answer.node.AddChild("user"));
}

void GameCenterSimulator::ReplyModifiedUserData(Answer& answer) {
  DocNode& profile = answer.node.AddChild("user");
  // Whatever was sent comes back as the new profile. The photo is written after the loop, so that
  // it is the bundled picture whatever the parameters say.
  for (const HTTPRequest::Param& param : answer.request->params()) {
    profile.WriteField(param.name, param.value);
  }
  profile.WriteField("photo", kPicture);
}

// --- Channels and rooms ---

void GameCenterSimulator::ReplyChannels(Answer& answer) {
  GCArray<Channel> found;
  const auto add = [&](std::string id, std::string name, int32_t members) {
    const auto channel = MakeRef<Channel>();
    channel->id = std::move(id);
    channel->name = std::move(name);
    channel->subscribe_count = members;
    found.Add(channel);
  };
  const std::string& filter = answer.Sent("filter");
  const auto some = [] { return RandomInt() % 10 + 1; };
  // Three questions come through this one call: which channels the user has joined, which one has
  // a given id, and which match a text.
  if (answer.Sent("has_joined") == "1") {
    found = channels;
    if (found.empty()) {
      add(NewId(), "Newbies", 99);
      // Somebody who has joined nothing gets one channel to begin with, as a plain member of it.
      found.At(0)->grant_status = GrantStatus::kMember;
    }
  } else if (answer.Sent("is_serial") == "1" && !filter.empty()) {
    // The id that was asked for becomes the channel's own, so a search by id always finds exactly
    // one.
    add(filter, "Newbies", some());
  } else {
    // Searching for "art" gives "art 1" to "art 5", each with a new id.
    for (int i = 1; i <= 5; ++i) add(NewId(), filter + " " + std::to_string(i), some());
  }
  WriteList(found, "channel_list", answer.node);
}

void GameCenterSimulator::ReplyJoinedChannel(Answer& answer) {
  // Only a channel that is in channel_search can be joined, since its name and the rest are taken
  // from there. For other ids the state is 0.
  if (const auto channel = channel_search.FindById(answer.Sent("channel_sn"))) {
    channel->WriteNode(answer.node.AddChild("channel"));
  } else {
    answer.node.WriteField("state", 0);
  }
}

void GameCenterSimulator::ReplyRooms(Answer& answer) {
  // The room made up below is added to this copy of the list and not to the store, which learns of
  // it from the answer.
  GCArray<ChatSession> rooms = chat_sessions;
  if (rooms.empty()) {
    const auto chat = MakeRef<Chat>();
    chat->id = NewId();
    chat->create_time = LocalTimeNow();
    chat->text = chat->display_text = "Hello";
    chat->sender = MakePerson(NewId(), "Teacher");
    const auto room = MakeRef<ChatSession>();
    room->id = NewId();
    // The room belongs to the user's first channel if they have one, and otherwise to none.
    if (!channels.empty()) room->channel_id = channels.At(0)->id;
    room->chat_list.Add(chat);
    rooms.Add(room);
  }
  WriteList(rooms, "session_list", answer.node);
}

void GameCenterSimulator::ReplyJoinedRoom(Answer& answer) {
  constexpr int kAlreadyThere = 5;
  const auto channel = channels.FindById(answer.Sent("channel_sn"));
  // The call must send its type as a number: std::stoi throws on an empty text or on letters.
  const auto type = static_cast<SessionType>(std::stoi(answer.Sent("type")));
  if (FindChannelChatSession(channel.get(), type, answer.Sent("peer_uid"))) {
    // When the store already has such a room, the answer carries this state and no session.
    answer.node.WriteField("state", kAlreadyThere);
    return;
  }
  ChatSession room;
  room.id = NewId();
  room.channel_id = answer.Sent("channel_sn");
  room.type = type;
  room.WriteNode(answer.node.AddChild("session"));
}

void GameCenterSimulator::ReplyChats(Answer& answer) {
  const auto room = chat_sessions.FindById(answer.Sent("session_sn"));
  // For an unknown room the call still ends as done, only without chats.
  if (room) WriteList(room->chat_list, "chat_list", answer.node);
}

// --- Posts, and what comes to the user ---

void GameCenterSimulator::ReplyPosts(Answer& answer) {
  // Null when the store has no list for that channel, which then gets the welcome post just as an
  // empty one does.
  const PostList* known = GetPostListFor(answer.Sent("channel_sn"));
  GCArray<Post> board;
  if (known) board = *known;
  if (board.empty()) {
    const auto post = MakeRef<Post>();
    post->id = NewId();
    post->text = "Welcome to the channel!";
    post->image_path = kPicture;
    post->create_time = LocalTimeNow();
    post->poster = MakePerson(NewId(), "Teacher");
    board.Add(post);
  }
  WriteList(board, "post_list", answer.node);
}

void GameCenterSimulator::ReplySentPost(Answer& answer) {
  DocNode& post = answer.node.AddChild("post_info");
  // The parameters come back as fields of the post. Some have other names in a record than in the
  // call, such as "root_sn" and "root_id", so those are written again below under the names that a
  // record is read by.
  for (const HTTPRequest::Param& param : answer.request->params()) {
    post.WriteField(param.name, param.value);
  }
  post.WriteField("id", NewId());
  post.WriteField("channel_id", answer.Sent("channel_sn"));
  post.WriteField("root_id", answer.Sent("root_sn"));
  post.WriteField("image", answer.Sent("image_url"));
  post.WriteField("content", answer.Sent("content_url"));
  post.WriteField("create_time", WriteServerTime(LocalTimeNow()));
  // The poster is the short form of the user's own profile, as posts carry it.
  UserDataLite poster;
  poster.CopyFrom(user);
  poster.WriteNode(post.AddChild("poster"));
}

void GameCenterSimulator::ReplyNotifications(Answer& answer) {
  // Real notifications are given back as they are; the invitation appears only while there are
  // none.
  GCArray<Notification> list = notifications;
  if (list.empty()) {
    const auto invitation = MakeRef<Notification>();
    invitation->id = NewId();
    invitation->type = NotificationType::kInvitation;
    invitation->text = "You are invited to a channel.";
    invitation->create_time = LocalTimeNow();
    list.Add(invitation);
  }
  WriteList(list, "list", answer.node);
}

void GameCenterSimulator::ReplySubscriptions(Answer& answer) {
  GCArray<Subscription> list = subscriptions;
  if (list.empty()) {
    const auto subscription = MakeRef<Subscription>();
    subscription->id = NewId();
    subscription->channel_id = NewId();
    subscription->channel_name = "My Channel";
    // Fixed dates, so this subscription runs from the first to the last day of September 2019
    // whenever the program is started.
    subscription->start_time = Day(2019, 9, 1);
    subscription->end_time = Day(2019, 9, 30);
    subscription->cost = 300;
    subscription->auto_renewal = true;
    list.Add(subscription);
  }
  WriteList(list, "list", answer.node);
}

void GameCenterSimulator::ReplyKeeps(Answer& answer) { WriteList(keeps, "keep_list", answer.node); }

void GameCenterSimulator::ReplyNewKeep(Answer& answer) {
  const std::string& id = answer.Sent("target_sn");
  DocNode keep("keep");
  // Type "1" keeps a chat, and any other a post. The id is looked for in all rooms or channels, as
  // the call doesn't say here which one it belongs to.
  if (answer.Sent("type") == "1") {
    for (const RefPtr<ChatSession>& room : chat_sessions) {
      if (const auto chat = room->chat_list.FindById(id)) chat->WriteNode(keep);
    }
  } else {
    for (const RefPtr<Channel>& channel : channels) {
      if (const auto post = channel->post_list.FindById(id)) post->WriteNode(keep);
    }
  }
  // This has to come before the fields below, which would give the node children even when nothing
  // was found. The answer is then done, but has no "keep".
  if (keep.children().empty()) return;
  // The record has written its own id and time into the node; the keep's own take their place, so
  // they must come after it.
  keep.WriteField("id", NewId());
  keep.WriteField("create_time", WriteServerTime(LocalTimeNow()));
  answer.node.children().push_back(keep);
}

}  // namespace quorli
