#include "app/core/update_offer.h"

#include "app/backend/game_center.h"
#include "app/core/screen/handler_ui.h"
#include "messenger/buddy_chat.h"
#include "platform/app_notification.h"

namespace quorli {

bool IsUpdateKnown() { return GetGameCenter()->app_build > kClientBuild; }

void OfferUpdate(HandlerUI& screen) {
  if (!IsUpdateKnown()) return;
  screen.ShowMessageBox(
      {.text = GetText(Text::UpdateNeeded),
       .on_result = ResultHandler([] { AppNotification::GetInstance().SelfUpdate(); })});
}

}  // namespace quorli
