package org.ostrel.VQ;

import com.smartfoxserver.v2.entities.data.ISFSArray;
import com.smartfoxserver.v2.entities.data.ISFSObject;
import java.util.ArrayList;
import java.util.Collection;

/** Stands in for the app's network client: it is always connected, and answers when the test says so. */
public class Net {
    static String sent = "";

    static void connect(String host, int port, String zone) {}
    static void disconnect() {}
    static boolean isConnected() { return true; }
    static void send(String command, ISFSObject params) { sent = command + params; }
    static String sent() { return sent; }
    static ISFSObject getSFSObject() { return new ISFSObject(); }
    static ISFSArray getSFSArray() { return new ISFSArray(); }
    static Collection<Integer> getIntArray() { return new ArrayList<Integer>(); }
    static void addToIntArray(Collection<Integer> list, int value) { list.add(value); }

    public static native long nativeCCDictionary();
    public static native long nativeCCArray();
    public static native void nativeAddStringToCCDictionary(long dictionary, String key, String value);
    public static native void nativeAddCCObjectToCCDictionary(long dictionary, String key, long object);
    public static native void nativeAddStringToCCArray(long array, String value);
    public static native void nativeOnResponse(long dictionary);

    static void answer(String command) {
        long reply = nativeCCDictionary(), params = nativeCCDictionary(), list = nativeCCArray();
        nativeAddStringToCCArray(list, "caf\u00e9");
        nativeAddCCObjectToCCDictionary(params, "list", list);
        nativeAddStringToCCDictionary(reply, "cmd", command);
        nativeAddCCObjectToCCDictionary(reply, "params", params);
        nativeOnResponse(reply);
    }
}
