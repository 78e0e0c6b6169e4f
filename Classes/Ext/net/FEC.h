#pragma once
// Forward error correction for the datagrams of a session: after every group of data datagrams come some with parity, and
// any as many of the group as it has data datagrams bring them all back.
#include "ReedSolomon.h"

#include <cstdint>
#include <memory>
#include <vector>

struct fecPacket {
    uint32_t sequence = 0;
    uint16_t type = 0;
    Shard data;         // all that follows the header
    uint32_t time = 0;  // when it came, milliseconds
};

class FEC {
public:
    static constexpr size_t HeaderSize = 6;  // sequence 4, type 2, little-endian
    static constexpr uint16_t DataType = 0xF1, ParityType = 0xF2;

    // Keeps at most receiveLimit datagrams for rebuilding. Throws std::invalid_argument.
    static std::unique_ptr<FEC> New(int receiveLimit, int dataShards, int parityShards);

    // Write the header of the next datagram. Data goes behind it with its length in 2 bytes, which MarkData writes too.
    void MarkData(uint8_t* datagram, int length);
    void MarkFEC(uint8_t* datagram);
    // From HeaderSize bytes on.
    static fecPacket Decode(const uint8_t* bytes, size_t length);
    // Returns the lost data that this packet makes whole. Throws when the shards don't fit together.
    std::vector<Shard> Input(const fecPacket& packet);
    // Pads the data shards, the first of the group, to the longest and fills in the parity shards behind them.
    void Encode(std::vector<Shard>& shards) const;

private:
    FEC(int receiveLimit, int dataShards, int parityShards);
    void purge(uint32_t now);
    void mark(uint8_t* datagram, uint16_t type);

    std::vector<fecPacket> received_;  // sorted by sequence
    size_t receiveLimit_, dataShards_, totalShards_;
    uint32_t next_ = 0;
    ReedSolomon encoder_;
    uint32_t wrap_;  // a multiple of the group's size, so that groups never straddle it
    uint32_t lastPurge_ = 0;
};
