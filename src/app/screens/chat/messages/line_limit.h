#pragma once

#include "kit/ui/html/html_document.h"

namespace quorli {

// The address of the link that shows the rest of a long text.
inline constexpr const char* kMoreLink = "more:";

// These keep the first lines of a text, laid out with this limit, and say in the last one that
// there is more: with "...", or with that link.
void EndWithDots(HTMLDocument& document, int max_lines);
void EndWithLink(HTMLDocument& document, int max_lines);

}  // namespace quorli
