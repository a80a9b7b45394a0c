/*
 * Runs a TLS client of mbed TLS over a TCPSocket. Connect prepares the session, connects the TCP
 * socket and then drives the handshake, waiting between steps for whichever direction the library
 * asks for. The library reads and writes through SendBytes and ReceiveBytes, which turn the
 * socket's results into its error codes, and ToResult turns its codes back into those of
 * BaseSocket. The server's certificate has to lead to one from the CA file and to match the host,
 * by name or by IP address.
 */
#include <arpa/inet.h>
#include <mbedtls/ctr_drbg.h>
#include <mbedtls/entropy.h>
#include <mbedtls/error.h>
#include <mbedtls/net_sockets.h>
#include <mbedtls/ssl.h>
#include <poll.h>

#include <cstring>

#include "messenger/base_socket.h"

namespace quorli {
namespace {

constexpr char kSystemCertificates[] = "/etc/ssl/certs/ca-certificates.crt";

int SendBytes(void* socket, const unsigned char* bytes, size_t size) {
  const int result =
      static_cast<TCPSocket*>(socket)->Send({reinterpret_cast<const char*>(bytes), size});
  // The library keeps its state on this code and can be called again later. Another error would
  // count as a broken connection.
  if (result == BaseSocket::kWouldBlock) return MBEDTLS_ERR_SSL_WANT_WRITE;
  return result < 0 ? MBEDTLS_ERR_NET_SEND_FAILED : result;
}

int ReceiveBytes(void* socket, unsigned char* buffer, size_t size) {
  const int result =
      static_cast<TCPSocket*>(socket)->Receive({reinterpret_cast<char*>(buffer), size});
  if (result == BaseSocket::kWouldBlock) return MBEDTLS_ERR_SSL_WANT_READ;
  return result < 0 ? MBEDTLS_ERR_NET_RECV_FAILED : result;
}

int ToResult(int result) {
  if (result == MBEDTLS_ERR_SSL_WANT_READ || result == MBEDTLS_ERR_SSL_WANT_WRITE) {
    return BaseSocket::kWouldBlock;
  }
  // The peer has ended the session in good order, which reads as 0, like the end of a plain TCP
  // stream.
  if (result == MBEDTLS_ERR_SSL_PEER_CLOSE_NOTIFY) return 0;
  return result < 0 ? BaseSocket::kFailed : result;
}

// mbed TLS compares names only, and takes an address for the wrong one.
int AcceptAddress(void* host, mbedtls_x509_crt* certificate, int depth, uint32_t* faults) {
  // Alternative names with tag 7 hold an IP address as raw bytes, 4 for IPv4 and 16 for IPv6. A
  // host that is a name gives size 0, and the library's own comparison stands.
  constexpr unsigned char kAddressTag = MBEDTLS_ASN1_CONTEXT_SPECIFIC | 7;
  in6_addr address{};
  const char* text = static_cast<const std::string*>(host)->c_str();
  const size_t size = inet_pton(AF_INET, text, &address) == 1    ? sizeof(in_addr)
                      : inet_pton(AF_INET6, text, &address) == 1 ? sizeof(in6_addr)
                                                                 : 0;
  // Depth 0 is the server's own certificate. Those above it belong to issuers and don't name the
  // host.
  if (depth > 0 || size == 0) return 0;
  for (const auto* name = &certificate->subject_alt_names; name; name = name->next) {
    // Only the mismatch of the name is forgiven. An expired certificate or an unknown issuer still
    // fails.
    if (name->buf.tag == kAddressTag && name->buf.len == size &&
        std::memcmp(name->buf.p, &address, size) == 0) {
      *faults &= ~MBEDTLS_X509_BADCERT_CN_MISMATCH;
    }
  }
  return 0;
}

}  // namespace

// Holds the contexts of one session. After SetUp they point at each other, and the verify callback
// points at host, so a Session must stay at its place in memory. All are initialised at once,
// which lets the destructor free them however far SetUp got.
struct TLSSocket::Session {
  Session() {
    mbedtls_entropy_init(&entropy);
    mbedtls_ctr_drbg_init(&random);
    mbedtls_x509_crt_init(&trusted);
    mbedtls_ssl_config_init(&config);
    mbedtls_ssl_init(&ssl);
  }
  ~Session() {
    // Users go before what they use: ssl refers to config, and config to trusted and random.
    mbedtls_ssl_free(&ssl);
    mbedtls_ssl_config_free(&config);
    mbedtls_x509_crt_free(&trusted);
    mbedtls_ctr_drbg_free(&random);
    mbedtls_entropy_free(&entropy);
  }

