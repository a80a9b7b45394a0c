/*
 * Runs the bar in which a message is written: its text line, buttons, sticker area, recording and
 * plus menu. BindControls wires the controls, and what they produce ends as a draft in Submit,
 * which hands it to on_submit. Changes of text or mode meet in OnTextChanged, which refits the
 * height, picks the visible buttons and follows the name behind an "@". Changes of height end in
 * DockAtBottom, which puts the bar above the page's end or the keyboard and lets the owner follow.
 * Closing the stickers after a press elsewhere waits for Update.
 */
#include "app/screens/chat/compose/chat_input_ui.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "app/backend/game_center.h"
#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/screen/find_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/gifs/gif_list_ui.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/rich_edit.h"
#include "platform/image_file_dialog.h"
#include "texts/chat.h"
#include "texts/gifs.h"

namespace quorli {
namespace {

constexpr size_t kMostBytes = 30'000;  // that the server takes, in markup

// std::isspace is undefined for negative values, which bytes above 127 have where char is signed.
bool IsBlank(char c) { return std::isspace(static_cast<unsigned char>(c)); }

}  // namespace

void ChatInputUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  edit_ = Require<KW_RichEdit>("ChatEdit");
  // The handler reaches voice_ and stickers_ through UpdateEnterPanel, so the text must not change
  // before both are made below.
  edit_->on_text_changed = [this] { OnTextChanged(); };
  edit_->on_key_down = [this](KeyCode key) {
    const bool is_enter = key == KeyCode::kEnter;
    // An Enter that use_key_first took repeats while it is held. Without this, the repeat could
    // send the message.
    if (is_enter && is_enter_taken_) return true;
    if (use_key_first && use_key_first(key)) return is_enter_taken_ = is_enter, true;
    if (is_enter) Send();
    return is_enter;
  };
  edit_->on_key_up = [this](KeyCode key) { is_enter_taken_ &= key != KeyCode::kEnter; };
  KW_Control& panel = *Require("ChatPanel");
  edit_->SetPlate(&panel);
  panel.identify = [this](int, int) { return static_cast<KW_Control*>(edit_); };
  panel.on_mouse_up = [this, &panel](MouseButton button, int x, int y) {
    SetTypingMode(true);
    // From the panel's coordinates to the field's: x 30 in a panel at 40 is 18 in a field at 52.
    edit_->PlaceCaretAt(x + panel.left() - edit_->left(), y + panel.top() - edit_->top());
    if (button == MouseButton::kRight) edit_->OpenMenu();
  };
  OnClick("SendButton", [this] { Send(); });
  OnClick("ExpandButton", [this] { SetTypingMode(false); });
  const auto submit = [this](const std::vector<PickedFile>& files) { SubmitParts(files); };
  for (const char* name : {"PicButton", "PicCheckBox"}) {
    OnClick(name, [=, this] { PickFiles({.several = true, .videos = true}, submit); });
  }
  AddFeature(ChatFeature::kFile,
             {Text::SendFile, [=, this] { PickFiles({.any_file = true}, submit); }});
  for (const char* name : {"PlusButton", "PlusCheckBox"}) OnClick(name, [this] { ShowPlusMenu(); });
  OnClick("EmojiButton", [this] { ShowEmojiPanel(!shows_stickers_); });
  for (const char* name :
       {"SendButton", "MicButton", "EmojiButton", "ExpandButton", "PicButton", "PlusButton"}) {
    buttons_.push_back(Require(name));
  }
  // The panel has to come first: its height and visibility are read as those of the whole row.
  post_panel_ = {Require("PostPanel"), Require("PlusCheckBox"), Require("PicCheckBox")};
  // EmojiPagePanel has to come first, as ShowEmojiPanel measures the area from its top.
  for (const char* name : {"EmojiPagePanel", "EmojiListPanel", "DotLabel"}) {
    sticker_area_.push_back(Require(name));
  }
  voice_ = std::make_unique<VoiceInput>(*this);
  voice_->on_recorded = [this](const std::string& file, int length) {
    UpdateEnterPanel();
    SendVoice(file, length);
  };
  stickers_ = std::make_unique<StickerPanel>(*this);
  stickers_->on_sent = [this](const EmojiPreset& sticker) { SendSticker(sticker); };
  stickers_->on_gif_tab = [this] { PickGif(); };
  // With the caret in the text line, Enter sends the chosen sticker too.
  stickers_->on_selected = [this] {
    stickers_->HasSelected() ? SetTypingMode(true) : UpdateEnterPanel();
  };
  AddFeature(ChatFeature::kGif, {Text::SendGif, stickers_->on_gif_tab});
  BindEvents();
}

