#include "app/screens/channels/joining/channel_share_ui.h"

#include "app/backend/game_center.h"
#include "app/core/copy_text.h"
#include "app/core/drawing.h"
#include "kit/ui/controls/label.h"
#include "platform/qr_code_image.h"

namespace quorli {

void ChannelShareUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  OnClick("BasePanel", [this] { SetVisible(false); });
  OnClick("CopyButton", [this] { CopyText(*this, address_); });
  KW_Control* const panel = Require("CodePanel");
  panel->on_after_draw = [this, panel] {
    DrawBitmapInRect(panel->bounds(), &code_, nullptr, panel->opacity(), Fit::kInside);
  };
}

void ChannelShareUI::SetChannel(const std::string& id, const std::string& name) {
  constexpr int kPixelsOfModule = 8;
  address_ = GetGameCenter()->GetChannelShareUrl(id);
  Require<KW_Label>("TitleLabel")->SetCaption(name);
  Require<KW_Label>("IdLabel")->SetCaption("ID:" + id);
  QRCodeImage image;
  image.SetScale(kPixelsOfModule);
  Require("CodePanel")
      ->SetVisible(image.Encode(address_) && code_.CreateFromPixels(image.Render()));
}

}  // namespace quorli
