/*
 * Looks up channels on the server by name or id, lists the matches and opens the channel page for
 * one of them. A typed search goes through Search and SearchFor into found_, from which FillItems
 * makes the rows. Links and scanned codes skip the list: they are reduced to an id, and OpenById
 * slides the page out from whatever screen is open. Both ways read their result from
 * store.channel_search, and both wrap it in FoundChannel, which decides whether the page may offer
 * joining.
 */
#include "app/screens/channels/joining/search_channel_ui.h"

#include "app/backend/calls/channel_calls.h"
#include "app/backend/game_center.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/channels.h"
#include "texts/home.h"

namespace quorli {

// Looks the id up among the user's own channels first. If it is there, that record replaces the
// found one, so its grant status is at hand for GetStatus; if not, the search result itself is
// shown.
FoundChannel::FoundChannel(const RefPtr<Channel>& found)
    : channel(GetGameCenter()->channels.FindById(found->id)) {
  is_joined = channel != nullptr;
  if (!is_joined) channel = found;
  record = channel;
  left_text = GetText(Text::MemberCount, channel->subscribe_count);
  // Only the first line of the description fits the row. Without a line break, find gives npos and
  // substr takes the whole text.
  const std::string about = channel->text.substr(0, channel->text.find('\n'));
  if (!about.empty()) left_text += "・" + about;
}

// An empty status means that the user is neither a member nor waiting for review. IsLocked relies
// on this: a private channel shows its lock only while there is no status to show in its place.
std::string FoundChannel::GetStatus() const {
  if (is_joined && channel->grant_status == GrantStatus::kMember) return GetText(Text::HasJoined);
  if (is_joined && channel->IsAskedToWait()) return GetText(Text::UnderReview);
  return "";
}

void SearchChannelUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  context.focus = project().FindObject("TextEdit");
  text_edit_ = Require<KW_Edit>("TextEdit");
  search_by_.Bind(*this, {"ByIdButton", "ByNameButton"});
  search_by_.on_changed = [this] { Search(); };
  AddLabel("ItemLabel", &FoundChannel::name);
  AddLabel<KW_BitButton>("JoinedLabel", &FoundChannel::GetStatus);
  AddMark("LockPanel", &FoundChannel::IsLocked);
  AddMark("RightPanel", [](const FoundChannel&) { return true; });
  text_edit_->on_key_down = [this](KeyCode key) {
    if (key == KeyCode::kEnter) Search();
    // Enter starts the search but is not reported as handled here. Down is, provided that the list
    // could be entered.
    return key == KeyCode::kDown && list().EnterByKey();
  };
  OnClick("SearchButton", [this] { Search(); });
}

std::optional<PageBars> SearchChannelUI::GetBars() { return PageBars{Text::SearchChannels}; }

void SearchChannelUI::OnVisibleChanged(bool visible) {
  // Coming back from the channel page keeps the text and the results. Only a fresh visit starts
  // empty, and it empties the text before choosing the button, so that a search set off by that
  // choice finds nothing to look for.
  if (visible && !IsReturning()) {
    found_.clear();
    text_edit_->SetText("");
    search_by_.Select(kByName);
    SetNoDataMessage("empty_people", Text::FindAChannel, Text::FindAChannelHint);
  }
  CustomListUI::OnVisibleChanged(visible);
  if (visible) RefreshItems();
}

void SearchChannelUI::Search() {
  std::string text(TrimBlanks(text_edit_->text()));
  if (text.empty()) return;
  GameCenter& store = *GetGameCenter();
  // People paste what they were given: a share address, or the id as the channel's page shows it.
  const std::string shared_id = store.ParseChannelShareUrl(text);
  const bool is_given = !shared_id.empty() || text.starts_with("ID:");
  // A share address gives its id. Otherwise the prefix of three characters is cut off, so "ID:42"
  // becomes "42". Either way it is searched for as an id, whichever button is selected.
  if (is_given) text = shared_id.empty() ? text.substr(3) : shared_id;
  found_.clear();
  SetNoDataMessage("empty_search", Text::SearchingChannels);
  RefreshItems();
  SearchFor(text, is_given || search_by_.selected() == kById);
}

