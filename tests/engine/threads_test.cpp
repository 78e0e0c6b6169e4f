#include "engine/host/threads.h"
#include "Ext/CCThreadManager.h"
#include "Ext/javaHost.h"
#include "Ext/javaMethods.h"
#include "engine/host/locks.h"
#include "tests/test.h"
#include <atomic>
#include <future>
#include <thread>

namespace {
struct Listener : Ref {
    std::string name, *log;
    int takes;
    std::function<void()> then;
    Listener(std::string name, std::string& log, int takes) : name(std::move(name)), log(&log), takes(takes) {}
    bool hear(const CCMessage& message) {
        *log += name + std::to_string(message.kind) + " ";
        if (then) then();
        return message.kind == takes;
    }
};

bool elsewhere(const std::function<bool()>& attempt) { return std::async(std::launch::async, attempt).get(); }
}

TEST_CASE("a message goes from handler to handler until one takes it") {
    std::string log;
    Listener a("a", log, 1), b("b", log, 2), c("c", log, 0);
    auto thread = CCPThread::create("test");
    for (Listener* listener : {&a, &b, &a, &c}) thread->registerHandler(listener, &Listener::hear);
    for (int kind : {1, 2, 3, 1}) thread->postMessage({kind});
    waitForWorkers();
    CHECK(log == "a1 a2 b2 a3 b3 c3 a1 ");

    // A handler may change the list and post; one that it took out isn't called any more.
    log.clear();
    a.then = [&] {
        thread->unregisterHandler(&a, &Listener::hear);
        thread->unregisterHandler(&b, &Listener::hear);
        thread->postMessage({5});
    };
    thread->postMessage({4});
    waitForWorkers();
    CHECK(log == "a4 c4 c5 ");

    log.clear();
    CCPThread* main = CCPThread::sharedMainThread();
    main->registerHandler(&c, &Listener::hear);
    for (int kind : {1, 2, 3}) main->postMessage({kind});
    CHECK(main->dropMessage() == 3);
    main->postMessage({4});
    CHECK(log == "");
    drainMainQueue();
    CHECK(log == "c4 ");
    main->unregisterHandler(&c, &Listener::hear);
}

TEST_CASE("work is shared among the threads, and done even when all workers are busy") {
    std::vector<std::atomic<int>> done(1000);
    runTogether(done.size(), [&](size_t i) { ++done[i]; });
    std::promise<void> free;
    const std::shared_future<void> wait = free.get_future().share();
    for (int i = 0; i < 20; ++i) runOnWorker([wait] { wait.get(); });
    runTogether(done.size(), [&](size_t i) { ++done[i]; });
    CHECK(std::ranges::all_of(done, [](const std::atomic<int>& count) { return count == 2; }));
    free.set_value();
    waitForWorkers();
}

TEST_CASE("background calls run one at a time, and what they hold ends on the main thread") {
    struct Target : Ref {
        bool* endedOnMain;
        ~Target() override { *endedOnMain = isMainThread(); }
        void work(Ref*) {}
    };
    CCThreadManager* threads = CCThreadManager::getInstance();
    std::vector<int> done, expected, told;
    for (int i = 0; i < 200; ++i) {
        expected.push_back(i);
        threads->runInNewThread([&, i] {
            done.push_back(isMainThread() ? -1 : i);
            threads->runInMainThread([&, i] { told.push_back(isMainThread() ? i : -1); });
        });
    }
    bool endedOnMain = false;
    auto* target = new Target;
    target->endedOnMain = &endedOnMain;
    threads->runInNetThread(target, &Target::work);
    threads->runInNewThread(static_cast<Target*>(nullptr), &Target::work);
    target->release();
    waitForWorkers();
    drainMainQueue();
    CHECK(done == expected);
    CHECK(told == expected);
    CHECK(endedOnMain);
}

TEST_CASE("the process's locks can be taken again, and only their holder gives them back") {
    struct Row {
        void (*lock)(int);
        bool (*trylock)(int);
        void (*unlock)(int);
    };
    using L = GlobalLock;
    for (Row row :
         {Row{L::lockMainThread, L::trylockMainThread, L::unlockMainThread}, Row{L::lockThread, L::trylockThread, L::unlockThread}}) {
        auto isFree = [&] {
            return elsewhere([&] {
                const bool taken = row.trylock(100);
                row.unlock(100);
                return taken;
            });
        };
        row.lock(100);
        row.lock(100);
        row.unlock(100);
        CHECK_FALSE(isFree());
        CHECK_FALSE(isFree());
        row.unlock(100);
        CHECK(isFree());
    }
    CHECK_FALSE(L::trylockThread(5));

    L::AutoLock outer(2), inner(2);
    L::unlockAllClassTypesMutex();
    CHECK(elsewhere([] {
        L::AutoLock(2);
        return true;
    }));
    L::lockAllClassTypesMutex();
}

TEST_CASE("a thread that wants a steady state has it when the frame ends, though the next one begins at once") {
    FrameLock& frame = FrameLock::getInstance();
    for (int round = 0; round < 3; ++round) {
        std::atomic<bool> asks = false;
        std::atomic<int> later = 0, served = -1;
        frame.lock();
        std::thread module([&] {
            asks = true;
            const std::lock_guard steady(frame);
            served = later.load();
        });
        while (!asks) std::this_thread::yield();
        for (; served < 0; ++later) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));  // the rest of the frame
            frame.unlock();
            frame.lock();
        }
        frame.unlock();
        module.join();
        CHECK(served == 0);
    }
}

TEST_CASE("work for Java's threads runs once, with Java or without") {
    int runs = 0;
    runOnGLThread([&] { runs += isMainThread(); });
    drainMainQueue();
    CHECK(runs == 1);

    static long long number;
    JavaBridge::getInstance().provide(java::renderer::kClass, "doGLWork", [](const std::vector<JavaValue>& args) {
        number = std::get<long long>(args[0]);
        return JavaValue();
    });
    runOnGLThread([&] { ++runs; });
    drainMainQueue();
    CHECK(runs == 1);
    for (long long handedBack : {number + 1, number, number}) runJavaWork(handedBack);
    CHECK(runs == 2);
}
