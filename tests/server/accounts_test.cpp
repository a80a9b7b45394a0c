#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <httplib.h>
#include <signal.h>

#include <atomic>
#include <functional>
#include <future>
#include <set>

#include "tests/server/test_client.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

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
  EXPECT_THAT(ReadOutbox(server), ElementsAre(HasSubstr("密碼改過了"))) << "its owner hears of it";
}

// It may be a stranger's address.
TEST(Accounts, WarningsFillNobodysMailbox) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  for (int i = 0; i < 20; ++i) {
    EXPECT_EQ(StateOf(client.Call("setPayeeData", {{"accountType", "1"}})), 1);
  }
  EXPECT_EQ(ReadOutbox(server).size(), 8u);
  EXPECT_EQ(StateOf(client.Call("modifyPassword", {{"new_pwd", "better456"}})), 1);
  EXPECT_THAT(ReadOutbox(server), testing::Contains(HasSubstr("密碼改過了"))) << "this is news";
}

TEST(Accounts, ADeviceThatSignsInAgainAndAgainEndsNoOthersSession) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  for (int i = 0; i < 25; ++i) {
    TestClient busy(server);
    const DocNode answer = busy.Post("signIn", {{"auth_type", "1"},
                                                {"aid", "ming@example.com"},
                                                {"token", "secret123"},
                                                {"device_id", "busy"}});
    EXPECT_EQ(StateOf(busy.Post("signIn", {{"aid", client.uid}, {"token", TextAt(answer, "otp")}})),
              1);
  }
  EXPECT_EQ(StateOf(client.Call("getUserData")), 1);
}

// Passwords take long to check.
TEST(Accounts, NobodyComesInWithAPasswordThatIsChangedMeanwhile) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  std::atomic<bool> is_over = false;
  std::vector<std::future<TestClient>> thieves;
  for (int i = 0; i < 4; ++i) {
    thieves.push_back(std::async(std::launch::async, [&] {
      TestClient thief(server);
      while (!is_over) {
        TestClient next(server);
        if (StateOf(next.SignIn(1, "ming@example.com", "secret123")) == 1) {
          thief.uid = next.uid, thief.token = next.token, thief.key = next.key;
        }
      }
      return thief;
    }));
  }
  EXPECT_EQ(StateOf(client.Call("modifyPassword", {{"new_pwd", "better456"}})), 1);
  is_over = true;
  for (auto& thief : thieves) EXPECT_EQ(StateOf(thief.get().Call("getUserData")), 2);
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

TEST(Accounts, WrongPasswordsKeepOutWhoeverTriesThem) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  const auto sign_in = [&](const std::string& password, const std::string& device,
                           const std::string& address = "") {
    client.address = address;
    return StateOf(client.Post("signIn", {{"auth_type", "1"},
                                          {"aid", "ming@example.com"},
                                          {"token", password},
                                          {"device_id", device}}));
  };
  constexpr int kTooMany = 429;
  EXPECT_EQ(sign_in("secret123", "mine"), 1);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(sign_in("x", "thief"), 3);
  for (int i = 0; i < 50; ++i) EXPECT_EQ(sign_in("x", "thief"), kTooMany);
  EXPECT_EQ(sign_in("secret123", "new"), 1);
  // Where the proxy names addresses, another device doesn't help.
  const auto guess = [&](int i) {
    return sign_in("x", "thief" + std::to_string(i),
                   "10.0.0." + std::to_string(i) + ", 2001:db8:0:" + std::to_string(i) + "::1");
  };
  for (int i = 0; i < 8; ++i) EXPECT_EQ(guess(i), 3);
  EXPECT_EQ(guess(8), kTooMany);
  EXPECT_EQ(sign_in("secret123", "newer", "10.0.0.1"), 1);

  for (int i = 0; i < 24; ++i) EXPECT_EQ(sign_in("x", std::to_string(i)), 3);
  EXPECT_EQ(sign_in("secret123", "newest"), kTooMany) << "of many strangers";
  EXPECT_EQ(sign_in("secret123", "mine"), 1);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(sign_in("x", "mine"), 3);
  EXPECT_EQ(sign_in("secret123", "mine"), kTooMany);
}