  std::string host;
  mbedtls_entropy_context entropy;
  mbedtls_ctr_drbg_context random;
  mbedtls_x509_crt trusted;
  mbedtls_ssl_config config;
  mbedtls_ssl_context ssl;
};

TLSSocket::TLSSocket(std::string ca_file)
    : ca_file_(ca_file.empty() ? kSystemCertificates : std::move(ca_file)),
      session_(std::make_unique<Session>()) {}

TLSSocket::~TLSSocket() = default;

// Returns 0 or an error of mbed TLS.
int TLSSocket::SetUp(const std::string& host) {
  // The names bind by position, so they have to follow the order of the members in Session.
  auto& [known_host, entropy, random, trusted, config, ssl] = *session_;
  known_host = host;
  if (const int error =
          mbedtls_ctr_drbg_seed(&random, mbedtls_entropy_func, &entropy, nullptr, 0)) {
    return error;
  }
  // A positive result counts certificates of the file that were skipped.
  if (const int error = mbedtls_x509_crt_parse_file(&trusted, ca_file_.c_str()); error < 0) {
    return error;
  }
  if (const int error =
          mbedtls_ssl_config_defaults(&config, MBEDTLS_SSL_IS_CLIENT, MBEDTLS_SSL_TRANSPORT_STREAM,
                                      MBEDTLS_SSL_PRESET_DEFAULT)) {
    return error;
  }
  // Version 3.3 in the protocol's numbering is TLS 1.2.
  mbedtls_ssl_conf_min_version(&config, MBEDTLS_SSL_MAJOR_VERSION_3, MBEDTLS_SSL_MINOR_VERSION_3);
  mbedtls_ssl_conf_authmode(&config, MBEDTLS_SSL_VERIFY_REQUIRED);
  mbedtls_ssl_conf_ca_chain(&config, &trusted, nullptr);
  mbedtls_ssl_conf_verify(&config, AcceptAddress, &known_host);
  mbedtls_ssl_conf_rng(&config, mbedtls_ctr_drbg_random, &random);
  if (const int error = mbedtls_ssl_setup(&ssl, &config)) return error;
  // Nothing is sent yet. The callbacks first run in the handshake, when tcp_ is connected.
  mbedtls_ssl_set_bio(&ssl, &tcp_, SendBytes, ReceiveBytes, nullptr);
  // The name is sent to the server, which may choose its certificate by it, and is what the
  // certificate is compared with.
  return mbedtls_ssl_set_hostname(&ssl, host.c_str());
}

bool TLSSocket::Connect(const std::string& host, uint16_t port, const ConnectDeadline& deadline) {
  if (const int error = SetUp(host)) return Fail(error);
  if (!tcp_.Connect(host, port, deadline)) {
    last_error_ = tcp_.last_error();
    return false;
  }
  // Each call resumes the handshake where the last one stopped, until it returns 0.
  while (const int error = mbedtls_ssl_handshake(&session_->ssl)) {
    if (ToResult(error) != kWouldBlock) return Fail(error);
    if (!deadline.Wait(handle(), error == MBEDTLS_ERR_SSL_WANT_READ ? POLLIN : POLLOUT)) {
      return Fail(MBEDTLS_ERR_SSL_TIMEOUT);
    }
  }
  return true;
}

bool TLSSocket::Fail(int error) {
  char text[512] = "";
  if (error == MBEDTLS_ERR_X509_CERT_VERIFY_FAILED) {
    mbedtls_x509_crt_verify_info(text, sizeof text, "  ! ",
                                 mbedtls_ssl_get_verify_result(&session_->ssl));
  } else {
    mbedtls_strerror(error, text, sizeof text);
  }
  last_error_ = text;
  Close();
  return false;
}

int TLSSocket::Send(std::string_view bytes) {
  // A repeated write only flushes its record, yet reports whatever size it is given as sent.
  if (blocked_size_ > 0) bytes = bytes.substr(0, blocked_size_);
  const int result = ToResult(mbedtls_ssl_write(
      &session_->ssl, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()));
  // When a write of 1000 bytes blocks, the next call passes on only the first 1000 of, say, 1500
  // and returns 1000, so the caller still knows that 500 remain. That next call has to begin with
  // the same bytes.
  blocked_size_ = result == kWouldBlock ? bytes.size() : 0;
  return result;
}

int TLSSocket::Receive(std::span<char> buffer) {
  return ToResult(mbedtls_ssl_read(&session_->ssl, reinterpret_cast<unsigned char*>(buffer.data()),
                                   buffer.size()));
}

}  // namespace quorli
