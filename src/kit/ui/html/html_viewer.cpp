/*
 * Lays out a marked-up text, draws it, and turns pointer and keys into link events. SetText and
 * LayOut fill whichever document `document_` points to, and a Loan swaps that pointer for a scope.
 * Only the own document feeds the tab stop, the body's colours, the scroll bars and the form. The
 * hovered and the chosen run are pointers into a document, so a layout of the own one clears them.
 * Update brings the rest up to date: a new width first, then the scroll range, then the form.
 */
#include "kit/ui/html/html_viewer.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kit/base/string_list.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/html/html_form.h"

namespace quorli {

KW_HTMLViewer::KW_HTMLViewer() {
  font_.color = {0, 0, 0, 1};
  SetColor({1, 1, 1, 1});
  // At the last link the answer is false, which leaves the key to the caller.
  on_key_down = [this](KeyCode key) {
    return (key == KeyCode::kTab || key == KeyCode::kBackTab) &&
           ChooseNextLink(/*back=*/key == KeyCode::kBackTab);
  };
}

// --- Text ---

void KW_HTMLViewer::SetText(std::string_view markup, int max_lines) {
  // Kept for the own document alone, since Refresh has to set it again.
  if (document_ == &own_document_) text_ = markup;
  document_->SetText(markup, font_);
  LayOut(max_lines);
}

// Lays out without a line limit, so one given to SetText holds only until the next call here. The
// own text is set again because the font goes into it.
void KW_HTMLViewer::Refresh() {
  if (document_ == &own_document_) document_->SetText(text_, font_);
  LayOut(0);
}

void KW_HTMLViewer::LayOut(int max_lines) {
  document_->LayOut({.width = std::max(0, width() - 2 * margin_),
                     .height = height(),
                     .line_spacing = line_spacing_,
                     .max_lines = max_lines,
                     .has_small_pictures = document_ != &own_document_});
  // A loan must leave the state of the own text alone. Below, a handler in `on_link` counts for
  // the tab stop only if it is set before the layout.
  if (document_ != &own_document_) return;
  laid_out_width_ = width();
  hovered_run_ = chosen_run_ = nullptr;
  tab_stop_ = on_link && !FindLinks().empty();
  if (tab_stop_) on_click = [this] { PressChosenLink(); };
  form_is_old_ = true;
  AdoptBody();
}

// The text of somebody else's document may come from anybody; it colours nothing but itself.
void KW_HTMLViewer::AdoptBody() {
  // The body replaces red, green and blue; the alpha stays the viewer's, so a see-through panel
  // stays see-through.
  const HTMLBody& body = own_document_.body();
  if (body.background_color) SetColor(body.background_color->WithAlpha(color().a));
  if (body.link_color) link_color_ = body.link_color->WithAlpha(link_color_.a);
  if (body.active_link_color) {
    active_link_color_ = body.active_link_color->WithAlpha(active_link_color_.a);
  }
  if (!body.background_image.empty()) {
    glyph().bitmap = BitmapCache::Get().Find(body.background_image);
  }
}

// Remembers the document shown until now, which need not be the own one, so loans can nest if they
// end in reverse order.
KW_HTMLViewer::Loan::Loan(KW_HTMLViewer& viewer, HTMLDocument& document)
    : viewer_(viewer), document_(viewer.document_), bounds_(viewer.bounds()) {
  viewer.document_ = &document;
}

KW_HTMLViewer::Loan::~Loan() {
  // The document comes back first, so that whatever SetBounds sets off works on it and not on the
  // borrowed one.
  viewer_.document_ = document_;
  viewer_.SetBounds(bounds_);
}

// --- Properties ---

void KW_HTMLViewer::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  // The whole text goes out as one entry. The visitor may leave other lines in its place, which
  // are joined again; they show after the next Refresh.
  std::vector<std::string> lines{text_};
  visitor.Visit("Document", lines);
  text_ = StringList(std::move(lines)).GetText();
  visitor.Visit("Font", font_);
  visitor.Visit("LinkColor", link_color_);
  visitor.Visit("ALinkColor", active_link_color_);
  visitor.Visit("LinkUnderline", underlines_links_);
  visitor.Visit("HotSpotColor", hot_spot_color_);
  bars_.VisitProperties(visitor);
  visitor.Visit("ScrollByLine", scrolls_by_line_);
  visitor.VisitLength("ClientMargin", margin_);
  visitor.VisitLength("LineSpacing", line_spacing_);
}

void KW_HTMLViewer::OnPropertiesLoaded() {
  KW_BitPanel::OnPropertiesLoaded();
  Refresh();
}

void KW_HTMLViewer::Rescale(float scale) {
  KW_BitPanel::Rescale(scale);
  margin_ = ScaleLength(margin_, scale);
  line_spacing_ = ScaleLength(line_spacing_, scale);
  Refresh();
}

