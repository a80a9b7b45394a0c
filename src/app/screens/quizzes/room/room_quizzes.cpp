/*
 * Ties a chat session to the quiz pages. A manager posts a bank as an invitation with a link; the
 * link, or a pick from the posted banks, leads to Start, and the callback given there shares the
 * result with a link of its own. OnLink remembers the message's channel, which a board needs for
 * naming the room and for sending the result.
 */
#include "app/screens/quizzes/room/room_quizzes.h"

#include <string_view>

#include "app/backend/game_center.h"
#include "app/screens/channels/options/function_menu.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "app/screens/chat/session/conversation.h"
#include "app/screens/chat/session/message_menu.h"
#include "app/screens/posts/board/post_actions.h"
#include "app/screens/quizzes/editor/edit_quiz_bank_ui.h"
#include "app/screens/quizzes/room/quiz_bank_history_ui.h"
#include "app/screens/quizzes/thread/chat_quiz_ui.h"
#include "kit/base/text_convert.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

constexpr std::string_view kLinkPrefix = "quiz:";

// The id stands before the first comma, where OnLink cuts, so a title may contain commas but an id
// may not.
std::string MakeLink(const std::string& bank_id, const std::string& title) {
  return GetText(Text::QuizLink, EscapeHtml(bank_id + "," + title), GetText(Text::StartQuiz));
}

std::string MakeInvitation(const QuizBank& bank) {
  return GetText(Text::QuizInvitation, EscapeHtml(bank.name), bank.question_count) +
         MakeLink(bank.id, bank.name);
}

ChatMessageDraft MakeMessage(const std::string& markup) {
  ChatMessageDraft message;
  message.text = markup;
  return message;
}

}  // namespace

RoomQuizzes::RoomQuizzes(ChatSessionUI& screen)
    : SessionPart(screen), quiz_(screen), banks_(screen), history_(screen) {
  // The FunctionMenu has to be among the session's parts by now, while PostActions may be absent.
  screen.FindPart<FunctionMenu>()->SetAction(ChannelFunction::kQuizRanks,
                                             [this] { ShowPostedBanks(); });
  if (auto* const board = screen.FindPart<PostActions>()) {
    board->OfferToPublish({Text::PostQuiz, [this] { ChooseBankToPost(); }});
  }
  // A refresh goes through OnOpened again, so the feature follows whether a manager is signed in
  // at that time.
  screen.Listen(UIEventId::kRefreshRequested, [this] { OnOpened(); });
}

void RoomQuizzes::OnOpened() {
  Composer* const composer = screen_.FindPart<Composer>();
  if (!composer) return;
  ChatInputUI& input = composer->input();
  input.AddFeature(ChatFeature::kQuizBanks, {Text::PostQuiz, [this] { ChooseBankToPost(); }});
  input.SetFeatureEnabled(ChatFeature::kQuizBanks, screen_.IsManagerSignedIn());
}

bool RoomQuizzes::OnLink(MessageItem& item, const std::string& link) {
  if (!link.starts_with(kLinkPrefix)) return false;
  const std::string_view target = std::string_view(link).substr(kLinkPrefix.size());
  // Set before Start, which already builds the room's name from it.
  linked_from_ = GetGameCenter()->channels.FindById(item.record.channel_id());
  // "quiz:b7,Capitals" starts b7. Without a comma, find gives npos and the whole rest is taken as
  // the id.
  Start(screen_, std::string(target.substr(0, target.find(','))));
  return true;
}

void RoomQuizzes::ChooseBankToPost() {
  const auto announce = [](const QuizBank& bank) { return MakeMessage(MakeInvitation(bank)); };
  // The callback for SetChannel holds this sender and not the session page; the one for SlideOutTo
  // uses the page and reads the chosen bank only when it runs.
  const auto share_later = screen_.GetLateSender();
  banks_->SetChannel(screen_.channel()->id, EditQuizBankUI::Mode::kAttach,
                     [=](const QuizBank& bank) { share_later(announce(bank)); });
  screen_.SlideOutTo(*banks_,
                     [=, this] { screen_.ShareDraft(announce(*banks_->GetChosenBank())); });
}

void RoomQuizzes::ShowPostedBanks() {
  history_->SetChannel(screen_.channel()->id);
  // Slides out from the history, not from the session, as the history is the page in front then.
  history_->on_picked = [this](const QuizBank& bank) { Start(*history_, bank.id); };
  screen_.SlideOutTo(*history_);
}

// Where results are shared.
std::string RoomQuizzes::GetRoomName() const {
  if (!screen_.is_board()) return screen_.conversation().GetTitle();
  return (linked_from_ ? linked_from_->name : "") + GetText(Text::Chats);
}

void RoomQuizzes::Start(CustomUI& from, const std::string& bank_id) {
  quiz_->SetTitle("");  // its own comes with the questions; a link may claim another
  quiz_->SetBank(bank_id, ChatQuizUI::Mode::kRoom);
  quiz_->SetRoomName(GetRoomName());
  // The title is read when the quiz comes back, because it arrives with the questions, long after
  // SetTitle("") above.
  from.SlideOutTo(*quiz_, [this] {
    const std::string title = quiz_->GetTitle();
    ShareResult(GetText(Text::SharedQuizResult, EscapeHtml(title), quiz_->run().CountRight(),
                        quiz_->run().CountWrong()) +
                MakeLink(quiz_->bank_id(), title));
  });
}

// The result of a posted quiz goes into the channel's room.
void RoomQuizzes::ShareResult(const std::string& markup) {
  const ChatMessageDraft draft = MakeMessage(markup);
  if (!screen_.is_board()) return screen_.ShareDraft(draft);
  // A board has no conversation of its own to share into, so without a known channel nothing is
  // sent.
  if (!linked_from_) return;
  // The entries are made for each room from a copy of the draft, which doesn't depend on this
  // call's local one.
  screen_.FindPart<MessageMenu>()->channel_picker().SendToRooms(
      {linked_from_}, [draft](const OutboxAddress& room) { return MakeEntries(room, draft); });
}

}  // namespace quorli
