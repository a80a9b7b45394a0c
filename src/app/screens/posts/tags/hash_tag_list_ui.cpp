#include "app/screens/posts/tags/hash_tag_list_ui.h"

#include <algorithm>

#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/screens/posts/tags/hash_tag_frame_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/posts.h"

namespace quorli {
namespace {

enum Part { kDelete = kFirstOwnPart, kFinish };

}  // namespace

void HashTagListUI::SetChannel(RefPtr<Channel> channel, Mode mode) {
  channel_ = std::move(channel);
  mode_ = channel_->IsManagedByUser() ? mode : Mode::kPick;
  is_editing_ = mode_ == Mode::kEdit;
}

void HashTagListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_box", Text::NoTags, Text::NoTagsHint);
  SetSource([this] { return getHashTagList(*GetGameCenter(), channel_->id); });
  AddLabel("HashLabel", [](const TagItem&) { return "#"; });
  AddMark("CheckMark",
          [this](const TagItem& item) { return !is_editing_ && item.tag->id == chosen_tag_id; });
  AddButton(kDelete, "DeleteButton",
            [this](const TagItem& item) { return is_editing_ && item.tag != edited_; });
  AddButton(kFinish, "FinishButton", [this](const TagItem& item) { return item.tag == edited_; });
  EnableDragOrder(&TagItem::seq, [this](TagItem& item, float seq) {
    Opened<HashTag> opened = *item.tag;
    HashTag moved = opened;
    moved.seq = item.seq = seq;
    Submit(opened, moved);
  });

  edit_ = Require<KW_Edit>("TagEdit");
  edit_->on_key_down = [this](KeyCode key) {
    if (key == KeyCode::kEnter) FinishEdit(/*save=*/true);
    return key == KeyCode::kEnter;
  };
  Handle<Point>(UIEventId::kContextMenuRequested, [this](Point point) {
    const RefPtr<ListItem> item = list().FindMeant(point).item;
    if (!item || !is_editing_ || edited_) return false;
    StartEdit(static_cast<TagItem&>(*item).tag);
    return true;
  });
  EachFrame([this](float) { PlaceEdit(); });
  WhenLeft([this] {
    edited_ = nullptr;
    edit_->Hide();
  });
}

std::optional<PageBars> HashTagListUI::GetBars() {
  if (is_editing_) return PageBars{Text::ManageTags, {{OptionButton::kNew, [this] { AddTag(); }}}};
  PageBars bars{Text::ChooseTag};
  if (channel_->IsManagedByUser()) {
    bars.buttons.push_back({OptionButton::kEditTags, [this] { SetEditMode(true); }});
  }
  bars.buttons.push_back(
      {OptionButton::kAction, [this] { SlideBack(DialogResult::kOk); }, Text::Done});
  return bars;
}

void HashTagListUI::GoBack() {
  if (edited_) return FinishEdit(/*save=*/false);
  if (is_editing_ && mode_ == Mode::kPick) return SetEditMode(false);
  SlideBack();
}

void HashTagListUI::SetEditMode(bool is_editing) {
  is_editing_ = is_editing;
  UpdateBars();
  RefreshItems();
}

void HashTagListUI::FillItems() {
  std::vector<RefPtr<HashTag>> tags = GetSortedTags(*channel_);
  if (edited_ && edited_->id.empty()) tags.push_back(edited_);
  for (const RefPtr<HashTag>& tag : tags) {
    TagItem& item = AddItem(tag);
    if (tag == edited_) continue;
    item.left_text = tag->text;
    if (is_editing_) item.button = ItemButton::kWorks;
  }
}

void HashTagListUI::OnItemClick(TagItem& item, int part) {
  const RefPtr<HashTag> tag = item.tag;
  if (!is_editing_) {
    chosen_tag_id = tag->id == chosen_tag_id ? "" : tag->id;
  } else if (edited_) {
    if (part == kFinish || tag != edited_) FinishEdit(/*save=*/part == kFinish);
  } else if (part == kDelete) {
    AskToDelete(tag);
  } else if (part == kWholeItem) {
    StartEdit(tag);
  }
}

// --- Typing a tag ---

std::string HashTagListUI::GetInput() const {
  return edited_ && edit_->text() != edited_->text ? edit_->text() : "";
}

void HashTagListUI::AddTag() {
  const auto tag = MakeRef<HashTag>();
  for (const RefPtr<HashTag>& other : channel_->hashtag_list) {
    tag->seq = std::max(tag->seq, other->seq);
  }
  tag->seq += 1;
  StartEdit(tag);
  ScrollToEnd();
}

void HashTagListUI::StartEdit(const RefPtr<HashTag>& tag) {
  edited_ = tag;
  opened_ = *tag;
  RefreshItems();
  edit_->SetText(tag->text);
  edit_->SetCaret(tag->text.size());
  edit_->Show();
  edit_->SetFocus();
  PlaceEdit();
}

void HashTagListUI::PlaceEdit() {
  for (const TagItem& item : items()) {
    if (item.tag == edited_) edit_->SetTop(list().GetPlace(item, *Require("LeftLabel")).top);
  }
}

// The store's tag changes only when the server has agreed.
void HashTagListUI::FinishEdit(bool save) {
  HashTag tag = opened_;
  tag.text = TrimBlanks(edit_->text());
  if (save && !tag.text.empty()) {
    const bool is_taken = std::ranges::any_of(channel_->hashtag_list, [&](const auto& other) {
      return other != edited_ && other->text == tag.text;
    });
    if (is_taken) return Tell(Text::TagExists, [this] { edit_->SetFocus(); });
    Submit(opened_, tag);
  }
  edited_ = nullptr;
  edit_->Hide();
  RefreshItems();
}

// --- The server ---

void HashTagListUI::Submit(Opened<HashTag>& opened, const HashTag& tag) {
  Await(SaveChanges(channel_, opened, tag), [this](const Reply& reply) {
    if (!reply.ok()) Tell(ExplainFailure(reply, Text::TagNotSaved));
    RefreshItems();
  });
}

void HashTagListUI::AskToDelete(const RefPtr<HashTag>& tag) {
  ConfirmLoss(GetText(Text::AskDeleteTag, tag->text), [this, tag] {
    Await(removeHashTag(*GetGameCenter(), *channel_, *tag), [this](const Reply& reply) {
      if (!reply.ok()) Tell(ExplainFailure(reply, Text::TagNotRemoved));
      RefreshItems();
    });
  });
}

}  // namespace quorli
