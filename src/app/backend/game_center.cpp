#include "app/backend/game_center.h"

#include <utility>

#include "app/backend/outbox.h"
#include "kit/base/clock.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

GameCenter* game_center = nullptr;

}  // namespace

GameCenter* GetGameCenter() { return game_center; }

GameCenter::GameCenter(Host host)
    : ApiClient(std::move(host)),
      outbox_(std::make_unique<Outbox>(*this)),
      messenger_(std::make_unique<CBuddyChatCommunicator>(host_.ca_file)) {
  game_center = this;
  paused_at_ = static_cast<uint32_t>(ClockMilliseconds());
  messenger_->on_ready = [this] { ConnectMessenger(); };
  messenger_->on_login = [this] {
    RelayAgain();
    RefreshRelayed();
  };
}

GameCenter::~GameCenter() { game_center = nullptr; }

CallHandle GameCenter::Submit(const ApiCall& call, const ApiParams& params, AnswerHandler apply) {
  const CallHandle handle = Ask(call, params, std::move(apply));
  submission_ = handle;
  return handle;
}

}  // namespace quorli
