/*
 * Fetches the user's channels or those that match a search, and makes and reads the addresses by
 * which channels are shared. Both kinds of search use one request but fill separate lists. Fresh
 * joined channels also decide which posts may stay. The reader of share addresses looks for
 * exactly what the maker puts before the id, so the two must agree.
 */
#include "app/backend/game_center.h"

namespace quorli {

bool GameCenter::searchChannels(const std::string& filter, bool is_serial, bool has_joined) {
  GCArray<Channel>& list = has_joined ? channels : channel_search;
  // True also means that a request is already on its way; this call's filter isn't sent then.
  if (list.pending) return true;
  const auto request =
      MakeRequest("searchChannels", IsSignedIn() ? kSession | kSignature : kSignature,
                  {{"filter", filter},
                   {"is_serial", is_serial},
                   {"has_joined", has_joined},
                   {"has_hidden", hosted}});
  list.countdown = 60;
  return SendOnce(list.pending, request, false, [this, &list, has_joined](Answer& answer) {
    if (answer.Succeeded()) {
      list.MergeFromNode(answer.node, "channel_list", /*keep=*/false);
      // Must follow the merge, since posts are checked against the new list.
      if (has_joined) PurgeOrphanPosts();
    }
    PostEvent(UIEventId::kChannelListChanged, answer.state, has_joined);
  });
}

void GameCenter::PurgeOrphanPosts() {
  const size_t count =
      posts.RemoveIf([this](const Post& post) { return !channels.FindById(post.channel_id); });
  if (count > 0) PostEvent(UIEventId::kPostListChanged, 1);
}

std::string GameCenter::GetServerAddress() const {
  std::string url = GetApiBaseUrl();
  host_.connection.RewriteUrl(&url);
  // The search starts behind the slashes of the scheme, so the cut falls before the path. An
  // address without a path stays whole.
  return url.substr(0, url.find('/', url.find("://") + 3));
}

std::string GameCenter::GetChannelShareUrl(const std::string& id) const {
  std::string url = BuildApiUrl("channelInfo");
  host_.connection.RewriteUrl(&url);
  return url + "?id=" + id;
}

std::string GameCenter::ParseChannelShareUrl(std::string_view text) const {
  // With an empty id this is all that precedes the id in a shared address. The text may have other
  // words before and after it.
  const std::string start = GetChannelShareUrl("");
  const size_t found = text.find(start);
  if (found == std::string_view::npos) return "";
  text.remove_prefix(found + start.size());
  return std::string(text.substr(0, text.find_first_not_of(kUrlIdCharacters)));
}

}  // namespace quorli
