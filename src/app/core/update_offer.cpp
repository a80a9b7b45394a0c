#include "app/core/update_offer.h"

#include "app/backend/game_center.h"
#include "app/core/screen/handler_ui.h"
#include "messenger/buddy_chat.h"
#include "platform/app_notification.h"

namespace quorli {

void OfferUpdate(HandlerUI& screen) {
  if (GetGameCenter()->app_build <= kClientBuild) return;
  screen.ShowMessageBox(
      {.text = GetText(Text::UpdateNeeded),
       .on_result = ResultHandler([] { AppNotification::GetInstance().SelfUpdate(); })});
}

}  // namespace quorli
