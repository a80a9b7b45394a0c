/*
 * Lists the quiz banks of a channel, either to post one or to manage them. SetChannel starts a
 * visit and sets the mode, which then decides the bars, the buttons of the items and what a tap
 * does. In attach mode a tap leads through Attach to the server, and success stores the bank in
 * chosen_ and ends the screen with kOk. In manage mode a tap opens the bank in frame_, and the
 * right button offers a menu with editing, copying and deleting.
 */
#include "app/screens/quizzes/editor/edit_quiz_bank_ui.h"

#include <utility>

#include "app/backend/calls/quiz_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/list/option_list_ui.h"
#include "app/core/refusal_text.h"
#include "app/screens/quizzes/editor/list_changes.h"
#include "app/screens/quizzes/editor/quiz_frame_ui.h"
#include "texts/quizzes.h"

namespace quorli {

// Both modes start equal, so that GoBack leaves at once unless the user has switched. The bank
// posted in an earlier visit is forgotten.
void EditQuizBankUI::SetChannel(std::string channel_id, Mode mode, BankHandler on_posted_later) {
  channel_id_ = std::move(channel_id);
  on_posted_later_ = std::move(on_posted_later);
  first_mode_ = mode_ = mode;
  chosen_ = nullptr;
}

void EditQuizBankUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddMark("DotPanel", [](const QuizBankItem& item) { return item.bank->response_count > 0; });
  SetNoDataMessage("empty_quizzes", Text::NoQuizBanks, Text::NoQuizBanksHint);
  SetSource([this] { return getChannelQuizBankList(*GetGameCenter(), channel_id_); });
}

std::optional<PageBars> EditQuizBankUI::GetBars() {
  if (mode_ == Mode::kManage) {
    return PageBars{Text::ManageQuizBanks, {{OptionButton::kNew, [this] { Edit(nullptr); }}}};
  }
  return PageBars{Text::PostQuiz, {{OptionButton::kEdit, [this] { SwitchTo(Mode::kManage); }}}};
}

// After a switch from attaching to managing, the first step back returns to attaching and the
// second leaves the screen.
void EditQuizBankUI::GoBack() { mode_ == first_mode_ ? SlideBack() : SwitchTo(first_mode_); }

// The bars and the buttons of the items both depend on the mode, so both are brought up to date.
void EditQuizBankUI::SwitchTo(Mode mode) {
  mode_ = mode;
  UpdateBars();
  RefreshItems();
}

void EditQuizBankUI::FillItems() {
  for (const RefPtr<QuizBank>& bank : GetGameCenter()->quiz_banks) {
    AddItem(bank).button = mode_ == Mode::kManage ? ItemButton::kWorks : ItemButton::kNone;
  }
  SortItems([](const auto& a, const auto& b) { return a.bank->sort < b.bank->sort; });
}

void EditQuizBankUI::OnItemClick(QuizBankItem& item, int part) {
  // The handlers below hold the bank itself, as the item may be gone by the time they run.
  const RefPtr<QuizBank> bank = item.bank;
  if (mode_ == Mode::kAttach) return Attach(bank);
  if (part != kRightButton) return Edit(bank);
  ShowMenu({{Text::EditThisQuizBank, [this, bank] { Edit(bank); }},
            {Text::CopyQuizBank, [this, bank] { Copy(bank); }},
            {Text::DeleteQuizBank, [this, bank] { Delete(bank); }}},
           bank->name);
}

void EditQuizBankUI::Attach(const RefPtr<QuizBank>& bank) {
  // A bank without questions is turned down before the user is asked to confirm.
  if (bank->question_count == 0) return Tell(Text::PostedBankHasNoQuestions);
  Confirm(GetText(Text::AskPostQuizBank, bank->name), [this, bank] {
    // The wrapped handler works only during this visit, and its result tells whether it ran.
    const auto finish = DuringVisit([this, bank](const Reply& reply) {
      if (!reply.ok()) return Tell(ExplainFailure(reply, Text::QuizBankNotPosted));
      // Set before the screen ends, so that whoever receives kOk can read it with GetChosenBank.
      chosen_ = bank;
      SlideBack(DialogResult::kOk);
    });
    // If the user has left before the reply, a success goes to the handler given to SetChannel, so
    // the caller hears of the bank in one way or the other but not both. That handler is copied
    // here, because a later SetChannel replaces the member.
    updatePostQuizBank(*GetGameCenter(), bank->id, true)
        .Then([finish, bank, later = on_posted_later_](const Reply& reply) {
          if (!finish(reply) && reply.ok() && later) later(*bank);
        });
  });
}

void EditQuizBankUI::Edit(const RefPtr<QuizBank>& bank) {
  frame_->SetBank(bank.get(), channel_id_);
  SlideOutTo(*frame_);
}

// The chooser is emptied and filled at each call, so it offers the channels that are managed now.
// The channel's id is the key of its option, and this key becomes the target of the copy.
void EditQuizBankUI::Copy(const RefPtr<QuizBank>& bank) {
  channels_->SetTitle(GetText(Text::CopyQuizBankTo));
  channels_->ShowSearchPanel(false);
  channels_->SetShowImages(true);
  channels_->ClearOptions();
  for (const RefPtr<Channel>& channel : GetGameCenter()->GetManagedChannels()) {
    channels_->AddOption(channel->name, channel->id).record = channel;
  }
  ShowDialog(*channels_, [this, bank] {
    const std::string& target = channels_->GetChosenOption()->key;
    Await(cloneQuizBank(*GetGameCenter(), bank->id, target), [this](const Reply& reply) {
      if (!reply.ok()) return Tell(ExplainFailure(reply, Text::QuizBankNotCopied));
      ShowNotice(Text::QuizBankCopied);
      RefreshItems();
    });
  });
}

void EditQuizBankUI::Delete(const RefPtr<QuizBank>& bank) {
  ConfirmLoss(GetText(Text::AskDeleteQuizBank, Shorten(bank->name)),
              [this, bank] { AwaitDeletion(*this, delQuizBankList(*GetGameCenter(), bank->id)); });
}

}  // namespace quorli
