/*
 * Shows pictures page by page, crops one or draws on it, as tool_ says, and hands the result over
 * as a file. Pointer, wheel and key events change the viewport or the sketch, and UpdateControls
 * shows the buttons that fit the state. Submitting a crop saves it through edit_; a drawing is
 * first rendered part by part, one in each Update, and then saved the same way. result_path_ is
 * the page's own file until an edit replaces it. Pages set while the screen is hidden are loaded
 * when it appears, and SetCropRows has to follow SetImages, which clears the rows.
 */
#include "app/screens/photo/edit_photo_ui.h"

#include <algorithm>
#include <cmath>

#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "app/screens/gifs/gif_list_ui.h"
#include "app/screens/photo/pen_options.h"
#include "app/screens/stickers/sticker_panel.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/tap_slop.h"
#include "platform/app_notification.h"
#include "platform/image_file_dialog.h"
#include "platform/video_play_dialog.h"
#include "texts/photo.h"

namespace quorli {
namespace {

// The layout's groups.
enum Group { kChrome = 1, kToolBar = 2, kStickers = 3, kToolOptions = 18 };

constexpr float kFadeSpeed = 5;
constexpr float kPullDistance = 0.2f;  // of the width: turns the page, or closes the viewer
constexpr float kPageDistance = 1.1f;  // in widths
constexpr float kZoomPerNotch = 1.15f;
constexpr float kWheelNotch = 120;

// The number follows the enumerator's value, so the tool with value 3 has FuncButton4. Reordering
// PhotoTool would give the tools each other's buttons.
std::string GetButtonName(PhotoTool tool) {
  return "FuncButton" + std::to_string(static_cast<int>(tool) + 1);
}

Point GetCenter(const Rect& rect) {
  return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

// While it exists, texts are drawn at another scale.
class TextScale {
 public:
  explicit TextScale(float scale) { device_.SetTextScale(scale); }
  ~TextScale() { device_.SetTextScale(before_); }
  TextScale(const TextScale&) = delete;
  TextScale& operator=(const TextScale&) = delete;

 private:
  RenderDevice& device_ = *GetRenderDevice();
  // Initialised before the constructor's body changes the scale, so the destructor puts back what
  // held until then. Scopes can therefore be nested.
  const float before_ = device_.GetTextScale();
};

void DrawPicture(Bitmap* bitmap, const Rect& place, float brightness = 1) {
  if (!bitmap) return;
  Canvas canvas;
  canvas.color = {brightness, brightness, brightness, 1};
  canvas.MoveTo(place.left, place.top);
  // Gives a transparent picture a backing in the same brightness, so that it is dimmed along with
  // the picture outside the crop frame.
  if (bitmap->has_alpha()) canvas.FillRect(place.width(), place.height());
  canvas.StretchDraw(place.width(), place.height(), *bitmap);
}

}  // namespace

EditPhotoUI::EditPhotoUI() = default;
EditPhotoUI::~EditPhotoUI() = default;

void EditPhotoUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  SetFlag(kTopMost, true);
  area_ = Require("BgPanel");
  // The choice is made at each drawing, so changing the tool needs no new handler.
  area_->on_after_draw = [this] { tool_ == PhotoTool::kCrop ? DrawCrop() : DrawPages(); };
  area_->on_key_down = [this](KeyCode key) { return OnKey(key); };
  area_->on_click = [this] { tool_ == PhotoTool::kCrop ? Submit() : PlayFilm(); };  // with Enter
  header_ = Require("HeaderPanel");
  header_aspect_ = static_cast<float>(header_->height()) / static_cast<float>(header_->width());
  title_ = Require<KW_Label>("TitleLabel");
  OnClick("CloseButton", [this] { Discard([this] { FadeClose(); }); });
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("SaveButton", [this] { Save(); });
  OnClick("PrevButton", [this] { TurnPage(-1); });
  OnClick("NextButton", [this] { TurnPage(1); });
  BindTools();
  BindPointer();

