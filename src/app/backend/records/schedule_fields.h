/*
 * Ties the keys of a node to the members of the schedule records, with one kFields tuple for each
 * record class. A line names the key, the member and its use, such as kSaved or kShared; lines
 * that name no use take the default. ForEachField walks a tuple, and record_schema.h builds its
 * table that way, taking the kind of a line from the member's type and the order from the tuple. A
 * member without a line is absent from that table.
 */
#pragma once

#include <tuple>

#include "app/backend/records/content_fields.h"
#include "app/backend/records/record_fields.h"
#include "app/backend/records/schedule.h"
#include "app/backend/records/user_fields.h"

namespace quorli {

// call_key is inherited, so its member pointer belongs to the base class that declares it and not
// to Material. The sender is a Person line, which the schema describes as a record with the table
// of UserDataLite.
template <>
inline constexpr auto kFields<Material> = std::tuple{
    Field{"schedule_id", &Material::schedule_id, kSaved},
    Field{"hidden", &Material::hidden, kSaved},
    Field{"seq", &Material::seq, kSaved},
    Person{"sender", &Material::sender, kSaved},
    Field{"call_key", &Material::call_key},
};

// Two keys, "video_url" and "play_url", lead to the same member, but only the first is kShared.
// The upload address and login name no use on purpose: giving them kShared or kRelayed would break
// the rule that they are never saved or sent on. ReadLiveStream spells out the stream's keys by
// hand, so a key renamed here must be renamed there too. viewer_count, end_warned, channel, room
// and materials have no line.
template <>
inline constexpr auto kFields<Schedule> = std::tuple{
    Field{"id", &Schedule::id, kShared},
    Field{"channel_id", &Schedule::channel_id, kShared},
    Field{"name", &Schedule::name, kShared},
    Field{"text", &Schedule::text, kShared},
    Field{"speaker", &Schedule::speaker, kShared},
    Field{"theme", &Schedule::theme, kShared},
    Field{"start_time", &Schedule::start_time, kShared},
    Field{"book_time", &Schedule::book_time, kShared},
    Field{"video_url", &Schedule::video_url, kShared},
    Field{"play_url", &Schedule::video_url},
    Field{"hours", &Schedule::hours, kShared},
    Field{"est_hours", &Schedule::est_hours, kShared},
    Field{"price", &Schedule::price, kShared},
    Field{"signup_user_count", &Schedule::signup_user_count, kShared},
    Field{"material_count", &Schedule::material_count, kShared},
    Field{"status", &Schedule::status, kShared},
    Field{"vod_url", &Schedule::vod_url, kShared},
    Field{"subscriber_only", &Schedule::subscriber_only, kShared},
    Field{"ex_app_id", &Schedule::ex_app_id, kShared},
    Field{"ex_schedule_id", &Schedule::ex_schedule_id, kShared},
    Field{"ex_schedule_name", &Schedule::ex_schedule_name, kShared},
    Field{"discount_schedule_id", &Schedule::discount_schedule_id, kShared},
    Field{"material_sharable", &Schedule::material_sharable, kShared},
    Field{"valid_days", &Schedule::valid_days, kShared},
    Field{"audio_room_id", &Schedule::audio_room_id, kShared},
    Field{"stream_state", &Schedule::stream_state, kRelayed},
    Field{"upload_url", &Schedule::upload_url},
    Field{"upload_key", &Schedule::upload_key},
    Field{"account", &Schedule::account},
    Field{"passwd", &Schedule::passwd},
};

// create_time and valid_days are saved because GetValidUntil needs both to work out the end. The
// picture is not marked kSaved here, unlike those of Subscription and Notification.
template <>
inline constexpr auto kFields<ScheduleTicket> = std::tuple{
    Field{"id", &ScheduleTicket::id, kSaved},
    Field{"channel_id", &ScheduleTicket::channel_id, kSaved},
    Field{"channel_name", &ScheduleTicket::channel_name, kSaved},
    Field{"schedule_id", &ScheduleTicket::schedule_id, kSaved},
    Field{"schedule_name", &ScheduleTicket::schedule_name, kSaved},
    Field{"create_time", &ScheduleTicket::create_time, kSaved},
    Field{"start_time", &ScheduleTicket::start_time, kSaved},
    Field{"cost", &ScheduleTicket::cost, kSaved},
    Field{"status", &ScheduleTicket::status, kSaved},
    Field{"is_used", &ScheduleTicket::is_used, kSaved},
    Field{"valid_days", &ScheduleTicket::valid_days, kSaved},
    OwnPicture{"image_url"},
};

// type, status and end_time are all that IsActive looks at, so all three must stay saved for a
// stored subscription to be judged. Whether it has expired is worked out from the clock and has no
// line.
template <>
inline constexpr auto kFields<Subscription> = std::tuple{
    Field{"id", &Subscription::id, kSaved},
    Field{"channel_id", &Subscription::channel_id, kSaved},
    Field{"channel_name", &Subscription::channel_name, kSaved},
    OwnPicture{"image_url", kSaved},
    Field{"start_time", &Subscription::start_time, kSaved},
    Field{"end_time", &Subscription::end_time, kSaved},
    Field{"type", &Subscription::type, kSaved},
    Field{"cost", &Subscription::cost, kSaved},
    Field{"status", &Subscription::status, kSaved},
    Field{"auto_renewal", &Subscription::auto_renewal, kSaved},
};

// "image" is also the key that Notification::AfterRead looks for first; its substitutes
// "sender_image" and "channel_image" have no line. The type is kept as it was sent, and GetKind
// folds it only when asked.
template <>
inline constexpr auto kFields<Notification> = std::tuple{
    Field{"id", &Notification::id, kSaved},
    Field{"name", &Notification::name, kSaved},
    Field{"text", &Notification::text, kSaved},
    Field{"create_time", &Notification::create_time, kSaved},
    Field{"type", &Notification::type, kSaved},
    Field{"status", &Notification::status, kSaved},
    Field{"sender_id", &Notification::sender_id, kSaved},
    Field{"channel_id", &Notification::channel_id, kSaved},
    Field{"content_id", &Notification::content_id, kSaved},
    Field{"redeem_code", &Notification::redeem_code, kSaved},
    OwnPicture{"image", kSaved},
};

// group_type has no line, so it does not come from the node and must be set apart from reading.
template <>
inline constexpr auto kFields<SubscribeSummaryLine> = std::tuple{
    Field{"period", &SubscribeSummaryLine::period, kSaved},
    Field{"type", &SubscribeSummaryLine::type, kSaved},
    Field{"amount", &SubscribeSummaryLine::amount, kSaved},
};

}  // namespace quorli
