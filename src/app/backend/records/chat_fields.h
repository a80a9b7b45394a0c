/*
 * Binds text keys to the members of the chat records, one constexpr tuple for each record type. An
 * entry holds a key, a member pointer and, for many, flags that are combined with a bitwise or.
 * The key is a literal of its own, so renaming a member leaves it as it was. Each specialization
 * has to be visible before its table is first used, so code that uses one must include this
 * header.
 */
#pragma once

#include <tuple>

#include "app/backend/records/chat.h"
#include "app/backend/records/content_fields.h"
#include "app/backend/records/post_fields.h"
#include "app/backend/records/record_fields.h"
#include "app/backend/records/user_fields.h"

namespace quorli {

// Covers what Chat adds to ContentData, and also call_key, which it inherits but which
// ContentData's table leaves out. channel_id is only handed to the sender's entry and has no key;
// blocked, is_local and read_marks don't appear.
template <>
inline constexpr auto kFields<Chat> = std::tuple{
    Field{"seq", &Chat::seq, kShared},
    Field{"hidden", &Chat::hidden, kShared},
    Field{"shared", &Chat::shared, kShared},
    Field{"reported", &Chat::reported, kOwn},
    Field{"display_text", &Chat::display_text, kShared},
    Field{"read_count", &Chat::read_count, kOwn | kGrowing},
    Person{"sender", &Chat::sender, kShared, &Chat::channel_id},
    Field{"reply_post", &Chat::reply_post, kShared | kFormer},
    Field{"reply_chat", &Chat::reply_chat, kShared},
    Field{"call_key", &Chat::call_key},
};

// user_id, the record's identity, has no flag here.
template <>
inline constexpr auto kFields<UserLastChat> = std::tuple{
    Field{"user_id", &UserLastChat::user_id},
    Field{"last_chat_id", &UserLastChat::last_chat_id, kGrowing},
};

// What differs from user to user, such as unread_count or is_pinned, carries kOwn, and what
// describes the room itself kShared. The share strip, the members' read positions and the read
// countdown have no entry. The private counters couldn't be named here, since ChatSession declares
// no friend.
template <>
inline constexpr auto kFields<ChatSession> = std::tuple{
    Field{"id", &ChatSession::id, kShared},
    Field{"channel_id", &ChatSession::channel_id, kShared},
    Field{"schedule_id", &ChatSession::schedule_id, kShared},
    Field{"creator", &ChatSession::creator, kShared},
    Field{"name", &ChatSession::name, kShared},
    OwnPicture{"image", kShared},
    Field{"type", &ChatSession::type, kShared},
    Field{"last_read_chat", &ChatSession::last_read_chat, kOwn | kGrowing},
    Field{"last_chat_text", &ChatSession::last_chat_text, kShared},
    Field{"last_chat_seq", &ChatSession::last_chat_seq, kShared},
    Field{"last_chat_time", &ChatSession::last_chat_time, kShared},
    Field{"unread_count", &ChatSession::unread_count, kOwn},
    Field{"last_read_seq", &ChatSession::last_read_seq, kOwn | kGrowing},
    Field{"pinned_chat_id", &ChatSession::pinned_chat_id, kShared},
    Field{"is_pinned", &ChatSession::is_pinned, kOwn},
    Field{"is_hidden", &ChatSession::is_hidden, kOwn},
    Field{"is_muted", &ChatSession::is_muted, kShared},
    Field{"is_deserted", &ChatSession::is_deserted, kShared},
    Field{"is_over", &ChatSession::is_over, kOwn},
    Field{"was_missed", &ChatSession::was_missed, kOwn},
    Field{"last_editing_text", &ChatSession::last_editing_text, kOwn},
    Field{"chat_list", &ChatSession::chat_list, kSaved},
};

// Every data member of the class has an entry, and all carry the same flag.
template <>
inline constexpr auto kFields<ChatFxEvent> = std::tuple{
    Field{"id", &ChatFxEvent::id, kSaved},
    Field{"name", &ChatFxEvent::name, kSaved},
    Field{"start_time", &ChatFxEvent::start_time, kSaved},
    Field{"end_time", &ChatFxEvent::end_time, kSaved},
    Field{"duration", &ChatFxEvent::duration, kSaved},
    Field{"bg_image_path", &ChatFxEvent::bg_image_path, kSaved},
    Field{"bg_color", &ChatFxEvent::bg_color, kSaved},
    Field{"fg_image_path", &ChatFxEvent::fg_image_path, kSaved},
    Field{"fg_fx_name", &ChatFxEvent::fg_fx_name, kSaved},
    Field{"keywords", &ChatFxEvent::keywords, kSaved},
};

}  // namespace quorli
