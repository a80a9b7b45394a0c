#include "app/backend/record_io.h"
#include "app/backend/records/content_fields.h"

namespace quorli {

template class Record<ContentData, ImageData>;

}  // namespace quorli
