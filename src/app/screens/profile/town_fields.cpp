/*
 * Lets the user choose a city and a district from one shared list. Bind must come first; Ask then
 * notes the field in asked_ and opens the list, and the form reports the list's closing to
 * TakeChoice, which fills that field.
 */
#include "app/screens/profile/town_fields.h"

#include "kit/base/lookup_presets.h"
#include "kit/base/text_table.h"
#include "kit/ui/edit_base.h"

namespace quorli {

void TownFields::Bind(KW_EditBase& city, KW_EditBase& district) {
  city_ = &city;
  district_ = &district;
}

void TownFields::AskForCity() { Ask(*city_, Text::ChooseCity, 0); }

void TownFields::AskForDistrict() {
  const ZipCodePreset* const city = FindZipCodeByName(city_->text());
  // The districts hang on the city's id, so an unknown city name opens no list either.
  if (city) Ask(*district_, Text::ChooseDistrict, city->id());
}

void TownFields::Ask(KW_EditBase& field, int32_t title, int32_t parent_town) {
  asked_ = &field;
  list_->SetTitle(GetText(title));
  list_->ClearOptions();
  for (const ZipCodePreset* town : GetZipCodesByParent(parent_town)) {
    list_->AddOption(town->name, town->postal_id, town->name == field.text());
  }
  list_->ShowModal();
}

void TownFields::TakeChoice(const UI& child, DialogResult result) {
  if (!list_.Is(child) || result != DialogResult::kOk) return;
  const bool is_new = asked_->SetText(list_->GetChosenOption()->text);
  // Only a changed city empties the district; choosing the same one again keeps it.
  if (is_new && asked_ == city_) district_->SetText("");
}

}  // namespace quorli
