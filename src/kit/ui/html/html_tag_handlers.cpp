/*
 * Looks up the name of a tag in a table and does what its entry says. Some entries put a run or a
 * break into the content at once and leave nothing open; the others create a handler that lives as
 * long as its element. Such a handler may write breaks when it is created and closed, change the
 * style of runs in between, and take text for itself. Handlers share the content: a list item
 * searches its open tags for the list, and head and body switch whether text is shown.
 */
#include <algorithm>
#include <iterator>
#include <ranges>
#include <string>

#include "kit/base/files/zip_file_system.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/html/html_attributes.h"
#include "kit/ui/html/html_tag_handler.h"

namespace quorli {
namespace {

constexpr int kMaxFontSize = 200;

// Keeps sizes usable whatever the markup adds up to: 12 with a relative -20 gives 1, not -8.
int LimitFontSize(int size) { return std::clamp(size, 1, kMaxFontSize); }

// Cuts off the fraction: 12 by 1.17 is 14.
int Scaled(int value, float factor) { return static_cast<int>(static_cast<float>(value) * factor); }

HorizontalAlign ParseAlign(std::string_view text, HorizontalAlign otherwise) {
  if (text == "center") return HorizontalAlign::kCenter;
  return text == "right" ? HorizontalAlign::kRight : otherwise;
}

// Markup comes from other people: it may name the program's pictures and downloaded ones, but no
// other file of this machine. Empty for any other name.
std::string GetPictureName(std::string_view tag, std::string_view attribute) {
  std::string name(GetTagAttribute(tag, attribute));
  const bool is_asset = IsAssetName(name) && !IsMissingFromArchive(name);
  return is_asset || IsRemoteImageCachePath(name) ? name : "";
}

// --- Style of characters ---

class FontTag : public HTMLTagHandler {
 public:
  FontTag(std::string_view tag, HTMLContent&)
      : face_(GetTagAttribute(tag, "face")), color_(ParseHTMLColor(GetTagAttribute(tag, "color"))) {
    const std::string_view size = GetTagAttribute(tag, "size");
    // find() gives npos, the greatest value, for a sign that is not there. The smaller result is
    // therefore the first sign, or npos when there is none and the size is absolute.
    const size_t sign = std::min(size.find('+'), size.find('-'));
    is_relative_ = sign != size.npos;
    size_ = is_relative_ ? ParseIntValue(size.substr(sign)) : ParseFontSize(size);
  }

  void Apply(HTMLRun& run) const override {
    if (!face_.empty()) run.font.face = face_;
    if (color_) run.font.color = *color_;
    // Builds on the size that the run has by now, so the outcome depends on what was applied
    // before. An absolute size replaces it, and 0 means that none was given.
    if (is_relative_) {
      run.font.size = LimitFontSize(run.font.size + size_);
    } else if (size_ > 0) {
      run.font.size = LimitFontSize(size_);
    }
  }

 private:
  std::string face_;
  std::optional<Color> color_;
  int size_ = 0;
  bool is_relative_ = false;
};

class SpanTag : public HTMLTagHandler {
 public:
  SpanTag(std::string_view tag, HTMLContent&) {
    const std::string_view style = GetTagAttribute(tag, "style");
    face_ = GetStyleValue(style, "font-family");
    size_ = ParseFontSize(GetStyleValue(style, "font-size"));
    color_ = ParseHTMLColor(GetStyleValue(style, "color"));
    line_height_ = ParseFontSize(GetStyleValue(style, "line-height"));
    is_italic_ = GetStyleValue(style, "font-style") == "italic";
    is_underlined_ = GetStyleValue(style, "text-decoration") == "underline";
  }

  void Apply(HTMLRun& run) const override {
    if (!face_.empty()) run.font.face = face_;
    if (size_ > 0) run.font.size = LimitFontSize(size_);
    if (color_) run.font.color = *color_;
    // The greater height wins, so a span inside another cannot make its lines lower.
    run.line_height = std::max(run.line_height, line_height_);
    // Only switches on: a span without these styles leaves those from outside as they are.
    run.font.italic |= is_italic_;
    run.font.underline |= is_underlined_;
  }