void ChatInputUI::BindEvents() {
  Handle<Point>(UIEventId::kPointerPressed, [this](Point point) {
    // Only noted here, and taken back by a press on the stickers; Update closes them once the
    // click is over.
    is_leaving_stickers_ = shows_stickers_ && !IsOnStickers(point);
    return false;
  });
  Handle(UIEventId::kTypingStarted, [this](const UIEvent&) {
    if (shows_enter_panel_) SetTypingMode(true);
    return shows_enter_panel_;
  });
  Listen({UIEventId::kKeyboardShown, UIEventId::kKeyboardHidden}, [this](const UIEvent& event) {
    const int height = event.id == UIEventId::kKeyboardShown ? static_cast<int>(event.value) : 0;
    if (std::exchange(soft_keyboard_height_, height) != height) FitHeight();
  });
  Listen(UIEventId::kEditFocusChanged, [this](const UIEvent& event) {
    const auto* const field = event.Data<const KW_EditBase*>();
    // A dialog takes the focus for a while.
    if (field && *field == edit_ && IsEnabled()) SetTypingMode(edit_->focused());
  });
}

void ChatInputUI::OnVisibleChanged(bool visible) {
  ShowEmojiPanel(false);
  voice_->Show(false);
  soft_keyboard_height_ = 0;
  if (!visible) return;
  // Reset before SetTypingMode, which would otherwise adopt the name left from the last time and
  // tell on_mention_typed that it has ended.
  told_name_.reset();
  SetTypingMode(false);
}

void ChatInputUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (line_height_ == 0) SetTop(Require("TopLine")->top());
  line_height_ = edit_->line_height();
  // A hidden bar is fitted later, when OnVisibleChanged reaches FitHeight through SetTypingMode.
  if (IsVisible()) FitHeight();
}

// --- Place ---

Point ChatInputUI::GetDefaultPosition() const {
  const Rect page = MainFrameUI::GetPageRect();
  const int keyboard_top = manager().GetScreenSize().height - soft_keyboard_height_;
  // On a screen 800 high with the page ending at 740, a keyboard of 300 leaves 500, so a bar of 60
  // stands at 440. Without the keyboard the page's end counts, and it stands at 680.
  return {page.left, std::min(page.bottom, keyboard_top) - client_size().height};
}

void ChatInputUI::DockAtBottom() {
  auto* const owner = static_cast<CustomUI*>(parent());
  if (owner && owner->IsSliding()) return;
  MoveToDefaultPosition();
  if (on_resized) return on_resized();
  const Point position = GetPosition();
  if (owner) owner->SetPosition(position.x, position.y - owner->client_size().height);
}

// It goes where its owner goes.
void ChatInputUI::Update(float seconds) {
  CustomUI::Update(seconds);
  if (shows_stickers_) stickers_->Update();
  if (is_leaving_stickers_ && !IsClickUnderWay()) ShowEmojiPanel(false);
  // The send button outlasts an empty line while the pointer is on it, and no handler here hears
  // the pointer leave, so this is asked at each update.
  if (Require("SendButton")->visible() && !HasMessage()) UpdateEnterPanel();
  // Only sideways: the height comes from DockAtBottom, which places the owner by the bar.
  if (parent()) SetPosition(parent()->GetPosition().x, GetPosition().y);
}

// A longer text scrolls, so that the conversation stays in view.
void ChatInputUI::FitHeight() {
  constexpr int kMaxLines = 6;
  const int lines = is_typing_ ? std::min(edit_->line_count(), kMaxLines) : 1;
  const int room = GetDefaultPosition().y - MainFrameUI::GetPageRect().top;
  // With lines of 20 and a field 20 high, three lines want 40 more, and nine want 100, as six is
  // the most. Back at one line the value is negative and the field shrinks. The room is what lies
  // free on the page above the bar.
  const int wanted = std::max(lines, 1) * line_height_ - edit_->height();
  const int growth = GrowPanel(*edit_, std::min(wanted, room), line_height_);
  // The line grows downwards within the bar, so the buttons move by what it really gained; docking
  // then lifts the whole bar.
  for (KW_Control* button : buttons_) button->MoveBy(0, growth);
  DockAtBottom();
}

