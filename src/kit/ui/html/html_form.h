#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kit/ui/control.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

// The form fields of a document, as controls that lie on its viewer.
class HTMLForm : public KW_Control {
 public:
  // Is given the form's action, "?" and the values of all fields, as an address ends with them.
  using Submit = std::function<void(const std::string& address)>;

  HTMLForm(std::vector<HTMLRun> runs, const KW_Font& font, Submit submit);

  static std::vector<HTMLRun> FindFields(const HTMLDocument& document);
  // Moves the fields to where they are now. False when they are others.
  bool Follow(std::vector<HTMLRun> runs);
  // On the viewer, with the document's corner there.
  void PlaceOn(const KW_Control& viewer, Point origin);

  KW_Control* HitTest(int x, int y) override;
  void Draw() override;

 private:
  struct Field {
    HTMLRun run;
    KW_Control* control = nullptr;  // none for a hidden field
    std::function<std::string()> get_value;
  };

  Field MakeField(const HTMLRun& run, const KW_Font& font);
  template <typename Control>
  Control& AddControl(Field* field);
  void Send(const std::string& action) const;

  std::vector<Field> fields_;
  Submit submit_;
};

}  // namespace quorli
