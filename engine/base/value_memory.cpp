#include "value_memory.h"
#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <mutex>
#include <new>
#include <sys/mman.h>
#include <utility>

namespace valueMemory {
namespace {
// Small, because one value that somebody keeps holds its whole block.
constexpr size_t kBlockSize = 16 * 1024;
constexpr size_t kBlocks = 2048, kNone = kBlocks;
#if __has_feature(address_sanitizer)
constexpr size_t kLargestPiece = 0;  // the sanitizer can't see into blocks
#else
constexpr size_t kLargestPiece = kBlockSize / 4;
#endif

// All blocks lie in one range of addresses, so a piece's address tells where it belongs. While they are all in use, the heap serves.
std::atomic<char*> range{nullptr};
// For each block. Begins above any number of pieces, so that cutting one needs no counting that other threads see.
std::atomic<uint32_t> holders[kBlocks];
enum State : uint8_t { kWithoutMemory, kSpare, kUsed };
State states[kBlocks];
std::mutex statesMutex;

// What a thread has done and not yet counted in `holders`. Neighbours are made and ended in turn, so it counts once for many.
struct Tally {
    int batches = 0;
    size_t cutFrom = kNone, cut = 0, room = 0;
    char* next = nullptr;
    size_t returnedTo = kNone, returned = 0;
};
constinit thread_local Tally tally;

size_t firstIn(State state) {
    const void* found = std::memchr(states, state, kBlocks);
    return found ? size_t(static_cast<const State*>(found) - states) : kNone;
}

size_t takeBlock() {
    std::lock_guard lock(statesMutex);
    if (!range) {
        void* memory = mmap(nullptr, kBlocks * kBlockSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (memory == MAP_FAILED) return kNone;
        range = static_cast<char*>(memory);
    }
    size_t block = firstIn(kSpare);
    if (block == kNone) block = firstIn(kWithoutMemory);
    if (block == kNone) return kNone;
    states[block] = kUsed;
    holders[block] = kBlockSize;
    return block;
}

void drop(size_t block, size_t count) {
    if (block == kNone || holders[block].fetch_sub(uint32_t(count), std::memory_order_acq_rel) != count) return;
    std::lock_guard lock(statesMutex);
    states[block] = kSpare;
}

[[gnu::noinline]] void cutFrom(Tally& own, size_t block) {
    drop(std::exchange(own.cutFrom, block), kBlockSize - std::exchange(own.cut, 0));
    own.room = block == kNone ? 0 : kBlockSize;
    own.next = block == kNone ? nullptr : range + block * kBlockSize;
}

[[gnu::noinline]] void returnTo(Tally& own, size_t block) { drop(std::exchange(own.returnedTo, block), std::exchange(own.returned, 0)); }
}

void shrink() {
    returnTo(tally, kNone);
    std::lock_guard lock(statesMutex);
    for (size_t left = 4, block; left > 0 && (block = firstIn(kSpare)) != kNone; --left) {
        madvise(range + block * kBlockSize, kBlockSize, MADV_DONTNEED);
        states[block] = kWithoutMemory;
    }
}

size_t blockCount() {
    std::lock_guard lock(statesMutex);
    return kBlocks - size_t(std::ranges::count(states, kWithoutMemory));
}

Batch::Batch() { ++tally.batches; }

Batch::~Batch() {
    if (--tally.batches == 0) cutFrom(tally, kNone);
}

void* allocate(size_t size) {
    Tally& own = tally;
    size = (size + alignof(void*) - 1) / alignof(void*) * alignof(void*);
    if (size >= own.room) {
        if (own.batches && size < kLargestPiece) cutFrom(own, takeBlock());
        if (size >= own.room) return ::operator new(size);
    }
    own.room -= size;
    ++own.cut;
    return std::exchange(own.next, own.next + size);
}

void release(void* piece) noexcept {
    const auto first = reinterpret_cast<uintptr_t>(range.load(std::memory_order_relaxed));
    const size_t block = (reinterpret_cast<uintptr_t>(piece) - first) / kBlockSize;
    if (!first || block >= kBlocks) return ::operator delete(piece);
    Tally& own = tally;
    if (block != own.returnedTo) returnTo(own, block);
    ++own.returned;
}
}