TEST(Accounts, NobodyTriesAWordWithEveryAccount) {
  const ServerProcess server;
  int wrong = 0;
  for (int i = 0; i < 11; ++i) {
    const std::string mail = std::to_string(i) + "@example.com";
    TestClient client = TestClient::Register(server, mail);
    client.address = "10.0.0.1";
    for (int j = 0; j < 8; ++j) {
      wrong += StateOf(client.Post("signIn", {{"auth_type", "1"},
                                              {"aid", mail},
                                              {"token", "12345678"},
                                              {"device_id", "thief"}})) == 3;
    }
  }
  EXPECT_EQ(wrong, 80);
}

// The last one that was sent.
std::string ReadPassword(const ServerProcess& server) {
  const std::string letter = ReadOutbox(server).back();
  return letter.substr(letter.find("密碼是 ") + std::string("密碼是 ").size(), 12);
}

TEST(Accounts, AForgottenPasswordIsReplacedByMail) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "nobody@example.com"}})), 3);
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 5);
  EXPECT_EQ(StateOf(client.Post("resetNimbraPassword", {{"email", "ming@example.com"}})), 1);

  const std::vector<std::string> letters = ReadOutbox(server);
  ASSERT_THAT(letters, ElementsAre(testing::StartsWith("To: ming@example.com\n")));
  const std::string password = ReadPassword(server);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 1) << "still good";
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 3) << "replaced";
}

TEST(Accounts, AForgottenPasswordIsSentOnlyToTheConfirmedPhone) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  const std::string phone = client.phone();
  for (const auto& [named, state] :
       {std::pair(std::string("0987-654-321"), 5), {"+886-" + phone.substr(1), 1}}) {
    EXPECT_EQ(StateOf(client.Call("modifyUserData", {{"name", "小明"}, {"phone", named}})), 1);
    const DocNode found = client.Post("findPassword", {{"email", "ming@example.com"}});
    EXPECT_EQ(StateOf(found), state);
    if (state != 1) continue;
    EXPECT_EQ(TextAt(found, "phone_number"), phone.substr(0, 3) + "****" + phone.substr(7));
  }
  EXPECT_THAT(ReadOutbox(server), ElementsAre(testing::StartsWith("To: " + phone + "\n")));
  TestClient other = TestClient::Register(server, "kai@example.com");
  other.address = "10.0.0.1";
  server.Query("UPDATE phone_code SET create_time = 0");
  for (int i = 0; i < 90; ++i) other.Post("findPassword", {{"email", "ming@example.com"}});
  EXPECT_EQ(StateOf(other.Call("verifyPhone", {{"phone_number", other.phone()}})), 1)
      << "only what was sent is counted";
}

TEST(Accounts, ATextedPasswordEndsWithItsPhone) {
  const ServerProcess server;
  const std::string mail = "ming@example.com", other = "0912009120";
  TestClient client = TestClient::Register(server, mail);
  const auto write = [&](const std::string& phone) {
    EXPECT_EQ(StateOf(client.Call("modifyUserData", {{"name", "小明"}, {"phone", phone}})), 1);
  };
  const auto confirm = [&] {
    server.Query("UPDATE phone_code SET create_time = 0");
    Fields fields{{"phone_number", other}};
    EXPECT_EQ(StateOf(client.Call("verifyPhone", fields)), 1);
    fields.emplace_back("verify_code", TakeCode(server, other));
    EXPECT_EQ(StateOf(client.Call("verifyPhone", fields)), 1);
  };
  for (const std::function<void()>& change :
       {std::function<void()>([&] { write(other); }), std::function<void()>(confirm)}) {
    write(client.phone());
    EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", mail}})), 1);
    const std::string password = ReadPassword(server);
    change();
    EXPECT_EQ(StateOf(TestClient(server).SignIn(1, mail, password)), 3);
  }
}