void SearchChannelUI::SearchFor(const std::string& text, bool is_id) {
  GameCenter& store = *GetGameCenter();
  // The callback holds its own copy of the text, because the caller's string is gone when the
  // reply comes.
  Await(searchChannels(store, text, is_id, /*has_joined=*/false),
        [=, this, &store](const Reply& reply) {
          found_.clear();
          if (reply.ok()) {
            // Takes a copy, since OpenById searches into the same list of the store.
            found_ = store.channel_search.Snapshot();
            // A number that is no name is the id that a friend has passed on.
            const bool is_number = text.find_first_not_of("0123456789") == std::string::npos;
            // With "12345" typed as a name and nothing found, this asks once more by id. The
            // second round has is_id set, so it cannot repeat itself.
            if (found_.empty() && is_number && !is_id) return SearchFor(text, /*is_id=*/true);
            SetNoDataMessage("empty_search", Text::NoChannelFound, Text::NothingFoundHint);
          } else {
            SetNoDataMessage("offline", Text::Offline, Text::OfflineHint);
          }
          GetScrollCtrl().bar()->SetValue(0);
          // A reply that comes while the screen is hidden only fills found_. OnVisibleChanged
          // builds the rows when it is shown again.
          if (IsVisible()) RefreshItems();
        });
}

void SearchChannelUI::FillItems() {
  for (const RefPtr<Channel>& channel : found_) AddItem(channel);
}

void SearchChannelUI::OnItemClick(FoundChannel& item, int part) {
  page_->SetChannel(item.channel, /*may_join=*/!item.is_joined);
  SlideOutTo(*page_);
}

// --- Links ---

bool SearchChannelUI::OpenLink(const std::string& link) {
  constexpr std::string_view kJoin = "join/";
  const size_t join = link.find(kJoin);
  if (join == std::string::npos) return false;
  // The id is all that follows the first "join/". If nothing follows, the link still counts as
  // handled, and OpenById says that there is no such channel.
  OpenById(link.substr(join + kJoin.size()));
  return true;
}

void SearchChannelUI::OpenCode(const std::string& scanned) {
  const std::string id = GetGameCenter()->ParseChannelShareUrl(scanned);
  id.empty() ? ShowNotice(Text::NotAChannelCode) : OpenById(id);
}

// Back leads to where the link was. Behind a dialog, or when the page has led there itself, it
// opens in place of whatever is open.
CustomUI& SearchChannelUI::GetOpener() {
  // Walks up from the shown page through its parents. If the channel page is among them, sliding
  // it out from here would make it its own ancestor, so the selected main page becomes the opener.
  CustomUI* const shown = MainFrameUI::GetShownPage();
  const CustomUI* former = shown;
  while (former && former != &*page_) former = former->GetParentScreen();
  if (shown && shown->IsVisible() && shown->IsEnabled() && !former) return *shown;
  MainFrameUI::ShowSelectedPage();
  return MainFrameUI::GetSelectedPage();
}

void SearchChannelUI::OpenById(const std::string& id) {
  if (id.empty()) return ShowNotice(Text::NoSuchChannel);
  GameCenter& store = *GetGameCenter();
  Await(searchChannels(store, id, /*is_serial=*/true, /*has_joined=*/false),
        [this, &store](const Reply& reply) {
          if (!reply.ok()) return ShowNotice(ExplainFailure(reply));
          if (store.channel_search.empty()) return ShowNotice(Text::NoSuchChannel);
          const FoundChannel found(*store.channel_search.begin());
          // The opener is chosen only now, as the user may have moved to another screen while the
          // server was answering.
          CustomUI& opener = GetOpener();
          page_->SetChannel(found.channel, /*may_join=*/!found.is_joined);
          opener.SlideOutTo(*page_);
          manager().desktop().ExpectSurprise();
        });
}

}  // namespace quorli
