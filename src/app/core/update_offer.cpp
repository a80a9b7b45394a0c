#include "app/core/update_offer.h"

#include "app/backend/game_center.h"
#include "kit/base/text_table.h"
#include "messenger/buddy_chat.h"
#include "platform/app_notification.h"

namespace quorli {
namespace {

constexpr const char* kNeedUpdate = "NeedUpdate";

}  // namespace

void OfferUpdate(UI& screen) {
  if (GetGameCenter()->app_build <= kClientBuild) return;
  screen.ShowMessageBox({.text = GetText(Text::UpdateNeeded), .key = kNeedUpdate});
}

void TakeUpdateAnswer(const MessageBoxRequest& request, DialogResult result) {
  if (request.key != kNeedUpdate || result != DialogResult::kOk) return;
  AppNotification::GetInstance().SelfUpdate();
}

}  // namespace quorli
