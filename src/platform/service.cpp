/*
 * Keeps the list of functions that end the services, and passes events from services to the UI
 * manager. Without a manager an event is dropped.
 */
#include "platform/service.h"

#include <vector>

#include "kit/base/text_table.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

std::vector<void (*)()> g_removals;

}  // namespace

void RemoveServices() {
  while (!g_removals.empty()) {
    const auto remove = g_removals.back();
    // Taken off before it runs, so that the list may grow meanwhile; the loop goes on until it is
    // empty.
    g_removals.pop_back();
    remove();
  }
}

void CallOnRemoveServices(void (*remove)()) { g_removals.push_back(remove); }

void PostServiceEvent(UIEventId id, int64_t value, std::any data) {
  if (UIManager* manager = GetUIManager()) manager->PostEvent(id, value, std::move(data));
}

void PostNotice(int32_t text) { PostServiceEvent(UIEventId::kNoticeRequested, 0, GetText(text)); }

void PostMessage(std::string text) {
  PostServiceEvent(UIEventId::kNoticeRequested, 1, std::move(text));
}

}  // namespace quorli
