#pragma once
// Calls into the app's Java part. On the phone they go through JNI, on the desktop and in tests to a table of functions; a method
// that isn't there gives the caller's fallback. Texts travel as UTF-16, exceptions are logged and cleared.
#include "engine/host/json.h"
#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <unordered_map>
#include <variant>
#include <vector>

struct JavaMethod {
    const char *className, *name, *signature;  // "org/game/Device", "getUid", "()Ljava/lang/String;"; "." in class names is taken too
    bool secret = false;                       // its arguments are never logged
    bool ofInstance = false;                   // not static: of what the class's `getInstance` answers. Without a result.
    const JavaMethod* object = nullptr;        // not static: of what this static method answers. Without a result.
};
struct JavaMap {
    Value value;  // a map becomes a java/util/HashMap of texts, maps and lists; anything else null
};
// An ArrayList of objects, each made without arguments and then given a text.
struct JavaObjects {
    const char *className, *setter;
    std::vector<std::string> texts;
};
// What a parameter gets is said by the signature: numbers are converted, and a Throwable is made from its message.
using JavaValue = std::variant<std::monostate, bool, int, long long, double, std::string, JavaMap, JavaObjects>;
using JavaFunction = std::function<JavaValue(const std::vector<JavaValue>&)>;

class JavaBridge {
public:
    static JavaBridge& getInstance();

    template <class R, class... Args> R call(const JavaMethod& method, R fallback, Args&&... args) {
        JavaValue result = callValue(method, {JavaValue(std::forward<Args>(args))...});
        if (auto* value = std::get_if<R>(&result)) return std::move(*value);
        return fallback;
    }
    template <class... Args> void run(const JavaMethod& method, Args&&... args) {
        callValue(method, {JavaValue(std::forward<Args>(args))...});
    }
    bool has(const JavaMethod& method);

    // The desktop's stand-in.
    void provide(const std::string& className, const std::string& name, JavaFunction function);
    void setLogCalls(bool on) { m_logCalls = on; }

    void setJavaVM(void* vm);  // JNI_OnLoad hands it over; null: back to the table
    void* env();               // the JNIEnv of this thread, attached if need be; null on the desktop

private:
    JavaValue callValue(const JavaMethod& method, std::vector<JavaValue> args);
    JavaValue callJava(const JavaMethod& method, const std::vector<JavaValue>& args);
    struct Found;
    const Found* find(const JavaMethod& method);
    void* m_vm = nullptr;
    std::atomic<bool> m_logCalls{false};
    std::mutex m_mutex;
    std::unordered_map<std::string, JavaFunction> m_functions;
    std::unordered_map<std::string, Found*> m_found;  // by class, name and signature; null: not there
};

// For the exported functions: texts that come from Java and go back.
std::string fromJavaText(void* env, void* text);
void* toJavaText(void* env, const std::string& text);
