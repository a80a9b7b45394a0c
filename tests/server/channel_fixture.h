#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "tests/server/test_client.h"

namespace quorli {

// A channel of one member with another one in it, and somebody outside.
class ChannelTest : public testing::Test {
 protected:
  ChannelTest() {
    channel = Create({});
    guest.Call("joinChannel", {{"channel_sn", channel}});
    room = TextAt(owner.Call("getChatSessionList", {{"channel_sn", channel}}), "session_list/id");
  }

  // Another channel of the owner; fields given replace those of an open one.
  std::string Create(Fields fields) {
    fields.insert(fields.begin(), {"channel_sn", ""});
    for (const auto& [name, value] :
         Fields{{"name", "讀書小島"}, {"is_public", "1"}, {"is_searchable", "1"}}) {
      const auto is_given = [&](const auto& field) { return field.first == name; };
      if (std::none_of(fields.begin(), fields.end(), is_given)) fields.emplace_back(name, value);
    }
    return TextAt(owner.Call("submitChannel", fields), "channel/id");
  }

  ServerProcess server;
  TestClient owner = TestClient::Register(server, "owner@example.com");
  TestClient guest = TestClient::Register(server, "guest@example.com");
  TestClient stranger = TestClient::Register(server, "stranger@example.com");
  std::string channel, room;
};

}  // namespace quorli
