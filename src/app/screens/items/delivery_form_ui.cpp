/*
 * Shows one item of the user, either with its redeem code or with the address that it is sent to.
 * SetItem() has to come before anything else, because it sets the item that the other methods
 * read, fills the fields and chooses the sections. Restore() also keeps the form as it was filled,
 * and Save() hands that over together with the new draft. Saving or removing successfully leads
 * back to the screen before, while a failure leaves the form open with its input.
 */
#include "app/screens/items/delivery_form_ui.h"

#include <utility>

#include "app/backend/calls/item_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/markup_links.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/account.h"
#include "texts/chat.h"
#include "texts/items.h"

namespace quorli {

void DeliveryFormUI::BindControls(ContextObjects& context) {
  PersonalFormUI::BindControls(context);
  sections_.Bind(*this, *Require("BgPanel"), {"CodePanel", "FieldsPanel", "ButtonsPanel"});
  SetTypedFields({"Recipient", "Phone", "Address"});
  SetTownFields();
  // The item is read when the picture is asked for, since none is set yet while the controls are
  // bound.
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [this] {
    item_->LoadImage();
    return item_->bitmap;
  });
  OnClick("SubmitButton", [this] { Save(); });
  OnClick("CancelButton", [this] { Discard([this] { SlideBack(); }); });
}

int32_t DeliveryFormUI::GetTitle() const { return Text::ItemDetails; }

std::optional<PageBars> DeliveryFormUI::GetBars() {
  const auto remove = [this] { ConfirmLoss(Text::AskRemoveItem, [this] { Remove(); }); };
  return PageBars{GetTitle(), {{OptionButton::kAction, remove, Text::Remove}}};
}

void DeliveryFormUI::SetItem(RefPtr<Item> item, RefPtr<ItemDelivery> delivery) {
  item_ = std::move(item);
  delivery_ = std::move(delivery);
  Require<KW_Label>("CaptionLabel")
      ->SetCaption(item_->name + " " + std::to_string(item_->quantity) + " " + item_->unit);
  const bool has_code = !item_->redeem_code.empty();
  // The address can be changed while there is no delivery or its status is still open. An item
  // with a redeem code isn't sent at all, so it is never open for input.
  const bool is_open = !has_code && (!delivery_ || delivery_->status == DeliveryStatus::kOpen);
  // Shown while the fields are filled and their mode is set, even for an item with a code; the
  // calls further down settle which sections stay.
  sections_.Show("FieldsPanel", true);
  Restore();
  SetEditMode(is_open);
  Require<KW_Label>("SubTitle")->SetCaption(GetText(is_open ? Text::WhereToSend : Text::SentTo));
  sections_.Show("FieldsPanel", !has_code);
  sections_.Show("ButtonsPanel", is_open);
  sections_.Show("CodePanel", has_code);
  if (has_code) ShowRedeemCode();
}

void DeliveryFormUI::ShowRedeemCode() {
  auto& viewer = *Require<KW_HTMLViewer>("DescHTML");
  // The viewer reads HTML, so the code and the description are escaped, or a "<" in them would
  // begin a tag. Without a description a general text takes its place.
  const std::string& words = item_->redeem_desc;
  viewer.SetText(GetText(Text::RedeemCodeOfItem, EscapeHtml(item_->redeem_code)) + "<center>" +
                 (words.empty() ? GetText(Text::HowToRedeem) : EscapeHtml(words)) + "</center>");
  // Grows by what the text lacks: a content of 120 in a viewer of 80 adds 40.
  GrowPanel(viewer, viewer.content_height() - viewer.height(), 0);
}

void DeliveryFormUI::Restore() {
  // Without a delivery the fields are emptied, which also clears what an earlier item has left in
  // them.
  const ItemDelivery none;
  const ItemDelivery& known = delivery_ ? *delivery_ : none;
  GetField("Recipient").SetText(known.recipient);
  GetField("Phone").SetText(known.phone);
  GetField("City").SetText(known.city);
  GetField("District").SetText(known.district);
  GetField("Address").SetText(known.address);
  // Read back from the fields rather than taken from the delivery, so that it went through the
  // same steps as the draft it is held against.
  opened_ = ReadForm();
}

ItemDelivery DeliveryFormUI::ReadForm() const {
  ItemDelivery draft;
  draft.item_id = item_->id;
  draft.recipient = GetLine("Recipient");
  draft.phone = GetLine("Phone");
  draft.city = GetLine("City");
  draft.district = GetLine("District");
  draft.address = GetLine("Address");
  return draft;
}

void DeliveryFormUI::Save() {
  const ItemDelivery draft = ReadForm();
  // Checked in the order of the form, and only the first rule that fails is told. An empty phone
  // number therefore gets its own complaint before the check of its form is reached. The district
  // may stay empty.
  const struct {
    bool holds;
    int32_t complaint;
    const char* field;
  } rules[] = {{!draft.recipient.empty(), Text::EnterRecipient, "Recipient"},
               {!draft.phone.empty(), Text::EnterDeliveryPhone, "Phone"},
               {IsValidPhoneNumber(draft.phone), Text::InvalidPhoneNumber, "Phone"},
               {!draft.city.empty(), Text::ChooseDeliveryCity, "City"},
               {!draft.address.empty(), Text::EnterDeliveryAddress, "Address"}};
  for (const auto& [holds, complaint, field] : rules) {
    if (holds) continue;
    ScrollToControl(GetField(field));
    return Tell(complaint);
  }
  Await(SaveChanges(opened_, draft), [this](const Reply& reply) {
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::DeliveryNotSaved));
    // The input is remembered as soon as it is saved, before the message whose end leads back.
    RememberInput();
    // `delivery_` is still what SetItem() was given, so null means that this was the first address
    // for the item.
    Tell(delivery_ ? Text::DeliveryChanged : Text::DeliveryOrdered, [this] { SlideBack(); });
  });
}

void DeliveryFormUI::Remove() {
  Await(removeItem(*GetGameCenter(), *item_), [this](const Reply& reply) {
    if (!reply.ok()) return Tell(ExplainFailure(reply, Text::ItemNotRemoved));
    ShowNotice(Text::Deleted);
    SlideBack();
  });
}

}  // namespace quorli
