#pragma once

#include <array>
#include <optional>
#include <string>

#include "app/backend/records/schedule.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/input/radio_group.h"

namespace quorli {

// Sets up the video of a class: the teacher sends it with an encoder, whose settings are shown
// here, or names a stream that runs elsewhere. It closes with kOk when the stream is ready.
class LiveSelectUI final : public DialogUI {
 public:
  enum class Purpose { kStart, kPrepare };

  const char* GetClassName() const override { return "LiveSelectUI"; }
  void SetSchedule(const RefPtr<Schedule>& schedule, Purpose purpose);

  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;

 private:
  enum Source { kEncoder, kAddress };
  // Address, key, account and password.
  using IngestData = std::array<std::string, 4>;

  void ShowIngestData(IngestData data);
  void CopyAll();
  void Submit();
  void SwitchOn(const std::string& address);
  void SetWaiting(bool is_waiting);

  RefPtr<Schedule> schedule_;
  Purpose purpose_ = Purpose::kStart;
  RadioGroup source_;
  IngestData ingest_;
  bool is_waiting_ = false;
  std::optional<float> seconds_to_poll_;
  int polls_ = 0;
};

}  // namespace quorli
