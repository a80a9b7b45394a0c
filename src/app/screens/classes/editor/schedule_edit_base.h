#pragma once

#include <ctime>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "app/backend/edits.h"
#include "app/core/screen/form_sections.h"
#include "app/screens/channels/joining/channel_joining.h"
#include "app/screens/classes/editor/class_runner.h"
#include "app/screens/classes/editor/number_field.h"

namespace quorli {

class CalendarUI;
class KeepListUI;
class PayeeFormUI;
class PurchaseUI;
class TimePickerUI;

// What the two pages of a class have in common. A page shows the class with the buttons that fit
// the user and the class's status, or the form in which a manager plans it. Its layout has the
// sections of both, one below the other.
//
//   editor->SetChannel(channel);
//   editor->SetSchedule(schedule);
//   SlideOutTo(*editor);
class ScheduleEditBase : public CustomUI {
 public:
  void SetChannel(const RefPtr<Channel>& channel) { channel_ = channel; }
  // Null plans a new class.
  virtual void SetSchedule(const RefPtr<Schedule>& schedule) { schedule_ = schedule; }

  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  void GoBack() override { is_editing_ ? OnCancel() : SlideBack(); }
  void Update(float seconds) override;

 protected:
  // What is wrong with the form, and in which control.
  struct Complaint {
    std::string_view control;
    int32_t text;
  };

  // Opens and fills the sections that show the class, or those of the form. All are collapsed
  // before, and an override calls its base first.
  virtual void ShowClass(const Schedule& schedule);
  virtual void ShowForm(const Schedule& schedule);
  virtual void ReadForm(Schedule& draft) const;
  virtual std::optional<Complaint> CheckDraft(const Schedule& draft) const;
  virtual void Submit(const Schedule& draft);
  virtual LiveType GetLiveType() const { return LiveType::kNone; }
  // What the user is told when the class has a new status.
  virtual int32_t GetStatusMessage(const Schedule& schedule) const;

  // A date and a time, on two buttons that open their pickers.
  void BindMoment(const std::tm& moment, const char* date_button, const char* time_button,
                  std::function<void(const std::tm&)> on_picked);
  void ShowMoment(const std::tm& moment, const char* date_button, const char* time_button);
  virtual void SetStart(const std::tm& start);
  void SetLabel(std::string_view label, std::string_view text);
  // For a label that grows with its text.
  void SetLongLabel(std::string_view label, std::string_view text);
  std::string GetFieldText(std::string_view edit) const;

  const RefPtr<Channel>& channel() const { return channel_; }
  const RefPtr<Schedule>& schedule() const { return schedule_; }
  const std::tm& start_time() const { return start_time_; }
  // What the form held at first.
  const Schedule& opened() const { return opened_; }
  FormSections& sections() { return sections_; }
  // Whether the user may enter the class, or watch its recording.
  bool IsAdmitted() const;

 private:
  void ShowMode(bool editing);
  void Reload();
  void ShowActions(const Schedule& schedule);
  int GetMaxHours() const;

  void OnSubmit();
  void OnCancel();
  void OpenPayeeForm();
  void OnStatusChanged();
  bool HasLeftChannel();
  bool NeedsSubscription() const;
  void OnSignup();
  void OfferTicket(std::function<void()> then);
  void SignUpForFree(std::function<void()> then);
  void OfferSubscription();
  void OnJoined();
  void EnterClass();
  void OnMaterialList();

  RefPtr<Channel> channel_;
  RefPtr<Schedule> schedule_;
  Opened<Schedule> opened_;
  bool is_editing_ = false;
  bool is_member_ = false;  // of the class's channel
  float seconds_to_refresh_ = 0;
  FormSections sections_;
  std::tm start_time_{};
  NumberField hours_;
  ClassRunner runner_{*this};
  ChannelJoining joining_{*this};
  LazyScreen<CalendarUI> calendar_{*this};
  LazyScreen<KeepListUI> materials_{*this};
  LazyScreen<PayeeFormUI> payee_form_{*this};
  LazyScreen<PurchaseUI> purchase_{*this};
  LazyScreen<TimePickerUI> time_picker_{*this};
};

}  // namespace quorli
