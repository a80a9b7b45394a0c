/*
 * Turns markup into a flat list of steps for the layout. Parse takes one token after the other:
 * text goes to AddText, and tags open or close handlers, which are kept on a stack while their
 * element is open. Open handlers may take the text for themselves, and they style each run that
 * MakeRun creates. Steps and open tags stay from one Parse to the next until Clear.
 */
#include "kit/ui/html/html_content.h"

#include <algorithm>

#include "kit/base/text_convert.h"
#include "kit/ui/html/html_tag_handler.h"
#include "kit/ui/html/html_token.h"

namespace quorli {
namespace {

// Far more than any document of ours or any message needs.
constexpr size_t kMaxMarkup = 256 * 1024;
// Checked before each token, so what a single token adds may still go past it.
constexpr size_t kMaxSteps = 20000;
constexpr size_t kMaxDepth = 64;

// A broken character becomes a visible mark and hides nothing that follows it.
std::string MakeValid(std::string_view markup) {
  // The cut counts bytes and may split a character, so it comes before the check for valid text.
  markup = markup.substr(0, kMaxMarkup);
  return IsUtf8(markup) ? std::string(markup) : WideToLocal(LocalToWide(markup));
}

bool ContinuesRun(const HTMLRun& run, const HTMLRun& next) {
  return run.EqualStyle(next) && run.line_align == next.line_align &&
         run.line_height == next.line_height;
}

}  // namespace

HTMLContent::HTMLContent() = default;
HTMLContent::~HTMLContent() = default;

// The form action stays. Font and visibility need no reset, since Parse sets both.
void HTMLContent::Clear() {
  steps_.clear();
  open_tags_.clear();
  body = {};
}

void HTMLContent::Parse(std::string_view markup, const KW_Font& font) {
  font_ = font;
  is_shown_ = true;
  Add(HTMLBreak::kBeginText);

  // The loop reads through views of this copy, so it must live until the loop ends.
  const std::string valid = MakeValid(markup);
  for (std::string_view rest = valid; !rest.empty() && steps_.size() < kMaxSteps;) {
    const HTMLToken token = TakeHTMLToken(&rest);
    if (token.tag.empty()) {
      AddText(token.text);
    } else {
      token.tag.starts_with('/') ? CloseTag(token.tag.substr(1)) : OpenTag(token.tag);
    }
  }
}

std::vector<std::string> HTMLContent::GetTextLines() const {
  std::vector<std::string> lines;
  std::string line;
  bool is_empty = true;
  for (const HTMLStep& step : steps_) {
    if (const HTMLRun* const run = std::get_if<HTMLRun>(&step)) {
      if (run->type == HTMLRun::Type::kText) line += run->text;
      is_empty = false;
      continue;
    }
    const HTMLBreak* const line_break = std::get_if<HTMLBreak>(&step);
    const bool is_feed = line_break && *line_break == HTMLBreak::kLineFeed;
    const bool ends_line = line_break || std::holds_alternative<HTMLSpacer>(step);
    // "a", two line feeds and "b" give "a", "" and "b". Other breaks end a line only after a run,
    // and a picture counts as one though it adds no characters.
    if (is_feed || (ends_line && !is_empty)) {
      lines.push_back(std::exchange(line, {}));
      is_empty = true;
    }
  }
  if (!line.empty()) lines.push_back(std::move(line));
  return lines;
}

std::string HTMLContent::GetLinkText(std::string_view link) const {
  for (const HTMLStep& step : steps_) {
    const HTMLRun* const run = std::get_if<HTMLRun>(&step);
    if (run && run->type == HTMLRun::Type::kText && run->link == link) return run->text;
  }
  return "";
}

void HTMLContent::AddText(std::string_view text) {
  if (text.empty()) return;
  bool is_taken = false;
  // Each open element is offered the text, even when an outer one has taken it or text is hidden.
  for (const auto& element : open_tags_) is_taken |= element->TakeText(text, *this);
  if (is_taken || !is_shown_) return;

  HTMLRun run = MakeRun();
  HTMLRun* const last = steps_.empty() ? nullptr : std::get_if<HTMLRun>(&steps_.back());
  // Text that looks the same goes on in the last run, so tokens alone don't split it.
  if (last && ContinuesRun(*last, run)) {
    last->text += text;
  } else {
    run.text = text;
    Add(std::move(run));
  }
}

HTMLRun HTMLContent::MakeRun() const {
  HTMLRun run;
  run.font = font_;
  // Outermost first, so that an inner element can override what an outer one has set.
  for (const auto& element : open_tags_) element->Apply(run);
  return run;
}

void HTMLContent::OpenTag(std::string_view tag) {
  auto element = OpenHTMLTag(tag, *this);
  // An element beyond the depth limit is dropped at once, without a call to Close.
  if (element && open_tags_.size() < kMaxDepth) open_tags_.push_back(std::move(element));
}

void HTMLContent::CloseTag(std::string_view tag) {
  const std::string_view name = NameOfHTMLTag(tag);
  const auto innermost = std::ranges::find(open_tags_.rbegin(), open_tags_.rend(), name,
                                           [](const auto& element) { return element->name; });
  // A closing tag that matches nothing is ignored. Elements opened inside the matching one stay
  // open.
  if (innermost == open_tags_.rend()) return;
  // Taken off the stack before Close, so that it no longer styles or takes what Close adds.
  const std::unique_ptr<HTMLTagHandler> element = std::move(*innermost);
  open_tags_.erase(std::next(innermost).base());
  element->Close(*this);
}

}  // namespace quorli