TEST(Accounts, NobodyIsFloodedWithNewPasswordsOrLosesOneByThem) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  client.Call("modifyUserData", {{"name", "小明"}, {"phone", client.phone()}});
  std::vector<std::string> passwords;
  for (const char* call : {"findPassword", "resetNimbraPassword"}) {
    client.Post(call, {{"email", "ming@example.com"}});
    passwords.push_back(ReadPassword(server));
    for (int i = 0; i < 10; ++i) client.Post(call, {{"email", "MING@example.com"}});
  }
  EXPECT_EQ(ReadOutbox(server).size(), 8 + 8u) << "text messages and mails";
  for (const std::string& password : passwords) {
    EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1);
    EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1) << "it stays";
  }
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", passwords.front())), 3) << "replaced";
}

TEST(Accounts, LettersOfStrangersPushOutNoOthers) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  TestClient guest(server);
  const Fields letter{{"content", "你好"}};
  EXPECT_EQ(StateOf(client.Call("sendCustomMail", letter)), 1);
  for (int i = 0; i < 1000; ++i) {
    std::filesystem::permissions(
        server.folder().Write("outbox/20990101-000000-" + std::to_string(i) + "-guest.txt", ""),
        std::filesystem::perms(0600));
  }
  const auto send_many = [&](TestClient guest) {
    int sent = 0, state = 1;
    for (; sent < 1000; ++sent) {
      if ((state = StateOf(guest.Post("sendCustomMail", letter))) != 1) break;
    }
    EXPECT_EQ(state, 429);
    return sent;
  };
  int sent = 0, guests = 0;
  for (int last = 1; last > 0 && guests < 1000; ++guests) {
    guest.address = "10.0.0." + std::to_string(guests);
    last = send_many(guest);
    sent += last;
  }
  EXPECT_GT(guests, 5) << "nobody takes what is for all";
  EXPECT_THAT(sent, testing::AllOf(testing::Gt(10), testing::Lt(200)));
  EXPECT_THAT(ReadOutbox(server), testing::Contains(HasSubstr("From: " + client.uid)));
}

TEST(Accounts, ANewcomerProvesAPhoneNumber) {
  const ServerProcess server;
  TestClient client(server);
  client.Post("newAccount",
              {{"auth_type", "1"}, {"aid", "ming@example.com"}, {"token", "secret123"}});
  EXPECT_EQ(TextAt(client.SignIn(1, "ming@example.com", "secret123"), "is_verified"), "0");
  const auto verify = [&](const std::string& token, const char* by_mail, const std::string& code) {
    return StateOf(client.Post("verifyPhone", {{"uid", client.uid},
                                               {"otp", token},
                                               {"phone_number", "0912345678"},
                                               {"verify_code", code},
                                               {"allow_email", by_mail}}));
  };
  EXPECT_EQ(verify("", "0", ""), 2) << "nobody does it for somebody else";
  EXPECT_EQ(verify(client.token, "0", ""), 1);
  EXPECT_EQ(verify(client.token, "0", ""), 429) << "a moment later";
  const std::string code = TakeCode(server, "0912345678");
  EXPECT_EQ(verify(client.token, "0", "guess"), 12);
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(verify(client.token, "0", code), 1) << "its answer may be lost";
  }
  EXPECT_EQ(TextAt(client.SignIn(1, "ming@example.com", "secret123"), "is_verified"), "1");
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 1);

  EXPECT_EQ(verify(client.token, "1", ""), 1);
  EXPECT_EQ(verify(client.token, "1", ""), 429);
  EXPECT_EQ(verify(client.token, "0", TakeCode(server, "ming@example.com")), 1);
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 5)
      << "a mail says nothing about the phone";
}

