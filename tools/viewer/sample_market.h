#pragma once

#include <string>

#include "app/stock/stock_center.h"

namespace quorli {

// A data centre with the local server's market as of a fixed day, and without a network: reports
// are answered at once, and the feeds say only what Push tells them.
class SampleMarket final : private HTTPConnection {
 public:
  SampleMarket();
  ~SampleMarket() override;

  // A stock's quote, order book, minute bars and trades, so many trades after noon.
  void Push(const std::string& code, int trades_later = 0);
  // What the quote feed says of a stock that hasn't been traded today.
  void PushLimits(const std::string& code);
  // The next request whose address contains that text fails.
  void FailOnce(const std::string& address_part) { failing_ = address_part; }

 private:
  bool Submit(RefPtr<HTTPRequest> request) override;
  void Cancel(HTTPRequest&) override {}
  void CancelAll() override {}
  void SetRewrite(const std::string&, const std::string&) override {}
  bool RewriteUrl(std::string*) const override { return false; }

  std::string failing_;
  PLIX_Center center_;
};

}  // namespace quorli
