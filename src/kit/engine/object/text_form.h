#pragma once

#include <optional>
#include <string_view>

#include "kit/base/documents/doc_node.h"
#include "kit/engine/math/vector_text.h"

namespace quorli {

// An element of a scene file that is being read or written. One list of fields serves both ways:
//
//   form.Field("Opacity", opacity);
//   if (float scale = GetScale(); form.Field("Scale", scale)) SetScale(scale);
class TextForm {
 public:
  static TextForm Reading(const DocNode& node) { return TextForm(&node, nullptr); }
  static TextForm Saving(DocNode& node) { return TextForm(&node, &node); }

  bool saving() const { return output_ != nullptr; }
  const DocNode& node() const { return *node_; }
  // Only while saving.
  DocNode& output() const { return *output_; }

  // Writes the value, or reads it when the element is there. Returns whether it was read.
  template <typename T>
  bool Field(std::string_view name, T& value) const {
    if (!saving()) return node_->ReadField(name, value);
    output_->WriteField(name, value);
    return false;
  }

  // For fields that are read but never written.
  template <typename T>
  bool Read(std::string_view name, T& value) const {
    return !saving() && node_->ReadField(name, value);
  }

  // The form of a child element. Saving adds the element if it is `wanted`; reading finds it.
  std::optional<TextForm> Child(std::string_view name, bool wanted = true) const {
    if (saving()) return wanted ? std::optional(Saving(output_->GetChild(name))) : std::nullopt;
    const DocNode* child = node_->Find(name);
    return child ? std::optional(Reading(*child)) : std::nullopt;
  }

  // Only while saving: one more child element, for lists.
  TextForm Append(std::string_view name) const { return Saving(output_->AddChild(name)); }

  // Only while reading: calls `read(const DocNode&)` for every child element of that name.
  template <typename Function>
  void ForEach(std::string_view name, Function read) const {
    for (const DocNode& child : node_->children()) {
      if (child.name() == name) read(child);
    }
  }

 private:
  TextForm(const DocNode* node, DocNode* output) : node_(node), output_(output) {}

  const DocNode* node_;
  DocNode* output_;
};

// Takes the next blank-separated word off the front of the text.
std::string_view TakeWord(std::string_view& text);

// Removes the properties of `node` that are the same in `defaults`, except "Position" and
// "Scale". Returns the number of children left.
int PruneMatchingProperties(DocNode& node, const DocNode& defaults);

}  // namespace quorli
