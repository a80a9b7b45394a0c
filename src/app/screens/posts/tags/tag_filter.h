#pragma once

#include <functional>
#include <string>

#include "app/backend/records/channel.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class HashTagFrameUI;
class HashTagListUI;

// Gives a screen that lists posts the strip of tags, with the way to their editor. Made in
// BindControls.
class TagFilter {
 public:
  explicit TagFilter(CustomUI& screen);

  // Another tag is selected.
  std::function<void()> on_changed;
  // The strip has come or gone: call Place.
  std::function<void()> on_resized;

  // Call it whenever the screen is shown. Also fetches the tags. Without a channel there is no
  // strip.
  void SetChannel(RefPtr<Channel> channel);
  // Puts the strip that far below the screen's top. Returns its height, 0 while it is hidden.
  int Place(int top);
  // Empty for all posts.
  const std::string& tag_id() const { return tag_id_; }
  void SelectAllPosts();

 private:
  void TakeSelection();
  void OnTagsChanged();
  void FollowScreen();

  CustomUI& screen_;
  LazyScreen<HashTagFrameUI> strip_{screen_};
  LazyScreen<HashTagListUI> editor_{screen_};
  RefPtr<Channel> channel_;
  std::string tag_id_;
  int top_ = 0;
};

}  // namespace quorli
