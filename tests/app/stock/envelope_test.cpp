/*
 * Compares the cipher with mbedtls, checks that it reverses itself in the modes and sizes used
 * here, and then opens a whole reply envelope. The key and chain are random in the cipher tests,
 * so no fixed sample decides the outcome.
 */
#include "app/stock/envelope.h"

#include <gtest/gtest.h>
#include <mbedtls/aes.h>

#include "app/stock/rijndael.h"
#include "kit/base/digest.h"

namespace quorli {
namespace {

TEST(Rijndael, IsAesWithBlocksOfSixteen) {
  const auto bytes = [](std::string& text) {
    return reinterpret_cast<unsigned char*>(text.data());
  };
  for (const size_t key_size : {16, 24, 32}) {
    std::string key = RandomBytes(key_size), chain = RandomBytes(16), text = RandomBytes(48);
    CRijndael cipher;
    ASSERT_TRUE(cipher.MakeKey(key, chain));
    // Has to run before mbedtls, which overwrites both the chain and the text in place.
    const std::string ours = *cipher.Encrypt(text, CRijndael::Mode::kCbc);
    mbedtls_aes_context aes;
    mbedtls_aes_init(&aes);
    mbedtls_aes_setkey_enc(&aes, bytes(key), key_size * 8);
    mbedtls_aes_crypt_cbc(&aes, MBEDTLS_AES_ENCRYPT, text.size(), bytes(chain), bytes(text),
                          bytes(text));
    // Compares just the first 48 bytes, so whatever padding follows them doesn't matter.
    EXPECT_EQ(ours.substr(0, text.size()), text);
  }
}

TEST(Rijndael, DecryptsWhatItHasEncryptedInAllModesAndSizes) {
  using enum CRijndael::Mode;
  // 96 is a multiple of 16, 24 and 32, so the text fills whole blocks at each size.
  const std::string text(96, 'q');
  for (const size_t block : {16, 24, 32}) {
    for (const CRijndael::Mode mode : {kEcb, kCbc, kCfb}) {
      CRijndael sender;
      ASSERT_TRUE(sender.MakeKey(RandomBytes(24), RandomBytes(block)));
      // Copied before encrypting, so both sides start from the same chain.
      CRijndael receiver = sender;
      EXPECT_TRUE(receiver.Decrypt(*sender.Encrypt(text, mode), mode)->starts_with(text));
      EXPECT_FALSE(receiver.Decrypt("short", mode));
    }
  }
  EXPECT_FALSE(CRijndael().MakeKey("short", std::string(16, 'c')));
}

TEST(Envelope, OpensOnlyWithTheRequestsOwnKey) {
  HTTPRequest request("https://example.test/dataTrans.do");
  request.reply = R"({"response_data":")" + EncryptRequestBody("7", {{"result", "1"}}) + "\"}";
  DocNode payload;
  request.SetParam("txid", "8");
  EXPECT_FALSE(OpenEnvelope(request, &payload) && payload.Find("result"));
  request.SetParam("txid", "7");
  ASSERT_TRUE(OpenEnvelope(request, &payload));
  // The checksum covers the field's value, here "1".
  EXPECT_EQ(payload.Find("checksum")->value(), Md5Hex("1"));
}

}  // namespace
}  // namespace quorli