  Handle(UIEventId::kBackRequested, [this](const UIEvent&) {
    FadeClose();
    return true;
  });
  Listen(UIEventId::kImageDownloaded, [this] {
    if (pager_.current().LoadRemotePicture()) FitPicture();
    UpdateControls();
  });
}

void EditPhotoUI::BindTools() {
  Require("ScriptPanel")->on_after_draw = [this] { DrawSketch(); };
  delete_button_ = Require<KW_Button>("DeleteObjButton");
  for (const PhotoTool tool : kDrawingTools) {
    OnClick(GetButtonName(tool), [this, tool] { SetTool(tool); });
  }
  OnClick("DropDownButton", [this] { ShowToolOptions(false); });
  OnClick("UndoButton", [this] {
    sketch_.Undo();
    UpdateControls();
  });
  pen_options_ = std::make_unique<PenOptions>(*this);

  text_edit_ = Require<KW_Edit>("TextEdit");
  // The layout's font is kept as the base. Update styles it afresh in each frame, instead of
  // styling the font that it set the frame before.
  text_font_ = text_edit_->font();
  text_edit_->on_key_down = [this](KeyCode key) {
    // Leaving the text tool is what turns the typed text into an object, so Enter needs to do no
    // more than change the tool.
    if (key == KeyCode::kEnter) SetTool(PhotoTool::kMove);
    return key == KeyCode::kEnter;
  };
  // Choosing a colour takes the focus from the text.
  Handle(UIEventId::kTypingStarted, [this](const UIEvent&) {
    if (tool_ == PhotoTool::kText) text_edit_->SetFocus();
    return true;
  });

  stickers_ = std::make_unique<StickerPanel>(*this);
  stickers_->on_sent = [this](const EmojiPreset& sticker) { PlaceSticker(sticker.bitmap); };
  stickers_->on_gif_tab = [this] { PickGif(); };
}

void EditPhotoUI::BindPointer() {
  const auto bind = [this](UIEventId id, bool (EditPhotoUI::*handler)(int, Point)) {
    Handle(id, [this, handler](const UIEvent& event) {
      const Point* const point = event.Data<Point>();
      // Two fingers are followed, pointers 0 and 1. A third one, or an event without a point, is
      // left unhandled.
      return point && event.value <= 1 && (this->*handler)(static_cast<int>(event.value), *point);
    });
  };
  bind(UIEventId::kPointerPressed, &EditPhotoUI::OnPress);
  bind(UIEventId::kPointerMoved, &EditPhotoUI::OnMove);
  bind(UIEventId::kPointerReleased, &EditPhotoUI::OnRelease);
  Handle(UIEventId::kWheelTurned, [this](const UIEvent& event) {
    const Point point = *event.Data<Point>();
    if (!IsOnPicture(point)) return false;
    // A notch of 120 enlarges by 1.15, two at once by 1.15 * 1.15 = 1.32, and one backwards
    // shrinks by the same ratio, so that turning back and forth ends at the same size.
    Scale(std::pow(kZoomPerNotch, static_cast<float>(event.value) / kWheelNotch), point);
    return true;
  });
}

// Clears the state of the last visit both on showing and on hiding, so that a drawing, a drag or a
// save that was under way doesn't reach into the next one. The pages are dropped on hiding and the
// current one is loaded on showing.
void EditPhotoUI::OnVisibleChanged(bool visible) {
  CustomUI::OnVisibleChanged(visible);
  text_edit_->SetText("");
  stickers_->Close();
  sketch_.Clear();
  pinch_ = {};
  drag_ = Drag::kNone;
  chosen_edge_ = 0;
  is_fading_out_ = false;
  drawing_.reset();
  edit_.Cancel();
  SetSaving(false);
  shows_chrome_ = true;
  if (!visible) return pager_.Reset();
  Require<KW_Button>("BoldButton")->SetDown(false);
  LoadPage(pager_.index());
  area_->SetFocusable(!IsDrawingTool(tool_));
  area_->SetFocus();
}

// What was drawn stays on its part of the picture.
void EditPhotoUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (!IsVisible()) return;
  // Has to be read before FitPicture changes the place, since the sketch is carried over from the
  // old one to the new.
  const Rect before = viewport_.GetPlace();
  FitPicture();
  sketch_.Follow(before, viewport_.GetPlace());
}

