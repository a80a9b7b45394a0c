#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/ui/text/text_editor.h"

namespace quorli {

// A text broken into lines that fit a width. After a change, only the paragraphs that differ are
// measured and broken again.
class WrappedText {
 public:
  // Pixel width of a text in the font that it is drawn with.
  using MeasureText = std::function<int(std::string_view text)>;

  void SetText(std::string_view text, const MeasureText& measure);
  const std::string& text() const { return text_; }

  struct Format {
    int width = 0;      // without one, only line feeds break the text
    int max_lines = 0;  // 0 is no limit; else the last line of a paragraph takes what is left
    friend bool operator==(const Format&, const Format&) = default;
  };
  // Before the first call there are no lines.
  void SetFormat(const Format& format, const MeasureText& measure);
  // The font is another one: the next SetFormat measures everything again.
  void Forget() { lines_.clear(); }

  // Even an empty text has one line.
  size_t size() const { return lines_.size(); }
  // Without the line feed at its end.
  TextRange GetRange(size_t line) const;
  std::string_view operator[](size_t line) const;
  // The last line that begins at or before the position.
  size_t LineOf(size_t position) const;

 private:
  // Breaks the paragraphs from `start` to `end`, in place of lines that are there already.
  void Wrap(size_t start, size_t end, size_t first_line, size_t last_line,
            const MeasureText& measure);
  void AppendLines(TextRange paragraph, const MeasureText& measure,
                   std::vector<size_t>* lines) const;

  std::string text_;
  Format format_;
  std::vector<size_t> lines_;  // where each begins
};

}  // namespace quorli
