/*
 * Answers the game's calls to its chat module and makes the module's own calls into the game. What
 * the game announces is fetched on a separate thread and kept in a store under a mutex; calls the
 * other way pass through that same thread and then go to the main thread. provideChatModule() has
 * to run first, since useChatModule() refuses to work until it has set the flag.
 */
#include "chat_module.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/chat/JNIScheduleObject.h"
#include "engine/base/convert.h"
#include "engine/host/java_bridge.h"
#include "engine/host/threads.h"
#include "records/chat/ChatMailInfo.h"
#include "records/items/itemIds.h"
#include <condition_variable>
#include <deque>
#include <map>
#include <thread>

namespace {
using ModuleArgs = const std::vector<JavaValue>&;

// One thread that runs tasks one at a time, in the order in which they were queued. An exception
// that leaves a task would end the program.
class ModuleThread {
public:
    static ModuleThread& instance() {
        // Never deleted: the detached thread still uses the mutex and the queue while the
        // program's statics are being destroyed.
        static ModuleThread* thread = new ModuleThread();  // it ends with the program
        return *thread;
    }
    void run(std::function<void()> task) {
        const std::lock_guard lock(m_mutex);
        m_tasks.push_back(std::move(task));
        m_wake.notify_one();
    }

private:
    ModuleThread() {
        std::thread([this] {
            for (;;) {
                std::unique_lock lock(m_mutex);
                // The condition is looked at before sleeping as well, so a task queued before the
                // thread got here isn't missed.
                m_wake.wait(lock, [this] { return !m_tasks.empty(); });
                const auto task = std::move(m_tasks.front());
                m_tasks.pop_front();
                // The task runs without the lock; otherwise run() would block for as long as it
                // takes, and a task that queues another would lock the mutex twice.
                lock.unlock();
                task();
            }
        }).detach();
    }
    std::mutex m_mutex;
    std::condition_variable m_wake;
    std::deque<std::function<void()>> m_tasks;
};

// Written on the module's thread and by the game's calls, read by the driver: `mutex` must be held
// for both members.
struct ModuleStore {
    std::mutex mutex;
    std::vector<std::string> lines;           // "0 Ann: Hello", by the module's channels
    std::map<std::string, std::string> last;  // "seqId" by channel
};
ModuleStore& moduleStore() {
    static ModuleStore store;
    return store;
}

// As through the library's functions: the game stands still meanwhile.
void fetchLines(int index) {
    // The frame lock comes first, then the store's. Whoever else needs both must take them in this
    // order, or the two threads can block each other.
    const std::lock_guard<FrameLock> steady(FrameLock::getInstance());
    const Array* batch = chats().chatBatches.fetch(index);
    const std::lock_guard lock(moduleStore().mutex);
    // A batch that is null adds nothing, and objects that aren't ChatMailInfo are passed over.
    for (size_t i = 0; batch && i < batch->count(); ++i)
        if (auto* line = dynamic_cast<ChatMailInfo*>(batch->objectAtIndex(i)))
            moduleStore().lines.push_back(fmt::format("{} {}: {}", line->channelType, line->name, line->msg));
}

// "type|id|first|last,...", as the game sums its channels up; it asks for "id|last,...".
void keepSummary(const std::string& summary) {
    const std::lock_guard lock(moduleStore().mutex);
    // From "2|abc|1|57" it keeps "57" under "abc". An entry without exactly four parts is ignored,
    // and channels that the summary leaves out stay as they were.
    for (std::string_view channel : splitText(summary, ","))
        if (const auto parts = splitText(channel, "|"); parts.size() == 4) moduleStore().last[std::string(parts[1])] = parts[3];
}
std::string knownChannels() {
    const std::lock_guard lock(moduleStore().mutex);
    std::string known;
    // The map sorts by id, so "b" with 9 and "a" with 5 give "a|5,b|9".
    for (auto& [id, seqId] : moduleStore().last) known += (known.empty() ? "" : ",") + id + "|" + seqId;
    return known;
}

using Words = std::vector<std::string>;
// `arguments` is the exact number of words that `run` gets, so it may index them without a check.
// It must be at least 1, as useChatModule() joins surplus words to the last one.
struct ModuleCall {
    const char* name;
    size_t arguments;
    void (*run)(const Words& words);
};
void sendLine(const Words& words) {
    // The first word is the channel type: 1 is the alliance, any other number the country.
    chats().sendCountryChat(words[1], toInt(words[0]) == 1 ? chatChannel::alliance : chatChannel::country);
}
JNIScheduleObject& javaCalls() { return *JNIScheduleObject::getInstance(); }
constexpr ModuleCall moduleCalls[] = {
    {"sendChatMessage", 2, sendLine},
    {"sendHornMessage", 1, [](const Words& words) { chats().sendNotice(words[0], itemIds::kLoudspeaker, false); }},
    {"shieldPlayer", 1, [](const Words& words) { chats().shieldPlayer(words[0]); }},
    {"requestChatMsg", 1, [](const Words& words) { chats().sendRequestChatFromAndroid(toInt(words[0])); }},
    {"getMultiUserInfo", 1, [](const Words& words) { javaCalls().getMultiUserInfo(words[0]); }},
    {"onResume", 1, [](const Words& words) { javaCalls().onResume(toInt(words[0])); }},
    {"setActionAfterResume", 4, [](const Words& w) { javaCalls().setActionAfterResume(w[0], {w[1], w[2], w[3]}, true); }},
};
}

