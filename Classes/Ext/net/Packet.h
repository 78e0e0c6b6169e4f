#pragma once
// Packets: one message body each, on a stream of bytes (TCP, or the messages of a KCP session joined).
//
//     header   1 byte: 0x80, 0x20 when the body is compressed (zlib), 0x08 when the length has 4 bytes
//     length   2 or 4 bytes, big-endian: the body as sent
//     body
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace SNCHelper {

// No message is longer, compressed or not.
constexpr size_t LongestBody = 64 << 20;

// The whole packet; empty when the body is too long.
std::vector<uint8_t> writePacket(std::span<const uint8_t> body);

class PacketReader {
public:
    // Gets each body, uncompressed. When it throws, that packet is lost, but not those behind it.
    std::function<void(std::vector<uint8_t> body)> onBody;
    size_t longest = LongestBody;  // of a body, as sent and uncompressed: whoever expects less allows less

    // Takes the next bytes of the stream, cut anywhere. A body that doesn't uncompress is left out. False when a packet is
    // longer than any may be: whatever follows would be misread, so end the connection.
    [[nodiscard]] bool read(std::span<const uint8_t> chunk);

    // The same in two steps, for who has others to serve as well.
    void add(std::span<const uint8_t> chunk);
    enum class Next { none, handedOn, leftOut, tooLong };
    [[nodiscard]] Next handOnNext();  // one packet

private:
    bool handOn(bool compressed, std::span<const uint8_t> sent);

    std::vector<uint8_t> pending_;
    size_t start_ = 0;  // of the first header in there
};

}  // namespace SNCHelper
