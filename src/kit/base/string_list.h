#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

class File;

// Whole text files. A UTF-8 or UTF-16 byte-order mark is recognised and removed; the text ends at
// its first NUL. False when the bytes after a mark can't be decoded, or when only NULs are there.
bool ReadTextFile(File& file, std::string* text);
// The text as a file that begins with a UTF-8 mark.
std::string WithUtf8Mark(std::string_view text);

// Lines of text, as files and multi-line controls hold them. A line may keep its line feed.
class StringList {
 public:
  using value_type = std::string;
  using const_iterator = std::vector<std::string>::const_iterator;

  StringList() = default;
  explicit StringList(std::vector<std::string> lines) : lines_(std::move(lines)) {}

  size_t size() const { return lines_.size(); }
  bool empty() const { return lines_.empty(); }
  std::string& operator[](size_t index) { return lines_[index]; }
  const std::string& operator[](size_t index) const { return lines_[index]; }
  const_iterator begin() const { return lines_.begin(); }
  const_iterator end() const { return lines_.end(); }
  void Add(std::string line) { lines_.push_back(std::move(line)); }
  size_t Insert(size_t position, std::string line);
  void Remove(size_t position) { lines_.erase(lines_.begin() + position); }
  void Clear() { lines_.clear(); }
  friend bool operator==(const StringList&, const StringList&) = default;

  enum class LineEnds { kKeep, kDrop };
  // Cuts the text after each line feed; carriage returns are removed.
  void SetText(std::string_view text, LineEnds line_ends);
  // The lines one after the other, with a line feed between them when asked for.
  std::string GetText(bool separate = false) const;

  bool LoadFromFile(const std::string& path, LineEnds line_ends);
  bool SaveToFile(const std::string& path, bool utf8_mark) const;

  // The lines as an ini file: "[section]" headers and "name=value" lines.
  std::vector<std::string> GetSectionNames() const;
  StringList GetSection(std::string_view name) const;
  std::vector<std::string> GetNames() const;
  std::vector<std::string> GetValues(std::string_view name) const;
  std::string GetValue(std::string_view name) const;
  void SetValue(std::string_view name, std::string_view value);

  // Pixel width of a text in the font that the caller draws with.
  using MeasureText = std::function<int(std::string_view text)>;

  // Breaks every line that is too wide, where line_breaks.h allows it; a word that is wider than a
  // whole line is cut between characters.
  void WrapLines(int width, const MeasureText& measure);
  // Wraps one line, and answers how many of the following lines that has already dealt with.
  size_t WrapLine(size_t index, int width, const MeasureText& measure);

 private:
  std::vector<std::string> lines_;
};

// Items in one text, separated by a character. Empty pieces are dropped.
std::vector<std::string> SplitText(std::string_view text, char separator);
std::string JoinText(const std::vector<std::string>& items, char separator);

// The strings of binary control projects: a count, then each text with a NUL behind it. Reading
// takes them off the bytes, and answers whether all was there; it keeps what came before the end.
void AppendCString(std::string_view text, std::string* out);
void AppendStringList(const std::vector<std::string>& list, std::string* out);
bool ReadCString(std::string_view* bytes, std::string* text);
bool ReadStringList(std::string_view* bytes, std::vector<std::string>* list);

}  // namespace quorli
