/*
 * Calls Java methods from C++ through JNI, or, while no Java machine is set, functions that
 * provide has put into a table under class and method name. callValue picks the way; callJava
 * finds the method, turns the arguments into what its signature asks for, calls it and turns the
 * answer back, logging and clearing what Java throws. The table and the cache of found methods are
 * shared under m_mutex, which is not held during calls. The class loader is kept without a lock,
 * so setJavaVM must be done before other threads look up classes.
 */
#include "java_bridge.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/utf8.h"
#include <climits>
#include <fmt/ranges.h>
#include <jni.h>

// The class is held by a global reference, since method ids are good only while their class stays
// loaded. getInstance is null for a static method.
struct JavaBridge::Found {
    jclass type;
    jmethodID id, getInstance;
};

namespace {
// "(Ljava/lang/String;IZ)V" taken apart.
struct Signature {
    std::vector<std::string_view> parameters;
    std::string_view result;

    // For the text above, 'L' runs to its ';' and gives "Ljava/lang/String;", then come "I" and
    // "Z", and the result is "V". Leading '[' stay with their element type. The parts are views,
    // so the text must outlive them. Without a ')' there are no parameters and the result counts
    // as "V".
    explicit Signature(std::string_view text) {
        size_t at = 1, close = text.find(')');
        while (at < close && close != text.npos) {
            size_t end = text.find_first_not_of('[', at);
            end = text[end] == 'L' ? text.find(';', end) : end;
            parameters.push_back(text.substr(at, end + 1 - at));
            at = end + 1;
        }
        result = close == text.npos ? "V" : text.substr(close + 1);
    }
};

constexpr std::string_view kString = "Ljava/lang/String;", kHashMap = "Ljava/util/HashMap;", kThrowable = "Ljava/lang/Throwable;",
                           kArrayList = "Ljava/util/ArrayList;";

// A bool counts as 0 or 1; text, maps, lists and an empty value count as 0.
long long wholeOf(const JavaValue& value) {
    return std::visit(
        []<class T>(const T& v) -> long long {
            if constexpr (std::is_same_v<T, double>) return saturated(v);
            else if constexpr (std::is_arithmetic_v<T>) return v;
            else return 0;
        },
        value);
}
double realOf(const JavaValue& value) {
    auto* real = std::get_if<double>(&value);
    return real ? *real : double(wholeOf(value));
}

// As the signature says, so that a function of the table may answer an int where a long is told.
JavaValue converted(JavaValue value, std::string_view type) {
    // Empty stays empty, so a caller can tell no answer from 0. Otherwise an int 5 told as 'J'
    // becomes a long long, and 5000000000 told as 'I' is held at 2147483647.
    if (std::holds_alternative<std::monostate>(value)) return value;
    switch (type[0]) {
        case 'V': return {};
        case 'Z': return wholeOf(value) != 0;
        case 'I':
        case 'S':
        case 'B': return int(std::clamp<long long>(wholeOf(value), INT_MIN, INT_MAX));
        case 'J': return wholeOf(value);
        case 'F':
        case 'D': return realOf(value);
        default: return value;
    }
}

std::string keyOf(std::string_view className, std::string_view name) {
    // Dots and slashes in the class name give the same key: "com.game.Tool" and "open" make
    // "com/game/Tool.open". Overloads share one entry in the table, while find appends the
    // signature to keep them apart.
    return replaceAll(std::string(className), ".", "/") + "." + std::string(name);
}

std::string textOf(const JavaValue& value) {
    return std::visit(
        []<class T>(const T& v) -> std::string {
            if constexpr (std::is_same_v<T, std::monostate>) return "null";
            else if constexpr (std::is_same_v<T, JavaMap>) return v.value.toJson();
            else if constexpr (std::is_same_v<T, JavaObjects>) return fmt::format("[{}]", fmt::join(v.texts, ", "));
            else if constexpr (std::is_same_v<T, std::string>) return Value(v).toJson();
            else return fmt::format("{}", v);
        },
        value);
}

JavaVM* machine(void* vm) { return static_cast<JavaVM*>(vm); }

struct Loader {
    jobject object = nullptr;
    jmethodID loadClass = nullptr;
} loader;

// Says what was thrown, and clears it: with an exception pending nearly every further call ends the process.
bool threw(JNIEnv* env, const char* where) {
    jthrowable thrown = env->ExceptionOccurred();
    if (!thrown) return false;
    env->ExceptionClear();
    jmethodID toString = env->GetMethodID(env->FindClass("java/lang/Object"), "toString", "()Ljava/lang/String;");
    auto text = static_cast<jstring>(env->CallObjectMethod(thrown, toString));
    // toString is Java code and may throw too; the log line then has an empty text instead of
    // leaving a new exception pending.
    if (env->ExceptionCheck()) {
        env->ExceptionClear();
        text = nullptr;
    }
    logWarn("{} threw {}", where, fromJavaText(env, text));
    return true;
}

// The class loader of the app: a thread that Java didn't start finds only the system's classes by itself.
jclass classOf(JNIEnv* env, std::string_view name) {
    // loadClass wants the name with dots, FindClass with slashes.
    std::string path = replaceAll(std::string(name), ".", "/"), dotted = replaceAll(path, "/", ".");
    jclass type = nullptr;
    if (loader.object) type = static_cast<jclass>(env->CallObjectMethod(loader.object, loader.loadClass, toJavaText(env, dotted)));
    if (env->ExceptionCheck()) {
        env->ExceptionClear();
        type = nullptr;
    }
    // Also the way while there is no loader yet. A class found by neither gives null with no
    // exception pending, so callers need only test the pointer.
    if (!type) type = env->FindClass(path.c_str());
    if (env->ExceptionCheck()) env->ExceptionClear();
    return type;
}

// Maps become a HashMap and lists an ArrayList, to any depth. What else tests true arrives as a
// String, numbers too, and what tests false as null.
jobject toJavaObject(JNIEnv* env, const Value& value) {
    if (value.kind() == Value::Kind::map) {
        jclass type = env->FindClass("java/util/HashMap");
        jobject map = env->NewObject(type, env->GetMethodID(type, "<init>", "()V"));
        jmethodID put = env->GetMethodID(type, "put", "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;");
        for (size_t i = 0; i < value.size(); ++i) {
            // A frame for each entry drops its key, value and put's answer at once; otherwise a
            // long map would fill the table of local references. The map itself lies outside of
            // the frame and stays.
            env->PushLocalFrame(8);
            env->CallObjectMethod(map, put, toJavaText(env, value.keyAt(i)), toJavaObject(env, value[i]));
            env->PopLocalFrame(nullptr);
        }
        return map;
    }
    if (value.kind() == Value::Kind::list) {
        jclass type = env->FindClass("java/util/ArrayList");
        jobject list = env->NewObject(type, env->GetMethodID(type, "<init>", "()V"));
        jmethodID add = env->GetMethodID(type, "add", "(Ljava/lang/Object;)Z");
        for (size_t i = 0; i < value.size(); ++i) {
            env->PushLocalFrame(8);
            env->CallBooleanMethod(list, add, toJavaObject(env, value[i]));
            env->PopLocalFrame(nullptr);
        }
        return list;
    }
    return value ? static_cast<jobject>(toJavaText(env, value.asString())) : nullptr;
}

// Null when the class or its setter is missing.
jobject toJavaList(JNIEnv* env, const JavaObjects& objects) {
    jclass type = env->FindClass("java/util/ArrayList"), itemType = classOf(env, objects.className);
    jobject list = env->NewObject(type, env->GetMethodID(type, "<init>", "()V"));
    jmethodID add = env->GetMethodID(type, "add", "(Ljava/lang/Object;)Z");
    jmethodID make = itemType ? env->GetMethodID(itemType, "<init>", "()V") : nullptr;
    jmethodID set = make ? env->GetMethodID(itemType, objects.setter, "(Ljava/lang/String;)V") : nullptr;
    // The lookups above stop at the first null, because no further one may run with an exception
    // pending. threw then logs and clears what a missing constructor or setter left behind.
    if (!set) {
        threw(env, objects.className);
        return nullptr;
    }
    for (const std::string& text : objects.texts) {
        env->PushLocalFrame(8);
        jobject item = env->NewObject(itemType, make);
        env->CallVoidMethod(item, set, toJavaText(env, text));
        env->CallBooleanMethod(list, add, item);
        env->PopLocalFrame(nullptr);
    }
    return list;
}

// The type in the signature decides, not the kind of value: an int 3 for 'J' fills j, a text for
// 'I' gives 0. Narrow types keep the low bits, so 300 for 'B' arrives as 44. An object parameter
// that fits no case below stays null.
jvalue toJava(JNIEnv* env, const JavaValue& value, std::string_view type) {
    jvalue result{};
    switch (type[0]) {
        case 'Z': result.z = wholeOf(value) != 0; return result;
        case 'B': result.b = jbyte(wholeOf(value)); return result;
        case 'S': result.s = jshort(wholeOf(value)); return result;
        case 'I': result.i = jint(wholeOf(value)); return result;
        case 'J': result.j = wholeOf(value); return result;
        case 'F': result.f = jfloat(realOf(value)); return result;
        case 'D': result.d = realOf(value); return result;
    }
    auto* text = std::get_if<std::string>(&value);
    auto* map = std::get_if<JavaMap>(&value);
    if (type == kString && text) {
        result.l = static_cast<jobject>(toJavaText(env, *text));
    } else if (type == kThrowable && text) {
        jclass thrown = env->FindClass("java/lang/NullPointerException");
        result.l = env->NewObject(thrown, env->GetMethodID(thrown, "<init>", "(Ljava/lang/String;)V"), toJavaText(env, *text));
    } else if (type == kHashMap && map && map->value.kind() == Value::Kind::map) {
        result.l = toJavaObject(env, map->value);
    } else if (auto* objects = std::get_if<JavaObjects>(&value); objects && type == kArrayList) {
        result.l = toJavaList(env, *objects);
    }
    return result;
}
}

