/*
 * Sorts an address by its form and hands it to a channel screen, the system's browser, the media
 * player, the document viewer or the web view. OpenLink, OpenFile and OpenPaymentPage all run
 * through Open, which also updates what is remembered about the page shown. AppFilterWebNavigation
 * reads that state later, to hold the viewer on its document and to notice the end of a payment.
 * The remaining functions build file names and links for display.
 */
#include "app/core/links.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>

#include "app/backend/game_center.h"
#include "app/backend/records/content.h"
#include "app/backend/records/member_markup.h"
#include "app/core/markup_links.h"
#include "kit/base/text_convert.h"
#include "platform/registry_key.h"
#include "platform/video_play_dialog.h"
#include "platform/web_address.h"
#include "platform/web_view_dialog.h"

namespace quorli {
namespace {

constexpr std::string_view kMedia[] = {"mp4",  "m4v", "mov", "webm", "mkv", "avi", "3gp",
                                       "m3u8", "mp3", "m4a", "aac",  "wav", "ogg"};
constexpr std::string_view kDocuments[] = {"doc", "docx", "xls", "xlsx", "ppt", "pptx", "pdf"};

// Where the document viewer in the window began; empty while other pages are shown.
std::string g_document_page;

// Whether the user pays there. No other page may say that a payment has ended.
bool g_is_paying = false;

// Without a slash, rfind returns npos, and adding 1 wraps to 0, so the whole path is the name.
std::string_view GetLastName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::optional<std::string_view> FindParam(std::string_view query, std::string_view name) {
  while (!query.empty()) {
    const std::string_view param = query.substr(0, query.find('&'));
    query.remove_prefix(std::min(param.size() + 1, query.size()));
    // A parameter without "=" is found with an empty value, unlike a missing one. In
    // "id&status=2", "id" gives an empty text, "status" gives "2" and "page" gives nullopt. The
    // first match wins.
    const size_t equals = std::min(param.find('='), param.size());
    if (param.substr(0, equals) == name) return param.substr(std::min(equals + 1, param.size()));
  }
  return std::nullopt;
}

// The window can show a PDF, but not save it.
bool OpenDocument(const std::string& address, bool may_save) {
  WebViewDialog& browser = WebViewDialog::GetInstance();
  const std::string viewer = RegistryKey().ReadText("document_viewer").value_or("");
  if (viewer.empty()) {
    return browser.OpenUrl(address, /*outside=*/may_save || GetExtension(address) != "pdf");
  }
  g_document_page = viewer + UrlEncode(address);
  return browser.OpenUrl(g_document_page);
}

bool LeavesDocument(const WebAddressParts& page) {
  const WebAddressParts document = SplitWebAddress(g_document_page);
  // Only another path or query on the viewer's own host counts as leaving; pages of other hosts
  // may load.
  return page.host == document.host && (page.path != document.path || page.query != document.query);
}

void TellPaymentEnded(int status, bool result_shown) {
  PostServiceEvent(UIEventId::kPaymentFinished, status, result_shown);
}

// The page of a channel is a screen of this program.
bool OpenChannelLink(const std::string& address) {
  const GameCenter* const store = GetGameCenter();
  if (!store || !address.starts_with(store->GetChannelShareUrl(""))) return false;
  PostServiceEvent(UIEventId::kDeepLinkOpened, 0, "join/" + store->ParseChannelShareUrl(address));
  return true;
}

bool Open(const std::string& address, bool outside, bool may_save) {
  // Comes before the test of `outside`, so a channel link opens in the program even when the
  // browser was asked for.
  if (OpenChannelLink(address)) return true;
  if (outside) return WebViewDialog::GetInstance().OpenOutside(address);
  g_is_paying = false;
  const std::string extension = GetExtension(address);
  if (std::ranges::count(kMedia, extension) > 0) {
    VideoPlayDialog::GetInstance().PlayMedia(address);
    return true;
  }
  if (std::ranges::count(kDocuments, extension) > 0) return OpenDocument(address, may_save);
  // Forgets the viewer's page, or its restriction would still apply to links on an ordinary page
  // of the same host.
  g_document_page.clear();
  return WebViewDialog::GetInstance().OpenUrl(address);
}

}  // namespace

bool OpenLink(const std::string& address, bool outside) {
  return Open(address, outside, /*may_save=*/true);
}

bool OpenFile(const ContentData& file, bool outside, bool may_save) {
  if (!Open(file.content, outside, may_save)) return false;
  if (!outside) WebViewDialog::GetInstance().SetTitle(StripMarkup(file.text));
  return true;
}

bool OpenPaymentPage(const std::string& address) {
  // Set after the call, because Open clears the flag for each page it opens inside.
  g_is_paying = OpenLink(address);
  return g_is_paying;
}

std::string GetFileName(const ContentData& file) {
  const std::string name = StripMarkup(CleanFileName(file.text, file.content));
  const std::string host = SplitWebAddress(file.content).host;
  const bool is_from_here = host.empty() || GetGameCenter()->IsApiServerUrl(file.content);
  return is_from_here ? name : host + " · " + name;
}

std::string MarkupFile(const ContentData& file) {
  // Both parts are escaped: a quote in the address would otherwise end the attribute, and a "<" in
  // the name would begin a tag.
  return "<a href=\"" + EscapeHtml(file.content) + "\">" + EscapeHtml(GetFileName(file)) + "</a>";
}

bool AppFilterWebNavigation(const std::string& address) {
  const WebAddressParts page = SplitWebAddress(address);
  if (!GetGameCenter()->IsApiServerUrl(address)) return !LeavesDocument(page);
  if (!g_is_paying) return true;

  const std::string_view name = GetLastName(page.path);
  if (name == "memberPurchase.do") {
    WebViewDialog::GetInstance().Close();
    PostServiceEvent(UIEventId::kBusyChanged, 0);
    const std::string_view text = FindParam(page.query, "status").value_or("");
    int status = 0;
    // Text that doesn't begin with a number, the empty one included, reports no result, though the
    // window is closed already. "status=3" reports 3.
    if (std::from_chars(text.data(), text.data() + text.size(), status).ec == std::errc()) {
      TellPaymentEnded(status, /*result_shown=*/false);
    }
    return false;
  }
  if (name == "result.do") {
    PostServiceEvent(UIEventId::kBusyChanged, 0);
    // Here the page stays open and shows the result itself, hence result_shown. The id only has to
    // be present; its value isn't read.
    if (FindParam(page.query, "id")) TellPaymentEnded(0, /*result_shown=*/true);
  }
  return true;
}

}  // namespace quorli
