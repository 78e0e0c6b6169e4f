#pragma once
// A named queue of messages and the handlers that serve it: one message at a time, in the order of posting. The main thread's is served
// once a frame; any other borrows a worker for as long as messages wait.
#include "engine/base/ref.h"
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>

struct CCMessage {
    int kind = 0;
    void* object = nullptr;  // belongs to whoever posts and handles it
};

class CCPThread {
public:
    using Handler = bool (Ref::*)(const CCMessage&);  // true: handled, and no later handler gets it
    static std::unique_ptr<CCPThread> create(const char* name) { return std::unique_ptr<CCPThread>(new CCPThread(name, false)); }
    static CCPThread* sharedMainThread();
    ~CCPThread();  // drops what waits, and waits for the message in hand
    const std::string& getName() const { return m_name; }

    // From any thread, also from a handler. Targets aren't retained.
    template <class T> void registerHandler(T* target, bool (T::*handler)(const CCMessage&)) {
        add({target, static_cast<Handler>(handler)});
    }
    template <class T> void unregisterHandler(T* target, bool (T::*handler)(const CCMessage&)) {
        remove({target, static_cast<Handler>(handler)});
    }
    void postMessage(const CCMessage& message);
    int dropMessage();  // all that wait; how many

private:
    struct Invoker {
        Ref* target;
        Handler handler;
        bool operator==(const Invoker&) const = default;
    };
    CCPThread(const char* name, bool onMain);
    void add(const Invoker& invoker);
    void remove(const Invoker& invoker);
    void processMessage();
    void serve();

    std::string m_name;
    bool m_onMain, m_serving = false;
    std::mutex m_messageMutex;
    std::condition_variable m_idle;
    std::deque<CCMessage> m_messages;
    std::recursive_mutex m_handlerMutex;  // held while handlers run, so that one that was unregistered is never called again
    std::vector<Invoker> m_handlers;
};
