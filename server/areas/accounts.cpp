/*
 * Keeps the accounts of this server: signing up and in, passwords, sessions, phone codes, profiles
 * and blocks. Handlers take their input from the Call, put further values into it with Set, and
 * let the SQL read both by name, so helpers share state through the call. Above all, UseLogin has
 * to choose a login before FindLogin, FindOwner or a check of a password or token looks at it.
 * Long password hashing runs unlocked, so whatever was read before it is checked again afterwards.
 * The table of calls near the end ties the handlers to their names, and Accounts hands it out with
 * the tables and views.
 */
#include <algorithm>
#include <cctype>
#include <ctime>

#include "app/backend/identity_checks.h"
#include "app/backend/records/user_fields.h"
#include "kit/base/digest.h"
#include "kit/base/text_convert.h"
#include "server/areas/areas.h"
#include "server/files.h"
#include "server/mailer.h"
#include "server/membership/membership.h"
#include "server/net/relay_server.h"
#include "server/passwords.h"
#include "server/sessions.h"

namespace quorli {
namespace {

// Every statement can run again on data that is already there, and the counter gets its first row
// only while it has none. Tokens and temporary passwords are kept as digests, so code that looks
// for one has to hash it first. The key of a session is kept as it is, because FindSession has to
// give it back.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS counter (last INTEGER NOT NULL);
INSERT INTO counter SELECT 1000000000 WHERE NOT EXISTS (SELECT 1 FROM counter);

CREATE TABLE IF NOT EXISTS user (
  uid TEXT PRIMARY KEY,
  name TEXT NOT NULL DEFAULT '',
  photo TEXT NOT NULL DEFAULT '',
  gender INTEGER NOT NULL DEFAULT 0,
  phone TEXT NOT NULL DEFAULT '',
  email TEXT NOT NULL DEFAULT '',
  city TEXT NOT NULL DEFAULT '',
  district TEXT NOT NULL DEFAULT '',
  address TEXT NOT NULL DEFAULT '',
  zipcode TEXT NOT NULL DEFAULT '',
  coins INTEGER NOT NULL DEFAULT 0,
  rods INTEGER NOT NULL DEFAULT 0,
  is_verified INTEGER NOT NULL DEFAULT 1,
  is_nimbra_member INTEGER NOT NULL DEFAULT 1,
  is_read_fishing INTEGER NOT NULL DEFAULT 0,
  rewarded_on TEXT NOT NULL DEFAULT '',
  confirmed_phone TEXT NOT NULL DEFAULT '',  -- by a code that came there as a text message
  confirmed_mailbox TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS login (
  auth_type INTEGER NOT NULL,
  aid TEXT NOT NULL,
  uid TEXT NOT NULL,
  password TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (auth_type, aid)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS login_by_user ON login (uid);

-- Temporary passwords of those who have forgotten theirs.
CREATE TABLE IF NOT EXISTS spare_password (
  digest TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  is_mailed INTEGER NOT NULL,
  until INTEGER NOT NULL
) WITHOUT ROWID;

-- Recent wrong guesses.
CREATE TABLE IF NOT EXISTS guess (
  key TEXT PRIMARY KEY,
  count INTEGER NOT NULL,
  last_time INTEGER NOT NULL  -- forgotten 300 seconds later
) WITHOUT ROWID;

-- How many bytes somebody has lately added to the data.
CREATE TABLE IF NOT EXISTS published (
  uid TEXT PRIMARY KEY,
  count INTEGER NOT NULL,
  last_time INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS session (
  token TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  key TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  device TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS session_by_user ON session (uid);

CREATE TABLE IF NOT EXISTS phone_code (
  uid TEXT PRIMARY KEY,
  phone TEXT NOT NULL,
  code TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  is_mailed INTEGER NOT NULL DEFAULT 0,
  receiver TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
DELETE FROM phone_code WHERE create_time < unixepoch() - 600;  -- they are no longer good

-- People as the sign-in pages of other services know them.
CREATE TABLE IF NOT EXISTS social_person (
  auth_type INTEGER NOT NULL,
  id TEXT NOT NULL,
  name TEXT NOT NULL,
  email TEXT NOT NULL,
  picture TEXT NOT NULL,
  PRIMARY KEY (auth_type, id)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS social_token (
  token TEXT PRIMARY KEY,
  auth_type INTEGER NOT NULL,
  id TEXT NOT NULL,
  create_time INTEGER NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS block (
  uid TEXT NOT NULL,
  target_uid TEXT NOT NULL,
  PRIMARY KEY (uid, target_uid)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS block_by_target ON block (target_uid);
)sql";

// Temporary views belong to one database connection and are gone with it, so each connection needs
// them made anew. A thumbnail is the photo itself under a second name. Contact data and coins are
// in profile but not in person, so whatever is shown about others has to come from person or
// seen_person.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW profile AS SELECT *, photo AS thumbnail FROM user;
-- The public part of a profile.
CREATE TEMP VIEW person AS SELECT uid, name, photo, photo AS thumbnail, gender FROM user;

-- Whom lists of what people have done name to the asker: nobody whom the asker has blocked.
CREATE TEMP VIEW seen_person AS
SELECT * FROM person p
WHERE NOT EXISTS (SELECT 1 FROM block WHERE uid = asker() AND target_uid = p.uid);
)sql";

// The numbers are stored in login rows, and some statements below write 1 for kPassword, so they
// can't be renumbered. Only 1, 2 and 3 get into login here: kToken goes on with a session, and
// kExistingMember asks BindAccount for a merge.
enum AuthType { kToken = 0, kPassword = 1, kFacebook = 2, kGoogle = 3, kExistingMember = 6 };

// Refusals of these calls.
constexpr int kWrongPassword = 3, kNoAccount = 5;                           // signIn
// A number has its meaning only within its call: 3 is a taken name here, but a wrong password in
// signIn and an unknown address in findPassword.
constexpr int kTaken = 3;                                                   // newAccount
constexpr int kBadToken = 4, kOthersMail = 5, kMoreNeeded = 6, kBound = 7;  // bindAccount
constexpr int kUnknownMail = 3, kOnlyByMail = 5;                            // findPassword
constexpr int kRefusedProfile = 3;                                          // modifyUserData

bool IsMail(std::string_view text) {
  const size_t at = text.find('@');
  return text.size() <= 200 && at != std::string_view::npos && at > 0 &&
         text.find('.', at) != std::string_view::npos && !text.ends_with('.') &&
         text.find('@', at + 1) == text.npos && text.find_first_of("<>&\",;:()[]\\") == text.npos &&
         std::ranges::all_of(text, [](unsigned char c) { return c > ' ' && c < 127; });
}

// The same for one phone, however it is written: the digits that people of this country dial, and
// abroad the whole number with its "+". Empty when it can't be one. More digits than a mobile
// number has would be somebody else's, if the message arrives all the same.
std::string ReadPhoneNumber(std::string_view text) {
  // An extension can't get a text message, and dropping the "#" would join its digits to the
  // number.
  if (!IsValidPhoneNumber(text) || text.find('#') != text.npos) return "";  // an extension
  std::string digits;
  std::ranges::copy_if(text, std::back_inserter(digits), ::isdigit);
  constexpr size_t kLongest = 10;  // of this country's
  // "00" is dialled before a number abroad and means the same as "+", so it goes before the
  // country code is looked at.
  const bool is_international = digits.starts_with("00");
  if (is_international) digits.erase(0, 2);
  if (digits.starts_with("886")) {
    // The country code gives way to the leading zero, also where somebody wrote both.
    // "00886912345678" loses "00", then "886" becomes "0", which gives "0912345678".
    // "+8860912345678" loses "8860" and gives the same.
    digits.replace(0, digits.starts_with("8860") ? 4 : 3, "0");
  } else if (!digits.starts_with('0')) {
    // Without a leading zero, a number is foreign if it was written so or has ten digits or more.
    // "12025550143" has eleven and becomes "+12025550143". "912345678" has nine and is taken for a
    // local one that lacks its zero, "0912345678".
    if (is_international || text.find('+') != text.npos || digits.size() >= kLongest) {
      return "+" + digits;
    }
    digits.insert(0, "0");
  }
  // A mobile number, "09" and eight more, needs exactly ten digits. Other local numbers may have
  // eight to ten.
  const size_t shortest = digits.starts_with("09") ? kLongest : 8;
  return digits.size() >= shortest && digits.size() <= kLongest ? digits : "";
}

// The length is counted in bytes, so a character outside ASCII counts more than once. The bytes
// are passed on as unsigned char because isalpha and isdigit are undefined for negative values.
bool IsGoodPassword(std::string_view text) {
  const auto has = [&](auto is_kind) {
    return std::ranges::any_of(text, [&](unsigned char c) { return is_kind(c) != 0; });
  };
  return text.size() >= 8 && text.size() <= 64 && has([](int c) { return std::isalpha(c); }) &&
         has([](int c) { return std::isdigit(c); });
}

// Chooses the login that later statements read as _login_type and _login_aid. Another choice
// replaces this one, so whatever concerns the former login has to be read before. Mail addresses
// are looked up in lower case, however they are typed, while the ids of other services keep their
// case.
void UseLogin(Call& call, int auth_type, const std::string& aid) {
  call.Set("_login_type", std::to_string(auth_type));
  call.Set("_login_aid", auth_type == kPassword ? LowerAscii(aid) : aid);
}

// Returns a column of that login; empty when there is none.
std::string FindLogin(Call& call, const std::string& column = "uid") {
  // The column becomes part of the statement itself, so it has to be a name fixed in the code,
  // like "uid" and "password" here, and no input of a client.
  return call.FindText("SELECT " + column +
                       " FROM login WHERE auth_type = @_login_type AND aid = :_login_aid");
}

// Anybody can register anybody's address, so an account that was never confirmed keeps it from
// nobody for long. But somebody may be at it just now, have been sent a password, or sign in with
// another service.
std::string FindOwner(Call& call) {
  // An address is free again when all four conditions fail. One registered eleven minutes ago and
  // never confirmed, with no later session, no valid temporary password and no other login, gives
  // an empty result, and NewAccount may then replace that account.
  return call.FindText(
      "SELECT uid FROM login JOIN user USING (uid) "
      "WHERE auth_type = @_login_type AND aid = :_login_aid AND (is_verified "
      "OR EXISTS (SELECT 1 FROM spare_password WHERE uid = login.uid AND until > unixepoch()) "
      "OR EXISTS (SELECT 1 FROM login other WHERE uid = login.uid AND auth_type <> @_login_type) "
      "OR EXISTS (SELECT 1 FROM session WHERE uid = login.uid "
      "AND create_time > unixepoch() - 600))");
}

// Ends the sessions of a user except the one with the kept token, which is hashed because the
// table holds digests.
void EndSessions(Call& call, const std::string& uid, const std::string& kept_token = "") {
  call.database.Change("DELETE FROM session WHERE uid = :uid AND token <> :kept",
                       {{"uid", uid}, {"kept", Sha256Hex(kept_token)}});
  // The chat looks at the logins only after the commit, when the deleted sessions are gone for
  // others too. It is captured from the services and not through the call, since this runs later.
  call.after_commit.push_back([&chat = call.services.chat] { chat.CheckLogins(); });
}

// Among those of the login chosen by UseLogin.
std::string DigestSpare(Call& call, const std::string& password) {
  // The uid is hashed along with the password, so a temporary password fits only the account it
  // was made for, though the table is searched by the digest alone. MakeSparePassword and
  // TakeSparePassword have to use this same form.
  return Sha256Hex(FindLogin(call) + " " + password);
}

// A temporary password takes the old one's place.
bool TakeSparePassword(Call& call, const std::string& password) {
  call.Set("_spare", DigestSpare(call, password));
  if (!call.Has("SELECT 1 FROM spare_password WHERE digest = :_spare AND until > unixepoch()")) {
    return false;
  }
  // Hashing takes long and would hold up the other calls, so it runs unlocked. The DELETE
  // afterwards decides: when two calls bring the same temporary password, only one of them removes
  // the row and goes on.
  std::string hash;
  call.RunUnlocked([&] { hash = HashPassword(password); });
  // It may have ended meanwhile, or be the password by now.
  if (!call.Change("DELETE FROM spare_password WHERE digest = :_spare")) return false;
  call.Set("_password_hash", hash);
  call.Change(
      "UPDATE login SET password = :_password_hash "
      "WHERE auth_type = @_login_type AND aid = :_login_aid");
  // Whoever was signed in with the old password is signed out. SignIn starts its new session after
  // this, so that one stays.
  EndSessions(call, FindLogin(call));
  return true;
}

// Checks the password of the login chosen by UseLogin.
bool CheckPassword(Call& call, const std::string& password) {
  // Nobody can guess a temporary one, nor keep its owner out with wrong guesses.
  if (TakeSparePassword(call, password)) return true;
  // Wrong guesses are counted under the login name, whoever makes them, so all who try one name
  // share the same 40. The word in front keeps these counts apart from those of RequireWord.
  return Guess(call, "login " + call.Get("_login_aid"), [&] {
    const std::string wanted = FindLogin(call, "password");
    bool is_right = false;
    call.RunUnlocked([&] { is_right = VerifyPassword(password, wanted); });
    return is_right && FindLogin(call, "password") == wanted;  // it may have been changed meanwhile
  });
}

// Whether the token of another service was given to that person.
bool CheckSocialToken(Call& call, const std::string& token) {
  // The token has to fit the service and the person chosen by UseLogin, and be less than a day
  // (86400 seconds) old. It isn't used up here, so a client can make an account with it and then
  // bind an address.
  call.Set("_social_token", Sha256Hex(token));
  return call.Has(
      "SELECT 1 FROM social_token WHERE token = :_social_token AND auth_type = @_login_type "
      "AND id = :_login_aid AND create_time > unixepoch() - 86400");
}

// The caller of signIn may be nobody yet. ActFor makes the owner of the session the asker, and the
// statements with asker() that follow in SignIn depend on it.
void AnswerSession(Call& call, const Session& session) {
  call.ActFor(session.uid);
  call.Answer("uid", session.uid);
  call.Answer("otp", session.token);
  call.Answer("key", session.key);
}

// The date is compared and set in one statement, so a second sign-in on the same day of the
// server's local time changes no row and answers 0. A new account with 100 coins and 3 rods has
// 110 and 4 after its first sign-in.
void GiveDailyReward(Call& call) {
  constexpr int kCoins = 10, kRods = 1;
  call.Set("_coins", std::to_string(kCoins));
  call.Set("_rods", std::to_string(kRods));
  const bool is_due = call.Change(
      "UPDATE user SET coins = coins + @_coins, rods = rods + @_rods, "
      "rewarded_on = date('now', 'localtime') "
      "WHERE uid = asker() AND rewarded_on <> date('now', 'localtime')");
  call.Answer("daily_coins", is_due ? kCoins : 0);
  call.Answer("daily_rods", is_due ? kRods : 0);
}

void SignIn(Call& call) {
  const int64_t type = call.GetNumber("auth_type");
  const std::string& token = call.Get("token");
  if (type == kToken) {
    // Here aid is the uid, and the client goes on with the session it has: no new one is started,
    // and the same token is answered.
    const std::optional<Session> session = FindSession(call.database, call.Get("aid"), token);
    Call::Require(session.has_value(), kSessionOver);
    AnswerSession(call, *session);
  } else {
    Call::Require(type == kPassword || type == kFacebook || type == kGoogle, kWrongPassword);
    UseLogin(call, static_cast<int>(type), call.Get("aid"));
    const std::string uid = FindLogin(call);
    // A password takes long to check, and anybody can make up names.
    Call::Require(type != kPassword || !uid.empty(), kNoAccount);
    Call::Require(type == kPassword ? CheckPassword(call, token) : CheckSocialToken(call, token),
                  kWrongPassword);
    // For another service, a missing account is told only after the token has been found good. For
    // a password this was checked above.
    Call::Require(!uid.empty(), kNoAccount);
    AnswerSession(call, StartSession(call.database, uid, call.Get("device_id")));
  }
  // Has to come before the user record is read, so that the coins and rods in the answer include
  // today's.
  GiveDailyReward(call);
  call.AnswerRecord<UserData>("user", "SELECT * FROM profile WHERE uid = asker()");
  call.Answer("is_verified", call.FindNumber("SELECT is_verified FROM user WHERE uid = asker()"));
  call.Answer("is_nimbra_member",
              call.FindNumber("SELECT is_nimbra_member FROM user WHERE uid = asker()"));
}

// A new account has either a password or a token of a sign-in provider.
void ReadCredentials(Call& call, int64_t type) {
  const std::string token = call.Get("token");
  if (type == kPassword) {
    Call::Require(IsGoodPassword(token), kInvalid);
    std::string hash;
    call.RunUnlocked([&] { hash = HashPassword(token); });
    // NewAccount has asked this already, but somebody else may have taken the address while the
    // hashing ran unlocked.
    Call::Require(FindOwner(call).empty(), kTaken);
    call.Set("_email", call.Get("aid"));
    call.Set("_photo", "");
    call.Set("_password_hash", hash);
  } else {
    // Address and picture are taken from what the service has told about this person, not from the
    // client. The empty password leaves such an account without one.
    Call::Require(CheckSocialToken(call, token), kInvalid);
    call.Set("_email", call.FindText("SELECT email FROM social_person "
                                     "WHERE auth_type = @_login_type AND id = :_login_aid"));
    call.Set("_photo", call.FindText("SELECT picture FROM social_person "
                                     "WHERE auth_type = @_login_type AND id = :_login_aid"));
    call.Set("_password_hash", "");
  }
}

void NewAccount(Call& call) {
  const int64_t type = call.GetNumber("auth_type");
  const std::string& aid = call.GetRequired("aid");
  Call::Require(type == kPassword || type == kFacebook || type == kGoogle, kInvalid);
  Call::Require(type != kPassword || IsMail(aid), kInvalid);
  UseLogin(call, static_cast<int>(type), aid);
  Call::Require(FindOwner(call).empty(), kTaken);
  // A test only tells whether the login is free. It ends here, before the credentials are read and
  // anything is written.
  if (call.GetFlag("is_test")) return;

  ReadCredentials(call, type);
  // Others see the name, so it is no part of the address.
  const std::string& name = call.Get("name");
  // With an aid that begins with "abc@", the name "abc" would give away the front of the address,
  // so the member gets the default name instead.
  const bool is_chosen = IsName(name) && !aid.starts_with(name + "@");
  call.Set("_name", is_chosen ? name : "新成員");
  const std::string uid = call.NewId();
  // Password accounts still have to verify a phone number before they get anywhere, provider
  // accounts to bind an e-mail address.
  call.Change(
      "INSERT INTO user (uid, name, photo, email, coins, rods, is_verified, is_nimbra_member) "
      "VALUES (:_new_id, :_name, :_photo, :_email, 100, 3, @_login_type <> 1, @_login_type = 1)");
  // Removes the unconfirmed account that FindOwner has passed over. This has to happen before the
  // login is replaced: afterwards the login would lead to the new uid, and the new user would be
  // deleted.
  call.Change(
      "DELETE FROM user WHERE uid = (SELECT uid FROM login "
      "WHERE auth_type = @_login_type AND aid = :_login_aid)");
  call.Change(
      "REPLACE INTO login (auth_type, aid, uid, password) "
      "VALUES (@_login_type, :_login_aid, :_new_id, :_password_hash)");
  // Password accounts are let in later, by VerifyPhone, once their code was right.
  if (type != kPassword) LetInNewcomer(call, uid);
  const Session session = StartSession(call.database, uid, call.Get("device_id"));
  call.Answer("user_sn", uid);
  call.Answer("otp", session.token);
  call.Answer("is_nimbra_member", type == kPassword);
}

// The user's messages stay, but are anonymised.
void DeleteAccount(Call& call) {
  call.Change("DELETE FROM login WHERE uid = asker()");
  EndSessions(call, call.asker);
  // Goes both ways: whom the user has blocked, and who has blocked the user.
  call.Change("DELETE FROM block WHERE asker() IN (uid, target_uid)");
  call.Change("DELETE FROM answer WHERE uid = asker()");
  call.Change("DELETE FROM phone_code WHERE uid = asker()");
  // The row stays under its uid, because messages and other records still point to it. Only what
  // tells who it was is emptied, and the name becomes that of a member who has left.
  call.Change(
      "UPDATE user SET name = '已離開的成員', photo = '', gender = 0, phone = '', email = '', "
      "city = '', district = '', address = '', zipcode = '', confirmed_phone = '', "
      "confirmed_mailbox = '' WHERE uid = asker()");
  // Whoever comes back under another name could vote again.
  call.Change(
      "DELETE FROM ballot WHERE uid = asker() AND option_id IN (SELECT o.id FROM vote_option o "
      "JOIN vote_event v ON v.id = event_id "
      "WHERE expired_time = 0 OR expired_time > unixepoch())");
  call.Change("DELETE FROM delivery WHERE item_id IN (SELECT id FROM item WHERE uid = asker())");
  call.Change("DELETE FROM payee WHERE uid = asker()");
  // Owned channels are settled first. The memberships are read only after this loop, so the second
  // one works on those that are left by then.
  for (const std::string& channel :
       call.FindTexts("SELECT id FROM channel WHERE creator = asker()")) {
    EndOwnership(call, channel);
  }
  for (const std::string& channel :
       call.FindTexts("SELECT channel_id FROM member WHERE uid = asker()")) {
    EndMembership(call, channel, call.asker);
  }
}

// Moves a provider login to the user's existing password account. The program does so before
// anybody gets anything here, which would end with this account.
void MergeAccounts(Call& call) {
  // The asker is signed in to the provider account and shows with the password that the other
  // account is theirs too. From here on, the chosen login is the one of the password account.
  UseLogin(call, kPassword, call.Get("email"));
  Call::Require(CheckPassword(call, call.Get("token")), kMoreNeeded);
  call.Set("_member", FindLogin(call));
  // Both are the same account already. Going on would delete the very account that is to be kept.
  if (call.Get("_member") == call.asker) return;
  // None of these are moved to the other account, so the merge is refused while the asker owns a
  // channel or has an active subscription, a ticket with status 1, an item or a receipt.
  Call::Require(
      !call.Has("SELECT 1 FROM channel WHERE creator = asker() "
                "UNION ALL SELECT 1 FROM active_subscription WHERE uid = asker() "
                "UNION ALL SELECT 1 FROM ticket WHERE uid = asker() AND status = 1 "
                "UNION ALL SELECT 1 FROM item WHERE uid = asker() "
                "UNION ALL SELECT 1 FROM shop_receipt WHERE uid = asker()"));
  // The logins have to move before DeleteAccount, which deletes those that still belong to the
  // asker. It also ends the asker's sessions, so the client has to sign in again, now to the
  // password account.
  call.Change("UPDATE login SET uid = :_member WHERE uid = asker()");
  DeleteAccount(call);
}

// The client binds with what it has signed in with, and is told what is missing.
void BindAccount(Call& call) {
  const int64_t type = call.GetNumber("auth_type");
  if (call.Has("SELECT 1 FROM user WHERE uid = asker() AND is_nimbra_member")) {
    call.Answer("is_nimbra_member", 1);
    // The state is set instead of thrown as a refusal, so the call ends normally and keeps the
    // is_nimbra_member it has just answered.
    call.state = kBound;
    return;
  }
  Call::Require(type != kPassword && !call.Get("email").empty(), kMoreNeeded);
  if (type == kExistingMember) {
    MergeAccounts(call);
  } else {
    // The id comes from the asker's own logins and not from the client, so a token given to
    // somebody else doesn't fit. The type has to be set first, since the search for the id reads
    // it.
    call.Set("_login_type", std::to_string(type));
    call.Set("_login_aid", call.FindText("SELECT aid FROM login WHERE auth_type = @_login_type "
                                         "AND uid = asker()"));
    Call::Require(CheckSocialToken(call, call.Get("token")), kBadToken);
    Call::Require(IsMail(call.Get("email")), kInvalid);
    // If the provider confirms the address, the user may merge the accounts with the password.
    const bool is_own = call.Has(
        "SELECT 1 FROM social_person WHERE auth_type = @_login_type AND id = :_login_aid "
        "AND email = :email");
    // From here on the chosen login is the address to be bound. Both the token and is_own had to
    // be settled before, since they depend on the provider login.
    UseLogin(call, kPassword, call.Get("email"));
    const std::string owner = FindOwner(call);
    // An address that belongs to another account is refused either way. kMoreNeeded tells the
    // client that the password of that account can help, kOthersMail that the service doesn't
    // vouch for the address.
    Call::Require(owner.empty() || owner == call.asker, is_own ? kMoreNeeded : kOthersMail);
    call.Change("UPDATE user SET email = :email WHERE uid = asker()");
  }
  call.Change("UPDATE user SET is_nimbra_member = 1 WHERE uid = asker()");
  call.Answer("is_nimbra_member", 1);
}

// The old password stays good, and so do those that were sent before: anybody could ask for a new
// one.
std::string MakeSparePassword(Call& call, bool is_mailed) {
  // Needs UseLogin first, because the digest and the row belong to the chosen login. Only the
  // digest is stored, so the returned text is the one chance to send the password.
  constexpr size_t kBeyondGuessing = 12;
  const std::string password = MakePassword(kBeyondGuessing);
  call.Change("DELETE FROM spare_password WHERE until < unixepoch()");
  call.database.Change(
      "INSERT INTO spare_password VALUES (:digest, :uid, @is_mailed, unixepoch() + 1800)",
      {{"digest", DigestSpare(call, password)},
       {"uid", FindLogin(call)},
       {"is_mailed", is_mailed ? "1" : "0"}});
  return password;
}

// The 30 minutes told here are the 1800 seconds in MakeSparePassword, so change them together.
// That the password replaces the old one at the first sign-in is the work of TakeSparePassword.
constexpr char kAboutSpare[] =
    "，30 分鐘內有效，不要告訴別人。用它登入後，它就是你的密碼，請馬上換一個新的。";

void FindPassword(Call& call) {
  UseLogin(call, kPassword, call.GetRequired("email"));
  call.Set("_target", FindLogin(call));
  Call::Require(!call.Get("_target").empty(), kUnknownMail);
  const auto find = [&](const std::string& column) {
    return ReadPhoneNumber(call.FindText("SELECT " + column + " FROM user WHERE uid = :_target"));
  };
  // Both numbers go through ReadPhoneNumber, so "+886 912 345 678" in the profile and a confirmed
  // "0912345678" count as the same phone.
  std::string phone = find("confirmed_phone");
  // Whoever has written another one into their profile may have lost this one.
  Call::Require(!phone.empty() && phone == find("phone"), kOnlyByMail);
  call.services.mailer.SendText(phone,
                                "你的臨時密碼是 " + MakeSparePassword(call, false) + kAboutSpare);
  // Mask the number, since anybody may ask.
  std::fill(phone.begin() + 3, phone.end() - 3, '*');
  // The first and last three characters stay: "0912345678" is answered as "091****678". The number
  // is masked in place, so the message has to be sent before.
  call.Answer("phone_number", phone);
}

void ResetPassword(Call& call) {
  UseLogin(call, kPassword, call.GetRequired("email"));
  if (FindLogin(call).empty()) throw Refusal{kNotFound, "找不到這個信箱"};
  // Goes to the address of the login, not to the one in the profile, which ModifyUserData can
  // change without touching the login.
  call.services.mailer.SendMail(call.Get("_login_aid"),
                                "你的臨時密碼是 " + MakeSparePassword(call, true) + kAboutSpare +
                                    "\n"
                                    "如果你沒有要求重設密碼，不用理會這封信。");
}

// Somebody else may have the phone now. What was mailed stays good: whoever reads the mail is the
// owner.
void EndTextedPasswords(Call& call) {
  call.Change("DELETE FROM spare_password WHERE uid = asker() AND NOT is_mailed");
}

void ModifyPassword(Call& call) {
  const std::string password = call.GetRequired("new_pwd");
  Call::Require(IsGoodPassword(password), kInvalid);
  std::string hash;
  call.RunUnlocked([&] { hash = HashPassword(password); });
  call.Set("_password_hash", hash);
  // Changes no row for an account that signs in only with another service, and the call is refused
  // as not found.
  Call::Require(call.Change("UPDATE login SET password = :_password_hash "
                            "WHERE uid = asker() AND auth_type = 1"),
                kNotFound);
  // A temporary password that was still valid would replace the new password as soon as somebody
  // signed in with it.
  call.Change("DELETE FROM spare_password WHERE uid = asker()");
  // The device that has changed the password stays signed in with its token, all others have to
  // sign in again.
  EndSessions(call, call.asker, call.Get("otp"));
}

void SendPhoneCode(Call& call) {
  const std::string& phone = call.GetRequired("phone_number", 20);
  const std::string number = ReadPhoneNumber(phone);
  Call::Require(!number.empty(), kInvalid);
  const std::string mail = call.FindText("SELECT email FROM user WHERE uid = asker()");
  const std::string code = MakeDigits(6);
  call.Set("_code", code);
  // Remembers where the code really goes, for VerifyPhone to record as confirmed.
  call.Set("_receiver", call.GetFlag("allow_email") ? LowerAscii(mail) : number);
  // There is one row for each user, so a new code ends the one before and its ten minutes start
  // anew. The phone is stored as the client wrote it, and has to be written the same way when the
  // code is handed in.
  call.Change(
      "REPLACE INTO phone_code (uid, phone, code, create_time, is_mailed, receiver) "
      "VALUES (asker(), :phone_number, :_code, unixepoch(), @allow_email <> 0, :_receiver)");
  const std::string text = "你的驗證碼是 " + code + "，10 分鐘內有效。不要告訴別人。";
  if (!call.GetFlag("allow_email")) return call.services.mailer.SendText(number, text);
  Call::Require(!mail.empty(), kNotFound);
  call.services.mailer.SendMail(mail, text);
}

void VerifyPhone(Call& call) {
  // One call serves both steps: without a code, or with allow_email, it sends one, otherwise it
  // checks the code that was sent.
  if (call.Get("verify_code").empty() || call.GetFlag("allow_email")) return SendPhoneCode(call);
  RequireWord(call,
              "SELECT 1 FROM phone_code WHERE uid = asker() AND phone = :phone_number "
              "AND code = :verify_code AND create_time > unixepoch() - 600",
              kInvalid);
  // Has to be read before the update below sets is_verified. Otherwise nobody would count as new,
  // and LetInNewcomer would never run.
  const bool is_new = call.Has("SELECT 1 FROM user WHERE uid = asker() AND NOT is_verified");
  EndTextedPasswords(call);
  // Fills one of the two confirmed fields and empties the other. After a mailed code the phone is
  // in the profile but not confirmed, so FindPassword refuses to send a text message there.
  call.Change(
      "UPDATE user SET is_verified = 1, phone = :phone_number, "
      "(confirmed_phone, confirmed_mailbox) = (SELECT iif(is_mailed, '', receiver), "
      "iif(is_mailed, receiver, '') FROM phone_code WHERE uid = asker()) WHERE uid = asker()");
  if (is_new) LetInNewcomer(call, call.asker);
}

void GetUserData(Call& call) {
  if (call.Get("target_uid").empty() || call.Get("target_uid") == call.asker) {
    call.AnswerRecord<UserData>("user", "SELECT * FROM profile WHERE uid = asker()");
  } else {
    // Others get the row of person, which has no contact data or coins. An unknown uid gives no
    // record and is refused.
    Call::Require(
        call.AnswerRecord<UserData>("user", "SELECT * FROM person WHERE uid = :target_uid"),
        kNotFound);
  }
}

void ModifyUserData(Call& call) {
  Call::Require(IsName(call.Get("name")) && HasValidContactData(call), kRefusedProfile);
  // Compares with the stored phone, so it has to come before the update. confirmed_phone stays as
  // it was, and while the two differ, FindPassword sends no text message.
  if (call.Has("SELECT 1 FROM user WHERE uid = asker() AND phone <> :phone")) {
    EndTextedPasswords(call);
  }
  call.Change(
      "UPDATE user SET name = :name, phone = :phone, email = :email, city = :city, district = "
      ":district, address = :address, zipcode = :zipcode, "
      "gender = @gender WHERE uid = asker()");
  // Without an upload the photo stays as it is.
  if (!call.files.empty()) {
    call.Set("_photo", StoreUpload(call, call.files.front(), FileKind::kPicture));
    call.Change("UPDATE user SET photo = :_photo WHERE uid = asker()");
  }
  call.AnswerRecord<UserData>("user", "SELECT * FROM profile WHERE uid = asker()");
}

void BlockUser(Call& call) {
  Call::Require(call.Get("target_uid") != call.asker);
  Call::Require(
      call.AnswerRecord<UserDataLite>("target", "SELECT * FROM person WHERE uid = :target_uid"),
      kNotFound);
  // Blocking somebody twice is no error and leaves one row.
  call.Change("INSERT OR IGNORE INTO block VALUES (asker(), :target_uid)");
}

// Reports go to the people who run this server, whomever the client names.
void SendCustomMail(Call& call) {
  std::string text = "From: " + (call.asker.empty() ? "guest" : call.asker);
  for (const char* key : {"receiver", "subject", "model", "os", "currentVersion"}) {
    // Line breaks and other control characters become blanks, so no value can look like a further
    // line of this list. The content may have lines of its own and therefore comes last, after an
    // empty line.
    std::string line = call.Get(key).substr(0, 300);
    std::ranges::replace_if(line, [](unsigned char c) { return c < ' '; }, ' ');
    text += "\n" + std::string(key) + ": " + line;
  }
  text += "\n\n" + call.GetRequired("content", 20'000);
  // Nothing is sent if the call fails before its commit. The text is copied into the function,
  // because the local one is gone by the time it runs.
  call.after_commit.push_back(
      [&mailer = call.services.mailer, text] { mailer.SendToService(text); });
}

void AppBuild(Call& call) {
  call.Answer("app_build", 199881);
  call.Answer("review_build", 0);
  call.Answer("quiz_enabled", 1);
  call.Answer("edu_enabled", 1);
  call.Answer("test_user_id", "");
}

// Ties the name a client calls to who may call it and to the function that answers. verifyPhone
// has to stay open to newcomers, since it is how a password account gets confirmed.
constexpr CallEntry kCalls[] = {
    {"appBuild", Caller::kAnyone, kPublic, AppBuild},
    {"signIn", Caller::kAnyone, kPublic, SignIn},
    {"newAccount", Caller::kAnyone, kPublic, NewAccount},
    {"bindAccount", Caller::kSigned, kOwnData, BindAccount},
    {"deleteAccount", Caller::kSigned, kOwnData, DeleteAccount},
    {"findPassword", Caller::kAnyone, kPublic, FindPassword},
    {"resetNimbraPassword", Caller::kAnyone, kPublic, ResetPassword},
    {"modifyPassword", Caller::kSigned, kOwnData, ModifyPassword},
    {"verifyPhone", Caller::kNewcomer, kOwnData, VerifyPhone},
    {"getUserData", Caller::kSigned, kOwnData, GetUserData},
    {"modifyUserData", Caller::kSession, kOwnData, ModifyUserData},
    // Nothing is pushed to devices from here.
    {"setPushNotifToken", Caller::kSigned, kOwnData, [](Call&) {}},
    {"sendCustomMail", Caller::kAnyone, kPublic, SendCustomMail},
    {"blockUser", Caller::kSigned, kOwnData, BlockUser},
    {"unblockUser", Caller::kSigned, kOwnData,
     [](Call& call) {
       // If that user wasn't blocked, nothing is deleted, and the call succeeds all the same.
       call.Change("DELETE FROM block WHERE uid = asker() AND target_uid = :target_uid");
     }},
    {"getBlockedUserList", Caller::kSigned, kOwnData,
     [](Call& call) {
       // Lists only whom the asker has blocked. Nobody learns here who has blocked them.
       call.AnswerList<UserDataLite>(
           "list",
           "SELECT person.* FROM block JOIN person ON person.uid = target_uid "
           "WHERE block.uid = asker()");
     }},
};

}  // namespace

bool HasValidContactData(const Call& call) {
  for (const char* key : {"phone", "city", "district", "address", "zipcode"}) {
    if (!IsPlainLine(call.Get(key), 300)) return false;
  }
  return call.Get("email").empty() || IsMail(call.Get("email"));
}

// Each count is committed at once: a refusal doesn't undo it, and parallel guesses see it.
bool Guess(Call& call, const std::string& key, const std::function<bool()>& is_right) {
  // The guess is counted before it is looked at. The 40th raises the count from 39 to 40 and may
  // still be tried. The 41st finds no count below 40, changes no row and is refused. Later guesses
  // leave last_time alone, so the row is forgotten 300 seconds after its first guess, however many
  // follow.
  constexpr char kMost[] = "40";
  const Values guess{{"key", Sha256Hex(key)}, {"most", kMost}};
  call.Change("DELETE FROM guess WHERE last_time < unixepoch() - 300");
  const bool may_try = call.database.Change(
      "INSERT INTO guess VALUES (:key, 1, unixepoch()) "
      "ON CONFLICT DO UPDATE SET count = count + 1 WHERE count < @most",
      guess);
  call.Commit();
  Call::Require(may_try, kTooMany);
  // Only this one is forgotten: who knows one word could otherwise try others without end.
  const auto forget = [&] {
    // Takes back one count instead of deleting the row, so wrong guesses made before or at the
    // same time still count.
    call.database.Change("UPDATE guess SET count = count - 1 WHERE key = :key", guess);
    call.Commit();
  };
  try {
    if (!is_right()) return false;
  } catch (const Refusal&) {  // nobody has looked at it
    // Only a Refusal takes the count back. After any other exception the guess stays counted.
    forget();
    throw;
  }
  forget();
  return true;
}

// The count belongs to the asker and not to one word, so going from one kind of word to another
// brings no new guesses.
void RequireWord(Call& call, std::string_view statement, int refusal) {
  Call::Require(Guess(call, "word " + call.asker, [&] { return call.Has(statement); }), refusal);
}

Session StartSession(Database& database, const std::string& uid, const std::string& device) {
  // Sessions are ranked within their device, newest first, and those with the lowest ranks are
  // kept. If device A has 19 and B and C have one each, the 21st in this order is the oldest of A,
  // and it goes. The new session is spared in any case. Device names are compared by their first
  // 100 bytes.
  constexpr int kMaxSessions = 20;
  // The client gets the token itself and the table only its digest, so a token can't be read back
  // from the data.
  const Session session{uid, Base64UrlEncode(RandomBytes(24)), Base64UrlEncode(RandomBytes(24))};
  database.Change(
      "INSERT INTO session (token, uid, key, create_time, device) "
      "VALUES (:token, :uid, :key, unixepoch(), :device)",
      {{"token", Sha256Hex(session.token)},
       {"uid", uid},
       {"key", session.key},
       {"device", device.substr(0, 100)}});
  // A device that signs in again and again ends its own old sessions, not those of the others.
  database.Change(
      "DELETE FROM session WHERE uid = :uid AND token <> :token AND token NOT IN ("
      "SELECT token FROM session WHERE uid = :uid ORDER BY row_number() "
      "OVER (PARTITION BY device ORDER BY create_time DESC), create_time DESC LIMIT @max)",
      {{"uid", uid}, {"token", Sha256Hex(session.token)}, {"max", std::to_string(kMaxSessions)}});
  return session;
}

std::optional<Session> FindSession(Database& database, const std::string& uid,
                                   const std::string& token) {
  Rows rows = database.Find(
      "SELECT key, is_verified FROM session JOIN user USING (uid) "
      "WHERE token = :token AND uid = :uid",
      {{"token", Sha256Hex(token)}, {"uid", uid}});
  // The token has to belong to this uid, and the user has to exist. When NewAccount has replaced
  // an unconfirmed account, sessions that account still has find no user in the join and count as
  // over.
  if (!rows.Next()) return std::nullopt;
  return Session{uid, token, std::string(rows.GetText(0)), rows.GetNumber(1) != 0};
}

const ServerArea& Accounts() {
  // Static, so that the reference stays good after the function has returned.
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
