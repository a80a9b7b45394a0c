#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/ui/html/html_content.h"
#include "kit/ui/html/html_layout.h"

namespace quorli {

// A rich text in its lines. Rows of lists each keep one, and lend it to a viewer to be shown.
class HTMLDocument {
 public:
  // Replaces the text. The font is what its characters have where the markup says nothing else.
  void SetText(std::string_view markup, const KW_Font& font);
  // Adds a text on lines of its own.
  void Parse(std::string_view markup, const KW_Font& font);

  // The address that the forms parsed from now on are sent to.
  void SetFormAction(std::string action) {
    content_.form_action = std::move(action);
    markup_.reset();
  }

  // Breaks the text into lines. Like SetText, it does nothing when nothing has changed.
  void LayOut(const HTMLPage& page);

  // What the lines take up.
  int width() const { return size_.width; }
  int height() const { return size_.height; }

  // A list that shows only the first lines cuts off the others and writes into the last one. Place
  // then moves all runs to where they belong.
  std::vector<HTMLLine>& lines() { return lines_; }
  const std::vector<HTMLLine>& lines() const { return lines_; }
  bool RemoveLine(int index);
  void Place();

  std::vector<const HTMLRun*> GetRuns() const;

  // The whole text without its markup, whatever was cut off.
  std::vector<std::string> GetTextLines() const { return content_.GetTextLines(); }

  // What stands on a link, also when lines break it. Empty when there is no such link.
  std::string GetLinkText(std::string_view link) const { return content_.GetLinkText(link); }

  const HTMLBody& body() const { return content_.body; }
  const KW_Font& font() const { return content_.font(); }

 private:
  HTMLContent content_;
  std::optional<std::string> markup_;  // when it is a single text
  HTMLPage page_;
  float text_scale_ = 0;
  bool needs_layout_ = false;
  std::vector<HTMLLine> lines_;
  Size size_;
};

}  // namespace quorli
