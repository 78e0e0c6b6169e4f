// Functions that the app's Java part calls: locks, work that it runs for the game, and pauses within the app.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaHost.h"
#include "app/jni_natives.h"
#include "engine/host/locks.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"

JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeLockMainThread) { GlobalLock::lockMainThread(); }
JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeUnlockMainThread) { GlobalLock::unlockMainThread(); }
JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeLockThread, jint id) { GlobalLock::lockThread(id); }
JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeUnlockThread, jint id) { GlobalLock::unlockThread(id); }

JAVA_FUNCTION(jboolean, org_orlix_lib_OrlixRenderer_nativeIsLoadingScene) { return g_isInLoadingScene; }
JAVA_FUNCTION(jboolean, org_orlix_lib_OrlixRenderer_nativeIsInDataParsing) { return g_isInDataParsing; }

JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeOnPauseInApp) {
    onGameThread([] { postNotification(notice::javaPaused); });
}
JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeOnResumeInApp) {
    onGameThread([] { postNotification("msg_native_on_resume_in_app"); });
}

JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeDoBackWorkProc, jlong work) {
    runJavaWork(work);
    if (!isMainThread()) AutoreleasePool::current().drain();  // no frame ends on that thread
}
JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_nativeDoGLWorkProc, jlong work) { runJavaWork(work); }
