#pragma once

#include "app/backend/records/channel.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/picture_field.h"
#include "app/core/screen/form_sections.h"

namespace quorli {

class KW_Edit;
class KW_EditBase;
class KW_RichEdit;

// Asks to join a private channel: with an answer and perhaps a picture, a password, or a serial.
// It stays open, with what was typed, until the server has taken the request; its result then is
// kOk.
class JoinChannelUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "JoinChannelUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnActivate(bool active) override;

  void SetChannel(RefPtr<Channel> channel) { channel_ = std::move(channel); }

 private:
  bool AsksQuestion() const;
  void ShowPicture();
  KW_EditBase& GetField() const;
  void Send();

  RefPtr<Channel> channel_;
  FormSections sections_;
  PictureField picture_{*this};
  KW_Edit* line_ = nullptr;
  KW_RichEdit* answer_ = nullptr;
};

}  // namespace quorli
