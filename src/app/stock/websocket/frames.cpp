/*
 * Turns messages into WebSocket frames and received bytes back into messages, purely in memory.
 * AppendWebSocketFrame writes one complete frame behind whatever the output already holds. On the
 * other side, Append collects bytes in whatever pieces they come, and Next parses a frame at the
 * read position, moves past it, and either returns it or adds it to the data message in progress.
 * Callers repeat Next until it returns nothing, since one Append may complete several messages.
 */
#include "app/stock/websocket/frames.h"

#include <utility>

namespace quorli {
namespace {

// The opcode is read with the three bits above it. They belong to extensions, which are never
// agreed on, so a frame that sets one has an unknown opcode.
constexpr uint8_t kFinalBit = 0x80, kOpcodeBits = 0x7F, kMaskBit = 0x80, kLengthBits = 0x7F;
constexpr uint8_t kLength16 = 126, kLength64 = 127;
constexpr size_t kMaskSize = 4;

struct FrameHeader {
  bool is_final;
  WebSocketOpcode opcode;
  uint64_t payload_size;
  std::string_view mask;
  size_t size;
};

// Gives nothing until the whole header has arrived, mask included. The bytes 81 7E 01 00 are a
// final text frame: 7E is 126, so two length bytes follow, the payload size is 0x0100 = 256 and
// the header size is 4. The mask is a view into the given bytes and lasts only as long as they
// stay unchanged.
std::optional<FrameHeader> ReadHeader(std::string_view bytes) {
  if (bytes.size() < 2) return std::nullopt;
  const uint8_t first = bytes[0], second = bytes[1], length = second & kLengthBits;
  const size_t length_size = length == kLength64 ? 8 : length == kLength16 ? 2 : 0;
  const size_t mask_size = second & kMaskBit ? kMaskSize : 0;
  const size_t size = 2 + length_size + mask_size;
  if (bytes.size() < size) return std::nullopt;

  uint64_t payload_size = length_size == 0 ? length : 0;
  // The length comes with its highest byte first. Reading each char as uint8_t keeps bytes from
  // 0x80 up from turning negative and spoiling the higher bits.
  for (const uint8_t byte : bytes.substr(2, length_size)) payload_size = payload_size << 8 | byte;
  return FrameHeader{.is_final = (first & kFinalBit) != 0,
                     .opcode = static_cast<WebSocketOpcode>(first & kOpcodeBits),
                     .payload_size = payload_size,
                     .mask = bytes.substr(2 + length_size, mask_size),
                     .size = size};
}

// XOR with the same mask undoes itself, so this both masks and unmasks. The mask starts anew at
// the payload's first byte, wherever that lands in the output, which lets fragments with different
// masks follow each other in one string.
void AppendMasked(std::string_view payload, std::string_view mask, std::string* out) {
  const size_t start = out->size();
  out->append(payload);
  if (mask.empty()) return;
  for (size_t i = 0; i < payload.size(); ++i) (*out)[start + i] ^= mask[i % kMaskSize];
}

}  // namespace

void AppendWebSocketFrame(WebSocketOpcode opcode, std::string_view payload, std::string_view mask,
                          std::string* out) {
  const uint64_t size = payload.size();
  // Sizes up to 125 fit into the second byte itself. A size of 300 gives length_size 2, so that
  // byte holds 126 and the bytes 01 2C follow; from 65536 on it holds 127 and eight bytes follow.
  const int length_size = size < kLength16 ? 0 : size <= 0xFFFF ? 2 : 8;
  const uint64_t length = length_size == 0 ? size : length_size == 2 ? kLength16 : kLength64;
  *out += static_cast<char>(kFinalBit | static_cast<uint8_t>(opcode));
  *out += static_cast<char>(length | (mask.empty() ? 0 : kMaskBit));
  for (int byte = length_size - 1; byte >= 0; --byte) *out += static_cast<char>(size >> 8 * byte);
  out->append(mask);
  AppendMasked(payload, mask, out);
}

void WebSocketReader::Append(std::string_view bytes) {
  if (has_ended_) return;
  // Bytes that Next has consumed are dropped here, once per Append, so that many small messages
  // don't each move the rest of the buffer. The position has to return to 0 in the same step.
  input_.erase(0, std::exchange(position_, 0));
  input_.append(bytes);
}

std::optional<WebSocketMessage> WebSocketReader::Next() {
  while (true) {
    const std::string_view rest = std::string_view(input_).substr(position_);
    const std::optional<FrameHeader> header = ReadHeader(rest);
    if (!header) return std::nullopt;
    // Checked before the payload has arrived, so an oversized frame is not collected first. The
    // subtraction can't wrap, because this same check keeps fragments_ within the limit.
    if (header->payload_size > kMaxWebSocketMessage - fragments_.size()) return End();
    if (rest.size() - header->size < header->payload_size) return std::nullopt;
    const std::string_view payload = rest.substr(header->size, header->payload_size);
    position_ += header->size + payload.size();

    switch (header->opcode) {
      case WebSocketOpcode::kContinuation:
      case WebSocketOpcode::kText:
      case WebSocketOpcode::kBinary:
        AppendMasked(payload, header->mask, &fragments_);
        // Goes on with the loop, not just out of the switch. Control frames may come between two
        // fragments; they are returned at once and leave fragments_ as it is.
        if (!header->is_final) continue;
        return WebSocketMessage{WebSocketOpcode::kText, std::exchange(fragments_, {})};
      case WebSocketOpcode::kPing:
      case WebSocketOpcode::kPong: {
        WebSocketMessage control{header->opcode, {}};
        AppendMasked(payload, header->mask, &control.payload);
        return control;
      }
      default:
        // A received kClose lands here too, and its payload is dropped.
        return End();
    }
  }
}

// The reset also clears has_ended_, so the flag must be set after it. From then on the input stays
// empty, so Next returns kClose once and nothing afterwards.
WebSocketMessage WebSocketReader::End() {
  *this = {};
  has_ended_ = true;
  return {WebSocketOpcode::kClose, {}};
}

}  // namespace quorli
