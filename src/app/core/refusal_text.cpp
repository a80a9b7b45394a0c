/*
 * Turns the reply to a failed call into a sentence for the user. ExplainFailure joins what has
 * failed with the advice that GetAdvice picks by the reply's state; a few states have a whole
 * sentence of their own. The functions for unsent messages build on it.
 */
#include "app/core/refusal_text.h"

#include "app/backend/refusals.h"
#include "app/core/markup_links.h"
#include "app/core/one_line.h"
#include "texts/chat.h"
#include "texts/common.h"

namespace quorli {
namespace {

int32_t GetAdvice(const Reply& reply) {
  if (!reply.answered()) return Text::CheckNetworkAndRetry;
  if (reply.Is(CommonRefusal::kNotAllowed)) return Text::YouMayNot;
  if (reply.Is(CommonRefusal::kGone)) return Text::ItIsGone;
  if (reply.Is(CommonRefusal::kInvalid)) return Text::ChangeAndRetry;
  if (reply.Is(CommonRefusal::kOutdated)) return Text::LookAndRetry;
  if (reply.Is(UploadRefusal::kTooLarge)) return Text::ChooseSmallerFile;
  // These states are the numbers of their texts.
  constexpr int64_t kFirstReason = 900, kLastReason = 999;
  const bool has_text = reply.state >= kFirstReason && reply.state <= kLastReason &&
                        !GetText(static_cast<int32_t>(reply.state)).empty();
  // State 950 shows text 950 if there is one. An empty text or a state outside the range falls
  // back to TryLater.
  return has_text ? static_cast<int32_t>(reply.state) : int32_t{Text::TryLater};
}

std::string QuoteOthers(const Reply& reply) {
  // Needs a reply for which HasOtherWords holds, since the text isn't checked here.
  return MakeLine(StripMarkup(*reply.Data<std::string>()), 300);
}

}  // namespace

bool HasOtherWords(const Reply& reply) {
  // An outdated call without a quotation gets the ordinary advice, LookAndRetry.
  return reply.Is(CommonRefusal::kOutdated) && reply.Data<std::string>();
}

std::string ExplainFailure(const Reply& reply, const ScreenText& failure) {
  if (reply.state == Reply::kHeldBack) return GetText(Text::EarlierNotKnownYet);
  if (reply.state == Reply::kNoFile) return GetText(Text::FileIsGone);
  if (HasOtherWords(reply)) return GetText(Text::OthersWroteHere, QuoteOthers(reply));
  // The comma is why the failure text must come without a full stop.
  return failure.text + "，" + GetText(GetAdvice(reply));
}

std::string ExplainFailure(const Reply& reply) { return ExplainFailure(reply, Text::NotDone); }

std::string ExplainUnsent(const Reply& reply, const ScreenText& offer) {
  // State 0 is no refusal, so sending again is offered.
  if (reply.state == 0) return offer.text;
  if (HasOtherWords(reply)) return GetText(Text::OthersWroteThere, QuoteOthers(reply));
  const bool is_muted = reply.Is(SendChatRefusal::kMuted);
  // GetAdvice doesn't know kMuted. As kNotAllowed it leads to YouMayNot instead of the advice to
  // try later.
  return ExplainFailure(is_muted ? Reply{static_cast<int64_t>(CommonRefusal::kNotAllowed)} : reply,
                        Text::NotSent);
}

std::string DescribeUnsent(const Reply& failure) {
  return GetText(failure.Is(UploadRefusal::kTooLarge) ? Text::TooLarge : Text::NotSent);
}

std::string DescribeOutcome(const Reply& reply, const ScreenText& done, const ScreenText& failure) {
  return reply.ok() ? done.text : ExplainFailure(reply, failure);
}

}  // namespace quorli
