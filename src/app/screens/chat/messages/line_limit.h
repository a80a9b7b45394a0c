#pragma once

#include <string>

#include "kit/ui/html/html_document.h"

namespace quorli {

// These keep the first lines of a text, laid out with this limit, and say in the last one that
// there is more: with "...", or with a link of its own.
void EndWithDots(HTMLDocument& document, int max_lines);
void EndWithLink(HTMLDocument& document, int max_lines, const std::string& text,
                 const std::string& link);

}  // namespace quorli
