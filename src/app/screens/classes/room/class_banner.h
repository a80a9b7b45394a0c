#pragma once

#include <string>

#include "app/screens/chat/session/session_part.h"
#include "app/screens/classes/class_door.h"

namespace quorli {

// The channel's running or next class, below the messages of its room, and the other ways from a
// room or a board to a class's page.
class ClassBanner final : public SessionPart {
 public:
  explicit ClassBanner(ChatSessionUI& screen);

  void OnOpened() override;
  bool OnLink(MessageItem& item, const std::string& link) override { return door_.OpenLink(link); }
  void PlaceBar(Rect& area) override;

 private:
  RefPtr<Schedule> FindSchedule() const;

  RefPtr<Schedule> schedule_;  // null while the banner is hidden
  // The class that the user has closed the banner for.
  std::string closed_id_;
  ClassDoor door_;
};

}  // namespace quorli
