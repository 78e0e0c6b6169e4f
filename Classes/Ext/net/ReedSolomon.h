#pragma once
// Reed-Solomon erasure coding over GF(2^8): D data shards get P parity shards, and any D of them all give the rest back.
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

using Shard = std::shared_ptr<std::vector<uint8_t>>;  // empty = lost

// The field, with the polynomial x^8 + x^4 + x^3 + x^2 + 1 and the generator 2.
uint8_t galDivide(uint8_t a, uint8_t b);  // throws std::invalid_argument when b is 0
uint8_t galExp(uint8_t a, int n);
void galMulSlice(uint8_t c, const std::vector<uint8_t>& in, std::vector<uint8_t>& out);
void galMulSliceXor(uint8_t c, const std::vector<uint8_t>& in, std::vector<uint8_t>& out);

class matrix {
public:
    matrix() = default;                              // the empty one, which also stands for "no result"
    static matrix newMatrix(int rows, int columns);  // throws std::invalid_argument below 1
    static matrix identityMatrix(int size);
    static matrix vandermonde(int rows, int columns);

    int rows() const { return int(rows_.size()); }
    int columns() const { return rows_.empty() ? 0 : int(rows_[0].size()); }
    bool empty() const { return rows_.empty(); }
    uint8_t& at(int row, int column) { return rows_[row][column]; }
    uint8_t at(int row, int column) const { return rows_[row][column]; }
    const std::vector<uint8_t>& row(int row) const { return rows_[row]; }
    bool IsSquare() const { return rows() == columns(); }

    int SwapRows(int a, int b);  // -1 when there is no such row
    matrix Multiply(const matrix& right) const;
    matrix Augment(const matrix& right) const;
    matrix SubMatrix(int rowMin, int columnMin, int rowMax, int columnMax) const;  // without the row and column of max
    int gaussianElimination();                                                     // -1 when singular
    matrix Invert() const;

private:
    std::vector<std::vector<uint8_t>> rows_;
};

class ReedSolomon {
public:
    // Throws std::invalid_argument unless both are above 0 and together below 256.
    static ReedSolomon New(int dataShards, int parityShards);

    // These throw std::invalid_argument when the shards don't fit together or too few are there.
    void Encode(std::vector<Shard>& shards) const;
    void Reconstruct(std::vector<Shard>& shards);

private:
    static size_t shardSize(const std::vector<Shard>& shards);
    static void checkShards(const std::vector<Shard>& shards, bool allowAbsent);
    const matrix& decodeMatrix(const std::vector<int>& valid);

    int dataShards_ = 0, totalShards_ = 0;
    matrix encoding_;                              // total x data; the first rows are the identity
    std::map<std::vector<int>, matrix> inverted_;  // by the shards that were there
};

// --- for features to come; nobody uses these yet
inline uint8_t galAdd(uint8_t a, uint8_t b) { return a ^ b; }
inline uint8_t galSub(uint8_t a, uint8_t b) { return a ^ b; }
uint8_t galMultiply(uint8_t a, uint8_t b);
