#pragma once

#include <ctime>
#include <functional>
#include <map>
#include <string>

#include "app/core/list/custom_list_ui.h"
#include "app/screens/channels/options/channel_functions.h"
#include "app/screens/channels/options/message_search.h"

namespace quorli {

class CalendarUI;
class MemberListUI;

// The function menu of a room or a board: a grid of functions, below a search for messages by text,
// sender and date. It is shown as a dialog over its owner's page.
class ChannelOptionUI final : public CustomListUI<SearchRow> {
 public:
  const char* GetClassName() const override { return "ChannelOptionUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void GoBack() override;
  Point GetDefaultPosition() const override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void ShowNoData(bool show) override;
  void Update(float seconds) override;

  // The user has chosen a message, and the menu has closed.
  std::function<void(const std::string& id)> on_message_chosen;

  // Either may be null.
  void SetSession(RefPtr<Channel> channel, RefPtr<ChatSession> session);
  // The tag that posts must have to be found.
  void SetFilterText(std::string tag_id) { tag_id_ = std::move(tag_id); }
  // A function is offered only when it has an action. That runs after the menu has closed.
  void SetAction(ChannelFunction function, std::function<void()> action);
  // Hides a function that would be offered, or lets it come back.
  void ShowFunction(ChannelFunction function, bool show) { functions_[function].is_allowed = show; }
  std::string GetCaption(ChannelFunction function) const;
  // Whether kMute says that it silences the room, and not the opposite. Another manager may have
  // pressed it meanwhile.
  bool OffersMuting() const { return offers_muting_; }

 private:
  struct Function {
    KW_BitButton* button = nullptr;
    KW_Label* label = nullptr;
    std::function<void()> action;
    bool is_allowed = true;
  };

  void FillItems() override;
  // Whoever searches for words wants to read what was found.
  bool EnterOpensFirst() const override { return false; }
  bool RequestMore() override;
  void OnItemClick(SearchRow& row, int part) override;

  void BindFunction(ChannelFunction id);
  void PlaceFunctions();
  void SetFilter(MessageSearch::Filter filter);
  void AskServerForFilter();
  void PrepareRowsInView();
  void PickSender();
  void PickDate();
  void Choose(const std::string& id);

  RefPtr<Channel> channel_;
  RefPtr<ChatSession> session_;
  std::string tag_id_;
  std::map<ChannelFunction, Function> functions_;
  bool offers_muting_ = true;
  MessageSearch search_;
  MessageSearch::Filter filter_;
  bool is_asking_ = false;
  std::tm date_{};

  KW_Edit* search_edit_ = nullptr;
  KW_HTMLViewer* viewer_ = nullptr;
  KW_Control* grid_ = nullptr;
  KW_Control* cell_ = nullptr;
  LazyScreen<CalendarUI> calendar_{*this};
  LazyScreen<MemberListUI> senders_{*this};
};

}  // namespace quorli
