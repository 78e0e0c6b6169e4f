#include "threads.h"
#include "engine/base/ref.h"
#include <condition_variable>
#include <deque>
#include <latch>
#include <thread>

namespace {
std::thread::id mainThread = std::this_thread::get_id();

constexpr int kWorkers = 4;

struct Queue {
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::function<void()>> tasks;
    int running = 0;
};
Queue& mainQueue() {
    static Queue* queue = new Queue;
    return *queue;
}

Queue& workerQueue() {
    static Queue* queue = [] {
        auto* queue = new Queue;  // the workers end with the process
        for (int i = 0; i < kWorkers; ++i)
            std::thread([queue] {
                std::unique_lock lock(queue->mutex);
                for (;;) {
                    queue->changed.wait(lock, [queue] { return !queue->tasks.empty(); });
                    auto task = std::move(queue->tasks.front());
                    queue->tasks.pop_front();
                    ++queue->running;
                    lock.unlock();
                    task();
                    task = nullptr;
                    AutoreleasePool::current().drain();
                    lock.lock();
                    --queue->running;
                    queue->changed.notify_all();
                }
            }).detach();
        return queue;
    }();
    return *queue;
}

void post(Queue& queue, std::function<void()> task) {
    std::lock_guard lock(queue.mutex);
    queue.tasks.push_back(std::move(task));
    queue.changed.notify_all();
}
}

bool isMainThread() { return std::this_thread::get_id() == mainThread; }
void becomeMainThread() { mainThread = std::this_thread::get_id(); }
void runOnMainThread(std::function<void()> task) { post(mainQueue(), std::move(task)); }
void runOnWorker(std::function<void()> task) { post(workerQueue(), std::move(task)); }

void runTogether(size_t count, std::function<void(size_t)> task) {
    struct Work {
        std::function<void(size_t)> task;
        size_t count;
        std::latch left{std::ptrdiff_t(count)};
        std::atomic<size_t> next{0};
        void help() {
            for (size_t i; (i = next++) < count; left.count_down()) task(i);
        }
    };
    // A worker that comes too late still looks at it.
    const auto work = std::make_shared<Work>(std::move(task), count);
    for (size_t i = 1; i < std::min<size_t>(count, kWorkers + 1); ++i) runOnWorker([work] { work->help(); });
    work->help();
    work->left.wait();
}

void drainMainQueue() {
    Queue& queue = mainQueue();
    std::unique_lock lock(queue.mutex);
    while (!queue.tasks.empty()) {
        auto task = std::move(queue.tasks.front());
        queue.tasks.pop_front();
        lock.unlock();
        task();
        task = nullptr;
        lock.lock();
    }
}

bool workersAreBusy() {
    Queue& queue = workerQueue();
    std::lock_guard lock(queue.mutex);
    return !queue.tasks.empty() || queue.running > 0;
}

void waitForWorkers() {
    Queue& queue = workerQueue();
    std::unique_lock lock(queue.mutex);
    queue.changed.wait(lock, [&] { return queue.tasks.empty() && queue.running == 0; });
}

FrameLock& FrameLock::getInstance() {
    static FrameLock* lock = new FrameLock;
    return *lock;
}

static thread_local int frameLockDepth;

void FrameLock::lock() {
    if (frameLockDepth++ > 0) return;
    std::unique_lock lock(m_mutex);
    uint64_t mine = m_next++;
    m_changed.wait(lock, [&] { return m_serving == mine; });
}

bool FrameLock::try_lock() {
    if (frameLockDepth == 0) {
        std::lock_guard lock(m_mutex);
        if (m_next != m_serving) return false;
        ++m_next;
    }
    ++frameLockDepth;
    return true;
}

void FrameLock::unlock() {
    if (frameLockDepth == 0 || --frameLockDepth > 0) return;
    std::lock_guard lock(m_mutex);
    ++m_serving;
    m_changed.notify_all();
}