JavaBridge& JavaBridge::getInstance() {
    static JavaBridge* bridge = new JavaBridge;
    return *bridge;
}

void JavaBridge::provide(const std::string& className, const std::string& name, JavaFunction function) {
    std::lock_guard lock(m_mutex);
    // A second function under the same key replaces the first.
    m_functions[keyOf(className, name)] = std::move(function);
}

void* JavaBridge::env() {
    if (!m_vm) return nullptr;
    void* env = nullptr;
    // A thread that Java started, or one attached before, ends here and is not detached by this
    // code.
    if (machine(m_vm)->GetEnv(&env, JNI_VERSION_1_6) == JNI_OK) return env;
    struct Attached {
        JavaVM* vm;
        ~Attached() { vm->DetachCurrentThread(); }  // a thread must not end attached
    };
#ifdef __ANDROID__
    int state = machine(m_vm)->AttachCurrentThread(reinterpret_cast<JNIEnv**>(&env), nullptr);
#else
    // As a daemon, the thread doesn't keep the Java machine from shutting down.
    int state = machine(m_vm)->AttachCurrentThreadAsDaemon(&env, nullptr);
#endif
    if (state != JNI_OK) return nullptr;
    // Built when a thread first comes this far, and destroyed as that thread ends, which detaches
    // it.
    thread_local Attached attached{machine(m_vm)};
    return env;
}

