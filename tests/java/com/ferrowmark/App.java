package com.ferrowmark;

import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.util.stream.Stream;

/** The app around the game: its keyboard, and the player's fingers, on a thread of their own. */
public class App {
    static String keyboard = "never open";

    static void begin() {
        Game.keyboard = (open, onlyDigits, isPassword) -> keyboard = (open ? "open" : "closed") + (onlyDigits ? " for digits" : "");
    }
    static boolean keyboardIs(String state) { return keyboard.equals(state); }

    private static void asPlayer(Runnable deed) throws InterruptedException {
        Thread thread = new Thread(deed);
        thread.start();
        thread.join();
    }
    static void tap(float x, float y) throws InterruptedException {
        asPlayer(() -> {
            Game.touch(Game.DOWN, 0, x, y);
            Game.touch(Game.UP, 0, x, y);
        });
    }
    static void drag(float x, float y, float toX, float toY) throws InterruptedException {
        asPlayer(() -> {
            Game.touch(Game.DOWN, 0, x, y);
            Game.touch(Game.MOVED, 0, (x + toX) / 2, (y + toY) / 2);
            Game.touch(Game.MOVED, 0, toX, toY);
            Game.touch(Game.UP, 0, toX, toY);
        });
    }
    static void back() throws InterruptedException {
        asPlayer(() -> {
            Game.backKey(true);
            Game.backKey(false);
        });
    }

    /** Each function that a class has in the library but `quitGame`, with odd arguments; answers how many there are. */
    static int callAll(String type, String text, int number) throws Exception {
        int count = 0;
        for (Method function : Class.forName(type).getDeclaredMethods()) {
            if (!Modifier.isNative(function.getModifiers()) || function.getName().equals("quitGame")) continue;
            ++count;
            Object[] arguments = Stream.of(function.getParameterTypes())
                .map(kind -> kind == String.class ? text : kind == boolean.class ? (Object) true : kind == long.class ? (Object) 0L : (Object) number)
                .toArray();
            Throwable[] fault = new Throwable[1];
            asPlayer(() -> {
                try {
                    function.invoke(null, arguments);
                } catch (ReflectiveOperationException thrown) {
                    fault[0] = thrown;
                }
            });
            if (fault[0] != null) throw new AssertionError(function.getName(), fault[0]);
        }
        return count;
    }
}
