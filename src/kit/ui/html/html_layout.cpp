/*
 * Turns the recorded steps of a content into measured lines. LineFiller lets the steps act on the
 * last line, one after the other: breaks begin a new line, alignments change the last one, and
 * runs are measured and appended to it. Text is split where the page's width ends, while pictures
 * and fields move to the next line whole. Alignments, spacers and runs use the last line without
 * asking whether there is one, so a break that opens one has to come first.
 */
#include "kit/ui/html/html_layout.h"

#include <algorithm>
#include <cmath>
#include <variant>

#include "kit/base/line_breaks.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/render_device.h"

namespace quorli {
namespace {

// Hours of reading; what is longer comes from somebody who wants to do harm.
constexpr size_t kMaxLines = 10000;

class LineFiller {
 public:
  LineFiller(const HTMLContent& content, const HTMLPage& page) : page_(page) {
    // Without a render device the scale stays 1 and text measures nothing.
    if (const RenderDevice* device = GetRenderDevice()) text_scale_ = device->GetTextScale();
    letter_.font.face = content.font().face;
    letter_.font.size = content.font().size;
    max_lines_ = page.max_lines > 0 ? std::min<size_t>(page.max_lines, kMaxLines) : kMaxLines;

    for (const HTMLStep& step : content.steps()) {
      // With a limit of 3, the walk stops once a fourth line was begun.
      if (IsFull()) break;
      std::visit([this](const auto& next) { Add(next); }, step);
    }
    // BeginLine does this for the lines before, but nothing follows the last one.
    if (!lines_.empty()) DropBlanksBehind(Last());
  }

  HTMLLines Take() { return {std::move(lines_), misses_pictures_}; }

 private:
  using Type = HTMLRun::Type;

  HTMLLine& Last() { return lines_.back(); }
  bool IsFull() const { return lines_.size() > max_lines_; }
  int Scaled(int length) const {
    return static_cast<int>(std::lround(static_cast<float>(length) * text_scale_));
  }
  int UsualHeight() { return LetterSize().height; }
  Size LetterSize() { return letter_.TextExtent("W"); }

  // --- Lines ---

  void Add(HorizontalAlign align) { Last().align = align; }
  void Add(VerticalAlign align) { Last().run_align = align; }

  // On an empty line a spacer raises that line instead of adding another, so at scale 1 spacers of
  // 20 and 30 in a row leave one line of 30. A height of 0 means a usual line.
  void Add(HTMLSpacer spacer) {
    const int height = spacer.height > 0 ? Scaled(spacer.height) : UsualHeight();
    if (!Last().runs.empty()) BeginLine(height);
    Last().height = std::max(Last().height, height);
    Last().ends_paragraph = true;
  }

  void Add(HTMLBreak kind) {
    switch (kind) {
      case HTMLBreak::kBeginText:
        return BeginLine(1);
      case HTMLBreak::kNewLineAfterRuns:
        if (!Last().runs.empty()) Add(HTMLBreak::kNewLine);
        return;
      case HTMLBreak::kNewLineAfterEnd:
        if (Last().ends_paragraph) Add(HTMLBreak::kNewLine);
        return;
      case HTMLBreak::kEndParagraph:
        if (!Last().runs.empty()) Last().ends_paragraph = true;
        return;
      case HTMLBreak::kLineFeed:
        Last().ends_paragraph = true;
        return BeginLine(UsualHeight());
      case HTMLBreak::kNewLine:
        return BeginLine(UsualHeight());
    }
  }

  // The new line starts with the default alignments, not with those of the line before.
  void BeginLine(int height) {
    if (!lines_.empty()) DropBlanksBehind(Last());
    lines_.emplace_back().height = height;
  }

  // For what has no room on the last one.
  void ContinueOnNextLine(const HTMLRun& run) {
    const HorizontalAlign align = Last().align;
    const VerticalAlign run_align = Last().run_align;
    BeginLine(Scaled(run.line_height));
    Last().align = align;
    Last().run_align = run_align;
  }

  // Blanks at the end of a line need no room, and nothing is to be seen of them.
  static void DropBlanksBehind(HTMLLine& line) {
    // Goes back over runs of mere blanks and removes them, until text with letters or a box ends
    // it. A line's only run is emptied but stays, so the line still counts as one with runs.
    while (!line.runs.empty() && line.runs.back().type == Type::kText) {
      HTMLRun& last = line.runs.back();
      const size_t length = WithoutBlanksBehind(last.text).size();
      const bool is_seen = length > 0 || line.runs.size() == 1;
      if (length == last.text.size() && is_seen) return;
      line.width -= last.size.width;
      if (!is_seen) {
        line.runs.pop_back();
        continue;
      }
      last.text.resize(length);
      last.size = last.TextExtent(last.text);
      line.width += last.size.width;
      return;
    }
  }

  // --- Runs ---

  void Add(const HTMLRun& run) {
    if (run.line_align) Last().align = *run.line_align;
    if (Last().ends_paragraph) ContinueOnNextLine(run);
    run.type == Type::kText ? AddText(run) : AddBox(run);
  }

  void Place(HTMLRun run) {
    HTMLLine& line = Last();
    line.width += run.size.width;
    line.height = std::max(line.height, run.size.height);
    line.runs.push_back(std::move(run));
  }

