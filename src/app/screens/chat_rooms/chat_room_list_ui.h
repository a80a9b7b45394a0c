#pragma once

#include <map>

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/chat/compose/channel_picker.h"
#include "app/screens/chat_rooms/room_item.h"
#include "app/screens/classes/class_door.h"

namespace quorli {

// The rooms that the user can write in: of all channels, or of one. The list of one channel also
// has the rooms that the user has hidden.
class ChatRoomListUI : public CustomListUI<RoomItem> {
 public:
  const char* GetClassName() const override { return "ChatRoomListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

  // Null for all. Takes effect the next time the list is shown.
  void SetChannel(const RefPtr<Channel>& channel);
  // Leads to what is said there, in a class, too.
  void OpenRoom(const RefPtr<ChatSession>& session);

 protected:
  void FillItems() override;
  void DrawItem(RoomItem& item, const ItemPainter& painter) override;
  void OnItemClick(RoomItem& item, int part) override;

 private:
  enum Part { kPin = kFirstOwnPart, kHide };

  void AddRoom(const RefPtr<ChatSession>& session);
  void OpenRow(const RoomItem& item);
  bool ShowRoomMenu(Point point);
  void SetPinned(const RefPtr<ChatSession>& session, bool pinned);
  void AskToHide(const RefPtr<ChatSession>& session);
  void ChangeSorting();
  bool ShowEndOfChat();
  bool ShareFromOutside(std::string_view link);

  RefPtr<Channel> channel_;
  KW_BitPanel* picture_ = nullptr;
  KW_BitButton* pin_button_ = nullptr;
  // Stand in for a picture that is missing, and give the others their shape.
  Bitmap* person_ = nullptr;
  Bitmap* community_ = nullptr;
  std::map<SessionType, UIRef> chats_;  // each made when it is first needed
  ClassDoor classes_{*this};
  ChannelPicker channel_picker_{*this};
};

}  // namespace quorli