void provideChatModule() {
    constexpr const char* kService = "com/tessly/chatservice/controller/ServiceInterface";
    ChatServiceNative::isAlwaysOn = true;
    JavaBridge& bridge = JavaBridge::getInstance();
    const auto answer = [&](const char* name, JavaFunction function) { bridge.provide(kService, name, std::move(function)); };
    for (const char* screen : {"showChatActivityFrom2dx", "exitChatActivityFrom2dx"})
        answer(screen, [](ModuleArgs) { return JavaValue(); });
    answer("isDontKeepActivitiesEnabled", [](ModuleArgs) { return JavaValue(false); });
    answer("getChannelInfo", [](ModuleArgs) { return JavaValue(knownChannels()); });
    answer("postChannelInfo", [](ModuleArgs arguments) {
        keepSummary(std::get<std::string>(arguments[0]));
        return JavaValue();
    });
    answer("notifyMessageIndex", [](ModuleArgs arguments) {
        const int index = std::get<int>(arguments[0]);
        // Only a second argument of "0" leads to a fetch. The index is copied, since the arguments
        // may be gone when the thread gets to it.
        if (std::get<std::string>(arguments[1]) == "0") ModuleThread::instance().run([index] { fetchLines(index); });
        return JavaValue();
    });
    bridge.provide("org/ostrel/VQ/VQ", "initDatabase", [](ModuleArgs) {
        // Goes by way of the module's thread, so this call returns without waiting for the
        // completion, which then runs on the main thread.
        ModuleThread::instance().run([] { runOnMainThread([] { ChatServiceNative::completeInitDatabase(); }); });
        return JavaValue();
    });
}

std::string useChatModule(const Words& words) {
    if (!ChatServiceNative::isAlwaysOn) return "error: start the game with --chat-module";
    if (words.size() == 1 && words[0] == "lines") {
        const std::lock_guard lock(moduleStore().mutex);
        return fmt::format("{}", fmt::join(moduleStore().lines, "\n"));
    }
    // No words at all match no row, and end as "no such call".
    const auto* call = std::ranges::find_if(moduleCalls, [&](auto& each) { return !words.empty() && words[0] == each.name; });
    if (call == std::end(moduleCalls)) return "error: no such call";
    // The last argument may have several words; those that are left out are empty.
    Words arguments(words.begin() + 1, words.end());
    // "sendChatMessage 1 well met all" has four arguments for two places: "met" joins "well", then
    // "all" follows, which leaves "1" and "well met all". Several blanks in a row have become one
    // by then.
    while (arguments.size() > call->arguments) {
        arguments[call->arguments - 1] += " " + arguments[call->arguments];
        arguments.erase(arguments.begin() + long(call->arguments));
    }
    arguments.resize(call->arguments);
    // `call` points into a constant table and stays valid; the arguments are copied. The empty
    // answer only says that the call was queued, not that it has run.
    ModuleThread::instance().run([call, arguments] { runOnMainThread([=] { call->run(arguments); }); });
    return "";
}
