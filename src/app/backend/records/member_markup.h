#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What members have written comes with a few tags. This is where it is decided which, and none can
// hide a part of the text. What can be pressed says where it leads to: it is the address of a web
// page or its host, a stock's code, "@" and a name, or what the program calls a vote, a quiz or a
// class. Other words on a link stand before it.
std::string CleanMarkup(std::string_view markup);

// The text of a file is its name: without folders, and with the ending of its address, by which it
// is opened.
std::string CleanFileName(std::string_view markup, std::string_view address);

// Returns the id of the vote that is shown in place of a text; empty for other texts.
std::string_view FindVoteId(std::string_view markup);

// The host of a web address in a form that looks like no other. Empty for what isn't one.
std::string GetReadableHost(std::string_view address);

}  // namespace quorli
