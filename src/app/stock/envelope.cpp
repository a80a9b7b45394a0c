/*
 * Reads the stock service's wrapped replies and writes its encrypted request bodies. OpenEnvelope
 * takes the payload out of the reply, and DecryptDataTrans decrypts it if the request's address
 * calls for that, then parses it. Both directions derive their cipher from the txid, so a reply
 * can be read only with the txid of its own request.
 */
#include "app/stock/envelope.h"

#include "app/stock/rijndael.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

CRijndael MakeCipher(std::string_view txid) {
  const std::string digest = Sha256Hex(txid);
  CRijndael cipher;
  cipher.MakeKey(digest.substr(0, 16), digest.substr(digest.size() - 16));
  return cipher;
}

std::string Quote(std::string_view text) { return '"' + JsonEscape(text) + '"'; }

}  // namespace

bool OpenEnvelope(const HTTPRequest& request, DocNode* node) {
  std::string text = request.reply;
  // The whole envelope can arrive as a JSON string, so its outer quotes and escapes are removed
  // before parsing.
  if (text.starts_with("\"{")) text = JsonUnescape(text.substr(1, text.size() - 2));
  DocNode envelope;
  const DocNode* const payload =
      ParseJson(text, &envelope) ? envelope.Find("response_data") : nullptr;
  return payload && DecryptDataTrans(request, payload->value(), node);
}

bool DecryptDataTrans(const HTTPRequest& request, std::string_view payload, DocNode* node) {
  if (request.url.find("dataTrans.do") == std::string::npos) return ParseJson(payload, node);
  const std::string* const txid = request.GetParam("txid");
  const std::optional<std::string> text =
      MakeCipher(txid ? *txid : "").Decrypt(Base64Decode(payload), CRijndael::Mode::kCbc);
  return text && ParseJson(UpToNul(*text), node);
}

std::string EncryptRequestBody(std::string_view txid,
                               const std::vector<HTTPRequest::Param>& values) {
  std::string json = "{", summed;
  for (const auto& [name, value] : values) {
    json += Quote(name) + ":" + (value.starts_with('[') ? value : Quote(value)) + ",";
    // The checksum covers the raw values in their order, without names, quotes or escapes: a=1 and
    // b=[2] are summed as "1[2]".
    summed += value;
  }
  json += "\"checksum\":" + Quote(Md5Hex(summed)) + "}";
  return Base64Encode(*MakeCipher(txid).Encrypt(json, CRijndael::Mode::kCbc));
}

}  // namespace quorli