  void AddText(const HTMLRun& run) {
    HTMLRun style = run;
    style.text.clear();
    const int em = Scaled(run.font.size) * 16 / 12;
    const auto measure = [&style](std::string_view text) { return style.TextExtent(text).width; };
    // Each pass returns, shortens the rest or begins a line, so the loop ends at the line limit
    // even when not one letter fits.
    for (std::string_view rest = run.text; !rest.empty() && !IsFull();) {
      const int room = page_.width - Last().width;
      size_t length = FitText(rest, room, BreakAt::kWords, em, measure);
      // A word is broken inside only when it has the line to itself.
      if (length == 0 && Last().runs.empty()) {
        length = FitText(rest, room, BreakAt::kCharacters, em, measure);
      }
      if (length == rest.size()) return PlaceText(style, rest);
      if (length > 0) {
        // The blanks at the break are not placed, but the rest loses them too: of "ab cd" cut
        // after 3 characters, "ab" is placed and "cd" goes on.
        PlaceText(style, WithoutBlanksBehind(rest.substr(0, length)));
        rest.remove_prefix(length);
        ContinueOnNextLine(style);
      } else {
        // Nothing fits behind the runs already there. A word that began in them moves along, and
        // the rest is tried again behind it on the new line.
        const std::vector<HTMLRun> held = TakeTextHeldBy(rest);
        ContinueOnNextLine(style);
        for (const HTMLRun& word : held) PlaceText(word, word.text);
      }
    }
  }

  void PlaceText(const HTMLRun& style, std::string_view text) {
    HTMLRun run = style;
    run.text = text;
    run.size = run.TextExtent(text);
    Place(std::move(run));
  }

  // What belongs to the same word as the text that comes next, even when it looks different.
  std::vector<HTMLRun> TakeTextHeldBy(std::string_view next) {
    std::vector<HTMLRun>& runs = Last().runs;
    size_t first = runs.size();
    while (first > 0 && runs[first - 1].type == Type::kText &&
           !MayBreakBetween(runs[first - 1].text, next)) {
      HTMLRun& run = runs[--first];
      next = run.text;
      if (const size_t start = LastBreak(run.text)) {
        // The word began within this run: "one two" before "three" keeps "one " and gives "two"
        // away. The increment makes first the index of the part split off.
        HTMLRun last_word = run;
        last_word.text.erase(0, start);
        run.text.resize(start);
        runs.insert(runs.begin() + ++first, std::move(last_word));
        break;
      }
    }
    // Moving a whole line would win no room, so then the word is parted where the runs meet.
    if (first == 0 || first == runs.size()) return {};
    std::vector<HTMLRun> held(runs.begin() + first, runs.end());
    runs.resize(first);
    // The run that was cut still has its old size, and the line its old width.
    Last().Measure();
    return held;
  }

  void AddBox(HTMLRun run) {
    run.size = SizeOf(run);
    if (!Last().runs.empty() && Last().width + run.size.width > page_.width) {
      ContinueOnNextLine(run);
    }
    Place(std::move(run));
  }

  Size SizeOf(HTMLRun& run) {
    const Size letter = LetterSize();
    const int edge = Scaled(8);
    switch (run.type) {
      case Type::kImage: {
        const Size size = SizeOfImage(run);
        return page_.has_small_pictures ? Shrink(size, {page_.width, 3 * letter.height}) : size;
      }
      case Type::kSubmit: {
        const Size text = run.TextExtent(run.text);
        return {text.width, text.height + edge};
      }
      case Type::kTextField:
        return {letter.width * run.letters.width, letter.height + edge};
      case Type::kTextArea:
        return {letter.width * run.letters.width, letter.height * run.letters.height};
      case Type::kCheckBox:
        return {Scaled(24), Scaled(20)};
      case Type::kText:
      case Type::kHidden:
        return {};
    }
    return {};
  }

  // Keeps the proportions and never enlarges. Height goes first: 400 x 200 in a room of 100 x 60
  // becomes 120 x 60, then 100 x 50. The products are taken in 64 bits, as they may exceed an int.
  static Size Shrink(Size size, Size room) {
    if (size.height > room.height) {
      size = {static_cast<int>(int64_t{size.width} * room.height / size.height), room.height};
    }
    if (size.width <= room.width) return size;
    return {room.width, static_cast<int>(int64_t{size.height} * room.width / size.width)};
  }

  Size SizeOfImage(HTMLRun& run) {
    Rect part = run.part;
    Bitmap* const bitmap = BitmapCache::Get().Find(run.text);
    // A bitmap may learn the size at which it is drawn only from its texture.
    if (!bitmap || !bitmap->GetTexture()) {
      // A picture without a name does not count as missed.
      misses_pictures_ |= !run.text.empty();
      return {Scaled(part.width()), Scaled(part.height())};
    }
    const Size all = bitmap->pixel_size();
    // Counts from the given edge: left 10 and width 0 mean everything from 10 on.
    if (part.width() == 0) part.right = all.width;
    if (part.height() == 0) part.bottom = all.height;
    part = part.Intersect({0, 0, all.width, all.height});
    if (part.IsEmpty()) return {};

    const auto fraction = [](int length, int whole) {
      return static_cast<float>(length) / static_cast<float>(whole);
    };
    run.image.bitmap = bitmap;
    run.image.stretch = true;
    // Left, top, width and height, not right and bottom: pixels 16 to 48 of 64 give 0.25 and 0.5.
    run.image.uv = {fraction(part.left, all.width), fraction(part.top, all.height),
                    fraction(part.width(), all.width), fraction(part.height(), all.height)};
    // The part's share of the size at which the bitmap is drawn: 50 of 100 pixels, drawn 200 wide,
    // give 100.
    return {bitmap->width() * part.width() / all.width,
            bitmap->height() * part.height() / all.height};
  }

  const HTMLPage page_;
  size_t max_lines_;
  float text_scale_ = 1;
  HTMLRun letter_;  // what the usual height and the width of fields are measured with
  std::vector<HTMLLine> lines_;
  bool misses_pictures_ = false;
};

}  // namespace

HTMLLines BreakIntoLines(const HTMLContent& content, const HTMLPage& page) {
  return LineFiller(content, page).Take();
}

}  // namespace quorli
