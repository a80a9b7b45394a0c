/*
 * Sets up a class's stream and waits until it runs. Opening the dialog fetches the encoder's
 * settings for display and copying. Submitting switches the stream on, and each reply either
 * finishes the dialog or sets a countdown that Update runs down before asking again. SetWaiting
 * resets that countdown and the number of polls, so each attempt starts afresh.
 */
#include "app/screens/classes/editor/live_select_ui.h"

#include <utility>

#include "app/backend/calls/stream_calls.h"
#include "app/backend/game_center.h"
#include "app/core/copy_text.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "platform/web_address.h"
#include "texts/classes.h"

namespace quorli {
namespace {

// The pause is counted from a reply to the next call. With 15 polls after the first call, the
// dialog waits at least 30 seconds before it goes ahead.
constexpr float kSecondsBetweenPolls = 2;
constexpr int kMaxPolls = 15;

// Controls are numbered from 1 and the data from 0, so index 0 gives "NameLabel1".
std::string Numbered(const char* name, size_t index) { return name + std::to_string(index + 1); }

}  // namespace

void LiveSelectUI::SetSchedule(const RefPtr<Schedule>& schedule, Purpose purpose) {
  schedule_ = schedule;
  purpose_ = purpose;
}

void LiveSelectUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  source_.Bind(*this, {"EncoderButton", "AddressButton"});
  auto* const address = Require<KW_Edit>("URLEdit");
  // Typing an address selects that source, so the user needn't press its button as well.
  address->on_text_changed = [this] { source_.Select(kAddress); };
  LinkFields({address}, [this] { Submit(); });
  for (size_t i = 0; i < ingest_.size(); ++i) {
    // The four captions must have consecutive ids, in the order of IngestData.
    Require<KW_Label>(Numbered("NameLabel", i))
        ->SetCaption(GetText(Text::IngestAddress + static_cast<int>(i)));
    OnClick(Numbered("CopyButton", i), [this, i] { CopyText(*this, ingest_[i]); });
  }
  OnClick("ShareButton", [this] { Offer(Text::AskCopyIngestData, [this] { CopyAll(); }); });
  OnClick("SubmitButton", [this] { Submit(); });
  OnClick("BasePanel", [this] { Dismiss(); });
}

// Switching the stream off is the call that fetches the encoder's settings.
void LiveSelectUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  // Runs on closing as well as on opening, so the settings of one class aren't left on display for
  // the next.
  ShowIngestData({});
  if (!visible) return;
  Require<KW_Edit>("URLEdit")->SetText("");
  // Comes after the text is cleared, because a change of the text selects the address as source.
  source_.Select(RadioGroup::kNone);
  SetWaiting(false);
  AwaitStep(setLiveStreamStatus(*GetGameCenter(), *schedule_, false, ""),
            [this](const Reply& reply) {
              if (!reply.ok()) return ShowNotice(ExplainFailure(reply, Text::NoIngestData));
              // The settings are read from the schedule, which the call has brought up to date,
              // and not from the reply.
              const Schedule& known = *schedule_;
              ShowIngestData({known.upload_url, known.upload_key, known.account, known.passwd});
            });
}

// --- The encoder's settings ---

void LiveSelectUI::ShowIngestData(IngestData data) {
  ingest_ = std::move(data);
  for (size_t i = 0; i < ingest_.size(); ++i) {
    Require<KW_Label>(Numbered("ValueLabel", i))->SetCaption(ingest_[i]);
    Require(Numbered("CopyButton", i))->SetVisible(!ingest_[i].empty());
  }
  // Copying everything is offered only when there is an address, the first entry, since the rest
  // is of no use without it.
  Require("ShareButton")->SetVisible(!ingest_.front().empty());
}

void LiveSelectUI::CopyAll() {
  std::string lines;
  for (size_t i = 0; i < ingest_.size(); ++i) {
    lines += GetText(Text::IngestAddress + static_cast<int>(i)) + " " + ingest_[i] + "\n";
  }
  CopyText(*this, lines);
}

// --- Waiting for the stream ---

void LiveSelectUI::Submit() {
  // The Enter key in the address field leads here too, so disabling the button alone wouldn't stop
  // a second attempt.
  if (is_waiting_) return;
  if (source_.selected() == RadioGroup::kNone) return Tell(Text::ChooseStreamSource);
  const bool has_address = source_.selected() == kAddress;
  const std::string address(has_address ? TrimBlanks(Require<KW_Edit>("URLEdit")->text()) : "");
  if (has_address && !IsWebAddress(address)) return Tell(Text::EnterStreamAddress);
  // Has to precede the call, since it sets the polls to 0 and the reply compares them with the
  // limit.
  SetWaiting(true);
  SwitchOn(address);
}

// An encoder that takes too long may still come, so the class goes ahead without it.
void LiveSelectUI::SwitchOn(const std::string& address) {
  AwaitStep(
      setLiveStreamStatus(*GetGameCenter(), *schedule_, true, address),
      [this, has_address = !address.empty()](const Reply& reply) {
        if (!reply.ok()) {
          SetWaiting(false);
          Tell(ExplainFailure(reply, Text::StreamNotStarted));
        } else if (has_address || schedule_->stream_state == "started" || polls_ >= kMaxPolls) {
          FinishWith(DialogResult::kOk);
          SetVisible(false);
        } else {
          seconds_to_poll_ = kSecondsBetweenPolls;
        }
      });
}

void LiveSelectUI::SetWaiting(bool is_waiting) {
  is_waiting_ = is_waiting;
  seconds_to_poll_.reset();
  polls_ = 0;
  auto* const button = Require<KW_Button>("SubmitButton");
  button->SetEnabled(!is_waiting);
  button->SetCaption(GetText(is_waiting                    ? Text::WaitingForStream
                             : purpose_ == Purpose::kStart ? Text::StartStream
                                                           : Text::PrepareStream));
}

void LiveSelectUI::Update(float seconds) {
  DialogUI::Update(seconds);
  // The time is taken off only while a countdown is set. With frames of 0.5 seconds, 2 becomes
  // 1.5, 1, 0.5 and 0, and the fourth frame asks again.
  if (!seconds_to_poll_ || (*seconds_to_poll_ -= seconds) > 0) return;
  // Clearing the countdown keeps later frames from sending more calls while this one is under way.
  // The reply sets it again if needed.
  seconds_to_poll_.reset();
  ++polls_;
  // Only an encoder is polled for, hence the empty address.
  SwitchOn("");
}

}  // namespace quorli
