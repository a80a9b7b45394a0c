/*
 * Saves what the user has edited without undoing what others have saved since the form was opened.
 * Each SaveChanges says how to fetch, find and send its record. SendChanges sends a new record
 * directly; for a known one, SendOnTop fetches the stored record, merges it field by field into
 * the draft and sends the result, starting over if it is overtaken. `Opened` holds the record as
 * the form first showed it, and the drafts saved from it, so that the user's own saves aren't
 * taken for those of others.
 */
#include "app/backend/edits.h"

#include <algorithm>
#include <concepts>
#include <ctime>
#include <string>
#include <type_traits>
#include <utility>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/topic_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel_fields.h"
#include "app/backend/records/item_fields.h"
#include "app/backend/records/post_fields.h"
#include "app/backend/records/quiz_fields.h"
#include "app/backend/records/schedule_fields.h"
#include "app/backend/records/user_fields.h"
#include "app/backend/refusals.h"
#include "platform/service.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// Tells words from ids and addresses: "Room 5" is written, "123" is not. An empty text counts as
// an id, so a text that others have emptied isn't reported.
bool IsWritten(const std::string& text) {
  const bool is_id = std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
  return !is_id && !IsWebAddress(text);
}

// Fields leave out tabs and some line ends, and forms the blanks around a text.
bool SaysTheSame(std::string a, std::string b) {
  // Where `char` is signed, the bytes of non-ASCII letters are negative. Without the first test
  // they would count as blanks, and different texts would seem the same.
  const auto is_blank = [](char c) { return c >= 0 && c <= ' '; };
  std::erase_if(a, is_blank);
  std::erase_if(b, is_blank);
  return a == b;
}

// In the words of the forms. A deadline may be gone.
std::string DescribeTime(const std::tm& time) {
  if (!IsTimeSet(time)) return GetText(Text::NoDeadline);
  return FormatDay(Text::LongDate, time) + " " + FormatTimeOfDay(time, /*midnight=*/12);
}

// Declared ahead because the two call each other: KeepField comes back here for the records inside
// a list.
template <class Record>
std::string KeepChangesOfOthers(const Record& opened, const Record& current, Record& draft);

// Returns what others have decided where the user has, too: texts, times and prices. Of the rest,
// like a place in a list, nobody would know what the bare value means.
template <class Record, class Owner, class Value>
std::string KeepField(const Field<Owner, Value>& field, const Record& opened, const Record& current,
                      Record& draft) {
  // Three versions of one field: as the form opened it, as it is stored now, and as the user wants
  // it, which is changed in place.
  const Value &before = opened.*field.member, &now = current.*field.member;
  Value& value = draft.*field.member;
  if constexpr (RecordList<Value>) {
    // A user who has added or removed entries, or emptied the list, keeps their list as it is,
    // since entries are matched by position alone.
    if (value.empty() || value.size() != before.size()) return {};
    using Inner = std::remove_cvref_t<decltype(*value.At(0))>;
    // Filled with copies, so that the merge doesn't change records which other lists may share.
    Value merged;
    std::string replaced;
    // The stored list gives the length. If 2 entries were opened and 3 are stored, the first two
    // are merged and the third is copied; if only 1 is stored, the draft's second is dropped.
    // `before` is as long as `value`, so one check covers both.
    for (size_t i = 0; i < now.size(); ++i) {
      merged.Add(MakeRef<Inner>(i < value.size() ? *value.At(i) : *now.At(i)));
      if (i < value.size())
        replaced += KeepChangesOfOthers(*before.At(i), *now.At(i), *merged.At(i));
    }
    value = merged;
    return replaced;
  } else if constexpr (std::same_as<Value, std::tm>) {
    // An untouched time takes the stored one first; the next line then finds both equal and
    // reports nothing.
    if (IsSameTime(value, before)) value = now;
    const bool is_replaced = !IsSameTime(now, before) && !IsSameTime(now, value);
    const bool is_chosen = field.key != "create_time";  // a draft has its own
    if (is_replaced && is_chosen) return DescribeTime(now) + "\n";
  } else if constexpr (requires { value.image_path; }) {
    // Compared by path alone. When both sides have chosen a new picture, the user's stays and
    // nothing is reported.
    if (value.image_path == before.image_path) value.image_path = now.image_path;
  } else if constexpr (!RecordPointer<Value> && std::equality_comparable<Value>) {
    if (value == before) value = now;
    if constexpr (std::same_as<Value, std::string>) {
      const bool is_replaced = !SaysTheSame(now, before) && !SaysTheSame(now, value);
      if (is_replaced && IsWritten(now)) return now + "\n";
    } else if constexpr (std::same_as<Value, int32_t>) {
      // Opened at 100 and stored at 120, a draft of 150 stays and 120 is reported. A draft still
      // at 100 has just become 120, and nothing is reported.
      const bool is_replaced = now != before && now != value;
      if (is_replaced && field.key == "price") return GetText(Text::Price, now) + "\n";
    }
  }
  return {};
}

