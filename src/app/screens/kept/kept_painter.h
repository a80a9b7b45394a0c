#pragma once

#include <string>
#include <vector>

#include "app/screens/kept/kept_cell.h"

namespace quorli {

class CustomUI;
class KW_BitPanel;
class KW_Button;
class KW_Control;
class KW_Label;

// What lies under the pointer on a cell.
struct KeptHit {
  const KeptEntry* tile = nullptr;  // a picture, a film, a sound or a file
  std::string link = {};
};

// Measures and draws the cells of KeepListUI with the layout's hidden controls. A card has a
// header, then its text, then one large picture or a grid of small ones. Places are window
// rectangles.
class KeptPainter {
 public:
  explicit KeptPainter(CustomUI& screen);

  int MeasureCard(KeptCell& cell) const;
  void DrawCard(KeptCell& cell, const Rect& place) const;
  KeptHit HitCard(KeptCell& cell, const Rect& place, Point point) const;

  void DrawSquare(const KeptCell& cell, const Rect& place, bool is_dimmed) const;

 private:
  struct Shape {
    Rect card;
    Rect text;
    std::vector<std::pair<const KeptEntry*, Rect>> tiles;
  };

  Shape LayOut(KeptCell& cell, const Rect& place) const;
  Size MeasureOnlyTile(const KeptEntry& entry, int width) const;
  void DrawTile(const KeptEntry& entry, Bitmap* frame, const Rect& place, bool is_dimmed) const;
  void DrawMark(const KeptEntry& entry, const Rect& place) const;
  void DrawVoice(const KeptEntry& entry, const Rect& place) const;
  Color Faded(const Color& color) const;

  KW_Control& item_;
  KW_Control& card_;  // as high as a picture may be
  KW_HTMLViewer& text_;
  KW_Control& video_mark_;
  KW_Control& lock_mark_;
  KW_Control& file_mark_;
  KW_Label& file_name_;
  KW_Control& play_;
  KW_Control& pause_;
  KW_Control& wave_;
  KW_Control& still_wave_;
  KW_BitPanel& progress_disc_;
  KW_Button& unlock_;
};

bool IsPlaying(const KeptEntry& entry);

}  // namespace quorli
