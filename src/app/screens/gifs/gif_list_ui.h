#pragma once

#include <memory>
#include <optional>
#include <string>

#include "app/backend/tenor_gif_center.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

class ItemList;
class ItemPainter;
class KW_Edit;
class KW_Label;

// The sheet in which a GIF is picked: the service's categories at first, and the results of a
// search once there are words.
//
//   ShowDialog(*gifs_, [this] { Send(gifs_->picked_file()); });
class GIFListUI final : public CustomUI {
 public:
  GIFListUI();
  ~GIFListUI() override;
  const char* GetClassName() const override { return "GIFListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

  const std::string& picked_file() const { return picked_file_; }

 protected:
  std::string GetInput() const override { return {}; }  // its field searches

 private:
  struct Cell;

  void BindGrid();
  std::string GetWords() const;
  void OnSearchChanged();
  void SendRequest();
  void ShowCells();
  void ClearCells();
  void SetStatus(ScreenText text);
  void FetchImages();

  auto cells() const;  // each as a Cell&
  void PlaceCells();
  void Pick(const Cell& cell);
  void Back();
  void SlideAway(DialogResult result);
  void DrawCell(const Cell& cell, const ItemPainter& painter);

  std::unique_ptr<ItemList> list_;
  KW_Control* first_picture_ = nullptr;
  KW_Label* name_label_ = nullptr;
  KW_Edit* search_ = nullptr;

  std::optional<std::string> requested_;  // the words last asked for; empty for the categories
  std::optional<float> patience_;         // seconds left for the service to answer
  std::string picked_file_;
};

}  // namespace quorli