void KW_HTMLViewer::Realign() {
  KW_BitPanel::Realign();
  Refresh();
}

void KW_HTMLViewer::Update() {
  // Another width breaks the lines elsewhere and so changes the content's height, which the scroll
  // range below needs.
  if (width() != laid_out_width_) Refresh();
  bars_.SetContentSize({content_width(), content_height()});
  UpdateForm();
  KW_BitPanel::Update();
}

// Only here, since a field may be what has just changed the text.
void KW_HTMLViewer::UpdateForm() {
  if (std::exchange(form_is_old_, false)) {
    std::vector<HTMLRun> fields = HTMLForm::FindFields(own_document_);
    // A form that can follow the new fields is kept. Otherwise the pointer is cleared before the
    // child is deleted.
    if (form_ && !form_->Follow(fields)) DeleteChild(*std::exchange(form_, nullptr));
    if (!form_ && !fields.empty()) {
      // Looks the handler up on submitting, so one that was set after the form was made is reached
      // too.
      const auto submit = [this](const std::string& address) {
        if (on_link) on_link(address);
      };
      form_ = static_cast<HTMLForm*>(
          &AddChild(std::make_unique<HTMLForm>(std::move(fields), font_, submit)));
    }
  }
  // Needed on every update, because scrolling moves the document's origin.
  if (form_) form_->PlaceOn(*this, DocumentOrigin());
}

// --- Pointer ---

const HTMLRun* KW_HTMLViewer::ElementAt(int x, int y, bool links_only) const {
  if (x < 0 || y < 0 || x > width() || y > height()) return nullptr;
  const Point place = Point{x, y} - DocumentOrigin();
  for (const HTMLLine& line : document_->lines()) {
    // Both comparisons are strict: a line with top 20 and height 16 answers from 21 to 35, while
    // 20 and 36 miss it.
    if (place.y <= line.top || place.y >= line.top + line.height) continue;
    for (const HTMLRun& run : line.runs) {
      if (links_only && !run.IsLink()) continue;
      const Rect box = run.bounds();
      if (place.x > box.left && place.x < box.right && place.y > box.top && place.y < box.bottom) {
        return &run;
      }
    }
  }
  return nullptr;
}

bool KW_HTMLViewer::OnMouseDown(MouseButton button, int x, int y) {
  const bool handled = KW_BitPanel::OnMouseDown(button, x, y);
  chosen_run_ = nullptr;
  const HTMLRun* const link = ElementAt(x, y, /*links_only=*/true);
  if (!link || !on_link) return handled;
  // The address is copied and the run isn't touched afterwards, as the handler may set another
  // text and so replace the runs.
  on_link(std::string(link->link));
  return true;
}

bool KW_HTMLViewer::OnMouseMove(int x, int y) {
  const bool handled = KW_BitPanel::OnMouseMove(x, y);
  SetHovered(ElementAt(x, y, /*links_only=*/true));
  return handled;
}

bool KW_HTMLViewer::OnMouseWheel(int steps) {
  // Letters are measured in the font the canvas holds, and DrawRun leaves that of the last run
  // there.
  canvas_.SetFont(font_);
  return bars_.ScrollWithWheel(steps, canvas_.GetLetterSize().height) ||
         KW_BitPanel::OnMouseWheel(steps);
}

bool KW_HTMLViewer::OnKeyDown(KeyCode key) {
  return scrollbar().ScrollWithKey(key) || KW_BitPanel::OnKeyDown(key);
}

void KW_HTMLViewer::OnMouseLeave() {
  KW_BitPanel::OnMouseLeave();
  SetHovered(nullptr);
}

void KW_HTMLViewer::SetHovered(const HTMLRun* run) {
  hovered_run_ = run;
  std::string link = run ? run->link : "";
  // Two runs of one link, as after a line break, change the highlighted run but report nothing
  // new.
  if (link == hovered_link_) return;
  hovered_link_ = link;
  if (on_link_hover) on_link_hover(link);
}

// --- Keys ---

// A click on the text chooses none.
void KW_HTMLViewer::SetFocus() {
  KW_BitPanel::SetFocus();
  chosen_run_ = nullptr;
  if (!hovered()) ChooseNextLink(/*back=*/false);
}

// Neighbouring runs with the same address count once. Addresses a, a, none, a give the first and
// the fourth run, because the text between them resets `last`.
std::vector<const HTMLRun*> KW_HTMLViewer::FindLinks() const {
  std::vector<const HTMLRun*> links;
  std::string_view last;
  for (const HTMLRun* const run : own_document_.GetRuns()) {
    if (run->IsLink() && run->link != last) links.push_back(run);
    last = run->link;
  }
  return links;
}

