#pragma once

#include <string>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/classes/class_door.h"

namespace quorli {

// A class that the user has a ticket for, or manages.
class TicketItem : public ItemInfo {
 public:
  // The ticket may be null.
  TicketItem(RefPtr<Schedule> schedule, RefPtr<ScheduleTicket> ticket);

  const RefCountable* GetRecord() const override {
    return ticket ? static_cast<const RefCountable*>(ticket.get()) : schedule.get();
  }
  bool IsExpired() const { return ticket && ticket->IsExpired(*schedule); }
  bool CanBePlayed() const { return !IsExpired() && !schedule->GetPlaybackUrl().empty(); }

  const RefPtr<Schedule> schedule;
  const RefPtr<ScheduleTicket> ticket;
  std::string name;
  std::string channel_name;
  std::string time_text;
};

// The user's tickets and the classes that they have held, the latest first.
class ScheduleTicketListUI final : public CustomListUI<TicketItem> {
 public:
  enum class Mode {
    kTickets,  // a tap opens the class
    kVideos,   // only what can be watched; a tap goes back with kOk, and the opener plays it
  };

  const char* GetClassName() const override { return "ScheduleTicketListUI"; }
  bool UsesFontScale() const override { return true; }

  // These take effect when the list is next shown.
  void SetMode(Mode mode) { mode_ = mode; }
  void SetChannel(const RefPtr<Channel>& channel) { channel_ = channel; }
  const RefPtr<Schedule>& chosen_video() const { return chosen_video_; }

  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 protected:
  void FillItems() override;
  void OnItemClick(TicketItem& item, int part) override;

 private:
  bool IsListed(const Schedule& schedule) const;

  Mode mode_ = Mode::kTickets;
  RefPtr<Channel> channel_;
  RefPtr<Schedule> chosen_video_;
  ClassDoor door_{*this};
};

}  // namespace quorli
