/*
 * Turns places drawn for a design size into places in the window. FitLayout does it once for a
 * fresh layout: Fitting scales the bounds, shifts them by their anchors and takes the children
 * along. Later window sizes go through RefitLayout, which moves edges by the difference and scales
 * nothing. LayoutFit chooses between the two by remembering the last window. SetDesignScale is
 * separate and sets what all screens share, such as text scale and picture sizes, which is why
 * FitLayout corrects fonts only for a design unlike the common one.
 */
#include "kit/ui/layout/layout_fit.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kit/base/files/file_system.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/control_properties.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {
namespace {

// In design pixels; SetDesignScale turns it into window pixels.
constexpr float kTapSlop = 10;
constexpr int kThickestLine = 2;  // design pixels

int Round(float value) { return static_cast<int>(std::lround(value)); }

// Moves the two edges of a control on one axis. The design's part of the window ends `before` and
// `after` pixels away from the window's own edges.
void FollowAnchor(AnchorEdge anchor, int before, int after, int* first, int* second) {
  // With 100 pixels free on both sides, a near anchor moves both edges by -100 and a far one by
  // 100. An anchor to both moves the first by -100 and the second by 100, so the control grows by
  // 200.
  if (anchor == AnchorEdge::kNone) return;
  *first += anchor == AnchorEdge::kFar ? after : -before;
  *second += anchor == AnchorEdge::kNear ? -before : after;
}

// A picture with Chinese words in it may have an English twin in its folder.
void LoadEnglishPicture(Bitmap& bitmap) {
  const FileMappingPreset* const mapping = FileMappingPresets().FindByKey(bitmap.file_name());
  const std::string* const english = mapping ? mapping->GetEnglishFileName() : nullptr;
  if (!english) return;
  // Kept before the twin is tried, so that the original can be loaded again if that fails.
  const std::string original = bitmap.path();
  if (!bitmap.LoadFromFile(SplitPath(original).directory + "/" + *english)) {
    bitmap.LoadFromFile(original);
  }
}

class Fitting {
 public:
  Fitting(Size window, Size design)
      : window_(window),
        scale_(GetDesignScale(window, design)),
        viewport_(GetDesignViewport(window, design)) {}

  // Only the outermost control follows its anchors; its children get the shift of its top left
  // corner and don't stretch. In a window of 750 by 1624 the design of 750 by 1334 begins at 145,
  // and a bottom-anchored control at 1234 to 1334 goes to 1379 to 1479, then to 1524 to 1624.
  void Fit(KW_Control& control) const {
    const Rect scaled = Scale(control.bounds());
    Rect fitted = scaled;
    FollowAnchor(control.vertical_anchor(), viewport_.top, window_.height - viewport_.bottom,
                 &fitted.top, &fitted.bottom);
    FollowAnchor(control.horizontal_anchor(), viewport_.left, window_.width - viewport_.right,
                 &fitted.left, &fitted.right);
    Place(control, fitted, fitted.left - scaled.left, fitted.top - scaled.top);
  }

 private:
  // Edges are rounded and not sizes, so that neighbours stay flush.
  Rect Scale(const Rect& bounds) const {
    // At scale 0.5, neighbours at 0 to 5 and 5 to 10 become 0 to 3 and 3 to 5. Rounded sizes would
    // give 3 and 3 and overlap.
    const auto [left, right] = ScaleEdges(bounds.left, bounds.right);
    const auto [top, bottom] = ScaleEdges(bounds.top, bounds.bottom);
    return Rect{left, top, right, bottom}.MovedBy(viewport_.left, viewport_.top);
  }

  // A line would come out thicker or thinner with its place, or not at all: there the size is
  // rounded.
  std::pair<int, int> ScaleEdges(int first, int second) const {
    const int length = second - first;
    if (length < 1 || length > kThickestLine)
      return {Round(first * scale_), Round(second * scale_)};
    // At scale 0.4, a line from 10 to 11 would have both edges at 4 and vanish. Here it is 1
    // thick, centred on the scaled middle 4.2, and runs from 4 to 5.
    const int thickness = std::max(1, Round(length * scale_));
    const int start = Round(((first + second) * scale_ - thickness) / 2);
    return {start, start + thickness};
  }

  // The parts of a control go where it goes.
  void Place(KW_Control& control, const Rect& bounds, int dx, int dy) const {
    // The children's design bounds are read before SetBounds, so that nothing it does to them is
    // scaled as well. Their number and order must stay the same until the loop ends.
    std::vector<Rect> parts;
    for (const auto& child : control.children()) parts.push_back(Scale(child->bounds()));
    control.SetBounds(bounds);
    for (size_t i = 0; i < parts.size(); ++i) {
      Place(*control.children()[i], parts[i].MovedBy(dx, dy), dx, dy);
    }
    // Comes after the bounds, so that a control which lays out its content here has its final
    // size.
    control.Rescale(scale_);
  }

