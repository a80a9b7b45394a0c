#pragma once

#include <map>
#include <string>
#include <vector>

#include "server/seed/founding.h"

namespace quorli {

// What coins buy and where they come from, and the public quizzes. Has to last until the founding
// has run.
class ShopFounder {
 public:
  ShopFounder(Founding& founding, const std::vector<Section>& sections);

 private:
  void AddToShop(const Section& section);
  void AddPublicQuiz(const Section& section);
  // "* name | price | picture | what it is good for"
  void AddPool(const Section& section, Values values);

  Founding& founding_;
  Database& data_;
  std::map<std::string, std::string> quiz_types_;  // ids by name
};

}  // namespace quorli