// Call it on a thread whose context class loader is the app's, since that one is kept for the
// other threads. Cached methods are dropped because ids and classes belong to one machine. With
// null the bridge goes back to the table.
void JavaBridge::setJavaVM(void* vm) {
    m_vm = vm;
    loader = {};
    std::lock_guard lock(m_mutex);
    m_found.clear();
    auto* env = static_cast<JNIEnv*>(this->env());
    if (!env || env->PushLocalFrame(16) != 0) return;
    jclass thread = env->FindClass("java/lang/Thread");
    jobject current = env->CallStaticObjectMethod(thread, env->GetStaticMethodID(thread, "currentThread", "()Ljava/lang/Thread;"));
    jobject found = env->CallObjectMethod(current, env->GetMethodID(thread, "getContextClassLoader", "()Ljava/lang/ClassLoader;"));
    if (!threw(env, "the class loader") && found) {
        loader.loadClass = env->GetMethodID(env->FindClass("java/lang/ClassLoader"), "loadClass", "(Ljava/lang/String;)Ljava/lang/Class;");
        // Global, because the local reference ends with the frame below and is of no use to other
        // threads.
        loader.object = env->NewGlobalRef(found);
    }
    env->PopLocalFrame(nullptr);
}

// Needs an attached thread, no pending exception and a local frame pushed by the caller, where the
// class reference ends. A miss is cached as null too, so a missing method isn't looked up and
// logged at each call.
const JavaBridge::Found* JavaBridge::find(const JavaMethod& method) {
    std::string key = keyOf(method.className, method.name) + method.signature;
    {
        std::lock_guard lock(m_mutex);
        if (auto known = m_found.find(key); known != m_found.end()) return known->second;
    }
    // Not under the lock: looking a method up runs the class's own start, which may call back.
    auto* env = static_cast<JNIEnv*>(this->env());
    Found* found = nullptr;
    if (jclass type = classOf(env, method.className)) {
        jmethodID id = nullptr, getInstance = nullptr;
        // getInstance must be declared to return the class itself: for com.game.Tool,
        // "()Lcom/game/Tool;". If it is missing, id stays null and the method counts as not found.
        if (method.ofInstance)
            getInstance = env->GetStaticMethodID(type, "getInstance", ("()L" + replaceAll(method.className, ".", "/") + ";").c_str());
        else id = env->GetStaticMethodID(type, method.name, method.signature);
        if (getInstance) id = env->GetMethodID(type, method.name, method.signature);
        if (env->ExceptionCheck()) env->ExceptionClear();
        // Kept as long as the Java machine.
        if (id) found = new Found{static_cast<jclass>(env->NewGlobalRef(type)), id, getInstance};
    }
    if (!found) logWarn("no Java method {}", key);
    std::lock_guard lock(m_mutex);
    // Two threads may both have looked the method up. The later entry wins, and the pointer the
    // other one returned stays good, since a Found is never freed.
    return m_found[key] = found;
}

