#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class OptionListUI;
class KW_EditBase;

// A page of what the server knows of the user: at first to be read, and edited after a press on the
// button for it. Its fields are "Edit0" and so on; those that may have much to hold grow with their
// text. What is only there while the form is edited is named "FieldPlate...", "EditPanel...",
// "DropButton..." or "PhotoButton".
class PersonalFormUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;

  virtual void SetEditMode(bool edit);

 protected:
  // --- For BindControls ---
  // The fields that the user writes in, in their order.
  void SetTypedFields(const std::vector<int>& numbers);
  // Lets the panel and the button of that number open a list for a field.
  void SetQuestion(int number, std::function<void()> ask);
  // The same for the city, and with the next number for the district, which has a postcode.
  void SetTownFields(int number, int city, int district, std::optional<int> zip_code = {});

  KW_EditBase& GetField(int number) const;
  // Without the line breaks that a growing field takes.
  std::string GetLine(int number) const;
  bool IsEditing() const { return is_editing_; }
  // Lets the user choose one of a few answers for a field, or of many with a search.
  void Ask(int field, int32_t title, const std::vector<std::string>& answers);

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
  void ForgetDistrict();
  void FillZipCode();

  std::vector<KW_EditBase*> typed_fields_;
  std::vector<KW_Control*> edit_controls_;  // shown while the form is edited
  LazyScreen<OptionListUI> answers_{*this};
  int city_ = 0;
  int district_ = 0;
  std::optional<int> zip_code_;
  bool is_editing_ = false;
};

}  // namespace quorli
