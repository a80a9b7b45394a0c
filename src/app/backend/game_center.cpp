#include "app/backend/game_center.h"

#include <utility>

#include "messenger/buddy_chat_client.h"
#include "platform/service.h"

namespace quorli {
namespace {

GameCenter* game_center = nullptr;

}  // namespace

GameCenter* GetGameCenter() { return game_center; }

GameCenter::GameCenter(Host host)
    : host_(std::move(host)),
      self_(std::make_shared<GameCenter*>(this)),
      messenger_(std::make_unique<CBuddyChatCommunicator>(host_.workers)) {
  game_center = this;
  messenger_->on_ready = [this] { ConnectMessenger(); };
}

GameCenter::~GameCenter() {
  *self_ = nullptr;
  game_center = nullptr;
}

void GameCenter::PostEvent(UIEventId id, int64_t value, std::any data) {
  PostServiceEvent(id, value, std::move(data));
}

}  // namespace quorli