bool JavaBridge::has(const JavaMethod& method) {
    if (!m_vm) {
        std::lock_guard lock(m_mutex);
        return m_functions.count(keyOf(method.className, method.name)) > 0;
    }
    auto* env = static_cast<JNIEnv*>(this->env());
    if (!env || env->PushLocalFrame(16) != 0) return false;
    // An exception left by other code must go before the lookup, or the lookup may not run.
    threw(env, "an earlier call");
    bool there = find(method) != nullptr;
    env->PopLocalFrame(nullptr);
    return there;
}

JavaValue JavaBridge::callValue(const JavaMethod& method, std::vector<JavaValue> args) {
    Signature signature(method.signature);
    // Methods called on an object must be void, because callJava takes no answer from those.
    assert(signature.parameters.size() == args.size() && ((!method.ofInstance && !method.object) || signature.result == "V"));
    if (m_vm) return callJava(method, args);
    // Copied under the lock and called without it, so the function may itself use the bridge.
    JavaFunction function;
    std::string key = keyOf(method.className, method.name);
    {
        std::lock_guard lock(m_mutex);
        if (auto entry = m_functions.find(key); entry != m_functions.end()) function = entry->second;
    }
    if (m_logCalls) {
        std::string list;
        for (auto& value : args) list += (list.empty() ? "" : ", ") + (method.secret ? "..." : textOf(value));
        // Questions are many; what would have been done or sent is what counts.
        logText(signature.result == "V" ? LogLevel::info : LogLevel::debug, fmt::format("java: {}({})", key, list));
    }
    // Without a function the answer is empty, as it is when a call into Java fails.
    return function ? converted(function(args), signature.result) : JavaValue();
}