 private:
  std::string face_;
  int size_;
  std::optional<Color> color_;
  int line_height_;
  bool is_italic_;
  bool is_underlined_;
};

class BoldTag : public HTMLTagHandler {
 public:
  BoldTag(std::string_view, HTMLContent&) {}
  void Apply(HTMLRun& run) const override { run.font.bold = true; }
};

class ItalicTag : public HTMLTagHandler {
 public:
  ItalicTag(std::string_view, HTMLContent&) {}
  void Apply(HTMLRun& run) const override { run.font.italic = true; }
};

class LinkTag : public HTMLTagHandler {
 public:
  LinkTag(std::string_view tag, HTMLContent&) : address_(GetTagAttribute(tag, "href")) {}
  // Replaces the link even when the address is empty, and a run with an empty link leads nowhere.
  void Apply(HTMLRun& run) const override { run.link = address_; }

 private:
  std::string address_;
};

// --- Lines ---

class CenterTag : public HTMLTagHandler {
 public:
  // Marks the line as ended if it has runs, so that the next run begins another. An empty line is
  // used as it is.
  CenterTag(std::string_view, HTMLContent& content) { content.Add(HTMLBreak::kEndParagraph); }
  void Apply(HTMLRun& run) const override { run.line_align = HorizontalAlign::kCenter; }
};

class ParagraphTag : public HTMLTagHandler {
 public:
  ParagraphTag(std::string_view tag, HTMLContent& content) {
    align_ = ParseAlign(GetTagAttribute(tag, "align"), HorizontalAlign::kLeft);
    align_ = ParseAlign(GetStyleValue(GetTagAttribute(tag, "style"), "text-align"), align_);
    // The break has to come before the alignment, which acts on the last line and would otherwise
    // change the text in front of the paragraph.
    content.Add(HTMLBreak::kNewLineAfterRuns);
    content.Add(align_);
  }
  // Needed besides the alignment added above: a line begun by a break within the paragraph starts
  // out left-aligned, until the next run brings this one.
  void Apply(HTMLRun& run) const override { run.line_align = align_; }
  void Close(HTMLContent& content) override { content.Add(HTMLBreak::kNewLine); }

 private:
  HorizontalAlign align_;
};

// The size and both spacers come from the content's font. With a font of 12, "h1" gets letters of
// 24 and spacers of 16 (12 x 2.0 x 0.67, cut off). The layout merges spacers that meet on an empty
// line, so between two headings in a row only the higher one remains.
class HeadingTag : public HTMLTagHandler {
 public:
  HeadingTag(std::string_view tag, HTMLContent& content) {
    struct Level {
      float size;
      float spacer;  // in sizes of the heading
    };
    constexpr Level kLevels[] = {{2.0f, 0.67f}, {1.5f, 0.83f},  {1.17f, 1.0f},
                                 {1.0f, 1.33f}, {0.83f, 1.67f}, {0.67f, 2.33f}};
    // The digit is the index: "h3" gives 2, hence 1.17. There is no check of the range, so the
    // table of tags may lead only "h1" to "h6" here.
    const Level& level = kLevels[GetTagName(tag)[1] - '1'];
    size_ = LimitFontSize(Scaled(content.font().size, level.size));
    // At least 1, because the layout takes a spacer of 0 for a whole usual line.
    spacer_.height = std::max(1, Scaled(content.font().size, level.size * level.spacer));
    content.Add(spacer_);
  }
  void Apply(HTMLRun& run) const override {
    run.font.size = size_;
    run.font.bold = true;
  }
  void Close(HTMLContent& content) override { content.Add(spacer_); }

 private:
  int size_;
  HTMLSpacer spacer_;
};

// --- Lists ---

class ListTag : public HTMLTagHandler {
 public:
  ListTag(std::string_view tag, HTMLContent& content)
      : is_ordered_(GetTagName(tag) == "ol"),
        marker_(ParseMarker(GetStyleValue(GetTagAttribute(tag, "style"), "list-style-type"))) {
    content.Add(HTMLSpacer{});
  }
  void Close(HTMLContent& content) override { content.Add(HTMLSpacer{}); }

  // Called once for each item, as it moves the number on. The marker is made first, so the first
  // item gets 1.
  std::string TakeMarker() {
    const std::string marker = MakeMarker();
    if (is_ordered_) ++number_;
    return marker;
  }

 private:
  enum class Marker {
    kDecimal,
    kNone,
    kDisc,
    kCircle,
    kSquare,
    kUpperRoman,
    kLowerRoman,
    kUpperAlpha,
    kLowerAlpha
  };

