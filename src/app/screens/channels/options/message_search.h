#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "app/backend/records/content.h"
#include "app/backend/records/user.h"
#include "app/core/list/item_info.h"

namespace quorli {

// A chat or a post in the search results. Its text is laid out only when it comes into view.
class SearchRow : public ItemInfo {
 public:
  SearchRow(RefPtr<ContentData> message, RefPtr<UserDataLite> writer);

  bool LoadPicture() override { return is_prepared_ && writer->LoadAvatar(); }
  Bitmap* GetPicture() const override { return writer->avatar; }
  const RefCountable* GetRecord() const override { return message.get(); }
  int Layout(KW_HTMLViewer&) override { return text_height_; }
  // Fills in the texts. Returns false when that has been done before.
  bool Prepare(KW_HTMLViewer& viewer);

  const RefPtr<ContentData> message;
  const RefPtr<UserDataLite> writer;
  const std::string searched_text;  // without markup, as FoldForSearch gives it

 private:
  bool is_prepared_ = false;
  int text_height_ = 0;
};

// Finds the messages of a room, or the posts of a board, among those that the store has and those
// that the server has found.
class MessageSearch {
 public:
  // At most one of these is set.
  struct Filter {
    std::string text = {};
    std::string sender_uid = {};
    bool votes = false;

    bool IsEmpty() const { return text.empty() && sender_uid.empty() && !votes; }
    friend bool operator==(const Filter&, const Filter&) = default;
  };

  // Without a session it searches the posts of the channel, or of all channels, that have the tag.
  void Begin(RefPtr<Channel> channel, RefPtr<ChatSession> session, std::string tag_id);
  // Takes in what the store has got since; `with_found` also what the last search has found.
  void Update(bool with_found);
  // Asks for the next matches older than all that are known.
  CallHandle AskServer(const Filter& filter);
  // The newest first.
  std::vector<RefPtr<ListItem>> Find(const Filter& filter) const;

 private:
  void Add(const RefPtr<ContentData>& message, const RefPtr<UserDataLite>& writer);

  RefPtr<Channel> channel_;
  RefPtr<ChatSession> session_;
  std::string tag_id_;
  Filter asked_filter_;
  std::vector<RefPtr<SearchRow>> rows_;  // the newest first
  std::unordered_set<std::string> known_ids_;
};

}  // namespace quorli
