/*
 * Gives a list row its picture, its record and the height of its text, and turns a count into the
 * short label of a badge.
 */
#include "app/core/list/item_info.h"

#include "app/backend/records/content.h"
#include "kit/ui/html/html_viewer.h"

namespace quorli {

ItemInfo::ItemInfo() = default;
ItemInfo::~ItemInfo() = default;

// Without a record there is nothing to load, so false.
bool ItemInfo::LoadPicture() { return record && record->LoadImage(); }

Bitmap* ItemInfo::GetPicture() const { return record ? record->bitmap : nullptr; }

const RefCountable* ItemInfo::GetRecord() const { return record.get(); }

int ItemInfo::Layout(KW_HTMLViewer& viewer) {
  const KW_HTMLViewer::Loan loan(viewer, document_);
  viewer.SetText(text);
  return viewer.content_height();
}

std::string FormatBadge(int count) {
  constexpr int kMost = 99;
  if (count <= 0) return "";
  // 99 gives "99", 100 gives "99+".
  return count > kMost ? std::to_string(kMost) + "+" : std::to_string(count);
}

}  // namespace quorli
