#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "app/core/list/list_item.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class KW_HTMLViewer;

// The state of a row's right button.
enum class ItemButton { kNone, kWorks, kDisabled };

// What most rows show, each in the control of that name. What is empty is left out.
class ItemInfo : public ListItem {
 public:
  ItemInfo();
  ~ItemInfo() override;

  std::string text;                       // ItemHTML, in markup: EscapeHtml what people have typed
  std::string left_text;                  // LeftLabel
  std::string right_text;                 // RightLabel
  ItemButton button = ItemButton::kNone;  // RightButton
  std::string button_text;                // its caption, unless the layout has one
  RefPtr<ImageData> record;               // what it is about; has the picture for ImagePanel

  bool LoadPicture() override;
  Bitmap* GetPicture() const override;
  const RefCountable* GetRecord() const override;

  // Lays out the text at the width of the viewer. Returns its height.
  virtual int Layout(KW_HTMLViewer& viewer);
  HTMLDocument& document() { return document_; }

 private:
  HTMLDocument document_;
};

// A number of new things, as a badge shows it: nothing for none, and at most "99+".
std::string FormatBadge(int count);

}  // namespace quorli
