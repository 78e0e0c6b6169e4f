#include "value_memory.h"
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <new>
#include <utility>

namespace valueMemory {
namespace {
// Small, because one value that somebody keeps holds its whole block.
constexpr size_t kBlockSize = 16 * 1024;
#ifdef __SANITIZE_ADDRESS__
constexpr size_t kLargestPiece = 0;  // the sanitizer can't see into blocks
#else
constexpr size_t kLargestPiece = kBlockSize / 4;
#endif

struct Header { Block* block; };  // before each piece; null: from the heap
thread_local Batch* current = nullptr;
std::mutex spareMutex;
Block* spares = nullptr;
std::atomic<size_t> blocks{0};
}

struct Block {
    // Begins above any number of pieces, so that cutting one needs no counting that other threads see. The batch takes off the rest.
    std::atomic<size_t> holders{kBlockSize};
    Block* nextSpare = nullptr;
    void drop(size_t count) {
        if (holders.fetch_sub(count, std::memory_order_acq_rel) != count) return;
        std::lock_guard lock(spareMutex);
        nextSpare = std::exchange(spares, this);
    }
};

static Block* takeSpare() {
    std::lock_guard lock(spareMutex);
    return spares ? std::exchange(spares, spares->nextSpare) : nullptr;
}

void shrink() {
    for (int i = 0; i < 4; ++i) {
        Block* spare = takeSpare();
        if (!spare) return;
        std::free(spare);
        --blocks;
    }
}

size_t blockCount() { return blocks; }

Batch::Batch() : m_outer(std::exchange(current, this)) {}

Batch::~Batch() {
    leaveBlock();
    current = m_outer;
}

void Batch::leaveBlock() {
    if (m_block) m_block->drop(kBlockSize - m_pieces);
}

void Batch::nextBlock() {
    void* memory = takeSpare();
    if (!memory) {
        memory = std::malloc(kBlockSize);
        if (!memory) throw std::bad_alloc();
        ++blocks;
    }
    leaveBlock();
    m_block = new (memory) Block;
    m_room = kBlockSize - sizeof(Block);
    m_pieces = 0;
}

void* allocate(size_t size) {
    size = (size + 2 * sizeof(Header) - 1) / sizeof(Header) * sizeof(Header);
    Batch* batch = current;
    if (!batch || size > kLargestPiece) return new (::operator new(size)) Header{nullptr} + 1;
    if (size > batch->m_room) batch->nextBlock();
    char* place = reinterpret_cast<char*>(batch->m_block) + kBlockSize - batch->m_room;
    batch->m_room -= size;
    ++batch->m_pieces;
    return new (place) Header{batch->m_block} + 1;
}

void release(void* piece) noexcept {
    if (!piece) return;
    Header* header = static_cast<Header*>(piece) - 1;
    if (header->block) header->block->drop(1);
    else ::operator delete(header);
}
}