void EditPhotoUI::Update(float seconds) {
  viewport_.pan().Update(seconds);
  if (tool_ == PhotoTool::kText) text_edit_->SetFont(pen_options_->StyleFont(text_font_));
  if (tool_ == PhotoTool::kSticker) stickers_->Update();
  if (drawing_) GoOnDrawing();
  if (pager_.current().HasBrokenOff() && pager_.current().LoadRemotePicture()) FitPicture();
  if (!is_fading_out_) {
    // Dims the window as the picture is pulled up or down: 300 pixels in a width of 1000 leave an
    // opacity of 0.7. Once the closing fade runs it sets the opacity itself, and this would undo
    // it.
    const auto pull = static_cast<float>(std::abs(viewport_.pan().GetOvershoot().y));
    project().SetOpacity(std::clamp(1 - pull / static_cast<float>(area_->width()), 0.0f, 1.0f));
  }
  CustomUI::Update(seconds);
}

void EditPhotoUI::FadeClose() {
  // The flag lets a second request pass without starting the fade again. It also stops the drawing
  // of the pages, the crop and the sketch.
  if (!std::exchange(is_fading_out_, true)) FadeOut(kFadeSpeed);
}

// --- Tools and controls ---

void EditPhotoUI::SetTool(PhotoTool tool) {
  // Text that is still in the box becomes an object as soon as another tool is chosen. PlaceText
  // empties the box, so coming here again adds nothing.
  if (tool != PhotoTool::kText) PlaceText();
  // Compares with the old tool, and so must come before tool_ is set. Between two drawing tools
  // the picture keeps its place; any other change refits it, because cropping and viewing frame it
  // differently.
  const bool is_other_mode = !IsDrawingTool(tool) || !IsDrawingTool(tool_);
  tool_ = tool;
  if (is_other_mode && IsVisible()) FitPicture();
  pen_options_->SetToolButton(IsDrawingTool(tool) ? Require<KW_BitButton>(GetButtonName(tool))
                                                  : nullptr);
  // Relies on the order of the enumerators: the tools from kPen to kText are those with options.
  ShowToolOptions(tool >= PhotoTool::kPen && tool <= PhotoTool::kText);
  tool == PhotoTool::kSticker ? stickers_->Open() : stickers_->Close();
  if (tool == PhotoTool::kText) text_edit_->SetFocus();
}

void EditPhotoUI::SetSubmitCaption(int32_t text) {
  Require<KW_Button>("SubmitButton")->SetCaption(GetText(text));
}

void EditPhotoUI::ShowChrome(bool show) {
  shows_chrome_ = show;
  // Hiding the chrome also clears shows_options_, so options that were open when a stroke began
  // stay closed when the chrome comes back.
  ShowToolOptions(show && shows_options_);
}

void EditPhotoUI::ShowToolOptions(bool show) {
  shows_options_ = show;
  UpdateControls();
}

// Works in two passes. The groups decide what the tool and the chrome allow, then single buttons
// are taken away again where they have nothing to do. Call it after any change to the tool, the
// sketch or the page.
void EditPhotoUI::UpdateControls() {
  const bool is_drawing = IsDrawingTool(tool_);
  for (const auto& object : project().objects()) {
    KW_Control& control = object->control();
    const int group = control.group_id();
    if (group == kChrome) control.SetVisible(shows_chrome_);
    if (group == kToolBar) control.SetVisible(shows_chrome_ && is_drawing);
    if (group == kStickers) control.SetVisible(shows_chrome_ && tool_ == PhotoTool::kSticker);
    if (group == kToolOptions) control.SetVisible(shows_options_);
  }
  const bool is_viewing = tool_ == PhotoTool::kView;
  const bool has_picture = pager_.current().bitmap() && !pager_.current().IsVideo();
  const bool is_unreadable = pager_.current().IsUnreadable();
  const std::pair<const char*, bool> conditions[] = {
      {"SubmitButton", !is_viewing},
      {"SaveButton", is_viewing && (has_picture || is_unreadable)},
      {"PrevButton", is_viewing && pager_.CanTurn(-1)},
      {"NextButton", is_viewing && pager_.CanTurn(1)},
      {"HintLabel", tool_ == PhotoTool::kCrop},
      {"UndoButton", !sketch_.strokes().empty()},
      {"FuncButton8", !sketch_.objects().empty()},
      {"BoldButton", tool_ == PhotoTool::kText},
  };
  // A condition that holds shows nothing by itself, otherwise it would bring a button back while
  // its group is hidden.
  for (const auto& [name, holds] : conditions) {
    if (!holds) Require(name)->Hide();
  }
  for (const PhotoTool tool : kDrawingTools) {
    Require<KW_Button>(GetButtonName(tool))->SetDown(tool == tool_);
  }
  Require("UnreadableLabel")->SetVisible(is_unreadable);
  Require("ScriptPanel")->SetVisible(is_drawing);
  text_edit_->SetVisible(tool_ == PhotoTool::kText);
  delete_button_->SetVisible(sketch_.IsHoldingObject());
}

