#include <set>
#include <string>
#include <string_view>

#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"
#include "app/backend/records/server_time.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::searchChannels(const std::string& filter, bool is_serial, bool has_joined) {
  GCArray<Channel>& list = has_joined ? channels : channel_search;
  return FillFor(list, is_serial ? "serial " + filter : filter,
                 {"searchChannels", SessionIfAny() | kSignature, kChannelListChanged, has_joined},
                 {{"filter", filter},
                  {"is_serial", is_serial},
                  {"has_joined", has_joined},
                  {"has_hidden", hosted}},
                 [this, &list, has_joined](Answer& answer) {
                   const std::set<std::string> joined = GetJoinedChannelIds();
                   list.MergeFromNode(answer.node, "channel_list", /*keep=*/false);
                   if (!has_joined) ReadOwnChannels(answer.node);
                   if (GetJoinedChannelIds() != joined) RefreshMembership();
                   if (has_joined) PurgeOrphanPosts();
                 });
}

// A search finds the user's own channels too, and knows more than what is stored.
void GameCenter::ReadOwnChannels(const DocNode& answer) {
  for (const DocNode& node : answer.children()) {
    const DocNode* const id = node.Find("id");
    const RefPtr<Channel> own = id ? channels.FindById(id->value()) : nullptr;
    if (own) own->ReadNode(node);
  }
}

CallHandle GameCenter::getChannelRankList(bool only_when_due) {
  if (only_when_due && channel_ranks.IsFresh()) return {};
  return Fill(channel_ranks, {"getChannelRankList", kSignature, kChannelRankListAnswered}, {},
              [this](Answer& answer) {
                channel_ranks.MergeFromNode(answer.node, "channel_list", /*keep=*/false);
              });
}

CallHandle GameCenter::joinChannel(const std::string& channel_id, const std::string& join_answer,
                                   const std::string& image_url) {
  return Ask({"joinChannel", kMember | kBusy, kJoinChannelAnswered},
             {{"channel_sn", channel_id},
              ApiParam::IfAny("join_answer", join_answer),
              ApiParam::IfAny("join_image", image_url)},
             [this](Answer& answer) {
               if (const DocNode* node = answer.node.Find("channel")) {
                 const RefPtr<Channel> channel = channels.Take(*node);
                 RefreshMembership();
                 answer.data = channel;
               }
               if (const DocNode* chat = answer.node.Find("chat")) RelayChat(*chat);
             });
}

CallHandle GameCenter::leaveChannel(const Channel& channel) {
  return Ask({"leaveChannel", kMember | kBusy, kLeaveChannelAnswered}, {{"channel_sn", channel.id}},
             [this](Answer& answer) {
               channels.RemoveById(answer.Sent("channel_sn"));
               RefreshMembership();
               PurgeOrphanPosts();
             });
}

CallHandle GameCenter::pinChannel(const Channel& channel, bool pinned) {
  return Ask({"pinChannel", kMember | kBusy, kPinChannelAnswered},
             {{"channel_sn", channel.id}, {"flag", pinned}}, [this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_sn"));
               if (!known) return;
               const DocNode* const time = answer.node.Find("pin_time");
               known->pin_time = time ? ReadServerTime(time->value()) : std::tm();
               channels.MarkChanged();
             });
}

CallHandle GameCenter::setChannelNotifStatus(const Channel& channel, bool on) {
  return Ask({"setChannelNotifStatus", kMember, kSetChannelNotifStatusAnswered},
             {{"channel_sn", channel.id}, {"is_on", on}}, [=, this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_sn"));
               if (known) known->notif_status = on;
               channels.MarkChanged();
             });
}

CallHandle GameCenter::setChannelPersonalInfo(const std::string& channel_id,
                                              const std::string& nickname,
                                              const std::string& avatar_url) {
  return Ask({"setChannelPersonalInfo", kMember | kBusy, kSetChannelPersonalInfoAnswered},
             {{"channel_sn", channel_id}, {"nickname", nickname}, {"avatar_url", avatar_url}});
}

