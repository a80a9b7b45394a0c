#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/photo/photo_pager.h"
#include "app/screens/photo/photo_sketch.h"
#include "app/screens/photo/photo_viewport.h"
#include "app/screens/photo/picture_edit.h"
#include "app/screens/photo/pinch.h"
#include "kit/graphics/drawn_layer.h"

namespace quorli {

class GIFListUI;
class KW_Button;
class KW_Edit;
class KW_Label;
class PenOptions;
class StickerPanel;

// Shows pictures, crops one, or lets the user draw on one; the tool decides which.
//
//   editor_->SetImage(file, title);
//   editor_->SetTool(PhotoTool::kPen);
//   ShowDialog(*editor_, [this] { Send(editor_->result_path()); });
class EditPhotoUI final : public CustomUI {
 public:
  EditPhotoUI();
  ~EditPhotoUI() override;

  const char* GetClassName() const override { return "EditPhotoUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

  // --- Before it is shown ---
  void SetImage(const std::string& file, const std::string& title = "");
  void SetImages(std::vector<MediaPaths> pages, int index);
  void SetTool(PhotoTool tool);
  // For the button that ends it. Where the picture goes to a room at once, that says so.
  void SetSubmitCaption(int32_t text);
  // Of a cropped picture, in pixels.
  void SetMaxImageSize(int pixels) { max_image_size_ = pixels; }
  // A picture that was drawn on gets its title above it, and so does one with nothing drawn.
  void SetForceSave(bool force) { force_save_ = force; }
  // Puts the crop frame around these rows of the picture's pixels. Also while it is shown.
  void SetCropRows(int first, int last);

  // The cropped picture or the one that was drawn on, a new file each time. With nothing drawn, and
  // in viewing, the page last shown.
  const std::string& result_path() const { return result_path_; }
  const std::string& GetTitle() const;

  PhotoTool tool() const { return tool_; }
  int page() const { return pager_.index(); }
  const PhotoViewport& viewport() const { return viewport_; }
  const PhotoSketch& sketch() const { return sketch_; }

 protected:
  std::string GetInput() const override;

 private:
  // What the first pointer does between press and release.
  enum class Drag { kNone, kPan, kTopEdge, kBottomEdge, kSketch };

  void BindTools();
  void BindPointer();
  // Shows and hides all controls as the tool and the pointer's state demand.
  void UpdateControls();
  void ShowChrome(bool show);
  void ShowToolOptions(bool show);
  void FadeClose();

  void LoadPage(int index);
  void TurnPage(int step);
  bool OnKey(KeyCode key);
  bool ChooseEdge(bool back);
  void FitPicture();
  int GetPageDistance() const;
  Rect GetPlayMark() const;

  bool IsOnPicture(Point point) const;
  bool OnPress(int pointer, Point point);
  bool OnMove(int pointer, Point point);
  bool OnRelease(int pointer, Point point);
  void EndPan(Point point);
  void PlayFilm();
  void Scale(float factor, Point point);

  void PlaceText();
  void PlaceSticker(Bitmap* bitmap);

  void PickGif();
  void Save();
  void Submit();
  void SaveDrawing();
  void GoOnDrawing();
  void BeginEdit();
  void SaveEdited();
  void SetSaving(bool is_saving);
  void Finish();

  void DrawPages();
  void DrawCrop();
  void DrawSketch();
  void DrawHeader();

  KW_Control* area_ = nullptr;
  KW_Control* header_ = nullptr;
  KW_Button* delete_button_ = nullptr;
  KW_Label* title_ = nullptr;
  KW_Edit* text_edit_ = nullptr;
  KW_Font text_font_;  // as laid out
  float header_aspect_ = 0;
  std::unique_ptr<PenOptions> pen_options_;
  std::unique_ptr<StickerPanel> stickers_;

  LazyScreen<GIFListUI> gifs_{*this};
  PhotoPager pager_;
  PhotoViewport viewport_;
  PhotoSketch sketch_;
  PhotoTool tool_ = PhotoTool::kView;
  int max_image_size_ = 2048;
  bool force_save_ = false;
  std::optional<std::pair<int, int>> crop_rows_;
  std::string result_path_;

  bool shows_chrome_ = true;
  bool shows_options_ = false;
  bool is_saving_ = false;
  bool is_fading_out_ = false;
  Pinch pinch_;
  Drag drag_ = Drag::kNone;
  int chosen_edge_ = 0;  // of the crop frame, with the keys: 1 is the top, 2 the bottom
  int edge_grip_ = 0;    // from the pointer to the edge of the crop frame that it moves
  std::optional<DrawnLayer> drawing_;  // that is being put on the picture
  PictureEdit edit_;
};

}  // namespace quorli