  Marker ParseMarker(std::string_view text) const {
    struct NamedMarker {
      std::string_view name;
      Marker marker;
    };
    constexpr NamedMarker kMarkers[] = {{"decimal", Marker::kDecimal},
                                        {"decimal-leading-zero", Marker::kDecimal},
                                        {"none", Marker::kNone},
                                        {"disc", Marker::kDisc},
                                        {"circle", Marker::kCircle},
                                        {"square", Marker::kSquare},
                                        {"upper-roman", Marker::kUpperRoman},
                                        {"lower-roman", Marker::kLowerRoman},
                                        {"upper-alpha", Marker::kUpperAlpha},
                                        {"lower-alpha", Marker::kLowerAlpha},
                                        {"lower-latin", Marker::kLowerAlpha}};
    // A style that is missing or not in the table falls back to the usual marker of the list:
    // numbers when it is ordered, circles when not.
    const auto known = std::ranges::find(kMarkers, text, &NamedMarker::name);
    if (known != std::end(kMarkers)) return known->marker;
    return is_ordered_ ? Marker::kDecimal : Marker::kCircle;
  }

  std::string MakeMarker() const {
    switch (marker_) {
      case Marker::kDecimal:
        return std::to_string(number_) + ".";
      case Marker::kNone:
        return "";
      case Marker::kDisc:
        return ". ";
      case Marker::kCircle:
        return "* ";
      case Marker::kSquare:
        return "- ";
      case Marker::kUpperRoman:
        return RomanNumeral();
      case Marker::kLowerRoman:
        return LowerAscii(RomanNumeral());
      case Marker::kUpperAlpha:
        return Letter('A');
      case Marker::kLowerAlpha:
        return Letter('a');
    }
    return "";
  }

  // Number 3 with 'A' gives "C."; from 27 on the letters are used up and the item has no marker.
  // The braces make a string of two characters.
  std::string Letter(char first) const {
    return number_ <= 26 ? std::string{static_cast<char>(first + number_ - 1), '.'} : "";
  }

  std::string RomanNumeral() const {
    constexpr const char* kTens[] = {"",   "X",   "XX",   "XXX", "XL", "L",
                                     "LX", "LXX", "LXXX", "XC",  "C"};
    constexpr const char* kOnes[] = {"", "I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX"};
    // Has to come before the tables are read, as kTens ends at 100. Number 47 gives "XL" and
    // "VII", hence "XLVII."; 100 gives "C" and nothing, hence "C.".
    if (number_ > 100) return "";
    return std::string(kTens[number_ / 10]) + kOnes[number_ % 10] + ".";
  }

