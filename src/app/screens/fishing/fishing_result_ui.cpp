/*
 * Shows a caught prize with its name, a hint and its picture. BindControls must run before
 * SetPrize, which writes into a control of the layout. When a download ends, the item is asked for
 * its image again, and DrawPicture paints whatever bitmap the item then holds.
 */
#include "app/screens/fishing/fishing_result_ui.h"

#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/fishing.h"

namespace quorli {

void FishingResultUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.yes = project().FindObject("YesButton");
  context.no = project().FindObject("NoButton");
  OnClick("BasePanel", [this] { SetVisible(false); });
  image_panel_ = Require<KW_BitPanel>("ImagePanel");
  // Taken out of the panel, so that the panel doesn't draw it itself and DrawPicture can keep it
  // for stocks.
  default_picture_ = std::exchange(image_panel_->glyph().bitmap, nullptr);
  image_panel_->on_after_draw = [this] { DrawPicture(); };
  Listen(UIEventId::kImageDownloaded, [this] {
    if (item_) item_->LoadImage();
  });
}

void FishingResultUI::SetPrize(RefPtr<Item> item) {
  item_ = std::move(item);
  item_->LoadImage();
  std::string name = item_->name;
  std::string hint;
  if (item_->type == ItemType::kStock) {
    name += "(" + item_->sub_type + ")";
    hint = GetText(Text::StockPrizeHint);
  } else if (item_->type == ItemType::kGoods) {
    hint = GetText(Text::GoodsPrizeHint);
  }
  // The name goes into HTML, so its markup characters are escaped. Types other than stocks and
  // goods get an empty hint.
  Require<KW_HTMLViewer>("HTMLViewer")->SetText(GetText(Text::PrizeCaught, EscapeHtml(name), hint));
}

void FishingResultUI::DrawPicture() const {
  if (!item_) return;
  Bitmap* picture = item_->bitmap;
  if (!picture && item_->type == ItemType::kStock) picture = default_picture_;
  const Color color = picture ? look::kWhite : Color{0.75f, 0.75f, 0.75f, 1};
  DrawRoundImage(image_panel_->bounds(), 0, picture, color.WithAlpha(image_panel_->opacity()),
                 kSmallCorner);
}

}  // namespace quorli