void EditPhotoUI::PlaceText() {
  if (text_edit_->text().empty()) return;
  sketch_.Add(DrawObject::MakeText(text_edit_->text(), pen_options_->StyleFont(text_font_),
                                   GetCenter(text_edit_->bounds())));
  text_edit_->SetText("");
}

void EditPhotoUI::PlaceSticker(Bitmap* bitmap) {
  if (!bitmap) return;  // still on its way
  sketch_.Add(DrawObject::MakeSticker(*bitmap, GetCenter(area_->bounds())));
  // Closes the sticker panel as well, so that the new sticker can be dragged into place at once.
  SetTool(PhotoTool::kMove);
}

// Its first frame serves as a sticker.
void EditPhotoUI::PickGif() {
  gifs_->SetFlag(kTopMost, true);
  ShowDialog(*gifs_, [this] { PlaceSticker(BitmapCache::Get().Find(gifs_->picked_file())); });
}

std::string EditPhotoUI::GetInput() const {
  // One dot stands for each stroke and object: the text "Hi" with two strokes and a sticker gives
  // "Hi...". Drawing thus changes the input just as typing does, and an untouched picture gives an
  // empty string.
  return text_edit_->text() + std::string(sketch_.strokes().size() + sketch_.objects().size(), '.');
}

// --- Pages ---

void EditPhotoUI::SetImage(const std::string& file, const std::string& title) {
  SetImages({{.picture = file}}, 0);
  // Set after SetImages, which clears both the title and the result path.
  title_->SetCaption(title);
  result_path_ = file;
}

void EditPhotoUI::SetImages(std::vector<MediaPaths> pages, int index) {
  pager_.SetPages(std::move(pages), index);
  title_->SetCaption("");
  result_path_.clear();
  crop_rows_.reset();
  if (IsVisible()) LoadPage(index);
}

const std::string& EditPhotoUI::GetTitle() const { return title_->caption(); }

void EditPhotoUI::SetCropRows(int first, int last) {
  crop_rows_ = {first, last};
  if (IsVisible()) FitPicture();
}

void EditPhotoUI::LoadPage(int index) {
  pager_.LoadPage(index);
  // A single page keeps the title that SetImage gave it.
  if (pager_.count() > 1) {
    title_->SetCaption(GetText(Text::PhotoPage, pager_.index() + 1, pager_.count()));
  }
  FitPicture();
}

// The new page starts where it was drawn as a neighbour, and glides to the middle.
void EditPhotoUI::TurnPage(int step) {
  if (!pager_.CanTurn(step)) return;
  // Read before the new page is loaded, because loading fits the picture afresh.
  const int pull = viewport_.pan().GetOvershoot().x;
  LoadPage(pager_.index() + step);
  // With a width of 1000 the pages lie 1100 apart. If the next one was pulled in by 200, its
  // content starts at 1100 - 200 = 900 to the right, just where DrawPages had put it.
  viewport_.pan().MoveContent(pull - step * GetPageDistance(), 0);
}

void EditPhotoUI::FitPicture() {
  const PageSlot& page = pager_.current();
  // Follows the page shown, so that saving or submitting without changes gives the picture's own
  // file. Without a bitmap the former path stays.
  if (page.bitmap()) result_path_ = page.bitmap()->path();
  if (tool_ == PhotoTool::kCrop) {
    Rect frame = Require("FramePanel")->bounds();
    frame.bottom = frame.top + frame.width();  // fitting the layout rounds its sides differently
    viewport_.Cover(page.GetSize(), area_->bounds(), frame);
    if (crop_rows_) viewport_.FrameRows(crop_rows_->first, crop_rows_->second);
  } else {
    viewport_.ShowWhole(page.GetSize(), area_->bounds());
  }
  const bool is_viewing = tool_ == PhotoTool::kView;
  const bool has_neighbours = is_viewing && pager_.count() > 1;
  const auto pull = static_cast<int>(static_cast<float>(area_->width()) * kPullDistance);
  // In the viewer a pull of 200 pixels in a width of 1000 is the measure for EndPan. Sideways it
  // counts where there are other pages to turn to, up and down it closes the viewer.
  viewport_.pan().SetBounce(has_neighbours ? pull : 0, is_viewing ? pull : 0);
  viewport_.pan().SetElastic(!has_neighbours, !is_viewing);
  UpdateControls();
}

