#pragma once

#include <string>
#include <string_view>

#include "kit/base/documents/doc_node.h"

namespace quorli {

// JSON as a document tree. A member becomes a child; an array becomes one child of that name for
// each element; null members are dropped. The node's comment keeps the kind: empty for a text or an
// object, "value" for a number, true or false, "array" for an element, "arrayvalue" for a literal
// element.

// Adds the members of the JSON text to the target. Tolerant: it takes what the services send. The
// answer is false when there was no member, when the last one has no value, or when the text breaks
// off or stops making sense; what came before that is in the target. Of a text that is nested too
// deeply nothing is. With a position, reading starts there, and it is moved behind the closing
// brace.
bool ParseJson(std::string_view text, DocNode* target, size_t* position = nullptr);
// Adds a file's members, all or none of them. False when it can't be opened or is damaged.
bool LoadJsonFile(const std::string& path, DocNode* target);

// Compact JSON of the tree, following the kinds in the comments; empty when no reader would take it
// back because it is nested too deeply.
std::string WriteJson(const DocNode& node);
bool SaveJsonFile(const std::string& path, const DocNode& node, bool utf8_mark);
// Switched on, all JSON is written for people: a member or an element a line, indented.
void SetJsonPrettyPrint(bool on);

std::string JsonEscape(std::string_view text);
std::string JsonUnescape(std::string_view text);

}  // namespace quorli
