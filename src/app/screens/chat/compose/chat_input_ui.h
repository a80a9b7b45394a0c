#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/core/markup_links.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/compose/voice_input.h"
#include "app/screens/stickers/sticker_panel.h"

namespace quorli {

class GIFListUI;
class KW_RichEdit;

// The entries of the plus menu, in their order. Each is a bit of the feature masks.
enum class ChatFeature {
  kFile,
  kGif,
  kVote,
  kStock,
  kMarketIndex,
  kCounterIndex,
  kQuizBanks,
  kNewLiveStream,
  kNewClass,
};

// The bar in which messages are written, at the bottom of the page. Its parent stands on it.
//
// The line is written in once it has been pressed; until then the buttons have the room beside it.
class ChatInputUI : public CustomUI {
 public:
  const char* GetClassName() const override { return "ChatInputUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;
  Point GetDefaultPosition() const override;

  // The bar's height has changed. Without this function the parent is moved, to stand on the bar.
  std::function<void()> on_resized;
  // Returns whether the key is taken from the text field.
  std::function<bool(KeyCode key)> use_key_first;
  std::function<void(const ChatMessageDraft&)> on_submit;
  // The name after "@" that is being written, or none any more.
  std::function<void(const std::optional<std::string>&)> on_mention_typed;
  // Returns who has that name, when it can only be one.
  std::function<std::optional<Mention>(const std::string& name)> find_mention;

  RoomDraft GetDraft() const;
  void SetDraft(RoomDraft draft);
  void SetTypingMode(bool is_typing);
  // The row with the line, and below it the one with buttons only. The bar grows upwards.
  void ShowEnterPanel(bool show);
  void ShowPostPanel(bool show);
  void ShowEmojiPanel(bool show);
  bool ShowsEmojiPanel() const { return shows_stickers_ && !is_leaving_stickers_; }
  // Turns the panel to a sticker. False when it isn't there.
  bool ShowEmojiByKey(std::string_view image_path);
  // At the caret. They will hear of the message.
  void InsertMention(const Mention& mention);
  // The same in place of the name that is being written.
  void CompleteMention(const Mention& mention);
  // Sends the files as one message.
  void SubmitParts(const std::vector<PickedFile>& files);

  // --- The plus menu ---
  void AddFeature(ChatFeature feature, MenuAction entry) { features_[feature] = std::move(entry); }
  void SetFeatureEnabled(ChatFeature feature, bool enabled);
  // The store's mask must allow it too.
  bool IsFeatureOn(ChatFeature feature) const;
  void ShowPlusMenu();

 protected:
  std::string GetInput() const override;

 private:
  // A name after "@" that is being written, with the sign, in bytes.
  struct TypedName {
    size_t start;
    size_t end;
  };

  void BindEvents();
  void DockAtBottom();
  void FitHeight();
  void SetTop(int top);
  void LiftUpperRows(int distance);
  bool HasMessage() const;
  void UpdateEnterPanel();
  void MoveLineTo(int left);
  void OnTextChanged();
  std::optional<TypedName> FindTypedName() const;
  void TellTypedName();
  void AdoptTypedName();
  void Send();
  void SendText();
  void SendSticker(const EmojiPreset& sticker);
  void PickGif();
  bool IsOnStickers(Point point) const;
  bool IsClickUnderWay() const;
  void SendVoice(const std::string& file, int milliseconds);
  // Whether somebody has taken it.
  bool Submit(const ChatMessageDraft& draft);

  KW_RichEdit* edit_ = nullptr;
  std::vector<KW_Control*> buttons_;  // those that stay beside the last line
  int line_height_ = 0;
  bool is_typing_ = false;
  bool is_enter_taken_ = false;  // by use_key_first, while it is held
  bool shows_enter_panel_ = true;
  std::vector<KW_Control*> post_panel_;  // with its buttons
  int soft_keyboard_height_ = 0;
  std::unique_ptr<VoiceInput> voice_;
  std::unique_ptr<StickerPanel> stickers_;
  std::vector<KW_Control*> sticker_area_;
  bool shows_stickers_ = false;
  bool is_leaving_stickers_ = false;  // with the click that is under way
  LazyScreen<GIFListUI> gifs_{*this};
  std::map<ChatFeature, MenuAction> features_;
  uint32_t feature_mask_ = 0xffff;
  std::vector<Mention> mentions_;
  std::optional<std::string> told_name_;
};

}  // namespace quorli