int EditPhotoUI::GetPageDistance() const {
  return static_cast<int>(static_cast<float>(area_->width()) * kPageDistance);
}

Rect EditPhotoUI::GetPlayMark() const {
  const Rect mark = Require("PlayPanel")->bounds();
  // Moves the mark from wherever its panel is to the picture's centre. DrawPages stores the result
  // in the panel, so the way is zero until the picture moves again.
  const Point way = GetCenter(viewport_.GetPlace()) - GetCenter(mark);
  return mark.MovedBy(way.x, way.y);
}

// --- Keys ---

// Beyond the edge of a picture the next page follows.
bool EditPhotoUI::OnKey(KeyCode key) {
  constexpr int kStepsAcross = 20;
  const bool is_cropping = tool_ == PhotoTool::kCrop;
  const Rect frame = viewport_.frame();
  const int step = area_->width() / kStepsAcross;
  Point way;
  switch (key) {
    case KeyCode::kTab:
    case KeyCode::kBackTab:
      // Where no edge is left to choose, the key goes unhandled. Outside cropping that is the case
      // from the start.
      return is_cropping && ChooseEdge(key == KeyCode::kBackTab);
    case KeyCode::kPlus:
    case KeyCode::kMinus:
      Scale(key == KeyCode::kPlus ? kZoomPerNotch : 1 / kZoomPerNotch, GetCenter(frame));
      return true;
    case KeyCode::kLeft:
    case KeyCode::kRight:
      way.x = key == KeyCode::kLeft ? -step : step;
      break;
    case KeyCode::kUp:
    case KeyCode::kDown:
      way.y = key == KeyCode::kUp ? -step : step;
      break;
    default:
      return false;
  }
  // With an edge chosen, the arrows up and down move it. Left and right add zero and leave it
  // where it is.
  if (chosen_edge_ == 1) {
    viewport_.MoveEdge(PhotoViewport::Edge::kTop, frame.top + way.y);
  } else if (chosen_edge_ == 2) {
    viewport_.MoveEdge(PhotoViewport::Edge::kBottom, frame.bottom + way.y);
  } else if (!viewport_.MoveBy(way) && !is_cropping && way.x != 0) {
    // Reached when the picture couldn't move any further sideways. While cropping there is no page
    // to go to.
    TurnPage(way.x < 0 ? -1 : 1);
  }
  return true;
}

// Tab leads from the picture to the edges of the crop frame, and then to the buttons.
bool EditPhotoUI::ChooseEdge(bool back) {
  // 0 is the picture, 1 the top edge, 2 the bottom one. Tab from 2 leads to 3 and back-tab from 0
  // to -1; both reset the choice to 0 and return false.
  chosen_edge_ += back ? -1 : 1;
  const bool is_within = chosen_edge_ >= 0 && chosen_edge_ <= 2;
  if (!is_within) chosen_edge_ = 0;
  return is_within;
}

// --- Pointer ---

bool EditPhotoUI::IsOnPicture(Point point) const {
  // Asks for the control on top, so that a press on a button above the picture isn't taken for one
  // on the picture. While a file is being saved, no press or wheel turn gets through.
  const KW_Control* const control = manager().desktop().ControlAt(point.x, point.y);
  return !is_saving_ && (control == area_ || control == Require("ScriptPanel"));
}

