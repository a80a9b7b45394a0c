/*
 * Passes news from the store to a program that embeds this one, through a single set of callbacks
 * kept for the whole run. A report does nothing while its callback is empty, so callers needn't
 * check. The last function goes the other way: through it, the host says whether the user watches
 * a live class.
 */
#include "app/backend/host_hooks.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"

namespace quorli {
namespace {

HostHooks g_hooks;

}  // namespace

void SetHostHooks(HostHooks hooks) { g_hooks = std::move(hooks); }

void AppNotifyHost(HostState state) {
  if (g_hooks.on_state) g_hooks.on_state(state);
}

void AppReportUnread(const ChatSession& session) {
  if (g_hooks.on_unread && session.type == SessionType::kChannelRoom) {
    g_hooks.on_unread(session.channel_id, session.unread_count);
  }
}

void AppReportSchedule(const Schedule& schedule) {
  if (g_hooks.on_schedule) g_hooks.on_schedule(schedule);
}

void AppReportViewerCount(const Schedule& schedule) {
  if (g_hooks.on_viewers) g_hooks.on_viewers(schedule.channel_id, schedule.viewer_count);
}

bool AppSendViewerPresence(const std::string& channel_id, bool watching) {
  GameCenter& store = *GetGameCenter();
  for (const RefPtr<Schedule>& schedule : store.schedules) {
    // The first live schedule with a chat session is used.
    if (schedule->channel_id != channel_id || !schedule->IsLive()) continue;
    const RefPtr<ChatSession> room = store.FindScheduleChatSession(schedule->id);
    if (!room) continue;
    store.SendViewerPresence(room->id, schedule->id, watching);
    return true;
  }
  return false;
}

}  // namespace quorli
