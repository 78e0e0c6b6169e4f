// Called when the app's Java part loads the library.
#include "engine/host/java_bridge.h"
#include <jni.h>

extern "C" JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* vm, void*) {
    JavaBridge::getInstance().setJavaVM(vm);
    return JNI_VERSION_1_6;
}