bool EditPhotoUI::OnPress(int pointer, Point point) {
  if (!IsOnPicture(point)) return false;
  // Both fingers are recorded for the pinch, but the first alone decides what is dragged.
  pinch_.SetPointer(pointer, point);
  if (pointer != 0) return true;
  const Rect& frame = viewport_.frame();
  if (IsDrawingTool(tool_)) {
    drag_ = Drag::kSketch;
    sketch_.Press(tool_, pen_options_->GetPen(), point);
    delete_button_->SetDown(false);
    ShowChrome(false);
  } else if (tool_ == PhotoTool::kCrop && point.y < frame.top + TapSlop()) {
    drag_ = Drag::kTopEdge;
    // Keeps the distance between finger and edge, so that the edge doesn't jump on the first move:
    // with the edge at 300 and a press at 310 the grip is -10, and a move to 350 puts the edge at
    // 340.
    edge_grip_ = frame.top - point.y;
  } else if (tool_ == PhotoTool::kCrop && point.y >= frame.bottom - TapSlop()) {
    drag_ = Drag::kBottomEdge;
    edge_grip_ = frame.bottom - point.y;
  } else {
    drag_ = Drag::kPan;
    viewport_.pan().TouchDown(point.x, point.y);
  }
  return true;
}

bool EditPhotoUI::OnMove(int pointer, Point point) {
  // A finger that didn't go down on the picture isn't known to the pinch, so its moves and its
  // release are left to others.
  if (!pinch_.IsDown(pointer)) return false;
  if (pinch_.IsActive()) {
    const float factor = pinch_.Move(pointer, point);
    Scale(factor, pinch_.GetCenter());
    // A pan goes on from here when the second finger leaves.
    if (drag_ == Drag::kPan && pointer == 0) viewport_.pan().TouchDown(point.x, point.y);
    return true;
  }
  pinch_.SetPointer(pointer, point);
  if (drag_ == Drag::kSketch) {
    // The drag belongs to the sketch, so the button's pressed look is set here by hand. Its state
    // then tells the sketch whether the object is over the bin.
    delete_button_->SetDown(delete_button_->bounds().Contains(point));
    sketch_.Drag(point, delete_button_->down());
  } else if (drag_ == Drag::kPan) {
    viewport_.pan().TouchMove(point.x, point.y);
    // Waits for more than a tap's travel, so that the buttons don't blink on a mere tap.
    if (tool_ == PhotoTool::kView && viewport_.pan().travelled() > TapSlop()) ShowChrome(false);
  } else if (drag_ != Drag::kNone) {
    using enum PhotoViewport::Edge;
    viewport_.MoveEdge(drag_ == Drag::kTopEdge ? kTop : kBottom, point.y + edge_grip_);
  }
  return true;
}

bool EditPhotoUI::OnRelease(int pointer, Point point) {
  if (!pinch_.IsDown(pointer)) return false;
  pinch_.RemovePointer(pointer);
  if (pointer != 0) return true;
  const Drag drag = std::exchange(drag_, Drag::kNone);
  if (drag == Drag::kSketch) sketch_.Release(point);
  // A tap beside the text box ends the typing. If nothing was typed and no object exists, the next
  // step goes on from the move tool to the pen.
  if (tool_ == PhotoTool::kText) SetTool(PhotoTool::kMove);
  // The move tool's button leaves with the last object.
  if (tool_ == PhotoTool::kMove && sketch_.objects().empty()) SetTool(PhotoTool::kPen);
  ShowChrome(true);
  if (drag == Drag::kPan) EndPan(point);
  return true;
}

void EditPhotoUI::EndPan(Point point) {
  UI_ScrollViewCtrl& pan = viewport_.pan();
  pan.TouchUp(point.x, point.y);
  // While the second finger is still down the gesture was a pinch, and is neither a tap nor a
  // pull.
  if (tool_ != PhotoTool::kView || pinch_.IsDown(1)) return;
  const bool is_tap = pan.travelled() <= TapSlop();
  if (is_tap && GetPlayMark().Contains(point)) {
    PlayFilm();
  } else if (!is_tap && pan.IsPulledFarY()) {
    // Closes without a fade, since Update has already dimmed the window by the length of the pull.
    SetVisible(false);
  } else if (!is_tap && pan.IsPulledFarX()) {
    TurnPage(pan.GetOvershoot().x < 0 ? -1 : 1);
  }
}

void EditPhotoUI::PlayFilm() {
  const PageSlot& page = pager_.current();
  if (page.IsVideo()) VideoPlayDialog::GetInstance().PlayMedia(page.page().videoUrl);
}

void EditPhotoUI::Scale(float factor, Point point) {
  // With a drawing tool the factor goes to the sketch, and the picture keeps its size.
  if (IsDrawingTool(tool_)) return sketch_.ScaleAt(point, factor);
  if (factor > 1) pager_.current().UseAllPixels();
  viewport_.Zoom(factor, point);
}

