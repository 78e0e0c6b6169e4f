/*
 * Numbers a session's datagrams and rebuilds lost ones with a Reed-Solomon code. On the way out,
 * `MarkData` and `MarkFEC` draw on one counter, so they must be called in group order, data first
 * and parity last. On the way in, `Decode` splits a datagram and `Input` keeps it until its group
 * has enough shards. A shard's place follows from its sequence alone, so both ends need the same
 * shard counts.
 */
#include "FEC.h"

#include "iclock.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr uint32_t KeptFor = 30'000;  // milliseconds

void writeNumber(uint8_t* to, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; i++) to[i] = uint8_t(value >> 8 * i);
}

size_t longest(const std::vector<Shard>& shards) {
    size_t length = 0;
    for (const Shard& shard : shards)
        if (shard) length = std::max(length, shard->size());
    return length;
}

}  // namespace

std::unique_ptr<FEC> FEC::New(int receiveLimit, int dataShards, int parityShards) {
    if (dataShards <= 0 || parityShards <= 0 || receiveLimit < dataShards + parityShards) throw std::invalid_argument("invalid arguments");
    return std::unique_ptr<FEC>(new FEC(receiveLimit, dataShards, parityShards));
}

// With 3 data and 2 parity shards, `wrap_` is (858993459 - 1) * 5 = 4294967290.
FEC::FEC(int receiveLimit, int dataShards, int parityShards)
    : receiveLimit_(receiveLimit), dataShards_(dataShards), totalShards_(dataShards + parityShards),
      encoder_(ReedSolomon::New(dataShards, parityShards)), wrap_((UINT32_MAX / uint32_t(totalShards_) - 1) * uint32_t(totalShards_)) {}

void FEC::mark(uint8_t* datagram, uint16_t type) {
    writeNumber(datagram, next_++, 4);
    writeNumber(datagram + 4, type, 2);
}

void FEC::MarkData(uint8_t* datagram, int length) {
    mark(datagram, DataType);
    // The length counts its own 2 bytes: 100 bytes of data give 102. In a rebuilt shard it tells
    // where the padding starts.
    writeNumber(datagram + HeaderSize, length + 2, 2);
}

void FEC::MarkFEC(uint8_t* datagram) {
    mark(datagram, ParityType);
    // Testing after parity is enough, because a group ends with parity and `wrap_` can't fall
    // inside one.
    if (next_ == wrap_) next_ = 0;
}

fecPacket FEC::Decode(const uint8_t* bytes, size_t length) {
    fecPacket packet;
    packet.sequence = uint32_t(bytes[0]) | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16 | uint32_t(bytes[3]) << 24;
    packet.type = uint16_t(bytes[4] | bytes[5] << 8);
    packet.data = std::make_shared<std::vector<uint8_t>>(bytes + HeaderSize, bytes + length);
    packet.time = iclock();
    return packet;
}

void FEC::purge(uint32_t now) {
    // Unsigned differences stay right when the clock wraps around.
    if (now - lastPurge_ < KeptFor) return;
    std::erase_if(received_, [&](const fecPacket& packet) { return now - packet.time > KeptFor; });
    lastPurge_ = now;
}

std::vector<Shard> FEC::Input(const fecPacket& packet) {
    purge(packet.time);
    const auto before = [](const fecPacket& a, uint32_t sequence) { return a.sequence < sequence; };
    const auto place = std::lower_bound(received_.begin(), received_.end(), packet.sequence, before);
    if (place != received_.end() && place->sequence == packet.sequence) return {};
    received_.insert(place, packet);

    // With 5 shards to a group, sequence 13 belongs to the group from 10 and takes place 3. The
    // search starts anew because the insertion invalidated `place`.
    const uint32_t first = packet.sequence - packet.sequence % totalShards_;
    const auto begin = std::lower_bound(received_.begin(), received_.end(), first, before);
    auto end = begin;
    std::vector<Shard> group(totalShards_);
    size_t data = 0;
    for (; end != received_.end() && end->sequence - first < totalShards_; ++end) {
        group[end->sequence - first] = end->data;
        data += end->type == DataType;
    }
    const bool enough = size_t(end - begin) >= dataShards_;
    if (enough) received_.erase(begin, end);
    // One is enough, since each call adds at most one.
    if (received_.size() > receiveLimit_) received_.erase(received_.begin());
    if (!enough || data == dataShards_) return {};

    const size_t length = longest(group);
    std::vector<size_t> lost;
    for (size_t i = 0; i < totalShards_; i++) {
        // Zero padding as in `Encode`, or the parity wouldn't match. The buffers are shared, so
        // the caller's packet grows too.
        if (group[i]) group[i]->resize(length);
        else if (i < dataShards_) lost.push_back(i);
    }
    encoder_.Reconstruct(group);
    std::vector<Shard> rebuilt;
    for (size_t i : lost) rebuilt.push_back(group[i]);
    return rebuilt;
}

void FEC::Encode(std::vector<Shard>& shards) const {
    const size_t length = longest({shards.begin(), shards.begin() + dataShards_});
    for (size_t i = 0; i < dataShards_; i++) shards[i]->resize(length);
    for (size_t i = dataShards_; i < totalShards_; i++) shards[i] = std::make_shared<std::vector<uint8_t>>(length);
    encoder_.Encode(shards);
}
