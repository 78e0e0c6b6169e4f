#pragma once
// A real Java machine, with the stand-in classes of tests/java and our own of app/java. A process can have one, once.
#include "engine/host/files.h"
#include <dlfcn.h>
#include <jni.h>

struct JavaMachine {
    JavaVM* vm = nullptr;
    JNIEnv* env = nullptr;
    std::string trouble;

    explicit JavaMachine(const std::string& suite) {
        const std::string classes = std::string(BUILD_DIR) + "/tests/java/" + suite;  // suites run side by side
        const std::string home = "/usr/lib/jvm/default-java";
        const std::string sources = SOURCE_DIR "/tests/java' '" SOURCE_DIR "/app/java";
        std::string compile = home + "/bin/javac -encoding UTF-8 -d '" + classes + "' $(find '" + sources + "' -name '*.java') 2>&1";
        if (std::system(compile.c_str()) != 0) {
            trouble = "default-jdk-headless is needed";
            return;
        }
        void* library = dlopen((home + "/lib/server/libjvm.so").c_str(), RTLD_NOW);
        auto create = reinterpret_cast<decltype(&JNI_CreateJavaVM)>(library ? dlsym(library, "JNI_CreateJavaVM") : nullptr);
        std::string path = "-Djava.class.path=" + classes;
        JavaVMOption options[] = {{path.data(), nullptr}, {const_cast<char*>("-Xmx64m"), nullptr}};
        JavaVMInitArgs args{JNI_VERSION_1_8, 2, options, JNI_FALSE};
        if (!create || create(&vm, reinterpret_cast<void**>(&env), &args) != JNI_OK) trouble = "the Java machine doesn't start";
    }
    // Calls a static method of the stand-in class that declares the library's functions.
    template <class... Args> jboolean native(const char* name, const char* signature, Args... args) {
        return call("org/orlix/ext/Native", name, signature, args...);
    }
    // Each function that a class has in the library, with these arguments; how many there are, or -1 after a fault.
    int callAll(const char* className, jobject text, int number) {
        jclass app = env->FindClass("com/ferrowmark/App");
        jmethodID method = env->GetStaticMethodID(app, "callAll", "(Ljava/lang/String;Ljava/lang/String;I)I");
        const int count = env->CallStaticIntMethod(app, method, env->NewStringUTF(className), text, number);
        return hasThrown() ? -1 : count;
    }
    // What it answers; without an answer, whether it came to its end.
    template <class... Args> jboolean call(const char* className, const char* name, const char* signature, Args... args) {
        jclass type = env->FindClass(className);
        jmethodID method = env->GetStaticMethodID(type, name, signature);
        bool answers = std::string_view(signature).ends_with('Z');
        jboolean result =
            answers ? env->CallStaticBooleanMethod(type, method, args...) : (env->CallStaticVoidMethod(type, method, args...), JNI_TRUE);
        return hasThrown() ? jboolean(JNI_FALSE) : result;
    }

private:
    bool hasThrown() {
        if (!env->ExceptionCheck()) return false;
        env->ExceptionDescribe();
        env->ExceptionClear();
        return true;
    }
};
