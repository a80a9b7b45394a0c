#include "app/backend/records/content_fields.h"
#include "app/backend/records/record_io.h"

namespace quorli {

template class Record<ContentData, ImageData>;

}  // namespace quorli
