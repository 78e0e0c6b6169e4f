/*
 * Rebuilds lost shards by matrix arithmetic over a field of 256 elements, in which adding is XOR
 * and multiplying is a table lookup. New derives a coding matrix whose upper square is the
 * identity, and Encode fills the parity shards by the rows below it. Reconstruct takes as many
 * surviving shards as there are data shards, multiplies them by the inverse of their own rows to
 * get the data back, then makes lost parity as Encode does. The inverses are kept in the object,
 * so Reconstruct changes it, while Encode doesn't.
 */
#include "ReedSolomon.h"

#include <algorithm>
#include <array>
#include <stdexcept>

namespace {

// Row 0 and column 0 of mul stay zero, as a product with 0 must. log[0] stays 0 too, the same as
// log[1], so whoever goes by logarithms has to deal with 0 first.
struct Tables {
    std::array<uint8_t, 510> exp{};  // two periods, so that a sum of two logarithms needs no modulo
    std::array<uint8_t, 256> log{};
    std::array<std::array<uint8_t, 256>, 256> mul{};

    Tables() {
        int value = 1;
        for (int i = 0; i < 255; i++) {
            exp[i] = exp[i + 255] = uint8_t(value);
            log[value] = uint8_t(i);
            value <<= 1;
            // Doubling can leave the byte, and the XOR brings it back: 128 doubled is 256, and 256
            // ^ 0x11D is 29.
            if (value & 0x100) value ^= 0x11D;
        }
        for (int a = 1; a < 256; a++)
            for (int b = 1; b < 256; b++) mul[a][b] = exp[log[a] + log[b]];
    }
};

const Tables& tables() {
    static const Tables made;
    return made;
}

// outputs[r] = the sum of rows[r][c] x inputs[c].
void codeSomeShards(const std::vector<const std::vector<uint8_t>*>& rows, const std::vector<Shard>& inputs,
                    const std::vector<Shard>& outputs) {
    // The first input overwrites the outputs and the others are added, so it doesn't matter what
    // an output held before. It must already be as long as the inputs.
    for (size_t c = 0; c < inputs.size(); c++)
        for (size_t r = 0; r < outputs.size(); r++) (c == 0 ? galMulSlice : galMulSliceXor)((*rows[r])[c], *inputs[c], *outputs[r]);
}

}  // namespace

uint8_t galMultiply(uint8_t a, uint8_t b) { return tables().mul[a][b]; }

uint8_t galDivide(uint8_t a, uint8_t b) {
    if (a == 0) return 0;
    if (b == 0) throw std::invalid_argument("Argument 'divisor' is 0");
    // The 255 keeps the index from going below 0: 1 / 2 reads exp[0 + 255 - 1]. The highest index,
    // 254 + 255 - 0 = 509, is the last entry.
    return tables().exp[tables().log[a] + 255 - tables().log[b]];
}

// 0 to the power 0 is 1, which row 0 of the Vandermonde matrix needs.
uint8_t galExp(uint8_t a, int n) {
    if (n == 0) return 1;
    return a == 0 ? 0 : tables().exp[tables().log[a] * n % 255];
}

// `in` and `out` may be the same vector, as in gaussianElimination. There c comes from that very
// row, so it has to be passed by value.
void galMulSlice(uint8_t c, const std::vector<uint8_t>& in, std::vector<uint8_t>& out) {
    const auto& products = tables().mul[c];
    for (size_t i = 0; i < in.size(); i++) out[i] = products[in[i]];
}

void galMulSliceXor(uint8_t c, const std::vector<uint8_t>& in, std::vector<uint8_t>& out) {
    const auto& products = tables().mul[c];
    for (size_t i = 0; i < in.size(); i++) out[i] ^= products[in[i]];
}

matrix matrix::newMatrix(int rows, int columns) {
    if (rows < 1 || columns < 1) throw std::invalid_argument("invalid arguments");
    matrix made;
    made.rows_.assign(rows, std::vector<uint8_t>(columns));
    return made;
}

matrix matrix::identityMatrix(int size) {
    matrix made = newMatrix(size, size);
    for (int i = 0; i < size; i++) made.at(i, i) = 1;
    return made;
}

// Row r holds the powers of r: row 3 of three columns is 1, 3, 5, since 3 x 3 is 5 in this field.
// As no two rows share their r, any `columns` of them form an invertible square.
matrix matrix::vandermonde(int rows, int columns) {
    matrix made = newMatrix(rows, columns);
    for (int r = 0; r < rows; r++)
        for (int c = 0; c < columns; c++) made.at(r, c) = galExp(uint8_t(r), c);
    return made;
}

int matrix::SwapRows(int a, int b) {
    if (a < 0 || b < 0 || a >= rows() || b >= rows()) return -1;
    std::swap(rows_[a], rows_[b]);
    return 0;
}

matrix matrix::Multiply(const matrix& right) const {
    if (columns() != right.rows()) return {};
    matrix product = newMatrix(rows(), right.columns());
    for (int r = 0; r < rows(); r++)
        for (int i = 0; i < columns(); i++) galMulSliceXor(at(r, i), right.rows_[i], product.rows_[r]);
    return product;
}

matrix matrix::Augment(const matrix& right) const {
    matrix both = *this;
    for (int r = 0; r < rows(); r++) both.rows_[r].insert(both.rows_[r].end(), right.row(r).begin(), right.row(r).end());
    return both;
}

matrix matrix::SubMatrix(int rowMin, int columnMin, int rowMax, int columnMax) const {
    matrix part;
    for (int r = rowMin; r < rowMax; r++) part.rows_.emplace_back(rows_[r].begin() + columnMin, rows_[r].begin() + columnMax);
    return part;
}