// Whoever is in an account for a minute could come back by another phone, whatever its owner
// changes.
TEST(Accounts, AnOwnerHearsOfEveryNewWayIn) {
  const ServerProcess server;
  const std::string mail = "ming+shop@example.com";
  TestClient client = TestClient::Register(server, mail);
  EXPECT_THAT(ReadOutbox(server), ElementsAre()) << "there was none before";
  client.Post("resetNimbraPassword", {{"email", mail}});
  client.SignIn(1, mail, ReadPassword(server));
  Fields fields{{"uid", client.uid}, {"otp", client.token}, {"phone_number", "0912009120 311"}};
  EXPECT_EQ(StateOf(client.Post("verifyPhone", fields)), 12) << "it may arrive at the first ten";
  fields.back().second = "+886 912-009-120";
  server.Query("UPDATE phone_code SET create_time = 0");
  EXPECT_EQ(StateOf(client.Post("verifyPhone", fields)), 1);
  fields.emplace_back("verify_code", TakeCode(server, "0912009120"));
  EXPECT_EQ(StateOf(client.Post("verifyPhone", fields)), 1);
  EXPECT_THAT(ReadOutbox(server).back(), HasSubstr("電話或信箱換了"));
  client.Post("findPassword", {{"email", mail}});
  EXPECT_EQ(StateOf(client.SignIn(1, mail, ReadPassword(server))), 1);
  EXPECT_THAT(ReadOutbox(server).back(), HasSubstr("簡訊裡的臨時密碼"));
}

TEST(Accounts, OneMailboxOrPhoneConfirmsFive) {
  const ServerProcess server;
  const std::vector<const char*> phones = {"0912345000", "0912345001", "0912345002",
                                           "0912345003", "0912345004", "0912345005"};
  const struct {
    const char* receiver;  // a phone, or where the mailbox is
    std::vector<const char*> written;
  } kCases[] = {{"@gmail.com", phones},
                {"@example.com", phones},  // where a dot makes the address of another person
                {"0987654321",
                 {"0987654321", "987654321", "00886987654321", "+886 987-654-321", "8860987654321",
                  "(09) 87654321"}},
                {"+85291234567",
                 {"85291234567", "0085291234567", "+85291234567", "+852 9123 4567",
                  "(852) 9123-4567", "00852-91234567"}}};
  int accounts = 0;
  for (const auto& [receiver, written] : kCases) {
    const bool is_mailed = *receiver == '@', has_two = std::string(receiver) == "@example.com";
    for (size_t i = 0; i < written.size(); ++i) {
      TestClient client(server);
      const std::string mail = (!is_mailed ? "kai"
                                : i % 2    ? "K.ai+"
                                           : "Kai+") +
                               std::to_string(++accounts) + (is_mailed ? receiver : "@example.com");
      client.Post("newAccount",
                  {{"auth_type", "1"}, {"aid", mail}, {"token", "secret123"}, {"device_id", mail}});
      client.SignIn(1, mail, "secret123");
      Fields fields{{"uid", client.uid},
                    {"otp", client.token},
                    {"phone_number", written[i]},
                    {"allow_email", is_mailed ? "1" : "0"}};
      EXPECT_EQ(StateOf(client.Post("verifyPhone", fields)), 1) << written[i];
      fields.back().second = "0";
      fields.emplace_back("verify_code", TakeCode(server, is_mailed ? mail : receiver));
      EXPECT_EQ(StateOf(client.Post("verifyPhone", fields)), i < 5 || has_two ? 1 : 10)
          << written[i];
      client.Post("resetNimbraPassword", {{"email", mail}});
      EXPECT_EQ(StateOf(client.SignIn(1, mail, ReadPassword(server))), 1);
      if (i % 2) client.Call("deleteAccount");  // which makes no room for another at once
    }
  }
}

// Anybody can name anybody's phone and mail address.
TEST(Accounts, StrangersDoNotUseUpTheCodesOfANewcomer) {
  const ServerProcess server;
  int accounts = 0;
  const auto ask = [&](const std::string& address, const std::string& device, const char* by_mail) {
    TestClient client(server);
    client.address = address;
    const DocNode account = client.Post(
        "newAccount", {{"auth_type", "1"},
                       {"aid", "kai+" + std::to_string(++accounts) + "@example.com"},
                       {"token", "secret123"},
                       {"device_id", device.empty() ? std::to_string(accounts) : device}});
    return StateOf(client.Post("verifyPhone", {{"uid", TextAt(account, "user_sn")},
                                               {"otp", TextAt(account, "otp")},
                                               {"phone_number", "0912345678"},
                                               {"allow_email", by_mail}}));
  };
  for (int i = 0; i < 9; ++i) EXPECT_EQ(ask("10.0.0.1", "", "0"), i < 8 ? 1 : 429);
  EXPECT_EQ(ask("10.0.0.2", "", "0"), 1);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(ask("", "stranger's", "1"), 1);
  EXPECT_EQ(ask("", "newcomer's", "1"), 1) << "without a proxy that names addresses";
}

