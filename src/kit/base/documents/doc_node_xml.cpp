#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/documents/doc_node.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

constexpr std::string_view kCommentStart = "!--";
constexpr std::string_view kCommentEnd = "-->";
constexpr std::string_view kDeclarationStart = "?xml";

// A small dialect: elements that hold either a text or other elements, comments and the
// declaration.
class XmlReader {
 public:
  explicit XmlReader(std::string_view text) : text_(text) {}

  bool ReadDocument(DocNode* root) {
    const std::optional<Tag> tag = ReadTag();
    return tag && !tag->closes && ReadElement(tag->name, 1, root);
  }

 private:
  struct Tag {
    std::string_view name;
    bool closes = false;
    size_t start = 0;  // where its '<' stands
  };

  // The next tag that matters. Comments on the way are collected, for the element that they belong
  // to is known only then: the one that opens, or else the one that closes.
  std::optional<Tag> ReadTag() {
    while (true) {
      const size_t start = text_.find('<', position_);
      if (start == std::string_view::npos) return std::nullopt;
      position_ = start + 1;
      if (text_.substr(position_).starts_with(kCommentStart)) {
        position_ += kCommentStart.size();
        const std::optional<std::string_view> comment = ReadUpTo(kCommentEnd);
        if (!comment) return std::nullopt;
        comment_ += *comment;
        continue;
      }
      const std::optional<std::string_view> tag = ReadUpTo(">");
      if (!tag || tag->empty()) return std::nullopt;
      if (tag->starts_with('/')) return Tag{tag->substr(1), true, start};
      const bool is_declaration =
          tag->starts_with(kDeclarationStart) && tag->size() > kDeclarationStart.size();
      if (!is_declaration && !tag->ends_with('/')) return Tag{*tag, false, start};
    }
  }

  std::optional<std::string_view> ReadUpTo(std::string_view end) {
    const size_t found = text_.find(end, position_);
    if (found == std::string_view::npos) return std::nullopt;
    const std::string_view passed = text_.substr(position_, found - position_);
    position_ = found + end.size();
    return passed;
  }

  // Reads what follows the opening tag, up to the closing one.
  bool ReadElement(std::string_view name, int depth, DocNode* node) {
    if (depth > kMaxDocumentDepth) return false;
    node->set_name(name);
    TakeComment(node);
    const size_t start = position_;
    while (const std::optional<Tag> tag = ReadTag()) {
      if (!tag->closes) {
        if (!ReadElement(tag->name, depth + 1, &node->AddChild({}))) return false;
        continue;
      }
      if (tag->name != name) return false;
      TakeComment(node);
      if (node->children().empty()) SetValue(text_.substr(start, tag->start - start), node);
      return true;
    }
    return false;
  }

  void TakeComment(DocNode* node) {
    if (comment_.empty()) return;
    node->set_comment(std::string(node->comment()) + comment_);
    comment_.clear();
  }

  static void SetValue(std::string_view text, DocNode* node) {
    text = UpToNul(text);
    if (text.find('&') == std::string_view::npos) {
      node->set_value(text);
    } else {
      node->set_value(UnescapeXml(text));
    }
  }

  std::string_view text_;
  size_t position_ = 0;
  std::string comment_;
};

bool IsReadableName(std::string_view name) {
  return !name.empty() &&
         name.find_first_of(std::string_view("<>\0", 3)) == std::string_view::npos &&
         !name.starts_with('/') && !name.ends_with('/') && !name.starts_with(kCommentStart) &&
         !name.starts_with(kDeclarationStart);
}

bool IsReadableComment(std::string_view comment) {
  return comment.find(kCommentEnd) == std::string_view::npos &&
         comment.find('\0') == std::string_view::npos;
}

void AppendEscaped(std::string_view text, std::string* out) {
  size_t start = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const std::string_view entity = text[i] == '&'   ? "&amp;"
                                    : text[i] == '<' ? "&lt;"
                                    : text[i] == '>' ? "&gt;"
                                                     : "";
    if (entity.empty()) continue;
    out->append(text, start, i - start).append(entity);
    start = i + 1;
  }
  out->append(text, start);
}

}  // namespace

bool DocNode::ReadXml(std::string_view text) {
  Clear();
  if (XmlReader(text).ReadDocument(this)) return true;
  Clear();
  return false;
}

std::string DocNode::WriteXml(int indent) const {
  std::string text;
  AppendXml(indent, 1, &text);
  return text;
}

bool DocNode::AppendXml(int indent, int depth, std::string* out) const {
  if (depth > kMaxDocumentDepth) return false;
  bool readable = IsReadableName(name()) && IsReadableComment(comment());
  const auto append = [out](std::initializer_list<std::string_view> texts) {
    for (const std::string_view text : texts) out->append(text);
  };

  if (!comment().empty()) {
    out->append(indent, ' ');
    append({"<!--", comment(), "-->\r\n"});
  }
  out->append(indent, ' ');
  append({"<", name(), ">"});
  if (children_.empty()) {
    AppendEscaped(UpToNul(value()), out);
  } else {
    append({"\r\n"});
    for (const DocNode& child : children_) {
      readable = child.AppendXml(indent + 2, depth + 1, out) && readable;
    }
    out->append(indent, ' ');
  }
  append({"</", name(), ">\r\n"});
  return readable;
}

std::string UnescapeXml(std::string_view text) {
  std::string plain;
  size_t start = 0;
  while (true) {
    const size_t ampersand = text.find('&', start);
    plain.append(text, start, ampersand - start);
    if (ampersand == std::string_view::npos) return plain;
    const std::string_view rest = text.substr(ampersand);
    start = ampersand;
    if (rest.starts_with("&lt;")) {
      plain += '<';
      start += 4;
    } else if (rest.starts_with("&gt;")) {
      plain += '>';
      start += 4;
    } else {
      plain += '&';
      start += rest.starts_with("&amp;") ? 5 : 1;
    }
  }
}

}  // namespace quorli
