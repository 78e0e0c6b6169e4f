/*
 * Drives the Java network client through JNI. Calls with plain arguments go straight to the
 * bridge, while `send` and `login` first turn a dictionary into an ISFSObject: `withObject` opens
 * a frame of local references, `Converter` fills the object by recursion, and the callback passes
 * it on before the frame closes. Without a JNI environment these two hand the dictionary's address
 * to the bridge instead.
 */
#include "JavaNet.h"
#include "binaryObject.h"
#include "engine/base/log.h"
#include "engine/host/java_bridge.h"
#include <jni.h>
#include <optional>
#include <typeinfo>

namespace {
constexpr const char *kMain = "org/ostrel/VQ/Net", *kAdvanced = "org/ostrel/VQ/NetAdvanced";
constexpr const char *kObject = "com/smartfoxserver/v2/entities/data/ISFSObject", *kArray = "com/smartfoxserver/v2/entities/data/ISFSArray";

struct Method {
    jclass owner = nullptr;
    jmethodID id = nullptr;  // null: not there
};
// A failed lookup leaves a Java exception pending, under which most JNI calls are forbidden, so it
// is cleared here and shown by a null `id`. Each call also makes a local reference to the class,
// which lasts until the surrounding frame is popped.
Method findMethod(JNIEnv* env, const char* owner, const std::string& name, const std::string& signature, bool isStatic) {
    Method method{env->FindClass(owner)};
    if (method.owner)
        method.id = (env->*(isStatic ? &JNIEnv::GetStaticMethodID : &JNIEnv::GetMethodID))(method.owner, name.c_str(), signature.c_str());
    if (env->ExceptionCheck()) {
        env->ExceptionClear();
        method.id = nullptr;
    }
    return method;
}

// Builds the Java client's objects. Whatever it makes ends with the frame of local references around it.
class Converter {
public:
    explicit Converter(JNIEnv* env) : m_env(env) {}

    // A null dictionary gives an empty object, not null; null comes back only when the object
    // couldn't be made. Entries whose key isn't text are skipped.
    jobject object(const Dictionary* dictionary) {
        jobject result = fresh("getSFSObject", kObject);
        if (!dictionary || !result) return result;
        for (auto& [key, value] : *dictionary)
            if (key.isText()) put(result, kObject, std::string(key.view()), value);
        return result;
    }
    // The whole dictionary, nested values included, becomes one byte array under the key
    // "bindata", so `put` and its choice of kinds have no part in it.
    jobject secretObject(const Dictionary& dictionary) {
        jobject result = fresh("getSFSObject", kObject);
        const std::vector<uint8_t> bytes = writeSecretObject(dictionary);
        jbyteArray array = m_env->NewByteArray(jsize(bytes.size()));
        m_env->SetByteArrayRegion(array, 0, jsize(bytes.size()), reinterpret_cast<const jbyte*>(bytes.data()));
        call(result, kObject, "putByteArray", "(Ljava/lang/String;[B)V", toJavaText(m_env, "bindata"), array);
        return result;
    }

private:
    jobject array(const Array& list) {
        jobject result = fresh("getSFSArray", kArray);
        for (auto& value : list) put(result, kArray, {}, value);
        return result;
    }
    jobject integers(const Array& list) {
        jobject result = fresh("getIntArray", "java/util/Collection");
        // Looked up once before the loop, since every lookup costs a local reference. Elements
        // that aren't an `Integer` are skipped, so the collection can end up shorter than the
        // list.
        const Method add = findMethod(m_env, kMain, "addToIntArray", "(Ljava/util/Collection;I)V", true);
        for (auto& value : list)
            if (auto* number = dynamic_cast<Integer*>(value.get()); number && add.id)
                m_env->CallStaticVoidMethod(add.owner, add.id, result, jint(number->getValue()));
        return result;
    }
    // The factories are static methods without parameters in the main class, for both connections.
    // For `kObject` the signature becomes "()Lcom/smartfoxserver/v2/entities/data/ISFSObject;".
    jobject fresh(const char* method, const std::string& type) {
        const Method make = findMethod(m_env, kMain, method, "()L" + type + ";", true);
        return make.id ? m_env->CallStaticObjectMethod(make.owner, make.id) : nullptr;
    }
    // JNI doesn't check variadic arguments against the signature, so each must already have the
    // JNI type that the signature names; hence the casts in `put`. An exception is dropped here so
    // that one refused entry doesn't spoil the calls for the following ones.
    template <class... Args> void call(jobject target, const char* type, const std::string& method, const std::string& signature,
                                       Args... args) {
        if (const Method found = findMethod(m_env, type, method, signature, false); found.id && target)
            m_env->CallVoidMethod(target, found.id, args...);
        if (m_env->ExceptionCheck()) m_env->ExceptionClear();
    }

