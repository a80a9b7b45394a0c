#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/backend/tenor_gif_center.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

class AnimatedImage;
class KW_Edit;
class KW_Label;

// The sheet in which a GIF is picked: the service's categories at first, and the results of a
// search once there are words.
//
//   ShowDialog(*gifs_, [this] { Send(gifs_->picked_file()); });
class GIFListUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "GIFListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

  const std::string& picked_file() const { return picked_file_; }

 protected:
  std::string GetInput() const override { return {}; }  // its field searches

 private:
  struct Cell {
    RefPtr<TenorGIF_Center::ImageData> image;
    std::string name;  // of a category
    std::shared_ptr<AnimatedImage> animation = {};
  };

  void BindGrid();
  std::string GetWords() const;
  void OnSearchChanged();
  void SendRequest();
  void ShowCells();
  void ClearCells();
  void SetStatus(ScreenText text);
  void FetchImages();

  Rect GetCellRect(size_t index) const;
  std::optional<size_t> FindCell(Point point) const;
  void FitScrollRange();
  void Pick(const Cell& cell);
  bool OnKey(KeyCode key);
  void Back();
  void SlideAway(DialogResult result);
  void DrawCells();

  KW_Control* grid_ = nullptr;
  KW_Control* first_cell_ = nullptr;
  KW_Label* name_label_ = nullptr;
  KW_Edit* search_ = nullptr;
  KW_Scrollbar* bar_ = nullptr;

  std::vector<Cell> cells_;
  std::optional<size_t> pressed_;
  std::optional<size_t> selected_;        // with the keys
  std::optional<std::string> requested_;  // the words last asked for; empty for the categories
  std::optional<float> patience_;         // seconds left for the service to answer
  std::string picked_file_;
};

}  // namespace quorli
