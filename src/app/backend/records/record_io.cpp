/*
 * Converts single values to and from the text of a node, one pair of overloads for each type that
 * a record's member may have. Reading replaces the former value entirely, and writing adds one
 * child under the key. Lists of numbers or words add no child when empty, whereas a list of
 * reactions does. The search for fields among a node's children is here too.
 */
#include "app/backend/records/record_io.h"

#include "app/backend/records/server_time.h"
#include "kit/base/string_list.h"
#include "kit/base/value_text.h"

namespace quorli::record_io {
namespace {

// An empty text is 0.
template <class Number>
void ReadNumber(std::string_view text, Number& value) {
  // Set first, so that the former value can't outlast a text in which no number is found.
  value = 0;
  ReadValue(text, value);
}

}  // namespace

const DocNode* Finder::Find(std::string_view key) {
  // Counts the children looked at, not their places, so a search goes round once at most and then
  // gives up. With five children and next_ at 3 it looks at 3, 4, 0, 1 and 2.
  for (size_t i = 0; i < children_.size(); ++i) {
    if (next_ == children_.size()) next_ = 0;
    // Steps past the child even when it is the one sought, so the next search starts behind it.
    // After a failed search next_ is back where it began, and a missing field costs the following
    // ones nothing.
    const DocNode& child = children_[next_++];
    if (child.name() == key) return &child;
  }
  return nullptr;
}

void ReadText(std::string_view text, std::string& value) { value = text; }
void ReadText(std::string_view text, int32_t& value) { ReadNumber(text, value); }
void ReadText(std::string_view text, bool& value) { ReadNumber(text, value); }
void ReadText(std::string_view text, float& value) { ReadNumber(text, value); }
void ReadText(std::string_view text, std::tm& value) { value = ReadServerTime(text); }

void ReadText(std::string_view text, std::vector<int32_t>& value) {
  // ReadValue returns what is left behind the number it took; the loop ends when nothing is.
  value.clear();
  while (!text.empty()) text = ReadValue(text, value.emplace_back());
}

void ReadText(std::string_view text, std::vector<LikeCount>& value) {
  value.clear();
  while (!text.empty()) {
    LikeCount& like = value.emplace_back();
    // The inner call takes the type and hands the rest to the outer one, which takes the count.
    text = ReadValue(ReadValue(text, like.type), like.count);
  }
}

void ReadText(std::string_view text, std::vector<std::string>& value) {
  value = SplitText(text, ',');
}

void ReadText(std::string_view text, std::set<std::string>& value) {
  const std::vector<std::string> words = SplitText(text, ',');
  // Repeated words fall together, and their order in the text is lost.
  value = {words.begin(), words.end()};
}

void WriteText(std::string_view key, const std::string& value, DocNode& node) {
  node.AddChild(key).set_value(value);
}
void WriteText(std::string_view key, int32_t value, DocNode& node) {
  node.AddChild(key).set_value(ValueText(value));
}
void WriteText(std::string_view key, bool value, DocNode& node) {
  node.AddChild(key).set_value(ValueText(value));
}
void WriteText(std::string_view key, float value, DocNode& node) {
  node.AddChild(key).set_value(ValueText(value));
}
void WriteText(std::string_view key, const std::tm& value, DocNode& node) {
  node.AddChild(key).set_value(WriteServerTime(value));
}

void WriteText(std::string_view key, const std::vector<int32_t>& value, DocNode& node) {
  // Without the child, a reader leaves the list it already has.
  if (value.empty()) return;
  std::string text;
  for (const int32_t number : value) AppendValue(text, number);
  node.AddChild(key).set_value(text);
}

// Written even when empty: the reader then finds an empty text and clears its list.
void WriteText(std::string_view key, const std::vector<LikeCount>& value, DocNode& node) {
  std::string text;
  for (const LikeCount& like : value) AppendValue(AppendValue(text, like.type), like.count);
  node.AddChild(key).set_value(text);
}

// The comma separates the words, so a word that contains one comes back as two.
void WriteText(std::string_view key, const std::vector<std::string>& value, DocNode& node) {
  if (!value.empty()) node.AddChild(key).set_value(JoinText(value, ','));
}

void WriteText(std::string_view key, const std::set<std::string>& value, DocNode& node) {
  // The copy is in the order of the set, and an empty set is left out like an empty list.
  WriteText(key, std::vector(value.begin(), value.end()), node);
}

}  // namespace quorli::record_io
