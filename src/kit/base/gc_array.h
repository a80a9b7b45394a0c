#pragma once

#include <algorithm>
#include <cassert>
#include <ctime>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/ref_countable.h"
#include "kit/base/tasks/call_handle.h"
#include "kit/base/tasks/main_thread.h"

namespace quorli {

// What a list knows of the call that fills it.
struct ListFilling {
  bool IsPending() const { return bool(call); }
  // Whether there is no need yet to ask for the records again.
  bool IsFresh() const { return !IsPending() && countdown > 0; }
  // For a list that is asked for again by itself: it is soon.
  void MakeDue() { countdown = 0; }

  virtual void Clear() {}

  // For news from elsewhere, which an answer that is on its way may not know of, and would undo.
  // The call is then made once more.
  void MarkChanged() { ++changes; }

  std::string subject;  // whose records these are: those of a room and a filter, or of a bank
  RunningCall call;
  int turn = 0;                // counts the calls: only the last one fills the list
  std::string question;        // what the call asks for
  bool in_background = false;  // nobody waits for the call
  int changes = 0;
  bool is_outdated = false;  // what is loaded of a long list may have changed since
  std::tm answer_time{};     // of the last call
  float lifetime = 0;        // seconds until the records are asked for again
  float countdown = 0;       // what is left of them
  // Until the list may be asked for by itself again, since others can make it due all the time.
  float pause = 0;
};

// A list of records as a server sends them. Screens keep references to records, so an answer never
// replaces a record that the list knows: it is read into the same object again.
//
// Records have `const std::string& identity() const`, by which the list knows them, and
// `void ReadNode(const DocNode&)`, which leaves the fields that the node lacks as they are; those
// of lists that are saved also have `void WriteNode(DocNode&) const`.
//
// Lists belong to the main thread. Code that may change the list while it walks through it walks
// through a Snapshot.
template <typename T>
class GCArray : public ListFilling {
 public:
  using value_type = RefPtr<T>;
  using const_iterator = typename std::vector<RefPtr<T>>::const_iterator;
  using Factory = std::function<RefPtr<T>()>;
  static RefPtr<T> MakeDefault() { return MakeRef<T>(); }

  GCArray() = default;
  explicit GCArray(float seconds) { lifetime = seconds; }

  size_t size() const { return Elements().size(); }
  bool empty() const { return Elements().empty(); }
  const_iterator begin() const { return Elements().begin(); }
  const_iterator end() const { return Elements().end(); }
  std::vector<RefPtr<T>> Snapshot() const { return Elements(); }

  // Null past the end.
  RefPtr<T> At(size_t index) const { return index < size() ? Elements()[index] : nullptr; }

  // The first record of that identity, or null.
  RefPtr<T> FindById(std::string_view id) const {
    const auto found = Find(id);
    return found == end() ? nullptr : *found;
  }
  RefPtr<T> RemoveById(std::string_view id) {
    MarkChanged();
    const auto found = Find(id);
    if (found == end()) return nullptr;
    const RefPtr<T> removed = *found;
    Elements().erase(found);
    return removed;
  }

  void Add(RefPtr<T> element) {
    if (element) Elements().push_back(std::move(element));
  }
  // Into a list that is sorted by identity.
  void AddById(RefPtr<T> element) {
    const auto place =
        std::ranges::upper_bound(Elements(), element->identity(), std::less(),
                                 [](const auto& e) -> auto& { return e->identity(); });
    Elements().insert(place, std::move(element));
  }
  void Clear() override { Elements().clear(); }
  // Removes the records for which `test` is true. How many there were.
  template <typename Test>
  size_t RemoveIf(Test test) {
    return std::erase_if(Elements(), [&](const RefPtr<T>& e) { return test(std::as_const(*e)); });
  }

  // `before` takes two records. Equal ones keep their order.
  template <typename Before>
  void Sort(Before before) {
    std::ranges::stable_sort(Elements(), [&](const RefPtr<T>& a, const RefPtr<T>& b) {
      return before(std::as_const(*a), std::as_const(*b));
    });
  }
  // As texts: "10", "100", "9".
  void SortById(bool ascending) {
    Sort([=](const T& a, const T& b) {
      return ascending ? a.identity() < b.identity() : b.identity() < a.identity();
    });
  }

  // The saved form has one child for each record, whatever the children's names.
  void ReadNode(const DocNode& node, const Factory& make = MakeDefault) {
    Clear();
    for (const DocNode& child : node.children()) Elements().push_back(Read(child, make));
  }
  void WriteNode(DocNode& node) const {
    for (const RefPtr<T>& element : Elements()) element->WriteNode(node.AddChild("object"));
  }

  // Takes in one record: it is read into the known one, or added. The list's own record.
  RefPtr<T> Take(const DocNode& node, const Factory& make = MakeDefault) {
    MarkChanged();
    RefPtr<T> element = Read(node, make);
    if (const RefPtr<T> known = FindById(element->identity())) {
      known->ReadNode(node);
      return known;
    }
    Add(element);
    return element;
  }

  // Takes in the children of that name, which are the records of an answer. With `keep`, new ones
  // are added behind what the list holds; otherwise the list becomes what the answer holds, in its
  // order.
  void MergeFromNode(const DocNode& node, std::string_view name, bool keep,
                     const Factory& make = MakeDefault) {
    std::unordered_map<std::string, RefPtr<T>> known;
    known.reserve(size());
    for (const RefPtr<T>& element : Elements()) known.emplace(element->identity(), element);
    if (!keep) Clear();

    for (const DocNode& child : node.children()) {
      if (child.name() != name) continue;
      RefPtr<T> element = Read(child, make);
      const auto found = known.find(element->identity());
      if (found == known.end()) {
        if (keep) known.emplace(element->identity(), element);
        Add(std::move(element));
      } else {
        found->second->ReadNode(child);
        if (!keep) Add(found->second);
      }
    }
  }

 private:
  static RefPtr<T> Read(const DocNode& node, const Factory& make) {
    RefPtr<T> element = make();
    element->ReadNode(node);
    return element;
  }

  auto Find(std::string_view id) const {
    return std::ranges::find_if(Elements(), [&](const auto& e) { return e->identity() == id; });
  }

  // Where nobody has named the main thread, the first to use a list is it.
  static void CheckThread() { assert((MarkMainThread(), IsMainThread())); }
  const std::vector<RefPtr<T>>& Elements() const {
    CheckThread();
    return elements_;
  }
  std::vector<RefPtr<T>>& Elements() {
    CheckThread();
    return elements_;
  }

  std::vector<RefPtr<T>> elements_;
};

}  // namespace quorli
