#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "kit/base/date_time.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {

// A channel of somebody else, its room, and what was said there: an hour lies between two messages,
// and every third is the user's own.
class ChatTest : public ScreenTest {
 protected:
  ChatTest() {
    SignIn();
    channel_->id = "7";
    channel_->name = "茶會";
    channel_->creator = "2";
    channel_->grant_status = GrantStatus::kMember;
    store_.channels.Add(channel_);
    room_->id = "70";
    room_->channel_id = "7";
    store_.chat_sessions.Add(room_);
  }

  static std::string GetId(int number) { return std::to_string(1000 + number); }
  RefPtr<Chat> AddChat(int number, const std::string& text = "你好") {
    const auto chat = MakeRef<Chat>("7");
    chat->id = GetId(number);
    chat->seq = number;
    chat->text = text;
    chat->sender = store_.GetUserLite(number % 3 == 0 ? store_.GetUid() : "2", "7");
    chat->create_time = AddSeconds(first_day_, 3600 * number);
    room_->AddChat(chat);
    return chat;
  }
  void AddChats(int first, int last) {
    for (int i = first; i <= last; ++i) AddChat(i);
  }

  // For the store, which asks from time to time whether the server is there.
  void LetTimePass(int seconds, bool has_line = true) {
    for (; seconds > 0; --seconds) {
      stage_.Wait(1);
      store_.Update(0);
      if (has_line && server_.FindNext("appBuild")) Answer("appBuild");
    }
    store_.Update(0);
  }

  std::tm first_day_ = [] {
    std::tm day{};
    ReadDateTime("2020/1/1 0:0:0", &day);
    return day;
  }();
  const RefPtr<Channel> channel_ = MakeRef<Channel>();
  const RefPtr<ChatSession> room_ = MakeRef<ChatSession>();
};

}  // namespace quorli
