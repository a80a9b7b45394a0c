#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace quorli {

class ChatSession;
class Schedule;

enum class HostState : int32_t {
  kLeft = 0,  // signed out by the server, or back from a root screen
  kSignedIn = 2,
  kFailed = 3,  // the sign-in or the connection
};

// What a program that embeds this one is told. The desktop leaves them all empty. Main thread.
struct HostHooks {
  std::function<void(HostState state)> on_state = {};
  std::function<void(const std::string& channel_id, int32_t count)> on_unread = {};
  std::function<void(const Schedule& schedule)> on_schedule = {};
  std::function<void(const std::string& channel_id, int32_t count)> on_viewers = {};
};

void SetHostHooks(HostHooks hooks);

void AppNotifyHost(HostState state);
// Only a channel's own room is reported.
void AppReportUnread(const ChatSession& session);
void AppReportSchedule(const Schedule& schedule);
void AppReportViewerCount(const Schedule& schedule);

// For a host that plays the channel's live class itself. Returns false if none is live.
bool AppSendViewerPresence(const std::string& channel_id, bool watching);

}  // namespace quorli
