/*
 * Makes the web pages of the server: MakePage chooses by name, the chosen function reads and
 * changes the database through the Call, and Fill puts the results into a template from the
 * folder. The same function shows a form and takes what it sends, told apart by is_sent. Fill
 * inserts texts as they are, so its callers do the escaping. SignInPage and Profile meet in the
 * table social_token, where one stores the hash of a token and the other looks it up. PaymentPage
 * hashes what it shows, to notice a change before somebody pays.
 */
#include "server/net/pages.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <vector>

#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/text_convert.h"
#include "server/membership/orders.h"

namespace quorli {
namespace {

const ServedPage kPageNotFound{.status = 404};

// Values for the {{placeholders}} of a page.
using Placeholders = std::vector<std::pair<std::string_view, std::string>>;

// A file that can't be opened reads as empty, and its page then goes out empty with status 200.
std::string ReadPage(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Copies the page up to each "{{", then the text that belongs to the name. In "Hi {{name}}!" open
// is 3 and close is 9, so the name is the 9 - 3 - 2 = 4 characters from 5 on, and copying resumes
// at 11. A name without a text just disappears. Inserted texts are not searched again, so a "{{"
// in somebody's name stays as it is.
ServedPage Fill(const std::string& path, const Placeholders& placeholders) {
  const std::string page = ReadPage(path);
  std::string filled;
  for (size_t at = 0; at < page.size();) {
    const size_t open = std::min(page.find("{{", at), page.size());
    filled.append(page, at, open - at);
    at = open;
    if (open == page.size()) break;
    const size_t close = page.find("}}", open);
    const std::string_view name = std::string_view(page).substr(open + 2, close - open - 2);
    for (const auto& [blank, text] : placeholders) {
      if (blank == name) filled += text;
    }
    at = close + 2;
  }
  return {.content = std::move(filled)};
}

ServedPage MessagePage(const std::string& folder, const char* title, const char* text) {
  return Fill(folder + "message.html", {{"title", title}, {"text", text}});
}

// The page posts a message to the client: an object with a name and perhaps a value.
ServedPage EndSignIn(const std::string& folder, const std::string& name, const std::string& value) {
  // Both strings land between the quotes of a script's object without escaping. That works for
  // fixed words and a base64url token, which have neither quotes nor backslashes; other values
  // would need it.
  return Fill(folder + "signin_done.html",
              {{"message", "{name: \"" + name + "\", value: \"" + value + "\"}"}});
}

// Anybody may choose anybody here, so it is for a server that only this machine uses.
ServedPage SignInPage(Call& call, const std::string& folder, bool is_sent) {
  if (std::getenv("QUORLI_SERVER_NAME")) {
    return MessagePage(folder, "這裡不能這樣登入", "回到 Quorli，用信箱和密碼登入。");
  }
  if (call.GetFlag("cancel")) return EndSignIn(folder, "cancel", "");
  if (is_sent) {
    if (!call.Has("SELECT 1 FROM social_person WHERE auth_type = @_provider AND id = :person")) {
      return EndSignIn(folder, "login failed", "");
    }
    // The client gets the token, 24 random bytes written as 32 characters, while the database
    // keeps its hash only.
    const std::string token = Base64UrlEncode(RandomBytes(24));
    call.Set("_token", Sha256Hex(token));
    // Tokens older than 86400 seconds, a day, are removed whenever a new one is made.
    call.Change("DELETE FROM social_token WHERE create_time < unixepoch() - 86400");
    call.Change("INSERT INTO social_token VALUES (:_token, @_provider, :person, unixepoch())");
    return EndSignIn(folder, "accessToken", token);
  }
  std::string people;
  Rows rows = call.database.Find(
      "SELECT id, name, picture FROM social_person WHERE auth_type = @type ORDER BY id",
      {{"type", call.Get("_provider")}});
  while (rows.Next()) {
    people += "<button class=\"person\" name=\"person\" value=\"" + EscapeHtml(rows.GetText(0)) +
              "\"><img src=\"" + EscapeHtml(rows.GetText(2)) + "\" alt=\"\">" +
              EscapeHtml(rows.GetText(1)) + "</button>\n";
  }
  return Fill(folder + "signin.html", {{"people", people}});
}

ServedPage Profile(Call& call, const std::string& authorization) {
  constexpr std::string_view kBearer = "Bearer ";
  if (!authorization.starts_with(kBearer)) return {.status = 401};
  // The token is hashed as in SignInPage, since the table holds nothing else to compare with. It
  // must also belong to the provider whose profile page was asked for.
  call.Set("_token", Sha256Hex(authorization.substr(kBearer.size())));
  Rows rows = call.database.Find(
      "SELECT p.id, p.name, p.email, p.picture FROM social_person p JOIN social_token t "
      "USING (auth_type, id) WHERE t.token = :_token AND p.auth_type = @provider",
      {{"_token", call.Get("_token")}, {"provider", call.Get("_provider")}});
  if (!rows.Next()) return {.status = 401};
  DocNode profile;
  // The column names of the query become the keys of the JSON object, so renaming a column there
  // changes what the client receives.
  for (int column = 0; column < rows.column_count(); ++column) {
    profile.AddChild(rows.GetName(column)).set_value(rows.GetText(column));
  }
  return {.type = "application/json; charset=utf-8", .content = WriteJson(profile)};
}

// A seller's words on the payment page stand within quotes, and on one line.
std::string MarkupSale(const char* kind, std::string_view name, const std::string& what) {
  // Only the name is escaped here; "kind" and "what" may hold markup and must come ready for the
  // page. The bdi element keeps a name written from right to left from reordering the words around
  // it.
  return std::string("<p>") + kind + "「<bdi>" + EscapeHtml(NestQuotes(name)) + "</bdi>」<br>" +
         what + "</p>\n";
}

// What is paid for, as the page shows it.
Placeholders DescribeOrder(const Call& call) {
  // A name can be chosen to be somebody else's, the address of a sign-in hardly more than like it.
  Rows rows = call.database.Find(
      "SELECT p.price, coalesce(c.name, sc.name), coalesce(c.image, sc.image), sub.type, s.name, "
      "time_in_words(s.start_time) || ' 開始，' || max(s.est_hours, 1) || ' 小時，' || "
      "iif(s.status = ScheduleStatus::kRecorded, '錄影', '有錄影的話') || "
      "iif(s.valid_days > 0, '可以看 ' || s.valid_days || ' 天', '不限天數'), "
      "iif(confirmed_mailbox <> '', confirmed_mailbox, coalesce(person.email, aid)) || "
      "iif(confirmed_phone <> '', '，手機末三碼 ' || substr(confirmed_phone, -3), ''), "
      "coalesce(c.text, '') || coalesce(s.speaker || s.est_hours || s.text, '') "
      "FROM payment p LEFT JOIN subscription sub ON sub.id = p.subscription_id "
      "LEFT JOIN channel c ON c.id = sub.channel_id LEFT JOIN ticket t ON t.id = p.ticket_id "
      "LEFT JOIN schedule s ON s.id = t.schedule_id LEFT JOIN channel sc ON sc.id = s.channel_id "
      "JOIN user u ON u.uid = coalesce(sub.uid, t.uid) JOIN login ON login.uid = u.uid "
      "LEFT JOIN social_person person ON person.auth_type = login.auth_type AND person.id = aid "
      "WHERE p.token = :order",
      {{"order", call.Get("order")}});
  // A payment is for a subscription or for a ticket, and the joins of the other kind give NULL,
  // hence each coalesce in the query. An unknown order gives an empty list.
  if (!rows.Next()) return {};
  const int64_t type = rows.GetNumber(3);  // of the subscription, if there is one
  const char* const access = type == 0   ? ""
                             : type == 3 ? "一次付清，永久觀看"
                                         : "按月訂閱：每個月自動扣款，隨時可以取消";
  // Without a schedule the whole concatenation is NULL in SQL, so this is empty and the line for
  // the class is left out below.
  const std::string time(rows.GetText(5));
  std::string sales = MarkupSale("付給社群", rows.GetText(1), access);
  if (!time.empty()) sales += MarkupSale("課程", rows.GetText(4), "門票一張，" + time);
  return {{"price", std::string(rows.GetText(0))},
          {"picture", EscapeHtml(rows.GetText(2))},
          {"sales", sales},
          {"account", EscapeHtml(rows.GetText(6))},
          {"promise", std::string(rows.GetText(7))}};  // stands on the page before
}

ServedPage PaymentPage(Call& call, const std::string& folder, bool is_sent) {
  // Comes before DescribeOrder, so that the description and its hash are read after whatever
  // reopening changes.
  const bool is_payable = ReopenPayment(call, call.Get("order"));
  Placeholders order = DescribeOrder(call);
  std::string shown;
  for (const auto& [name, text] : order) shown += text + "\n";
  shown = Sha256Hex(shown);
  // Nobody pays for what the page didn't say, such as another day.
  const std::string& seen = call.Get("seen");
  // If the price goes from 300 to 350 while the page is open, "seen" is the hash with 300 and
  // "shown" the one with 350: nothing is paid, and the page comes again with a notice. Cancelling
  // is never held up by a change.
  const bool has_changed = call.GetFlag("pay") && !seen.empty() && seen != shown;
  if (is_sent && !has_changed) {
    const int status = FinishPayment(call, call.Get("order"), call.GetFlag("pay"));
    // With 303 the browser fetches the next page by GET, so reloading that one doesn't send the
    // payment form again.
    return {
        .status = 303,
        .next = call.services.address + "api/memberPurchase.do?status=" + std::to_string(status)};
  }
  // Paid and free orders are tested before is_payable, so they get their own message instead of
  // the one for an order that has ended.
  if (call.Has("SELECT 1 FROM payment WHERE token = :order AND is_paid")) {
    return MessagePage(folder, "這筆付款完成了", "可以關掉這個視窗，回到 Quorli。");
  }
  if (HasBecomeFree(call, call.Get("order"))) {
    return MessagePage(folder, "這堂課現在免費", "已經幫你報名了，不用付款。可以回到 Quorli。");
  }
  if (!is_payable) {
    return MessagePage(folder, "這筆付款已經結束了",
                       "回到 Quorli 看看現在的價格，需要的話再按一次購買。");
  }
  // This is the hash to compare with when the form comes back with it as "seen".
  order.emplace_back("shown", shown);
  order.emplace_back("change", has_changed ? "剛剛改過了，再看一次才付款。" : "");
  return Fill(folder + "payment.html", order);
}

ServedPage ChannelPage(Call& call, const std::string& folder) {
  Rows rows = call.database.Find(
      "SELECT name, text, image FROM channel WHERE id = :id AND review_status = 1 "
      "AND NOT is_hidden",
      {{"id", call.Get("id")}});
  // A channel that is hidden or not approved answers just like one that doesn't exist.
  if (!rows.Next()) return kPageNotFound;
  return Fill(folder + "channel.html", {{"name", EscapeHtml(NestQuotes(rows.GetText(0)))},
                                        {"text", EscapeHtml(NestQuotes(rows.GetText(1)))},
                                        {"picture", EscapeHtml(rows.GetText(2))}});
}

// Videos are embedded from the site that the server's operator has configured.
ServedPage VideoPage(const Call& call, const std::string& folder) {
  const char* site = std::getenv("QUORLI_VIDEO_SITE");
  if (!site) {
    return MessagePage(folder, "影片沒辦法在這裡播放", "這個社群還沒有設定影片網站。");
  }
  // Keeps letters, digits, "-" and "_" of the first 40 bytes: "ab-1?x=2" becomes "ab-1x2". So the
  // id can't add a path or a parameter to the site's address, and needs no escaping below.
  std::string id;
  for (const char c : call.Get("id").substr(0, 40)) {
    if (std::isalnum(static_cast<unsigned char>(c)) || c == '-' || c == '_') id += c;
  }
  return Fill(folder + "video.html", {{"address", EscapeHtml(site) + id}});
}

}  // namespace

ServedPage MakePage(Call& call, const std::string& folder, std::string_view name, bool is_sent,
                    const std::string& authorization) {
  // The numbers are those of signIn's "auth_type".
  call.Set("_provider", name.find("google") != std::string_view::npos ? "3" : "2");
  // The name is only compared with fixed ones and never becomes part of a path. The style sheet
  // bypasses Fill, so braces in it are left alone.
  if (name == "style.css") {
    return {.type = "text/css", .content = ReadPage(folder + "style.css")};
  }
  if (name == "signin_facebook.html" || name == "signin_google.html") {
    return SignInPage(call, folder, is_sent);
  }
  if (name == "profile_facebook.json" || name == "profile_google.json") {
    return Profile(call, authorization);
  }
  if (name == "payment.html") return PaymentPage(call, folder, is_sent);
  // PaymentPage redirects to this name; the text is the same for every status.
  if (name == "memberPurchase.do") {
    return MessagePage(folder, "完成了", "可以關掉這個視窗，回到 Quorli。");
  }
  if (name == "channelInfo.do") return ChannelPage(call, folder);
  if (name == "video.html") return VideoPage(call, folder);
  return kPageNotFound;
}

}  // namespace quorli
