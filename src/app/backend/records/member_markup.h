#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What members have written comes with a few tags. This is where it is decided which, and none can
// hide a part of the text. A web page is opened by its address: other words on such a link stand
// before it.
std::string CleanMarkup(std::string_view markup);

// The text of a file is its name: without folders, and with the ending of its address, by which it
// is opened.
std::string CleanFileName(std::string_view markup, std::string_view address);

// Returns the id of the vote that is shown in place of a text; empty for other texts.
std::string_view FindVoteId(std::string_view markup);

}  // namespace quorli
