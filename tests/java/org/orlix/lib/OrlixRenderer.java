package org.orlix.lib;

/** Runs the game's work on a thread of its own, while it holds the frame. */
public class OrlixRenderer {
    static native void nativeLockMainThread();
    static native void nativeUnlockMainThread();
    static native void nativeOnPauseInApp();
    static native void nativeDoBackWorkProc(long work);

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
