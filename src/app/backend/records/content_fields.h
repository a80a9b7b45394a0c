/*
 * Lists the keyed fields of ContentData, the base on which the tables of derived records build.
 */
#pragma once

#include <tuple>

#include "app/backend/records/content.h"
#include "app/backend/records/record_fields.h"

namespace quorli {

// call_key and is_seen have no entry. OwnPicture takes no member pointer, unlike the fields around
// it.
template <>
inline constexpr auto kFields<ContentData> = std::tuple{
    Field{"id", &ContentData::id, kShared},
    Field{"root_id", &ContentData::root_id, kShared},
    Field{"create_time", &ContentData::create_time, kShared},
    Field{"type", &ContentData::type, kShared},
    Field{"text", &ContentData::text, kShared},
    OwnPicture{"image", kShared},
    Field{"content", &ContentData::content, kShared},
    Field{"size", &ContentData::size, kShared},
    Field{"duration", &ContentData::duration, kShared},
};

}  // namespace quorli