  const Size window_;
  const float scale_;
  const Rect viewport_;
};

// The middle is cut to whole pixels, so that many small steps lead to the same place as a large
// one.
void Follow(AnchorEdge anchor, int from, int to, int* first, int* second) {
  const int change = to - from;
  // From 101 to 103 the middle moves by 51 - 50 = 1. By way of 102 it moves by 1 and then 0, the
  // same in all; halving each change would give 0 and 0.
  const int middle = to / 2 - from / 2;
  if (anchor == AnchorEdge::kNone) {
    *first += middle;
    *second += middle;
  } else {
    if (anchor == AnchorEdge::kFar) *first += change;
    if (anchor != AnchorEdge::kNear) *second += change;
  }
}

class FontScaler : public PropertyVisitor {
 public:
  explicit FontScaler(float factor) : factor_(factor) {}

 private:
  void VisitField(std::string_view name, const PropertyField& field) override {
    // A copy of the field's value, so a changed font has to be written back.
    KW_Property property("", field.GetValue());
    KW_Font* font = std::get_if<KW_Font>(&property.value);
    if (!font) return;
    font->size = Round(static_cast<float>(font->size) * factor_);
    field.SetValue(property);
  }

  const float factor_;
};

}  // namespace

float GetDesignScale(Size window, Size design) {
  // The smaller ratio wins, so the design fits on both axes: 1000 by 1334 gives 1 and not 1.33.
  // The design's sides must not be zero.
  return std::min(static_cast<float>(window.width) / static_cast<float>(design.width),
                  static_cast<float>(window.height) / static_cast<float>(design.height));
}

Rect GetDesignViewport(Size window, Size design) {
  const float scale = GetDesignScale(window, design);
  const int width = Round(static_cast<float>(design.width) * scale);
  const int height = Round(static_cast<float>(design.height) * scale);
  return Rect::At((window.width - width) / 2, (window.height - height) / 2, width, height);
}

void SetDesignScale(float scale) {
  GetRenderDevice()->SetTextScale(scale);
  GetRenderDevice()->SetLineWidth(std::max(1.0f, 2 * scale));
  SetTapSlop(Round(kTapSlop * scale));
  // Replaces the hook set before. The English twin is loaded first, so that the display size is
  // taken from the picture that stays.
  BitmapCache::Get().on_header_read = [scale](Bitmap& bitmap) {
    LoadEnglishPicture(bitmap);
    const auto scaled = [scale](int length) { return Round(static_cast<float>(length) * scale); };
    bitmap.SetDisplaySize({scaled(bitmap.width()), scaled(bitmap.height())});
  };
}

// Reads the bounds as design pixels, so a second call on the same layout would scale it twice.
void FitLayout(KW_Project& project, Size window, Size design) {
  const Fitting fitting(window, design);
  for (const auto& object : project.objects()) fitting.Fit(object->control());
  // Texts are drawn at the scale of a screen that has the common design.
  const float factor = GetDesignScale(window, design) / GetDesignScale(window);
  // A design twice the common size gives 0.5 and halves the fonts. With the common design the
  // factor is 1, and the visit to all properties is spared.
  if (std::abs(factor - 1) > 0.001f) ScaleFonts(project, factor);
}

void RefitLayout(KW_Project& project, Size from, Size to) {
  for (const auto& object : project.objects()) {
    KW_Control& control = object->control();
    Rect bounds = control.bounds();
    Follow(control.horizontal_anchor(), from.width, to.width, &bounds.left, &bounds.right);
    Follow(control.vertical_anchor(), from.height, to.height, &bounds.top, &bounds.bottom);
    control.SetBounds(bounds);
  }
}

// One instance belongs to one loaded layout, since nothing resets `window_`. The same size again
// moves nothing.
void LayoutFit::Apply(KW_Project& project, Size window, Size design) {
  if (window_) {
    RefitLayout(project, *window_, window);
  } else {
    FitLayout(project, window, design);
  }
  window_ = window;
}

int GrowControl(KW_Project& project, KW_Control& control, int change, int minimum) {
  const Rect old = control.bounds();
  // Negative when the control shrinks: height 40, change -30 and minimum 20 give -20, and what is
  // below moves up.
  const int growth = std::max(old.height() + change, minimum) - old.height();
  for (const auto& object : project.objects()) {
    KW_Control& other = object->control();
    if (&other == &control || project.IsPinned(other)) continue;
    // Compared with the old bounds, so the order of the objects doesn't matter. Controls that
    // overlap only in part stay as they are.
    const bool is_behind = other.left() <= old.left && other.right() >= old.right &&
                           other.top() <= old.top && other.bottom() >= old.bottom;
    if (other.top() >= old.bottom) {
      other.MoveBy(0, growth);
    } else if (is_behind) {
      other.SetHeight(other.height() + growth);
    }
  }
  control.SetHeight(old.height() + growth);
  return growth;
}

void ScaleFonts(KW_Control& control, float factor) {
  FontScaler scaler(factor);
  control.VisitProperties(scaler);
  // Lets the control take up its changed fields; an HTML viewer lays out its text again here.
  control.OnPropertiesLoaded();
}

void ScaleFonts(KW_Project& project, float factor) {
  for (const auto& object : project.objects()) ScaleFonts(object->control(), factor);
}

}  // namespace quorli
