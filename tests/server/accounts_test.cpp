/*
 * Checks accounts from the outside: registration, sign-in, sessions, forgotten passwords, phone
 * numbers, binding to another service and blocking. Each test starts a ServerProcess of its own
 * and talks to it through TestClient, mostly comparing the state number of the answer. SignIn
 * leaves uid, token and key in the client, and Call uses them to speak for that session, while
 * Post sends just the fields it is given. Letters the server would send are read from its outbox
 * folder, and codes for a phone come from TakeCode. Where a rule depends on time, the test moves
 * the stored times back with Query, so no test has to wait. The order of calls within a test
 * matters, since later expectations build on the state left by earlier ones.
 */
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
  // A directory_iterator gives files in no fixed order. The set sorts them by path, and that
  // sorting is what puts the letters in order, so the file names have to sort by age.
  std::set<std::filesystem::path> files;
  for (const auto& file : std::filesystem::directory_iterator(server.folder() / "outbox")) {
    // The letters hold passwords, so just the owner of the file may read or write it. Any further
    // permission bit fails the comparison.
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
  // Added to the copy alone, so that account can be posted later without the flag. With is_test
  // the server answers 1 as if it had registered, yet the sign-in after it still finds no account
  // and gives 5.
  check.emplace_back("is_test", "1");
  EXPECT_EQ(StateOf(client.Post("newAccount", check)), 1);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 5) << "only a check";
  EXPECT_EQ(StateOf(client.Post("newAccount", account)), 1);

  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret124")), 3);
  const DocNode answer = client.SignIn(1, "ming@example.com", "secret123");
  EXPECT_EQ(StateOf(answer), 1);
  EXPECT_EQ(TextAt(answer, "user/name"), "小明");
  // The first successful sign-in brings 1 and the next one, moments later, brings 0. The refused
  // sign-in before it must not use up the 1.
  EXPECT_EQ(TextAt(answer, "daily_rods"), "1");
  EXPECT_EQ(client.token.find(':'), std::string::npos);
  EXPECT_EQ(TextAt(client.SignIn(1, "ming@example.com", "secret123"), "daily_rods"), "0");
}

// The client stays signed in across Stop and Start without another SignIn, so its session has to
// be kept outside the memory of the process.
TEST(Accounts, SessionsOutliveTheServerUntilThePasswordChanges) {
  ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  // Stop has to give 0 for SIGTERM, which means the server ended in order and was not cut off by
  // the signal.
  EXPECT_EQ(server.Stop(SIGTERM), 0);
  server.Start();
  EXPECT_EQ(TextAt(client.Call("getUserData"), "user/name"), "ming");

  TestClient later(server);
  // Type 0 takes uid and token in place of address and password. It picks up the same session,
  // which is why the key must be equal as well.
  EXPECT_EQ(StateOf(later.SignIn(0, client.uid, client.token)), 1) << "with the kept token";
  EXPECT_EQ(later.key, client.key);

  // A second session by password, from which the password is changed. That ends the first session
  // with state 2, for calls as well as for a sign-in with its kept token, while the session that
  // made the change goes on.
  TestClient elsewhere(server);
  elsewhere.SignIn(1, "ming@example.com", "secret123");
  EXPECT_EQ(StateOf(elsewhere.Call("modifyPassword", {{"new_pwd", "better456"}})), 1);
  EXPECT_EQ(StateOf(client.Call("getUserData")), 2);
  EXPECT_EQ(StateOf(elsewhere.Call("getUserData")), 1);
  EXPECT_EQ(StateOf(client.Post("signIn", {{"aid", client.uid}, {"token", client.token}})), 2);
}

// All 25 rounds name the same device_id, so they count as one device. The session of the first
// client must still be there after them.
TEST(Accounts, ADeviceThatSignsInAgainAndAgainEndsNoOthersSession) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  for (int i = 0; i < 25; ++i) {
    TestClient busy(server);
    const DocNode answer = busy.Post("signIn", {{"auth_type", "1"},
                                                {"aid", "ming@example.com"},
                                                {"token", "secret123"},
                                                {"device_id", "busy"}});
    // Signs in once more with the uid and the otp just received, as a program does that kept them.
    // This second request names neither auth_type nor device_id.
    EXPECT_EQ(StateOf(busy.Post("signIn", {{"aid", client.uid}, {"token", TextAt(answer, "otp")}})),
              1);
  }
  EXPECT_EQ(StateOf(client.Call("getUserData")), 1);
}

