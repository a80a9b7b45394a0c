#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "app/core/custom_ui.h"
#include "app/core/lazy_screen.h"
#include "app/core/option_list_ui.h"
#include "app/screens/profile/payee_form_ui.h"
#include "app/screens/profile/town_fields.h"
#include "kit/graphics/bitmap.h"

namespace quorli {

class KW_EditBase;
enum class OptionButton;
struct PickedFile;

// The user's own profile, to be read and edited.
//
//   profile_->ShowUser();
//   SlideOutTo(*profile_);
class ProfileUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "ProfileUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnChildHidden(UI& child, DialogResult result) override;
  bool OnEvent(const UIEvent& event) override;

  // Fills the form with what the store knows, to be read.
  void ShowUser();
  void SetEditMode(bool edit);
  // Sends the form, unless something in it isn't right yet.
  void Save();

 private:
  // In the order of the layout, which counts from 1.
  enum Field { kName, kPhone, kGender, kEmail, kCity, kDistrict, kAddress, kZipCode, kFieldCount };

  void BindFields();
  std::string GetLine(Field field) const;
  void ShowBars();
  void ShowPayee();

  void AskForGender();
  void PickPhoto();
  void TakePhoto(const std::vector<PickedFile>& files);
  void DrawPortrait();

  bool OnOptionButton(OptionButton button);
  void OnSaved(int64_t state);

  std::array<KW_EditBase*, kFieldCount> fields_{};
  KW_Control* portrait_ = nullptr;
  std::unique_ptr<Bitmap> new_photo_;  // shown until the server has sent it back
  std::string new_photo_path_;         // goes with the next save
  bool is_editing_ = false;

  TownFields town_{*this};
  LazyScreen<OptionListUI> genders_{*this};
  LazyScreen<PayeeFormUI> payee_form_{*this};
};

}  // namespace quorli
