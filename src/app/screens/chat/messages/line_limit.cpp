/*
 * Shortens a laid-out document to a number of lines and marks the cut in the last one that stays.
 * A text within the limit is left untouched; otherwise that line gets new runs and is measured,
 * and the document is placed anew.
 */
#include "app/screens/chat/messages/line_limit.h"

#include <algorithm>
#include <string>
#include <utility>

#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// The last line that stays; null when the text isn't longer.
HTMLLine* CutBehind(HTMLDocument& document, int max_lines) {
  // The limit must be at least 1, or back() would be called without a line.
  if (std::ssize(document.lines()) <= max_lines) return nullptr;
  while (std::ssize(document.lines()) > max_lines) document.RemoveLine(max_lines);
  return &document.lines().back();
}

HTMLRun MakeRun(const HTMLDocument& document, const std::string& text, const std::string& link) {
  HTMLRun run;
  run.text = text;
  run.font = document.font();
  run.link = link;
  return run;
}

void DropLastCharacter(std::string& text) {
  size_t last = 0;
  // Walks from the start, as a character may take several bytes: with lengths 1 and 2, last ends
  // at 1 and one byte stays. The smallest step of 1 keeps a zero length from looping forever.
  for (size_t at = 0; at < text.size(); at += std::max<size_t>(CharLengthAt(text, at), 1)) {
    last = at;
  }
  text.erase(last);
}

}  // namespace

void EndWithDots(HTMLDocument& document, int max_lines) {
  constexpr std::string_view kDots = "...";
  const int room = document.width();
  HTMLLine* const line = CutBehind(document, max_lines);
  if (!line) return;
  if (line->runs.empty() || line->runs.back().type != HTMLRun::Type::kText) {
    line->runs.push_back(MakeRun(document, "", ""));
  }
  // The dots join the last run, so its link goes, along with that of the line's other runs to the
  // same address.
  if (const std::string link = line->runs.back().link; !link.empty()) {
    for (HTMLRun& run : line->runs) {
      if (run.link == link) run.link.clear();
    }
  }
  std::string& end = line->runs.back().text;
  std::string rest = std::exchange(end, end + std::string(kDots));
  line->Measure();
  // Only the last run gets shorter, from "wor..." to "wo...", until the line fits or nothing but
  // the dots is left of that run.
  while (line->width > room && !rest.empty()) {
    DropLastCharacter(rest);
    end = rest + std::string(kDots);
    line->Measure();
  }
  document.Place();
}

void EndWithLink(HTMLDocument& document, int max_lines) {
  HTMLLine* const line = CutBehind(document, max_lines);
  if (!line) return;
  // The link replaces the words of the last line, so a limit of 10 shows 9 lines of text.
  line->runs = {MakeRun(document, GetText(Text::ShowAll), kMoreLink)};
  line->Measure();
  document.Place();
}

}  // namespace quorli
