/*
 * Keeps one number of shares in step with the field, the two step buttons and the total, for
 * buying and for selling alike. SetStock or SetItem chooses the mode through item_ and has to be
 * called before the dialog is shown, since showing it is what writes the quantity into the field.
 * Each frame then reads the current price again and reworks the total, which also decides whether
 * the confirming button can be pressed.
 */
#include "app/screens/stock/buy_stock_ui.h"

#include <algorithm>
#include <cmath>

#include "app/backend/game_center.h"
#include "app/core/input/digit_field.h"
#include "app/core/markup_links.h"
#include "app/core/screen/form_ui.h"
#include "app/screens/stock/chart/readouts.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/figures.h"
#include "app/stock/stock_center.h"
#include "app/stock/stock_preset.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

constexpr int32_t kMaxQuantity = 1'000'000;

}  // namespace

void BuyStockUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.yes = project().FindObject("YesButton");
  context.no = project().FindObject("NoButton");
  context.focus = project().FindObject("QuantityEdit");
  OnClick("BasePanel", [this] { SetVisible(false); });
  OnClick("MinusButton", [this] { SetQuantity(quantity_ - 1); });
  OnClick("PlusButton", [this] { SetQuantity(quantity_ + 1); });
  edit_ = Require<KW_Edit>("QuantityEdit");
  SetUpNumberField(*edit_);
  LinkFields({edit_}, [this] {
    if (Require("YesButton")->enabled()) Require("YesButton")->OnClick();
  });
  // An emptied field counts as 0 but isn't rewritten, because SetQuantity would put a "0" in the
  // way of the next digit typed.
  edit_->on_text_changed = [this] {
    if (!edit_->text().empty()) return SetQuantity(ReadFigure<int32_t>(edit_->text()));
    quantity_ = 0;
    UpdateTotal();
  };
  WhenShown([this] {
    // Until the next frame finds a price, 0 keeps the button disabled, so a price from the last
    // showing can't be confirmed.
    price_ = 0;
    SetQuantity(quantity_);
    edit_->SelectAll();
  });
  EachFrame([this](float) { UpdateStock(); });
}

void BuyStockUI::SetStock(const std::string& code, int32_t quantity) {
  item_ = nullptr;
  code_ = code;
  quantity_ = quantity;
  Require<KW_Label>("TitleLabel")->SetCaption(GetText(Text::BuyShares));
  Require<KW_Button>("YesButton")->SetCaption(GetText(Text::BuySharesNow));
}

// The item must not be null, as its stock code is read at once.
void BuyStockUI::SetItem(RefPtr<Item> item) {
  item_ = std::move(item);
  code_ = item_->sub_type;
  quantity_ = 1;
  Require<KW_Label>("TitleLabel")->SetCaption(GetText(Text::SellShares));
  Require<KW_Button>("YesButton")->SetCaption(GetText(Text::SellSharesNow));
}

// For an item of 30 shares, 45 becomes 30 and -1 becomes 0.
void BuyStockUI::SetQuantity(int32_t quantity) {
  quantity_ = std::max(std::min(quantity, item_ ? item_->quantity : kMaxQuantity), 0);
  edit_->SetText(std::to_string(quantity_));
  UpdateTotal();
}

void BuyStockUI::UpdateStock() {
  price_ = GetStockCenter()->FindStock(code_).quote.value_or(LiveQuote()).price;
  const std::string title =
      GetStockName(code_).value_or(item_ ? item_->name : "") + "(" + code_ + ")";
  Require<KW_HTMLViewer>("TitleHTML")
      ->SetText(
          GetText(Text::SharePrice, EscapeHtml(title), price_ > 0 ? FormatPrice(price_) : "--.--"));
  UpdateTotal();
}

// Three shares at 10.01 are 3003 hundredths: a purchase costs (3003 + 99) / 100 = 31 coins, a sale
// brings 30. The product is 64 bits wide, as a million shares would overflow 32.
void BuyStockUI::UpdateTotal() {
  // In hundredths, because a product of floats can fall just short of a whole coin. The server
  // rounds a purchase up, and a sale down.
  const int64_t total = (std::llround(price_ * 100.0) * quantity_ + (item_ ? 0 : 99)) / 100;
  const int32_t coins = GetGameCenter()->user.coins;
  const auto write_total = [&] {
    if (price_ == 0) return ExplainMissingPrice(code_);
    if (item_) return GetText(Text::SaleTotal, total, item_->quantity - quantity_);
    return GetText(Text::SharesTotal, total, total > coins ? "#c2313b" : "#0f6385", coins);
  };
  Require<KW_HTMLViewer>("TotalHTML")->SetText(write_total());
  Require("YesButton")->SetEnabled(price_ > 0 && quantity_ > 0 && (item_ || total <= coins));
}

}  // namespace quorli