// Passwords take long to check.
TEST(Accounts, NobodyComesInWithAPasswordThatIsChangedMeanwhile) {
  // Four threads keep signing in with the old password while the main thread changes it. A check
  // that began before the change may end after it, and a session opened that way must not be good.
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  // Shared with the threads by reference, hence atomic. It is declared before the futures, so it
  // outlives them.
  std::atomic<bool> is_over = false;
  std::vector<std::future<TestClient>> thieves;
  for (int i = 0; i < 4; ++i) {
    thieves.push_back(std::async(std::launch::async, [&] {
      TestClient thief(server);
      while (!is_over) {
        TestClient next(server);
        if (StateOf(next.SignIn(1, "ming@example.com", "secret123")) == 1) {
          // Copied only after a success. Once the password has changed the attempts fail, and the
          // thief must still hold the last session that was let in, for that is the one to be
          // tested.
          thief.uid = next.uid, thief.token = next.token, thief.key = next.key;
        }
      }
      return thief;
    }));
  }
  EXPECT_EQ(StateOf(client.Call("modifyPassword", {{"new_pwd", "better456"}})), 1);
  // Set only after the change has been answered, so attempts go on during the whole change. Each
  // thread ends the attempt it is in before it looks at the flag again.
  is_over = true;
  // get() waits for the thread, so its last sign-in is over before the session is tried.
  for (auto& thief : thieves) EXPECT_EQ(StateOf(thief.get().Call("getUserData")), 2);
}

// Uid, token and key are spoiled one after another. State 10 stands for a wrong or absent
// checksum, state 2 for a session that is not known.
TEST(Accounts, OnlyTheOwnerOfASessionIsHeard) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  TestClient thief = client;
  thief.key = "guessed";
  EXPECT_EQ(StateOf(thief.Call("getUserData")), 10) << "the checksum is wrong";
  EXPECT_EQ(StateOf(client.Post("getUserData", {{"uid", client.uid}, {"otp", client.token}})), 10);
  // The key is still wrong here, yet the answer changes from 10 to 2: the token is judged before
  // the checksum.
  thief.token = "guessed";
  EXPECT_EQ(StateOf(thief.Call("getUserData")), 2);
  EXPECT_EQ(StateOf(client.Post("getUserData", {})), 2);

  // Posted with sig alone, without uid or token, and the answer has to carry the same sig back.
  const DocNode echo = client.Post("appBuild", {{"sig", "00ab12cd"}});
  EXPECT_EQ(TextAt(echo, "sig"), "00ab12cd");
}

// The sign-in before the loop succeeds and uses up none of the tries. Wrong tries 1 to 40 each
// give 3, and after them even the right password gives 429.
TEST(Accounts, APasswordTakesFortyWrongTries) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  const auto sign_in = [&](const std::string& password) {
    return StateOf(client.SignIn(1, "ming@example.com", password));
  };
  EXPECT_EQ(sign_in("secret123"), 1);
  for (int i = 0; i < 40; ++i) EXPECT_EQ(sign_in("secret12"), 3);
  EXPECT_EQ(sign_in("secret123"), 429);
  // Moves the last try back by 301 in the database, after which the right password is heard again.
  server.Query("UPDATE guess SET last_time = last_time - 301");
  EXPECT_EQ(sign_in("secret123"), 1);
}

// The last one that was sent.
std::string ReadPassword(const ServerProcess& server) {
  // Needs at least one letter in the outbox, as back() on an empty vector is undefined, and that
  // last letter has to contain a password.
  const std::string letter = ReadOutbox(server).back();
  // Takes the 12 bytes after the marker. Sizes count bytes: in UTF-8 the three characters take 3
  // each and the space 1, so with the marker at byte 40 the password is bytes 50 to 61.
  return letter.substr(letter.find("密碼是 ") + std::string("密碼是 ").size(), 12);
}

