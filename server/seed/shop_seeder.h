#pragma once

#include <map>
#include <string>
#include <vector>

#include "server/seed/seed_context.h"

namespace quorli {

// Seeds the shop, the fishing pools and the public quizzes. Must live until SeedContext::Run
// returns.
class ShopSeeder {
 public:
  ShopSeeder(SeedContext& context, const std::vector<Section>& sections);

 private:
  void AddToShop(const Section& section);
  void AddShares(const Section& section, Values values);
  void AddGoods(const Section& section, Values values);
  void AddHistory(const Section& section);
  void AddPublicQuiz(const Section& section);
  // "* name | price | picture | what it is good for"
  void AddStockPrize(const std::string& pool, const std::string& code);
  void AddPool(const Section& section, Values values);

  SeedContext& context_;
  Database& data_;
  std::map<std::string, std::string> quiz_types_;  // ids by name
};

}  // namespace quorli
