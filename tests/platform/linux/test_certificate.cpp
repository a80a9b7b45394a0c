/*
 * Makes a new P-256 key and a certificate for it. The fields are filled in first and the signature
 * comes last, since it covers them.
 */
#include "tests/platform/linux/test_certificate.h"

#include <cstdio>

namespace quorli {

TestCertificate::TestCertificate()
    : key_(EVP_EC_gen("P-256"), EVP_PKEY_free), certificate_(X509_new(), X509_free) {
  X509* x509 = certificate_.get();
  X509_set_version(x509, X509_VERSION_3);
  ASN1_INTEGER_set(X509_get_serialNumber(x509), 1);
  // Begins a minute in the past, so that a check made at once doesn't find it not yet valid.
  X509_gmtime_adj(X509_getm_notBefore(x509), -60);
  X509_gmtime_adj(X509_getm_notAfter(x509), 24 * 60 * 60);
  X509_set_pubkey(x509, key_.get());
  X509_NAME* name = X509_get_subject_name(x509);
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                             reinterpret_cast<const unsigned char*>("127.0.0.1"), -1, -1, 0);
  X509_set_issuer_name(x509, name);
  // Clients look for the address here rather than in the common name.
  X509_EXTENSION* address =
      X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "IP:127.0.0.1");
  X509_add_ext(x509, address, -1);
  // X509_add_ext has added a copy, so this one is still ours to free.
  X509_EXTENSION_free(address);
  X509_sign(x509, key_.get(), EVP_sha256());
}

void TestCertificate::Save(const std::string& path) const {
  std::FILE* file = std::fopen(path.c_str(), "wb");
  PEM_write_X509(file, certificate_.get());
  std::fclose(file);
}

}  // namespace quorli
