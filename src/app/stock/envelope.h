#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/http_request.h"

namespace quorli {

// The stock service can wrap an answer in an envelope. For "dataTrans.do" its payload is encrypted
// with a key that is derived from the request's "txid".

// Parses the payload of the request's reply into the node. Returns false when it can't be read.
bool OpenEnvelope(const HTTPRequest& request, DocNode* node);
// The same for the text of the envelope's "response_data".
bool DecryptDataTrans(const HTTPRequest& request, std::string_view payload, DocNode* node);

// Returns the values and their checksum as an encrypted JSON object in base64. A value that begins
// with "[" is taken as JSON.
std::string EncryptRequestBody(std::string_view txid,
                               const std::vector<HTTPRequest::Param>& values);

}  // namespace quorli
