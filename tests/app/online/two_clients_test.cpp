/*
 * Runs clients against a real server process and checks what one party learns of the other's acts.
 * In tests with a Companion, its function enters a room and calls go_on, which lets the test body
 * past WaitForSignal; from there the two sides keep in step by waiting for each other's texts or
 * for changed records. Other tests play the second party with direct server calls from a
 * TestClient, or need just one client. The helpers below do the shared work of entering a room,
 * speaking in it and finding a text again.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/member_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/topic_calls.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "tests/app/online/client.h"
#include "tests/app/online/companion.h"
#include "tests/server/test_client.h"
#include "tests/support/tls_end.h"
#include "tests/zone_scope.h"

namespace quorli {
namespace {

using enum UIEventId;

// Matches the whole text and returns the first hit, so a test must use a different text for each
// message it looks for in a room. Null means the text isn't there, which also serves to see that a
// chat was removed.
RefPtr<Chat> FindText(const ChatSession& room, std::string_view text) {
  for (const RefPtr<Chat>& chat : room.chat_list) {
    if (chat->text == text) return chat;
  }
  return nullptr;
}

// The class of that channel.
RefPtr<Schedule> FindClass(const GameCenter& store, const Channel& channel) {
  for (const RefPtr<Schedule>& schedule : store.schedules) {
    if (schedule->channel_id == channel.id) return schedule;
  }
  return nullptr;
}

// The outcome of the wait isn't returned: the last lookup stays in chat, so a wait that runs out
// gives null and callers test the pointer.
RefPtr<Chat> WaitForText(Client& client, const ChatSession& room, std::string_view text) {
  RefPtr<Chat> chat;
  client.WaitUntil([&] { return (chat = FindText(room, text)).IsSet(); });
  return chat;
}

bool Say(Client& client, ChatSession& room, const char* text, RefPtr<Chat> reply_chat = nullptr) {
  Chat chat;
  chat.text = text;
  chat.reply_chat = std::move(reply_chat);
  return client.Do(kSendChatAnswered,
                   [&] { return bool(sendChat(client.store, nullptr, &room, chat)); });
}

// Signs in, and is then in touch with the room of a channel that every new member is in.
RefPtr<ChatSession> Enter(Client& client, const std::string& mail) {
  if (!client.Register(mail)) return nullptr;
  client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(client.store, nullptr); });
  std::string channel;
  // Takes the greatest id in text order. Two clients whose new accounts are in the same channels
  // thus choose the same one and meet in one room, without passing an id between them.
  for (const RefPtr<Channel>& each : client.store.channels) channel = std::max(channel, each->id);
  const RefPtr<ChatSession> room = client.store.FindChannelChatSession(
      client.store.channels.FindById(channel).get(), SessionType::kChannelRoom);
  // Null stands for each way to fail, be it no registration, no room or no contact, so callers
  // need a single test.
  return room && client.WaitUntilInTouch(room->id) ? room : nullptr;
}

TEST(TwoClientsTest, AreInTouchThroughAProxyThatEndsTls) {
  const ServerProcess server;
  const TlsEnd proxy(std::to_string(server.chat_port()));
  // Calls go straight to the server and the chat address leads through the proxy. Enter succeeds
  // only once the client is in touch with the room, so its result shows that the TLS path works.
  Client client(server, server.call_port(), "tls://localhost:" + proxy.port(), proxy.ca_file());
  EXPECT_TRUE(Enter(client, "mei@example.com"));
}

TEST(TwoClientsTest, TalkToEachOther) {
  const ServerProcess server;
  Companion other([&](const Companion::GoOn& go_on) {
    Client client(server);
    const RefPtr<ChatSession> room = Enter(client, "mei@example.com");
    if (!room) return false;
    // Signals after entering, so that the greeting is sent when this client is already in touch
    // with the room.
    go_on();
    const RefPtr<Chat> heard = WaitForText(client, *room, "早安");
    if (!heard) return false;
    // This is what raises read_count on the sender's side, where the test waits for it to pass 0.
    room->MarkReadUpTo(heard->id);
    // The reply must come before the wait for the removal, because the other side removes its chat
    // after it has seen the reply. The RefPtr keeps heard usable once the chat has left the list,
    // and the new name has to show on the sender that this old chat already points to.
    return Say(client, *room, "你也早", heard) &&
           client.WaitUntil([&] { return !FindText(*room, "早安"); }) &&
           client.WaitUntil([&] { return heard->sender->name == "婷婷"; });
  });

  ASSERT_TRUE(other.WaitForSignal());
  Client client(server);
  const RefPtr<ChatSession> room = Enter(client, "ting@example.com");
  ASSERT_TRUE(room);
  EXPECT_TRUE(Say(client, *room, "早安"));
  const RefPtr<Chat> own = FindText(*room, "早安");
  ASSERT_TRUE(own);
  EXPECT_TRUE(client.WaitUntil([&] { return own->read_count > 0; }));
  const RefPtr<Chat> reply = WaitForText(client, *room, "你也早");
  ASSERT_TRUE(reply);
  EXPECT_EQ(reply->reply_chat->id, own->id);
  const RefPtr<Channel> channel = client.store.channels.FindById(room->channel_id);
  EXPECT_TRUE(
      client.Do(kRemoveChatAnswered, [&] { return removeChat(client.store, *channel, *own); }));
  // Starts from a copy of the current data, so that the name is the one field that differs in what
  // is sent.
  UserData renamed = client.store.user;
  renamed.name = "婷婷";
  EXPECT_TRUE(client.Do(kModifyUserDataAnswered,
                        [&] { return modifyUserData(client.store, renamed, ""); }));
  EXPECT_TRUE(Say(client, *room, "我換了名字"));
  EXPECT_TRUE(other.EndsWell());
}

TEST(TwoClientsTest, WhatIsReadOnOneComputerIsReadOnTheOther) {
  const ServerProcess server;
  Companion other([&](const Companion::GoOn& go_on) {
    Client client(server);
    const RefPtr<ChatSession> room = Enter(client, "mei@example.com");
    if (!room) return false;
    go_on();
    // Both texts must pass while this client is still Mei: hers is the chat that Ting's first
    // computer counts as unread.
    if (!WaitForText(client, *room, "我來了") || !Say(client, *room, "早安")) return false;

    // Ting takes the place at this computer.
    GameCenter& store = client.store;
    store.ResetSession();
    if (!client.SignIn("ting@example.com", "secret12")) return false;
    client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(store, nullptr); });
    // The session was reset, so the room is looked up again by id in Ting's own list, which the
    // call above has filled. The earlier pointer serves for its id alone.
    const RefPtr<ChatSession> same = store.chat_sessions.FindById(room->id);
    if (!same || !client.WaitUntilInTouch(same->id)) return false;
    // The greeting was sent before Ting signed in here, so it has to be fetched from the list.
    client.Do(kChatListChanged, [&] { return getChatList(store, *same, {}); });
    const RefPtr<Chat> unread = FindText(*same, "早安");
    if (!unread) return false;
    same->MarkReadUpTo(unread->id);
    return Say(client, *same, "你也早");
  });

  ASSERT_TRUE(other.WaitForSignal());
  Client client(server);
  const RefPtr<ChatSession> room = Enter(client, "ting@example.com");
  ASSERT_TRUE(room);
  EXPECT_TRUE(Say(client, *room, "我來了"));
  EXPECT_TRUE(WaitForText(client, *room, "早安"));
  EXPECT_GT(room->unread_count, 0);
  // Nothing on this client marks the chat as read. The count falls from above 0 to 0 because the
  // companion, signed in as the same user, called MarkReadUpTo.
  EXPECT_TRUE(client.WaitUntil([&] { return room->unread_count == 0; }));
  EXPECT_TRUE(WaitForText(client, *room, "你也早"));
  // This text was sent by Ting from the other computer, so it too must leave the count at 0.
  EXPECT_TRUE(client.WaitUntil([&] { return room->unread_count == 0; }));
  EXPECT_TRUE(other.EndsWell());
  // Spoken after the companion has ended, so no other client can be the one that clears the count.
  EXPECT_TRUE(Say(client, *room, "再見"));
  EXPECT_EQ(room->unread_count, 0) << "one's own isn't unread";
}

TEST(TwoClientsTest, NobodySpeaksOfTheChatsOfOthers) {
  const ServerProcess server;
  Companion other([&](const Companion::GoOn& go_on) {
    Client client(server);
    const RefPtr<ChatSession> room = Enter(client, "mei@example.com");
    if (!room) return false;
    go_on();
    const RefPtr<Chat> heard = WaitForText(client, *room, "早安");
    if (!heard) return false;
    // Mei relays claims about a chat that Ting wrote, once as a chat and once as shared, with
    // Ting's chat id in both fields. The test expects the shared claim to have no effect on Ting's
    // client.
    DocNode claim("chat");
    claim.WriteField("id", heard->id);
    claim.WriteField("chat_sn", heard->id);
    for (RelayType type : {RelayType::kChat, RelayType::kShared}) {
      client.store.Relay(room->id, type, claim);
    }

    const RefPtr<Channel> channel = client.store.channels.FindById(room->channel_id);
    // Waits for the other's text before sharing, so the real share can't arrive ahead of the check
    // that nothing has been shared yet.
    return Say(client, *room, "我的照片") && WaitForText(client, *room, "好看") &&
           client.Do(kShareChatAnswered, [&] {
             return shareChat(client.store, *channel, *FindText(*room, "我的照片"), true);
           });
  });

  ASSERT_TRUE(other.WaitForSignal());
  Client client(server);
  const RefPtr<ChatSession> room = Enter(client, "ting@example.com");
  ASSERT_TRUE(room);
  EXPECT_TRUE(Say(client, *room, "早安"));
  EXPECT_TRUE(WaitForText(client, *room, "我的照片"));
  // The claims went out before the text just received, which makes this the moment to see that
  // they changed no shared list.
  EXPECT_FALSE(client.HasHeard(kSharedChatListChanged));
  EXPECT_TRUE(Say(client, *room, "好看"));
  // A share made by the chat's own author through shareChat does arrive, so the check above didn't
  // pass merely because shares go unheard.
  EXPECT_TRUE(client.WaitUntil([&] { return !room->shared_chats.empty(); }));
  EXPECT_TRUE(other.EndsWell());
}

TEST(TwoClientsTest, ManagersReachTheirMembers) {
  const ServerProcess server;
  Companion other([&](const Companion::GoOn& go_on) {
    Client client(server);
    if (!Enter(client, "mei@example.com")) return false;
    go_on();
    GameCenter& store = client.store;
    // The channel has this name as soon as its owner is ready.
    const auto find = [&] {
      client.Do(kChannelListChanged, [&] { return searchChannels(store, "茶與書", false, false); });
      return !store.channel_search.empty();
    };
    if (!client.WaitUntil(find)) return false;
    const std::string id = store.channel_search.At(0)->id;
    if (!client.Do(kJoinChannelAnswered, [&] { return joinChannel(store, id, "", ""); })) {
      return false;
    }
    const RefPtr<Channel> channel = store.channels.FindById(id);
    RefPtr<ChatSession> room;
    const auto has_room = [&] {
      room = store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
      return room.IsSet();
    };
    // The order matters: room is set by has_room, and its id can be read only after that wait has
    // succeeded.
    if (!client.WaitUntil(has_room) || !client.WaitUntilInTouch(room->id)) return false;
    if (!Say(client, *room, "我來了")) return false;
    const auto is_managed = [&] { return channel->is_proxy; };
    const auto is_renamed = [&] { return channel->name == "茶書會"; };
    // Live means more than the status: the class must be in the store and its own chat session
    // must be there too.
    const auto is_live = [&] {
      const RefPtr<Schedule> schedule = FindClass(store, *channel);
      return schedule && schedule->IsLive() && store.FindScheduleChatSession(schedule->id);
    };
    // The waits follow the order in which the owner acts: manager first, then the new name, then
    // the class. Each state lasts, so it is still found if it came early.
    return client.WaitUntil(is_managed) && client.WaitUntil(is_renamed) &&
           client.WaitUntil(is_live);
  });

  ASSERT_TRUE(other.WaitForSignal());
  Client client(server);
  GameCenter& store = client.store;
  ASSERT_TRUE(Enter(client, "ting@example.com"));
  Channel draft;
  draft.name = "準備中";
  // The placeholder is filled in for whoever joins: for the member mei, the room gets "歡迎 「mei」",
  // which is awaited below.
  draft.welcome_msg = "歡迎 {user}";
  ASSERT_TRUE(client.Do(kSubmitChannelAnswered, [&] { return submitChannel(store, draft); }));
  RefPtr<Channel> channel;
  // The store also holds the channel that new members are in, so the new one is told apart by its
  // creator.
  for (const RefPtr<Channel>& each : store.channels) {
    if (each->IsCreatedByUser()) channel = each;
  }
  client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(store, channel.get()); });
  const RefPtr<ChatSession> room =
      store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
  ASSERT_TRUE(room);
  ASSERT_TRUE(client.WaitUntilInTouch(room->id));
  // Copying the channel keeps its id and welcome text, so submitting changes this channel, whereas
  // the draft without an id founded a new one.
  const auto rename = [&](const char* name) {
    Channel renamed = *channel;
    renamed.name = name;
    return client.Do(kSubmitChannelAnswered, [&] { return submitChannel(store, renamed); });
  };
  ASSERT_TRUE(rename("茶與書"));
  // Asks the server again on each check, as the companion joins in its own time after finding the
  // new name.
  const auto has_joined = [&] {
    client.Do(kSearchUsersAnswered,
              [&] { return searchUsers(store, *channel, UserSearch::kByName, "mei", 0, 50); });
    return !store.users.empty();
  };
  ASSERT_TRUE(client.WaitUntil(has_joined));
  EXPECT_TRUE(WaitForText(client, *room, "歡迎 「mei」"));
  EXPECT_TRUE(WaitForText(client, *room, "我來了"));
  // The search was for "mei", so the first user found is the companion. The id is copied, as later
  // calls may refill the list.
  const std::string member = store.users.At(0)->uid;
  EXPECT_TRUE(client.Do(kHandleChannelMemberAnswered, [&] {
    return handleChannelMember(store, *channel, member, MemberAction::kMakeManager);
  }));
  EXPECT_TRUE(rename("茶書會"));
  Schedule lesson;
  lesson.channel_id = channel->id;
  lesson.name = "泡茶入門";
  lesson.start_time = LocalTimeNow();
  lesson.est_hours = 1;
  EXPECT_TRUE(client.Do(kSubmitScheduleAnswered, [&] { return submitSchedule(store, lesson); }));
  // FindClass is dereferenced at once, so the lesson must have been submitted and be in the store
  // before its status can be set.
  EXPECT_TRUE(client.Do(kScheduleStatusChanged, [&] {
    return setScheduleStatus(store, *FindClass(store, *channel), ScheduleStatus::kLive);
  }));
  EXPECT_TRUE(other.EndsWell());
}

// Returns the id of a new channel.
std::string Found(const TestClient& owner, const char* is_public) {
  // An empty channel_sn asks for a new channel. With is_public "0" a join waits for a decision, as
  // the applicant test shows; with "1" the forum test joins directly.
  return TextAt(
      owner.Call("submitChannel", {{"channel_sn", ""}, {"name", "茶會"}, {"is_public", is_public}}),
      "channel/id");
}

// Whoever has decided uses no program that would relay it.
TEST(TwoClientsTest, TheServerTellsAnApplicantOfTheDecision) {
  const ServerProcess server;
  const TestClient manager = TestClient::Register(server, "mei@example.com");
  const std::string id = Found(manager, "0");
  Client client(server);
  GameCenter& store = client.store;
  ASSERT_TRUE(client.Register("ting@example.com"));
  ASSERT_TRUE(
      client.Do(kJoinChannelAnswered, [&] { return joinChannel(store, id, "我喜歡茶", ""); }));
  const RefPtr<Channel> channel = store.channels.FindById(id);
  // The channel is in the applicant's store while the request is still open, so the same record
  // can be watched for the decision.
  EXPECT_EQ(channel->grant_status, GrantStatus::kPending);
  manager.Call("handleJoinRequest",
               {{"channel_sn", id}, {"target_uid", store.GetUid()}, {"is_accept", "1"}});
  // Membership and room are awaited together, because the status alone wouldn't show that the new
  // member can reach the chat.
  EXPECT_TRUE(client.WaitUntil([&] {
    return channel->grant_status == GrantStatus::kMember &&
           store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
  }));
}

TEST(TwoClientsTest, AnAnswerInAForumIsToldAndIsReadWithItsTopic) {
  const ServerProcess server;
  const TestClient owner = TestClient::Register(server, "mei@example.com");
  const std::string id = Found(owner, "1");
  Client client(server);
  GameCenter& store = client.store;
  ASSERT_TRUE(client.Register("ting@example.com"));
  ASSERT_TRUE(client.Do(kJoinChannelAnswered, [&] { return joinChannel(store, id, "", ""); }));
  const RefPtr<Channel> channel = store.channels.FindById(id);
  client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(store, nullptr); });
  // In touch before the owner answers, so the news of the answer meets a client that is already
  // listening.
  ASSERT_TRUE(client.WaitUntilInTouch(
      store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom)->id));
  Topic question;
  question.text = "泡茶的水溫？";
  ASSERT_TRUE(client.Do(kSendTopicAnswered, [&] { return sendTopic(store, *channel, question); }));
  const RefPtr<Topic> topic = channel->topics.At(0);

  // The root_sn makes this an answer under the question instead of a topic of its own, which is
  // why the question later has one reply.
  owner.Call("sendTopic", {{"channel_sn", id}, {"root_sn", topic->id}, {"text", "八十度"}});
  EXPECT_TRUE(client.WaitUntil([&] { return client.HasHeard(kTopicsChanged); }));
  // A notice is tied to its topic by its code: topic 7 would give "topic 7". The same test serves
  // for unread and, later, for read.
  const auto has_notice = [&](NotificationStatus status) {
    return std::ranges::any_of(store.notifications, [&](const auto& notice) {
      return notice->redeem_code == "topic " + topic->id && notice->status == status;
    });
  };
  EXPECT_TRUE(client.WaitUntil([&] { return has_notice(NotificationStatus::kUnread); }));
  // Fetching the topic with its replies is the sole step between unread and read; no call here
  // marks the notice itself.
  EXPECT_TRUE(client.Do(kTopicListAnswered,
                        [&] { return getTopicList(store, *channel, topic.get(), {}); }));
  EXPECT_EQ(topic->replies.size(), 1u);
  EXPECT_TRUE(client.WaitUntil([&] { return has_notice(NotificationStatus::kRead); }));
}

TEST(TwoClientsTest, AMessageIsFromNowInEveryZone) {
  // The zone is set before the server and client start. EST5 lies five hours behind UTC, so a time
  // taken for the wrong zone would be off by 18000 seconds, far beyond the 600 allowed below.
  const ZoneScope zone("EST5");
  const ServerProcess server;
  Client client(server);
  const RefPtr<ChatSession> room = Enter(client, "ting@example.com");
  ASSERT_TRUE(room);
  ASSERT_TRUE(Say(client, *room, "早安"));
  const double age = SecondsBetween(LocalTimeNow(), FindText(*room, "早安")->create_time);
  EXPECT_LT(std::abs(age), 600);
}

TEST(TwoClientsTest, GoesOnWhenTheServerIsBack) {
  ServerProcess server;
  Client client(server);
  const RefPtr<ChatSession> room = Enter(client, "ting@example.com");
  ASSERT_TRUE(room);
  const OutboxAddress address = OutboxAddress::Of(*room);
  const RefPtr<ContentData> draft = address.MakeRecord();
  draft->text = "有人嗎？";

  // SIGKILL can't be caught, so the server gets no chance to close its connections in order.
  server.Stop(SIGKILL);
  Outbox& outbox = client.store.outbox();
  // Sent while the server is down, so the message has to wait in the outbox; nothing below sends
  // it a second time.
  outbox.Send(address, {{.record = draft}});
  // A call that can't reach the server must still be answered, here with the value 0, and must not
  // sign the user out.
  EXPECT_EQ(
      client
          .Ask(kChatSessionListAnswered, [&] { return getChatSessionList(client.store, nullptr); })
          .value,
      0);
  EXPECT_TRUE(client.store.IsSignedIn());

  server.Start();
  EXPECT_TRUE(client.WaitUntil([&] { return outbox.messages().empty(); }));
  client.store.Update(10);
  EXPECT_TRUE(client.WaitUntilInTouch(room->id));
  // The list is fetched from the server again, so the count below rests on what was stored there
  // as well as on the local send.
  EXPECT_TRUE(client.Do(kChatListChanged, [&] { return getChatList(client.store, *room, {}); }));
  int count = 0;
  // Each match adds 1. A sum of 0 would mean the message was lost, and 2 that the retry had
  // delivered it twice.
  for (const RefPtr<Chat>& chat : room->chat_list) count += chat->text == draft->text;
  EXPECT_EQ(count, 1);
}

}  // namespace
}  // namespace quorli
