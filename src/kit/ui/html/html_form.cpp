/*
 * Lays working controls over the form fields of a document and gathers their values when a button
 * is clicked. FindFields copies the field runs out of the lines, and the constructor makes a field
 * for each, with a function that reads its current value. After a new layout, Follow takes over
 * the new runs and PlaceOn moves the controls to them. A click on a submit button ends in Send,
 * which hands a single string to the submit callback.
 */
#include "kit/ui/html/html_form.h"

#include <algorithm>
#include <utility>

#include "kit/ui/control_properties.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/rich_edit.h"

namespace quorli {
namespace {

// Splits at the first equals sign: "a=b=c" gives "a" and "b=c". Text without one is all name, with
// an empty value.
std::pair<std::string, std::string> SplitNameAndValue(const std::string& text) {
  const size_t equals = std::min(text.find('='), text.size());
  return {text.substr(0, equals), text.substr(std::min(equals + 1, text.size()))};
}

// Position and size are left out, since they may change with each layout while the field stays the
// same.
bool IsSameField(const HTMLRun& a, const HTMLRun& b) {
  return a.type == b.type && a.text == b.text && a.link == b.link;
}

}  // namespace

HTMLForm::HTMLForm(std::vector<HTMLRun> runs, const KW_Font& font, Submit submit)
    : submit_(std::move(submit)) {
  for (const HTMLRun& run : runs) fields_.push_back(MakeField(run, font));
}

std::vector<HTMLRun> HTMLForm::FindFields(const HTMLDocument& document) {
  std::vector<HTMLRun> fields;
  for (const HTMLLine& line : document.lines()) {
    for (const HTMLRun& run : line.runs) {
      const bool is_field = run.type != HTMLRun::Type::kText && run.type != HTMLRun::Type::kImage &&
                            !run.is_page_feed;
      if (is_field) fields.push_back(run);
    }
  }
  return fields;
}

template <typename Control>
Control& HTMLForm::AddControl(Field* field) {
  auto control = std::make_unique<Control>();
  control->SetColor({0.93f, 0.95f, 0.96f, 1});
  // The form's children own the control; the field only points to it. The value readers refer to
  // it too, so it must stay a child as long as its field exists.
  field->control = &AddChild(std::move(control));
  return static_cast<Control&>(*field->control);
}

HTMLForm::Field HTMLForm::MakeField(const HTMLRun& run, const KW_Font& font) {
  const std::string value = SplitNameAndValue(run.text).second;
  // A type without a case below gets no control, and sends the value from its markup.
  Field field{run, nullptr, [value] { return value; }};
  switch (run.type) {
    case HTMLRun::Type::kSubmit: {
      auto& button = AddControl<KW_BitButton>(&field);
      KW_Font caption_font = font;
      caption_font.align = HorizontalAlign::kCenter;
      button.SetCaption(value);
      button.SetFont(caption_font);
      // Keeps its own copy of the action, as the run belongs to the caller. It also holds this
      // form's address, so the form must not move.
      button.on_click = [this, action = run.link] { Send(action); };
      break;
    }
    case HTMLRun::Type::kTextField: {
      auto& edit = AddControl<KW_Edit>(&field);
      SetProperty(edit, "AutoSize", "0");
      edit.SetText(value);
      edit.SetFont(font);
      field.get_value = [&edit] { return edit.text(); };
      break;
    }
    case HTMLRun::Type::kTextArea: {
      auto& edit = AddControl<KW_RichEdit>(&field);
      edit.SetText(value);
      edit.SetFont(font);
      field.get_value = [&edit] {
        std::string text = edit.text();
        // Line feeds are removed, not replaced: "a", a line feed and "b" are sent as "ab".
        std::erase(text, '\n');
        return text;
      };
      break;
    }
    case HTMLRun::Type::kCheckBox: {
      auto& box = AddControl<KW_CheckBox>(&field);
      // An unticked box is sent too, as "off"; the value in its markup isn't used.
      field.get_value = [&box] { return box.checked() ? "on" : "off"; };
      break;
    }
    default:
      break;
  }
  return field;
}

bool HTMLForm::Follow(std::vector<HTMLRun> runs) {
  // The same fields must come in the same order. Otherwise nothing is changed. When they match,
  // the controls stay, and with them what the user has entered.
  if (!std::ranges::equal(runs, fields_, IsSameField, {}, &Field::run)) return false;
  for (size_t i = 0; i < runs.size(); ++i) fields_[i].run = std::move(runs[i]);
  return true;
}

void HTMLForm::PlaceOn(const KW_Control& viewer, Point origin) {
  constexpr int kGap = 2;
  SetBounds(viewer.bounds());
  // Runs are placed from the document's corner. With the viewer at (10, 20) and an origin of (0,
  // -50), a run at (5, 60) lands at (15, 30), before the gap is taken off.
  const Point corner = Point{left(), top()} + origin;
  for (const Field& field : fields_) {
    if (!field.control) continue;
    field.control->SetBounds(field.run.bounds().MovedBy(corner.x, corner.y).Inset(kGap));
  }
}

// --- A part of the viewer ---

KW_Control* HTMLForm::HitTest(int x, int y) {
  // A scrolled field may lie outside the viewer, where it must not be hit. The form itself is
  // never the result, so the space between fields doesn't count as part of it.
  if (!bounds().Contains({x, y})) return nullptr;
  KW_Control* const hit = KW_Control::HitTest(x, y);
  return hit == this ? nullptr : hit;
}

void HTMLForm::Draw() {
  for (const auto& field : children()) {
    const Rect seen = field->bounds().Intersect(bounds());
    if (seen.IsEmpty()) continue;
    // The clip is in the field's own coordinates. If a field spans 40 to 140 and the form ends at
    // 100, 0 to 60 is drawn.
    field->canvas().SetClipRect(seen.MovedBy(-field->left(), -field->top()));
    field->Draw();
  }
}

void HTMLForm::Send(const std::string& action) const {
  std::string values;
  for (const Field& field : fields_) {
    // Only fields with the button's action are sent, which keeps forms with different actions
    // apart. Buttons send no value of their own.
    if (field.run.type == HTMLRun::Type::kSubmit || field.run.link != action) continue;
    if (!values.empty()) values += '&';
    values += SplitNameAndValue(field.run.text).first + "=" + field.get_value();
  }
  // Two fields give "action?a=1&b=off"; without any, the question mark still stands at the end.
  submit_(action + "?" + values);
}

}  // namespace quorli