template <class Record>
std::string KeepField(const OwnPicture&, const Record& opened, const Record& current,
                      Record& draft) {
  // This picture lies in the record itself rather than in a member that the field points to, but
  // follows the same rule.
  if (draft.image_path == opened.image_path) draft.image_path = current.image_path;
  return {};
}

// Editors never change whom a record names.
template <class Record, class Owner>
std::string KeepField(const Person<Owner>&, const Record&, const Record&, Record&) {
  return {};
}

// Fields that the user hasn't changed take their current value.
template <class Record>
std::string KeepChangesOfOthers(const Record& opened, const Record& current, Record& draft) {
  std::string replaced;
  ForEachField<Record>([&](const auto& field) {
    // Each text ends its line, and the line break put in front makes only whole last lines match:
    // "5" is still added after "15". Equal texts are dropped only if they follow each other.
    const std::string theirs = KeepField(field, opened, current, draft);
    // A deadline moves along with the class, and is told once.
    if (!("\n" + replaced).ends_with("\n" + theirs)) replaced += theirs;
  });
  return replaced;
}

// The same for a record that is about to be saved. Refuses it when it would replace what others
// have written, unless the user has been told so before.
template <class Record>
Reply TakeOver(const Record& opened, const Record& current, Record& draft) {
  // The draft is merged even if the save is refused below.
  std::string replaced = KeepChangesOfOthers(opened, current, draft);
  // What was last told is kept in the store, not in the form. Saving again with the same conflicts
  // goes through; if others have changed something again, the text differs and the user is told
  // anew.
  std::string& known = GetGameCenter()->replaced_text;
  if (replaced.empty() || replaced == known) return {1};
  known = replaced;
  // The text goes along as data. SendOnTop tells this refusal by it from the server's own, which
  // comes without.
  return {static_cast<int64_t>(CommonRefusal::kOutdated), std::move(replaced)};
}

// With `busy` the user can't go on meanwhile, and so can't save twice.
void WaitFor(const CallHandle& call, bool busy, ReplyHandler handler) {
  if (busy) PostServiceEvent(UIEventId::kBusyChanged, 1);
  call.Then([busy, handler = std::move(handler)](const Reply& reply) {
    // Ends before the handler runs, so a handler that begins another wait doesn't have its busy
    // state cleared by this one.
    if (busy) PostServiceEvent(UIEventId::kBusyChanged, 0);
    handler(reply);
  });
}

template <class T>
void Remember(Opened<T>& opened, const T& draft) {
  // The key is made at the first save and stays for later ones from the same form.
  if (opened.form_key.empty()) opened.form_key = MakeCallKey();
  opened.drafts->push_back(draft);
}

// Returns the stored record as others have made it: without what the user's drafts have changed.
template <class T>
T LeaveOutDrafts(const Opened<T>& opened, const T& stored) {
  T record = stored;
  // The roles are turned round: a field that still holds what the user's draft saved goes back to
  // its opened value. If "A" was opened, "B" saved by the user and "B" is stored, it counts as
  // "A", so changing it to "C" replaces nobody's words. Had others written "D", it would stay "D".
  for (const T& draft : *opened.drafts) KeepChangesOfOthers<T>(draft, opened, record);
  return record;
}

