/*
 * Leads to the room between a member and the channel's owner through one chat screen, which is
 * built on first use and then given another channel and session each time. OpenWith first tries
 * Open without a session, which succeeds for everybody but the owner. For the owner it takes a
 * session the store already knows, and only without one does it ask the server and open the room
 * when the reply comes.
 */
#include "app/screens/chat/members/private_room.h"

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/refusals.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "texts/chat.h"

namespace quorli {

bool PrivateRoom::Open(const RefPtr<Channel>& channel, const RefPtr<ChatSession>& session,
                       const RefPtr<Post>& post) {
  if (!session && channel->IsCreatedByUser()) return false;
  if (!room_screen_) room_screen_ = &MakeChild<ChatSessionUI>(screen_, SessionType::kOwnerRoom);
  auto& room = static_cast<ChatSessionUI&>(*room_screen_.get());
  room.SetChannel(channel);
  room.SetChatSession(session);
  if (post) room.FindPart<Composer>()->SetQuote(post);
  screen_.SlideOutTo(room);
  return true;
}

void PrivateRoom::OpenWith(const RefPtr<Channel>& channel, const std::string& uid) {
  if (Open(channel, nullptr)) return;
  GameCenter& store = *GetGameCenter();
  if (const auto known =
          store.FindChannelChatSession(channel.get(), SessionType::kOwnerRoom, uid)) {
    Open(channel, known);
    return;
  }
  // The reply comes later, so the lambda keeps a RefPtr of its own to the channel.
  screen_.AwaitStep(joinChat(store, *channel, SessionType::kOwnerRoom, uid),
                    [this, channel](const Reply& reply) {
                      const auto* const joined = reply.Data<RefPtr<ChatSession>>();
                      // This refusal has a text of its own, so it is told apart before the general
                      // failure.
                      if (reply.Is(CommonRefusal::kGone))
                        return screen_.ShowNotice(Text::NoLongerMember);
                      if (!joined) return screen_.ShowNotice(ExplainFailure(reply));
                      Open(channel, *joined);
                    });
}

}  // namespace quorli
