#pragma once

#include "app/backend/edits.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/picture_field.h"
#include "app/core/screen/form_sections.h"

namespace quorli {

// Writes or changes a topic or a reply: a text and at most one picture. It ends with kOk when the
// server has it.
class EditTopicUI final : public DialogUI {
 public:
  // `edited` is null for a new one; `root` is the topic of a reply, or null.
  void SetTopic(RefPtr<Channel> channel, RefPtr<Topic> edited, RefPtr<Topic> root);

  const char* GetClassName() const override { return "EditTopicUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;

 private:
  void ShowPicture(bool shown);
  void FitTextEdit();
  void DrawPicture() const;
  void Submit();
  Topic BuildTopic() const;

  RefPtr<Channel> channel_;
  RefPtr<Topic> edited_;
  Opened<Topic> opened_;  // what the fields held at first
  RefPtr<Topic> root_;
  KW_RichEdit* edit_ = nullptr;
  FormSections sections_;
  PictureField picture_{*this};
};

}  // namespace quorli