    // "putInt" with a key, "addInt" without. Exactly these kinds travel; others, doubles among them, are left out.
    void put(jobject target, const char* owner, const std::optional<std::string>& key, Ref* value) {
        // A frame for each entry frees its class references, strings and nested objects at once;
        // otherwise a big dictionary would pile them up until the outermost frame closes. The
        // container holds on to what it was given, so popping loses nothing.
        m_env->PushLocalFrame(16);
        // An `Integer` under a key calls "putInt" with "(Ljava/lang/String;I)V"; in a list it
        // calls "addInt" with "(I)V". An empty key still counts as a key; only a missing one means
        // a list.
        const auto give = [&](const char* kind, const std::string& type, auto argument) {
            if (key) call(target, owner, std::string("put") + kind, "(Ljava/lang/String;" + type + ")V", toJavaText(m_env, *key), argument);
            else call(target, owner, std::string("add") + kind, "(" + type + ")V", argument);
        };
        const auto named = [](const char* name) { return "L" + std::string(name) + ";"; };
        // Compares the exact dynamic type, so an instance of a subclass matches none of the
        // branches unless it has its own. `value` must not be null.
        const std::type_info& kind = typeid(*value);
        if (kind == typeid(Integer)) give("Int", "I", jint(static_cast<Integer*>(value)->getValue()));
        else if (kind == typeid(Bool)) give("Bool", "Z", jboolean(static_cast<Bool*>(value)->getValue()));
        else if (kind == typeid(CCByte)) give("Byte", "B", jbyte(static_cast<CCByte*>(value)->getValue()));
        else if (kind == typeid(CCLong)) give("Long", "J", jlong(static_cast<CCLong*>(value)->getValue()));
        else if (kind == typeid(Float)) give("Float", "F", jfloat(static_cast<Float*>(value)->getValue()));
        else if (kind == typeid(String)) give("UtfString", "Ljava/lang/String;", toJavaText(m_env, static_cast<String*>(value)->str()));
        else if (kind == typeid(Dictionary)) give("SFSObject", named(kObject), object(static_cast<Dictionary*>(value)));
        else if (kind == typeid(CCIntArray)) give("IntArray", "Ljava/util/Collection;", integers(*static_cast<CCIntArray*>(value)));
        else if (kind == typeid(Array)) give("SFSArray", named(kArray), array(*static_cast<Array*>(value)));
        m_env->PopLocalFrame(nullptr);
    }

    JNIEnv* m_env;
};

JavaBridge& bridge() { return JavaBridge::getInstance(); }

// Calls a method of which one parameter is an object of the Java client. The desktop's stand-in gets the dictionary's address instead.
template <class Call> void withObject(Dictionary* params, Call call) {
    auto* env = static_cast<JNIEnv*>(bridge().env());
    // Everything the conversion and the call create belongs to this frame, so `call` must not keep
    // the object beyond its return.
    env->PushLocalFrame(32);
    Converter converter(env);
    call(env, g_is_force_merge && params ? converter.secretObject(*params) : converter.object(params));
    // An exception from the Java method is logged and cleared here, so the caller goes on as if
    // the call had worked.
    if (env->ExceptionCheck()) {
        env->ExceptionDescribe();
        env->ExceptionClear();
    }
    env->PopLocalFrame(nullptr);
}
}

JavaNet& JavaNet::main() {
    static JavaNet net(kMain);
    return net;
}
JavaNet& JavaNet::advanced() {
    static JavaNet net(kAdvanced);
    return net;
}

// Asks for the same method and signature that `connect` uses; the two have to change together.
bool JavaNet::isThere() const { return bridge().has({m_class, "connect", "(Ljava/lang/String;ILjava/lang/String;)V"}); }
void JavaNet::connect(const std::string& host, int port, const std::string& zone) {
    bridge().run({m_class, "connect", "(Ljava/lang/String;ILjava/lang/String;)V"}, host, port, zone);
}
void JavaNet::disconnect() { bridge().run({m_class, "disconnect", "()V"}); }
bool JavaNet::isConnected() const { return bridge().call({m_class, "isConnected", "()Z"}, false); }
void JavaNet::logout() { bridge().run({m_class, "logout", "()V"}); }
void JavaNet::joinRoom(const std::string& name) { bridge().run({m_class, "joinRoom", "(Ljava/lang/String;)V"}, name); }

void JavaNet::send(const std::string& command, Dictionary* params) {
    const std::string signature = "(Ljava/lang/String;L" + std::string(kObject) + ";)V";
    // `Converter` can't work without a `JNIEnv`, so only the address travels here.
    if (!bridge().env()) return bridge().run({m_class, "send", signature.c_str()}, command, toHandle(params));
    withObject(params, [&](JNIEnv* env, jobject object) {
        // The signature must match the Java method exactly: if it isn't found, nothing is sent and
        // the caller isn't told.
        if (const Method send = findMethod(env, m_class, "send", signature, true); send.id)
            env->CallStaticVoidMethod(send.owner, send.id, toJavaText(env, command), object);
    });
}

void JavaNet::login(Dictionary* params, const std::string& user, const std::string& password) {
    const std::string signature = "(L" + std::string(kObject) + ";Ljava/lang/String;Ljava/lang/String;)V";
    if (!bridge().env()) return bridge().run({m_class, "login", signature.c_str(), true}, toHandle(params), user, password);
    withObject(params, [&](JNIEnv* env, jobject object) {
        if (const Method login = findMethod(env, m_class, "login", signature, true); login.id)
            env->CallStaticVoidMethod(login.owner, login.id, object, toJavaText(env, user), toJavaText(env, password));
    });
}

// Asks the main class, whichever connection the login is for. `toHandle` only casts and adds no
// reference, while `javaNet::doLogin` gives one up. After false, no answer follows.
bool JavaNet::queryLoginParam(Dictionary* params, Ref* login) {
    const JavaMethod method{kMain, "queryLoginParam", "(JJ)V"};
    if (!bridge().has(method)) return false;
    bridge().run(method, toHandle(params), toHandle(login));
    return true;
}