// Turns the left square into the identity, clearing each column above the pivot as well as below;
// columns further right go through the same steps. A column without a pivot leaves `pivot` at
// rows(), which SwapRows refuses.
int matrix::gaussianElimination() {
    for (int r = 0; r < rows(); r++) {
        int pivot = r;
        while (pivot < rows() && at(pivot, r) == 0) pivot++;
        if (SwapRows(r, pivot) < 0) return -1;
        galMulSlice(galDivide(1, at(r, r)), rows_[r], rows_[r]);
        for (int other = 0; other < rows(); other++)
            if (other != r) galMulSliceXor(at(other, r), rows_[r], rows_[other]);
    }
    return 0;
}

matrix matrix::Invert() const {
    if (empty() || !IsSquare()) return {};
    // With the identity on the right, the steps that turn the left half into the identity turn the
    // right half into the inverse.
    matrix work = Augment(identityMatrix(rows()));
    if (work.gaussianElimination() < 0) return {};
    return work.SubMatrix(0, rows(), rows(), 2 * rows());
}

ReedSolomon ReedSolomon::New(int dataShards, int parityShards) {
    if (dataShards <= 0 || parityShards <= 0) throw std::invalid_argument("cannot create Encoder with zero or less data/parity shards");
    if (dataShards >= 256 || parityShards >= 256 - dataShards)
        throw std::invalid_argument("cannot create Encoder with more than 255 data and parity shards");
    ReedSolomon made;
    made.dataShards_ = dataShards;
    made.totalShards_ = dataShards + parityShards;
    const matrix all = matrix::vandermonde(made.totalShards_, dataShards);
    // Multiplying by the inverse of the upper square makes the first rows the identity, so data
    // shards are sent as they are. Any dataShards rows stay invertible, which lets any that many
    // shards restore the rest.
    made.encoding_ = all.Multiply(all.SubMatrix(0, 0, dataShards, dataShards).Invert());
    return made;
}

size_t ReedSolomon::shardSize(const std::vector<Shard>& shards) {
    for (const Shard& shard : shards)
        if (shard) return shard->size();
    return 0;
}

void ReedSolomon::checkShards(const std::vector<Shard>& shards, bool allowAbsent) {
    const size_t size = shardSize(shards);
    if (size == 0) throw std::invalid_argument("no shard data");
    for (const Shard& shard : shards)
        if (shard ? shard->size() != size : !allowAbsent) throw std::invalid_argument("shard sizes does not match");
}

void ReedSolomon::Encode(std::vector<Shard>& shards) const {
    if (int(shards.size()) != totalShards_) throw std::invalid_argument("too few shards given");
    checkShards(shards, false);
    std::vector<const std::vector<uint8_t>*> rows;
    for (int r = dataShards_; r < totalShards_; r++) rows.push_back(&encoding_.row(r));
    codeSomeShards(rows, {shards.begin(), shards.begin() + dataShards_}, {shards.begin() + dataShards_, shards.end()});
}

void ReedSolomon::Reconstruct(std::vector<Shard>& shards) {
    if (int(shards.size()) != totalShards_) throw std::invalid_argument("too few shards given");
    checkShards(shards, true);
    std::vector<int> valid;
    std::vector<Shard> present;
    // Stops at the first dataShards_ present. Data comes before parity, so the last index shows
    // whether data is missing: of 3 + 2 shards without shard 1, valid is 0, 2, 3, and 3 >= 3 calls
    // for decoding.
    for (int i = 0; i < totalShards_ && int(valid.size()) < dataShards_; i++) {
        if (!shards[i]) continue;
        valid.push_back(i);
        present.push_back(shards[i]);
    }
    if (int(valid.size()) < dataShards_) throw std::invalid_argument("too few shards given");

    const size_t size = shardSize(shards);
    // Fills the lost shards from first to end, by the rows of a matrix of which the first belongs to shard `first`.
    const auto rebuild = [&](int first, int end, const matrix& coding, int firstRow, const std::vector<Shard>& from) {
        std::vector<const std::vector<uint8_t>*> rows;
        std::vector<Shard> lost;
        for (int i = first; i < end; i++) {
            if (shards[i]) continue;
            lost.push_back(shards[i] = std::make_shared<std::vector<uint8_t>>(size));
            rows.push_back(&coding.row(firstRow + i - first));
        }
        if (!lost.empty()) codeSomeShards(rows, from, lost);
    };
    if (valid.back() >= dataShards_) rebuild(0, dataShards_, decodeMatrix(valid), 0, present);
    // Has to come second: parity is computed from the data shards, which are complete only now.
    rebuild(dataShards_, totalShards_, encoding_, dataShards_, {shards.begin(), shards.begin() + dataShards_});
}

// The rows of the valid shards turn data into what is present, so their inverse turns that back
// into data. An empty entry means not computed yet; a failed inversion leaves it empty and throws
// again next time.
const matrix& ReedSolomon::decodeMatrix(const std::vector<int>& valid) {
    matrix& decoding = inverted_[valid];
    if (decoding.empty()) {
        matrix sent = matrix::newMatrix(dataShards_, dataShards_);
        for (int r = 0; r < dataShards_; r++)
            for (int c = 0; c < dataShards_; c++) sent.at(r, c) = encoding_.at(valid[r], c);
        decoding = sent.Invert();
        if (decoding.empty()) throw std::runtime_error("cannot get matrix invert");
    }
    return decoding;
}
