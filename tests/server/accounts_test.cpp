#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <set>

#include "tests/server/test_client.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// What the server would have sent, oldest first.
std::vector<std::string> ReadOutbox(const ServerProcess& server) {
  std::set<std::filesystem::path> files;
  for (const auto& file : std::filesystem::directory_iterator(server.folder() / "outbox")) {
    EXPECT_EQ(file.status().permissions(), std::filesystem::perms(0600)) << file.path();
    files.insert(file.path());
  }
  std::vector<std::string> letters;
  for (const auto& file : files) {
    letters.push_back(server.folder().Read("outbox/" + file.filename().string()));
  }
  return letters;
}

TEST(Accounts, RegisterAndSignIn) {
  const ServerProcess server;
  TestClient client(server);
  const Fields account{
      {"auth_type", "1"}, {"aid", "Ming@example.com"}, {"token", "secret123"}, {"name", "小明"}};

  Fields check = account;
  check.emplace_back("is_test", "1");
  EXPECT_EQ(StateOf(client.Post("newAccount", check)), 1);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 5) << "only a check";
  EXPECT_EQ(StateOf(client.Post("newAccount", account)), 1);
  EXPECT_EQ(StateOf(client.Post("newAccount", check)), 3) << "taken";

  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret124")), 3);
  const DocNode answer = client.SignIn(1, "ming@example.com", "secret123");
  EXPECT_EQ(StateOf(answer), 1);
  EXPECT_EQ(TextAt(answer, "user/name"), "小明");
  EXPECT_EQ(TextAt(answer, "daily_rods"), "1");
  EXPECT_EQ(client.token.find(':'), std::string::npos);
  EXPECT_EQ(TextAt(client.SignIn(1, "ming@example.com", "secret123"), "daily_rods"), "0");
}

TEST(Accounts, SessionsOutliveTheServerUntilThePasswordChanges) {
  ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  EXPECT_EQ(server.Stop(SIGTERM), 0);
  server.Start();
  EXPECT_EQ(TextAt(client.Call("getUserData"), "user/name"), "ming");

  TestClient later(server);
  EXPECT_EQ(StateOf(later.SignIn(0, client.uid, client.token)), 1) << "with the kept token";
  EXPECT_EQ(later.key, client.key);

  TestClient elsewhere(server);
  elsewhere.SignIn(1, "ming@example.com", "secret123");
  EXPECT_EQ(StateOf(elsewhere.Call("modifyPassword", {{"new_pwd", "better456"}})), 1);
  EXPECT_EQ(StateOf(client.Call("getUserData")), 2);
  EXPECT_EQ(StateOf(elsewhere.Call("getUserData")), 1);
  EXPECT_EQ(StateOf(client.Post("signIn", {{"aid", client.uid}, {"token", client.token}})), 2);
}

TEST(Accounts, OnlyTheOwnerOfASessionIsHeard) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  TestClient thief = client;
  thief.key = "guessed";
  EXPECT_EQ(StateOf(thief.Call("getUserData")), 10) << "the checksum is wrong";
  EXPECT_EQ(StateOf(client.Post("getUserData", {{"uid", client.uid}, {"otp", client.token}})), 10);
  thief.token = "guessed";
  EXPECT_EQ(StateOf(thief.Call("getUserData")), 2);
  EXPECT_EQ(StateOf(client.Post("getUserData", {})), 2);

  const DocNode echo = client.Post("appBuild", {{"sig", "00ab12cd"}});
  EXPECT_EQ(TextAt(echo, "sig"), "00ab12cd");
}

TEST(Accounts, WrongPasswordsCloseALoginForAWhile) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  for (int i = 0; i < 8; ++i) EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "x")), 3);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 3);
}

TEST(Accounts, AForgottenPasswordIsReplacedByMail) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "nobody@example.com"}})), 3);
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 5);
  EXPECT_EQ(StateOf(client.Post("resetNimbraPassword", {{"email", "ming@example.com"}})), 1);

  const std::vector<std::string> letters = ReadOutbox(server);
  ASSERT_THAT(letters, ElementsAre(testing::StartsWith("To: ming@example.com\n")));
  const size_t start = letters[0].find("密碼是 ") + std::string("密碼是 ").size();
  const std::string password = letters[0].substr(start, 10);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 1) << "still good";
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 3) << "replaced";
}

TEST(Accounts, BlockedPeopleAreListed) {
  const ServerProcess server;
  const TestClient ming = TestClient::Register(server, "ming@example.com");
  const TestClient hua = TestClient::Register(server, "hua@example.com");
  EXPECT_EQ(TextAt(ming.Call("blockUser", {{"target_uid", hua.uid}}), "target/name"), "hua");
  EXPECT_EQ(StateOf(ming.Call("blockUser", {{"target_uid", "1"}})), 11);
  EXPECT_THAT(TextsOf(ming.Call("getBlockedUserList"), "list", "uid"), ElementsAre(hua.uid));
  ming.Call("unblockUser", {{"target_uid", hua.uid}});
  EXPECT_THAT(TextsOf(ming.Call("getBlockedUserList"), "list", "uid"), ElementsAre());
  const DocNode other = ming.Call("getUserData", {{"target_uid", hua.uid}});
  EXPECT_EQ(TextAt(other, "user/name"), "hua");
  EXPECT_EQ(other.Find("user")->Find("email"), nullptr) << "nobody else's business";
}

}  // namespace
}  // namespace quorli
