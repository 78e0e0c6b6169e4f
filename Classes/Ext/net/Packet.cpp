/*
 * Frames message bodies for a byte stream and takes them out again. A packet is a header byte with
 * flags, the length of what follows in 2 or 4 bytes, highest first, and the body, which may be
 * compressed with zlib. `writePacket` builds one in a single call; `PacketReader` gathers chunks
 * of any size and passes each complete body to `onBody`.
 */
#include "Packet.h"

#include "engine/base/log.h"

#include <zlib.h>

#include <algorithm>
#include <exception>
#include <optional>
#include <utility>

namespace SNCHelper {

namespace {

constexpr uint8_t Binary = 0x80, Compressed = 0x20, BigSized = 0x08;

constexpr size_t LongestPlain = 1024;  // longer bodies are compressed
constexpr size_t LongestShort = 65535;

size_t headerSize(uint8_t header) { return header & BigSized ? 5 : 3; }

std::vector<uint8_t> deflated(std::span<const uint8_t> body) {
    uLongf length = compressBound(body.size());
    std::vector<uint8_t> packed(length);
    // The higher levels take three times as long for a quarter less.
    if (compress2(packed.data(), &length, body.data(), body.size(), 1) != Z_OK) return {};
    packed.resize(length);
    return packed;
}

// Nothing when the data are broken, cut off or too long.
std::optional<std::vector<uint8_t>> inflated(std::span<const uint8_t> packed, size_t longest) {
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK) return {};
    stream.next_in = const_cast<Bytef*>(packed.data());
    stream.avail_in = uInt(packed.size());
    std::vector<uint8_t> body;
    int result = Z_OK;
    while (result == Z_OK && body.size() <= longest) {
        const size_t before = body.size();
        // Starts at four times the input and doubles: 1000 packed bytes get 4000, then 8000. The
        // cap lies one byte over `longest`, so that a body of exactly that size can be told from a
        // longer one.
        body.resize(std::min(std::max(4 * packed.size(), 2 * before), longest + 1));
        // Set anew each round, because the resize may have moved the buffer.
        stream.next_out = body.data() + before;
        stream.avail_out = uInt(body.size() - before);
        result = inflate(&stream, Z_NO_FLUSH);
    }
    body.resize(stream.total_out);
    inflateEnd(&stream);
    if (result != Z_STREAM_END || body.size() > longest) return {};
    return body;
}

}  // namespace

// An empty result means the body is too long; an empty body still gives 3 bytes. If compression
// fails, the body goes out plain.
std::vector<uint8_t> writePacket(std::span<const uint8_t> body) {
    if (body.size() > LongestBody) return {};
    const std::vector<uint8_t> packed = body.size() > LongestPlain ? deflated(body) : std::vector<uint8_t>();
    const std::span<const uint8_t> sent = packed.empty() ? body : packed;
    if (sent.size() > LongestBody) return {};
    uint8_t header = packed.empty() ? Binary : Binary | Compressed;
    // What can't be compressed grows a little, maybe past what 2 bytes can tell.
    if (std::max(body.size(), sent.size()) > LongestShort) header |= BigSized;

    std::vector<uint8_t> packet{header};
    packet.reserve(headerSize(header) + sent.size());
    for (size_t bytes = headerSize(header) - 1; bytes-- > 0;) packet.push_back(uint8_t(sent.size() >> 8 * bytes));
    packet.insert(packet.end(), sent.begin(), sent.end());
    return packet;
}

bool PacketReader::read(std::span<const uint8_t> chunk) {
    add(chunk);
    for (;;) {
        const Next next = handOnNext();
        if (next == Next::leftOut) logWarn("packet: one that doesn't uncompress is left out");
        if (next == Next::none || next == Next::tooLong) return next == Next::none;
    }
}

void PacketReader::add(std::span<const uint8_t> chunk) {
    // What was read is dropped only when a new chunk comes, so the rest moves once per chunk and
    // not once per packet.
    pending_.erase(pending_.begin(), pending_.begin() + std::exchange(start_, 0));
    pending_.insert(pending_.end(), chunk.begin(), chunk.end());
}

PacketReader::Next PacketReader::handOnNext() {
    const std::span<const uint8_t> rest = std::span(pending_).subspan(start_);
    if (rest.empty() || rest.size() < headerSize(rest[0])) return Next::none;
    const uint8_t header = rest[0];
    size_t length = 0;
    for (const uint8_t byte : rest.subspan(1, headerSize(header) - 1)) length = length << 8 | byte;
    // Tested before waiting for the body, so an excessive length is never buffered for. `start_`
    // stays put, so later reads fail here again.
    if (length > longest) return Next::tooLong;
    if (rest.size() - headerSize(header) < length) return Next::none;
    // Moved on before the body is handled, so a packet that fails isn't read twice.
    start_ += headerSize(header) + length;
    return handOn(header & Compressed, rest.subspan(headerSize(header), length)) ? Next::handedOn : Next::leftOut;
}

bool PacketReader::handOn(bool compressed, std::span<const uint8_t> sent) {
    auto body = compressed ? inflated(sent, longest) : std::vector<uint8_t>(sent.begin(), sent.end());
    // False only when uncompressing failed; a body at which `onBody` threw counts as handed on.
    if (!body) return false;
    try {
        if (onBody) onBody(std::move(*body));
    } catch (const std::exception& error) {
        logWarn("packet: a message of {} bytes failed: {}", sent.size(), error.what());
    }
    return true;
}

}  // namespace SNCHelper
