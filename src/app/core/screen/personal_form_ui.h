#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class OptionListUI;
class KW_EditBase;

// A page of what the server knows of the user: at first to be read, and edited after a press on the
// button for it. The field "Name" is the control "NameEdit"; those that may have much to hold grow
// with their text. What is only there while the form is edited has a name that ends with
// "FieldPlate", "EditPanel", "DropButton" or "PhotoButton".
class PersonalFormUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;

  virtual void SetEditMode(bool edit);

 protected:
  // --- For BindControls ---
  // The fields that the user writes in, in their order.
  void SetTypedFields(const std::vector<std::string>& names);
  // Lets a field's panel and button open a list.
  void SetQuestion(const std::string& field, std::function<void()> ask);
  // The same for "City" and "District", which fill in the "ZipCode" if there is one.
  void SetTownFields();

  KW_EditBase& GetField(const std::string& name) const;
  // Without the line breaks that a growing field takes.
  std::string GetLine(const std::string& field) const;
  bool IsEditing() const { return is_editing_; }
  // Lets the user choose one of a few answers for a field, or of many with a search.
  void Ask(const std::string& field, int32_t title, const std::vector<std::string>& answers);

  virtual int32_t GetTitle() const = 0;
  // While there is nothing to be read yet, the user can only go back.
  virtual bool CanBeRead() const { return true; }
  // Sends the form, unless something in it isn't right yet.
  virtual void Save() = 0;
  // Shows again what the server knows.
  virtual void Restore() = 0;

 private:
  void AskForCity();
  void AskForDistrict();
  void FillZipCode();
  void SetZipCode(std::string_view code);

  std::vector<KW_EditBase*> typed_fields_;
  std::vector<KW_Control*> edit_controls_;  // shown while the form is edited
  LazyScreen<OptionListUI> answers_{*this};
  bool is_editing_ = false;
};

}  // namespace quorli