JavaValue JavaBridge::callJava(const JavaMethod& method, const std::vector<JavaValue>& args) {
    auto* env = static_cast<JNIEnv*>(this->env());
    if (!env) return {};
    threw(env, "an earlier call");
    // What is made here ends here: the game's threads never return to Java.
    if (env->PushLocalFrame(jint(args.size()) * 4 + 16) != 0) {
        env->ExceptionClear();
        return {};
    }
    JavaValue result;
    Signature signature(method.signature);
    if (method.object) {
        // The object's own class tells where the method is: the getter may name another one.
        const Found* getter = find(*method.object);
        jobject self = getter ? env->CallStaticObjectMethod(getter->type, getter->id) : nullptr;
        if (!threw(env, method.object->name) && self)
            if (jmethodID id = env->GetMethodID(env->GetObjectClass(self), method.name, method.signature)) {
                // One more than needed, so that data() points to an element even without
                // arguments.
                std::vector<jvalue> values(args.size() + 1);
                for (size_t i = 0; i < args.size(); ++i) values[i] = toJava(env, args[i], signature.parameters[i]);
                env->CallVoidMethodA(self, id, values.data());
            }
        // Reports a method the object lacks as well as what the call itself threw.
        threw(env, method.name);
    } else if (const Found* found = find(method)) {
        std::vector<jvalue> values(args.size() + 1);
        for (size_t i = 0; i < args.size() && i < signature.parameters.size(); ++i)
            values[i] = toJava(env, args[i], signature.parameters[i]);
        jclass type = found->type;
        const jvalue* list = values.data();
        // JNI has a call for each kind of result, and the wrong one gives undefined behaviour, so
        // the signature chooses.
        switch (signature.result[0]) {
            case 'V':
                // The instance is asked for at each call and not kept. If getInstance throws or
                // gives null, the call is left out.
                if (!found->getInstance) env->CallStaticVoidMethodA(type, found->id, list);
                else if (jobject self = env->CallStaticObjectMethod(type, found->getInstance); !env->ExceptionCheck() && self)
                    env->CallVoidMethodA(self, found->id, list);
                break;
            case 'Z': result = env->CallStaticBooleanMethodA(type, found->id, list) != 0; break;
            case 'I': result = int(env->CallStaticIntMethodA(type, found->id, list)); break;
            case 'J': result = static_cast<long long>(env->CallStaticLongMethodA(type, found->id, list)); break;
            case 'F': result = double(env->CallStaticFloatMethodA(type, found->id, list)); break;
            case 'D': result = env->CallStaticDoubleMethodA(type, found->id, list); break;
            default:
                // Only a String is brought back; other objects leave the result empty.
                jobject object = env->CallStaticObjectMethodA(type, found->id, list);
                if (object && !env->ExceptionCheck() && signature.result == kString) result = fromJavaText(env, object);
        }
        // After an exception the returned value means nothing, so it must not get out.
        if (threw(env, method.name)) result = {};
    }
    // The result holds copies and no Java references, so it outlives the frame.
    env->PopLocalFrame(nullptr);
    return result;
}

std::string fromJavaText(void* javaEnv, void* text) {
    if (!text) return "";
    auto* env = static_cast<JNIEnv*>(javaEnv);
    auto string = static_cast<jstring>(text);
    // The length counts UTF-16 units, not characters or bytes. JNI's own UTF functions use a
    // modified UTF-8 that writes an emoji as two halves of three bytes each, so both directions go
    // through UTF-16.
    std::u16string units(env->GetStringLength(string), 0);
    env->GetStringRegion(string, 0, jsize(units.size()), reinterpret_cast<jchar*>(units.data()));
    return toUtf8(units);
}

// Gives a local reference, which ends with the caller's frame.
void* toJavaText(void* javaEnv, const std::string& text) {
    std::u16string units = toUtf16(text);
    return static_cast<JNIEnv*>(javaEnv)->NewString(reinterpret_cast<const jchar*>(units.data()), jsize(units.size()));
}