void ChatInputUI::SetTypingMode(bool is_typing) {
  is_typing = is_typing && !voice_->IsRecording();
  is_typing_ = is_typing;
  if (is_typing) voice_->Show(false);  // its button stands in place of the line
  edit_->SetPickable(is_typing);
  KW_Control* const neighbour = Require(is_typing ? "ExpandButton" : "PicButton");
  MoveLineTo(neighbour->right());
  KW_Desktop& desktop = manager().desktop();
  // Read before anything changes: UpdateEnterPanel hides ExpandButton further down, and only after
  // that is PicButton there to take the focus.
  const bool has_left_backwards = desktop.focus() == Require("ExpandButton");
  if (is_typing) {
    edit_->SetFocus();
  } else if (desktop.focus() == edit_) {
    desktop.SetFocus(nullptr);
  }
  OnTextChanged();
  if (!is_typing) edit_->scrollbar().SetValue(0);
  if (has_left_backwards && !is_typing) neighbour->SetFocus();  // in place of the one that hides
}

// The line begins there, and ends where it did.
void ChatInputUI::MoveLineTo(int left) {
  KW_Control& panel = *Require("ChatPanel");
  // Both get the same shift at their left edge. From 120 to 40, each becomes 80 wider, as the
  // right edges stay.
  const int way = left - panel.left();
  for (KW_Control* control : {&panel, static_cast<KW_Control*>(edit_)}) {
    const Rect& place = control->bounds();
    control->SetBounds({place.left + way, place.top, place.right, place.bottom});
  }
}

// --- Rows ---

void ChatInputUI::ShowEnterPanel(bool show) {
  // The flag changes before SetTypingMode, as UpdateEnterPanel reads it there to show or hide the
  // row.
  if (std::exchange(shows_enter_panel_, show) == show) return;
  SetTypingMode(false);
  // With a single line, it is as high as the other row.
  LiftUpperRows(post_panel_.front()->height() * (show ? 1 : -1));
}

void ChatInputUI::ShowPostPanel(bool show) {
  if (post_panel_.front()->visible() == show) return;
  for (KW_Control* control : post_panel_) control->SetVisible(show);
  LiftUpperRows(post_panel_.front()->height() * (show ? 1 : -1));
}

void ChatInputUI::LiftUpperRows(int distance) {
  for (const auto& object : project().objects()) {
    KW_Control& control = object->control();
    // The background isn't moved but stretched by SetTop, and the lower row keeps its place. A
    // negative distance lets the others down again.
    const bool stays = &control == &context().anchor->control() ||
                       std::ranges::find(post_panel_, &control) != post_panel_.end();
    if (!stays) control.MoveBy(0, -distance);
  }
  SetTop(Require("TopLine")->top());
  DockAtBottom();
}

bool ChatInputUI::HasMessage() const { return !edit_->IsEmpty() || stickers_->HasSelected(); }

void ChatInputUI::UpdateEnterPanel() {
  // Whoever has sent a message and clicks again doesn't want to record, so the microphone comes
  // only when the pointer has left.
  const KW_Control& send = *Require("SendButton");
  const bool is_on_button = send.visible() && manager().desktop().hover() == &send;
  // Nothing takes the place of a message that is being recorded.
  const bool may_send = (HasMessage() || is_on_button) && !voice_->IsRecording();
  voice_->Show(shows_enter_panel_ && !may_send);
  const std::pair<const char*, bool> conditions[] = {
      {"ChatPanel", !voice_->IsOffered()},
      {"ChatEdit", true},
      {"EmojiButton", true},
      {"ExpandButton", is_typing_},
      {"PicButton", !is_typing_},
      {"PlusButton", !is_typing_},
      {"SendButton", may_send},
  };
  for (const auto& [name, holds] : conditions)
    Require(name)->SetVisible(shows_enter_panel_ && holds);
}

// --- Text ---

RoomDraft ChatInputUI::GetDraft() const {
  return edit_->text().empty() ? RoomDraft() : RoomDraft{edit_->text(), mentions_};
}