// `fetch` asks for what is stored, which `find` returns then. All three may be called again later.
template <class T, class Fetch, class Find, class Send>
CallHandle SendOnTop(const Opened<T>& opened, const std::type_identity_t<T>& draft, Fetch fetch,
                     Find find, Send send, bool busy = true, int tries = 5) {
  // Given back at once and finished later by a refusal, by the save, or by a further round that
  // passes its outcome on.
  const CallHandle outcome = CallHandle::Begin();
  const auto finish = [outcome](const Reply& reply) { outcome.Finish(reply); };
  // The handlers run after this function has returned, so they capture copies. `known` is the
  // number of drafts when this round began.
  const auto begin_again = [=, known = opened.drafts->size()] {
    if (opened.drafts->size() > known) return;  // the user has saved something newer since
    SendOnTop(opened, draft, fetch, find, send, busy, tries - 1).Then(finish);
  };
  WaitFor(fetch(), busy, [=](const Reply& fetched) {
    // A user who waits for it decides themselves whether to try again.
    if (!fetched.answered()) return busy || tries == 0 ? outcome.Finish({}) : begin_again();
    // Each round starts from the user's draft again, so values merged in an earlier round can't
    // pass for the user's own.
    T record = draft;
    // If the record is no longer stored, the server says why.
    if (const auto stored = find()) {
      const Reply reply = TakeOver<T>(opened, LeaveOutDrafts<T>(opened, *stored), record);
      if (!reply.ok()) return outcome.Finish(reply);
    }
    const CallHandle save = GetGameCenter()->SaveFetched(
        opened.form_key, /*is_last_try=*/tries == 0, [&] { return send(record); });
    save.Then([=](const Reply& reply) {
      // The server refuses when the record has changed between the fetch and the save; then all is
      // fetched and merged again. A refusal with data comes from a TakeOver inside `send`, as when
      // payee data is saved, and has to reach the user instead.
      const bool is_overtaken = reply.Is(CommonRefusal::kOutdated) && !reply.data.has_value();
      is_overtaken ? begin_again() : finish(reply);
    });
  });
  return outcome;
}

// The same for a record that may be new; `find` looks for its id among those fetched.
template <class T, class Fetch, class Find, class Send>
CallHandle SendChanges(Opened<T>& opened, const T& draft, Fetch fetch, Find find, Send send) {
  // A record without an id isn't stored yet, so there is nothing to fetch or merge.
  if (draft.id.empty()) {
    return GetGameCenter()->AskOnce(opened.form_key, [&] { return send(draft); });
  }
  // Noted before it is sent: the server may store it although its answer gets lost, and the next
  // save must not take it for the work of others.
  Remember(opened, draft);
  return SendOnTop(opened, draft, fetch, [find, id = draft.id] { return find(id); }, send);
}

// Quizzes lie in the lists of their banks, so each bank is searched. Null if none has the id.
RefPtr<Quiz> FindQuiz(const std::string& id) {
  for (const RefPtr<QuizList>& bank : GetGameCenter()->quiz_lists) {
    if (const RefPtr<Quiz> quiz = bank->questions.FindById(id)) return quiz;
  }
  return nullptr;
}

}  // namespace

CallHandle SaveChanges(Opened<Channel>& opened, const Channel& draft) {
  GameCenter& store = *GetGameCenter();
  return SendChanges(
      opened, draft,
      [&store] { return searchChannels(store, "", /*is_serial=*/false, /*has_joined=*/true); },
      [&store](const std::string& id) { return store.channels.FindById(id); },
      [&store](const Channel& channel) {
        const bool is_new = channel.id.empty();
        // The fetch has just renewed the joined channels, so a known channel that isn't among them
        // is one the user is no longer in.
        if (is_new || store.channels.FindById(channel.id)) return submitChannel(store, channel);
        // Not sent: if the user is let in again meanwhile, this draft would bring back old values.
        return CallHandle::Done(static_cast<int64_t>(CommonRefusal::kGone));
      });
}

CallHandle SaveChanges(Opened<Schedule>& opened, const Schedule& draft) {
  GameCenter& store = *GetGameCenter();
  return SendChanges(
      opened, draft, [&store, id = draft.id] { return getSchedule(store, id); },
      [&store](const std::string& id) { return store.schedules.FindById(id); },
      [&store](const Schedule& schedule) { return submitSchedule(store, schedule); });
}

CallHandle SaveChanges(Opened<VoteEvent>& opened, const VoteEvent& draft) {
  GameCenter& store = *GetGameCenter();
  // The fetch may run again after this function has ended, so it holds the channel by reference
  // count. The channel may be null; the vote is then asked for by id alone.
  const RefPtr<Channel> channel = store.channels.FindById(draft.channel_id);
  return SendChanges(
      opened, draft,
      [=, &store, id = draft.id] { return getVoteEventList(store, channel.get(), id, 1); },
      [&store](const std::string& id) { return store.votes.FindById(id); },
      [&store](const VoteEvent& vote) { return submitVoteEvent(store, vote); });
}

