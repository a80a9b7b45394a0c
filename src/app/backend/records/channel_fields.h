#pragma once

#include <tuple>

#include "app/backend/records/channel.h"
#include "app/backend/records/post_fields.h"
#include "app/backend/records/record_fields.h"
#include "app/backend/records/user_fields.h"

namespace quorli {

template <>
inline constexpr auto kFields<HashTag> = std::tuple{
    Field{"id", &HashTag::id, kSaved},
    Field{"channel_id", &HashTag::channel_id, kSaved},
    Field{"text", &HashTag::text, kSaved},
    Field{"seq", &HashTag::seq, kSaved},
};

template <>
inline constexpr auto kFields<ExAppInfo> = std::tuple{
    Field{"id", &ExAppInfo::id},
    Field{"product_id", &ExAppInfo::product_id},
    Field{"app_name", &ExAppInfo::app_name},
    Field{"fb_link", &ExAppInfo::fb_link},
    OwnPicture{"icon_url"},
};

template <>
inline constexpr auto kFields<ExAppProduct> = std::tuple{
    Field{"app_id", &ExAppProduct::app_id},
    Field{"sale_type", &ExAppProduct::sale_type},
    Field{"sale_name", &ExAppProduct::sale_name},
};

template <>
inline constexpr auto kFields<JoinSerial> = std::tuple{
    Field{"id", &JoinSerial::id},         Field{"channel_id", &JoinSerial::channel_id},
    Field{"code", &JoinSerial::code},     Field{"create_time", &JoinSerial::create_time},
    Field{"status", &JoinSerial::status},
};

template <>
inline constexpr auto kFields<Channel> = std::tuple{
    Field{"id", &Channel::id, kShared},
    Field{"name", &Channel::name, kShared},
    Field{"text", &Channel::text, kShared},
    OwnPicture{"image", kShared},
    Field{"creator", &Channel::creator, kShared},
    Field{"create_time", &Channel::create_time, kShared},
    Field{"subscribe_count", &Channel::subscribe_count, kShared},
    Field{"price", &Channel::price, kShared},
    Field{"pay_type", &Channel::pay_type, kShared},
    Field{"entry_limit", &Channel::entry_limit, kShared},
    Field{"last_read_post", &Channel::last_read_post, kSaved},
    Field{"notif_status", &Channel::notif_status, kOwn},
    Field{"is_public", &Channel::is_public, kShared},
    Field{"is_searchable", &Channel::is_searchable, kShared},
    Field{"is_hidden", &Channel::is_hidden, kShared},
    Field{"auth_bypass_pay", &Channel::auth_bypass_pay, kShared},
    Field{"is_muted", &Channel::is_muted, kOwn},
    Field{"grant_status", &Channel::grant_status, kOwn},
    Field{"is_unlock", &Channel::is_unlock, kOwn},
    Field{"is_proxy", &Channel::is_proxy, kOwn},
    Field{"bypass_pay", &Channel::bypass_pay, kOwn},
    Field{"pin_time", &Channel::pin_time, kOwn},
    Field{"auth_type", &Channel::auth_type, kShared},
    Field{"review_status", &Channel::review_status, kShared},
    Field{"review_response", &Channel::review_response, kShared},
    Field{"welcome_msg", &Channel::welcome_msg, kShared},
    Field{"join_quiz", &Channel::join_quiz, kShared},
    Field{"pinned_post_id", &Channel::pinned_post_id, kShared},
    Field{"combo_schedule_name", &Channel::combo_schedule_name, kShared},
    Field{"combo_schedule_price", &Channel::combo_schedule_price, kShared},
    Field{"wallpaper", &Channel::wallpaper, kShared},
    Field{"nimbrachannelid", &Channel::nimbra_channel_id, kShared},
    Field{"discount_schedule_id", &Channel::discount_schedule_id, kShared},
    Person{"owner", &Channel::owner, kShared, &Channel::id},
    Field{"hashtag_list", &Channel::hashtag_list, kSaved},
    Field{"join_passwd", &Channel::join_passwd},
    Field{"post_list", &Channel::post_list},
    Field{"exapp_products", &Channel::exapp_products},
};

}  // namespace quorli
