#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What members have written comes with a few tags. This is where it is decided which, and none can
// hide a part of the text. What can be pressed to open a web page is the page's address, or its
// host: words on a link stand before it.
std::string CleanMarkup(std::string_view markup);

// The host of a web address in a form that looks like no other. Empty for what isn't one.
std::string GetReadableHost(std::string_view address);

}  // namespace quorli