CallHandle GameCenter::submitChannel(const Channel& draft) {
  if (submission_ || draft.name.empty()) return {};
  const auto send = [=, this](const std::string& id) {
    return Submit({"submitChannel", kMember | kBusy, kSubmitChannelAnswered},
                  {{"channel_sn", id},
                   {"name", draft.name},
                   {"text", draft.text},
                   {"image_url", draft.image_path},
                   {"is_public", draft.is_public},
                   {"is_searchable", draft.is_searchable},
                   {"is_hidden", draft.is_hidden},
                   {"auth_type", draft.auth_type},
                   {"price", draft.price},
                   {"pay_type", draft.pay_type},
                   {"auth_bypass_pay", draft.auth_bypass_pay},
                   {"welcome_msg", draft.welcome_msg},
                   {"join_quiz", draft.join_quiz},
                   ApiParam::IfAny("join_passwd", draft.join_passwd),
                   {"wallpaper", draft.wallpaper}},
                  [this, is_new = draft.id.empty()](Answer& answer) {
                    const DocNode* node = answer.node.Find("channel");
                    if (!node) return;
                    const RefPtr<Channel> channel = channels.Take(*node);
                    if (is_new) RefreshMembership();
                    DocNode body("channel");
                    channel->WriteNode(body, kRelayed);
                    body.WriteField("channel_sn", channel->id);
                    RelayToChannel(channel->id, RelayType::kChannel, body);
                  });
  };
  return attempts_.Make(
      draft.id,
      {"channel " + draft.name,
       [this] { return searchChannels("", /*is_serial=*/false, /*has_joined=*/true); },
       FindNew(channels, [name = draft.name](const Channel& other) { return other.name == name; })},
      send);
}

CallHandle GameCenter::getExAppInfo() {
  return Ask({"getExAppInfo", kSignature | kBusy, kExAppInfoAnswered}, {}, [this](Answer& answer) {
    ex_apps.MergeFromNode(answer.node, "appinfo_list", /*keep=*/false);
  });
}

CallHandle GameCenter::getExSubscriptionProducts(Channel& channel) {
  return Fill(channel.exapp_products,
              {"getExSubscriptionProducts", kSigned | kBusy, kExSubscriptionProductsAnswered},
              {{"channel_sn", channel.id}}, [this, asked = RefPtr(&channel)](Answer& answer) {
                for (const GCArray<Channel>* list : {&channels, &channel_search}) {
                  const RefPtr<Channel> known = list->FindById(asked->id);
                  if (!known) continue;
                  known->ReadNode(answer.node);
                  known->products_fetched = true;
                }
              });
}

void GameCenter::PurgeOrphanPosts() {
  const size_t count =
      posts.RemoveIf([this](const Post& post) { return !channels.FindById(post.channel_id); });
  if (count > 0) PostEvent(kPostListChanged, 1);
  outbox_->DropOrphans();
}

std::string GameCenter::GetServerAddress() const {
  std::string url = GetApiBaseUrl();
  host_.connection.RewriteUrl(&url);
  return url.substr(0, url.find('/', url.find("://") + 3));
}

bool GameCenter::IsApiServerUrl(std::string_view address) const {
  const std::string host = SplitWebAddress(address).host;
  return !host.empty() && (host == SplitWebAddress(GetServerAddress()).host ||
                           host == SplitWebAddress(GetApiBaseUrl()).host);
}

std::string GameCenter::GetPageUrl(std::string_view name) const {
  std::string url = GetApiBaseUrl() + "resources/";
  host_.connection.RewriteUrl(&url);
  return url.append(name);
}

std::string GameCenter::GetChannelShareUrl(const std::string& id) const {
  std::string url = BuildApiUrl("channelInfo");
  host_.connection.RewriteUrl(&url);
  return url + "?id=" + id;
}

std::string GameCenter::ParseChannelShareUrl(std::string_view text) const {
  const std::string start = GetChannelShareUrl("");
  const size_t found = text.find(start);
  if (found == std::string_view::npos) return "";
  text.remove_prefix(found + start.size());
  return std::string(text.substr(0, text.find_first_not_of(kUrlIdCharacters)));
}

}  // namespace quorli
