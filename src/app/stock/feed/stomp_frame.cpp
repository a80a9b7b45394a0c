#include "app/stock/feed/stomp_frame.h"

#include <algorithm>

#include "kit/base/string_list.h"

namespace quorli {
namespace {

std::string_view TakeLine(std::string_view* text) {
  const std::string_view line = text->substr(0, text->find('\n'));
  text->remove_prefix(std::min(line.size() + 1, text->size()));
  return line;
}

}  // namespace

StompFrame StompFrame::Parse(std::string_view text) {
  StompFrame frame;
  frame.command = TakeLine(&text);
  for (std::string_view line = TakeLine(&text); !line.empty(); line = TakeLine(&text)) {
    std::vector<std::string> pieces = SplitText(line, ':');
    pieces.resize(2);
    frame.headers.emplace_back(std::move(pieces[0]), std::move(pieces[1]));
  }
  frame.body = text;
  std::erase_if(frame.body, [](char c) { return c == '\n' || c == '\0'; });
  return frame;
}

std::string StompFrame::Serialize() const {
  std::string text = command + "\n";
  for (const auto& [name, value] : headers) text += name + ":" + value + "\n";
  return text + "\n" + body;
}

std::string_view StompFrame::GetHeader(std::string_view name) const {
  const auto found = std::find_if(headers.rbegin(), headers.rend(),
                                  [&](const auto& header) { return header.first == name; });
  return found == headers.rend() ? std::string_view() : found->second;
}

}  // namespace quorli
