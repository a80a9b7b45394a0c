/*
 * Builds the menu for one member of a channel from the rights of the user and carries out what is
 * picked. GetActions makes the entries, each leading to Ask, which puts a question before the
 * steps that are hard to undo. Apply then calls the server and reports the outcome, and after a
 * removal OfferBlocking asks whether to block the person too.
 */
#include "app/screens/chat/members/member_actions.h"

#include "app/backend/calls/member_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/refusals.h"
#include "app/core/refusal_text.h"
#include "texts/chat.h"

namespace quorli {
namespace {

using enum MemberAction;

std::string GetCaption(MemberAction action) {
  switch (action) {
    case kMute:
      return GetText(Text::MuteMember);
    case kUnmute:
      return GetText(Text::UnmuteMember);
    case kRemove:
      return GetText(Text::RemoveMember);
    case kMakeManager:
      return GetText(Text::MakeManager);
    case kRemoveManager:
      return GetText(Text::RemoveManager);
    case kMakeOwner:
      return GetText(Text::MakeOwner);
  }
  return "";
}

// Only the owner can do something with managers, and put out whoever has paid.
std::vector<MemberAction> GetAllowedActions(const Channel& channel, const Subscriber& member) {
  // Nobody can act on the creator, and who doesn't manage the channel gets no actions at all.
  if (!channel.IsManagedByUser() || member.uid == channel.creator) return {};
  if (member.is_proxy && !channel.IsCreatedByUser()) return {};
  // The owner gets mute, make manager, make owner and remove for an ordinary member. A manager
  // gets mute and remove, but only mute if the member has is_unlock set.
  std::vector<MemberAction> actions{member.is_muted ? kUnmute : kMute};
  if (channel.IsCreatedByUser()) {
    actions.push_back(member.is_proxy ? kRemoveManager : kMakeManager);
    actions.push_back(kMakeOwner);
  }
  if (channel.IsCreatedByUser() || !member.is_unlock) actions.push_back(kRemove);
  return actions;
}

}  // namespace

std::vector<MenuAction> MemberActions::GetActions(const RefPtr<Channel>& channel,
                                                  const RefPtr<Subscriber>& member) {
  const GameCenter& store = *GetGameCenter();
  std::vector<MenuAction> actions;
  if (member->uid == store.GetUid()) return actions;
  // Private talk is possible only between the owner and somebody else, so two ordinary members
  // don't get the entry.
  if ((channel->IsCreatedByUser() || member->uid == channel->creator) && !store.hosted) {
    actions.push_back(
        {Text::PrivateChat, [=, this] { private_room_.OpenWith(channel, member->uid); }});
  }
  for (const MemberAction action : GetAllowedActions(*channel, *member)) {
    // The lambda copies the references to channel and member, which keeps both alive until the
    // entry is picked.
    actions.push_back({GetCaption(action), [=, this] { Ask(channel, member, action); }});
  }
  return actions;
}

void MemberActions::Ask(const RefPtr<Channel>& channel, const RefPtr<Subscriber>& member,
                        MemberAction action) {
  const auto apply = [=, this] { Apply(channel, member, action); };
  const std::string& name = member->name;
  // In a channel without a price nobody counts as having paid, even with is_unlock set.
  const bool has_paid = member->is_unlock && channel->price > 0;
  // The questions for paid members come before the general one for removal, which would catch them
  // otherwise.
  if (action == kRemove && has_paid) {
    return screen_.ConfirmLoss(GetText(Text::AskRemovePaidMember, name), apply);
  }
  if (action == kMakeManager && has_paid && channel->pay_type == PayType::kPeriodic) {
    return screen_.ConfirmLoss(GetText(Text::AskMakePaidMemberManager, name), apply);
  }
  if (action == kRemove) return screen_.ConfirmLoss(GetText(Text::AskRemoveMember, name), apply);
  if (action == kMakeOwner) return screen_.ConfirmLoss(GetText(Text::AskMakeOwner, name), apply);
  // Muting, unmuting and removing a manager need no question, nor does making a manager of
  // somebody who doesn't pay periodically.
  apply();
}

void MemberActions::Apply(const RefPtr<Channel>& channel, const RefPtr<Subscriber>& member,
                          MemberAction action) {
  screen_.Await(
      handleChannelMember(*GetGameCenter(), *channel, member->uid, action),
      [=, this](const Reply& reply) {
        const bool has_left = reply.Is(CommonRefusal::kGone);
        // If the member has left already, what is shown is out of date as well, so on_changed runs
        // although the call was refused.
        if ((reply.ok() || has_left) && on_changed) on_changed();
        if (has_left) return screen_.ShowNotice(Text::NoLongerMember);
        // The question about blocking takes the place of the notice that it is done.
        if (reply.ok() && action == kRemove) return OfferBlocking(channel, member);
        const std::string caption = GetCaption(action);
        // The notice is the caption of the action followed by a common ending for success or
        // failure.
        screen_.ShowNotice(DescribeOutcome(reply, caption + GetText(Text::MemberActionDone),
                                           caption + GetText(Text::MemberActionFailed)));
      });
}

void MemberActions::OfferBlocking(const RefPtr<Channel>& channel,
                                  const RefPtr<Subscriber>& member) {
  // The removal is complete by now, so declining leaves the member removed but not blocked.
  screen_.ConfirmLoss(Text::AskBlockRemovedMember, [=, this] {
    screen_.Await(channelBlockUser(*GetGameCenter(), *channel, member->uid),
                  [this](const Reply& reply) {
                    screen_.ShowNotice(DescribeOutcome(reply, Text::PersonBlocked, Text::NotDone));
                  });
  });
}

}  // namespace quorli