void ChatInputUI::SetDraft(RoomDraft draft) {
  mentions_ = std::move(draft.mentions);
  edit_->SetText(draft.text);
  edit_->SetCaret(edit_->text().size());
  OnTextChanged();
}

void ChatInputUI::OnTextChanged() {
  FitHeight();
  UpdateEnterPanel();
  TellTypedName();
}

// What couldn't be sent keeps the sticker back, too.
void ChatInputUI::Send() {
  SendText();
  if (edit_->IsEmpty()) stickers_->SendSelected();
}

void ChatInputUI::SendText() {
  if (edit_->IsEmpty()) return;
  // Sending may come while the caret is still in a name, and MarkupLinks needs its member among
  // the mentions.
  AdoptTypedName();
  ChatMessageDraft draft;
  draft.text = MarkupLinks(TrimBlanks(edit_->text()), mentions_, &draft.tagged_users);
  // The limit counts the markup, which can be longer than what was typed. A text that is too long
  // stays in the line.
  if (!CheckForm({{draft.text.size() <= kMostBytes, Text::MessageTooLong}})) return;
  // Blanks alone are cleared without a message. Anything else stays in the line when nobody takes
  // it.
  if (draft.text.empty() || Submit(std::move(draft))) edit_->Clear();
}

bool ChatInputUI::Submit(const ChatMessageDraft& draft) {
  if (on_submit) on_submit(draft);
  // Tells only that there is a handler, not what it made of the draft.
  return on_submit != nullptr;
}

// --- Mentions ---

// The caret stands behind the sign, and not behind the name's end.
std::optional<ChatInputUI::TypedName> ChatInputUI::FindTypedName() const {
  const std::string& text = edit_->text();
  const size_t caret = edit_->caret();
  // In "hi @bob x" with the caret at 5, the sign is at 3 and the next blank at 7, so the name runs
  // from 3 to 7. At 8 the caret is past its end and there is none. At 0 nothing stands before the
  // caret, and caret - 1 would wrap around.
  const size_t start = caret == 0 ? std::string::npos : text.rfind('@', caret - 1);
  if (start == std::string::npos) return std::nullopt;
  const auto end = std::find_if(text.begin() + start, text.end(), IsBlank) - text.begin();
  if (static_cast<size_t>(end) < caret) return std::nullopt;
  return TypedName{start, static_cast<size_t>(end)};
}

void ChatInputUI::TellTypedName() {
  std::optional<std::string> name;
  if (const auto typed = is_typing_ ? FindTypedName() : std::nullopt) {
    // A sign alone gives an empty name, which isn't the same as none.
    name = edit_->text().substr(typed->start + 1, typed->end - typed->start - 1);
  }
  // Must come before told_name_ is replaced, as that is the name it looks up.
  if (!name) AdoptTypedName();
  if (std::exchange(told_name_, name) != name && on_mention_typed) on_mention_typed(name);
}

// Whoever types all of a name means that member, also without choosing from the list.
void ChatInputUI::AdoptTypedName() {
  if (!told_name_ || !find_mention) return;
  if (std::optional<Mention> mention = find_mention(*told_name_)) {
    mentions_.push_back(*std::move(mention));
  }
}

void ChatInputUI::InsertMention(const Mention& mention) {
  SetTypingMode(true);
  mentions_.push_back(mention);
  // The blank ends the name for FindTypedName, so the caret behind it is no longer in one.
  edit_->InsertText("@" + mention.name + " ");
}

void ChatInputUI::CompleteMention(const Mention& mention) {
  if (const auto typed = FindTypedName()) {
    std::string text = edit_->text();
    text.erase(typed->start, typed->end - typed->start);
    edit_->SetText(text);
    // InsertText writes at the caret, so it goes where the sign was: "hi @bo" becomes "hi " with
    // the caret at 3, then "hi @bob ".
    edit_->SetCaret(typed->start);
  }
  InsertMention(mention);
}

// --- Stickers ---

void ChatInputUI::ShowEmojiPanel(bool show) {
  // Also when nothing else changes, so that no later update closes what is asked for now.
  is_leaving_stickers_ = false;
  if (show == shows_stickers_) return;
  shows_stickers_ = show;
  const KW_Control& line = *Require("TopLine");
  const KW_Control& tabs = *sticker_area_.front();
  // With the field at 300 and the tabs at 40, the top moves by 260, say from 290 to 30, and back
  // by the same when they close.
  const int height = edit_->top() - tabs.top();
  SetTop(line.top() + (show ? -height : height));
  for (KW_Control* control : sticker_area_) control->SetVisible(show);
  if (show) {
    stickers_->Open();
  } else {
    stickers_->Close();
  }
  DockAtBottom();
}

