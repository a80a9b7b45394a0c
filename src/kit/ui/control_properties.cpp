/*
 * Reads and writes a control's settings through its own VisitProperties, with a visitor for each
 * task: one collects the values, one fills fields from stored properties, and one sets a single
 * field from text. Writing ends with OnPropertiesLoaded, called once after the visit so that it
 * finds the fields complete. The two visitors that write only refer to the caller's data and must
 * not outlive the call.
 */
#include "kit/ui/control_properties.h"

#include "kit/base/documents/doc_node.h"

namespace quorli {
namespace {

class Collector : public PropertyVisitor {
 public:
  std::vector<KW_Property> properties;

 private:
  void VisitField(std::string_view name, const PropertyField& field) override {
    properties.emplace_back(FullName(name), field.GetValue());
  }
};

std::string_view NameOf(const KW_Property& property) { return property.name; }
std::string_view NameOf(const DocNode& property) { return property.name(); }
void Set(const PropertyField& field, const KW_Property& stored) { field.SetValue(stored); }
void Set(const PropertyField& field, const DocNode& stored) { field.ReadXml(stored); }

template <typename Stored>
class Loader : public PropertyVisitor {
 public:
  explicit Loader(const std::vector<Stored>& properties) : properties_(properties) {}

 private:
  // Files mostly keep the order of the visit, so the search goes on where the last one ended.
  void VisitField(std::string_view name, const PropertyField& field) override {
    // Tries each entry once at most and wraps at the end. With Left, Width, Top stored, the visit
    // to Left stops at entry 0, Top tries 1 and 2, and Width wraps to try 0 and 1. A name that
    // isn't stored leaves its field alone and the search where it was.
    for (size_t i = 0; i < properties_.size(); ++i, ++next_) {
      if (next_ >= properties_.size()) next_ = 0;
      if (!IsFullName(NameOf(properties_[next_]), name)) continue;
      Set(field, properties_[next_++]);
      return;
    }
  }

  const std::vector<Stored>& properties_;
  size_t next_ = 0;
};

class TextSetter : public PropertyVisitor {
 public:
  TextSetter(std::string_view name, std::string_view text) : name_(name), text_(text) {}
  bool found() const { return found_; }

 private:
  void VisitField(std::string_view name, const PropertyField& field) override {
    if (found_ || !IsFullName(name_, name)) return;
    field.FromText(text_);
    found_ = true;
  }

  std::string_view name_;
  std::string_view text_;
  bool found_ = false;
};

template <typename Stored>
void Load(KW_Control& control, const std::vector<Stored>& properties) {
  Loader loader(properties);
  control.VisitProperties(loader);
  control.OnPropertiesLoaded();
}

}  // namespace

std::vector<KW_Property> GetProperties(KW_Control& control) {
  Collector collector;
  control.VisitProperties(collector);
  // A member of a local isn't moved out by a plain return, so this saves a copy.
  return std::move(collector.properties);
}

void SetProperties(KW_Control& control, const std::vector<KW_Property>& properties) {
  Load(control, properties);
}

void SetProperties(KW_Control& control, const DocNode& properties) {
  Load(control, properties.children());
}

bool SetProperty(KW_Control& control, std::string_view name, std::string_view text) {
  TextSetter setter(name, text);
  control.VisitProperties(setter);
  if (setter.found()) control.OnPropertiesLoaded();
  return setter.found();
}

}  // namespace quorli
