package org.orlix.lib;

/** Runs the game's work on a thread of its own, while it holds the frame. */
public class OrlixRenderer {
    static native void nativeLockMainThread();
    static native void nativeUnlockMainThread();
    static native void nativeLockThread(int id);
    static native void nativeUnlockThread(int id);
    static native void nativeOnPauseInApp();
    static native void nativeOnResumeInApp();
    static native void nativeDoBackWorkProc(long work);
    static native void nativeDoGLWorkProc(long work);
    static native boolean nativeIsLoadingScene();
    static native boolean nativeIsInDataParsing();
    static native void FBLikeResult(int result);

    static void doGLWork(long work) { nativeDoGLWorkProc(work); }

    static boolean isLoading() {
        nativeLockThread(100);
        nativeUnlockThread(100);
        return nativeIsLoadingScene() && !nativeIsInDataParsing();
    }

    static void doBackWork(long work) throws InterruptedException {
        Thread thread = new Thread(() -> {
            nativeLockMainThread();
            nativeDoBackWorkProc(work);
            nativeDoBackWorkProc(work);
            nativeUnlockMainThread();
            nativeOnPauseInApp();
        });
        thread.start();
        thread.join();
    }
}