// --- Confirming ---

void EditPhotoUI::Save() {
  const PageSlot& page = pager_.current();
  // What can't be shown can still be downloaded as the file it is.
  if (page.IsUnreadable()) {
    AppNotification::GetInstance().DownloadToFile(page.page().pictureUrl, "");
  } else {
    ImageFileDialog::GetInstance().SaveImage(result_path_);
  }
}

void EditPhotoUI::Submit() {
  // A second press while saving or fading does nothing, nor does one before the picture is there.
  if (!pager_.current().bitmap() || is_fading_out_ || is_saving_) return;
  // Places text that is still in the box, so that the sketch isn't taken for empty below.
  if (tool_ == PhotoTool::kText || tool_ == PhotoTool::kSticker) SetTool(PhotoTool::kMove);
  if (tool_ == PhotoTool::kCrop) {
    BeginEdit();
    // The crop is copied now, so moving the viewport later doesn't change it. The limit is applied
    // after cropping and therefore holds for the part that is kept, not for the whole picture.
    edit_.Add([crop = viewport_.GetCrop(), longest_side = max_image_size_](PixelBuffer picture) {
      return LimitPixels(CropPixels(picture, crop), longest_side);
    });
    SaveEdited();
  } else if (force_save_ || !sketch_.IsEmpty()) {
    SaveDrawing();
  } else {
    Finish();
  }
}

// The file's own pixels stay as they are. A picture that is smaller than it was shown grows to that
// size, so that what was drawn stays as sharp as it was seen.
void EditPhotoUI::SaveDrawing() {
  const Rect shown = viewport_.GetPlace();
  const Size own = pager_.current().GetSize();
  // A picture 600 wide that was shown at 900 x 600 grows to that size; one 3000 wide stays as it
  // is. With a header aspect of 0.1, force_save_ adds 90 rows to the first.
  const Size size = own.width < shown.width() ? Size{shown.width(), shown.height()} : own;
  const int header =
      force_save_ ? static_cast<int>(static_cast<float>(size.width) * header_aspect_) : 0;

  // Has to be in force before the sketch follows, because texts are measured with it when they are
  // transformed. At 3000 pixels for 1000 on the screen, the scale is three times the usual one.
  const TextScale text_scale(GetRenderDevice()->GetTextScale() * size.width / shown.width());
  // A copy is moved below the header and enlarged, while the sketch on the screen stays in place.
  PhotoSketch sketch = sketch_;
  sketch.Follow(shown, Rect::At(0, header, size.width, size.height));
  const auto is_drawn_on = [&](const Rect& part) {
    return part.top < header || sketch.Touches(part);
  };
  drawing_.emplace(Size{size.width, size.height + header}, is_drawn_on,
                   [=, this, scale = GetRenderDevice()->GetTextScale()] {
                     // The parts are drawn in later frames, when the scale set above has long been
                     // put back, so its value is carried along and set for each part.
                     const TextScale text_scale(scale);
                     header_->SetBounds(Rect::At(0, 0, size.width, header));
                     if (force_save_) DrawHeader();
                     sketch.Draw();
                   });
  BeginEdit();
  // Added before any part, so that the picture has its final size and its header rows when the
  // parts are put on.
  edit_.Add([=](PixelBuffer picture) {
    if (size != own) picture = ScaleImageDown(picture, size.width, size.height);
    picture.height += header;  // the last rows are the top ones
    picture.bytes.resize(picture.RowSize() * picture.height);
    return picture;
  });
}

// One part in each frame, so that the window goes on.
void EditPhotoUI::GoOnDrawing() {
  if (!GetRenderDevice()->HasResources()) return;  // the window is minimised
  if (!drawing_->IsComplete()) {
    // The part is drawn here, in the frame, and the step that is added merely copies its finished
    // pixels.
    edit_.Add([part = drawing_->DrawNext()](PixelBuffer picture) {
      part.PutOn(picture);
      return picture;
    });
    // Asks for another frame, as the next part waits for an Update even when nothing on the screen
    // moves.
    return AppRequestRedraw();
  }
  drawing_.reset();
  SaveEdited();
}

void EditPhotoUI::BeginEdit() {
  SetSaving(true);
  edit_.Begin(pager_.current().bitmap()->path(), pager_.current().GetSize());
}