CallHandle SaveChanges(Opened<QuizBank>& opened, const QuizBank& draft) {
  GameCenter& store = *GetGameCenter();
  // The list is asked for by `type_id`, but the bank is found in it by its own id.
  return SendChanges(
      opened, draft, [&store, id = draft.type_id] { return getChannelQuizBankList(store, id); },
      [&store](const std::string& id) { return store.quiz_banks.FindById(id); },
      [&store](const QuizBank& bank) {
        // A new bank is placed by its `type_id`; a stored one is named by its id instead.
        return bank.id.empty()
                   ? setQuizBankList(store, bank.name, bank.type_id, bank.sort, bank.difficulty)
                   : updateQuizBankList(store, bank.name, bank.id, bank.sort, bank.difficulty);
      });
}

CallHandle SaveChanges(Opened<Quiz>& opened, const Quiz& draft) {
  GameCenter& store = *GetGameCenter();
  return SendChanges(
      opened, draft, [&store, id = draft.bank_id] { return getQuizList(store, id); }, FindQuiz,
      [&store](const Quiz& quiz) { return submitQuizOption(store, quiz); });
}

// Changes only the place of a quiz. Its text is the opened one, so a text that others have changed
// meanwhile is taken over and sent back unchanged.
CallHandle MoveQuiz(const Quiz& quiz, float seq) {
  GameCenter& store = *GetGameCenter();
  Quiz moved = quiz;
  moved.seq = seq;
  // The type is named because a plain Quiz must first be converted to an Opened one, which
  // deduction wouldn't do. No draft is remembered, as there is no form.
  return SendOnTop<Quiz>(
      quiz, moved, [&store, id = quiz.bank_id] { return getQuizList(store, id); },
      [id = quiz.id] { return FindQuiz(id); },
      [&store](const Quiz& quiz) { return updateQuiz(store, quiz.id, quiz.text, quiz.seq); });
}

CallHandle SaveChanges(Opened<StudyCardContentList>& opened, const StudyCardContentList& draft) {
  GameCenter& store = *GetGameCenter();
  // Pages are fetched by their card and then found by their own id.
  return SendChanges(
      opened, draft, [&store, id = draft.card_id] { return getStudyCardContentList(store, id); },
      [&store](const std::string& id) { return store.study_card_pages.FindById(id); },
      [&store](const StudyCardContentList& page) {
        return setStudyCardContent(store, page.id, page.card_id, page.title, page.content,
                                   page.wallpaperId);
      });
}

CallHandle SaveChanges(Opened<StudyCardList>& opened, const StudyCardList& draft,
                       const std::string& channel_id) {
  GameCenter& store = *GetGameCenter();
  return SendChanges(
      opened, draft, [&store, channel_id] { return getStudyCardList(store, channel_id); },
      [&store](const std::string& id) { return store.study_cards.FindById(id); },
      [&store, channel_id](const StudyCardList& deck) {
        // Of the deck only id and name are sent; the channel comes from the caller.
        return setStudyCardTitle(store, deck.id, channel_id, deck.name);
      });
}

CallHandle SaveChanges(const RefPtr<Channel>& channel, Opened<HashTag>& opened,
                       const HashTag& draft) {
  GameCenter& store = *GetGameCenter();
  // All three functions hold the channel, since `find` reads the list that the fetch fills in it.
  return SendChanges(
      opened, draft, [&store, channel] { return getHashTagList(store, channel->id); },
      [channel](const std::string& id) { return channel->hashtag_list.FindById(id); },
      [&store, channel](const HashTag& tag) { return submitHashTag(store, *channel, tag); });
}

