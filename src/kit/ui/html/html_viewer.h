#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/ui/controls/docked_scrollbars.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class HTMLForm;

// Shows a rich text and reports its links, which Tab chooses and Enter presses. It scrolls what is
// larger than itself.
//
// A list has one hidden viewer that lays out and draws the texts of all its rows. Each row keeps
// its own document, and lends it:
//
//   KW_HTMLViewer::Loan loan(viewer, row.document);
//   viewer.SetText(row.text);
//   row.height = viewer.content_height();
class KW_HTMLViewer : public KW_BitPanel {
 public:
  KW_HTMLViewer();

  // Lays the text out at once, unless it is shown already. Of a long text no more than one line
  // above the limit is laid out; 0 is no limit.
  void SetText(std::string_view markup, int max_lines = 0);
  const std::string& text() const { return text_; }
  // Lays it out again after the size or the style has changed.
  void Refresh();

  HTMLDocument& document() const { return *document_; }
  // With the margins around it.
  int content_width() const { return document_->width() + 2 * margin_; }
  int content_height() const { return document_->height() + 2 * margin_; }
  int GetLineCount() const { return static_cast<int>(document_->lines().size()); }
  // Of the first lines, without the spacing between them.
  int LinesHeight(int count) const;
  // The line at such a height, or the last one.
  int LineAt(int y) const;

  // For the length of a scope the viewer shows a document that belongs to somebody else, and may be
  // moved and resized to draw it. Then it gets back its own document, place and size.
  class [[nodiscard]] Loan {
   public:
    Loan(KW_HTMLViewer& viewer, HTMLDocument& document);
    ~Loan();
    Loan(const Loan&) = delete;
    Loan& operator=(const Loan&) = delete;

   private:
    KW_HTMLViewer& viewer_;
    HTMLDocument* const document_;
    const Rect bounds_;
  };

  // The run at a point of the control, or none. Its edge doesn't belong to it.
  const HTMLRun* ElementAt(int x, int y, bool links_only) const;

  // Where the link is that the keys have chosen, in the window. None while it is out of sight.
  std::optional<Rect> GetChosenLink() const;

  const KW_Font& font() const { return font_; }
  void SetFont(const KW_Font& font) { font_ = font; }
  KW_Scrollbar& scrollbar() { return bars_.vertical(); }
  int margin() const { return margin_; }
  int line_spacing() const { return line_spacing_; }

  // A link was pressed. Nothing is opened here.
  std::function<void(const std::string& address)> on_link;
  // The pointer came to a link, or has left them all: then the address is empty.
  std::function<void(const std::string& address)> on_link_hover;

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;
  void Rescale(float scale) override;
  void Realign() override;
  void Update() override;
  void Draw() override;
  bool OnMouseDown(MouseButton button, int x, int y) override;
  bool OnMouseMove(int x, int y) override;
  bool OnMouseWheel(int steps) override;
  bool OnKeyDown(KeyCode key) override;
  void OnMouseLeave() override;
  void SetFocus() override;

 protected:
  void DrawBackground() override;

 private:
  void LayOut(int max_lines);
  void AdoptBody();
  void UpdateForm();
  int StartOfNextLine(int y) const;
  // Where the document begins, from the control's top left corner.
  Point DocumentOrigin() const;
  void DrawDocument();
  void DrawRun(const HTMLRun& run, Point place);
  void SetHovered(const HTMLRun* run);
  // One run of each link.
  std::vector<const HTMLRun*> FindLinks() const;
  // The one after the chosen one, or before it. False at the end.
  bool ChooseNextLink(bool back);
  void PressChosenLink();

  std::string text_;
  HTMLDocument own_document_;
  HTMLDocument* document_ = &own_document_;
  int laid_out_width_ = 0;
  DockedScrollbars bars_{*this};
  HTMLForm* form_ = nullptr;  // a child
  bool form_is_old_ = false;

  KW_Font font_;
  Color link_color_{0, 0, 1, 1};
  Color active_link_color_{0.5f, 0, 0.5f, 1};
  Color hot_spot_color_{1, 1, 0.5f, 0.5f};
  bool underlines_links_ = true;
  bool scrolls_by_line_ = true;
  int margin_ = 4;
  int line_spacing_ = 0;
  const HTMLRun* hovered_run_ = nullptr;  // of the own document
  const HTMLRun* chosen_run_ = nullptr;   // likewise, with the keys
  std::string hovered_link_;
};

}  // namespace quorli
