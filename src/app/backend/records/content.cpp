#include "app/backend/records/content_fields.h"
#include "app/backend/records/member_markup.h"
#include "app/backend/records/record_io.h"

namespace quorli {

template class Record<ContentData, ImageData>;

void ContentData::AfterRead(const DocNode&) { text = CleanMarkup(text); }

}  // namespace quorli