CallHandle SaveChanges(const RefPtr<Channel>& channel, Opened<Topic>& opened, const Topic& draft) {
  GameCenter& store = *GetGameCenter();
  // A draft with a root is a reply and is looked for among that topic's replies. If the root isn't
  // found, the channel's own topics are used.
  const RefPtr<Topic> root = channel->topics.FindById(draft.root_id);
  // The return type is spelled out to give a reference. Otherwise each call would copy the list.
  const auto topics = [=]() -> const GCArray<Topic>& {
    return root ? root->replies : channel->topics;
  };
  // The answer replaces the list.
  const auto count = static_cast<int32_t>(topics().size()) + Page().max_count;
  return SendChanges(
      opened, draft,
      [=, &store] {
        // This fetch serves the merge and shows the user nothing, so its topics must not count as
        // read.
        return getTopicList(store, *channel, root.get(), {.max_count = count}, /*is_seen=*/false);
      },
      [topics](const std::string& id) { return topics().FindById(id); },
      [&store, channel](const Topic& topic) { return sendTopic(store, *channel, topic); });
}

CallHandle SaveChanges(Opened<UserData>& opened, const UserData& draft, const std::string& photo) {
  GameCenter& store = *GetGameCenter();
  Remember(opened, draft);
  // The user's own record is always there, so no check for a new one is needed and `find` never
  // gives null. The photo isn't part of the merge and goes along as it is.
  return SendOnTop(
      opened, draft, [&store] { return getUserData(store, ""); }, [&store] { return &store.user; },
      [=, &store](const UserData& user) { return modifyUserData(store, user, photo); });
}

CallHandle SaveChanges(Opened<Subscriber>& opened, const Subscriber& draft) {
  GameCenter& store = *GetGameCenter();
  Remember(opened, draft);
  return SendOnTop(
      opened, draft,
      [&store, uid = draft.uid, channel_id = draft.channel_id] {
        // Stands in for the real channel, as only its id is filled in. It needs to last only until
        // the call has been made.
        Channel channel;
        channel.id = channel_id;
        return searchUsers(store, channel, UserSearch::kByUid, uid, 0, 1);
      },
      [&store, uid = draft.uid] { return store.users.FindById(uid); },
      [&store, channel_id = draft.channel_id](const Subscriber& member) {
        // Only the nickname and the picture are sent, whatever else the merge has brought up to
        // date.
        return setChannelPersonalInfo(store, channel_id, member.nickname, member.channel_thumbnail);
      });
}

CallHandle SaveChanges(Opened<ItemDelivery>& opened, const ItemDelivery& draft) {
  GameCenter& store = *GetGameCenter();
  Remember(opened, draft);
  return SendOnTop(
      opened, draft, [&store] { return getItemDeliveryList(store); },
      [&store, id = draft.item_id] { return store.item_deliveries.FindById(id); },
      [&store](const ItemDelivery& delivery) { return setItemDelivery(store, delivery); });
}

CallHandle SaveChanges(PayeeData& opened, const PayeeData& draft) {
  GameCenter& store = *GetGameCenter();
  Remember<Payee>(opened.payee, draft.payee);
  Remember<UserData>(opened.profile, draft.profile);
  // Must follow both Remember calls, which may each have made a key of their own.
  opened.profile.form_key = opened.payee.form_key;  // one call saves both
  // The two merges are nested: the profile is fetched and merged first, then the payee, and one
  // call sends both. A conflict in either stops the save before anything is sent.
  const auto save_payee = [=, &store](const UserData& profile) {
    return SendOnTop(
        opened.payee, draft.payee, [&store] { return getPayeeInfo(store); },
        [&store] { return store.payee; },
        [=, &store](const Payee& payee) { return setPayeeData(store, payee, profile); });
  };
  return SendOnTop(
      opened.profile, draft.profile, [&store] { return getUserData(store, ""); },
      [&store] { return &store.user; }, save_payee);
}

CallHandle SaveChanges(const Post& opened, const Post& draft,
                       const std::function<CallHandle(const Post&)>& send, bool busy) {
  // A list of its own, since those of the boards may be filtered.
  const auto board = MakeRef<Channel>();
  board->id = draft.channel_id;
  // A page of one that starts at the post fetches just this post.
  const PostQuery query{.page = {.max_count = 1, .first_id = draft.id}};
  // The caller decides how to send. Both functions hold the board, which lives as long as a
  // further round may need it. If `busy` is false, a failed fetch is tried again without asking
  // the user.
  return SendOnTop<Post>(
      opened, draft, [=] { return getPostList(*GetGameCenter(), board.get(), query); },
      [board, id = draft.id] { return board->post_list.FindById(id); }, send, busy);
}

}  // namespace quorli
