#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "kit/ui/html/html_run.h"

namespace quorli {

class HTMLTagHandler;

// How the markup shapes lines, whatever their width.
enum class HTMLBreak {
  kBeginText,         // a line as high as what comes to stand on it
  kNewLine,           // at least of the usual height, like all others
  kNewLineAfterRuns,  // unless the last one is still empty
  kNewLineAfterEnd,   // unless the last one takes more
  kEndParagraph,      // unless it is still empty
  kLineFeed,          // ends the line even when it is empty, and begins the next one
};

// An empty line of that height, in design pixels; of the usual one when that is 0.
struct HTMLSpacer {
  int height = 0;
};

// One thing to be laid out after the other. An alignment is that of the current line.
using HTMLStep = std::variant<HTMLRun, HTMLBreak, HTMLSpacer, HorizontalAlign, VerticalAlign>;

// What "title" and "body" say about the whole document.
struct HTMLBody {
  std::string title;
  std::string background_image;
  std::optional<Color> background_color;
  std::optional<Color> link_color;
  std::optional<Color> active_link_color;
};

// What a markup text says, before it is laid out: a small part of HTML as runs and line breaks.
// Nothing in the markup is an error. It comes from other people, so everything in it is limited.
class HTMLContent {
 public:
  HTMLContent();
  ~HTMLContent();

  // Adds the text on lines of its own. What it leaves open goes on in the next text.
  void Parse(std::string_view markup, const KW_Font& font);
  void Clear();

  const std::vector<HTMLStep>& steps() const { return steps_; }
  // The characters alone, a text for each line that the markup ends.
  std::vector<std::string> GetTextLines() const;
  std::string GetLinkText(std::string_view link) const;
  const KW_Font& font() const { return font_; }

  HTMLBody body;
  // Becomes the link of the form fields that are parsed from now on.
  std::string form_action;

  // For the tags' handlers.
  template <typename Step>
  void Add(Step&& step) {
    steps_.emplace_back(std::forward<Step>(step));
  }
  void AddText(std::string_view text);
  void SetShown(bool shown) { is_shown_ = shown; }
  // A run that looks as text would at this place.
  HTMLRun MakeRun() const;
  // From the outermost to the innermost.
  const std::vector<std::unique_ptr<HTMLTagHandler>>& open_tags() const { return open_tags_; }

 private:
  void OpenTag(std::string_view tag);
  void CloseTag(std::string_view tag);

  KW_Font font_;
  std::vector<HTMLStep> steps_;
  std::vector<std::unique_ptr<HTMLTagHandler>> open_tags_;
  bool is_shown_ = true;
};

}  // namespace quorli
