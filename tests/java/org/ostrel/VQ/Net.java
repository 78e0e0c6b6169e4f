package org.ostrel.VQ;

import com.smartfoxserver.v2.entities.data.ISFSArray;
import com.smartfoxserver.v2.entities.data.ISFSObject;
import java.nio.ByteBuffer;
import java.util.ArrayList;
import java.util.Collection;

/** Stands in for the app's network client: it is connected until it is cut off, and answers when the test says so. */
public class Net {
    static String sent = "";
    static boolean connected = true;

    static void connect(String host, int port, String zone) {}
    static void disconnect() {}
    static boolean isConnected() { return connected; }
    static void cutOff() { connected = false; }
    static void send(String command, ISFSObject params) { sent = command + params; }
    /** Adds what the app knows to a login of the library's own client, and lets it go. */
    static void queryLoginParam(long params, long login) {
        nativeAddStringToCCDictionary(params, "carrier", "tests");
        nativeDoLogin(login);
    }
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
    public static native void nativeAddIntToCCDictionary(long dictionary, String key, int value);
    public static native void nativeAddCCObjectToCCArray(long array, long object);
    public static native void nativeConvertSFSObjectBinaryToCCDictionary(byte[] data, long dictionary);
    public static native void nativeConvertSFSObjectBinaryToCCDictionaryWithUnCompress(byte[] data, long dictionary);
    public static native void nativeConvertSFSObjectBinaryToCCDictionaryWithUnCompressByteBuffer(ByteBuffer data, int size, long dictionary);
    public static native void nativeOnResponse(long dictionary);
    public static native void nativeDoLogin(long login);
    public static native void nativeConnectMode(String mode);
    public static native boolean nativeIsForceMerge();

    /** A list with the object in each of its packings, and a number behind them. */
    static long unpack(byte[] plain, byte[] packed) {
        long list = nativeCCArray(), last = nativeCCDictionary();
        for (int way = 0; way < 3; ++way) {
            long dictionary = nativeCCDictionary();
            ByteBuffer buffer = ByteBuffer.allocateDirect(packed.length);
            buffer.put(packed);
            if (way == 0) nativeConvertSFSObjectBinaryToCCDictionary(plain, dictionary);
            if (way == 1) nativeConvertSFSObjectBinaryToCCDictionaryWithUnCompress(packed, dictionary);
            if (way == 2) nativeConvertSFSObjectBinaryToCCDictionaryWithUnCompressByteBuffer(buffer, packed.length, dictionary);
            nativeAddCCObjectToCCArray(list, dictionary);
        }
        nativeAddIntToCCDictionary(last, "number", 7);
        nativeAddCCObjectToCCArray(list, last);
        return list;
    }

    static long replyTo(String command) {
        long reply = nativeCCDictionary(), params = nativeCCDictionary(), list = nativeCCArray();
        nativeAddStringToCCArray(list, "caf\u00e9");
        nativeAddCCObjectToCCDictionary(params, "list", list);
        nativeAddStringToCCDictionary(reply, "cmd", command);
        nativeAddCCObjectToCCDictionary(reply, "params", params);
        return reply;
    }
    static void answer(String command) { nativeOnResponse(replyTo(command)); }
}
