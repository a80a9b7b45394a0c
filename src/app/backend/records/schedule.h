#pragma once

#include <cstdint>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

#include "app/backend/records/content.h"
#include "app/backend/records/names.h"
#include "app/backend/records/record.h"
#include "app/backend/records/user.h"

namespace quorli {

inline constexpr int32_t kScheduleDefaultHours = 3;

enum class ScheduleStatus : int32_t { kUpcoming = 0, kLive = 1, kRecorded = 2, kClosed = 3 };

// Something that a class shows: its pages, links and files.
class Material : public Record<Material, ContentData> {
 public:
  std::string schedule_id;
  bool hidden = false;
  float seq = 0;
  RefPtr<UserDataLite> sender = MakeRef<UserDataLite>();
};

// A class or a live stream of a channel.
class Schedule : public Record<Schedule> {
 public:
  Schedule();
  Schedule(const Schedule& other);
  Schedule& operator=(const Schedule& other);
  ~Schedule() override;

  const std::string& identity() const { return id; }

  std::tm GetEndTime() const;
  bool IsLive() const { return status == ScheduleStatus::kLive; }
  bool IsFree() const { return price == 0 && ex_schedule_id.empty(); }
  // Whether signing up ends with book_time. Members sign up for a free class by entering it, so one
  // at its start or later is none.
  bool HasDeadline() const;
  bool IsBookable() const;
  // For how long the user may watch the recording, with that ticket or null; 0 is without end.
  int32_t GetValidDays(const ScheduleTicket* ticket) const;
  // What there is to watch: the stream, or its recording afterwards.
  std::string GetPlaybackUrl() const;
  // Where the one who broadcasts sends the stream.
  std::string GetPublishUrl() const;
  // Takes in what an answer, or a member with kRelayed, says of the stream alone.
  void ReadLiveStream(const DocNode& node, RecordScope scope = kAnswer);

  std::string id;
  std::string channel_id;
  std::string name;
  std::string text;
  std::string speaker;
  std::string theme;
  std::tm start_time{};
  std::tm book_time{};  // when signing up ends
  std::string video_url;
  int32_t hours = 0;
  int32_t est_hours = 0;  // as planned
  int32_t price = 0;
  int32_t signup_user_count = 0;
  int32_t material_count = 0;
  ScheduleStatus status = ScheduleStatus::kUpcoming;
  std::string vod_url;
  bool subscriber_only = false;
  int32_t ex_app_id = 0;
  std::string ex_schedule_id;
  std::string ex_schedule_name;
  std::string discount_schedule_id;
  bool material_sharable = false;
  int32_t valid_days = 0;  // of a ticket, once there is a recording; 0 is without end
  std::string audio_room_id;
  std::string stream_state;  // "started" while a stream runs
  // Answered only to the one who switches the stream on; never saved, shown or sent on.
  std::string upload_url;
  std::string upload_key;
  std::string account;
  std::string passwd;

  int32_t viewer_count = 0;
  bool end_warned = false;
  RefPtr<Channel> channel;
  RefPtr<ChatSession> room;
  GCArray<Material> materials;  // ascending by id
};

enum class TicketStatus : int32_t { kUnpaid = 0, kPaid = 1 };

class ScheduleTicket : public Record<ScheduleTicket, ImageData> {
 public:
  const std::string& identity() const { return id; }

  // Whether it lets the user in.
  bool CountsFor(const Schedule& schedule) const;
  // Nothing when it never ends.
  std::optional<std::tm> GetValidUntil(const Schedule& schedule) const;
  bool IsExpired(const Schedule& schedule) const;

  std::string id;
  std::string channel_id;
  std::string channel_name;
  std::string schedule_id;
  std::string schedule_name;
  std::tm create_time{};
  std::tm start_time{};
  int32_t cost = 0;
  TicketStatus status = TicketStatus::kUnpaid;
  bool is_used = false;
  int32_t valid_days = -1;  // as it was bought; -1 is like the class
};

enum class SubscriptionType : int32_t { kEndless = 3 };  // the others end at their end_time
enum class SubscriptionStatus : int32_t {
  kUnpaid = 0,
  kActive = 1,
  kCancelled = 4,  // runs to its end
  kGranted = 8,    // by an app of somebody else
  kClosed = 9,     // as long as the user is blocked
};

// A subscription to a channel.
class Subscription : public Record<Subscription, ImageData> {
 public:
  const std::string& identity() const { return id; }

  bool IsExpired() const;
  bool IsActive() const;
  bool IsRenewed() const;  // when it ends

  std::string id;
  std::string channel_id;
  std::string channel_name;
  std::tm start_time{};
  std::tm end_time{};
  SubscriptionType type{};
  int32_t cost = 0;
  SubscriptionStatus status = SubscriptionStatus::kUnpaid;
  bool auto_renewal = false;
};

enum class NotificationStatus : int32_t { kUnread = 0, kRead = 1, kRemoved = 2 };
// Numbers that are missing here mean the same as the one before them, but for 6 and 15, which are
// kContent.
enum class NotificationType : int32_t {
  kContent = 1,  // a post, or what redeem_code names: a topic with a new answer, a room
  kJoinRequest = 2,
  kInvitation = 4,
  kOwnerRoomChat = 7,
  kSubscription = 9,
  kSchedule = 10,
  kMention = 16,
  kOwnerRoomMention = 17,
  kRedeemCode = 18,
};

class Notification : public Record<Notification, ImageData> {
 public:
  const std::string& identity() const { return id; }

  // Otherwise a channel has sent it.
  bool IsFromPerson() const;
  // The picture is that of the sender.
  void AfterRead(const DocNode& node);
  // The type, with those that mean the same folded into one.
  NotificationType GetKind() const;
  // Somebody has named or quoted the user in a room.
  bool IsMention() const {
    return type == NotificationType::kMention || type == NotificationType::kOwnerRoomMention;
  }

  std::string id;
  std::string name;
  std::string text;
  std::tm create_time{};
  NotificationType type{};
  NotificationStatus status = NotificationStatus::kUnread;
  std::string sender_id;
  std::string channel_id;
  std::string content_id;
  std::string redeem_code;
};

// A channel's members or income over time.
enum class SummaryGroup : int32_t { kDay = 1, kWeek = 2, kMonth = 3 };

class SubscribeSummaryLine : public Record<SubscribeSummaryLine, PlainValue> {
 public:
  std::string period;
  int32_t type = 0;  // the series, 0 to 3
  int32_t amount = 0;

  SummaryGroup group_type{};
};

class SubscribeSummaryReport : public RefCountable {
 public:
  std::string channel_sn;
  int32_t types = 0;  // a bit for each series that was asked for
  SummaryGroup group_type{};
  int32_t cur_members = 0;
  int32_t cur_subscribers = 0;
  std::vector<SubscribeSummaryLine> lines;
};

}  // namespace quorli
