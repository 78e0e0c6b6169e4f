package com.ferrowmark;

/**
 * The game, as the app around it runs it. System.loadLibrary("game") comes first. `start`, `surface`, `frame` and `background` belong to the
 * thread that draws, with the surface's GL ES 2 context current; what the player does may come from any thread. Places are pixels from the
 * surface's upper left corner.
 *
 * The app also needs a class org.ostrel.VQ.Net with `connect`. Without a network client of its own it sets "snc" to "true" after `start`,
 * by org.orlix.ext.Native.nativeSetConfig. What else the game calls is listed in Classes/Ext/javaMethods.h. Most of it may be missing, but
 * without Device.hasEnoughSpace neither scripts nor packs are ever downloaded.
 */
public final class Game {
    public static final int DOWN = 0, MOVED = 1, UP = 2, CANCELLED = 3;

    /** Shows the phone's keyboard, or hides it. */
    public interface Keyboard {
        void show(boolean open, boolean onlyDigits, boolean isPassword);
    }
    public static Keyboard keyboard;

    /**
     * Where the game's data lies unpacked, where it may write, and its server as "HOST:PORT"; null: the usual one. It comes before anything
     * else that asks the game, also before a chat screen that the system restores in a new process.
     */
    public static native void start(String data, String home, String server);

    /** A surface was made, or has another size. The first one begins the game. False: it can't. */
    public static native boolean surface(int width, int height, boolean isNew);

    /**
     * Waits until a frame is due and draws it; the app shows it. It goes on in the background, also without a surface: whatever Java hands
     * over, such as a line of the chat, waits for it. False: the player has quit. The app then ends its process too, for the game can't begin
     * a second time in it.
     */
    public static native boolean frame();

    /** The player turns to another app, or comes back. */
    public static native void background(boolean away);

    public static native void touch(int phase, int finger, float x, float y);
    public static native void backKey(boolean down);

    /** "\n" is the return key. */
    public static native void type(String text);

    /** One character back. */
    public static native void erase();

    /** How much of the surface the keyboard hides; 0 once the player has put it away. */
    public static native void keyboardHeight(int pixels);

    private static void showKeyboard(boolean open, boolean onlyDigits, boolean isPassword) {
        if (keyboard != null) keyboard.show(open, onlyDigits, isPassword);
    }

    private Game() {}
}