// findPassword gives 3 for an unknown address and 5 here, where the account has no phone to send
// to. resetNimbraPassword goes by mail and needs none.
TEST(Accounts, AForgottenPasswordIsReplacedByMail) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "nobody@example.com"}})), 3);
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 5);
  EXPECT_EQ(StateOf(client.Post("resetNimbraPassword", {{"email", "ming@example.com"}})), 1);

  const std::vector<std::string> letters = ReadOutbox(server);
  // An ASSERT, since ReadPassword below needs a letter to read. Exactly one letter also shows that
  // the two findPassword calls sent nothing.
  ASSERT_THAT(letters, ElementsAre(testing::StartsWith("To: ming@example.com\n")));
  const std::string password = ReadPassword(server);
  // The order of these three matters. The old password works until the mailed one is first used,
  // and that use is what replaces it. Otherwise anybody could lock out a member by asking for a
  // letter in their name.
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 1) << "still good";
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", "secret123")), 3) << "replaced";
  // Gets a session for the Call below, then has a second letter sent. That letter is still unused
  // when the password is changed by hand, and so it must become worthless.
  client.SignIn(1, "ming@example.com", password);
  client.Post("resetNimbraPassword", {{"email", "ming@example.com"}});
  EXPECT_EQ(StateOf(client.Call("modifyPassword", {{"new_pwd", "better456"}})), 1);
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", ReadPassword(server))), 3)
      << "there is one of their own choice by now";
}

TEST(Accounts, AForgottenPasswordIsSentOnlyToTheConfirmedPhone) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  const std::string phone = client.phone();
  // The first number is nobody's confirmed one and gives 5. The second is the confirmed one
  // written differently: 0912345678 would become +886-912345678. Spelling out the first pair fixes
  // the type of the list, which lets the second be written in braces.
  for (const auto& [named, state] :
       {std::pair(std::string("0987-654-321"), 5), {"+886-" + phone.substr(1), 1}}) {
    EXPECT_EQ(StateOf(client.Call("modifyUserData", {{"name", "小明"}, {"phone", named}})), 1);
    const DocNode found = client.Post("findPassword", {{"email", "ming@example.com"}});
    EXPECT_EQ(StateOf(found), state);
    if (state != 1) continue;
    // Only the first three digits and those from the eighth on are shown: 0912345678 would be
    // answered as 091****678.
    EXPECT_EQ(TextAt(found, "phone_number"), phone.substr(0, 3) + "****" + phone.substr(7));
  }
  // One letter for two requests, so the unconfirmed number got none. It is addressed to the number
  // as first written, not to the +886 form.
  EXPECT_THAT(ReadOutbox(server), ElementsAre(testing::StartsWith("To: " + phone + "\n")));
}

// Two ways to change a phone are tried in turn: writing another number into the user data, and
// confirming another number with a code. Either must end a password texted to the former phone.
TEST(Accounts, ATextedPasswordEndsWithItsPhone) {
  const ServerProcess server;
  const std::string mail = "ming@example.com", other = "0912009120";
  TestClient client = TestClient::Register(server, mail);
  const auto write = [&](const std::string& phone) {
    EXPECT_EQ(StateOf(client.Call("modifyUserData", {{"name", "小明"}, {"phone", phone}})), 1);
  };
  const auto confirm = [&] {
    // Makes earlier codes old before a new one is asked for.
    server.Query("UPDATE phone_code SET create_time = 0");
    Fields fields{{"phone_number", other}};
    // The same call does both steps: without verify_code it sends a code, and with it the number
    // is confirmed.
    EXPECT_EQ(StateOf(client.Call("verifyPhone", fields)), 1);
    fields.emplace_back("verify_code", TakeCode(server, other));
    EXPECT_EQ(StateOf(client.Call("verifyPhone", fields)), 1);
  };
  for (const std::function<void()>& change :
       {std::function<void()>([&] { write(other); }), std::function<void()>(confirm)}) {
    // Puts back the confirmed number that the round before has replaced. It must count as
    // confirmed again, or findPassword would not give 1.
    write(client.phone());
    EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", mail}})), 1);
    // Read before the change, while this password is still the last letter.
    const std::string password = ReadPassword(server);
    change();
    EXPECT_EQ(StateOf(TestClient(server).SignIn(1, mail, password)), 3);
  }
}

// Asks twice by each way, the second time with the address in capitals. The password from the
// first letter must outlast the second request.
TEST(Accounts, NobodyLosesANewPasswordByAskingAgain) {
  const ServerProcess server;
  TestClient client = TestClient::Register(server, "ming@example.com");
  client.Call("modifyUserData", {{"name", "小明"}, {"phone", client.phone()}});
  std::vector<std::string> passwords;
  for (const char* call : {"findPassword", "resetNimbraPassword"}) {
    client.Post(call, {{"email", "ming@example.com"}});
    passwords.push_back(ReadPassword(server));
    EXPECT_EQ(StateOf(client.Post(call, {{"email", "MING@example.com"}})), 1);
  }
  // Both passwords wait side by side: using the texted one leaves the mailed one good. Once the
  // mailed one is used too, it takes the place of the first, which then gives 3.
  for (const std::string& password : passwords) {
    EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1);
    EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", password)), 1) << "it stays";
  }
  EXPECT_EQ(StateOf(client.SignIn(1, "ming@example.com", passwords.front())), 3) << "replaced";
}

