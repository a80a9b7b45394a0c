/*
 * Registers the vote editor and the vote results, with and without a vote to edit and before and
 * after the user has voted. MakeVote builds the event, and ShowVote passes it on to the screen's
 * SetVote.
 */
#include "app/screens/votes/vote_edit_ui.h"
#include "app/screens/votes/vote_result_ui.h"
#include "kit/base/date_time.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

RefPtr<VoteEvent> MakeVote(bool has_voted) {
  const auto vote = MakeRef<VoteEvent>();
  vote->name = "下個月的讀書會，大家想先讀哪幾本？";
  vote->multi_vote = true;
  vote->expired_time = AddSeconds(LocalTimeNow(), 3 * 24 * 3600);
  // The first entry spells out std::pair and so fixes the type for the other two.
  for (const auto& [text, votes] : {std::pair{"看懂三張財務報表", 12},
                                    {"一個人的長期投資：從第一筆定期定額到退休以後怎麼領", 7},
                                    {"還沒想到 <都可以>", 0}}) {
    const auto option = MakeRef<VoteOption>();
    option->id = option->text = text;
    option->votes = votes;
    // The count of 7 marks the user's choice: with has_voted it is the second option, without it
    // none.
    option->user_voted = has_voted && votes == 7;
    vote->options.Add(option);
  }
  return vote;
}

template <typename Screen, typename... Args>
void ShowVote(UIManager& manager, Args... args) {
  ShowScreen<Screen>(manager, [&](Screen& screen) { screen.SetVote(args...); });
}

const SampleRegistration kSamples({
    {"voteeditui", [](UIManager& manager) { ShowVote<VoteEditUI>(manager, nullptr, nullptr); }},
    {"voteeditui_change",
     [](UIManager& manager) { ShowVote<VoteEditUI>(manager, MakeVote(false), nullptr); }},
    {"voteresultui", [](UIManager& manager) { ShowVote<VoteResultUI>(manager, MakeVote(false)); }},
    {"voteresultui_voted",
     [](UIManager& manager) { ShowVote<VoteResultUI>(manager, MakeVote(true)); }},
});

}  // namespace
}  // namespace quorli
