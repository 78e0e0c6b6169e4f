#include "javaHost.h"
#include "engine/base/log.h"
#include "engine/host/threads.h"
#include "javaMethods.h"

namespace {
using Work = std::function<void()>;
struct Waiting {
    std::mutex mutex;
    std::map<long long, Work> byNumber;
    long long last = 0;
};
Waiting& waiting() {
    static Waiting* const all = new Waiting;
    return *all;
}

void handOver(Work work, const JavaMethod& method, void (*ownQueue)(Work)) {
    if (!work) return;
    if (!JavaBridge::getInstance().has(method)) return ownQueue(std::move(work));
    std::unique_lock lock(waiting().mutex);
    const long long number = ++waiting().last;
    waiting().byNumber[number] = std::move(work);
    lock.unlock();
    JavaBridge::getInstance().run(method, number);
}

std::string askJava(const JavaMethod& method) { return JavaBridge::getInstance().call(method, std::string()); }
}

void runOnBackThread(Work work) { handOver(std::move(work), java::renderer::doBackWork, runOnWorker); }
void runOnGLThread(Work work) { handOver(std::move(work), java::renderer::doGLWork, runOnMainThread); }

void runJavaWork(long long number) {
    std::unique_lock lock(waiting().mutex);
    auto entry = waiting().byNumber.extract(number);
    lock.unlock();
    if (entry) entry.mapped()();
    else logWarn("no work waits under the number {}", number);
}

std::string getSDCardDirectoryJNI() { return askJava(java::helper::getSDCardPath); }
std::string getAndroidRoodDataDirectoryJNI() { return askJava(java::helper::getAndroidRootDataPath); }
std::string getBatteryState() { return askJava(java::helper::getBatteryState); }
