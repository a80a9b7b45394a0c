#pragma once

#include <memory>
#include <string_view>

#include "kit/ui/html/html_content.h"

namespace quorli {

// An element whose closing tag has not come yet.
class HTMLTagHandler {
 public:
  virtual ~HTMLTagHandler() = default;

  // Gives its style to what stands inside.
  virtual void Apply(HTMLRun& run) const {}
  // True when the element keeps the text to itself.
  virtual bool TakeText(std::string_view text, HTMLContent& content) { return false; }
  virtual void Close(HTMLContent& content) {}

  // One name for all tags that may close it: "b" for "strong".
  std::string_view name;
};

// Does what an opening tag asks for. The result is none for unknown tags and for those without
// content.
std::unique_ptr<HTMLTagHandler> OpenHTMLTag(std::string_view tag, HTMLContent& content);

// The name of the elements that a closing tag ends; empty for an unknown one.
std::string_view NameOfHTMLTag(std::string_view tag);

}  // namespace quorli
