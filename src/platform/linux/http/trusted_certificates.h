#pragma once

#include <string>

namespace quorli {

// Sounds, films and web pages come only from servers whose certificate is signed by one in this
// file, in place of the system's certificates. For the rest of the process.
void TrustCertificates(const std::string& file);

}  // namespace quorli