TEST(Accounts, ANewcomerProvesAPhoneNumber) {
  const ServerProcess server;
  // Registered by hand, without Register, so that no phone is confirmed yet and is_verified starts
  // as "0".
  TestClient client(server);
  client.Post("newAccount",
              {{"auth_type", "1"}, {"aid", "ming@example.com"}, {"token", "secret123"}});
  EXPECT_EQ(TextAt(client.SignIn(1, "ming@example.com", "secret123"), "is_verified"), "0");
  // The token is an argument so that it can be left out. An empty code asks for one to be sent,
  // and by_mail "1" has it sent to the address in place of the phone.
  const auto verify = [&](const std::string& token, const char* by_mail, const std::string& code) {
    return StateOf(client.Post("verifyPhone", {{"uid", client.uid},
                                               {"otp", token},
                                               {"phone_number", "0912345678"},
                                               {"verify_code", code},
                                               {"allow_email", by_mail}}));
  };
  EXPECT_EQ(verify("", "0", ""), 2) << "nobody does it for somebody else";
  EXPECT_EQ(verify(client.token, "0", ""), 1);
  const std::string code = TakeCode(server, "0912345678");
  EXPECT_EQ(verify(client.token, "0", "guess"), 12);
  // The right code is accepted twice, so a client that missed the first answer can repeat its
  // request.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(verify(client.token, "0", code), 1) << "its answer may be lost";
  }
  EXPECT_EQ(TextAt(client.SignIn(1, "ming@example.com", "secret123"), "is_verified"), "1");
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 1);

  // The code is sent by mail this time and entered with the same phone number. It is accepted, but
  // the phone confirmed above no longer counts, and findPassword falls back from 1 to 5.
  EXPECT_EQ(verify(client.token, "1", ""), 1);
  EXPECT_EQ(verify(client.token, "0", TakeCode(server, "ming@example.com")), 1);
  EXPECT_EQ(StateOf(client.Post("findPassword", {{"email", "ming@example.com"}})), 5)
      << "a mail says nothing about the phone";
}

TEST(Accounts, APhoneIsTheSameHoweverItIsWritten) {
  const ServerProcess server;
  const TestClient client = TestClient::Register(server, "ming@example.com");
  // Each case has the form under which the server keeps the number and ways to write it. Numbers
  // with 886 become local ones: "+886 987-654-321" loses its signs and its 886 and gets a 0 in
  // front. Others keep their country code after a plus.
  const struct {
    const char* phone;
    std::vector<const char*> written;
  } kCases[] = {{"0987654321",
                 {"0987654321", "987654321", "00886987654321", "+886 987-654-321", "8860987654321",
                  "(09) 87654321"}},
                {"+85291234567",
                 {"85291234567", "0085291234567", "+85291234567", "+852 9123 4567",
                  "(852) 9123-4567", "00852-91234567"}}};
  for (const auto& [phone, written] : kCases) {
    for (const char* number : written) {
      EXPECT_EQ(StateOf(client.Call("verifyPhone", {{"phone_number", number}})), 1) << number;
      // Looks for the code under the kept form, not the written one, so it is found only if the
      // server has brought the number into that form.
      EXPECT_NE(TakeCode(server, phone), "") << number;
    }
  }
  // Without the space these are 13 digits. The number must be refused with 12, not cut to its
  // first ten, which might belong to somebody else.
  EXPECT_EQ(StateOf(client.Call("verifyPhone", {{"phone_number", "0912009120 311"}})), 12)
      << "it may arrive at the first ten";
}