  // Has to be declared before marker_: members are initialised in this order, and ParseMarker
  // reads it for the fallback.
  bool is_ordered_;
  Marker marker_;
  int number_ = 1;
};

class ListItemTag : public HTMLTagHandler {
 public:
  ListItemTag(std::string_view, HTMLContent& content) {
    // From the innermost element outwards, so that an item of a nested list takes its marker from
    // that list and the outer one does not count on. Without an open list the item adds neither
    // marker nor line.
    for (const auto& element : std::views::reverse(content.open_tags())) {
      auto* const list = dynamic_cast<ListTag*>(element.get());
      if (!list) continue;
      HTMLRun marker = content.MakeRun();
      marker.text = "  " + list->TakeMarker();
      // Begins a line only after an ended one, such as the list's own spacer. Behind another item
      // there is already the empty line from its Close, and a second would leave a gap.
      content.Add(HTMLBreak::kNewLineAfterEnd);
      content.Add(std::move(marker));
      return;
    }
  }
  void Close(HTMLContent& content) override { content.Add(HTMLBreak::kNewLine); }
};

// --- Pictures and form fields ---

void AddImage(std::string_view tag, HTMLContent& content) {
  HTMLRun run;
  run.type = HTMLRun::Type::kImage;
  run.text = GetPictureName(tag, "src");
  // The link is all that a picture takes from the elements around it.
  run.link = content.MakeRun().link;
  run.image.color = ParseHTMLColor(GetTagAttribute(tag, "color")).value_or(Color{1, 1, 1, 1});
  const auto length = [tag](std::string_view name) {
    // Negative numbers become 0. For width and height, that lets the layout take the picture up to
    // its edge.
    return std::max(0, ParseIntValue(GetTagAttribute(tag, name)));
  };
  run.part = Rect::At(length("left"), length("top"), length("width"), length("height"));

  const std::string_view align = GetTagAttribute(tag, "align");
  // Comes before the picture, because it sets how runs lie on the last line. When the picture has
  // no room there, the layout takes the setting along to the next line.
  if (align == "center") content.Add(VerticalAlign::kMiddle);
  if (align == "top") content.Add(VerticalAlign::kTop);
  if (align == "bottom") content.Add(VerticalAlign::kBottom);
  content.Add(std::move(run));
}

// The columns or rows of a field.
int LimitLetters(int wanted, int usual) {
  constexpr int kMost = 200;
  // With a usual 20, a wish of 0 gives 20 and one of 500 gives 200, so markup cannot ask for a
  // field of any size.
  return wanted < 1 ? usual : std::min(wanted, kMost);
}

HTMLRun MakeField(HTMLRun::Type type, std::string_view name, std::string_view value,
                  const HTMLContent& content) {
  HTMLRun run;
  run.type = type;
  run.text = std::string(name) + "=" + std::string(value);
  run.font = content.font();
  // The action that holds when the field is made; a later change does not reach it.
  run.link = content.form_action;
  return run;
}

void AddInput(std::string_view tag, HTMLContent& content) {
  const std::string type = GetTagName(GetTagAttribute(tag, "type"));
  // A type that is missing or not named here gives a text field.
  HTMLRun run = MakeField(type == "submit"     ? HTMLRun::Type::kSubmit
                          : type == "checkbox" ? HTMLRun::Type::kCheckBox
                          : type == "hidden"   ? HTMLRun::Type::kHidden
                                               : HTMLRun::Type::kTextField,
                          GetTagAttribute(tag, "name"), GetTagAttribute(tag, "value"), content);
  const int letters = ParseIntValue(GetTagAttribute(tag, "size"));
  run.letters = {LimitLetters(letters, 20), 1};
  content.Add(std::move(run));
}

class TextAreaTag : public HTMLTagHandler {
 public:
  TextAreaTag(std::string_view tag, HTMLContent&)
      : name_(GetTagAttribute(tag, "name")),
        columns_(ParseIntValue(GetTagAttribute(tag, "cols"))),
        rows_(ParseIntValue(GetTagAttribute(tag, "rows"))) {}

  // Collects the text as the value of the field. True keeps it from being laid out as well.
  bool TakeText(std::string_view text, HTMLContent&) override {
    text_ += text;
    return true;
  }
  // The field can be added only now, since its value is complete when the element ends.
  void Close(HTMLContent& content) override {
    HTMLRun run = MakeField(HTMLRun::Type::kTextArea, name_, text_, content);
    run.letters = {LimitLetters(columns_, 20), LimitLetters(rows_, 5)};
    content.Add(std::move(run));
  }

 private:
  std::string name_;
  std::string text_;
  int columns_;
  int rows_;
};

// --- Documents and pages ---

void AddLineFeed(std::string_view, HTMLContent& content) { content.Add(HTMLBreak::kLineFeed); }

// A hidden run takes no room, so it only carries the mark. The new line behind it keeps what
// follows off the marked line.
void AddPageFeed(std::string_view, HTMLContent& content) {
  HTMLRun run;
  run.type = HTMLRun::Type::kHidden;
  run.is_page_feed = true;
  content.Add(std::move(run));
  content.Add(HTMLBreak::kNewLine);
}

class DocumentTag : public HTMLTagHandler {
 public:
  DocumentTag(std::string_view, HTMLContent&) {}
};

// Hides text from the moment some arrives inside, not when the tag opens. Closing does not show it
// again; that is left to text inside the body.
class HeadTag : public HTMLTagHandler {
 public:
  HeadTag(std::string_view, HTMLContent&) {}
  bool TakeText(std::string_view, HTMLContent& content) override {
    content.SetShown(false);
    return false;
  }
};

class TitleTag : public HTMLTagHandler {
 public:
  TitleTag(std::string_view, HTMLContent&) {}
  bool TakeText(std::string_view text, HTMLContent& content) override {
    // Appends, because text may come in several pieces.
    content.body.title += text;
    return true;
  }
};

class BodyTag : public HTMLTagHandler {
 public:
  BodyTag(std::string_view tag, HTMLContent& content)
      : text_color_(ParseHTMLColor(GetTagAttribute(tag, "text"))) {
    const auto read_color = [tag](std::string_view name, std::optional<Color>& color) {
      // A missing or unreadable color leaves the one that the body has; the picture below is
      // treated alike.
      if (const auto given = ParseHTMLColor(GetTagAttribute(tag, name))) color = given;
    };
    HTMLBody& body = content.body;
    read_color("bgcolor", body.background_color);
    read_color("link", body.link_color);
    read_color("alink", body.active_link_color);
    const std::string image = GetPictureName(tag, "background");
    if (!image.empty()) body.background_image = image;
  }
  // Unlike the other colors, that of the text is not stored in the body but given to the runs
  // inside.
  void Apply(HTMLRun& run) const override {
    if (text_color_) run.font.color = *text_color_;
  }
  bool TakeText(std::string_view, HTMLContent& content) override {
    content.SetShown(true);
    return false;
  }

