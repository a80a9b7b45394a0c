#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/kept/kept_painter.h"
#include "app/screens/stock/stock_opener.h"

namespace quorli {

class ChannelEditUI;
class EditPhotoUI;

// Follows a link to a class, and returns false for any other. The classes define it, since their
// pages show kept things as well.
using LinkOpener = std::function<bool(const std::string& link)>;
LinkOpener MakeClassLinkOpener(CustomUI& screen);

// What a tap on a kept thing does: opens it, plays it, follows its link, or offers to unlock it.
class KeptTaps {
 public:
  explicit KeptTaps(CustomUI& screen);

  std::function<void(const std::string& id)> on_unlocked;

  // `shown` is everything in the list, for paging through its pictures.
  void OnTap(const KeptCell& cell, const KeptHit& hit, const std::vector<const KeptEntry*>& shown);
  void OpenChannel(const RefPtr<Channel>& channel);

 private:
  void Open(const KeptEntry& entry, const std::vector<const KeptEntry*>& shown);
  void FollowLink(const KeptEntry& entry, const std::string& link);
  void ViewPictures(const KeptEntry& first, const std::vector<const KeptEntry*>& shown);
  void OfferUnlocking(const KeptEntry& entry);
  void OfferSendingAgain(const RefPtr<OutgoingMessage>& message);

  CustomUI& screen_;
  std::string played_voice_;  // its address
  const LinkOpener open_class_link_ = MakeClassLinkOpener(screen_);
  StockOpener stocks_{screen_};
  LazyScreen<ChannelEditUI> channel_page_{screen_};
  LazyScreen<EditPhotoUI> viewer_{screen_};
};

}  // namespace quorli