void EditPhotoUI::SaveEdited() {
  edit_.Save(DuringVisit([this](const std::string& file) {
    SetSaving(false);
    // An empty name means failure. The screen stays open with its sketch, and as saving has ended
    // the user can submit again.
    if (file.empty()) return ShowNotice(Text::PhotoNotSaved);
    result_path_ = file;
    Finish();
  }));
}

void EditPhotoUI::SetSaving(bool is_saving) {
  // Posts the event on a real change only, so the reset on each showing and hiding stays silent
  // when nothing was being saved.
  if (std::exchange(is_saving_, is_saving) != is_saving) {
    manager().PostEvent(UIEventId::kBusyChanged, is_saving);
  }
}

void EditPhotoUI::Finish() {
  // The result is set before hiding, which clears the sketch and the pages. result_path_ isn't
  // touched by that and can still be read by whoever opened the dialog.
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

// --- Drawing ---

void EditPhotoUI::DrawPages() {
  if (is_fading_out_) return;
  DrawPicture(pager_.current().GetDrawable(), viewport_.GetPlace());
  if (const int pull = viewport_.pan().GetOvershoot().x) {
    const int step = pull < 0 ? -1 : 1;
    const PageSlot& page = pager_.GetNeighbour(step);
    const Rect place = PlacePicture(page.GetSize(), area_->bounds(), Fit::kInside);
    // The neighbour comes in from the side that the pull uncovers: at a pull of 200 in a width of
    // 1000, its place is 1100 - 200 = 900 to the right of the middle.
    DrawPicture(page.GetDrawable(), place.MovedBy(step * GetPageDistance() - pull, 0));
  }
  if (pager_.current().IsVideo()) {
    KW_Control& mark = *Require("PlayPanel");
    mark.SetBounds(GetPlayMark());
    mark.Draw();
  } else if (pager_.current().IsOnItsWay() && !Require("UnreadableLabel")->visible()) {
    for (const char* name : {"LoadingPanel", "LoadingPicture"}) Require(name)->Draw();
    AppRequestMotion();
  }
}

void EditPhotoUI::DrawCrop() {
  Bitmap* const bitmap = pager_.current().GetDrawable();
  if (!bitmap || is_fading_out_) return;
  const Rect& frame = viewport_.frame();
  Canvas canvas;
  // The whole picture is drawn at half brightness, then once more at full brightness within the
  // frame. The clip has to be lifted before the edges are drawn, since their handles reach beyond
  // the frame.
  DrawPicture(bitmap, viewport_.GetPlace(), 0.5f);
  canvas.SetClipRect(frame);
  DrawPicture(bitmap, viewport_.GetPlace());
  canvas.SetClipRect(std::nullopt);

  canvas.color = look::kWhite;
  canvas.MoveTo(frame.left, frame.top);
  canvas.FrameRect(frame.width() - 1, frame.height() - 1);
  const int length = Require("SaveButton")->width();
  const int thickness = length / 10 + 2;
  for (const int edge : {1, 2}) {
    const int y = edge == 1 ? frame.top : frame.bottom;
    // The numbers are those of ChooseEdge. The accent needs the focus too, as the arrows move the
    // edge only then.
    canvas.color = area_->focused() && edge == chosen_edge_ ? look::kAccent : look::kWhite;
    canvas.MoveTo(GetCenter(frame).x - length / 2, y - thickness / 2);
    canvas.FillRect(length, thickness);
  }
}

// What lies beside the picture won't be saved, and so isn't shown, except on its way to the bin.
void EditPhotoUI::DrawSketch() {
  if (is_fading_out_) return;
  // The clip is set through a canvas of its own and holds for the drawing that follows, so it is
  // also set, to none, while an object is held.
  Canvas().SetClipRect(sketch_.IsHoldingObject() ? std::nullopt
                                                 : std::optional(viewport_.GetPlace()));
  sketch_.Draw();
}

void EditPhotoUI::DrawHeader() {
  header_->Draw();
  KW_Font font = title_->font();
  font.color = look::kInk;
  Canvas& canvas = header_->canvas();
  canvas.SetFont(font);
  // The title goes on after the panel is drawn, or the panel would cover it.
  canvas.MoveTo(header_->width() / 2, header_->height() / 2);
  canvas.TextOut(GetTitle());
}

}  // namespace quorli