// Anybody can register anybody's address.
TEST(Accounts, WhoseAddressItIsRegistersItAllTheSame) {
  // An account whose address is unconfirmed can be registered anew, with another password, but not
  // while a recent session shows that somebody is using it. A confirmed one is refused.
  const ServerProcess server;
  const auto register_with = [&](const char* password, const std::string& number) {
    return StateOf(TestClient(server).Post(
        "newAccount", {{"auth_type", "1"}, {"aid", number + "@example.com"}, {"token", password}}));
  };
  for (const char* number : {"1", "2"}) register_with("stolen123", number);

  TestClient thief(server), owner(server);
  thief.SignIn(1, "1@example.com", "stolen123");
  // Only asks for a code and does not enter it, so the thief's account stays unconfirmed.
  thief.Post("verifyPhone",
             {{"uid", thief.uid}, {"otp", thief.token}, {"phone_number", "0912345678"}});
  EXPECT_EQ(register_with("secret123", "1"), 3) << "somebody may be at it";
  // Makes the thief's session old. The same registration that was refused with 3 is now accepted.
  server.Query("UPDATE session SET create_time = create_time - 1000");
  EXPECT_EQ(register_with("secret123", "1"), 1);
  EXPECT_EQ(StateOf(owner.SignIn(1, "1@example.com", "secret123")), 1);
  owner.ConfirmPhone();
  EXPECT_EQ(StateOf(owner.Call("getUserData")), 1);
  EXPECT_EQ(StateOf(thief.SignIn(1, "1@example.com", "stolen123")), 3);
  EXPECT_EQ(register_with("stolen123", "1"), 3) << "it is confirmed now";

  // Here nothing is confirmed, but a password has been mailed to the address. Registering over it
  // gives 3, so the mailed password still signs in afterwards.
  owner.Post("resetNimbraPassword", {{"email", "2@example.com"}});
  EXPECT_EQ(register_with("stolen123", "2"), 3);
  EXPECT_EQ(StateOf(owner.SignIn(1, "2@example.com", ReadPassword(server))), 1);
}

constexpr char kSignInPage[] = "http://host/QuorleApi2.0/resources/signin_google.html";

// What the other service gives to somebody who signs in there.
std::string TakeToken(const ServerProcess& server, const std::string& person) {
  const std::string done = Press(server, kSignInPage, "person=" + person);
  const std::string before = "accessToken\", value: \"";
  EXPECT_THAT(done, HasSubstr(before));
  // The token is what stands between the marker, which ends in a quote, and the next quote: from
  // value: "abc" it takes abc.
  const size_t start = done.find(before) + before.size();
  return done.substr(start, done.find('"', start) - start);
}

TEST(Accounts, AnotherServicesAccountSignsIn) {
  const ServerProcess server;
  EXPECT_THAT(Fetch(server, kSignInPage), HasSubstr("小薇"));
  // An unknown person and a cancelled form both have to end in a page that says so, without a
  // token.
  EXPECT_THAT(Press(server, kSignInPage, "person=nobody"), HasSubstr("login failed"));
  EXPECT_THAT(Press(server, kSignInPage, "cancel=1"), HasSubstr("cancel"));
  const std::string token = TakeToken(server, "wei");

  httplib::Client browser = MakeHttpClient(server);
  const auto profile = browser.Get("/QuorleApi2.0/resources/profile_google.json",
                                   {{"Authorization", "Bearer " + token}});
  EXPECT_THAT(profile->body, HasSubstr(R"("id":"wei")"));

  TestClient wei(server);
  // A guessed token gives 3, a true one without an account 5. So the token is checked before the
  // server tells whether there is an account.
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
  // Somebody who came in through the other service. The constructor registers and signs in, and
  // token_there is kept because binding asks for it again.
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
  // The order matters, as the fourth try succeeds and changes what follows: no address gives 6, a
  // wrong token 4, the address of an existing member 5, a free address 1, and a second binding 7.
  EXPECT_EQ(dan.Bind("3", "", dan.token_there), 6) << "no address is known";
  EXPECT_EQ(dan.Bind("3", "dan@example.com", "guessed"), 4);
  EXPECT_EQ(dan.Bind("3", member, dan.token_there), 5);
  EXPECT_EQ(dan.Bind("3", "dan@example.com", dan.token_there), 1);
  EXPECT_EQ(dan.Bind("3", "dan@example.com", dan.token_there), 7);

  // Whose address it is has an account already: its password joins the two.
  Visitor xue(server, "xue");
  // For the same address dan got 5, while xue gets 6 and can go on with type 6, which takes the
  // password of the existing account in place of the service's token.
  EXPECT_EQ(xue.Bind("3", member, xue.token_there), 6);
  EXPECT_EQ(xue.Bind("6", member, "guessed"), 6);
  // While xue has a channel of her own the right password gives 10. After she has left it, the
  // same request succeeds.
  const DocNode made = xue.Call("submitChannel", {{"name", "茶會"}});
  EXPECT_EQ(xue.Bind("6", member, server.Get("password")), 10) << "it would end with the account";
  xue.Call("leaveChannel", {{"channel_sn", TextAt(made, "channel/id")}});
  EXPECT_EQ(xue.Bind("6", member, server.Get("password")), 1);
  TestClient owner(server);
  owner.SignIn(1, member, server.Get("password"));
  // After the binding, signing in through the service leads to the member's account, so both ways
  // give one uid.
  xue.SignIn(3, "xue", xue.token_there);
  EXPECT_EQ(xue.uid, owner.uid);
}