std::optional<Rect> KW_HTMLViewer::GetChosenLink() const {
  if (!chosen_run_) return std::nullopt;
  const Point origin = DocumentOrigin();
  const Rect place = chosen_run_->bounds().MovedBy(left() + origin.x, top() + origin.y);
  // The middle decides: a link that is cut at the edge still counts as visible while its middle is
  // inside.
  const int middle = (place.top + place.bottom) / 2;
  return middle >= top() && middle <= bottom() ? std::optional(place) : std::nullopt;
}

void KW_HTMLViewer::PressChosenLink() {
  if (GetChosenLink()) on_link(std::string(chosen_run_->link));
}

bool KW_HTMLViewer::ChooseNextLink(bool back) {
  std::vector<const HTMLRun*> links = FindLinks();
  // Reversing lets both directions share the search. With nothing chosen it starts at the first
  // link, or at the last when going back.
  if (back) std::ranges::reverse(links);
  const auto chosen = std::ranges::find(links, chosen_run_);
  const auto next = chosen == links.end() ? links.begin() : chosen + 1;
  if (next == links.end()) return false;
  chosen_run_ = *next;
  // The scroll range includes the margins, so the run's place must include them too.
  bars_.Show(chosen_run_->bounds().MovedBy(margin_, margin_));
  return true;
}

// --- Drawing ---

void KW_HTMLViewer::Draw() {
  if (document_ == &own_document_) return KW_BitPanel::Draw();
  // The scroll bars and the form belong to the own document.
  DrawBackground();
  DrawFrame();
}

Point KW_HTMLViewer::DocumentOrigin() const {
  // A borrowed document is shown from its start.
  if (document_ != &own_document_) return {margin_, margin_};
  Point offset = bars_.offset();
  // Rounded to the top of a line, so that the first visible line isn't cut.
  if (scrolls_by_line_) offset.y = StartOfNextLine(offset.y);
  return Point{margin_, margin_} - offset;
}

int KW_HTMLViewer::LinesHeight(int count) const {
  int height = 0;
  for (int i = 0; i < std::min(count, GetLineCount()); ++i) height += document_->lines()[i].height;
  return height;
}

int KW_HTMLViewer::LineAt(int y) const {
  int line = 0;
  while (line + 1 < GetLineCount() && (y -= document_->lines()[line].height) >= 0) ++line;
  return line;
}

int KW_HTMLViewer::StartOfNextLine(int y) const {
  const std::vector<HTMLLine>& lines = document_->lines();
  // The search needs tops in rising order. With tops 0, 20 and 40, 25 becomes 40 and 20 stays;
  // past the last top `y` is kept, so the end of a tall last line can be reached.
  const auto next = std::ranges::lower_bound(lines, y, {}, &HTMLLine::top);
  return next == lines.end() ? y : next->top;
}

void KW_HTMLViewer::DrawBackground() {
  KW_BitPanel::DrawBackground();
  DrawDocument();
}

void KW_HTMLViewer::DrawDocument() {
  const Point origin = DocumentOrigin();
  // Moved into the document's coordinates, in which lines and runs are compared with it.
  const Rect visible =
      Rect{0, 0, width(), height()}.Intersect(canvas_.GetClipRect()).MovedBy(-origin.x, -origin.y);
  for (const HTMLLine& line : document_->lines()) {
    if (line.top >= visible.bottom) break;
    if (line.top + line.height <= visible.top) continue;
    for (const HTMLRun& run : line.runs) {
      if (!run.bounds().Intersect(visible).IsEmpty()) DrawRun(run, run.position + origin);
    }
  }
}

void KW_HTMLViewer::DrawRun(const HTMLRun& run, Point place) {
  canvas_.MoveTo(place.x, place.y);
  if (run.type == HTMLRun::Type::kImage) {
    canvas_.DrawImageSized(run.size.width, run.size.height, run.image);
    return;
  }
  // Runs of other types draw nothing here.
  if (run.type != HTMLRun::Type::kText) return;
  canvas_.font = run.font;
  // `place` is the run's top left corner, so the alignment in its font must not shift it.
  canvas_.font.align = HorizontalAlign::kLeft;
  canvas_.font.vertical_align = VerticalAlign::kTop;
  if (!run.link.empty()) {
    const bool is_hovered = &run == hovered_run_;
    if (is_hovered) {
      canvas_.color = hot_spot_color_;
      canvas_.FillRect(run.size.width, run.size.height);
    }
    const Color& color = is_hovered ? link_color_ : active_link_color_;
    // A link colour with no alpha leaves the run its own colour.
    if (color.a > 0) canvas_.font.color = color;
    canvas_.font.underline |= underlines_links_;
  }
  canvas_.TextOut(run.text);
}

}  // namespace quorli