TEST(Accounts, OneAddressIsGoodForASchoolClassButNotForACrowd) {
  const ServerProcess server;
  TestClient client(server);
  int count = 0;
  const auto make = [&](const std::string& address) {
    client.address = address;
    const std::string number = std::to_string(++count);
    const DocNode account = client.Post("newAccount", {{"auth_type", "1"},
                                                       {"aid", number + "@example.com"},
                                                       {"token", "secret123"},
                                                       {"device_id", number}});
    if (StateOf(account) == 1) client.uid = TextAt(account, "user_sn");
    if (StateOf(account) == 1) client.token = TextAt(account, "otp");
    return StateOf(account);
  };
  const auto verify = [&](const std::string& address, const std::string& code) {
    client.address = address;
    return StateOf(client.Post("verifyPhone", {{"uid", client.uid},
                                               {"otp", client.token},
                                               {"phone_number", std::to_string(900000000 + count)},
                                               {"verify_code", code}}));
  };
  const auto ask_for_text = [&](const std::string& address) {
    ++count;
    server.Query("DELETE FROM phone_code");
    return verify(address, "");
  };
  const auto confirm = [&](const std::string& address) {
    ask_for_text("10.1.0." + std::to_string(count));
    server.Query("UPDATE user SET is_verified = 0");
    return verify(address, TakeCode(server, "0" + std::to_string(900000000 + count)));
  };
  const std::function<int(const std::string&)> steps[] = {make, ask_for_text, confirm};
  for (const auto& step : steps) {
    int done = 0;
    while (done < 100 && step("10.0.0.1") == 1) ++done;
    EXPECT_THAT(done, testing::AllOf(testing::Ge(40), testing::Lt(100)));
    EXPECT_EQ(step("10.0.0.2"), 1);
  }
}

// Anybody can register anybody's address.
TEST(Accounts, WhoseAddressItIsRegistersItAllTheSame) {
  const ServerProcess server;
  const auto register_from = [&](const std::string& device, const std::string& number,
                                 const char* password) {
    return StateOf(TestClient(server).Post("newAccount", {{"auth_type", "1"},
                                                          {"aid", number + "@example.com"},
                                                          {"token", password},
                                                          {"device_id", device}}));
  };
  for (const char* number : {"1", "2"}) register_from("thief's", number, "stolen123");

  TestClient thief(server), owner(server);
  thief.SignIn(1, "1@example.com", "stolen123");
  thief.Post("verifyPhone",
             {{"uid", thief.uid}, {"otp", thief.token}, {"phone_number", "0912345678"}});
  EXPECT_EQ(register_from("owner's", "1", "secret123"), 3) << "somebody may be at it";
  server.Query("UPDATE session SET create_time = create_time - 1000");
  EXPECT_EQ(register_from("owner's", "1", "secret123"), 1);
  EXPECT_EQ(StateOf(owner.SignIn(1, "1@example.com", "secret123")), 1);
  owner.ConfirmPhone();
  EXPECT_EQ(StateOf(owner.Call("getUserData")), 1);
  EXPECT_EQ(StateOf(thief.SignIn(1, "1@example.com", "stolen123")), 3);
  EXPECT_EQ(register_from("other", "1", "stolen123"), 3) << "it is confirmed now";

  owner.Post("resetNimbraPassword", {{"email", "2@example.com"}});
  EXPECT_EQ(register_from("other", "2", "stolen123"), 3);
  EXPECT_EQ(StateOf(owner.SignIn(1, "2@example.com", ReadPassword(server))), 1);
}

constexpr char kSignInPage[] = "http://host/QuorleApi2.0/resources/signin_google.html";

