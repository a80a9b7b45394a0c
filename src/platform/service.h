#pragma once

#include <any>
#include <cassert>
#include <cstdint>
#include <memory>
#include <utility>

#include "kit/ui/screen/ui_event_id.h"

namespace quorli {

// Ends every service, the last one installed first. Part of the shutdown: it leaves none.
void RemoveServices();
// For Service::Install.
void CallOnRemoveServices(void (*remove)());

// Base of what the program asks of the operating system: there is one object of each service,
// installed at the start by the platform, or by a test.
template <typename T>
class Service {
 public:
  Service() = default;
  virtual ~Service() = default;
  Service(const Service&) = delete;
  Service& operator=(const Service&) = delete;

  static T& GetInstance() {
    assert(instance_);
    return *instance_;
  }
  static void Install(std::unique_ptr<T> service) {
    if (!instance_) CallOnRemoveServices([] { instance_.reset(); });
    instance_ = std::move(service);
  }

 private:
  static inline std::unique_ptr<T> instance_;
};

// For the services: queues an event for the screens. Main thread; nothing happens without screens.
void PostServiceEvent(UIEventId id, int64_t value = 0, std::any data = {});
// The same for a text of the text table that the user has to see.
void PostNotice(int32_t text);
// What has to be read, however late: it stays until the user has closed it.
void PostMessage(std::string text);

}  // namespace quorli
