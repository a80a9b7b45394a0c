#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Sends a picture, and perhaps a second, larger file. Null when that can't begin; else the
// record shows how far it is, and where they are in the end. It can be awaited like a call. A film
// goes without what the camera wrote into it, unless it is sent as a file.
//
// It goes on until it has arrived or is stopped, however long the line fails. Only a large file
// fails then.
RefPtr<UploadState> uploadFiles(GameCenter& store, const std::string& picture_path,
                                const std::string& file_path, bool is_temporary,
                                bool as_file = false);
void StopUpload(GameCenter& store, const UploadState& upload);

}  // namespace quorli
