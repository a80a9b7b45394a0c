/*
 * Finds the video id in a link and builds the addresses of its thumbnail and player page. Three
 * forms of link are tried in turn: "v=" after the site's address, "/embed/", and the short form
 * from the settings.
 */
#include "app/backend/video_link.h"

#include "app/backend/game_center.h"
#include "platform/registry_key.h"

namespace quorli {
namespace {

constexpr std::string_view kEmbedded = "/embed/";

std::string_view IdAt(std::string_view link, size_t place) {
  const std::string_view rest = link.substr(place);
  // With no foreign character after the id, the rest of the link is taken whole.
  return rest.substr(0, rest.find_first_not_of(kUrlIdCharacters));
}

}  // namespace

// Unless the settings name a video site, it is the server itself.

std::string YoutubeVideoId(std::string_view link) {
  const RegistryKey settings;
  const std::string site =
      settings.ReadText("video_site").value_or(GetGameCenter()->GetServerAddress());
  const std::string short_link = settings.ReadText("video_short_link").value_or("");

  // If the site isn't in the link this is npos, and a search from npos finds nothing, so "v="
  // counts only after the site's address.
  const size_t host = site.empty() ? std::string_view::npos : link.find(site);
  const size_t query = link.find("v=", host);
  if (query != std::string_view::npos) return std::string(IdAt(link, query + 2));
  const size_t embedded = link.rfind(kEmbedded);
  if (embedded != std::string_view::npos) {
    return std::string(IdAt(link, embedded + kEmbedded.size()));
  }
  // Each link starts with an empty text, so without a configured short form this test has to fail.
  const bool is_short = !short_link.empty() && link.starts_with(short_link);
  return is_short ? std::string(IdAt(link, short_link.size())) : "";
}

std::string YoutubeThumbnailUrl(std::string_view id) {
  const std::string host =
      RegistryKey().ReadText("video_thumbnails").value_or(GetGameCenter()->GetServerAddress());
  return host + "/vi/" + std::string(id) + "/hqdefault.jpg";
}

std::string GetVideoPage(const std::string& link) {
  const std::string id = YoutubeVideoId(link);
  return id.empty() ? "" : GetGameCenter()->GetPageUrl("video.html?id=" + id);
}

}  // namespace quorli
