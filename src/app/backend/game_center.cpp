#include "app/backend/game_center.h"

#include <utility>

#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

GameCenter* game_center = nullptr;

}  // namespace

GameCenter* GetGameCenter() { return game_center; }

GameCenter::GameCenter(Host host)
    : ApiClient(std::move(host)),
      messenger_(std::make_unique<CBuddyChatCommunicator>(host_.workers)) {
  game_center = this;
  messenger_->on_ready = [this] { ConnectMessenger(); };
}

GameCenter::~GameCenter() { game_center = nullptr; }

}  // namespace quorli
