#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "app/screens/chat/members/private_room.h"

namespace quorli {

class BlackListUI;
class BoardUI;
class ChannelShareUI;
class ChatRoomListUI;
class EditAvatarUI;
class EditQuizBankUI;
class EditStudyCardListUI;
class HashTagListUI;
class MemberListUI;
class ScheduleListUI;
class SummaryUI;

// The doors on a channel's page, for its members: the row of buttons, and the menu behind the last.
class ChannelMenu final : public ChannelDoors {
 public:
  explicit ChannelMenu(ChannelEditUI& page);

 private:
  const RefPtr<Channel>& channel() const { return page_.channel(); }
  // For screens that need nothing but the channel.
  template <typename Screen>
  void Open(LazyScreen<Screen>& screen);

  void Show();
  void AddManagerActions(std::vector<MenuAction>& actions);
  void Share();
  void TalkToOwner();
  void SetNotifications(bool on);
  void EditNickname();
  void EditTags();
  void EditQuizBanks();
  void EditStudyCards();
  void AskToLeave();
  void OnLeft(const Reply& reply);

  ChannelEditUI& page_;
  PrivateRoom owner_room_{page_};
  LazyScreen<BlackListUI> blocked_{page_};
  LazyScreen<ChannelShareUI> share_{page_};
  LazyScreen<ChatRoomListUI> rooms_{page_};
  LazyScreen<BoardUI> posts_{page_};
  LazyScreen<HashTagListUI> tags_{page_};
  LazyScreen<EditAvatarUI> nickname_{page_};
  LazyScreen<EditQuizBankUI> quiz_banks_{page_};
  LazyScreen<EditStudyCardListUI> study_cards_{page_};
  LazyScreen<ScheduleListUI> schedules_{page_};
  LazyScreen<MemberListUI> members_{page_};
  LazyScreen<SummaryUI> summary_{page_};
};

}  // namespace quorli
