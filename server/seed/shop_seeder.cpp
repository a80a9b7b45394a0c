/*
 * Fills the shop, the pools with their prizes, the ready account's items, and the public quizzes
 * from a list of sections. The constructor writes most rows at once in the order of the sections,
 * so a section that looks up another's row has to come after it. What depends on channels, banks
 * or quiz types waits as a final step of the context. Those steps hold a pointer to this object,
 * which therefore must live until SeedContext::Run is done.
 */
#include "server/seed/shop_seeder.h"

#include "server/areas/areas.h"
#include "server/market/prices.h"
#include "server/seed/quiz_seeder.h"

namespace quorli {

ShopSeeder::ShopSeeder(SeedContext& context, const std::vector<Section>& sections)
    : context_(context), data_(context.data) {
  for (const Section& section : sections) AddToShop(section);
}

void ShopSeeder::AddToShop(const Section& section) {
  Values values{{"id", data_.NewId()}, {"title", section.title}, {"text", section.GetText()}};
  // Fields become values of the statements under their own names, and replace the id, title or
  // text set above if they are called so.
  for (const auto& [name, value] : section.fields) values[name] = value;
  // The field names a picture, but the rows need its address; without the field it becomes an
  // empty text.
  values["picture"] = context_.Picture(section.Get("picture"));
  if (section.kind == "pool") {
    AddPool(section, values);
  } else if (section.kind == "gift") {
    // The prize is looked up now, so its pool must stand earlier in the file; otherwise the code
    // carries an empty prize. It is valid from yesterday on for a year.
    data_.Change(
        "INSERT INTO gift_code SELECT :title, @coins, @rods, "
        "coalesce((SELECT id FROM pool_prize WHERE name = :prize), ''), "
        "unixepoch('now', '-1 day'), unixepoch('now', '+365 days'), 1000",
        values);
  } else if (section.kind == "shares") {
    AddShares(section, values);
  } else if (section.kind == "goods") {
    AddGoods(section, values);
  } else if (section.kind == "history") {
    // The step keeps a copy of the section, and runs when the events are over and the channel can
    // be found by its name.
    context_.AddFinalStep([this, section] { AddHistory(section); });
  } else if (section.kind == "media") {
    // The field holds an attachment like "(film cat)", which gives the type and the address of
    // what is played.
    const NewChat content = context_.ReadAttachment(section.Get("plays"), "");
    values["type"] = std::to_string(content.type);
    values["content"] = content.content;
    data_.Change(
        "INSERT INTO media VALUES (:id, :category, unixepoch('now', '-10 days'), @type, :title, "
        ":text, :picture, :content, :creator, "
        "coalesce((SELECT photo FROM user WHERE name = :creator), ''), @price)",
        values);
  } else if (section.kind == "product") {
    // count(*) + 1 numbers the products from 1 in the order of their sections, and the apps below
    // likewise.
    data_.Change(
        "INSERT INTO shop_product SELECT count(*) + 1, @type, @amount, :title, :text, "
        ":icon, $price FROM shop_product",
        values);
  } else if (section.kind == "effect") {
    if (const std::string sticker = section.Get("sticker"); !sticker.empty()) {
      // A sticker takes the place of a foreground given as a field.
      values["foreground"] = context_.StoreFile("stickers/" + sticker + ".png", "");
    }
    // Only a default: try_emplace leaves a color from the section alone.
    values.try_emplace("color", "0x00000000");
    data_.Change(
        "INSERT INTO chat_effect VALUES (:id, :title, unixepoch('now', '-1 day'), "
        "unixepoch('now', '+3650 days'), 3, :background, :color, :foreground, :model, "
        "replace(:words, ' ', ','))",
        values);
  } else if (section.kind == "app") {
    data_.Change(
        "INSERT INTO ex_app SELECT count(*) + 1, 'finance', :title, :picture, '' "
        "FROM ex_app",
        values);
  } else if (section.kind == "announcement") {
    // An announcement without a channel still needs a value to look for.
    values.try_emplace("channel", "");
    values["page"] = context_.call.services.address + "api/channelInfo.do?id=";
    context_.AddFinalStep([this, values] {
      // Starting from a single row, the left joins still give a row when the channel or the bank
      // is not found. Then c.id is null, which makes the joined address null too, so coalesce puts
      // 'quiz:' there and an empty text for the bank.
      data_.Change(
          "INSERT INTO quiz_announcement SELECT :id, :title, :second, :picture, "
          "coalesce(:page || c.id, 'quiz:'), coalesce(b.id, '') FROM (SELECT 1) "
          "LEFT JOIN channel c ON c.name = :channel "
          "LEFT JOIN quiz_bank b ON b.type_id = c.id AND b.name = :title",
          values);
    });
  } else if (section.kind == "quiztype") {
    data_.Change("INSERT INTO quiz_type VALUES (:id, @kind, :title)", values);
    // Kept for AddPublicQuiz, which gets the type's title and needs its id.
    quiz_types_[section.title] = values["id"];
  } else if (section.kind == "quiz") {
    // Waits until the constructor has seen every section, so a quiz may stand before its type in
    // the file.
    context_.AddFinalStep([this, section] { AddPublicQuiz(section); });
  }
}

void ShopSeeder::AddShares(const Section& section, Values values) {
  const std::string bought = section.Get("bought");
  std::string_view time = bought;
  const int64_t seconds = TakeTime(&time);
  values["time"] = std::to_string(seconds);
  // The price is the market's at the time of purchase, and value() throws if there is none. The
  // title has to be the code of a listing.
  values["price"] =
      std::to_string(FindStockPrice(section.title, MarketMoment::At(seconds)).value());
  values["name"] = FindListing(section.title)->name;
  values["uid"] = context_.FindPerson(kYou);
  data_.Change(
      "INSERT INTO item (id, uid, name, type, sub_type, init_value, value, quantity, create_time, "
      "is_read) VALUES (:id, :uid, :name, 1, :title, $price, $price, @quantity, @time, 1)",
      values);
}

void ShopSeeder::AddGoods(const Section& section, Values values) {
  values["uid"] = context_.FindPerson(kYou);
  // Goods of three days or more count as read. Those with a code to redeem expire 90 days from
  // now, the others have 0 there.
  data_.Change(
      "INSERT INTO item (id, uid, name, type, unit, image, create_time, expired_time, redeem_code, "
      "redeem_desc, is_read) VALUES (:id, :uid, :title, 0, :unit, :picture, "
      "unixepoch() - @days * 86400, iif(:code = '', 0, unixepoch('now', '+90 days')), :code, "
      ":text, @days > 2)",
      values);
  if (!section.Is("sent")) return;
  data_.Change(
      "INSERT INTO delivery VALUES (:id, '小雪', '0900000000', '台北市', '大安區', "
      "'巷口路 1 號 2 樓', '', 2)",
      values);
}

// People who came, subscribed for a while and went again, spread over half a year.
void ShopSeeder::AddHistory(const Section& section) {
  for (int i = 0; i < section.GetNumber("visitors"); ++i) {
    // Mixes the index instead of using chance, so each run gives the same days. Visitor 1 came 2 +
    // 37 + 0 - 1 = 38 days ago, visitor 2 came 2 + 26 + 0 - 1 = 27 days ago. The result lies
    // between 1 and 181.
    const int came = 2 + i * i * 37 % 61 + (i % 3 == 0 ? i * 7 % 120 : 0) - (i % 4 == 0 ? 0 : 1);
    const Values values{{"uid", data_.NewId()},
                        {"channel", section.title},
                        {"came", std::to_string(came)},
                        {"went", std::to_string(std::max(came - 1 - i * 5 % 13, 1))},
                        {"subscribes", i % 2 == 0 ? "1" : "0"}};
    data_.Change("INSERT INTO user (uid, name) VALUES (:uid, '路過的書友')", values);
    data_.Change(
        "INSERT INTO member (channel_id, uid, grant_status, join_time, leave_time) "
        "SELECT id, :uid, 3, unixepoch() - @came * 86400, unixepoch() - @went * 86400 "
        "FROM channel WHERE name = :channel",
        values);
    // Takes the times from the member's row just written, so a subscription lasts as long as the
    // stay. For odd visitors the condition is 0 and no row is added.
    data_.Change(
        "INSERT INTO subscription SELECT uid, uid, channel_id, join_time, leave_time, 1, 199, 9, 0 "
        "FROM member WHERE uid = :uid AND @subscribes",
        values);
  }
}

void ShopSeeder::AddPublicQuiz(const Section& section) {
  // at() throws when the section names a type that no "quiztype" section has added.
  const std::string bank = SeedQuiz(context_, quiz_types_.at(section.Get("of")), section);
  // Without an activity the quiz is only a bank, with no rewards.
  if (section.Get("activity").empty()) return;
  const std::string activity = data_.NewId();
  data_.Change(
      "INSERT INTO quiz_activity VALUES (:id, :name, :bank, 0, 0)",  // until RenewChallenges
      {{"id", activity}, {"name", section.Get("activity")}, {"bank", bank}});
  constexpr struct {
    const char* level;
    const char* type;  // 1 is a fishing rod
    const char* count;
  } kRewards[] = {{"a+", "1", "2"}, {"a", "0", "30"},  {"b+", "0", "20"},
                  {"b", "0", "15"}, {"c+", "0", "10"}, {"c", "0", "5"}};
  // Each activity gets the same six levels, of which only the highest gives type 1.
  for (const auto& reward : kRewards) {
    data_.Change("INSERT INTO quiz_reward VALUES (:activity, :level, @type, @count)",
                 {{"activity", activity},
                  {"level", reward.level},
                  {"type", reward.type},
                  {"count", reward.count}});
  }
}

// It is bought at the market's price, so it has no value of its own.
void ShopSeeder::AddStockPrize(const std::string& pool, const std::string& code) {
  // The code goes to sub_type and must be that of a listing, since its name is read from there.
  data_.Change(
      "INSERT INTO pool_prize (id, pool_id, name, type, sub_type, value) "
      "VALUES (:prize, :pool, :name, 1, :code, 0)",
      {{"prize", data_.NewId()},
       {"pool", pool},
       {"name", std::string(FindListing(code)->name)},
       {"code", code}});
}

void ShopSeeder::AddPool(const Section& section, Values values) {
  std::string words;
  for (const std::string& line : section.lines) {
    if (!line.starts_with('*')) words += (words.empty() ? "" : "\n") + line;
  }
  // Replaces the text from AddToShop, which still holds the lines of the prizes.
  values["text"] = words;
  data_.Change(
      "INSERT INTO pool SELECT :id, count(*) + 1, 0, :title, :text, :scene, :fish, :music, "
      "unixepoch('now', '-1 day'), unixepoch('now', '+3650 days'), 1 FROM pool",
      values);
  for (const std::string& line : section.lines) {
    if (!line.starts_with('*')) continue;
    const std::vector<std::string> prize = SplitWords(std::string_view(line).substr(1), '|');
    // "* 2330" has a single part and is a stock, while goods have four.
    if (prize.size() == 1) {
      AddStockPrize(values["id"], prize[0]);
      continue;
    }
    // "* Mug | 120 | mug | For tea" gives the name, the value 120, the picture and the words. The
    // picture may be left blank between its bars, but the words can't be: a last empty part is
    // dropped, and at(3) throws.
    data_.Change(
        "INSERT INTO pool_prize (id, pool_id, name, type, value, image, redeem_desc) "
        "VALUES (:prize, :pool, :name, 0, @value, :image, :words)",
        {{"prize", data_.NewId()},
         {"pool", values["id"]},
         {"name", prize.at(0)},
         {"value", prize.at(1)},
         {"image", context_.Picture(prize.at(2))},
         {"words", prize.at(3)}});
  }
}

}  // namespace quorli
