#pragma once

#include <functional>
#include <vector>

#include "app/screens/chat/members/private_room.h"

namespace quorli {

// What the user can do with a member of a channel: talk in private and, as a manager, mute, remove,
// block or promote them. It asks the questions, makes the calls and tells the outcome.
//
//   ShowMenu(actions_.GetActions(channel_, member), member->name);
class MemberActions {
 public:
  MemberActions(CustomUI& screen, PrivateRoom& private_room)
      : screen_(screen), private_room_(private_room) {}

  // Runs after the server has changed a member.
  std::function<void()> on_changed;

  // Empty when there is nothing that the user may do.
  std::vector<MenuAction> GetActions(const RefPtr<Channel>& channel,
                                     const RefPtr<Subscriber>& member);

 private:
  void Ask(const RefPtr<Channel>& channel, const RefPtr<Subscriber>& member, MemberAction action);
  void Apply(const RefPtr<Channel>& channel, const RefPtr<Subscriber>& member, MemberAction action);
  void OfferBlocking(const RefPtr<Channel>& channel, const RefPtr<Subscriber>& member);

  CustomUI& screen_;
  PrivateRoom& private_room_;
};

}  // namespace quorli