// What the other service gives to somebody who signs in there.
std::string TakeToken(const ServerProcess& server, const std::string& person) {
  const std::string done = Press(server, kSignInPage, "person=" + person);
  const std::string before = "accessToken\", value: \"";
  EXPECT_THAT(done, HasSubstr(before));
  const size_t start = done.find(before) + before.size();
  return done.substr(start, done.find('"', start) - start);
}

TEST(Accounts, AnotherServicesAccountSignsIn) {
  const ServerProcess server;
  EXPECT_THAT(Fetch(server, kSignInPage), HasSubstr("小薇"));
  EXPECT_THAT(Press(server, kSignInPage, "person=nobody"), HasSubstr("login failed"));
  EXPECT_THAT(Press(server, kSignInPage, "cancel=1"), HasSubstr("cancel"));
  const std::string token = TakeToken(server, "wei");

  httplib::Client browser = MakeHttpClient(server);
  const auto profile = browser.Get("/QuorleApi2.0/resources/profile_google.json",
                                   {{"Authorization", "Bearer " + token}});
  EXPECT_THAT(profile->body, HasSubstr(R"("id":"wei")"));

  TestClient wei(server);
  EXPECT_EQ(StateOf(wei.SignIn(3, "wei", "guessed")), 3);
  EXPECT_EQ(StateOf(wei.SignIn(3, "wei", token)), 5) << "no account yet";
  EXPECT_EQ(
      StateOf(wei.Post("newAccount",
                       {{"auth_type", "3"}, {"aid", "wei"}, {"token", token}, {"name", "小薇"}})),
      1);
  EXPECT_EQ(StateOf(wei.SignIn(2, "wei", token)), 3) << "the token is for another service";
  EXPECT_EQ(TextAt(wei.SignIn(3, "wei", token), "user/name"), "小薇");
}

TEST(Accounts, WhoComesFromElsewhereIsBoundToAnAddress) {
  const ServerProcess server;
  const std::string& member = server.Get("account");
  struct Visitor : TestClient {
    Visitor(const ServerProcess& server, const std::string& name)
        : TestClient(server), token_there(TakeToken(server, name)) {
      Post("newAccount", {{"auth_type", "3"}, {"aid", name}, {"token", token_there}});
      EXPECT_EQ(TextAt(SignIn(3, name, token_there), "is_nimbra_member"), "0");
    }
    int Bind(const std::string& type, const std::string& mail, const std::string& secret) const {
      return StateOf(
          Call("bindAccount", {{"auth_type", type}, {"email", mail}, {"token", secret}}));
    }
    std::string token_there;
  };

  const Visitor dan(server, "dan");
  EXPECT_EQ(dan.Bind("3", "", dan.token_there), 6) << "no address is known";
  EXPECT_EQ(dan.Bind("3", "dan@example.com", "guessed"), 4);
  EXPECT_EQ(dan.Bind("3", member, dan.token_there), 5);
  EXPECT_EQ(dan.Bind("3", "dan@example.com", dan.token_there), 1);
  EXPECT_EQ(dan.Bind("3", "dan@example.com", dan.token_there), 7);

  // Whose address it is has an account already: its password joins the two.
  Visitor xue(server, "xue");
  EXPECT_EQ(xue.Bind("3", member, xue.token_there), 6);
  EXPECT_EQ(xue.Bind("6", member, "guessed"), 6);
  const DocNode made = xue.Call("submitChannel", {{"name", "茶會"}});
  EXPECT_EQ(xue.Bind("6", member, server.Get("password")), 10) << "it would end with the account";
  xue.Call("leaveChannel", {{"channel_sn", TextAt(made, "channel/id")}});
  EXPECT_EQ(xue.Bind("6", member, server.Get("password")), 1);
  TestClient owner(server);
  owner.SignIn(1, member, server.Get("password"));
  xue.SignIn(3, "xue", xue.token_there);
  EXPECT_EQ(xue.uid, owner.uid);
}