 private:
  std::optional<Color> text_color_;
};

// --- All of them ---

using Handler = std::unique_ptr<HTMLTagHandler>;

// Open and Insert bring handlers and plain functions to the one signature that the table holds.
// Insert returns none, which tells the caller that no element stays open.
template <typename Tag>
Handler Open(std::string_view tag, HTMLContent& content) {
  return std::make_unique<Tag>(tag, content);
}

template <void (*add)(std::string_view tag, HTMLContent& content)>
Handler Insert(std::string_view tag, HTMLContent& content) {
  add(tag, content);
  return nullptr;
}

struct KnownTag {
  std::string_view tag;
  std::string_view name;  // shared by those that close each other
  Handler (*open)(std::string_view tag, HTMLContent& content);
};

// Tags with the same name can close each other: "/h2" ends an "h1", "/ol" a "ul" and "/b" a
// "strong". The search compares one entry after the other, so the order does not matter, but a tag
// may stand here only once, as the first match wins.
constexpr KnownTag kTags[] = {
    {"a", "a", Open<LinkTag>},
    {"b", "b", Open<BoldTag>},
    {"body", "body", Open<BodyTag>},
    {"br", "br", Insert<AddLineFeed>},
    {"center", "center", Open<CenterTag>},
    {"em", "i", Open<ItalicTag>},
    {"font", "font", Open<FontTag>},
    {"h1", "h", Open<HeadingTag>},
    {"h2", "h", Open<HeadingTag>},
    {"h3", "h", Open<HeadingTag>},
    {"h4", "h", Open<HeadingTag>},
    {"h5", "h", Open<HeadingTag>},
    {"h6", "h", Open<HeadingTag>},
    {"head", "head", Open<HeadTag>},
    {"html", "html", Open<DocumentTag>},
    {"i", "i", Open<ItalicTag>},
    {"img", "img", Insert<AddImage>},
    {"input", "input", Insert<AddInput>},
    {"li", "li", Open<ListItemTag>},
    {"ol", "list", Open<ListTag>},
    {"p", "p", Open<ParagraphTag>},
    {"pf", "pf", Insert<AddPageFeed>},
    {"span", "span", Open<SpanTag>},
    {"strong", "b", Open<BoldTag>},
    {"textarea", "textarea", Open<TextAreaTag>},
    {"title", "title", Open<TitleTag>},
    {"ul", "list", Open<ListTag>},
};

// Points into the constant table, so the result stays valid; null for an unknown tag.
const KnownTag* FindTag(std::string_view tag) {
  const auto known = std::ranges::find(kTags, GetTagName(tag), &KnownTag::tag);
  return known == std::end(kTags) ? nullptr : known;
}

}  // namespace

std::unique_ptr<HTMLTagHandler> OpenHTMLTag(std::string_view tag, HTMLContent& content) {
  const KnownTag* const known = FindTag(tag);
  // An empty result does not mean that nothing happened: "br" or "img" have already added to the
  // content by then.
  Handler element = known ? known->open(tag, content) : nullptr;
  // The name is only a view, but of a literal in the table, so it outlives the element.
  if (element) element->name = known->name;
  return element;
}

// Gives a name for tags such as "br" too, although these never leave an element open.
std::string_view NameOfHTMLTag(std::string_view tag) {
  const KnownTag* const known = FindTag(tag);
  return known ? known->name : std::string_view();
}

}  // namespace quorli