// The address is registered but unconfirmed, and then joined to a sign-in from the other service.
// That binding must protect it from being registered anew.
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
  // Old sessions alone would let an unconfirmed address be registered again. Here the answer stays
  // 3, and the sign-in through the service still finds its account.
  server.Query("UPDATE session SET create_time = create_time - 1000");
  EXPECT_EQ(StateOf(TestClient(server).Post("newAccount", account)), 3);
  EXPECT_NE(TextAt(xue.SignIn(3, "xue", token), "user/uid"), "");
}

TEST(Accounts, AMailedPasswordLeavesTheOtherWaysToSignIn) {
  const ServerProcess server;
  const std::string mail = "ming@example.com";
  TestClient ming = TestClient::Register(server, mail);
  ming.Call("modifyUserData", {{"name", "小明"}, {"phone", ming.phone()}});
  const std::string token = TakeToken(server, "xue");
  TestClient elsewhere(server);
  elsewhere.Post("newAccount", {{"auth_type", "3"}, {"aid", "xue"}, {"token", token}});
  elsewhere.SignIn(3, "xue", token);
  elsewhere.Call("bindAccount", {{"auth_type", "6"}, {"email", mail}, {"token", "secret123"}});
  ming.Post("resetNimbraPassword", {{"email", mail}});
  const std::string password = ReadPassword(server);
  // One more than the 40 wrong tries a password takes. The mailed password, requested before them,
  // must work all the same.
  for (int i = 0; i < 41; ++i) {
    ming.Post("signIn", {{"auth_type", "1"}, {"aid", mail}, {"token", "x"}});
  }
  EXPECT_EQ(StateOf(ming.SignIn(1, mail, password)), 1) << "it is no guess";
  // Using the mailed password must neither undo the binding to the other service nor the
  // confirmation of the phone.
  EXPECT_EQ(TextAt(elsewhere.SignIn(3, "xue", token), "uid"), ming.uid);
  EXPECT_EQ(StateOf(ming.Post("findPassword", {{"email", mail}})), 1) << "the phone is known";
}

TEST(Accounts, BlockedPeopleAreListed) {
  const ServerProcess server;
  const TestClient ming = TestClient::Register(server, "ming@example.com");
  const TestClient hua = TestClient::Register(server, "hua@example.com");
  EXPECT_EQ(TextAt(ming.Call("blockUser", {{"target_uid", hua.uid}}), "target/name"), "hua");
  EXPECT_EQ(StateOf(ming.Call("blockUser", {{"target_uid", "1"}})), 11);
  EXPECT_THAT(TextsOf(ming.Call("getBlockedUserList"), "list", "uid"), ElementsAre(hua.uid));
  ming.Call("unblockUser", {{"target_uid", hua.uid}});
  // ElementsAre() without arguments matches only an empty list.
  EXPECT_THAT(TextsOf(ming.Call("getBlockedUserList"), "list", "uid"), ElementsAre());
  const DocNode other = ming.Call("getUserData", {{"target_uid", hua.uid}});
  EXPECT_EQ(TextAt(other, "user/name"), "hua");
  // The field has to be absent, not just empty, hence Find and nullptr.
  EXPECT_EQ(other.Find("user")->Find("email"), nullptr) << "nobody else's business";
}

TEST(Accounts, HalfOfAnAddressIsNobodysName) {
  const ServerProcess server;
  TestClient client(server);
  // The name given is the part of the address before the @. It would show others half of the
  // address, so 新成員 is used.
  client.Post("newAccount", {{"auth_type", "1"},
                             {"aid", "mei.chen@example.com"},
                             {"token", "secret123"},
                             {"name", "mei.chen"}});
  EXPECT_EQ(TextAt(client.SignIn(1, "mei.chen@example.com", "secret123"), "user/name"), "新成員");
}

// Nothing remains of the name "<b>" without its tag, so it becomes 新成員. The photo stays empty
// under both field names.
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