TEST(Accounts, WhoeverSignsInFromElsewhereKeepsAnUnconfirmedAccount) {
  const ServerProcess server;
  const Fields account{{"auth_type", "1"}, {"aid", "xue@example.com"}, {"token", "secret123"}};
  TestClient xue(server);
  xue.Post("newAccount", account);
  const std::string token = TakeToken(server, "xue");
  xue.Post("newAccount", {{"auth_type", "3"}, {"aid", "xue"}, {"token", token}});
  xue.SignIn(3, "xue", token);
  EXPECT_EQ(
      StateOf(xue.Call("bindAccount",
                       {{"auth_type", "6"}, {"email", "xue@example.com"}, {"token", "secret123"}})),
      1);
  server.Query("UPDATE session SET create_time = create_time - 1000");
  EXPECT_EQ(StateOf(TestClient(server).Post("newAccount", account)), 3);
  EXPECT_NE(TextAt(xue.SignIn(3, "xue", token), "user/uid"), "");
}

// Anybody can register an address.
TEST(Accounts, WhoReadsTheMailOfAnAddressOwnsTheAccount) {
  const ServerProcess server;
  const std::string mail = "ming@example.com";
  TestClient thief = TestClient::Register(server, mail);
  thief.Call("modifyUserData", {{"name", "小明"}, {"phone", thief.phone()}});
  const std::string token = TakeToken(server, "xue");
  TestClient elsewhere(server);
  elsewhere.Post("newAccount", {{"auth_type", "3"}, {"aid", "xue"}, {"token", token}});
  elsewhere.SignIn(3, "xue", token);
  elsewhere.Call("bindAccount", {{"auth_type", "6"}, {"email", mail}, {"token", "secret123"}});
  EXPECT_EQ(TextAt(elsewhere.SignIn(3, "xue", token), "uid"), thief.uid);
  EXPECT_THAT(ReadOutbox(server).back(), HasSubstr("登入方式")) << "whoever reads it is told";

  TestClient owner(server);
  owner.Post("resetNimbraPassword", {{"email", mail}});
  const std::string password = ReadPassword(server);
  EXPECT_EQ(StateOf(thief.Post("findPassword", {{"email", mail}})), 1);
  EXPECT_EQ(StateOf(thief.SignIn(1, mail, ReadPassword(server))), 1);
  for (int i = 0; i < 9; ++i) {
    thief.Post("signIn", {{"auth_type", "1"}, {"aid", mail}, {"token", "x"}});
  }
  EXPECT_EQ(TextAt(owner.SignIn(1, mail, password), "uid"), thief.uid);
  EXPECT_EQ(StateOf(thief.Call("getUserData")), 2);
  thief.address = "10.0.0.1";  // where nobody has guessed yet
  EXPECT_EQ(StateOf(thief.SignIn(1, mail, "secret123")), 3);
  EXPECT_EQ(StateOf(elsewhere.SignIn(3, "xue", token)), 5);
  EXPECT_EQ(StateOf(thief.Post("findPassword", {{"email", mail}})), 5);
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

TEST(Accounts, HalfOfAnAddressIsNobodysName) {
  const ServerProcess server;
  TestClient client(server);
  client.Post("newAccount", {{"auth_type", "1"},
                             {"aid", "mei.chen@example.com"},
                             {"token", "secret123"},
                             {"name", "mei.chen"}});
  EXPECT_EQ(TextAt(client.SignIn(1, "mei.chen@example.com", "secret123"), "user/name"), "新成員");
}

TEST(Accounts, ANewAccountTakesNoTagsAndNoPhotoFromItsRequest) {
  const ServerProcess server;
  TestClient client(server);
  client.Post("newAccount", {{"auth_type", "1"},
                             {"aid", "ming@example.com"},
                             {"token", "secret123"},
                             {"name", "<b>"},
                             {"photo", "x"},
                             {"_photo", "x"}});
  const DocNode answer = client.SignIn(1, "ming@example.com", "secret123");
  EXPECT_EQ(TextAt(answer, "user/name"), "新成員");
  EXPECT_EQ(TextAt(answer, "user/photo"), "");
}

}  // namespace
}  // namespace quorli