// The background begins there, and what it covers is the bar.
void ChatInputUI::SetTop(int top) {
  KW_Control& background = context().anchor->control();
  // The bottom edge stays, so the client height changes with the top, and the bar must be docked
  // afterwards.
  background.SetBounds({background.left(), top, background.right(), background.bottom()});
  Require("TopLine")->SetTop(top);
  SetAnchorPoint(background.left(), top);
  SetClientSize(background.width(), background.height());
}

bool ChatInputUI::ShowEmojiByKey(std::string_view image_path) {
  return stickers_->Show(image_path);
}

void ChatInputUI::SendSticker(const EmojiPreset& sticker) {
  ChatMessageDraft draft(ContentType::kSticker);
  // Only a pointer: the preset must live until MakeEntry has read its name and picture.
  draft.emoji = &sticker;
  ShowEmojiPanel(false);
  Submit(std::move(draft));
}

void ChatInputUI::PickGif() {
  ShowEmojiPanel(false);
  ShowDialog(*gifs_, [this] {
    ChatMessageDraft draft(ContentType::kAnimation);
    draft.content = gifs_->picked_file();
    Submit(std::move(draft));
  });
}

// A press elsewhere closes them, unless it takes a name from the list of members, which belongs to
// the same screen as the bar. Words can be added to a chosen sticker.
bool ChatInputUI::IsOnStickers(Point point) const {
  const KW_Control* const pressed = manager().desktop().ControlAt(point.x, point.y);
  const UI* const screen = manager().FindUIByControl(pressed);
  const bool is_on_line = pressed == edit_ || pressed == Require("ChatPanel");
  return screen && screen->parent() == parent() && (!is_on_line || stickers_->HasSelected());
}

// What stands on the bar moves when the stickers close. Until then the click meets what it was
// aimed at, and its menu stands beside that.
bool ChatInputUI::IsClickUnderWay() const {
  const auto* const menu = FindScreen<ClipboardMenuUI>(manager());
  return manager().desktop().pressed() || (menu && menu->IsVisible()) || manager().IsAnyLeaving();
}

// --- Voice and pictures ---

// The room keeps the text as a draft.
std::string ChatInputUI::GetInput() const { return voice_->IsRecording() ? "voice" : ""; }

void ChatInputUI::SendVoice(const std::string& file, int milliseconds) {
  constexpr int kShortest = 500;
  // A recording of exactly 500 is still too short; 501 is sent.
  if (milliseconds <= kShortest) return ShowNotice(quorli::GetText(Text::RecordingTooShort));
  ChatMessageDraft draft(ContentType::kVoice);
  draft.file_path = file;
  draft.value = milliseconds;
  Submit(std::move(draft));
}

void ChatInputUI::SubmitParts(const std::vector<PickedFile>& files) {
  // MakeDraft takes the first file without asking, so an empty choice ends here.
  if (!files.empty()) Submit(MakeDraft(files));
}

// --- The plus menu ---

void ChatInputUI::SetFeatureEnabled(ChatFeature feature, bool enabled) {
  // kVote is the third entry, so its bit is 1 << 2, or 4; switching it off turns 0xffff into
  // 0xfffb.
  const uint32_t bit = 1u << static_cast<int>(feature);
  feature_mask_ = enabled ? feature_mask_ | bit : feature_mask_ & ~bit;
}

bool ChatInputUI::IsFeatureOn(ChatFeature feature) const {
  return feature_mask_ & GetGameCenter()->feature_mask & (1u << static_cast<int>(feature));
}

void ChatInputUI::ShowPlusMenu() {
  std::vector<MenuAction> entries;
  // The map is sorted by ChatFeature, so the order of the AddFeature calls doesn't matter. A
  // feature whose bit is on but that nobody added has no entry.
  for (const auto& [feature, entry] : features_) {
    if (IsFeatureOn(feature)) entries.push_back(entry);
  }
  ShowMenu(std::move(entries), Text::SendWhat);
}

}  // namespace quorli
