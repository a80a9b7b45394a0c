#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/core/list/sideways_strip.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_Button;

// A channel's tags in the order that its managers have given them.
std::vector<RefPtr<HashTag>> GetSortedTags(const Channel& channel);

// The strip of a channel's tags. Its owner places it, and gets kHashTagButtonClicked with the
// button's Kind. TagFilter does both.
class HashTagFrameUI final : public CustomUI {
 public:
  enum class Kind { kAllPosts, kTag, kEdit };

  const char* GetClassName() const override { return "HashTagFrameUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;

  // May be null. Another channel begins with all posts.
  void SetChannel(RefPtr<Channel> channel);
  // After the channel's tags have changed. A selected tag that is gone gives way to all posts.
  void Rebuild();
  // An empty id selects all posts. Returns false for an unknown one.
  bool SelectTag(const std::string& id);
  const std::string& GetSelectedTag() const { return selected_; }
  // 0 when there is nothing to choose from.
  int GetStripHeight() const;

 private:
  struct Button {
    Kind kind;
    std::string tag_id;
    std::string caption;
    Rect place = {};  // before the strip is scrolled
  };

  void PlaceButtons();
  void Draw() const;
  void OnTap(Point point);

  RefPtr<Channel> channel_;
  std::vector<Button> buttons_;
  std::string selected_;
  std::unique_ptr<SidewaysStrip> strip_;
  KW_Button* tag_button_ = nullptr;
  KW_Button* edit_button_ = nullptr;
};

}  // namespace quorli
