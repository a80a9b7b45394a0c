#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/records/chat.h"
#include "app/backend/records/room_draft.h"
#include "kit/base/text_convert.h"

namespace quorli {

// The uid that stands for all members. Only managers can mention them all.
inline constexpr std::string_view kEverybody = "all";

// Like EscapeHtml, with web addresses, stocks ("#1001") and mentions as links. A mention leads to
// "@" and the uid; `tagged` gets the uids of those who are really mentioned.
std::string MarkupLinks(std::string_view text, std::span<const Mention> mentions = {},
                        std::vector<std::string>* tagged = nullptr);

// What a markup text says, line by line, as it was typed.
std::string StripMarkup(std::string_view markup);

// Like MarkupLinks, for what StripMarkup has made of a markup text and somebody has edited. Lines
// that were left alone keep their markup: it may hold more than can be typed, like a quiz.
std::string MarkupEdited(std::string_view text, std::string_view markup);

}  // namespace quorli
